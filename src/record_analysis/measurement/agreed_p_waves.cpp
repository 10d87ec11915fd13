#include "record_analysis/measurement/agreed_p_waves.h"

#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "recording/record_signal.h"

namespace ecg {
namespace {

struct AtrialWave {
  int apex = 0;  ///< 0 = none
  int height = 0;

  bool SameAs(const AtrialWave& other) const { return other.apex > 0 && std::abs(apex - other.apex) <= 16; }
};

AtrialWave WaveBefore(int lead, int cycle) { return {CyclePWavePosition[lead][cycle], CyclePWavePeak[lead][cycle]}; }
AtrialWave WaveInT(int lead, int cycle) { return {CycleTPoint[lead][cycle], CycleTAmplitude[lead][cycle]}; }

/// Where there is a choice, V2 to V5 are left out: their large T and U waves pass for P waves.
bool ShowsPWavesWell(int lead) { return LeadCount < 6 || lead <= kLeadV1 || lead == kLeadV6; }

struct Support {
  int other_leads = 0;
  /// Heights of the wave in all of its leads, in the unit of EcgResult.
  float weight = 0.0F;

  void AddHeight(int height) { weight = static_cast<float>(weight + height * 0.1); }
};

class CycleAgreement {
 public:
  CycleAgreement(int pass, int cycle) : pass_(pass), cycle_(cycle) {}

  void Run() {
    SearchAgain();
    ChooseWaveBefore();
    if (best_count_ < LeadLimit2 || (best_count_ == LeadLimit2 && DenyingLeads() > LeadLimit2)) RejectWaveBefore();
    if (TWavePPosition[pass_][cycle_] > 0) ChooseWaveInT();
  }

 private:
  void SearchAgain() const {
    if (cycle_ == 1) return;
    for (const int lead : LeadsOfPass(pass_)) {
      if (ShowsPWavesWell(lead) && CyclePWavePosition[lead][cycle_] == 0) FindInterCycleWave(pass_, cycle_, lead);
    }
  }

  /// What one lead sees in a T wave, another may see before the next cycle: `seen_otherwise` gives that wave of a
  /// lead. The only lead of a record confirms itself.
  Support SupportOf(int lead, AtrialWave (&seen)(int, int), auto seen_otherwise) const {
    const AtrialWave wave = seen(lead, cycle_);
    Support support;
    support.AddHeight(wave.height);
    for (const int other : LeadsOfPass(pass_)) {
      if (other == lead && LeadCount != 1) continue;
      const AtrialWave match = wave.SameAs(seen(other, cycle_)) ? seen(other, cycle_) : seen_otherwise(other);
      if (!wave.SameAs(match)) continue;
      ++support.other_leads;
      support.AddHeight(match.height);
    }
    return support;
  }

  void ChooseWaveBefore() {
    const auto in_previous_t = [this](int lead) { return cycle_ > 1 ? WaveInT(lead, cycle_ - 1) : AtrialWave{}; };
    Single& best_weight = CycleExtraPWaveWeight[pass_][cycle_];
    for (const int lead : LeadsOfPass(pass_)) {
      if (!ShowsPWavesWell(lead) || CyclePWavePosition[lead][cycle_] <= 0) continue;
      const Support support = SupportOf(lead, WaveBefore, in_previous_t);
      if (support.other_leads <= best_count_ && support.weight <= best_weight) continue;
      best_count_ = support.other_leads;
      best_weight = support.weight;
      CycleExtraPWave[pass_][cycle_] = CyclePWavePosition[lead][cycle_];
    }
  }

  /// Leads with a P wave so clear that they would show a second one, and show none although another lead does.
  int DenyingLeads() const {
    bool claimed = false;
    int count = 0;
    for (const int lead : LeadsOfPass(pass_)) {
      if (!ShowsPWavesWell(lead)) continue;
      if (CyclePWavePosition[lead][cycle_] > 0) {
        claimed = true;
      } else if (cycle_ > 1 && CycleTPoint[lead][cycle_ - 1] == 0 &&
                 CycleParameters[lead][cycle_][EcgParameter::kP] > 1.3) {
        ++count;
      }
    }
    return claimed ? count : 0;
  }

  void RejectWaveBefore() {
    best_count_ = 0;
    CycleExtraPWave[pass_][cycle_] = 0;

    // With a very long PQ, some leads take the cycle's own P wave for an extra one.
    const float pq = Dpq[pass_][cycle_];
    if (pq <= dpq0 + 0.2) return;
    const int p_onset = CycleQrsOnset[pass_][cycle_] - RoundHalfEven(pq * kSamplesPerSecond);
    for (const int lead : LeadsOfPass(pass_)) {
      Integer& apex = CyclePWavePosition[lead][cycle_];
      if (std::abs(p_onset - apex) < 20) apex = 0;
    }
  }

  void ChooseWaveInT() {
    const auto before_next = [this](int lead) {
      return cycle_ < Cikl[pass_] ? WaveBefore(lead, cycle_ + 1) : AtrialWave{};
    };
    Single& best_weight = CycleTWaveMarkWeight[pass_][cycle_];
    for (const int lead : LeadsOfPass(pass_)) {
      if (CycleTPoint[lead][cycle_] <= 0) continue;
      const Support support = SupportOf(lead, WaveInT, before_next);
      if (support.other_leads <= best_count_ && support.weight <= best_weight) continue;
      best_count_ = support.other_leads;
      best_weight = support.weight;
      CycleTWaveMark[pass_][cycle_] = CycleTSecondPoint[lead][cycle_];
    }
  }

  const int pass_;
  const int cycle_;
  /// Other leads that confirm the wave chosen last; the first wave in T competes with the one before the cycle.
  int best_count_ = 0;
};

}  // namespace

void AgreeOnExtraPWaves() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) CycleAgreement(pass, cycle).Run();
  }
}

}  // namespace ecg
