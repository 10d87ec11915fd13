#include "record_analysis/p_waves/characteristic_p_waves.h"

#include <algorithm>
#include <vector>

#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/cycles/first_cycles.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/p_waves/characteristic_steps.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

/// A first cycle that begins earlier has lost its P wave to the start of the record.
constexpr int kEarliestOnset = 60;
/// After so long an interval a P wave stands free, whatever came before.
constexpr int kRestingInterval = 200;

void ClearPWaveResults() {
  Dpq.Fill(0);
  wes.Fill(0);
  dpq0 = 0;
  CyclePPosition.Fill(0);
  PPInterval.Fill(0);
  P_P_mean = 0;
  P_P_min = 0;
  RecordPDuration = 0;
  NarrowPDuration = 0;
  LeadCharacteristicCount.Fill(0);
  MeanAp1.Fill(0);
  MeanAp2.Fill(0);
  MeanPQ.Fill(0);
  Ap1_har.Fill(0);
  Ap2_har.Fill(0);
  wes_har.Fill(0);
}

bool IsEnough(int cycle_count) { return cycle_count >= 5 * RecordTenSecondUnits; }

/// The leads that can be believed about the P wave of a cycle.
struct PVotes {
  int leads = 0;
  float size_sum = 0;
};

PVotes VotesFor(int pass, int cycle) {
  PVotes votes;
  for (const int lead : LeadsOfPass(pass)) {
    const PWave wave = PWaveOf(lead, cycle);
    if (RecordedLeadCount >= 6 && !IsSafeFromTWave(pass, lead, cycle, wave.pq)) continue;
    if (!IsAcceptedIn(lead, cycle)) continue;
    ++votes.leads;
    votes.size_sum += wave.size;
  }
  return votes;
}

/// How many leads have to vote for a cycle. In a fast heart V2 to V5 can't: with limb leads switched off, fewer may be
/// left than LeadLimit6 asks for, and no cycle would ever do.
int VotesNeeded() {
  return std::min<int>(LeadLimit6, static_cast<int>(std::ranges::count_if(LeadsOfRecord(), rhythm::ShowsAtria)));
}

/// Finds the cycles of a pass whose P waves are about as large as most.
class CharacteristicCycleSearch {
 public:
  explicit CharacteristicCycleSearch(int pass) : pass_(pass) {}

  /// False when the pass has too few cycles to judge P waves by.
  bool Run() {
    CharacteristicCycleMarks[pass_].Fill(0);
    if (CycleQrsOnset[pass_][1] < kEarliestOnset) CycleQrsOnset[pass_][1] = 0;

    CollectCandidates(/*with_premature=*/false);
    if (!IsEnough(CharacteristicCycleCount[pass_])) CollectCandidates(/*with_premature=*/true);
    // A pacemaker or a changing conduction may leave a single beat of the typical form.
    const int least_count = PacemakerFlag != 0 || WideQrsGroupKind != WideQrsKind::kNone ? 1 : 2;
    if (CharacteristicCycleCount[pass_] < least_count) return false;

    const float usual_size = UsualSize();
    for (const double share : {0.7, 0.5, 0.25}) {
      MarkCyclesAbove(share * usual_size);
      if (IsEnough(CharacteristicCycleCount[pass_])) break;
    }
    return true;
  }

 private:
  bool IsPremature(int cycle) const {
    const int pattern = RRPatternCode[pass_][cycle];
    return (pattern == kPrematureWithPausePattern || pattern == kPrematureWithoutPausePattern) &&
           RRInterval[pass_][cycle - 1] <= kRestingInterval;
  }

  void CollectCandidates(bool with_premature) {
    candidate_sizes_.clear();
    const int votes_needed = VotesNeeded();
    for (int cycle = 1; cycle <= Cikl[pass_]; ++cycle) {
      const bool typical = CycleType[pass_][cycle] < kExcludedCycle && CycleQrsOnset[pass_][cycle] > 0 &&
                           ReferenceFormMatch[pass_][cycle] > 0;
      votes_[cycle] = typical && (with_premature || !IsPremature(cycle)) ? VotesFor(pass_, cycle) : PVotes{};
      const auto [leads, size_sum] = votes_[cycle];
      // The second of two passes has most of the leads with large T waves.
      if (leads >= votes_needed || (pass_ == 2 && PassCount == 2 && leads >= 2)) candidate_sizes_.push_back(size_sum);
    }
    CharacteristicCycleCount[pass_] = candidate_sizes_.size();
  }

  /// Mean over the candidates, without one that stands far above all others; 0 for a single candidate.
  float UsualSize() const {
    if (candidate_sizes_.size() < 2) return 0;
    std::vector<float> sizes = candidate_sizes_;
    const auto largest = std::ranges::max_element(sizes);
    const bool stands_alone = std::ranges::count_if(sizes, [&](float size) { return size > 0.8 * *largest; }) == 1;
    if (Cikl[pass_] > 8 && stands_alone) sizes.erase(largest);

    float sum = 0;
    for (const float size : sizes) sum += size;
    return sum / static_cast<float>(sizes.size());
  }

  /// Whether the start of the record or the T wave of an ectopic beat leave the P wave alone.
  bool HasUndisturbedP(int cycle) const {
    if (cycle == 1) return CommonQrsOnset[pass_][1] > 50;
    const int interval = RRInterval[pass_][cycle - 1];
    return CycleType[pass_][cycle - 1] < kExcludedCycle || interval > kRestingInterval || interval > 0.8 * RecordMeanRR;
  }

  void MarkCyclesAbove(double least_size) const {
    CharacteristicCycleCount[pass_] = 0;
    for (int cycle = 1; cycle <= Cikl[pass_]; ++cycle) {
      if (HasUndisturbedP(cycle) && votes_[cycle].leads > LeadLimit2 && votes_[cycle].size_sum > least_size) {
        CharacteristicCycleMarks[pass_][cycle] = 1;
        ++CharacteristicCycleCount[pass_];
      }
    }
  }

  int pass_;
  /// Only cycles of the typical form get votes.
  Table<PVotes, 1, kMaxCycles> votes_;
  /// PVotes::size_sum of the cycles with enough votes.
  std::vector<float> candidate_sizes_;
};

}  // namespace

void FindCharacteristicPWaves() {
  if (IrregularRRFlag != 0) p_waves::RemoveWavesTiedToT();
  ClearPWaveResults();
  for (int pass = 1; pass <= PassCount; ++pass) {
    if (!CharacteristicCycleSearch(pass).Run()) {
      AbortForLackOfCycles();
      return;
    }
  }
  p_waves::EstimatePqOfCycles();
  for (int pass = 1; pass <= PassCount; ++pass) {
    const p_waves::PqOfLeads pq_of_pair = p_waves::ChooseReferencePair(pass);
    for (const int lead : LeadsOfPass(pass)) p_waves::MeasureCharacteristicP(pass, lead, pq_of_pair[lead]);
  }
}

}  // namespace ecg
