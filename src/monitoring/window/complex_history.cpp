#include "monitoring/window/complex_history.h"

#include <algorithm>
#include <cstdlib>

#include "base/saturation.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/lead_limits.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

// ---- A stimulus that was taken for a complex belongs to the complex behind it

int StimulusAtDistance(int distance) {
  if (distance > PacingIntervalMax) return kFarSpike;
  return distance < PacingIntervalMin ? kVentricularSpike : kAtrialSpike;
}

/// The first waves of the false complex, as far as they are as brief as a stimulus, become its phases.
void AssignPacingSpike(const QrsComplex& spike, QrsComplex& next, int stimulus, int distance) {
  next.PCandidateDistance[stimulus] = distance;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    int phases = 0;
    int duration = 0;
    for (const int wave : {kQElement, kRElement, kSElement}) {
      const int size = spike.SetA[lead][wave];
      duration += spike.SetB[lead][wave];
      if (size <= 5 || (wave != kQElement && duration >= Dur60)) continue;
      next.PCandidateComponents[lead][stimulus][++phases] = wave == kRElement ? size : -size;
    }
  }
}

/// Number of good and quiet leads in which the far stimulus of a complex has about the size of a template.
int LeadsLikeTemplate(const QrsComplex& complex, int template_number) {
  int count = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] < kGoodLead || complex.ComplexLargestDeflection[lead] >= 40) continue;
    int highest = 0;
    int lowest = 0;
    for (const int phase : complex.PCandidateComponents[lead][kFarSpike]) {
      highest = std::max(highest, phase);
      lowest = std::min(lowest, phase);
    }
    const int peak = PTemplates.PTemplatePeak[lead][template_number];
    const int size = peak > 0 ? highest : -lowest;
    if (size > 35 && 0.5 * std::abs(peak) < size && size < 2.5 * std::abs(peak)) ++count;
  }
  return count;
}

/// With the recorder's list the stimulus is measured already. A far one has to look like a known stimulus.
void CopyListedStimulus(const QrsComplex& spike, QrsComplex& next, int stimulus, int distance) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    next.PCandidateComponents[lead][stimulus] = spike.PCandidateComponents[lead][kVentricularSpike];
    next.PCandidateWidth[lead][stimulus] = spike.PCandidateWidth[lead][kVentricularSpike];
  }
  if (stimulus != kFarSpike) {
    next.PCandidateDistance[stimulus] = distance;
    return;
  }
  for (const int template_number : {kAtrialSpike, kVentricularSpike}) {
    if (PTemplates.PTemplatePosition[template_number] == 0) continue;
    if (LeadsLikeTemplate(next, template_number) > LeadQuorum) next.PCandidateDistance[kFarSpike] = distance;
  }
}

void HandOnStimulus(const QrsComplex& spike, QrsComplex& next) {
  const int distance = Saturated16(next.RR + spike.PCandidateDistance[kVentricularSpike]);
  const auto is_taken = [&next](int stimulus) {
    return stimulus != kFarSpike && next.PCandidateDistance[stimulus] > 0;
  };
  int stimulus = StimulusAtDistance(distance);
  // What the recorder has listed is a stimulus for sure: if not that of the ventricle, then that of the atrium.
  if (PacingFileOpen != 0 && stimulus == kVentricularSpike && is_taken(stimulus)) stimulus = kAtrialSpike;
  if (is_taken(stimulus)) return;

  if (PacingFileOpen == 0) {
    AssignPacingSpike(spike, next, stimulus, distance);
  } else if (spike.PCandidateDistance[kVentricularSpike] != 0) {
    CopyListedStimulus(spike, next, stimulus, distance);
  }
}

// ---- What speaks for and against a heartbeat

/// A lead with a T wave, whose QRS is clearly larger than P, counts with its whole QRS.
int ExcessOverPWave(const QrsComplex& complex) {
  const PReference& p_wave = CurrentPReference();
  int excess = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] <= kMissingLead) continue;
    const LeadElements& sizes = complex.SetA[lead];
    const int top = sizes[kTopElement];
    const int bottom = sizes[kBottomElement];
    const int t_size = std::abs(sizes[kFirstTElement]) + std::abs(sizes[kSecondTElement]);
    const int p_size = p_wave.RefPositive[lead] + p_wave.RefNegative[lead];
    if (t_size > 12 && top + bottom > 1.25 * p_size && top + bottom > p_size + 5) {
      excess += top + bottom + t_size;
    } else {
      excess += std::max(top - p_wave.RefPositive[lead], 0) + std::max(bottom - p_wave.RefNegative[lead], 0) + t_size;
    }
  }
  return excess;
}

/// A true QRS changes from one chest lead to the next; a disturbance of the limb electrodes is the same in all.
int UnconvincingChestLeads(const QrsComplex& complex) {
  const auto alike = [&](int lead, int neighbour) {
    return std::abs(complex.SetA[lead][kTopElement] - complex.SetA[neighbour][kTopElement]) < 10 &&
           std::abs(complex.SetA[lead][kBottomElement] - complex.SetA[neighbour][kBottomElement]) < 10;
  };
  int count = 0;
  for (int lead = kLeadV1; lead <= kLeadV6; ++lead) {
    const bool is_low = complex.SetA[lead][kTopElement] + complex.SetA[lead][kBottomElement] < 20;
    const bool like_neighbour = alike(lead, lead - 1) || (lead < kLeadV6 && alike(lead, lead + 1));
    if (complex.LeadCodes[lead] == kMissingLead || is_low || like_neighbour) ++count;
  }
  return count;
}

void EnterIntoHistory(const QrsComplex& complex, int excess) {
  RegisteredComplex* const entry = std::ranges::find_if(
      ComplexHistory, [&](const RegisteredComplex& other) { return other.HistoryOnset <= complex.AbsoluteOnset; });
  if (entry == ComplexHistory.end()) return;
  std::copy_backward(entry, ComplexHistory.end() - 1, ComplexHistory.end());

  entry->HistoryOnset = complex.AbsoluteOnset;
  entry->HistoryEnd = WindowOffset + complex.QrsEnd;
  entry->HistoryScore = excess;
  entry->HistoryMatch = complex.BestMatch().Similarity;
  for (int lead = 1; lead <= LeadCount; ++lead) entry->HistoryLeadCodes[lead] = complex.LeadCodes[lead];
  if (LeadCount == kMaxLeads) entry->HistoryCount = UnconvincingChestLeads(complex);
}

}  // namespace

void RegisterComplex(int complex) {
  const QrsComplex& dropped = ComplexWindow[complex];
  QrsComplex* const next = complex > kNewComplex ? &ComplexWindow[complex - 1] : nullptr;
  if (next) next->DroppedLeadCount = std::max<int>(next->DroppedLeadCount, dropped.DroppedLeadCount);

  const int excess = ExcessOverPWave(dropped);
  const bool is_stimulus = PacemakerFlag != 0 && IsStimulusArtefact(complex);
  if (is_stimulus && next) HandOnStimulus(dropped, *next);
  EnterIntoHistory(dropped, excess);
}

}  // namespace ecg
