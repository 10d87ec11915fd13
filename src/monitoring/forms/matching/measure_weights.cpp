// How well the best leads of a complex agree on the points that it has in common for all of them.

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_terms.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

using namespace qrs_forms;

/// Leads that hit the common point count for it, those that miss it by the limit or more against it.
class Agreement {
 public:
  explicit Agreement(int limit) : limit_(limit) {}

  void Add(int weight, int distance) {
    agreeing_ += weight * (limit_ - std::min(distance, limit_));
    total_ += weight * limit_;
  }

  float Share() const { return agreeing_ > 0 ? static_cast<float>(static_cast<double>(agreeing_) / total_) : 0.0F; }

 private:
  const int limit_;
  int agreeing_ = 0;
  int total_ = 0;
};

}  // namespace

void RateComplexMeasures(int complex) {
  QrsComplex& rated = ComplexWindow[complex];
  Agreement qrs(Dur50);
  Agreement t_end(Dur75);
  Agreement u_end(Dur40);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (rated.LeadCodes[lead] < kVeryGoodLead) continue;
    const LeadElements& amplitudes = rated.SetA[lead];
    const auto miss = [&](int point, int common) { return std::abs(rated.WavePoints[lead][point] - common); };

    qrs.Add(rated.LeadCodes[lead], miss(kOnsetPoint, rated.Onset) + miss(kQrsEndPoint, rated.QrsEnd));
    // The larger a wave is, the better its end can be told.
    t_end.Add(std::abs(AmplitudeOfLastTPhase(amplitudes)), miss(kTEndPoint, rated.TEnd));
    u_end.Add(std::abs(amplitudes[kUElement]), miss(kUEndPoint, rated.TEnd + rated.Measures[kUMeasure]));
  }
  rated.MeasureWeights[kQrsMeasure] = qrs.Share();
  rated.MeasureWeights[kQtMeasure] = t_end.Share();
  rated.MeasureWeights[kUMeasure] = u_end.Share();
}

}  // namespace ecg
