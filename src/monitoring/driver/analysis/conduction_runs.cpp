#include <optional>

#include "monitoring/beat_numbers.h"
#include "monitoring/classification/beat_classification.h"
#include "monitoring/classification/conduction_change.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/analysis/beat_analysis.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_table.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::driver {
namespace {

/// So many beats of the other conduction in a row make it the present one.
constexpr int kLastingRun = 3;

bool IsQuiet(int complex, int limit) { return ComplexWindow[complex].ComplexNoiseTotalWide < limit; }

// ---- Before the classifier, when the forms of both conductions are known

/// A match that isn't with the other main form alone counts only in a very quiet complex.
bool HasOtherMainForm(int complex) {
  const int status = ComplexWindow[complex].MatchStatus;
  return status == kOtherMainFormMatch ||
         (status < kOtherMainFormMatch && CurrentForm == kMainForm && IsQuiet(complex, ScaledLimit120));
}

/// Enough leads are quiet; and where the change would be to pre-excitation, some of them show its slur.
bool LeadsSupportOtherConduction() {
  const QrsComplex& complex = CurrentComplex();
  const bool needs_slur = ConductionCode == kPreExcitation && CurrentForm != kChangedForm;
  int quiet = 0;
  int agreeing = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] < kGoodLead || complex.ComplexNoiseSumWide[lead] >= ScaledLimit160) continue;
    ++quiet;
    if (!needs_slur || complex.SetC[lead][kNotchElement] == kSlurWidth) ++agreeing;
  }
  return quiet > LeadQuorum && agreeing > LeadQuorumMin;
}

bool ShowsOtherConduction() {
  return ConductionChangeEstablished > 0 && IsQuiet(kCurrentComplex, ScaledLimit320) &&
         HasOtherMainForm(kCurrentComplex) && LeadsSupportOtherConduction();
}

bool ContinuesRun(int complex) {
  if (!IsQuiet(complex, ScaledLimit320) || ComplexWindow[complex].RR <= Dur450) return false;
  const bool already_judged_so =
      complex > kCurrentComplex && BeatCount > 3 && HasClass(BeatOfComplex(complex), kConductionBeat);
  return HasOtherMainForm(complex) || already_judged_so;
}

/// The oldest complex of a lasting run of the other conduction around the beat.
std::optional<int> StartOfLastingRun() {
  int newest = kCurrentComplex;
  while (newest > kNewComplex && ContinuesRun(newest - 1)) --newest;
  int oldest = kCurrentComplex;
  while (oldest < kSecondPreviousComplex && ContinuesRun(oldest + 1)) ++oldest;
  if (oldest - newest + 1 < kLastingRun) return std::nullopt;
  return oldest;
}

/// On time, or a little early without a pause behind it: no extrasystole.
bool KeepsTheRhythm() {
  return TimingGrade <= kEarlyGrade &&
         (CurrentRR() > 0.9 * ReferenceRR || (CurrentRR() > 0.8 * ReferenceRR && NextRR() < 1.1 * ReferenceRR));
}

// ---- After the classifier

/// At least two of the three beats before this one were quiet conduction beats, and the rate is no tachycardia.
bool FollowsConductionBeats() {
  int count = 0;
  for (int complex = kCurrentComplex; complex <= kSecondPreviousComplex; ++complex) {
    const int older = complex + 1;
    if (HasClass(BeatOfComplex(older), kConductionBeat) && IsQuiet(older, ScaledLimit400) &&
        ComplexWindow[complex].RR > Dur450) {
      ++count;
    }
  }
  return count > 1;
}

/// Tells whether the run of conduction beats that ends here has become a change of the conduction.
bool ConfirmConductionBeats() {
  if (!FollowsConductionBeats()) return false;

  int like_other_form = 0;
  int between_forms = 0;
  for (int complex = kCurrentComplex; complex <= kSecondPreviousComplex; ++complex) {
    const int status = ComplexWindow[complex].MatchStatus;
    const bool quiet = ComplexWindow[complex].ComplexNoiseTotalMid < ScaledLimit160;
    if (status == kOtherMainFormMatch || (status == kEitherMainFormMatch && quiet)) ++like_other_form;
    if (status == kFurtherOverMainMatch && quiet) ++between_forms;
  }
  const int known = like_other_form + between_forms;
  const bool both_forms_known = ConductionChangeEstablished > 0;
  // The return to the normal conduction needs the word of all three beats.
  if (both_forms_known && CurrentForm != kMainForm && !(known == 3 && like_other_form >= 2)) return false;

  if (both_forms_known && known >= 2) {
    SwitchConductionState(kSecondPreviousComplex);
  } else {
    DetectConductionChange(kCurrentComplex);
  }
  return ConductionChangeEstablished > 0;
}

/// Three like, narrow beats on time are no extrasystoles, though each was taken for a doubtful one.
bool EndsRunOfNarrowOddBeats() {
  if (TimingGrade > kEarlyGrade || ConductionChangeEstablished != 0 || CurrentFormMargin <= 0) return false;
  for (int complex = kCurrentComplex; complex <= kSecondPreviousComplex; ++complex) {
    const int qrs = ComplexWindow[complex].Measures[kQrsMeasure];
    const bool narrow = qrs <= Dur100 && qrs < PresentForm().Measures[kQrsMeasure] + Dur25;
    if (!narrow || !IsQuiet(complex, ScaledLimit400) || !HasClass(BeatOfComplex(complex), kUncertainVentricularBeat)) {
      return false;
    }
  }
  return CurrentComplex().SameAsPrevious > 0 && PreviousComplex().SameAsPrevious > 0;
}

/// Tells whether the class that the classifier has given completes a change of the conduction.
bool ConfirmConductionChange() {
  if (BeatCount <= 4 || !IsQuiet(kCurrentComplex, ScaledLimit400)) return false;
  if (HasClass(CurrentBeat, kConductionBeat)) return ConfirmConductionBeats();
  if (!EndsRunOfNarrowOddBeats()) return false;
  DetectConductionChange(kCurrentComplex);
  return ConductionChangeEstablished > 0;
}

bool HasConductionSigns(int beat) {
  return HasClass(beat, kConductionBeat) || (HasClass(beat, kNormalBeat) && HasMark(beat, kConductionSignsMark));
}

}  // namespace

void MarkAsConductionBeat() {
  BeatClasses[CurrentBeat] = kConductionBeat;
  if (CurrentForm == kChangedForm) {
    EctopyMarks[CurrentBeat] = kNormalConduction;
  } else {
    EctopyMarks[CurrentBeat] = ConductionCode > 0 ? int{ConductionCode} : kWorseConduction;
  }
}

Stage ClassifyCurrentBeat() {
  if (ShowsOtherConduction()) {
    if (const std::optional<int> start = StartOfLastingRun()) {
      SwitchConductionState(*start);
      return Stage::kJudgeNoiseAndPause;
    }
    MarkAsConductionBeat();
    if (KeepsTheRhythm()) return Stage::kLearnFromBeat;
  }

  ClassifyComplex();
  if (ConfirmConductionChange()) return Stage::kJudgeNoiseAndPause;

  if (ConductionChangeEstablished == 0 && HasConductionSigns(CurrentBeat) && HasConductionSigns(PreviousBeat) &&
      HasConductionSigns(SecondPreviousBeat)) {
    ++ConductionBeatCount;
  }
  return Stage::kRetestArtefact;
}

}  // namespace ecg::driver
