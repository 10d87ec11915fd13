#pragma once

namespace ecg {

/// The kind of changed conduction (a ConductionCode) that complexes `first` to `last` of the window show, while the
/// conduction is taken for normal. kNormalConduction = they are clearly narrower than the main form.
int ChooseConductionCode(int first, int last);

}  // namespace ecg
