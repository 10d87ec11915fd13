/*
 * Checks that a read just outside the window returns the lead's nearest stored sample, -4 in front
 * and 6 behind, and that the received signal has a buffer of its own.
 */
#include "monitoring/window_samples.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(WindowSamples, BeyondTheWindowAreTheNearestOfTheLead) {
  ResetRecordedData();
  PortionSignalWindow[2][kFirstWindowPosition] = -4;
  PortionSignalWindow[2][0] = 5;
  PortionSignalWindow[2][kLastWindowPosition] = 6;
  ReceivedSignalWindow[2][0] = 7;

  EXPECT_EQ(WindowSample(2, kFirstWindowPosition - 1), -4);
  EXPECT_EQ(WindowSample(2, 0), 5);
  EXPECT_EQ(WindowSample(2, kLastWindowPosition + 1), 6);
  EXPECT_EQ(WindowLead::Received(2)[0], 7);
}

}  // namespace
}  // namespace ecg
