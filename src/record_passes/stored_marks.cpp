/*
 * Carries a rhythm mark that was changed in memory over to the file of beats, whose records have a
 * fixed size, so that a single byte is overwritten in place. StoreChangedRhythmMark first checks
 * that the beat is stored, and then moves the start of the following passes.
 */
#include "record_passes/stored_marks.h"

#include <cstdint>
#include <string>

#include "base/record_file.h"
#include "monitoring/beat_pass.h"
#include "record_passes/pass_files.h"
#include "recording/beat_tables.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr std::int64_t kBeatRecordSize = 45;
constexpr int kRhythmMarkOffset = 32;

}  // namespace

void StoreBeatRhythmMark(int beat) {
  const std::int8_t mark = RhythmMarks[beat];
  const std::string path = WorkDirectory + "Fanh2.tmp";
  BinaryFile file;
  const IoResult opened = file.Open(path);
  if (opened == IoResult::kNotFound) return;
  RequireFileOk(opened, path);
  // Beat 3 needs 3 * 45 = 135 bytes; its mark is at 2 * 45 + 32 = 122.
  if (file.Size() < beat * kBeatRecordSize) return;
  RequireFileOk(file.Seek((beat - 1) * kBeatRecordSize + kRhythmMarkOffset), path);
  RequireFileOk(file.Write(&mark, sizeof mark), path);
  RequireFileOk(file.Close(), path);
}

void StoreChangedRhythmMark(int beat) {
  if (beat > StoredBeatCount) return;
  StoreBeatRhythmMark(beat);
  PassStartRhythm = RhythmMarks[beat];
  StoredMarkBeat = beat;
  StoredMarkChanged = 1;
  // A start that already lies further on stays.
  if (PassStartBeat <= beat) PassStartBeat = beat + 1;
}

}  // namespace ecg
