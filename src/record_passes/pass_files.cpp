/*
 * Turns failed file operations into errors and appends fixed-size records at whole multiples of
 * their size.
 */
#include "record_passes/pass_files.h"

#include <cstdint>

#include "base/errors.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"

namespace ecg {

void RequireFileOk(IoResult result, const std::string& path) {
  if (result != IoResult::kOk) throw Error(IoErrorText(result) + path);
}

void AppendPassRecord(const char* name, const void* record, std::size_t size) {
  const std::string path = WorkDirectory + name;
  BinaryFile file;
  RequireFileOk(file.OpenForUpdating(path), path);
  // With records of 20 bytes, a file of 47 bytes is written from 40 on, over the incomplete rest.
  RequireFileOk(file.Seek(file.Size() - file.Size() % static_cast<std::int64_t>(size)), path);
  RequireFileOk(file.Write(record, size), path);
  RequireFileOk(file.Close(), path);
}

}  // namespace ecg
