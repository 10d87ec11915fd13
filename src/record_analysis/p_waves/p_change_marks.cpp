#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/characteristic_steps.h"
#include "record_analysis/p_waves/migration_steps.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/record_signal.h"

namespace ecg::p_waves {
namespace {

/// A P wave of this size is no noise.
constexpr double kDistinctSize = 0.55;
/// Heights that differ by less are the same: three steps of the signal are a change.
constexpr double kSameHeight = 0.29;
/// A P wave that begins fewer samples behind the T wave may lie on its end.
constexpr int kNearTWave = 40;

/// Samples of an interval that PQ and QT take up.
float PqAndQt() { return (dpq0 + RecordQt) * kSamplesPerSecond; }

bool PWavesOfRecordLieNearT() {
  return RecordQt > 0 && RegularMeanRR > 0 && dpq0 > 0 && RegularMeanRR - RoundHalfEven(PqAndQt()) < kNearTWave;
}

/// The second highest positive phase among the well measured P waves of a lead.
float TallPOf(int pass, int lead) {
  Extremes heights;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    const PWave wave = PWaveOf(lead, cycle);
    const bool usable = (cycle > 1 || RRInterval[pass][0] > 160) && CycleType[pass][cycle] != kExcludedCycle &&
                        IsAcceptedIn(lead, cycle) && CycleQrsOnset[pass][cycle] > 0;
    const bool well_measured = wave.pq > 0 && wave.duration > 0 && std::fabs(Dpq[pass][cycle] - wave.pq) < 0.08 &&
                               HasTrustedDuration(wave.duration);
    if (usable && well_measured) heights.Add(wave.positive);
  }
  return heights.second_highest;
}

/// Compares the P wave of one cycle in one lead with the usual one.
class PComparison {
 public:
  PComparison(int pass, int lead, int cycle, float tall_p)
      : pass_(pass),
        lead_(lead),
        cycle_(cycle),
        onset_(CycleQrsOnset[pass][cycle]),
        wave_(PWaveOf(lead, cycle)),
        tall_p_(tall_p),
        usual_positive_(Ap1_har[lead]),
        usual_negative_(Ap2_har[lead]) {}

  /// The PChange.
  int Mark() {
    if (!IsAcceptedIn(lead_, cycle_) || onset_ <= 100 || CycleType[pass_][cycle_] == kExcludedCycle) {
      return PChange::kNone;
    }
    if ((wave_.pq == 0 || wave_.duration == 0) && wave_.size > kDistinctSize) return PChange::kPq;
    if (IsCoveredByTWave()) return PChange::kNone;

    const bool ordinary = CycleType[pass_][cycle_] == kOrdinaryCycle;
    int mark = PqMark();
    if (mark == PChange::kUnusable || (ordinary && LiesOnMovingBaseline())) return PChange::kUnusable;

    MeasureDeflections();
    if (const int change = ChangeOfHeights(); change != PChange::kNone) mark = NamedByShape(change);
    if (ordinary && IsArtefact(mark)) mark = PChange::kUnusable;
    // A T wave can lower or raise a P wave, but not turn it over or move it.
    return mark < PChange::kNegative && TouchesLargeTWave() ? PChange::kNone : mark;
  }

 private:
  int LandmarkOfCycle(int landmark) const { return CycleLandmarkTable[lead_][cycle_][landmark]; }
  /// In this lead, 0 = not known.
  int EndOfTBefore() const { return cycle_ > 1 ? int{CycleLandmarkTable[lead_][cycle_ - 1][Landmark::kTEnd]} : 0; }

  float Slope(int from, int to) const {
    return static_cast<float>(RecordSignal[lead_][to] - RecordSignal[lead_][from]) / static_cast<float>(to - from);
  }

  // ---- The T wave before

  bool IsCoveredByTWave() const {
    if (cycle_ == 1) return false;
    const int interval = RRInterval[pass_][cycle_ - 1];
    if (lead_ >= kLeadV2 && PqAndQt() > interval - 45) return true;
    if (PqAndQt() <= interval - 20) return false;

    const bool p_in_t_wave = CycleTAmplitude[lead_][cycle_ - 1] > 0.5F * tall_p_ ||
                             CycleTWaveMarkWeight[pass_][cycle_] > PAmplitudeSum * (1.0F / 3);
    const bool t_ends_late =
        CycleQrsOnset[pass_][cycle_ - 1] + RecordQt * kSamplesPerSecond < CycleTEnd[pass_][cycle_ - 1] - 10;
    return p_in_t_wave || t_ends_late;
  }

  bool TouchesLargeTWave() const {
    const auto& result = EcgResult.Parameters[lead_];
    const float t_size = result[EcgParameter::kPositiveT] + result[EcgParameter::kNegativeT];
    const bool near_t =
        wave_.pq > 0 && EndOfTBefore() > 0 && LandmarkOfCycle(Landmark::kPOnset) - EndOfTBefore() < kNearTWave;
    return (t_size > 1 && PWavesOfRecordLieNearT()) || (t_size > 0.7 && near_t);
  }

  // ---- Place and baseline

  /// Compares the PQ in this lead with those of the cycle and of the record.
  int PqMark() const {
    if (wave_.pq <= 0) return PChange::kNone;
    const float longer_by = std::min(wave_.pq - Dpq[pass_][cycle_], wave_.pq - dpq0);
    const float shorter_by = std::min(Dpq[pass_][cycle_] - wave_.pq, dpq0 - wave_.pq);
    if (longer_by > 0.08 && wave_.size > kDistinctSize) return PChange::kUnusable;  // another wave was taken for P
    return longer_by > 0.04 || shorter_by > 0.04 ? PChange::kPq : PChange::kNone;
  }

  bool LiesOnMovingBaseline() const {
    const int p_onset = LandmarkOfCycle(Landmark::kPOnset);
    const int start = p_onset > 0 ? p_onset : onset_ - RoundHalfEven(Dpq[pass_][cycle_] * kSamplesPerSecond);
    if (start > 0 && onset_ > start + 15 && std::fabs(Slope(start, onset_)) > 0.35) return true;

    if (const int t_end = EndOfTBefore(); t_end > 0) {
      if (t_end + 15 < onset_ && std::fabs(Slope(t_end, onset_)) > 0.2) return true;
      if (t_end < p_onset && std::fabs(Slope(t_end, p_onset)) > 0.2) return true;
    }
    const bool rises_too_slowly = p_onset > 0 && LandmarkOfCycle(Landmark::kPApex) - p_onset > 35;
    return rises_too_slowly && wave_.size > kDistinctSize;
  }

  // ---- Heights

  void MeasureDeflections() {
    highest_ = wave_.positive;
    deepest_ = wave_.negative;
    const float below_cycle = Dpq[pass_][cycle_] - wave_.pq;
    const bool begins_late = below_cycle > 0.015 || (below_cycle > 0 && dpq0 - wave_.pq > 0.015);
    if (wave_.pq > 0 && begins_late) AddDeflectionsBeforeP();
  }

  /// Where the P wave begins later than in the other leads, the delineation may have missed its first phase.
  void AddDeflectionsBeforeP() {
    const float longest_pq = std::max<float>({dpq0, Dpq[pass_][cycle_], PWaveOfResult(lead_).pq});
    const int start = std::max(onset_ - RoundHalfEven(longest_pq * kSamplesPerSecond), 1);
    const int stop =
        std::min(LandmarkOfCycle(Landmark::kQrsOnset) - RoundHalfEven(wave_.pq * kSamplesPerSecond) + 5, onset_);
    if (onset_ <= start) return;
    const float slope = Slope(start, onset_);
    if (std::fabs(slope) >= 0.075) return;

    const auto& signal = RecordSignal[lead_];
    for (int i = start + 1; i <= stop; ++i) {
      const float deflection = 0.1F * RoundHalfEven(signal[i] - (signal[start] + slope * (i - start)));
      highest_ = std::max(highest_, deflection);
      deepest_ = std::max(deepest_, -deflection);
    }
  }

  /// II and aVF look along the axis of the sinus P wave and have limits of their own.
  bool IsInferiorLead() const { return lead_ == kLeadII || lead_ == kLeadAvf; }

  /// Whether a phase has lost more than half of its height.
  bool HasShrunk() const {
    const auto halved = [](float usual, float height, double least_loss) {
      return usual - height > least_loss && 0.5F * usual > height;
    };
    if (IsInferiorLead()) {
      return (tall_p_ > 0.8 && halved(tall_p_, highest_, 0.47)) || halved(usual_positive_, highest_, 0.4) ||
             halved(usual_negative_, deepest_, 0.7);
    }
    return (tall_p_ >= 0.7 && halved(tall_p_, highest_, 0.4)) || halved(usual_positive_, highest_, 0.5) ||
           halved(usual_negative_, deepest_, 0.8);
  }

  /// Whether the negative phase has more than doubled, and not just by a baseline that took from the positive one.
  bool HasDeepened() const {
    const float gain = wave_.negative - usual_negative_;
    if (gain <= (IsInferiorLead() ? 0.6 : 0.5) || 0.5F * wave_.negative <= usual_negative_) return false;
    const bool large_gain = gain > 0.8 || (!IsInferiorLead() && deepest_ - usual_negative_ > 0.8);
    return large_gain || usual_positive_ - wave_.positive < kSameHeight;
  }

  /// Whether height has gone over from one phase to the other. A wave with two phases does that easily.
  bool HasTipped() const {
    const bool large_enough = std::max({usual_positive_, usual_negative_, wave_.size}) > 0.4;
    const bool wholly_seen = deepest_ - wave_.negative < kSameHeight && highest_ - wave_.positive < kSameHeight;
    if (!large_enough || !wholly_seen || !HasTrustedDuration(wave_.duration)) return false;

    const bool two_phases = (usual_positive_ > 0.3 && usual_negative_ > 0.3) ||
                            (!IsInferiorLead() && wave_.positive > 0.3 && wave_.negative > 0.3);
    const float limit = two_phases ? 1.4F : IsInferiorLead() ? 0.9F : 0.7F;
    const float sunk_by = (usual_positive_ - wave_.positive) + (wave_.negative - usual_negative_);
    const float downwards = usual_positive_ + wave_.negative;
    const float upwards = wave_.positive + usual_negative_;
    return (sunk_by > limit && 0.5F * downwards > upwards) || (sunk_by < -limit && downwards < 0.5F * upwards);
  }

  bool HasGrown() const {
    return wes_har[lead_] > 0.29 && wave_.positive - usual_positive_ > kSameHeight &&
           0.5F * wave_.positive > usual_positive_ && HasTrustedDuration(wave_.duration);
  }

  int ChangeOfHeights() const {
    if (HasGrown()) return PChange::kTaller;
    if (HasTipped()) return PChange::kSmaller;
    if (HasDeepened()) return PChange::kNegative;
    return HasShrunk() ? PChange::kSmaller : PChange::kNone;
  }

  int NamedByShape(int change) const {
    const int shape = CycleFormCodes[lead_][cycle_][EcgLeadCode::kPShape];
    if (shape == WaveCode::kSmallP) return PChange::kSmall;
    return shape == WaveCode::kInvertedP ? PChange::kNegative : change;
  }

  bool IsArtefact(int mark) const {
    const bool too_wide = wave_.duration > 1.5F * RecordPDuration && wave_.duration > 0.14 &&
                          (!PChange::IsOfHeight(mark) || wave_.size > PWaveOfResult(lead_).size);
    const bool flattened_by_t = mark == PChange::kSmall && cycle_ > 1 && CyclePOnTStep[pass_][cycle_] != 0;
    const bool too_large = wave_.positive - usual_positive_ > 3.5 || wave_.negative - usual_negative_ > 3.5;
    return too_wide || flattened_by_t || too_large;
  }

  int pass_;
  int lead_;
  int cycle_;
  int onset_;
  PWave wave_;
  float tall_p_;
  float usual_positive_;
  float usual_negative_;
  /// The largest deflections of the P wave and of what was missed before it.
  float highest_ = 0;
  float deepest_ = 0;
};

}  // namespace

void MarkPChanges(int pass, int lead) {
  if (AtrialActivityLevel[lead] >= 5) return;  // tremor as high as a P wave
  const float tall_p = TallPOf(pass, lead);
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    PChangeMarks[lead][cycle] = PComparison(pass, lead, cycle, tall_p).Mark();
  }
}

}  // namespace ecg::p_waves
