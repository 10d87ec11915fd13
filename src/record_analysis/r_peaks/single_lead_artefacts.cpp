/*
 * Tells artefacts from real cycles by two signs in RecordSignal: a swing around the R peak far
 * above the lead's reference amplitude, and a steep change of level between neighbouring QRS
 * onsets. SettleLeadStatus needs both to exclude a cycle, while DropRhythmOfArtefacts acts on the
 * first alone. The cycle tables, Cikl and RefQrsAmplitude must be filled before.
 */
#include "record_analysis/r_peaks/single_lead_artefacts.h"

#include <algorithm>
#include <cstdlib>

#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

/// True when the signal within a second of the R peak swings far more than the lead's QRS complexes.
bool IsSwingTooLarge(int lead, int cycle) {
  constexpr int kReach = 250;
  const LeadSignal& signal = RecordSignal[lead];
  const int r_peak = QrsPointTable[kRPeak][lead][cycle];
  const int end = std::min<int>(r_peak + kReach, RecordLength - 9);
  int lowest = signal[r_peak];
  int highest = lowest;
  for (int i = std::max(r_peak - kReach, 3); i < end; ++i) {
    lowest = std::min<int>(lowest, signal[i]);
    highest = std::max<int>(highest, signal[i]);
  }
  const int swing = highest - lowest;
  // The fixed limit protects leads with small complexes: a reference of 60 needs a swing above
  // 250, not 180, while a reference of 100 needs one above 300.
  return swing > 3 * RefQrsAmplitude[lead] && swing > 250;
}

/// True when the baseline rises or falls steeply between the QRS onsets of two neighbouring cycles.
bool IsBaselineSteep(int lead, int cycle) {
  const LeadSignal& signal = RecordSignal[lead];
  const int onset = QrsPointTable[kQrsOnset][lead][cycle];
  const int next_onset = QrsPointTable[kQrsOnset][lead][cycle + 1];
  const int change = std::abs(signal[next_onset] - signal[onset]);
  // Onsets 200 samples apart must differ by more than 160 units.
  return static_cast<float>(change) / static_cast<float>(next_onset - onset) > 0.8;
}

bool IsArtefact(int pass, int lead, int cycle) {
  // One steep side is enough. The first cycle has no neighbour before it and the last none behind,
  // so these sides aren't looked at.
  return IsSwingTooLarge(lead, cycle) &&
         ((cycle > 1 && IsBaselineSteep(lead, cycle - 1)) || (cycle < Cikl[pass] && IsBaselineSteep(lead, cycle)));
}

}  // namespace

void SettleLeadStatus(int pass) {
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    auto& type = CycleType[pass][cycle];
    if (type == kOrdinaryCycle) continue;
    for (int i = 1; i <= LeadCount; ++i) {
      const int lead = LeadOfPass(pass, i);
      if (LeadCount > 1) {
        CycleLeadStatus[lead][cycle] = 0;
      } else if (type >= kOtherFormCycle && IsArtefact(pass, lead, cycle)) {
        type = kExcludedCycle;
        CycleLeadStatus[lead][cycle] = kLeadBaselineMoves;
      }
    }
  }
}

void DropRhythmOfArtefacts(int pass) {
  if (LeadCount > 1) return;
  const int lead = LeadOfPass(pass, 1);
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (RRPatternCode[pass][cycle] == 0 || !IsSwingTooLarge(lead, cycle)) continue;
    RRPatternCode[pass][cycle] = 0;
    CycleLeadStatus[lead][cycle] = kLeadBaselineMoves;
  }
}

}  // namespace ecg
