#include "record_analysis/delineation/comparison/cycle_grouping.h"

#include <cstdlib>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/comparison/form_difference.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

/// QRS durations in samples: up to the first it is a mistake of the delineation, from the second on it is wide.
constexpr int kImplausibleWidth = 12;
constexpr int kLeastWideWidth = 28;

/// The conduction block of a bundle branch splits R in the leads above its ventricle and leaves little S behind it.
bool HasBlockedForm(int lead, int cycle) {
  const auto& waves = CycleParameters[lead][cycle];
  const int code = CycleFormCodes[lead][cycle][EcgLeadCode::kRs];
  const float first_r = waves[EcgParameter::kFirstR];
  const float second_r = waves[EcgParameter::kSecondR];
  const bool split = code == WaveCode::kNotchedQrs ||
                     (code == WaveCode::kSecondR && (second_r > first_r - 4 || second_r > 0.5F * first_r));
  return split && waves[EcgParameter::kSecondS] < 0.5F * waves[EcgParameter::kR];
}

/// Pre-excitation widens the complex at its foot only.
bool HasPreExcitedForm(int lead, int cycle) {
  return HasTrustedDeltaWave(lead, cycle) && CycleFormCodes[lead][cycle][EcgLeadCode::kRs] != WaveCode::kSecondR &&
         CycleParameters[lead][cycle][EcgParameter::kRWidth] < 0.06;
}

/// The WideQrsKind that the leads of a wide cycle speak for.
int KindOfWideCycle(int pass, int cycle) {
  int right_leads = 0;
  int left_leads = 0;
  int pre_excited_leads = 0;
  for (const int lead : LeadsOfPass(pass)) {
    if (!IsAcceptedIn(lead, cycle)) continue;
    const bool on_the_right = lead == kLeadV1 || lead == kLeadV2;
    const bool on_the_left = lead == kLeadI || lead == kLeadII || lead == kLeadAvl || lead >= kLeadV5;
    if (on_the_right && HasBlockedForm(lead, cycle)) ++right_leads;
    if (on_the_left && HasBlockedForm(lead, cycle)) ++left_leads;
    if (HasPreExcitedForm(lead, cycle)) ++pre_excited_leads;
  }
  if (pre_excited_leads >= LeadLimit4) return WideQrsKind::kPreExcitation;
  if (right_leads > LeadLimit2 || right_leads > left_leads) return WideQrsKind::kRightBundleBranchBlock;
  return left_leads > LeadLimit2 ? WideQrsKind::kLeftBundleBranchBlock : WideQrsKind::kNone;
}

/// What the narrow or the wide cycles of a pass are like.
struct GroupCensus {
  int other_form = 0;
  int reference_form = 0;
  int pre_excited = 0;
  int clearly_pre_excited = 0;
  int not_pre_excited = 0;

  int Size() const { return other_form + reference_form; }
  bool OftenOfOtherForm() const { return 2 * other_form > reference_form; }

  void Add(bool differs, int wpw_leads) {
    ++(differs ? other_form : reference_form);
    if (wpw_leads > LeadLimit3) ++clearly_pre_excited;
    if (wpw_leads >= LeadLimit3) {
      ++pre_excited;
    } else if (wpw_leads == 0) {
      ++not_pre_excited;
    }
  }
};

class PassGrouping {
 public:
  explicit PassGrouping(int pass) : pass_(pass), last_cycle_(Cikl[pass]) {}

  void Run() {
    CycleClass[pass_].Fill(WideQrsKind::kNone);
    FindExtremes();
    if (!ExtremesDiffer()) return;
    TakeCensus();
    if (!FormsDiffer() && !(WidthsDifferClearly() && RWidthsConfirm())) return;

    MarkNarrowCycles();
    const int kind = KindOfWideGroup();
    if (kind == WideQrsKind::kNone) return;
    WideQrsGroupKind = kind;
    for (int cycle = 1; cycle <= last_cycle_; ++cycle) Classify(cycle, kind);
    for (const int lead : LeadsOfPass(pass_)) {
      if (!KeepsMainGroupCycle(lead)) ReinstateRejectedCycles(lead);
    }
  }

 private:
  int Width(int cycle) const { return CycleQrsDuration[pass_][cycle]; }
  bool AboveMiddle(int cycle) const { return 2 * Width(cycle) > min_width_ + max_width_; }

  /// Only beats that come on time tell of the conduction; an early one may be wide for being early.
  bool OnTime(int cycle) const {
    const int pattern = RRPatternCode[pass_][cycle];
    if (pattern == kPrematureWithPausePattern || pattern == kPrematureWithoutPausePattern) return false;
    const int before = RRInterval[pass_][cycle - 1];
    return CycleType[pass_][cycle] == kOrdinaryCycle ||
           (CycleType[pass_][cycle] == kOtherFormCycle && before > 0.9 * PassMeanRR[pass_] && before > 100);
  }

  int RejectedLeads(int cycle) const {
    int count = 0;
    for (const int lead : LeadsOfPass(pass_)) count += !IsAcceptedIn(lead, cycle);
    return count;
  }

  bool WidthCounts(int cycle) const {
    return OnTime(cycle) && Width(cycle) > kImplausibleWidth && RejectedLeads(cycle) < LeadLimit6;
  }

  // ---- Are there two groups? The first cycle has no interval before it and no say in that.

  void FindExtremes() {
    for (int cycle = 2; cycle <= last_cycle_; ++cycle) {
      if (!OnTime(cycle) || CycleVotedOnset[pass_][cycle] <= 0) continue;
      if (Width(cycle) > max_width_ && RejectedLeads(cycle) < LeadLimit4) {
        max_width_ = Width(cycle);
        widest_ = cycle;
      }
      if (Width(cycle) < min_width_ && WidthCounts(cycle)) {
        min_width_ = Width(cycle);
        narrowest_ = cycle;
      }
    }
  }

  bool ExtremesDiffer() const {
    if (max_width_ < kLeastWideWidth || narrowest_ == 0) return false;
    if (min_width_ > 0.8 * max_width_ || min_width_ > 43) return false;
    // The bounds of complexes that are all wide scatter more.
    const bool both_wide = min_width_ > 35 && min_width_ > 0.72 * max_width_;
    return !both_wide || CycleDiffersFromReferences(pass_, narrowest_);
  }

  void TakeCensus() {
    for (int cycle = 2; cycle <= last_cycle_; ++cycle) {
      if (!WidthCounts(cycle)) continue;
      wpw_leads_[cycle] = WpwLeadCount(pass_, cycle);
      (AboveMiddle(cycle) ? wide_ : narrow_).Add(CycleDiffersFromReferences(pass_, cycle), wpw_leads_[cycle]);
    }
  }

  /// Only the wide cycles are pre-excited, or the smaller group doesn't look like the references of the leads.
  bool FormsDiffer() const {
    const bool wide_pre_excited = wide_.pre_excited > 1.5 * wide_.not_pre_excited ||
                                  (wide_.pre_excited >= wide_.not_pre_excited && wide_.clearly_pre_excited >= 1);
    if (wide_pre_excited && narrow_.pre_excited < 0.5 * narrow_.not_pre_excited) return true;
    return (wide_.Size() > narrow_.Size() ? narrow_ : wide_).OftenOfOtherForm();
  }

  /// The closer the two widths are, the more surely the smaller one has to be a normal one.
  bool WidthsDifferClearly() const {
    const bool far_apart = max_width_ - min_width_ >= 13;
    if (min_width_ > 0.7 * max_width_) return false;
    if (min_width_ > 0.6 * max_width_) return min_width_ <= 27 && far_apart;
    if (min_width_ > 0.5 * max_width_) return min_width_ <= 30 && far_apart;
    return true;
  }

  /// When R is equally wide in both cycles in most leads, only their bounds were placed differently.
  bool RWidthsConfirm() const {
    int wider = 0;
    int alike = 0;
    for (const int lead : LeadsOfPass(pass_)) {
      const float narrow = CycleParameters[lead][narrowest_][EcgParameter::kRWidth];
      const float wide = CycleParameters[lead][widest_][EcgParameter::kRWidth];
      if (narrow <= 0 || wide <= 0) continue;
      if (wide > narrow + 0.03 && 0.75F * wide > narrow) {
        ++wider;
      } else if (wide < narrow + 0.02 && 0.85 * wide < narrow) {
        ++alike;
      }
    }
    return 1.5 * wider >= alike;
  }

  // ---- What kind of group is the wide one?

  bool CountsAsWide(int cycle) const {
    return AboveMiddle(cycle) || (Width(cycle) > 0.8 * max_width_ && wpw_leads_[cycle] >= LeadLimit3);
  }

  /// The reference form may be that of the wide cycles; narrow ones whose leads agree on the onset are typical too.
  void MarkNarrowCycles() const {
    for (int cycle = 1; cycle <= last_cycle_; ++cycle) {
      if (!OnTime(cycle) || CountsAsWide(cycle)) continue;
      int agreeing = 0;
      for (const int lead : LeadsOfPass(pass_)) {
        const int distance = CycleQrsOnset[pass_][cycle] - CycleLandmarkTable[lead][cycle][Landmark::kQrsOnset];
        if (IsAcceptedIn(lead, cycle) && std::abs(distance) < 7) ++agreeing;
      }
      if (2 * agreeing >= LeadCount) ReferenceFormMatch[pass_][cycle] = 1;
    }
  }

  /// The kind that most of the wide cycles have, and more than one in ten seconds.
  int KindOfWideGroup() const {
    Table<int, WideQrsKind::kNone, WideQrsKind::kPreExcitation> cycles_of_kind{};
    int wide_cycles = 0;
    for (int cycle = 1; cycle <= last_cycle_; ++cycle) {
      if (!OnTime(cycle) || !CountsAsWide(cycle)) continue;
      ++wide_cycles;
      ++cycles_of_kind[KindOfWideCycle(pass_, cycle)];
    }
    for (const int kind :
         {WideQrsKind::kPreExcitation, WideQrsKind::kRightBundleBranchBlock, WideQrsKind::kLeftBundleBranchBlock}) {
      if (cycles_of_kind[kind] > RecordTenSecondUnits && 2 * cycles_of_kind[kind] > wide_cycles) return kind;
    }
    return WideQrsKind::kNone;
  }

  // ---- What follows from a wide group

  void Classify(int cycle, int kind) const {
    Byte& type = CycleType[pass_][cycle];
    // The change of the conduction explains the other form of a cycle that isn't early.
    if (type == kOtherFormCycle && DelineationSweep == 2 && NoPauseFollows(cycle)) type = kOrdinaryCycle;
    if (type != kOrdinaryCycle) return;
    if (AboveMiddle(cycle) || (kind == WideQrsKind::kPreExcitation && PartlyPreExcited(cycle))) {
      CycleClass[pass_][cycle] = kind;
    }
    if (Width(cycle) == 0) type = kExcludedCycle;
  }

  bool NoPauseFollows(int cycle) const {
    const int before = RRInterval[pass_][cycle - 1];
    const int after = RRInterval[pass_][cycle];
    if (after <= 0) return false;
    return before > 0.75 * after || (before == 0 && after < 1.13 * PassMeanRR[pass_]);
  }

  /// Pre-excitation comes in degrees: the more leads show it, the less it has to widen the complex.
  bool PartlyPreExcited(int cycle) const {
    const int width = Width(cycle);
    const bool widened = width > 0.8 * max_width_ || width > 1.3 * min_width_;
    return (widened && wpw_leads_[cycle] >= LeadLimit3) || (width > min_width_ + 2 && wpw_leads_[cycle] > LeadLimit3);
  }

  bool InMainGroup(int cycle) const {
    return CycleType[pass_][cycle] == kOrdinaryCycle && CycleClass[pass_][cycle] == WideQrsKind::kNone;
  }

  bool KeepsMainGroupCycle(int lead) const {
    for (int cycle = 1; cycle <= last_cycle_; ++cycle) {
      if (InMainGroup(cycle) && IsAcceptedIn(lead, cycle)) return true;
    }
    return false;
  }

  /// The lead's reference was a wide cycle, so it objected to the narrow ones. The objection is withdrawn for good,
  /// which is why the sweeps can't be repeated for ever.
  void ReinstateRejectedCycles(int lead) const {
    for (int cycle = 1; cycle <= last_cycle_; ++cycle) {
      const bool objected = QrsPointTable[kRPeak][lead][cycle] > 0 && CycleLeadStatus[lead][cycle] >= kLeadFarTooLarge;
      if (!InMainGroup(cycle) || !objected) continue;
      CycleRejected[lead][cycle] = kCycleAccepted;
      CycleLeadStatus[lead][cycle] = 0;
      if (DelineationSweep == 2) DelineationSweep = 1;
    }
  }

  const int pass_;
  const int last_cycle_;
  /// Cycles, 0 = none, and their widths.
  int narrowest_ = 0;
  int widest_ = 0;
  int min_width_ = 1000;
  int max_width_ = 0;
  GroupCensus narrow_;
  GroupCensus wide_;
  /// WpwLeadCount of the cycles in the census, 0 for the others.
  Table<int, 1, kMaxCycles> wpw_leads_{};
};

}  // namespace

void GroupSimilarCycles() {
  WideQrsGroupKind = WideQrsKind::kNone;
  for (int pass = 1; pass <= PassCount; ++pass) PassGrouping(pass).Run();
}

}  // namespace ecg
