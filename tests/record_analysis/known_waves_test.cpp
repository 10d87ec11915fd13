// Whole records of drawn beats, whose waves begin and end at known samples.

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <numbers>
#include <vector>

#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/delineation_signal.h"
#include "record_analysis/record_analysis.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"
#include "support/pulses.h"

namespace ecg {
namespace {

// Samples count from the QRS onset; heights are in signal units.

/// A P or T wave: a half sine for each phase, of which there may be none.
struct RoundWave {
  int onset;
  int end;
  std::vector<int> heights;

  int PhaseLength() const { return (end - onset) / std::ssize(heights); }
  int Apex(int phase) const { return onset + phase * PhaseLength() + PhaseLength() / 2; }
};

/// Straight lines from the onset through the apexes to the end.
struct Qrs {
  std::vector<Corner> corners;
  /// The Landmark of each corner between the first and the last.
  std::vector<int> apexes;
};

constexpr int kQ = Landmark::kQApex;
constexpr int kR = Landmark::kRApex;
constexpr int kTrough = Landmark::kSApex;
constexpr int kSecondR = Landmark::kSecondRApex;
constexpr int kS = Landmark::kLastSApex;

struct Beat {
  const char* what;
  RoundWave p = {-42, -16, {15}};
  Qrs qrs = {{{0, 0}, {4, -15}, {11, 110}, {18, -30}, {23, 0}}, {kQ, kR, kS}};
  RoundWave t = {50, 98, {35}};
  int interval = 221;  // so that the cycles meet the blocks in every way
};

constexpr int kFirstOnset = 120;

void Draw(LeadSignal& signal, int qrs_onset, const RoundWave& wave) {
  int sample = qrs_onset + wave.onset;
  for (const int height : wave.heights) {
    for (int i = 0; i < wave.PhaseLength(); ++i) {
      signal[sample++] += std::lround(height * std::sin(std::numbers::pi * i / wave.PhaseLength()));
    }
  }
}

void AnalyzeRecordOf(const Beat& beat) {
  StartFlatRecord(3);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    for (int onset = kFirstOnset; onset + beat.t.end < RecordLength; onset += beat.interval) {
      std::vector<Corner> corners = beat.qrs.corners;
      for (Corner& corner : corners) corner.sample += onset;
      DrawLines(RecordSignal[lead], corners);
      Draw(RecordSignal[lead], onset, beat.p);
      Draw(RecordSignal[lead], onset, beat.t);
    }
  }
  WorkMode = kMonitoringMode;
  PatientAge = 50;
  AnalyzeRecord();
}

/// The samples of the bounds and apexes that a beat has, by Landmark.
std::map<int, int> DrawnLandmarks(const Beat& beat) {
  const RoundWave& p = beat.p;
  const Qrs& qrs = beat.qrs;
  const RoundWave& t = beat.t;
  std::map<int, int> drawn = {{Landmark::kQrsOnset, 0},
                              {Landmark::kJPoint, qrs.corners.back().sample},
                              {Landmark::kTOnset, t.onset},
                              {Landmark::kTApex, t.Apex(0)},
                              {Landmark::kTEnd, t.end}};
  for (std::size_t i = 0; i < qrs.apexes.size(); ++i) drawn[qrs.apexes[i]] = qrs.corners[i + 1].sample;
  if (t.heights.size() == 2) drawn[Landmark::kSecondTApex] = t.Apex(1);
  if (p.heights.empty()) return drawn;

  drawn[Landmark::kPOnset] = p.onset;
  if (p.heights.size() == 2) drawn[Landmark::kFirstPApex] = p.Apex(0);
  drawn[Landmark::kPApex] = p.Apex(std::ssize(p.heights) - 1);
  drawn[Landmark::kPEnd] = p.end;
  return drawn;
}

void ExpectLandmarks(const Beat& beat, int cycle) {
  const auto& found = CycleLandmarkTable[kLeadII][cycle];
  const int onset = kFirstOnset + (cycle - 1) * beat.interval;
  const std::map<int, int> drawn = DrawnLandmarks(beat);
  for (const auto& [landmark, sample] : drawn) {
    // Outside the QRS complex the landmarks lie on block means.
    const bool in_qrs = landmark >= Landmark::kQrsOnset && landmark <= Landmark::kJPoint;
    EXPECT_NEAR(found[landmark] - onset, sample, in_qrs ? 0 : kBlockLength + 1) << "landmark " << landmark;
  }
  for (const int apex : std::vector<int>{Landmark::kFirstPApex, Landmark::kPApex, kQ, kR, kTrough, kSecondR, kS,
                                         Landmark::kSecondTApex, Landmark::kUApex}) {
    EXPECT_EQ(found[apex] > 0, drawn.contains(apex)) << "landmark " << apex;
  }
}

TEST(KnownWaves, ComeBackAsLandmarks) {
  const Beat beats[] = {
      {.what = "upright P and T, qRs"},
      {.what = "inverted P", .p = {-42, -16, {-15}}},
      {.what = "biphasic P", .p = {-44, -14, {12, -12}}},
      {.what = "no P", .p = {}},
      {.what = "inverted T", .t = {50, 98, {-35}}},
      {.what = "T up, then down", .t = {44, 104, {25, -25}}},
      {.what = "T down, then up", .t = {44, 104, {-25, 25}}},
      {.what = "low T", .t = {50, 98, {8}}},
      {.what = "R alone", .qrs = {{{0, 0}, {10, 110}, {20, 0}}, {kR}}},
      {.what = "qR", .qrs = {{{0, 0}, {5, -25}, {13, 110}, {22, 0}}, {kQ, kR}}},
      {.what = "rS", .qrs = {{{0, 0}, {6, 30}, {14, -110}, {23, 0}}, {kR, kS}}},
      {.what = "QS", .qrs = {{{0, 0}, {11, -110}, {23, 0}}, {kS}}},
      {.what = "rSR'", .qrs = {{{0, 0}, {6, 40}, {13, -40}, {22, 90}, {32, 0}}, {kR, kTrough, kSecondR}}},
      {.what = "notched R", .qrs = {{{0, 0}, {10, 100}, {15, 65}, {21, 95}, {32, 0}}, {kR, kTrough, kSecondR}}},
      {.what = "40 a minute", .p = {-48, -20, {15}}, .t = {64, 120, {35}}, .interval = 375},
      {.what = "130 a minute", .p = {-32, -10, {15}}, .t = {36, 72, {35}}, .interval = 115},
  };
  for (const Beat& beat : beats) {
    AnalyzeRecordOf(beat);
    ASSERT_EQ(AbortFlag, 0) << beat.what;
    ASSERT_GE(Cikl[1], 6) << beat.what;
    for (int cycle = 2; cycle < Cikl[1]; ++cycle) {  // those with both neighbours
      SCOPED_TRACE(testing::Message() << beat.what << ", cycle " << cycle);
      EXPECT_EQ(CycleRejected[kLeadII][cycle], kCycleAccepted);
      ExpectLandmarks(beat, cycle);
    }
  }
}

}  // namespace
}  // namespace ecg
