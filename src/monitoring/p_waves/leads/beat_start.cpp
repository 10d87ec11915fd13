#include <algorithm>
#include <cstdlib>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

void ForgetWaves(int lead) {
  for (LeadWave& wave : LeadWaveLists[lead]) {
    wave.WavePolarity = 0;
    wave.WaveOnset = 0;
    wave.WaveEnd = 0;
    wave.WavePeak = 0;
    wave.WaveAmplitude = 0;
    wave.WaveOnsetDistance = 0;
    wave.WaveMergedFlag = 0;
  }
  WaveCount[lead] = 0;
  SegmentWaveCount[lead] = 0;
}

void ForgetPWave(int lead) {
  ClearLeadPMeasures(lead);
  MainWaveFirst[lead] = 0;
  MainWaveLast[lead] = 0;
  LeadPValid[lead] = 0;
  LeadPExcess[lead] = 0;
  LeadPComposite[lead] = 0;
}

void ForgetActivity(int lead) {
  WaveAmplitudeSum[lead] = 0;
  WaveAmplitudeCount[lead] = 0;
  MeanWaveAmplitude[lead] = 0;
  MeanWaveSpacing[lead] = 0;
  SavedAmplitudeSum[lead] = 0;
  SavedAmplitudeCount[lead] = 0;
  SavedMaxAmplitude[lead] = 0;
  PZoneAmplitudeSum[lead] = 0;
  PZoneMaxAmplitude[lead] = 0;
  AllWaveAmplitudeSum[lead] = 0;
  AllWaveMaxAmplitude[lead] = 0;
  LeadNonPWaveAmplitude[lead] = 0;
  LeadAtrialTrain[lead] = 0;
}

int LongestKnownPQ() {
  int longest = 0;
  for (const PReference& type : PReferenceTable) longest = std::max<int>(longest, type.RefPQ);
  return longest == 0 ? int{Dur150} : std::min<int>(longest, Dur500);
}

/// A very large P wave is only believed of the sinus type.
int LargestKnownP(int lead) {
  int largest = std::max<int>(0, PReferenceTable[kSinusP].RefSwing[lead]);
  for (const int type : {kLowAtrialP, kOtherAtrialP}) {
    const int swing = PReferenceTable[type].RefSwing[lead];
    if (swing < 30) largest = std::max(largest, swing);
  }
  return largest;
}

/// A lead weighs the more, the more the upright and the inverted P wave differ in it. The third type stands in for
/// one of them that isn't known.
void WeighLeads(BeatFindings& findings) {
  const bool has_third = IsKnownPType(kOtherAtrialP);
  const PReference& upright = PReferenceTable[has_third && !IsKnownPType(kSinusP) ? kOtherAtrialP : kSinusP];
  const PReference& inverted = PReferenceTable[has_third && !IsKnownPType(kLowAtrialP) ? kOtherAtrialP : kLowAtrialP];

  Table<int, 1, kMaxLeads> distance{};
  int sum = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    distance[lead] = std::abs(upright.RefNegative[lead] - inverted.RefNegative[lead]) +
                     std::abs(upright.RefPositive[lead] - inverted.RefPositive[lead]);
    sum += distance[lead];
  }
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const float mean = static_cast<float>(static_cast<double>(sum) / LeadCount);
    findings.LeadRowDistanceRatio[lead] = sum > 0 ? static_cast<float>(distance[lead]) / mean : 1.0F;
  }
}

int ActivityOfLastThreeSeconds(int lead) {
  int sum = 0;
  for (int beat = CurrentBeat - 1; beat > 1 && BeatOnset[beat] > BeatOnset[CurrentBeat] - Dur3000; --beat) {
    sum += BeatLeadActivity[beat][lead];
  }
  return sum;
}

/// The QT of a main form is steadier than that of a single beat.
int QtOfPreviousBeat() {
  const int status = PreviousComplex().MatchStatus;
  if (status == kCurrentFormMatch) return FormTable[CurrentForm].Measures[kQtMeasure];
  if (status < kNoFormMatch) return FormTable[AlternateForm].Measures[kQtMeasure];
  return CurrentQt;
}

/// The measured end of the previous T wave is believed near the expected one, and further behind it when the beat
/// gives a reason for a late end.
bool IsMeasuredTEndCredible(int expected_t_end) {
  const QrsComplex& previous = PreviousComplex();
  const int delay = previous.TEnd - expected_t_end;
  if (delay <= 0) return delay > -Dur25;
  const bool normal_qt = previous.TEnd - previous.Onset < Dur75 + MonitorExpectedQt;
  const bool blocked_conduction = CurrentForm == kChangedForm && previous.Measures[kQrsMeasure] >= Dur120;
  return delay < Dur50 || (delay < Dur100 && normal_qt) ||
         (delay < Dur175 && HasClass(PreviousBeat, kVentricularGroup)) || blocked_conduction;
}

/// In an interval longer than the atrial cycle of recent pauses, the atria beat once more after the previous P wave.
int NextAtrialWave() {
  if (ExtraPMeanInterval <= 0 || CurrentRR() <= ExtraPMeanInterval) return kNoPosition;
  const bool previous_has_pq = PreviousBeat >= 1 && BeatPQ[PreviousBeat] > 0;
  const int pq = previous_has_pq ? int{BeatPQ[PreviousBeat]} : int{CurrentPReference().RefPQ};
  return PreviousComplex().Onset - pq + ExtraPMeanInterval;
}

}  // namespace

void StartBeat(BeatFindings& findings) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    ForgetWaves(lead);
    ForgetPWave(lead);
    ForgetActivity(lead);
    findings.LeadRefPAmplitude[lead] = LargestKnownP(lead);
    findings.LeadRecentWaveActivity[lead] = ActivityOfLastThreeSeconds(lead);
  }
  MaxReferencePQ = LongestKnownPQ();
  WeighLeads(findings);
}

bool PlaceSearchSegment() {
  const QrsComplex& previous = PreviousComplex();
  const int qrs_onset = CurrentComplex().Onset;
  const bool previous_is_complete =
      IsPosition(previous.Onset) && IsPosition(previous.QrsEnd) && IsPosition(previous.TEnd);
  if (!IsPosition(qrs_onset) || !previous_is_complete) return false;

  RenewAlternateForm();
  const int expected_t_end = previous.Onset + QtOfPreviousBeat();
  if (expected_t_end > qrs_onset - Dur50) return false;

  SegmentOrigin = IsMeasuredTEndCredible(expected_t_end) ? int{previous.TEnd} : expected_t_end;
  ExpectedPPosition = NextAtrialWave();
  return true;
}

}  // namespace ecg::atrial
