#include "start/start_complex.h"

#include <cmath>
#include <cstdlib>
#include <optional>

#include "recording/patient_info.h"
#include "recording/record_signal.h"

namespace ecg::start_pass {
namespace {

// ---- The window

/// Result: the length of the window. A beat that is too long loses its P wave first; a short one gets some signal
/// before P and behind T, but none of the next beat.
int FitWindow() {
  const int room = AverageQrsLength;
  int first = WaveOffsets[kPStart];
  int last = WaveOffsets[kTEnd];
  if (last - first > room) {
    first = std::min(last - room, 0);
    last = first + room;
  }
  first -= std::min(room - (last - first), 4);
  const int span = last - first;
  const int behind_t = std::min({room - span, 20, std::max(ReferenceRR - span, 0)});

  const int st_begun = WaveOffsets[kQrsDuration] + 16;  // so much must be in it in any case
  if (st_begun - first > room) first = st_begun - room + 1;
  WaveOffsets[kPStart] = first;
  WaveOffsets[kTEnd] = last;
  return span + behind_t;
}

/// The ST segment shortens with the interval as the QT does.
int StPointDistance() {
  return std::min(RoundHalfEven(25.0 * std::sqrt(static_cast<double>(ReferenceRR) / Dur1000)), 20);
}

int ToRecordSamples(int samples) { return RoundHalfEven(static_cast<float>(samples) * RateFactorHigh); }

/// Samples of the record that make up the beat: five for every four of a 200-Hz recorder.
int LengthInRecord(const AveragedBeat& beat) { return Recorder250Hz == 0 ? (5 * beat.length + 3) / 4 : beat.length; }

/// Its first and last index in the curves.
struct StSegment {
  int first;
  int last;
};

StSegment StSegmentOfCurves() {
  const int qrs_end = ToRecordSamples(WaveOffsets[kQrsDuration] - WaveOffsets[kPStart]);
  return {AveragedBeat::Within(qrs_end + 5), AveragedBeat::Within(qrs_end + StPointOffset)};
}

// ---- One cycle of one lead

int SampleBeforeWindow(int onset) { return onset + ToRecordSamples(WaveOffsets[kPStart]) - 1; }
int SampleBeforeQrs(int onset) { return onset - 2; }

/// Where the signal is on its baseline: in the PQ segment if there is one, else before the P wave.
int BaselinePoint(int onset) {
  const bool long_pq = -WaveOffsets[kPStart] >= Dur120;
  return long_pq ? SampleBeforeQrs(onset) : SampleBeforeWindow(onset);
}

struct PlacedCycle {
  int lead;
  int onset;
  /// Of the baseline up to the next cycle, in signal units per sample.
  float drift;

  /// A sample of the record against the baseline that goes through sample `anchor`.
  int Level(int sample, int anchor) const {
    const LeadSignal& signal = RecordSignal[lead];
    return signal[sample] - signal[anchor] - RoundHalfEven(drift * static_cast<float>(sample - anchor));
  }
};

/// Nothing when the cycle isn't one of the current form, the lead doesn't show it or the record's edge cuts it.
std::optional<PlacedCycle> PlaceCycle(const CycleMarks& marks, int cycle, int lead, int length) {
  const int onset = CycleQrsOnset[kRestPass][cycle];
  if (marks[cycle] != MarkOfCurrentForm() || !IsAcceptedIn(lead, cycle) || SampleBeforeQrs(onset) <= 0) return {};
  const int baseline = BaselinePoint(onset);
  if (baseline <= 0 || baseline + length > WorkLength) return {};

  const int next_onset = cycle < RecordCycleCount ? int{CycleQrsOnset[kRestPass][cycle + 1]} : 0;
  if (next_onset <= 0) return PlacedCycle{lead, onset, 0.0F};
  const int next_baseline = BaselinePoint(next_onset);
  if (next_baseline <= baseline) return {};
  const double rise = RecordSignal[lead][next_baseline] - RecordSignal[lead][baseline];
  return PlacedCycle{lead, onset, static_cast<float>(rise / (next_baseline - baseline))};
}

void AverageLead(const CycleMarks& marks, int position, AveragedBeat& beat) {
  const int length = LengthInRecord(beat);
  ComplexCurve<int> sums{};
  int count = 0;
  for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
    const auto placed = PlaceCycle(marks, cycle, LeadList[position], length);
    if (!placed) continue;
    const int before = SampleBeforeWindow(placed->onset);
    if (before <= 0) continue;
    for (int i = 1; i <= length; ++i) sums[i] += placed->Level(before + i, SampleBeforeQrs(placed->onset));
    ++count;
  }
  for (int i = 1; i <= length; ++i) beat.curves[position][i] = RoundedMean(sums[i], count);
  beat.cycle_counts[position] = count;
}

bool IsStSegmentDisturbed(const PlacedCycle& cycle, const ComplexCurve<SmallInt>& mean, int tolerance) {
  const StSegment segment = StSegmentOfCurves();
  const int before = SampleBeforeWindow(cycle.onset);
  const int anchor = BaselinePoint(cycle.onset);
  int strays = 0;
  for (int i = segment.first; i <= segment.last; ++i) {
    if (std::abs(mean[i] - cycle.Level(before + i, anchor)) > tolerance) ++strays;
  }
  return strays > 0.3 * StPointOffset;
}

/// In signal units; 0 when the whole segment lies too far off to be believed.
int LevelNearestToBaseline(const ComplexCurve<SmallInt>& curve) {
  constexpr int kTooFar = 125;
  const StSegment segment = StSegmentOfCurves();
  int level = kTooFar;
  for (int i = segment.first; i <= segment.last; ++i) {
    if (std::abs(curve[i]) < std::abs(level)) level = curve[i];
  }
  return level == kTooFar ? 0 : level;
}

/// Each new sample is the mean of the 1.25 old ones that it covers.
ComplexCurve<SmallInt> ResampledTo200Hz(const ComplexCurve<SmallInt>& curve, int length) {
  ComplexCurve<SmallInt> resampled{};
  for (int i = 0; i < length; ++i) {
    const int in_group = i % 4;
    const int source = 5 * (i / 4) + in_group + 1;
    if (source >= kMaxAverageQrsLength) break;
    const float share = 0.25F * static_cast<float>(in_group);
    const float sum = (1.0F - share) * curve[source] + (0.25F + share) * curve[source + 1];
    resampled[i + 1] = RoundHalfEven(sum * 0.8F);
  }
  return resampled;
}

}  // namespace

AveragedBeat AverageStartComplex(const CycleMarks& marks) {
  AveragedBeat beat{};
  beat.length = FitWindow();
  StPointOffset = StPointDistance();
  for (int position = 1; position <= LeadCount; ++position) AverageLead(marks, position, beat);
  return beat;
}

int CountDisturbedStSegments(const CycleMarks& marks, const AveragedBeat& beat, int tolerance) {
  int disturbed = 0;
  for (int position = 1; position <= LeadCount; ++position) {
    for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
      const auto placed = PlaceCycle(marks, cycle, LeadList[position], LengthInRecord(beat));
      if (placed && IsStSegmentDisturbed(*placed, beat.curves[position], tolerance)) ++disturbed;
    }
  }
  return disturbed;
}

StLevels MeasureStartStLevels(const AveragedBeat& beat) {
  StLevels levels{};
  for (int position = 1; position <= LeadCount; ++position) {
    if (beat.cycle_counts[position] > 0) {
      levels[position] = static_cast<float>(LevelNearestToBaseline(beat.curves[position])) * 0.1F;
    } else {
      levels[position] = EcgResult.Parameters[LeadList[position]][EcgParameter::kSt];
    }
  }
  return levels;
}

void ResampleToRecorderRate(AveragedBeat& beat) {
  if (Recorder250Hz != 0) return;
  for (auto& curve : beat.curves) curve = ResampledTo200Hz(curve, beat.length);
  StPointOffset = RoundHalfEven(static_cast<float>(StPointOffset) * RateFactorLow);
}

}  // namespace ecg::start_pass
