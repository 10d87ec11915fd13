// A long interval is a dropped beat when it comes and goes at once, and the slow phase of a sinus arrhythmia when the
// rhythm glides into it or out of it.

#include "base/rounding.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/episodes/rr_patterns.h"
#include "record_passes/episodes/svt_review.h"
#include "record_passes/stored_beats.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::svt {
namespace {

/// In a Wenckebach period the intervals get shorter and shorter until a beat drops out.
void MarkWenckebachPeriod(int beat, int rhythm) {
  const auto rr = [&](int offset) -> int { return BeatRR[beat + offset]; };
  const bool plain_pause = HasClass(beat, kPauseBeat) && CodeSet{0, kPauseWithoutAtrialWave}.Has(PauseKind[beat]);
  if (!IsAbruptLateBeat(beat) && !plain_pause && !(rhythm == kPacedRhythm && rr(0) < Dur1500)) return;

  if (HasClass(beat - 1, {kArtefactBeat, kVentricularBeat, kSupraventricularBeat, kParasystolicBeat})) return;
  const bool shortening = rr(-1) + Dur80 < rr(-2) && rr(-2) + Dur80 < rr(-3);
  const bool longest = rr(-3) + Dur80 < rr(0) && rr(1) < rr(0);
  if (!shortening || !longest) return;

  if (HasClass(beat, kLateBeat)) {
    EctopyMarks[beat] = kPauseLikeMark;
  } else {
    PauseKind[beat] = kPauseWithoutAtrialWave;
  }
  AvBlockMarks[beat] = 1;
}

/// An atrial wave before the beat, of at least a third of a P wave: one that wasn't conducted.
bool HasBlockedPWave(int beat) {
  const int tripled = 3 * HiddenAtrialWaveAmplitude[beat];
  const PReference& sinus = PReferenceTable[kSinusP];
  return HiddenAtrialWaveCode[beat] != 0 &&
         (tripled >= BeatPAmplitudeSum[beat] || tripled >= sinus.RefPositiveSum + sinus.RefNegativeSum);
}

bool IsTruePause(int beat) {
  const int rr = BeatRR[beat];
  const bool repeats_pause = HasClass(beat - 1, kPauseBeat) && rr > 0.95 * BeatRR[beat - 1];
  const bool dropped_beat = HasBlockedPWave(beat) && (rr >= Dur1800 || rr >= 1.7 * BeatReferenceRR[beat]);
  return repeats_pause || rr >= Dur2000 || dropped_beat || PWaveTypes[beat] >= kNoPWave ||
         PeriodicPauseMarks[beat] != 0;
}

// ---- The swings of the rhythm

enum class PlaceInWave { kOutside, kOnSlope, kAtTurn };

PlaceInWave PlaceOf(int beat) {
  for (int row = RRPatternCount; row >= 1; --row) {
    const RRPattern& run = RRPatternTable[row];
    if (run.Kind == kLengtheningRun && run.ShortBeat < beat && beat <= run.LongBeat)
      return PeakFollowsRun(row) || TroughFollowsRun(row - 1) ? PlaceInWave::kAtTurn : PlaceInWave::kOnSlope;
    if (run.Kind == kShorteningRun && run.LongBeat <= beat && beat < run.ShortBeat)
      return PeakFollowsRun(row - 1) ? PlaceInWave::kAtTurn : PlaceInWave::kOnSlope;
  }
  return PlaceInWave::kOutside;
}

/// Number of peaks that come close to this interval.
int CountPeaks(int rr) {
  int count = 0;
  for (int row = 1; row <= RRPatternCount; ++row) {
    const int peak = RRPatternTable[row].LongBeat;
    const bool is_new = row == 1 || RRPatternTable[row - 1].LongBeat + 2 < peak;
    if (is_new && BeatRR[peak] > 0.85 * rr) ++count;
  }
  return count;
}

bool FitsTheSwings(int beat) {
  int before = beat - 1;
  while (before > beat - 3 && HasClass(before, {kLateBeat, kPauseBeat})) --before;
  const int rise_limit = RoundHalfEven(0.7 * (BeatRR[beat] - BeatRR[before]));
  const PlaceInWave place = PlaceOf(beat);
  return place != PlaceInWave::kOutside && CountSwings(kLengtheningRun, rise_limit) > 3 &&
         CountPeaks(BeatRR[beat]) > 1 &&
         CountSteepRuns(kLengtheningRun, rise_limit) > (place == PlaceInWave::kAtTurn ? 2 : 3);
}

// ---- The intervals next to the beat

/// It has a P wave, or so much noise that one could be there.
bool MayBeSinusBeat(int beat) {
  if (PWaveTypes[beat] > 0 || (BeatPAmplitudeSum[beat] >= BlockLimit24 && BeatPQ[beat] > 0)) return true;
  int noise = 0;
  for (int lead = 1; lead <= LeadCount; ++lead)
    noise += BeatLeadActivity[beat][lead] + (BeatStDeviation[beat][lead] == kNoStValue ? 10 : 0);
  return noise > 5 * LeadCount;
}

/// The sinus node slows down and speeds up over several beats, while a block doubles one interval at a stroke.
bool SlowsGradually(int beat) {
  const auto rr = [&](int offset) -> int { return BeatRR[beat + offset]; };
  const bool abrupt = rr(-1) <= 0 || static_cast<double>(rr(0)) / rr(-1) >= 2.1;
  if (abrupt) return false;

  const bool already_slowing = rr(-2) > 0 && rr(-1) > 1.02 * rr(-2);
  const bool glides_in = (already_slowing || rr(-1) > 0.6 * rr(0)) && rr(-1) < 0.92 * rr(0);
  if (!glides_in && rr(1) <= 0.7 * rr(0)) return false;
  if (rr(-1) >= rr(0) && !HasClass(beat - 1, kPauseBeat)) return true;

  // A block would make the next interval the old one again, or a multiple of it.
  const bool next_lies_between = 1.4 * rr(-1) < rr(1) && rr(1) < 1.65 * rr(-1) && !HasBlockedPWave(beat + 1);
  const bool stays_slow = 0.7 * rr(0) < rr(1) && 0.7 * rr(0) < rr(2);
  const bool glides_out = stays_slow && 1.03 * rr(1) < rr(0) && 1.02 * rr(2) < rr(1) && !HasBlockedPWave(beat + 2);
  return next_lies_between && (glides_out || rr(1) < 0.85 * rr(0));
}

bool ContinuesSlowPhase(int beat) {
  if (HasClass(beat, kPauseBeat)) return BeatRR[beat] < Dur2000 && HiddenAtrialWaveCode[beat] == 0;
  return HasClass(beat, kArtefactBeat) || IsPauseLike(beat);
}

/// Returns its last beat.
int SettleSlowPhase(int beat) {
  for (;; ++beat) {
    if (HasClass(beat, kPauseBeat) && (BeatRR[beat] > Dur1500 || HasOtherMark(beat, kNoMark)))
      Relabel(beat, kLateBeat, kPauseLikeMark);
    if (beat + 1 >= BeatCount || !ContinuesSlowPhase(beat + 1)) return beat;
  }
}

}  // namespace

int ReviewLongRR(int beat, int rhythm) {
  MarkWenckebachPeriod(beat, rhythm);
  if (!IsPauseLike(beat) || IsTruePause(beat)) return beat;

  RenewRRPatterns(beat, 100);
  if (FitsTheSwings(beat)) {
    if (HiddenAtrialWaveCode[beat] == 0) {
      Relabel(beat, kNormalBeat);
      return beat;
    }
    Relabel(beat, kLateBeat, kPauseLikeMark);
  }
  return MayBeSinusBeat(beat) && SlowsGradually(beat) ? SettleSlowPhase(beat) : beat;
}

}  // namespace ecg::svt
