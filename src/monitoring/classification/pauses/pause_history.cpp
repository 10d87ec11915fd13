// Pauses that come back at one length, or one after the other, are a conduction block and no slow rhythm.

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "base/rounding.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/classification/pauses/pause_stages.h"
#include "monitoring/classification/reference_rr.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::pauses {
namespace {

// Values of PauseRunMarks, besides the dominant kind.
constexpr int kOpenRunMark = 0;
constexpr int kEndOfRunMark = 9;

// ---- Runs of pauses

/// Three pauses in a row; the middle ones may have been missed when they were about as long.
bool BeginsRun() {
  const auto counts_as_pause = [&](int beat, int rr) {
    return IsPauseLike(beat) || (rr > 0.9 * CurrentRR() && IsPauseLike(beat - 1));
  };
  return BeatCount > 6 && counts_as_pause(CurrentBeat - 1, PreviousRR()) &&
         counts_as_pause(CurrentBeat - 2, SecondPreviousRR());
}

void CountKindOf(int beat) {
  if (PauseKind[beat] <= kVeryLongPause) ++PauseRunKindCounts[PauseKind[beat]];
}

void OpenRun() {
  // It doesn't reach back into the run before it.
  const int earliest = CurrentBeat - (IsPauseLike(CurrentBeat - 3) ? 3 : 2);
  int start = CurrentBeat;
  while (start > earliest && PauseRunMarks[start - 1] < 0) --start;
  PauseRunStart = start;
  PauseRunMarks[start] = kOpenRunMark;

  PauseRunKindCounts.Fill(0);
  int pauses = 0;
  int rr_sum = 0;
  int atrial_intervals = 0;
  int atrial_sum = 0;
  for (int beat = start; beat <= CurrentBeat; ++beat) {
    if (!IsPauseLike(beat)) continue;
    CountKindOf(beat);
    ++pauses;
    rr_sum += BeatRR[beat];
    if (BeatAtrialInterval[beat] <= 0) continue;
    ++atrial_intervals;
    atrial_sum += BeatAtrialInterval[beat];
  }
  PauseRunMeanRR = RoundedMean(rr_sum, pauses);
  PauseRunMeanPP = RoundedMean(atrial_sum, atrial_intervals);
}

void ExtendRun(int rr) {
  const auto moved = [](int mean, int value) { return RoundHalfEven((value + 4 * mean) * 0.2); };
  CountKindOf(CurrentBeat);
  PauseRunMeanRR = moved(PauseRunMeanRR, rr);
  const int atrial_interval = BeatAtrialInterval[CurrentBeat];
  if (atrial_interval <= 0) return;
  PauseRunMeanPP = PauseRunMeanPP == 0 ? atrial_interval : moved(PauseRunMeanPP, atrial_interval);
}

/// 0 = no kind is clearly the most frequent one.
int DominantKind() {
  const int total = std::accumulate(PauseRunKindCounts.begin(), PauseRunKindCounts.end(), 0);
  for (int kind = kPauseWithAtrialWave; kind <= kVeryLongPause; ++kind) {
    int strongest_rival = 0;
    for (int other = kPauseWithAtrialWave; other <= kVeryLongPause; ++other) {
      if (other != kind) strongest_rival = std::max<int>(strongest_rival, PauseRunKindCounts[other]);
    }
    if (PauseRunKindCounts[kind] > 0.4 * total && 0.7 * PauseRunKindCounts[kind] > strongest_rival) return kind;
  }
  return 0;
}

void CloseRun() {
  PauseRunMarks[PauseRunStart] = DominantKind();
  PauseRunStart = 0;
  PauseRunMarks[CurrentBeat - PauseRunQuietBeats] = kEndOfRunMark;
}

/// Far shorter than the pauses of the run; a little less so will do for an interval of one atrial cycle.
bool IsShortForRun(int rr, bool has_atrial_wave) {
  const bool is_one_cycle = rr < 1.3 * PauseRunMeanPP && !has_atrial_wave;
  return rr < (is_one_cycle ? 0.7 : 0.65) * PauseRunMeanRR;
}

bool FitsAtrialRhythm(int rr) {
  const auto spans = [rr](int cycles) {
    return 0.85 * cycles * PauseRunMeanPP < rr && rr < 1.2 * cycles * PauseRunMeanPP;
  };
  return PauseRunMeanPP == 0 || spans(1) || spans(2) || spans(3);
}

// ---- The latest pauses

void EnterIntoHistory(int rr) {
  std::shift_right(PauseHistoryRR.begin(), PauseHistoryRR.end(), 1);
  std::shift_right(PauseHistoryBeat.begin(), PauseHistoryBeat.end(), 1);
  PauseHistoryRR[1] = rr;
  PauseHistoryBeat[1] = CurrentBeat;
}

int TimeSince(int beat) { return BeatOnset[CurrentBeat] - BeatOnset[beat]; }

/// Number of entries of the history that are less than a minute old.
int RecentPauses() {
  int count = 0;
  while (count < PauseHistoryRR.kLast && PauseHistoryRR[count + 1] > 0 &&
         TimeSince(PauseHistoryBeat[count + 1]) < PortionLength2) {
    ++count;
  }
  return count;
}

/// A block about doubles the interval from one beat to the next, as no change of the rate does.
bool IsAbrupt(int rr, int previous_rr, int next_rr) { return 1.65 * std::min(previous_rr, next_rr) < rr; }
bool IsAbrupt(int beat) { return IsAbrupt(BeatRR[beat], BeatRR[beat - 1], BeatRR[beat + 1]); }

bool IsSamePause(int rr, int other) { return 0.86 * other < rr && rr < 1.14 * other; }

bool ContinuesPeriod() {
  const int last = PauseHistoryBeat[2];
  return PeriodicPausesFlag == 1 && TimeSince(last) < Dur15000 && IsSamePause(CurrentRR(), PauseHistoryRR[2]) &&
         (IsAbrupt(CurrentRR(), PreviousRR(), NextRR()) || IsAbrupt(last));
}

/// Decides anew whether the pauses of the last minute have one length, and this one too.
void FindPeriod(int rr) {
  int count = 0;
  int sum = 0;
  for (int entry = RecentPauses(); entry >= 1; --entry) {
    const int beat = PauseHistoryBeat[entry];
    const bool shows_block = IsAbrupt(beat) || (BeatRR[beat] > Dur1500 && HiddenAtrialWaveCode[beat] > 0);
    if (!shows_block) continue;
    ++count;
    sum += PauseHistoryRR[entry];
  }
  if (count > 2) PeriodicPauseMeanRR = RoundedMean(sum, count);
  PeriodicPausesFlag = count > 2 && IsSamePause(rr, PeriodicPauseMeanRR) ? 1 : 0;
}

/// Of the pauses of the last minute, as far as each agrees with the two that follow it. 0 = fewer than three.
int MeanWayToHiddenWave() {
  int later_way = 0;
  int second_later_way = 0;
  int count = 0;
  int sum = 0;
  const int entries = RecentPauses();
  for (int entry = 1; entry <= entries; ++entry) {
    const int beat = PauseHistoryBeat[entry];
    if (HiddenAtrialWaveCode[beat] == 0) continue;
    const int way = WayToHiddenWave(beat);
    const int off_later = std::abs(way - later_way);
    const int off_second_later = std::abs(way - second_later_way);
    if (std::min(off_later, off_second_later) < Dur75 || std::max(off_later, off_second_later) < Dur100) {
      ++count;
      sum += way;
    }
    second_later_way = later_way;
    later_way = way;
  }
  return count > 2 ? RoundedMean(sum, count) : 0;
}

}  // namespace

void RememberPause(const Interval& interval) {
  if (PauseRunStart == 0 && BeginsRun()) OpenRun();
  if (PauseRunStart > 0) ExtendRun(CurrentRR());
  if (interval.over_reference > 1.65) ++LongPauseCount;
  EnterIntoHistory(CurrentRR());

  // Under fibrillation the length of a pause is a matter of chance.
  const bool has_clear_p_wave = BeatAtrialWaveSum[CurrentBeat] < 0.5 * BeatPAmplitudeSum[CurrentBeat];
  if (has_clear_p_wave) {
    if (!ContinuesPeriod()) FindPeriod(CurrentRR());
    if (PeriodicPausesFlag == 1) PeriodicPauseMarks[CurrentBeat] = 1;
  }
  if (interval.HasWave()) ExtraPMeanInterval = MeanWayToHiddenWave();
  PauseRunQuietBeats = 0;
}

void CheckEndOfPauseRun() {
  if (PauseRunStart <= 0 || HasClass(CurrentBeat, kArtefactBeat) || IsPauseLike(CurrentBeat)) return;
  const int rr = CurrentRR();
  const bool block_is_over = IsShortForRun(rr, HiddenAtrialWaveCode[CurrentBeat] > 0) && IsShortForRun(NextRR(), false);
  if (!block_is_over) {
    if (++PauseRunQuietBeats >= 10) CloseRun();
    return;
  }

  // Against a reference that has followed the pauses, the ordinary beats would all be early.
  if (Dur600 < rr && rr < ReferenceRR && FitsAtrialRhythm(rr)) {
    ReferenceRR = rr;
    MeanRR = rr;
    ReferenceRRPosition = CurrentComplex().AbsoluteOnset;
  }
  CloseRun();
}

}  // namespace ecg::pauses
