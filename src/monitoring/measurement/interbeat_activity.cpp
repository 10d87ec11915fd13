// Measures the noise around a complex: all falls of the signal in the intervals next to it, less those of T and P.

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "base/rounding.h"
#include "base/saturation.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/level_drop.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

bool IsPresent(int complex) {
  return IsPosition(ComplexWindow[complex].Onset) && IsPosition(ComplexWindow[complex].QrsEnd);
}

/// The stretch behind the QRS of a complex.
struct Interval {
  int begin;
  /// Where T should be over and the next P wave begin.
  int t_end;
  int p_start;
  int end;
};

/// T lasts longer behind a QRS that didn't take the normal way.
int ExpectedTEnd(int complex, int lead) {
  const QrsComplex& owner = ComplexWindow[complex];
  const bool is_classified = complex > kCurrentComplex;
  const bool ventricular =
      owner.LeadCodes[lead] == kSwingLead || (is_classified && HasClass(BeatOfComplex(complex), kVentricularGroup));
  const int t_end = std::max<int>(owner.Onset + CurrentQt + (ventricular ? 20 : 0), owner.WavePoints[lead][kTEndPoint]);
  return PacemakerFlag != 0 && PacingChamber != kAtrialPacing ? t_end + Dur100 : t_end;
}

Interval IntervalBehind(int complex, int lead) {
  const QrsComplex& owner = ComplexWindow[complex];
  // Where the signal is gone, the step from 0 to what is left of it would count as noise.
  const int begin = std::max<int>({owner.QrsEnd, owner.WavePoints[lead][kQrsEndPoint], kFirstKeptPosition});
  if (complex == kNewComplex) {
    const int end = owner.Onset + RoundedHalf(CurrentQt);
    return {begin, end, end, end};
  }
  const int next_onset = ComplexWindow[complex - 1].Onset;
  return {begin, ExpectedTEnd(complex, lead), next_onset - CurrentPReference().RefPQ, next_onset};
}

struct Deflection {
  int amplitude = 0;
  int middle = 0;
};

/// The deflections within some range of the complex.
struct Tally {
  int sum = 0;
  int largest = 0;

  void Add(int amplitude) {
    sum += amplitude;
    largest = std::max(largest, amplitude);
  }
  void EnterInto(Integer& total, SmallInt& maximum) const {
    total += sum;
    maximum = std::max<int>(maximum, largest);
  }
};

/// Enters the falls of one lead in the interval behind complex `owner` into the noise of complex `measured`.
class IntervalScan {
 public:
  /// `marks` is only lent as room to work in.
  IntervalScan(int measured, int owner, int lead, std::string& marks)
      : measured_(measured),
        owner_(owner),
        lead_(lead),
        complex_(ComplexWindow[measured]),
        signal_(lead),
        interval_(IntervalBehind(owner, lead)),
        marks_(marks) {}

  void Run() {
    MarkDrops();
    for (int x = NextMarked(interval_.begin); x < interval_.end - 2;) {
      const std::optional<Fall> fall = FallAt(x);
      if (fall) Enter(NoiseOf(*fall));
      x = NextMarked(fall ? fall->bottom + 2 : x + 1);
    }
    if (PacemakerFlag == 0 && p_wave_.amplitude > 0) EnterExcessOfP();

    largest_noise_.amplitude = std::min(largest_noise_.amplitude, 500);
    if (PrecedesComplex()) RankInterbeatDeflection(measured_, lead_, largest_noise_.amplitude);
    RaiseMaxima(largest_noise_);
    StoreTallies();
  }

 private:
  /// In a signal that climbs in zigzags the top can lie behind the bottom.
  struct Fall {
    int top;
    int bottom;
  };

  // ---- Finding the falls

  static constexpr int kDrop = 5;

  /// Marks the few positions that can have a LowerSample, all in one sweep without a branch.
  void MarkDrops() {
    // The sweep is fastest over a multiple of 16 samples. Run heeds no mark beyond the interval.
    constexpr int kSweptAtOnce = 16;
    const int length = std::max(0, interval_.end - 2 - interval_.begin);
    const int count = (length + kSweptAtOnce - 1) / kSweptAtOnce * kSweptAtOnce;
    const int last = interval_.begin + count - 1;
    const SignalStretch levels = signal_.Stretch(interval_.begin, last + 3);
    const SignalStretch later = signal_.Stretch(interval_.begin + Dur25, last + Dur25);
    marks_.resize(count);
    const std::span<char> marks(marks_);
    for (int i = 0; i < count; ++i) {
      marks[i] = (DropWithinThree(levels, i) > kDrop) | (LevelDrop(levels[i], later[i]) > 2 * kDrop);
    }
  }

  /// The first marked position from x on; the end of the interval when there is none.
  int NextMarked(int x) const {
    const std::size_t place = std::string_view(marks_).find(char{true}, x - interval_.begin);
    return place == std::string_view::npos ? interval_.end : interval_.begin + static_cast<int>(place);
  }

  /// A sample shortly behind x that lies clearly lower; kNoPosition = none.
  int LowerSample(int x) const {
    for (int next = x + 1; next <= x + 3; ++next) {
      if (signal_[next] < signal_[x] - kDrop) return next;
    }
    return x < interval_.end - 4 && signal_[x + Dur25] < signal_[x] - 2 * kDrop ? x + Dur25 : kNoPosition;
  }

  /// Follows a fall to its end, across ripples and short plateaus.
  int BottomFrom(int x) const {
    while (true) {
      while (x < interval_.end - 1 && std::min(signal_[x + 1], signal_[x + 2] + 1) < signal_[x]) ++x;
      const int level = signal_[x];
      // The second limit is one unit per sample.
      if (x < interval_.end - Dur20 && (signal_[x + 3] < level - 2 || signal_[x + Dur25] < level - Dur25)) {
        x += 3;
      } else if (x < interval_.end - Dur50 && signal_[x + Dur25] <= level + 8 && signal_[x + Dur50] < level - 8) {
        x += Dur50;
      } else {
        return x;
      }
    }
  }

  std::optional<Fall> FallAt(int x) const {
    const int lower = LowerSample(x);
    if (!IsPosition(lower)) return std::nullopt;
    Fall fall{x, BottomFrom(lower)};
    while (std::max(signal_[fall.top + 1], signal_[fall.top + 2]) > signal_[fall.top]) ++fall.top;
    // What goes on long after T has ended is a fall of its own.
    if (fall.top < interval_.t_end - Dur20) fall.bottom = std::min(fall.bottom, interval_.t_end + Dur100);
    return fall;
  }

  // ---- Telling noise from T and P

  /// A large fall that begins well behind the QRS and lacks the place and the length of a T wave's flank.
  bool IsTooLargeForT(const Fall& fall, int amplitude) const {
    if (amplitude < 230) return false;
    const QrsComplex& owner = ComplexWindow[owner_];
    const int delay = fall.top - owner.QrsEnd;
    const int length = fall.bottom - fall.top;
    const bool clear_of_qrs = delay >= Dur80 && fall.top - owner.WavePoints[lead_][kQrsEndPoint] >= Dur50;
    const bool shaped_like_t = delay > Dur100 && delay < Dur200 && length > Dur100 && length < Dur250;
    return clear_of_qrs && (amplitude >= 500 || !shaped_like_t);
  }

  /// The largest fall at the place of T is T, so every fall there counts as much as the second largest.
  Deflection NoiseOnT(const Fall& fall, const Deflection& deflection) {
    if (deflection.amplitude >= t_wave_.amplitude) {
      largest_noise_ = t_wave_;
      t_wave_ = deflection;
    } else {
      KeepWhenLargest(deflection);
    }
    return IsTooLargeForT(fall, deflection.amplitude) ? deflection : largest_noise_;
  }

  /// The largest fall at the place of P is held back as P, until a larger one comes.
  Deflection NoiseOnP(Deflection deflection) {
    if (deflection.amplitude >= p_wave_.amplitude) std::swap(deflection, p_wave_);
    return deflection;
  }

  Deflection NoiseOf(const Fall& fall) {
    constexpr int kRipple = 4;
    const int depth = std::min(signal_[fall.top] - signal_[fall.bottom], 1000);
    const Deflection deflection{(depth > kRipple ? depth : 0) - kRipple, RoundedHalf(fall.top + fall.bottom)};
    if (deflection.middle < interval_.t_end + Dur25) return NoiseOnT(fall, deflection);

    const bool may_be_stimulus = PacemakerFlag != 0 && interval_.end - deflection.middle < Dur200;
    if (deflection.middle > interval_.p_start - Dur20 || may_be_stimulus) return NoiseOnP(deflection);
    KeepWhenLargest(deflection);
    return deflection;
  }

  void KeepWhenLargest(const Deflection& deflection) {
    if (deflection.amplitude > largest_noise_.amplitude) largest_noise_ = deflection;
  }

  /// What the P wave has more than the known ones, and than a drifting baseline explains, is noise.
  void EnterExcessOfP() {
    int usual = 20;
    for (const PReference& type : PReferenceTable) usual = std::max<int>(usual, type.RefSwing[lead_]);
    int excess = p_wave_.amplitude - usual;
    // The slopes of the beat itself are measured later: both of these are normally those behind the previous beat.
    if (measured_ == kCurrentComplex && CurrentComplex().TpSlope[lead_] > 0.2) {
      excess -= RoundHalfEven(static_cast<double>(PreviousComplex().TpSlope[lead_]) * TrackedQt);
    }
    const Deflection noise{excess > 5 ? Saturated16(excess) : 0, p_wave_.middle};
    KeepWhenLargest(noise);
    Enter(noise);
  }

  // ---- Sums and maxima

  bool PrecedesComplex() const { return owner_ == measured_ + 1; }
  bool IsNear(int position) const {
    return (owner_ > measured_ ? complex_.Onset - position : position - complex_.QrsEnd) < Dur300;
  }
  bool IsInMidRange(int position) const { return std::abs(complex_.Onset - position) < Dur600; }

  void Enter(const Deflection& noise) {
    near_.Add(IsNear(noise.middle) ? noise.amplitude : 0);
    mid_.Add(IsInMidRange(noise.middle) ? noise.amplitude : 0);
    wide_.Add(noise.amplitude);
  }

  void RaiseMaxima(const Deflection& noise) {
    const auto raise = [&](Tally& tally) { tally.largest = std::max(tally.largest, noise.amplitude); };
    if (IsNear(noise.middle)) raise(near_);
    if (IsInMidRange(noise.middle)) raise(mid_);
    raise(wide_);
  }

  void StoreTallies() const {
    if (PrecedesComplex()) complex_.ComplexPrecedingNoise[lead_] += wide_.sum;
    near_.EnterInto(complex_.ComplexNoiseSumNear[lead_], complex_.ComplexNoiseMaxNear[lead_]);
    mid_.EnterInto(complex_.ComplexNoiseSumMid[lead_], complex_.ComplexNoiseMaxMid[lead_]);
    wide_.EnterInto(complex_.ComplexNoiseSumWide[lead_], complex_.ComplexNoiseMaxWide[lead_]);
  }

  const int measured_;
  const int owner_;
  const int lead_;
  QrsComplex& complex_;
  const WindowLead signal_;
  const Interval interval_;

  /// One for each position from the beginning of the interval on. A string, because that is searched fastest.
  std::string& marks_;

  Deflection t_wave_;
  Deflection p_wave_;
  Deflection largest_noise_;
  Tally near_;
  Tally mid_;
  Tally wide_;
};

// The intervals that are examined reach to the first complexes that lie 850 ms away. Around the newest one there are
// only its own two.

int OldestOwner(int complex) {
  int owner = complex + 1;
  if (complex == kNewComplex) return owner;
  const int onset = ComplexWindow[complex].Onset;
  while (owner < kSecondPreviousComplex && IsPresent(owner + 1) && onset - ComplexWindow[owner].Onset < Dur850) ++owner;
  return owner;
}

int NewestOwner(int complex) {
  const int onset = ComplexWindow[complex].Onset;
  int owner = complex;
  while (owner > kNewComplex && IsPresent(owner - 1) && ComplexWindow[owner - 1].QrsEnd - onset < Dur850) --owner;
  return owner;
}

void ClearNoise(QrsComplex& complex, int lead) {
  for (auto* values :
       {&complex.ComplexNoiseSumNear, &complex.ComplexNoiseSumMid, &complex.ComplexNoiseSumWide,
        &complex.ComplexLargestDeflection, &complex.ComplexSecondDeflection, &complex.ComplexPrecedingNoise}) {
    (*values)[lead] = 0;
  }
  for (auto* maxima : {&complex.ComplexNoiseMaxNear, &complex.ComplexNoiseMaxMid, &complex.ComplexNoiseMaxWide}) {
    (*maxima)[lead] = 0;
  }
}

/// Fine tremor has many falls, but doesn't hide the waves: no sum exceeds three times its largest one.
void CapSums(QrsComplex& complex, int lead) {
  const auto cap = [](Integer& sum, int largest) { sum = std::min<int>(sum, 3 * largest); };
  cap(complex.ComplexNoiseSumNear[lead], complex.ComplexNoiseMaxNear[lead]);
  cap(complex.ComplexNoiseSumMid[lead], complex.ComplexNoiseMaxMid[lead]);
  cap(complex.ComplexNoiseSumWide[lead], complex.ComplexNoiseMaxWide[lead]);
  cap(complex.ComplexPrecedingNoise[lead], complex.ComplexLargestDeflection[lead]);
}

}  // namespace

void MeasureInterbeatActivity(int complex) {
  if (!IsPresent(complex + 1)) return;

  const int oldest = OldestOwner(complex);
  const int newest = NewestOwner(complex);
  std::string marks;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    ClearNoise(ComplexWindow[complex], lead);
    for (int owner = oldest; owner >= newest; --owner) IntervalScan(complex, owner, lead, marks).Run();
    CapSums(ComplexWindow[complex], lead);
  }
  SummarizeComplexNoise(complex);
}

}  // namespace ecg
