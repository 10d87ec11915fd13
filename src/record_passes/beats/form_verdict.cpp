/*
 * Scores a stored beat against the two main forms and the further forms, then decides which of
 * them it belongs to. The scores travel in a FormEvidence, while BeatForm and BeatBestScore are
 * renewed along the way. The main forms have to come first, because the step for the further forms
 * starts from the best score and form they leave behind. The verdict comes last and changes
 * nothing itself, but it reads the renewed best score.
 */
#include "record_passes/beats/form_verdict.h"

#include <algorithm>
#include <limits>

#include "monitoring/current_beat.h"
#include "monitoring/forms/form_matching.h"
#include "record_passes/beats/beat_passes.h"
#include "record_passes/beats/beat_terms.h"
#include "recording/lead_limits.h"
#include "recording/working_files.h"

namespace ecg::stored_beats {
namespace {

// ---- The scores

/// The main forms have drifted since the beat came, so it keeps `earlier_score` when that is the better one.
int ScoreAgainstMainForm(int beat, int form, int earlier_score) {
  if (QrsWidthOfForm(form) < 1) return kNoScore;
  CompareRecordWithForm(form);
  const int score = std::max(RecordFormMatches[form].Margin(), earlier_score);
  // A score of 0 is passed over, even when the stored best is negative. On a tie the beat keeps
  // the form it has.
  if (score != 0 && score > BeatBestScore[beat]) {
    BeatBestScore[beat] = score;
    BeatForm[beat] = form;
  }
  return score;
}

void MatchWithMainForms(int beat, FormEvidence& evidence) {
  const int main_score = BeatScoreMainForm[beat];
  if (ParamRecord.CurrentForm == kMainForm) {
    evidence.own = ScoreAgainstMainForm(beat, kMainForm, main_score);
    evidence.own_deviation = BeatDeviationMain1[beat];
    evidence.other = ScoreAgainstMainForm(beat, kChangedForm, BeatScoreAltForm[beat]);
  } else {
    evidence.own = ScoreAgainstMainForm(beat, kChangedForm, BeatScoreAltForm[beat]);
    evidence.own_deviation = BeatDeviationAlt1[beat];
    const bool was_compared = main_score != 0;
    // A stored 0 means that form 0 was not compared when the beat came. Taken as a score it would
    // hide a poor match: with a new margin of -200 the maximum would be 0, whereas the lowest int
    // lets -200 through.
    evidence.other = ScoreAgainstMainForm(beat, kMainForm, was_compared ? main_score : std::numeric_limits<int>::min());
  }
  evidence.main_similarity = RecordFormMatches[kMainForm].Similarity;
}

void MatchWithFurtherForms(int beat, FormEvidence& evidence) {
  MatchRecordToForms();
  evidence.further_form = BestRecordForm;
  const bool had_further_form = BeatForm[beat] > kMainForm;
  if (evidence.further_form < 1) {
    if (had_further_form) BeatForm[beat] = kMainForm;
    // The best score is replaced here, not just raised, so one that came from a further form can't
    // outlast the match with it.
    BeatBestScore[beat] = std::max(evidence.own, evidence.other);
    return;
  }

  evidence.further = RecordFormMatches[evidence.further_form].Margin();
  // A beat that still has a further form moves to the one found now, even at a lower score, but
  // keeps its better score: with 500 stored and a new margin of 420, both values end at 500.
  if (had_further_form || evidence.further > BeatBestScore[beat]) {
    evidence.further = std::max<int>(evidence.further, BeatBestScore[beat]);
    BeatForm[beat] = evidence.further_form;
    BeatBestScore[beat] = evidence.further;
  }
}

// ---- The verdict

bool IsUnreliable(int beat, int noise) {
  const int best = BeatBestScore[beat];
  const bool weak = best < MatchLimit290 || static_cast<float>(noise) > 1.5F * static_cast<float>(best);
  const bool disturbed = noise > ScaledLimit400 || BeatActivitySum[beat] > ScaledLimit640;
  // A weak score alone doesn't condemn a beat; it also takes disturbance, or a score far below
  // zero.
  return weak && (disturbed || best < -MatchLimit290);
}

/// Amid paced beats any likeness to form 0 counts, unless a further form that doesn't belong to it fits far better.
bool MayBeOwnBeatAmongPacedOnes(const FormEvidence& evidence) {
  if (PacemakerFlag == 0 || ParamRecord.CurrentForm != kChangedForm || evidence.other < 1) return false;
  // With 100 for form 0 and 400 for the further form, the latter fits far better, as 100 <= 120.
  const bool clearly_ectopic =
      evidence.other <= 0.3 * evidence.further && FormConductionLink[evidence.further_form] != kMainForm;
  return !clearly_ectopic;
}

/// The better the beat fits its own form, the further ahead a further form has to be.
bool OwnFormHolds(const FormEvidence& evidence) {
  const int form = evidence.further_form;
  if (evidence.own <= 0) return false;
  if (evidence.own > evidence.further || form == 0) return true;

  const bool form_adds_nothing = ConductionFormFlags[kMainForm][form] == 1 || FormTable[form].ComplexCount == 0;
  // The factor caps the further form's lead in proportion: at 1.3, an own score of 500 can hold
  // against 640 but not against 660. The gain limit and the least score must be met as well.
  const auto close_behind = [&](int gain_limit, int least_score, double factor) {
    return evidence.GainOverOwn() < gain_limit && evidence.own > least_score &&
           factor * evidence.own > evidence.further;
  };
  return (form_adds_nothing && evidence.GainOverOwn() < MatchLimit145) ||
         close_behind(MatchLimit145, MatchLimit174, 1.4) || close_behind(MatchLimit290, MatchLimit116, 1.3) ||
         close_behind(MatchLimit290 + MatchLimit58, MatchLimit290, 1.3) ||
         close_behind(MatchScoreMargin, MatchLimit580, 1.3);
}

bool OtherFormHolds(const FormEvidence& evidence) {
  const int form = evidence.further_form;
  if (evidence.other < 1 || PacemakerFlag != 0) return false;
  if (evidence.other > evidence.further || form == 0 || FormTable[form].ComplexCount == 0) return true;
  return (evidence.GainOverOther() < MatchLimit290 && evidence.other > MatchLimit290) ||
         (evidence.GainOverOther() < MatchScoreMargin && evidence.other > MatchLimit580);
}

}  // namespace

FormVerdict JudgeForm(int beat, const FormEvidence& evidence) {
  if (IsUnreliable(beat, evidence.noise)) return FormVerdict::kNone;
  // This has to precede the comparison of the two main scores, since OtherFormHolds refuses
  // whenever there is a pacemaker.
  if (MayBeOwnBeatAmongPacedOnes(evidence)) return FormVerdict::kOtherMainForm;
  // Only the better main form is tried, and a tie goes to the other one. If it doesn't hold, the
  // weaker one gets no turn.
  if (evidence.other < evidence.own) {
    if (OwnFormHolds(evidence)) return FormVerdict::kOwnForm;
  } else if (OtherFormHolds(evidence)) {
    return FormVerdict::kOtherMainForm;
  }
  return evidence.further > 0 ? FormVerdict::kFurtherForm : FormVerdict::kNone;
}

FormEvidence MatchStoredBeat(int beat) {
  FormEvidence evidence;
  evidence.noise = BeatNoiseTotal[beat];
  MatchWithMainForms(beat, evidence);
  MatchWithFurtherForms(beat, evidence);
  evidence.verdict = JudgeForm(beat, evidence);
  return evidence;
}

}  // namespace ecg::stored_beats
