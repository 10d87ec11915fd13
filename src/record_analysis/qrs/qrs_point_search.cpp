/*
 * Runs the point search for one lead: the window yields steep swings, and the later steps refine
 * one shared QrsPoints, which is copied out last. Results are cleared first, so an early return
 * reads as no complex, though IsolineLevel is already set by then.
 */
#include "record_analysis/qrs/qrs_point_search.h"

#include <algorithm>

#include "record_analysis/qrs/isoline.h"
#include "record_analysis/qrs/qrs_search_steps.h"

namespace ecg {
namespace {

/// The walks look at up to 5 samples before the window.
constexpr int kFirstSearchable = 6;

float MeanLevelAround(int sample) {
  int sum = 0;
  for (int k = sample - 2; k <= sample + 2; ++k) sum += LeadWorkSignal[k];
  return 0.2F * static_cast<float>(sum);
}

}  // namespace

// Members initialise in declaration order, so has_isoline must stay declared before isoline_level,
// which reads it. A `from` of 2 becomes 6.
QrsSearchWindow::QrsSearchWindow(int from, int to, int onset_over_leads, int lead, int cycle)
    : first(std::max(from, kFirstSearchable)),
      last(to),
      common_onset(onset_over_leads),
      has_isoline(HasIsoline(lead, cycle)),
      isoline_level(has_isoline ? MeanLevelAround(IsolinePoint[lead][cycle]) : 0.0F),
      isoline_point_(IsolinePoint[lead][cycle]),
      isoline_slope_(IsolineSlope[lead][cycle]) {}

bool QrsSearchWindow::MissesSamples() const {
  for (int i = first; i <= last; ++i) {
    if ((*this)[i] == kMissingSample) return true;
  }
  return false;
}

void FindQrsPoints(int from, int to, int common_onset, int lead, int cycle) {
  const QrsSearchWindow window(from, to, common_onset, lead, cycle);
  IsolineLevel = window.isoline_level;
  QrsFallAmplitude = 0;
  QrsSearchPoints.Fill(0);
  if (window.MissesSamples()) return;

  const QrsSwings swings = FindQrsSwings(window);
  if (swings.r.amplitude == 0) return;
  QrsFallAmplitude = swings.r.amplitude;

  QrsPoints points;
  points.r_peak = swings.r.top;
  points.r_bottom = swings.r.bottom;
  // Walks back from r_peak, so that must be set already; ExcludePrecedingWaves compares onset with
  // end and has to come last.
  FindQrsStart(window, swings, points);
  FindQrsEnd(window, swings, points);
  ExcludePrecedingWaves(window, swings, points);

  // The table counts from 1: onset goes to 1, end to 9.
  int number = 0;
  for (const int point : points.InTableOrder()) QrsSearchPoints[++number] = point;
}

}  // namespace ecg
