/*
 * Removes one-sample waves from the edge of a lead's QRS complex by rewriting its points in
 * QrsPointTable in place. A QrsEdge is built for one side, which fixes the inward direction and
 * the noise limit for IsBlip; PruneOnset or PruneEnd then tests neighbouring points. Each merge
 * changes what the following tests see, so their order matters, and an inner point set to 0 counts
 * as absent.
 */
#include "record_analysis/qrs/qrs_edge_waves.h"

#include <cstdlib>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg {
namespace {

class QrsEdge {
 public:
  QrsEdge(int lead, int cycle, QrsSide side)
      : signal_(RecordSignal[lead]),
        inwards_(side == QrsSide::kOnset ? 1 : -1),
        least_height_(AtrialActivityLevel[lead] > 1 ? 3 * AtrialActivityLevel[lead] : 4),
        lead_(lead),
        cycle_(cycle) {}

  void PruneOnset() const {
    Integer& onset = Point(kQrsOnset);
    Integer& trough = Point(2);
    Integer& peak = Point(3);
    Integer& trough_before_r = Point(4);
    Integer& r_peak = Point(kRPeak);

    if (onset < trough && IsBlip(onset, trough)) onset = trough;
    if (peak <= 0 || trough_before_r <= 0) return;

    // If the step above moved the onset onto the trough, both are equal now and the peak is tested
    // against the onset instead.
    if (trough > onset) {
      if (!IsBlip(trough, peak)) return;
      if (signal_[trough_before_r] < signal_[trough]) trough = trough_before_r;
      peak = 0;
      trough_before_r = 0;
      return;
    }
    if (IsBlip(onset, peak)) {
      onset = peak;
      if (IsBlip(onset, trough_before_r)) onset = trough_before_r;
      trough = trough_before_r;
      peak = 0;
      trough_before_r = 0;
      return;
    }
    if (trough_before_r > peak && IsBlip(peak, trough_before_r)) {
      // The peak is about to be dropped, so R takes over its place first if it is the higher of
      // the two.
      if (signal_[peak] > signal_[r_peak]) r_peak = peak;
      peak = 0;
      trough_before_r = 0;
    }
  }

  void PruneEnd() const {
    Integer& r_peak = Point(kRPeak);
    Integer& trough_after_r = Point(kTroughAfterR);
    Integer& peak = Point(7);
    Integer& trough = Point(8);
    Integer& end = Point(kQrsEnd);

    if (trough > 0 && IsBlip(end, trough)) {
      end = trough;
      trough = 0;
    }
    if (peak <= 0 || trough_after_r <= 0) return;

    if (trough > 0) {
      if (IsBlip(trough, peak)) {
        if (signal_[trough] < signal_[trough_after_r]) trough_after_r = trough;
        peak = 0;
        trough = 0;
      }
    } else if (IsBlip(end, peak)) {
      end = peak;
      peak = 0;
      if (IsBlip(end, trough_after_r)) end = trough_after_r;
    }
    // Here the trough between R and the peak is the blip. R and the peak merge, and the next low
    // point outwards, the later trough or else the end, becomes the trough after R.
    if (peak > 0 && IsBlip(peak, trough_after_r)) {
      if (signal_[peak] > signal_[r_peak]) r_peak = peak;
      if (trough > peak) {
        trough_after_r = trough;
        trough = 0;
      } else {
        trough_after_r = end;
      }
      peak = 0;
    }
  }

 private:
  Integer& Point(int point) const { return QrsPointTable[point][lead_][cycle_]; }

  /// Whether the wave from the outer to the inner point is nothing but the inner sample: the next one inwards is back
  /// at the level of the outer point, and the difference drowns in the noise.
  bool IsBlip(int outer, int inner) const {
    const int level = signal_[outer];
    const int height = level - signal_[inner];
    if (std::abs(height) >= least_height_) return false;

    int last = inner;
    for (int next = inner + inwards_; next > 1 && next < RecordLength; next += inwards_) {
      const bool same_side = height >= 0 ? signal_[next] < level : signal_[next] > level;
      if (!same_side) break;
      last = next;
    }
    // With the outer point at sample 100 and level 50, the inner one at 101 and 47, a value of 50
    // at 102 stops the walk at 101: a blip. A 49 there would carry it to 102, two samples away,
    // and the wave stays.
    return std::abs(last - outer) == 1;
  }

  const LeadSignal& signal_;
  const int inwards_;
  const int least_height_;
  const int lead_;
  const int cycle_;
};

}  // namespace

void PruneQrsEdgeWaves(int lead, int cycle, QrsSide side) {
  const QrsEdge edge(lead, cycle, side);
  if (side == QrsSide::kOnset) {
    edge.PruneOnset();
  } else {
    edge.PruneEnd();
  }
}

}  // namespace ecg
