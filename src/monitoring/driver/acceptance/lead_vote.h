#pragma once

#include "monitoring/driver/stages.h"

namespace ecg::driver {

// The last chance to withdraw the beat under analysis before it is classified. First the leads vote on whether it is a
// QRS at all; then its size is weighed against its place in the rhythm (withdrawal_rules.cpp). The smaller it is, the
// less timing it takes.

/// How the beat compares with the forms. Sums are over the leads that are neither dead nor have jumped.
struct BeatSize {
  /// The interval before it is like the two before and the one after, in a recording with few pauses.
  bool regular = false;
  int good_leads = 0;
  /// Leads that are noisy or doubtful; leads in which it is clearly narrower than the present form.
  int poor_leads = 0;
  int narrow_leads = 0;
  /// Summed largest swings of the beat and of the present form.
  int swing_sum = 0;
  int form_swing_sum = 0;
  /// In how many leads it is much smaller than the form that it comes closest to in size.
  float small_leads = 0;
};

BeatSize WeighCurrentBeat(int good_leads);

/// Names kWithdrawCurrentBeat for a false beat, kRestoreHiddenComplex for an artefact, and otherwise
/// kMeasureCurrentBeat.
Stage ApplyWithdrawalRules(BeatSize size);

}  // namespace ecg::driver
