#include "record_analysis/delineation/lead/lead_window.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/delineation/lead/cycle_polyline.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/delineation_signal.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "record_analysis/qrs/isoline.h"
#include "record_analysis/rhythm/extra_p_waves.h"

namespace ecg {
namespace {

void ReadWindowLevels(int lead) {
  BaselineLevel = DelineationSignal[lead][BaselineOrigin];
  D1Level = DelineationSignal[lead][D1];
  D2Level = DelineationSignal[lead][D2];
}

/// The cycle's QRS onset, or the lead's own one when that lies closer to the isoline.
int ChooseOrigin(int lead, int cycle, bool first_look) {
  const int common = NearestValidSample(lead, CurrentQrsOnset - 1);
  const int own = QrsPointTable[kQrsOnset][lead][cycle];
  if (!first_look || own <= 0 || !HasIsoline(lead, cycle)) return common;

  const LeadSignal& signal = DelineationSignal[lead];
  const int point = IsolinePoint[lead][cycle];
  const auto off_isoline = [&](int x) {
    return std::abs(signal[point] + static_cast<float>(x - point) * IsolineSlope[lead][cycle] - signal[x]);
  };
  return off_isoline(own) < off_isoline(common) ? own : common;
}

/// Sets D1: the window should begin on the baseline, behind the waves of the cycle before and before the P wave.
class WindowStartSearch {
 public:
  WindowStartSearch(int pass, int lead, int cycle)
      : pass_(pass), lead_(lead), previous_(cycle - 1), signal_(DelineationSignal[lead]) {}

  /// False when there is no room before the QRS.
  bool Run() const {
    MoveTo(CycleTEnd[pass_][previous_]);
    if (previous_ < 1) return MakeRoom();

    PassPreviousWaves();
    PassTailOfT();
    const int own_end = OwnLandmark(Landmark::kUEnd);
    if (PreviousIsAccepted() && own_end > 0 && own_end < D1 - 5) MoveTo(own_end);

    const int previous_onset = CommonQrsOnset[pass_][previous_];
    if (BaselineOrigin - D1 < 30 && previous_onset > 0 && previous_onset < BaselineOrigin) {
      if (!MakeRoom()) return false;
      SeekBaselineInShortWindow(previous_onset);
    }
    return MakeRoom();
  }

 private:
  void MoveTo(int sample) const { D1 = NearestValidSample(lead_, sample); }
  int Raw(int sample) const { return RecordSample(lead_, sample); }
  /// Of the cycle before, in this lead.
  int OwnLandmark(int landmark) const { return CycleLandmarkTable[lead_][previous_][landmark]; }
  bool PreviousIsAccepted() const { return IsAcceptedIn(lead_, previous_); }

  bool MakeRoom() const {
    if (D1 >= BaselineOrigin) MoveTo(BaselineOrigin - 5);
    return D1 < BaselineOrigin;
  }

  void PassPreviousWaves() const {
    const int t_end = CyclePoint[Landmark::kTEnd][pass_][previous_];
    const int u_end = CyclePoint[Landmark::kUEnd][pass_][previous_];
    const int p_onset = ExpectedLandmark[Landmark::kPOnset];
    if (u_end > D1 && (p_onset == 0 || u_end <= p_onset)) {
      MoveTo(u_end);
    } else if (u_end > D1) {
      // The wave behind T reaches into the P wave, or is the P wave.
      if (RRInterval[pass_][previous_] > RecordMeanRR - TypicalOffset[Landmark::kPOnset]) MoveTo(p_onset - 5);
      if (t_end > D1) MoveTo(t_end);
    } else if (t_end > D1) {
      MoveTo(t_end);
    } else if (PreviousIsAccepted()) {
      for (const int own_end : {OwnLandmark(Landmark::kUEnd), OwnLandmark(Landmark::kTEnd)}) {
        if (own_end > 0 && own_end >= t_end) return MoveTo(own_end);
      }
    }
  }

  /// Up to two blocks on, while the last limb of T goes on towards the level at the QRS onset.
  void PassTailOfT() const {
    const int t_end = OwnLandmark(Landmark::kTEnd);
    if (t_end <= 0 || OwnLandmark(Landmark::kUEnd) != t_end || t_end < D1) return;
    const int second_apex = OwnLandmark(Landmark::kSecondTApex);
    const int apex = second_apex > 0 ? second_apex : OwnLandmark(Landmark::kTApex);
    if (apex <= 0) return;
    const int limb = signal_[apex] - signal_[t_end];
    if (std::abs(limb) <= 5) return;

    const auto off_origin = [&](int x) { return std::abs(signal_[BaselineOrigin] - signal_[x]); };
    const auto move_if_on_tail = [&](int sample) {
      const int x = NearestValidSample(lead_, sample);
      const int fall = signal_[D1] - signal_[x];
      if (off_origin(x) <= off_origin(D1) && (limb > 0 ? fall > 2 : fall < -2)) D1 = x;
    };
    move_if_on_tail(t_end + kBlockLength);
    move_if_on_tail(D1 + kBlockLength);
  }

  /// At a fast rate the window may begin on a wave: it is then steeper than the line from one QRS onset to the next.
  /// Its start moves to the sample nearby that lies closest to this line.
  void SeekBaselineInShortWindow(int previous_onset) const {
    const int start = D1;
    const float window_slope = SlopeOf(signal_[BaselineOrigin] - signal_[start], BaselineOrigin - start);
    const float drift = SlopeOf(signal_[BaselineOrigin] - Raw(previous_onset), BaselineOrigin - previous_onset);
    if (std::abs(drift) >= 0.8 * std::abs(window_slope)) return;

    const int first = FollowFlank(kLeftwards, start - 10);
    int last = FollowFlank(kRightwards, std::min<int>(start + 10, BaselineOrigin));
    const int left_rise = Raw(first) - Raw(start);
    const int right_rise = Raw(last) - Raw(start);
    const bool on_apex = std::min(left_rise, right_rise) > 3 || std::max(left_rise, right_rise) < -3;
    if (!on_apex && std::abs(left_rise) <= 5 && std::abs(right_rise) <= 5) return;
    if (left_rise * right_rise > 0) last = start;  // the wave may be the P wave, which must stay in the window

    const auto off_line = [&](int x) {
      const float line = static_cast<float>(Raw(previous_onset)) + drift * static_cast<float>(x - previous_onset);
      return std::abs(static_cast<float>(Raw(x)) - line);
    };
    int closest = start;
    for (int x = first; x <= last; ++x) {
      if (off_line(x) < off_line(closest)) closest = x;
    }
    MoveTo(closest);
  }

  /// From a block beside D1 on towards a limit, as long as the signal keeps moving away from its level at D1.
  int FollowFlank(int direction, int limit) const {
    int x = D1 + direction * kBlockLength;
    const int rise = Raw(x) - Raw(D1);
    const auto goes_on = [&](int distance) { return rise * (Raw(x + direction * distance) - Raw(x)) > 0; };
    while ((limit - x) * direction > 0 && (goes_on(1) || goes_on(2))) x += direction;
    return x;
  }

  const int pass_;
  const int lead_;
  const int previous_;
  const LeadSignal& signal_;
};

float LeftBaselineSlope(int pass, int lead, int cycle) {
  // Where P sets in on the T wave, the window doesn't begin on the baseline: the QRS onset before does.
  if (cycle > 1 && CyclePOnTStep[pass][cycle] != 0) {
    const int onset = CycleQrsOnset[pass][cycle - 1];
    if (onset > 0 && onset < BaselineOrigin) {
      return SlopeOf(BaselineLevel - RecordSignal[lead][onset], BaselineOrigin - onset);
    }
  }
  return SlopeOf(BaselineLevel - D1Level, BaselineOrigin - D1);
}

float RightBaselineSlope() {
  if (D2 > BaselineOrigin) return SlopeOf(D2Level - BaselineLevel, D2 - BaselineOrigin);
  if (BaselineOrigin > D1) return SlopeOf(BaselineLevel - D1Level, BaselineOrigin - D1);
  return 0.0F;
}

bool BaselineIsSteeperThan(int degrees) { return std::abs(B0) > static_cast<float>(degrees); }

}  // namespace

void SetLeftWindow(int pass, int lead, int cycle, bool first_look, int tolerance) {
  BaselineOrigin = ChooseOrigin(lead, cycle, first_look);
  if (QrsPointTable[kQrsOnset][lead][cycle] == 0) QrsPointTable[kQrsOnset][lead][cycle] = BaselineOrigin;
  if (!WindowStartSearch(pass, lead, cycle).Run()) {
    CycleRejected[lead][cycle] = kCycleRejected;
    return;
  }
  InitialD1 = D1;
  D2 = NearestValidSample(lead, CycleTEnd[pass][cycle]);
  ReadWindowLevels(lead);
  OriginRise = BaselineLevel - D1Level > 12 && BaselineLevel - D2Level > 12 ? BaselineLevel - D1Level : 0;

  BaselineSlope = LeftBaselineSlope(pass, lead, cycle);
  SetBaselineAngle(kLeftwards);
  // The slope of a very short window says nothing about the baseline.
  if (BaselineIsSteeperThan(18 * tolerance) && BaselineOrigin - D1 >= 15) CycleRejected[lead][cycle] = kCycleRejected;
}

void SetRightBaseline(int lead, int cycle, int tolerance) {
  ReadWindowLevels(lead);
  BaselineSlope = RightBaselineSlope();
  // Clearly steeper than the drift up to the next cycle: the window ends off the baseline.
  const float drift = IsolineSlope[lead][cycle];
  if (std::abs(drift) < std::abs(BaselineSlope) - 0.1) BaselineSlope = drift;
  SetBaselineAngle(kRightwards);
  if (BaselineIsSteeperThan(14 * tolerance)) CycleRejected[lead][cycle] = kCycleRejected;
}

}  // namespace ecg
