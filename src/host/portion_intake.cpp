/*
 * Takes a portion of signal from the host, appends it to the signal windows and has it analysed in
 * steps, then answers from the resulting state. ReceivePortion sets the ST mode and makes room in
 * the window before StoreSamples cuts the portion into pieces. WindowWriteIndex, the last filled
 * position, links storing, moving and analysis, and HandedOnFrames carries the count of waiting
 * frames between portions.
 */
#include "host/portion_intake.h"

#include <algorithm>
#include <cmath>
#include <nlohmann/json.hpp>

#include "base/diagnostic_log.h"
#include "base/errors.h"
#include "base/number_text.h"
#include "host/answers.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/measurement/st_tracking.h"
#include "recording/lead_list.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/raw_signal.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"

namespace ecg {
namespace {

// At the 250 samples a second of the monitoring signal this is 0.4 seconds.
constexpr int kFramesPerAnalysis = 100;

void MoveWindow() {
  const int distance = PortionLength;
  ++WindowNumber;
  // Windows count from 1: with a PortionLength of 7500, window 3 begins 15000 frames into the
  // recording.
  WindowOffset = (WindowNumber - 1) * distance;
  // Lowered before the copying, because the loop below runs to the new last position and reads up
  // to the old one.
  WindowWriteIndex -= distance;
  for (auto* window : {&PortionSignalWindow, &ReceivedSignalWindow}) {
    for (WindowSignal& signal : *window) {
      // Source and target overlap. Going upwards reads each sample before it is overwritten.
      for (int i = kFirstKeptPosition; i <= WindowWriteIndex; ++i) signal[i] = signal[i + distance];
    }
  }
  WindowMovedFlag = 1;
  WindowShiftFlag = 0;
}

/// The analysis handles one complex at a time. With a fast heart, or after portions that left frames over, complexes
/// that were already found wait for their turn.
bool AnalysisIsBehind() { return WindowWriteIndex - ComplexWindow[1].Onset > Dur4000 && HasWaitingWaveSlot(); }

// Calls the analysis once and up to three times more while it is behind. An exception is logged
// and ends the calls for this piece, but the portion goes on.
void AnalyzeNewFrames(const std::function<void()>& analyze) {
  constexpr int kMaxExtraCalls = 3;
  try {
    analyze();
    for (int i = 0; i < kMaxExtraCalls && AnalysisIsBehind(); ++i) analyze();
  } catch (const std::exception& error) {
    WriteLog("Exception on RRst: ", error.what());
  }
}

/// Appends frames to the window, as many as it has room for; more is an error. The last one may lack some leads.
void AppendFrames(std::string_view signal, int lead_count) {
  const int samples = static_cast<int>(RawSampleCount(signal));
  // Rounds up, so that a broken last frame gets a position too: 25 samples of 12 leads make 3
  // frames, the third with lead 1 only.
  const int frames = (samples + lead_count - 1) / lead_count;
  const int first = WindowWriteIndex + 1;
  const int wanted_last = WindowWriteIndex + frames;
  const int last = std::min(wanted_last, kLastWindowPosition);
  for (int lead = 1; lead <= lead_count; ++lead) {
    const int row = RowOfLead(lead);
    if (row == 0) continue;
    WindowSignal& analysed = PortionSignalWindow[row];
    WindowSignal& received = ReceivedSignalWindow[row];
    // Samples lie frame by frame, so lead 3 of 12 reads samples 2, 14, 26 and so on. The check of
    // `i` ends the loop for leads that the last frame lacks.
    for (int position = first, i = lead - 1; position <= last && i < samples; ++position, i += lead_count) {
      analysed[position] = received[position] = ReadRawSample(signal, i);
    }
  }
  // Set before the error is raised, so that the frames that did fit count as stored.
  WindowWriteIndex = last;
  if (last < wanted_last) RaiseRangeError();
}

/// Appends the samples to the window, and has them analysed piece by piece. Every portion starts with the first lead.
void StoreSamples(std::string_view portion, const std::function<void()>& analyze) {
  const int lead_count = PacientInfo.LeadsCount;
  // Checked first, since the number of leads is a divisor in AppendFrames and below.
  if (lead_count < 1 || lead_count > kMaxLeads) RaiseRangeError();
  const std::size_t frame_size = lead_count * sizeof(std::int16_t);

  const int handed_on = HandedOnFrames;
  HandedOnFrames = 0;
  bool analyzed = false;
  // The first piece only fills up what earlier portions began: with 30 frames handed on and 12
  // leads it takes 70 frames, or 1680 bytes. HandedOnFrames stays below 100, so the difference is
  // always positive.
  std::size_t piece_size = (kFramesPerAnalysis - handed_on) * frame_size;
  while (portion.size() >= piece_size) {
    AppendFrames(portion.substr(0, piece_size), lead_count);
    portion.remove_prefix(piece_size);
    AnalyzeNewFrames(analyze);
    analyzed = true;
    piece_size = kFramesPerAnalysis * frame_size;
  }
  AppendFrames(portion, lead_count);
  // Only whole frames count. After an analysis the rest is in the window but isn't counted: of 250
  // frames, 50 are left over, and the next portion still needs 100 of its own.
  if (!analyzed) HandedOnFrames = handed_on + static_cast<int>(portion.size() / frame_size);
}

}  // namespace

int PortionCounter = 0;

int ReadStLevel(std::string_view settings) {
  nlohmann::json document;
  try {
    document = nlohmann::json::parse(settings);
  } catch (const nlohmann::json::exception& error) {
    WriteLog("Exception On:j s := GetJSON(Str_ms.DataString, True);", error.what());
    // Unreadable settings mean level 0, whereas readable ones without a usable "stLevel" member
    // raise an error below.
    return 0;
  }

  const auto value = document.find("stLevel");
  if (value == document.end() || value->is_null() || value->is_structured()) throw Error("stLevel is missing");
  double millimetres = 0;
  // The level may come as a text or as a number. A text that is no number, or a boolean, leaves 0.
  if (value->is_string()) millimetres = ParseNumber<double>(value->get_ref<const std::string&>()).value_or(0);
  if (value->is_number()) millimetres = value->get<double>();
  const double level = std::trunc(millimetres * 10);
  // The range is checked before the conversion, which is undefined for a double that no int can
  // hold; a NaN fails the check too. For example, 1.25 mm gives 12.
  return level >= 0 && level <= 255 ? static_cast<int>(level) : 0;
}

std::string ReceivePortion(std::string_view portion, int st_level, const std::function<void()>& analyze) {
  WriteLog("portionindex: ", std::to_string(PortionCounter));
  if (MonitoringReady == 0) throw Error("the recording is not started");

  // Up to 1 mm, level 10, the mode is 1; from level 11 on it is 2.
  StLevelMode = st_level > 10 ? 2 : st_level > 0 ? 1 : 0;
  // The move has to come before the storing, which needs the room it makes.
  if (WindowShiftFlag != 0) MoveWindow();
  StoreSamples(portion, analyze);
  return BuildPortionAnswer();
}

}  // namespace ecg
