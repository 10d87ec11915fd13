// The whole monitoring on real recordings.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/data_blocks.h"
#include "recording/signal_window.h"
#include "support/real_recordings.h"
#include "support/stored_results.h"
#include "support/test_host.h"

namespace ecg {
namespace {

// Skips the tests where the recordings are not installed, since GTEST_SKIP in SetUp keeps the test
// body from running. The folder of the twelve-lead recordings stands for all collections here.
class RealBeats : public testing::Test {
 protected:
  void SetUp() override {
    if (!std::filesystem::exists(RecordingsFolder("twelve"))) GTEST_SKIP() << "no recordings";
  }
};

int CountBeats(CodeSet classes) {
  int count = 0;
  // Beats are numbered from 1 up to and including BeatCount, and HasClass adds 1 for a beat of one
  // of these classes.
  for (int beat = 1; beat <= BeatCount; ++beat) count += HasClass(beat, classes);
  return count;
}

/// Mean of an interval over the beats that have it.
int MeanMilliseconds(const auto& samples_of_beat) {
  int sum = 0;
  int count = 0;
  for (int beat = 1; beat <= BeatCount; ++beat) {
    const int samples = samples_of_beat(beat);
    // A value of 0 or less is no interval, for example when an end point lies at or before the
    // onset. Such a beat must not pull the mean down.
    if (samples <= 0) continue;
    sum += samples;
    ++count;
  }
  // A sample lasts 4 ms. Multiplying before the division keeps the fraction: 25 and 26 samples
  // give 204 / 2 = 102 ms.
  return RoundedMean(4 * sum, count);
}

/// A digit for each complete block.
std::string BlockGrades() {
  std::string grades;
  // The block with the number WindowNumber is not complete yet, so the loop stops before it.
  for (int block = 1; block < WindowNumber; ++block) grades += std::to_string(BlockIrregularityGrades[block]);
  return grades;
}

std::string FingerprintOfBeats(const auto&... tables) {
  Fingerprint fingerprint;
  // The fold takes one value from each table, left to right, before it goes on to the next beat.
  // Reordering the arguments changes the sequence behind a stored fingerprint.
  for (int beat = 1; beat <= BeatCount; ++beat) (fingerprint.Add(tables[beat]), ...);
  return fingerprint.Text();
}

std::string FingerprintOfLeads(const auto&... tables) {
  Fingerprint fingerprint;
  // An entry of these tables holds several values for one beat, so AddAll is needed to take them
  // all in.
  for (int beat = 1; beat <= BeatCount; ++beat) (fingerprint.AddAll(tables[beat]), ...);
  return fingerprint.Text();
}

/// A recording whose start is refused has a line without beats.
void AddLine(StoredResults& results, const std::string& name, const RealRecording& recording) {
  // Declared before the host, whose callback keeps a reference to it. Locals are destroyed in
  // reverse order, so the reference stays valid as long as the host exists.
  Fingerprint answers;
  TestHost host(recording.lead_count, recording.paced);
  // Has to be set before Play, or the answers given during the playback would be missed.
  host.on_answer = [&answers](const HostAnswer& answer) { answers.Add(answer.text); };
  host.Play(recording.signal);
  EXPECT_EQ(host.Errors(), "") << name;

  results.AddRecord(name);
  // From here on the values come from global tables that the playback has filled, so they have to
  // be read before another recording is played.
  results.Add("beats", BeatCount);
  results.Add("artefacts", CountBeats(kArtefactBeat));
  results.Add("ventricular", CountBeats(kVentricularGroup));
  results.Add("supraventricular", CountBeats(kSupraventricularGroup));
  results.Add("pauses", CountBeats(kPauseBeat));
  results.Add("pq_ms", MeanMilliseconds([](int beat) -> int { return BeatPQ[beat]; }));
  results.Add("qrs_ms", MeanMilliseconds([](int beat) { return BeatQrsEnd[beat] - BeatOnset[beat]; }));
  results.Add("qt_ms", MeanMilliseconds([](int beat) { return BeatTEnd[beat] - BeatOnset[beat]; }));
  results.Add("block_grades", BlockGrades());
  results.Add("positions", FingerprintOfBeats(BeatOnset, BeatQrsEnd, BeatTEnd, BeatRR));
  results.Add("classes", FingerprintOfBeats(BeatClasses, BeatSubtype, EctopyMarks, BeatForm, BeatBestScore));
  results.Add("p_waves", FingerprintOfBeats(BeatPQ, PWaveTypes, BeatPAmplitudeSum, BeatAtrialWaveSum));
  results.Add("st_t", FingerprintOfLeads(BeatStDeviation, BeatStSlope, BeatLeadTComponents, BeatLeadC10));
  results.Add("answers", answers.Text());
}

TEST_F(RealBeats, OfTwelveLeadsGiveTheStoredResults) {
  StoredResults results("beats_twelve");
  for (const std::filesystem::path& path : ListRecordings(RecordingsFolder("twelve"))) {
    // These recordings repeat their first seconds. This is enough for the window to move.
    const RealRecording recording = CutAfter(ReadRecording(path), 50);
    AddLine(results, recording.name, recording);
    // The reduced copy is analysed from the start and needs a name of its own, so that its line
    // stays apart from that of the full recording.
    AddLine(results, recording.name + " II V1 V5", WithLeads(recording, {kLeadII, kLeadV1, kLeadV5}));
  }
  EXPECT_EQ(results.Differences(), "");
}

TEST_F(RealBeats, OfLongRecordingsGiveTheStoredResults) {
  for (const std::string collection : {"arrhythmia", "intervals"}) {
    StoredResults results("beats_" + collection);
    for (const std::filesystem::path& path : ListRecordings(RecordingsFolder(collection))) {
      const RealRecording recording = CutAfter(ReadRecording(path), 195);
      AddLine(results, recording.name, recording);
      if (collection == "arrhythmia") AddLine(results, recording.name + " first lead", WithLeads(recording, {1}));
    }
    EXPECT_EQ(results.Differences(), "") << collection;
  }
}

TEST_F(RealBeats, AreThoseThatCardiologistsMarked) {
  constexpr int kSeconds = 50;
  constexpr int kTolerance = 37;  // samples between the QRS onset and the main peak
  const std::filesystem::path folder = RecordingsFolder("twelve");
  const std::vector<CsvRow> marks = ReadCsv(folder / "beats.csv");

  // Slow, fast, irregular, with a long PQ.
  for (const std::string record : {"001", "092", "197", "120"}) {
    TestHost host;
    ASSERT_TRUE(host.Play(CutAfter(ReadRecording(folder / (record + ".ecg")), kSeconds).signal)) << record;

    // The first beats settle the analysis, and the last ones still wait for it.
    const auto is_compared = [](int sample) { return sample >= 15 * 250 && sample < (kSeconds - 5) * 250; };
    int beat = 1;
    int compared = 0;
    for (const CsvRow& mark : marks) {
      const int peak = std::stoi(mark.at("sample"));
      if (mark.at("record") != record || !is_compared(peak)) continue;
      // Beat positions count from the start of the signal window, which moves on during the
      // playback, so the frames before it are added. The lambda reads beat anew at each call, and
      // the loop below depends on that.
      const auto distance = [&] { return peak - (host.FramesBefore() + BeatOnset[beat]); };
      while (compared == 0 && beat < BeatCount && distance() > kTolerance) ++beat;
      // Only the first mark may search for its beat. After that each mark has to meet the very
      // next beat, so a missed or an extra beat soon puts the two out of step and fails here.
      ASSERT_LE(std::abs(distance()), kTolerance) << record << " at " << peak;
      EXPECT_TRUE(HasClass(beat, kNormalBeat)) << record << " at " << peak;
      ++beat;
      ++compared;
    }
    // Keeps the test from passing with hardly any comparison, for example when no mark belongs to
    // the record.
    EXPECT_GT(compared, 20) << record;
  }
}

}  // namespace
}  // namespace ecg
