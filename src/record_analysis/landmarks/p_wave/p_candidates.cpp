#include "record_analysis/landmarks/p_wave/p_candidates.h"

#include <algorithm>
#include <limits>

#include "base/rounding.h"
#include "record_analysis/landmarks/left_landmarks.h"

namespace ecg {
namespace p_landmarks {
namespace {

bool LiesBefore(int vertex, int position) {
  return VertexSample(vertex) < position || (VertexApex(vertex) != 0 && VertexApex(vertex) < position);
}

/// Where the signal turns or levels off at the vertex; 0 = it only bends.
int TurningPoint(int vertex) {
  const int turn = SegmentAngle(vertex - 1) * SegmentAngle(vertex);
  if (VertexApex(vertex) > 0) return VertexApex(vertex);
  if (turn < 0) return VertexSample(vertex);
  if (VertexKink(vertex) > 0) return VertexKink(vertex);
  return turn == 0 ? VertexSample(vertex) : 0;
}

class CandidateSearch : LeftLandmarks {
 public:
  CandidateSearch(int lead, int wave_sign) : LeftLandmarks(lead), sign_(wave_sign) {}

  CandidateList List() {
    Candidate reference = ReferenceWave();
    if (qrs_onset_ - reference.apex > kFarFromQrs) LowerEnd(reference);
    if (!HasVertex(FirstVertexBefore(reference.onset))) return list_;
    LowerOnset(reference);
    MeasureReference(reference);

    // Behind a P wave so far from the QRS there is room for other waves: the list then starts at the QRS.
    if (sign_ <= 0 || qrs_onset_ - reference.apex <= kFarFromQrs) list_.waves[++list_.count] = reference;
    vertex_ = FirstVertexBefore(LastOnset());
    while (HasVertex(vertex_) && list_.count < kMaxCandidates) ListNextWave();
    return list_;
  }

 private:
  static constexpr int kFarFromQrs = 40;  // samples

  // ---- The wave with which the others are compared

  Candidate ReferenceWave() const {
    const int foot = p_first_apex_ > 0 ? p_first_apex_ : p_onset_;
    if (sign_ > 0) return {.onset = foot, .apex = p_apex_, .end = p_end_ > 0 ? p_end_ : qrs_onset_};

    const int fall_to_qrs = Level(p_end_) - Level(qrs_onset_);
    const bool has_room = p_end_ > p_apex_ && qrs_onset_ - p_end_ >= 10 && qrs_onset_ - p_apex_ >= 25;
    if (has_room && fall_to_qrs >= 3 && 2 * fall_to_qrs > Level(foot) - Level(p_apex_)) {
      return {.onset = p_apex_, .apex = p_end_, .end = qrs_onset_};
    }
    if (p_first_apex_ > 0) return {.onset = p_onset_, .apex = p_first_apex_, .end = p_apex_};
    const int apex = ExtremeShortlyBefore(p_onset_, 1);
    return {.onset = ExtremeShortlyBefore(apex, -1), .apex = apex, .end = p_apex_};
  }

  /// The highest (`sign` = 1) or lowest sample from `last` back to `first`; the latest of equal ones.
  int Extreme(int first, int last, int sign) const {
    int best = last;
    for (int i = last; i >= first; --i) {
      if (HasValue(i) && (!HasValue(best) || sign * Level(i) > sign * Level(best))) best = i;
    }
    return best;
  }

  int ExtremeShortlyBefore(int position, int sign) const {
    return Extreme(std::max(position - 20, VertexSample(VertexCount()) + 1), position, sign);
  }

  /// The end is the lowest vertex between the apex and the QRS.
  void LowerEnd(Candidate& wave) const {
    for (int vertex = FirstVertexBefore(qrs_onset_ + 1); HasVertex(vertex); ++vertex) {
      if (LiesBefore(vertex, wave.apex + 1)) break;
      if (Level(VertexSample(vertex)) <= Level(wave.end)) wave.end = VertexSample(vertex);
    }
  }

  /// The onset follows the signal as long as that falls on.
  void LowerOnset(Candidate& wave) const {
    const int limit = wave.onset - 30;
    for (int vertex = FirstVertexBefore(wave.onset); HasVertex(vertex) && !LiesBefore(vertex, limit); ++vertex) {
      const int level = Level(VertexSample(vertex));
      if (level > Level(wave.onset) + 1) break;
      if (level < Level(wave.onset)) wave.onset = VertexSample(vertex);
    }
  }

  int Rise(const Candidate& wave) const { return Level(wave.apex) - Level(wave.onset); }
  int Fall(const Candidate& wave) const { return Level(wave.apex) - Level(wave.end); }
  /// Halves are rounded up.
  int MeanLimb(const Candidate& wave) const { return RoundHalfEven((Rise(wave) + Fall(wave) + 0.1) * 0.5); }

  void MeasureReference(Candidate& wave) {
    const bool one_limb_is_cut = sign_ < 0 || qrs_onset_ - wave.apex < 10;
    wave.height = one_limb_is_cut ? std::max(Rise(wave), Fall(wave)) : MeanLimb(wave);
    wave.width = wave.end - wave.onset;
    list_.reference_height = wave.height;
    list_.reference_slope = wave.width > 0 ? SlopeOf(wave.height, wave.width) : 0.0F;
    reach_ = wave.width > 40 ? wave.width + 5 : std::max(wave.width + 15, 35);
  }

  // ---- The waves before it

  int LastOnset() const { return list_.count > 0 ? list_.waves[list_.count].onset : int{qrs_onset_}; }

  /// Walks to the next top and on to the lowest point before it.
  void ListNextWave() {
    Candidate wave;
    int angle_at_apex = 0;
    int lowest_level = std::numeric_limits<int>::max();
    for (; HasVertex(vertex_); ++vertex_) {
      if (wave.onset != 0 && VertexSample(vertex_) < LastOnset() - reach_) break;
      const int point = TurningPoint(vertex_);
      if (point == 0) continue;
      if (IsNewApex(wave, point)) {
        wave = {.apex = point};
        angle_at_apex = SegmentAngle(vertex_);
      } else if (Level(point) < std::min(Level(wave.apex), lowest_level) && wave.apex - point >= 5 &&
                 SegmentAngle(vertex_) >= 0) {
        wave.onset = point;
        lowest_level = Level(point);
      }
    }

    if (wave.onset > 0) {
      vertex_ = 1;
      while (HasVertex(vertex_) && VertexSample(vertex_) >= wave.onset) ++vertex_;
      Add(wave);
    } else if (wave.apex != 0 && angle_at_apex < 0) {
      // The polyline has ended on the limb of the wave.
      wave.onset = wave.apex - InitialD1 < 38 ? int{InitialD1} : Extreme(wave.apex - 37, wave.apex - 5, -1);
      Add(wave);
    }
  }

  /// A higher point belongs to the same wave when it is near, or when no foot lies in between.
  bool IsNewApex(const Candidate& wave, int point) const {
    if (wave.apex == 0) return true;
    const bool is_near = wave.apex - point <= 15;
    if (Level(point) > Level(wave.apex)) return is_near || wave.onset == 0;
    return Level(point) == Level(wave.apex) && is_near && SegmentAngle(vertex_) < 0;
  }

  int EndOfWaveAt(int apex) const {
    if (LastOnset() - apex <= 20) return LastOnset();
    int vertex = VertexCount();
    while (vertex > 1 && VertexSample(vertex) < apex + 5) --vertex;
    while (vertex > 1 && VertexSample(vertex - 1) - apex <= 25 && SegmentAngle(vertex - 1) > 3) --vertex;
    return VertexSample(vertex);
  }

  void Add(Candidate wave) {
    wave.end = EndOfWaveAt(wave.apex);
    wave.height = MeanLimb(wave);
    if (list_.count > 0) {
      // A lower hump right behind the wave is a part of it.
      const Candidate& later = list_.waves[list_.count];
      if (later.apex - wave.apex < 25 && later.height + 2 < wave.height) {
        wave.end = later.end;
        --list_.count;
      }
    }
    wave.width = wave.end - wave.onset;
    list_.waves[++list_.count] = wave;
  }

  const int sign_;
  CandidateList list_;
  /// So far before the onset of a wave is the foot of the next one looked for.
  int reach_ = 0;
  int vertex_ = 0;
};

/// Before the first cycle there may be too little signal; behind a rejected cycle it is unknown what belongs to that.
bool IsWorthSearching(int pass, int lead, int cycle) {
  if (cycle <= 1) return LandmarkVector[Landmark::kQrsOnset] >= 100;
  const int interval = RRInterval[pass][cycle - 1];
  return IsAcceptedIn(lead, cycle - 1) || interval >= 1.1 * RecordMeanRR || interval >= 250;
}

}  // namespace

int FirstVertexBefore(int position) {
  int vertex = 2;
  while (HasVertex(vertex) && !LiesBefore(vertex, position)) ++vertex;
  return vertex;
}

}  // namespace p_landmarks

void FindPWaveCandidates(int pass, int lead, int cycle, int& wave_sign) {
  if (!p_landmarks::IsWorthSearching(pass, lead, cycle)) return;
  p_landmarks::CandidateList list = p_landmarks::CandidateSearch(lead, wave_sign).List();
  if (list.count >= 2) p_landmarks::JudgeCandidates(list, pass, lead, cycle, wave_sign);
}

}  // namespace ecg
