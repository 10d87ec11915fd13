#include "record_analysis/r_peaks/cycles_from_candidates.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/cycles/cycle_moves.h"
#include "record_analysis/r_peaks/peak_candidates.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

/// Peaks of two leads that are closer than this (160 ms) may be the same beat.
constexpr int PeakMatchTolerance = 40;

/// A position further away than any peak.
constexpr int kNoPeak = 1'000'000;

// Values of PeakCycleNumber beside the numbers of cycles.
constexpr int kNoCycle = 0;
/// The lead has a better candidate for the same beat.
constexpr int kSurplus = -1;

/// Which point of a candidate stands for it when R and S amplitude are equal.
enum class OnEqual { kPeak, kTrough };

class CandidateJoining {
 public:
  explicit CandidateJoining(const PassCandidates& candidates)
      : pass_(candidates.pass), candidates_(candidates), LeadCandidateCount(candidates.LeadCandidateCount) {}

  void Run() {
    Cikl[pass_] = 0;
    if (LeadCount == 1) {
      TakeAllCandidates();
      MeasureIntervals();
      return;
    }
    MergeReferenceLeads();
    MeasureIntervals();
    AddMissedBeats();
    RemoveUnusedCandidates();
    for (int cycle = 1; cycle <= Cikl[pass_]; ++cycle) {
      CycleOnsetPos = FindCommonPoint(kQrsOnset, cycle);
      CycleEndPos = FindCommonPoint(kQrsEnd, cycle);
      for (int i = 1; i <= LeadCount; ++i) {
        const int lead = LeadOfPass(pass_, i);
        if (!HasCycle(lead, cycle)) SearchMissingCycle(lead, cycle);
      }
    }
  }

 private:
  /// Position of the larger wave of a candidate, R or S.
  static int MainPeak(int lead, int slot, OnEqual on_equal) {
    const int r = RAmplitude[lead][slot];
    const int s = SAmplitude[lead][slot];
    const bool peak = r > s || (r == s && on_equal == OnEqual::kPeak);
    return QrsPointTable[peak ? kRPeak : kTroughAfterR][lead][slot];
  }

  // ---- A record of one lead

  /// There is no other lead to ask.
  void TakeAllCandidates() {
    const int lead = LeadOfPass(pass_, 1);
    Cikl[pass_] = LeadCandidateCount[lead];
    for (int slot = 1; slot <= LeadCandidateCount[lead]; ++slot) {
      CyclePeakPos[slot] = MainPeak(lead, slot, OnEqual::kPeak);
    }
  }

  // ---- Cycles of the reference leads

  /// Walks through the candidates of a reference lead.
  struct Cursor {
    int lead;
    int count;
    int slot = 1;

    bool AtEnd() const { return slot > count; }
    int Peak() const { return MainPeak(lead, slot, OnEqual::kPeak); }
  };

  /// Both reference leads together name the beats in the order of time; a beat counts when enough other leads have it.
  void MergeReferenceLeads() {
    Cursor first{candidates_.first_reference_lead, LeadCandidateCount[candidates_.first_reference_lead]};
    Cursor second{candidates_.second_reference_lead, LeadCandidateCount[candidates_.second_reference_lead]};
    while (!first.AtEnd() || !second.AtEnd()) {
      const bool take_first = second.AtEnd() || (!first.AtEnd() && first.Peak() <= second.Peak());
      Cursor& taken = take_first ? first : second;
      Cursor& other = take_first ? second : first;
      const int peak = taken.Peak();
      const bool same_beat = !other.AtEnd() && std::abs(other.Peak() - peak) < PeakMatchTolerance;
      if (same_beat) ++other.slot;
      ++taken.slot;
      AddConfirmedCycle(taken.lead, peak, taken.AtEnd() ? kNoPeak : taken.Peak());
    }
  }

  void AddConfirmedCycle(int found_in, int peak, int next_peak) {
    int confirming = 0;
    for (int i = 1; i <= LeadCount; ++i) {
      const int lead = LeadOfPass(pass_, i);
      if (lead != found_in && FindMatch(lead, peak, next_peak) > 0) ++confirming;
    }
    if (confirming < LeadLimit4 || Cikl[pass_] >= kMaxCycles) return;

    const int cycle = ++Cikl[pass_];
    CyclePeakPos[cycle] = peak;
    for (int i = 1; i <= LeadCount; ++i) {
      const int lead = LeadOfPass(pass_, i);
      if (const int slot = FindMatch(lead, peak, next_peak); slot > 0) PeakCycleNumber[lead][slot] = cycle;
    }
  }

  /// The lead's first free candidate that lies at the peak: nearer to it than to the next peak, and nearer than the
  /// lead's next candidate. 0 = none.
  int FindMatch(int lead, int peak, int next_peak) const {
    const int count = LeadCandidateCount[lead];
    for (int slot = 1; slot <= count; ++slot) {
      if (PeakCycleNumber[lead][slot] != kNoCycle) continue;
      const int position = MainPeak(lead, slot, OnEqual::kTrough);
      const int distance = std::abs(position - peak);
      if (distance >= PeakMatchTolerance || distance >= std::abs(position - next_peak)) continue;
      if (slot < count && distance >= std::abs(MainPeak(lead, slot + 1, OnEqual::kTrough) - peak)) continue;
      return slot;
    }
    return 0;
  }

  void MeasureIntervals() {
    int sum = 0;
    int count = 0;
    for (int cycle = 1; cycle < Cikl[pass_]; ++cycle) {
      intervals_[cycle] = CyclePeakPos[cycle + 1] - CyclePeakPos[cycle];
      sum += intervals_[cycle];
      if (intervals_[cycle] != 0) ++count;
    }
    RecordMeanRR = RoundedMean(sum, count);
  }

  // ---- Beats that the reference leads don't show

  void AddMissedBeats() {
    for (int rank = 1; rank <= LeadLimit7; ++rank) {
      const int lead = PassLeadOrder[pass_][rank];
      for (int slot = 1; slot <= LeadCandidateCount[lead]; ++slot) {
        if (PeakCycleNumber[lead][slot] == kNoCycle && IsMissedBeat(lead, slot)) InsertCycle(lead, slot);
      }
    }
  }

  /// A free candidate is a beat when more leads than necessary show it too, or when they are fewer but it fills a
  /// pause.
  bool IsMissedBeat(int lead, int slot) const {
    const int peak = MainPeak(lead, slot, OnEqual::kPeak);
    int confirming = 0;
    for (int i = 1; i <= LeadCount; ++i) {
      const int other = LeadOfPass(pass_, i);
      if (other == lead) continue;
      for (int k = 1; k <= LeadCandidateCount[other]; ++k) confirming += IsFreeNear(other, k, peak) ? 1 : 0;
    }
    if (confirming > LeadLimit4) return true;
    const bool trusted_lead =
        lead == candidates_.first_reference_lead && (confirming > 0 || RecordedLeadCount < kMaxLeads);
    return (confirming == LeadLimit4 || trusted_lead) && LiesInPause(QrsPointTable[kRPeak][lead][slot]);
  }

  bool IsFreeNear(int lead, int slot, int peak) const {
    return PeakCycleNumber[lead][slot] == kNoCycle &&
           std::abs(QrsPointTable[kRPeak][lead][slot] - peak) < PeakMatchTolerance;
  }

  bool LiesInPause(int r_peak) const {
    int before = Cikl[pass_];
    while (before > 0 && CyclePeakPos[before] >= r_peak) --before;
    return before > 0 && intervals_[before] > 1.7 * RecordMeanRR;
  }

  void InsertCycle(int lead, int slot) {
    const int last = Cikl[pass_] + 1;
    if (last > kMaxCycles) return;
    const int peak = MainPeak(lead, slot, OnEqual::kPeak);
    int cycle = 1;
    while (cycle < last && CyclePeakPos[cycle] <= peak) ++cycle;
    OpenGap(CyclePeakPos, cycle, last);
    CyclePeakPos[cycle] = peak;
    Cikl[pass_] = last;

    for (int i = 1; i <= LeadCount; ++i) {
      const int other = LeadOfPass(pass_, i);
      for (int& number : PeakCycleNumber[other]) number += number >= cycle ? 1 : 0;
      const int match = other == lead ? slot : FindNearest(other, peak);
      for (int k = 1; k <= LeadCandidateCount[other]; ++k) {
        if (k != match && IsFreeNear(other, k, peak)) PeakCycleNumber[other][k] = kSurplus;
      }
      if (match > 0) PeakCycleNumber[other][match] = cycle;
    }
  }

  int FindNearest(int lead, int peak) const {
    const auto& r_peaks = QrsPointTable[kRPeak][lead];
    int nearest = 0;
    for (int slot = 1; slot <= LeadCandidateCount[lead]; ++slot) {
      if (!IsFreeNear(lead, slot, peak)) continue;
      if (nearest == 0 || std::abs(r_peaks[slot] - peak) < std::abs(r_peaks[nearest] - peak)) nearest = slot;
    }
    return nearest;
  }

  // ---- The same cycles in every lead

  /// Removes what belongs to no cycle or is out of order, so that slots and cycles run in parallel.
  void RemoveUnusedCandidates() {
    for (int i = 1; i <= LeadCount; ++i) {
      const int lead = LeadOfPass(pass_, i);
      int& count = LeadCandidateCount[lead];
      for (int slot = 1; slot <= count;) {
        const int cycle_before = slot > 1 ? PeakCycleNumber[lead][slot - 1] : 0;
        if (PeakCycleNumber[lead][slot] > cycle_before) {
          ++slot;
          continue;
        }
        const auto close_gap = [&](auto& row) { CloseGap(row, slot, count); };
        ForEachQrsRowOfLead(lead, close_gap);
        close_gap(PeakCycleNumber[lead]);
        --count;
      }
    }
  }

  /// All cycles before this one already have their slots.
  bool HasCycle(int lead, int cycle) const {
    return cycle <= LeadCandidateCount[lead] && PeakCycleNumber[lead][cycle] == cycle;
  }

  /// The QRS onset or end of the cycle on which the largest leads agree best, 0 = they don't. A lead scores by how
  /// close its point is to those of the others; larger leads weigh more.
  int FindCommonPoint(int point, int cycle) const {
    const auto& order = PassLeadOrder[pass_];
    const int compared = RoundHalfEven(0.6 * LeadCount);
    const auto has_cycle = [&](int rank) { return HasCycle(order[rank], cycle); };
    const auto position = [&](int rank) { return QrsPointTable[point][order[rank]][cycle]; };

    int best_score = 5 * LeadCount;
    int best = 0;
    for (int i = 1; i <= compared; ++i) {
      if (!has_cycle(i)) continue;
      int score = 0;
      for (int j = 1; j <= compared; ++j) {
        if (j == i || !has_cycle(j)) continue;
        const int distance = std::abs(position(i) - position(j));
        if (distance < 5) score += (compared + 1 - i) * (compared + 1 - j) * (5 - distance);
      }
      if (score <= best_score) continue;
      best_score = score;
      best = position(i);
    }
    return best;
  }

  /// Gives the lead an empty slot for the cycle and searches the place where the other leads have it.
  void SearchMissingCycle(int lead, int cycle) {
    int& count = LeadCandidateCount[lead];
    count = std::min(count + 1, kMaxCycles);
    ForEachQrsRowOfLead(lead, [&](auto& row) {
      OpenGap(row, cycle, count);
      row[cycle] = 0;
    });
    OpenGap(PeakCycleNumber[lead], cycle, count);
    PeakCycleNumber[lead][cycle] = cycle;

    const int window_start = FindWindowStart(lead, cycle);
    AnalysisLimit = FindWindowEnd(lead, cycle);
    if (AnalysisLimit <= window_start) return;
    CopyLeadForSearch(lead, ExtendedLength);
    SelectPeakCandidates({
        .mode = PeakSearchMode::kOneCycle,
        .SearchLead = lead,
        .earlier_peaks = candidates_.earlier_peaks,
        .SlotIndex = cycle,
        .window_start = window_start,
        .cycle_peak = CyclePeakPos[cycle],
    });
  }

  int FindWindowStart(int lead, int cycle) const {
    const int peak = CyclePeakPos[cycle];
    int start = peak - 25;
    if (cycle > 1) start = std::max(start, QrsPointTable[kRPeak][lead][cycle - 1] + PeakMatchTolerance);
    start = CycleOnsetPos > 0 ? std::min(start, CycleOnsetPos - 4) : std::max(start, peak - 15);
    return std::max(start, 7);
  }

  /// The search keeps EdgeMargin samples away from the end that it is given.
  int FindWindowEnd(int lead, int cycle) const {
    const int peak = CyclePeakPos[cycle];
    const int next_peak = cycle < kMaxCycles ? QrsPointTable[kRPeak][lead][cycle + 1] : 0;
    int end = peak + PeakMatchTolerance;
    if (next_peak > 0) end = std::min(end, next_peak - PeakMatchTolerance);
    end = std::max(end, CycleEndPos > 0 ? CycleEndPos + 4 : peak + 20);
    return std::min(end + EdgeMargin, RecordLength - 4);
  }

  const int pass_;
  const PassCandidates& candidates_;
  Table<int, 1, kMaxLeads> LeadCandidateCount;
  /// By lead and slot.
  Table<int, 1, kMaxLeads, 0, kMaxCycles> PeakCycleNumber{};
  Table<int, 1, kMaxCycles> CyclePeakPos{};
  /// Of the cycle that the leads are searched for; 0 = none.
  int CycleOnsetPos = 0;
  int CycleEndPos = 0;
  /// Behind the cycles that the reference leads gave, by their numbers then.
  Table<int, 1, kMaxCycles> intervals_{};
};

}  // namespace

void JoinCandidatesIntoCycles(const PassCandidates& candidates) { CandidateJoining(candidates).Run(); }

}  // namespace ecg
