/*
 * Collects the lines of a conclusion and appends them to a file as one record. The texts stay in
 * ConclusionLines until AppendConclusionRecord copies them, so the record's own Lines are out of
 * date before that.
 */
#include "record_passes/reports/conclusion_record.h"

#include <algorithm>

#include "record_passes/pass_files.h"

namespace ecg {

void ClearConclusionRecord() {
  ConclusionLines.Fill("");
  ConclusionRecord.LineBeats.Fill(0);
  ConclusionRecord.LineCount = 0;
  ConclusionRecord.Importance = 0;
}

void AddConclusionLine(std::string_view text, int importance, int beat) {
  const int line = ConclusionRecord.LineCount + 1;
  ConclusionLines[line] = text;
  ConclusionRecord.LineBeats[line] = beat;
  ConclusionRecord.LineCount = line;
  // An ordinary line that follows an urgent one doesn't lower the record.
  ConclusionRecord.Importance = std::max<int>(ConclusionRecord.Importance, importance);
}

void AppendConclusionRecord() {
  Zakl_h& record = ConclusionRecord;
  for (int line = 1; line <= ConclusionPhraseCap; ++line) String_ToByteArray(ConclusionLines[line], record.Lines[line]);
  AppendPassRecord("h_zakl.tmp", &record, sizeof record);
}

}  // namespace ecg
