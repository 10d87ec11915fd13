#pragma once

namespace ecg {

/// Looks for what speaks against a QRS complex that has just been measured again in a lead: a step or a drift of the
/// baseline below it and, in a record of one lead, noise. The lead becomes kLeadBaselineMoves (or is cleared of that);
/// in a record of one lead the cycle may be excluded.
void ObjectToQrs(int pass, int lead, int cycle);

}  // namespace ecg
