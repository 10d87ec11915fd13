// An atrial wave between the previous beat and the P wave that no QRS followed: is it there, and what does its timing
// say? The rules for pauses tell an AV block from a blocked extrasystole by it.

#include <cstdlib>
#include <optional>

#include "base/comparisons.h"
#include "base/rounding.h"
#include "base/saturation.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/beat_tables.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"

namespace ecg::atrial {
namespace {

bool IsOneCycle(int interval) { return IsBetween(interval, 0.85, 1.15, ReferenceRR); }

int PQOfBeat(int beat) { return beat >= 1 ? int{BeatPQ[beat]} : 0; }

/// From the onset of the previous P wave to an atrial wave, and from there to the onset of the beat's own.
struct AtrialIntervals {
  int before;
  int after;
};

/// Where a beat has no PQ its QRS onset stands in.
int PreviousPOnset() { return PreviousComplex().Onset - PQOfBeat(PreviousBeat); }
int OwnPOnset() { return CurrentComplex().Onset - BeatPQ[CurrentBeat]; }
int AbsoluteOwnPOnset() { return BeatOnset[CurrentBeat] - BeatPQ[CurrentBeat]; }

// ---- Is it there?

/// What the other leads say about the best candidate.
struct Support {
  /// The leads that show it, and their summed amplitude.
  int leads = 0;
  int amplitude = 0;
  /// The good leads that were searched in vain, and the summed height of their usual P waves.
  int missing_leads = 0;
  int missing_amplitude = 0;
};

/// Size of the first wave of a lead that stands out at the place of the candidate; 0 = none.
int ConfirmingAmplitude(int lead, const ExtraCandidate& candidate) {
  for (int number = 1; number <= SegmentWaveCount[lead]; ++number) {
    const LeadWave& wave = LeadWaveLists[lead][number];
    if (wave.WavePeak <= candidate.Start || wave.WavePeak >= candidate.End) continue;

    const int size = std::abs(wave.WaveAmplitude);
    const bool stands_out = size > 3 && size > 1.5 * AllWaveMaxAmplitude[lead] &&
                            size > 0.2 * AllWaveAmplitudeSum[lead] && size > 0.35 * LeadPAmplitude[lead];
    const bool may_be_u_wave =
        wave.WaveOnset <= SegmentOrigin + Dur60 && size <= 1.8 * FormTable[CurrentForm].SetA[lead][kUElement];
    if (stands_out && !may_be_u_wave) return size;
  }
  return 0;
}

/// In a pause it is worth looking into the leads that have no candidate of their own there.
Support GatherSupport(const BeatFindings& findings) {
  const ExtraCandidate& candidate = findings.BestCandidate;
  Support support{.leads = candidate.MatchCount, .amplitude = candidate.MatchAmplitudeSum};
  if (support.leads >= LeadCount - 1 || CurrentRR() <= Dur1500 || candidate.Amplitude <= 5) return support;

  for (int lead = 1; lead <= LeadCount; ++lead) {
    const bool shows_it = lead == findings.BestCandidateLead || candidate.CandidateCoincidence[lead];
    if (shows_it || CurrentComplex().LeadCodes[lead] < kGoodLead) continue;

    if (const int amplitude = ConfirmingAmplitude(lead, candidate); amplitude > 0) {
      ++support.leads;
      support.amplitude += amplitude;
    } else {
      ++support.missing_leads;
      support.missing_amplitude += CurrentPReference().RefPositive[lead];
    }
  }
  return support;
}

/// With few leads one has to do, if the wave is large, lies clear of the T wave, or keeps the atrial rate of the recent
/// pauses.
bool ConvincesInOneLead(const BeatFindings& findings, int total_amplitude, AtrialIntervals intervals) {
  const ExtraCandidate& candidate = findings.BestCandidate;
  const int lead = findings.BestCandidateLead;
  const bool stands_out = candidate.Amplitude > 5 && candidate.Amplitude > 0.2 * AllWaveAmplitudeSum[lead] &&
                          candidate.Amplitude > 1.5 * AllWaveMaxAmplitude[lead];
  if (LeadCount > 4 || !stands_out) return false;

  const auto keeps_rate = [](int interval) { return IsBetween(interval, 0.8, 1.3, PauseRunMeanPP); };
  return total_amplitude > 0.5 * findings.PAmplitudeTotal || candidate.Start > SegmentOrigin + Dur90 ||
         keeps_rate(intervals.after) || (PQOfBeat(PreviousBeat) > 0 && keeps_rate(intervals.before));
}

bool IsAtrialWave(const BeatFindings& findings, AtrialIntervals intervals) {
  const int amplitude = findings.BestCandidate.Amplitude;
  const Support support = GatherSupport(findings);
  const int total_amplitude = amplitude + (support.leads > 0 ? support.amplitude : 0);
  if (total_amplitude <= 0.35 * findings.PAmplitudeTotal) return false;

  const bool confirmed = support.leads > LeadQuorumMin && (support.amplitude > 3 || amplitude > 5);
  const bool hardly_missed =
      support.leads == 0 && amplitude > 0.5 * support.missing_amplitude && support.missing_leads < 2;
  return confirmed || hardly_missed || ConvincesInOneLead(findings, total_amplitude, intervals);
}

// ---- Its timing

/// An onset is hard to see on the tail of a T wave: within the candidate, take a point near the middle between the two
/// P waves.
int PositionOf(const ExtraCandidate& candidate) {
  const int halfway = OwnPOnset() - RoundHalfEven(0.5 * CurrentRR());
  if (candidate.Inverted || candidate.Start < halfway - Dur20) return candidate.Start;
  if (candidate.End < halfway) return candidate.End;
  return RoundHalfEven((candidate.End + 2 * candidate.Start) / 3.0);
}

/// The atria keep a likely rate: a part is about as long as the usual cycle or longer, or both parts make up that
/// cycle.
bool FitsRhythm(int part, int other, double shortest) {
  return part > shortest * ReferenceRR || IsOneCycle(part + other);
}

bool IsHalfOf(int part, int other, double shortest = 0.85) {
  return IsBetween(part, 0.45, 0.55, other) && FitsRhythm(part, other, shortest);
}

bool AreEqual(AtrialIntervals intervals) {
  return IsBetween(intervals.after, 0.9, 1.1, intervals.before) && FitsRhythm(intervals.after, intervals.before, 0.85);
}

/// The intervals may fit at the start of the candidate or at the position that it was given. An inverted wave is rather
/// a retrograde or ectopic one: it only passes for a wave of the rhythm where it keeps the usual cycle.
int TimingCode(AtrialIntervals at_start, AtrialIntervals placed, bool inverted) {
  const auto keeps_cycle = [](int interval) { return IsBetween(interval, 0.9, 1.1, ReferenceRR); };

  const bool at_two_thirds = IsHalfOf(at_start.after, at_start.before, 0.8) || IsHalfOf(placed.after, placed.before);
  if (at_two_thirds && (!inverted || keeps_cycle(placed.after))) return kHiddenThirdwayWave;

  const bool at_one_third = IsHalfOf(at_start.before, at_start.after) || IsHalfOf(placed.before, placed.after);
  if (at_one_third && (!inverted || keeps_cycle(placed.before))) return kHiddenThirdwayWave;

  const bool halfway = AreEqual(at_start) || AreEqual(placed);
  if (halfway && (!inverted || placed.before > 0.9 * ReferenceRR)) return kHiddenHalfwayWave;

  if (inverted) return kHiddenInvertedWave;
  const bool premature = placed.after > placed.before && placed.before < 0.75 * ReferenceRR;
  return premature ? kHiddenPrematureWave : kHiddenRhythmWave;
}

int TimingCodeWithoutPreviousP(int interval_after, bool inverted) {
  if (inverted) return kHiddenInvertedWave;
  return IsOneCycle(2 * interval_after) ? kHiddenHalfwayWave : kHiddenRhythmWave;
}

void RecordCandidate(const ExtraCandidate& candidate, AtrialIntervals at_start) {
  const int position = PositionOf(candidate);
  const AtrialIntervals placed{.before = position - PreviousPOnset(),
                               .after = AbsoluteOwnPOnset() - (WindowOffset + position)};
  HiddenAtrialWaveAmplitude[CurrentBeat] = candidate.Amplitude;
  HiddenAtrialWavePosition[CurrentBeat] = WindowOffset + position;
  BeatAtrialInterval[CurrentBeat] = placed.after;
  HiddenAtrialWaveCode[CurrentBeat] = PQOfBeat(PreviousBeat) > 0
                                          ? TimingCode(at_start, placed, candidate.Inverted)
                                          : TimingCodeWithoutPreviousP(placed.after, candidate.Inverted);
}

// ---- A beat without one

/// From P onset to P onset, for the beat of a complex and the one before it.
int PPInterval(int complex) {
  const int beat = BeatOfComplex(complex);
  return ComplexWindow[complex].RR + BeatPQ[beat - 1] - BeatPQ[beat];
}

/// A P wave so long before the QRS may well be a blocked one, with the conducted one hidden.
void RecordDistantP(int amplitude, std::optional<AtrialIntervals> candidate) {
  const auto repeats = [](int interval, int other) { return IsBetween(interval, 0.85, 1.25, other); };
  const int interval = BeatAtrialInterval[CurrentBeat];
  const bool regular = repeats(interval, ReferenceRR) || (candidate && repeats(candidate->after, candidate->before)) ||
                       (SecondPreviousBeat >= 1 && repeats(interval, PPInterval(kPreviousComplex)));
  HiddenAtrialWaveCode[CurrentBeat] = regular ? kHiddenHalfwayWave : kHiddenRhythmWave;
  HiddenAtrialWavePosition[CurrentBeat] = AbsoluteOwnPOnset();
  HiddenAtrialWaveAmplitude[CurrentBeat] = Saturated16(amplitude);
}

}  // namespace

void RecordExtraAtrialWave(const BeatFindings& findings) {
  const ExtraCandidate& candidate = findings.BestCandidate;
  std::optional<AtrialIntervals> intervals;
  if (candidate.Amplitude > 4 && candidate.Steepness > 3) {
    intervals = {.before = candidate.Start - PreviousPOnset(), .after = OwnPOnset() - candidate.Start};
    BeatAtrialInterval[CurrentBeat] = intervals->after;
    if (IsAtrialWave(findings, *intervals)) RecordCandidate(candidate, *intervals);
  }
  if (HiddenAtrialWaveCode[CurrentBeat] != 0) return;

  const int pq = BeatPQ[CurrentBeat];
  if (pq > 0 && PQOfBeat(PreviousBeat) > 0) BeatAtrialInterval[CurrentBeat] = PPInterval(kCurrentComplex);
  if (pq > 0.5 * ReferenceRR && pq > Dur300) RecordDistantP(findings.PAmplitudeTotal, intervals);
}

}  // namespace ecg::atrial
