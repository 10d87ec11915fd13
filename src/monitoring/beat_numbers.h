#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// The beats that the monitoring is working on, as indices of the per-beat tables. A beat is counted when the next
// complex after it is found, and analysed one beat later, when the interval behind it is known.
//
// The complexes named below hold from the counting of a beat until the window moves on. Then each complex stands one
// place further back, and the numbers stay. So while the next candidate is weighed (driver/candidate/), complex 1 has
// no number yet, BeatCount is the beat of complex 2, and CurrentBeat, the last one analysed, that of complex 3.

/// Number of counted beats: the beat of complex 1.
RECORDED(Integer) BeatCount;
/// The beat under analysis (complex 2): BeatCount - 1. It starts at 1, though no beat is counted yet.
RECORDED(StartsAt<Integer, 1>) CurrentBeat;
/// The beats of complexes 3 and 4: BeatCount - 2 and BeatCount - 3. Below 1 there is no such beat.
RECORDED(Integer) PreviousBeat;
RECORDED(Integer) SecondPreviousBeat;
/// The beat that the candidate (complex 0) would become: BeatCount + 1.
RECORDED(Integer) NextBeat;

/// Changes the number of counted beats, and with it the four numbers above.
inline void SetBeatCount(int count) {
  BeatCount = count;
  NextBeat = count + 1;
  CurrentBeat = count - 1;
  PreviousBeat = count - 2;
  SecondPreviousBeat = count - 3;
}

/// The beat of a complex of the window, from the counting of a beat until the window moves on.
inline int BeatOfComplex(int complex) { return BeatCount + 1 - complex; }

/// The recorder's lists of false beats, HolHeader.HeaderMarks and SecondHeaderMarks: their next entries.
RECORDED(StartsAt<SmallInt, 1>) HeaderMarkIndex;
RECORDED(StartsAt<SmallInt, 1>) SecondHeaderMarkIndex;

/// The piece of the recording that is under analysis (see FragmentCount), and the number of beats counted in it.
RECORDED(StartsAt<SmallInt, 1>) FragmentIndex;
RECORDED(Integer) FragmentBeatCount;

}  // namespace ecg
