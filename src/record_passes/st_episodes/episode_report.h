#pragma once

#include <string>

#include "base/numbers.h"

namespace ecg {

/// A closed ST episode: a record of "ep_st.tmp". Times are 5-second steps.
struct Ep_st_ {
  /// Position in LeadList.
  Packed<SmallInt> Lead;
  /// kElevation or kDepression.
  Packed<SmallInt> Kind;
  Packed<SmallInt> StartStep;
  Packed<SmallInt> EndStep;
  Packed<Integer> unused_1;
  Packed<Integer> unused_2;
  /// Millimetres.
  Packed<Single> Peak;
  Packed<SmallInt> PeakStep;
  Packed<Integer> unused_3;
};
static_assert(sizeof(Ep_st_) == 26);

/// StEpisodePeak in millimetres.
float StPeakMillimetres(int kind, int lead);

/// Appends the lead's open episode, which ends at that step, to the file; only with TextLogOn and ConclusionFileFlag,
/// and without AlarmMode. Raises an Error when the file can't be written.
void ReportStEpisode(int kind, int lead, int end_step);

/// The episode in words.
std::string StEpisodeText(const Ep_st_& episode);

}  // namespace ecg
