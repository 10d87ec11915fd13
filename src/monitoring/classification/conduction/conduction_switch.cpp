#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/conduction_change.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "recording/answer_state.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

/// The earliest of the beats up to `beat` that have shown the other conduction. One or two artefacts don't break a run.
int FirstBeatOfRun(int beat) {
  int first = beat;
  for (int earlier = beat - 1; earlier >= first - 3; --earlier) {
    if (HasClass(earlier, kConductionBeat)) {
      first = earlier;
    } else if (!HasClass(earlier, kArtefactBeat)) {
      break;
    }
  }
  return first;
}

/// Under the new main form such a beat is an ordinary one.
void ClearConductionClass(int beat) {
  if (!HasClass(beat, kConductionBeat)) return;
  BeatClasses[beat] = kNormalBeat;
  EctopyMarks[beat] = kNoMark;
}

void AnnounceConduction() {
  if (CurrentForm == kMainForm) {
    AddConclusionPhrase(" - восстановилось нормальное проведение в желудочках ");
  } else if (ConductionCode == kLeftBundleBranchBlock) {
    AddConclusionPhrase(" - преходящая БЛН ");
  } else if (ConductionCode == kRightBundleBranchBlock) {
    AddConclusionPhrase(" - преходящая БПН ");
  } else if (ConductionCode == kPreExcitation) {
    AddConclusionPhrase(" - преходящий WPW ");
  } else if (ConductionCode == kWorseConduction) {
    AddConclusionPhrase(" - ухудшение внутрижелудочковой проводимости ");
  }
}

/// A MatchStatus from before the switch, now that the main forms have changed roles.
int AfterSwitch(int match_status) {
  switch (match_status) {
    case kCurrentFormMatch:
      return kOtherMainFormMatch;
    case kOtherMainFormMatch:
      return kCurrentFormMatch;
    case kFurtherOverMainMatch:
      return kFurtherOverOtherMatch;
    case kFurtherOverOtherMatch:
      return kFurtherOverMainMatch;
    case kEitherMainFormMatch:
      return CurrentForm == kChangedForm ? kCurrentFormMatch : kEitherMainFormMatch;
    default:
      return match_status;
  }
}

}  // namespace

void SwitchConductionState(int complex) {
  const int first_beat = FirstBeatOfRun(std::max(BeatOfComplex(complex), 1));
  for (int beat = first_beat; beat <= BeatOfComplex(kNewComplex); ++beat) ClearConductionClass(beat);
  const bool leaves_normal_conduction = CurrentForm == kMainForm;
  BeatConductionCodes[first_beat] = leaves_normal_conduction ? int{ConductionCode} : kNormalConduction;

  // The conduction often changes with the rate.
  ReferenceRR = RoundedMean(ComplexWindow[complex - 1].RR + ComplexWindow[complex - 2].RR, 2);
  ReferenceRRPosition = CurrentComplex().AbsoluteOnset;
  MeanRR = ReferenceRR;

  CurrentForm = leaves_normal_conduction ? kChangedForm : kMainForm;
  if (IsMonitoring()) AnnounceConduction();
  for (int place = kNewComplex; place <= kSecondPreviousComplex; ++place) {
    ComplexWindow[place].MatchStatus = AfterSwitch(ComplexWindow[place].MatchStatus);
    ComplexWindow[place].EarlyPairFlag = 0;
  }
  const int qt = FormTable[CurrentForm].Measures[kQtMeasure];
  if (qt > 0) TrackedQt = qt;
}

}  // namespace ecg
