#pragma once

#include "monitoring/beat_classes.h"

namespace ecg::episodes {

// A P type stands for the rhythm of the same number: 1 for sinus rhythm, 2 and 3 for the atrial rhythms, and 8, no P
// wave, for an AV rhythm. So these sets serve for both.

inline constexpr CodeSet kAtrialRhythms{kAtrialRhythm, kDoubtfulAtrialRhythm};
inline constexpr CodeSet kRhythmsOfAPType = kAtrialRhythms | CodeSet{kSinusRhythm, kAvRhythm};

inline constexpr CodeSet kSinusRhythms{kSinusRhythm, kSinusTachycardia};

/// Beats that may be none, or have nothing to do with the atria: the intervals on both sides say nothing of the rhythm.
inline constexpr CodeSet kForeignClasses{kArtefactBeat, kVentricularBeat, kUncertainVentricularBeat};

}  // namespace ecg::episodes
