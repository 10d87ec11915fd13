#include "record_passes/durations/fibrillation_bounds.h"

#include "record_passes/durations/ectopic_runs.h"
#include "recording/lead_limits.h"

namespace ecg::durations {
namespace {

/// The search for the end asks more of a fast beat than that for the start, since the sinus rhythm behind a paroxysm
/// is often fast, too; and it accepts more signs of an irregular one.
class BoundSearch {
 public:
  BoundSearch(Towards direction, int mean_rr)
      : forwards_(direction == Towards::kEnd), stride_(static_cast<int>(direction)), mean_rr_(mean_rr) {}

  BoundVerdict Judge(int beat) const {
    const bool is_ventricular_run = HasClass(beat, {kVentricularBeat, kAberrantBeat}) && HasMark(beat, kRunMarks);
    if (is_ventricular_run) return BoundVerdict::kStops;
    if (HasFittingInterval(beat) || HasOwnWaves(beat) || HasWaves(beat + stride_, false)) return BoundVerdict::kJoins;
    if (HasClass(beat, kArtefactBeat)) return BoundVerdict::kUnknown;
    return GoesOnBeyond(beat) ? BoundVerdict::kJoins : BoundVerdict::kStops;
  }

 private:
  bool IsLikeRun(int rr) const { return rr < mean_rr_ + RrTolerance; }
  bool IsFast(int rr, int reference_rr) const { return IsLikeRun(rr) && (!forwards_ || rr < 0.8 * reference_rr); }

  bool HasFittingInterval(int number) const {
    const AtrialBeat beat(number);
    if (IsFast(beat.rr, beat.reference_rr)) return true;

    const bool is_early = (beat.rr < 1.15 * mean_rr_ && beat.rr < 0.9 * beat.reference_rr) ||
                          (forwards_ && beat.rr < 1.25 * mean_rr_ && beat.rr < 0.7 * beat.reference_rr);
    const int neighbour_rr = AtBeat(BeatRR, number + stride_);
    const bool is_unsteady = beat.rr > 1.12 * neighbour_rr || beat.rr < 0.8928571428571428 * neighbour_rr;
    return is_early && (is_unsteady || beat.has_changed_p || (forwards_ && beat.HasNoPType()));
  }

  /// The larger the atrial waves, the larger a P wave beside them may be. Small ones need a sign in the timing.
  static bool HasWaves(int number, bool has_fast_beats_behind) {
    const AtrialBeat beat(number);
    const int waves = beat.other_waves;
    const bool is_off_time = beat.rr < 0.88 * beat.reference_rr || beat.rr > 1.12 * beat.reference_rr;
    if (waves >= beat.p_wave && waves >= BlockLimit24 &&
        (waves >= BlockLimit60 || is_off_time || has_fast_beats_behind)) {
      return true;
    }
    return (2 * waves >= beat.p_wave && waves >= BlockLimit60) || (3 * waves >= beat.p_wave && waves >= PWaveLimit75);
  }

  bool HasOwnWaves(int beat) const {
    const int reference_rr = BeatReferenceRR[beat];
    return HasWaves(beat, forwards_ && (IsFast(AtBeat(BeatRR, beat + 1), reference_rr) ||
                                        IsFast(AtBeat(BeatRR, beat + 2), reference_rr)));
  }

  /// Two slow beats at the same pace, both with a clear sinus P.
  bool BeginsSinusPair(int number) const {
    const AtrialBeat beat(number);
    const AtrialBeat neighbour(number + stride_);
    const bool is_slow = beat.rr > 1.3 * mean_rr_ || beat.rr > 0.9 * beat.reference_rr;
    if (!is_slow || beat.rr == 0) return false;
    const double ratio = static_cast<double>(neighbour.rr) / beat.rr;
    const bool is_steady = (ratio > 0.9 && ratio < 1.1) || (ratio > 0.85 && ratio < 1.15 && beat.rr > 1.5 * mean_rr_);
    return is_steady && beat.HasSinusP(3, BlockLimit24) && neighbour.HasSinusP(3, BlockLimit24);
  }

  /// A beat that shows nothing itself still belongs to the fibrillation if the ten beats from it on show that twice,
  /// and no sinus rhythm.
  bool GoesOnBeyond(int first) const {
    int signs = 0;
    for (int i = 0, beat = first; i < 10 && (forwards_ ? beat < BeatCount : beat > 1); ++i, beat += stride_) {
      const bool is_fast_pair = IsFast(BeatRR[beat], BeatReferenceRR[beat]) && IsLikeRun(BeatRR[beat + stride_]);
      if (HasOwnWaves(beat) || is_fast_pair) {
        signs += BeatAtrialWaveSum[beat] >= 2 * BlockLimit60 ? 2 : 1;
        if (forwards_ && signs > 1) return true;
      } else if (BeginsSinusPair(beat)) {
        return false;
      }
    }
    return signs > 1;
  }

  const bool forwards_;
  const int stride_;
  const int mean_rr_;
};

}  // namespace

BoundVerdict JudgeBoundBeat(int beat, Towards direction, int mean_rr) {
  return BoundSearch(direction, mean_rr).Judge(beat);
}

}  // namespace ecg::durations
