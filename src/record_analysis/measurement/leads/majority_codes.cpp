/*
 * Settles each of a lead's codes by counting the cycles that show it and comparing the count with
 * a share of all usable cycles. On entry the codes hold what the averaged cycle gave; a step
 * overwrites that, clears it or leaves it. The steps write through the references in the lead
 * straight into EcgResult. Each works on a code of its own, so none depends on another's outcome.
 */
#include "record_analysis/measurement/leads/majority_codes.h"

namespace ecg::measurement {
namespace {

/// Before a premature beat there is no room for atrial waves: only the ordinary cycles count.
void DecideAtrialWaves(const MeasuredLead& lead) {
  int ordinary = 0;
  int regular = 0;
  int extra_p = 0;
  int fibrillating = 0;
  for (const int cycle : lead.cycles) {
    if (CycleType[lead.pass][cycle] != kOrdinaryCycle) continue;
    const int waves = CycleFormCodes[lead.number][cycle][EcgLeadCode::kFibrillation];
    ++ordinary;
    regular += waves == WaveCode::kRegularLargeWaves;
    extra_p += waves == WaveCode::kExtraP;
    fibrillating += waves == WaveCode::kSmallWaves || waves == WaveCode::kMarkedWaves;
  }

  SmallInt& code = lead.codes[EcgLeadCode::kFibrillation];
  // Of 10 ordinary cycles, 4 regular and 2 with an extra P give the regular code; 3 regular, 4
  // extra and 3 fibrillating end in the last branch, as 6 > 5. Without ordinary cycles no test
  // holds and the code stays.
  if (regular + extra_p > 0.5 * ordinary && regular > extra_p) {
    code = WaveCode::kRegularLargeWaves;
  } else if (code == WaveCode::kRegularLargeWaves && extra_p + regular + fibrillating < 0.3 * ordinary) {
    code = 0;
  } else if (regular + fibrillating > 0.5 * ordinary) {
    code = WaveCode::kMarkedWaves;
  }
}

/// The code of the averaged cycle needs a third of the cycles behind it.
bool BacksAveragedCycle(const MeasuredLead& lead, int cycles) {
  // Strictly more than a third: 4 of 12 fail, 5 pass. Without cycles it is false, so the callers
  // drop the code.
  return 3 * cycles > lead.CycleCount() && lead.HasRepresentativeCycle();
}

void DecideDeltaWave(const MeasuredLead& lead) {
  const int with_delta = lead.CyclesWith(EcgLeadCode::kWpw, WaveCode::kDeltaWave);
  const bool fits_pre_excitation =
      lead.row[EcgParameter::kQrs] > 0.09 && lead.row[EcgParameter::kPq] < 0.14 && lead.row[EcgParameter::kQ] < 0.5;
  const bool prevails =
      with_delta >= 0.5 * lead.CycleCount() || (with_delta > 0.35 * lead.CycleCount() && fits_pre_excitation);
  // This share is of all cycles of the pass, not just the usable ones. With 5 delta waves in 8
  // usable cycles out of 20, 5 > 6 fails, and the code of the averaged cycle stays if that cycle
  // was not rejected.
  if (with_delta > 0.3 * Cikl[lead.pass] && prevails) {
    lead.codes[EcgLeadCode::kWpw] = WaveCode::kDeltaWave;
  } else if (!BacksAveragedCycle(lead, with_delta)) {
    lead.codes[EcgLeadCode::kWpw] = 0;
  }
}

void DecideSyndrome(const MeasuredLead& lead) {
  constexpr int kOsbornWave = 6;  // a large J wave
  const auto cycles_with = [&](int value) { return lead.CyclesWith(EcgLeadCode::kSyndrome, value); };
  const int below = cycles_with(WaveCode::kLateRFallsBelow);
  const int above = cycles_with(WaveCode::kLateRStaysAbove);
  const int level = cycles_with(WaveCode::kLateRFallsLevel);

  SmallInt& code = lead.codes[EcgLeadCode::kSyndrome];
  if (below + above + level > 0.3 * lead.CycleCount()) {
    if (below >= above && below >= level) {
      code = WaveCode::kLateRFallsBelow;
    } else {
      // A tie between these two goes to "above", while "below" has already won any tie for the
      // lead.
      code = above < level ? WaveCode::kLateRFallsLevel : WaveCode::kLateRStaysAbove;
    }
  } else if (cycles_with(WaveCode::kJWave) + cycles_with(kOsbornWave) > 0.3 * lead.CycleCount()) {
    code = WaveCode::kJWave;
  }
}

int SplitQrsCode(const MeasuredLead& lead) {
  const int cycles = lead.CycleCount();
  // Without this, 0 >= 0 below would report a second R for a lead with no cycles.
  if (cycles == 0) return 0;
  const int second_r = lead.CyclesWith(EcgLeadCode::kRs, WaveCode::kSecondR);
  const int notched = lead.CyclesWith(EcgLeadCode::kRs, WaveCode::kNotchedQrs);
  if (second_r >= 0.4 * cycles || (second_r > 0.3 * cycles && notched >= 0.5 * cycles)) return WaveCode::kSecondR;
  if (notched >= 0.3 * cycles) return WaveCode::kNotchedQrs;
  return BacksAveragedCycle(lead, second_r) ? lead.codes[EcgLeadCode::kRs] : 0;
}

}  // namespace

void DecideCodesByMajority(const MeasuredLead& lead) {
  DecideAtrialWaves(lead);
  DecideDeltaWave(lead);
  DecideSyndrome(lead);
  lead.codes[EcgLeadCode::kRs] = SplitQrsCode(lead);
}

}  // namespace ecg::measurement
