#include <cstdint>
#include <limits>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/stages.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

// Corrections that need the classes on both sides of a beat.

namespace ecg::driver {
namespace {

/// Each mark of the recorder makes the first ordinary beat behind it an artefact.
void ApplyRecorderMark() {
  constexpr CodeSet kOrdinary{kNormalBeat, kArtefactBeat, kPacedBeat, kUnconfirmedPacedBeat, kPseudofusionBeat};
  if (!HasClass(CurrentBeat, kOrdinary) || HeaderMarkIndex > HolHeader.HeaderMarks.kLast) return;
  const int position = HolHeader.HeaderMarks[HeaderMarkIndex];
  if (position <= 0 || position >= CurrentComplex().AbsoluteOnset) return;

  BeatClasses[CurrentBeat] = kArtefactBeat;
  EctopyMarks[CurrentBeat] = kSignalFaultMark;
  ++HeaderMarkIndex;
}

void CountLongIntervals() {
  const bool pause = HasClass(CurrentBeat, kPauseBeat);
  const bool marked_late = HasClass(CurrentBeat, kLateBeat) && HasOtherMark(CurrentBeat, kNoMark);
  if (!pause && !marked_late) {
    LongRrRun = 0;
  } else if (pause && CodeSet{kPauseWithAtrialWave, kPauseAfterBlockedBeat}.Has(PauseKind[CurrentBeat])) {
    // The atria have kept their rate: however many such pauses follow each other, they are no slower rhythm.
    LongRrRun = 1;
  } else if (LongRrRun < std::numeric_limits<std::int16_t>::max()) {
    ++LongRrRun;
  }
}

void DoubtExtrasystoleBetweenArtefacts() {
  if (!HasClass(SecondPreviousBeat, kArtefactBeat) || !HasClass(CurrentBeat, kArtefactBeat)) return;

  if (HasClass(PreviousBeat, kSupraventricularBeat)) {
    BeatClasses[PreviousBeat] = kSupraventricularVariantBeat;
  } else if (HasClass(PreviousBeat, kVentricularGroup)) {
    const bool crowded = HasMark(PreviousBeat, kInterpolatedMark) || CurrentRR() < Dur500 || PreviousRR() < Dur500;
    const bool noisy = CurrentComplex().ComplexNoiseTotalWide > NoiseLimit ||
                       PreviousComplex().ComplexNoiseTotalWide > NoiseLimit || ActivityTotal > ActivityLimit;
    const bool is_false = (crowded && PreviousComplex().MatchStatus == kNoFormMatch) || noisy;
    BeatClasses[PreviousBeat] = is_false ? kArtefactBeat : kUncertainVentricularBeat;
  }
}

/// An odd beat that hasn't disturbed the rhythm, where most of the last five are artefacts.
void DoubtOddBeatAmongArtefacts() {
  const int odd_beat = SecondPreviousBeat;
  const bool interpolated = HasClass(odd_beat, kVentricularGroup) && HasMark(odd_beat, kInterpolatedMark);
  if (!interpolated && !HasClass(odd_beat, kConductionBeat)) return;

  int artefacts = 0;
  for (int beat = CurrentBeat - 4; beat <= CurrentBeat; ++beat) {
    if (HasClass(beat, kArtefactBeat)) ++artefacts;
  }
  if (artefacts < 3) return;
  BeatClasses[odd_beat] = HasClass(odd_beat, kVentricularBeat) ? kUncertainVentricularBeat : kArtefactBeat;
}

/// The wide QRS of a conduction beat has its reference point late, and so shortens the next interval a little.
void AcquitBeatAfterConductionBeat() {
  const bool hardly_early = PreviousRR() > 0.85 * SecondPreviousRR() && PreviousRR() > NextRR() - Dur100;
  if (HasClass(PreviousBeat, kSupraventricularVariantBeat) && HasClass(SecondPreviousBeat, kConductionBeat) &&
      hardly_early) {
    BeatClasses[PreviousBeat] = kNormalBeat;
    EctopyMarks[PreviousBeat] = kNoMark;
  }
}

}  // namespace

Stage CorrectRecentClasses() {
  ApplyRecorderMark();
  CountLongIntervals();

  if (BeatCount > 3) {
    DoubtExtrasystoleBetweenArtefacts();
    DoubtOddBeatAmongArtefacts();
    AcquitBeatAfterConductionBeat();
    if (HasClass(CurrentBeat, kArtefactBeat) && ComplexInserted == 0) FindMissedComplex();
  }

  // An interval whose beginning has left the window is a loss of the signal rather than a pause.
  if (HasClass(CurrentBeat, kPauseBeat) && !IsPosition(PreviousComplex().Onset)) {
    BeatClasses[CurrentBeat] = kArtefactBeat;
  }
  return Stage::kCountEvents;
}

}  // namespace ecg::driver
