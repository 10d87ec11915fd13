/*
 * Checks how OpenRecordFiles turns the files of a recording into globals: patient age, pacemaker
 * flags, bad leads, fragments and the analysis constants. The fixture provides a directory in
 * which the required files exist, and each test adds, damages or removes some. The outcome is
 * spread over the return value, FileOpenError and IoErrorMessage, and numbers out of range are
 * thrown as RangeError. The last tests cover the error texts and the header file hol.dta by
 * themselves.
 */
#include "recording/working_files.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>

#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

class WorkingFiles : public testing::Test {
 protected:
  WorkingFiles() {
    ResetRecordedData();
    WorkDirectory = directory_.Path();
    LoadPacientInfo(WorkDirectory);
    // An empty file is enough here, because opening only needs Tven.dta to exist; its content
    // isn't read in these tests.
    directory_.Write("Tven.dta", "");
  }

  void SetRecordingDate(double date) {
    // The date is a double in the machine's own byte order behind six other bytes, so the file
    // needs at least 14 bytes.
    directory_.Write("uid.dta", std::string(6, 'x') + std::string(reinterpret_cast<char*>(&date), sizeof date));
  }

  WorkingDirectory directory_;
};

TEST_F(WorkingFiles, FewOfThemAreNeeded) {
  // A mark left over from an earlier recording must not survive: without xotv.dta the flags are
  // cleared.
  BadLeadFlags[3] = 1;
  EXPECT_TRUE(OpenRecordFiles());
  EXPECT_EQ(FileOpenError, 0);
  EXPECT_EQ(PatientAge, 67);
  EXPECT_EQ(PacemakerFlag, 0);
  EXPECT_EQ(BadLeadFlags[3], 0);
  EXPECT_EQ(FragmentCount, 0);
  EXPECT_EQ(Dur1000, 250);
}

TEST_F(WorkingFiles, TellTheAge) {
  struct Case {
    double days;
    int age;
  };
  // A year counts as 365.25 days and only whole years count, so 365 days are still age 0. The sign
  // is dropped: a recording dated 800 days before the birth gives 800 / 365.25 = 2.19, thus 2.
  for (const Case& c : {Case{60 * 365.25 - 1, 59}, {60 * 365.25, 60}, {365, 0}, {-800, 2}}) {
    SetRecordingDate(PacientInfo.BirthDate + c.days);
    EXPECT_TRUE(OpenRecordFiles());
    EXPECT_EQ(PatientAge, c.age) << c.days;
  }
  for (const double date : {std::numeric_limits<double>::quiet_NaN(), 1e300, -1e9}) {
    SetRecordingDate(date);
    EXPECT_THROW((void)OpenRecordFiles(), RangeError) << date;
  }
}

TEST_F(WorkingFiles, TellThePacemaker) {
  PacientInfo.kd[1] = 20;
  EXPECT_TRUE(OpenRecordFiles());
  EXPECT_EQ(PacemakerFlag, 0);

  // The diagnosis is found in the second place too, not just in the first. Without Peism.dta the
  // patient has a pacemaker but there is no pacing file to use.
  PacientInfo.kd[2] = kPacemakerDiagnosis;
  EXPECT_TRUE(OpenRecordFiles());
  EXPECT_EQ(PacemakerFlag, 1);
  EXPECT_EQ(PacingFileOpen, 0);

  PacientInfo.kd[2] = 0;
  PacientInfo.APMFlag = true;
  directory_.Write("Peism.dta", "");
  EXPECT_TRUE(OpenRecordFiles());
  EXPECT_EQ(PacemakerFlag, 1);
  EXPECT_EQ(PacingFileOpen, 1);
}

TEST_F(WorkingFiles, OptionalOnesAreRead) {
  // The length is given because the text contains null bytes, at which a plain literal would end.
  // Byte n belongs to lead n, so leads 2 and 12 are marked.
  directory_.Write("xotv.dta", std::string("\0\1\2\0\0\0\0\0\0\0\0\1", 12));
  directory_.Write("dve.dta", std::string(1407, 'x') + '\1' + std::string(9, 'x'));
  // The file holds 49 + 31 = 80 pieces of 16 bytes, but the table takes no more than 50. Piece 50
  // is the first one made of 'y', which shows that rows and columns count from one.
  directory_.Write("Fragments.dta", std::string(49 * 16, 'x') + std::string(31 * 16, 'y'));
  EXPECT_TRUE(OpenRecordFiles());
  EXPECT_EQ(BadLeadFlags[2], 1);
  EXPECT_EQ(BadLeadFlags[12], 1);
  EXPECT_EQ(DveLeadFlag, 1);
  EXPECT_EQ(FragmentCount, 50);
  EXPECT_EQ(FragmentTable[49][16], 'x');
  EXPECT_EQ(FragmentTable[50][1], 'y');

  directory_.Write("xotv.dta", "\1\1\1");
  directory_.Write("Fragments.dta", std::string(16, 'x'));
  EXPECT_TRUE(OpenRecordFiles());
  EXPECT_EQ(BadLeadFlags[1], 0) << "a damaged file marks no lead";
  EXPECT_EQ(FragmentCount, 0) << "one piece is a continuous recording";
}

TEST_F(WorkingFiles, MissingOnesAreNoted) {
  const struct {
    const char* file;
    const char* content;  // null = no such file
    int error;
    bool constants_are_set;
    const char* message;
  } cases[] = {
      {"hol.dta", nullptr, kRequiredFileFailed, false, "Не найден файл "},
      {"uid.dta", nullptr, kRequiredFileFailed, false, "Не найден файл "},
      {"uid.dta", "short", kRequiredFileFailed, false, "Ошибка чтения файла "},
      {"Tven.dta", nullptr, kRestEcgMissing, true, "Не найден файл "},
      {"Tmhn.dta", nullptr, kRequiredFileFailed, true, "Не найден файл "},
  };
  for (const auto& c : cases) {
    WriteRecorderFiles(directory_.Path(), 12);
    directory_.Write("Tven.dta", "");
    directory_.Remove(c.file);
    if (c.content != nullptr) directory_.Write(c.file, c.content);
    FileOpenError = 0;
    Dur1000 = 0;
    // A true result means that the constants were set, not that all files were found: without
    // Tven.dta or Tmhn.dta the call still returns true, and only FileOpenError tells of the
    // failure. A missing hol.dta or uid.dta ends it before the constants, so Dur1000 keeps its 0.
    EXPECT_EQ(OpenRecordFiles(), c.constants_are_set) << c.file;
    EXPECT_EQ(FileOpenError, c.error) << c.file;
    EXPECT_EQ(Dur1000, c.constants_are_set ? 250 : 0) << c.file;
    EXPECT_EQ(IoErrorMessage, c.message) << c.file;
  }
}

TEST_F(WorkingFiles, FailuresHaveTheirWords) {
  EXPECT_EQ(IoErrorText(IoResult::kWriteFailed), "Ошибка записи на диск ");
  EXPECT_EQ(IoErrorText(IoResult{7}), "Ошибка записи на диск ") << "nothing is known of this code";
  EXPECT_EQ(IoErrorText(IoResult{162}), "Сбой аппаратуры ");
  // Success has no words of its own and leaves the message of the failure before it, so the order
  // of these calls matters.
  IoErrorText(IoResult::kOk);
  EXPECT_EQ(IoErrorMessage, "Сбой аппаратуры ");
}

TEST_F(WorkingFiles, HeaderIsKeptByteByByte) {
  const std::string bytes = RandomBytes(1610);
  directory_.Write("hol.dta", bytes);
  ASSERT_EQ(LoadHolDta(), IoResult::kOk);
  // The mask makes a signed value comparable with the unsigned byte; otherwise bytes from 128 up
  // would differ by 256.
  EXPECT_EQ(HolHeader.SecondHeaderMarks[200] & 0xFF, static_cast<unsigned char>(bytes[1602]));

  HolHeader.ProcessedFlag = 1;
  ASSERT_EQ(SaveHolDta(), IoResult::kOk);
  // The flag is the last of the 1610 bytes, and saving must carry all the others over unchanged.
  EXPECT_EQ(directory_.Read("hol.dta"), bytes.substr(0, 1609) + '\1');

  directory_.Write("hol.dta", bytes.substr(1));
  EXPECT_EQ(LoadHolDta(), IoResult::kReadFailed);
}

}  // namespace
}  // namespace ecg
