/*
 * Reads the record of a beat directly from its place in a file of fixed-size records, either
 * reporting a failure or throwing.
 */
#include "record_passes/param_file.h"

#include <cstdint>
#include <string>

#include "base/errors.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

std::string ParamPath() { return WorkDirectory + "Param.tmp"; }

}  // namespace

ParamFile::ParamFile() : is_open_(file_.OpenForReading(ParamPath()) == IoResult::kOk) {}

bool ParamFile::TryRead(int beat, ComplexRecord& record) {
  if (!is_open_ || beat < 1) return false;
  ComplexRecord stored;
  // Beat 1 lies at offset 0. The product is formed in 64 bits, so a long recording doesn't
  // overflow an int.
  if (file_.Seek((beat - 1) * std::int64_t{sizeof stored}) != IoResult::kOk) return false;
  if (file_.Read(&stored, sizeof stored) != IoResult::kOk) return false;
  record = stored;
  return true;
}

void ParamFile::Read(int beat, ComplexRecord& record) {
  if (!TryRead(beat, record))
    throw Error(IoErrorText(is_open_ ? IoResult::kReadFailed : IoResult::kNotFound) + ParamPath());
}

}  // namespace ecg
