/*
 * Runs the record passes over the stored beats, either once or behind each completed block while
 * the host still plays, and reads the rhythms and ST episodes that they leave. In parts, the
 * globals PassStartBlock, PassStartBeat and StoredBeatCount carry the position from one run to the
 * next.
 */
#include "support/played_passes.h"

#include <algorithm>
#include <cstring>

#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "record_passes/record_passes.h"
#include "record_passes/reports/conclusion_record.h"
#include "record_passes/stored_marks.h"
#include "recording/beat_tables.h"
#include "recording/processing_options.h"
#include "recording/signal_window.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

void RunPassesUpTo(int block) {
  PassEndBlock = block;
  HolHeader.BlockCount = block;
  RunRecordPasses();
}

void RunPartUpTo(int block) {
  TextLogOn = 1;
  ConclusionFileFlag = 1;
  RunPassesUpTo(block);

  // The monitoring goes on, and mustn't take this block for the last one of the recording.
  TextLogOn = 0;
  HolHeader.BlockCount = 0;
  PassStartBlock = block + 1;
  // The last beat has no class of its own yet, so the next part looks at it again.
  PassStartBeat = std::max<int>(BeatCount, 1);
  // After 80 beats the next part starts at beat 80 again, with 79 counted as stored.
  StoredBeatCount = PassStartBeat - 1;
}

}  // namespace

void RunPassesOverRecording() {
  // Blocks at the end whose table entry starts with 0 are dropped, but block 1 stays in any case.
  int block = std::min<int>(WindowNumber, kMaxDataBlocks);
  while (block > 1 && DataBlockTable[block].first == 0) --block;
  RunPassesUpTo(block);
}

void RunPassesInParts(TestHost& host, std::vector<TimedLine>& lines) {
  host.on_answer = [&host, &lines](const HostAnswer&) {
    // The current block is still being filled, so the last complete one is the one before it. Most
    // answers complete no block and return below.
    const int complete_block = std::min(WindowNumber - 1, kMaxDataBlocks);
    if (complete_block < PassStartBlock) return;
    RunPartUpTo(complete_block);
    for (int line = 1; line <= ConclusionRecord.LineCount; ++line) {
      lines.push_back({host.Seconds(), ConclusionLines[line]});
    }
  };
}

std::vector<MarkedRhythm> MarkedRhythms(const TestHost& host) {
  std::vector<MarkedRhythm> rhythms;
  for (int beat = 1; beat <= BeatCount; ++beat) {
    const double time = static_cast<double>(host.FramesBefore() + BeatOnset[beat]) / TestHost::kFramesPerSecond;
    const int mark = RhythmMarks[beat];
    if (rhythms.empty()) rhythms.push_back({mark >= 0 ? mark : kSinusRhythm, beat, beat, time, time});
    // Set before a new stretch begins, so the old one lasts until the beat with the new mark,
    // though its last_beat is the one before. A negative mark continues the rhythm: marks -1, -1,
    // r, -1 at 1, 2, 3 and 4 s give sinus rhythm from 1 to 3 s with beats 1 to 2, then r from 3 to
    // 4 s with beats 3 to 4.
    rhythms.back().to = time;
    if (mark >= 0 && mark != rhythms.back().rhythm) rhythms.push_back({mark, beat, beat, time, time});
    rhythms.back().last_beat = beat;
  }
  return rhythms;
}

std::vector<Ep_st_> StoredStEpisodes(const WorkingDirectory& directory) {
  const std::string bytes = directory.Read("ep_st.tmp");
  std::vector<Ep_st_> episodes(bytes.size() / sizeof(Ep_st_));
  for (std::size_t i = 0; i < episodes.size(); ++i)
    std::memcpy(&episodes[i], &bytes[i * sizeof(Ep_st_)], sizeof(Ep_st_));
  return episodes;
}

}  // namespace ecg
