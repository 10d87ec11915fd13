#include <cmath>

#include "monitoring/complex_window.h"
#include "monitoring/current_beat.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/atrial_activity/lead_activity.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {

void LeadActivity::ExamineWaves() {
  for (int wave = 1; wave <= waves_.Count();) {
    if (!IsWorthTesting(wave)) {
      ++wave;
      continue;
    }
    test_ = SingleWave(waves_, wave);
    if (waves_.Polarity(wave) == p_wave_.polarity) FormComposite(waves_, test_);
    MeasureTestWave(waves_, test_, p_wave_);
    Examine();
    wave = NextWave();
  }
}

bool LeadActivity::IsWorthTesting(int wave) const {
  if (wave == MainWaveFirst[lead_] || wave == MainWaveLast[lead_]) return false;
  return waves_.Polarity(wave) == p_wave_.polarity || IsOppositeWaveOfInterest(wave);
}

/// Most waves of the other polarity are just the hollows between the waves that count. One is a wave of its own when it
/// stands apart, on a level baseline.
bool LeadActivity::IsOppositeWaveOfInterest(int wave) const {
  const int onset = waves_.Onset(wave);
  const float drift = std::abs(static_cast<float>(CommonOnsetSlope[lead_][kFromPreviousBeat])) * RateFactor;
  if (onset <= SegmentOrigin + Dur20 || drift >= 0.25F) return false;

  const int rr = CurrentRR();
  const int before_p = LeadPOnset() - onset;
  const bool in_pause = rr > 1.5 * ReferenceRR || rr > Dur1500;
  if (in_pause && (before_p > 0.8 * ReferenceRR || before_p > Dur750)) return true;

  if (LeadPRefMatch[lead_] > 0) return false;
  if (chain_wave_ == 0) return true;
  const int chain_peak = waves_.Peak(chain_wave_);
  const int distance = chain_peak - waves_.Peak(wave);
  const bool long_and_large = chain_peak - onset > Dur150 && waves_.Size(wave) > 0.7 * waves_.Size(chain_wave_);
  return distance > Dur125 || (distance > Dur75 && long_and_large);
}

void LeadActivity::Examine() {
  const WaveVerdict verdict = Screen();
  if (verdict == WaveVerdict::kAtrial) return QualifiesAsExtraCandidate() ? OfferCandidate() : RankWave();

  const bool is_noise = verdict == WaveVerdict::kNoise || verdict == WaveVerdict::kRememberedNoise;
  if (is_noise && waves_.Polarity(test_.wave) == p_wave_.polarity) CountAsNoise();
  if (verdict >= WaveVerdict::kRemembered) RememberWave();
}

void LeadActivity::CountAsNoise() const { LeadWindowAmplitudes(lead_, test_.start, test_.end, test_.amplitude); }

/// Waves of flutter or fibrillation come in numbers. One that stands alone is only remembered: a U wave, a wave out of
/// all proportion, or the first one when it lies far from the QRS.
void LeadActivity::RankWave() {
  const FormRecord& form = FormTable[CurrentForm];
  const int amplitude = test_.amplitude;
  const int peak = waves_.Peak(test_.wave);
  const int before_qrs = CurrentComplex().Onset - peak;

  const bool like_u =
      amplitude < 2 * form.SetA[lead_][kUElement] && peak <= SegmentOrigin + form.SetC[lead_][kUElement];
  const bool oversized = amplitude > 3 * std::max({p_wave_.MainAmplitude, previous_amplitude_, ranking_.First()});
  if (like_u && IsFarFromPreviousWave(Dur250)) return RememberWave();
  if (oversized && (IsFarFromPreviousWave(Dur450) || before_qrs > Dur500)) return RememberWave();
  if (before_qrs > Dur750 && ranking_.IsEmpty()) return RememberWave();
  if (IsLoneWaveBehindT()) return;

  ranking_.Add(amplitude);
  if (p_wave_.polarity > 0 && chain_wave_ > 0) {
    intervals_.Add(std::abs(peak - waves_.Peak(chain_wave_)));
    chain_wave_ = test_.wave;
  }
  RememberWave();
}

/// A wave right behind T needs upright waves of some size between itself and a distant P wave.
bool LeadActivity::IsLoneWaveBehindT() const {
  const int p_onset = LeadPOnset();
  if (p_wave_.polarity <= 0 || test_.start >= SegmentOrigin + Dur90 || p_onset - test_.start <= Dur250) return false;
  int support = 0;
  for (int wave = MainWaveFirst[lead_] + 1; wave < test_.wave; ++wave) {
    const bool lies_between = waves_.Peak(wave) > test_.end && waves_.Peak(wave) < p_onset;
    if (lies_between && waves_.Polarity(wave) > 0) support += waves_.Amplitude(wave);
  }
  return support < 0.45 * test_.amplitude;
}

void LeadActivity::RememberWave() {
  previous_wave_ = test_.wave;
  previous_amplitude_ = test_.amplitude;
}

/// The first one before all that the test wave has taken in.
int LeadActivity::NextWave() const {
  int wave = test_.wave;
  while (wave < waves_.Count() && waves_.Onset(wave) > test_.start) ++wave;
  return wave + 1;
}

/// That of the QRS when the lead has no P wave.
int LeadActivity::LeadPOnset() const { return CurrentComplex().Onset - LeadPQ[lead_]; }

bool LeadActivity::IsFarFromPreviousWave(int distance) const {
  return previous_wave_ == 0 || waves_.Peak(previous_wave_) - waves_.Peak(test_.wave) > distance;
}

}  // namespace ecg::atrial
