#pragma once

namespace ecg {

/// Judges an ordinary cycle: compares its QRS complex in every lead with the lead's reference and looks at the
/// intervals around it. The cycle may turn out to have another form (kOtherFormCycle, which sets EctopyState) or to be
/// no beat at all (kExcludedCycle). Once the complexes have been measured again (ValidationStage 2), single leads in
/// which it differs markedly become kLeadFormDeviates.
void ValidateCycle(int pass, int cycle);

}  // namespace ecg
