#include <algorithm>

#include "monitoring/beat_numbers.h"
#include "monitoring/classification/beat_classification.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/analysis/beat_analysis.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/forms/form_upkeep.h"
#include "monitoring/measurement/repolarization.h"
#include "monitoring/p_waves/p_wave_analysis.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/window/complex_bounds.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::driver {
namespace {

/// What a beat can become by its stimuli, apart from an artefact.
constexpr CodeSet kSettledByStimuli{kPacedBeat, kMissedStimulusBeat, kUnconfirmedPacedBeat, kEarlyPacedBeat,
                                    kPseudofusionBeat};

/// Next to no PQ segment, and the top of the QRS closer to the onset than the form has it: the onset may be misplaced.
bool OnsetIsInDoubt() {
  const int pq = BeatPQ[CurrentBeat];
  const int p_duration = BeatPDuration[CurrentBeat];
  if (pq == 0 || p_duration == 0 || pq - p_duration >= Dur50) return false;

  const QrsComplex& complex = CurrentComplex();
  const int early_tops = CountLeadsWhere([&](int lead) {
    return complex.LeadCodes[lead] >= kGoodLead &&
           complex.SetB[lead][kTopElement] < PresentForm().SetB[lead][kTopElement] - 2;
  });
  return early_tops > LeadQuorum;
}

bool MayBePaced() {
  const QrsComplex& complex = CurrentComplex();
  const int status = complex.MatchStatus;
  const bool has_stimulus = HasAtrialSpike(complex) || HasVentricularSpike(complex);
  // With a pacemaker the changed form is that of the paced beats.
  const bool like_current_form = status == kCurrentFormMatch || status == kFurtherOverMainMatch;
  const bool like_other_form = status < kNoFormMatch;
  const bool like_paced_form = status == kEitherMainFormMatch || (CurrentForm == kMainForm && like_other_form) ||
                               (CurrentForm == kChangedForm && like_current_form);
  return complex.RR > 0.8 * ReferenceRR || PacingFileOpen != 0 || has_stimulus || like_paced_form;
}

/// The complex has the form of an extrasystole, and no ventricular stimulus is known to have caused it.
bool MayBeExtrasystole() {
  const bool only_atrium_paced = HasClass(CurrentBeat, {kPacedBeat, kMissedStimulusBeat, kEarlyPacedBeat}) &&
                                 HasSubtype(CurrentBeat, kAtrialPacing);
  return CurrentComplex().MatchStatus >= kFurtherFormMatch &&
         (HasClass(CurrentBeat, {kArtefactBeat, kUnconfirmedPacedBeat, kPseudofusionBeat}) || only_atrium_paced);
}

/// Only a sure ventricular extrasystole overrules what the stimuli have said.
void AskClassifierForExtrasystole() {
  const int beat_class = BeatClasses[CurrentBeat];
  const int subtype = BeatSubtype[CurrentBeat];
  // What comes to the classifier as an artefact stays one.
  if (beat_class == kArtefactBeat) BeatClasses[CurrentBeat] = kNormalBeat;
  ClassifyComplex();
  if (HasClass(CurrentBeat, kVentricularBeat)) return;
  BeatClasses[CurrentBeat] = beat_class;
  BeatSubtype[CurrentBeat] = subtype;
}

/// A recording that began paced knows no form of the patient's own beats. Two quiet, like beats that are clearly not of
/// the paced form give it. Those of a tachycardia don't, though where one of them was missed the interval is long, too.
void LearnOwnForm() {
  QrsComplex& complex = CurrentComplex();
  QrsComplex& previous = PreviousComplex();
  const bool only_paced_form_known = BothMainForms == 0 && CurrentForm == kChangedForm;
  const bool slow = std::min({PreviousRR(), CurrentRR(), NextRR()}) > 150;
  const bool like_pair = complex.SameAsPrevious == 1 && slow;
  const bool unlike_paced_form = -complex.FormMatches[kChangedForm].Margin() > MatchScoreMargin;
  const bool quiet = complex.ComplexNoiseTotalWide < ScaledLimit400 && previous.ComplexNoiseTotalWide < ScaledLimit400;
  if (!(only_paced_form_known && like_pair && unlike_paced_form && quiet)) return;

  BeatClasses[CurrentBeat] = kNormalBeat;
  BeatClasses[PreviousBeat] = kNormalBeat;
  AverageComplexesIntoForm(kCurrentComplex, kPreviousComplex, kMainForm);
  BothMainForms = 1;
  complex.MatchStatus = kOtherMainFormMatch;
  previous.MatchStatus = kOtherMainFormMatch;
}

/// A complex of no known form and without a stimulus, on the T wave of a beat whose rhythm goes on undisturbed.
bool IsPartOfPreviousBeat() {
  const QrsComplex& complex = CurrentComplex();
  const bool on_t_wave = CurrentRR() < 0.6 * ReferenceRR && (CurrentRR() < Dur435 || CurrentRR() < CurrentQt + Dur50);
  return complex.MatchStatus == kNoFormMatch && !HasVentricularSpike(complex) && on_t_wave &&
         CurrentRR() + NextRR() < 1.25F * ReferenceRR;
}

Stage SettlePacedBeat() {
  if (MayBePaced()) ClassifyPacedBeat();

  if (MayBeExtrasystole()) {
    AskClassifierForExtrasystole();
    return Stage::kLearnFromBeat;
  }
  if (HasClass(CurrentBeat, kSettledByStimuli)) return Stage::kLearnFromBeat;
  if (HasClass(CurrentBeat, kArtefactBeat))
    return IsPartOfPreviousBeat() ? Stage::kWithdrawCurrentBeat : Stage::kLearnFromBeat;
  LearnOwnForm();
  return Stage::kClassifyCurrentBeat;
}

}  // namespace

Stage AnalyzePWavesAndPacing() {
  MaxWaveAmplitude.Fill(0);
  if (HasOtherClass(CurrentBeat, kArtefactBeat)) AnalyzeComplexPWaves();
  if (OnsetIsInDoubt()) AdvanceQrsOnset();
  FindStPoint(CurrentForm);
  return PacemakerFlag != 0 ? SettlePacedBeat() : Stage::kClassifyCurrentBeat;
}

}  // namespace ecg::driver
