#include "record_analysis/rhythm/conduction_block.h"

#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/record_signal.h"

namespace ecg {
namespace {

using namespace rhythm;

/// Within 100 ms.
bool Agree(int a, int b) { return std::abs(a - b) < 25; }

bool HasClearP(Cycle cycle) { return cycle.In(wes) > 3 * LeadSumLimit; }

/// The P wave of a block cycle may lie anywhere before its QRS, and then passes for a delta wave.
void ForgetDeltaWaves(Cycle cycle) {
  for (const int lead : LeadsOfPass(cycle.pass)) cycle.In(CycleFormCodes, lead)[EcgLeadCode::kWpw] = 0;
}

// ---- Whether the cycle can be judged

/// Single P waves before the cycle against trains of fibrillation waves, over the leads.
bool ShowsSinglePWaves(Cycle cycle) {
  constexpr Table<int, 0, 5> kTrainWeights{0, 0, 1, 2, 0, 3};  // by WaveCode
  int single = 0;
  int weak = 0;
  int trains = 0;
  for (const int lead : LeadsOfPass(cycle.pass)) {
    const int code = cycle.Code(lead, EcgLeadCode::kFibrillation);
    const int in_t_wave = cycle.IsFirst() ? 0 : cycle.Previous().In(CycleTAmplitude, lead) - AtrialActivityLevel[lead];
    if (code == WaveCode::kExtraP) {
      single += 2;
    } else if (code != 0) {
      trains += kTrainWeights[code];
    } else if (in_t_wave > 7) {
      single += in_t_wave > 10 ? 3 : 2;
    } else if (in_t_wave > 4) {
      ++weak;
    } else if (cycle.In(CyclePWavePosition, lead) > 0) {
      const int height = cycle.In(CyclePWavePeak, lead);
      single += (height > 4) + (height > 7) + (height > 10);
    }
  }
  return 2 * trains < single || 2 * trains <= weak;
}

bool CanBeJudged(Cycle cycle) {
  const bool close_behind_artefact =
      !cycle.IsFirst() && cycle.Previous().Type() == kExcludedCycle && cycle.RRBefore() < 0.9 * PassMeanRR[cycle.pass];
  return !close_behind_artefact && (!Found(RhythmFinding::kFibrillation) || ShowsSinglePWaves(cycle));
}

// ---- Mobitz 1

/// Over three cycles from this one on.
bool PqLengthensFrom(Cycle first) {
  for (int i = 0; i < 3; ++i) {
    if (first.Next(i).In(wes) <= 2.5F * LeadSumLimit) return false;
  }
  const float shortest = first.In(Dpq);
  const float middle = first.Next().In(Dpq);
  const float longest = first.Next(2).In(Dpq);
  return middle > 0.2 && middle > shortest && longest > middle && longest > shortest + 0.07;
}

void NoteLengthening(Cycle first) {
  IzmPq = PqChange::kLengthening;
  ResultValue(EcgParameter::kPq) = first.In(Dpq);
  ResultValue(EcgParameter::kShortestPq) = PqMin;
  ResultValue(EcgParameter::kLongestPq) = PqMax;
}

/// Once the PQ has been seen to lengthen, every pause of the record is put down to it. Returns whether this one is.
bool RaiseMobitz1(Cycle cycle) {
  if (cycle.number > 3 && PqLengthensFrom(cycle.Previous(3))) NoteLengthening(cycle.Previous(3));
  if (cycle.number < Cikl[cycle.pass] - 1 && PqLengthensFrom(cycle)) NoteLengthening(cycle);
  if (IzmPq != PqChange::kLengthening) return false;
  Raise(RhythmFinding::kMobitz1);
  ForgetDeltaWaves(cycle);
  return true;
}

// ---- A P wave without a QRS

/// The wave in the T wave before the cycle, 0 = none.
int WaveInPreviousT(Cycle cycle) { return cycle.IsFirst() ? 0 : std::max<int>(cycle.Previous().In(TWavePPosition), 0); }

/// Whether a lead that shows that wave agrees with the others on the wave in the cycle's own T wave.
bool LeadConfirmsWave(Cycle cycle) {
  return std::ranges::any_of(LeadsOfPass(cycle.pass), [&](int lead) {
    return ShowsAtria(lead) && cycle.Previous().In(CycleTAmplitude, lead) != 0 &&
           Agree(cycle.In(CycleTPoint, lead), cycle.In(TWavePPosition));
  });
}

/// Whether the wave lies midway between the beats of the atria on both sides: P waves, or else waves in T waves.
bool LiesMidwayBetweenAtrialBeats(Cycle cycle, int wave) {
  const Cycle previous = cycle.Previous();
  const int earlier_wave = cycle.RRBefore() - 50 > previous.RRBefore() ? WaveInPreviousT(previous) : 0;
  const int later_wave = cycle.In(TWavePPosition);

  const int before = previous.In(CyclePPosition) > 0 ? previous.In(CyclePPosition) : earlier_wave;
  int behind = cycle.In(CyclePPosition);
  if (behind <= 0 && cycle.RRBefore() > cycle.RRAfter() + 50) behind = later_wave;
  const int from_before = before > 0 ? wave - before : 0;
  const int to_behind = behind > 0 ? behind - wave : 0;

  if (Agree(from_before, to_behind)) return true;
  if (from_before < to_behind) return earlier_wave > 0 && Agree(wave - earlier_wave, to_behind);
  return cycle.RRBefore() < cycle.RRAfter() - 50 && later_wave > 0 && Agree(later_wave - wave, from_before);
}

/// Position of a P wave before the cycle that may not have been conducted, 0 or less = none.
int FindLonePWave(Cycle cycle) {
  const int in_t_wave = WaveInPreviousT(cycle);
  if (in_t_wave > 0 && LiesMidwayBetweenAtrialBeats(cycle, in_t_wave)) return in_t_wave;
  if (cycle.In(CycleExtraPWave) > 0) return cycle.In(CycleExtraPWave);
  // No impulse takes that long to reach the ventricles.
  const bool far_ahead = HasClearP(cycle) && cycle.In(Dpq) > 0.6 && cycle.In(CycleQrsOnset) > 0;
  return far_ahead ? cycle.In(CycleQrsOnset) - RoundHalfEven(cycle.In(Dpq) * kSamplesPerSecond) : 0;
}

/// An early P wave finds the ventricles still busy, which is no fault of the conduction.
bool IsEarlyPWave(Cycle cycle, int wave) {
  if (cycle.IsFirst() || cycle.Previous().In(CyclePPosition) <= 0) return false;
  const int interval = wave - cycle.Previous().In(CyclePPosition);
  return interval < 0.85 * P_P_mean && interval < P_P_mean - 25 && cycle.Previous().In(CycleQrsOnset) + 60 < wave;
}

// ---- A pause without a P wave

/// The pulse swings: an ordinary interval beside the pause is nearly as long.
bool IsPartOfSlowing(Cycle cycle) {
  const int mean = PassMeanRR[cycle.pass];
  const int pause = cycle.RRBefore();
  const auto nearly_as_long = [&](int interval, double ratio) {
    return interval > 0 && interval < ratio * mean && pause < ratio * interval;
  };
  const Cycle previous = cycle.Previous();
  if (previous.IsOrdinary() && nearly_as_long(previous.RRBefore(), pause < 375 ? 1.5 : 1.4)) return true;
  return !cycle.IsLast() && cycle.Next().IsOrdinary() && nearly_as_long(cycle.RRAfter(), 1.4);
}

/// A beat of the sinus node has dropped out: the pause is twice the mean, or twice its neighbours.
bool IsDoubleInterval(Cycle cycle) {
  const int mean = PassMeanRR[cycle.pass];
  const int pause = cycle.RRBefore();
  const int before = cycle.Previous().RRBefore();
  const int after = cycle.RRAfter();
  if (pause > 1.98 * mean) return true;
  const bool doubles_previous = cycle.number > 2 && pause > 1.98 * before && cycle.Previous().IsOrdinary();
  if (doubles_previous) return true;

  // A pause a little short of double must stand out on both sides, unless a second pause follows it.
  const auto exceeds = [&](double of_mean, double of_before, double of_after) {
    const bool exceeds_before = cycle.number <= 2 || pause > of_before * before;
    const bool exceeds_after = cycle.IsLast() || pause > of_after * after || after > 1.85 * mean;
    return pause > of_mean * mean && exceeds_before && exceeds_after;
  };
  return exceeds(1.87, 1.85, 1.77) || exceeds(1.85, 1.95, 1.95);
}

bool FollowsSinoatrialBlock(Cycle cycle) {
  return !cycle.IsFirst() && IsAmong(cycle.Previous().Type(), {kOrdinaryCycle, kExcludedCycle}) &&
         !IsPartOfSlowing(cycle) && IsDoubleInterval(cycle);
}

// ---- Counting

bool FollowsBlockedPWave(Cycle cycle) {
  const int wave = FindLonePWave(cycle);
  const int own_p = cycle.In(CyclePPosition);
  // So close to a clear P wave, and yet not that wave itself, it is no beat of the atria.
  const bool too_close = own_p > 0 && HasClearP(cycle) && std::abs(own_p - wave) > 20 && own_p - wave < 100;
  return wave > 0 && !too_close;
}

bool FollowsLargeWaveInT(Cycle cycle) {
  int height = 0;
  for (const int lead : LeadsOfPass(cycle.pass)) height += cycle.Previous().In(CycleTAmplitude, lead);
  return height > 5 * LeadLimit2 + 10;
}

}  // namespace

void CheckConductionBlock(int pass, int cycle_number) {
  const Cycle cycle{pass, cycle_number};
  if (!CanBeJudged(cycle) || RaiseMobitz1(cycle)) return;

  const int in_t_wave = WaveInPreviousT(cycle);
  const int wave = in_t_wave > 0 && LeadConfirmsWave(cycle) ? in_t_wave : FindLonePWave(cycle);
  if (wave > 0) {
    Raise(IsEarlyPWave(cycle, wave) ? RhythmFinding::kBlockedExtrasystole : RhythmFinding::kMobitz2);
    ForgetDeltaWaves(cycle);
  } else if (FollowsSinoatrialBlock(cycle)) {
    Raise(RhythmFinding::kSinoatrialBlock);
  }
}

int CountBlockedCycles(int pass) {
  int blocked = 0;
  for (const Cycle cycle : CyclesOfPass(pass, kWithPrevious)) {
    if (!CanBeJudged(cycle)) continue;
    if (IzmPq == PqChange::kLengthening && cycle.RRBefore() > 1.4 * PassMeanRR[pass]) {
      RaiseMobitz1(cycle);
    } else if (FollowsBlockedPWave(cycle)) {
      ++blocked;
      if (FollowsLargeWaveInT(cycle)) ++LargeBlockedWaveCount;
    }
  }
  return blocked;
}

}  // namespace ecg
