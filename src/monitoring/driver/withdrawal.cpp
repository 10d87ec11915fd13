#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/data_blocks.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/window/complex_history.h"
#include "monitoring/window/window_upkeep.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

// The beat under analysis was counted but is none. Its interval goes to the beat behind it, and the beat before it,
// which was judged by that interval, is judged anew.

namespace ecg::driver {
namespace {

/// The false complex was the end of the previous beat's T wave, whose QT may have been taken too short.
void JoinToPreviousTWave() {
  const QrsComplex& t_wave = CurrentComplex();
  QrsComplex& previous = PreviousComplex();
  const int qt = t_wave.QrsEnd - previous.Onset;
  const bool tracked_too_short =
      TrackedQt < MonitorExpectedQt - Dur40 && TrackedQt < previous.TEnd - previous.Onset + Dur60;
  if (tracked_too_short && qt < MonitorExpectedQt + Dur40) TrackedQt = qt;

  previous.TEnd = t_wave.QrsEnd;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    previous.WavePoints[lead][kTEndPoint] = t_wave.WavePoints[lead][kQrsEndPoint];
  }
}

void JoinIntervals() {
  constexpr int kLongestJoined = 10'000;
  if (CurrentRR() < kLongestJoined && NextRR() < kLongestJoined) LatestComplex().RR = CurrentRR() + NextRR();
}

void ReviewPreviousBeatByTiming() {
  const int behind = NextRR();
  if (HasClass(PreviousBeat, kVentricularGroup) && HasMark(PreviousBeat, kInterpolatedMark) &&
      PreviousRR() + behind > 1.3 * ReferenceRR) {
    EctopyMarks[PreviousBeat] = kNoMark;
  }

  const bool on_time_after_interpolated_beat = HasClass(SecondPreviousBeat, kEctopicClasses) &&
                                               SecondPreviousRR() + PreviousRR() < 1.4 * ReferenceRR &&
                                               behind < 1.1 * ReferenceRR;
  const bool early_with_pause = PreviousRR() < 0.75F * ReferenceRR && behind > 1.15 * ReferenceRR;
  if (HasClass(PreviousBeat, kSupraventricularGroup) && on_time_after_interpolated_beat) {
    BeatClasses[PreviousBeat] = kNormalBeat;
  } else if (HasClass(PreviousBeat, kNormalBeat) && early_with_pause) {
    BeatClasses[PreviousBeat] = kSupraventricularBeat;
    BeatSubtype[PreviousBeat] = kNoSubtype;
  } else if (HasClass(PreviousBeat, kUncertainVentricularBeat) && early_with_pause) {
    BeatClasses[PreviousBeat] = kVentricularBeat;
  }
}

/// Number of leads whose noise is high in itself, or comes near to the previous complex.
int LeadsWithHighNoise() {
  return CountLeadsWhere([](int lead) {
    const int noise = CurrentComplex().ComplexNoiseMaxMid[lead];
    return noise > 120 || noise > 0.6 * Swing(PreviousComplex(), lead);
  });
}

/// Against the complex that has taken the place of the false one.
void ReviewPreviousBeatByNewNeighbour() {
  const int behind = CurrentRR();
  if (LeadsWithHighNoise() > LeadQuorum) {
    if (HasClass(PreviousBeat, kVentricularBeat)) BeatClasses[PreviousBeat] = kUncertainVentricularBeat;
    if (HasClass(PreviousBeat, kNormalBeat) && behind < TrackedQt) BeatClasses[PreviousBeat] = kArtefactBeat;
  }
  // A wide beat with a pause behind it is rather an extrasystole than one of the other conduction.
  if (HasClass(PreviousBeat, kConductionBeat) && HasOtherMark(PreviousBeat, kNormalConduction) &&
      behind > 1.1 * ReferenceRR) {
    BeatClasses[PreviousBeat] = kUncertainVentricularBeat;
  }
}

void CopyFromLatestBeat(auto&... tables) { ((tables[CurrentBeat] = tables[BeatCount]), ...); }

void GiveNumberToLatestBeat() {
  ClearBeatData(CurrentBeat);
  ClearBeatWaveData(CurrentBeat);
  CopyFromLatestBeat(BeatOnset, BeatQrsEnd, BeatStPoint, BeatTEnd, BeatLeadOnsets, BeatLeadLatePoints,
                     BeatLeadTComponents);
  CopyFromLatestBeat(BeatClasses, BeatEscapeCode, PauseRunMarks);
  CopyFromLatestBeat(BeatForm, BeatBestScore, BeatScoreMainForm, BeatScoreAltForm, BeatDeviationMain1,
                     BeatDeviationMain2, BeatDeviationAlt1, BeatDeviationAlt2);
  BeatRR[CurrentBeat] = CurrentRR();
  BeatNoiseTotal[CurrentBeat] = CurrentComplex().ComplexNoiseTotalMid;
  BeatActivitySum[CurrentBeat] = CurrentComplex().ComplexNoiseTotalWide;

  SetBeatCount(BeatCount - 1);
  DataBlockTable[WindowNumber].last = BeatCount;
}

}  // namespace

Stage WithdrawCurrentBeat() {
  if (CurrentComplex().TWaveLikeness >= kWeakTWaveMatch) {
    JoinToPreviousTWave();
  } else {
    RegisterComplex(kCurrentComplex);
  }
  JoinIntervals();
  ReviewPreviousBeatByTiming();

  ShiftComplexEntries(kCurrentComplex, kCurrentComplex);
  ReviewPreviousBeatByNewNeighbour();
  GiveNumberToLatestBeat();
  return Stage::kPromoteCandidate;
}

}  // namespace ecg::driver
