/*
 * Checks the JSON answers that are built from the global state of a recording after a start, a
 * portion or an error. The fixture maps the two analysed leads to the recorded leads 1 and 3, so a
 * value of analysed lead 2 must come out as "lead3" or "val3". Numbers travel as strings. Some
 * tests compare the text to the letter, others parse it first.
 */
#include "host/answers.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "base/base64.h"
#include "monitoring/beat_numbers.h"
#include "recording/answer_state.h"
#include "recording/beat_tables.h"
#include "recording/lead_list.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

/// The samples of an averaged complex that starts with `first` and is 0 behind it.
std::string Complex(const std::string& first = "0") {
  // The first sample counts as number 1, so the loop adds 224 zeros to make 225 samples.
  std::string samples = first;
  for (int i = 2; i <= 225; ++i) samples += ";0";
  return samples;
}

/// The members "lead1" to "lead12".
std::string Complexes(const std::string& first_of_lead1, const std::string& first_of_lead3) {
  std::string members;
  for (int lead = 1; lead <= 12; ++lead) {
    const std::string first = lead == 1 ? first_of_lead1 : lead == 3 ? first_of_lead3 : "0";
    members += (lead > 1 ? ", " : "") + ("\"lead" + std::to_string(lead) + "\" : \"" + Complex(first) + '"');
  }
  return members;
}

/// Three recorded leads, the second of which is unusable: lead 3 is the second one under analysis.
class Answers : public testing::Test {
 protected:
  Answers() {
    ResetRecordedData();
    LeadCount = 2;
    LeadIndexMap[1] = 1;
    LeadIndexMap[2] = 3;
    LeadIndexMap[3] = 3;  // left over from before lead 2 was taken out
  }
};

TEST_F(Answers, StartAnswerDescribesTheEcgAtRest) {
  HeartRate = 72;
  AverageQrsPoints = 200;
  // ST goes out with one decimal, -0.54 as "-0.5". The 9.0 lies beyond LeadCount; if the stale map
  // entry were followed, it would replace the 1.2 in "val3".
  StartSt[1] = -0.54F;
  StartSt[2] = 1.2F;
  StartSt[3] = 9.0F;
  // Samples are multiplied by ten in the answer: -15 becomes "-150" and 3 becomes "30".
  MonitoringResult.StartComplex[1][1] = -15;
  MonitoringResult.StartComplex[2][1] = 3;
  MonitoringResult.StartComplexChanged[1][1] = 44;

  const std::string head =
      R"({ "mainParameters" : { "exitcode" : "0", "heartRate" : "72", "AverageQRSlength" : "200", )"
      R"("st" : { "values" : { "val1" : "-0.5", "val2" : "0.0", "val3" : "1.2", "val4" : "0.0", "val5" : "0.0", )"
      R"("val6" : "0.0", "val7" : "0.0", "val8" : "0.0", "val9" : "0.0", "val10" : "0.0", "val11" : "0.0", )"
      R"("val12" : "0.0" } }, "AverageQRS" : { "AverageQRS" : { )";
  EXPECT_EQ(BuildStartAnswer(), head + Complexes("-150", "30") + " } } } }");

  // Now the samples come from StartComplexChanged, where 44 gives "440". Nothing was set there for
  // the second analysed lead, so "lead3" starts with 0.
  StartConductionCode = 1;
  EXPECT_EQ(BuildStartAnswer(), head + Complexes("440", "0") + " } } } }");
}

TEST_F(Answers, StartAnswerOfAnUnusableEcgHasOnlyTheExitCode) {
  AbortFlag = 1;
  EXPECT_EQ(BuildStartAnswer(), R"({ "mainParameters" : { "exitcode" : "1" } })");
}

// CurrentBeat is left unset, so the answer has no intervals and no abnormalities, while the twelve
// complexes and the flags are present.
TEST_F(Answers, PortionAnswerBeforeTheFirstBeat) {
  HeartRate = 72;
  EXPECT_EQ(BuildPortionAnswer(),
            R"({ "mainParameters" : { "heartRate" : "72", "vent_count" : "0", "svent_count" : "0", )"
            R"("pause_count" : "0", "st" : { "num" : "0", "values" : {} }, "AverageQRS" : { "AverageQRS" : { )" +
                Complexes("0", "0") +
                R"( } }, "ritm_changed" : "false", "group_exstrasistoles" : "false", )"
                R"("paroxysmal_tahicard" : "false", "wpw_exists" : "false", "conduction_degrade" : "false", )"
                R"("ST_exists" : "false" } })");
}

TEST_F(Answers, PortionAnswerReportsTheLatestBeat) {
  CurrentBeat = 7;
  // One point lasts 4 ms: 40 points are 0.160 s, and 1024 - 1000 = 24 points are 0.096 s. A T that
  // ends at the onset would give a length of 0, so "qt" is left out.
  BeatPQ[7] = 40;
  BeatOnset[7] = 1000;
  BeatQrsEnd[7] = 1024;
  BeatTEnd[7] = 1000;  // the end of T was not found
  EventCounts.ventricular = 3;
  EventCounts.class5 = 9;
  EventCounts.supraventricular = 2;
  EventCounts.pauses = 1;
  // The latest step, 2, is the one reported. The trend is divided by ten: -120 becomes "-12.0" and
  // 7 becomes "0.7".
  StStepCount = 2;
  StTrend[1][2] = -120;
  StTrend[2][2] = 7;
  AverageQrs[2][1] = 6;
  ConclusionLineCount = 2;
  ConclusionLines[1] = " - пауза";
  // A quote, a backslash and a line break must be escaped, or parsing the answer throws.
  ConclusionLines[2] = "\"\\\n";

  const auto answer = nlohmann::json::parse(BuildPortionAnswer()).at("mainParameters");

  EXPECT_EQ(answer["pq"], "0.160");
  EXPECT_EQ(answer["qrs"], "0.096");
  EXPECT_FALSE(answer.contains("qt"));
  EXPECT_EQ(answer["vent_count"], "3");
  EXPECT_EQ(answer["svent_count"], "2");
  EXPECT_EQ(answer["pause_count"], "1");
  EXPECT_EQ(answer["st"]["num"], "2");
  EXPECT_EQ(answer["st"]["values"]["val1"], "-12.0");
  EXPECT_EQ(answer["st"]["values"]["val2"], "0.0");
  EXPECT_EQ(answer["st"]["values"]["val3"], "0.7");
  EXPECT_EQ(answer["AverageQRS"]["AverageQRS"]["lead3"], Complex("60"));
  EXPECT_EQ(answer["abnormalities"], (nlohmann::json{{"textscount", "2"}, {"text1", " - пауза"}, {"text2", "\"\\\n"}}));
}

TEST_F(Answers, ErrorAnswerCarriesTheMessage) {
  const std::string answer = BuildErrorAnswer("Range check error");

  const std::size_t log = answer.find(",\"LOG\" :\"");
  ASSERT_EQ(log, 5751U) << "hosts know the text before it to the letter";
  const auto document = nlohmann::json::parse(answer);
  EXPECT_EQ(document.size(), 2U);
  // The message is encoded together with a fixed introduction. Base64 has no quotes or
  // backslashes, so nothing in it needs escaping.
  EXPECT_EQ(document["LOG"], StringToBase64("Error: ошибка обработки порции. Отказ. Range check error"));
  EXPECT_EQ(document["mainParameters"]["AverageQRS"]["AverageQRS"]["lead12"], Complex());
}

}  // namespace
}  // namespace ecg
