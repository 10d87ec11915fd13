#pragma once

#include <cstddef>
#include <vector>

#include "monitoring/p_waves/lead_search/lead_search.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/patient_info.h"
#include "support/pulses.h"

namespace ecg::atrial::lead_search {

inline constexpr int kLead = 2;
inline constexpr int kQrsOnset = 200;

/// 75 beats a minute with a usual PQ of 160 ms: the previous QRS begins at 0, its T wave ends at 100. The lead shows
/// straight lines between the corners, and keeps the levels of the outer ones.
inline SearchedLead DrawSegment(std::vector<Corner> corners = {{0, 0}}, bool has_250_hz = true) {
  ResetRecordedData();
  Recorder250Hz = has_250_hz;
  PacientInfo.LeadsCount = 12;
  SetupAnalysisConstants();
  ReferenceRR = CurrentComplex().RR = kQrsOnset;
  PreviousComplex().Onset = 0;
  PreviousComplex().QrsEnd = 25;
  CurrentComplex().Onset = kQrsOnset;
  SegmentStart = SegmentOrigin = 100;
  SegmentEnd = kQrsOnset - 2;
  MaxReferencePQ = PReferenceTable[kSinusP].RefPQ = 40;
  PReferenceTable[kSinusP].RefPDuration = 24;

  corners.insert(corners.begin(), {-50, corners.front().value});
  corners.push_back({kQrsOnset + 50, corners.back().value});
  for (std::size_t k = 1; k < corners.size(); ++k) {
    const auto [from, start] = corners[k - 1];
    const auto [to, end] = corners[k];
    for (int i = from; i <= to; ++i) PortionSignalWindow[kLead][i] = start + (end - start) * (i - from) / (to - from);
  }
  return SearchedLead(kLead);
}

struct ListedWave {
  int onset;
  int peak;
  int end;
  int amplitude;
};

/// Draws triangles, the latest one first, and lists them as the measured waves of the segment.
inline SearchedLead DrawListedWaves(const std::vector<ListedWave>& waves) {
  std::vector<Corner> corners{{0, 0}};
  for (const ListedWave& wave : waves) {
    if (corners.size() > 1 && corners[1].sample == wave.end) corners.erase(corners.begin() + 1);
    corners.insert(corners.begin() + 1, {{wave.onset, 0}, {wave.peak, wave.amplitude}, {wave.end, 0}});
  }
  const SearchedLead searched = DrawSegment(corners);
  for (const ListedWave& wave : waves) {
    LeadWave& listed = searched.waves[++searched.wave_count];
    listed.WavePolarity = wave.amplitude < 0 ? -1 : 1;
    listed.WaveOnset = wave.onset;
    listed.WavePeak = wave.peak;
    listed.WaveEnd = wave.end;
    listed.WaveAmplitude = wave.amplitude;
    listed.WaveOnsetDistance = kQrsOnset - wave.onset;
  }
  searched.segment_wave_count = searched.wave_count;
  LeadPValid[kLead] = 1;
  return searched;
}

}  // namespace ecg::atrial::lead_search
