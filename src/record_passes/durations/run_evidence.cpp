#include "record_passes/durations/run_evidence.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "base/value_sum.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/durations/ectopic_runs.h"
#include "recording/lead_limits.h"

namespace ecg::durations {
namespace {

/// Beats that say nothing about the atria.
constexpr CodeSet kForeignClasses{kArtefactBeat, kVentricularBeat};
constexpr CodeSet kLateClasses{kLateBeat, kPauseBeat};

/// Tells whether a long interval before the beat is one of the rhythm, and no compensating pause.
bool FollowsNarrowBeat(int beat) { return HasOtherClass(beat - 1, {kVentricularBeat, kAberrantBeat}); }

// ---- Atrial waves

bool HasClearP(const AtrialBeat& beat) { return 1.5 * beat.other_waves < beat.p_wave; }

bool HasLoneP(const AtrialBeat& beat) {
  return HasClearP(beat) && beat.other_waves < BlockLimit24 && beat.p_wave >= BlockLimit24;
}

/// The other atrial waves rival the P wave. The larger they are, the further they may fall short of it.
bool HasFibrillationWaves(const AtrialBeat& beat) {
  const int waves = beat.other_waves;
  const auto rival_p = [&](double factor, int least) { return factor * waves >= beat.p_wave && waves >= least; };
  return rival_p(1.0, BlockLimit24) || rival_p(1.4, BlockLimit60) || rival_p(1.6, PWaveLimit75);
}

bool IsLongInRun(int beat, int mean_rr) {
  if (HasClass(beat, kLateClasses)) return true;
  const int rr = BeatRR[beat];
  return FollowsNarrowBeat(beat) && (rr > 1.5 * mean_rr || (rr > 1.5 * BeatRR[beat - 1] && rr > 1.4 * mean_rr));
}

void TallyBeat(int number, int mean_rr, RunEvidence& evidence) {
  const AtrialBeat beat(number);
  ++evidence.beats;
  if (IsLongInRun(number, mean_rr)) {
    if (0.9 * beat.other_waves > beat.p_wave && beat.other_waves >= BlockLimit24) {
      ++evidence.pause_waves;
    } else if (HasLoneP(beat) && beat.HasSinusPType()) {
      ++evidence.pause_p;
    }
  }
  evidence.no_p += beat.p_type == kNoPWave;
  evidence.changed_p += beat.has_changed_p;
  evidence.sinus_p += beat.HasSinusPType();
  evidence.long_pq += (beat.HasNoPType() || beat.HasSinusPType()) && BeatPQ[number] > Dur75;
  if (HasClearP(beat)) {
    evidence.clear_sinus_p += beat.HasSinusPType() && !beat.has_changed_p;
    evidence.clear_inverted_p += beat.p_type == kLowAtrialP;
    evidence.clear_other_p += beat.p_type == kOtherAtrialP || beat.has_changed_p;
  }
  if (HasFibrillationWaves(beat)) {
    ++evidence.fibrillation_waves;
  } else if (HasLoneP(beat)) {
    ++evidence.lone_p;
  }
}

/// Tells whether a beat next to the run ends a long interval: so many times the mean one, and the reference one.
bool IsLongBesideRun(int beat, int mean_rr, double of_mean, double of_reference) {
  if (HasClass(beat, kLateClasses)) return true;
  const int rr = BeatRR[beat];
  return !HasClass(beat, kArtefactBeat) && FollowsNarrowBeat(beat) && rr > of_mean * mean_rr &&
         (rr > of_reference * BeatReferenceRR[beat] || rr > 1.5 * mean_rr);
}

/// A slower beat with a clear sinus P wave that ends a long interval, or keeps step with another such beat.
bool IsSinusBeside(int number, int neighbour_number, int mean_rr) {
  const AtrialBeat beat(number);
  const bool is_slow = beat.rr > 1.25 * mean_rr || beat.rr > 0.9 * beat.reference_rr;
  if (!is_slow || !beat.HasSinusP(2, BlockLimit24)) return false;
  if (IsLongBesideRun(number, mean_rr, 1.3, 0.9)) return true;

  const AtrialBeat neighbour(neighbour_number);
  const bool is_at_end = neighbour_number > number && number >= BeatCount - 2;
  if (is_at_end || beat.rr == 0) return false;
  const double ratio = static_cast<double>(neighbour.rr) / beat.rr;
  return ratio > 0.9 && ratio < 1.1 && neighbour.HasSinusP(2, BlockLimit24);
}

/// Long intervals with prevailing atrial waves among the two beats before (stride -1) or behind (1) a bound of the run,
/// unless sinus rhythm comes first.
int CountPauseWavesBeside(int bound, int stride, int mean_rr) {
  const double share = stride < 0 ? 0.8 : 0.9;
  int count = 0;
  for (const int number : {bound + stride, bound + 2 * stride}) {
    if (number < 1 || number >= BeatCount) break;
    const AtrialBeat beat(number);
    if (share * beat.other_waves > beat.p_wave && beat.other_waves >= BlockLimit30) {
      count += IsLongBesideRun(number, mean_rr, 1.4, 1.1);
    } else if (IsSinusBeside(number, number + stride, mean_rr)) {
      break;
    }
  }
  return count;
}

// ---- Intervals

int MeasureIrregularity() {
  constexpr CodeSet kFromAtria = kSupraventricularGroup | CodeSet{kNormalBeat, kLateBeat, kPseudofusionBeat};
  std::int64_t sum = 0;
  int count = 0;
  for (int beat = SvRun.FirstBeat + 1; beat < SvRun.LastBeat; ++beat) {
    if (!HasClass(beat - 1, kFromAtria) || !HasClass(beat, kFromAtria) || !HasClass(beat + 1, kFromAtria)) continue;
    sum += std::abs(2 * BeatRR[beat] - BeatRR[beat - 1] - BeatRR[beat + 1]);
    ++count;
  }
  return RoundedMean(sum, 2 * count);
}

/// Mean of the first intervals, up to `most`, of the beats that `takes` accepts on a walk from `first` while `goes_on`;
/// 0 = none.
int MeanOfFirst(int most, int first, int stride, const auto& goes_on, const auto& takes) {
  ValueSum intervals;
  for (int beat = first; intervals.count < most && goes_on(beat); beat += stride) {
    if (takes(beat)) intervals.Add(BeatRR[beat]);
  }
  return intervals.Mean();
}

/// How far a beat lies from a bound of the run, in the direction of the walk.
int Distance(int bound, int beat, int stride) { return stride * (BeatOnset[beat] - BeatOnset[bound]); }

int MeanInside(int bound, int stride) {
  return MeanOfFirst(
      2, bound, stride,
      [=](int beat) {
        return beat >= SvRun.FirstBeat && beat <= SvRun.LastBeat && Distance(bound, beat, stride) < Dur2000;
      },
      IsCleanInterval);
}

/// Tells whether a beat outside the run belongs to the slower rhythm around it.
bool IsCalm(int beat, int mean_rr) { return HasClass(beat, kNormalBeat) || BeatRR[beat] > mean_rr; }

int MeanBefore(int mean_rr) {
  const int bound = SvRun.FirstBeat;
  return MeanOfFirst(
      2, bound - 1, -1,
      [=](int beat) { return beat > 1 && Distance(bound, beat, -1) < Dur2500 && RhythmMarks[beat] < 0; },
      [=](int beat) { return IsCalm(beat, mean_rr) && HasOtherClass(beat - 1, kArtefactBeat); });
}

int MeanAfter(int mean_rr) {
  const int bound = SvRun.LastBeat;
  return MeanOfFirst(
      3, bound + 1, 1,
      [=](int beat) { return beat < BeatCount && Distance(bound, beat, 1) < Dur2500 && RhythmMarks[beat] < 0; },
      [=](int beat) { return IsCalm(beat, mean_rr) && (beat == bound + 1 || IsCalm(beat - 1, mean_rr)); });
}

float Ratio(int outside, int inside) {
  return outside > 0 && inside > 0 ? static_cast<float>(outside) / static_cast<float>(inside) : 1;
}

// ---- The shape of P

struct MeanPWave {
  int beats = 0;
  int positive = 0;
  int negative = 0;
};

MeanPWave MeanPWaveOf(int first, int last, int lead) {
  MeanPWave sum;
  for (int beat = std::max(first, 1); beat <= last; ++beat) {
    if (HasClass(beat, kForeignClasses) || BeatLeadPValid[beat][lead] == 0) continue;
    ++sum.beats;
    sum.positive += BeatLeadPPositive[beat][lead];
    sum.negative += BeatLeadPNegative[beat][lead];
  }
  return {sum.beats, RoundedMean(sum.positive, sum.beats), RoundedMean(sum.negative, sum.beats)};
}

}  // namespace

RunEvidence GatherRunEvidence(int mean_rr) {
  RunEvidence evidence;
  for (int beat = SvRun.FirstBeat; beat <= SvRun.LastBeat; ++beat) {
    if (!HasClass(beat, kForeignClasses)) TallyBeat(beat, mean_rr, evidence);
  }
  evidence.pause_waves += CountPauseWavesBeside(SvRun.FirstBeat, -1, mean_rr);
  evidence.pause_waves += CountPauseWavesBeside(SvRun.LastBeat, 1, mean_rr);
  evidence.irregularity = MeasureIrregularity();
  if (VRun.Beats == 0) {
    evidence.onset_ratio = Ratio(MeanBefore(mean_rr), MeanInside(SvRun.FirstBeat, 1));
    evidence.offset_ratio = Ratio(MeanAfter(mean_rr), MeanInside(SvRun.LastBeat, -1));
  }
  return evidence;
}

PWaveChange MeasurePWaveChange() {
  PWaveChange result;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const MeanPWave run = MeanPWaveOf(SvRun.FirstBeat, SvRun.LastBeat, lead);
    const MeanPWave before = MeanPWaveOf(SvRun.FirstBeat - 4, SvRun.FirstBeat - 1, lead);
    if (run.beats <= 1 || before.beats <= 1) continue;
    result.change += (run.positive - before.positive) - (run.negative - before.negative);
    result.height_before += before.positive;
  }
  return result;
}

}  // namespace ecg::durations
