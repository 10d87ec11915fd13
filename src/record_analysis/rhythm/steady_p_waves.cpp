/*
 * Looks for leads in which the P wave stays in place and in form before the beats, counts them and
 * sums their P heights. A lead must first be able to show a P wave; then the examined cycles of a
 * pass are judged one by one against the lead's usual values, and the verdicts are weighed against
 * signs of other atrial waves. The measurements, change marks and TpSwing are only read here, so
 * they have to be settled before the call.
 */
#include <cmath>

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/rhythm/rhythm_phases.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/record_signal.h"

namespace ecg::rhythm {
namespace {

bool CanShowPWave(int lead) {
  // In V2 to V5 a P wave has to be tall, or to lie well clear of the T wave.
  const float pq = LeadResultValue(lead, EcgParameter::kPq);
  // Intervals are in samples, QT and PQ in seconds. With 250 samples a second, a QT of 0.40 and a
  // PQ of 0.16 the mean RR has to exceed about 140 + 60 = 200 samples.
  const bool clear_of_t = pq > 0 && RecordMeanRR > (ResultValue(EcgParameter::kQt) + pq) * kSamplesPerSecond + 60;
  if (!ShowsAtria(lead) && LeadResultValue(lead, EcgParameter::kPositiveP) < 1.5 && !clear_of_t) return false;

  // Among several leads the P wave must also stand out from the atrial waves: at an amplitude of 5
  // it has to be higher than 1.0. A single lead passes above 0.2 without that comparison.
  const float height = LeadResultValue(lead, EcgParameter::kP);
  return (height >= 0.4 && height > 0.2 * LeadAtrialWaveAmplitude[lead]) || (LeadCount == 1 && height > 0.2);
}

/// The P wave of an early beat lies in the T wave before it.
bool IsExamined(Cycle cycle, int lead) {
  if (cycle.Type() == kExcludedCycle || cycle.In(CycleRejected, lead) != kCycleAccepted) return false;
  const int interval = cycle.RRBefore();
  if (!cycle.IsOrdinary() && (interval <= 0.8 * RecordMeanRR || interval <= 120)) return false;
  // Reads the cycle before, so the first cycle of a pass must not come here.
  const bool behind_wide_beat = IsAmong(cycle.Previous().Type(), {kOtherFormCycle, kAberrantCycle, kShortPqCycle});
  return !behind_wide_beat || interval >= 0.8 * RecordMeanRR;
}

// An unclear cycle speaks neither for nor against the lead, but it still counts as examined and so
// lowers the share of steady ones.
enum class PWaveState { kUnclear, kSteady, kLost };

/// The P wave of a cycle in a lead, beside the lead's usual one.
class CyclePWave {
 public:
  CyclePWave(Cycle cycle, int lead) : cycle_(cycle), lead_(lead) {}

  /// The WaveCode of further atrial waves before the cycle, 0 = none.
  int AtrialWaveCode() const { return cycle_.Code(lead_, EcgLeadCode::kFibrillation); }

  PWaveState AmongSeveralLeads() const {
    if (AtrialWaveCode() != 0) return PWaveState::kUnclear;

    const float height = Value(EcgParameter::kP);
    const float duration = Value(EcgParameter::kPDuration);
    const float pq = Value(EcgParameter::kPq);
    const float t_wave = Value(EcgParameter::kPositiveT) + Value(EcgParameter::kNegativeT);
    const bool reaches_into_t = pq > RoomBehindT();
    const bool tiny = height < 0.4 || (height < 0.5 && duration == 0);
    // For example, an RR of 0.60 s after a QT of 0.36 s leaves 0.16 s of room. A PQ of 0.30 where
    // 0.16 is usual reaches into the T wave, and a T of 4.5 beside a P of 1.0 makes the cycle
    // lost.
    const bool part_of_t = pq > UsualPq() + 0.1 && pq > 0.28 && reaches_into_t && t_wave > 4 * height;
    if (tiny || part_of_t) return PWaveState::kLost;

    const bool unchanged = IsAmong(Change(), {PChange::kUnusable, PChange::kNone, PChange::kPq});
    const bool visible = Value(EcgParameter::kPositiveP) + Value(EcgParameter::kNegativeP) > 0.4 &&
                         (duration > 0.04 || RecordMeanRR > 250);
    const bool apart_from_t = !reaches_into_t || Value(EcgParameter::kPSharpness) > 40 || t_wave < 4 * height;
    if (unchanged && visible && PqShift() < 0.06 && apart_from_t) return PWaveState::kSteady;

    const bool deformed = Deviation() > 0.5 * UsualHeight() || Deviation() > 1.1;
    // A deformed P wave alone isn't enough: it counts as lost only when the RR is below 250
    // samples or the PQ has shifted as well.
    return deformed && (cycle_.RRBefore() < 250 || PqShift() > 0.06) ? PWaveState::kLost : PWaveState::kUnclear;
  }

  PWaveState InSingleLead() const {
    const float positive = Value(EcgParameter::kPositiveP);
    const float pq = Value(EcgParameter::kPq);
    const bool among_waves =
        AtrialWaveCode() > WaveCode::kSmallWaves || (AtrialWaveCode() == WaveCode::kSmallWaves && positive < 0.7);
    const bool changed = Change() == PChange::kNegative || (Change() != PChange::kNone && positive < 0.15);
    // The floor of 0.6 keeps small P waves from failing on trifles: at a usual height of 0.5 a
    // deviation of 0.4 exceeds 70 percent but is still accepted.
    const bool deformed = (Deviation() > 0.7 * UsualHeight() && Deviation() >= 0.6) || Deviation() > 2.0;
    const bool displaced = PqShift() > 0.08 || pq < 0.06;
    if (among_waves || changed || deformed || displaced) return PWaveState::kLost;

    const bool above_noise = Value(EcgParameter::kP) > 0.03 * cycle_.In(TpSwing, lead_) && positive > 0.15;
    return above_noise && pq > 0.06 && PqShift() < 0.06 ? PWaveState::kSteady : PWaveState::kUnclear;
  }

 private:
  float Value(int parameter) const { return cycle_.Value(lead_, parameter); }
  float Usual(int parameter) const { return LeadResultValue(lead_, parameter); }
  int Change() const { return cycle_.In(PChangeMarks, lead_); }

  float UsualHeight() const { return Usual(EcgParameter::kPositiveP) + Usual(EcgParameter::kNegativeP); }
  // The phases are compared separately, so a P wave that turns from 1.0 upward to 1.0 downward
  // deviates by 2.0 although its total height is the same.
  float Deviation() const {
    const auto of = [&](int phase) { return std::fabs(Value(phase) - Usual(phase)); };
    return of(EcgParameter::kPositiveP) + of(EcgParameter::kNegativeP);
  }
  float UsualPq() const { return CycleParameters[lead_][kRepresentativeCycle][EcgParameter::kPq]; }
  float PqShift() const { return std::fabs(Value(EcgParameter::kPq) - UsualPq()); }
  /// Seconds that the T wave before leaves for the PQ.
  double RoomBehindT() const {
    return cycle_.RRBefore() * kSecondsPerSample - cycle_.Previous().Value(lead_, EcgParameter::kQt) - 0.08;
  }

  const Cycle cycle_;
  const int lead_;
};

bool HasSteadyPWave(int pass, int lead) {
  int examined = 0;
  int steady = 0;
  int lost = 0;
  int atrial_waves = 0;  // the higher their code, the more they weigh
  for (const Cycle cycle : CyclesOfPass(pass, kWithPrevious)) {
    if (!IsExamined(cycle, lead)) continue;
    const CyclePWave wave(cycle, lead);
    const PWaveState state = LeadCount > 1 ? wave.AmongSeveralLeads() : wave.InSingleLead();
    ++examined;
    steady += state == PWaveState::kSteady;
    lost += state == PWaveState::kLost;
    atrial_waves += wave.AtrialWaveCode();
  }

  const float units = RecordTenSecondUnits;
  const int against = atrial_waves + lost;
  // With one unit, 10 cycles examined, 7 steady, 1 lost and atrial waves of 2, the lead passes: 7
  // > 4, 7 >= 5 and 5.95 > 3. Atrial waves of 3 would fail it, as 7 < 7.5.
  const bool prevails = steady > units && steady > 0.4 * examined && steady >= 2.5 * atrial_waves &&
                        0.85 * steady > against && steady > against + units;
  // With next to nothing against the P wave its share no longer matters: in one unit 5 steady
  // cycles of 20 with 1 lost are enough.
  const bool unopposed = against <= units && steady > against + 3 * units;
  return prevails || unopposed;
}

}  // namespace

SteadyPWaves PRRStatistics() {
  SteadyPWaves steady;
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) {
      if (!CanShowPWave(lead) || !HasSteadyPWave(pass, lead)) continue;
      ++steady.Amerc;
      steady.AmercPSum += LeadResultValue(lead, EcgParameter::kP);
    }
  }
  return steady;
}

}  // namespace ecg::rhythm
