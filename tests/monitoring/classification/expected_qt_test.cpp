/*
 * Checks SetExpectedQt, which takes rate, age and sex from globals and leaves its result in
 * MonitorExpectedQt. At an RR of 100 and age 30, a man gets 62 and a woman 68. For her, turning 16
 * raises 120 to 125 at RR 500.
 */
#include "monitoring/classification/expected_qt.h"

#include <gtest/gtest.h>

#include "support/hand_filled_window.h"

namespace ecg {
namespace {

TEST(ExpectedQtOfMonitoring, FollowsRateAgeAndSex) {
  const struct {
    int rr, age;
    bool male;
    int qt;
  } cases[] = {{250, 40, true, 92}, {250, 40, false, 100}, {100, 30, false, 68},  {100, 30, true, 62},
               {75, 30, true, 55},  {75, 30, false, 58},   {150, 12, false, 72},  {200, 1, true, 82},
               {500, 1, true, 100}, {500, 15, false, 120}, {500, 16, false, 125}, {111, 30, true, 62}};
  StartEmptyWindow(1);
  for (const auto& c : cases) {
    ReferenceRR = c.rr;
    PatientAge = c.age;
    PacientInfo.Gender = c.male;
    SetExpectedQt();
    EXPECT_EQ(MonitorExpectedQt, c.qt) << "RR " << c.rr << ", age " << c.age;
  }
}

}  // namespace
}  // namespace ecg
