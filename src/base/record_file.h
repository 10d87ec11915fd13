#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

namespace ecg {

/// Outcome of a file operation, as IoErrorText words it for people.
enum class IoResult : int {
  kOk = 0,
  kNotFound = 2,       ///< there is no such file, or something that is no regular file
  kNotAccessible = 5,  ///< there is one, but it can't be read and written
  kReadFailed = 100,   ///< also: the file ends before the record does
  kWriteFailed = 101,
};

/// Whether there is a regular file, or a link to one. Anything else counts as missing and is never opened: a named pipe
/// would keep the host waiting for ever.
bool IsRegularFile(const std::string& path);

/// A binary file of a recording that is closed at the end of its scope. Failures are results, not exceptions.
class BinaryFile {
 public:
  BinaryFile() = default;
  ~BinaryFile() { Close(); }
  BinaryFile(const BinaryFile&) = delete;
  BinaryFile& operator=(const BinaryFile&) = delete;

  /// Opens an existing file for reading and writing.
  [[nodiscard]] IoResult Open(const std::string& path);
  /// Opens one that needn't be writable.
  [[nodiscard]] IoResult OpenForReading(const std::string& path);
  /// Makes a new, empty file. Whatever had that name is removed: a link is not followed.
  [[nodiscard]] IoResult Create(const std::string& path);
  /// Opens one for writing at its end, or makes it. A link is refused.
  [[nodiscard]] IoResult OpenForAppending(const std::string& path);
  /// The same for reading and writing anywhere in it.
  [[nodiscard]] IoResult OpenForUpdating(const std::string& path);
  [[nodiscard]] IoResult Read(void* memory, std::size_t size);
  [[nodiscard]] IoResult Write(const void* memory, std::size_t size);
  [[nodiscard]] IoResult Seek(std::int64_t position);
  std::int64_t Size() const;
  /// Lets those read and write this file who may do so with another one, if there is one.
  void TakePermissionsOf(const std::string& path);
  /// Waits until the disk has all that was written. Without it, a power cut can leave a renamed file empty.
  [[nodiscard]] IoResult Sync();
  /// Reports what could not be written, which a full disk may tell no earlier than here.
  IoResult Close();

 private:
  IoResult OpenExisting(const std::string& path, int access);

  int descriptor_ = -1;
};

/// Puts a new file in the place of an old one, all at once: when it can't be written completely, the old one stays.
/// Whoever could read the old one can read the new one.
[[nodiscard]] IoResult ReplaceFile(const std::string& path, std::string_view bytes);

/// A working file made of records of one fixed size. `Record` lies in the file as in memory: build it from Packed
/// numbers and state its size in a static_assert.
template <class Record>
class RecordFile {
  static_assert(std::is_trivially_copyable_v<Record>);

 public:
  [[nodiscard]] IoResult Open(const std::string& path) { return file_.Open(path); }
  /// Reads the next record; after a failure `record` is undefined.
  [[nodiscard]] IoResult Read(Record& record) { return file_.Read(&record, sizeof record); }
  /// Writes the next record.
  [[nodiscard]] IoResult Write(const Record& record) { return file_.Write(&record, sizeof record); }
  /// Goes to a record; the first one is number 0.
  [[nodiscard]] IoResult Seek(std::int64_t number) {
    return file_.Seek(number * static_cast<std::int64_t>(sizeof(Record)));
  }
  /// Number of whole records in the file.
  std::int64_t Count() const { return file_.Size() / static_cast<std::int64_t>(sizeof(Record)); }
  IoResult Close() { return file_.Close(); }

 private:
  BinaryFile file_;
};

}  // namespace ecg
