#include "monitoring/measurement/interbeat_noise.h"

#include <algorithm>
#include <cstdint>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/level_drop.h"
#include "monitoring/signal_falls.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

// ---- Noise of the whole complex

/// Less is enough in a lead that is weak in the beats on both sides, too.
bool IsNoisy(int complex, int lead) {
  const QrsComplex& judged = ComplexWindow[complex];
  const bool weak_neighbours = complex == kCurrentComplex && PreviousComplex().LeadCodes[lead] < kGoodLead &&
                               LatestComplex().LeadCodes[lead] < kGoodLead;
  return judged.ComplexNoiseSumMid[lead] > 300 || judged.ComplexNoiseSumWide[lead] > (weak_neighbours ? 200 : 400);
}

bool IsVeryNoisy(const QrsComplex& complex, int lead) {
  return complex.ComplexNoiseSumMid[lead] > 500 || complex.ComplexNoiseSumWide[lead] > 700;
}

/// The good leads, and those among them that are noisy or quiet.
struct LeadCensus {
  int good = 0;
  int noisy = 0;
  int quiet = 0;
};

LeadCensus CountLeads(int complex) {
  LeadCensus census;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (ComplexWindow[complex].LeadCodes[lead] < kGoodLead) continue;
    ++census.good;
    if (IsNoisy(complex, lead)) {
      ++census.noisy;
    } else if (ComplexWindow[complex].ComplexNoiseSumWide[lead] < 100) {
      ++census.quiet;
    }
  }
  return census;
}

/// Between two ordinary beats of the same form, a changed ST or T is noise as well.
int RepolarizationNoise(int complex, int lead) {
  const QrsComplex& current = CurrentComplex();
  const bool comparable = complex == kCurrentComplex && current.SameAsPrevious == 1 &&
                          HasClass(PreviousBeat, {kNormalBeat, kSupraventricularBeat, kLateBeat, kPauseBeat});
  if (!comparable || current.LeadCodes[lead] < kGoodLead) return 0;
  return RoundHalfEven(0.5 * BeatRepolDeviation[CurrentBeat][lead]);
}

void AddToTotals(int complex, int lead) {
  QrsComplex& summed = ComplexWindow[complex];
  const int changed_t = RepolarizationNoise(complex, lead);
  summed.ComplexNoiseTotalNear += summed.ComplexNoiseSumNear[lead] + changed_t;
  if (complex < kCurrentComplex || summed.LeadCodes[lead] >= kGoodLead) {
    summed.ComplexNoiseTotalMid += summed.ComplexNoiseSumMid[lead] + changed_t;
    summed.ComplexNoiseTotalWide += summed.ComplexNoiseSumWide[lead] + changed_t;
    summed.ComplexNoisePeak = std::max<int>({summed.ComplexNoisePeak, summed.ComplexNoiseMaxMid[lead], changed_t});
  }
  // Many small deflections don't disturb a complex as their sum suggests.
  summed.ComplexNoiseTotalMid = std::min<int>(summed.ComplexNoiseTotalMid, 5 * summed.ComplexNoisePeak);
}

// ---- Spikes

/// A sharp fall drops by more than this within three samples.
constexpr int kSharpDrop = 25;

/// Most leads have none, which shows in one sweep without a branch.
bool HasSharpFall(const WindowLead& signal, int begin, int end) {
  const SignalStretch samples = signal.Stretch(begin, end + 1);
  std::uint16_t deepest = 0;
  for (int i = 0; i < samples.size() - 3; ++i) deepest = std::max(deepest, DropWithinThree(samples, i));
  return deepest > kSharpDrop;
}

/// After a sharp fall, the next counts only once the signal has jumped up again.
int CountSharpFalls(const WindowLead& signal, int begin, int end) {
  if (!HasSharpFall(signal, begin, end)) return 0;
  int count = 0;
  const auto next_fall = [&](int from) { return FirstFallWithin(signal, from, end - 1, /*reach=*/3, kSharpDrop); };
  for (int x = next_fall(begin); x < end - 1; x = next_fall(x + 1)) {
    ++count;
    const int top_level = signal[x];
    while (top_level - signal[x] <= kSharpDrop) ++x;
    while (x < end - 1 && signal[x + 1] < signal[x] + 10) ++x;
  }
  return count;
}

void FlagSpikyLeadsOf(QrsComplex& complex, int end) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] <= kNoisyLead || CountSharpFalls(WindowLead(lead), complex.QrsEnd, end) <= 2) continue;
    complex.LeadCodes[lead] = kNoisyLead;
    complex.ComplexChangedFlag = 1;
  }
}

}  // namespace

void RankInterbeatDeflection(int complex, int lead, int amplitude) {
  Integer& largest = ComplexWindow[complex].ComplexLargestDeflection[lead];
  Integer& second = ComplexWindow[complex].ComplexSecondDeflection[lead];
  if (amplitude > largest) {
    second = largest;
    largest = amplitude;
  } else if (amplitude > second) {
    second = amplitude;
  }
}

void AddInterbeatDeflection(int lead, int amplitude, int following_complex) {
  QrsComplex& current = CurrentComplex();
  for (auto* sums : {&current.ComplexNoiseSumNear, &current.ComplexNoiseSumMid, &current.ComplexNoiseSumWide}) {
    (*sums)[lead] += amplitude;
  }
  for (auto* maxima : {&current.ComplexNoiseMaxNear, &current.ComplexNoiseMaxMid, &current.ComplexNoiseMaxWide}) {
    (*maxima)[lead] = std::max<int>((*maxima)[lead], amplitude);
  }
  RankInterbeatDeflection(following_complex == kLatestComplex ? kLatestComplex : kCurrentComplex, lead, amplitude);
}

void SummarizeComplexNoise(int complex) {
  QrsComplex& summed = ComplexWindow[complex];
  const LeadCensus census = CountLeads(complex);
  const auto totals = {&summed.ComplexNoiseTotalNear, &summed.ComplexNoiseTotalMid, &summed.ComplexNoiseTotalWide};
  for (Integer* total : totals) *total = 0;
  summed.ComplexNoisePeak = 0;

  for (int lead = 1; lead <= LeadCount; ++lead) {
    ShortInt& code = summed.LeadCodes[lead];
    if (census.good > 0 && code < kGoodLead) continue;

    // Where most leads are noisy, only the worst can be spared.
    if (IsNoisy(complex, lead) && (census.quiet >= census.noisy || IsVeryNoisy(summed, lead))) {
      if (summed.MatchStatus < kFurtherFormMatch && code > kUsableLead) {
        code = kNoisyLead;
        continue;
      }
      code = std::min<int>(code, kGoodLead);
    }
    AddToTotals(complex, lead);
  }

  if (census.good == 0 || census.good == LeadCount) return;
  for (Integer* total : totals) *total = RoundHalfEven(static_cast<double>(*total) / census.good * LeadCount);
}

void FlagSpikyLeads() {
  const int new_onset = NewComplex().Onset;
  FlagSpikyLeadsOf(NewComplex(), new_onset + CurrentQt - Dur100);
  FlagSpikyLeadsOf(LatestComplex(), std::min(LatestComplex().Onset + CurrentQt + Dur50, new_onset));
}

}  // namespace ecg
