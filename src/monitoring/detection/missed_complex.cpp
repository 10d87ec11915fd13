// What was counted as a beat and then found to be an artefact may have hidden the true complex, which lies elsewhere
// between its neighbours.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/steep_falls.h"
#include "monitoring/forms/form_table.h"
#include "recording/beat_tables.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace detection {
namespace {

/// With a longer interval (in samples) on either side there is no telling where the beat belongs.
constexpr int kLongestSearchedRR = 1000;

struct Stretch {
  int begin;
  int end;
};

/// A complex in one lead, with the peak that points the way of the present form.
struct Find {
  int amplitude = 0;
  int swing = 0;
  int onset = 0;
  int peak = 0;
  int qrs_end = 0;
};

/// Covers the place that the rhythm gives the beat, reckoned from either neighbour, and the place where it stands now.
Stretch StretchToSearch() {
  const int own_rr = CurrentComplex().RR;
  const int both_intervals = own_rr + LatestComplex().RR;
  int earliest = MeanRR;
  int latest = std::max<int>(both_intervals - MeanRR, Dur250);
  if (latest < earliest) std::swap(earliest, latest);
  earliest = std::min(earliest, own_rr);
  latest = std::min(std::max(latest, own_rr), both_intervals - Dur250);

  const int previous = PreviousComplex().ReferencePoint;
  return {previous + earliest - Dur50, previous + latest + Dur100};
}

Find SearchResult(bool points_up) {
  return {.amplitude = WaveSearchResult.SetA[points_up ? kTopElement : kBottomElement],
          .swing = WaveSearchResult.SetA[kSwingElement],
          .onset = WaveSearchResult.Points[kOnsetPoint],
          .peak = WaveSearchResult.Points[points_up ? kTopPoint : kBottomPoint],
          .qrs_end = WaveSearchResult.Points[kQrsEndPoint]};
}

/// The highest complex of a lead; its amplitude is 0 when there is none.
Find BestFindOfLead(int lead, Stretch stretch) {
  const RelaxedFallTest test(lead, RelaxedFallTest::Thresholds::kLowered);
  const LeadElements& form = FormTable[CurrentForm].SetA[lead];
  const bool points_up = form[kTopElement] > form[kBottomElement];

  Find best;
  for (int position = stretch.begin; position <= stretch.end && position < PortionSearchLimit;) {
    const int distance = test.At(++position).distance;
    if (distance == 0) continue;

    position = SearchAroundFall(lead, {position, position + distance}, stretch.begin, WindowSample(lead, stretch.begin),
                                {.no_pre_onset_search = true, .fixed_left_limit = true});
    position = std::max<int>(position, SearchBegin);
    if (WaveSearchResult.Grade <= kMissingLead) continue;

    const Find find = SearchResult(points_up);
    const bool is_clear_of_next_beat =
        find.peak < LatestComplex().ReferencePoint - Dur300 || find.peak < CurrentComplex().QrsEnd;
    if (find.amplitude > best.amplitude && find.swing > 0.7 * best.swing && is_clear_of_next_beat) best = find;
  }
  return best;
}

/// Each lead votes with its find: for the place where the complex stands (near), or for another one (far).
class PlaceVote {
 public:
  void Add(const Find& find) {
    if (find.amplitude <= 0) return;
    if (std::abs(find.peak - CurrentComplex().ReferencePoint) < (LeadCount > 1 ? Dur100 : Dur75)) {
      ++near_count_;
      near_amplitude_ += find.amplitude;
    } else {
      far_[++far_count_] = find;
    }
  }

  bool IsForAnotherPlace() const {
    if (far_count_ == 0 || far_count_ < LeadQuorumMajor || far_count_ < near_count_) return false;
    return static_cast<float>(FarSum(&Find::amplitude)) > 1.5F * static_cast<float>(near_amplitude_) &&
           AgreeingLeads() >= near_count_;
  }

  int FarMean(int Find::*value) const { return RoundedMean(FarSum(value), far_count_); }

 private:
  int FarSum(int Find::*value) const {
    int sum = 0;
    for (int i = 1; i <= far_count_; ++i) sum += far_[i].*value;
    return sum;
  }

  int AgreeingLeads() const {
    const int mean_onset = FarMean(&Find::onset);
    return static_cast<int>(std::count_if(far_.begin(), far_.begin() + far_count_, [&](const Find& find) {
      return IsPosition(find.onset) && std::abs(find.onset - mean_onset) < Dur100;
    }));
  }

  int near_count_ = 0;
  int near_amplitude_ = 0;
  int far_count_ = 0;
  Table<Find, 1, kMaxLeads> far_{};
};

bool MoveToBetterPlace(QrsComplex& complex) {
  const Stretch stretch = StretchToSearch();
  PlaceVote vote;
  for (int lead = 1; lead <= LeadCount; ++lead) vote.Add(BestFindOfLead(lead, stretch));
  if (!vote.IsForAnotherPlace()) return false;

  complex.Onset = vote.FarMean(&Find::onset);
  complex.ReferencePoint = vote.FarMean(&Find::peak);
  complex.QrsEnd = vote.FarMean(&Find::qrs_end);
  return true;
}

/// When the main peaks lie far off the middle of the QRS, its longer side holds the disturbance and is cut.
bool CutLopsidedBounds(QrsComplex& complex) {
  const int peak = complex.ReferencePoint;
  if (std::abs(RoundHalfEven(0.5 * (complex.Onset + complex.QrsEnd)) - peak) <= Dur75) return false;

  const int before = peak - complex.Onset;
  const int behind = complex.QrsEnd - peak;
  if (before > behind) {
    complex.Onset = peak - behind - Dur20;
  } else {
    complex.QrsEnd = peak + before + Dur20;
  }
  return true;
}

void RenewBeatAndIntervals(QrsComplex& complex) {
  complex.AbsoluteOnset = WindowOffset + complex.Onset;
  complex.AbsoluteReference = WindowOffset + complex.ReferencePoint;
  BeatOnset[CurrentBeat] = complex.AbsoluteOnset;
  BeatQrsEnd[CurrentBeat] = WindowOffset + complex.QrsEnd;
  BeatStPoint[CurrentBeat] = 0;
  BeatTEnd[CurrentBeat] = 0;

  complex.RR = complex.AbsoluteReference - PreviousComplex().AbsoluteReference;
  LatestComplex().RR = LatestComplex().AbsoluteReference - complex.AbsoluteReference;
  BeatRR[CurrentBeat] = complex.RR;
  BeatRR[BeatCount] = LatestComplex().RR;
}

}  // namespace
}  // namespace detection

void FindMissedComplex() {
  QrsComplex& complex = CurrentComplex();
  if (std::max<int>(complex.RR, LatestComplex().RR) > detection::kLongestSearchedRR) return;
  // After minutes without a beat an interval may count from a false complex, so a short one doesn't rule this out.
  if (!IsPosition(PreviousComplex().ReferencePoint)) return;
  if (PreviousComplex().ReferencePoint < PreviousComplex().Onset || complex.ReferencePoint < complex.Onset) return;

  const bool was_moved = detection::MoveToBetterPlace(complex);
  const bool was_cut = detection::CutLopsidedBounds(complex);
  if (was_moved || was_cut) detection::RenewBeatAndIntervals(complex);
}

}  // namespace ecg
