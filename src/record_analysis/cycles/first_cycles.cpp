#include "record_analysis/cycles/first_cycles.h"

#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/delete_cycle.h"
#include "record_analysis/cycles/reference_cycles.h"
#include "record_analysis/r_peaks/r_peak_search.h"
#include "record_analysis/record_setup.h"
#include "recording/conclusion_text.h"
#include "recording/processing_options.h"
#include "recording/text_tables.h"

namespace ecg {
namespace {

/// The stretch between the first or last cycle and the edge of the record counts as an interval only when it is about
/// as long as the others: an earlier or later cycle may lie outside the record.
constexpr double kWholeInterval = 0.93;

// ---- Positions. A cycle needs one point that lies at the same place of every complex, so that the intervals between
// cycles don't depend on the form of the QRS.

/// With one lead, an extra wave that only some of the complexes have decides which point is the steadiest.
int SteadiestPoint(int pass, int lead) {
  const auto point = [lead](int number, int cycle) -> int { return QrsPointTable[number][lead][cycle]; };
  bool extra_peaks = false;
  bool extra_troughs = false;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    extra_peaks |= point(3, cycle) > 0 || point(7, cycle) > 0;
    extra_troughs |= point(4, cycle) > 0 || (point(8, cycle) > 0 && point(8, cycle) < point(kQrsEnd, cycle));
  }
  if (extra_peaks && extra_troughs) return kQrsOnset;
  if (extra_peaks) return kTroughAfterR;
  if (extra_troughs) return kRPeak;
  return RefSAmplitude[lead] < RefRAmplitude[lead] ? kRPeak : kTroughAfterR;
}

int PositionInLead(int lead, int cycle, int point) {
  if (const int position = QrsPointTable[point][lead][cycle]; position > 0) return position;
  return QrsPointTable[point == kQrsOnset ? kRPeak : kQrsOnset][lead][cycle];
}

/// The QRS onset on which the leads agree best. The smallest leads are asked only when no other has an onset.
int AgreedOnset(int pass, int cycle) {
  const auto onset_in = [cycle](int lead) -> int { return QrsPointTable[kQrsOnset][lead][cycle]; };
  int agreed = 0;
  int least_distance = 0;
  for (int k = 1; k <= LeadCount && (k <= LeadCount - LeadLimit3 || agreed == 0); ++k) {
    const int onset = onset_in(PassLeadOrder[pass][k]);
    if (onset <= 0) continue;
    int distance = 0;
    for (int i = 1; i <= LeadCount; ++i) {
      const int other = onset_in(LeadOfPass(pass, i));
      if (other > 0) distance += std::abs(other - onset);
    }
    if (agreed == 0 || distance < least_distance) {
      agreed = onset;
      least_distance = distance;
    }
  }
  return agreed;
}

// ---- Intervals

/// Fills RRInterval and the mean of the pass. Behind a cycle without position no interval is known any more.
void MeasureIntervals(int pass) {
  const int reference_lead = PassLeadOrder[pass][1];
  const int point = LeadCount == 1 ? SteadiestPoint(pass, reference_lead) : 0;
  auto& intervals = RRInterval[pass];

  int previous = EdgeMargin;
  int position = 0;
  int sum = 0;
  int count = 0;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    position = LeadCount == 1 ? PositionInLead(reference_lead, cycle, point) : AgreedOnset(pass, cycle);
    if (position < 1 || previous < 1) {
      previous = 0;
      continue;
    }
    intervals[cycle - 1] = position - previous;
    if (cycle > 1) {
      sum += position - previous;
      ++count;
    }
    previous = position;
  }
  if (position > 0) intervals[Cikl[pass]] = RecordLength - EdgeMargin - position;

  PassMeanRR[pass] = RoundedMean(sum, count);
  InitialPassMeanRR[pass] = PassMeanRR[pass];
}

/// Excludes the first and the last cycle when they lie too close to the record's edges to be complete.
void ExcludeCutCycles(int pass) {
  constexpr int kRoomForT = 86;  // samples
  const int last = Cikl[pass];
  const double whole_interval = kWholeInterval * PassMeanRR[pass];
  auto& intervals = RRInterval[pass];

  if (intervals[0] < 0) CycleType[pass][1] = kExcludedCycle;
  if (intervals[0] < whole_interval) intervals[0] = 0;
  if (intervals[last] < kRoomForT) CycleType[pass][last] = kExcludedCycle;
  if (intervals[last] < whole_interval) intervals[last] = 0;
}

// ---- The first cycle. At the start of the record the search easily takes the rest of a complex, or a T wave, for an
// R peak.

/// Number of leads in which the first complex looks like the rest of one.
int CountFragments(int pass) {
  int fragments = 0;
  for (int i = 1; i <= LeadCount; ++i) {
    const int lead = LeadOfPass(pass, i);
    const int r_peak = QrsPointTable[kRPeak][lead][1];
    const int width = QrsWidth[lead][1];
    const bool wide = width > 1.25F * RefQrsWidth[lead];
    if (r_peak < 42 || (wide && ((r_peak < 106 && width > 19) || (r_peak < 112 && width > 38)))) ++fragments;
  }
  return fragments;
}

/// `against_mean` and `against_next` compare the interval behind the cycle with the mean and with the next interval.
bool IsFirstCycleDoubtful(int pass, float against_mean, float against_next) {
  const int r_peak = QrsPointTable[kRPeak][PassLeadOrder[pass][1]][1];
  const int fragments = against_mean < 0.88 || against_next < 0.88 ? CountFragments(pass) : 0;
  return fragments >= 2 || (fragments == 1 && LeadCount == 1) || r_peak <= EdgeMargin ||
         (against_mean < 1.06 && against_next < 1.06 && r_peak < 31);
}

void RemoveFirstCycle(int pass) {
  DeleteCycle(pass, 1);
  const int before = QrsPointTable[kRPeak][PassLeadOrder[pass][1]][1] - EdgeMargin;
  RRInterval[pass][0] = before < kWholeInterval * PassMeanRR[pass] ? 0 : before;
}

/// Excludes a doubtful first cycle, and removes it when the second one follows too soon. Then that is the first.
void CheckFirstCycle(int pass) {
  constexpr int kSmallestReference = 18;  // signal units
  const auto& intervals = RRInterval[pass];
  for (;;) {
    ChooseReferenceCycles(pass);
    if (RefQrsAmplitude[PassLeadOrder[pass][1]] < kSmallestReference) return AbortForLackOfCycles();

    const auto interval = static_cast<float>(intervals[1]);
    const float against_mean = interval / static_cast<float>(PassMeanRR[pass]);
    const float against_next = intervals[2] > 0 ? interval / static_cast<float>(intervals[2]) : 1.0F;
    if (IsFirstCycleDoubtful(pass, against_mean, against_next)) CycleType[pass][1] = kExcludedCycle;

    const bool too_close = against_mean < 0.85 && intervals[1] <= 129;
    if (CycleType[pass][1] != kExcludedCycle || !too_close) return;
    RemoveFirstCycle(pass);
  }
}

// ---- Objections of leads

/// True when the complex is far larger than the lead's others, as an artefact or a pacing spike makes it. Where a beat
/// is due, it may be larger.
bool IsFarTooLarge(int pass, int lead, int cycle) {
  if (OnsetSpikeAmplitude[lead][cycle] >= 1) return true;
  const int amplitude = QrsAmplitude[lead][cycle];
  const int reference = RefQrsAmplitude[lead];
  return amplitude > 10 * reference || (amplitude > 8 * reference && !IsBeatDue(pass, cycle, PassMeanRR[pass]));
}

void ExcludeObjectedCycles(int pass) {
  constexpr int kSmallestWitness = 40;  // signal units
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] != kOrdinaryCycle) continue;
    int weak = 0;
    int strong = 0;
    for (int i = 1; i <= LeadCount; ++i) {
      const int lead = LeadOfPass(pass, i);
      if (RefQrsAmplitude[lead] <= kSmallestWitness) continue;
      auto& status = CycleLeadStatus[lead][cycle];
      if (IsFarTooLarge(pass, lead, cycle)) status = kLeadFarTooLarge;
      if (status != 0) ++(status < kLeadBaselineMoves ? weak : strong);
    }
    if (weak >= LeadLimit4 || strong >= LeadLimit6) CycleType[pass][cycle] = kExcludedCycle;
  }
}

}  // namespace

void ListCycles(int pass) {
  constexpr int kFewestCycles = 3;
  constexpr int kAllowEarlierPeaks = 1;

  FindRPeaks(kAllowEarlierPeaks, pass);
  if (AbortFlag != 0) return;
  if (Cikl[pass] < kFewestCycles) return AbortForLackOfCycles();

  MeasureIntervals(pass);
  ExcludeCutCycles(pass);
  CheckFirstCycle(pass);
  if (AbortFlag != 0) return;
  ExcludeObjectedCycles(pass);
}

void AbortForLackOfCycles() {
  AbortFlag = 1;
  TConclLogger::ConclWriteLn(ONEECG, AnalysisMessages[2]);
}

}  // namespace ecg
