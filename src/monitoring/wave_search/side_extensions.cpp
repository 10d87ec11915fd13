// What is left of a step between onset and end lowers the grade. But a complex that ends far below its onset first gets
// a chance on either side to find the upstroke that it lacks.

#include <cstdlib>

#include "monitoring/wave_search/search_phases.h"
#include "recording/recorder_constants.h"

namespace ecg::wave_search {
namespace {

constexpr int kSteepChange = 15;

/// The step towards a change of level that is steep enough for a QRS: kUpwards or kDownwards, as seen when going in
/// `direction`. kStop when there is none.
int StepToSteepChange(SignalAround at, int direction, int polarity) {
  if (polarity * at[direction * 2] > kSteepChange) return 2;
  if (polarity * at[direction * Dur20] > kSteepChange) return 3;
  if (polarity * at[direction * Dur30] > kSteepChange) return Dur20;
  return kStop;
}

/// Walks SearchBegin outwards from a steep rise for 75 ms. Returns false at a steep fall: the two together make a wave
/// of their own, or noise, and don't mend the step.
bool WalkQuietStretch(WindowLead signal, int from, int direction) {
  int offset = 0;
  while (offset < Dur75 && StepToSteepChange({signal, from + direction * offset}, direction, -direction) == kStop) {
    ++offset;
  }
  SearchBegin = from + direction * offset;
  return offset == Dur75;
}

int ClimbBackToPeak(WindowLead signal, int position) {
  for (;;) {
    const SignalAround at(signal, position);
    const int step = at[-1] > 0 ? 1 : at[-2] > 0 ? 2 : at[-3] > 0 ? 3 : kStop;
    if (step == kStop) return position;
    position -= step;
  }
}

}  // namespace

Phase WaveSearch::GradeEndLevel() {
  const int step = LevelStep();
  if (step < -150) {
    WaveSearchResult.Grade = kDoubtfulLead;
  } else if (step < -50) {
    const bool is_mainly_step = (TroughDepth < 30 && PeakHeight < 30) || -step > PeakHeight + TroughDepth;
    WaveSearchResult.Grade = is_mainly_step ? kUnsteadyLead : kVeryGoodLead;
  } else if (step > 50) {
    const bool is_mainly_step = PeakHeight < 30 && Rise(Bottom, RightPos) < step;
    WaveSearchResult.Grade = is_mainly_step ? kUnsteadyLead : kVeryGoodLead;
  }
  return Phase::kAcceptComplex;
}

Phase WaveSearch::ExtendSides() {
  if (QrsEnd - Onset > Dur325) {
    WaveSearchResult.Grade = kDoubtfulLead;
    return Phase::kAcceptComplex;
  }

  const int step = LevelStep();  // as it is before the right side is tried
  while (!LeftSideDone || !RightSideDone) {
    if (LeftSideDone || (TroughDepth < PeakHeight && !RightSideDone)) {
      RightSideDone = true;
      const RightSide found = ExtendRightSide();
      if (found == RightSide::kRise) return CountRestart() ? Phase::kFollowUpstroke : GiveUpWalking();
      if (found == RightSide::kGivenUp) {
        RightPos = QrsEnd;
      } else if (IsPosition(SecondR) && std::abs(Height(SecondR)) < step && Fall(R, SecondR) > 0) {
        EndCap = SecondR;  // a low second peak is nearer to the onset level than the end
        return Phase::kCompleteWalk;
      }
    } else {
      LeftSideDone = true;
      if (ExtendLeftSide()) {
        if (!CountRestart()) return GiveUpWalking();
        Q = Onset;
        return Phase::kWalkToOnset;
      }
      LeftPos = Onset;
    }
  }

  const int usual_height = form_amplitudes[kTopElement];
  const bool lacks_r = Top - Onset < Dur25 || (PeakHeight * 1.3 < usual_height && PeakHeight < usual_height - 40);
  const bool is_large_step = step > 80 || step > 0.6 * MainSwing;
  if (is_large_step && (step > 150 || lacks_r)) WaveSearchResult.Grade = kDoubtfulLead;
  return Phase::kAcceptComplex;
}

/// Looks for a steep rise before the onset. With one, SearchBegin is its top, and the onset walk can go on at LeftPos.
bool WaveSearch::ExtendLeftSide() {
  const int reach = form_qrs >= Dur100 ? form_qrs - Dur20 : int{Dur75};
  for (int position = LeftPos; Top - position < reach && position > left_limit + Dur20; --position) {
    if (const int step = StepToSteepChange(Around(position), kBackwards, kDownwards)) {
      if (!WalkQuietStretch(signal, position - step, kBackwards)) return false;
      SearchBegin = ClimbBackToPeak(signal, position - step);
      LeftPos = SearchBegin - 1;
      return true;
    }
  }
  return false;
}

/// Moves RightPos along a flat main trough to a steep rise.
WaveSearch::RightSide WaveSearch::ExtendRightSide() {
  while (RightPos - Bottom < Dur75) {
    if (const int step = StepToSteepChange(Around(RightPos), kForwards, kUpwards)) {
      RightPos += step;
      return WalkQuietStretch(signal, RightPos, kForwards) ? RightSide::kRise : RightSide::kGivenUp;
    }
    ++RightPos;
    if (Fall(Bottom, RightPos) > kSteepChange) return RightSide::kGivenUp;
  }
  return RightSide::kNothing;
}

}  // namespace ecg::wave_search
