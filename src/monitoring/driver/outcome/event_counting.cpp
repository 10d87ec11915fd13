#include <string_view>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/ectopy_patterns.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/stages.h"
#include "recording/answer_state.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

// Extrasystoles and pauses, as the answers count and word them. A beat is counted once, by the class that it has now:
// what later beats change of it doesn't reach the counters.

namespace ecg::driver {
namespace {

struct PatternPhrases {
  CodeSet marks;
  std::string_view ventricular;
  std::string_view supraventricular;
};

constexpr PatternPhrases kPatternPhrases[]{
    {kBigeminyMark, " - желудочковая бигеминия ", " - наджелудочковая бигеминия "},
    {kTrigeminyMark, " - желудочковая тригеминия ", " - наджелудочковая тригеминия "},
    {{kPairMark, kMixedPairMark},
     " - парная желудочковая экстрасистолия ",
     " - парная наджелудочковая экстрасистолия "},
    {kRunMark, " - групповая желудочковая экстрасистолия ", " - групповая наджелудочковая экстрасистолия "},
    {kParoxysmMark, " - пароксизмальная желудочковая тахикардия ", " - пароксизмальная наджелудочковая тахикардия "},
};

void AddPatternPhrase(std::string_view PatternPhrases::*group) {
  for (const PatternPhrases& phrases : kPatternPhrases) {
    if (HasMark(CurrentBeat, phrases.marks)) AddConclusionPhrase(phrases.*group);
  }
}

void CountEvent(Integer& count, EventList& positions) {
  ++count;
  if (count <= EventList::kLast) positions[count] = CurrentComplex().AbsoluteOnset;
}

void MarkPattern() {
  LastEctopicOnset = CurrentComplex().AbsoluteOnset;
  // The patterns ask for the forms of their beats, and this one's isn't stored yet.
  BeatForm[CurrentBeat] = CurrentComplex().BestForm;
  MarkEctopyPattern(CurrentBeat, BeatClasses[CurrentBeat]);
  if (IsMonitoring() && HasMark(CurrentBeat, kRunMark)) MarkParoxysm();
}

int VentricularSubtype() {
  if (CurrentRR() < TrackedQt + Dur25) return kOnTWaveSubtype;
  return TimingGrade != kOnTimeGrade ? kPrematureSubtype : kNoSubtype;
}

void ReportBeat() {
  if (HasClass(CurrentBeat, kVentricularGroup)) {
    BeatSubtype[CurrentBeat] = VentricularSubtype();
    if (HasClass(CurrentBeat, kUncertainVentricularBeat)) {
      CountEvent(EventCounts.class5, EventPositions.class5);
    } else {
      CountEvent(EventCounts.ventricular, EventPositions.ventricular);
    }
    AddPatternPhrase(&PatternPhrases::ventricular);
  } else if (HasClass(CurrentBeat, kSupraventricularGroup)) {
    CountEvent(EventCounts.supraventricular, EventPositions.supraventricular);
    AddPatternPhrase(&PatternPhrases::supraventricular);
  } else if (HasClass(CurrentBeat, kPauseBeat)) {
    CountEvent(EventCounts.pauses, EventPositions.pauses);
    AddConclusionPhrase(" - Пауза ");
  }
}

/// A ventricular beat is interpolated when the beat behind it comes as if it hadn't been there.
void MarkInterpolatedBeat() {
  if (!HasClass(PreviousBeat, kVentricularGroup) || !HasMark(PreviousBeat, kNoMark) ||
      !HasClass(CurrentBeat, kNormalBeat)) {
    return;
  }
  const double shortest = 0.8 * ReferenceRR;
  const double longest = 1.4 * ReferenceRR;
  const bool splits_interval = CurrentRR() < shortest && PreviousRR() + CurrentRR() < longest;
  // The intervals on both sides are ordinary ones, or are split in the same way.
  const bool steady_before = SecondPreviousRR() > shortest || HasClass(SecondPreviousBeat - 1, kVentricularGroup);
  const bool steady_behind = NextRR() > shortest || NextRR() + SecondNextRR() < longest;
  if (!(splits_interval && steady_before && steady_behind)) return;

  EctopyMarks[PreviousBeat] = kInterpolatedMark;
  // A beat from the atria would have reset the sinus node.
  if (HasClass(PreviousBeat, kAberrantBeat)) BeatClasses[PreviousBeat] = kVentricularBeat;
}

}  // namespace

Stage CountEvents() {
  if (HasClass(CurrentBeat, kEctopicClasses)) MarkPattern();
  if (IsMonitoring()) ReportBeat();
  MarkInterpolatedBeat();
  return Stage::kUpdateReferences;
}

}  // namespace ecg::driver
