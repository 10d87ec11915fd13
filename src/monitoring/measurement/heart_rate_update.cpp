#include "monitoring/measurement/heart_rate_update.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <span>
#include <string>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/sloping_line.h"
#include "recording/beat_tables.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

/// The rate of the ECG at rest, stored with the conduction that it had. In monitoring the other field is 0.
int RateAtRest() { return std::max<int>(MonitoringResult.StartHeartRate, MonitoringResult.StartHeartRateChanged); }

int RateOf(int intervals, int samples) {
  const int minute = 2 * PortionLength;  // PortionLength2 can be a minute at 200 Hz
  return RoundHalfEven(static_cast<double>(intervals) * minute / samples);
}

/// A marked change within the normal rates is no finding. The rate that was told is the reference for further changes
/// the same way. One the other way counts from the rate at rest.
void ReportRateChange(int rate_without_longest) {
  constexpr int kMarkedChange = 15;  // per cent
  const bool is_fast = HeartRate > NormalRateLimit;
  const bool is_slow = rate_without_longest < NormalRateLimit / 2;  // 50 a minute in adults, 77 in a newborn child
  if (!is_fast && !is_slow) return;

  const int rate = is_fast ? int{HeartRate} : rate_without_longest;
  const auto [lower, higher] = std::minmax<int>({HeartRateReference, RateAtRest()});
  const int reference = is_fast ? higher : lower;
  const int difference = is_fast ? rate - reference : reference - rate;
  const int change = RoundHalfEven(difference * 100.0 / reference);
  if (change < kMarkedChange) return;

  const std::string phrase =
      is_fast ? " - увеличение ЧСС при тахикардиии на " : " - уменьшение ЧСС при брадиикардиии на ";
  if (AddConclusionPhrase(phrase + std::to_string(change) + "%")) HeartRateReference = rate;
}

/// The heart rate is that of the last 5 seconds. The first beat has no interval before it.
void UpdateHeartRate() {
  int sum = 0;
  int count = 0;
  int longest = 0;
  for (int beat = CurrentBeat; beat > 1 && BeatOnset[CurrentBeat] - BeatOnset[beat] <= Dur5000; --beat) {
    if (BeatClasses[beat] == kArtefactBeat) continue;
    sum += BeatRR[beat];
    longest = std::max<int>(longest, BeatRR[beat]);
    ++count;
  }
  if (count < 2 || sum <= 0) return;

  HeartRate = RateOf(count, sum);
  // A single long interval is no bradycardia: the heart has paused, a beat was missed, or the leads were off.
  if (sum > longest) ReportRateChange(RateOf(count - 1, sum - longest));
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

  const int points = AverageQrsPoints;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const WindowSignal& signal = PortionSignalWindow[lead];
    const int level = signal[baseline.end];
    const float slope = static_cast<float>(level - signal[baseline.begin]) / (baseline.end - baseline.begin);
    const std::span<Integer> levelled = complex.Signal[lead].Slice(1, points);
    const auto samples = signal.Slice(first, first + points - 1);
    const LineStretch line({.origin = baseline.end, .level = level, .per_sample = slope}, first, first + points - 1);
    for (int i = 0; i < points; ++i) levelled[i] = samples[i] - line[i];
  }
  complex.Valid = 1;
  return true;
}

/// Tells whether two complexes have the same ST segment, up to the point where ST is measured.
bool HaveSameSt(const ComplexCurve<Integer>& a, const ComplexCurve<Integer>& b) {
  const int qrs_end = WaveOffsets[kQrsDuration] - WaveOffsets[kPStart];
  const int last = std::min(qrs_end + StPointOffset, kMaxAverageQrsLength);
  const int tolerance = MonitoringResult.AverageQrsStTolerance;
  return std::ranges::equal(a.Slice(qrs_end + 4, last), b.Slice(qrs_end + 4, last),
                            [tolerance](int of_a, int of_b) { return std::abs(of_a - of_b) <= tolerance; });
}

/// A moving mean over four samples; the first two and the last one stay.
void Smooth(ComplexCurve<Integer>& whole_curve) {
  const ComplexCurve<Integer> copy = whole_curve;
  const auto raw = copy.Slice(1, AverageQrsPoints);
  const std::span<Integer> curve = whole_curve.Slice(1, AverageQrsPoints);
  for (std::size_t i = 2; i + 1 < raw.size(); ++i) {
    curve[i] = RoundedQuarter(raw[i - 2] + raw[i - 1] + raw[i] + raw[i + 1]);
  }
}

/// Renews the averaged complex of a lead when enough of the latest complexes look like the newest one.
void AverageLead(int lead) {
  const ComplexCurve<Integer>& newest = AqRing[AqRingSlot].Signal[lead];
  // Zeros stand in for the complexes that are left out, so that one pass adds up the ring.
  static constexpr ComplexCurve<Integer> kLeftOut{};
  std::array<std::span<const Integer>, AqRing.kSize> curves;
  curves.fill(kLeftOut.Slice(1, AverageQrsLength));
  int count = 0;
  for (const LevelledComplex& complex : AqRing) {
    if (complex.Valid == 0 || !HaveSameSt(newest, complex.Signal[lead])) continue;
    curves[count++] = complex.Signal[lead].Slice(1, AverageQrsLength);
  }
  if (count < MonitoringResult.AverageQrsMinAgree) return;

  // With up to five complexes the product rounds like the quotient: a half and a quarter are exact, and thirds and
  // fifths are never near a tie.
  static_assert(AqRing.kSize <= 5);
  const double share = count > 0 ? 1.0 / count : 0.0;
  const std::span<Integer> average = AverageQrs[lead].Slice(1, AverageQrsLength);
  for (std::size_t i = 0; i < average.size(); ++i) {
    int sum = 0;
    for (const auto& curve : curves) sum += curve[i];
    average[i] = RoundFitting(sum * share);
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
