/*
 * Checks that the shape code of P follows from the heights of its two phases in EcgResult, and
 * that the total P height becomes the larger of the two.
 */
#include "record_analysis/measurement/leads/p_shape.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"

namespace ecg {
namespace {

// The ratio alone does not decide: 1.0 and 0.25 are upright, while 2.0 and 0.4 are biphasic.
TEST(ClassifyPShape, GoesByBothPhases) {
  const struct {
    float up, down, characteristic_phases;
    int shape;
  } cases[] = {
      {0.3F, 0.1F, 0.0F, WaveCode::kUprightP},    {0.1F, 0.3F, 0.0F, WaveCode::kInvertedP},
      {0.35F, 0.32F, 0.0F, WaveCode::kBiphasicP}, {0.25F, 0.25F, 0.0F, WaveCode::kSmallP},
      {0.25F, 0.25F, 0.3F, WaveCode::kBiphasicP}, {1.0F, 0.25F, 0.0F, WaveCode::kUprightP},
      {2.0F, 0.4F, 0.0F, WaveCode::kBiphasicP},
  };
  for (const auto& c : cases) {
    ResetRecordedData();
    EcgResult.Parameters[2][EcgParameter::kPositiveP] = c.up;
    EcgResult.Parameters[2][EcgParameter::kNegativeP] = c.down;
    // Two phases of 0.25 are a small P unless the characteristic wave confirms both.
    MeanAp1[2] = MeanAp2[2] = c.characteristic_phases;
    ClassifyPShape(2);
    EXPECT_EQ(EcgResult.LeadCodes[2][EcgLeadCode::kPShape], c.shape) << c.up << " " << c.down;
    EXPECT_EQ(EcgResult.Parameters[2][EcgParameter::kP], std::max(c.up, c.down));
  }
}

}  // namespace
}  // namespace ecg
