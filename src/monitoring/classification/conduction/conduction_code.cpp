#include "monitoring/classification/conduction/conduction_code.h"

#include <optional>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/beat_tables.h"
#include "recording/lead_limits.h"
#include "recording/lead_list.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

/// 0 when fewer than two complexes have a duration.
int MeanQrsDuration(int last) {
  int sum = 0;
  int count = 0;
  for (int complex = kCurrentComplex; complex <= last; ++complex) {
    const int duration = ComplexWindow[complex].Measures[kQrsMeasure];
    if (duration <= 0) continue;
    sum += duration;
    ++count;
  }
  return count > 1 ? RoundedMean(sum, count) : 0;
}

// ---- Pre-excitation: a delta wave that begins right behind P, or within it

/// A beat without a P wave counts as one with a short PQ.
bool DoPWavesSuggestPreExcitation(int last) {
  const PReference& usual = CurrentPReference();
  int low_p_waves = 0;
  for (int beat = NextBeat - kCurrentComplex; beat >= NextBeat - last && beat >= 1; --beat) {
    if (BeatPQ[beat] < usual.RefPQ - Dur30) return true;
    const bool is_low = BeatPAmplitudeSum[beat] < 0.6 * (usual.RefPositiveSum + usual.RefNegativeSum);
    if (PWaveTypes[beat] > 0 && is_low) ++low_p_waves;
  }
  return low_p_waves > 1;
}

bool RunShowsPreExcitation(int first, int last) {
  int slurred_leads = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    int slurs = 0;
    for (int complex = first; complex <= last; ++complex) {
      if (ComplexWindow[complex].SetC[lead][kNotchElement] == kSlurWidth) ++slurs;
    }
    if (slurs > 1) ++slurred_leads;
  }
  return slurred_leads > LeadQuorum || (slurred_leads > 0 && DoPWavesSuggestPreExcitation(last));
}

// ---- Bundle branch block: the leads over the ventricle that is excited late show a split R wave

enum class Side { kNeither, kLeft, kRight };

/// A recorder of two to four leads has its channels listed as I, II, III and aVR, wherever its electrodes lie. There
/// the channel tells the side: of two or three the first is V2 and the second V5.
Side SideOf(int lead) {
  if (RecordedLeadCount >= 2 && RecordedLeadCount <= 4) {
    const int channel = LeadIndexMap[lead];
    const int right_channel = RecordedLeadCount == 4 ? 3 : 1;
    return channel == right_channel ? Side::kRight : channel == right_channel + 1 ? Side::kLeft : Side::kNeither;
  }
  return IsLeftLead(LeadList[lead]) ? Side::kLeft : IsRightLead(LeadList[lead]) ? Side::kRight : Side::kNeither;
}

bool HasManyLeads() { return LeadCount >= 5; }

/// The height of a double R wave, or of a high notch.
std::optional<int> HeightOfSplitR(const QrsComplex& complex, int lead) {
  const LeadElements& sizes = complex.SetA[lead];
  if (sizes[kRElement] > 15 && sizes[kSecondRElement] > 15) return sizes[kTopElement];
  const int notch = sizes[kNotchElement];
  const bool is_high = notch > 0.4 * sizes[kTopElement] || notch > 40;
  const bool is_before_s = complex.SetB[lead][kNotchElement] < complex.SetB[lead][kBottomElement];
  if (is_high && (is_before_s || !HasManyLeads())) return notch;
  return std::nullopt;
}

struct SplitRWaves {
  int count = 0;
  /// Their sum; with many leads their mean.
  int height = 0;
};

SplitRWaves SplitRWavesOn(Side side, int first, int last) {
  SplitRWaves waves;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (SideOf(lead) != side) continue;
    for (int complex = first; complex <= last; ++complex) {
      const std::optional<int> height = HeightOfSplitR(ComplexWindow[complex], lead);
      if (!height) continue;
      ++waves.count;
      waves.height += *height;
    }
  }
  if (HasManyLeads()) waves.height = RoundedMean(waves.height, waves.count);
  return waves;
}

/// The side with more split R waves is blocked, or else the one with far higher ones.
int KindOfBlock(int first, int last) {
  const SplitRWaves left = SplitRWavesOn(Side::kLeft, first, last);
  const SplitRWaves right = SplitRWavesOn(Side::kRight, first, last);
  const int least_count = HasManyLeads() ? 2 : 1;
  if (left.count >= least_count && left.count > right.count) return kLeftBundleBranchBlock;
  if (right.count >= least_count && right.count > left.count) return kRightBundleBranchBlock;
  if (left.count == 0) return kWorseConduction;
  if (left.height > 2 * right.height) return kLeftBundleBranchBlock;
  return right.height > 2 * left.height ? kRightBundleBranchBlock : kWorseConduction;
}

}  // namespace

int ChooseConductionCode(int first, int last) {
  const int duration = MeanQrsDuration(last);
  if (duration < QrsWidthOfForm(CurrentForm) - Dur20) return kNormalConduction;
  if (duration < (QrsWidthLimit - 0.01) * Dur1000) return kWorseConduction;
  return RunShowsPreExcitation(first, last) ? kPreExcitation : KindOfBlock(first, last);
}

}  // namespace ecg
