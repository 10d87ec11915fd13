/*
 * Clears the beat state before a run, keeps stored positions in step with the moving signal
 * window, and passes complexes on to older places. Window positions are relative, so each move by
 * PortionLength needs exactly one call of RebaseWindowPositions. The shift leaves the complex at
 * place 0 where it is, to be overwritten by the next one.
 */
#include "monitoring/window/window_upkeep.h"

#include <algorithm>
#include <string>

#include "base/errors.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/data_blocks.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/pacing/pacing_state.h"
#include "monitoring/recent_beats.h"
#include "monitoring/wave_search/wave_search.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

/// Returns numbers, and tables of them, to their start values.
template <class... T>
void Restart(Recorded<T>&... data) {
  (ClearMemory(static_cast<T*>(&data), sizeof(T)), ...);
}

void MarkRecordingAsProcessed() {
  HolHeader.ProcessedFlag = 1;
  const IoResult result = SaveHolDta();
  if (result != IoResult::kOk) throw Error(IoErrorText(result) + WorkDirectory + "hol.dta");
}

// A positive position simply moves, and may become zero or negative by it. Only one that was
// already at 0 or below turns into kNoPosition, so a position can remain for one more move after
// it has passed the start.
void Rebase(WindowPosition& position) { position = position > 0 ? position - PortionLength : kNoPosition; }

void Rebase(WavePointTable& points) {
  for (WindowPosition& point : points) Rebase(point);
}

// AbsoluteReference already includes WindowOffset and is not touched.
void Rebase(QrsComplex& complex) {
  Rebase(complex.Onset);
  Rebase(complex.ReferencePoint);
  Rebase(complex.QrsEnd);
  Rebase(complex.TEnd);
  for (int lead = 1; lead <= LeadCount; ++lead) Rebase(complex.WavePoints[lead]);
}

void Rebase(WaveSlot& slot) {
  Rebase(slot.SlotWavePoints);
  // For a stimulus 0 means none, not kNoPosition.
  slot.SlotStimulusPosition = slot.SlotStimulusPosition > 0 ? slot.SlotStimulusPosition - PortionLength : 0;
}

void CopyToNextPlace(int newer) {
  QrsComplex& place = ComplexWindow[newer + 1];
  // The assignment below replaces the whole complex, so these two must be saved before it.
  const auto tp_slope = place.TpSlope;
  const auto activity_max = place.ComplexLeadActivityMax;
  place = ComplexWindow[newer];
  // From kCurrentComplex on, a complex takes its own two values along. At the places before that,
  // the values already there are put back.
  if (newer >= kCurrentComplex) return;

  // A complex gets these two only when it is analysed. Until then those of the beat before it stand in.
  place.TpSlope = tp_slope;
  place.ComplexLeadActivityMax = activity_max;
}

}  // namespace

void ResetBeatWindow() {
  Restart(ComplexWindow, ComplexHistory, LeadWaveSlots, DroppedLeadFlags, SearchBegin);
  Restart(BeatCount, CurrentBeat, HeaderMarkIndex, SecondHeaderMarkIndex);
  Restart(ReferenceRRPosition, RrTrendIndex, LastEctopicOnset, LastStimulusPosition);
  Restart(RepolRingSlot, RepolRingBeats, RepolRingCurves, RecentBeatSlot, RecentBeatRing, RecentBeatValues);
  Restart(PauseHistoryRR, PauseHistoryBeat, PeriodicPausesFlag, PeriodicPauseMeanRR, ExtraPMeanInterval);

  // This way out comes after the beat state is cleared, but leaves DataBlockTable and BlockVCounts
  // alone and doesn't save the header.
  if (!IsMonitoring() && HolHeader.BlockCount == 0) {
    HolHeader.ProcessedFlag = 0;
    ExitCode = kRecordingTooShort;
    return;
  }
  MarkRecordingAsProcessed();
  Restart(DataBlockTable, BlockVCounts);
}

void RebaseWindowPositions() {
  for (int complex = kNewComplex; complex <= kSecondPreviousComplex; ++complex) Rebase(ComplexWindow[complex]);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    for (WaveSlot& slot : LeadWaveSlots[lead].Slots) Rebase(slot);
  }
}

void ShiftComplexEntries(int oldest, int newest) {
  // The oldest place is filled first, so that each complex is copied before its own place is
  // overwritten. With `oldest` 4 and `newest` 1 the copies are 3 to 4, 2 to 3, 1 to 2 and 0 to 1.
  // In the opposite order complex 0 would fill all places.
  for (int place = std::min(oldest, kSecondPreviousComplex); place >= std::max(newest, kLatestComplex); --place) {
    CopyToNextPlace(place - 1);
  }
}

void MatchWindowComplexes() {
  for (const int complex : {kNewComplex, kLatestComplex}) {
    if (IsPosition(ComplexWindow[complex].Onset)) MatchComplexToForms(complex, 0);
  }
}

}  // namespace ecg
