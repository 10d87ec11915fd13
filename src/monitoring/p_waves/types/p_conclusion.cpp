#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/previous_t_wave.h"
#include "monitoring/p_waves/types/p_types.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

bool ShowsAtrialActivity() {
  return (BeatPQ[CurrentBeat] != 0 && AgreeingPAmplitudeSum >= 4) || BeatAtrialWaveSum[CurrentBeat] >= 4;
}

/// P waves of which only one is a sinus P wave aren't alike after all. The two ectopic types are too near to each other
/// to say so.
void WithdrawContradictedLikeness() {
  const int match = BeatPMatch[CurrentBeat];
  for (const int beats_back : {1, 2}) {
    if (CurrentBeat - beats_back < 1) continue;
    const int earlier = BeatPMatch[CurrentBeat - beats_back];
    if (match != 0 && earlier != 0 && (match == kSinusP) != (earlier == kSinusP)) PAlikeRecent[beats_back] = 0;
  }
}

/// A P wave whose ends were found rightly lasts as long as that of its type; its ends are more easily missed than
/// overshot.
bool HasUsualDuration() {
  const int duration = BeatPDuration[CurrentBeat];
  const int usual = CurrentPReference().RefPDuration;
  const bool long_enough = duration > usual - Dur60 || (duration > usual - Dur80 && duration > Dur75);
  return long_enough && duration < usual + Dur40;
}

bool PQIsConfirmed(const BeatFindings& findings) {
  const bool well_measured = !findings.PQDoubtful && findings.PQGroupNotNotched && EnoughLeadsShowP(findings);
  const bool familiar = BeatPMatch[CurrentBeat] == CurrentPType || PAlikeRecent[1] > 0 || PAlikeRecent[2] > 0;
  // P waves of the type in between are often flat.
  const bool large_enough = CurrentPType != kOtherAtrialP || BeatPAmplitudeSum[CurrentBeat] > BlockLimit30;
  return well_measured && familiar && large_enough && HasUsualDuration();
}

/// 0 = none fits. A type other than the current one needs more leads behind it.
int PTypeOfBeat(const BeatFindings& findings, const BeatPShape& shape) {
  const int match = BeatPMatch[CurrentBeat];
  if (match == CurrentPType || (match > 0 && EnoughLeadsShowP(findings))) return match;

  const bool sinus_rhythm = CurrentPType == kSinusP;
  const bool well_compared = MostLeadsWereCompared(CurrentComplex());
  if (shape.IsUpright(BlockLimit18) && (sinus_rhythm || well_compared)) return kSinusP;
  if (shape.IsInverted(PWaveLimit36) && (!sinus_rhythm || well_compared) && EnoughLeadsShowP(findings)) {
    return kLowAtrialP;
  }
  return 0;
}

/// What has bent the previous T wave counts as activity between the beats too.
void CountTWaveDeviationAsActivity() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    AllWaveAmplitudeSum[lead] += RoundHalfEven(0.5 * PreviousRepolDeviation(lead));
    Integer& noise = CurrentComplex().ComplexPrecedingNoise[lead];
    noise = std::max<int>(noise, AllWaveAmplitudeSum[lead]);
  }
}

}  // namespace

void ConcludePWave(const BeatFindings& findings) {
  BeatPShape shape = StoreLeadPWaves();
  CompareWithPTypes(findings, shape);
  BeatPMatch[CurrentBeat] = MatchingPType(findings, shape);

  if (!ShowsAtrialActivity()) {
    const bool absent = PWaveIsAbsent();
    PWaveTypes[CurrentBeat] = absent ? kNoPWave : 0;
    if (absent) BeatPQ[CurrentBeat] = 0;
    return;
  }

  WithdrawContradictedLikeness();
  FollowAtrialRhythm(findings, shape);
  if (PQIsConfirmed(findings)) BeatPConfirmed[CurrentBeat] = 1;
  if (const int type = PTypeOfBeat(findings, shape); type != 0) PWaveTypes[CurrentBeat] = type;
  CountTWaveDeviationAsActivity();
  JudgePRecurrence(findings, shape);
}

}  // namespace ecg::atrial
