#include <algorithm>
#include <string_view>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/stages.h"
#include "monitoring/measurement/heart_rate_update.h"
#include "monitoring/measurement/st_tracking.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/answer_state.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

/// By the P type that the rhythm has changed to.
constexpr Table<std::string_view, kSinusP, kOtherAtrialP> kRhythmPhrases{
    " - восстановился синусовый ритм ", " - нижнепредсердный ритм ", " - исключить предсердный ритм"};

/// The beat has no P wave, and of the last six most beats of the rhythm have none.
bool IsAvRhythm() {
  constexpr int kBeats = 6;
  if (CurrentBeat < kBeats || PWaveTypes[CurrentBeat] != kNoPWave) return false;

  int without_p = 0;
  int with_p = 0;
  for (int beat = CurrentBeat; beat > CurrentBeat - kBeats; --beat) {
    if (!HasClass(beat, {kNormalBeat, kLateBeat, kPauseBeat, kSupraventricularVariantBeat})) continue;
    const int p_type = PWaveTypes[beat];
    if (p_type == kNoPWave) ++without_p;
    if (p_type >= kSinusP && p_type <= kOtherAtrialP) ++with_p;
  }
  return without_p >= 3 && with_p <= 2;
}

/// Once in a recording: told at every beat, it would leave no line for anything else.
void TellAvRhythm() {
  constexpr std::string_view kPhrase = " - АВ-ритм ";
  if (std::ranges::find(ConclusionLines, kPhrase) == ConclusionLines.end()) AddConclusionPhrase(kPhrase);
}

/// A change that three beats had to confirm is marked at the first of them.
void TellChangeOfPType() {
  int code = PTypeChangeCodes[CurrentBeat];
  if (code == 0 && SecondPreviousBeat >= 1) code = PTypeChangeCodes[SecondPreviousBeat];
  const int new_type = code % 10;
  if (new_type >= kSinusP && new_type <= kOtherAtrialP) AddConclusionPhrase(kRhythmPhrases[new_type]);
}

}  // namespace

Stage UpdateAnswerValues() {
  if (!IsMonitoring() || CurrentBeat < 1) return Stage::kAdvanceWindow;

  UpdateRateAndAverageQrs();
  if (IsAvRhythm()) {
    TellAvRhythm();
  } else {
    TellChangeOfPType();
  }
  // After a gap the steps catch up, one with each beat.
  if (LatestComplex().AbsoluteOnset - Dur5000 > StNextTime) {
    StNextTime += int{Dur5000};
    TrackStLevels();
  }
  return Stage::kAdvanceWindow;
}

}  // namespace ecg::driver
