#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/current_beat.h"
#include "monitoring/driver/analysis/beat_analysis.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/measurement/complex_measurement.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "monitoring/measurement/repolarization.h"
#include "monitoring/window/complex_bounds.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

/// A drift of the baseline up to this, in signal units, is no noise.
constexpr int kHarmlessDrift = 15;

/// Of two slopes of the same size the first one.
float Flatter(float slope, float other) { return std::abs(other) < std::abs(slope) ? other : slope; }

/// The slope of the baseline that the onsets of the neighbouring beats show at least: by itself, or by its change.
float SlopeBetweenOnsets(int lead) {
  const auto& own = LeadOnsetSlope[lead];
  const auto& common = CommonOnsetSlope[lead];
  float slope = Flatter(common[kToNextBeat], own[kToNextBeat]);
  slope = Flatter(slope, own[kFromPreviousBeat] - own[kToNextBeat]);
  return Flatter(slope, common[kFromPreviousBeat] - common[kToNextBeat]);
}

/// The slope across the beat itself, less what the beats before it have shown, too.
float SlopeAcrossBeat(int lead, int start, int end) {
  const WindowLead signal(lead);
  float slope = static_cast<float>(signal[end] - signal[start]) / static_cast<float>(end - start) * RateFactor;
  // A third of each, not half: a mean of three beats, of which the window keeps only two. Results rest on that.
  const float usual_slope = (PreviousComplex().TpSlope[lead] + SecondPreviousComplex().TpSlope[lead]) * (1.0F / 3);
  slope = Flatter(slope, slope - usual_slope);
  return Flatter(slope, slope - LeadOnsetSlope[lead][kFromPreviousBeat]);
}

/// Later beats look for an atrial wave that hides in a T wave by comparing it with these.
void StoreTWave(int lead) {
  const QrsComplex& complex = CurrentComplex();
  BeatLeadOnsets[CurrentBeat][lead] = complex.WavePoints[lead][kOnsetPoint] + WindowOffset;
  BeatLeadLatePoints[CurrentBeat][lead] = complex.WavePoints[lead][kTEndPoint] + WindowOffset;
  for (const int phase : {kFirstTElement, kSecondTElement}) {
    BeatLeadTComponents[CurrentBeat][lead][phase] = complex.SetA[lead][phase];
  }
  BeatLeadC10[CurrentBeat][lead] = complex.SetC[lead][kTEndElement];
}

void FillParamRecord() {
  const QrsComplex& complex = CurrentComplex();
  for (int lead = 1; lead <= LeadCount; ++lead) {
    for (int point = kOnsetPoint; point <= kNotchPoint; ++point) {
      ParamRecord.WavePoints[lead][point] = complex.WavePoints[lead][point];
    }
    ParamRecord.Descriptor.SetA[lead] = complex.SetA[lead];
    ParamRecord.Descriptor.SetB[lead] = complex.SetB[lead];
    ParamRecord.Descriptor.SetC[lead] = complex.SetC[lead];
    ParamRecord.LeadCodes[lead] = complex.LeadCodes[lead];
  }
  ParamRecord.Descriptor.Measures = complex.Measures;
  ParamRecord.TimingGrade = TimingGrade;
}

/// In a pair of like extrasystoles one begins on the T wave of the other, and that has cost the leads their codes. The
/// quiet ones get them back.
void PromoteQuietLeadsOfEarlyPair() {
  QrsComplex& complex = CurrentComplex();
  const bool in_early_pair = complex.EarlyPairFlag != 0 || LatestComplex().EarlyPairFlag != 0;
  if (!in_early_pair || complex.MatchStatus == kCurrentFormMatch) return;

  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int code = complex.LeadCodes[lead];
    const bool quiet = complex.ComplexLargestDeflection[lead] < 90 && complex.ComplexNoiseSumMid[lead] < 150;
    if (code >= kDoubtfulLead && code <= kGoodLead && quiet) complex.LeadCodes[lead] = kVeryGoodLead;
  }
}

void CompareWithPreviousRepolarization() {
  constexpr CodeSet kComparable = kConductedClasses | kPseudofusionBeat;
  if (!HasClass(CurrentBeat, kComparable) || !HasClass(PreviousBeat, kComparable)) return;

  QrsComplex& complex = CurrentComplex();
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] < kGoodLead || PreviousComplex().LeadCodes[lead] < kGoodLead) continue;
    const RepolarizationComparison comparison = CompareRepolarization(lead, kPreviousComplex, kCurrentComplex);
    complex.RepolarizationDifference[lead] = comparison.max_difference;
    complex.RepolarizationReversals[lead] = comparison.sign_changes;
  }
}

}  // namespace

void AddBaselineDrift(int lead) {
  QrsComplex& complex = CurrentComplex();
  const WavePointTable& points = complex.WavePoints[lead];
  const int start = IsPosition(points[kOnsetPoint]) ? points[kOnsetPoint] : complex.Onset;
  const int end = IsPosition(points[kTEndPoint]) ? points[kTEndPoint] : complex.TEnd;
  if (end <= start) return;

  const float slope = std::max(std::abs(SlopeBetweenOnsets(lead)), std::abs(SlopeAcrossBeat(lead, start, end)));
  const int excess = RoundHalfEven(0.75F * slope * static_cast<float>(end - start) / RateFactor) - kHarmlessDrift;
  if (excess <= 0) return;

  complex.ComplexNoiseSumNear[lead] += excess;
  complex.ComplexNoiseSumMid[lead] += excess;
  complex.ComplexNoiseSumWide[lead] += excess;
  // The beat's span lies in the interval before the next one.
  LatestComplex().ComplexPrecedingNoise[lead] += excess;
}

bool MoveOnsetToGoodLeads() {
  constexpr int kNoGoodLead = 20'000;
  QrsComplex& complex = CurrentComplex();
  int earliest = kNoGoodLead;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] >= kGoodLead) earliest = std::min<int>(earliest, complex.WavePoints[lead][kOnsetPoint]);
  }
  if (earliest == kNoGoodLead || earliest <= complex.Onset) return false;

  // A paced complex begins at its stimulus: the onset may only come closer to that.
  const int shift = earliest - complex.Onset;
  const int stimulus = complex.PCandidateDistance[kVentricularSpike];
  if (stimulus != 0 && std::abs(stimulus + shift) >= std::abs(stimulus)) return false;

  complex.Onset = earliest;
  complex.AbsoluteOnset += shift;
  complex.Measures[kQrsMeasure] = complex.QrsEnd - earliest;
  complex.Measures[kQtMeasure] = complex.TEnd - earliest;
  // A distance of 0 would say that there is no stimulus.
  if (stimulus != 0) complex.PCandidateDistance[kVentricularSpike] = stimulus + shift == 0 ? 1 : stimulus + shift;
  if (complex.PCandidateDistance[kAtrialSpike] > 0) complex.PCandidateDistance[kAtrialSpike] += shift;
  return true;
}

Stage MeasureCurrentBeat() {
  if (HasClass(CurrentBeat, kArtefactBeat)) return Stage::kRestoreHiddenComplex;

  QrsComplex& complex = CurrentComplex();
  MeasureComplexLeads(kCurrentComplex, kUnsteadyLead);
  BeatTEnd[CurrentBeat] = complex.TEnd + WindowOffset;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    StoreTWave(lead);
    if (complex.LeadCodes[lead] >= kGoodLead && complex.LeadCodes[lead] != kSwingLead) AddBaselineDrift(lead);
  }
  FillParamRecord();
  complex.ComplexTimingGrade = TimingGrade;

  PromoteQuietLeadsOfEarlyPair();
  MatchComplexToForms(kCurrentComplex, kUnsteadyLead);
  ClearRemeasureRequests(complex);
  if (MoveOnsetToGoodLeads()) {
    SetComplexReferencePoint(kCurrentComplex);
    UpdateReferenceRR();
  }
  SummarizeComplexNoise(kCurrentComplex);
  CompareWithPreviousRepolarization();
  return Stage::kAnalyzePWavesAndPacing;
}

}  // namespace ecg::driver
