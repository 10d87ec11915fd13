#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

/// The reports that the analysis can write. Everything goes into ONEECG, the report on one ECG.
enum TConclFileType : int { ONEECG, DINECG, TAKTECG };

/// What the reports are called as files; this library writes none of them.
inline constexpr Table<std::string_view, ONEECG, TAKTECG> ConclFileNames{"t_zakl.txt", "t_dom.txt", "t_takt.txt"};

/// Lines of each report; the last one is still being written. They stay in memory: no answer and no file contains them.
RECORDED(Table<std::vector<std::string>, ONEECG, TAKTECG>) ConclLists;
/// Directory to which the reports belong, for whoever takes them from ConclLists.
RECORDED(std::string) ConclDirectory;

/// Collects the readable text that the analysis of a record writes as it goes: measurements, rules and conclusions.
class TConclLogger {
 public:
  /// Goes on with the last line.
  static void ConclWrite(TConclFileType kind, std::string_view text);
  /// Goes on with the last line and ends it.
  static void ConclWriteLn(TConclFileType kind, std::string_view text = {});
  /// Ends the last line and adds a line "1" or "0", by which readers of a report find their way.
  static void ConclMarkOne(TConclFileType kind);
  static void ConclMarkZero(TConclFileType kind);
  /// Assigns the reports to the working directory of the recording.
  static void ConclSetDir();
};

// Numbers for the columns of a report: blanks fill them up in front to a width, longer ones are not cut.

std::string IntToPaddedStr(int value, int width);
std::string FloatToPaddedStr(int width, int decimals, double value);

}  // namespace ecg
