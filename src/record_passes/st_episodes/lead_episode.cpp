#include "record_passes/st_episodes/lead_episode.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/rounding.h"
#include "monitoring/beat_pass.h"
#include "monitoring/step_trends.h"
#include "record_passes/pass_position.h"
#include "record_passes/st_episodes/episode_report.h"
#include "record_passes/st_episodes/st_alarms.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"

namespace ecg {
namespace {

/// 1 mm, and what the level wanders by itself.
constexpr int kMillimetre = 10;
constexpr int kLevelNoise = 3;

float MinutesOfSteps(int steps) { return static_cast<float>(steps * (1.0 / kStepsPerMinute)); }

/// Waves of fibrillation run through the ST segment, and are taken to be as large as the lead's P wave.
int AtrialMargin(int lead) {
  if (CurrentRhythm != kFibrillationRhythm) return 0;
  const float at_rest = MonitoringResult.RestPPositive[lead] + std::abs(MonitoringResult.RestPNegative[lead]);
  const int typical = MonitoringResult.TypicalPSwing[1][lead] + MonitoringResult.TypicalPSwing[2][lead];
  return std::max({RoundHalfEven(kMillimetre * at_rest), typical, 2});
}

/// The elevation or the depression of one lead in one block. Levels and limits are turned so that the shift points
/// upwards: a depression is judged as the elevation of its mirror image.
class LeadEpisode {
 public:
  LeadEpisode(int kind, int lead, int block, const LeadStExtremes& extremes)
      : kind_(kind),
        lead_(lead),
        block_(block),
        sign_(kind == kElevation ? 1 : -1),
        margin_(AtrialMargin(lead)),
        extremes_(extremes),
        start_(StEpisodeStart[kind][lead]),
        suspect_(StEpisodeSuspect[kind][lead]),
        last_step_(StEpisodeLastStep[kind][lead]) {}

  void Describe() {
    const bool was_large = IsLarge();
    if (start_ == 0 && suspect_ == 0) Search();
    if (suspect_ > 0) Promote();
    if (start_ != 0) Follow();
    if (IsLarge() && !was_large) StEpisodeRise[kind_][lead_] = sign_ * (Peak() - Base());
    // A suspicion lasts five minutes.
    if (suspect_ > 0 && block_ - static_cast<double>(suspect_) / kStepsPerBlock > 10) suspect_ = 0;
  }

 private:
  // ---- Levels and limits

  float Turned(float millimetres) const { return static_cast<float>(sign_) * millimetres; }
  int Height(const StExtreme& extreme) const { return sign_ * extreme.level; }
  int Base() const { return sign_ * StEpisodeBase[kind_][lead_]; }
  int Peak() const { return sign_ * StEpisodePeak[kind_][lead_]; }
  int EpisodeConduction() const { return ConductionTrend[StEpisodePeakStep[kind_][lead_]]; }

  /// A value of a step, if it has one and that conduction.
  std::optional<int> Comparable(int value, int step, int conduction) const {
    if (value <= kNoTrend || ConductionTrend[step] != conduction) return std::nullopt;
    return sign_ * value;
  }
  std::optional<int> Level(int step, int conduction) const {
    return Comparable(TrendTable[step].StLevel[lead_], step, conduction);
  }
  std::optional<int> MinuteMean(int step, int conduction) const {
    return Comparable(StMinuteTrend[step][lead_], step, conduction);
  }
  bool IsMissing(int step) const { return TrendTable[step].StLevel[lead_] == kNoTrend; }

  // So many tenths of the level that is abnormal in this lead, and of the rise that is.
  float LevelLimit(float tenths, int slope_class = 1) const {
    return tenths * Turned(StAlarmSteps[kind_][lead_][slope_class]);
  }
  float RiseLimit(float tenths) const { return tenths * Turned(StAlarmLimits[kind_][lead_]); }
  float WithMargin(float limit) const { return limit + static_cast<float>(margin_); }

  /// Tells whether there is an episode, and one that the conclusion has a line for.
  bool IsLarge() const { return (start_ != 0 || suspect_ > 0) && static_cast<float>(Peak() - Base()) > RiseLimit(10); }

  float LevelAtRest(int conduction) const {
    const auto& levels = conduction == 0 ? MonitoringResult.StartStLevels : MonitoringResult.StartStLevelsChanged;
    return kMillimetre * Turned(levels[lead_]);
  }

  /// A millimetre beyond the ECG at rest, and abnormal for its slope.
  bool IsStrong(int conduction, int slope_class) const {
    const StExtreme& extreme = extremes_[conduction][slope_class];
    const auto height = static_cast<float>(Height(extreme));
    return extreme.step > 0 && height >= WithMargin(LevelAtRest(conduction) + kMillimetre) &&
           height > WithMargin(LevelLimit(10, slope_class));
  }

  /// Four fifths of that.
  bool IsWeak(int conduction, int slope_class) const {
    const StExtreme& extreme = extremes_[conduction][slope_class];
    return extreme.step > 0 && Height(extreme) >= LevelAtRest(conduction) + 0.8 * (kMillimetre + margin_) &&
           Height(extreme) > 0.8 * WithMargin(LevelLimit(10, slope_class));
  }

  /// Tells whether a level has clearly left the base, of a shift that rises so far.
  bool IsOffBase(int level, int rise) const { return level - Base() > kLevelNoise && level - Base() > 0.3 * rise; }
  bool IsBackToNormal(int mean) const {
    return mean - Base() <= kLevelNoise || static_cast<float>(mean) <= LevelLimit(5);
  }

  // ---- A new episode

  struct Candidate {
    StExtreme extreme;
    bool is_strong;
  };

  std::optional<Candidate> FindCandidate(int conduction) const {
    for (const bool strong : {true, false}) {
      std::optional<Candidate> best;
      for (int slope_class = 1; slope_class <= kStSlopeClasses; ++slope_class) {
        const StExtreme& extreme = extremes_[conduction][slope_class];
        const bool qualifies = strong ? IsStrong(conduction, slope_class) : IsWeak(conduction, slope_class);
        if (qualifies && (!best || Height(extreme) > Height(best->extreme))) best = {extreme, strong};
      }
      if (best) return best;
    }
    return std::nullopt;
  }

  /// A level that comes out of a stretch of noise may be noise itself.
  bool FollowsGap(int peak_step) const {
    int missing = 0;
    for (int step = std::max(peak_step - kStepsPerMinute, 2); step < peak_step; ++step) missing += IsMissing(step);
    return missing >= 5;
  }

  /// Takes the lowest minute of the two and a half before the extreme for the base. Returns its step; 0 = none lies
  /// below the extreme.
  int SetBase(const StExtreme& extreme, int conduction) {
    int rise = 0;
    int base_step = 0;
    for (int step = extreme.step - 1; step >= extreme.step - 30 && step > kStepsPerMinute; --step) {
      const std::optional<int> mean = MinuteMean(step, conduction);
      if (!mean || Height(extreme) - *mean <= rise) continue;
      rise = Height(extreme) - *mean;
      base_step = step;
      StEpisodeBase[kind_][lead_] = sign_ * *mean;
    }
    return base_step;
  }

  /// Three steps have to show the shift.
  bool IsConfirmed(int base_step, int peak_step, int conduction) const {
    int shifted = 0;
    for (int step = base_step + 1; step <= peak_step + 5 && step < kMaxTrendSteps; ++step) {
      const std::optional<int> level = Level(step, conduction);
      if (level && static_cast<float>(*level - Base()) >= RiseLimit(8)) ++shifted;
    }
    return shifted >= 3;
  }

  int FindOnset(int base_step, int peak_step, int conduction) const {
    // A depression creeps in: it is traced further back, and down to a lower level.
    const int earliest = kind_ == kElevation ? base_step : base_step - kStepsPerMinute;
    const float limit = LevelLimit(kind_ == kElevation ? 10 : 8);
    int onset = peak_step;
    for (int step = peak_step - 1; step >= earliest; --step) {
      const std::optional<int> level = Level(step, conduction);
      if (level && static_cast<float>(*level) >= limit && IsOffBase(*level, Peak() - Base())) {
        onset = step;
      } else if (const std::optional<int> mean = MinuteMean(step, conduction); mean && IsBackToNormal(*mean)) {
        break;
      }
    }
    return onset;
  }

  void SetPeak(const StExtreme& extreme) {
    StEpisodePeak[kind_][lead_] = extreme.level;
    StEpisodePeakStep[kind_][lead_] = extreme.step;
  }

  void Search() {
    for (int conduction = 0; conduction <= kLastStConduction; ++conduction) {
      const std::optional<Candidate> candidate = FindCandidate(conduction);
      if (!candidate || FollowsGap(candidate->extreme.step)) continue;
      const StExtreme& extreme = candidate->extreme;

      const int base_step = SetBase(extreme, conduction);
      if (base_step == 0) return;
      const auto rise = static_cast<float>(Height(extreme) - Base());
      if (rise < RiseLimit(8)) continue;
      if (!IsConfirmed(base_step, extreme.step, conduction)) return;

      SetPeak(extreme);
      const int onset = FindOnset(base_step, extreme.step, conduction);
      if (candidate->is_strong && rise >= RiseLimit(10)) {
        start_ = onset;
        last_step_ = extreme.step;
      } else {
        suspect_ = onset;
      }
      return;
    }
  }

  // ---- One that is under way

  bool IsUsable(const StExtreme& extreme, int conduction) const {
    return extreme.step > 0 && VentricularRhythmFlag == 0 && ConductionTrend[extreme.step] == conduction;
  }

  void ExtendTo(const StExtreme& extreme) {
    last_step_ = extreme.step;
    if (Height(extreme) > Peak()) SetPeak(extreme);
  }

  void Promote() {
    const int conduction = EpisodeConduction();
    if (conduction > kLastStConduction) return;
    for (int slope_class = 1; slope_class <= kStSlopeClasses; ++slope_class) {
      const StExtreme& extreme = extremes_[conduction][slope_class];
      if (IsUsable(extreme, conduction) && IsStrong(conduction, slope_class) &&
          static_cast<float>(Height(extreme) - Base()) > RiseLimit(10)) {
        start_ = suspect_;
        suspect_ = 0;
        ExtendTo(extreme);
        return;
      }
    }
  }

  /// Result: whether the block has kept the episode going.
  bool Extend(int conduction) {
    if (conduction > kLastStConduction) return false;
    bool goes_on = false;
    for (int slope_class = 1; slope_class <= kStSlopeClasses; ++slope_class) {
      const StExtreme& extreme = extremes_[conduction][slope_class];
      if (IsUsable(extreme, conduction) && static_cast<float>(Height(extreme) - Base()) > WithMargin(RiseLimit(10)) &&
          static_cast<float>(Height(extreme)) > WithMargin(LevelLimit(10, slope_class))) {
        ExtendTo(extreme);
        goes_on = true;
      }
    }
    return goes_on;
  }

  bool IsOver() const {
    const int quiet_steps = PassStep - last_step_;
    const bool recording_ends = !PassesTakeParts() && block_ == PassEndBlock;
    return quiet_steps >= (AlarmMode != 0 ? kStepsPerMinute : 30) || recording_ends;
  }

  /// The last shifted step before the first minute that is back at the base.
  int FindEnd(int conduction) const {
    const int rise = Peak() - Base();
    int latest = PassStep;
    for (int step = last_step_ + kStepsPerMinute; step < PassStep; ++step) {
      const std::optional<int> mean = MinuteMean(step, conduction);
      if (mean && (*mean - Base() < 0.3 * rise || IsBackToNormal(*mean))) {
        latest = step - 10;
        break;
      }
    }
    int end = last_step_;
    for (int step = last_step_ + 1; step <= latest; ++step) {
      const std::optional<int> level = Level(step, conduction);
      if (level && static_cast<float>(*level) > LevelLimit(8) && IsOffBase(*level, rise)) end = step;
    }
    return end;
  }

  /// Steps without a level count like the step before them.
  int CountAbnormalSteps(int end, int conduction) const {
    int count = 0;
    bool is_abnormal = false;
    for (int step = start_; step < end; ++step) {
      if (!IsMissing(step)) {
        const std::optional<int> level = Level(step, conduction);
        is_abnormal = level && static_cast<float>(*level) >= WithMargin(LevelLimit(10));
      }
      count += is_abnormal;
    }
    return count;
  }

  void Follow() {
    const int conduction = EpisodeConduction();
    float minutes = Extend(conduction) ? MinutesOfSteps(PassStep - start_) : 0;
    const bool closes = IsOver();
    if (closes) {
      const int end = FindEnd(conduction);
      minutes = MinutesOfSteps(end - start_);
      if (minutes >= 1 && CountAbnormalSteps(end, conduction) >= 10) ReportStEpisode(kind_, lead_, end);
    }
    if (PassesTakeParts() || ConclusionFileFlag != 0) TestStAlarmRules(kind_, lead_, block_, minutes);
    if (closes) {
      start_ = 0;
      last_step_ = 0;
    }
  }

  const int kind_;
  const int lead_;
  const int block_;
  const int sign_;
  const int margin_;
  const LeadStExtremes& extremes_;
  Integer& start_;
  Integer& suspect_;
  Integer& last_step_;
};

}  // namespace

void DescribeStEpisodes(int block, const StBlockExtremes& extremes) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // The place of aVR, which only mirrors the other limb leads.
    if (RecordedLeadCount >= kMaxLeads && lead == kLeadAvr) continue;
    for (const int kind : {kElevation, kDepression}) LeadEpisode(kind, lead, block, extremes[kind][lead]).Describe();
  }
}

}  // namespace ecg
