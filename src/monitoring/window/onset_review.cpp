// The onset of a complex that is a little early or late for the rhythm may have been misplaced: on the end of a P or T
// wave, or behind a first slow wave of the QRS. At most one other onset is proposed, and checked against the signal.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window/complex_bounds.h"
#include "monitoring/window/onset_signs.h"
#include "monitoring/window/onset_vote.h"
#include "monitoring/window/repeated_search.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace beat_window {
namespace {

/// Tells whether the lead, from its own onset to a later one, runs down the last limb of a P wave.
bool RunsDownP(int lead, int own_onset, int onset) {
  if (!IsPosition(own_onset) || own_onset > onset - Dur20) return false;
  const float slope = WindowLead(lead).Slope(own_onset, onset);
  if (slope >= 0 || slope <= -5.0) return false;
  const int fall = WindowSample(lead, own_onset) - WindowSample(lead, onset);
  const double least_p_height = (slope > -3.0 ? 0.4 : 0.8) * fall;
  return PReferenceTable[kSinusP].RefPositive[lead] > least_p_height && RisesLikeP(lead, own_onset, 0.3 * fall);
}

class OnsetReview {
 public:
  explicit OnsetReview(int complex)
      : number_(complex), complex_(ComplexWindow[complex]), previous_(ComplexWindow[complex + 1]) {
    for (int lead = 1; lead <= LeadCount; ++lead) leads_[lead] = FindingOf(complex_, lead);
  }

  void Run() {
    std::optional<int> onset = OnsetBehindP();
    if (!onset && IsSlightlyOutOfRhythm()) onset = VoteOnOnset();
    if (onset) {
      if (!FitsTheSignal(*onset)) return;
      MoveOnset(*onset);
    }
    ResearchDisplacedLeads();
  }

 private:
  /// With a short PQ some leads begin on the P wave: the onset of the others, when they are on time.
  std::optional<int> OnsetBehindP() const {
    if (complex_.RR <= ReferenceRR - Dur30 || !SinusPEndsWithin(Dur60)) return std::nullopt;

    int late_leads = 0;
    int onset_sum = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      const int own_onset = complex_.WavePoints[lead][kOnsetPoint];
      const int interval = own_onset - previous_.WavePoints[lead][kOnsetPoint];
      if (complex_.LeadCodes[lead] < kGoodLead || own_onset < complex_.Onset + Dur30) continue;
      if (interval >= ReferenceRR + Dur80) continue;
      ++late_leads;
      onset_sum += own_onset;
    }
    if (late_leads <= LeadQuorumMin) return std::nullopt;

    const int onset = RoundedMean(onset_sum, late_leads) - 2;
    int leads_on_p = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      const int own_onset = complex_.WavePoints[lead][kOnsetPoint];
      if (complex_.LeadCodes[lead] >= kGoodLead && RunsDownP(lead, own_onset, onset)) ++leads_on_p;
    }
    if (late_leads + leads_on_p < LeadQuorumMajor) return std::nullopt;
    return onset;
  }

  bool IsSlightlyOutOfRhythm() const {
    const int delay = complex_.RR - ReferenceRR;
    return std::abs(delay) < Dur150 && (delay <= -Dur30 || delay > Dur35);
  }

  /// A move that cuts waves off some leads has to be confirmed by these leads as they are without them.
  std::optional<int> VoteOnOnset() {
    std::optional<OnsetProposal> proposal = VoteOnsetByPeakIntervals(number_, leads_);
    if (proposal && complex_.RR < ReferenceRR && proposal->onset >= proposal->earliest_lead_onset + 5) {
      ResearchLeadsAtCandidate(proposal->onset);
      proposal = VoteOnsetByPeakIntervals(number_, leads_);
    }
    if (!proposal) return std::nullopt;
    return std::clamp(proposal->onset, proposal->earliest_lead_onset, proposal->latest_lead_onset);
  }

  void ResearchLeadsAtCandidate(int onset) {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (leads_[lead].code <= kMissingLead) continue;
      const WavePointTable& points = leads_[lead].points;
      const int last_position = points[points[kNotchPoint] > points[kTopPoint] + 2 ? kNotchPoint : kBottomPoint];
      const auto finding = SearchFromLaterOnset(complex_, lead, points, onset, last_position, kUnsteadyLead);
      if (!finding) continue;
      leads_[lead] = *finding;
      searched_again_[lead] = true;
      complex_.RemeasureLead[lead] = 1;
    }
  }

  /// A true onset lies on the baseline: neither off the line from the previous onset, nor across a steep limb.
  int Objections(int lead, int onset) const {
    const double old_drift = std::abs(WindowLead(lead).Slope(previous_.Onset, complex_.Onset));
    const double new_drift = std::abs(WindowLead(lead).Slope(previous_.Onset, onset));
    const float steepness = std::abs(WindowLead(lead).Slope(complex_.Onset, onset));
    const int step = std::abs(WindowSample(lead, onset) - WindowSample(lead, complex_.Onset));

    int objections = 0;
    if (new_drift > old_drift + 0.15 && new_drift > 0.2) ++objections;
    if ((steepness > 5.0 && step > 20) || (steepness > 3.0 && step > 40)) objections += step > 60 ? 2 : 1;
    return objections;
  }

  bool FitsTheSignal(int onset) const {
    if (std::abs(onset - previous_.Onset - complex_.RR) > Dur200) return false;
    int objections = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (previous_.LeadCodes[lead] < kGoodLead) continue;
      if (onset == previous_.Onset) return false;
      objections += Objections(lead, onset);
    }
    return objections <= LeadQuorum;
  }

  void MoveOnset(int onset) {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (searched_again_[lead]) StoreFinding(leads_[lead], complex_, lead);
    }
    const int shift = onset - complex_.Onset;
    complex_.Onset = onset;
    complex_.AbsoluteOnset += shift;
    complex_.Measures[kQrsMeasure] = complex_.QrsEnd - onset;
    complex_.Measures[kQtMeasure] = complex_.TEnd - onset;

    // The stimulus stays where it is, and a distance of 0 would mean that there is none.
    SmallInt& stimulus_distance = complex_.PCandidateDistance[kVentricularSpike];
    if (stimulus_distance != 0) stimulus_distance = stimulus_distance + shift == 0 ? 1 : stimulus_distance + shift;

    complex_.RR = onset - previous_.Onset;
    if (number_ > kNewComplex) ComplexWindow[number_ - 1].RR = ComplexWindow[number_ - 1].Onset - onset;
  }

  /// Leads that begin long before the common onset have taken another wave into their QRS.
  void ResearchDisplacedLeads() {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      const WavePointTable& points = complex_.WavePoints[lead];
      if (complex_.LeadCodes[lead] <= kMissingLead || points[kOnsetPoint] >= complex_.Onset - Dur60) continue;
      const auto finding =
          SearchFromLaterOnset(complex_, lead, points, complex_.Onset, points[kBottomPoint], kGoodLead);
      if (finding) StoreFinding(*finding, complex_, lead);
    }
  }

  const int number_;
  QrsComplex& complex_;
  const QrsComplex& previous_;
  /// What is found on trial only goes into the complex when its onset moves.
  LeadFindings leads_{};
  Table<bool, 1, kMaxLeads> searched_again_{};
};

}  // namespace
}  // namespace beat_window

void RedelineateComplex(int complex) { beat_window::OnsetReview(complex).Run(); }

}  // namespace ecg
