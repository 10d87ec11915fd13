/*
 * Settles on one QRS end for the new complex out of the ends that its leads have found. An
 * expected duration is worked out first, and the lead that ends nearest to it sets the end; the
 * lead that ends last may then move it to a later place. Leads that still end 50 ms or more behind
 * the result have their wave points cut to it. The complex needs its onset, match status, lead
 * codes and wave points beforehand, and the ratings are made once, before any cut.
 */
#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/forms/form_terms.h"
#include "monitoring/window/complex_bounds.h"
#include "monitoring/window/end_ratings.h"
#include "monitoring/window/lead_descriptor.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace beat_window {
namespace {

class CommonEnd {
 public:
  void Determine() {
    // TakeEndClosestTo measures its first lead against this value, so a duration left from before
    // would count as an end already taken.
    complex_.Measures[kQrsMeasure] = kNoPosition;
    // ExpectedDuration reads AlternateForm, so it has to be set before that call.
    if (complex_.MatchStatus == kOtherMainFormMatch) AlternateForm = qrs_forms::MainFormOtherThan(CurrentForm);

    const int expected = ExpectedDuration();
    TakeEndClosestTo(expected, [this](int lead) { return HasSay(lead); });
    if (!IsPosition(complex_.QrsEnd)) {
      // The lower code holds for HasSay from here on, so noisy leads also take part in the test of
      // a late end. For this second try even an end without sharpness will do.
      lowest_code_ = kNoisyLead;
      TakeEndClosestTo(expected, [this](int lead) { return complex_.LeadCodes[lead] >= lowest_code_; });
      if (!IsPosition(complex_.QrsEnd)) return;
    }

    const int late_lead = LeadThatEndsLast();
    // Only the last lead is tried: if its end isn't believable, no lead between gets a chance.
    if (late_lead != 0 && IsLateEndBelievable(late_lead)) TakeEndOf(late_lead);

    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (complex_.LeadCodes[lead] > kMissingLead && EndOf(lead) - complex_.QrsEnd >= Dur50) CutBack(lead);
    }
  }

 private:
  int EndOf(int lead) const { return complex_.WavePoints[lead][kQrsEndPoint]; }
  bool HasSay(int lead) const { return complex_.LeadCodes[lead] >= lowest_code_ && ratings_[lead].sharpness > 0; }

  void TakeEndOf(int lead) {
    complex_.QrsEnd = EndOf(lead);
    complex_.Measures[kQrsMeasure] = EndOf(lead) - complex_.Onset;
  }

  /// Sharp ends that other leads confirm weigh most.
  int MeanDuration() const {
    std::int64_t weighted_durations = 0;
    int weights = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (!HasSay(lead)) continue;
      // Ends after 20 samples with weight 30 and after 24 samples with weight 10 give (600 + 240)
      // / 40 = 21.
      const int weight = ratings_[lead].sharpness * SupportOfEnd(lead, ratings_[lead]).weight;
      weighted_durations += std::int64_t{weight} * (EndOf(lead) - complex_.Onset);
      weights += weight;
    }
    return RoundedMean(weighted_durations, weights);
  }

  /// A complex of a main form is as wide as that; any other one is at least as wide as the present main form.
  int ExpectedDuration() const {
    if (complex_.MatchStatus == kCurrentFormMatch) return QrsWidthOfForm(CurrentForm);
    if (complex_.MatchStatus == kOtherMainFormMatch) return QrsWidthOfForm(AlternateForm);
    const int duration = std::max(QrsWidthOfForm(CurrentForm), MeanDuration());
    const bool has_further_form = complex_.MatchStatus == kFurtherFormMatch && complex_.BestForm > 0;
    return has_further_form ? std::max(duration, QrsWidthOfForm(complex_.BestForm)) : duration;
  }

  /// Of two ends that are about as close the sharper one wins.
  void TakeEndClosestTo(int expected, auto takes_part) {
    int best_sharpness = -1;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (!takes_part(lead)) continue;
      const int error = std::abs(EndOf(lead) - complex_.Onset - expected);
      const int best_error = std::abs(complex_.Measures[kQrsMeasure] - expected);
      // The comparison is with the end taken so far, so the order of the leads matters. With 20
      // expected, an end at 22 replaces one at 20 if it is sharper; a later one at 21 then wins by
      // being closer, however blunt.
      if (error < best_error || (error <= best_error + 2 && ratings_[lead].sharpness > best_sharpness)) {
        best_sharpness = ratings_[lead].sharpness;
        TakeEndOf(lead);
      }
    }
  }

  /// 0 = none ends behind the common end.
  int LeadThatEndsLast() const {
    int last = 0;
    int latest_end = complex_.QrsEnd;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (!HasSay(lead) || EndOf(lead) <= latest_end) continue;
      last = lead;
      latest_end = EndOf(lead);
    }
    return last;
  }

  int SharpnessAround(int position) const {
    int sum = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      // Ends up to two samples away count, that of the lead in question included.
      if (HasSay(lead) && std::abs(EndOf(lead) - position) < 3) sum += ratings_[lead].sharpness;
    }
    return sum;
  }

  bool IsLateEndBelievable(int lead) const {
    const int end = EndOf(lead);
    const int delay = end - complex_.QrsEnd;
    const int for_present_end = SharpnessAround(complex_.QrsEnd);
    const EndSupport support = SupportOfEnd(lead, ratings_[lead]);
    const int for_late_end = SharpnessAround(end) + support.weight;
    // This is the net change between the two ends: a wave that is back at its level by then
    // doesn't show.
    const int step = std::abs(WindowSample(lead, end) - WindowSample(lead, complex_.QrsEnd));

    // Against a sharpness of 60 for the present end, a quorum needs more than 24, at any delay.
    // Without one it takes more than 36 and a delay of at most 80 ms.
    const bool others_confirm_it =
        support.count >= LeadQuorum && for_late_end > 20 && for_late_end > 0.4 * for_present_end;
    const bool clean_lead_still_moves =
        complex_.LeadCodes[lead] >= kVeryGoodLead && ((delay <= Dur20 && step > 5) || (delay <= Dur80 && step > 50));
    const bool is_nearly_as_sharp = delay <= Dur80 && for_late_end > 0.6 * for_present_end;
    return others_confirm_it || clean_lead_still_moves || is_nearly_as_sharp;
  }

  /// The lead has taken a piece of the ST segment for its last waves: the waves before them become its main ones.
  void CutBack(int lead) {
    const int end = complex_.QrsEnd;
    WavePointTable& points = complex_.WavePoints[lead];
    const int onset = points[kOnsetPoint];
    complex_.LeadCodes[lead] = std::min<int>(complex_.LeadCodes[lead], kGoodLead);
    points[kQrsEndPoint] = end;
    if (points[kSecondSPoint] > end) {
      points[kSecondSPoint] = kNoPosition;
      // With the onset at 100, the end at 140, S at 150 and the second S at 165, S moves to 140
      // and becomes the bottom.
      if (points[kSPoint] <= onset || points[kSPoint] > end) points[kSPoint] = end;
      points[kBottomPoint] = points[kSPoint];
    }
    // A trough may lie on the end itself but a peak may not, hence the stricter comparison.
    if (points[kSecondRPoint] >= end) {
      points[kSecondRPoint] = kNoPosition;
      if (points[kRPoint] <= onset || points[kRPoint] >= end) {
        points[kRPoint] = onset;
        // With R put at the onset, a Q behind it would break the order of the waves.
        if (points[kQPoint] > onset) points[kQPoint] = kNoPosition;
      }
      points[kTopPoint] = points[kRPoint];
    }
    RecomputeLeadDescriptor(lead);
  }

  QrsComplex& complex_ = NewComplex();
  const EndRatings ratings_ = RateLeadEnds();
  /// Lead code from which on a lead is asked.
  int lowest_code_ = kGoodLead;
};

}  // namespace
}  // namespace beat_window

// Each call starts with fresh ratings and with kGoodLead as the lowest code, whatever the complex
// before needed.
void DetermineComplexQrsEnd() { beat_window::CommonEnd().Determine(); }

}  // namespace ecg
