/*
 * Runs the preparation for the wave search in stages, most of which finish all passes before the
 * next begins. The stages hand their results on through shared tables: CycleTEnd, filled first,
 * bounds the stretches in which MeasureAtrialActivity looks for atrial activity, and the resulting
 * level is set before the lead's signal is smoothed.
 */
#include "record_analysis/delineation/cycle_delineation.h"

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/delineation/normal_limits.h"
#include "record_analysis/delineation/signal_condensing.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/qrs/common_qrs_bounds.h"
#include "record_analysis/qrs/isoline.h"
#include "record_analysis/r_peaks/swing_amplitude.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg {
namespace {

// Later steps skip cycles that lack a landmark, so without this their entries would keep values
// from an earlier run.
void ClearCycleDelineation() {
  CycleTEnd.Fill(0);
  CycleQt.Fill(0);
  TpLength.Fill(0);
  TpSwing.Fill(0);
  for (const int lead : LeadsOfRecord()) {
    AtrialActivityLevel[lead] = 0;
    LeadAtrialWaveAmplitude[lead] = 0;
  }
  AtrialWaveAmplitudeSum = 0;
  LargestAtrialWaveAmplitude = 0;
  AtrialWaveRate = 0;
}

void FindTEnds(int pass) {
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CommonQrsOnset[pass][cycle] == 0) {
      // Without an onset there is nothing to measure the T wave from, so FindTEnd isn't called for
      // this cycle.
      CycleType[pass][cycle] = kExcludedCycle;
    } else {
      FindTEnd(pass, cycle);
    }
  }
  EstimateTEndBeforeFirstCycle(pass);
}

void MeasureAtrialActivity(int pass, int lead) {
  int long_stretches = 0;
  // Starts at 2 because the stretch begins in the cycle before.
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    const int onset = QrsPointTable[kQrsOnset][lead][cycle];
    const int t_end = CycleTEnd[pass][cycle - 1];
    if (QrsPointTable[kRPeak][lead][cycle] <= 0 || onset <= 0 || t_end <= 0) continue;

    // Above 100 beats a minute too little is left behind the T wave: the stretch takes in a part of it.
    const int qrs_end = QrsPointTable[kQrsEnd][lead][cycle - 1];
    // At a mean RR of 140, a QRS end at 220 and the next onset at 345, the stretch runs from 270
    // to 335 and is 65 samples long.
    const int from = PassMeanRR[pass] < 150 && qrs_end > 0 ? qrs_end + 50 : t_end;
    const int to = onset - 10;
    TpLength[lead][cycle] = to - from;
    TpSwing[lead][cycle] = MeasureSwingAmplitude(from, to, lead, SwingLength::kShort);
    if (to - from >= kLongTpStretch) ++long_stretches;
  }
  // Must follow the loop: it needs the final count of long stretches.
  AtrialActivityLevel[lead] = MeanTpSwing(pass, lead, long_stretches);
}

}  // namespace

void DelineateCycles() {
  ClearCycleDelineation();
  SetNormalLimits();
  for (const int lead : LeadsOfRecord()) CondenseLead(lead);

  for (int pass = 1; pass <= PassCount; ++pass) {
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) RefineCommonQrsOnset(pass, cycle);
  }
  for (int pass = 1; pass <= PassCount; ++pass) FindTEnds(pass);
  // Takes no pass, so the T ends of all passes have to be found by now.
  FitTEndsToTypicalQt();

  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) {
      MeasureAtrialActivity(pass, lead);
      SmoothBetweenComplexes(pass, lead);
      InsertQrsComplexes(pass, lead);
    }
  }
  // A loop of its own, so that the signals of all leads are finished before the atrial waves and
  // isolines are sought.
  for (int pass = 1; pass <= PassCount; ++pass) {
    AnalyzeAtrialWaves(pass);
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) FindIsoline(true, pass, cycle);
  }
}

}  // namespace ecg
