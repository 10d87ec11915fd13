#include "record_analysis/measurement/leads/typical_qrs.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "record_analysis/measurement/result_codes.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::measurement {
namespace {

/// A tiny first R is seen in some cycles and missed in others, where the S behind it becomes a Q. Since a Q wave may
/// mean an infarction, the cycles vote on it.
enum class FirstWave { kNeither, kQ, kR };

bool HasSecondR(int lead, int cycle) { return CycleFormCodes[lead][cycle][EcgLeadCode::kRs] == WaveCode::kSecondR; }

FirstWave FirstWaveOfCycle(int lead, int cycle) {
  const auto& waves = CycleParameters[lead][cycle];
  if (waves[EcgParameter::kQ] > 0.25) return FirstWave::kQ;
  const bool tiny_r_counts =
      lead <= kLeadV2 && lead != kLeadAvl && LeadLevelMax[lead] < 6 && AtrialActivityLevel[lead] < 3;
  const float first_r = waves[EcgParameter::kFirstR];
  return first_r > 0.25 || (first_r >= 0.2 && tiny_r_counts) ? FirstWave::kR : FirstWave::kNeither;
}

struct Votes {
  int cycles = 0;
  int with_second_r = 0;
};

Votes VotesFor(const MeasuredLead& lead, FirstWave wave) {
  Votes votes;
  for (const int cycle : lead.cycles) {
    if (FirstWaveOfCycle(lead.number, cycle) != wave) continue;
    ++votes.cycles;
    votes.with_second_r += HasSecondR(lead.number, cycle);
  }
  return votes;
}

FirstWave FirstWaveOfLead(const MeasuredLead& lead) {
  const int all = lead.CycleCount();
  const Votes q = VotesFor(lead, FirstWave::kQ);
  const Votes r = VotesFor(lead, FirstWave::kR);
  // With certain diagnoses Q waves are expected, and fewer votes do.
  const bool q_expected = StTConditionFlag == 1;
  // Cycles with rSR' beside cycles with QR are the same complex, whose first R is often missed.
  const bool q_is_no_missed_r = r.with_second_r < 0.3 * r.cycles || q.with_second_r > 0.7 * q.cycles;

  if (q_expected && q.cycles > 0.3 * all && q_is_no_missed_r) return FirstWave::kQ;
  if (r.cycles > 0.4 * all && q.with_second_r < 0.3 * r.cycles) return FirstWave::kR;
  if (q.cycles > 0.4 * all && q_is_no_missed_r) return FirstWave::kQ;
  if (q.cycles > 0.6 * all) return FirstWave::kQ;
  if (r.cycles > 0.6 * all) return FirstWave::kR;
  const bool average_shows_r = lead.row[EcgParameter::kFirstR] >= 0.4;
  if (r.cycles > 0.3 * all && r.cycles >= q.cycles && average_shows_r && !q_expected) return FirstWave::kR;
  if (q.cycles + r.cycles < 0.49 * all) return FirstWave::kNeither;
  if (q_expected && q.cycles < 0.5 * all && r.cycles < 0.5 * all) return FirstWave::kNeither;
  return r.cycles > q.cycles ? FirstWave::kR : FirstWave::kQ;
}

bool Fits(const MeasuredLead& lead, int cycle, FirstWave first_wave) {
  const auto& waves = CycleParameters[lead.number][cycle];
  const float q = waves[EcgParameter::kQ];
  const float first_r = waves[EcgParameter::kFirstR];
  if (first_wave == FirstWave::kNeither) return (first_r < 0.35 && q < 0.35) || q > 0.85 * waves[EcgParameter::kR];
  if (first_wave == FirstWave::kQ) return q > 0.2;
  const bool needs_second_r = lead.codes[EcgLeadCode::kRs] == WaveCode::kSecondR;
  return first_r > 0.2 && q < 0.3 && (!needs_second_r || HasSecondR(lead.number, cycle));
}

/// The value of that cycle which all others are nearest to; there is at least one.
float MostCentralValue(int lead, const std::vector<int>& cycles, int parameter) {
  const auto value = [&](int cycle) -> float { return CycleParameters[lead][cycle][parameter]; };
  const auto distance_to_all = [&](int cycle) {
    float sum = 0.0F;
    for (const int other : cycles) sum += std::abs(value(cycle) - value(other));
    return sum;
  };
  return value(*std::ranges::min_element(cycles, {}, distance_to_all));
}

void TakeTypicalValues(const MeasuredLead& lead, const std::vector<int>& cycles) {
  for (const int parameter :
       {EcgParameter::kQ, EcgParameter::kFirstR, EcgParameter::kSecondR, EcgParameter::kR, EcgParameter::kFirstS,
        EcgParameter::kSecondS, EcgParameter::kS, EcgParameter::kTSharpness, EcgParameter::kQDuration}) {
    lead.row[parameter] = MostCentralValue(lead.number, cycles, parameter);
    CycleParameters[lead.number][kRepresentativeCycle][parameter] = lead.row[parameter];
  }
}

int FormOfComplex(const MeasuredLead& lead, FirstWave first_wave) {
  const float r = lead.row[EcgParameter::kR];
  const float s = lead.row[EcgParameter::kS];
  if (r + s <= 0.8F && r + lead.row[EcgParameter::kQ] <= 0.8F) return ComplexForm::kUnclear;
  if (first_wave != FirstWave::kNeither) return ComplexForm::kOrdinary;
  const bool splintered = lead.row[EcgParameter::kFirstS] <= 1.0 && lead.row[EcgParameter::kSecondR] > 0.3;
  if (s <= 1.0 || splintered) return ComplexForm::kUnclear;
  return r > 0.3F ? ComplexForm::kQr : ComplexForm::kQs;
}

void DecideWaveCodes(const MeasuredLead& lead) {
  const float first_r = lead.row[EcgParameter::kFirstR];
  const float second_r = lead.row[EcgParameter::kSecondR];
  const bool two_clear_r_waves = first_r > 0.5 && second_r > 0.5 && first_r + second_r > 1.9;
  SmallInt& split = lead.codes[EcgLeadCode::kRs];
  if (split == WaveCode::kSecondR && !two_clear_r_waves) split = WaveCode::kNotchedQrs;

  // Between "absent" and "clear" the codes of the averaged cycle stay.
  const float r = lead.row[EcgParameter::kR];
  if (r <= 0.3F) lead.codes[EcgLeadCode::kR] = WaveShape::kAbsent;
  if (r > 0.8F) lead.codes[EcgLeadCode::kR] = WaveShape::kPositive;
  if (lead.row[EcgParameter::kS] <= 0.3F) {
    lead.codes[EcgLeadCode::kS] = WaveShape::kAbsent;
  } else if (r > 0.8F) {
    lead.codes[EcgLeadCode::kS] = WaveShape::kNegative;
  }

  // A first R or a Q wave can pass for a delta wave, unless most cycles show one.
  const bool delta_in_most = lead.CyclesWith(EcgLeadCode::kWpw, WaveCode::kDeltaWave) > 0.5 * lead.CycleCount();
  if (!delta_in_most && (split == WaveCode::kSecondR || lead.row[EcgParameter::kQ] > 0.4)) {
    lead.codes[EcgLeadCode::kWpw] = 0;
  }
}

}  // namespace

bool SettleQrsWaves(const MeasuredLead& lead) {
  const FirstWave first_wave = FirstWaveOfLead(lead);
  std::vector<int> fitting = lead.cycles;
  std::erase_if(fitting, [&](int cycle) { return !Fits(lead, cycle, first_wave); });
  if (!fitting.empty()) {
    TakeTypicalValues(lead, fitting);
  } else if (!lead.HasRepresentativeCycle()) {
    lead.codes[EcgLeadCode::kComplex] = ComplexForm::kUnclear;
    return false;
  }

  // The rules that look for a deep S mean a deep QS as well.
  const float q = lead.row[EcgParameter::kQ];
  Single& s = lead.row[EcgParameter::kS];
  if (q > s && q > 10.0) s = q;

  lead.codes[EcgLeadCode::kComplex] = FormOfComplex(lead, first_wave);
  DecideWaveCodes(lead);
  lead.row[EcgParameter::kRs] = lead.row[EcgParameter::kR] + std::max<float>(q, s);
  return true;
}

}  // namespace ecg::measurement
