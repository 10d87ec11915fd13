#pragma once

#include "record_analysis/landmarks/landmark_routines.h"

namespace ecg {

/// Base of the steps on both sides of the R apex: short names for the two signals of the lead.
class LeadSignals {
 protected:
  explicit LeadSignals(int lead) : lead_(lead) {}

  /// DelineationSignal, which may be kMissingSample.
  int Level(int position) const { return DelineationSample(lead_, position); }
  bool HasValue(int position) const { return Level(position) > kMissingSample; }
  int NearestValue(int position) const { return NearestValidSample(lead_, position); }

  /// RecordSignal has every sample where DelineationSignal has one mean for five.
  int RecordLevel(int position) const { return RecordSample(lead_, position); }
  int RecordAmplitude(int position) const { return CurrentBaseline().HeightOf(RecordLevel(position), position); }

  const int lead_;
};

}  // namespace ecg
