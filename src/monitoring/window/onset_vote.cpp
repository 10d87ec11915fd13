/*
 * Proposes another onset for a complex by comparing its RR with the interval between the main
 * peaks of this beat and the previous one, lead by lead. Each good lead with a clear main peak may
 * support or oppose a later or an earlier onset, after a look at the signal between the present
 * onset and the wanted one. The tallies then decide; if neither direction wins, a wide complex is
 * tested for leads that began on the previous T wave. The complex itself is not changed: the
 * caller gets the proposed onset with the range of the leads' own onsets.
 */
#include "monitoring/window/onset_vote.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "base/rounding.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window/onset_signs.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::beat_window {
namespace {

/// The votes on a move in one direction.
struct Tally {
  int supporters = 0;
  int interval_sum = 0;
  // Not a count of leads: a strong objection adds 2.
  int opposition = 0;

  void Support(int peak_interval) {
    ++supporters;
    interval_sum += peak_interval;
  }
};

/// What one lead makes of the complex.
struct Ballot {
  int lead;
  int peak_interval;
  /// The onset that this interval asks for; and the same, but not behind the peak.
  int wanted_onset;
  int onset;
};

class OnsetVote {
 public:
  OnsetVote(int complex, const LeadFindings& leads)
      : complex_(ComplexWindow[complex]), previous_(ComplexWindow[complex + 1]), leads_(leads) {}

  std::optional<OnsetProposal> Hold() {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (leads_[lead].code < kGoodLead) continue;
      // Each good lead widens this range, even if it casts no vote afterwards.
      earliest_ = std::min<int>(earliest_, leads_[lead].points[kOnsetPoint]);
      latest_ = std::max<int>(latest_, leads_[lead].points[kOnsetPoint]);
      CountVoteOf(lead);
    }
    // At most one direction can win, since each needs more supporters than the other. A tie
    // therefore also ends in the test for a T wave.
    const std::optional<int> shift = Wins(later_, earlier_)   ? ShiftOf(later_)
                                     : Wins(earlier_, later_) ? ShiftOf(earlier_)
                                                              : ShiftOffPreviousT();
    if (!shift) return std::nullopt;
    return OnsetProposal{complex_.Onset + *shift, earliest_, latest_};
  }

 private:
  // With 5 supporters, 2 irregular leads and an opposition of 2 the move wins, as 4 < 5; an
  // opposition of 3 stops it.
  bool Wins(const Tally& tally, const Tally& other) const {
    return tally.supporters > LeadQuorumMin && tally.supporters > other.supporters &&
           irregular_ + tally.opposition < tally.supporters;
  }

  // The shift makes RR equal to the supporters' mean peak interval: an RR of 180 and a mean of 190
  // give +10. It is only called for a winning tally, so there are supporters to divide by.
  std::optional<int> ShiftOf(const Tally& tally) const {
    return RoundedMean(tally.interval_sum, tally.supporters) - complex_.RR;
  }

  /// The wave point of the form's larger peak, when the lead shows that clearly and has no second one like it.
  std::optional<int> MainPeak(int lead) const {
    const LeadElements& sizes = leads_[lead].set_a;
    const bool upright = form_.SetA[lead][kTopElement] > form_.SetA[lead][kBottomElement];
    const int point = upright ? kTopPoint : kBottomPoint;
    const int size = sizes[upright ? kTopElement : kBottomElement];
    // Two peaks of similar size could be swapped between the beats and falsify the interval. With
    // R at 80 and a second R at 50 the lead is left out, as 50 is not below 40.
    const int smaller_rival = upright ? std::min<int>(sizes[kRElement], sizes[kSecondRElement])
                                      : std::min<int>(sizes[kSElement], sizes[kSecondSElement]);
    const bool in_both_beats = IsPosition(leads_[lead].points[point]) && IsPosition(previous_.WavePoints[lead][point]);
    if (size <= 30 || !in_both_beats || smaller_rival >= 0.5 * size) return std::nullopt;
    return point;
  }

  // The interval has to be off from both references. With a ReferenceRR of 200 and a previous RR
  // of 160, an interval of 165 passes: it is below 170, but not below 136.
  bool IsOutOfRhythm(int interval) const {
    return (interval <= 0.85 * ReferenceRR && interval <= 0.85 * previous_.RR) ||
           (interval >= 1.15 * ReferenceRR && interval >= 1.15 * previous_.RR);
  }

  void CountVoteOf(int lead) {
    const std::optional<int> point = MainPeak(lead);
    if (!point) return;
    const int peak = leads_[lead].points[*point];
    const int interval = peak - previous_.WavePoints[lead][*point];
    if (interval < Dur200 || interval > Dur1500) return;

    // Moves the onset by the difference of the intervals: onset 500, RR 180 and peak interval 190
    // ask for 510.
    int wanted = complex_.Onset + interval - complex_.RR;
    // An onset can't lie within the previous T wave, so the wish is cut off at the T end. If that
    // leaves no earlier position, the lead abstains and doesn't even count as irregular.
    if (wanted < complex_.Onset && wanted < previous_.TEnd) {
      wanted = previous_.TEnd;
      if (wanted >= complex_.Onset) return;
    }
    if (IsOutOfRhythm(interval)) {
      ++irregular_;
      return;
    }
    if (!IsPosition(wanted) || wanted > PortionLength2) return;

    const Ballot ballot{lead, interval, wanted, std::min(wanted, peak)};
    // A later onset is considered only if RR is short both for the rhythm and for the peaks; the
    // mirrored case follows. With a ReferenceRR of 200 and an RR of 180, an interval of 190 leads
    // to a vote on a later onset, but one of 175 makes the lead irregular. Being heard on one
    // direction already counts against the other.
    if (complex_.RR < ReferenceRR && complex_.RR < interval) {
      ++earlier_.opposition;
      VoteOnLaterOnset(ballot);
    } else if (complex_.RR > ReferenceRR && complex_.RR > interval) {
      ++later_.opposition;
      VoteOnEarlierOnset(ballot);
    } else {
      ++irregular_;
    }
  }

  /// How far the signal strays from a straight line between the present onset and a later one.
  int Crookedness(const Ballot& ballot, float slope) const {
    const WindowLead signal(ballot.lead);
    int largest = 0;
    for (int position = complex_.Onset + 1; position <= ballot.onset; ++position) {
      // The line runs through the later onset, so offsets before it are negative: at 2 per sample,
      // 3 samples earlier, it lies at -6.
      const int line = RoundHalfEven(static_cast<float>(position - ballot.onset) * slope / RateFactor);
      largest = std::max(largest, std::abs(signal[position] - signal[ballot.onset] - line));
    }
    return largest;
  }

  /// Tells whether the stretch that a later onset cuts off can be done without.
  bool IsNoPartOfQrs(const Ballot& ballot, float slope) const {
    const int lead = ballot.lead;
    const int fall = WindowSample(lead, complex_.Onset) - WindowSample(lead, ballot.onset);
    const float steepness = std::abs(slope);

    // The stretch must fall, and the fall must be in proportion to the usual P height and to the
    // rise before it.
    const bool is_end_of_p = slope <= -1.0 && SinusPEndsWithin(Dur40) && SinusPHeight(lead) > 0.5 * fall &&
                             RisesLikeP(lead, complex_.Onset, 0.3 * fall);
    // A moderate slope is accepted only if the lead's own onset is no earlier than the proposed
    // one.
    const bool is_baseline = steepness < 1.0 || (steepness < 2.5 && leads_[lead].points[kOnsetPoint] >= ballot.onset);
    const bool is_too_early_for_a_beat = complex_.RR < Dur300;
    const bool is_surplus_wave = complex_.MatchStatus == kCurrentFormMatch &&
                                 complex_.FormMatches[CurrentForm].ComponentShift[lead] == 2 && steepness < 3.0;
    return is_end_of_p || is_baseline || is_too_early_for_a_beat || is_surplus_wave;
  }

  // The first test that applies decides. A bend in the stretch speaks for a real wave, so it is
  // checked before any reason to drop the stretch. A straight stretch that is neither dispensable
  // nor steeper than 4.0 gives no vote.
  void VoteOnLaterOnset(const Ballot& ballot) {
    const float slope = WindowLead(ballot.lead).Slope(complex_.Onset, ballot.onset);
    const int crookedness = Crookedness(ballot, slope);
    if (crookedness > 8) {
      later_.opposition += crookedness > 15 ? 2 : 1;
    } else if (crookedness >= 3 && HasUsualQWaveAt(complex_, ballot.lead, ballot.wanted_onset)) {
      later_.opposition += 2;
    } else if (IsNoPartOfQrs(ballot, slope)) {
      later_.Support(ballot.peak_interval);
    } else if (std::abs(slope) > 4.0) {
      ++later_.opposition;
    }
  }

  /// Tells whether the signal falls from the top of a P wave at the earlier onset to the present one.
  bool BeginsOnP(const Ballot& ballot) const {
    const WindowLead signal(ballot.lead);
    const int fall = signal[ballot.onset] - signal[complex_.Onset];
    // For a fall of 40 this takes a P height above 20 and a rise above 10; without the P height,
    // RisesLikeP() asks for more than 16.
    const bool fits_p =
        SinusPHeight(ballot.lead) > 0.5 * fall && signal[ballot.onset] - signal[ballot.onset - Dur60] > 0.25 * fall;
    return SinusPEndsWithin(Dur40) && (fits_p || RisesLikeP(ballot.lead, ballot.onset, 0.4 * fall));
  }

  void VoteOnEarlierOnset(const Ballot& ballot) {
    const float slope = WindowLead(ballot.lead).Slope(complex_.Onset, ballot.onset);
    // Moving back over a flat stretch would gain no wave, and a fall from P is none of the QRS.
    // Unlike the vote on a later onset, this one has no abstention.
    if (std::abs(slope) <= 2.5 || (slope < 0 && BeginsOnP(ballot))) {
      ++earlier_.opposition;
    } else {
      earlier_.Support(ballot.peak_interval);
    }
  }

  /// Tells whether the first wave that the lead has counted to its QRS is the last limb of the T wave before it.
  bool BeginsOnT(int lead) const {
    const WavePointTable& points = leads_[lead].points;
    const bool within_qt = points[kOnsetPoint] - previous_.Onset < CurrentQt - Dur35;
    const bool shows_t = form_.SetA[lead][kFirstTElement] + form_.SetA[lead][kSecondTElement] > 20;
    if (!within_qt || !shows_t) return false;
    // The limb to be tested depends on the shape: the descent to Q, or that from the first R to S.
    // Other shapes never count as begun on T.
    if (BeginsWithQ(points)) return FallsGently(lead, points[kOnsetPoint], points[kQPoint]);
    return HasTwoRWaves(points) && FallsGently(lead, points[kRPoint], points[kSPoint]);
  }

  /// A complex that is wider than both main forms takes the onset of its late leads, when the early ones begin on T.
  std::optional<int> ShiftOffPreviousT() const {
    const int width = complex_.QrsEnd - complex_.Onset;
    const bool is_wide =
        width > Dur125 && width > Dur20 + QrsWidthOfForm(kMainForm) && width > Dur20 + QrsWidthOfForm(kChangedForm);
    if (!is_wide || latest_ <= complex_.Onset + Dur25) return std::nullopt;

    int late_leads = 0;
    int delay_sum = 0;
    int leads_on_t = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (leads_[lead].code < kGoodLead) continue;
      const int own_onset = leads_[lead].points[kOnsetPoint];
      // Late leads begin in the second half between the common and the latest onset: with 500 and
      // 540, behind 520. The lead that set latest_ is one of them.
      if (latest_ - own_onset < 0.5 * (latest_ - complex_.Onset)) {
        ++late_leads;
        delay_sum += own_onset - complex_.Onset;
      } else if (BeginsOnT(lead)) {
        ++leads_on_t;
      }
    }
    const int shift = RoundedMean(delay_sum, late_leads);
    // Late leads and leads on T need a major quorum together, and the previous onset must stay
    // before the new one.
    if (late_leads == 0 || late_leads + leads_on_t < LeadQuorumMajor || complex_.RR + shift <= 0) return std::nullopt;
    return shift;
  }

  static int SinusPHeight(int lead) { return PReferenceTable[kSinusP].RefPositive[lead]; }

  const QrsComplex& complex_;
  const QrsComplex& previous_;
  const LeadFindings& leads_;
  const FormRecord& form_ = FormTable[CurrentForm];

  Tally later_;
  Tally earlier_;
  /// Leads whose interval gives no reason for a move: they count against both.
  int irregular_ = 0;
  int earliest_ = std::numeric_limits<int>::max();
  int latest_ = kNoPosition;
};

}  // namespace

// Each call starts with empty tallies, so a caller can vote again after changing its findings.
std::optional<OnsetProposal> VoteOnsetByPeakIntervals(int complex, const LeadFindings& leads) {
  return OnsetVote(complex, leads).Hold();
}

}  // namespace ecg::beat_window
