/*
 * Checks how the QT of the record is formed from the leads and their cycles. StartLeads gives each
 * lead a constant QT in samples, and MeasuredSamples runs the computation and turns seconds back
 * into samples at 250 per second.
 */
#include "record_analysis/measurement/record/record_qt.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "support/pulses.h"

namespace ecg {
namespace {

/// Six cycles in which each lead has its QT, in samples; 90 to 110 are expected.
void StartLeads(const std::vector<int>& qt_of_leads) {
  StartFlatRecord(static_cast<int>(qt_of_leads.size()));
  Cikl[1] = 6;
  QtWindow.lower = 90;
  QtWindow.upper = 110;
  TEndSlope.Fill(1.0F);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    EcgResult.Parameters[lead][EcgParameter::kPositiveT] = 2.0F;
    for (auto& cycle : CycleParameters[lead]) cycle[EcgParameter::kQt] = qt_of_leads[lead - 1] * 0.004;
  }
}

float MeasuredSamples() {
  ComputeRecordQt();
  return RecordQt * 250;
}

// Close leads are averaged, the longest two of 92, 100 and 102 giving 101. A lead of 111 is
// averaged with four of 100, but one of 120 stands alone. Four short leads outvote a long one,
// three do not.
TEST(ComputeRecordQt, PrefersTheLongerLeads) {
  const struct {
    std::vector<int> leads;
    float samples;
  } cases[] = {
      {{100, 102}, 101},
      {{92, 100, 102}, 101},
      {{100, 100, 100, 120}, 120},
      {{100, 100, 100, 100, 120}, 120},
      {{100, 100, 100, 100, 111}, 102.2F},
      {{80, 80, 80, 100}, 100},
      {{80, 80, 80, 80, 100}, 80},
  };
  for (const auto& c : cases) {
    StartLeads(c.leads);
    EXPECT_NEAR(MeasuredSamples(), c.samples, 0.01) << "case " << &c - cases;
  }
}

TEST(ComputeRecordQt, CountsFromTheCommonOnsetOverTheConsistentCycles) {
  StartLeads({100});
  CycleQrsOnset.Fill(500);
  // The lead starts 3 samples after the common onset, which adds to its 100.
  CycleLandmarkTable.Fill(503);
  // The QT of cycles 2, 3 and 6 differs from the rest and must not shift the mean.
  CycleParameters[1][2][EcgParameter::kQt] = 0.52F;
  CycleParameters[1][3][EcgParameter::kQt] = 0.42F;
  CycleTPoint[1][3] = 600;
  CycleParameters[1][6][EcgParameter::kQt] = 0.42F;
  EXPECT_NEAR(MeasuredSamples(), 103, 0.01);

  // With a T of only 0.9 mm RecordQt becomes 0, while the record row still holds 103 samples, or
  // 0.412 s.
  EcgResult.Parameters[1][EcgParameter::kPositiveT] = 0.9F;
  EXPECT_EQ(MeasuredSamples(), 0);
  EXPECT_FLOAT_EQ(EcgResult.Parameters[kRecordRow][EcgParameter::kQt], 0.412F);
}

}  // namespace
}  // namespace ecg
