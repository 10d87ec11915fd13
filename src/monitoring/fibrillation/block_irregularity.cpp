#include "monitoring/fibrillation/block_irregularity.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/data_blocks.h"
#include "monitoring/fibrillation/atrial_evidence.h"
#include "monitoring/fibrillation/block_grade.h"
#include "monitoring/fibrillation/counted_beats.h"
#include "monitoring/fibrillation/rr_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace fibrillation {
namespace {

/// Their intervals say nothing about the atria.
constexpr CodeSet kForeignClasses = kVentricularGroup | kArtefactBeat;
constexpr CodeSet kPacemakerClasses{kPacedBeat, kMissedStimulusBeat, kUnconfirmedPacedBeat};

bool Is(int beat, CodeSet classes) { return IsCounted(beat) && HasClass(beat, classes); }
bool IsSupraventricular(int beat) { return Is(beat, kSupraventricularGroup); }
bool PDominates(int beat) { return AtrialActivityOf(beat).PDominates(); }
int ChangeAt(int beat) { return IntervalOf(beat) - IntervalOf(beat - 1); }

/// Once the recording is known to have fibrillation, what was taken for an atrial extrasystole may be part of it.
bool TrustsExtrasystoles() { return RecordAfBlockEstimate == 0; }

/// Its interval is off for a reason of its own.
bool UpsetsIntervals(int beat) {
  return Is(beat, {kArtefactBeat, kVentricularBeat, kUncertainVentricularBeat}) ||
         (Is(beat, kSupraventricularBeat) && TrustsExtrasystoles());
}

/// A pause of a kind that comes back with the same length, as a conduction block makes it.
bool IsRecurrentPause(int beat, int beat_class) {
  const bool pause_like = beat_class == kPauseBeat || (beat_class == kLateBeat && HasMark(beat, kPauseLikeMark));
  return pause_like && PeriodicPauseMarks[beat] > 0 && PDominates(beat);
}

/// Looks for six or more changes in one direction from the beat on, a smooth change of the rate, and notes their end.
bool FollowTrend(int beat) {
  const int direction = (ChangeAt(beat) > 0) - (ChangeAt(beat) < 0);
  int end = beat + 1;
  while (end < BeatCount && direction * ChangeAt(end) > 0) ++end;
  if (end - beat < 6) return false;
  TrendRunEnd = end;
  return true;
}

int VerdictOnChange(int beat, int change) {
  const int rr = IntervalOf(beat);
  if (change > Dur100 && (change > 0.15 * rr || change > 0.15 * IntervalOf(beat + 1))) return kLargeRRChange;
  const int next_change = UpsetsIntervals(beat + 1) ? 0 : std::abs(ChangeAt(beat + 1));
  const int larger = std::max(change, next_change);
  return larger > Dur50 && larger > 0.06 * rr ? kModerateRRChange : kSteadyRR;
}

/// Tells whether the interval is clearly longer (`sign` 1) or shorter (-1) than those on both sides, within two beats.
bool StandsOut(int beat, int sign) {
  const auto excess_over = [&](int other) { return sign * (IntervalOf(beat) - IntervalOf(other)); };
  const auto stands_out_towards = [&](int step) {
    const int second = beat + 2 * step;
    return excess_over(beat + step) > Dur120 ||
           (excess_over(beat + step) >= 0 && IsCounted(second) && excess_over(second) > Dur120);
  };
  return stands_out_towards(-1) && stands_out_towards(1);
}

/// Sums how the first 200 intervals of one kind differ from one to the next.
class IntervalVariation {
 public:
  void Add(int rr) {
    if (++count_ > 200) return;
    if (count_ > 1) sum_ += std::min(std::abs(rr - latest_), 50);
    latest_ = rr;
  }
  int Sum() const { return sum_; }

 private:
  int count_ = 0;
  int latest_ = 0;
  int sum_ = 0;
};

class BlockScan {
 public:
  BlockFindings Run(int first, int last) {
    for (int beat = first; beat <= last; ++beat) {
      if (Examine(beat) == Say::kVotes) ScoreAtrialEvidence(beat, findings_.evidence);
      PreviousBeatClass = BeatClasses[beat];
    }
    findings_.TableVariation = long_intervals_.Sum() + short_intervals_.Sum();
    return findings_;
  }

 private:
  /// What a rule says about a beat. The first one that doesn't leave it open decides.
  enum class Say { kVotes, kLeftOut, kOpen };

  /// Measures the change of the beat's interval, unless something else than fibrillation explains it.
  Say Examine(int beat) {
    const int rr = IntervalOf(beat);
    if (Is(beat, kForeignClasses)) return AtrialTrainShareIsHigh() && rr > Dur700 ? Say::kVotes : Say::kLeftOut;
    if (kForeignClasses.Has(PreviousBeatClass)) return rr >= Dur700 ? Say::kVotes : Say::kLeftOut;
    if (rr == 0 || IntervalOf(beat + 1) == 0) return Say::kLeftOut;
    if (IsRecurrentPause(beat - 1, PreviousBeatClass) || IsRecurrentPause(beat, BeatClasses[beat])) return Say::kVotes;

    RRVerdict = 0;
    findings_.RRSumAnalysed += rr;
    ++findings_.RRCountAnalysed;

    Say say = ByAllorhythmia(beat);
    if (say == Say::kOpen) say = ByAtrialExtrasystoles(beat);
    if (say != Say::kOpen) return say;
    MeasureChange(beat);
    return Say::kVotes;
  }

  Say ByAllorhythmia(int beat) {
    constexpr CodeSet kSureExtrasystoles = kSupraventricularGroup | CodeSet{kVentricularBeat, kAberrantBeat};
    if (Is(beat - 1, kEctopicClasses) && HasMark(beat - 1, kAllorhythmiaMarks) && PDominates(beat)) {
      if (!Is(beat - 1, kSureExtrasystoles)) return Say::kVotes;
      if (ConfirmPattern(AllorhythmiaRole::kAfterExtrasystole, EctopyMarks[beat - 1], beat)) return Say::kVotes;
    }
    if (Is(beat, kSureExtrasystoles) && HasMark(beat, kAllorhythmiaMarks) && PDominates(beat + 1)) {
      if (ConfirmPattern(AllorhythmiaRole::kExtrasystole, EctopyMarks[beat], beat)) return Say::kLeftOut;
    }
    return Say::kOpen;
  }

  /// Lets the beat vote as a member of a bigeminy or trigeminy, and tells whether that is a true one.
  bool ConfirmPattern(AllorhythmiaRole role, int period, int beat) {
    const NeighbourComparison neighbours = ScoreAllorhythmiaBeat(role, period, beat, findings_.evidence);
    return TrustsExtrasystoles() || neighbours.NeighbourRRChange < Dur75 || !neighbours.NeighbourAtrialFlag;
  }

  /// An atrial extrasystole with a P wave in its pause explains its own interval and the next two.
  static Say ByAtrialExtrasystoles(int beat) {
    const bool single = IsSupraventricular(beat) && !IsSupraventricular(beat - 1) && !IsSupraventricular(beat + 1);
    if (single && PDominates(beat + 1)) return TrustsExtrasystoles() ? Say::kLeftOut : Say::kVotes;

    const bool after_one = kSupraventricularGroup.Has(PreviousBeatClass);
    const bool after_single = after_one && HasOtherClass(beat - 2, kSupraventricularGroup);
    if (!TrustsExtrasystoles()) return after_single && AtrialActivityOf(beat).train == 0 ? Say::kVotes : Say::kOpen;

    if ((after_single || (after_one && !IsSupraventricular(beat))) && PDominates(beat)) return Say::kVotes;
    const bool after_pause = IsSupraventricular(beat - 2) && !IsSupraventricular(beat - 1);
    return after_pause && PDominates(beat - 1) ? Say::kVotes : Say::kOpen;
  }

  void MeasureChange(int beat) {
    if (Is(beat - 2, kVentricularGroup) || beat <= TrendRunEnd + 1 || FollowTrend(beat)) return;

    // What the pacemaker does to the intervals is no change of the rhythm.
    const bool paced =
        kPacemakerClasses.Has(PreviousBeatClass) || Is(beat, kPacemakerClasses) || Is(beat + 1, kPacemakerClasses);
    if (!paced && (beat <= 2 || UpsetsIntervals(beat - 2))) return;
    const int change = paced ? 0 : std::abs(ChangeAt(beat));

    const int rr = IntervalOf(beat);
    if (change > Dur50 && (change > 0.15 * rr || change > 0.15 * IntervalOf(beat - 1))) ++findings_.LargeRRChangeCount;
    findings_.RRChangeSum += change;
    RRVerdict = VerdictOnChange(beat, change);

    if (StandsOut(beat, 1)) {
      long_intervals_.Add(rr);
    } else if (StandsOut(beat, -1)) {
      short_intervals_.Add(rr);
    }
  }

  BlockFindings findings_;
  IntervalVariation long_intervals_;
  IntervalVariation short_intervals_;
};

/// The latest change of the conduction up to this beat counts. It may lie in an earlier block whose scan has missed it:
/// a change is marked some beats after it happened.
void FollowConduction(int last_beat) {
  for (int beat = last_beat; beat >= 2; --beat) {
    if (BeatConductionCodes[beat] < 0) continue;
    WpwConductionFlag = BeatConductionCodes[beat] == kPreExcitation ? 1 : 0;
    return;
  }
}

int GradeOf(int block) {
  const DataBlock& beats = DataBlockTable[block];
  // The first beat of the recording has no interval.
  const int first = std::max<int>(beats.first, 2);
  const BlockFindings findings = BlockScan().Run(first, beats.last);

  // The slur of pre-excitation hides the P wave.
  FollowConduction(std::max<int>(beats.last, first - 1));
  if (WpwConductionFlag == 1) return kRegularBlock;

  const int grade = GradeBlock(findings, beats.last - beats.first + 1);
  const bool has_p_waves = findings.evidence.IrregularEvidence < 8 && findings.evidence.RegularEvidence > 10;
  return grade >= kIrregularBlock && has_p_waves && BlockHasPeriodicWaves(block) ? grade - 1 : grade;
}

}  // namespace
}  // namespace fibrillation

void AnalyzeBlockIrregularity(int block) {
  if (block < 1 || block > kMaxDataBlocks || DataBlockTable[block].first == 0) return;
  const int grade = fibrillation::GradeOf(block);
  BlockIrregularityGrade = grade;
  BlockIrregularityGrades[block] = grade;
  ++BlockGradeCounts[grade];
}

}  // namespace ecg
