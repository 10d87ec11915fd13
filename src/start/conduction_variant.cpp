/*
 * Classifies the conduction in the ECG at rest and marks the cycles that belong to the changed
 * form. Three sources are asked in turn: the conclusion statements, a transient change, and the
 * QRS measurements of the leads. The first two take precedence, and the measurements are used only
 * when the QRS of the record is wide. With more than one lead, CollectSigns() condenses them into
 * counts and delays for each side, which are weighed by one set of rules for up to four leads and
 * another for more. The variant found here is what StartWithConduction() takes to choose the
 * current form.
 */
#include "start/conduction_variant.h"

#include <algorithm>

#include "conclusions/conclusion_state.h"
#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "recording/lead_limits.h"
#include "recording/monitoring_result.h"
#include "start/form_seeding.h"

namespace ecg::start_pass {
namespace {

// ---- What one lead shows

bool HasWideQrs(int lead) { return EcgResult.Parameters[lead][EcgParameter::kQrs] >= QrsWidthLimit; }
bool HasDeltaWave(int lead) { return EcgResult.LeadCodes[lead][EcgLeadCode::kWpw] == WaveCode::kDeltaWave; }

/// The ventricle behind a blocked branch is excited late: the leads that face it show a second R or a notch.
bool HasSplitQrs(int lead) {
  const int code = EcgResult.LeadCodes[lead][EcgLeadCode::kRs];
  return code == WaveCode::kSecondR || code == WaveCode::kNotchedQrs;
}

int VariantOfOnlyLead(int lead) {
  if (!HasWideQrs(lead)) return kNormalConduction;
  if (HasDeltaWave(lead)) return kPreExcitation;
  // A split QRS whose R is hardly wider than its S ends as kWorseConduction, and so does a lead
  // that is neither right nor left.
  const bool r_is_wider_than_s = EcgResult.Parameters[lead][EcgParameter::kRMinusSWidth] > 0.01;
  if (HasSplitQrs(lead) && r_is_wider_than_s) {
    if (IsRightLead(lead)) return kRightBundleBranchBlock;
    if (IsLeftLead(lead)) return kLeftBundleBranchBlock;
  }
  return kWorseConduction;
}

// ---- What the leads show together

/// The leads of one side with a wide, split QRS.
struct BlockSigns {
  int leads = 0;
  /// One of them has two clear R waves.
  bool two_r_waves = false;
  /// By how many seconds the R outlasts the S, at most.
  float delay = -100.0F;

  void Add(int lead) {
    const auto& parameters = EcgResult.Parameters[lead];
    ++leads;
    if (EcgResult.LeadCodes[lead][EcgLeadCode::kRs] == WaveCode::kSecondR &&
        parameters[EcgParameter::kFirstR] >= 1.5F && parameters[EcgParameter::kSecondR] >= 1.5F) {
      two_r_waves = true;
    }
    // With a width difference of 0.02, an R width of 0.06 and an S duration of 0.05 the lead gives
    // 0.03. The largest value of the side stays; a side without leads keeps -100 and so loses to a
    // side with any measured delay.
    delay = std::max(delay, parameters[EcgParameter::kRMinusSWidth] + parameters[EcgParameter::kRWidth] -
                                parameters[EcgParameter::kSDuration]);
  }
};

struct ConductionSigns {
  BlockSigns left;
  BlockSigns right;
  /// Leads with a delta wave, unless the PQ is too long for pre-excitation.
  int delta_leads = 0;
};

ConductionSigns CollectSigns() {
  ConductionSigns signs;
  for (const int lead : ListedLeads(1, LeadCount)) {
    if (!HasWideQrs(lead)) continue;
    const bool r_above_s = EcgResult.Parameters[lead][EcgParameter::kR] > EcgResult.Parameters[lead][EcgParameter::kS];
    // The tests don't exclude each other: a lead with a split QRS and a delta wave raises the
    // count of its side and delta_leads as well.
    if (HasSplitQrs(lead) && IsRightLead(lead) && r_above_s) signs.right.Add(lead);
    if (HasSplitQrs(lead) && IsLeftLead(lead)) signs.left.Add(lead);
    if (HasDeltaWave(lead) && MonitoringResult.RestPQ < 0.18) ++signs.delta_leads;
  }
  return signs;
}

int VariantOfFewLeads(const ConductionSigns& signs) {
  const auto& [left, right, delta_leads] = signs;
  const auto prevails = [&signs](const BlockSigns& side, const BlockSigns& other) {
    const bool is_later = side.delay > 0 && side.delay > other.delay;
    // More than one delta lead has been dealt with before this is called, so two_r_waves matters
    // only when a single split lead stands against a single delta lead.
    return is_later && side.leads > other.leads && (side.leads > signs.delta_leads || side.two_r_waves);
  };
  if (delta_leads > 1) return kPreExcitation;
  if (prevails(left, right)) return kLeftBundleBranchBlock;
  if (prevails(right, left)) return kRightBundleBranchBlock;
  if (delta_leads > 0) return kPreExcitation;
  // The caller takes kNormalConduction as "no side decided" and still looks at the QRS width.
  if (left.leads == 0 || right.leads == 0) return kNormalConduction;
  // Both sides have leads here, so the delays decide. 0.05 on the left against 0.02 on the right
  // gives the left branch; 0.03 against 0.02 is too close and gives kWorseConduction.
  if (left.delay > 2 * right.delay) return kLeftBundleBranchBlock;
  if (right.delay > 2 * left.delay) return kRightBundleBranchBlock;
  return kWorseConduction;
}

int VariantOfManyLeads(const ConductionSigns& signs) {
  const auto& [left, right, delta_leads] = signs;
  // The order settles ties: two delta leads and two left leads give pre-excitation. A lone delta
  // or left lead is not enough, whereas one right lead is, once the other two rules have failed.
  if (delta_leads > 1 && delta_leads >= left.leads && delta_leads >= right.leads) return kPreExcitation;
  if (left.leads > 1 && left.leads >= delta_leads && left.leads >= right.leads) return kLeftBundleBranchBlock;
  return right.leads > 0 ? kRightBundleBranchBlock : kNormalConduction;
}

int VariantOfMeasurements() {
  if (LeadCount == 1) return VariantOfOnlyLead(LeadList[1]);
  const ConductionSigns signs = CollectSigns();
  const int variant = LeadCount <= 4 ? VariantOfFewLeads(signs) : VariantOfManyLeads(signs);
  if (variant != kNormalConduction) return variant;

  const auto clearly_wide = [](int lead) {
    return EcgResult.Parameters[lead][EcgParameter::kQrs] >= QrsWidthLimit + 0.01;
  };
  // Without a pattern, enough leads must exceed the limit by another 0.01 s: with a limit of 0.111
  // s a lead counts from 0.121 s.
  const bool widened = std::ranges::count_if(ListedLeads(1, LeadCount), clearly_wide) >= LeadQuorum;
  return widened ? kWorseConduction : kNormalConduction;
}

// ---- The record as a whole

int VariantOfStatements() {
  const auto stated = [](int statement) {
    return ConclusionState.StatementStatus[statement] == StatementStatus::kStated;
  };
  // Where several statements are made, the left block comes before the right one, and both before
  // WPW.
  if (stated(kLeftBundleBranchBlockStatement)) return kLeftBundleBranchBlock;
  if (stated(kRightBundleBranchBlockStatement)) return kRightBundleBranchBlock;
  return stated(kWpwStatement) ? kPreExcitation : kNormalConduction;
}

/// The two codes count left and right the other way round.
int VariantOfTransientChange() {
  switch (EcgResult.RecordCodes[EcgRecordCode::kTransientConduction]) {
    case WideQrsKind::kRightBundleBranchBlock:
      return kRightBundleBranchBlock;
    case WideQrsKind::kLeftBundleBranchBlock:
      return kLeftBundleBranchBlock;
    // Every other code ends here, even one for no change, so HasTransientChange() has to be asked
    // first.
    default:
      return kPreExcitation;
  }
}

void MarkTransientChange(CycleMarks& marks) {
  for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
    const int type = CycleType[kRestPass][cycle];
    // The test relies on the numeric order of the cycle types: a new type placed between these two
    // would count as changed. A cycle that meets neither condition below keeps the mark it came
    // with.
    const bool has_changed_form = type >= kRightBundleBranchCycle && type <= kPreExcitationCycle;
    if (has_changed_form || CycleClass[kRestPass][cycle] != WideQrsKind::kNone) {
      marks[cycle] = kChangedFormCycle;
    } else if (HasUsualQrs(cycle)) {
      marks[cycle] = kMainFormCycle;
    }
  }
}

void MarkLastingChange(CycleMarks& marks) {
  for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
    if (HasUsualQrs(cycle)) marks[cycle] = kChangedFormCycle;
  }
}

}  // namespace

int FindConductionVariant(CycleMarks& marks) {
  // The limit is in seconds and the duration in samples. At 250 samples per second a limit of
  // 0.111 s is 27.75, so 28 samples are wide.
  const bool wide_qrs = static_cast<float>(WaveOffsets[kQrsDuration]) >= static_cast<float>(Dur1000) * QrsWidthLimit;
  // The rules are made for twelve leads. With fewer they count only when the QRS is wide indeed.
  const bool statements_count = LeadCount == kMaxLeads || (wide_qrs && LeadCount >= 3);

  int variant = statements_count ? VariantOfStatements() : kNormalConduction;
  if (variant != kNormalConduction) {
    EcgResult.RecordCodes[EcgRecordCode::kTransientConduction] = kNoTransientChange;
  } else if (HasTransientChange()) {
    // This branch returns at once, because MarkLastingChange() would turn the usual cycles just
    // marked for the main form into changed ones.
    MarkTransientChange(marks);
    return VariantOfTransientChange();
  } else if (wide_qrs) {
    variant = VariantOfMeasurements();
  }
  if (variant != kNormalConduction) MarkLastingChange(marks);
  return variant;
}

void StartWithConduction(int variant) {
  // The form has to be chosen first: TrackQtOfCurrentForm() reads the QT of whatever form is
  // current.
  CurrentForm = variant == kNormalConduction ? kMainForm : kChangedForm;
  RenewAlternateForm();
  TrackQtOfCurrentForm();
}

}  // namespace ecg::start_pass
