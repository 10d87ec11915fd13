#include "record_analysis/measurement/record/qrs_duration.h"

#include <algorithm>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/record/qrs_heights.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

using measurement::QrsOf;

float Duration(int lead) { return EcgResult.Parameters[lead][EcgParameter::kQrs]; }
int SplitCode(int lead) { return EcgResult.LeadCodes[lead][EcgLeadCode::kRs]; }
bool IsSplit(int lead) { return SplitCode(lead) == WaveCode::kSecondR || SplitCode(lead) == WaveCode::kNotchedQrs; }

/// The bounds of a small complex are uncertain, and no complex lasts 240 ms.
bool IsMeasurable(int lead, float least_height) {
  return QrsOf(lead).r + QrsOf(lead).s > least_height && Duration(lead) < 0.24;
}

/// In V1 and V2 the end of the QRS merges with the rising ST segment, and atrial waves are largest. Where there are
/// other leads, these two only count for the split complex of a right bundle branch block.
bool IsDoubtfulChestLead(int lead) { return RecordedLeadCount >= 6 && (lead == kLeadV1 || lead == kLeadV2); }

bool FibrillationOrFlutter() {
  const int rhythm = EcgResult.RecordCodes[EcgRecordCode::kRhythm];
  return rhythm == RhythmFinding::kFibrillation || rhythm == RhythmFinding::kRegularFlutter ||
         rhythm == RhythmFinding::kIrregularFlutter;
}

bool MayBeWidest(int lead) {
  if (IsDoubtfulChestLead(lead)) {
    const bool large_atrial_waves =
        FibrillationOrFlutter() && EcgResult.Parameters[lead][EcgParameter::kFibrillation] > 1.5;
    if (!IsSplit(lead) || large_atrial_waves) return false;
  }
  return IsMeasurable(lead, LeadCount < 3 ? 2.0F : 5.0F);
}

bool MayBeAveraged(int lead) {
  if (IsDoubtfulChestLead(lead) && (SplitCode(lead) != WaveCode::kSecondR || FibrillationOrFlutter())) return false;
  return IsMeasurable(lead, 5.0F);
}

/// Two high R waves prove that the complex is as wide as it was measured.
bool HasTwoRWavesAbove(int lead, double height) {
  return SplitCode(lead) == WaveCode::kSecondR && QrsOf(lead).first_r > height && QrsOf(lead).second_r > height;
}

/// In hundredths of a second; there is at least one lead.
float MeanDuration(const std::vector<int>& leads) {
  float sum = 0.0F;
  for (const int lead : leads) sum += Duration(lead);
  return sum * 100.0F / static_cast<float>(leads.size());
}

/// The mean of the few widest leads, but for the very widest, which may be a mistake.
float MeanOfWideLeads(int widest) {
  std::vector<int> leads;
  float least = 0.0F;
  for (const float limit : {0.12F, 0.11F, 0.10F, 0.09F, 0.08F, 0.07F, 0.06F, 0.05F}) {
    least = limit;
    leads.clear();
    for (const int lead : LeadsOfRecord()) {
      if ((lead != widest || LeadCount == 1) && MayBeAveraged(lead) && Duration(lead) >= least) leads.push_back(lead);
    }
    if (std::ssize(leads) >= LeadLimit4) break;
  }
  if (leads.empty()) return 0.0F;

  const auto estimate = static_cast<float>(RoundHalfEven(MeanDuration(leads)) * 0.01);
  std::erase_if(leads, [&](int lead) {
    const bool too_narrow = Duration(lead) <= least || estimate - Duration(lead) >= 0.02;
    const bool too_wide = Duration(lead) - estimate >= 0.04 && SplitCode(lead) < WaveCode::kSecondR;
    return too_narrow || too_wide;
  });
  return leads.empty() ? estimate : static_cast<float>(RoundHalfEven(MeanDuration(leads) + 0.1) * 0.01);
}

float DurationOverLeads() {
  int widest = 0;
  int widest_before = 0;  // among the leads before it
  for (const int lead : LeadsOfRecord()) {
    if (!MayBeWidest(lead) || Duration(lead) <= (widest != 0 ? Duration(widest) : 0.0F)) continue;
    widest_before = widest;
    widest = lead;
  }
  if (widest == 0) return 0.0F;
  // Two R waves are common in healthy children.
  if (PatientAge >= 15) {
    if (HasTwoRWavesAbove(widest, 2.7) || RecordedLeadCount < 6) return Duration(widest);
    if (widest_before != 0 && HasTwoRWavesAbove(widest_before, 7.0)) return Duration(widest_before);
  }
  return MeanOfWideLeads(widest);
}

}  // namespace

void ComputeQrsDuration() {
  const float over_leads = DurationOverLeads();

  // The late R of a right bundle branch block may show in V1 or V2 alone.
  float duration = over_leads;
  for (const int lead : {kLeadV1, kLeadV2}) {
    if (IsSplit(lead) && !FibrillationOrFlutter()) duration = std::max(duration, Duration(lead));
  }
  ResultValue(EcgParameter::kQrs) = duration;

  // A lead that shows only a part of the complex can't tell whether R or S is the wider one.
  for (const int lead : LeadsOfRecord()) {
    if (Duration(lead) < over_leads - 0.04) EcgResult.Parameters[lead][EcgParameter::kRMinusSWidth] = 0;
  }
}

}  // namespace ecg
