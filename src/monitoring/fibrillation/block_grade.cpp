#include "monitoring/fibrillation/block_grade.h"

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/data_blocks.h"
#include "monitoring/fibrillation/block_irregularity.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/recorder_constants.h"

namespace ecg::fibrillation {
namespace {

int Percent(int part, int whole) { return RoundedMean(std::int64_t{part} * 100, whole); }

/// Throughout these rules the two witnesses make up for each other: the more the intervals change, the less the atrial
/// waves have to say, and the other way round.
class BlockJudgement {
 public:
  explicit BlockJudgement(const BlockFindings& findings)
      : votes_(findings.evidence.AnalysedBeatCount), variation_(findings.TableVariation) {
    const int intervals = findings.RRCountAnalysed;
    mean_rr_ms_ = RoundedMean(findings.RRSumAnalysed * MsPerSample, intervals);
    const int mean_change_ms = RoundedMean(findings.RRChangeSum * MsPerSample, intervals);
    if (mean_rr_ms_ != 0) mean_change_ = RoundHalfEven(static_cast<double>(mean_change_ms) / mean_rr_ms_ * 100);
    large_changes_ = Percent(findings.LargeRRChangeCount, intervals);

    const AtrialEvidence& evidence = findings.evidence;
    const int points = evidence.IrregularEvidence + evidence.RegularEvidence;
    irregular_ = Percent(evidence.IrregularEvidence, std::max(points, votes_));
    regular_ = Percent(evidence.RegularEvidence, std::max(points, votes_));
    trains_ = points > votes_ ? evidence.ExtraWaveEvidence : Percent(evidence.ExtraWaveEvidence, votes_);
    score_ = irregular_ + 3 * mean_change_ + 2 * large_changes_ + RoundHalfEven(0.5 * variation_);
  }

  int Grade() const {
    if (IsFibrillation()) return kFibrillationBlock;
    if (IsIrregularTachycardia() || IsIrregular()) return kIrregularBlock;
    if (IsSteady()) return kRegularBlock;
    if (IsIrregularForThisPatient()) return kIrregularBlock;
    return HasPWavesAndFewChanges() ? kRegularBlock : kUndecidedBlock;
  }

 private:
  bool IsFibrillation() const {
    if (IntervalsChange(50, 14) && AtriaAgree(0.7, 2, 15)) return true;
    if (IntervalsChange(40, 12) && (AtriaAgree(0.8, 2, 15) || (frequent_trains_ && WavesReach(0.5)))) return true;
    if (IntervalsChange(25, 10) && score_ > 110 && AtriaAgree(0.7, 2, 20)) return true;
    return frequent_trains_ && WavesReach(1.3);
  }

  /// Short intervals leave little room for large changes, and little to see of the atria.
  bool IsIrregularTachycardia() const {
    return AtriaAgree(0.6, 2, 50) && ((mean_rr_ms_ < 500 && mean_change_ > 6 && score_ > 110) ||
                                      (mean_rr_ms_ < 600 && mean_change_ > 10 && score_ > 130));
  }

  bool IsIrregular() const {
    if (IntervalsChange(50, 14) && AtriaAgree(0.7, 2, 25)) return true;
    if (IntervalsChange(35, 12) && AtriaAgree(0.7, 1, 20)) return true;
    if (IntervalsChange(25, 10) && AtriaAgree(0.7, 0, 15)) return true;
    if (IntervalsChange(25, 6) && score_ > 100 && AtriaAgree(0.7, 2, 25)) return true;
    if (IntervalsChange(20, 6) && score_ > 100 && AtriaAgree(1.0, 2, 20)) return true;
    return frequent_trains_ && (WavesReach(0.7) || (WavesReach(0.3) && score_ > 120));
  }

  bool IsSteady() const { return large_changes_ < 15 && mean_change_ < 7 && variation_ < 10 && trains_ < 5; }

  /// The more fibrillation the whole recording is known to have, the less it takes.
  bool IsIrregularForThisPatient() const {
    const int blocks = RecordAfBlockEstimate;
    if (blocks > 0 && irregular_ > 80) return true;
    if (blocks > 20 && score_ > 100 && (WavesReach(0.6) || (large_changes_ > 30 && PointsAre(30, 50)))) return true;
    if (blocks > 100 && score_ > 70 && WavesReach(1.0)) return true;
    if (blocks > 200) {
      if (score_ > 70 && large_changes_ > 25 && PointsAre(30, 50)) return true;
      if (score_ > 150 && AtriaAgree(0.6, 2, 50)) return true;
    }
    if (blocks <= 1000) return false;
    return (score_ > 150 && AtriaAgree(0.4, 2, 50)) || (IntervalsChange(25, 8) && AtriaAgree(0.7, 2, 25)) ||
           (score_ > 120 && (large_changes_ > 20 || mean_change_ > 12) && PointsAre(20, 50));
  }

  bool HasPWavesAndFewChanges() const {
    return (large_changes_ < 25 && mean_change_ < 9 && variation_ < 20 && irregular_ < 12 && regular_ > 15) ||
           (large_changes_ < 35 && mean_change_ < 12 && regular_ > 95 && votes_ >= 15);
  }

  bool IntervalsChange(int large_changes_above, int mean_change_above) const {
    return large_changes_ > large_changes_above && mean_change_ > mean_change_above;
  }
  /// The points for fibrillation exceed this share of those against it.
  bool WavesReach(double share) const { return irregular_ > share * regular_; }
  bool PointsAre(int irregular_above, int regular_below) const {
    return irregular_ > irregular_above && regular_ < regular_below;
  }
  /// The waves come near to the P waves; or there are some of them, and few P waves.
  bool AtriaAgree(double share, int irregular_above, int regular_below) const {
    return WavesReach(share) || PointsAre(irregular_above, regular_below);
  }

  const int votes_;
  const int variation_;
  const bool frequent_trains_ = AtrialTrainShareIsHigh();
  int mean_rr_ms_ = 0;
  /// In percent: the mean change against the mean interval, and the share of intervals with a large change.
  int mean_change_ = 0;
  int large_changes_ = 0;
  /// The points for and against fibrillation, in percent of the votes, or of all points when those are more.
  int irregular_ = 0;
  int regular_ = 0;
  /// The points of trains of waves: in percent of the votes, or their number when the points are more than the votes.
  int trains_ = 0;
  /// All signs of fibrillation in one number.
  int score_ = 0;
};

}  // namespace

int GradeBlock(const BlockFindings& findings, int beat_count) {
  const int votes = findings.evidence.AnalysedBeatCount;
  if (votes < 8 || votes <= 0.2 * beat_count || findings.RRCountAnalysed == 0) return 0;
  return BlockJudgement(findings).Grade();
}

}  // namespace ecg::fibrillation
