// When P ends close to the QRS, a first slow wave of the QRS is easily overlooked. It shows in that the signal has left
// the level of the P onset by the time of the QRS onset.

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "base/rounding.h"
#include "base/saturation.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/current_beat.h"
#include "monitoring/window/complex_bounds.h"
#include "monitoring/window_samples.h"
#include "recording/beat_tables.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

/// The PQ interval of the beat under analysis in one lead.
class PqStretch {
 public:
  explicit PqStretch(int lead)
      : signal_(lead),
        points_(CurrentComplex().WavePoints[lead]),
        drift_(RoundHalfEven(CommonOnsetSlope[lead][kFromPreviousBeat] / RateFactor * static_cast<float>(pq_))),
        rises_(LevelAt(onset_) > 0) {}

  /// Where the lead leaves the baseline, if that is before the common onset.
  std::optional<int> EarlierOnset() const {
    if (Departure(onset_) <= 10) return std::nullopt;
    if (IsOwnOnsetBetter()) return points_[kOnsetPoint];

    const int own_onset = points_[kOnsetPoint];
    const int start = own_onset < onset_ && Height(own_onset) > Height(onset_) ? own_onset : onset_;
    const int foot = FootOfWave(start);
    if (foot >= onset_) return std::nullopt;

    // A fall has to be steeper than a rise: it could be the end of P.
    const int climb = Height(onset_) - Height(foot);
    const bool is_steep = climb > (rises_ ? 2 : 3) * (onset_ - foot);
    if (!is_steep || climb <= 0.5 * Departure(start)) return std::nullopt;
    return foot;
  }

 private:
  /// The signal against the baseline that is expected at the QRS onset.
  int LevelAt(int position) const { return signal_[position] - signal_[p_onset_] - drift_; }

  // That level and the signal itself, turned so that the overlooked wave points upwards.
  int Departure(int position) const { return rises_ ? LevelAt(position) : -LevelAt(position); }
  int Height(int position) const { return rises_ ? signal_[position] : -signal_[position]; }

  bool IsOwnOnsetBetter() const {
    const int own_onset = points_[kOnsetPoint];
    const int q_descent = points_[kQPoint] - own_onset;
    const bool is_plausible =
        rises_ ? limit_ < own_onset && own_onset < onset_ : 0 < q_descent && q_descent < 0.4 * pq_;
    return is_plausible && std::abs(LevelAt(own_onset)) < Departure(onset_);
  }

  /// Walks back to the lowest point before the signal reaches the level of the P onset, or to a clear corner.
  int FootOfWave(int start) const {
    int lowest = start;
    int corner = start;
    int corner_bend = 0;
    for (int position = start - 1; position > limit_; --position) {
      if (Height(position) < Height(lowest)) lowest = position;
      // Back on the baseline the walk ends, with a last look at the bend of the P onset.
      if (Height(position - 1) < Height(p_onset_)) position = p_onset_;
      if (position > start - Dur20) continue;

      const int bend = rises_ ? signal_.Curvature(position) : -signal_.Curvature(position);
      if (bend > corner_bend) {
        corner_bend = bend;
        corner = position;
      } else if (corner_bend > 3 && bend + 2 < corner_bend && Height(start) - Height(corner) > 0.5 * Departure(start)) {
        return corner;
      }
    }
    return lowest;
  }

  const int onset_ = CurrentComplex().Onset;
  const int pq_ = BeatPQ[CurrentBeat];
  const int p_onset_ = onset_ - pq_;
  /// The search stays behind this position.
  const int limit_ = onset_ - (pq_ <= Dur100 ? RoundHalfEven(0.4 * pq_) : int{Dur40});

  const WindowLead signal_;
  const WavePointTable& points_;
  /// How far the baseline moves during PQ.
  const int drift_;
  const bool rises_;
};

bool CanShowEarlierOnset(int lead) {
  const QrsComplex& complex = CurrentComplex();
  const WavePointTable& points = complex.WavePoints[lead];
  const bool has_found_its_q = IsPosition(points[kQPoint]) && points[kOnsetPoint] >= complex.Onset;
  return complex.LeadCodes[lead] >= kGoodLead && complex.ComplexLargestDeflection[lead] < 10 && !has_found_its_q;
}

}  // namespace

void AdvanceQrsOnset() {
  int earliest = CurrentComplex().Onset;
  int early_leads = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!CanShowEarlierOnset(lead)) continue;
    if (const std::optional<int> onset = PqStretch(lead).EarlierOnset()) {
      earliest = std::min(earliest, *onset);
      ++early_leads;
    }
  }
  if (early_leads < LeadQuorum) return;

  const int advance = CurrentComplex().Onset - earliest;
  CurrentComplex().Onset = earliest;
  BeatOnset[CurrentBeat] -= advance;
  BeatRR[CurrentBeat] -= advance;
  BeatRR[BeatCount] = Saturated16(BeatRR[BeatCount] + advance);
}

}  // namespace ecg
