/*
 * Takes the beats of the pass through the trends: each one is tidied, added to the sums of the
 * current step and, if its interval can be measured, to the RR statistics, while findings gather
 * for the caller. Rhythm, conduction and PassStep are shared state that moves along with the
 * beats, so these must be visited in ascending order. StartWalkOfRecording resets what otherwise
 * carries on from one WalkBeats to the next.
 */
#include "record_passes/trends/beat_walk.h"

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "record_passes/pass_position.h"
#include "record_passes/stored_beats.h"
#include "record_passes/trends/ectopy_counters.h"
#include "record_passes/trends/rest_renewal.h"
#include "record_passes/trends/rhythm_events.h"
#include "record_passes/trends/rr_periods.h"
#include "record_passes/trends/st_trend.h"
#include "record_passes/trends/step_sums.h"
#include "record_passes/trends/t_trend.h"
#include "record_passes/trends/trend_step.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

// An interval of 0 or less becomes 1 and its beat an artefact, so that neither this interval nor
// the following one counts as clean. This comes first because the new class also decides whether
// PauseKind is overwritten below.
void TidyBeat(int beat) {
  if (BeatRR[beat] <= 0) {
    BeatRR[beat] = 1;
    BeatClasses[beat] = kArtefactBeat;
  }
  constexpr CodeSet kKeptWithForm =
      kSupraventricularGroup |
      CodeSet{kArtefactBeat, kVentricularBeat, kUncertainVentricularBeat, kConductionBeat, kParasystolicBeat};
  if (HasClass(beat, kKeptWithForm)) PauseKind[beat] = BeatForm[beat] >= 0 ? int{BeatForm[beat]} : kChangedFormKind;
}

/// With a pacemaker the conduction only matters for the lines of the conclusion.
void FollowConductionMark(int beat) {
  const bool matters = PacemakerFlag == 0 || PassesTakeParts();
  if (matters && BeatConductionCodes[beat] >= 0) ConductionState = BeatConductionCodes[beat];
}

/// Tells whether the interval of a beat lies within one rhythm, and the next one is known too.
bool HasMeasurableInterval(int beat) { return IsCleanInterval(beat) && RhythmMarks[beat] < 0 && beat < BeatCount; }

/// Tells whether the interval begins or ends with an extrasystole that is part of neither a pattern nor the rhythm.
bool TouchesStrayExtrasystole(int beat) {
  // Looks at both ends of the interval. Under a rhythm of ectopic beats, one beat of the rhythm's
  // own class at either end is enough: from a ventricular beat to another ectopic one is not stray
  // in a ventricular rhythm.
  const auto either_is = [beat](CodeSet classes) { return HasClass(beat, classes) || HasClass(beat - 1, classes); };
  constexpr CodeSet kPatterns{kInterpolatedMark, kBigeminyMark, kTrigeminyMark};
  if (!either_is(kEctopicClasses) || HasMark(beat, kPatterns) || HasMark(beat - 1, kPatterns)) return false;
  switch (CurrentRhythm) {
    case kVentricularRhythm:
      return !either_is(kVentricularBeat);
    case kAberrantTachycardia:
      return !either_is(kSupraventricularBeat);
    case kFibrillationRhythm:
    case kSupraventricularTachycardia:
      return !either_is({kSupraventricularBeat, kUncertainVentricularBeat});
    default:
      return true;
  }
}

// Of equally long intervals the earlier one stays. The position is the onset of the beat that ends
// the interval.
void KeepLongest(int beat, SmallInt& rr, Integer& position) {
  if (BeatRR[beat] <= rr) return;
  rr = BeatRR[beat];
  position = BeatOnset[beat];
}

// Serves one pass. The step sums belong to the object and not to a block, so they are handed on
// across block borders.
class BeatWalk {
 public:
  PassFindings Run() {
    // A long QT would stretch the span beyond AverageQrsLength, hence the cap.
    findings_.average_points = std::min<int>(TrackedQt + Dur100 - WaveOffsets[kPStart], AverageQrsLength);
    for (block_ = PassStartBlock; block_ <= PassEndBlock; ++block_) {
      if (const int first = FirstWalkedBeat(block_); first >= 1) {
        for (BeatCursor = first; BeatCursor <= DataBlockTable[block_].last; ++BeatCursor) Visit(BeatCursor);
      }
      // Also runs for a block without a beat to walk.
      if (!PassesTakeParts()) EndRrPeriod(block_);
    }
    StoreRecordMeanRr();
    return findings_;
  }

 private:
  /// The first beat of a rhythm is still counted under the one before it.
  void Visit(int beat) {
    // Must precede the rest, which reads the class and the interval it may correct.
    TidyBeat(beat);
    if (PassesTakeParts()) CountForLines(beat);
    FollowExcitation(beat);  // at once, while CurrentRhythm may pass over a mark
    FollowConductionMark(beat);
    AddBeatToStep(beat, block_, step_, findings_);
    FollowRhythmMark(block_);
    if (beat <= 2) return;  // the rules on intervals look two beats back

    const int regularity = HasMeasurableInterval(beat) ? MeasureInterval(beat) : 0;
    // Comes after the measuring, so that the interval of the beat that ends a step still goes into
    // the sums of that step.
    if (BeatEndsStep(beat, PassStep, block_)) EndTrendStep(block_, step_, findings_);
    AddToRrPeriod(beat, regularity);
    if (IsSummarizedBlock(block_) && IsCleanInterval(beat)) findings_.last_block_rr.Add(BeatRR[beat]);
  }

  void CountForLines(int beat) {
    CountEctopyBins(block_);
    if (HasClass(beat, {kLateBeat, kPauseBeat})) {
      // In seconds, with the fraction kept: an interval of 600 at a Dur1000 of 250 gives 2.4,
      // where whole numbers would give 2.
      findings_.longest[kPauseFinding].Offer(static_cast<double>(BeatRR[beat]) / Dur1000, beat);
    }
    const int rhythm = RhythmMarks[beat];
    if (rhythm >= kAtrialRhythm && rhythm <= kAberrantTachycardia) findings_.rhythm_onsets[rhythm].Note(beat);
    const int conduction = BeatConductionCodes[beat];
    // A return to normal conduction moves this beat too, though it is not noted as a change below.
    // The rules on ST depression compare it with the block of the onset.
    if (conduction >= kNormalConduction) ConductionMarkBeat = beat;
    if (conduction > kNormalConduction && conduction <= kWorseConduction) {
      findings_.conduction_changes[conduction].Note(beat);
    }
  }

  /// Result: its RegularityScore.
  int MeasureInterval(int beat) {
    // The RR of the rhythm and the longest RR take in every measurable interval. Pauses, rest
    // stretches and regularity leave out those that touch a stray extrasystole, which score 0.
    step_.rhythm_rr[CurrentRhythm].Add(BeatRR[beat]);
    KeepLongest(beat, MonitoringResult.LongestRr, MonitoringResult.LongestRrPosition);
    if (TouchesStrayExtrasystole(beat)) return 0;
    if (HasClass(beat, kPauseBeat)) {
      KeepLongest(beat, MonitoringResult.LongestPauseRr, MonitoringResult.LongestPauseRrPosition);
    }
    OfferRestStretch(beat, block_);
    return RegularityScore(beat);
  }

  int block_ = 0;
  StepSums step_;
  PassFindings findings_;
};

}  // namespace

void StartWalkOfRecording() {
  StartRhythmEvents();
  // Has to be settled before the start levels are chosen below. Without a change marked at beat 1
  // the state stays as it is.
  if (BeatConductionCodes[1] > kNormalConduction) ConductionState = BeatConductionCodes[1];
  ConductionMarkBeat = 0;
  StartRestRenewal();
  StartRrPeriods();
  StHistory.Fill(LeadStHistory{});

  const bool normal = ConductionState == kNormalConduction;
  const auto& start_levels = normal ? MonitoringResult.StartStLevels : MonitoringResult.StartStLevelsChanged;
  // From millimetres to tenths: 1.24 becomes 12, and a tie such as 0.25 goes to the even 2.
  for (int lead = 1; lead <= LeadCount; ++lead) StLevel[lead] = RoundHalfEven(10.0F * start_levels[lead]);
}

PassFindings WalkBeats() { return BeatWalk().Run(); }

}  // namespace ecg
