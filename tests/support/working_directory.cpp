/*
 * Lays out the files of a recorder in a temporary directory and lets a test change them.
 * WriteRecorderFiles makes the usual set, and the constructor calls it on a fresh directory that
 * the destructor removes. The Describe methods edit the description in place through AddLine, so
 * they need the file and its section to be there still.
 */
#include "support/working_directory.h"

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <stdexcept>

#include "base/record_file.h"
#include "recording/lead_list.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr std::string_view kCommonSection = "[Common]\r\n";
constexpr std::string_view kPersonSection = "[Police]\r\n";

/// Days since 30 December 1899.
constexpr double kRecordingDate = 45'000.4;  // 15 March 2023
// Has to be the year of kRecordingDate, since DescribeAge reckons from it.
constexpr int kRecordingYear = 2023;

void WriteBytes(const std::string& path, std::string_view bytes) {
  if (ReplaceFile(path, bytes) != IoResult::kOk) throw std::runtime_error("can't write " + path);
}

std::string Description(int lead_count) {
  std::string text(kCommonSection);
  text += "LeadsCount=" + std::to_string(lead_count) + "\r\nRegistratorType=11\r\n";
  text += kPersonSection;
  text += "Fam=Иванов\r\nBirthDate=07.11.1955\r\nGender=1\r\n";
  return text;
}

std::string Header(int lead_count) {
  HolHeaderRecord header{};
  header.StartHour = 9;
  header.HeaderLeadCount = lead_count;
  header.SingleLead = 2;
  return BytesOf(header);
}

/// Puts a line at the top of a section of the description.
void AddLine(const WorkingDirectory& directory, std::string_view section, std::string_view line) {
  std::string description = directory.Read("Pacient.dta");
  // Goes right behind the section's heading, above what is there. Of several calls for the same
  // entry the latest therefore stands first, and wins.
  description.insert(description.find(section) + section.size(), std::string(line) + "\r\n");
  directory.Write("Pacient.dta", description);
}

}  // namespace

void WriteRecorderFiles(const std::string& directory, int lead_count) {
  WriteBytes(directory + "/Pacient.dta", Description(lead_count));
  WriteBytes(directory + "/hol.dta", Header(lead_count));
  // Six zero bytes, then the date as the eight bytes of a double. Its fraction of 0.4 is 9:36, in
  // keeping with StartHour 9 in the header.
  WriteBytes(directory + "/uid.dta", std::string(6, '\0') + BytesOf(kRecordingDate));
  WriteBytes(directory + "/Tmhn.dta", std::string(5625, '\0'));
}

WorkingDirectory::WorkingDirectory(int lead_count) {
  std::string name = std::filesystem::temp_directory_path() / "recording-XXXXXX";
  // mkdtemp replaces the six X in the string itself, so name is the real path only after this
  // call.
  if (mkdtemp(name.data()) == nullptr) throw std::runtime_error("can't make a temporary directory");
  path_ = name + "/";
  WriteRecorderFiles(path_, lead_count);
}

WorkingDirectory::~WorkingDirectory() {
  // With an error code remove_all reports a failure instead of throwing, which a destructor must
  // not do.
  std::error_code ignored;
  std::filesystem::remove_all(path_, ignored);
}

bool WorkingDirectory::Has(std::string_view name) const { return std::filesystem::exists(path_ + std::string(name)); }

std::string WorkingDirectory::Read(std::string_view name) const {
  std::ifstream file(path_ + std::string(name), std::ios::binary);
  // A file that can't be opened yields no characters, hence the empty result.
  return {std::istreambuf_iterator<char>(file), {}};
}

void WorkingDirectory::Write(std::string_view name, std::string_view bytes) const {
  WriteBytes(path_ + std::string(name), bytes);
}

void WorkingDirectory::Remove(std::string_view name) const { std::filesystem::remove(path_ + std::string(name)); }

void WorkingDirectory::Describe(std::string_view line) const { AddLine(*this, kCommonSection, line); }

void WorkingDirectory::DescribeSex(bool male) const { AddLine(*this, kPersonSection, male ? "Gender=1" : "Gender=0"); }

void WorkingDirectory::DescribeAge(int years) const {
  // Born on 1 January, the patient has had his birthday by the day of the recording: 40 years give
  // 1983.
  AddLine(*this, kPersonSection, "BirthDate=01.01." + std::to_string(kRecordingYear - years));
}

void WorkingDirectory::SwitchLeadsOff(const std::vector<int>& leads) const {
  // One byte for each possible lead, 1 = off. The file is written anew, so leads from an earlier
  // call are on again; a number outside 1 to kMaxLeads throws.
  std::string flags(kMaxLeads, '\0');
  for (const int lead : leads) flags.at(lead - 1) = 1;
  Write("xotv.dta", flags);
}

std::string RandomBytes(std::size_t size, unsigned seed) {
  // The standard fixes the sequence of mt19937, so a seed gives the same bytes on every platform.
  std::mt19937 generator(seed);
  std::string bytes(size, '\0');
  for (char& byte : bytes) byte = static_cast<char>(generator() & 0xFF);
  return bytes;
}

}  // namespace ecg
