#include "record_passes/durations/run_rhythm.h"

#include "recording/start_references.h"

namespace ecg::durations {
namespace {

class RunNaming {
 public:
  RunNaming(const RunEvidence& evidence, int mean_rr, int heart_rate)
      : run_(evidence), mean_rr_(mean_rr), excess_(heart_rate - NormalRateLimit) {}

  std::optional<int> Name() const {
    if (IsFibrillation()) return kFibrillationRhythm;
    if (IsTachycardia()) return NameTachycardia();
    return NameSlowerRun();
  }

 private:
  /// That share of the run's beats.
  double Share(double share) const { return share * run_.beats; }
  /// That share of the interval to which the heart had settled before.
  double OfReference(double share) const { return share * BeatReferenceRR[SvRun.FirstBeat]; }
  double RelativeIrregularity() const { return static_cast<double>(run_.irregularity) / mean_rr_; }

  // ---- Fibrillation: the more irregular the intervals, the fewer atrial waves it takes

  bool PausesShowSinusP() const { return 2 * run_.pause_waves < run_.pause_p && run_.pause_p > 1; }

  bool PausesShowFibrillation() const {
    const bool are_enough = run_.pause_waves > run_.pause_p && (run_.pause_waves > 1 || run_.beats < 25);
    return are_enough && (mean_rr_ < ShortRRLimit || run_.irregularity > Dur50 || run_.lone_p < Share(0.4));
  }

  bool WavesShowFibrillation() const {
    const int waves = run_.fibrillation_waves;
    if (waves <= 1) return false;
    return (waves > Share(0.25) && waves >= 1.4 * run_.lone_p && run_.irregularity > Dur50) ||
           (waves > Share(0.1) && waves >= run_.lone_p && run_.irregularity > Dur100);
  }

  bool IntervalsShowFibrillation() const {
    const bool is_irregular = run_.irregularity > Dur100 || (run_.irregularity > Dur50 && RelativeIrregularity() > 0.1);
    const bool has_waves = run_.pause_waves > run_.pause_p || 2 * run_.fibrillation_waves > run_.lone_p;
    if (run_.beats > 5 && is_irregular && has_waves && run_.clear_sinus_p < Share(0.5)) return true;
    const bool is_chaotic = run_.irregularity > Dur80 && RelativeIrregularity() > 0.15;
    return run_.beats > 2 && is_chaotic && 3 * run_.lone_p <= run_.beats;
  }

  bool IsFibrillation() const {
    return !PausesShowSinusP() && (PausesShowFibrillation() || WavesShowFibrillation() || IntervalsShowFibrillation());
  }

  /// Few beats with waves of fibrillation, though more than `least`, and still fewer with a lone P.
  bool HasSomeFibrillationWaves(int least) const {
    const int waves = run_.fibrillation_waves;
    return waves > Share(0.04) && waves > least && waves > run_.lone_p;
  }

  // ---- Signs of the sinus node: its P waves, and a rate that changes by degrees

  bool HasManySinusP() const {
    return run_.clear_sinus_p >= Share(0.4) || run_.sinus_p > Share(0.45) || run_.long_pq >= Share(0.5);
  }
  bool HasSomeSinusP() const {
    return run_.clear_sinus_p >= Share(0.3) || run_.sinus_p > Share(0.35) || run_.long_pq > Share(0.4);
  }
  bool HasFewSinusP() const {
    return run_.clear_sinus_p >= Share(0.15) || run_.sinus_p > Share(0.2) || run_.long_pq >= Share(0.22);
  }

  /// Tells whether the rate jumps by the first ratio at one end of the run, and by the second one at both.
  bool IsAbrupt(double at_one, double at_both) const {
    return (run_.onset_ratio >= at_one || run_.offset_ratio >= at_one) && run_.onset_ratio >= at_both &&
           run_.offset_ratio >= at_both;
  }
  bool IsClearlyAbrupt() const { return IsAbrupt(1.4, 1.3); }

  bool StaysBelow(double onset, double offset) const { return run_.onset_ratio < onset && run_.offset_ratio < offset; }
  bool IsGradual() const { return StaysBelow(1.25, 1.25) || StaysBelow(1.1, 1.3) || StaysBelow(1.3, 1.15); }

  bool IsSmoothWithFewSinusP() const { return HasFewSinusP() && run_.irregularity <= Dur20 && !IsAbrupt(1.3, 1.2); }

  // ---- Fast runs

  /// Near the limit of the rate it takes a heart that was much slower before.
  bool IsTachycardia() const {
    if (excess_ >= 5) return true;
    return excess_ >= -9 && mean_rr_ <= OfReference(excess_ >= 0 ? 0.75 : 0.6);
  }

  int NameTachycardia() const {
    const bool is_moderate = excess_ < 25;
    const bool is_within_sinus_range = excess_ < 50;
    const bool has_waves = run_.fibrillation_waves > Share(0.2) && 1.6 * run_.fibrillation_waves >= run_.lone_p &&
                           run_.sinus_p <= Share(0.75);
    const bool is_plainly_sinus = is_moderate && run_.clear_sinus_p > Share(0.75) && StaysBelow(2, 2);

    if (is_within_sinus_range && !has_waves && HasManySinusP() && run_.irregularity < Dur50 &&
        (IsGradual() || is_plainly_sinus)) {
      return kSinusArrhythmia;
    }
    if (HasSomeFibrillationWaves(1) && run_.irregularity > Dur50) return kFibrillationRhythm;
    if (is_plainly_sinus) return kSinusArrhythmia;
    if (run_.clear_sinus_p >= 3) {
      if (is_within_sinus_range && HasManySinusP() && run_.irregularity <= Dur30 && !IsClearlyAbrupt())
        return kSinusArrhythmia;
      if (is_moderate && IsSmoothWithFewSinusP()) return kSinusArrhythmia;
    }
    return kSupraventricularTachycardia;
  }

  // ---- The others

  /// Tells whether P has lost most of its height, and enough in every lead, to come from another place.
  static bool HasPWaveMoved() {
    const PWaveChange p = MeasurePWaveChange();
    return p.change <= -0.65 * p.height_before && 3 * p.change <= -5 * LeadCount;
  }

  /// The shorter the run, the less its intervals can show.
  bool IsIrregularForItsLength() const {
    return run_.irregularity > Dur50 || (run_.irregularity > Dur30 && run_.beats < 11) || run_.beats < 6;
  }

  bool IsFastForThisHeart() const {
    return (excess_ >= 5 && mean_rr_ < OfReference(0.8)) || (excess_ >= 0 && mean_rr_ < OfReference(0.75)) ||
           (excess_ >= -10 && mean_rr_ < OfReference(0.7));
  }

  std::optional<int> NameSlowerRun() const {
    if (run_.clear_inverted_p > Share(0.65) && run_.clear_inverted_p > 2) return kAtrialRhythm;
    const int odd_p = run_.clear_inverted_p + run_.clear_other_p + run_.no_p + run_.changed_p;
    if (odd_p >= Share(0.65)) return kDoubtfulAtrialRhythm;
    if (odd_p >= Share(0.4)) {
      return SvRun.BaseRhythm == kAtrialRhythm || HasPWaveMoved() ? kDoubtfulAtrialRhythm : kSinusArrhythmia;
    }
    if (run_.clear_sinus_p >= Share(0.5) || run_.sinus_p > Share(0.65)) return kSinusArrhythmia;
    if (HasSomeFibrillationWaves(2) && IsIrregularForItsLength()) return kFibrillationRhythm;
    if ((HasSomeSinusP() && !IsClearlyAbrupt()) || IsSmoothWithFewSinusP()) return kSinusArrhythmia;
    if (IsFastForThisHeart()) return kSupraventricularTachycardia;
    if (SvRun.BaseRhythm == kUndeterminedRhythm) return std::nullopt;
    return run_.clear_sinus_p >= Share(0.4) || run_.sinus_p > Share(0.5) ? kSinusArrhythmia : kUndeterminedRhythm;
  }

  const RunEvidence& run_;
  const int mean_rr_;
  /// Heart rate above the highest normal one.
  const int excess_;
};

/// Lets the run grow over early beats behind it that are as fast, and over a single other beat between such ones.
/// Returns the rhythm mark that has stopped it, if one has.
std::optional<int> WidenRun(int mean_rr) {
  constexpr CodeSet kEarlyClasses = kSupraventricularGroup | kArtefactBeat;
  const int longest_rr = mean_rr + RrTolerance;
  const auto fits = [&](int beat) { return HasClass(beat, kEarlyClasses) && BeatRR[beat] < longest_rr; };
  const int hour = 60 * PortionLength2;

  for (int beat = SvRun.LastBeat; beat < BeatCount && BeatOnset[beat] - BeatOnset[SvRun.LastBeat] < hour; ++beat) {
    if (RhythmMarks[beat] >= 0) return RhythmMarks[beat];
    const bool has_slowed = !HasClass(beat, kEarlyClasses) && BeatRR[beat] > longest_rr &&
                            HasOtherClass(beat - 1, {kArtefactBeat, kVentricularBeat, kUncertainVentricularBeat});
    if (has_slowed || (HasClass(beat, kVentricularGroup) && HasMark(beat, kRunMarks))) break;
    if (fits(beat)) {
      SvRun.LastBeat = beat;
    } else if (beat + 2 <= BeatCount && !(fits(beat + 1) && fits(beat + 2))) {
      break;
    }
  }
  return std::nullopt;
}

}  // namespace

std::optional<int> NameRunRhythm(const RunEvidence& evidence, int mean_rr, int heart_rate) {
  return RunNaming(evidence, mean_rr, heart_rate).Name();
}

std::optional<RunEpisode> ScanRhythmEpisode(int closing_mark) {
  const int mean_rr = SvRun.MeanRr();
  const int heart_rate = SvRun.HeartRate();
  if (heart_rate == 0) return std::nullopt;

  if (VRun.Beats == 0) {
    RrTolerance = mean_rr < ShortRRLimit ? int{Dur100} : int{Dur75};
    if (SvRunGapLimit > 1) closing_mark = WidenRun(mean_rr).value_or(closing_mark);
  }
  const RunEvidence evidence = GatherRunEvidence(mean_rr);
  SvRun.Beats = evidence.beats;
  const std::optional<int> rhythm = NameRunRhythm(evidence, mean_rr, heart_rate);
  if (!rhythm) return std::nullopt;
  return RunEpisode{*rhythm, mean_rr, heart_rate, closing_mark};
}

}  // namespace ecg::durations
