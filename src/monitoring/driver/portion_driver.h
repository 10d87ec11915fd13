#pragma once

namespace ecg {

/// The beat-by-beat analysis: looks for the next complex in the signal window, decides whether it is one, and analyses
/// the beat before it. One call handles at most one complex. Called after every 100 new frames; an error ends the call
/// and leaves the analysis where it was.
void RRst();

}  // namespace ecg
