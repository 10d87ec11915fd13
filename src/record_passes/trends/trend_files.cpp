/*
 * Copies the trend tables of a pass into one file per table, in records of one block each.
 * WriteTrendFile opens or creates the file, WriteBlocks finds the place and converts the steps
 * through the Append overloads, and a failure at any stage is handed to RequireFileOk.
 */
#include "record_passes/trends/trend_files.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "base/record_file.h"
#include "monitoring/beat_pass.h"
#include "monitoring/step_trends.h"
#include "record_passes/pass_files.h"
#include "record_passes/pass_position.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

// In memory all-zero bytes stand for kNoTrend, so the tables can't be written as they lie.
using FileValues = std::vector<std::int16_t>;

void Append(const Table<TrendValue, 1, kMaxLeads>& leads, FileValues& values) {
  values.insert(values.end(), leads.begin(), leads.end());
}

void Append(const TrendRecord& step, FileValues& values) {
  Append(step.StLevel, values);
  Append(step.TValue, values);
  // The order of these calls is the layout of a step in "tre.tmp".
  values.insert(values.end(), {step.HeartRate, step.Qt, step.Pq});
}

template <class Trend>
IoResult WriteBlocks(const Trend& trend, BinaryFile& file) {
  using Step = typename Trend::Element;
  // Append must yield exactly sizeof(Step) bytes per step, because Write takes this size and not
  // that of the vector.
  constexpr std::int64_t kRecordSize = kStepsPerBlock * sizeof(Step);
  // With 3 whole records in the file and a pass from block 6, writing starts at block 4, and
  // blocks 4 and 5 get empty steps. With 10 records it starts at 6 and overwrites.
  const int first = static_cast<int>(std::min<std::int64_t>(file.Size() / kRecordSize + 1, PassStartBlock));
  IoResult result = file.Seek((first - 1) * kRecordSize);
  for (int block = first; block <= PassEndBlock && result == IoResult::kOk; ++block) {
    FileValues record;
    for (int step = FirstStepOfBlock(block); step < FirstStepOfBlock(block + 1); ++step) {
      Append(block >= PassStartBlock ? trend[step] : Step{}, record);
    }
    result = file.Write(record.data(), kRecordSize);
  }
  return result;
}

template <class Trend>
void WriteTrendFile(const char* name, const Trend& trend) {
  const std::string path = WorkDirectory + name;
  BinaryFile file;
  RequireFileOk(PassStartBlock == 1 ? file.Create(path) : file.OpenForUpdating(path), path);
  RequireFileOk(WriteBlocks(trend, file), path);
  RequireFileOk(file.Close(), path);
}

}  // namespace

void WriteTrendFiles() {
  WriteTrendFile("tre.tmp", TrendTable);
  WriteTrendFile("tre_ug_st.tmp", StSlopeClassTrend);
  WriteTrendFile("tre_s_st.tmp", RepolMeanTrend);
  WriteTrendFile("tre_sr_st.tmp", StMinuteTrend);
}

}  // namespace ecg
