/*
 * Screens the cycles for premature beats, for flutter waves hidden in the T waves and for lone P
 * waves that betray a block. Premature beats are sought by their intervals and by their P waves,
 * and both searches pass over cycles that are no longer ordinary. The flutter screen sorts the
 * leads into sums of P and atrial wave amplitudes, while the block screen weighs the blocked
 * cycles of each pass against rate, regularity and PQ. The results go into the cycle types, the
 * shared sums and RhythmFindings.
 */
#include "record_analysis/rhythm/rhythm_screens.h"

#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/rhythm_terms.h"

namespace ecg {
namespace {

using namespace rhythm;

// ---- Premature cycles

bool IsBelowBothMeans(int interval, double share) {
  return interval < share * RegularMeanRR && interval < share * RecordMeanRR;
}

bool ComesClearlyEarly(Cycle cycle) {
  // Only kEarlyPattern itself needs the intervals as proof; for other patterns HasEarlyPattern
  // decides alone.
  if (cycle.Pattern() != kEarlyPattern) return cycle.HasEarlyPattern();
  const int after = cycle.RRAfter();
  const bool pause_follows = !cycle.IsLast() && after > 1.13 * RegularMeanRR && after > 1.13 * RecordMeanRR;
  // With both means at 200, a pause of more than 226 samples behind the beat lets an interval
  // below 174 count as early. Without the pause it must be below 140. The last cycle has no
  // interval behind it and takes the stricter limit.
  return IsBelowBothMeans(cycle.RRBefore(), pause_follows ? 0.87 : 0.7);
}

void MarkPremature(Cycle cycle) {
  cycle.SetType(kPrematureCycle);
  // Any state but 0 makes JudgeRegularity ask for a wider spread later.
  SupraventricularState = 2;
}

// ---- Flutter

/// The cycles of a lead that have a wave in their T wave.
struct HiddenWaves {
  int cycles = 0;
  int marked = 0;
  int halfway = 0;  ///< of the marked ones: half an interval behind the P wave
};

bool LiesHalfwayBehindP(Cycle cycle, int lead) {
  const int half_interval = RoundHalfEven(RecordMeanRR * 0.5);
  for (const int landmark : {Landmark::kFirstPApex, Landmark::kPApex}) {
    const int apex = cycle.Position(lead, landmark);
    // At a mean RR of 100 and a P apex at 1000, the wave must lie from 1041 to 1059. An apex of 0
    // means that there is none.
    if (apex != 0 && std::abs(cycle.In(CycleTPoint, lead) - (apex + half_interval)) < 10) return true;
  }
  return false;
}

HiddenWaves CountHiddenWaves(int pass, int lead) {
  HiddenWaves waves;
  for (const Cycle cycle : CyclesOfPass(pass)) {
    ++waves.cycles;
    const int height = std::abs(cycle.In(CycleTAmplitude, lead));
    if (height < 5 || height <= 0.5 * cycle.Value(lead, EcgParameter::kP)) continue;
    ++waves.marked;
    waves.halfway += cycle.Value(lead, EcgParameter::kPositiveP) > 0.4 && LiesHalfwayBehindP(cycle, lead);
  }
  return waves;
}

void AddPWave(Single& sum, int lead) {
  sum += LeadResultValue(lead, EcgParameter::kPositiveP);
  sum += LeadResultValue(lead, EcgParameter::kNegativeP);
}

void ScreenLeadForFlutter(int pass, int lead) {
  // At 110 or slower the counts stay 0, and 0 <= 0 sends the lead to the P waves that speak
  // against flutter.
  const HiddenWaves waves = RecordHeartRate > 110 ? CountHiddenWaves(pass, lead) : HiddenWaves{};
  // Of 10 cycles, up to 3 marked ones count against flutter. From 6 on they count for it if an
  // atrial rate is known or 6 lie halfway. Leads in between enter neither sum.
  if (waves.marked <= 0.3 * waves.cycles) {
    AddPWave(NonFlutterPAmplitudeSum, lead);
  } else if ((AtrialWaveRate > 0 && 2 * waves.marked > waves.cycles) || 2 * waves.halfway > waves.cycles) {
    AtrialWaveAmplitudeSum += RoundHalfEven(CycleParameters[lead][kRepresentativeCycle][EcgParameter::kP] * 10);
    // From here on a rate is known, so for the leads that follow a majority of marked cycles is
    // enough. The order of the leads therefore matters.
    if (AtrialWaveRate == 0) AtrialWaveRate = 2 * RecordHeartRate;
    Raise(RhythmFinding::kDoubtfulFlutter);
  }
}

// ---- Blocks

/// A few lone P waves may be U waves or noise: they need a slow, uneven pulse or a changing PQ beside them.
bool SuspectsBlock(int blocked) {
  // With 1 ten-second unit, 4 blocked cycles suffice alone, 2 or 3 need the signs below, and a
  // single one also needs a changing PQ.
  if (blocked > 3 * RecordTenSecondUnits) return true;
  const int rate = RecordHeartRate;
  const bool some = blocked > RecordTenSecondUnits || (blocked > 0 && IzmPq != PqChange::kNone);
  const bool slow = rate < 55 || IzmPq >= PqChange::kLengthening;
  // A rate of 50 or less passes as slow and as uneven at once, even when the extreme rates agree.
  const bool uneven = HighestHeartRate - LowestHeartRate > 0.1 * rate || rate <= 50;
  if (!some || !slow || !uneven) return false;
  // A single lead has to bring further support: irregular intervals, a tall upright P wave or a
  // rate of at most 40.
  return LeadCount > 1 || IrregularRRFlag != 0 || LeadResultValue(LeadList[1], EcgParameter::kPositiveP) > 2.0 ||
         rate <= 40;
}

void NameBlock(int blocked) {
  if (IrregularRRFlag == 0) {
    // Regular ventricles under a changing PQ don't follow the atria at all.
    if (IzmPq >= PqChange::kLengthening) {
      Raise(RhythmFinding::kCompleteAvBlock);
    } else if ((RecordHeartRate < 55 && blocked > 2 * RecordTenSecondUnits) ||
               LargeBlockedWaveCount > RecordTenSecondUnits) {
      Raise(RhythmFinding::kMobitz2);
    }
  } else if (IzmPq == PqChange::kLengthening) {
    Raise(RhythmFinding::kMobitz1);
  } else if (IzmPq == PqChange::kLarge) {
    Raise(RhythmFinding::kCompleteAvBlock);
  } else if (dpq0 == 0) {
    // The 2 keeps this case, in which no PQ is known, apart from a complete block shown by the PQ,
    // which is raised above.
    RhythmFindings[RhythmFinding::kCompleteAvBlock] = 2;
  } else {
    Raise(RhythmFinding::kMobitz2);
  }
}

}  // namespace

void MarkPrematureByIntervals() {
  for (const Cycle cycle : CyclesOfRecord()) {
    if (cycle.IsOrdinary() && ComesClearlyEarly(cycle)) MarkPremature(cycle);
  }
}

void ScreenFlutterWaves() {
  PAmplitudeSum = 0;
  NonFlutterPAmplitudeSum = 0;
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) {
      AddPWave(PAmplitudeSum, lead);
      // Leads that already have an atrial wave amplitude add to PAmplitudeSum only, so the two
      // sums may differ even without any hidden waves.
      if (LeadAtrialWaveAmplitude[lead] == 0) ScreenLeadForFlutter(pass, lead);
    }
  }
}

void MarkPrematureByPWaves() {
  for (const Cycle cycle : CyclesOfRecord()) {
    if (!cycle.IsOrdinary() || cycle.In(Mig10) <= 1 || cycle.Pattern() != kEarlyPattern) continue;
    const int before = cycle.RRBefore();
    // With 160 samples before, 200 behind and both means at 190, the beat is premature: 160 < 171
    // and 1.25 > 1.2. Testing for more than 0 first protects the division.
    if (before > 0 && IsBelowBothMeans(before, 0.9) && cycle.RRAfter() / static_cast<double>(before) > 1.2) {
      MarkPremature(cycle);
    }
  }
}

void ScreenConductionBlocks() {
  if (RecordHeartRate >= 65) return;
  for (int pass = 1; pass <= PassCount; ++pass) {
    // NameBlock reads this count, so the large waves of one pass mustn't carry over into the next.
    LargeBlockedWaveCount = 0;
    const int blocked = CountBlockedCycles(pass);
    if (SuspectsBlock(blocked)) NameBlock(blocked);
  }
}

}  // namespace ecg
