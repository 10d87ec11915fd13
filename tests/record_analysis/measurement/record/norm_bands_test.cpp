/*
 * Checks that a measured value slightly outside its norm is moved exactly onto the edge of the
 * norm, while one further away is left as it is.
 */
#include "record_analysis/measurement/record/norm_bands.h"

#include <gtest/gtest.h>

#include "recording/ecg_result.h"
#include "support/pulses.h"

namespace ecg {
namespace {

TEST(CheckNormTables, MovesOnlyNearValuesOntoTheEdge) {
  const struct {
    int row, parameter;
    float before, after;
  } cases[] = {
      {kRecordRow, EcgParameter::kQrs, 0.15F, 0.1013F}, {kRecordRow, EcgParameter::kQrs, 0.16F, 0.16F},
      {kRecordRow, EcgParameter::kPq, 0.205F, 0.177F},  {kRecordRow, EcgParameter::kPq, 0.21F, 0.21F},
      {kLeadI, EcgParameter::kQ, 2.5F, 3.3F},           {kLeadI, EcgParameter::kFirstR, 11.0F, 11.0F},
      {kLeadAvr, EcgParameter::kFirstR, 2.5F, 3.3F},    {kLeadAvf, EcgParameter::kSt, -0.9F, -0.7F},
      {kLeadAvf, EcgParameter::kSt, 0.45F, 0.45F},      {kLeadV1, EcgParameter::kQDuration, 0.02F, 0.0F},
  };
  for (const auto& c : cases) {
    StartFlatRecord(12);
    EcgResult.Parameters[c.row][c.parameter] = c.before;
    CheckNormTables();
    EXPECT_EQ(EcgResult.Parameters[c.row][c.parameter], c.after) << "case " << &c - cases;
  }
}

}  // namespace
}  // namespace ecg
