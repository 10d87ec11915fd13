#include "monitoring/detection/lead_thresholds.h"

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/forms/form_table.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

/// The largest swing of a QRS form in one lead, and the samples that it takes.
struct Swing {
  int amplitude;
  int duration;
};

Swing SwingOf(int form, int lead) {
  return {FormTable[form].SetA[lead][kSwingElement], FormTable[form].SetC[lead][kSwingElement]};
}

/// The lowest swing among the present main form and all forms that have proved themselves.
Swing LowestSwing(int lead) {
  Swing lowest = SwingOf(CurrentForm, lead);
  for (int form = kFirstForm; form <= MonitoringResult.FormsInUse; ++form) {
    const Swing swing = SwingOf(form, lead);
    if (FormTable[form].ComplexCount <= 2 || swing.amplitude <= 0 || swing.duration <= 0) continue;
    if (swing.amplitude < lowest.amplitude) lowest = swing;
  }
  return lowest;
}

}  // namespace

void SetLeadThresholds(int lead) {
  const Swing swing = LowestSwing(lead);
  const int distance = std::clamp<int>(swing.duration, Dur20, Dur50);
  const int short_distance = distance <= Dur35 ? Dur15 : Dur20;
  // Slow complexes need a larger fall to stand out from T waves.
  const int slowness = distance <= Dur25 ? 0 : distance <= Dur35 ? 1 : 2;

  // A share of the swing, within limits that depend on the distance; but never more than the swing can reach.
  const auto threshold = [&swing](double share, int most, int least, double reach) {
    const int wanted = std::max(std::min(RoundHalfEven(share * swing.amplitude), most), least);
    return std::min(wanted, RoundHalfEven(reach * swing.amplitude));
  };
  DetectionThresholds& thresholds = LeadDetectionThresholds[lead];
  thresholds.SlopeThreshold1 = threshold(0.25, 5 * short_distance, 13 + slowness, 0.6);
  thresholds.SlopeThreshold2 = threshold(0.35, 6 * distance, 15 + slowness, 0.75);
  thresholds.SlopeThreshold3 = threshold(0.5, 7 * distance, 20 + slowness, 1.0);
  thresholds.SlopeDistance1 = short_distance;
  thresholds.SlopeDistance2 = distance;
  thresholds.SlopeDistance3 = distance + Dur20;

  // Pacing stimuli that no list names have to be found in the signal, too: they are short.
  if (PacemakerFlag == 0 || PacingFileOpen != 0) return;
  thresholds.SlopeDistance1 = 2;
  thresholds.SlopeDistance2 = 3;
  thresholds.SlopeThreshold2 = 20;
  thresholds.SlopeThreshold3 = 30;
}

}  // namespace ecg
