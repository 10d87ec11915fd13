/*
 * Runs the P wave search as a state machine. The step functions share one PDelineation, and each
 * returns the step to run next, so they set the order themselves, including any jump back. A
 * rejection ends the search just as completion does.
 */
#include "record_analysis/landmarks/p_wave/p_wave.h"

#include "record_analysis/landmarks/p_wave/p_delineation.h"

namespace ecg {
namespace p_landmarks {
namespace {

// Only kRejected does its work here: it rejects the cycle in this lead, then leaves the switch for
// the common kDone.
PStep RunStep(PStep step, PDelineation& search) {
  switch (step) {
    case PStep::kLeaveQrs:
      return LeaveQrs(search);
    case PStep::kCrossPqSegment:
      return CrossPqSegment(search);
    case PStep::kSeekApex:
      return SeekApex(search);
    case PStep::kSeekOnset:
      return SeekOnset(search);
    case PStep::kSeekEarlierApex:
      return SeekEarlierApex(search);
    case PStep::kSeekEarlierOnset:
      return SeekEarlierOnset(search);
    case PStep::kDecideShape:
      return DecideShape(search);
    case PStep::kFinishWalk:
      return FinishWalk(search);
    case PStep::kComplete:
      return Complete(search);
    case PStep::kReviseBoundary:
      return ReviseBoundary(search);
    case PStep::kClassify:
      return Classify(search);
    case PStep::kMeasureDuration:
      return MeasureDuration(search);
    case PStep::kCorrect:
      return Correct(search);
    case PStep::kRejected:
      RejectCycle(search.lead, search.cycle);
      break;
    case PStep::kDone:
      break;
  }
  return PStep::kDone;
}

}  // namespace

// The number of steps has no cap, so a step that sends the search back must not do so endlessly.
void RunSteps(PStep step, PDelineation& search) {
  while (step != PStep::kDone) step = RunStep(step, search);
}

}  // namespace p_landmarks

void DelineatePWaveAndQrsOnset(int pass, int lead, int cycle, int& vertex) {
  // Set before the first step, so it holds unless a step overwrites it.
  WaveKindCodes[EcgLeadCode::kPShape] = WaveCode::kSmallP;
  p_landmarks::PDelineation search{.pass = pass, .lead = lead, .cycle = cycle, .vertex = vertex};
  p_landmarks::RunSteps(p_landmarks::PStep::kLeaveQrs, search);
}

}  // namespace ecg
