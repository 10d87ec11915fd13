/*
 * Checks how SetPatientLimits turns the patient's age and pacemaker settings, which it reads from
 * globals, into limits and a paced chamber. FillRestTables already calls it for a man of 40, so a
 * test has to call it again after changing its input.
 */
#include "start/patient_limits.h"

#include "rest_tables.h"

namespace ecg::start_pass {
namespace {

TEST(PatientLimits, FollowTheAge) {
  const struct {
    int age;
    Numbers qrs_rate_and_short_rr;
  } cases[] = {{0, {18, 155, 76}},   {2, {20, 130, 91}},   {3, {22, 122, 98}},
               {10, {25, 102, 116}}, {15, {25, 100, 119}}, {16, {28, 100, 119}}};
  FillRestTables();
  for (const auto& c : cases) {
    PatientAge = c.age;
    SetPatientLimits();
    EXPECT_EQ((Numbers{QrsWidthLimitSamples, NormalRateLimit, ShortRRLimit}), c.qrs_rate_and_short_rr) << c.age;
  }
}

TEST(PatientLimits, KnowTheChambersOfAPacemakerMode) {
  FillRestTables();
  PacientInfo.HeartPacemakerType = 10;
  SetPatientLimits();
  EXPECT_EQ(PacingChamber, kNoPacing) << "a mode alone is no pacemaker";

  PacemakerFlag = 1;
  for (int mode = 1; mode <= kLastPacemakerMode; ++mode) {
    PacientInfo.HeartPacemakerType = mode;
    SetPatientLimits();
    const std::string name = PacemakerModeNames[mode];  // its first letter names the paced chamber
    // The place in " AVD" is the expected code: A gives 1, V gives 2 and D gives 3, except for
    // DDD, which has 4 to itself.
    EXPECT_EQ(PacingChamber, name == "DDD" ? 4 : std::string(" AVD").find(name[0])) << name;
  }
  // A mode that isn't accepted is also cleared in PacientInfo, so the call changes its own input.
  PacientInfo.HeartPacemakerType = 12;
  SetPatientLimits();
  EXPECT_EQ(PacingChamber, kNoPacing);
  EXPECT_EQ(PacientInfo.HeartPacemakerType, 0);
}

}  // namespace
}  // namespace ecg::start_pass
