/*
 * Turns the global state of the recording into the JSON answers for the host. The start and
 * portion answers are built with a JsonWriter: the helpers add members to whichever object is open
 * and close what they open themselves. The error answer reads none of that state; it fills a fixed
 * text with zeros and appends the message.
 */
#include "host/answers.h"

#include <array>
#include <charconv>

#include "base/base64.h"
#include "base/number_text.h"
#include "host/json_writer.h"
#include "monitoring/beat_numbers.h"
#include "recording/answer_state.h"
#include "recording/beat_tables.h"
#include "recording/lead_list.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"
#include "recording/record_signal.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

/// Adds the members "name1" to "name12", one for each lead of the recorder. `text_of` gives the text for a row of the
/// tables, 0 = the lead isn't analysed.
void AddLeads(JsonWriter& answer, const char* name, const auto& text_of) {
  // Numbers in the names are those of the recorder's leads, while the tables go by row. A lead
  // without a row still gets its member, so `text_of` has to cope with row 0.
  for (int lead = 1; lead <= kMaxLeads; ++lead) answer.Add(name + std::to_string(lead), text_of(RowOfLead(lead)));
}

/// The averaged complexes of all leads, in tenths of a signal unit.
void AddAverageQrs(JsonWriter& answer, const auto& complexes) {
  // The host's format nests two objects of the same name, hence the two calls of Close at the end.
  answer.Open("AverageQRS");
  answer.Open("AverageQRS");
  AddLeads(answer, "lead", [&complexes](int row) {
    constexpr int kLongestNumber = 11;
    // Eleven characters hold any 32-bit number, even -2147483648, and one more for each value
    // leaves room for its semicolon. A larger kLongestNumber or another separator must keep this
    // sum right.
    std::array<char, kMaxAverageQrsLength*(kLongestNumber + 1)> text;
    char* end = text.data();
    for (int i = 1; i <= kMaxAverageQrsLength; ++i) {
      if (i > 1) *end++ = ';';
      // The tables count from 1. Each text has kMaxAverageQrsLength values, and a lead without a
      // row gets as many zeros.
      end = std::to_chars(end, end + kLongestNumber, row > 0 ? 10 * complexes[row][i] : 0).ptr;
    }
    return std::string(text.data(), end);
  });
  answer.Close();
  answer.Close();
}

void AddSeconds(JsonWriter& answer, const char* name, int samples) {
  // An unknown or impossible interval is left out rather than sent as zero, so the host has to
  // expect missing members.
  if (samples > 0) answer.Add(name, FixedText(samples * kSecondsPerSample, 3));
}

void AddIntervals(JsonWriter& answer, int beat) {
  AddSeconds(answer, "pq", BeatPQ[beat]);
  // If the end of a wave is still 0, the difference from an onset of 0 or more isn't positive, and
  // AddSeconds drops it.
  AddSeconds(answer, "qrs", BeatQrsEnd[beat] - BeatOnset[beat]);
  AddSeconds(answer, "qt", BeatTEnd[beat] - BeatOnset[beat]);
}

void AddStartSt(JsonWriter& answer) {
  answer.Open("st");
  answer.Open("values");
  AddLeads(answer, "val", [](int row) { return FixedText(row > 0 ? StartSt[row] : 0.0F, 1); });
  answer.Close();
  answer.Close();
}

/// The ST levels of the current step. The first step has none yet.
void AddStTrend(JsonWriter& answer) {
  answer.Open("st");
  answer.Add("num", StStepCount);
  answer.Open("values");
  if (StStepCount > 1) {
    // The trend is kept in tenths: a stored 15 is answered as 1.5.
    AddLeads(answer, "val", [](int row) { return FixedText(row > 0 ? StTrend[row][StStepCount] * 0.1 : 0.0, 1); });
  }
  answer.Close();
  answer.Close();
}

void AddAbnormalities(JsonWriter& answer) {
  if (ConclusionLineCount == 0) return;
  answer.Open("abnormalities");
  answer.Add("textscount", ConclusionLineCount);
  for (int i = 1; i <= ConclusionLineCount; ++i) answer.Add("text" + std::to_string(i), ConclusionLines[i]);
  answer.Close();
}

}  // namespace

std::string BuildStartAnswer() {
  JsonWriter answer;
  answer.Open();
  answer.Open("mainParameters");
  answer.Add("exitcode", AbortFlag);
  // After an aborted start the answer holds nothing but the exit code.
  if (AbortFlag == 0) {
    answer.Add("heartRate", HeartRate);
    answer.Add("AverageQRSlength", AverageQrsPoints);
    AddStartSt(answer);
    // The conduction code picks the complex here, and in StartMonitoring it picks the length sent
    // as AverageQRSlength. The two choices must stay in step, or the length would belong to the
    // other complex.
    AddAverageQrs(answer,
                  StartConductionCode == 0 ? MonitoringResult.StartComplex : MonitoringResult.StartComplexChanged);
  }
  answer.Close();
  answer.Close();
  return answer.Text();
}

std::string BuildPortionAnswer() {
  JsonWriter answer;
  answer.Open();
  answer.Open("mainParameters");
  answer.Add("heartRate", HeartRate);
  // Before the first analysed beat there are no intervals, and their members are missing.
  if (CurrentBeat > 0) AddIntervals(answer, CurrentBeat);
  answer.Add("vent_count", EventCounts.ventricular);
  answer.Add("svent_count", EventCounts.supraventricular);
  answer.Add("pause_count", EventCounts.pauses);
  AddStTrend(answer);
  AddAverageQrs(answer, AverageQrs);
  AddAbnormalities(answer);
  // Hosts expect these; nothing determines them.
  for (const char* name : {"ritm_changed", "group_exstrasistoles", "paroxysmal_tahicard", "wpw_exists",
                           "conduction_degrade", "ST_exists"}) {
    answer.Add(name, "false");
  }
  answer.Close();
  answer.Close();
  return answer.Text();
}

std::string BuildErrorAnswer(std::string_view message) {
  // Hosts know this text to the letter. Each # stands for a complex without signal.
  constexpr std::string_view kEmptyAnswer =
      R"({ "mainParameters" : { "heartRate" : "0", "qrs" : "0", "vent_count" : "0", "svent_count" : "0", )"
      R"("pause_count" : "0", "st" : { "num" : "0", "values" : {} },"AverageQRS" : { "AverageQRS" : { )"
      R"("lead1" : "#", "lead2" : "#","lead3" : "#", "lead4" : "#", "lead5" : "#", "lead6" : "#", "lead7" : "#", )"
      R"("lead8" : "#", "lead9" : "#", "lead10" : "#", "lead11" : "#", "lead12" : "#" } } })";
  std::string answer;
  for (const char c : kEmptyAnswer) {
    if (c != '#') {
      answer += c;
      continue;
    }
    answer += '0';
    // The first zero stands without a semicolon, so the loop starts at 2 and the text has
    // kMaxAverageQrsLength values, like a real complex.
    for (int i = 2; i <= kMaxAverageQrsLength; ++i) answer += ";0";
  }
  const std::string log = std::string("Error: ошибка обработки порции. Отказ. ").append(message);
  // The fixed text leaves the outermost object open, so "LOG" becomes a neighbour of
  // "mainParameters" and the last brace ends the document. Base64 has no quotes or backslashes, so
  // any message fits without escapes.
  return answer + R"(,"LOG" :")" + StringToBase64(log) + R"("})";
}

}  // namespace ecg
