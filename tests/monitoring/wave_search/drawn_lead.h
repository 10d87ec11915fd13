#pragma once

#include <cstddef>
#include <vector>

#include "monitoring/forms/form_table.h"
#include "monitoring/wave_search/search_phases.h"
#include "recording/patient_info.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "support/pulses.h"

namespace ecg::wave_search {

inline constexpr int kDrawnLead = 2;

/// A patient at 75 beats a minute whose complexes are 100 ms wide and swing by 1.3 mV. The lead shows straight lines
/// between the corners, and keeps the levels of the outer ones for two seconds.
inline void StartDrawnLead(std::vector<Corner> corners, bool has_250_hz = true) {
  ResetRecordedData();
  Recorder250Hz = has_250_hz;
  PacientInfo.LeadsCount = 12;
  SetupAnalysisConstants();
  ReferenceRR = 200;
  TrackedQt = 100;
  FormTable[kMainForm].Measures[kQrsMeasure] = 25;
  FormTable[kMainForm].SetA[kDrawnLead][kSwingElement] = 130;
  FormTable[kMainForm].SetA[kDrawnLead][kTopElement] = 100;

  corners.insert(corners.begin(), {corners.front().sample - 500, corners.front().value});
  corners.push_back({corners.back().sample + 500, corners.back().value});
  for (std::size_t k = 1; k < corners.size(); ++k) {
    const auto [from, start] = corners[k - 1];
    const auto [to, end] = corners[k];
    for (int i = from; i <= to; ++i) {
      PortionSignalWindow[kDrawnLead][i] = start + (end - start) * (i - from) / (to - from);
    }
  }
  ReceivedSignalWindow[kDrawnLead] = PortionSignalWindow[kDrawnLead];
}

/// Onset, Q, R, S, second R, second S and end.
using QrsPoints = std::vector<int>;
inline constexpr int kNone = kNoPosition;

/// A search whose walks have found these points, with the first pair as the main one, and no flaw so far. Its left
/// limit is position 0.
inline WaveSearch SearchWith(const QrsPoints& points) {
  WaveSearch search(kDrawnLead, 0, 0, {});
  search.Onset = search.LeftPos = points[0];
  search.Q = points[1];
  search.R = search.Top = search.FirstSwingPeak = search.LargestSwingPeak = points[2];
  search.S = search.Bottom = search.FirstSwingTrough = search.LargestSwingTrough = points[3];
  search.SecondR = points[4];
  search.SecondS = points[5];
  search.RightPos = points[6];
  search.MainSwing = search.Fall(search.Top, search.Bottom);
  search.MeasureQrsAmplitudes();
  SearchBegin = search.Top;
  SearchEnd = search.Bottom;
  WaveSearchResult.Grade = kCleanLead;
  return search;
}

inline QrsPoints PointsOf(const WaveSearchState& qrs) {
  return {qrs.Onset, qrs.Q, qrs.R, qrs.S, qrs.SecondR, qrs.SecondS, qrs.RightPos};
}

}  // namespace ecg::wave_search
