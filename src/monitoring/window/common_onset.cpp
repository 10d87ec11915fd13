/*
 * Derives one QRS onset for complex 0 from the onsets its leads have found. Each lead is rated
 * once, the best rated onset is taken, and later steps test that candidate and may move it. The
 * candidate is the complex's own Onset field, so a change counts at once for the next step and for
 * the caller. The order matters: the earliest main peak and the lead threshold set by the first
 * choice still bound the steps behind it.
 */
#include "monitoring/window/common_onset.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/window/onset_ratings.h"
#include "monitoring/window/onset_signs.h"
#include "monitoring/window/onset_stimulus.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::beat_window {
namespace {

int OwnEnd(int lead) { return NewComplex().WavePoints[lead][kQrsEndPoint]; }

// A top on the onset or one sample behind it is only the starting level; the bottom is the peak
// then.
int FirstMainPeak(int lead) {
  const WavePointTable& points = NewComplex().WavePoints[lead];
  return points[points[kTopPoint] > points[kOnsetPoint] + 1 ? kTopPoint : kBottomPoint];
}

/// A QRS ends about on the level where it began: how far it would miss that with this onset.
int LevelMismatch(int lead, int onset) {
  return std::abs(WindowSample(lead, onset) - WindowSample(lead, OwnEnd(lead)));
}

bool WouldBeTooWide(int lead, int onset) {
  const int width = OwnEnd(lead) - onset;
  const int usual = QrsWidthOfForm(CurrentForm);
  // All three limits must be passed: with an own width of 20 and a usual one of 24 samples, the
  // width has to exceed 36 and reach 24 + Dur40. A lead that is wide by itself, or a wide form, is
  // so not held against the onset.
  const bool is_far_wider =
      width > 1.5 * (OwnEnd(lead) - OwnOnset(lead)) && width > 1.5 * usual && width >= usual + Dur40;
  const bool expects_narrow_beats = PacemakerFlag == 0 && CurrentForm == kMainForm;
  return is_far_wider && (width > Dur250 || (expects_narrow_beats && width > Dur175));
}

/// Where the steep samples before `onset` begin, at most 8 samples back and not before the lead's own onset. Close to
/// `onset` a gentler step counts too, and so does a steep one beyond a flat sample.
int StartOfSteepSamples(int lead, int onset) {
  const WindowLead signal(lead);
  const auto step_to = [&](int position) { return std::abs(signal[position] - signal[position - 1]); };
  int start = onset;
  while (start > std::max(onset - 8, OwnOnset(lead)) && step_to(start) >= 10) --start;
  // The second pass has no break, which lets it cross flat samples. With onset 100 and steps of
  // 12, 3 and 7 to samples 100, 99 and 98, the first pass stops at 99 and this one goes on to 97.
  // From 4 samples back a step needs 13 instead of 6.
  for (int position = start; position > std::max(onset - 7, OwnOnset(lead)); --position) {
    if (step_to(position) >= (position > onset - 4 ? 6 : 13)) start = position - 1;
  }
  return start;
}

class CommonOnset {
 public:
  void Determine() {
    ChooseAmongGoodLeads();
    if (!IsPosition(onset_)) ChooseAmongAllLeads();
    if (!IsPosition(onset_)) return;

    // An attached stimulus ends the search. Any other outcome but kNone still allows the baseline
    // test and the walk back, but no move to an earlier lead.
    const StimulusOutcome stimulus = PacemakerFlag > 0 ? AttachStimulus(ratings_, best_) : StimulusOutcome::kNone;
    if (stimulus == StimulusOutcome::kAttached) return;

    if (IsDoubtful()) {
      TakeOnsetNearestToBaseline();
    } else if (const int lead = EarliestClearLead(); lead != 0 && stimulus == StimulusOutcome::kNone) {
      if (HasOverlookedQWave(lead)) {
        onset_ = OwnOnset(lead);
        // Returning here keeps the onset exactly at the start of the Q wave; WalkBack could move
        // it further.
        return;
      }
      if (IsEarlyOnsetBelievable(lead)) onset_ = OwnOnset(lead);
    }
    WalkBack();
  }

 private:
  bool IsAsked(int lead) const { return NewComplex().LeadCodes[lead] >= lowest_code_; }
  bool IsTrusted(int lead) const { return IsAsked(lead) && ratings_[lead].total > 0; }

  // ---- The first choice

  /// 0 = no lead is trusted.
  int MostAgreedLead() const {
    int best = 0;
    OnsetRating to_beat;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      const OnsetRating& rating = ratings_[lead];
      // Agreement decides, and the total only breaks ties. With both equal the lead that comes
      // first in the list stays.
      const bool is_better = rating.agreement > to_beat.agreement ||
                             (rating.agreement == to_beat.agreement && rating.total > to_beat.total);
      if (!IsTrusted(lead) || !is_better) continue;
      best = lead;
      to_beat = rating;
    }
    return best;
  }

  // Onset stays untouched if no trusted lead qualifies, which is how Determine sees that the first
  // choice has failed.
  void TakeBestOnsetUpTo(int last_position) {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (!IsTrusted(lead) || OwnOnset(lead) > last_position || ratings_[lead].total <= best_.value) continue;
      onset_ = OwnOnset(lead);
      best_ = {lead, ratings_[lead].total};
    }
  }

  void ChooseAmongGoodLeads() {
    const int agreed_lead = MostAgreedLead();
    if (agreed_lead == 0) return;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      const OnsetRating& rating = ratings_[lead];
      // Weak leads must not pull the limit forward: against an agreed lead with a total of 100, a
      // lead with score 20 and total 39 is left out, one with total 41 is not.
      const bool is_weak = rating.score <= 20 && rating.total <= 0.4 * ratings_[agreed_lead].total;
      const bool stands_alone = LeadCount == kMaxLeads && rating.agreement == 0;
      if (IsTrusted(lead) && !is_weak && !stands_alone) first_peak_ = std::min(first_peak_, FirstMainPeak(lead));
    }
    // The onset has to lie at least 2 samples before the earliest peak and less than Dur15 behind
    // that of the agreed lead.
    TakeBestOnsetUpTo(std::min(first_peak_ - 2, OwnOnset(agreed_lead) + Dur15 - 1));
  }

  void ChooseAmongAllLeads() {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (IsTrusted(lead)) first_peak_ = std::min(first_peak_, FirstMainPeak(lead));
    }
    // Lowered only after the loop, so noisy leads may offer an onset but don't shift the peak that
    // limits it. The lower threshold stays in force for all later steps.
    lowest_code_ = kNoisyLead;
    TakeBestOnsetUpTo(first_peak_ + 2);
  }

  // ---- An onset that lies better on the baseline

  int TotalMismatch(int onset) const {
    int sum = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (IsTrusted(lead)) sum += LevelMismatch(lead, onset);
    }
    return sum;
  }

  /// The onset is hardly to be seen, or suits the leads far worse than their own ones.
  bool IsDoubtful() const {
    // Each lead misses its level a little even with its own onset. Only what the common onset adds
    // to that counts: 300 against 100 is an excess of 200.
    int own_mismatch = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (IsTrusted(lead)) own_mismatch += LevelMismatch(lead, OwnOnset(lead));
    }
    return best_.value < 5 || TotalMismatch(onset_) - own_mismatch > ScaledLimit120;
  }

  int CostOfMoveTo(int onset) const {
    constexpr int kCostOfImplausibleWidth = 12'000;
    int cost = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (!IsTrusted(lead)) continue;
      // The penalty replaces the sum so far, and later leads add to it: 30, too wide, 40 gives
      // 12,040. Only moves to an earlier onset are tested for width, as a later one makes the QRS
      // narrower.
      cost =
          onset < onset_ && WouldBeTooWide(lead, onset) ? kCostOfImplausibleWidth : cost + LevelMismatch(lead, onset);
    }
    return cost;
  }

  void TakeOnsetNearestToBaseline() {
    int least_cost = TotalMismatch(onset_);
    for (int lead = 1; lead <= LeadCount; ++lead) {
      const int onset = OwnOnset(lead);
      if (lead == best_.lead || !IsTrusted(lead) || onset == onset_ || onset > first_peak_ + 2) continue;
      const int cost = CostOfMoveTo(onset);
      if (cost >= least_cost) continue;
      least_cost = cost;
      // The leads that follow are compared with this new onset, also in the width test of
      // CostOfMoveTo.
      onset_ = onset;
      best_ = {lead, ratings_[lead].score};
    }
  }

  // ---- An earlier onset

  /// 0 = no lead with a clear onset begins before the common one.
  int EarliestClearLead() const {
    int earliest_lead = 0;
    int earliest = onset_;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      // Asks for a score above 10 but not for a positive total, unlike the choice of the first
      // onset.
      if (!IsAsked(lead) || ratings_[lead].score <= 10 || OwnOnset(lead) >= earliest) continue;
      earliest_lead = lead;
      earliest = OwnOnset(lead);
    }
    return earliest_lead;
  }

  bool HasOverlookedQWave(int lead) const {
    return onset_ - OwnOnset(lead) <= Dur30 && HasUsualQWaveAt(NewComplex(), lead, onset_);
  }

  int ScoresAround(int position) const {
    int sum = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      // Onsets up to 2 samples away count as the same. If the two positions compared lie within 4
      // samples, a lead between them can count for both.
      if (IsAsked(lead) && std::abs(OwnOnset(lead) - position) <= 2) sum += ratings_[lead].score;
    }
    return sum;
  }

  bool IsEarlyOnsetBelievable(int lead) const {
    const int onset = OwnOnset(lead);
    const int advance = onset_ - onset;
    const int for_present_onset = ScoresAround(onset_);
    const int for_early_onset = ScoresAround(onset);
    // With scores of 100 around the present onset, the early one needs at least 30 to be
    // considered, and more than 60 to pass as nearly as sharp.
    if (for_early_onset < 0.3 * for_present_onset) return false;

    const int step = std::abs(WindowSample(lead, onset) - WindowSample(lead, onset_));
    const bool others_confirm_it =
        ratings_[lead].agreement >= LeadQuorum && for_early_onset + ratings_[lead].support > ScaledLimit160;
    const bool clean_lead_moves_already = NewComplex().LeadCodes[lead] >= kVeryGoodLead &&
                                          ((advance <= Dur20 && step > 5) || (advance <= Dur30 && step > 10));
    const bool is_nearly_as_sharp = advance <= Dur80 && for_early_onset > 0.6 * for_present_onset;
    // One of the three grounds is enough, but none helps if the early onset lies much worse on the
    // baseline.
    return (others_confirm_it || clean_lead_moves_already || is_nearly_as_sharp) &&
           TotalMismatch(onset) < TotalMismatch(onset_) + ScaledLimit80;
  }

  void WalkBack() {
    int earliest = onset_;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      // Every lead starts from the same onset, which is changed only after the loop. So the walk
      // is 8 samples at most, not 8 per lead.
      if (IsTrusted(lead)) earliest = std::min(earliest, StartOfSteepSamples(lead, onset_));
    }
    onset_ = earliest;
  }

  /// A complex that is assembled a second time comes with the onset of the first time.
  WindowPosition& onset_ = NewComplex().Onset;
  const OnsetRatings ratings_ = RateLeadOnsets();
  OnsetLead best_;
  /// The earliest main peak of the leads: the onset can't be behind it.
  int first_peak_ = PortionLength2;
  /// Lead code from which on a lead is asked.
  int lowest_code_ = kGoodLead;
};

}  // namespace

void DetermineComplexOnset() { CommonOnset().Determine(); }

}  // namespace ecg::beat_window
