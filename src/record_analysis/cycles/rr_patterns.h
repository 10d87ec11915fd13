#pragma once

namespace ecg {

/// Says for every cycle of a pass in RRPatternCode whether it comes early or late. RecordMeanRR is the interval to
/// expect. Excludes cycles around two intervals that are too short for heartbeats.
void CodeRRPatterns(int pass);

}  // namespace ecg
