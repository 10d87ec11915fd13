#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/landmarks/st_t/st_t_steps.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::right_side {
namespace {

/// A narrow wave of RecordSignal.
struct NarrowWave {
  int polarity;
  int apex;
  int onset;  ///< 0 = not found
  int end;
};

class HiddenWaveSearch : StTStep {
 public:
  using StTStep::StTStep;

  void TakeCloseApex();
  void TakePointedApex();
  void FindWaveAtHalfCycle();
  bool FindNarrowWave();

 private:
  int LeftFootOf(int apex_vertex) const;
  int RightFootOf(int apex_vertex) const;
  bool IsAtrial(const NarrowWave& wave, int height) const;

  int PolarityAt(int position) const;
  NarrowWave WaveAround(int position, int polarity) const;
  bool HasSizeOfPWave(const NarrowWave& wave) const;
  bool StandsByItself(const NarrowWave& wave) const;
  /// How far the signal at `position` lies below the apex of the wave; for a trough: above.
  int DropTo(const NarrowWave& wave, int position) const {
    return wave.polarity * (RecordLevel(wave.apex) - RecordLevel(position));
  }

  const int noise_ = AtrialActivityLevel[lead_];
};

// ---- At the apex of T

/// The phases of a T wave lie farther apart than 40 ms: the smaller of two such apexes is another wave.
void HiddenWaveSearch::TakeCloseApex() {
  if (second_t_.at - t_apex_.at > 10) return;
  const WavePoint& smaller = std::abs(t_apex_.height) < std::abs(second_t_.height) ? t_apex_ : second_t_;
  HiddenAtrialWavePeak = smaller.at;
  HiddenAtrialWaveHeight = std::abs(smaller.height);
}

/// The last vertex whose apex lies at the position, else the last that lies there itself; 0 = none.
int VertexAt(int position) {
  for (const auto place_of : {VertexApex, VertexSample}) {
    for (int vertex = VertexCount(); vertex >= 1; --vertex) {
      if (std::abs(place_of(vertex) - position) < 3) return vertex;
    }
  }
  return 0;
}

bool BendsUp(int vertex) { return SegmentAngle(vertex) - SegmentAngle(vertex - 1) > 10; }

/// 0 = none.
int HiddenWaveSearch::LeftFootOf(int apex_vertex) const {
  for (int vertex = apex_vertex - 1; vertex >= 2; --vertex) {
    if (BendsUp(vertex) && SegmentAngle(vertex - 1) < 30) return VertexSample(vertex);
  }
  return 0;
}

int HiddenWaveSearch::RightFootOf(int apex_vertex) const {
  if (apex_vertex == VertexCount()) return u_end_.at;
  for (int vertex = apex_vertex + 1; vertex <= VertexCount(); ++vertex) {
    if (BendsUp(vertex) && SegmentAngle(vertex) > -30) return VertexSample(vertex);
  }
  return 0;
}

/// The upright apex of T may be that of a P wave on top of it. The T apex then moves to the foot of that wave.
void HiddenWaveSearch::TakePointedApex() {
  const WavePoint& upright = sign_ > 0 ? t_apex_ : second_t_;
  const int apex = upright.IsSet() ? PointedApexNear(lead_, upright.at) : 0;
  const int vertex = apex > 0 ? VertexAt(apex) : 0;
  if (vertex == 0) return;

  const NarrowWave wave{1, apex, LeftFootOf(vertex), RightFootOf(vertex)};
  if (wave.onset == 0 || wave.end == 0 || apex - wave.onset > 15 || wave.end - wave.onset > 20) return;
  const bool is_cut_by_window = DropTo(wave, wave.onset) > DropTo(wave, wave.end) && wave.end == D2;
  const int height = RoundHalfEven((DropTo(wave, wave.onset) + DropTo(wave, wave.end)) * 0.5);
  if (is_cut_by_window || !IsAtrial(wave, height)) return;

  HiddenAtrialWavePeak = apex;
  HiddenAtrialWaveHeight = height;
  HiddenAtrialWaveStart = wave.onset;
  const auto covers = [&](const WavePoint& point) { return point.at >= wave.onset && point.at <= wave.end; };
  if (covers(second_t_)) second_t_.at = 0;
  if (covers(t_apex_)) t_apex_.at = wave.onset;
}

/// It is when it comes too late for T, is too steep for it, or has something under it that can be the T wave.
bool HiddenWaveSearch::IsAtrial(const NarrowWave& wave, int height) const {
  const float steepness = SlopeOf(height, wave.end - wave.onset);
  if (wave.onset - j_point_.at >= 100) return height >= 6 || steepness >= 0.35;
  if (height < 8 || steepness < 0.5F) return false;

  const auto off_rest = [&](int foot) { return std::abs(RecordLevel(D2) - RecordLevel(foot)); };
  return steepness >= 1.0F || off_rest(wave.end) >= 10 || off_rest(wave.onset) >= std::max(10, height);
}

// ---- In the ST segment of a fast rhythm

/// When only every second atrial wave is conducted, the other one lies half a cycle behind the P wave.
void HiddenWaveSearch::FindWaveAtHalfCycle() {
  if (RecordHeartRate <= 110 || std::abs(HiddenAtrialWaveHeight) >= 5) return;
  const auto is_clear = [](int landmark) { return LandmarkVector[landmark] > 0 && LandmarkAmplitude[landmark] > 4; };
  const int p_apex = is_clear(Landmark::kPApex) ? Landmark::kPApex : Landmark::kFirstPApex;
  if (!is_clear(p_apex)) return;
  const int expected = LandmarkVector[p_apex] + RoundHalfEven(RecordMeanRR * 0.5);

  int peak = 0;
  int height = 0;
  bool falls_behind_peak = false;
  for (int i = j_point_.at; i <= t_onset_.at - 5; ++i) {
    if (!HasValue(i)) continue;
    const int rise = Level(i) - Level(NearestValue(i - 8));
    const int fall = Level(i) - Level(NearestValue(i + 10));
    if (rise > 4 && fall > 4 && std::abs(i - expected) < 10) {
      peak = i;
      height = std::min(rise, fall);
    } else if (peak > 0 && i - peak <= 15 && fall - rise > 3) {
      falls_behind_peak = true;
    }
  }
  if (falls_behind_peak) {
    HiddenAtrialWavePeak = peak;
    HiddenAtrialWaveHeight = height;
  }
}

// ---- Between apex and end of T

/// Searches RecordSignal, since the means of DelineationSignal blur a narrow wave. False = there is none.
bool HiddenWaveSearch::FindNarrowWave() {
  for (int i = t_apex_.at - 2; i < t_end_.at + 2; ++i) {
    const int polarity = PolarityAt(i);
    if (polarity == 0) continue;
    const NarrowWave wave = WaveAround(i, polarity);
    if (HasSizeOfPWave(wave) && StandsByItself(wave)) {
      HiddenAtrialWavePeak = wave.apex;
      HiddenAtrialWaveHeight =
          RecordLevel(wave.apex) - RoundHalfEven((RecordLevel(wave.onset) + RecordLevel(wave.end)) * 0.5);
      HiddenAtrialWaveStart = wave.onset;
      return true;
    }
    i = wave.apex + 10;
  }
  return false;
}

/// 1 at a peak and -1 at a trough that stands out from the noise of the lead, else 0.
int HiddenWaveSearch::PolarityAt(int position) const {
  for (const int polarity : {1, -1}) {
    const int left = polarity * (RecordLevel(position) - RecordLevel(position - 5));
    const int right = polarity * (RecordLevel(position) - RecordLevel(position + 5));
    if (std::min(left, right) > 2 * noise_ + 3 && left + right > 4 * noise_ + 10) return polarity;
  }
  return 0;
}

NarrowWave HiddenWaveSearch::WaveAround(int position, int polarity) const {
  NarrowWave wave{polarity, position, 0, 0};
  for (int i = position - 4; i <= position + 4; ++i) {
    if (DropTo(wave, i) < 0) wave.apex = i;
  }
  // The feet lie off the round top, where the signal falls no farther.
  const auto is_foot = [&](int i, int side) {
    const auto fall = [&](int distance) { return polarity * (RecordLevel(i) - RecordLevel(i + side * distance)); };
    return fall(1) < 1 && fall(2) < 1 && fall(5) < 3;
  };

  int left = wave.apex;
  while (left > wave.apex - 5 && DropTo(wave, left - 1) <= 3) --left;
  for (; wave.onset == 0 && left >= t_apex_.at - 2; --left) {
    if (is_foot(left, kLeftwards)) wave.onset = left;
  }

  int right = wave.apex;
  while (right < RecordLength && right < wave.apex + 5 && DropTo(wave, right + 1) <= 3) ++right;
  for (; wave.end == 0 && right < RecordLength - 5 && right < wave.apex + 50; ++right) {
    if (is_foot(right, kRightwards)) wave.end = right;
  }
  return wave;
}

bool HiddenWaveSearch::HasSizeOfPWave(const NarrowWave& wave) const {
  if (wave.onset <= 0 || wave.end == 0) return false;
  const int width = wave.end - wave.onset;
  const int rise = DropTo(wave, wave.onset);
  const int fall = DropTo(wave, wave.end);
  const bool is_step = width > 20 && rise - fall > 13;
  return width <= 30 && rise < 35 && fall < 35 && !is_step;
}

/// Whether it is neither the apex of T nor the beginning of a larger wave.
bool HiddenWaveSearch::StandsByItself(const NarrowWave& wave) const {
  if (wave.onset < t_apex_.at) {
    return wave.end - wave.onset <= 25 && std::min(DropTo(wave, wave.onset), DropTo(wave, wave.end)) > 2 * noise_ + 5;
  }
  if (wave.apex >= t_end_.at + 5) return true;
  if (wave.end + 15 >= RecordLength) return false;

  const auto is_back_at_apex = [&](int position) {
    return DropTo(wave, position) < 5 && DropTo(wave, wave.end) - DropTo(wave, position) > 5;
  };
  return !is_back_at_apex(wave.end + 10) && !is_back_at_apex(wave.end + 15);
}

}  // namespace

int PointedApexNear(int lead, int position) {
  int apex = position;
  for (int i = position - 2; i <= position + 2; ++i) {
    if (RecordSample(lead, i) > RecordSample(lead, apex)) apex = i;
  }
  const int rise = RecordSample(lead, apex) - RecordSample(lead, apex - 5);
  const int fall = RecordSample(lead, apex) - RecordSample(lead, apex + 5);
  return rise >= 2 && fall >= 2 && rise + fall >= 8 ? apex : 0;
}

void DelineateTWave(StTCycle& st_t) {
  HiddenWaveSearch search(st_t);
  search.TakeCloseApex();
  search.TakePointedApex();
  PlaceTOnset(st_t);
  search.FindWaveAtHalfCycle();
  if (!search.FindNarrowWave()) FindShoulderOfT(st_t);
}

}  // namespace ecg::right_side
