/*
 * Empties QRS forms together with the tables kept beside them under the same form number, and
 * passes the values of one lead and element on to a form's three histogram sets, each with the
 * sign rule of its set.
 */
#include "monitoring/forms/form_table.h"

#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/monitoring_result.h"

namespace ecg {

void ClearForm(int form) {
  ClearMemory(&FormTable[form], sizeof(FormRecord));
  for (auto& descriptors : SavedFormDescriptors) descriptors[form] = {};
  // Forms -1 and 0 stop here, because the link and count tables below start at form 1.
  if (form < 1) return;

  MonitoringResult.FormWaveforms[form].Fill(0);
  FormConductionLink[form] = {};
  SavedFormLink[form] = {};
  FormPrematureCount[form] = {};
}

void ResetForms(FormReset what) {
  const bool everything = what == FormReset::kEverything;
  for (int form = everything ? kFirstForm : 1; form <= kLastForm; ++form) ClearForm(form);
  if (everything) {
    PReferenceTable = PReferences{};
    PTemplates = StimulusTemplates{};
  }
  if (what == FormReset::kFurtherFormsAndPTypes) PReferenceTable = PReferenceCopy;
}

HistogramSign SignOfSetA(int element) {
  // Relies on the order of the element numbers: everything from the QRS end up to the U wave is
  // signed, both ends included.
  return element >= kQrsEndElement && element <= kUElement ? HistogramSign::kSigned : HistogramSign::kUnsigned;
}

HistogramSign SignOfSetC(int element) {
  return element == kQrsEndElement ? HistogramSign::kSigned : HistogramSign::kUnsigned;
}

void AddToFormHistograms(int form, int lead, int element, int a, int b, int c) {
  FormRecord& record = FormTable[form];
  AddToHistogram(record.HistogramsA[lead][element], a, SignOfSetA(element));
  AddToHistogram(record.HistogramsB[lead][element], b, HistogramSign::kUnsigned);
  AddToHistogram(record.HistogramsC[lead][element], c, SignOfSetC(element));
}

}  // namespace ecg
