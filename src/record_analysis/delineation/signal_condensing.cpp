/*
 * Turns the samples of a lead into a sparse polyline in DelineationSignal: one mean for each
 * block, nearly every sample within the QRS complexes, and kMissingSample elsewhere. The smoothing
 * steps from one block middle to the next and takes what it finds there for a mean, so the QRS
 * samples may only be put in after it. It also clears the R peak of cycles without an onset in
 * QrsPointTable, and the insertion relies on that to pass them over.
 */
#include "record_analysis/delineation/signal_condensing.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/delineation_signal.h"
#include "record_analysis/qrs/qrs_edge_waves.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg {
namespace {

// The smoothing starts here and goes on in steps of kBlockLength; from another start it would read
// kMissingSample instead of means.
constexpr int kFirstBlockMiddle = 3;

bool IsRestless(int lead) { return AtrialActivityLevel[lead] > 2; }

/// The less a value weighs against its two neighbours, the more it is smoothed.
int Smoothed(int before, int value, int after, float weight) {
  // With weight 2, the values 10, 20, 10 give 60 / 4 = 15; with weight 4 they give 100 / 6,
  // rounded to 17, so more of the peak is left.
  const float sum = static_cast<float>(before) + weight * static_cast<float>(value) + static_cast<float>(after);
  return RoundHalfEven(sum / (2 + weight));
}

float WeightOfBlockMean(int activity) { return activity < 6 ? 1.9F : activity < 12 ? 1.7F : 1.5F; }

// Higher than WeightOfBlockMean at every level of activity, so that the steep waves lose less
// height than the means: 4 against 1.9 at level 3, 1.6 against 1.5 from 12 on.
float WeightOfQrsSample(int activity) {
  if (activity <= 3) return 4.0F;
  if (activity == 4) return 3.0F;
  if (activity == 5) return 2.0F;
  return activity < 12 ? 1.8F : 1.6F;
}

class QrsInsertion {
 public:
  QrsInsertion(int pass, int lead, int cycle)
      : lead_(lead),
        cycle_(cycle),
        is_last_(cycle == Cikl[pass]),
        onset_(QrsPointTable[kQrsOnset][lead][cycle]),
        end_(QrsPointTable[kQrsEnd][lead][cycle]),
        raw_(RecordSignal[lead]),
        signal_(DelineationSignal[lead]) {}

  void Run() {
    CopySamples();
    for (int i = onset_ + 1; i < end_; ++i) {
      if (IsNotch(i)) signal_[NotchSampleToDrop(i)] = kMissingSample;
    }
    // A mean right beside the complex holds samples of it.
    if (IsBehindPreviousComplex(onset_ - 1)) signal_[onset_ - 1] = kMissingSample;
    // Comes after the mean beside the onset was taken out, since that place must count as missing
    // for the gap to be found.
    BridgeGapBeforeOnset();
    // The sample stays when the next complex begins right there or has no onset (0) in this lead.
    if (is_last_ || QrsPointTable[kQrsOnset][lead_][cycle_ + 1] > end_ + 1) signal_[end_ + 1] = kMissingSample;
  }

 private:
  void CopySamples() {
    // The neighbours are read from the record and not from signal_, so that no smoothed value
    // enters the next one.
    const float weight = WeightOfQrsSample(AtrialActivityLevel[lead_]);
    for (int i = onset_; i <= end_; ++i) {
      signal_[i] =
          IsRestless(lead_) ? Smoothed(RecordSample(lead_, i - 1), raw_[i], raw_[i + 1], weight) : int{raw_[i]};
    }
  }

  int StepFrom(int i) const { return raw_[i + 1] - raw_[i]; }

  /// Whether a limb falters from sample i to the next one and then goes on. That would break the polyline.
  bool IsNotch(int i) const {
    // The raw samples 0, 5, 6, 10 have the steps 5, 1, 4: the middle step is smaller than both
    // others, which run the same way. NotchSampleToDrop then drops the 6, as the 5 lies beside the
    // steeper step, and 0, 5, 10 remain.
    const int before = StepFrom(i - 1);
    const int after = StepFrom(i + 1);
    const bool goes_on = (before > 1 && after > 1) || (before < -1 && after < -1);
    const bool joins_turning_points = IsTurningPoint(i) && IsTurningPoint(i + 1);
    return goes_on && !joins_turning_points && std::abs(StepFrom(i)) < std::min(std::abs(before), std::abs(after));
  }

  /// The turning points of the complex stay; else the sample beside the steeper step does.
  int NotchSampleToDrop(int i) const {
    if (IsTurningPoint(i)) return i + 1;
    if (IsTurningPoint(i + 1)) return i;
    return std::abs(StepFrom(i - 1)) <= std::abs(StepFrom(i + 1)) ? i : i + 1;
  }

  bool IsTurningPoint(int i) const {
    const auto is_point = [&](int point) { return QrsPointTable[point][lead_][cycle_] == i; };
    return is_point(kFootOfRise) || is_point(kRPeak) || is_point(kTroughAfterR);
  }

  // Keeps the clearing and the bridging before the onset out of the complex before; in the first
  // cycle only the start of the record limits them.
  bool IsBehindPreviousComplex(int i) const {
    return i > 0 && (cycle_ == 1 || QrsPointTable[kQrsEnd][lead_][cycle_ - 1] < i);
  }

  /// The level right before the complex is its baseline: where the last mean lies far back, one more is put in.
  void BridgeGapBeforeOnset() {
    if (onset_ <= kBlockLength) return;
    int count = 0;
    int sum = 0;
    for (int i = onset_ - 1; count < kBlockLength && IsBehindPreviousComplex(i) && signal_[i] == kMissingSample; --i) {
      sum += raw_[i];
      ++count;
    }
    // Four missing samples, onset - 4 to onset - 1, put their mean at onset - 2. In a shorter gap
    // the last mean is near enough.
    if (count >= 4) signal_[onset_ - (count + 1) / 2] = RoundedMean(sum, count);
  }

  const int lead_;
  const int cycle_;
  const bool is_last_;
  const int onset_;
  const int end_;
  const LeadSignal& raw_;
  LeadSignal& signal_;
};

}  // namespace

void CondenseLead(int lead) {
  LeadSignal& signal = DelineationSignal[lead];
  // Goes on behind the end of the record by the length of an averaged cycle, so that no old value
  // there passes for a sample.
  for (int i = 1; i <= RecordLength + kAveragedCycleLength; ++i) signal[i] = kMissingSample;
  SetBlockMeans(lead, 1, RecordLength);

  // A last block that is cut behind its middle repeats the mean before it.
  const int rest = RecordLength % kBlockLength;
  // With blocks of 5, a record of 1003 samples has a rest of 3 and its cut middle at 1003, which
  // gets the mean from 998.
  const int cut_middle = RecordLength - rest + kFirstBlockMiddle;
  if (rest >= kFirstBlockMiddle && cut_middle > kBlockLength) signal[cut_middle] = signal[cut_middle - kBlockLength];
}

void SmoothBetweenComplexes(int pass, int lead) {
  LeadSignal& signal = DelineationSignal[lead];
  const float weight = WeightOfBlockMean(AtrialActivityLevel[lead]);
  const int limit = RecordLength - kBlockLength;
  int before = signal[kFirstBlockMiddle];  // as it was before it was smoothed
  int i = kFirstBlockMiddle + kBlockLength;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] == kExcludedCycle) continue;
    const int onset = QrsPointTable[kQrsOnset][lead][cycle];
    if (onset == 0) QrsPointTable[kRPeak][lead][cycle] = 0;
    // Quiet leads leave only here because their R peaks have to be cleared too. A cycle passed
    // over doesn't move i, so the next one smooths straight across it.
    if (QrsPointTable[kRPeak][lead][cycle] <= 0 || !IsRestless(lead)) continue;

    for (; i < limit && i <= onset - kBlockLength; i += kBlockLength) {
      const int mean = signal[i];
      signal[i] = Smoothed(before, mean, signal[i + kBlockLength], weight);
      before = mean;
    }
    while (i < limit && i <= QrsPointTable[kQrsEnd][lead][cycle]) i += kBlockLength;
    // The first mean behind the complex isn't smoothed itself but serves as left neighbour of the
    // next one. Behind the last complex nothing is smoothed.
    before = signal[i];
    i += kBlockLength;
  }
}

void InsertQrsComplexes(int pass, int lead) {
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] == kExcludedCycle || QrsPointTable[kRPeak][lead][cycle] <= 0) continue;
    if (QrsPointTable[kQrsOnset][lead][cycle] < CommonQrsOnset[pass][cycle]) {
      PruneQrsEdgeWaves(lead, cycle, QrsSide::kOnset);
    }
    if (QrsPointTable[kQrsEnd][lead][cycle] > CommonQrsEnd[pass][cycle]) PruneQrsEdgeWaves(lead, cycle, QrsSide::kEnd);
    // QrsInsertion reads onset and end when it is made, so the pruning has to be done by then.
    QrsInsertion(pass, lead, cycle).Run();
  }
}

}  // namespace ecg
