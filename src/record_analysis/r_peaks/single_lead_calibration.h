#pragma once

namespace ecg {

/// What the first candidates of a record of one lead tell about its beats. No other lead can confirm a beat there, so
/// the full search judges by these values.
struct SingleLeadBeats {
  int smallest_swing = 0;  ///< 0 = no candidate is surely a beat
  int mean_rr = 0;         ///< of the regular ones; 0 = there are none
};

/// Looks at the first `count` candidates of the lead, which LeadWorkSignal holds. Those that are surely beats are steep
/// or large, stand well above the noise on a quiet baseline, and keep a distance.
SingleLeadBeats CalibrateSingleLead(int lead, int count);

}  // namespace ecg
