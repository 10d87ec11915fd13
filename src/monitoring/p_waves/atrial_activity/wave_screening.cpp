#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/atrial_activity/lead_activity.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {

// The rules that tell an atrial wave from noise and from the remains of the previous beat. The first that applies
// decides.

WaveVerdict LeadActivity::Screen() {
  const int peak = waves_.Peak(test_.wave);
  if (peak <= SegmentOrigin) return WaveVerdict::kIgnored;
  if (IsStep() && !IsExpectedInPause()) {
    return peak <= SegmentOrigin + Dur100 ? WaveVerdict::kIgnored : WaveVerdict::kNoise;
  }
  if (IsBlockedPInPause()) return WaveVerdict::kAtrial;
  if (IsTooShortOrSmall()) return WaveVerdict::kNoise;
  return ScreenBySizeAndPlace();
}

WaveVerdict LeadActivity::ScreenBySizeAndPlace() {
  const int amplitude = test_.amplitude;
  if (IsUnlikeMatchingP()) return WaveVerdict::kRememberedNoise;
  if (IsOscillation()) return WaveVerdict::kNoise;

  if (amplitude > 65) return WaveVerdict::kRememberedNoise;
  if (amplitude > 30 && amplitude > 2.5 * p_wave_.MainAmplitude) {
    return HasEarlierWaveOfItsSize() ? WaveVerdict::kRemembered : WaveVerdict::kRememberedNoise;
  }

  if (IsLongOrFlat()) {
    if (waves_.Onset(test_.wave) < SegmentOrigin + Dur50) return WaveVerdict::kIgnored;
    if (test_.Duration() > Dur275 || test_.slope <= 0.14) return WaveVerdict::kRememberedNoise;
  }
  if (IsLongerThanMatchingP()) return WaveVerdict::kRememberedNoise;
  if (IsEndOfT() || IsUWave() || IsDipBehindT() || IsNotchOfPreviousWave()) return WaveVerdict::kIgnored;

  // The atria don't beat twice within 75 ms: the smaller of two such waves is noise.
  if (HasTwinJustBehind()) {
    const int twin = test_.wave - 2;
    if (waves_.Size(twin) > amplitude) {
      CountAsNoise();
      return WaveVerdict::kRemembered;
    }
    LeadWindowAmplitudes(lead_, waves_.Onset(twin), waves_.End(twin), waves_.Size(twin));
  }
  return WaveVerdict::kAtrial;
}

// ---- Steps of the baseline

/// The signal doesn't come back. Right behind the T wave that is to be expected of any wave.
bool LeadActivity::IsStep() const {
  const int chord = test_.chord;
  const int side = test_.smaller_side;
  if (test_.start <= SegmentOrigin + Dur25) return false;
  return side < 0.3 * chord || (chord >= 15 && side < chord) || (chord > 20 && chord > 0.55 * side);
}

/// A wave of the size of the P wave, at about the time when the atria are due.
bool LeadActivity::IsExpectedInPause() const {
  const int amplitude = test_.amplitude;
  const int onset_delay = waves_.Onset(test_.wave) - ExpectedPPosition;
  const int peak_delay = waves_.Peak(test_.wave) - ExpectedPPosition;
  const bool on_time = std::abs(onset_delay) < Dur125 || (peak_delay > -Dur100 && peak_delay < Dur175);
  const int larger_p = std::max<int>(p_wave_.MainAmplitude, CurrentPReference().RefPositive[lead_]);
  const bool size_of_p = amplitude < 1.8 * larger_p && 1.8 * amplitude > p_wave_.MainAmplitude;
  return on_time && size_of_p && CurrentRR() > Dur1250;
}

// ---- Pauses

/// In a pause, a wave that stands out from all others, long before the P wave and like it, needs no further test.
bool LeadActivity::IsBlockedPInPause() const {
  const int rr = CurrentRR();
  const int before_p = LeadPOnset() - waves_.Onset(test_.wave);
  const bool in_pause = (rr > 1.5 * ReferenceRR && rr > Dur1250) || rr > Dur1500;
  const bool long_before_p = before_p > 0.8 * ReferenceRR || before_p > Dur400;
  if (!in_pause || !long_before_p || !IsClearOfT()) return false;

  const int amplitude = test_.amplitude;
  const bool stands_out = amplitude > MeanWaveAmplitude[lead_] + 2 && amplitude > AllWaveMaxAmplitude[lead_] + 2 &&
                          amplitude > 0.2 * AllWaveAmplitudeSum[lead_] &&
                          amplitude > ranking_.First() + ranking_.Second();
  const bool far_too_large = amplitude >= 2.2 * p_wave_.MainAmplitude && amplitude >= 25;
  if (!stands_out || IsFarTooSmall() || far_too_large || test_.slope <= 0.2 || test_.slope >= 1.4) return false;
  return HasSlopeOfP() || test_.slope > 0.35 || MayHaveTwoParts();
}

/// The earlier it begins, the more has to speak against its being a part of the T wave.
bool LeadActivity::IsClearOfT() const {
  const int onset = waves_.Onset(test_.wave);
  if (onset > SegmentOrigin + Dur50) return true;
  if (onset <= SegmentOrigin - Dur100) return false;
  const bool marked = 2 * test_.amplitude > p_wave_.MainAmplitude && test_.slope > 0.35;
  const bool expected = IsPosition(ExpectedPPosition) && onset > ExpectedPPosition - Dur75;
  return (onset > SegmentOrigin - Dur20 && marked) || expected || (test_.slope > 0.4 && test_.slope < 0.9);
}

/// For a blocked P wave. One of the other polarity comes from elsewhere in the atria and may be smaller.
bool LeadActivity::IsFarTooSmall() const {
  return test_.amplitude <= 0.4 * p_wave_.MainAmplitude &&
         (test_.amplitude <= 4 || waves_.Polarity(test_.wave) == p_wave_.polarity);
}

bool LeadActivity::HasSlopeOfP() const {
  return test_.slope > 0.5 * p_wave_.slope && test_.slope < 1.8 * p_wave_.slope;
}

/// Then its slope says little. Dur20 serves as a number of votes: 5 as in IsUsuallyNotched, 4 at 200 Hz.
bool LeadActivity::MayHaveTwoParts() const {
  return CurrentPReference().RefNotchVotes[lead_] >= Dur20 || test_.merge != MergeCode::kAlone;
}

// ---- Short and small waves

/// A spike, a ripple, or a wave that is nothing beside the P wave.
bool LeadActivity::IsSlight(int duration, int amplitude, int smaller_side) const {
  const int p_amplitude = p_wave_.MainAmplitude;
  const bool spike = duration <= Dur30 || (duration <= Dur40 && amplitude > 10);
  const bool ripple = amplitude <= 1 || (smaller_side <= 1 && duration <= Dur60);
  const bool small = 4 * amplitude <= p_amplitude || (amplitude <= 2 && 2 * amplitude <= p_amplitude);
  const bool fraction_of_p = duration < 0.4 * BeatPQ[CurrentBeat] && 2 * duration < LeadPDuration[lead_];
  const bool short_and_small = (duration <= Dur60 && amplitude <= 0.35 * p_amplitude) ||
                               (duration <= Dur75 && amplitude < 0.35 * p_amplitude && fraction_of_p);
  return spike || ripple || small || short_and_small;
}

bool LeadActivity::IsTooShortOrSmall() const {
  const int duration = test_.Duration();
  const int amplitude = test_.amplitude;
  const int p_amplitude = p_wave_.MainAmplitude;
  if (IsSlight(duration, amplitude, test_.smaller_side)) return true;

  const int first = MainWaveFirst[lead_];
  const int best_duration = findings_.BestLeadPDuration;
  const bool small_and_alone = amplitude <= 3 && amplitude < 0.4 * p_amplitude && ranking_.IsEmpty();
  const bool half_of_beat_p = duration <= Dur60 && duration < 0.4 * BeatPQ[CurrentBeat] &&
                              2 * duration < BeatPDuration[CurrentBeat] &&
                              2 * duration < CurrentPReference().RefPDuration;
  const bool at_foot_of_p = duration <= Dur75 && amplitude < 0.35 * p_amplitude && first > 0 &&
                            std::abs(waves_.Peak(first) - test_.peak) <= Dur75;
  const bool shorter_than_best_p =
      duration < 0.65 * best_duration && (duration <= Dur75 || amplitude < 0.8 * p_amplitude);
  return small_and_alone || half_of_beat_p || at_foot_of_p || shorter_than_best_p;
}

// ---- Waves unlike the P wave

/// A lead that shows its usual P wave doesn't show fibrillation: there a wave has to resemble the P wave.
bool LeadActivity::IsUnlikeMatchingP() const {
  if (LeadPRefMatch[lead_] <= 0) return false;
  const PReference& type = CurrentPReference();
  const bool shorter_and_smaller = test_.Duration() < type.RefPDuration - Dur40 &&
                                   1.5 * test_.amplitude < std::min<int>(p_wave_.MainAmplitude, type.RefSwing[lead_]);
  const bool steeper = test_.slope > 2 * p_wave_.slope && test_.slope > 1.7;
  const bool flatter = 2 * test_.slope < p_wave_.slope && test_.slope < 0.2;
  const bool lower = test_.smaller_side < 0.6 * p_wave_.MainAmplitude && test_.merge == MergeCode::kAlone;
  return shorter_and_smaller || steeper || flatter || lower;
}

bool LeadActivity::IsLongerThanMatchingP() const {
  const int longer_p = std::max<int>(CurrentPReference().RefPDuration, LeadPDuration[lead_]);
  if (LeadPRefMatch[lead_] <= 0 || test_.Duration() <= longer_p + Dur50) return false;
  return test_.slope < 0.5 * p_wave_.slope || test_.smaller_side < 0.4 * p_wave_.MainAmplitude || ExceedsP(1.5);
}

/// Steep waves at ten or more a second come from muscles or from the mains.
bool LeadActivity::IsOscillation() const {
  const auto is_close = [&](int other) {
    return waves_.InSegment(other) && std::abs(waves_.Peak(test_.wave) - waves_.Peak(other)) <= Dur100;
  };
  return test_.slope > 1.0 && test_.Duration() < Dur100 && (is_close(test_.wave - 2) || is_close(test_.wave + 2));
}

bool LeadActivity::HasEarlierWaveOfItsSize() const {
  for (int wave = test_.wave + 1; wave <= waves_.Count(); ++wave) {
    if (waves_.Polarity(wave) == waves_.Polarity(test_.wave) && 2 * waves_.Size(wave) > test_.amplitude) return true;
  }
  return false;
}

bool LeadActivity::IsLongOrFlat() const {
  const int duration = test_.Duration();
  const bool p_is_smooth = CurrentPReference().RefNotchVotes[lead_] == 0 && LeadPComposite[lead_] == 0;
  const bool far_longer_than_p = duration > Dur200 && duration > LeadPDuration[lead_] + Dur60;
  const bool flat = test_.slope <= 0.14 && p_is_smooth;
  return far_longer_than_p || flat || (duration > Dur100 + Dur80 && ExceedsP(1.6));
}

/// Both this beat's P wave and the usual one.
bool LeadActivity::ExceedsP(double factor) const {
  return test_.amplitude > factor * std::max<int>(p_wave_.MainAmplitude, CurrentPReference().RefSwing[lead_]);
}

// ---- Remains of the previous beat

bool LeadActivity::IsSmallBesideT() const {
  const LeadElements& previous = PreviousComplex().SetA[lead_];
  return 2 * test_.amplitude < std::max(std::abs(previous[kFirstTElement]), std::abs(previous[kSecondTElement]));
}

/// An upright wave right behind T is its tail, unless it is brisk, stands out from the noise and is no longer than P.
bool LeadActivity::IsEndOfT() const {
  if (waves_.Polarity(test_.wave) <= 0 || test_.start >= SegmentOrigin + Dur90) return false;
  const int amplitude = test_.amplitude;
  const float slope = test_.slope;
  const bool smaller_than_p = amplitude < 0.7 * p_wave_.MainAmplitude;
  const bool slower_than_p = slope < 0.4 && slope < 0.8 * p_wave_.slope;

  const bool flat = slope < 0.3 || slope < 0.5 * p_wave_.slope;
  const bool gentle_and_small = slope < 0.5 && (amplitude < 8 || (slope < 0.7 * p_wave_.slope && smaller_than_p));
  const bool within_noise = amplitude < MeanWaveAmplitude[lead_] + 4 || amplitude < AllWaveMaxAmplitude[lead_] + 4 ||
                            2 * amplitude < ranking_.First() + ranking_.Second() + AllWaveAmplitudeSum[lead_];
  const bool drawn_out = test_.Duration() > Dur150 && slower_than_p && smaller_than_p;
  const bool longer_than_p =
      test_.Duration() > LeadPDuration[lead_] + Dur60 && IsSmallBesideT() && (ExceedsP(1.6) || slower_than_p);
  return flat || gentle_and_small || within_noise || drawn_out || longer_than_p;
}

/// It has place and size of the patient's U wave, and is not as marked as a P wave on top of that would be.
bool LeadActivity::IsUWave() const {
  const int u_amplitude = FormTable[CurrentForm].SetA[lead_][kUElement];
  const int u_length = FormTable[CurrentForm].SetC[lead_][kUElement];
  const int amplitude = test_.amplitude;
  const bool place_of_u = test_.peak < SegmentOrigin + 0.65 * u_length && test_.end < SegmentOrigin + u_length + Dur40;
  const bool size_of_u = amplitude <= 2 * u_amplitude && IsSmallBesideT();
  if (waves_.Polarity(test_.wave) <= 0 || !place_of_u || !size_of_u) return false;

  const bool gentle = SteepnessOf(waves_, test_) < 5 || (test_.slope < 0.7 * p_wave_.slope && test_.slope < 0.45);
  const bool lopsided = test_.chord >= 2 * test_.smaller_side && amplitude <= u_amplitude;
  return 1.5 * amplitude < p_wave_.MainAmplitude || gentle || lopsided;
}

/// A gentle hollow that no atrial wave follows soon.
bool LeadActivity::IsDipBehindT() const {
  const bool alone = chain_wave_ == 0 || waves_.Peak(chain_wave_) - waves_.Peak(test_.wave) > Dur400;
  return waves_.Polarity(test_.wave) < 0 && test_.start < SegmentOrigin + Dur90 && test_.slope < 0.5 && alone;
}

// ---- Waves close together

/// The lead's P wave usually has two humps, and this time only one was taken for it.
bool LeadActivity::IsNotchOfPreviousWave() const {
  const bool misses_a_hump = LeadPComposite[lead_] == 0 && IsUsuallyNotched(lead_);
  return misses_a_hump && previous_wave_ > 0 && std::abs(waves_.Peak(test_.wave) - waves_.Peak(previous_wave_)) < Dur50;
}

bool LeadActivity::HasTwinJustBehind() const {
  const int twin = test_.wave - 2;
  const bool joined = test_.merge == MergeCode::kLaterHump || test_.merge == MergeCode::kLaterFarHump;
  return twin >= 1 && !joined && waves_.Polarity(twin) == waves_.Polarity(test_.wave) &&
         waves_.Peak(twin) - waves_.Peak(test_.wave) <= Dur75;
}

}  // namespace ecg::atrial
