/*
 * Checks the expected QT, in samples, and the window of accepted ones against rate, sex and age.
 */
#include "record_analysis/delineation/normal_limits.h"

#include <gtest/gtest.h>

#include "record_analysis/measurement/qt_interval.h"
#include "recording/patient_info.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

TEST(SetNormalLimits, ExpectsTheQtByRateSexAndAge) {
  struct Case {
    const char* what;
    int rate, lowest_rate;
    bool male;
    int age;
    int qt, shortest, longest;
  };
  // At 250 samples a second, the man's 0.37 s at 60 a minute are 92.5. QT follows the root of the
  // interval, and the tachycardia takes its lowest rate: 92.5 times the root of 60/120 is 65. The
  // infant's 100 lies outside its own window, so the two aren't tied.
  for (const Case& c : {
           Case{"woman", 60, 58, false, 40, 100, 90, 110},
           Case{"man: 92.5 goes to the even neighbour", 60, 0, true, 40, 92, 90, 110},
           Case{"girl", 60, 58, false, 14, 92, 90, 110},
           Case{"tachycardia with slower cycles", 150, 120, true, 40, 65, 57, 70},
           Case{"fastest band", 196, 196, true, 15, 55, 50, 61},
           Case{"infant with a bradycardia", 40, 40, true, 1, 100, 110, 135},
       }) {
    ResetRecordedData();
    RecordHeartRate = c.rate;
    LowestHeartRate = c.lowest_rate;
    PacientInfo.Gender = c.male;
    PatientAge = c.age;

    SetNormalLimits();

    EXPECT_EQ(ExpectedQt, c.qt) << c.what;
    EXPECT_EQ(QtWindow.lower, c.shortest) << c.what;
    EXPECT_EQ(QtWindow.upper, c.longest) << c.what;
  }
}

}  // namespace
}  // namespace ecg
