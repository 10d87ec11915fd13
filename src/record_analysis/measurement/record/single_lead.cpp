/*
 * Corrects the results of a one-lead record for noise. MeasureSingleLeadNoise has to run first, as
 * CorrectSingleLeadResults takes its level both for the tremor and for the decision whether the P
 * wave can be believed. Where it can't, findings are withdrawn, a doubtful PQ is replaced by a
 * value just inside the normal range, and QTc may be cleared.
 */
#include "record_analysis/measurement/record/single_lead.h"

#include <algorithm>

#include "base/rounding.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr int kOnlyPass = 1;

bool AtrialWavesFound() {
  return RhythmFindings[RhythmFinding::kDoubtfulFlutter] != 0 || RhythmFindings[RhythmFinding::kFibrillation] != 0 ||
         RhythmFindings[RhythmFinding::kRegularFlutter] != 0 || RhythmFindings[RhythmFinding::kIrregularFlutter] != 0;
}

/// Height of the small waves between the beats, in signal units.
float Unrest(int lead) {
  // Without cycles the sum is 0 and the divisor 1, which leaves AtrialActivityLevel alone.
  float sum = 0.0F;
  for (int cycle = 1; cycle <= Cikl[kOnlyPass]; ++cycle) sum += CyclePWaveMean[lead][cycle];
  return sum / std::max<int>(Cikl[kOnlyPass], 1) + AtrialActivityLevel[lead];
}

void WithdrawFindingsOnPWaves() {
  SmallInt& rhythm = EcgResult.RecordCodes[EcgRecordCode::kRhythm];
  if (rhythm == RhythmFinding::kDoubtfulMigration || rhythm == RhythmFinding::kMigration ||
      rhythm == RhythmFinding::kTransientAvBlock) {
    rhythm = RhythmFinding::kNone;
  }
  ResultValue(EcgParameter::kShortestPq) = 0;
  ResultValue(EcgParameter::kLongestPq) = 0;
  EcgResult.RecordCodes[EcgRecordCode::kPqChange] = 1;
}

/// Replaces an abnormal PQ of the record, unless it is abnormal in four of five cycles with a clear P wave too.
void DoubtPq(int lead, auto is_abnormal, double replacement) {
  Single& pq = ResultValue(EcgParameter::kPq);
  if (pq <= 0 || !is_abnormal(pq)) return;
  int abnormal = 0;
  int normal = 0;
  for (int cycle = 1; cycle <= Cikl[kOnlyPass]; ++cycle) {
    const bool sound = CycleType[kOnlyPass][cycle] == kOrdinaryCycle && CycleLeadStatus[lead][cycle] == 0;
    const bool clear_p = Dpq[kOnlyPass][cycle] > 0 && CycleParameters[lead][cycle][EcgParameter::kP] > 0.3;
    if (sound && clear_p) ++(is_abnormal(Dpq[kOnlyPass][cycle]) ? abnormal : normal);
  }
  // With 8 abnormal cycles against 2 normal ones PQ stays, with 7 against 2 it is replaced. If no
  // cycle qualifies, 0 >= 0 holds and PQ stays as well.
  if (abnormal >= 4 * normal) return;
  pq = replacement;
  // The P wave is part of the PQ interval, so it can't last longer than the new PQ.
  ResultValue(EcgParameter::kPDuration) = std::min<float>(ResultValue(EcgParameter::kPDuration), pq);
}

float ShortestNormalPq() {
  if (PatientAge < 3) return 0.10F;
  return PatientAge < 8 ? 0.11F : 0.111F;
}

float LongestNormalPq() {
  if (RecordHeartRate > 90) return 0.22F;
  return RecordHeartRate > 60 ? 0.23F : 0.24F;
}

}  // namespace

void MeasureSingleLeadNoise() {
  int sum = 0;
  for (int cycle = 1; cycle <= Cikl[kOnlyPass]; ++cycle) sum += std::clamp(CycleNoise[cycle] - 20, 0, 80);
  SingleLeadPeakLevel = RoundedMean(sum, Cikl[kOnlyPass]);
}

void CorrectSingleLeadResults() {
  const int lead = LeadList[1];
  auto& row = EcgResult.Parameters[lead];
  // A level of 40 adds 1 to the tremor. The row is changed in place, so a second call would add
  // the noise again.
  row[EcgParameter::kTremor] += 0.025 * SingleLeadPeakLevel;
  ResultValue(EcgParameter::kTremor) = row[EcgParameter::kTremor];
  // Found atrial waves are themselves unrest between the beats and would make any P wave look
  // doubtful.
  if (AtrialWavesFound()) return;

  const bool noisy = SingleLeadPeakLevel > 40;
  const float unrest = Unrest(lead);
  const float p_height = 10 * row[EcgParameter::kP];  // in signal units
  // A short PQ is doubted sooner than a long one: with a P height of 20 and an unrest of 7, 21 >
  // 20 holds here, but 17.5 > 20 fails below. A PQ raised by the first step is far below the upper
  // limit, so the second leaves it alone.
  if (noisy || 3 * unrest > p_height) {
    WithdrawFindingsOnPWaves();
    const auto too_short = [](float pq) { return pq < ShortestNormalPq(); };
    DoubtPq(lead, too_short, ShortestNormalPq() + 0.01);
  }
  if (noisy || 2.5F * unrest > p_height) {
    const auto too_long = [](float pq) { return pq > LongestNormalPq(); };
    DoubtPq(lead, too_long, LongestNormalPq() - 0.01);
  }
  // Nor can the end of T be told.
  if (noisy || unrest > 5.0F) ResultValue(EcgParameter::kQtc) = 0;
}

}  // namespace ecg
