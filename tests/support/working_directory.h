#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace ecg {

/// Writes into a directory what a 250-Hz recorder leaves there before a recording starts: the description
/// ("Pacient.dta"), "hol.dta", "uid.dta" and "Tmhn.dta". The patient is a man of 67 years.
void WriteRecorderFiles(const std::string& directory, int lead_count);

/// A temporary directory with these files, removed at the end of its scope. A test damages what it needs damaged.
class WorkingDirectory {
 public:
  explicit WorkingDirectory(int lead_count = 12);
  ~WorkingDirectory();
  WorkingDirectory(const WorkingDirectory&) = delete;
  WorkingDirectory& operator=(const WorkingDirectory&) = delete;

  /// Ends in "/".
  const std::string& Path() const { return path_; }
  bool Has(std::string_view name) const;
  /// All bytes of a file; empty when there is none.
  std::string Read(std::string_view name) const;
  /// Makes a file or replaces it.
  void Write(std::string_view name, std::string_view bytes) const;
  void Remove(std::string_view name) const;
  /// Adds a line to section "Common" of the description, before the other lines: it wins over a later one.
  void Describe(std::string_view line) const;
  /// Change the patient of the description.
  void DescribeSex(bool male) const;
  void DescribeAge(int years) const;
  /// Marks leads as unusable, by their place in a frame (from 1). All others are used.
  void SwitchLeadsOff(const std::vector<int>& leads) const;

 private:
  std::string path_;
};

/// A record or a number as it lies in a file.
template <class T>
std::string BytesOf(const T& value) {
  return {reinterpret_cast<const char*>(&value), sizeof value};
}

/// Bytes without any meaning, the same ones for the same seed.
std::string RandomBytes(std::size_t size, unsigned seed = 1);

}  // namespace ecg
