/*
 * Learns at which distance from the QRS onset the landmarks of a pass usually lie, and turns these
 * distances into places where a landmark is to be expected. SetTypicalOffsets fills TypicalOffset
 * from one well-supported cycle per landmark, and CompleteTypicalTEnd can fill a gap at the end of
 * T. ExpectLandmarks and SetAveragedCycleWindow then read the table, so it must be filled before
 * they can use typical distances.
 */
#include "record_analysis/delineation/comparison/typical_offsets.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/landmarks/landmark_record.h"

namespace ecg {
namespace {

constexpr int kLandmarksBehindOnset[] = {Landmark::kJPoint, Landmark::kTOnset, Landmark::kTEnd, Landmark::kUEnd};

// Above 0 before the onset, below 0 behind it: a P wave 40 samples ahead gives 40, a T end 90
// samples behind gives -90.
int OffsetIn(int pass, int cycle, int landmark) {
  return CycleQrsOnset[pass][cycle] - CyclePoint[landmark][pass][cycle];
}

void SetTypicalOffset(int pass, int landmark) {
  const int cycle = ChooseLandmarkCycle(pass, landmark);
  if (cycle > 0) TypicalOffset[landmark] = OffsetIn(pass, cycle, landmark);
}

void SetStartOfFirstCycle(int pass) {
  const int onset = CommonQrsOnset[pass][1];
  if (TypicalOffset[Landmark::kPOnset] <= 0 || onset <= 0) return;
  const int p_onset = onset - TypicalOffset[Landmark::kPOnset];
  if (p_onset <= 0) return;
  // With an onset at 100 and a P offset of 40, P should begin at 60 and the entry becomes 50.
  // ExpectLandmarks reads it as the T end before cycle 1.
  CycleTEnd[pass][0] = p_onset > 10 ? p_onset - 10 : p_onset;
  if (CycleQrsOnset[pass][1] == 0) CycleQrsOnset[pass][1] = onset;
}

}  // namespace

// Tolerance widens only until some cycle has enough support, so the closest agreement decides; on
// a tie the earlier cycle stays. A cycle doesn't support itself: of 10 cycles, 8 others must agree
// on a P landmark, 5 on a later one. P therefore needs at least five cycles.
int ChooseLandmarkCycle(int pass, int landmark) {
  std::vector<int> cycles;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] == kOrdinaryCycle && CyclePoint[landmark][pass][cycle] > 0) cycles.push_back(cycle);
  }
  // Atrial waves that keep their distance to only some of the complexes aren't conducted.
  const double least_support = (landmark < Landmark::kQrsOnset ? 0.8 : 0.5) * static_cast<double>(cycles.size());
  int chosen = 0;
  int best_support = 0;
  for (int tolerance = 2; tolerance <= 9 && chosen == 0; ++tolerance) {
    for (const int cycle : cycles) {
      const int offset = OffsetIn(pass, cycle, landmark);
      const auto agrees = [&](int other) { return std::abs(OffsetIn(pass, other, landmark) - offset) < tolerance; };
      const int support = static_cast<int>(std::ranges::count_if(cycles, agrees)) - 1;
      if (support < least_support || support <= best_support) continue;
      chosen = cycle;
      best_support = support;
    }
  }
  return chosen;
}

void SetTypicalOffsets(int pass) {
  SetTypicalOffset(pass, Landmark::kPOnset);
  for (const int landmark : kLandmarksBehindOnset) SetTypicalOffset(pass, landmark);
  SetStartOfFirstCycle(pass);
}

void ExpectLandmarks(int pass, int cycle) {
  ExpectedLandmark.Fill(0);
  ExpectedLandmark[Landmark::kJPoint] = CurrentQrsOnset + 40;
  if (DelineationSweep != 2 || CycleType[pass][cycle] != kOrdinaryCycle) return;

  const auto expected = [](int landmark) -> int {
    // Without a typical offset the J point falls back on the 40 samples set above, the other
    // landmarks on 0.
    return TypicalOffset[landmark] != 0 ? CurrentQrsOnset - TypicalOffset[landmark] : int{ExpectedLandmark[landmark]};
  };
  // P begins behind the T wave before it at the earliest, and is expected right there when no typical place is known.
  ExpectedLandmark[Landmark::kPOnset] = std::max<int>({expected(Landmark::kPOnset), 5, CycleTEnd[pass][cycle - 1]});
  for (const int landmark : kLandmarksBehindOnset) {
    ExpectedLandmark[landmark] = std::min(expected(landmark), RecordLength - 3);
  }
}

bool CompleteTypicalTEnd(int pass) {
  struct Qts {
    int sum = 0;
    int count = 0;
  } main_group, wide_group;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (!IsOrdinaryWithOnset(pass, cycle)) continue;
    // The other classes only count when class 0 has no cycle at all.
    Qts& group = CycleClass[pass][cycle] == 0 ? main_group : wide_group;
    group.sum += CycleTEnd[pass][cycle] - CycleQrsOnset[pass][cycle];
    ++group.count;
  }
  const Qts& qts = main_group.count > 0 ? main_group : wide_group;
  if (qts.count == 0) return false;
  if (TypicalOffset[Landmark::kTEnd] == 0 && TypicalOffset[Landmark::kUEnd] == 0) {
    // Negated to match OffsetIn: QT intervals of 90 and 94 samples give -92.
    TypicalOffset[Landmark::kTEnd] = -RoundedMean(qts.sum, qts.count);
  }
  return true;
}

void SetAveragedCycleWindow() {
  const int pq = TypicalOffset[Landmark::kPOnset];
  const int qt = -TypicalOffset[Landmark::kTEnd];
  const int room_for_p = pq > 0 ? pq + 15 : 65;
  // A P offset of 40 asks for 55 samples before the onset. If fewer remain beside the QT, the QT
  // keeps its room and P is cut.
  AveragedCyclePreOnset = qt > 0 ? std::min(room_for_p, kAveragedCycleLength - qt) : room_for_p;
}

}  // namespace ecg
