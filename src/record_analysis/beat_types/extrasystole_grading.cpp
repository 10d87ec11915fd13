/*
 * Grades ventricular, aberrant and supraventricular extrasystoles pass by pass, from the cycle
 * types, RR intervals and shapes. For the first two, a scan separates extrasystoles from escape
 * beats; then repeats and pairs refine the pattern, and coupling, form and timing add further
 * record codes. EctopyState, AberrancyState and SupraventricularState are shared with the caller
 * and start anew in each pass, so afterwards they describe the last pass. The record codes in
 * EcgResult aren't reset here and gather the findings of all passes, so the caller has to clear
 * them beforehand.
 */
#include "record_analysis/beat_types/extrasystole_grading.h"

#include <algorithm>
#include <optional>

#include "base/rounding.h"
#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/ectopic_signs.h"
#include "record_analysis/beat_types/episodes.h"
#include "record_analysis/beat_types/hidden_p_wave.h"
#include "record_analysis/beat_types/parasystole.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "recording/ecg_result.h"

namespace ecg {
namespace {

using namespace ectopy;

/// Coupling intervals of one focus differ by no more samples.
constexpr int kFixedCoupling = 20;
/// Value of EcgRecordCode::kVentricularForms and kAberrantForms.
constexpr int kSeveralForms = 2;

/// Flutter or fibrillation, prevailing or not: the intervals then say nothing about a single cycle.
bool HasFindingOfAtrialWaves() {
  return rhythm::FoundAnyOf({RhythmFinding::kDoubtfulFlutter, RhythmFinding::kFibrillation,
                             RhythmFinding::kRegularFlutter, RhythmFinding::kIrregularFlutter});
}

// A later escape beat overwrites the value of an earlier one. Each one noted here also has the
// conduction checked at its cycle.
void NoteEscape(int pass, int cycle, int record_code, int value) {
  EcgResult.RecordCodes[record_code] = value;
  CheckConductionBlock(pass, cycle);
}

// ---- Patterns

/// What makes a pattern for the extrasystoles of one origin.
struct PatternRules {
  /// Whether two cycles of these types belong to a pattern, and whether one may lie between them.
  bool (*belong_together)(int first_type, int second_type);
  bool (*may_lie_between)(int type);
  /// How often two of them have a single cycle between them in a bigeminy.
  int least_bigeminies;
  /// The first cycle that can begin a pair.
  int first_of_pairs;
  int pattern_code;
  /// 0 = a pair is never one of escape beats.
  int escape_code;
};

// One bigeminy isn't enough here, unlike for the other two origins: V-N-V alone remains without a
// pattern, V-N-V-N-V has two repeats and is a bigeminy.
constexpr PatternRules kVentricularPatterns{
    .belong_together = [](int first, int second) { return IsVentricularType(first) && IsVentricularType(second); },
    .may_lie_between = [](int type) { return type < kOtherFormCycle; },
    .least_bigeminies = 2,
    .first_of_pairs = 1,
    .pattern_code = EcgRecordCode::kVentricular,
    .escape_code = EcgRecordCode::kVentricularEscape,
};

// The beats of one focus in the atria are not all conducted aberrantly.
constexpr PatternRules kAberrantPatterns{
    .belong_together =
        [](int first, int second) {
          // At least one of the two must be aberrant; two premature cycles are a matter for
          // kSupraventricularPatterns.
          if (first == kPrematureCycle) return second == kAberrantCycle;
          return first == kAberrantCycle && (second == kAberrantCycle || second == kPrematureCycle);
        },
    .may_lie_between = [](int type) { return type == kOrdinaryCycle; },
    .least_bigeminies = 1,
    .first_of_pairs = 1,
    .pattern_code = EcgRecordCode::kAberrant,
    .escape_code = EcgRecordCode::kAberrantEscape,
};

// A pair that begins with the first cycle of the pass isn't counted.
constexpr PatternRules kSupraventricularPatterns{
    .belong_together = [](int first, int second) { return first == kPrematureCycle && second == kPrematureCycle; },
    .may_lie_between = [](int type) { return type == kOrdinaryCycle; },
    .least_bigeminies = 1,
    .first_of_pairs = 2,
    .pattern_code = EcgRecordCode::kSupraventricular,
    .escape_code = 0,
};

/// How often two extrasystoles have `gap` cycles (1 or 2) between them.
int CountRepeats(int pass, const PatternRules& rules, int gap) {
  const auto& types = CycleType[pass];
  int count = 0;
  // The bound keeps the second extrasystole, at cycle + gap + 1, within the pass. With 5 cycles
  // and a gap of 1 the loop ends at 3 and compares cycles 3 and 5. For a gap of 1 both tests of
  // what lies between look at the same cycle.
  for (int cycle = 1; cycle + gap < Cikl[pass]; ++cycle) {
    count += rules.belong_together(types[cycle], types[cycle + gap + 1]) && rules.may_lie_between(types[cycle + 1]) &&
             rules.may_lie_between(types[cycle + gap]);
  }
  return count;
}

/// Refines `state`, the ExtrasystolePattern of the pass, and enters it in the record's code. `count` is the number of
/// extrasystoles.
void GradePattern(int pass, const PatternRules& rules, int count, Byte& state) {
  // The order sets the precedence: a bigeminy replaces a trigeminy, and a pair replaces both. A
  // trigeminy takes two repeats for every origin.
  if (CountRepeats(pass, rules, 2) > 1) state = ExtrasystolePattern::kTrigeminy;
  if (CountRepeats(pass, rules, 1) >= rules.least_bigeminies) state = ExtrasystolePattern::kBigeminy;
  for (int cycle = rules.first_of_pairs; cycle < Cikl[pass]; ++cycle) {
    if (!rules.belong_together(CycleType[pass][cycle], CycleType[pass][cycle + 1])) continue;
    state = ExtrasystolePattern::kPair;
    // If the first of the two ends a pause, the pair is also noted as one of escape beats; the
    // pattern remains a pair.
    if (rules.escape_code != 0 && ComesLate(pass, cycle))
      NoteEscape(pass, cycle, rules.escape_code, EscapeBeats::kPair);
  }
  // Only extrasystoles without any pattern become "several"; a pattern found above stays.
  if (count > 1 && state == ExtrasystolePattern::kSingle) state = ExtrasystolePattern::kSeveral;

  SmallInt& code = EcgResult.RecordCodes[rules.pattern_code];
  // The highest value of all passes stays, so a pass with a lower one can't take back what another
  // has shown.
  code = std::max<int>(code, state);
}

// Both ends are included. A range that ends before it begins, such as 3 to 2 in a short pass,
// gives 0.
int CountOfType(int pass, int type, int first, int last) {
  int count = 0;
  for (int cycle = first; cycle <= last; ++cycle) count += CycleType[pass][cycle] == type;
  return count;
}

// ---- Coupling, form and timing

/// The intervals before and after some extrasystoles.
struct Coupling {
  IntervalStatistics before;
  IntervalStatistics after;

  void Add(int pass, int cycle) {
    before.Add(IntervalBefore(pass, cycle));
    after.Add(IntervalAfter(pass, cycle));
  }
  // With a mean RR of 250 samples the spread must exceed 25; below a mean of 200 the fixed limit
  // of 20 decides. Without any intervals the spread is negative and nothing varies.
  bool VariesForRate() const { return before.Spread() > kFixedCoupling && before.Spread() > 0.1 * RecordMeanRR; }
  /// With flutter or fibrillation only a fixed coupling proves one focus, and it takes two cycles and a moderate rate
  /// to see it.
  bool IsUnproven() const {
    // A mean RR below 100 samples, 0.4 seconds, is a rate above 150 per minute.
    return HasFindingOfAtrialWaves() && (before.Spread() > 15 || before.count == 1 || RecordMeanRR < 100);
  }
};

/// Whether a later cycle clearly differs from the first one that can stand for its form.
bool HasSeveralForms(int pass, const auto& is_graded, const auto& is_compared) {
  std::optional<ShapeReference> reference;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (!is_graded(cycle)) continue;
    if (!reference) {
      // A graded cycle that may be cut by the start of the record is passed over, and the next one
      // can become the reference. The reference itself needn't fulfil `is_compared`.
      if (IsClearOfRecordStart(pass, cycle)) reference.emplace(pass, cycle);
    } else if (is_compared(cycle)) {
      const ShapeDifference difference = CompareCycleShape(pass, cycle, *reference);
      // Both limits must be met: enough leads have to differ, and the difference as a whole has to
      // be large. One such cycle settles the matter.
      if (difference.changed_leads >= LeadLimit4 && difference.score > LeadCountLimit) return true;
    }
  }
  return false;
}

/// Samples from the QRS onset of the cycle before; none when one of the onsets isn't known.
std::optional<int> DistanceOfOnsets(int pass, int cycle) {
  // The cycle's own onset is preferred; the common one of the pass stands in where it is missing.
  // The cycle before is read as well, so callers begin with cycle 2.
  const auto onset_of = [&](int which) -> int {
    return CycleQrsOnset[pass][which] > 0 ? CycleQrsOnset[pass][which] : CommonQrsOnset[pass][which];
  };
  if (onset_of(cycle) <= 0 || onset_of(cycle - 1) <= 0) return std::nullopt;
  return onset_of(cycle) - onset_of(cycle - 1);
}

// ---- Ventricular extrasystoles

bool IsVentricular(int pass, int cycle) { return IsVentricularType(CycleType[pass][cycle]); }

/// Tells extrasystoles (EctopyState) from escape beats. Returns whether there are fusion beats, which count as neither.
bool ScanVentricularCycles(int pass) {
  bool has_fusion_beats = false;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (!IsVentricular(pass, cycle)) continue;
    // The order of these tests matters. With atrial waves a long interval proves no escape, so
    // every ventricular cycle counts as an extrasystole before its timing is looked at.
    if (HasFindingOfAtrialWaves()) {
      EctopyState = ExtrasystolePattern::kSingle;
    } else if (cycle == 1 && IntervalBefore(pass, cycle) > 1.3 * RecordMeanRR) {
      // ComesLate always refuses the first cycle, so it has a limit of its own here.
      EcgResult.RecordCodes[EcgRecordCode::kVentricularEscape] = EscapeBeats::kSingle;
    } else if (ComesLate(pass, cycle)) {
      NoteEscape(pass, cycle, EcgRecordCode::kVentricularEscape, EscapeCodeOf(pass, cycle));
    } else if (CycleType[pass][cycle] == kShortPqCycle) {
      // A cycle with a short PQ is a fusion beat only if it isn't late; a late one has already
      // been noted as an escape beat.
      has_fusion_beats = true;
    } else {
      EctopyState = ExtrasystolePattern::kSingle;
    }
  }
  return has_fusion_beats;
}

/// Whether the extrasystoles are neither earlier than conducted beats nor followed by a longer pause.
bool BlendsIntoIrregularRhythm(int pass, const Coupling& coupling, bool has_usual_form) {
  IntervalStatistics before_conducted;
  IntervalStatistics after_conducted;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    const int interval = IntervalBefore(pass, cycle);
    // The two statistics select differently: this one asks which cycle ends the interval, the next
    // one which cycle begins it.
    if (!IsVentricular(pass, cycle) && CycleType[pass][cycle] != kExcludedCycle) before_conducted.Add(interval);
    if (!IsVentricular(pass, cycle - 1)) after_conducted.Add(interval);
  }
  const int earliest = coupling.before.shortest;
  const int pause = coupling.after.shortest;
  // No usable coupling interval was found. Returning here also keeps the quotient below from
  // dividing by 0.
  if (earliest <= 0 || earliest == kNoShortestInterval) return false;
  // All three must hold. With a shortest coupling of 150 against 155 for conducted beats, a pause
  // of 200 and a longest conducted interval of 200, 150 exceeds 147.25, 200 is below 210 and the
  // quotient is 1.33, so the beats blend in.
  return earliest > 0.95 * before_conducted.shortest && pause < 1.05 * after_conducted.longest &&
         static_cast<double>(pause) / earliest < (has_usual_form ? 1.5 : 1.4);
}

bool VentricularCouplingVaries(int pass) {
  Coupling coupling;
  bool has_usual_form = false;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (!IsVentricular(pass, cycle)) continue;
    // Only single extrasystoles show the coupling to a conducted beat. Ventricular neighbours that
    // follow each other quickly are left out; those more than 0.95 of the mean RR apart still
    // count.
    const bool ends_pair = IsVentricular(pass, cycle - 1) && IntervalBefore(pass, cycle) <= 0.95 * RecordMeanRR;
    const bool begins_pair =
        cycle < Cikl[pass] && IsVentricular(pass, cycle + 1) && IntervalAfter(pass, cycle) <= 0.95 * RecordMeanRR;
    if (ends_pair || begins_pair) continue;
    coupling.Add(pass, cycle);
    // One counted cycle with this match is enough to raise the limit for the pause from 1.4 to
    // 1.5.
    has_usual_form |= RepresentativeMatch[pass][cycle] == 1;
  }
  // Here the fixed limit applies at any rate, without the share of the mean RR that VariesForRate
  // demands as well.
  return coupling.before.Spread() > kFixedCoupling ||
         (coupling.IsUnproven() && BlendsIntoIrregularRhythm(pass, coupling, has_usual_form));
}

bool HasSeveralVentricularForms(int pass) {
  const auto is_delineated = [&](int cycle) {
    // The shape is used only if the T wave before has a known end and the QRS a known onset.
    return IsVentricular(pass, cycle) && CycleTEnd[pass][cycle - 1] > 0 && CycleQrsOnset[pass][cycle] > 0;
  };
  const auto is_undistorted = [&](int cycle) {
    // The last cycle is compared only if more than 150 samples, 0.6 seconds, follow it. A cycle
    // behind another ventricular one isn't compared either.
    const bool is_cut_off = cycle == Cikl[pass] && IntervalAfter(pass, cycle) <= 150;
    return CycleType[pass][cycle - 1] < kOtherFormCycle && !is_cut_off;
  };
  return HasSeveralForms(pass, is_delineated, is_undistorted);
}

void GradeVentricularTiming(int pass) {
  const auto is_in_rhythm = [&](int cycle) {
    return CycleType[pass][cycle] == kOrdinaryCycle || CycleType[pass][cycle] > kVentricularEpisodeCycle;
  };
  SmallInt& timing = EcgResult.RecordCodes[EcgRecordCode::kVentricularTiming];
  // The code holds a single value, so the last cycle with a finding decides.
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] != kOtherFormCycle || !is_in_rhythm(cycle - 1)) continue;
    const std::optional<int> distance = DistanceOfOnsets(pass, cycle);
    // The onsets measure more exactly than the RR interval, which therefore has a stricter limit:
    // for an ExpectedQt of 100, a distance of 100 is early, but an interval must be below 97.
    const bool on_t_wave = distance ? *distance <= ExpectedQt : IntervalBefore(pass, cycle) < 0.97 * ExpectedQt;
    if (on_t_wave) timing = EctopyTiming::kEarly;

    // An interpolated beat needs a beat in rhythm on both sides and a known interval after it.
    if (cycle == Cikl[pass] || !is_in_rhythm(cycle + 1) || IntervalAfter(pass, cycle) <= 0) continue;
    const int around = IntervalBefore(pass, cycle) + IntervalAfter(pass, cycle);
    // The beats on either side are then hardly further apart than usual: with a RegularMeanRR of
    // 200, 240 samples around the extrasystole are below 250 and count. The fixed 25 matters only
    // for means below 100. This finding replaces an early one of the same cycle.
    if (around < RegularMeanRR + 25 || around < 1.25 * RegularMeanRR) timing = EctopyTiming::kInterpolated;
  }
}

// ---- Aberrant extrasystoles

/// Tells extrasystoles (AberrancyState) from escape beats, and notes very early ones.
void ScanAberrantCycles(int pass) {
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] != kAberrantCycle) continue;
    const int before = IntervalBefore(pass, cycle);
    // Both limits apply: at a mean RR of 120 an interval must be below 102, at 200 below 115. This
    // is noted whether or not the rhythm has atrial waves.
    if (cycle > 1 && before < 115 && before < 0.85 * RecordMeanRR) {
      EcgResult.RecordCodes[EcgRecordCode::kAberrantTiming] = EctopyTiming::kPOnT;
    }
    // The first cycle can't become an escape beat here, since ComesLate refuses it and no other
    // test stands in.
    if (!HasFindingOfAtrialWaves() && ComesLate(pass, cycle)) {
      NoteEscape(pass, cycle, EcgRecordCode::kAberrantEscape, EscapeCodeOf(pass, cycle));
    } else {
      AberrancyState = ExtrasystolePattern::kSingle;
    }
  }
}

bool AberrantCouplingVaries(int pass) {
  Coupling coupling;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] != kAberrantCycle || CycleType[pass][cycle - 1] != kOrdinaryCycle) continue;
    // Later beats are left out, as their intervals would widen the spread without saying anything
    // about the coupling.
    if (IntervalBefore(pass, cycle) <= 1.1 * RecordMeanRR) coupling.Add(pass, cycle);
  }
  // An unproven coupling counts as varying only if the shortest pause is also below 1.2 times the
  // mean RR. Without any collected cycle that pause is 1000, and the result is false.
  return coupling.VariesForRate() || (coupling.IsUnproven() && coupling.after.shortest < 1.2 * RecordMeanRR);
}

// ---- Supraventricular extrasystoles

bool SupraventricularCouplingVaries(int pass) {
  Coupling coupling;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] != kPrematureCycle) continue;
    // The second cycle counts whatever the first one is; later ones must follow an ordinary cycle.
    if (cycle == 2 || CycleType[pass][cycle - 1] == kOrdinaryCycle) coupling.Add(pass, cycle);
  }
  return coupling.VariesForRate();
}

void GradeSupraventricularTiming(int pass) {
  SmallInt& timing = EcgResult.RecordCodes[EcgRecordCode::kSupraventricularTiming];
  const double early_limit = 0.9 * ExpectedQt;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] != kPrematureCycle || CycleType[pass][cycle - 1] != kOrdinaryCycle) continue;
    const std::optional<int> distance = DistanceOfOnsets(pass, cycle);
    // The distance is compared with the rounded limit, the interval with the exact one. For an
    // ExpectedQt of 93 the limit is 83.7: a distance of 84 is early, an interval of 84 isn't.
    const bool early = distance ? *distance <= RoundHalfEven(early_limit) : IntervalBefore(pass, cycle) < early_limit;
    if (early) timing = EctopyTiming::kEarly;
    // Stands after the test for an early beat so that it replaces that value when both hold.
    if (FollowsTWaveClosely(pass, cycle) && TWaveHidesPWave(pass, cycle - 1)) timing = EctopyTiming::kPOnT;
  }
}

}  // namespace

void GradeVentricularExtrasystoles() {
  auto& codes = EcgResult.RecordCodes;
  for (int pass = 1; pass <= PassCount; ++pass) {
    EctopyState = ExtrasystolePattern::kNone;
    const bool has_fusion_beats = ScanVentricularCycles(pass);
    // Escape beats alone end the grading of the pass here, whereas fusion beats alone are still
    // examined, with EctopyState at kNone.
    if (EctopyState == ExtrasystolePattern::kNone && !has_fusion_beats) continue;

    const int last = Cikl[pass] - 1;
    // The last cycle of the pass is left out of the number, as are cycles of ventricular episodes.
    const int count = CountOfType(pass, kOtherFormCycle, 1, last) + CountOfType(pass, kShortPqCycle, 1, last);
    GradePattern(pass, kVentricularPatterns, count, EctopyState);
    if (VentricularCouplingVaries(pass)) codes[EcgRecordCode::kVentricularOrigin] = EctopyOrigin::kSeveralPlaces;
    if (HasSeveralVentricularForms(pass)) codes[EcgRecordCode::kVentricularForms] = kSeveralForms;
    LookForParasystole(pass, has_fusion_beats);
    GradeVentricularTiming(pass);
  }
}

void GradeAberrantExtrasystoles() {
  auto& codes = EcgResult.RecordCodes;
  for (int pass = 1; pass <= PassCount; ++pass) {
    AberrancyState = ExtrasystolePattern::kNone;
    // Must come before the check below: it sets AberrancyState, and it notes escape beats and very
    // early beats even in a pass that is then skipped.
    ScanAberrantCycles(pass);
    if (AberrancyState == ExtrasystolePattern::kNone) continue;

    GradePattern(pass, kAberrantPatterns, CountOfType(pass, kAberrantCycle, 1, Cikl[pass] - 1), AberrancyState);
    if (AberrantCouplingVaries(pass)) codes[EcgRecordCode::kAberrantOrigin] = EctopyOrigin::kSeveralPlaces;
    // Every aberrant cycle is both graded and compared, without the demands on delineation made of
    // ventricular ones.
    const auto is_aberrant = [&](int cycle) { return CycleType[pass][cycle] == kAberrantCycle; };
    if (HasSeveralForms(pass, is_aberrant, is_aberrant)) codes[EcgRecordCode::kAberrantForms] = kSeveralForms;
  }
}

void GradeSupraventricularExtrasystoles() {
  auto& codes = EcgResult.RecordCodes;
  for (int pass = 1; pass <= PassCount; ++pass) {
    SupraventricularState = ExtrasystolePattern::kNone;
    // Premature cycles aren't scanned for escape beats: one anywhere in the pass is enough for
    // kSingle.
    if (CountOfType(pass, kPrematureCycle, 1, Cikl[pass]) == 0) continue;
    SupraventricularState = ExtrasystolePattern::kSingle;

    // The number starts at cycle 3, so premature cycles at 2 and 6 count as one and the state
    // stays kSingle unless a pattern is found.
    GradePattern(pass, kSupraventricularPatterns, CountOfType(pass, kPrematureCycle, 3, Cikl[pass]),
                 SupraventricularState);
    if (SupraventricularCouplingVaries(pass))
      codes[EcgRecordCode::kSupraventricularOrigin] = EctopyOrigin::kSeveralPlaces;
    GradeSupraventricularTiming(pass);
  }
}

}  // namespace ecg
