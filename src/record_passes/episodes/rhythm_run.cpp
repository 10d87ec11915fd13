/*
 * Sums up what the beats between two rhythm marks show, then judges from the sums whether the run
 * is rather fibrillation. AccumulateRhythmRun must have taken in the beats before a verdict is
 * asked for. Each verdict wraps the sums in a short-lived RunEvidence, which sets clear P waves,
 * or silent atria in an AV rhythm, against points for atrial waves.
 */
#include "record_passes/episodes/rhythm_run.h"

#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/fibrillation/counted_beats.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/episodes/rhythm_terms.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::episodes {
namespace {

using fibrillation::AtrialActivity;
using fibrillation::AtrialActivityOf;

// An atrial rhythm takes either atrial P type, but only above a minimum amplitude. Codes outside
// both sets yield false, so an AV rhythm gathers no RunPWaveBeats.
bool PWaveFits(const AtrialActivity& atria, int rhythm) {
  constexpr CodeSet kWithSinusP{kUndeterminedRhythm, kSinusRhythm, kMigrationRhythm, kSupraventricularTachycardia,
                                kSinusTachycardia};
  if (kWithSinusP.Has(rhythm)) return atria.p_type == kSinusP;
  return kAtrialRhythms.Has(rhythm) && kAtrialRhythms.Has(atria.p_type) && atria.p_amplitude > BlockLimit30;
}

// The next beat is read too, so that the first of a series of like P waves counts.
bool HasClearRecurringP(int beat, const AtrialActivity& atria) {
  return atria.p_amplitude > BlockLimit18 && atria.p_amplitude > 2 * atria.wave_amplitude &&
         HasClass(beat, {kNormalBeat, kLateBeat, kPauseBeat, kSupraventricularVariantBeat}) &&
         (atria.p_like_previous || AtrialActivityOf(beat + 1).p_like_previous);
}

/// A long interval lays the waves of fibrillation bare, so they count double there.
int FurtherWavePoints(int beat, const AtrialActivity& atria) {
  const int waves = atria.wave_amplitude;
  if (AtrialTrainShareIsHigh() && waves > PWaveLimit75 && waves > atria.p_amplitude) return 1;
  return waves > 0.8 * atria.p_amplitude && waves > ClassLimit20 && HasClass(beat, {kLateBeat, kPauseBeat}) ? 2 : 0;
}

/// Weighs the beats that speak for the rhythm of a run against those with atrial waves. The shorter, faster and more
/// irregular a run is, the larger a share of its beats has to prove it.
class RunEvidence {
 public:
  // Needs at least one beat. The mean change divides by one less, since n beats have n - 1 changes
  // between them.
  explicit RunEvidence(const RhythmRun& run)
      : run_(run),
        beats_(run.RunBeatCount),
        mean_rr_(RoundedMean(run.RunRRSum, beats_)),
        mean_change_(beats_ > 1 ? RoundedMean(run.RunRRChangeSum, beats_ - 1) : int{run.RunRRChangeSum}) {}

  int MeanInterval() const { return mean_rr_; }
  bool IsIrregular() const { return mean_change_ >= Dur50; }

  /// For all rhythms but the sinus rhythms.
  bool FailsAsEctopicRhythm(int code) const {
    if (code == kAvRhythm) return FailsAsAvRhythm();
    // Fails whatever its beats show, whereas ventricular and paced rhythms never fail here.
    if (code == kSupraventricularTachycardia) return true;
    return (kAtrialRhythms | CodeSet{kUndeterminedRhythm, kMigrationRhythm}).Has(code) && FailsAsAtrialRhythm();
  }

  bool WavesRivalSinusP() const { return run_.RunAtrialWaveBeats >= 0.3 * run_.RunPWaveBeats && HasFewPWaves(); }

  // Runs of 40 beats or more never fail here. With a P wave lead of 6, an irregular run of 10
  // beats fails (6 <= 7); one of 20 beats needs a lead above 10.
  bool IsShortAndIrregular() const {
    return IsIrregular() && ((PShareAtMost(0.5) && beats_ < 40) || (PShareAtMost(0.7) && beats_ <= 12));
  }
  bool IsTinyAndUneven() const { return mean_change_ >= Dur25 && PShareAtMost(0.5) && beats_ <= 6; }

  // With 20 beats, two wave points are enough to fail, unless the P waves lead by 14 or more.
  bool FailsAfterPacing() const {
    return (run_.RunAtrialWaveBeats >= 0.1 * beats_ && PWaveLead() < 0.7 * beats_) || HasFewPWaves();
  }

 private:
  // Can be negative, since one beat may bring several wave points but at most one P wave.
  int PWaveLead() const { return run_.RunPWaveBeats - run_.RunAtrialWaveBeats; }
  bool PShareAtMost(double share) const { return PWaveLead() <= share * beats_; }

  bool HasHardlyAnyPWaves() const { return PShareAtMost(0.1) || (PShareAtMost(0.3) && beats_ < 100); }
  bool HasFewPWaves() const {
    return HasHardlyAnyPWaves() || (PShareAtMost(0.4) && (beats_ < 40 || mean_rr_ < Dur600));
  }

  bool FailsAsAtrialRhythm() const {
    return HasHardlyAnyPWaves() || (mean_rr_ < Dur600 && PShareAtMost(0.35)) || mean_rr_ < Dur500;
  }

  /// A true AV rhythm is slow and even, and its atria are quiet.
  bool FailsAsAvRhythm() const {
    const int silence_lead = run_.RunSilentAtriumBeats - run_.RunAtrialWaveBeats;
    const bool too_short = beats_ < 6 || (beats_ < 15 && IsIrregular());
    // A slow, even run of 20 beats needs a silence lead above 2, a faster or irregular one above
    // 8.
    const bool needs_much_silence = mean_rr_ < Dur750 || IsIrregular();
    return too_short || silence_lead <= (needs_much_silence ? 0.4 : 0.1) * beats_;
  }

  const RhythmRun& run_;
  const int beats_;
  const int mean_rr_;
  const int mean_change_;
};

}  // namespace

void AccumulateRhythmRun(int beat, RunningRhythm rhythm, bool mostly_fibrillation, RhythmRun& run) {
  ++run.RunBeatCount;
  run.RunRRSum += int{BeatRR[beat]};
  // The first beat is left out, as its change reaches back into the rhythm before.
  if (beat > rhythm.start) run.RunRRChangeSum += std::abs(BeatRR[beat] - BeatRR[beat - 1]);

  const AtrialActivity atria = AtrialActivityOf(beat);
  const bool has_waves = atria.wave_amplitude >= BlockLimit18;
  // The order matters, as a beat joins at most one group. A P wave 1.7 times as large as the other
  // waves loses to them only with mostly_fibrillation.
  if (rhythm.code == kAvRhythm && atria.p_type == kNoPWave && !has_waves) {
    ++run.RunSilentAtriumBeats;
  } else if (has_waves && atria.p_amplitude < (mostly_fibrillation ? 2 : 1.5) * atria.wave_amplitude) {
    ++run.RunAtrialWaveBeats;
  } else if (HasClearRecurringP(beat, atria) && PWaveFits(atria, rhythm.code)) {
    ++run.RunPWaveBeats;
  }
  // Comes on top of the group above, so one beat can give up to three points.
  run.RunAtrialWaveBeats += FurtherWavePoints(beat, atria);
}

bool RunIsFibrillation(const RhythmRun& run, int code, int previous_rr) {
  const RunEvidence evidence(run);
  if (!kSinusRhythms.Has(code)) return evidence.FailsAsEctopicRhythm(code);
  // When fibrillation gives way to sinus rhythm, the heart slows down.
  if (evidence.MeanInterval() - Dur150 >= previous_rr) return false;
  return evidence.WavesRivalSinusP() || evidence.IsShortAndIrregular() || evidence.IsTinyAndUneven();
}

// A smaller slowdown counts already, but it excuses only irregularity, not waves that rival the P
// waves.
bool LastRunIsFibrillation(const RhythmRun& run, int code, int previous_rr) {
  const RunEvidence evidence(run);
  if (!kSinusRhythms.Has(code)) return evidence.FailsAsEctopicRhythm(code);
  const bool has_slowed = evidence.MeanInterval() - Dur100 >= previous_rr;
  return evidence.WavesRivalSinusP() || (!has_slowed && evidence.IsShortAndIrregular());
}

bool RunAfterPacingIsFibrillation(const RhythmRun& run) { return RunEvidence(run).FailsAfterPacing(); }

}  // namespace ecg::episodes
