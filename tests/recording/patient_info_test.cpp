/*
 * Writes patient descriptions in two formats and checks what LoadPacientInfo makes of them. The
 * newer one is a text of sections and keys in Pacient.dta; the older is a binary record of fixed
 * layout in dan.dta, read when the first is absent. Both fill the same PacientInfo and set the
 * recorder's flags. Impossible values must end in an exception.
 */
#include "recording/patient_info.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/errors.h"
#include "recording/lead_list.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

class PatientInfoTest : public testing::Test {
 protected:
  PatientInfoTest() {
    ResetRecordedData();
    // Without this file the test of the older format gets to dan.dta.
    directory_.Remove("Pacient.dta");
  }

  /// Reads a description with these lines and a valid date of birth.
  void Load(const std::string& common, const std::string& other_sections = "") {
    directory_.Write("Pacient.dta", "[Police]\r\nBirthDate=07.03.1956\r\n[Common]\r\n" + common + other_sections);
    LoadPacientInfo(directory_.Path());
  }

  const WorkingDirectory directory_;
};

// Days are counted from 30 December 1899.
constexpr double kBorn7March1956 = 20521;

TEST_F(PatientInfoTest, ReadsTheDescription) {
  directory_.Write(
      "Pacient.dta",
      "[Police]\nFam=Константинопольский-Иванов\nName=\xFF\xD0\nBirthDate=07.03.1956\nGender=0\n"
      "[Common]\nADS=120\nkd2=21\nAPMFlag=1\nVelmo=1\nFreqMult=2\nRegistratorType=11\nRegistratorklass=1\n");
  LoadPacientInfo(directory_.Path());

  // The name is cut to 20 characters, counted as letters and not as bytes.
  EXPECT_EQ(BufferToString(PacientInfo.Fam), "Константинопольский-");
  EXPECT_EQ(BufferToString(PacientInfo.Name), "??");  // bytes that are no text
  EXPECT_EQ(PacientInfo.BirthDate, kBorn7March1956);
  EXPECT_TRUE(PacientInfo.OnlyBirthYear);
  EXPECT_FALSE(PacientInfo.Gender);
  EXPECT_EQ(PacientInfo.ADS, 120);
  EXPECT_EQ(PacientInfo.kd[2], kPacemakerDiagnosis);
  EXPECT_TRUE(PacientInfo.APMFlag);
  // The 2 in the description is not taken over, while the 4 in the second description below is.
  EXPECT_EQ(PacientInfo.FreqMult, 1);
  EXPECT_EQ(PacientInfo.LeadsCount, 3);
  EXPECT_EQ(PacientInfo.VHFlag, 5);
  EXPECT_EQ(Recorder250Hz, 1);
  EXPECT_EQ(RecorderClassFlag, 1);
  EXPECT_EQ(VelmoFlag, 1);

  Load("FreqMult=4\nRegistratorType=12\n");
  EXPECT_EQ(PacientInfo.FreqMult, 4);
  EXPECT_EQ(Recorder250Hz, 0);
}

TEST_F(PatientInfoTest, ListsTheChestLeadsOfSevenToElevenLeads) {
  Load("LeadsCount=9\n", "[Leads]\nV1=1\nV2=0\nV4=1\nV5=2\n");
  // The six limb leads come first, then the chest leads whose key is exactly 1: V1 is 7 and V4 is
  // 10. The 2 for V5 does not list it.
  const int expected[] = {1, 2, 3, 4, 5, 6, 7, 10, 0, 0, 0, 0};
  EXPECT_TRUE(std::equal(LeadList.begin(), LeadList.end(), expected));
}

TEST_F(PatientInfoTest, RefusesImpossibleValues) {
  // Day and month need two digits and the year four, and the day must exist in its month.
  for (const char* date : {"", "7.3.1956", "31.02.1956", "00.03.1956", "07.13.1956", "07.03.0000", "07.03",
                           "07.03.-999", "07.03.195x", "07-03-"}) {
    directory_.Write("Pacient.dta", "[Police]\nBirthDate=" + std::string(date) + "\n");
    EXPECT_THROW(LoadPacientInfo(directory_.Path()), Error) << date;
  }
  EXPECT_THROW(Load("LeadsCount=300\n"), RangeError);
  EXPECT_THROW(Load("ADS=-1\n"), RangeError);
  directory_.Write("Pacient.dta", RandomBytes(5000));
  EXPECT_THROW(LoadPacientInfo(directory_.Path()), Error);
}

TEST_F(PatientInfoTest, ReadsTheOlderDescription) {
  std::string record(142, '\0');
  const auto put = [&](int offset, std::string_view bytes) {
    std::copy(bytes.begin(), bytes.end(), record.begin() + offset);
  };
  // Texts begin with a length byte, here 5, followed by that many letters in the Windows Cyrillic
  // code page.
  put(2, "\x05\xC8\xE2\xE0\xED\xEE");  // Ивано
  // The year of birth within its century: 0x38 is 56, so 1956. The record gives no day or month.
  put(23, "\x38");
  put(25, "\x01\xEC");  // м
  put(27, "\x78");
  put(101, "\x15");
  // The literal is split because a, b and c are hexadecimal digits and would otherwise be read as
  // part of the escape.
  put(103,
      "\x03"
      "abc");
  // The low byte comes first, which makes 0x201.
  put(140, std::string_view("\x01\x02", 2));
  directory_.Write("dan.dta", record);
  // A count from an earlier patient must not remain; the older format always gives 3 here.
  PacientInfo.LeadsCount = 12;

  LoadPacientInfo(directory_.Path());

  EXPECT_EQ(BufferToString(PacientInfo.Fam), "Ивано");
  // 7 March is 31 + 29 + 6 = 66 days after 1 January in the leap year 1956.
  EXPECT_EQ(PacientInfo.BirthDate, kBorn7March1956 - 66);  // 1 January
  EXPECT_TRUE(PacientInfo.Gender);
  EXPECT_EQ(PacientInfo.ADS, 120);
  EXPECT_TRUE(PacientInfo.APMFlag);
  EXPECT_TRUE(PacientInfo.ECGAtRestFlag);
  EXPECT_EQ(BufferToString(PacientInfo.Comment), "abc");
  EXPECT_EQ(PacientInfo.RegNum, 0x201);
  EXPECT_EQ(PacientInfo.LeadsCount, 3);
  EXPECT_EQ(PacientInfo.VHFlag, 5);
  EXPECT_EQ(Recorder250Hz, 0);

  constexpr double kYear2003 = 37622;
  // A small year belongs to the next century: 3 means 2003, not 1903.
  put(23, "\x03");
  directory_.Write("dan.dta", record);
  LoadPacientInfo(directory_.Path());
  EXPECT_EQ(PacientInfo.BirthDate, kYear2003);

  // One byte less than the full 142 is refused, and so is a directory with neither file.
  directory_.Write("dan.dta", record.substr(0, 141));
  EXPECT_THROW(LoadPacientInfo(directory_.Path()), Error);
  directory_.Remove("dan.dta");
  EXPECT_THROW(LoadPacientInfo(directory_.Path()), Error);
}

}  // namespace
}  // namespace ecg
