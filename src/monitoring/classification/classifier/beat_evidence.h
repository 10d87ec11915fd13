#pragma once

#include <optional>

#include "monitoring/classification/beat_classification.h"
#include "monitoring/classification/beat_terms.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/lead_limits.h"

namespace ecg::classifier {

// What the rules of the classifier weigh. Their limits (lead_limits.h) grow with the number of leads:
//
// - numbers of leads, and `disturbance`: ClassQuorumMin and LeadQuorumMin are a few leads, ClassQuorum and LeadQuorum a
//   third, WeakLeadScoreLimit and LeadQuorumMajor two thirds, LeadFactor10 all or nearly all of them;
// - `change`: WeakLeadScoreLimit and LeadFactor10 are a slight change, ClassLimit16 and 20 a distinct one,
//   ClassLimit24 a strong one, ClassLimit36 and 60 another form altogether;
// - noise: up to ScaledLimit160 the signal is clean, from ScaledLimit320 on noisy, from ScaledLimit640 on very noisy.

struct BeatEvidence {
  /// Margins against the other main form (or kNoMargin) and against the best of all forms. CurrentFormMargin and
  /// EctopicFormMargin are the other two.
  int other_form_margin = kNoMargin;
  int best_form_margin = 0;

  /// The entries of LeadFeatureCounts.
  int changed_leads = 0;
  int similar_leads = 0;
  int disturbed_leads = 0;
  int left_out_leads = 0;
  int wider_leads = 0;
  int clean_changed_leads = 0;
  int disturbed_looking_leads = 0;
  int quiet_good_leads = 0;
  int narrower_leads = 0;
  /// The narrower leads, when the QRS is so short that it may be a spike.
  int spike_leads = 0;
  /// Leads whose signal is dead, and leads that show a train of swings.
  int dropped_leads = 0;
  int swing_leads = 0;

  /// How much the leads differ from the present main form, with their widening and with their narrowing counted.
  float change = 0;
  float change_with_narrowing = 0;
  /// Number of leads that speak for an artefact; those that only look disturbed count half.
  float disturbance = 0;

  /// The beat belongs to the basic rhythm, by the P waves or by its likeness to its neighbours. Then another form
  /// means another conduction.
  bool in_basic_rhythm = false;

  int UnusableLeads() const { return disturbed_leads + left_out_leads; }
  int SuspectLeads() const { return UnusableLeads() + disturbed_looking_leads; }
  bool ChangeEitherWayExceeds(int limit) const { return change > limit || change_with_narrowing > limit; }
};

// ---- The class

/// A class, or none when the rules leave the beat the one that it has.
using ClassChoice = std::optional<int>;

inline bool IsClass(CodeSet classes) { return HasClass(CurrentBeat, classes); }
inline void SetClass(ClassChoice choice) {
  if (choice) BeatClasses[CurrentBeat] = *choice;
}

// ---- The form

/// Either of the two statuses that name the other main form, the sure one and the undecided one.
inline bool MayBeOtherMainForm() { return HasMatch(kOtherMainFormMatch) || HasMatch(kEitherMainFormMatch); }
/// These, or a further form that the other main form comes near to.
inline bool LeansToOtherMainForm() { return CurrentComplex().MatchStatus < kNoFormMatch; }
/// A further form, whether or not the present main form matches too.
inline bool MatchesFurtherForm() { return CurrentComplex().MatchStatus >= kFurtherFormMatch; }
inline bool MatchesCurrentFormOrNone() { return HasMatch(kCurrentFormMatch) || HasMatch(kNoFormMatch); }

inline bool IsLikePrevious(int complex = kCurrentComplex) { return ComplexWindow[complex].SameAsPrevious == 1; }
inline bool RepeatsVentricularBeat() { return HasClass(PreviousBeat, kVentricularGroup) && IsLikePrevious(); }

inline const FormRecord& BestFormRecord() { return FormTable[CurrentComplex().BestForm]; }
inline int BestFurtherFormCount() { return FormTable[CurrentComplex().BestFurtherForm].ComplexCount; }
/// How the best form of the beat compares with the present main form.
inline const FormMatchRecord& BestFormAgainstCurrent() { return BestFormRecord().MatchRecords[CurrentForm]; }

/// Tells whether the beat is no less like its best further form than like a main form, or unlike that main form anyway.
/// A further form that is only a variant of a matching main form doesn't count.
inline bool FurtherFormPrevailsOver(int main_form, int main_form_margin) {
  if (main_form_margin <= -ScaledLimit400) return true;
  if (EctopicFormMargin < main_form_margin) return false;
  return main_form_margin <= 0 || FormConductionLink[CurrentComplex().BestFurtherForm] != main_form;
}

inline int QrsOfComplex(int complex = kCurrentComplex) { return ComplexWindow[complex].Measures[kQrsMeasure]; }
/// By how much the QRS of the beat is longer than that of a form.
inline int QrsExcessOver(int form) { return QrsOfComplex() - QrsWidthOfForm(form); }
/// The two main forms differ distinctly in width.
inline bool ChangedFormIsWider() { return QrsWidthOfForm(kChangedForm) - QrsWidthOfForm(kMainForm) > Dur20; }

/// A ventricular beat, though the swings around it count as noise.
inline bool IsBeatOfSwingTrain(const BeatEvidence& beat) {
  return beat.swing_leads > 0 && beat.changed_leads > beat.similar_leads && beat.disturbance <= WeakLeadScoreLimit;
}

// ---- Noise

inline int NoiseNear() { return CurrentComplex().ComplexNoiseTotalNear; }
inline int NoiseMid(int complex = kCurrentComplex) { return ComplexWindow[complex].ComplexNoiseTotalMid; }
inline int NoiseWide() { return CurrentComplex().ComplexNoiseTotalWide; }

/// A limit for `disturbance`.
inline double FiveSixthsOfLeads() { return 10 * LeadCount * 0.08333333333333333; }

/// Number of good leads of the beat for which `holds(lead)` is true.
template <class Test>
int CountGoodLeads(const Test& holds) {
  int count = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (IsGoodLead(lead) && holds(lead)) ++count;
  }
  return count;
}

// ---- The P wave

/// By how much the P wave of a beat exceeds the waves of flutter or fibrillation before it.
inline int PProminence(int beat) { return BeatPAmplitudeSum[beat] - BeatAtrialWaveSum[beat]; }

/// The P wave is missing, or it isn't that of the present rhythm.
inline bool PShowsEctopicOrigin() {
  const int type = PWaveTypes[CurrentBeat];
  const bool other_type = (type == kSinusP && CurrentPType > kSinusP) || (type > kSinusP && CurrentPType == kSinusP);
  return type == kNoPWave || other_type || HasUnusualP();
}

}  // namespace ecg::classifier
