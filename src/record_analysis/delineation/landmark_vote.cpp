#include "record_analysis/delineation/landmark_vote.h"

#include <algorithm>
#include <cstdlib>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/delineation_signal.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

constexpr int kVotedLandmarks[] = {Landmark::kPOnset, Landmark::kPEnd, Landmark::kJPoint,
                                   Landmark::kTOnset, Landmark::kTEnd, Landmark::kUEnd};

/// How many other leads must confirm a landmark: the clearer it is, the more.
int LeastSupport(int landmark) {
  if (landmark < Landmark::kQrsOnset) return LeadCount >= 10 ? 2 : 1;
  if (landmark == Landmark::kQrsOnset) return LeadCount >= 10 ? 5 : LeadCount >= 5 ? 3 : 1;
  return LeadCount >= 10 ? 3 : LeadCount >= 5 ? 2 : 1;
}

/// The vote on one landmark. It begins with close agreement of clear waves and asks for less until a lead is chosen.
class LeadVote {
 public:
  LeadVote(int pass, int cycle, int landmark)
      : pass_(pass), cycle_(cycle), landmark_(landmark), least_support_(LeastSupport(landmark)) {}

  int Run() {
    const auto stands = [this](int lead) { return MayBeChosen(lead) && HasLandmark(lead); };
    if (std::ranges::count_if(LeadsOfPass(pass_), stands) <= least_support_) return 0;
    for (tolerance_ = 3; tolerance_ <= 6 && chosen_ == 0; ++tolerance_) {
      for (const int lead : LeadsOfPass(pass_)) {
        if (!stands(lead) || !ShowsWaveClearly(lead)) continue;
        const int support = Support(lead);
        if (!Wins(lead, support)) continue;
        chosen_ = lead;
        best_support_ = support;
      }
    }
    return chosen_;
  }

 private:
  int Position(int lead) const { return CycleLandmarkTable[lead][cycle_][landmark_]; }
  bool HasLandmark(int lead) const { return IsAcceptedIn(lead, cycle_) && Position(lead) > 0; }
  /// In V3 to V5 the large T and U waves blur the onset of P.
  bool IsBlurred(int lead) const { return landmark_ == Landmark::kPOnset && lead >= kLeadV3 && lead <= kLeadV5; }
  bool MayBeChosen(int lead) const { return LeadCount < 6 || !IsBlurred(lead); }

  bool ShowsWaveClearly(int lead) const {
    const auto& landmarks = CycleLandmarkTable[lead][cycle_];
    const auto& parameters = CycleParameters[lead][cycle_];
    if (landmark_ == Landmark::kPOnset) {
      // At a slow rate P begins on the baseline.
      const LeadSignal& signal = DelineationSignal[lead];
      const int off_baseline = std::abs(signal[Position(lead)] - signal[landmarks[Landmark::kQrsOnset]]);
      if (off_baseline > 3 * tolerance_ && RRInterval[pass_][cycle_] > 180) return false;
      return parameters[EcgParameter::kP] >= 1.4 - 0.2 * tolerance_;
    }
    if (landmark_ < Landmark::kTOnset) return true;
    if (landmark_ == Landmark::kUEnd && landmarks[Landmark::kUApex] == 0) return false;
    const auto least_t = static_cast<float>(7 - tolerance_);
    return parameters[EcgParameter::kPositiveT] >= least_t || parameters[EcgParameter::kNegativeT] >= least_t;
  }

  /// Up to the QRS onset an early lead finds more support than a late one: it may see what the others don't.
  int Support(int lead) const {
    const int latest = landmark_ <= Landmark::kQrsOnset ? tolerance_ : 2 * tolerance_;
    int support = 0;
    for (const int other : LeadsOfPass(pass_)) {
      if (other == lead || IsBlurred(other) || !HasLandmark(other) || !ShowsWaveClearly(other)) continue;
      const int later_by = Position(lead) - Position(other);
      if (later_by > -2 * tolerance_ && later_by < latest) ++support;
    }
    return support;
  }

  bool Wins(int lead, int support) const {
    if (landmark_ != Landmark::kJPoint) return support >= least_support_ && support > best_support_;

    // The QRS lasts until its end in the last lead: with comparable support the later end wins.
    const bool is_later = chosen_ != 0 && Position(lead) > Position(chosen_);
    if (support >= least_support_ && (support > 1.5 * best_support_ || (is_later && 1.5 * support > best_support_))) {
      return true;
    }
    // A few leads often don't agree: a QRS of the lead's usual width is enough.
    const int latest_end = CycleLandmarkTable[lead][cycle_][Landmark::kQrsOnset] + RefQrsWidth[lead] + 10;
    return LeadCount <= 4 && Position(lead) <= latest_end && (chosen_ == 0 || is_later);
  }

  const int pass_;
  const int cycle_;
  const int landmark_;
  const int least_support_;
  int tolerance_ = 0;
  int chosen_ = 0;
  int best_support_ = 0;
};

int VotedPosition(int pass, int cycle, int landmark) {
  const int lead = ChooseLandmarkLead(pass, cycle, landmark);
  return lead > 0 ? int{CycleLandmarkTable[lead][cycle][landmark]} : 0;
}

/// Of the largest leads, as far as their onset was seen and isn't far before the voted one; RecordLength = none.
int SecondEarliestOnset(int pass, int cycle, int voted_onset) {
  int earliest = RecordLength;
  int second = RecordLength;
  for (int rank = 1; rank <= LeadLimit2 + LeadLimit6; ++rank) {
    const int lead = LeadProcessingOrder[pass][rank];
    const int onset = CycleLandmarkTable[lead][cycle][Landmark::kQrsOnset];
    if (CycleLeadStatus[lead][cycle] >= kLeadFarTooLarge || QrsOnsetShiftedFlag[lead] != 0) continue;
    if (onset <= voted_onset - 12) continue;
    second = std::min(second, std::max(earliest, onset));
    earliest = std::min(earliest, onset);
  }
  return second;
}

void VoteOnQrsOnset(int pass, int cycle) {
  const int behind_t = CycleTEnd[pass][cycle - 1] + 4;
  const int voted = VotedPosition(pass, cycle, Landmark::kQrsOnset);
  if (voted <= behind_t) return;
  CurrentQrsOnset = voted;
  CycleVotedOnset[pass][cycle] = voted;
  if (LeadCount <= 4) return;

  // The complex begins with its earliest lead, if a second one confirms it.
  const int second = SecondEarliestOnset(pass, cycle, voted);
  if (second < RecordLength && second > behind_t && voted - second <= 5) CurrentQrsOnset = second;
}

void RejectLeadsWithEarlyWaves(int pass, int cycle) {
  for (const int lead : LeadsOfPass(pass)) {
    if (!IsAcceptedIn(lead, cycle)) continue;
    for (const int landmark : {Landmark::kQApex, Landmark::kRApex}) {
      const int apex = CycleLandmarkTable[lead][cycle][landmark];
      if (apex > 0 && apex < CurrentQrsOnset - 10) CycleRejected[lead][cycle] = kCycleRejected;
    }
  }
}

}  // namespace

int ChooseLandmarkLead(int pass, int cycle, int landmark) {
  return LeadCount == 1 ? int{LeadList[1]} : LeadVote(pass, cycle, landmark).Run();
}

void VoteOnLandmarks(int pass, int cycle) {
  VoteOnQrsOnset(pass, cycle);
  RejectLeadsWithEarlyWaves(pass, cycle);
  for (const int landmark : kVotedLandmarks) ExpectedLandmark[landmark] = VotedPosition(pass, cycle, landmark);
}

void StoreVotedLandmarks(int pass, int cycle) {
  CycleQrsOnset[pass][cycle] = CurrentQrsOnset;
  for (const int landmark : kVotedLandmarks) CyclePoint[landmark][pass][cycle] = ExpectedLandmark[landmark];
}

}  // namespace ecg
