#include "monitoring/forms/upkeep/t_wave_means.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/forms/form_upkeep.h"
#include "monitoring/forms/upkeep/running_means.h"

namespace ecg::qrs_forms {
namespace {

/// A lower phase is none.
constexpr int kSmallestPhase = 5;

struct TWave {
  ElementValues first;
  ElementValues second;

  const ElementValues& operator[](int phase) const { return phase == kFirstTElement ? first : second; }
};

TWave TWaveOf(const QrsDescriptor& descriptor, int lead) {
  return {ValuesOf(descriptor, lead, kFirstTElement), ValuesOf(descriptor, lead, kSecondTElement)};
}

using Follow = void (*)(SmallInt& mean, int value, int divisor);

/// Tells whether the form has a T wave, and knows where one of its phases lies and how long it lasts.
bool IsComplete(const TWave& means) {
  const auto is_placed = [](const ElementValues& phase) { return phase.b != 0 && phase.c != 0; };
  return means.first.a != 0 && (is_placed(means.first) || is_placed(means.second));
}

/// A form without a T wave takes the complex's; one that knows only its amplitudes takes the rest.
void AdoptTWave(const FormLead& form, const TWave& wave, Follow follow, int divisor) {
  const bool has_amplitudes = form.A(kFirstTElement) != 0;
  for (const int phase : {kFirstTElement, kSecondTElement}) {
    if (has_amplitudes) {
      follow(form.A(phase), wave[phase].a, divisor);
    } else {
      form.A(phase) = wave[phase].a;
    }
    form.B(phase) = wave[phase].b;
    form.C(phase) = wave[phase].c;
    form.AddToHistograms(phase, wave[phase]);
  }
}

/// The form's only phase becomes its second one. The new one has been seen only once, and starts at half its height.
void InsertFirstPhase(const FormLead& form, const ElementValues& phase) {
  MoveFormPointStats(form.form(), form.lead(), kFirstTElement, kSecondTElement);
  form.SetMeans(kFirstTElement, {RoundHalfEven(0.5 * phase.a), phase.b, phase.c});
  form.AddToHistograms(kFirstTElement, phase);
}

void FollowPhase(const FormLead& form, int phase, const ElementValues& values, Follow follow, int divisor) {
  follow(form.A(phase), values.a, divisor);
  follow(form.B(phase), values.b, divisor);
  follow(form.C(phase), values.c, divisor);
  form.AddToHistograms(phase, values);
}

void DropFadedSecondPhase(const FormLead& form) {
  if (std::abs(form.A(kSecondTElement)) < kSmallestPhase) form.SetMeans(kSecondTElement, {});
}

/// Tells whether `value` is nearer to `near` than to `far`.
bool IsNearer(int value, int near, int far) { return std::abs(value - near) < std::abs(value - far); }

/// A negative T wave is followed faster than a positive one, down to 25 mm.
void PullNegativePhase(SmallInt& mean, int value) {
  if (mean >= 0) return;
  const int gap = value - mean;
  const int step = std::abs(gap) > 3 ? 3 : std::min(std::abs(gap), 1);
  mean = std::max(mean + (gap < 0 ? -step : step), -250);
}

/// The complex begins downwards and the form upwards: only the pair of phases that has more in common is kept.
TWave LineUpOppositePhases(const TWave& wave, const TWave& means) {
  const int common_downward = std::min(-wave.first.a, -means.second.a);
  const int common_upward = std::min(means.first.a, wave.second.a);
  return common_downward < common_upward ? TWave{wave.second, {}} : TWave{{}, wave.first};
}

}  // namespace

bool FollowMainFormTWave(const FormLead& form, const QrsDescriptor& complex, int divisor) {
  TWave wave = TWaveOf(complex, form.lead());
  const TWave means{form.Means(kFirstTElement), form.Means(kSecondTElement)};
  if (!IsComplete(means)) {
    AdoptTWave(form, wave, FollowStepped, divisor);
    return false;
  }

  const bool lacks_first_phase = wave.first.a != 0 && wave.second.a == 0 && means.second.a != 0 &&
                                 IsNearer(wave.first.a, means.second.a, means.first.a);
  const bool has_new_first_phase =
      means.second.a == 0 && means.first.a * wave.second.a > 0 && IsNearer(means.first.a, wave.second.a, wave.first.a);
  if (lacks_first_phase) {
    wave = {{}, wave.first};
  } else if (has_new_first_phase) {
    InsertFirstPhase(form, wave.first);
    return false;
  } else if (wave.first.a < 0 && means.first.a > 0) {
    wave = LineUpOppositePhases(wave, means);
  }

  for (const int phase : {kFirstTElement, kSecondTElement}) {
    if (means[phase].b <= 0) continue;
    FollowPhase(form, phase, wave[phase], FollowStepped, divisor);
    PullNegativePhase(form.A(phase), wave[phase].a);
  }
  DropFadedSecondPhase(form);
  if (std::abs(form.A(kFirstTElement)) < kSmallestPhase) {
    form.SetMeans(kFirstTElement, form.Means(kSecondTElement));
    form.SetMeans(kSecondTElement, {});
  }
  return true;
}

void FollowFurtherFormTWave(const FormLead& form, const QrsDescriptor& complex, int divisor) {
  TWave wave = TWaveOf(complex, form.lead());
  const TWave means{form.Means(kFirstTElement), form.Means(kSecondTElement)};
  if (!IsComplete(means)) {
    AdoptTWave(form, wave, FollowRounded, divisor);
    return;
  }

  const bool lacks_first_phase = wave.first.b > 0 && wave.second.b == 0 && means.second.b > 0 &&
                                 IsNearer(wave.first.b, means.second.b, means.first.b);
  const bool has_new_first_phase =
      wave.second.b > 0 && means.second.b == 0 && IsNearer(means.first.b, wave.second.b, wave.first.b);
  if (lacks_first_phase) {
    wave = {{}, wave.first};
  } else if (has_new_first_phase) {
    InsertFirstPhase(form, wave.first);
    return;
  }

  for (const int phase : {kFirstTElement, kSecondTElement}) {
    if (means[phase].b > 0) FollowPhase(form, phase, wave[phase], FollowRounded, divisor);
  }
  DropFadedSecondPhase(form);
}

}  // namespace ecg::qrs_forms
