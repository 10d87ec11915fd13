#pragma once

#include <optional>

#include "monitoring/complex_window.h"
#include "monitoring/wave_search/wave_search.h"

namespace ecg::beat_window {

// A lead whose onset disagrees with the other leads is searched again, from the onset that they suggest. Leads are
// positions in LeadList.

/// What the wave search has found in one lead.
struct LeadFinding {
  int code;
  WavePointTable points;
  LeadElements set_a;
  LeadElements set_b;
  LeadElements set_c;
  Table<SmallInt, 1, kMaxPPhases> stimulus_phases;
};

/// The lead as a complex has it now.
LeadFinding FindingOf(const QrsComplex& complex, int lead);

/// Puts a new finding in its place, and marks the lead in RemeasureLead.
void StoreFinding(const LeadFinding& finding, QrsComplex& complex, int lead);

/// The result of the search that has just run over a lead, unless it found nothing but noise. When the new onset lies
/// on quite another level than the sample at `baseline` (mostly the old onset), the lead gets at most
/// `code_after_step`.
std::optional<LeadFinding> NewFinding(int lead, int baseline, int code_after_step);

/// Searches a lead of a complex once more, with an onset that is later than its own. `points` are the lead's wave
/// points so far, `last_position` is where the largest fall ends at the latest. The baseline is taken at the common
/// onset, or at the foot of a slow wave that the lead has counted to its QRS.
std::optional<LeadFinding> SearchFromLaterOnset(const QrsComplex& complex, int lead, const WavePointTable& points,
                                                int onset, int last_position, int code_after_step);

/// When the good leads of complex 0 disagree about its onset, and the earliest one shows a QRS that is clearly wider
/// than a main form: searches the later leads again, from that onset.
void RealignLeadOnsets();

}  // namespace ecg::beat_window
