/*
 * Checks the two steps for a record reduced to one lead: the noise level taken from its cycles,
 * and the correction of results when that lead is too restless to trust its P waves. Both work on
 * global tables, so each case rebuilds the flat record and then plants the values to be kept,
 * corrected or withdrawn.
 */
#include "record_analysis/measurement/record/single_lead.h"

#include <gtest/gtest.h>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/working_files.h"
#include "support/pulses.h"

namespace ecg {
namespace {

TEST(MeasureSingleLeadNoise, LimitsWhatACycleCountsFor) {
  // The plain mean of the three cycles would be about 73. The expected 40 fits a mean in which
  // both noisy cycles count for 55: (10 + 55 + 55) / 3.
  StartFlatRecord(1);
  Cikl[1] = 3;
  CycleNoise[1] = 10;
  CycleNoise[2] = 60;
  CycleNoise[3] = 150;
  MeasureSingleLeadNoise();
  EXPECT_EQ(SingleLeadPeakLevel, 40);
}

// The lead that is left is V2; the tables of lead I say something else.
TEST(CorrectSingleLeadResults, DoubtsWhatRestsOnAHiddenPWave) {
  // An unrest of 3 changes nothing, while 6 withdraws the rhythm finding and QTc whatever the PQ
  // is. PQ itself is pulled to 0.121 or 0.22 only if it is out of range and too few cycles confirm
  // it: 7 of 10 don't save 0.09, 8 do. A missing PQ stays 0.
  const struct {
    int unrest;
    float pq;
    int confirming_cycles;
    float corrected_pq;
    bool withdrawn;
  } cases[] = {
      {3, 0.09F, 0, 0.09F, false}, {6, 0.09F, 7, 0.121F, true}, {6, 0.09F, 8, 0.09F, true},
      {6, 0.26F, 7, 0.22F, true},  {6, 0.23F, 0, 0.23F, true},  {6, 0.0F, 0, 0.0F, true},
  };
  for (const auto& c : cases) {
    StartFlatRecord(1);
    LeadList[1] = kLeadV2;
    CycleLeadStatus[kLeadI].Fill(kLeadFarTooLarge);
    PatientAge = 50;
    RecordHeartRate = 70;
    Cikl[1] = 10;
    AtrialActivityLevel[kLeadV2] = c.unrest;
    EcgResult.Parameters[kLeadV2][EcgParameter::kP] = 1.0F;
    for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
      // The first cycles repeat the PQ of the record and so confirm it; the others hold an
      // ordinary 0.16.
      Dpq[1][cycle] = cycle <= c.confirming_cycles ? c.pq : 0.16F;
      CycleParameters[kLeadV2][cycle][EcgParameter::kP] = 1.0F;
    }
    ResultValue(EcgParameter::kPq) = c.pq;
    ResultValue(EcgParameter::kQtc) = 0.4F;
    // A finding and a QTc must be there beforehand, or their withdrawal couldn't be seen.
    EcgResult.RecordCodes[EcgRecordCode::kRhythm] = RhythmFinding::kMigration;

    CorrectSingleLeadResults();
    SCOPED_TRACE(&c - cases);
    EXPECT_FLOAT_EQ(ResultValue(EcgParameter::kPq), c.corrected_pq);
    EXPECT_EQ(EcgResult.RecordCodes[EcgRecordCode::kRhythm] == RhythmFinding::kNone, c.withdrawn);
    EXPECT_EQ(ResultValue(EcgParameter::kQtc) == 0, c.withdrawn);
  }
}

}  // namespace
}  // namespace ecg
