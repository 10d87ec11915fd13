/*
 * Checks how SetLeadThresholds derives three slope thresholds and three distances for one lead
 * from the swings in the form table. Each case clears the recorded data, enters forms with AddForm
 * and then reads all six values through Thresholds, which runs the calculation first. Two pacing
 * flags change the outcome.
 */
#include "monitoring/detection/lead_thresholds.h"

#include <gtest/gtest.h>

#include <vector>

#include "monitoring/forms/form_table.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr int kLead = 2;

class LeadThresholds : public testing::Test {
 protected:
  LeadThresholds() { Reset(); }

  static void Reset() {
    ResetRecordedData();
    Dur15 = 4;
    Dur20 = 5;
    Dur25 = 6;
    Dur35 = 8;
    Dur50 = 12;
    MonitoringResult.FormsInUse = 2;
  }

  static void AddForm(int form, int count, int amplitude, int duration) {
    FormTable[form].ComplexCount = count;
    FormTable[form].SetA[kLead][kSwingElement] = amplitude;
    FormTable[form].SetC[kLead][kSwingElement] = duration;
  }

  /// The three thresholds, then the three distances.
  static std::vector<int> Thresholds() {
    SetLeadThresholds(kLead);
    const DetectionThresholds& t = LeadDetectionThresholds[kLead];
    return {t.SlopeThreshold1, t.SlopeThreshold2, t.SlopeThreshold3,
            t.SlopeDistance1,  t.SlopeDistance2,  t.SlopeDistance3};
  }
};

// The second distance is the duration held between 5 and 12, and the third is 5 more: 30 gives 12
// and 17, 0 gives 5 and 10. An amplitude of 1000 meets ceilings that grow with the distances, 12 *
// 6 = 72 and 12 * 7 = 84, or 48 and 56 for a distance of 8.
TEST_F(LeadThresholds, FollowTheSwing) {
  const struct {
    int amplitude;
    int duration;
    std::vector<int> thresholds;
  } cases[] = {
      {100, 12, {25, 35, 50, 5, 12, 17}}, {10, 12, {6, 8, 10, 5, 12, 17}},   {1000, 30, {25, 72, 84, 5, 12, 17}},
      {1000, 8, {20, 48, 56, 4, 8, 13}},  {40, 8, {14, 16, 21, 4, 8, 13}},   {40, 0, {13, 15, 20, 4, 5, 10}},
      {0, 8, {0, 0, 0, 4, 8, 13}},        {-10, 8, {-6, -8, -10, 4, 8, 13}},
  };
  for (const auto& c : cases) {
    Reset();
    AddForm(0, 1, c.amplitude, c.duration);
    EXPECT_EQ(Thresholds(), c.thresholds) << c.amplitude << " in " << c.duration;
  }
}

TEST_F(LeadThresholds, SuitTheLowestFormThatIsEstablished) {
  AddForm(0, 50, 200, 12);
  AddForm(1, 2, 60, 6);  // seen too rarely
  AddForm(2, 3, 100, 8);
  AddForm(3, 9, 80, 6);  // beyond the forms in use
  // Form 2 decides, as the second distance of 8 shows: three complexes are enough, and 100 is
  // lower than 200.
  EXPECT_EQ(Thresholds(), (std::vector{20, 35, 50, 4, 8, 13}));

  AddForm(-1, 3, 100, 12);  // equally low, and first
  EXPECT_EQ(Thresholds(), (std::vector{25, 35, 50, 5, 12, 17}));
}

// With a pacemaker but no open pacing file, the first two distances shrink to 2 and 3 samples, so
// that narrow stimuli are found.
TEST_F(LeadThresholds, FindStimuliThatNoListNames) {
  AddForm(0, 50, 200, 12);
  PacemakerFlag = 1;
  EXPECT_EQ(Thresholds(), (std::vector{25, 20, 30, 2, 3, 17}));

  PacingFileOpen = 1;
  EXPECT_EQ(Thresholds(), (std::vector{25, 70, 84, 5, 12, 17}));
}

}  // namespace
}  // namespace ecg
