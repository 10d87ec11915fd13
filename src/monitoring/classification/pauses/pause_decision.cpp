// The more there is to explain a pause, the less it has to exceed the reference: a P wave that wasn't conducted, or
// pauses just before it. Without either it must stand out from the intervals around it as well.

#include <cstdlib>

#include "monitoring/classification/pauses.h"
#include "monitoring/classification/pauses/pause_stages.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/hidden_atrial_wave.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::pauses {
namespace {

constexpr CodeSet kCompensatedClasses = kVentricularGroup | kSupraventricularBeat;

bool HasPauseJustBefore() { return HasClass(CurrentBeat - 1, kPauseBeat) || HasClass(CurrentBeat - 2, kPauseBeat); }

/// A beat whose own interval is no measure for the next ones.
bool IsNoMeasure(int beat) { return HasClass(beat, kArtefactBeat) || IsPauseLike(beat); }

class PauseDecision : Interval {
 public:
  explicit PauseDecision(const Interval& interval) : Interval(interval) {}

  void Make() const {
    if (HasAtrialCause()) {
      if (CurrentRR() > Dur1500) MarkAsLate(beat_, kPauseLikeMark);
      if (IsPauseByAtrialCause()) return RecordAtrialPause();
      if (HasWave()) {
        MarkAsLate(beat_, kPauseLikeMark);
        PauseKind[beat_] = KindByHiddenWave();
      }
    }
    if (ReturnsToSlowRhythm()) return;

    if (0 < LongRrRun && LongRrRun < 10) {
      if (ContinuesSeries()) return RecordPause(KindByLength(2.5));
      if (SeriesIsTheRhythm()) TakeBackSeries();
    }
    if (!IsLong() || IsCompensation()) return;
    if (2 * NoisyLeads() > LeadCount) {
      BeatClasses[beat_] = kArtefactBeat;  // beats may be lost in that noise
      return;
    }

    if (CurrentRR() > Dur1350 && HasWave()) MarkByWave();
    if (CurrentRR() >= Dur1275 && StandsOut() && !IsInIrregularRhythm() && IsPauseByLength()) {
      BeatSubtype[beat_] = kNoSubtype;
      return RecordPause(KindByLength(2.2));
    }
    if (!paced && !HasClass(beat_, {kPauseBeat, kConductionBeat})) MarkIfLate();
  }

 private:
  // ---- What is left with a pause

  void RecordPause(int kind) const {
    BeatClasses[beat_] = kPauseBeat;
    PauseKind[beat_] = kind;
    if (over_reference > 1.9) EctopyMarks[beat_] = kPauseLikeMark;
    if (CurrentRR() > Dur2000)
      BeatSubtype[beat_] = CurrentRR() > Dur3000 ? kOverThreeSecondsSubtype : kOverTwoSecondsSubtype;
    LastEctopicOnset = CurrentComplex().AbsoluteOnset;
  }

  void RecordAtrialPause() const {
    RecordPause(KindByHiddenWave());
    if (av_block_sign) AvBlockMarks[beat_] = 1;
  }

  int KindByHiddenWave() const {
    return HiddenWaveScore >= 8 && !kWavesOfABlock.Has(wave) ? kPauseAfterBlockedBeat : kPauseWithAtrialWave;
  }

  /// Without an atrial wave: about two cycles mean a block of the sinus node's exit, more than `very_long` its arrest.
  int KindByLength(double very_long) const {
    if (HasWave()) return ShowsBlockedExtrasystole(*this) ? kPauseAfterBlockedBeat : kPauseWithAtrialWave;
    if (CurrentRR() > Dur2500 && over_reference > very_long) return kVeryLongPause;
    return over_reference > (CurrentRR() > Dur2000 ? 1.8 : 1.9) ? kPauseWithoutAtrialWave : 0;
  }

  // ---- A P wave that wasn't conducted

  bool HasAtrialCause() const {
    if (CurrentRR() > Dur1200) return HasWave() || av_block_sign;
    return HasWave() && CurrentRR() > Dur1000 + Dur100 && HiddenWaveScore >= 10;
  }

  /// A wave at a third of the interval means that a second one is lost, too.
  bool HasLostTwoWaves() const { return wave == kHiddenThirdwayWave && over_reference > 1.35; }

  bool IsPauseByAtrialCause() const {
    const bool block_goes_on =
        PauseRunStart > 0 || (CurrentRR() > Dur1500 && (HasPauseJustBefore() || wave_keeps_rhythm));
    return over_reference > 1.7 || HasLostTwoWaves() || block_goes_on;
  }

  void MarkByWave() const {
    if (wave == kHiddenInvertedWave || wave == kHiddenPrematureWave) {
      BeatClasses[beat_] = kPauseBeat;
      PauseKind[beat_] = kPauseAfterBlockedBeat;
    } else {
      MarkAsLate(beat_, kPauseLikeMark);
    }
  }

  // ---- Long intervals in a row

  /// The next intervals are as long, and so was the reference within the last minute.
  bool ReturnsToSlowRhythm() const {
    if (CurrentRR() >= Dur1250 || NextRR() <= 0.85 * CurrentRR() || SecondNextRR() <= 0.85 * CurrentRR()) return false;
    for (int beat = beat_ - 1; beat > 2 && BeatOnset[beat_] - BeatOnset[beat] < 2 * PortionLength; --beat) {
      if (BeatReferenceRR[beat] > 0.8 * CurrentRR()) return true;
    }
    return false;
  }

  bool RepeatsPeriodicPause() const { return PeriodicPausesFlag == 1 && CurrentRR() > 0.86 * PauseHistoryRR[1]; }

  bool ContinuesSeries() const {
    const bool by_length =
        over_reference > 1.75 || (over_reference > 1.65 && (over_previous > 1.8 || CurrentRR() > Dur1400));
    const bool by_wave = HasWave() && (over_reference > (CurrentRR() > Dur1500 ? 1.35 : 1.45) || CurrentRR() > Dur2000);
    return CurrentRR() > Dur1275 && (by_length || by_wave || HasLostTwoWaves() || RepeatsPeriodicPause());
  }

  /// The reference has caught up with the long intervals, and they go on.
  bool SeriesIsTheRhythm() const {
    return PreviousRR() < Dur1500 && 0.93 < over_previous && over_previous < 1.08 && over_reference < 1.1;
  }

  void TakeBackSeries() const {
    const auto was_merely_slow = [](int beat) {
      return HasClass(beat, kPauseBeat) && BeatRR[beat] < 1.75 * ReferenceRR && HiddenAtrialWaveCode[beat] == 0;
    };
    for (int beat = beat_ - 1; was_merely_slow(beat); --beat) MarkAsLate(beat, kPauseLikeMark);
  }

  // ---- A single long interval

  bool IsLong() const {
    const bool against_previous = over_previous > 1.2 && (CurrentRR() > 1.1 * ReferenceRR || CurrentRR() > Dur1500);
    const bool against_reference = over_reference > (CurrentRR() > Dur1500 ? 1.45 : HasWave() ? 1.55 : 1.75);
    const bool follows_block = HasPauseJustBefore() || (HiddenAtrialWaveCode[beat_ - 1] > 0 && PreviousRR() > Dur1250);
    return against_previous || against_reference || HasLostTwoWaves() ||
           (CurrentRR() > Dur1275 && HasWave() && follows_block);
  }

  bool IsCompensation() const {
    return HasClass(beat_ - 1, kCompensatedClasses) && PreviousRR() + CurrentRR() < 2.5 * ReferenceRR &&
           CurrentRR() < Dur2000 && !HasWave();
  }

  /// Three seconds without a beat are reported whatever the signal is like.
  int NoisyLeads() const {
    if (CurrentRR() >= Dur3000) return 0;
    int count = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      const int near_qrs = CurrentComplex().ComplexNoiseMaxNear[lead];
      const bool rivals_qrs = near_qrs > 0.5 * FormTable[CurrentForm].SetA[lead][kSwingElement];
      if (rivals_qrs || near_qrs > 60 || CurrentComplex().ComplexNoiseMaxWide[lead] > 160) ++count;
    }
    return count;
  }

  /// Against one of the two intervals before it, where they can tell.
  bool StandsOut() const {
    const bool from_previous = over_previous >= 1.45 || IsNoMeasure(beat_ - 1);
    const bool from_earlier = SecondPreviousRR() <= 0 || static_cast<double>(CurrentRR()) / SecondPreviousRR() >= 1.6 ||
                              IsNoMeasure(beat_ - 2);
    return HasWave() || from_previous || from_earlier;
  }

  /// The intervals swell up to this one or ebb behind it, as they do with the breath.
  bool IsInIrregularRhythm() const {
    if (over_reference >= 2.1 || over_previous >= 2.1 || HasWave() || CurrentRR() >= Dur2000) return false;
    const bool previous_is_long = 0.7 * CurrentRR() < PreviousRR() && PreviousRR() < 0.9 * CurrentRR();
    const bool swells = SecondPreviousRR() > 0 && PreviousRR() > 1.05 * SecondPreviousRR() &&
                        std::abs(PreviousRR() - SecondPreviousRR()) > 0.15 * CurrentRR() &&
                        !HasClass(beat_ - 2, kCompensatedClasses);
    const bool stays_slow =
        NextRR() > 0.7 * CurrentRR() && SecondNextRR() > 0.6 * CurrentRR() && SecondNextRR() < 1.45 * ReferenceRR;
    const bool ebbs = (1.05 * NextRR() < CurrentRR() && 1.03 * SecondNextRR() < NextRR()) ||
                      (1.03 * NextRR() < CurrentRR() && 1.05 * SecondNextRR() < NextRR());
    return previous_is_long || swells || (stays_slow && ebbs);
  }

  /// The longer the interval is in itself, the less it has to exceed the reference.
  bool IsPauseByLength() const {
    const bool is_sudden = over_previous > 1.8;
    const bool by_length = (over_reference > 1.9 && (CurrentRR() > Dur1350 || is_sudden)) ||
                           (over_reference > 1.75 && CurrentRR() > Dur1400) ||
                           (over_reference > 1.65 && CurrentRR() > Dur1350 && (is_sudden || CurrentRR() > Dur1500)) ||
                           (over_reference > 1.45 && CurrentRR() >= Dur1800);
    const bool by_period = RepeatsPeriodicPause() && BeatOnset[beat_] - BeatOnset[PauseHistoryBeat[1]] < Dur25000;
    const bool by_wave = HasWave() && ((over_reference > 1.7 && CurrentRR() > Dur1400) ||
                                       (over_reference > 1.55 && CurrentRR() > Dur1500) || CurrentRR() > Dur1800);
    return by_length || by_period || by_wave;
  }

  void MarkIfLate() const {
    const int delay = CurrentRR() - PreviousRR();
    const bool is_clearly_late =
        delay > Dur175 && (over_previous > 1.35 || (over_previous > 1.2 && over_reference > 1.35));
    const bool is_late_in_rhythm = delay > Dur250 && HasClass(beat_ - 1, kRhythmClassesOfAnyConduction) &&
                                   HasClass(beat_ - 2, kRhythmClassesOfAnyConduction);
    if (HasWave() && over_reference > (wave == kHiddenPrematureWave ? 1.35 : 1.45)) {
      MarkAsLate(beat_, kPauseLikeMark);
    } else if (is_clearly_late || is_late_in_rhythm) {
      MarkAsLate(beat_, kNoMark);
    }
  }

  const int beat_ = CurrentBeat;
};

}  // namespace

void DecidePause(const Interval& interval) { PauseDecision(interval).Make(); }

bool ShowsBlockedExtrasystole(const Interval& interval) {
  const bool is_early = 0 < interval.wave_place && interval.wave_place < 0.8;
  if (interval.wave == kHiddenInvertedWave) return true;
  if (interval.wave == kHiddenPrematureWave) return is_early;
  const bool spans_two_cycles = 1.6 < interval.over_reference && interval.over_reference < 2.2;
  return interval.wave == kHiddenRhythmWave && spans_two_cycles && HasClass(CurrentBeat - 1, kNormalBeat) &&
         (is_early || CountMatchingSvCycles() > 1);
}

}  // namespace ecg::pauses
