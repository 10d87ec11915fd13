#include <algorithm>
#include <cmath>

#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/characteristic_steps.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pq_interval.h"

namespace ecg::p_waves {
namespace {

/// The work grows with the third power of the number of cycles, so the first ten seconds have to do.
constexpr int kSearchedSamples = 2500;

/// The height that two phases have in common, less a penalty for their difference.
float CommonHeight(float first, float second) {
  const float lower = std::min(first, second);
  const float half_difference = std::fabs(first - second) / 2;
  return half_difference < 0.8 * lower ? lower - half_difference : static_cast<float>(0.2 * lower);
}

/// Raises a score for PQ values that agree and lowers it for those that don't.
float WeighByPq(float score, float difference) {
  return difference <= 0.02 ? static_cast<float>(score * (1.4 - 20 * difference)) : score / (50 * difference);
}

bool ShowsPq(int lead, int cycle) { return IsAcceptedIn(lead, cycle) && PWaveOf(lead, cycle).pq > 0; }

class ReferencePairSearch {
 public:
  explicit ReferencePairSearch(int pass) : pass_(pass) {}

  PqOfLeads Run() {
    const Pair best = BestPair();
    for (const int lead : LeadsOfPass(pass_)) {
      // The other leads keep the means of the last pair that they showed.
      if (best.first > 0 && CharacteristicLeadFlag(lead)) TakeMeans(lead, best);
    }
    return mean_pq_;
  }

 private:
  struct Pair {
    int first = 0;
    int second = 0;
  };

  bool TakesPart(int cycle) const {
    return CharacteristicCycleMarks[pass_][cycle] > 0 && CycleQrsOnset[pass_][cycle] < kSearchedSamples;
  }
  bool IsCandidate(int cycle) const { return TakesPart(cycle) && Dpq[pass_][cycle] > 0 && wes[pass_][cycle] > 0; }

  /// Leaves the weights of its leads in wes_har.
  Pair BestPair() {
    Pair best;
    float best_score = -10'000;
    for (int first = 1; first <= Cikl[pass_]; ++first) {
      if (!IsCandidate(first)) continue;
      for (int second = 1; second <= Cikl[pass_]; ++second) {
        if (second == first || !IsCandidate(second)) continue;
        const float score = Examine({first, second});
        if (score <= best_score) continue;
        best_score = score;
        best = {first, second};
        for (const int lead : LeadsOfPass(pass_)) wes_har[lead] = lead_weights_[lead];
      }
    }
    return best;
  }

  /// Returns the score of the pair, and leaves its means and the weights of its leads.
  float Examine(Pair pair) {
    float score = 0;
    for (const int lead : LeadsOfPass(pass_)) {
      lead_weights_[lead] = 0;
      if (!ShowsPq(lead, pair.first) || !ShowsPq(lead, pair.second)) continue;
      TakeMeans(lead, pair);
      score += WeighLead(lead, pair);
    }
    const int last_lead = LeadOfPass(pass_, LeadCount);
    for (int third = 1; third <= Cikl[pass_]; ++third) {
      if (third == pair.first || third == pair.second || !TakesPart(third)) continue;
      if (!IsAcceptedIn(last_lead, third)) continue;
      for (const int lead : LeadsOfPass(pass_)) {
        if (ShowsPq(lead, third)) score += LikenessOfThird(lead, pair, third);
      }
    }
    const float pq_difference = std::min(std::fabs(Dpq[pass_][pair.first] - Dpq[pass_][pair.second]), 0.03F);
    return score * (1 - 30 * pq_difference) * wes[pass_][pair.first] * wes[pass_][pair.second];
  }

  void TakeMeans(int lead, Pair pair) {
    const PWave first = PWaveOf(lead, pair.first);
    const PWave second = PWaveOf(lead, pair.second);
    Ap1_har[lead] = (first.positive + second.positive) / 2;
    Ap2_har[lead] = (first.negative + second.negative) / 2;
    mean_pq_[lead] = (first.pq + second.pq) / 2;
  }

  /// Sets the weight of the lead and returns its share of the score.
  float WeighLead(int lead, Pair pair) {
    const PWave first = PWaveOf(lead, pair.first);
    const PWave second = PWaveOf(lead, pair.second);
    const float positive = CommonHeight(first.positive, second.positive);
    const float negative = CommonHeight(first.negative, second.negative);
    const float off_cycles =
        std::fabs(first.pq - Dpq[pass_][pair.first]) + std::fabs(second.pq - Dpq[pass_][pair.second]);
    lead_weights_[lead] = WeighByPq(std::max(positive, negative), off_cycles);
    return WeighByPq(WeighByPq(std::max(positive + negative, 0.0F), off_cycles), std::fabs(first.pq - second.pq));
  }

  float LikenessOfThird(int lead, Pair pair, int third) const {
    const PWave wave = PWaveOf(lead, third);
    const float common = CommonHeight(Ap1_har[lead], wave.positive) + CommonHeight(Ap2_har[lead], wave.negative);
    const float off_pair =
        std::fabs(mean_pq_[lead] - wave.pq) + std::fabs(2 * wave.pq - Dpq[pass_][pair.first] - Dpq[pass_][pair.second]);
    return WeighByPq(std::max(common, 0.0F), off_pair);
  }

  int pass_;
  PqOfLeads mean_pq_{};
  Table<float, 1, kMaxLeads> lead_weights_{};
};

}  // namespace

PqOfLeads ChooseReferencePair(int pass) { return ReferencePairSearch(pass).Run(); }

}  // namespace ecg::p_waves
