#pragma once

namespace ecg {

/// Sets EcgRecordCode::kAlternation to 2 when the height of the ordinary QRS complexes keeps changing in several leads.
void FindQrsAlternation();

}  // namespace ecg
