#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/landmarks/st_t/st_t_steps.h"
#include "record_analysis/measurement/qt_interval.h"

namespace ecg::right_side {
namespace {

/// The vertex that lies farthest from the baseline on one side.
struct Extreme {
  int side;        ///< 1 = above, -1 = below
  int vertex = 0;  ///< 0 = none
  int size = 0;    ///< its distance from the baseline
};

class TVertexChoice : StTStep {
 public:
  using StTStep::StTStep;

  TVertices Run(int qrs_end_vertex);

 private:
  int SearchStart() const;
  void FindExtremes(int qrs_end_vertex);
  bool LiesBehindExpectedEnd(const Extreme& extreme) const;
  int StHeightBefore(const Extreme& extreme) const;
  void DropSlightExtreme(const Extreme& earlier, int st_height);
  bool FirstBelongsToSt(const TVertices& apexes, int first_size, int second_size) const;

  Extreme high_{1};
  Extreme low_{-1};
};

TVertices TVertexChoice::Run(int qrs_end_vertex) {
  FindExtremes(qrs_end_vertex);
  if (high_.vertex == 0 && low_.vertex == 0) return {};

  Extreme& earlier = high_.vertex < low_.vertex ? high_ : low_;
  Extreme& later = high_.vertex < low_.vertex ? low_ : high_;
  int st_height = 0;
  if (earlier.vertex > 0) {
    if (LiesBehindExpectedEnd(later)) {
      later.vertex = 0;
    } else {
      st_height = StHeightBefore(earlier);
      DropSlightExtreme(earlier, st_height);
    }
  }

  TVertices apexes;
  apexes.first = earlier.vertex > 0 ? earlier.vertex : later.vertex;
  apexes.second = earlier.vertex > 0 ? later.vertex : 0;
  // One vertex on the baseline can be both extremes; it counts as the high one then.
  sign_ = apexes.first == high_.vertex ? 1 : -1;
  apexes.entry_angle = TowardsT(qrs_end_vertex);

  if (apexes.second > 0 && FirstBelongsToSt(apexes, earlier.size - st_height, later.size)) {
    apexes.first = apexes.second;
    apexes.second = 0;
    sign_ = -sign_;
  }
  return apexes;
}

/// The sample up to which no T apex is expected. It comes sooner at a fast rate and behind a wide complex.
int TVertexChoice::SearchStart() const {
  const int j = j_point_.at;
  if (RecordMeanRR < 100 || j - qrs_onset_.at >= 40) return j + 10;
  const int start = j + (RecordMeanRR < 180 ? 13 : 17);

  const bool t_end_is_sure = cycle_ > 0 && std::abs(CycleQt[pass_][cycle_] - TypicalQt) <= 10;
  if (!t_end_is_sure) return start;
  const int expected_j = ExpectedLandmark[Landmark::kJPoint];
  const int quarter = RoundHalfEven(0.25 * (CycleTEnd[pass_][cycle_] - j));
  return std::max(start, (expected_j > 0 ? std::min(j, expected_j) : j) + quarter);
}

void TVertexChoice::FindExtremes(int qrs_end_vertex) {
  const int start = SearchStart();
  for (int vertex = qrs_end_vertex + 1; vertex <= VertexCount(); ++vertex) {
    const int position = VertexSample(vertex);
    if (position <= start || position >= D2 - 5) continue;
    const int height = AmplitudeAt(lead_, position);
    const bool still_returns_from_qrs = position < start + 15 && height * SegmentAngle(vertex - 1) < 0;
    if (still_returns_from_qrs) continue;

    for (Extreme* extreme : {&high_, &low_}) {
      if (extreme->side * height >= extreme->size) {
        extreme->size = extreme->side * height;
        extreme->vertex = vertex;
      }
    }
  }
}

bool TVertexChoice::LiesBehindExpectedEnd(const Extreme& extreme) const {
  const int expected_end = ExpectedLandmark[Landmark::kTEnd];
  return expected_end > 0 && VertexSample(extreme.vertex) > expected_end + 10;
}

/// How far the ST segment lies on the side of the extreme already.
int TVertexChoice::StHeightBefore(const Extreme& extreme) const {
  const int position = j_point_.at + RoundHalfEven(0.4 * (VertexSample(extreme.vertex) - j_point_.at));
  return extreme.side * AmplitudeAt(lead_, NearestValue(position));
}

/// Drops an extreme that is tiny and the smaller one. The earlier one, unless it is a wave of its own, only counts with
/// what it adds to a displaced ST segment.
void TVertexChoice::DropSlightExtreme(const Extreme& earlier, int st_height) {
  const int position = VertexSample(earlier.vertex);
  const bool signal_runs_into_it = earlier.side * (Level(position) - Level(position - kBlockLength)) >= 0;
  const bool is_own_wave = signal_runs_into_it && earlier.size - st_height >= (earlier.side > 0 ? 3 : 4);

  int height = high_.size;
  int depth = low_.size;
  if (!is_own_wave) (earlier.side > 0 ? height : depth) -= st_height;

  if ((2 * depth < height && depth < 4) || (depth < height && depth < 3)) low_.vertex = 0;
  if ((depth > 2 * height && height < 3) || (depth > height && height < 2)) high_.vertex = 0;
}

/// An extreme soon after the J point, to which the signal only drifts, is a displaced ST segment and no phase of T.
bool TVertexChoice::FirstBelongsToSt(const TVertices& apexes, int first_size, int second_size) const {
  const int first = apexes.first;
  const int lead_in = VertexSample(first) - j_point_.at;
  const int swing = VertexSample(apexes.second) - VertexSample(first);
  const int st_angle = RoundHalfEven(ChordDegrees(j_point_.at, VertexSample(first)));
  if (lead_in > 35 || (sign_ < 0 && lead_in >= 30 && st_angle <= -3)) return false;

  const int approach = TowardsT(first - 1);
  const bool approach_is_long = SegmentLength(first - 1) >= 15;
  const bool is_smaller = first_size < 0.7692307692307692 * second_size;
  const bool drifts = approach < 5 || (approach < 9 && (approach_is_long || swing > lead_in)) ||
                      (approach < 14 && approach_is_long && is_smaller);
  const bool comes_too_early = lead_in < 0.4 * swing;
  const bool is_far_from_second = sign_ * st_angle < 5 && swing >= 35 && apexes.second - first > 3;
  if (!drifts && !comes_too_early && !is_far_from_second) return false;

  // It is a phase all the same when it has an upstroke of its own behind the J point.
  const bool has_upstroke = first > 2 && VertexSample(first - 2) >= j_point_.at && approach >= 5 &&
                            (TowardsT(first - 2) > 25 || BendTowardsT(first - 1) > 2);
  return !(has_upstroke && swing < lead_in);
}

}  // namespace

TVertices ChooseTVertices(StTCycle& st_t, int qrs_end_vertex) { return TVertexChoice(st_t).Run(qrs_end_vertex); }

}  // namespace ecg::right_side
