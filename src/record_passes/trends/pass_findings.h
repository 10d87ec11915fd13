#pragma once

#include <cstdint>

#include "base/numbers.h"
#include "base/table.h"
#include "base/value_sum.h"
#include "recording/answer_state.h"
#include "recording/lead_list.h"

namespace ecg {

// What one walk over the beats gathers for the lines and the summary of its pass. Most of it is only gathered with
// TextLogOn. Leads are positions in LeadList.

/// How many marks of one kind were met, and the beat of the latest.
struct MarkTally {
  int count = 0;
  int beat = 0;

  void Note(int marked_beat) {
    ++count;
    beat = marked_beat;
  }
};

/// The steps whose heart rate lay beyond a limit: their length in samples, the extreme rate and the beat that ended its
/// step.
struct RateExcursion {
  std::int64_t samples = 0;
  int rate = 0;
  int beat = 0;
};

struct RateExcursions {
  RateExcursion fast;
  RateExcursion slow{.rate = 1000};
};

// Indices of PassFindings::longest, and of the limits P_maxf.
inline constexpr int kPauseFinding = 1;
inline constexpr int kPqFinding = 2;
inline constexpr int kQtFinding = 3;

struct LongestInterval {
  float seconds = 0;
  int beat = 0;

  void Offer(double candidate_seconds, int candidate_beat) {
    if (static_cast<float>(candidate_seconds) > seconds)
      *this = {static_cast<float>(candidate_seconds), candidate_beat};
  }
};

/// The largest fall of a lead's T value, in tenths of a millimetre (0 or below), and the beat at which it was found.
struct TDrop {
  int fall = 0;
  int beat = 0;
};

/// The complexes of a lead added up, each above its own baseline.
struct ComplexSums {
  ComplexCurve<int> sums{};
  int count = 0;
};

struct PassFindings {
  /// By rhythm code, and by ConductionCode.
  Table<MarkTally, 2, 11> rhythm_onsets{};
  Table<MarkTally, 1, 4> conduction_changes{};
  RateExcursions rates;
  RateExcursions fibrillation_rates;
  /// Pause of a beat, PQ and QT of a step.
  Table<LongestInterval, kPauseFinding, kQtFinding> longest{};
  Table<TDrop, 1, kMaxLeads> t_drops{};

  /// Intervals of the last block, in samples; with AlarmMode those of all blocks.
  ValueSum last_block_rr;
  ValueSum last_block_pq;
  ValueSum last_block_qt;
  /// The complexes of the block that the signal window holds, from the start of P over `average_points` samples.
  Table<ComplexSums, 1, kMaxLeads> complexes{};
  int average_points = 0;
};

}  // namespace ecg
