#include "monitoring/p_waves/atrial_activity/lead_activity.h"

#include <cmath>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/current_beat.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window_samples.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

/// With its sign.
int SmallerFlank(const ListedWaves& waves, int wave) {
  const int top = waves.Level(waves.Peak(wave));
  const int first = top - waves.Level(waves.Onset(wave));
  const int second = top - waves.Level(waves.End(wave));
  return std::abs(second) < std::abs(first) ? second : first;
}

/// The highest maximum (direction 1) or the deepest minimum (-1) before the segment: the T wave. 0 = none.
int TWaveBeforeSegment(int lead, int direction) {
  const ListedWaves waves(lead);
  const auto height = [&](int wave) { return direction * waves.Level(waves.Peak(wave)); };
  int highest = 0;
  for (int wave = waves.Count() + 1; wave <= WaveCount[lead]; ++wave) {
    if (direction * waves.Polarity(wave) > 0 && (highest == 0 || height(wave) > height(highest))) highest = wave;
  }
  return highest;
}

}  // namespace

// ---- The yardstick

void LeadActivity::StartLeadWaveAnalysis() {
  const int first = MainWaveFirst[lead_];
  p_wave_.wave = first;
  p_wave_.MainAmplitude = first > 0 ? waves_.Size(first) : RoundHalfEven(0.6 * CurrentPReference().RefSwing[lead_]);
  previous_amplitude_ = p_wave_.MainAmplitude;

  if (first > 0 && LeadPCandidate[lead_] > 0) {
    p_wave_.slope = SlopePer5Ms(waves_.Size(first), waves_.Duration(first));
    p_wave_.polarity = waves_.Polarity(first);
    if (MainWaveLast[lead_] == 0) {
      MeasureSinglePWave();
    } else {
      MeasureTwoPartPWave(MainWaveLast[lead_]);
    }
  }
  previous_wave_ = p_wave_.wave;
  chain_wave_ = p_wave_.wave;
}

/// When the P wave runs on into the QRS, beyond the level where it began, only its first flank tells its size.
void LeadActivity::MeasureSinglePWave() {
  const int wave = p_wave_.wave;
  const auto above_onset = [&](int position) {
    return p_wave_.polarity * (waves_.Level(position) - waves_.Level(waves_.Onset(wave)));
  };
  if (CurrentComplex().Onset - waves_.End(wave) < Dur50 && above_onset(waves_.End(wave)) < -3) {
    p_wave_.MainAmplitude = above_onset(waves_.Peak(wave));
  }
}

/// From peak to peak, and with the direction of the larger part; an upright one is preferred.
void LeadActivity::MeasureTwoPartPWave(int second) {
  const int first = p_wave_.wave;
  const bool second_may_be_qrs = p_wave_.polarity > 0 && CurrentComplex().Onset - waves_.Peak(second) < Dur60;
  if (second_may_be_qrs) {
    p_wave_.MainAmplitude = waves_.Level(waves_.Peak(first)) - waves_.Level(waves_.Onset(first));
    return;
  }

  const int swing = waves_.Swing(waves_.Peak(first), waves_.Peak(second));
  if (swing <= p_wave_.MainAmplitude) return;
  p_wave_.MainAmplitude = swing;

  const int first_size = std::abs(SmallerFlank(waves_, first));
  const int second_flank = SmallerFlank(waves_, second);
  const bool second_prevails = second_flank > 0 ? 1.3 * second_flank > first_size : -second_flank > 1.3 * first_size;
  if (!second_prevails) return;
  p_wave_.wave = second;
  p_wave_.slope = SlopePer5Ms(swing, waves_.Duration(second));
  p_wave_.polarity = waves_.Polarity(second);
}

// ---- The summary

void LeadActivity::Summarize() {
  // A short interval has little room between T and P: there the atrial waves on ST and T count, too.
  if (CurrentRR() < Dur1000 && WaveCount[lead_] > waves_.Count() + 1) ranking_.Add(LargestWaveBeforeSegment());

  int amplitude = ranking_.Sum();
  if (amplitude > 0 && IsMereNoise(amplitude)) {
    Integer& preceding_noise = CurrentComplex().ComplexPrecedingNoise[lead_];
    preceding_noise = std::max<int>(preceding_noise, amplitude);
    AllWaveMaxAmplitude[lead_] = std::max<int>(AllWaveMaxAmplitude[lead_], ranking_.First());
    AllWaveAmplitudeSum[lead_] += amplitude;
    amplitude = 0;
  }
  StoreNoise();

  LeadNonPWaveAmplitude[lead_] = std::min(amplitude, std::max(30, 3 * LeadPAmplitude[lead_]));
  findings_.LeadAtrialInterval[lead_] = amplitude > 0 ? intervals_.Mean() : 0;
}

/// Of those that could be atrial waves; the others are counted as noise.
int LeadActivity::LargestWaveBeforeSegment() {
  const int t_top = TWaveBeforeSegment(lead_, 1);
  const int t_bottom = TWaveBeforeSegment(lead_, -1);
  int largest = 0;
  for (int wave = waves_.Count() + 1; wave <= WaveCount[lead_]; ++wave) {
    const bool is_st_dip = waves_.Amplitude(wave) <= 0 && waves_.Onset(wave) <= PreviousComplex().QrsEnd + Dur50;
    if (wave == t_top || wave == t_bottom || is_st_dip) continue;

    const int smaller_side = std::abs(SmallerFlank(waves_, wave));
    const int amplitude = std::min(waves_.Size(wave), smaller_side);
    if (IsNoiseBeforeSegment(waves_.Duration(wave), amplitude, smaller_side)) {
      LeadWindowAmplitudes(lead_, waves_.Onset(wave), waves_.End(wave), amplitude);
    } else {
      largest = std::max(largest, amplitude);
    }
  }
  return largest;
}

bool LeadActivity::IsNoiseBeforeSegment(int duration, int amplitude, int smaller_side) const {
  const bool shorter_than_p = duration <= Dur75 && duration < 0.65 * findings_.BestLeadPDuration;
  return IsSlight(duration, amplitude, smaller_side) || (amplitude <= 3 && ranking_.IsEmpty()) || shorter_than_p;
}

/// Atrial waves aren't believed when they are small beside the P wave or the noise, or when the baseline drifts.
bool LeadActivity::IsMereNoise(int amplitude) const {
  const auto drifts = [](float slope) { return std::abs(slope) > 0.3; };
  return 2 * amplitude < LeadPAmplitude[lead_] || 2 * amplitude < AllWaveAmplitudeSum[lead_] ||
         drifts(LeadOnsetSlope[lead_][kFromPreviousBeat]) || drifts(CommonOnsetSlope[lead_][kFromPreviousBeat]);
}

void LeadActivity::StoreNoise() const {
  BeatLeadActivitySum[CurrentBeat][lead_] = AllWaveAmplitudeSum[lead_];

  const int noise = AllWaveMaxAmplitude[lead_];
  Integer& largest = CurrentComplex().ComplexLargestDeflection[lead_];
  Integer& second = CurrentComplex().ComplexSecondDeflection[lead_];
  if (noise > largest) {
    second = largest;
    largest = noise;
  } else if (noise > second) {
    second = noise;
  }
}

}  // namespace ecg::atrial
