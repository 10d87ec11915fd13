/*
 * Cuts one stretch per stimulus, the same in every lead, and changes RecordSignal in place, so
 * this has to run before R peaks are searched in it.
 */
#include "record_analysis/r_peaks/spike_blanking.h"

#include <algorithm>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "recording/rest_ecg.h"

namespace ecg {
namespace {

/// Puts the samples between `from` and `to` on the line that joins these two.
void DrawLine(LeadSignal& signal, int from, int to) {
  const int start = signal[from];
  const int rise = signal[to] - start;
  const double length = to - from;
  for (int i = from + 1; i < to; ++i) signal[i] = start + RoundHalfEven((i - from) * rise / length);
}

}  // namespace

void BlankSpikes() {
  // The first position that isn't positive ends the list.
  for (int spike = 1; spike <= kMaxRestStimuli && RestStimulusPositions[spike] > 0; ++spike) {
    const int position = RestStimulusPositions[spike];
    if (position > RecordLength) continue;

    const auto& widths = RestStimulusLeadValues[spike];
    // The lead with the widest stimulus decides.
    const int width = std::max<int>(0, *std::max_element(widths.begin(), widths.end()));
    // A stimulus at 100 with width 2 gives 96 to 105; these two samples stay, and 97 to 104 are
    // replaced.
    const int from = std::max(position - 4, 1);
    const int to = std::min<int>(position + width + 3, RecordLength);
    for (int i = 1; i <= LeadCount; ++i) DrawLine(RecordSignal[LeadOfPass(1, i)], from, to);
  }
}

}  // namespace ecg
