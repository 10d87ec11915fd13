#include "record_analysis/r_peaks/r_peak_search.h"

#include <algorithm>

#include "record_analysis/cycles/cycle_moves.h"
#include "record_analysis/cycles/lead_ranking.h"
#include "record_analysis/r_peaks/cycles_from_candidates.h"
#include "record_analysis/r_peaks/peak_candidates.h"
#include "record_analysis/r_peaks/single_lead_calibration.h"
#include "record_analysis/record_setup.h"
#include "recording/processing_options.h"

namespace ecg {
namespace {

/// The part of the record in which the leads are compared: ten seconds.
constexpr int kComparedSamples = 2500;

/// The three largest of some values, 0 where there are fewer.
struct LargestThree {
  int first = 0;
  int second = 0;
  int third = 0;

  void Add(int value) {
    third = std::max(third, std::min(second, value));
    second = std::max(second, std::min(first, value));
    first = std::max(first, value);
  }
};

void ClearSlots(int lead, int last) {
  ForEachQrsRowOfLead(lead, [last](auto& row) {
    for (int slot = 0; slot <= last; ++slot) row[slot] = 0;
  });
  for (int slot = 1; slot <= last; ++slot) CycleNoise[slot] = 0;
}

/// Swing that the lead's beats have at least, judged by its first candidates. Sets RefQrsAmplitude.
int EstimateAmplitudeLevel(int lead, int count) {
  LargestThree swings;
  for (int slot = 1; slot <= count; ++slot) swings.Add(QrsAmplitude[lead][slot]);
  RefQrsAmplitude[lead] = swings.second;
  const bool third_is_no_beat = swings.third < 30 && 5 * swings.third < swings.second;
  return third_is_no_beat ? swings.second : swings.third;
}

/// Fills the lead's slots with its candidates and returns their number. A preliminary search shows what a beat of the
/// lead looks like, then the whole lead is searched.
int FindLeadCandidates(int lead, bool earlier_peaks) {
  CopyLeadForSearch(lead, ExtendedLength);
  PeakSearch search{.mode = PeakSearchMode::kPreliminary, .SearchLead = lead, .earlier_peaks = earlier_peaks};
  const int count = SelectPeakCandidates(search);
  search.LeadAmplitudeLevel = EstimateAmplitudeLevel(lead, count);
  if (LeadCount == 1) {
    const SingleLeadBeats beats = CalibrateSingleLead(lead, count);
    if (beats.smallest_swing > 0) search.LeadAmplitudeLevel = beats.smallest_swing;
    search.LeadAmplitudeLevel = std::min<int>(search.LeadAmplitudeLevel, RefQrsAmplitude[lead]);
    search.SingleLeadMeanRR = beats.mean_rr;
  }

  ClearSlots(lead, kPreliminaryCandidates);
  search.mode = PeakSearchMode::kWholeLead;
  return SelectPeakCandidates(search);
}

/// Sets RefRAmplitude and RefSAmplitude to what three beats of the lead reach.
void MeasureLeadAmplitudes(int lead, int count) {
  LargestThree r_amplitudes;
  LargestThree s_amplitudes;
  for (int slot = 1; slot <= count; ++slot) {
    if (QrsPointTable[kRPeak][lead][slot] >= kComparedSamples) continue;
    r_amplitudes.Add(RAmplitude[lead][slot]);
    s_amplitudes.Add(SAmplitude[lead][slot]);
  }
  RefRAmplitude[lead] = r_amplitudes.third;
  RefSAmplitude[lead] = s_amplitudes.third;
}

/// Chooses the two leads with the most candidates among the largest three leads, as far as they are about as large as
/// the first. False = no lead shows beats.
bool ChooseReferenceLeads(PassCandidates& candidates) {
  const auto& order = PassLeadOrder[candidates.pass];
  const int largest = LargerAmplitude(order[1]);
  if (largest == 0) return false;

  int most = 0;
  int second_most = 0;
  for (int i = 1; i <= std::min<int>(LeadCount, 3); ++i) {
    const int lead = order[i];
    if (LargerAmplitude(lead) <= 0.45 * largest) continue;
    const int count = candidates.LeadCandidateCount[lead];
    if (count > most) {
      second_most = most;
      candidates.second_reference_lead = candidates.first_reference_lead;
      most = count;
      candidates.first_reference_lead = lead;
    } else if (count > second_most) {
      second_most = count;
      candidates.second_reference_lead = lead;
    }
  }
  if (candidates.second_reference_lead == 0) candidates.second_reference_lead = candidates.first_reference_lead;
  return true;
}

}  // namespace

void FindRPeaks(int flag, int pass) {
  PassCandidates candidates{.pass = pass, .earlier_peaks = flag != 0};
  AnalysisLimit = RecordLength - 4;
  for (int i = 1; i <= LeadCount; ++i) {
    const int lead = LeadOfPass(pass, i);
    ClearSlots(lead, kMaxCycles);
    const int count = FindLeadCandidates(lead, candidates.earlier_peaks);
    MeasureLeadAmplitudes(lead, count);
    candidates.LeadCandidateCount[lead] = count;
  }

  OrderLeadsByAmplitude(pass, PassLeadOrder[pass]);
  if (ChooseReferenceLeads(candidates)) {
    JoinCandidatesIntoCycles(candidates);
  } else {
    AbortFlag = 1;
  }
}

}  // namespace ecg
