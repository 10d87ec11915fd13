#include "record_analysis/qrs/qrs_reexamination.h"

#include <algorithm>
#include <cmath>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/qrs/isoline.h"
#include "record_analysis/qrs/qrs_objections.h"
#include "record_analysis/qrs/qrs_point_correction.h"
#include "record_analysis/qrs/qrs_point_search.h"
#include "record_analysis/r_peaks/lead_walks.h"

namespace ecg {
namespace {

class LeadReexamination {
 public:
  LeadReexamination(int pass, int lead, int cycle) : pass_(pass), lead_(lead), cycle_(cycle) {}

  void Run() {
    CopyLeadForSearch(lead_, WorkLength);
    if (!FindPoints()) return;
    if (LeadCount <= 4) CorrectQrsPoints(pass_, lead_, cycle_, points_);
    const bool was_wider = points_.end - points_.onset < QrsWidth[lead_][cycle_] - 2;
    StorePoints();
    MeasureAmplitudes();
    if (LeadCount == 1) MeasureWidths();
    ObjectToQrs(pass_, lead_, cycle_);

    // A single lead has nothing but the form to tell an ectopic beat by, and that was judged with a wave too many.
    auto& type = CycleType[pass_][cycle_];
    if (LeadCount == 1 && was_wider && type == kOtherFormCycle) type = kOrdinaryCycle;
  }

 private:
  // ---- Search

  /// Sets the points to those of the complex around the R peak so far. False when there is none.
  bool FindPoints() {
    const int common_onset = CommonQrsOnset[pass_][cycle_];
    const int r_peak = QrsPointTable[kRPeak][lead_][cycle_];
    const int from = std::max(common_onset > 0 ? common_onset - 10 : r_peak - 38, 7);
    const int to = FindSearchEnd(from, r_peak);
    if (to == 0) return false;

    FindQrsPoints(from, std::min<int>(to, RecordLength - 6), common_onset, lead_, cycle_);
    const auto& found = QrsSearchPoints;
    if (found[kQrsOnset] == 0 || found[kQrsEnd] == 0) return false;
    points_ = {found[1], found[2], found[3], found[4], found[5], found[6], found[7], found[8], found[9]};
    if (IsOffIsoline(from)) OnsetOffIsoline[lead_][cycle_] = 1;
    return true;
  }

  /// The common end, unless this lead has a deep S wave, which may last longer. 0 when neither is known.
  int FindSearchEnd(int from, int r_peak) const {
    const bool next_is_close = RRInterval[pass_][cycle_] <= 120;
    const int common_end = CommonQrsEnd[pass_][cycle_];
    const int trough = QrsPointTable[kTroughAfterR][lead_][cycle_];
    const bool deep_s_wave = trough > r_peak && Fall(r_peak, trough) > 2 * Rise(from, r_peak);
    if (!deep_s_wave && common_end > 0) return common_end + (next_is_close ? 2 : 13);
    return trough > 0 ? trough + (next_is_close ? 23 : 33) : 0;
  }

  bool IsOffIsoline(int position) const {
    if (!HasIsoline(lead_, cycle_)) return false;
    const auto distance = static_cast<float>(position - IsolinePoint[lead_][cycle_]);
    const float expected = IsolineLevel + distance * IsolineSlope[lead_][cycle_];
    return std::abs(LeadWorkSignal[position] - expected) > 25;
  }

  void StorePoints() const {
    int number = 0;
    for (const int point : points_.InTableOrder()) QrsPointTable[++number][lead_][cycle_] = point;
  }

  // ---- Measures

  void MeasureAmplitudes() {
    const auto higher = [](int a, int b) { return b > 0 && Rise(a, b) > 0 ? b : a; };
    const auto deeper = [](int a, int b) { return b > 0 && Fall(a, b) > 0 ? b : a; };
    highest_ = higher(points_.r_peak, points_.early_peak);
    if (points_.late_peak > points_.r_peak) highest_ = higher(highest_, points_.late_peak);
    lowest_ = deeper(deeper(deeper(points_.r_bottom, points_.foot), points_.early_trough), points_.late_trough);

    const int r_amplitude = std::max(Rise(points_.onset, highest_), 0);
    const int s_amplitude = std::max(Fall(points_.onset, lowest_), 0);
    RAmplitude[lead_][cycle_] = LimitedAmplitude(r_amplitude);
    SAmplitude[lead_][cycle_] = LimitedAmplitude(s_amplitude);
    QrsAmplitude[lead_][cycle_] = LimitedAmplitude(r_amplitude + s_amplitude);
    QrsWidth[lead_][cycle_] = points_.end - points_.onset;
  }

  // In a record of one lead the widths decide what form a complex has. So they are measured between the samples where
  // the signal really leaves the baseline and comes back to it.

  void MeasureWidths() {
    int end = EndOfHighWaves();
    LeaveSlopeBeforeFoot(end);
    while (points_.onset < points_.r_peak - 1 && IsFlat(points_.onset, 1)) ++points_.onset;
    while (end > points_.r_bottom + 1 && IsFlat(end, -1)) --end;
    QrsPointTable[kQrsOnset][lead_][cycle_] = points_.onset;
    QrsWidth[lead_][cycle_] = end - points_.onset;
    const QrsExtent qrs{points_.onset, highest_, lowest_, end};
    RWidth[lead_][cycle_] = MeasureRWidth(qrs, RAmplitude[lead_][cycle_], OnTie::kOuter);
    SWidth[lead_][cycle_] = MeasureSWidth(qrs, SAmplitude[lead_][cycle_]);
  }

  /// The end of the complex without low waves: a last rise that hardly exceeds the late wave before it, or a late wave
  /// behind which the signal hardly falls.
  int EndOfHighWaves() const {
    const int end = points_.end;
    const int late_peak = points_.late_peak;
    if (points_.late_trough > 0) return Rise(late_peak, end) < 6 ? points_.late_trough : end;
    return late_peak > 0 && Fall(late_peak, end) < 6 ? late_peak : end;
  }

  /// In a complex that is too wide a slight descent to the foot of R is no Q wave.
  void LeaveSlopeBeforeFoot(int end) {
    const int reference = RefQrsWidth[lead_];
    if (reference <= 0 || end - points_.onset <= 1.25 * reference || points_.onset >= points_.foot) return;
    const int descent = Fall(points_.onset, points_.foot);
    const double steepness = static_cast<double>(descent) / (points_.foot - points_.onset);
    if (descent < 6 || (descent < 10 && steepness < 1.7)) points_.onset = points_.foot;
  }

  static bool IsFlat(int position, int direction) {
    return std::abs(Rise(position, position + direction)) <= 1 ||
           std::abs(Rise(position, position + 2 * direction)) <= 3;
  }

  const int pass_;
  const int lead_;
  const int cycle_;
  QrsPoints points_;
  int highest_ = 0;
  int lowest_ = 0;
};

}  // namespace

void ReexamineCycleQrs(int pass, int cycle) {
  for (int i = 1; i <= LeadCount; ++i) {
    const int lead = LeadOfPass(pass, i);
    if (QrsPointTable[kRPeak][lead][cycle] > 0) LeadReexamination(pass, lead, cycle).Run();
  }
}

}  // namespace ecg
