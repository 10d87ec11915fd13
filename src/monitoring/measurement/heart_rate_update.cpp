#include "monitoring/measurement/heart_rate_update.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <string>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "recording/beat_tables.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

void ReportRateChange() {
  constexpr int kMarkedChange = 15;  // per cent
  const int change = RoundHalfEven((HeartRate - HeartRateReference) * 100.0 / HeartRateReference);

  std::string phrase;
  if (HeartRate > TachycardiaLimit && change >= kMarkedChange) {
    phrase = " - увеличение ЧСС при тахикардиии на ";
  } else if (HeartRate < BradycardiaLimit && change <= -kMarkedChange) {
    phrase = " - уменьшение ЧСС при брадиикардиии на ";
  } else {
    return;
  }
  if (AddConclusionPhrase(phrase + std::to_string(std::abs(change)) + "%")) HeartRateReference = HeartRate;
}

/// The heart rate is that of the last 5 seconds. The first beat has no interval before it.
void UpdateHeartRate() {
  int sum = 0;
  int count = 0;
  for (int beat = CurrentBeat; beat > 1 && BeatOnset[CurrentBeat] - BeatOnset[beat] <= Dur5000; --beat) {
    if (BeatClasses[beat] == kArtefactBeat) continue;
    sum += BeatRR[beat];
    ++count;
  }
  if (count < 2 || sum <= 0) return;

  const int minute = 2 * PortionLength;  // PortionLength2 can be a minute at 200 Hz
  HeartRate = RoundHalfEven(static_cast<double>(count) * minute / sum);
  ReportRateChange();
}

/// Two corresponding positions in the beat under analysis and in the next one, between which the baseline runs
/// straight.
struct Baseline {
  int begin;
  int end;
};

Baseline FindBaseline() {
  constexpr int kLongPq = 24;
  // With a long PQ the signal is flat before P, otherwise right before the QRS.
  const int offset = -WaveOffsets[kPStart] >= kLongPq ? WaveOffsets[kPStart] - 1 : -2;
  return {ComplexWindow[2].Onset + offset, ComplexWindow[1].Onset + offset};
}

/// Puts the beat under analysis into the next slot of the ring. Result: whether its signal could be taken.
bool StoreComplex() {
  AqRingSlot = AqRingSlot % AqRing.kLast + 1;
  LevelledComplex& complex = AqRing[AqRingSlot];
  complex = {};

  const Baseline baseline = FindBaseline();
  const int first = ComplexWindow[2].Onset + WaveOffsets[kPStart];
  if (baseline.begin >= baseline.end || std::min(baseline.begin, first) < kFirstWindowPosition) return false;

  for (int lead = 1; lead <= LeadCount; ++lead) {
    const WindowSignal& signal = PortionSignalWindow[lead];
    const int level = signal[baseline.end];
    const float slope = static_cast<float>(level - signal[baseline.begin]) / (baseline.end - baseline.begin);
    for (int i = 1; i <= AverageQrsPoints; ++i) {
      const int position = first + i - 1;
      complex.Signal[lead][i] = signal[position] - level - RoundHalfEven(slope * (position - baseline.end));
    }
  }
  complex.Valid = 1;
  return true;
}

/// Tells whether two complexes have the same ST segment, up to the point where ST is measured.
bool HaveSameSt(const ComplexCurve<Integer>& a, const ComplexCurve<Integer>& b) {
  const int qrs_end = WaveOffsets[kQrsDuration] - WaveOffsets[kPStart];
  const int last = std::min(qrs_end + StPointOffset, kMaxAverageQrsLength);
  for (int i = qrs_end + 4; i <= last; ++i) {
    if (std::abs(a[i] - b[i]) > MonitoringResult.AverageQrsStTolerance) return false;
  }
  return true;
}

/// A moving mean over four samples; the first two and the last one stay.
void Smooth(ComplexCurve<Integer>& curve) {
  const ComplexCurve<Integer> raw = curve;
  for (int i = 3; i < AverageQrsPoints; ++i) {
    curve[i] = RoundHalfEven(0.25 * (raw[i - 2] + raw[i - 1] + raw[i] + raw[i + 1]));
  }
}

/// Renews the averaged complex of a lead when enough of the latest complexes look like the newest one.
void AverageLead(int lead) {
  const ComplexCurve<Integer>& newest = AqRing[AqRingSlot].Signal[lead];
  ComplexCurve<int> sum{};
  int count = 0;
  for (const LevelledComplex& complex : AqRing) {
    if (complex.Valid == 0 || !HaveSameSt(newest, complex.Signal[lead])) continue;
    const auto samples = complex.Signal[lead].Slice(1, AverageQrsLength);
    std::transform(samples.begin(), samples.end(), sum.begin(), sum.begin(), std::plus<int>());
    ++count;
  }
  if (count < MonitoringResult.AverageQrsMinAgree) return;

  for (int i = 1; i <= AverageQrsLength; ++i) {
    AverageQrs[lead][i] = RoundedMean(sum[i], count);
  }
  Smooth(AverageQrs[lead]);
}

/// Number of events of a kind from an absolute position on.
int CountEventsSince(int position, const EventList& events, int event_count) {
  int count = 0;
  for (int i = std::min(event_count, EventList::kLast); i > 0 && events[i] >= position; --i) ++count;
  return count;
}

void ReportFrequentExtrasystoles() {
  constexpr int kBeats = 30;
  constexpr int kFrequent = 4;
  const int since = BeatOnset[std::max(CurrentBeat - kBeats, 1)];
  const int count = CountEventsSince(since, EventPositions.ventricular, EventCounts.ventricular) +
                    CountEventsSince(since, EventPositions.class5, EventCounts.class5) +
                    CountEventsSince(since, EventPositions.supraventricular, EventCounts.supraventricular);
  if (count >= kFrequent) AddConclusionPhrase(" - экстрасистолия " + std::to_string(count) + ":30");
}

/// Beats whose QRS is that of the rhythm, early or not.
bool HasRegularQrs(int beat_class) {
  return beat_class == kNormalBeat || beat_class == kSupraventricularBeat || beat_class == kLateBeat ||
         beat_class == kPauseBeat || beat_class == kSupraventricularVariantBeat;
}

bool IsExtrasystole(int beat_class) {
  return beat_class == kVentricularBeat || beat_class == kSupraventricularBeat || beat_class == kAberrantBeat;
}

}  // namespace

void UpdateRateAndAverageQrs() {
  UpdateHeartRate();

  const int beat_class = BeatClasses[CurrentBeat];
  if (HasRegularQrs(beat_class)) {
    if (!StoreComplex()) return;
    for (int lead = 1; lead <= LeadCount; ++lead) AverageLead(lead);
  }
  if (IsExtrasystole(beat_class)) ReportFrequentExtrasystoles();
}

}  // namespace ecg
