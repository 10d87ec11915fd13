/*
 * Writes small INI files into a working directory, opens them through IniFile and checks both what
 * is read and what a write leaves on the disk. A write is expected to change one line and keep the
 * rest byte for byte, to go through a second file named a.ini.new, and to reach the disk before it
 * counts as done. The last tests cover the rights on the replaced file and the limit on its size.
 */
#include "recording/ini_file.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "base/errors.h"
#include "support/working_directory.h"

namespace {

/// What was in the file that the library has last had written to the disk.
std::string text_on_disk;

}  // namespace

/// Takes the place of the system's in all tests: none of them waits for the disk.
extern "C" int fsync(int file) {
  text_on_disk.resize(1000);
  // pread leaves the file position alone, so the writer is not disturbed; the text is then cut to
  // the bytes that were really read.
  text_on_disk.resize(pread(file, text_on_disk.data(), text_on_disk.size(), 0));
  return 0;
}

namespace ecg {
namespace {

class IniFileTest : public testing::Test {
 protected:
  IniFile Open(std::string_view text) {
    directory_.Write("a.ini", text);
    return IniFile(directory_.Path() + "a.ini");
  }

  const WorkingDirectory directory_;
};

TEST_F(IniFileTest, ReadsValues) {
  // The first entry stands before any section and is not found under Common. Names match
  // regardless of case and surrounding blanks, the first of two equal keys wins, and only the
  // first equals sign divides a line, so a later one belongs to the value.
  const IniFile file = Open(
      "Number=1\n"
      "[ common ]\r\n"
      ";Number=2\r\n"
      " NUMBER = 3 \r\n"
      "number=4\r\n"
      "text=a = b;\r\n"
      "half=3x\r\n"
      "negative=-5\r\n"
      "positive=+5\r\n"
      "huge=99999999999\r\n"
      "empty=\r\n"
      "no value\r\n"
      "[Other]\n"
      "last=7");

  const struct {
    const char* section;
    const char* key;
    const char* text;
    int number;  // otherwise: 42
  } cases[] = {
      {"Common", "Number", "3", 3},     {"Common", "Text", "a = b;", 42}, {"Common", "Half", "3x", 42},
      {"Common", "Negative", "-5", -5}, {"Common", "Empty", "", 42},      {"Common", "Huge", "99999999999", 42},
      {"Common", "No value", "", 42},   {"Common", "Last", "", 42},       {"OTHER", "last", "7", 7},
      {"Missing", "Number", "", 42},    {"Common", "Positive", "+5", 5},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(file.Text(c.section, c.key), c.text) << c.key;
    // Text that is not wholly a number, is empty or does not fit an int gives the default of 42.
    EXPECT_EQ(file.Integer(c.section, c.key, 42), c.number) << c.key;
  }
  EXPECT_TRUE(file.Boolean("Common", "Negative", false));
  EXPECT_TRUE(file.Boolean("Common", "Empty", true));
  EXPECT_FALSE(file.Boolean("Common", "Empty", false));
}

// Only the first Flag in section A changes, and the second keeps its 0. A new key goes behind the
// section's last entry, before the blank line, with the line ending the file already uses. A
// missing section is added at the end.
TEST_F(IniFileTest, WritesOneLine) {
  const struct {
    const char* before;
    const char* after;
  } cases[] = {
      {"[A]\r\n\xFF = \r\n Flag = 0 ;\r\nFlag=0", "[A]\r\n\xFF = \r\n Flag = 1\r\nFlag=0"},
      {"[A]\nflag=\n", "[A]\nflag=1\n"},
      {"[A]\r\nx=1\r\n\r\n[B]\r\nFlag=0\r\n", "[A]\r\nx=1\r\nFlag=1\r\n\r\n[B]\r\nFlag=0\r\n"},
      {"\xEF\xBB\xBF[A]\nFlag=0\n", "\xEF\xBB\xBF[A]\nFlag=1\n"},  // a byte-order mark
      {"[A]", "[A]\nFlag=1\n"},
      {"[B]\nx=1", "[B]\nx=1\n[A]\nFlag=1\n"},
      {"", "[A]\nFlag=1\n"},
  };
  for (const auto& c : cases) {
    IniFile file = Open(c.before);
    file.Write("A", "Flag", "1");
    EXPECT_EQ(directory_.Read("a.ini"), c.after);
    // The open object must know the new value too, without being read again.
    EXPECT_EQ(file.Text("A", "Flag"), "1");
  }
}

TEST_F(IniFileTest, KeepsTheOldFileWhenTheNewOneFails) {
  IniFile file = Open("[A]\nFlag=0\n");
  // A directory that is not empty stands where the new file should go, so it can neither be
  // written nor simply removed.
  std::filesystem::create_directories(directory_.Path() + "a.ini.new/in the way");

  EXPECT_THROW(file.Write("A", "Flag", "1"), Error);
  EXPECT_EQ(directory_.Read("a.ini"), "[A]\nFlag=0\n");
  EXPECT_EQ(file.Text("A", "Flag"), "0");
}

TEST_F(IniFileTest, SurvivesAPowerCut) {
  Open("[A]\nFlag=0\n").Write("A", "Flag", "1");
  // The text must be complete by the time of the last fsync; a sync before the final bytes would
  // show less here.
  EXPECT_EQ(text_on_disk, "[A]\nFlag=1\n");
}

TEST_F(IniFileTest, LeavesTheFileToThoseWhoCouldReadIt) {
  const std::string path = directory_.Path() + "a.ini";
  // Root can hand the new file to the old owner and keep its mode. User 1 cannot, so the file
  // becomes his own and the group loses its write access: 0664 turns into 0644. With 0640 others
  // had no access, so his group gets none either and 0600 remains.
  constexpr unsigned kOwner = 1234;  // here and below: a user and the group of the same number
  const struct {
    unsigned writer;
    unsigned mode;
    unsigned new_owner;
    unsigned new_mode;
  } cases[] = {{0, 0640, kOwner, 0640}, {1, 0664, 1, 0644}, {1, 0640, 1, 0600}};
  for (const auto& c : cases) {
    IniFile file = Open("[A]\nFlag=0\n");
    if (chown(path.c_str(), kOwner, kOwner) != 0) GTEST_SKIP() << "only root can give files away";
    chmod(path.c_str(), c.mode);
    // The writer needs the directory to be his, as he creates the new file in it.
    ASSERT_EQ(chown(directory_.Path().c_str(), c.writer, c.writer), 0);

    // The group must change first, while the process still has root's rights; on the way back the
    // user comes first for the same reason.
    ASSERT_EQ(setegid(c.writer), 0);
    ASSERT_EQ(seteuid(c.writer), 0);
    EXPECT_NO_THROW(file.Write("A", "Flag", "1"));
    ASSERT_EQ(seteuid(0), 0);
    ASSERT_EQ(setegid(0), 0);
    struct stat status {};
    ASSERT_EQ(stat(path.c_str(), &status), 0);
    EXPECT_EQ(status.st_uid, c.new_owner);
    EXPECT_EQ(status.st_gid, c.new_owner);
    EXPECT_EQ(status.st_mode & 0777U, c.new_mode);
  }
}

TEST_F(IniFileTest, TellsAMissingFileFromOneThatIsTooLarge) {
  EXPECT_EQ(IniFile(directory_.Path() + "missing.ini").Text("A", "Flag"), "");
  std::string text = "[A]\nFlag=1\n";
  // The padding forms one long comment line. Exactly 1 MiB is still read, and one byte more is
  // refused.
  text.resize(1024 * 1024, ';');
  EXPECT_EQ(Open(text).Text("A", "Flag"), "1");
  EXPECT_THROW(Open(text + ';'), Error);
}

}  // namespace
}  // namespace ecg
