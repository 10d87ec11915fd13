/*
 * Decides whether a lead carries a train of atrial waves, and gives its amplitude and interval.
 * The waves are listed and their dominant values settled; then each wave gets a class by comparing
 * its flanks, pointedness and timing with those values. The verdict needs a run of alike waves and
 * enough of them for the number of cycles. After that an irregular rhythm asks for many waves or
 * one crowded interval, a regular one for even waves that seldom look like T and P with an isoline
 * between them.
 */
#include "record_analysis/atrial_waves/wave_train.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/atrial_waves/dominant_wave.h"
#include "record_analysis/atrial_waves/qrs_blanking.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::atrial_waves {
namespace {

/// How well a wave, or one trait of it, agrees with the dominant wave. A wave is as good as its worst trait.
enum class Likeness { kUnlike, kSimilar, kTypical };

struct Flank {
  int amplitude;
  int time;
};
Flank RiseOf(const auto& wave) { return {wave.RiseAmplitude, wave.RiseTime}; }
Flank FallOf(const auto& wave) { return {wave.FallAmplitude, wave.FallTime}; }

bool Resembles(Flank flank, Flank dominant) {
  return IsNearAmplitude(flank.amplitude, dominant.amplitude, 15) && std::abs(flank.time - dominant.time) < 15;
}

// 0 stands for no blank. Listed peaks are never that close to sample 0, and a negative `to_blank`
// is ruled out, so a missing blank doesn't count as touching.
bool PeakTouchesBlank(const Wave& wave) {
  const int to_blank = wave.BlankAfterPeak - wave.PeakPosition;
  return wave.PeakPosition - wave.BlankBeforePeak < 3 || (to_blank > 0 && to_blank < 3);
}

class TrainJudgement {
 public:
  TrainJudgement(int pass, int lead, const LeadSignal& work, const AtrialWaveList& waves,
                 const DominantWaveValues& dominant)
      : pass_(pass), lead_(lead), cycles_(Cikl[pass]), work_(work), waves_(waves), dominant_(dominant) {
    // The classes are filled last, since Classify reads the other members. classes_[i] belongs to
    // waves_[i], so the list must not change afterwards.
    for (int i = 0; i < Count(); ++i) classes_.push_back(Classify(i));
  }

  bool IsTrain() const {
    const int alike = Count() - CountOf(Likeness::kUnlike);
    if (!HasRun() || alike < 0.4 * Count()) return false;
    // With 10 cycles, 3 typical and 13 alike waves are weak when RecordMeanRR is above 125; a
    // fourth typical or a 14th alike wave lifts that.
    const bool weak = CountOf(Likeness::kTypical) < 0.4 * cycles_ && RecordMeanRR > 125 && alike <= 1.3 * cycles_;
    if (weak || alike <= cycles_ || alike <= 0.005 * RecordLength) return false;

    // With 10 cycles, an irregular rhythm passes at 24 alike waves. A regular one may have 5
    // isolines (9.5), but not 6 (11.4).
    if (IrregularRRFlag != 0) return alike - 4 >= 2 * cycles_ || HasDenseInterval();
    return IsEvenEnough() && 1.9 * CountIsolines() <= cycles_;
  }

  /// A train with few typical waves weighs less.
  int Amplitude() const {
    const int typical = CountOf(Likeness::kTypical);
    const bool few = typical <= cycles_ && typical < 5 * RecordTenSecondUnits;
    return few ? RoundHalfEven(dominant_.RiseAmplitude / 3.0) : dominant_.RiseAmplitude;
  }

 private:
  int Count() const { return static_cast<int>(waves_.size()); }
  int CountOf(Likeness likeness) const { return static_cast<int>(std::ranges::count(classes_, likeness)); }
  int RPeak(int cycle) const { return QrsPointTable[kRPeak][lead_][cycle]; }
  bool LeadShowsIntervalAfter(int cycle) const { return RPeak(cycle) > 0 && RPeak(cycle + 1) > 0; }

  Likeness Classify(int i) const {
    const Wave& wave = waves_[i];
    const bool between_blanks = wave.BlankBeforePeak != 0 && wave.BlankAfterPeak != 0;
    if (between_blanks || wave.RiseAmplitude <= 0 || wave.FallAmplitude <= 0) return Likeness::kUnlike;

    // Against a dominant prominence of 20 a difference of 10 is too much; against 8 it takes 6, as
    // up to 5 is tolerated whatever the dominant value.
    const int bluntness = std::abs(wave.Prominence - dominant_.Prominence);
    if (wave.Prominence != kNotMeasured && bluntness > 5 && bluntness >= 0.5 * dominant_.Prominence) {
      return Likeness::kUnlike;
    }
    // A next peak that is 5 or more higher takes the excuse away from a blanked fall. The last
    // wave has no next one, so its fall is never excused.
    const bool fall_hidden = wave.BlankAfterPeak > 0 && i + 1 < Count() && waves_[i + 1].PeakValue < wave.PeakValue + 5;
    return std::min({FlankLikeness(RiseOf(wave), RiseOf(dominant_), wave.BlankBeforePeak > 0),
                     FlankLikeness(FallOf(wave), FallOf(dominant_), fall_hidden), IntervalLikeness(i)});
  }

  /// A slow pulse leaves so much quiet signal that even small waves can be trusted, whatever their flanks look like.
  bool SmallWavesCount() const {
    const auto slow = [](int samples) { return samples > 50 && samples < 100; };
    return RecordMeanRR >= 270 && dominant_.RiseAmplitude < 10 && dominant_.FallAmplitude < 10 &&
           slow(dominant_.Length) && slow(dominant_.Interval);
  }

  /// A flank that is partly `hidden` in a QRS complex may have any amplitude.
  Likeness FlankLikeness(Flank flank, Flank dominant, bool hidden) const {
    if (SmallWavesCount()) {
      // Against a dominant 8, amplitudes from 4 to 17 pass, and the flank's time isn't looked at.
      const int excess = flank.amplitude - dominant.amplitude;
      if (excess < 1.2 * dominant.amplitude && -excess < 0.6 * dominant.amplitude) return Likeness::kTypical;
    } else if (flank.amplitude < 7) {
      return Likeness::kUnlike;
    } else if (IsNearAmplitude(flank.amplitude, dominant.amplitude, 15)) {
      const int delay = std::abs(flank.time - dominant.time);
      // With a dominant time of 20 a delay of 9 is still typical, 10 only similar.
      return delay < 15 && delay < 0.5 * dominant.time ? Likeness::kTypical : Likeness::kSimilar;
    }
    return hidden ? Likeness::kSimilar : Likeness::kUnlike;
  }

  Likeness IntervalLikeness(int i) const {
    if (i == 0) return Likeness::kSimilar;
    const auto on_time = [&](int interval) {
      // The tighter limit wins: 12 samples for an interval of 60, 8 for one of 30.
      const int deviation = std::abs(interval - dominant_.Interval);
      return deviation <= 12 && deviation < 0.3 * dominant_.Interval;
    };
    const int before = waves_[i].PeakInterval;
    // Typical takes an interval on both sides, so the first and the last wave are similar at best.
    if (on_time(before) && i + 1 < Count()) {
      const int after = waves_[i + 1].PeakInterval;
      if (on_time(after) && std::abs(before - after) <= 12) return Likeness::kTypical;
    }
    // The true peak of a wave at a blank may lie inside it.
    const bool excused = PeakTouchesBlank(waves_[i]) || PeakTouchesBlank(waves_[i - 1]);
    return on_time(before) || excused ? Likeness::kSimilar : Likeness::kUnlike;
  }

  /// Three alike waves in a row, or two where neither can be a T wave or a P wave.
  bool HasRun() const {
    const auto alike = [&](int i) { return classes_[i] != Likeness::kUnlike; };
    for (int i = 2; i < Count(); ++i) {
      if (!alike(i) || !alike(i - 1)) continue;
      if (alike(i - 2) || LieInDiastole(waves_[i - 1].PeakPosition, waves_[i].PeakPosition)) return true;
    }
    return false;
  }

  bool LieInDiastole(int first_peak, int second_peak) const {
    for (int cycle = 1; cycle < cycles_; ++cycle) {
      if (!LeadShowsIntervalAfter(cycle)) continue;
      if (RPeak(cycle) > second_peak) return false;
      // T waves are expected within CurrentQt after the R peak and P waves within Dur150 before
      // the next one, so both peaks must fit into what is left between.
      if (RPeak(cycle) + CurrentQt < first_peak && second_peak < RPeak(cycle + 1) - Dur150) return true;
    }
    return false;
  }

  /// Whether some interval holds more alike waves than T and P.
  bool HasDenseInterval() const {
    for (int cycle = 1; cycle < cycles_; ++cycle) {
      // Judged by the flanks alone, not by class, so a wave off the beat counts too. A flank with
      // a blank in it needs no resemblance.
      const auto fits = [&](const Wave& wave) {
        return wave.PeakPosition > RPeak(cycle) && wave.PeakPosition < RPeak(cycle + 1) &&
               (wave.BlankBeforePeak > 0 || Resembles(RiseOf(wave), RiseOf(dominant_))) &&
               (wave.BlankAfterPeak > 0 || Resembles(FallOf(wave), FallOf(dominant_)));
      };
      if (LeadShowsIntervalAfter(cycle) && std::ranges::count_if(waves_, fits) > 2) return true;
    }
    return false;
  }

  /// Waves that aren't large have to agree in their length or in their fall time.
  bool IsEvenEnough() const {
    const auto agree = [&](int Wave::*measure, int dominant) {
      const auto near = [&](const Wave& wave) {
        // A dominant 45 allows a deviation of 14; from 58 on the limit stays at 19. With 10
        // cycles, 14 waves have to agree.
        const int deviation = std::abs(wave.*measure - dominant);
        return wave.*measure > 0 && deviation < 20 && 3 * deviation < dominant;
      };
      return static_cast<int>(std::ranges::count_if(waves_, near)) >= 1.35 * cycles_;
    };
    const bool large = dominant_.RiseAmplitude >= 20 && dominant_.FallAmplitude >= 20;
    return large || agree(&Wave::WaveLength, dominant_.Length) || agree(&Wave::FallTime, dominant_.FallTime);
  }

  /// How often two waves in an interval look like T and P: the first lies within the QT, and an isoline follows it.
  int CountIsolines() const {
    const int guide = PassLeadOrder[pass_][1];
    // Without a guide lead nothing counts as an isoline, so IsTrain's limit on them can't reject
    // the train.
    if (guide == 0) return 0;
    const auto& r_peaks = QrsPointTable[kRPeak][guide];
    int isolines = 0;
    for (int i = 0; i + 2 < Count(); ++i) {
      const int peak = waves_[i].PeakPosition;
      for (int cycle = 1; cycle < cycles_; ++cycle) {
        const bool within_qt = r_peaks[cycle] < peak && peak < r_peaks[cycle] + ExpectedQt - 5;
        // The wave after next must lie beyond the next R peak, so no third wave follows in this
        // interval.
        isolines +=
            within_qt && r_peaks[cycle + 1] < waves_[i + 2].PeakPosition && HasIsolineBetween(waves_[i], waves_[i + 1]);
      }
    }
    return isolines;
  }

  bool HasIsolineBetween(const Wave& first, const Wave& second) const {
    // With a top of 30 and an amplitude of 20 the flank lasts while the signal is above 14. Blanks
    // prolong it.
    const auto on_flank = [&](int sample, int top, int amplitude) {
      return IsBlanked(work_[sample]) || work_[sample] > top - 0.8 * amplitude;
    };
    int from = first.PeakPosition + 10;
    while (from < second.PeakPosition - 25 && on_flank(from, first.PeakValue, first.FallAmplitude)) ++from;
    int to = second.PeakPosition - 10;
    while (to > from + 25 && on_flank(to, second.PeakValue, second.RiseAmplitude)) --to;

    for (int start = from; start <= to - kIsolineLength; ++start) {
      if (IsFlatFrom(start)) return true;
    }
    return false;
  }

  /// A blank is flat too.
  bool IsFlatFrom(int start) const {
    for (int i = start; i < start + kIsolineLength; i += 5) {
      // Only steps between samples 5 apart are limited, so a slow drift passes: with a level of 3
      // each of the six steps may be 4, 24 in all.
      if (std::abs(work_[i] - work_[i + 5]) >= AtrialActivityLevel[lead_] + 2) return false;
    }
    return true;
  }

  static constexpr int kIsolineLength = 30;  // samples

  const int pass_;
  const int lead_;
  const int cycles_;
  const LeadSignal& work_;
  const AtrialWaveList& waves_;
  const DominantWaveValues& dominant_;
  std::vector<Likeness> classes_;
};

}  // namespace

std::optional<WaveTrain> AnalyzeLeadAtrialWaves(int pass, int lead, const LeadSignal& work) {
  AtrialWaveList waves = ListWaves(work);
  // This must come before the judgement: it merges notches in `waves` itself, and the classes
  // follow that list.
  const auto dominant = SettleDominantWave(pass, lead, waves);
  if (!dominant) return std::nullopt;

  const TrainJudgement judgement(pass, lead, work, waves, *dominant);
  if (!judgement.IsTrain()) return std::nullopt;
  return WaveTrain{judgement.Amplitude(), dominant->Interval};
}

}  // namespace ecg::atrial_waves
