// How a main form follows the beat under analysis. Each lead goes as far as the beat can be trusted in it: the QRS
// waves, then the landmarks, then the T wave. Leads that get through all three say how the beat's repolarization
// scatters.

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_upkeep.h"
#include "monitoring/forms/upkeep/form_lead.h"
#include "monitoring/forms/upkeep/running_means.h"
#include "monitoring/forms/upkeep/t_wave_means.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

using namespace qrs_forms;

/// Durations and widths change less than amplitudes do, and are followed so many times more slowly.
constexpr int kSlowFactor = 5;

/// The value of RepolarizationDifference and BeatRepolarizationChange for "none".
constexpr int kNoChangeValue = -200;

/// A young form learns fast. Once there are two main forms, each is slow to move towards the other's width.
int StepDivisor(int form) {
  const int width = CurrentComplex().Measures[kQrsMeasure];
  const int form_width = QrsWidthOfForm(form);
  const bool towards_other = (form == kChangedForm && width < form_width) || (form == kMainForm && width > form_width);
  if (ConductionChangeEstablished > 0 && towards_other) return 20;
  return std::min(FormTable[form].ComplexCount + 1, 5);
}

// ---- Which leads may change the form

struct QrsOutline {
  int width;
  int swing;
  int top;
};

QrsOutline OutlineOf(const QrsComplex& complex, int lead) {
  return {complex.SetB[lead][kQrsEndElement], complex.SetA[lead][kSwingElement], complex.SetA[lead][kTopElement]};
}

bool Differs(const QrsOutline& own, const QrsOutline& reference) {
  const auto is_far = [](int value, int usual) { return value > 1.6 * usual || value < 0.625 * usual; };
  return is_far(own.width, reference.width) || is_far(own.swing, reference.swing) ||
         (is_far(own.top, reference.top) && std::abs(own.top - reference.top) > 50);
}

constexpr int kNeighbours[] = {kNewComplex, kLatestComplex, kPreviousComplex};

bool RhythmIsSteady() {
  const int rr = CurrentComplex().RR;
  return std::ranges::all_of(kNeighbours, [&](int neighbour) {
    return ComplexWindow[neighbour].RR > 0.9 * rr && ComplexWindow[neighbour].RR < 1.1 * rr;
  });
}

/// A form follows a change that the neighbours of the beat share, as when the patient turns over, but no single odd
/// beat.
bool IsOddInLead(const FormRecord& form, int lead) {
  if (LatestComplex().SameAsPrevious != 0 || CurrentComplex().SameAsPrevious != 0) return false;

  const QrsOutline own = OutlineOf(CurrentComplex(), lead);
  const QrsOutline usual{form.Measures[kQrsMeasure], form.SetA[lead][kSwingElement], form.SetA[lead][kTopElement]};
  if (!Differs(own, usual)) return false;
  if (!RhythmIsSteady() && own.width >= 1.5 * usual.width) return true;
  return std::ranges::any_of(kNeighbours, [&](int neighbour) {
    const QrsComplex& other = ComplexWindow[neighbour];
    return other.LeadCodes[lead] >= kGoodLead && Differs(own, OutlineOf(other, lead));
  });
}

/// A lead that is only just good, or has no ST value, counts only where there is no doubt about the beat's form.
bool IsGoodEnough(int form, int lead, FormUpdate occasion) {
  const int code = CurrentComplex().LeadCodes[lead];
  const bool form_is_certain = CurrentComplex().MatchStatus == kCurrentFormMatch || form == kChangedForm ||
                               occasion == FormUpdate::kConductionChange;
  if (form_is_certain) return code >= kGoodLead;
  return code >= kVeryGoodLead && BeatStDeviation[CurrentBeat][lead] != kNoStValue;
}

bool BeatMayChangeLeads() {
  const bool other_form_exists = PacemakerFlag != 0 || ConductionCode > kNormalConduction;
  const bool may_have_other_form = other_form_exists && CurrentComplex().MatchStatus < kNoFormMatch;
  return IsPosition(CurrentComplex().Onset) && !HasClass(CurrentBeat, kUncertainVentricularBeat) &&
         !may_have_other_form;
}

// ---- The means of a lead

class LeadUpdate {
 public:
  LeadUpdate(int form, int lead, int divisor) : form_(form, lead), lead_(lead), divisor_(divisor) {}

  /// Tells whether the lead got as far as its T wave, and that fitted the form's.
  bool Run() const {
    ++FormTable[form_.form()].LeadComplexCounts[lead_];
    FollowQrsWaves();
    form_.RenewLeadCode();

    const bool quiet_behind_qrs = LatestComplex().ComplexLargestDeflection[lead_] < 20;
    if (!quiet_behind_qrs || !IsPosition(complex_.WavePoints[lead_][kTEndPoint])) return false;
    FollowLandmarks();

    const bool t_ends_in_time = CurrentQt - Dur50 <= LatestComplex().RR;
    return t_ends_in_time && FollowMainFormTWave(form_, complex_, divisor_);
  }

 private:
  void FollowQrsWaves() const {
    for (int wave = kQElement; wave <= kSecondSElement; ++wave) {
      Follow(wave, IsQrsWave(wave + shift_) ? ValuesOf(complex_, lead_, wave + shift_) : ElementValues{});
      if (form_.A(wave) > 0) continue;
      form_.SetMeans(wave, {});
      form_.RealB(wave) = 0.0F;
      form_.RealC(wave) = 0.0F;
    }
  }

  void FollowLandmarks() const {
    for (const int element : {kOnsetElement, kQrsEndElement, kStElement, kTEndElement, kTopElement}) {
      Follow(element, ValuesOf(complex_, lead_, element));
    }
    FollowUWave();

    // Where the complex's Q is the form's S, it takes the place of a smaller swing and bottom.
    const ElementValues q = ValuesOf(complex_, lead_, kQElement);
    const ElementValues swing = ValuesOf(complex_, lead_, kSwingElement);
    const ElementValues bottom = ValuesOf(complex_, lead_, kBottomElement);
    Follow(kSwingElement, shift_ < 0 && swing.a < q.a ? AsSwing(q) : swing);
    Follow(kBottomElement, shift_ < 0 && bottom.a < q.a ? q : bottom);
  }

  static ElementValues AsSwing(const ElementValues& wave) {
    const int slope = wave.b > 0 ? RoundHalfEven(static_cast<double>(wave.a) / wave.b * RateFactor) : 0;
    return {wave.a, slope, wave.b};
  }

  /// It is too low for steps of whole units, and shows only where the next beat leaves it room.
  void FollowUWave() const {
    const int room = LatestComplex().WavePoints[lead_][kOnsetPoint] - complex_.WavePoints[lead_][kTEndPoint];
    if (room < Dur300) return;

    const ElementValues wave = ValuesOf(complex_, lead_, kUElement);
    Single& height = ConductionElement11Mean[CurrentForm][lead_];
    height += (static_cast<float>(wave.a) - height) / static_cast<float>(divisor_);
    form_.A(kUElement) = RoundHalfEven(height);
    FollowDurations(kUElement, wave);
    form_.AddToHistograms(kUElement, wave);
  }

  void Follow(int element, const ElementValues& values) const {
    FollowStepped(form_.A(element), values.a, divisor_);
    FollowDurations(element, values);
    form_.AddToHistograms(element, values);
  }

  void FollowDurations(int element, const ElementValues& values) const {
    FollowSlowly(form_.B(element), form_.RealB(element), values.b, kSlowFactor * divisor_);
    FollowSlowly(form_.C(element), form_.RealC(element), values.c, kSlowFactor * divisor_);
  }

  const QrsComplex& complex_ = CurrentComplex();
  const FormLead form_;
  const int lead_;
  const int divisor_;
  const int shift_ = complex_.FormMatches[form_.form()].ComponentShift[lead_];
};

// ---- What the leads say about the beat's repolarization

/// Sums BeatRepolarizationChange over the leads that are quiet around this beat and the one before it.
class RepolarizationChange {
 public:
  void Add(int lead) {
    const int change = CurrentComplex().RepolarizationDifference[lead];
    const bool is_quiet =
        CurrentComplex().ComplexNoiseSumMid[lead] < 15 && PreviousComplex().ComplexNoiseSumMid[lead] < 15;
    if (change == kNoChangeValue || !is_quiet) return;
    auto& sum = BeatRepolarizationChange[CurrentBeat];
    sum = sum == kNoChangeValue ? change : sum + change;
    ++leads_;
  }

  void StoreMean() const {
    auto& sum = BeatRepolarizationChange[CurrentBeat];
    if (leads_ > 0) sum = std::min(RoundedMean(sum, leads_), 32'000);
  }

 private:
  int leads_ = 0;
};

/// The QT of the leads whose T wave ends upright and with a bend.
class QtSpread {
 public:
  void Add(int lead) {
    const QrsComplex& complex = CurrentComplex();
    if (AmplitudeOfLastTPhase(complex.SetA[lead]) <= 5 || complex.SetC[lead][kTEndElement] <= 0) return;

    const int qt = complex.WavePoints[lead][kTEndPoint] - complex.Onset;
    const bool is_plausible = qt >= std::min<int>(TrackedQt, MonitorExpectedQt) - 20 &&
                              qt <= std::max<int>(TrackedQt, MonitorExpectedQt) + 20;
    if (is_plausible) ++plausible_leads_;
    shortest_ = std::min(shortest_, qt);
    longest_ = std::max(longest_, qt);
  }

  void Store() const {
    if (plausible_leads_ >= 2) BeatQtSpread[CurrentBeat] = longest_ - shortest_;
  }

 private:
  int plausible_leads_ = 0;
  int shortest_ = 200;
  int longest_ = 0;
};

// ---- The form as a whole

/// QT may shorten quickly when the heart speeds up, but grows only slowly.
int TrackedQtStep(int qt) {
  const int gap = qt - TrackedQt;
  if (gap > 3) return 2;
  if (gap < -Dur25) return -Dur20;
  if (gap < -3) return -2;
  return std::clamp(gap, -1, 1);
}

void FollowMeasures(FormRecord& form, int divisor) {
  const QrsComplex& complex = CurrentComplex();
  for (int measure = 0; measure <= form.Measures.kLast; ++measure) {
    const int value = complex.Measures[measure];
    if (measure == kQtMeasure || value <= 0 || complex.MeasureWeights[measure] <= 0.0F) continue;
    if (measure == kQrsMeasure) {
      FollowSlowly(form.Measures[measure], form.MeasureReal1, value, kSlowFactor * divisor);
    } else {
      FollowSteppedWithDeadBand(form.Measures[measure], value, divisor);
    }
  }
}

/// The more beats a form has, the less one of them changes it.
bool HalfwayDescriptionsAreDue(int count) {
  const int period = count <= 50 ? 1 : count <= 200 ? 5 : count <= 500 ? 10 : 20;
  return count % period == 0;
}

}  // namespace

void UpdateFormStatistics(int form, FormUpdate occasion) {
  FormRecord& record = FormTable[form];
  ++record.ComplexCount;
  const int divisor = StepDivisor(form);

  RepolarizationChange change;
  QtSpread spread;
  if (BeatMayChangeLeads()) {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (!IsGoodEnough(form, lead, occasion) || IsOddInLead(record, lead)) continue;
      if (!LeadUpdate(form, lead, divisor).Run()) continue;
      change.Add(lead);
      spread.Add(lead);
    }
  }
  change.StoreMean();

  if (const int qt = BeatQt[CurrentBeat]; qt > 0) {
    CurrentComplex().TEnd = CurrentComplex().Onset + qt;
    TrackedQt += TrackedQtStep(qt);
    record.Measures[kQtMeasure] = TrackedQt;
    spread.Store();
  }
  FollowMeasures(record, divisor);

  if (!HalfwayDescriptionsAreDue(record.ComplexCount)) return;
  for (int other = kFirstForm; other <= kLastForm; ++other) {
    if (other != form && FormTable[other].ComplexCount > 0) CompareFormAmplitudes(form, other);
  }
}

}  // namespace ecg
