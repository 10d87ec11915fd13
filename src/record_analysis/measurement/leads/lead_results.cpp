/*
 * Turns the values of the cycles into the final row and codes of each lead in EcgResult, pass by
 * pass. Before a lead is built, it is checked for a QRS complex, and the first one that fails ends
 * the loop over all passes. Leads done before it keep their results and later ones are not
 * reached. AbortFlag is what tells the caller, as nothing is returned.
 */
#include "record_analysis/measurement/leads/lead_results.h"

#include <string>

#include "record_analysis/lead_passes.h"
#include "record_analysis/measurement/leads/majority_codes.h"
#include "record_analysis/measurement/leads/measured_lead.h"
#include "record_analysis/measurement/leads/st_t_codes.h"
#include "record_analysis/measurement/leads/typical_qrs.h"
#include "record_analysis/measurement/record_measurements.h"
#include "recording/conclusion_text.h"
#include "recording/processing_options.h"
#include "recording/text_tables.h"

namespace ecg {
namespace {

using measurement::MeasuredLead;

/// I, III and aVL may well be flat: the axis of a healthy heart can stand at right angles to them.
bool StopsTheAnalysis(const MeasuredLead& lead) {
  if (WorkMode == kMonitoringMode || NormCheckSwitch != 0 || lead.HasRepresentativeCycle()) return false;
  const auto& waves = CycleParameters[lead.number][kRepresentativeCycle];
  const bool may_be_flat = lead.number == kLeadI || lead.number == kLeadIII || lead.number == kLeadAvl;
  return waves[EcgParameter::kR] == 0 && waves[EcgParameter::kS] == 0 && !may_be_flat;
}

// The amplitudes from kQ to kS keep what the row held before, and age and axis belong to the
// record rather than to a cycle. The range test relies on the QRS amplitudes standing together in
// EcgParameter, with nothing else between kQ and kS.
void CopyAllButQrsAmplitudes(int lead) {
  for (int parameter = 1; parameter <= kCycleParameters; ++parameter) {
    const bool qrs_amplitude = parameter >= EcgParameter::kQ && parameter <= EcgParameter::kS;
    const bool of_the_record = parameter == EcgParameter::kAge || parameter == EcgParameter::kAxis;
    if (qrs_amplitude || of_the_record) continue;
    EcgResult.Parameters[lead][parameter] = CycleParameters[lead][kRepresentativeCycle][parameter];
  }
}

void BuildResultsOf(const MeasuredLead& lead) {
  if (lead.HasRepresentativeCycle()) {
    CopyAllButQrsAmplitudes(lead.number);
  } else {
    CopyRepresentativeCycle(lead.number);
  }
  DecideCodesByMajority(lead);
  // The QRS waves come first because their outcome decides whether ST and T are judged at all: on
  // false, DecideStAndTCodes is left out.
  if (SettleQrsWaves(lead)) DecideStAndTCodes(lead);
}

}  // namespace

void BuildLeadResults() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int number : LeadsOfPass(pass)) {
      const MeasuredLead lead(pass, number);
      if (StopsTheAnalysis(lead)) {
        ReportLeadWithoutQrs(number);
        AbortFlag = 1;
        return;
      }
      BuildResultsOf(lead);
    }
  }
}

void CopyRepresentativeCycle(int lead) {
  for (int parameter = 1; parameter <= kCycleParameters; ++parameter) {
    EcgResult.Parameters[lead][parameter] = CycleParameters[lead][kRepresentativeCycle][parameter];
  }
}

void ReportLeadWithoutQrs(int lead) {
  TConclLogger::ConclWriteLn(ONEECG, std::string(AnalysisMessages[4]) + BufferToString(RecordLeadNames[lead]));
}

}  // namespace ecg
