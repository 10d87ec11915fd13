// Does the P wave repeat those of the three beats before? An early beat whose P wave doesn't is an atrial extrasystole
// rather than a whim of the sinus node.

#include <algorithm>
#include <cmath>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/current_beat.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/types/p_phases.h"
#include "monitoring/p_waves/types/p_types.h"
#include "monitoring/p_waves/types/type_learning.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

/// The window keeps nothing of this complex, so it always counts as quiet.
constexpr int kOldestComparedComplex = 5;

bool ShowsPAboveNoise(int beat, int lead, int noise) {
  return BeatLeadPValid[beat][lead] > 0 && BeatLeadPQ[beat][lead] > 0 && noise < kNoisyDeflection &&
         (2 * noise <= PhasesOfBeat(beat, lead).Swing() || noise < 5);
}

bool IsClearLead(int lead) { return ShowsPAboveNoise(CurrentBeat, lead, AllWaveAmplitudeSum[lead]); }

bool HasLevelBaseline(int lead) { return std::abs(CommonOnsetSlope[lead][kFromPreviousBeat] * RateFactor) < 0.2; }

/// The clear leads of the beat, with the sums of their usual and their present P amplitudes.
struct ClearLeads {
  int count = 0;
  int usual_amplitude = 0;
  int amplitude = 0;
};

ClearLeads SumUpClearLeads() {
  ClearLeads clear;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!IsClearLead(lead)) continue;
    ++clear.count;
    clear.usual_amplitude += CurrentPReference().RefSwing[lead];
    clear.amplitude += LeadPAmplitude[lead];
  }
  return clear;
}

struct BeatComparison {
  int leads = 0;
  int common = 0;
  /// As far as the noise of both beats doesn't explain it.
  int difference = 0;
};

BeatComparison CompareWithComplex(int complex) {
  const int beat = BeatOfComplex(complex);
  BeatComparison sums;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int earlier_noise = ComplexWindow[complex].ComplexLargestDeflection[lead];
    if (!IsClearLead(lead) || !HasLevelBaseline(lead) || !ShowsPAboveNoise(beat, lead, earlier_noise)) continue;

    const PPhases own = PhasesOfBeat(CurrentBeat, lead);
    const PPhases earlier = PhasesOfBeat(beat, lead);
    const int noise = earlier_noise + CurrentComplex().ComplexLargestDeflection[lead];
    ++sums.leads;
    sums.common += CommonHeight(own, earlier);
    sums.difference += std::max(0, HeightDifference(own, earlier) - noise);

    // A notch counts where the type and the earlier beat agree on whether there should be one.
    const bool usually_notched = CurrentPReference().RefNotchVotes[lead] > 0;
    if (LeadPComposite[lead] > 0 && usually_notched == (BeatLeadPNotched[beat][lead] > 0)) {
      ++(usually_notched ? sums.common : sums.difference);
    }
  }
  return sums;
}

bool IsAlike(const BeatComparison& sums, int clear_amplitude) {
  const int margin = sums.common - sums.difference;
  return 2 * sums.difference < sums.common && margin > 0.35 * AgreeingPAmplitudeSum && margin > 0.35 * clear_amplitude;
}

/// A difference says nothing when the P wave rides on the T wave, or when the earlier beat is ectopic itself.
bool IsUnlike(const BeatComparison& sums, int beat) {
  if (CurrentRR() <= Dur500 || HasClass(beat, kEctopicClasses)) return false;
  if (2 * sums.difference < sums.common || sums.difference <= 8) return false;
  const bool matches_another_type = BeatPMatch[CurrentBeat] > 0 && BeatPMatch[CurrentBeat] != CurrentPType;
  return matches_another_type || 1.25 * sums.difference > sums.common;
}

struct RecentBeatVotes {
  int alike = 0;
  int unlike = 0;
};

RecentBeatVotes AskRecentBeats(int clear_amplitude) {
  RecentBeatVotes votes;
  for (int complex = kPreviousComplex; complex <= kOldestComparedComplex && BeatOfComplex(complex) >= 1; ++complex) {
    const BeatComparison sums = CompareWithComplex(complex);
    if (sums.leads < LeadQuorum) continue;
    if (IsAlike(sums, clear_amplitude)) {
      ++votes.alike;
    } else if (IsUnlike(sums, BeatOfComplex(complex))) {
      ++votes.unlike;
    }
  }
  return votes;
}

/// 0 = no verdict.
int Recurrence(const BeatPShape& shape) {
  const TypeComparison& against_type = shape.Against[CurrentPType];
  const int usual_size = SwingSum(CurrentPReference());
  const int deviation = against_type.TypeShiftPositive + against_type.TypeShiftNegative;
  const bool near_type = 2 * deviation < usual_size;
  const bool far_from_type = usual_size < 1.8 * deviation && deviation > 8;

  const bool sinus_rhythm = CurrentPType == kSinusP;
  const bool clean_sinus_p =
      PWaveTypes[CurrentBeat] == kSinusP && 3 * against_type.TypeMismatchSum < against_type.TypeMatchSum;
  if (sinus_rhythm && clean_sinus_p && near_type) return kLikeRecentP;

  const ClearLeads clear = SumUpClearLeads();
  const bool clear_leads_show_little = std::max(clear.usual_amplitude, clear.amplitude) < 0.4 * usual_size;
  if (clear.count < LeadQuorum || clear_leads_show_little) return 0;

  const RecentBeatVotes votes = AskRecentBeats(clear.amplitude);
  if (votes.alike >= 2 && near_type) return kLikeRecentP;
  if (votes.unlike >= (far_from_type ? 1 : 2)) return kUnlikeRecentP;
  return sinus_rhythm && BeatPMatch[CurrentBeat] == kLowAtrialP ? kUnlikeRecentP : 0;
}

}  // namespace

void JudgePRecurrence(const BeatFindings& findings, const BeatPShape& shape) {
  if (CurrentComplex().ComplexPLeadCount < LeadQuorum || findings.PLeadWeight < PWaveFactor) return;
  if (const int verdict = Recurrence(shape); verdict != 0) BeatPRecurrence[CurrentBeat] = verdict;
}

}  // namespace ecg::atrial
