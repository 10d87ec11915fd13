// What the waves between T and QRS are. Those that resemble the P wave are kept; of two, the earlier one is a U wave,
// the real P wave or a further P wave; more of them are flutter or fibrillation.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/landmarks/left_landmarks.h"
#include "record_analysis/landmarks/p_wave/p_candidates.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::p_landmarks {
namespace {

constexpr float kTwoThirds = 0.6666667F;
constexpr float kOneThird = 0.33333334F;

/// Height of the last phase of the T wave before, below 0 when that is inverted, in units of ten signal units; 0 = not
/// known.
float LastPhaseOfPreviousT(int lead, int cycle) {
  if (cycle <= 1 || !IsAcceptedIn(lead, cycle - 1)) return 0.0F;
  const float height = CycleParameters[lead][cycle - 1][EcgParameter::kPositiveT];
  const float depth = CycleParameters[lead][cycle - 1][EcgParameter::kNegativeT];
  const int first_phase = CycleTPolarity[lead][cycle - 1];
  return first_phase < 0 || (first_phase == 0 && height > depth) ? height : -depth;
}

/// Follows the limb of a wave leftwards from its apex until it flattens for good.
int OnsetOnPolyline(int apex_vertex, int apex) {
  for (int vertex = apex_vertex + 1; vertex <= VertexCount(); ++vertex) {
    const int before = SegmentAngle(vertex - 1);
    const int angle = SegmentAngle(vertex);
    const int length = SegmentLength(vertex);
    const bool is_step_on_limb = vertex < VertexCount() && length <= 10 && SegmentAngle(vertex + 1) < before;
    const bool falls_near_apex = apex - VertexSample(vertex) < 20 && angle < 0 && length <= 15;
    if (before > angle || is_step_on_limb || falls_near_apex) continue;
    if (angle > -5 || (angle > -7 && (length > 10 || angle - before > 15))) return VertexSample(vertex);
  }
  const int last = VertexSample(VertexCount());
  const int last_angle = SegmentAngle(VertexCount());
  return last_angle >= 0 || (last_angle > -5 && last - InitialD1 >= 16) ? last : int{InitialD1};
}

/// The same rightwards, at most up to the next wave.
int EndOnPolyline(int apex_vertex, int next_apex) {
  int vertex = apex_vertex - 1;
  while (vertex > 1 && VertexSample(vertex) < next_apex - 1) {
    --vertex;
    const int before = SegmentAngle(vertex + 1);
    const int angle = SegmentAngle(vertex);
    const int length = SegmentLength(vertex);
    const bool is_step_on_limb = VertexSample(vertex) >= next_apex && length <= 10 && SegmentAngle(vertex - 1) > before;
    if (before < angle || is_step_on_limb) continue;
    if (angle < 4 || (angle < 7 && length > 10 && before - angle > 15)) break;
  }
  return VertexSample(vertex + 1);
}

/// The earlier of two waves, measured more closely.
struct EarlierOfTwo {
  int onset;
  int apex;
  int end;
  /// Of the entry in the list, where the judgement of the row finds it.
  int& height;
  /// Height per sample of width.
  float slope;
  /// From its apex to that of the later wave.
  int gap;

  int Width() const { return end - onset; }
};

class CandidateJudge : LeftLandmarks {
 public:
  CandidateJudge(CandidateList& list, int pass, int lead, int cycle, int& wave_sign)
      : LeftLandmarks(lead), list_(list), pass_(pass), cycle_(cycle), sign_(wave_sign) {}

  void Judge() {
    CorrectEarliestWave();
    KeepWavesLikeP();
    if (!FindHighestWave()) return;
    std::erase_if(kept_, [this](const Candidate* wave) { return !IsSubstantial(*wave); });
    if (kept_.empty()) return;

    const Candidate& nearest = *kept_.front();
    const bool outdoes_tiny_p = p_size_ < 4.0F && static_cast<float>(nearest.height) > 3.0F * p_size_;
    if (&nearest != &list_.waves[1] && nearest.apex + 25 < p_apex_ && outdoes_tiny_p) {
      MovePWave(nearest.onset, nearest.apex, 0, nearest.height, nearest.width);
    }
    if (kept_.size() < 2) return;
    MeasureMeans();
    if (kept_.size() == 2 && ExplainEarlierOfTwo()) return;
    JudgeRowOfWaves();
  }

 private:
  // ---- Which waves count

  /// The earliest wave may stand on the tail of the T wave, which adds to its height or feigns it.
  void CorrectEarliestWave() {
    Candidate& wave = list_.waves[list_.count];
    const int foot = Level(wave.onset);
    const int later_foot = Level(list_.waves[list_.count - 1].onset);
    if (wave.onset - InitialD1 >= 15 || cycle_ <= 1) {
      if (later_foot > foot) wave.height = Level(wave.apex) - later_foot;
      return;
    }
    const bool rises_out_of_t = previous_t_ < -1.0F && wave.onset > 10 && Level(wave.onset - 5) < foot - 1 &&
                                Level(wave.onset - 10) < Level(wave.onset - 5) - 1;
    const bool stands_on_t =
        previous_t_ > 1.0F && 10.0F * previous_t_ > static_cast<float>(3 * wave.height) && later_foot + 2 < foot;
    if (stands_on_t) {
      wave.height = Level(wave.apex) - later_foot;
    } else if (rises_out_of_t || Level(wave.apex) - foot <= 2) {
      wave.height = 0;
    }
  }

  void KeepWavesLikeP() {
    for (int i = 1; i <= list_.count; ++i) {
      Candidate& wave = list_.waves[i];
      const bool is_artefact = wave.height > 30 && wave.height > 4 * list_.reference_height;
      if (is_artefact) wave.height = 0;
      const bool is_p_itself = sign_ > 0 && p_onset_ <= wave.apex && wave.apex <= p_apex_;
      if (is_p_itself || ResemblesP(wave, i == 1)) kept_.push_back(&wave);
    }
  }

  bool ResemblesP(const Candidate& wave, bool is_nearest) const {
    if (wave.width <= 10) return false;
    const float slope = SlopeOf(wave.height, wave.width);
    const bool is_steep_enough = slope >= 0.1 || (is_nearest && slope > 0.45 * list_.reference_slope);
    const bool nearly_as_high =
        static_cast<float>(wave.height) > kTwoThirds * static_cast<float>(list_.reference_height);
    const bool half_as_marked =
        2 * wave.height > list_.reference_height && wave.height > 5 && slope > 0.5F * list_.reference_slope;
    return is_steep_enough && (nearly_as_high || half_as_marked);
  }

  /// False = there is only one wave.
  bool FindHighestWave() {
    while (kept_.size() > 1) {
      // The earliest wave competes only if it is sure to be no part of T.
      const bool all_compete = cycle_ > 1 && kept_.back()->apex - CycleTEnd[pass_][cycle_ - 1] > 40;
      const auto highest =
          std::max_element(kept_.begin(), all_compete ? kept_.end() : kept_.end() - 1,
                           [](const Candidate* a, const Candidate* b) { return a->height < b->height; });
      highest_ = std::max((*highest)->height, 0);
      const bool is_t_of_unseen_cycle = cycle_ == 1 && highest_ > 35 && highest != kept_.begin();
      if (!is_t_of_unseen_cycle) {
        if (highest_ > 3 * list_.reference_height) list_.reference_height = highest_;
        return true;
      }
      kept_.erase(highest);
    }
    return false;
  }

  bool IsSubstantial(const Candidate& wave) const {
    const auto exceeds_share = [&](float share) {
      return static_cast<float>(wave.height) > share * static_cast<float>(highest_);
    };
    const float slope = SlopeOf(wave.height, wave.width);
    const bool matches_p = wave.height >= list_.reference_height && slope >= list_.reference_slope;
    const bool is_small_but_sharp = wave.height > 2 && slope > 0.12 && exceeds_share(kOneThird);
    return wave.height > 5 || exceeds_share(kTwoThirds) || matches_p || is_small_but_sharp;
  }

  void MovePWave(int onset, int apex, int end, int height, int width) {
    p_onset_ = onset;
    p_earlier_apex_ = 0;
    p_first_apex_ = 0;
    p_apex_ = apex;
    p_end_ = end;
    sign_ = 1;
    positive_p_ = height;
    negative_p_ = 0.0F;
    p_size_ = height;
    p_duration_ = width;
    pq_ = qrs_onset_ - onset;
  }

  int KeptCount() const { return static_cast<int>(kept_.size()); }

  void MeasureMeans() {
    int heights = 0;
    int widths = 0;
    for (const Candidate* wave : kept_) {
      heights += wave->height;
      widths += wave->width;
    }
    mean_height_ = static_cast<float>(heights) / static_cast<float>(KeptCount());
    mean_width_ = RoundedMean(widths, KeptCount());
  }

  // ---- Two waves

  /// False = it remains to judge the two as a row.
  bool ExplainEarlierOfTwo() {
    const Candidate& later = *kept_[0];
    Candidate& listed = *kept_[1];
    const int apex_vertex = std::min(FirstVertexBefore(listed.apex + 1), VertexCount());
    const int onset = OnsetOnPolyline(apex_vertex, listed.apex);
    const int end = EndOnPolyline(apex_vertex, later.apex);
    if (end <= onset) return true;
    const bool onset_is_on_t = onset - InitialD1 < 15 && RecordLevel(onset) > RecordLevel(end);
    const int base =
        onset_is_on_t ? RecordLevel(end) : RoundHalfEven((RecordLevel(end) + RecordLevel(onset) + 0.1) * 0.5);
    listed.height = RecordLevel(listed.apex) - base;

    EarlierOfTwo wave{.onset = onset,
                      .apex = listed.apex,
                      .end = end,
                      .height = listed.height,
                      .slope = SlopeOf(listed.height, end - onset),
                      .gap = later.apex - listed.apex};
    const bool is_only_drift = wave.slope < 0.07 || (wave.gap > 110 && wave.slope < 0.15);
    if (is_only_drift) return true;
    if (cycle_ > 1 && GiveToPreviousCycle(wave)) return true;

    const bool is_high_enough = wave.height >= 6 || (wave.height >= 4 && LeadCount == 1 && listed.width >= 20);
    if (!is_high_enough || wave.gap <= 42 || wave.height <= 2 * AtrialActivityLevel[lead_]) return false;
    TakeAsPWave(wave, later);
    return true;
  }

  /// A broad flat wave right behind the T wave is its U wave. False = this is none.
  bool GiveToPreviousCycle(EarlierOfTwo& wave) {
    const auto& previous = CycleLandmarkTable[lead_][cycle_ - 1];
    const bool has_u_wave = previous[Landmark::kUApex] > 0 && previous[Landmark::kUApex] < wave.onset;
    int t_end = previous[Landmark::kTEnd];
    if (t_end <= 0) t_end = previous[Landmark::kUEnd];
    if (t_end <= 0) t_end = InitialD1;
    const int behind_t = wave.onset - t_end;
    if (has_u_wave || behind_t > 20) return false;

    if (wave.slope >= 0.2 || wave.slope >= 0.5F * list_.reference_slope) {
      if (!TCanHaveSuchU(wave, behind_t) || !IsFlatEnoughForU(wave, behind_t)) return false;
      if (!IsFlatterOrBroaderThanP(wave, behind_t)) {
        // Only its place and its size can still tell. For that it is measured from its end, which T doesn't reach.
        wave.height = RecordLevel(wave.apex) - RecordLevel(wave.end) - AtrialActivityLevel[lead_];
        if (Level(wave.onset) > Level(wave.end) + 5) return false;
        const bool peaks_close_to_t = wave.apex - t_end <= (wave.gap > 75 ? 35 : wave.gap > 60 ? 30 : 25);
        if (!peaks_close_to_t && !IsUnlikeMarkedP(wave)) return false;
      }
    }
    CycleLandmark19Level[lead_][cycle_ - 1] = wave.height;
    return true;
  }

  bool TCanHaveSuchU(const EarlierOfTwo& wave, int behind_t) const {
    const auto height = static_cast<float>(wave.height);
    if (previous_t_ > 2.0F && 10.0F * previous_t_ > height) return true;
    if (previous_t_ < -1.0F && -10.0F * previous_t_ > 2.0F * height && behind_t <= 5) return true;
    return !IsAcceptedIn(lead_, cycle_ - 1);
  }

  static bool IsFlatEnoughForU(const EarlierOfTwo& wave, int behind_t) {
    return wave.slope < 0.2 || (behind_t < 15 && wave.slope < 0.5) || (wave.slope < 0.25 && wave.Width() > 45);
  }

  bool IsFlatterOrBroaderThanP(const EarlierOfTwo& wave, int behind_t) const {
    if (wave.slope < 0.2 || wave.slope < 0.6 * list_.reference_slope) return true;
    if (wave.Width() > 45 || (wave.Width() > 40 && wave.Width() > 1.3 * list_.waves[1].width)) return true;
    return wave.gap >= 60 && wave.Width() >= 40 && behind_t <= 10 && wave.slope < 0.25;
  }

  /// Goes by the first two waves of the list, whether they were kept or not.
  bool IsUnlikeMarkedP(const EarlierOfTwo& wave) const {
    const Candidate& p = list_.waves[1];
    if (p.width <= 20 || p.height <= 10 || wave.slope >= 0.6 || wave.Width() <= 1.4 * p.width) return false;
    return wave.Width() >= 60 || wave.slope < 0.35 || list_.waves[2].height > 1.5 * p.height;
  }

  /// It is the cycle's own P wave when the later one is next to nothing, else a further one.
  void TakeAsPWave(const EarlierOfTwo& wave, const Candidate& later) {
    const bool later_is_slight = later.height < 4 || (wave.height > 3 * later.height && later.width > 20);
    if (later_is_slight && wave.Width() >= 10 && wave.Width() < 42 && wave.apex + 25 < p_apex_) {
      MovePWave(wave.onset, wave.apex, wave.end, wave.height, wave.Width());
    } else if (wave.gap > 60) {
      ExtraPApex = wave.apex;
      ExtraPHeight = wave.height;
      code_ = WaveCode::kExtraP;
    } else {
      // 250 a minute or more is flutter.
      code_ = WaveCode::kRegularLargeWaves;
      PCandidateLevel = mean_height_;
    }
  }

  // ---- A row of waves

  void JudgeRowOfWaves() {
    // The more waves there are, the smaller they may be.
    const int count = KeptCount();
    if (mean_height_ >= 4.0F || (mean_height_ > 3.0F && count >= 3) || (mean_height_ > 2.0F && count >= 4)) {
      code_ = WaveCode::kSmallWaves;
      PCandidateLevel = mean_height_;
    }
    if (mean_height_ >= 7.0F && (count >= 3 || sign_ < 0)) code_ = WaveCode::kMarkedWaves;
    if (mean_height_ <= 15.0F) return;

    const bool are_broad = mean_width_ > 25 || (mean_height_ > 20.0F && kept_[1]->width >= 35);
    if (!AllAlike(20, 0.5)) {
      code_ = WaveCode::kIrregularLargeWaves;
    } else {
      code_ = are_broad && AllAlike(10, 0.35) ? WaveCode::kRegularLargeWaves : WaveCode::kMarkedWaves;
    }
  }

  /// Whether all widths differ from their mean by less than so many samples, and all heights by at most this share.
  bool AllAlike(int samples, double share) const {
    return std::ranges::all_of(kept_, [&](const Candidate* wave) {
      const float deviation = std::abs(mean_height_ - static_cast<float>(wave->height)) / mean_height_;
      return std::abs(mean_width_ - wave->width) < samples && deviation <= share;
    });
  }

  CandidateList& list_;
  const int pass_;
  const int cycle_;
  int& sign_;
  const float previous_t_ = LastPhaseOfPreviousT(lead_, cycle_);
  SmallInt& code_ = WaveKindCodes[EcgLeadCode::kFibrillation];

  /// The waves that count, from the QRS leftwards.
  std::vector<Candidate*> kept_;
  int highest_ = 0;
  float mean_height_ = 0.0F;
  int mean_width_ = 0;
};

}  // namespace

void JudgeCandidates(CandidateList& list, int pass, int lead, int cycle, int& wave_sign) {
  CandidateJudge(list, pass, lead, cycle, wave_sign).Judge();
}

}  // namespace ecg::p_landmarks
