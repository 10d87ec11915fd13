#include "monitoring/p_waves/lead_search/lead_search.h"
#include "monitoring/p_waves/lead_search/preceding_wave.h"

namespace ecg::atrial::lead_search {
namespace {

bool LiesInSegment(const FoundWave& wave, bool segment_is_empty) {
  if (wave.peak > SegmentStart + Dur20 && wave.onset >= SegmentStart - 2) return true;
  if (wave.peak <= SegmentStart) return false;
  // A wave that begins in the end of the T wave will do when there is no other, or when a pause lets expect it.
  if (segment_is_empty && wave.onset > SegmentStart - Dur25) return true;
  return CurrentComplex().RR > Dur1500 && ExpectedPPosition > SegmentStart && wave.peak > ExpectedPPosition - Dur120;
}

/// Where the first flank of a wave stops leading away from its peak.
int StartOfFlank(const SearchedLead& searched, const FoundWave& wave) {
  int position = wave.onset;
  while (position - searched.previous_qrs_end > 5 &&
         wave.polarity * (searched.signal[position] - searched.signal[position - 1]) > 0) {
    --position;
  }
  return position;
}

void ListWaves(const SearchedLead& searched, int margin) {
  searched.wave_count = 0;
  WaveScan scan{.ScanPosition = SegmentEnd - 2, .ScanLimit = SegmentEnd, .ExtremumMargin = margin};
  while (searched.wave_count < kMaxLeadWaves) {
    const std::optional<FoundWave> found = FindPrecedingWave(searched, scan);
    if (!found) return;

    LeadWave& wave = searched.waves[++searched.wave_count];
    wave.WavePolarity = found->polarity;
    wave.WaveOnset = found->onset;
    wave.WavePeak = found->peak;
    wave.WaveEnd = found->end;
    if (LiesInSegment(*found, searched.segment_wave_count == 0)) ++searched.segment_wave_count;

    scan.ScanPosition = StartOfFlank(searched, *found);
    scan.ScanLimit = found->peak;
  }
}

}  // namespace

void CollectWaves(const SearchedLead& searched) {
  // Peaks of a single unit are noise, unless the segment has nothing better.
  ListWaves(searched, 2);
  if (searched.segment_wave_count == 0) ListWaves(searched, 1);
}

}  // namespace ecg::atrial::lead_search
