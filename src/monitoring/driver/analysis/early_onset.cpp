#include "monitoring/beat_numbers.h"
#include "monitoring/classification/beat_classification.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/current_beat.h"
#include "monitoring/driver/analysis/beat_analysis.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/working_files.h"

// Noise just before a QRS is easily taken for its beginning: the beat then looks early and wide, but its main peaks are
// where the rhythm expects them.

namespace ecg::driver {
namespace {

bool LooksEarlyInSteadyRhythm() {
  const bool early_normal_beat = HasClass(CurrentBeat, kNormalBeat) && CurrentRR() < 0.97 * ReferenceRR &&
                                 CurrentRR() < 0.97 * PreviousRR() && ConductionChangeEstablished == 0 &&
                                 PacemakerFlag == 0;
  constexpr CodeSet kSteadyClasses{kNormalBeat, kArtefactBeat, kConductionBeat};
  return (HasClass(CurrentBeat, kEctopicClasses) || early_normal_beat) &&
         CurrentComplex().MatchStatus != kFurtherFormMatch && HasClass(PreviousBeat, kSteadyClasses) &&
         HasClass(SecondPreviousBeat, kSteadyClasses);
}

/// From the main peak of the previous complex to that of this one; 0 when the lead has no such peak.
int IntervalBetweenPeaks(int lead) {
  constexpr int kClearPeak = 50;
  const WavePointTable& points = CurrentComplex().WavePoints[lead];
  const WavePointTable& before = PreviousComplex().WavePoints[lead];
  const int height = PresentForm().SetA[lead][kTopElement];
  const int depth = PresentForm().SetA[lead][kBottomElement];
  const bool has_top = height > kClearPeak && IsPosition(points[kTopPoint]) && IsPosition(before[kTopPoint]);
  const bool has_bottom = depth > kClearPeak && IsPosition(points[kBottomPoint]) && IsPosition(before[kBottomPoint]);

  // Of two peaks the sharper one tells the time better.
  const WindowLead signal(lead);
  const bool by_top = has_top && has_bottom
                          ? -signal.Curvature(points[kTopPoint]) >= signal.Curvature(points[kBottomPoint])
                          : height > depth;
  if (by_top) return has_top ? points[kTopPoint] - before[kTopPoint] : 0;
  return has_bottom ? points[kBottomPoint] - before[kBottomPoint] : 0;
}

}  // namespace

void DoubtEarlyOnset() {
  if (!LooksEarlyInSteadyRhythm()) return;

  int nearly_on_time = 0;
  int on_time = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int interval = IntervalBetweenPeaks(lead);
    if (interval <= 0 || interval <= 1.05 * CurrentRR()) continue;
    if (interval <= 0.9 * ReferenceRR && interval <= 0.9 * PreviousRR()) continue;
    ++nearly_on_time;
    if (interval > 0.95 * ReferenceRR && interval > 0.95 * PreviousRR()) ++on_time;
  }
  if (nearly_on_time <= LeadQuorum) return;

  if (HasClass(CurrentBeat, kVentricularBeat)) {
    BeatClasses[CurrentBeat] = kUncertainVentricularBeat;
  } else if (CurrentComplex().ComplexNoiseTotalMid > ScaledLimit640 && EctopicFormMargin <= 0) {
    BeatClasses[CurrentBeat] = kArtefactBeat;
  }
  if (on_time > LeadQuorum) {
    ParamRecord.TimingGrade = kOnTimeGrade;
    CurrentComplex().ComplexTimingGrade = kOnTimeGrade;
  }
}

}  // namespace ecg::driver
