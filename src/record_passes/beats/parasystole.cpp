#include "record_passes/beats/parasystole.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_passes/beats/beat_terms.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

// Both in samples, at any sampling rate.
constexpr int kLongestGap = 1500;
constexpr int kPeriodTolerance = 10;

constexpr int kMostCollectedBeats = 10;

void MarkTogether(int beat, int neighbour, int mark) { EctopyMarks[beat] = EctopyMarks[neighbour] = mark; }

void MarkParasystolicBeat(int beat) {
  BeatClasses[beat] = kParasystolicBeat;
  const auto pairs_with = [&](int other) { return HasClass(other, kVentricularBeat) && HasMark(beat, kPairMark); };
  if (HasClass(beat - 1, kSupraventricularGroup)) MarkTogether(beat, beat - 1, kParasystoleAtrialMark);
  if (pairs_with(beat - 1)) MarkTogether(beat, beat - 1, kParasystolePairMark);
  if (beat >= BeatCount) return;
  if (HasClass(beat + 1, kSupraventricularGroup)) MarkTogether(beat, beat + 1, kParasystoleAtrialMark);
  if (pairs_with(beat + 1) && BeatForm[beat + 1] != BeatForm[beat]) MarkTogether(beat, beat + 1, kParasystolePairMark);
}

bool EndsSearch(int beat) { return BeatConductionCodes[beat] >= 0 || RhythmMarks[beat] == kVentricularRhythm; }

/// The period of the focus. Not every discharge finds the ventricles ready, so the true period may be a fraction of the
/// shortest interval seen.
class Period {
 public:
  explicit Period(int samples = 0) : samples_(samples) {}

  /// Shortens the period until the interval is a multiple of it. Fails, and keeps it, when that takes less than 0.7 s.
  bool FitTo(int interval) {
    for (int divisor = 1; divisor <= 7 && samples_ >= divisor * Dur700; ++divisor) {
      const int period = RoundHalfEven(static_cast<double>(samples_) / divisor);
      const int multiple = RoundHalfEven(static_cast<double>(interval) / period) * period;
      if (std::abs(interval - multiple) <= kPeriodTolerance) {
        samples_ = period;
        return true;
      }
    }
    return false;
  }

 private:
  int samples_;
};

/// The collected extrasystoles are numbered from 1, the beat under test, backwards in time.
class ParasystoleSearch {
 public:
  explicit ParasystoleSearch(int beat) : form_(BeatForm[beat]) { beats_[1] = beat; }

  void Run() {
    CollectEarlierBeats();
    if (CouplingIsFixed()) return;
    const int proven = FitThreeBeats() ? 3 : FitFourBeats() ? 4 : 0;
    if (proven == 0) return;
    for (int i = 1; i <= proven; ++i) MarkParasystolicBeat(beats_[i]);
    ExtendBackwards(proven + 1);
    ExtendForwards();
  }

 private:
  int Coupling(int i) const { return BeatRR[beats_[i]]; }
  int CouplingStep(int i, int j) const { return std::abs(Coupling(i) - Coupling(j)); }
  /// From an extrasystole to the next later one.
  int Gap(int i) const { return BeatOnset[beats_[i - 1]] - BeatOnset[beats_[i]]; }

  bool IsOfSameFocus(int beat) const {
    if (HasClass(beat, kVentricularBeat)) return BeatForm[beat] == form_;
    return HasClass(beat, kUncertainVentricularBeat) && (BeatForm[beat] == form_ || BeatForm[beat] == kMainForm);
  }

  void CollectEarlierBeats() {
    int wanted = kMostCollectedBeats;
    for (int beat = beats_[1] - 1; beat >= 1 && count_ < wanted; --beat) {
      if (BeatOnset[beats_[count_]] - BeatOnset[beat] >= kLongestGap || EndsSearch(beat)) return;
      // What lies before a parasystolic beat has been searched already.
      if (HasClass(beat, kParasystolicBeat)) wanted = 4;
      const bool in_pair_or_run = HasClass(beat, kVentricularBeat) && EctopyMarks[beat] >= kPairMark;
      if (IsOfSameFocus(beat) && !in_pair_or_run) beats_[++count_] = beat;
    }
  }

  bool CouplingIsFixed() const {
    int shortest = Coupling(1);
    int longest = shortest;
    for (int i = 2; i <= count_; ++i) {
      shortest = std::min(shortest, Coupling(i));
      longest = std::max(longest, Coupling(i));
    }
    return longest - shortest < Dur200;
  }

  /// Three beats are enough when they lie far apart and all their couplings differ.
  bool FitThreeBeats() {
    if (count_ < 3 || Gap(2) + Gap(3) <= Dur6000) return false;
    if (CouplingStep(1, 2) <= Dur50 || CouplingStep(2, 3) <= Dur50 || CouplingStep(1, 3) <= 1.5 * Dur50) return false;
    const int difference = std::abs(Gap(3) - Gap(2));
    if (difference < Dur60) {
      period_ = Period(RoundHalfEven((Gap(2) + Gap(3)) * 0.5));
      return true;
    }
    period_ = Period(std::min({difference, Gap(2), Gap(3)}));
    return difference > Dur700 && period_.FitTo(Gap(2)) && period_.FitTo(Gap(3));
  }

  bool FourCouplingsScatter() const {
    int different_pairs = 0;
    for (int i = 1; i < 4; ++i) {
      for (int j = i + 1; j <= 4; ++j) different_pairs += CouplingStep(i, j) >= Dur50 ? 1 : 0;
    }
    return different_pairs >= 4;
  }

  /// As when the period is close to a multiple of the sinus interval. Direction 1 is a growing coupling.
  bool FourCouplingsDrift(int direction) const {
    for (int i = 1; i < 4; ++i) {
      if (direction * (Coupling(i) - Coupling(i + 1)) <= 1) return false;
    }
    return CouplingStep(1, 4) > 1.5 * Dur50;
  }

  bool FitFourBeats() {
    if (count_ < 4 || !(FourCouplingsScatter() || FourCouplingsDrift(1) || FourCouplingsDrift(-1))) return false;
    period_ = Period(std::min({Gap(2), Gap(3), Gap(4)}));
    return period_.FitTo(Gap(2)) && period_.FitTo(Gap(3)) && period_.FitTo(Gap(4));
  }

  void ExtendBackwards(int first_unproven) {
    for (int i = first_unproven; i <= count_; ++i) {
      const bool coupled_like_neighbours =
          CouplingStep(i, i - 1) < Dur50 && (i == count_ || CouplingStep(i, i + 1) < Dur50);
      if (coupled_like_neighbours || !period_.FitTo(Gap(i))) return;
      MarkParasystolicBeat(beats_[i]);
    }
  }

  void ExtendForwards() {
    int latest = beats_[1];
    int before_latest = beats_[2];
    for (int beat = latest + 1; beat < BeatCount; ++beat) {
      const int gap = BeatOnset[beat] - BeatOnset[latest];
      if (gap >= kLongestGap || EndsSearch(beat)) return;
      if (!IsOfSameFocus(beat)) continue;
      const auto coupled_like = [&](int other) { return std::abs(BeatRR[beat] - BeatRR[other]) <= Dur50; };
      if ((coupled_like(latest) && coupled_like(before_latest)) || !period_.FitTo(gap)) return;
      before_latest = latest;
      latest = beat;
      MarkParasystolicBeat(beat);
    }
  }

  const int form_;
  Table<int, 1, kMostCollectedBeats> beats_{};
  int count_ = 1;
  Period period_;
};

}  // namespace

void FindParasystole(int beat) { ParasystoleSearch(beat).Run(); }

}  // namespace ecg
