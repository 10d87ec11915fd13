#include "record_analysis/cycles/missed_cycles.h"

#include <algorithm>
#include <cstdlib>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/cycle_moves.h"
#include "record_analysis/cycles/cycle_remeasurement.h"
#include "record_analysis/cycles/missed_complex.h"

namespace ecg {
namespace {

/// Complexes of two leads within this distance are the same beat.
constexpr int MissedComplexTolerance = 50;

bool IsPauseToSearch(int pass, int cycle) {
  const int pause_start = CommonQrsEnd[pass][cycle - 1];
  const int pause_end = CommonQrsOnset[pass][cycle];
  return CycleType[pass][cycle - 1] < kOtherFormCycle && RRPatternCode[pass][cycle] == kAfterPausePattern &&
         pause_start > 0 && pause_end > 0 && pause_end - pause_start > 1.5F * RecordMeanRR;
}

void ClearMissedComplex(int lead) {
  for (auto* position : {&MissedComplexPeak, &MissedComplexTrough, &MissedComplexOnset, &MissedComplexEnd}) {
    (*position)[lead] = 0;
  }
  for (auto* measure : {&MissedComplexAmplitude, &MissedComplexWidth, &MissedComplexRAmplitude,
                        &MissedComplexSAmplitude, &MissedComplexRWidth, &MissedComplexSWidth}) {
    (*measure)[lead] = 0;
  }
}

void SearchLead(int mode, int lead, int cycle, int start, int end) {
  CopyLeadForSearch(lead, WorkLength);
  ComplexSearchPos = start;
  AnalysisLimit = end;
  ComplexSearchRefAmp = RefQrsAmplitude[lead];
  SearchMissedComplex(mode, lead, cycle);
}

/// Searches every lead behind the T wave of the cycle before the pause, for one mean interval at most.
void SearchPause(int pass, int cycle) {
  const int start = CommonQrsEnd[pass][cycle - 1] + 55;
  const int end = std::min(start + RecordMeanRR, CommonQrsOnset[pass][cycle] - 35);
  for (int i = 1; i <= LeadCount; ++i) {
    const int lead = LeadOfPass(pass, i);
    ClearMissedComplex(lead);
    SearchLead(kGapSearch, lead, cycle, start, end);
  }
}

bool AreSameBeat(int lead, int other) {
  return std::abs(MissedComplexPeak[lead] - MissedComplexPeak[other]) < MissedComplexTolerance;
}

/// The lead whose complex most other leads confirm, the larger complex deciding between equals; 0 when too few do.
int FindConfirmedLead(int pass) {
  int best_lead = 0;
  int most = -1;
  for (int i = 1; i <= LeadCount; ++i) {
    const int lead = LeadOfPass(pass, i);
    if (MissedComplexPeak[lead] <= 0) continue;
    int confirming = 0;
    for (int j = 1; j <= LeadCount; ++j) confirming += j != i && AreSameBeat(lead, LeadOfPass(pass, j));
    if (confirming > most ||
        (confirming == most && most > 0 && MissedComplexAmplitude[lead] > MissedComplexAmplitude[best_lead])) {
      best_lead = lead;
      most = confirming;
    }
  }
  const int needed = LeadCount < 7 ? 1 : 2;
  return most >= needed ? best_lead : 0;
}

/// Makes room for a new cycle; a full table loses its last one.
void InsertCycle(int pass, int cycle) {
  Cikl[pass] = std::min(Cikl[pass] + 1, kMaxCycles);
  RRPatternCode[pass][cycle] = 0;  // the pause is about to end, also for the cycle behind it
  const int last = Cikl[pass];
  const auto open_gap = [&](auto& row) { OpenGap(row, cycle, last); };
  ForEachQrsRow(pass, open_gap);
  ForEachBaselineRow(pass, open_gap);
  open_gap(RRPatternCode[pass]);

  CycleType[pass][cycle] = kOtherFormCycle;
}

/// Searches a lead again, closely around the complex of another lead. The new cycle has its place already, but
/// CommonQrsOnset still holds the onset of the one behind it.
void SearchAround(int confirmed_lead, int pass, int lead, int cycle) {
  constexpr int kReach = 40;
  const int peak = MissedComplexPeak[confirmed_lead];
  const int start = std::max({peak - kReach, 7, CommonQrsEnd[pass][cycle - 1] + 35});
  int end = std::min(peak + kReach, RecordLength - 4);
  if (cycle < kMaxCycles && QrsPointTable[kRPeak][lead][cycle + 1] > 0) {
    end = std::min(end, CommonQrsOnset[pass][cycle] - MissedComplexTolerance);
  }
  ClearMissedComplex(lead);
  if (start < end) SearchLead(kConfirmationSearch, lead, cycle, start, end);
}

void StoreComplex(int lead, int cycle) {
  for (int point = kQrsOnset; point <= kQrsEnd; ++point) QrsPointTable[point][lead][cycle] = 0;
  QrsPointTable[kQrsOnset][lead][cycle] = MissedComplexOnset[lead];
  QrsPointTable[2][lead][cycle] = MissedComplexOnset[lead];
  QrsPointTable[kRPeak][lead][cycle] = MissedComplexPeak[lead];
  QrsPointTable[kTroughAfterR][lead][cycle] = MissedComplexTrough[lead];
  QrsPointTable[kQrsEnd][lead][cycle] = MissedComplexEnd[lead];
  QrsAmplitude[lead][cycle] = MissedComplexAmplitude[lead];
  QrsWidth[lead][cycle] = MissedComplexWidth[lead];
  RAmplitude[lead][cycle] = MissedComplexRAmplitude[lead];
  SAmplitude[lead][cycle] = MissedComplexSAmplitude[lead];
  RWidth[lead][cycle] = MissedComplexRWidth[lead];
  SWidth[lead][cycle] = MissedComplexSWidth[lead];
  CycleLeadStatus[lead][cycle] = 0;
  IsolineLength[lead][cycle] = 0;
  IsolinePoint[lead][cycle] = 0;
  IsolineSlope[lead][cycle] = 0.0F;
  OnsetOffIsoline[lead][cycle] = 0;
}

/// Divides the interval of the pause between the new cycle and the one before it.
void SplitInterval(int pass, int cycle) {
  auto& intervals = RRInterval[pass];
  const int pause = intervals[cycle - 1];
  intervals[cycle - 1] = CommonQrsOnset[pass][cycle] - CommonQrsOnset[pass][cycle - 1];
  intervals[cycle] = pause - intervals[cycle - 1];
}

void AddMissedCycle(int pass, int cycle, int confirmed_lead) {
  InsertCycle(pass, cycle);
  for (int i = 1; i <= LeadCount; ++i) {
    const int lead = LeadOfPass(pass, i);
    if (!AreSameBeat(confirmed_lead, lead)) SearchAround(confirmed_lead, pass, lead, cycle);
    if (AreSameBeat(confirmed_lead, lead)) {
      StoreComplex(lead, cycle);
    } else {
      QrsPointTable[kRPeak][lead][cycle] = 0;  // the lead doesn't have this cycle
    }
  }
  CommonQrsOnset[pass][cycle] = 0;
  CommonQrsEnd[pass][cycle] = 0;
  RemeasureCycle(pass, cycle);
  if (CommonQrsOnset[pass][cycle] > 0) SplitInterval(pass, cycle);
}

}  // namespace

void FillPauses(int pass) {
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (!IsPauseToSearch(pass, cycle)) continue;
    SearchPause(pass, cycle);
    if (const int lead = FindConfirmedLead(pass); lead != 0) AddMissedCycle(pass, cycle, lead);
  }
}

}  // namespace ecg
