#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/analysis/beat_analysis.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/forms/form_upkeep.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "monitoring/measurement/repolarization.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/pacing_state_change.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::driver {
namespace {

/// Their QT is taken as it was measured, whatever their form.
constexpr CodeSet kPacedQtClasses{kPacedBeat, kMissedStimulusBeat};

/// A beat whose atrium alone is paced has the patient's own QRS, ST and T.
bool IsAtrialPaced() {
  return HasClass(CurrentBeat, {kPacedBeat, kUnconfirmedPacedBeat}) && HasSubtype(CurrentBeat, kAtrialPacing);
}

bool HasOwnRepolarization() { return HasClass(CurrentBeat, kConductedClasses) || IsAtrialPaced(); }

void MeasureStAndQt() {
  const int status = CurrentComplex().MatchStatus;
  const bool may_be_present_form =
      status == kEitherMainFormMatch || status == kNoFormMatch || status == kFurtherOverMainMatch;
  if (status != kCurrentFormMatch && !(may_be_present_form && TimingGrade == kOnTimeGrade)) return;

  const bool atrial_pseudofusion = HasClass(CurrentBeat, kPseudofusionBeat) && HasSubtype(CurrentBeat, kAtrialPacing);
  if (HasOwnRepolarization() || atrial_pseudofusion) {
    MeasureBeatRepolarization();
  } else if (HasClass(CurrentBeat, kPacedQtClasses)) {
    BeatQt[CurrentBeat] = CurrentComplex().Measures[kQtMeasure];
  }
}

/// A single beat of the other conduction teaches the other main form; the normal one only when it is narrow enough.
void UpdateOtherMainForm() {
  const int qrs = CurrentComplex().Measures[kQrsMeasure];
  if (CurrentForm == kMainForm) {
    UpdateFormStatistics(kChangedForm, FormUpdate::kConductionChange);
  } else if (qrs <= QrsWidthOfForm(kMainForm) || qrs < QrsWidthOfForm(kChangedForm) - Dur65) {
    UpdateFormStatistics(kMainForm, FormUpdate::kConductionChange);
  }
}

/// With a pacemaker the patient's own beats belong to form 0, whichever form is the present one, once it is known.
void UpdateOwnForm() {
  if (PacemakerFlag == 0) {
    UpdateFormStatistics(CurrentForm, FormUpdate::kOrdinary);
  } else if (CurrentForm == kMainForm || BothMainForms > 0) {
    UpdateFormStatistics(kMainForm, FormUpdate::kOrdinary);
  }
}

void UpdateMainForms() {
  const QrsComplex& complex = CurrentComplex();
  // An early beat is often conducted with a delay: only a narrow one shows the main form.
  const bool narrow_early_beat = HasClass(CurrentBeat, kSupraventricularGroup) && complex.Measures[kQrsMeasure] < 23;

  if (HasClass(CurrentBeat, kConductionBeat)) {
    if (ConductionChangeEstablished > 0 && complex.MatchStatus != kCurrentFormMatch) UpdateOtherMainForm();
  } else if (HasClass(CurrentBeat, kRhythmClasses) || narrow_early_beat) {
    UpdateOwnForm();
  } else if (IsAtrialPaced()) {
    UpdateFormStatistics(CurrentForm, FormUpdate::kOrdinary);
  }
}

/// Where ST and T depart from those of comparable beats, half of that is taken for noise behind the beat.
void BookRepolarizationNoise() {
  bool booked = false;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int deviation = BeatRepolDeviation[CurrentBeat][lead];
    if (deviation <= 2) continue;
    AddInterbeatDeflection(lead, RoundHalfEven(0.5 * deviation), kLatestComplex);
    booked = true;
  }
  if (booked) SummarizeComplexNoise(kCurrentComplex);
}

/// Returns the values to their "none".
void DiscardRepolarization() {
  BeatStDeviation[CurrentBeat] = {};
  BeatNegativeTExcess[CurrentBeat] = {};
  if (HasOtherClass(CurrentBeat, kPacedQtClasses)) BeatQtSpread[CurrentBeat] = {};
}

}  // namespace

Stage LearnFromBeat() {
  if (PacemakerFlag != 0 && HasOtherClass(CurrentBeat, kArtefactBeat)) DetectRhythmChange();
  DoubtEarlyOnset();

  if (HasClass(CurrentBeat, kRhythmClasses)) UpdatePReference();
  MeasureStAndQt();
  UpdateMainForms();
  if (HasOwnRepolarization()) {
    BookRepolarizationNoise();
  } else {
    DiscardRepolarization();
  }
  return Stage::kStoreLeadActivity;
}

Stage StoreLeadActivity() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    BeatLeadActivity[CurrentBeat][lead] = CurrentComplex().ComplexPrecedingNoise[lead];
  }
  return Stage::kCorrectByPWaves;
}

}  // namespace ecg::driver
