#pragma once

#include "base/record_file.h"
#include "monitoring/current_beat.h"

namespace ecg {

/// "Param.tmp": the complexes of the stored beats as they were measured. Only a recording that was processed as a whole
/// has this file, and its last beat, which was counted but never analysed, has no record there.
class ParamFile {
 public:
  /// Opens the file of the working directory, if there is one.
  ParamFile();

  bool IsOpen() const { return is_open_; }
  /// Tells whether the beat has a record; if not, `record` stays as it is.
  [[nodiscard]] bool TryRead(int beat, ComplexRecord& record);
  /// Raises an Error when the beat has no record.
  void Read(int beat, ComplexRecord& record);

 private:
  BinaryFile file_;
  bool is_open_;
};

}  // namespace ecg
