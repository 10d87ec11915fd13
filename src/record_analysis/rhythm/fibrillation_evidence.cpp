#include <cmath>

#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/rhythm_phases.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "record_analysis/rhythm/tp_waves.h"

// Fibrillating atria have no P wave. What passes for one changes from cycle to cycle, lies anywhere, or is one of many
// small waves.

namespace ecg::rhythm {
namespace {

/// Behind an ectopic beat the cycle needs room for a P wave clear of its T wave.
bool IsExamined(Cycle cycle) {
  if (!cycle.IsOrdinary() || cycle.In(CycleQrsOnset) <= 0) return false;
  if (LeadCount <= 1 && cycle.In(CycleLeadStatus, LeadList[1]) != 0) return false;
  const int previous = cycle.Previous().Type();
  if (previous != kOrdinaryCycle && cycle.RRBefore() <= 0.8 * RecordMeanRR) return false;
  return previous <= kMigrationCycle || cycle.RRBefore() >= RecordMeanRR;
}

/// 1 to 5: the longer the interval before the cycle, the better the atria can be seen and the more the cycle weighs.
int CycleRRClass(Cycle cycle) {
  const int interval = cycle.RRBefore();
  if (interval > 1.4 * RecordMeanRR) return cycle.Previous().RRBefore() > 0.95 * RecordMeanRR ? 5 : 4;
  if (interval > 1.2 * RecordMeanRR) return 3;
  return interval > 1.15 * RecordMeanRR ? 2 : 1;
}

/// The positive or the negative phase of a P wave. It has changed when it differs from that of the lead's result and
/// from that of the characteristic P wave.
struct Phase {
  float cycle;
  float usual;
  float characteristic;

  bool IsSmaller(double by = 0.4, double ratio = 0.6) const {
    return usual - cycle > by && cycle < ratio * usual && characteristic - cycle > by;
  }
  bool IsLarger() const { return cycle - usual > 0.4 && usual < 0.6 * cycle && cycle - characteristic > 0.4; }
};

/// What one lead says about a cycle.
class LeadWitness {
 public:
  LeadWitness(Cycle cycle, int lead, int rr_class)
      : cycle_(cycle),
        lead_(lead),
        rr_class_(rr_class),
        wave_code_(cycle.Code(lead, EcgLeadCode::kFibrillation)),
        positive_{cycle.Value(lead, EcgParameter::kPositiveP), LeadResultValue(lead, EcgParameter::kPositiveP),
                  MeanAp1[lead]},
        negative_{cycle.Value(lead, EcgParameter::kNegativeP), LeadResultValue(lead, EcgParameter::kNegativeP),
                  MeanAp2[lead]},
        height_(cycle.Value(lead, EcgParameter::kP)),
        usual_height_(LeadResultValue(lead, EcgParameter::kP)),
        pq_(cycle.Value(lead, EcgParameter::kPq)),
        swing_(0.1 * cycle.In(TpSwing, lead)) {}

  bool IsHeard() const {
    return (ShowsAtria(lead_) || wave_code_ == 0) && cycle_.In(CycleRejected, lead_) == kCycleAccepted;
  }
  bool ShowsWaves() const { return IsAmong(wave_code_, {WaveCode::kMarkedWaves, WaveCode::kIrregularLargeWaves}); }

  void MarkChange() const {
    Integer& mark = cycle_.In(PChangeMarks, lead_);
    const bool noisy = LeadCount <= 1 && (SingleLeadPeakLevel >= 10 || CycleNoise[cycle_.number] >= 20);
    if (!noisy) mark = ChangeOfShape();
    if (IsChanged() && MayBeAnotherWave()) mark = PChange::kUnusable;
  }

  /// Above 0 the lead speaks for fibrillation, below 0 against it.
  int Weight() const {
    const int weight = ShowsWaves() || HasFaintWaves() ? WeightOfWaves() : WeightOfPWave();
    // Behind a pause the beat may be an escape beat, which has no P wave either.
    return weight > 0 && rr_class_ > 3 && wave_code_ < WaveCode::kSmallWaves ? 0 : weight;
  }

  double FibrillationScore(int weight) const { return 0.5 * weight * std::max<double>(usual_height_, swing_); }

  /// A P wave counts when it stands out from the swing of the baseline and lies where it should.
  double SinusScore() const {
    const bool single = LeadCount == 1;
    const bool stands_out = (usual_height_ - swing_ > 0 || single) && height_ - swing_ > (single ? 0.04 : 0.2);
    const bool confirmed = OffPq(cycle_.In(Dpq)) < 0.05 || OffPq(UsualPq()) < 0.05;
    const bool in_place = OffPq(dpq0) < 0.05 || (IzmPq >= PqChange::kLengthening && LeadCount > 1);
    if (!stands_out || pq_ <= 0.07 || !confirmed || !in_place) return 0;
    return OffPq(dpq0) < 0.03 && dpq0 > 0.08 ? rr_class_ * height_ : 0.5 * height_ - swing_;
  }

 private:
  int Mark() const { return cycle_.In(PChangeMarks, lead_); }
  bool IsChanged() const { return PChange::IsOfHeight(Mark()); }
  bool HasFaintWaves() const { return IsAmong(wave_code_, {WaveCode::kSmallWaves, WaveCode::kRegularLargeWaves}); }
  float UsualPq() const { return CycleParameters[lead_][kRepresentativeCycle][EcgParameter::kPq]; }
  float OffPq(float pq) const { return std::fabs(pq_ - pq); }
  int GapBehindT() const {
    return cycle_.Position(lead_, Landmark::kPOnset) - cycle_.Previous().Position(lead_, Landmark::kTEnd);
  }

  int ChangeOfShape() const {
    const int shape = cycle_.Code(lead_, EcgLeadCode::kPShape);
    const bool usual_shape = shape == EcgResult.LeadCodes[lead_][EcgLeadCode::kPShape];
    const bool shrunk = positive_.IsSmaller() || negative_.IsSmaller();
    const bool turned_up = (positive_.IsLarger() && positive_.cycle - positive_.usual > 0.5 * usual_height_) ||
                           (negative_.IsSmaller(0.6) && negative_.usual - negative_.cycle > 0.5 * usual_height_);
    const bool turned_down = negative_.IsLarger() && !usual_shape;
    const auto resized = [](const Phase& phase) {
      return phase.IsLarger() || phase.IsSmaller() ? PChange::kSmaller : PChange::kNone;
    };

    switch (shape) {
      case WaveCode::kSmallP:
        return shrunk || positive_.IsSmaller(0.3, 0.4) || negative_.IsSmaller(0.3, 0.4) ? PChange::kSmall
                                                                                        : PChange::kNone;
      case WaveCode::kUprightP:
        if (usual_shape) return resized(positive_);
        return turned_up ? PChange::kTaller : PChange::kNone;
      case WaveCode::kInvertedP:
        if (usual_shape) return resized(negative_);
        return turned_down ? PChange::kNegative : PChange::kNone;
      case WaveCode::kBiphasicP:
        if (positive_.cycle > negative_.cycle && turned_up) return PChange::kTaller;
        if (positive_.cycle <= negative_.cycle && turned_down) return PChange::kNegative;
        return shrunk ? PChange::kSmaller : PChange::kNone;
      default:
        return PChange::kNone;
    }
  }

  /// The true P wave may be one of the extra ones, or the changed one the end of the T wave.
  bool MayBeAnotherWave() const {
    return cycle_.Previous().In(CycleTPoint, lead_) >= 1 || cycle_.In(CyclePWavePosition, lead_) >= 1 || pq_ > 0.5 ||
           (pq_ > 0.24 && GapBehindT() < 40);
  }

  int WeightOfWaves() const {
    const bool unconfirmed = LeadCount <= 1 && rr_class_ <= 1;
    if (ShowsWaves()) return unconfirmed ? 3 : 6 * rr_class_;
    if (unconfirmed && positive_.cycle >= 0.7) return OffPq(dpq0) > 0.05 ? 1 : 0;
    return 2 * rr_class_;
  }

  int WeightOfPWave() const {
    const float cycle_pq = cycle_.In(Dpq);
    if (IsChanged()) {
      // Another P wave behind a long quiet stretch comes from another place in the atria.
      const bool lone_p_wave = cycle_.In(CyclePWavePosition, lead_) == 0 && GapBehindT() > 120 && cycle_pq > 0 &&
                               pq_ > 0 && OffPq(cycle_pq) < 0.1;
      if (lone_p_wave) return -1;
      if (IsAmong(Mark(), {PChange::kSmaller, PChange::kTaller}) && LeadCount > 1) return 1;
      if (Mark() != PChange::kSmaller) return OffPq(dpq0) <= 0.05 && LeadCount <= 1 ? 0 : 3;
    }

    if (cycle_pq == 0 && pq_ == 0) return 1;
    const bool missing_behind_long_interval = (rr_class_ > 3 && height_ < 0.4) || (rr_class_ > 1 && height_ < 0.25);
    if (missing_behind_long_interval) return 2;
    if (IsAmong(Mark(), {PChange::kUnusable, PChange::kPq}) && LeadCount > 1 && IsUncharacteristic()) return 0;

    const bool faint = height_ <= 0.25 || (height_ < 0.3 && height_ - swing_ < 0.15);
    if (faint) return pq_ > 0 && (pq_ - dpq0 > 0.04 || dpq0 - pq_ > 0.05) ? 1 : 0;

    const bool clear =
        IsAmong(Mark(), {PChange::kNone, PChange::kPq}) && (positive_.cycle >= 0.3 || negative_.cycle >= 0.5);
    const bool enough_for_one_lead = LeadCount == 1 && (positive_.cycle >= 0.2 || height_ >= 0.4);
    return cycle_.Position(lead_, Landmark::kPOnset) > 0 && (clear || enough_for_one_lead) ? -1 : 0;
  }

  bool IsUncharacteristic() const {
    const float deviation =
        std::fabs(positive_.cycle - positive_.characteristic) + std::fabs(negative_.cycle - negative_.characteristic);
    return OffPq(UsualPq()) > 0.04 || deviation > 0.4 * (positive_.characteristic + negative_.characteristic);
  }

  const Cycle cycle_;
  const int lead_;
  const int rr_class_;
  const int wave_code_;
  const Phase positive_;
  const Phase negative_;
  const float height_;
  const float usual_height_;
  const float pq_;
  /// Of the baseline before the cycle, in the unit of the heights.
  const double swing_;
};

void AddCycle(Cycle cycle, const SteadyPWaves& steady, FibrillationEvidence& evidence) {
  const int rr_class = CycleRRClass(cycle);
  float fibrillation = 0;
  float sinus = 0;
  int wave_leads = 0;
  for (const int lead : LeadsOfPass(cycle.pass)) {
    const LeadWitness witness(cycle, lead, rr_class);
    if (!witness.IsHeard()) continue;
    witness.MarkChange();
    wave_leads += witness.ShowsWaves();
    const int weight = witness.Weight();
    if (weight > 0) fibrillation = static_cast<float>(fibrillation + witness.FibrillationScore(weight));
    if (weight < 0) sinus = static_cast<float>(sinus + witness.SinusScore());
  }

  evidence.FibrillationScore += fibrillation;
  evidence.SinusScore += sinus;
  if (fibrillation > sinus * (1 / 1.1)) {
    const bool undisputed = LeadCount == 1 || (steady.Amerc == 0 && ArrhythmiaScore == 0);
    const bool shows_waves = wave_leads > 0 && (rr_class > 1 || wave_leads > 1 || undisputed);
    evidence.WaveCycleCount += shows_waves;
    evidence.FibrillationCycleWeight += shows_waves ? rr_class : 1;
  } else {
    const bool several_wave_leads = wave_leads > LeadLimit2;
    evidence.WaveCycleCount += several_wave_leads && rr_class > 1;
    if (fibrillation < (several_wave_leads ? 0.5F : 0.6666667F) * sinus) evidence.SinusCycleWeight += rr_class;
  }
}

}  // namespace

FibrillationEvidence GatherFibrillationEvidence(const SteadyPWaves& steady) {
  FibrillationEvidence evidence;
  for (const Cycle cycle : CyclesOfRecord(kWithPrevious)) {
    if (IsExamined(cycle)) AddCycle(cycle, steady, evidence);
  }
  return evidence;
}

}  // namespace ecg::rhythm
