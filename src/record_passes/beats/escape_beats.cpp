// Beats that a lower centre supplies when the sinus node has kept the heart waiting.

#include "monitoring/p_waves/p_reference.h"
#include "record_passes/beats/beat_passes.h"
#include "record_passes/beats/beat_terms.h"
#include "record_passes/beats/parasystole.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

// Values of BeatEscapeCode.
constexpr int kAtrialEscape = 1;
constexpr int kVentricularEscape = 2;

bool IsVentricularEscape(int beat) {
  // A changed conduction that is rare may as well be a ventricular beat.
  const bool ventricular =
      HasClass(beat, kVentricularGroup) || (HasClass(beat, kConductionBeat) && ConductionBeatCount < 50);
  const bool without_p = PWaveTypes[beat] == 0 || PWaveTypes[beat] == kNoPWave;
  const int rr = BeatRR[beat];
  const int reference = BeatReferenceRR[beat];
  const bool late = rr > 1.8 * reference || rr >= Dur2000 || (rr > 1.5 * reference && rr >= Dur1000);
  return ventricular && BeatBestScore[beat] < 0 && without_p && late;
}

bool IsAtrialEscape(int beat) {
  return HasClass(beat, kPauseBeat) && BeatPRecurrence[beat] == kUnlikeRecentP && PWaveTypes[beat] > kSinusP;
}

}  // namespace

void MarkEscapeBeats() {
  int rhythm = kUndeterminedRhythm;
  for (int beat = 1; beat <= BeatCount; ++beat) {
    FollowRhythm(beat, rhythm);
    // In fibrillation the coupling of any extrasystole varies.
    const bool single_extrasystole = HasClass(beat, kVentricularBeat) && EctopyMarks[beat] < kPairMark;
    if (single_extrasystole && rhythm != kFibrillationRhythm) FindParasystole(beat);

    if (IsVentricularEscape(beat)) {
      BeatClasses[beat] = kEscapeBeat;
      BeatEscapeCode[beat] = kVentricularEscape;
    } else if (rhythm == kSinusRhythm && IsAtrialEscape(beat)) {
      BeatEscapeCode[beat] = kAtrialEscape;
    }
  }
}

}  // namespace ecg
