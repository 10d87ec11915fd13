/*
 * Finds a train of separate, equally sharp waves of one direction in a lead and returns their
 * common height and spacing. One pass lists the spots whose two flanks stand out from the noise
 * and that have a foot on either side. The dominant spacing, width and heights are settled from
 * that list, then waves unlike them are erased. What remains must be numerous enough and keep the
 * beat in enough intervals between R peaks. WaveLength is set while listing and isn't renewed
 * after the erasing.
 */
#include "record_analysis/atrial_waves/polar_waves.h"

#include <cstdlib>

#include "record_analysis/atrial_waves/dominant_wave.h"
#include "record_analysis/atrial_waves/qrs_blanking.h"
#include "record_analysis/atrial_waves/wave_foot.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/tp_waves.h"

// These waves don't touch each other, so two measures mean something else here: WaveLength is the spacing from the apex
// before, FallTime the width from foot to foot.

namespace ecg::atrial_waves {
namespace {

constexpr Bounds kSpacing{50, 120};
/// From this height on a wave is no atrial one.
constexpr int kTooTall = 40;

// Each flank must clear its own minimum, and the sum asks for 2 more than both minimums together.
// With noise 2, a rise of 7 and a fall of 8 fail, 7 and 9 pass. `sample` must stay at least 5
// samples away from the ends of the record.
bool StandsOut(const LeadSignal& work, int sample, int polarity, int noise) {
  if (IsBlanked(work[sample - 5]) || IsBlanked(work[sample]) || IsBlanked(work[sample + 5])) return false;
  const int rise = polarity * (work[sample] - work[sample - 5]);
  const int fall = polarity * (work[sample] - work[sample + 5]);
  return rise >= 2 * noise + 3 && fall >= 2 * noise + 3 && rise + fall >= 4 * noise + 8;
}

int ApexNear(const LeadSignal& work, int sample, int polarity) {
  int apex = sample;
  for (int i = sample - 4; i <= sample + 4; ++i) {
    if (!IsBlanked(work[i]) && polarity * (work[i] - work[apex]) > 0) apex = i;
  }
  return apex;
}

AtrialWaveList ListPolarWaves(const LeadSignal& work, int polarity, int noise) {
  AtrialWaveList waves;
  for (int sample = 30; sample < RecordLength - 30 && std::ssize(waves) < kMaxWaves;) {
    if (!StandsOut(work, sample, polarity, noise)) {
      ++sample;
      continue;
    }
    const int apex = ApexNear(work, sample, polarity);
    const int onset = FindWaveFoot(work, apex, polarity, -1);
    const int end = FindWaveFoot(work, apex, polarity, 1);
    // Both ways lead forward: the apex lies at most 4 samples before `sample`, so even apex + 6 is
    // beyond it. Going on behind the foot keeps a wave from being listed twice.
    sample = end > 0 ? end + 5 : apex + 6;
    if (onset <= 2 || end == 0) continue;  // the first two samples of the record are no foot

    // The polarity turns the amplitudes of downward waves positive. A wave dropped as too tall is
    // no predecessor, so the next spacing runs from the last wave kept.
    const Wave wave{.PeakPosition = apex,
                    .PeakValue = work[apex],
                    .WaveLength = waves.empty() ? 0 : apex - waves.back().PeakPosition,
                    .RiseAmplitude = polarity * (work[apex] - work[onset]),
                    .FallAmplitude = polarity * (work[apex] - work[end]),
                    .FallTime = end - onset};
    if (wave.RiseAmplitude < kTooTall && wave.FallAmplitude < kTooTall) waves.push_back(wave);
  }
  return waves;
}

int RPeakOrSubstitute(int pass, int cycle, int lead) {
  const int shown_by = LeadWithRPeak(pass, cycle, lead);
  return shown_by > 0 ? QrsPointTable[kRPeak][shown_by][cycle] : 0;
}

/// The waves between two R peaks that keep the beat. The first may have lost one or two predecessors in the QRS.
int CountWavesOnBeat(const AtrialWaveList& waves, int from, int to, int spacing) {
  int count = 0;
  for (const Wave& wave : waves) {
    if (wave.PeakPosition <= from || wave.PeakPosition >= to) continue;
    const auto off_beat = [&](int periods) { return std::abs(wave.WaveLength - periods * spacing); };
    // With a spacing of 80, 65 to 95 is on the beat. Until one wave has counted, 131 to 189 and
    // 211 to 269 are accepted as well.
    count += off_beat(1) <= 15 || (count == 0 && (off_beat(2) <= 29 || off_beat(3) <= 29));
  }
  return count;
}

int CountCoveredIntervals(int pass, int lead, const AtrialWaveList& waves, int spacing) {
  int covered = 0;
  for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
    const int from = RPeakOrSubstitute(pass, cycle, lead);
    const int to = RPeakOrSubstitute(pass, cycle + 1, lead);
    covered += from > 0 && to > 0 && CountWavesOnBeat(waves, from, to, spacing) > 2 * RecordTenSecondUnits;
  }
  return covered;
}

}  // namespace

std::optional<WaveTrain> AnalyzeLeadPolarWaves(int pass, int lead, const LeadSignal& work, int polarity) {
  AtrialWaveList waves = ListPolarWaves(work, polarity, AtrialActivityLevel[lead]);
  const int found = static_cast<int>(waves.size());
  if (found < 1.5 * Cikl[pass] && found <= 15) return std::nullopt;

  const int spacing = FindDominantWave(waves, &Wave::WaveLength, {5, 10}, kSpacing);
  const int width = FindDominantWave(waves, &Wave::FallTime, {5, 10}, kSpacing, spacing);
  const int rise = FindDominantWave(waves, &Wave::RiseAmplitude, {2, 15}, kSpacing, spacing);
  const int fall = FindDominantWave(waves, &Wave::FallAmplitude, {2, 15}, kSpacing, spacing);
  if (spacing == 0 || width == 0 || rise == 0 || fall == 0) return std::nullopt;

  std::erase_if(waves, [&](const Wave& wave) {
    const bool same_height =
        IsNearAmplitude(wave.RiseAmplitude, rise, 10) && IsNearAmplitude(wave.FallAmplitude, fall, 10);
    return !same_height || wave.FallTime <= 0 || std::abs(wave.FallTime - width) >= 8;
  });
  const int alike = static_cast<int>(waves.size());
  // With 10 cycles and RecordTenSecondUnits 1, 15 waves must be left, although 1.25 * 10 alone
  // would ask for only 13.
  if (alike <= 1.25 * Cikl[pass] || alike < 15 * RecordTenSecondUnits) return std::nullopt;
  if (CountCoveredIntervals(pass, lead, waves, spacing) <= RecordTenSecondUnits) return std::nullopt;
  return WaveTrain{rise, spacing};
}

}  // namespace ecg::atrial_waves
