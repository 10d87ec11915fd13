#pragma once

namespace ecg::beat_window {

/// After wave points of a lead of complex 0 have been changed: derives its three sets from them anew, and marks it in
/// RemeasureLead. The lead's onset is first moved by `shift` samples.
void RecomputeLeadDescriptor(int lead, int shift = 0);

}  // namespace ecg::beat_window
