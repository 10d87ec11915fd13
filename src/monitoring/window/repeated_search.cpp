/*
 * Repeats the wave search in leads whose onset doesn't fit the others. Each search takes its range
 * from the globals SearchBegin and SearchEnd and leaves its result in WaveSearchResult, so the
 * range must be set first and the result read by NewFinding before the next search runs.
 * SearchFromLaterOnset only returns what it finds, and the caller decides whether to keep it.
 * RealignLeadOnsets writes accepted findings straight into the newest complex.
 */
#include "monitoring/window/repeated_search.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/forms/form_table.h"
#include "monitoring/window/onset_signs.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::beat_window {
namespace {

/// Where the lead is on its baseline just before a QRS that begins at `onset`.
int BaselinePosition(const QrsComplex& complex, int lead, const WavePointTable& points, int onset) {
  // The wave must start more than Dur20 before the onset, while its foot may still lie up to Dur15
  // after it.
  const auto lies_before_qrs = [&](int top, int foot) {
    return points[top] < onset - Dur20 && points[foot] < onset + Dur15;
  };
  // A lead that begins with Q, but not early enough, is still tried as one with two R waves. Once
  // a wave is early enough, a fall that isn't gentle leads straight to the common onset.
  if (BeginsWithQ(points) && lies_before_qrs(kOnsetPoint, kQPoint)) {
    if (FallsGently(lead, points[kOnsetPoint], points[kQPoint])) return points[kQPoint];
  } else if (HasTwoRWaves(points) && lies_before_qrs(kRPoint, kSPoint)) {
    if (FallsGently(lead, points[kRPoint], points[kSPoint])) return points[kSPoint];
  }
  return complex.Onset;
}

/// The early lead is wider than the form, and the late one not much narrower: the early start is real.
bool SpeaksForEarlyOnset(int form, int early_lead, int late_lead) {
  // A form without a width can't speak for the early onset.
  const int width = QrsWidthOfForm(form);
  return width > 0 && NewComplex().SetB[late_lead][kQrsEndElement] > width - Dur25 &&
         NewComplex().SetB[early_lead][kQrsEndElement] > width + Dur20;
}

}  // namespace

LeadFinding FindingOf(const QrsComplex& complex, int lead) {
  return {complex.LeadCodes[lead], complex.WavePoints[lead], complex.SetA[lead],
          complex.SetB[lead],      complex.SetC[lead],       complex.PCandidateComponents[lead][kVentricularSpike]};
}

void StoreFinding(const LeadFinding& finding, QrsComplex& complex, int lead) {
  complex.LeadCodes[lead] = finding.code;
  complex.WavePoints[lead] = finding.points;
  complex.SetA[lead] = finding.set_a;
  complex.SetB[lead] = finding.set_b;
  complex.SetC[lead] = finding.set_c;
  // Without a pacemaker the complex keeps the stimulus phases it had.
  if (PacemakerFlag != 0) complex.PCandidateComponents[lead][kVentricularSpike] = finding.stimulus_phases;
  complex.RemeasureLead[lead] = 1;
}

std::optional<LeadFinding> NewFinding(int lead, int baseline, int code_after_step) {
  const WaveSearchRecord& found = WaveSearchResult;
  if (found.Grade <= kNoisyLead) return std::nullopt;
  const WindowLead signal(lead);
  const int step = signal[found.Points[kOnsetPoint]] - signal[baseline];
  // Only a step of more than 80 units, up or down, limits the code; at exactly 80 the grade
  // stands. The limit never raises a grade that is already lower.
  const int code = std::abs(step) > 80 ? std::min<int>(found.Grade, code_after_step) : int{found.Grade};
  return LeadFinding{code, found.Points, found.SetA, found.SetB, found.SetC, found.SpikeAmplitudes};
}

std::optional<LeadFinding> SearchFromLaterOnset(const QrsComplex& complex, int lead, const WavePointTable& points,
                                                int onset, int last_position, int code_after_step) {
  // The search needs both main peaks and at least 4 samples from the onset to the last position.
  if (!HasMainPeaks(points) || last_position < onset + 4) return std::nullopt;
  SearchBegin = std::max<int>(points[kTopPoint], onset);
  SearchEnd = last_position;
  const int base_level = WindowSample(lead, BaselinePosition(complex, lead, points, onset));
  FindWaveComponents(lead, onset - 2, base_level, {.no_pre_onset_search = true, .fixed_left_limit = true});
  // The step is measured from the onset stored in the complex, even when `points` come from a
  // later trial.
  return NewFinding(lead, complex.WavePoints[lead][kOnsetPoint], code_after_step);
}

void RealignLeadOnsets() {
  constexpr int kTolerance = 3;
  QrsComplex& complex = NewComplex();
  const auto onset_of = [&](int lead) -> int { return complex.WavePoints[lead][kOnsetPoint]; };

  int early_lead = 0;
  int late_lead = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // Only leads with codes from kGoodLead to kCleanLead decide which onsets are the earliest and
    // the latest.
    if (complex.LeadCodes[lead] < kGoodLead || complex.LeadCodes[lead] > kCleanLead) continue;
    if (early_lead == 0 || onset_of(lead) < onset_of(early_lead)) early_lead = lead;
    if (late_lead == 0 || onset_of(lead) > onset_of(late_lead)) late_lead = lead;
  }
  // Without such a lead there is nothing to align. Onsets at 100, 102 and 103 agree, since they
  // span no more than 3 samples; with 104 as the latest the check goes on.
  if (early_lead == 0 || onset_of(late_lead) - onset_of(early_lead) <= kTolerance) return;
  if (!SpeaksForEarlyOnset(kMainForm, early_lead, late_lead) &&
      !SpeaksForEarlyOnset(kChangedForm, early_lead, late_lead)) {
    return;
  }

  const int onset = onset_of(early_lead);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const WavePointTable& points = complex.WavePoints[lead];
    // Here each lead with a code above kMissingLead can be searched, even if it had no say in the
    // choice of the onset. The early lead itself is never searched, as it lies within the
    // tolerance.
    if (complex.LeadCodes[lead] <= kMissingLead || onset_of(lead) <= onset + kTolerance) continue;
    if (!HasMainPeaks(points)) continue;
    SearchBegin = points[kTopPoint];
    SearchEnd = points[kBottomPoint];
    FindWaveComponents(lead, onset, WindowSample(lead, onset), {.fixed_left_limit = true});
    // The old onset is read before StoreFinding overwrites it. A lead in which the search finds
    // only noise keeps its earlier finding.
    if (const auto finding = NewFinding(lead, onset_of(lead), kUnsteadyLead)) StoreFinding(*finding, complex, lead);
  }
}

}  // namespace ecg::beat_window
