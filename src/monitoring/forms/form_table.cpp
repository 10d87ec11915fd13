#include "monitoring/forms/form_table.h"

#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/monitoring_result.h"

namespace ecg {

void ClearForm(int form) {
  ClearMemory(&FormTable[form], sizeof(FormRecord));
  for (auto& descriptors : SavedFormDescriptors) descriptors[form] = {};
  if (form < 1) return;

  MonitoringResult.FormWaveforms[form].Fill(0);
  FormConductionLink[form] = {};
  SavedFormLink[form] = {};
  FormPrematureCount[form] = {};
}

void ResetForms() {
  for (int form = kFirstForm; form <= kLastForm; ++form) ClearForm(form);
  PReferenceTable = PReferences{};
  PTemplates = StimulusTemplates{};
}

}  // namespace ecg
