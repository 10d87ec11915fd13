// Second thoughts on the timing grade: ReferenceRR can be out of date, and an onset can be misplaced.

#include "monitoring/classification/timing/beat_timing.h"
#include "record_analysis/cycle_tables.h"
#include "recording/lead_limits.h"

namespace ecg::classifier {
namespace {

// ---- The neighbouring intervals

/// A regular beat of the main form that is only early against an old reference; but not in a sudden tachycardia.
bool HasOutrunStaleReference(const CycleRatios& ratios) {
  const bool stale = IsReferenceDue() || (ReferenceAge() > Dur2500 && CurrentRR() > Dur1000);
  const bool regular = TimingFactor > 0.9 && CurrentRR() > 0.9 * PreviousRR() && HasMatch(kCurrentFormMatch);
  return stale && regular && (RecordHeartRate < NormalRateLimit || ratios.current > 0.8);
}

/// The beat is of the main form, and its interval like those of the undisturbed beats before it.
bool ContinuesRegularRhythm() {
  if (TimingFactor <= 0.9 || !HasMatch(kCurrentFormMatch) || BeatCount <= 5) return false;
  const int rr = CurrentRR();
  const bool undisturbed = HasOtherClass(ThirdPreviousBeat(), kEctopicClasses) &&
                           HasOtherClass(SecondPreviousBeat, kEctopicClasses) &&
                           (HasOtherClass(PreviousBeat, kEctopicClasses) || rr > 1.1 * PreviousRR());
  const int earlier = SecondPreviousRR();
  const int earliest = BeatRR[ThirdPreviousBeat()];
  return undisturbed && (rr > 0.9 * earlier || rr > 0.9 * earliest) && rr > 0.85 * earlier && rr > 0.85 * earliest;
}

/// After two even cycles the beat and the pause behind it fill two more. The earlier it is, the looser the limits.
bool IsCompensatedAgainstPreviousCycles() {
  const int cycle = PreviousRR();
  if (CurrentRR() >= Dur850 || cycle <= 0) return false;
  const float coupling = IntervalRatio(CurrentRR(), cycle);
  const float around = IntervalRatio(CurrentRR() + NextRR(), cycle);
  const auto were_even = [&](double share) {
    return cycle > share * SecondPreviousRR() && SecondPreviousRR() > share * cycle;
  };
  const bool early = were_even(0.93) && TimingFactor < 0.85 && coupling < 0.9 && NextRR() > 1.09 * cycle &&
                     IsBetween(around, 1.85, 2.2);
  const bool very_early = were_even(0.85) && TimingFactor < 0.6 && coupling < 0.6 && NextRR() > 0.95 * cycle &&
                          IsBetween(around, 1.75, 2.4);
  return early || very_early;
}

// ---- The leads

/// Tells whether most good leads see the beat early. A disturbance in one lead can draw the common onset forward,
/// while the others begin later, and on time.
bool MostLeadsAreEarly() {
  int early = 0;
  int late = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!IsGoodLead(lead)) continue;
    const int onset = CurrentComplex().WavePoints[lead][kOnsetPoint];
    const bool is_late = onset - CurrentComplex().Onset > Dur50 &&
                         static_cast<double>(onset - PreviousComplex().Onset) / ReferenceRR > 0.9;
    ++(is_late ? late : early);
  }
  return early > late;
}

bool HasDistinctPause() {
  const auto exceeds = [](int cycle) { return NextRR() >= 1.1 * cycle && NextRR() >= cycle + Dur75; };
  return exceeds(SecondNextRR()) && exceeds(ReferenceRR);
}

/// The complex ends within the repolarization of a lone ventricular beat: it may be the T wave of that.
bool EndsInTWaveOfVentricularBeat() {
  const bool after_lone_beat = HasClass(PreviousBeat, {kVentricularBeat, kUncertainVentricularBeat}) &&
                               HasClass(SecondPreviousBeat, {kNormalBeat, kArtefactBeat});
  const int end = CurrentComplex().QrsEnd;
  return after_lone_beat && (PreviousComplex().TEnd + Dur50 > end || end - PreviousComplex().Onset < TrackedQt + Dur50);
}

/// The main QRS peak of the lead has its usual height in the beat and in both neighbours, and lies midway between them.
bool HasRegularMainPeak(int lead) {
  const LeadElements& form = FormTable[CurrentForm].SetA[lead];
  const bool upward = form[kTopElement] > form[kBottomElement];
  const int element = upward ? kTopElement : kBottomElement;
  if (CurrentComplex().SetA[lead][element] <= 40) return false;

  const int usual = form[element];
  for (int complex = kLatestComplex; complex <= kPreviousComplex; ++complex) {
    const int height = ComplexWindow[complex].SetA[lead][element];
    const bool too_high = height >= 1.5F * usual && height - usual >= 30;
    const bool too_low = height <= 0.6666667F * usual && height - usual <= -30;
    if (!IsGoodLead(lead, complex) || too_high || too_low) return false;
  }

  const int point = upward ? kTopPoint : kBottomPoint;
  const int peak = CurrentComplex().WavePoints[lead][point];
  return IsBetween(LatestComplex().WavePoints[lead][point] - peak, 0.92, 1.05,
                   peak - PreviousComplex().WavePoints[lead][point]);
}

bool MainPeaksAreRegular() {
  int regular = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (HasRegularMainPeak(lead)) ++regular;
  }
  return regular > LeadQuorum;
}

}  // namespace

void CorrectGradeByNeighbours(const CycleRatios& ratios) {
  const bool opens_run = ratios.current < 0.95 && ratios.next < 0.85;
  if (HasGrade(kOnTimeGrade) && opens_run) TimingGrade = kEarlyGrade;

  constexpr CodeSet kDoubtfulGrades{kEarlyGrade, kWithinQtGrade, kCompensatedGrade};
  if (HasGrade(kDoubtfulGrades | kInterpolatedGrade) && HasOutrunStaleReference(ratios)) TimingGrade = kOnTimeGrade;
  if (HasGrade(kDoubtfulGrades) && ContinuesRegularRhythm()) TimingGrade = kOnTimeGrade;
  if (HasGrade({kOnTimeGrade, kEarlyGrade}) && IsCompensatedAgainstPreviousCycles()) TimingGrade = kCompensatedGrade;
}

void VerifyGrade(const CycleRatios& ratios) {
  constexpr CodeSet kWithPause{kCompensatedGrade, kLongNextRRGrade};
  if (HasGrade(kWithPause | kEarlyGrade) && !MostLeadsAreEarly()) {
    TimingGrade = HasGrade(kEarlyGrade) ? kOnTimeGrade : kEarlyGrade;
  }
  if (HasGrade(kWithPause) && HasClass(PreviousBeat, kArtefactBeat) && !HasDistinctPause()) TimingGrade = kEarlyGrade;
  if (HasGrade(kWithPause) && EndsInTWaveOfVentricularBeat()) TimingGrade = kOverlongPauseGrade;
  if (HasGrade({kEarlyGrade, kCompensatedGrade}) && ratios.around > 1.8 && MainPeaksAreRegular()) {
    TimingGrade = kOnTimeGrade;
  }
}

}  // namespace ecg::classifier
