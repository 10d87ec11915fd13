#include <algorithm>
#include <cstdint>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/interval_ratios.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/window/window_upkeep.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

// An interval of about two beats may hold a complex that was found and then dropped as false. If ComplexHistory has one
// near its middle, that becomes a beat after all.

namespace ecg::driver {
namespace {

/// BeatRR holds no longer interval.
constexpr int kLongestRR = 32'000;

bool MayHideAComplex() {
  const bool compensatory_pause = HasClass(PreviousBeat, kEctopicClasses) && CurrentRR() <= 2 * ReferenceRR;
  // In fibrillation long intervals are usual, and what was dropped in them were atrial waves.
  if (compensatory_pause || AtrialTrainsAreFrequent() || ComplexInserted != 0) return false;

  const bool paced_pause = HasClass(CurrentBeat, kPauseBeat) && PauseKind[CurrentBeat] == kMissedStimulusPause;
  const bool two_intervals_long = CurrentRR() > 1.6 * ReferenceRR && CurrentRR() < 2.3 * ReferenceRR;
  if (!paced_pause && (HasClass(CurrentBeat, {kLateBeat, kPauseBeat}) || two_intervals_long)) return true;

  // The previous complex may be false, and the true one have been dropped in its favour.
  return HasClass(PreviousBeat, {kArtefactBeat, kVentricularBeat, kUncertainVentricularBeat}) &&
         CurrentRR() > 1.4 * ReferenceRR && PreviousRR() + CurrentRR() < 2.3 * ReferenceRR;
}

/// Near the middle of the interval; or before it, but behind the T wave of the previous beat.
bool LiesWhereABeatIsDue(int onset, int middle) {
  const bool not_early =
      static_cast<float>(onset) > static_cast<float>(middle) - 0.5F * ReferenceRR && onset > middle - Dur250;
  const bool not_late = onset < middle + 0.4 * ReferenceRR && onset < middle + Dur250;
  return not_late && (not_early || onset > PreviousComplex().AbsoluteOnset + TrackedQt);
}

/// Dead leads and those that show the complex are for it; leads that show both neighbours well, but not this one, are
/// against it.
bool LeadsSupport(const RegisteredComplex& dropped) {
  int votes = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int code = dropped.HistoryLeadCodes[lead];
    const bool reliable =
        CurrentComplex().LeadCodes[lead] >= kGoodLead && PreviousComplex().LeadCodes[lead] >= kGoodLead;
    if (code < kMissingLead || (reliable && code >= kUsableLead)) ++votes;
    if (reliable && code == kMissingLead) --votes;
  }
  return votes >= 0;
}

bool FitsBeatTables(int onset) {
  return BeatOnset[CurrentBeat] - onset < kLongestRR && onset - BeatOnset[PreviousBeat] < kLongestRR;
}

/// A restored complex is not analysed: it stays an artefact, unless it is clearly an extrasystole in a clean signal.
int ClassOfRestoredBeat(const RegisteredComplex& dropped) {
  const int before = BeatRR[CurrentBeat];
  const bool early_with_pause = before < 0.85 * ReferenceRR && RatioOrNan(BeatRR[BeatCount], before) > 1.3;
  const int good_leads = CountLeadsWhere([&](int lead) { return dropped.HistoryLeadCodes[lead] >= kGoodLead; });
  const bool clean = HasOtherClass(PreviousBeat, kArtefactBeat) && HasOtherClass(CurrentBeat, kArtefactBeat) &&
                     good_leads >= 0.6 * LeadCount;
  return early_with_pause && clean ? kUncertainVentricularBeat : kArtefactBeat;
}

/// The restored complex takes the number of the beat under analysis, and that beat the number of complex 1.
void InsertBeat(const RegisteredComplex& dropped) {
  BeatOnset[BeatCount] = BeatOnset[CurrentBeat];
  BeatQrsEnd[BeatCount] = BeatQrsEnd[CurrentBeat];
  BeatClasses[BeatCount] = kNormalBeat;
  BeatOnset[CurrentBeat] = dropped.HistoryOnset;
  BeatQrsEnd[CurrentBeat] = dropped.HistoryEnd;
  BeatRR[BeatCount] = BeatOnset[BeatCount] - BeatOnset[CurrentBeat];
  BeatRR[CurrentBeat] = BeatOnset[CurrentBeat] - BeatOnset[PreviousBeat];

  HiddenAtrialWaveCode[CurrentBeat] = 0;
  HiddenAtrialWavePosition[CurrentBeat] = 0;
  HiddenAtrialWaveAmplitude[CurrentBeat] = 0;
  EctopyMarks[CurrentBeat] = kNoMark;
  BeatClasses[CurrentBeat] = ClassOfRestoredBeat(dropped);
  ComplexInserted = 1;
}

/// The restored complex becomes complex 3. What the history doesn't keep, it has from the complex that was there.
void InsertComplex(const RegisteredComplex& dropped) {
  ShiftComplexEntries(kSecondPreviousComplex, kSecondPreviousComplex);
  QrsComplex& restored = PreviousComplex();
  restored.Onset = std::max(dropped.HistoryOnset - WindowOffset, kNoPosition);
  restored.QrsEnd = std::max(dropped.HistoryEnd - WindowOffset, kNoPosition);
  restored.AbsoluteOnset = dropped.HistoryOnset;
  restored.AbsoluteReference = dropped.HistoryOnset;
  restored.RR = BeatRR[CurrentBeat];
  CurrentComplex().RR = BeatRR[BeatCount];
  for (int lead = 1; lead <= LeadCount; ++lead) restored.LeadCodes[lead] = dropped.HistoryLeadCodes[lead];
}

void SearchHistory() {
  const int start = PreviousComplex().AbsoluteOnset;
  const int end = CurrentComplex().AbsoluteOnset;
  const int middle = RoundHalfEven(0.5F * (static_cast<float>(start) + static_cast<float>(end)));
  if (middle <= 0) return;
  const int clearance = std::min<int>(ReferenceRR - Dur50, Dur400);

  for (const RegisteredComplex& dropped : ComplexHistory) {
    const int onset = dropped.HistoryOnset;
    if (onset <= start + clearance) return;
    if (onset >= end - clearance || !LiesWhereABeatIsDue(onset, middle)) continue;
    // A true complex changes from one chest lead to the next.
    if (LeadCount >= kMaxLeads && dropped.HistoryCount >= 3) continue;

    const int dead_leads = CountLeadsWhere([&](int lead) { return dropped.HistoryLeadCodes[lead] < kMissingLead; });
    const bool larger_than_p_wave = dropped.HistoryScore > ScaledLimit160 * (LeadCount - dead_leads);
    if (dropped.HistoryMatch > 0 && larger_than_p_wave) {
      if (!LeadsSupport(dropped) || !FitsBeatTables(onset)) continue;
      InsertBeat(dropped);
      InsertComplex(dropped);
      return;
    }
    // It is no beat, but the dead leads might have shown one: too doubtful for a pause.
    if (HasClass(CurrentBeat, kPauseBeat) && std::int64_t{dead_leads} * dropped.HistoryScore > ScaledLimit80) {
      BeatClasses[CurrentBeat] = kLateBeat;
      EctopyMarks[CurrentBeat] = kPauseLikeMark;
    }
  }
}

}  // namespace

Stage RestoreHiddenComplex() {
  if (MayHideAComplex()) SearchHistory();
  return Stage::kCorrectRecentClasses;
}

}  // namespace ecg::driver
