#include "record_analysis/beat_types/cycle_retyping.h"

#include "record_analysis/beat_types/cycle_shape.h"
#include "record_analysis/beat_types/representative_match.h"
#include "record_analysis/rhythm/rhythm_terms.h"

namespace ecg {
namespace {

using namespace rhythm;

/// Beats this close (440 ms) may find a bundle branch still unable to conduct.
constexpr int kShortInterval = 110;

// ---- Supraventricular cycles

bool IsEarlyForAtria(Cycle cycle) { return cycle.RRBefore() <= 0.8 * MeanAtrialInterval; }

/// Within a run of ectopic beats an early cycle doesn't stand out by its intervals.
void JoinEctopicRuns() {
  for (const Cycle cycle : CyclesOfRecord(kWithBothNeighbours)) {
    if (!cycle.IsOrdinary() || (!cycle.HasEarlyPattern() && !IsEarlyForAtria(cycle))) continue;
    const bool behind_ectopic = IsAmong(cycle.Previous().Type(), {kPrematureCycle, kMigrationCycle, kOtherFormCycle,
                                                                  kAberrantCycle, kVentricularEpisodeCycle});
    const bool run_goes_on = IsAmong(cycle.Next().Type(), {kPrematureCycle, kMigrationCycle});
    if (behind_ectopic && (run_goes_on || cycle.Next().HasLatePattern())) cycle.SetType(kPrematureCycle);
  }
}

/// Under a complete block, a beat that doesn't come faster than the atria is the escape rhythm itself.
void TakeBackEscapeRhythm() {
  for (const Cycle cycle : CyclesOfRecord()) {
    if (cycle.Type() == kPrematureCycle && !IsEarlyForAtria(cycle)) cycle.SetType(kOrdinaryCycle);
  }
}

void MeasureOrdinaryQrs() {
  float sum = 0;
  int count = 0;
  for (const Cycle cycle : CyclesOfRecord()) {
    if (!cycle.IsOrdinary()) continue;
    sum += CycleQrsSeconds(cycle.pass, cycle.number);
    ++count;
  }
  OrdinaryQrsMean = count > 0 ? sum / count : 0;
}

// ---- Cycles of another form

/// Such a cycle beside the representative cycles.
class OtherForm {
 public:
  explicit OtherForm(Cycle cycle)
      : cycle_(cycle),
        matches_(cycle.In(RepresentativeMatch) != 0),
        shape_(CompareCycleShape(cycle.pass, cycle.number)),
        width_(CycleQrsSeconds(cycle.pass, cycle.number)) {}

  bool IsSurelyVentricular() const {
    return !matches_ && shape_.changed_leads > 1 && shape_.score > 5 && width_ > 0.9 * OrdinaryQrsMean;
  }

  void Retype() const {
    if (HasNearlyUsualForm()) {
      // Without an early coming to explain it, a slight difference is an artefact.
      cycle_.SetType(cycle_.RRBefore() < 0.9 * PassMeanRR[cycle_.pass] ? kAberrantCycle : kExcludedCycle);
    } else if (LooksAberrant()) {
      cycle_.SetType(kAberrantCycle);
    }
    if (cycle_.Type() == kAberrantCycle && IsConductedAsUsual()) RetypeAsSupraventricular();
  }

 private:
  bool IsNoWider(double ratio) const { return width_ < ratio * OrdinaryQrsMean; }
  /// Right before the next beat the width can't be trusted.
  bool MayBeAsNarrow() const { return IsNoWider(1.1) || cycle_.RRAfter() < kShortInterval; }
  static bool HasBundleBranchBlock() { return OrdinaryQrsMean > 0.14; }

  bool HasNearlyUsualForm() const {
    const auto [score, changed, similar] = shape_;
    if (matches_ || (changed == 0 && similar > 2)) return true;
    return changed <= 1 && similar >= 2 && (score <= 4 || (score <= 7 && similar > LeadLimit5)) && MayBeAsNarrow();
  }

  /// A beat from the atria that finds a bundle branch still refractory keeps much of the usual form.
  bool LooksAberrant() const {
    const auto [score, changed, similar] = shape_;
    const bool hardly_wider = width_ > 0 && IsNoWider(1.2);
    const bool hurried = cycle_.RRAfter() < kShortInterval || (!cycle_.IsFirst() && cycle_.RRBefore() < kShortInterval);
    const bool alike = changed == 0 && similar > LeadLimit4 && score < 4;
    const bool roughly_alike = score <= 4 && changed < 2 && similar > LeadLimit3;
    if (alike && (hardly_wider || hurried)) return true;
    if (HasBundleBranchBlock() && MayBeAsNarrow() && roughly_alike) return true;
    return BeatsFollowNoPWave() && similar > changed + LeadLimit3 && hardly_wider;
  }

  bool IsConductedAsUsual() const {
    const bool unchanged = shape_.changed_leads <= (LeadCount == 12 ? 1 : 0);
    return matches_ && (unchanged || (HasBundleBranchBlock() && IsNoWider(1.1)));
  }

  void RetypeAsSupraventricular() const {
    const int mean = PassMeanRR[cycle_.pass];
    const int before = cycle_.RRBefore();
    const int after = cycle_.RRAfter();
    const bool premature = !cycle_.IsFirst() && (before < 0.95 * mean || before < 0.8 * after);
    cycle_.SetType(premature ? kPrematureCycle : kOrdinaryCycle);
    if (!premature) return;

    if (!cycle_.IsLast() && cycle_.Next().IsOrdinary() && after < 0.8 * mean) cycle_.Next().SetType(kPrematureCycle);
    const bool pause = after - before > 62 || (after - before > 45 && after > 1.4 * before);
    if (pause) {
      IrregularRRFlag = 1;
      ResultCode(EcgRecordCode::kArrhythmia) = kIrregularIntervals;
    }
  }

  const Cycle cycle_;
  const bool matches_;
  const ShapeDifference shape_;
  const float width_;
};

void RetypeOtherForms() {
  std::vector<Cycle> cycles = CyclesOfRecord();
  std::erase_if(cycles, [](Cycle cycle) { return cycle.Type() != kOtherFormCycle; });
  for (const Cycle cycle : cycles) cycle.In(RepresentativeMatch) = CycleMatchesRepresentative(cycle.pass, cycle.number);

  const bool aberration_is_likely = OrdinaryQrsMean > 0.11 || RecordMeanRR < kShortInterval || BeatsFollowNoPWave();
  if (!aberration_is_likely) return;

  // One sure ventricular beat makes the doubtful ones ventricular too.
  const std::vector<OtherForm> forms(cycles.begin(), cycles.end());
  if (std::ranges::any_of(forms, &OtherForm::IsSurelyVentricular)) return;
  for (const OtherForm& form : forms) form.Retype();
}

}  // namespace

void RetypeCyclesAfterRhythm() {
  JoinEctopicRuns();
  MeasureOrdinaryQrs();
  if (SupraventricularState != 0 && RhythmCode() == RhythmFinding::kCompleteAvBlock) TakeBackEscapeRhythm();
  SupraventricularState = CountCyclesOfType(kPrematureCycle) > 0 ? 2 : 0;
  if (EctopyState != 0) RetypeOtherForms();
}

}  // namespace ecg
