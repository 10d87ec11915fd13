/*
 * Collects report text in ConclLists, where the last string of a list is the line still open.
 * Writing extends that string, and ending a line appends an empty one for the next text.
 */
#include "recording/conclusion_text.h"

#include "base/number_text.h"
#include "recording/processing_options.h"

namespace ecg {
namespace {

// The first call ends whatever line is open, so the mark stands alone; if that line was empty, a
// blank one precedes the mark.
void WriteMark(TConclFileType kind, std::string_view mark) {
  TConclLogger::ConclWriteLn(kind);
  TConclLogger::ConclWriteLn(kind, mark);
}

std::string Padded(const std::string& text, int width) {
  const int blanks = width - static_cast<int>(text.size());
  return blanks > 0 ? std::string(static_cast<std::size_t>(blanks), ' ') + text : text;
}

}  // namespace

void TConclLogger::ConclWrite(TConclFileType kind, std::string_view text) {
  std::vector<std::string>& lines = ConclLists[kind];
  // A report nobody has written to has no line yet, and back() needs one.
  if (lines.empty()) lines.emplace_back();
  lines.back() += text;
}

void TConclLogger::ConclWriteLn(TConclFileType kind, std::string_view text) {
  ConclWrite(kind, text);
  ConclLists[kind].emplace_back();
}

void TConclLogger::ConclMarkOne(TConclFileType kind) { WriteMark(kind, "1"); }

void TConclLogger::ConclMarkZero(TConclFileType kind) { WriteMark(kind, "0"); }

void TConclLogger::ConclSetDir() { ConclDirectory = WorkDirectory; }

std::string IntToPaddedStr(int value, int width) { return Padded(std::to_string(value), width); }

std::string FloatToPaddedStr(int width, int decimals, double value) {
  return Padded(FixedText(value, decimals), width);
}

}  // namespace ecg
