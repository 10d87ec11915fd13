#pragma once

namespace ecg::stored_beats {

/// The score against a form that doesn't exist.
inline constexpr int kNoScore = -10'000;

/// Which form a beat has. Its own form is the main form that was current when it came.
enum class FormVerdict { kOtherMainForm, kNone, kOwnForm, kFurtherForm };

/// A stored beat against the finished forms. A score is similarity less difference.
struct FormEvidence {
  FormVerdict verdict = FormVerdict::kNone;
  /// Scores against its own main form, the other one, and the further form that it is most like (0 = none).
  int own = kNoScore;
  int other = kNoScore;
  int further = kNoScore;
  int further_form = 0;
  /// How far its amplitudes deviate from its own form, and its similarity to form 0.
  int own_deviation = 0;
  int main_similarity = 0;
  /// Noise around the complex.
  int noise = 0;

  /// By how much the further form fits better than the main forms.
  int GainOverOwn() const { return further - own; }
  int GainOverOther() const { return further - other; }
};

/// Compares the beat, whose complex is in ParamRecord, with all forms. Renews its BeatForm and BeatBestScore.
FormEvidence MatchStoredBeat(int beat);

/// The verdict on these scores of the beat in ParamRecord.
FormVerdict JudgeForm(int beat, const FormEvidence& evidence);

}  // namespace ecg::stored_beats
