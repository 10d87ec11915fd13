#pragma once

#include "monitoring/p_waves/p_reference.h"

namespace ecg::atrial {

inline constexpr int kMaxNotchVotes = 10;

/// Fills an empty type from the beat under analysis and the two before it, and counts it. False when none of them has a
/// PQ: the type then stays unknown, whatever its leads have taken up.
[[nodiscard]] bool LearnPType(PReference& type);

/// Fills the leads that a type doesn't know yet from the same three beats.
void LearnMissingLeads(PReference& type);

/// Counts one more P wave, with or without a notch, in RefNotchVotes.
void VoteOnNotch(PReference& type, int lead, bool notched);

/// Renews RefPositiveSum and RefNegativeSum.
void SumUpPhases(PReference& type);

/// RefSwing summed over all leads.
int SwingSum(const PReference& type);

}  // namespace ecg::atrial
