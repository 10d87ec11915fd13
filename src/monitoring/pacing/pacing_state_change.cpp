#include "monitoring/pacing/pacing_state_change.h"

#include <array>
#include <cstdlib>
#include <optional>
#include <utility>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/forms/form_upkeep.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

constexpr CodeSet kSurelyPacedClasses{kPacedBeat, kEarlyPacedBeat};

/// The beats that confirm a change, in the order of time.
std::array<int, 3> LastThreeBeats() { return {SecondPreviousBeat, PreviousBeat, CurrentBeat}; }

/// The atrial stimulus has led to a QRS of the patient's own, and the ventricular one fell into that.
bool IsAtrialPacedPseudofusion(int beat) { return HasClass(beat, kPseudofusionBeat) && HasSubtype(beat, kDualPacing); }

bool IsPlainOwnBeat(int beat) {
  return HasClass(beat, kSupraventricularGroup | CodeSet{kNormalBeat, kLateBeat}) ||
         (HasClass(beat, kPseudofusionBeat) && !IsAtrialPacedPseudofusion(beat));
}

/// Slow and of the form of the complex before it: a rhythm of its own rather than an extrasystole.
bool IsSlowAndSteady(const QrsComplex& complex) { return complex.RR > Dur900 && complex.SameAsPrevious == 1; }

int FormOfState(int state) { return state >= kVentricularPacing ? kChangedForm : kMainForm; }

// ---- The proposal

bool CurrentBeatIsUnpaced() {
  if (IsPlainOwnBeat(CurrentBeat)) return true;
  const QrsComplex& complex = CurrentComplex();
  if (HasClass(CurrentBeat, kWideClasses)) return IsSlowAndSteady(complex);
  if (!HasClass(CurrentBeat, kUnconfirmedPacedBeat) || HasSubtype(CurrentBeat, kDualPacing)) return false;

  // With a doubtful stimulus the form decides.
  const bool has_other_form = complex.MatchStatus == kOtherMainFormMatch;
  if (CurrentForm == kMainForm) return !has_other_form;
  return CurrentForm == kChangedForm && (has_other_form || complex.FormMatches[kChangedForm].Margin() < -100);
}

/// The state that the beat under analysis shows, if that is not the present one.
std::optional<int> ProposedState() {
  if (AtrialState > kNoPacing && CurrentBeatIsUnpaced()) return kNoPacing;
  int state = AtrialState;
  if (HasClass(CurrentBeat, kSurelyPacedClasses | kUnconfirmedPacedBeat)) state = BeatSubtype[CurrentBeat];
  if (IsAtrialPacedPseudofusion(CurrentBeat)) state = kAtrialPacing;
  if (state == AtrialState) return std::nullopt;
  return state;
}

/// When ventricular pacing begins or ends, the QRS changes. A form that isn't known yet needs steady, clean beats.
bool QrsAllowsOtherForm() {
  const QrsComplex& current = CurrentComplex();
  const QrsComplex& previous = PreviousComplex();
  const FormMatchRecord& match = current.FormMatches[CurrentForm];
  if (match.Similarity > 1.1 * match.Difference && current.MatchStatus >= kNoFormMatch) return false;
  if (BothMainForms != 0) return true;
  return (current.SameAsPrevious != 0 || previous.SameAsPrevious != 0) &&
         (current.ComplexNoiseTotalWide <= ScaledLimit400 || previous.ComplexNoiseTotalWide <= ScaledLimit400);
}

bool MayChangeTo(int state) {
  if (BeatCount <= 4 || CurrentRR() < Dur400 || PreviousRR() < Dur400) return false;
  return FormOfState(state) == FormOfState(AtrialState) || QrsAllowsOtherForm();
}

// ---- The main form

/// What a status becomes when the current and the other main form change places.
int MirroredStatus(int status) {
  for (const auto& [one, other] :
       {std::pair{kCurrentFormMatch, kOtherMainFormMatch}, std::pair{kFurtherOverMainMatch, kFurtherOverOtherMatch}}) {
    if (status == one) return other;
    if (status == other) return one;
  }
  return status;
}

void SwitchToFormOf(int state) {
  const int form = FormOfState(state);
  if (CurrentForm == form) return;
  CurrentForm = form;
  for (int complex = kNewComplex; complex <= kSecondPreviousComplex; ++complex) {
    SmallInt& status = ComplexWindow[complex].MatchStatus;
    status = status == kEitherMainFormMatch && state == kAtrialPacing ? kCurrentFormMatch : MirroredStatus(status);
  }
  if (BothMainForms == 0) {
    AverageComplexesIntoForm(kCurrentComplex, kSecondPreviousComplex, form);
    BothMainForms = 1;
  }
  if (const int qt = FormTable[form].Measures[kQtMeasure]; qt > 0) TrackedQt = qt;
}

// ---- Back to the patient's own rhythm

bool HasOwnFormDespiteStimulus(int beat, const QrsComplex& complex) {
  if (!HasClass(beat, kUnconfirmedPacedBeat)) return false;
  if (CurrentForm == kMainForm) return complex.MatchStatus == kCurrentFormMatch;
  return CurrentForm == kChangedForm &&
         (complex.MatchStatus == kOtherMainFormMatch || complex.FormMatches[kMainForm].Margin() > MatchLimit145);
}

bool BeatsBeforeAreUnpaced() {
  const QrsComplex& previous = PreviousComplex();
  if (HasClass(PreviousBeat, kWideClasses)) {
    // SameAsPrevious vouches for the beat before it.
    return IsSlowAndSteady(previous) && CurrentComplex().SameAsPrevious == 1;
  }
  const bool previous_is_unpaced =
      IsPlainOwnBeat(PreviousBeat) || (previous.RR > Dur900 && HasOwnFormDespiteStimulus(PreviousBeat, previous));
  return previous_is_unpaced &&
         (IsPlainOwnBeat(SecondPreviousBeat) || HasOwnFormDespiteStimulus(SecondPreviousBeat, SecondPreviousComplex()));
}

/// Wide beats that turn out to be the patient's rhythm were no extrasystoles, nor is their form one of extrasystoles.
void AcceptWideBeatsAsNormal() {
  const QrsComplex& complex = CurrentComplex();
  if (complex.MatchStatus == kFurtherFormMatch && complex.RR > Dur900 && complex.BestForm > kMainForm) {
    FormTable[complex.BestForm].ComplexCount = 0;
    FormTable[complex.BestForm].AberrantCount = 0;
  }
  for (const int beat : LastThreeBeats()) {
    if (HasClass(beat, kWideClasses)) BeatClasses[beat] = kNormalBeat;
  }
}

/// What some beats tell about the origin of their rhythm.
struct RhythmVotes {
  int irregular = 0;
  int fibrillation = 0;
  float sinus = 0;
  int atrial = 0;
  int doubtful = 0;
  int av = 0;

  void Add(int beat) {
    const int rr = BeatRR[beat];
    const bool exceeds_next_rr = rr > 1.2 * BeatRR[beat + 1];
    if (exceeds_next_rr || rr < 0.8 * BeatRR[beat + 1]) ++irregular;

    const int p_wave = BeatPAmplitudeSum[beat];
    const int other_waves = BeatAtrialWaveSum[beat];
    const int type = PWaveTypes[beat];
    if (p_wave > 2 * other_waves && p_wave > BlockLimit30) {
      AddClearPWave(type);
    } else if (BeatNoiseTotal[beat] > ScaledLimit320) {
      return;
    } else if (p_wave <= 1.3 * other_waves && other_waves > BlockLimit24) {
      // In a long interval the waves can't be mistaken.
      const bool is_long = rr > Dur1000 && (exceeds_next_rr || rr > 1.2 * BeatRR[beat - 1]);
      fibrillation += is_long ? 2 : 1;
    } else if (type == kOtherAtrialP) {
      ++doubtful;
    } else if (type == kNoPWave) {
      ++av;
    }
  }

  void AddClearPWave(int type) {
    if (type == kLowAtrialP) {
      ++atrial;
    } else if (type == kOtherAtrialP) {
      ++doubtful;
    } else {
      sinus += type == kSinusP ? 1.0F : 0.5F;
    }
  }
};

/// The entry of RhythmMarks for the last three beats.
int ClassifyReturnRhythm() {
  RhythmVotes votes;
  for (const int beat : LastThreeBeats()) votes.Add(beat);

  const bool has_other_votes = votes.sinus > 0 || votes.atrial > 0 || votes.doubtful > 0 || votes.av > 0;
  if (votes.fibrillation >= 2 && votes.irregular >= 1) return kFibrillationRhythm;
  if (votes.fibrillation == 1 && votes.irregular >= 2 && !has_other_votes) return kFibrillationRhythm;
  if (votes.sinus > 1.0F) return kSinusRhythm;
  if (votes.atrial > 1) return kAtrialRhythm;
  if (votes.doubtful > 1 || (votes.atrial > 0 && votes.doubtful > 0)) return kDoubtfulAtrialRhythm;
  return votes.av > 1 ? kAvRhythm : kUndeterminedRhythm;
}

void ReturnToOwnRhythm() {
  AtrialState = kNoPacing;
  if (HasClass(CurrentBeat, kWideClasses)) AcceptWideBeatsAsNormal();
  RhythmMarks[SecondPreviousBeat] = ClassifyReturnRhythm();
  SwitchToFormOf(kNoPacing);

  int rr_sum = 0;
  for (const int beat : LastThreeBeats()) rr_sum += BeatRR[beat];
  ReferenceRR = RoundedMean(rr_sum, 3);
  ReferenceRRPosition = CurrentComplex().AbsoluteOnset;
  MeanRR = ReferenceRR;
}

// ---- To a pacing state

/// How many of the last three beats clearly show the state; 0 unless all of them show it somehow.
int CountSureBeats(int state) {
  int sure = 0;
  for (const int beat : LastThreeBeats()) {
    const bool has_state = HasSubtype(beat, state);
    if ((has_state && HasClass(beat, kSurelyPacedClasses)) ||
        (state == kAtrialPacing && IsAtrialPacedPseudofusion(beat))) {
      ++sure;
    } else if (!has_state || !HasClass(beat, kUnconfirmedPacedBeat)) {
      return 0;
    }
  }
  return sure;
}

/// A pacemaker keeps the distance of its stimuli from the QRS. Missing stimuli agree with each other.
bool StimuliAgree(int state) {
  const auto agree = [](int stimulus, int one, int other) {
    return std::abs(ComplexWindow[one].PCandidateDistance[stimulus] -
                    ComplexWindow[other].PCandidateDistance[stimulus]) < 10;
  };
  const auto all_agree = [&](int stimulus) {
    return agree(stimulus, kCurrentComplex, kPreviousComplex) &&
           agree(stimulus, kCurrentComplex, kSecondPreviousComplex);
  };
  const auto two_agree = [&](int stimulus) {
    return agree(stimulus, kCurrentComplex, kPreviousComplex) ||
           agree(stimulus, kCurrentComplex, kSecondPreviousComplex) ||
           agree(stimulus, kPreviousComplex, kSecondPreviousComplex);
  };
  if (state == kAtrialPacing) return all_agree(kAtrialSpike);
  if (state == kVentricularPacing) return two_agree(kVentricularSpike);
  return all_agree(kVentricularSpike) && two_agree(kAtrialSpike);
}

void EnterPacingState(int state, int sure_beats) {
  RhythmMarks[SecondPreviousBeat] = kPacedRhythm;
  PacingStateMarks[SecondPreviousBeat] = state;
  SwitchToFormOf(state);
  AtrialState = state;
  UpdatePacingStatistics(state, sure_beats);
}

}  // namespace

void DetectRhythmChange() {
  const std::optional<int> state = ProposedState();
  AtrialChangeFlag = state.has_value();
  if (!state) return;
  CandidateAtrialState = *state;
  if (!MayChangeTo(*state)) return;

  if (*state == kNoPacing) {
    if (BeatsBeforeAreUnpaced()) ReturnToOwnRhythm();
  } else if (const int sure_beats = CountSureBeats(*state); sure_beats >= 2 && StimuliAgree(*state)) {
    EnterPacingState(*state, sure_beats);
  }
}

}  // namespace ecg
