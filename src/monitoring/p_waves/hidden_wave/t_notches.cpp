// Walks from the peak of the previous T wave down both of its flanks. An atrial wave shows as a notch in a flank, and
// is then either the peak itself or the hump beyond the notch, up to the next valley.

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/hidden_wave/hidden_wave_search.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window_samples.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::hidden_wave {
namespace {

// The directions of the walks, as the step from one sample to the next.
constexpr int kLater = 1;
constexpr int kEarlier = -1;

// The kinds of turning points, as the sign of their curvature.
constexpr int kTrough = 1;
constexpr int kCrest = -1;

/// Both flanks of a peak together, in signal units per sample: what is steeper is no atrial wave.
constexpr float kSharpestPeak = 11;

/// Tells whether a walk in this direction is still before `limit`.
bool IsBefore(int x, int limit, int direction) { return direction * (limit - x) > 0; }

float PerSample(int change, int samples) { return static_cast<float>(change) / static_cast<float>(samples); }

class NotchSearch {
 public:
  NotchSearch(int lead, int start, int end, LeadCandidates& found)
      : lead_(lead),
        signal_(lead),
        points_(PreviousComplex().WavePoints[lead]),
        start_(start),
        end_(end),
        extended_end_(ExtendedEnd()),
        peak_(PeakOfT()),
        found_(found) {}

  void WalkLaterFlank() {
    for (int x = peak_ + Dur20;;) {
      const int found_notch = FindNotch(x, end_, kLater);
      if (!IsPosition(found_notch)) return;
      const int notch = Refine(found_notch, kTrough, kLater, end_);
      const int found_hump = FindLaterHump(notch);
      if (!IsPosition(found_hump)) {
        x = notch + Dur80;
        continue;
      }
      JudgePeakBefore(notch, found_hump);

      const int hump = Refine(found_hump, kCrest, kLater, extended_end_);
      int valley = FindValley(hump, extended_end_ + Dur30, kLater);
      if (!IsPosition(valley)) {
        valley = extended_end_ + Dur20;
        if (valley - hump > Dur80) return;
      }
      if (HasAtrialWidth(notch, hump, valley, Dur150) && !LaterBumpIsT(notch, hump, valley)) {
        x = TakeLaterBump(notch, hump, valley);
      } else {
        x = valley - hump < Dur20 ? valley + Dur20 : valley;
      }
    }
  }

  void WalkEarlierFlank() {
    for (int x = peak_ - Dur20;;) {
      const int found_notch = FindNotch(x, start_, kEarlier);
      // The trough of a negative phase is no notch.
      if (!IsPosition(found_notch) || HasTPhaseWithin(found_notch - 3, found_notch + 3)) return;
      const int notch = Refine(found_notch, kTrough, kEarlier, start_);
      const int found_hump = FindEarlierHump(notch);
      JudgePeakBehind(notch, found_hump, FallFromPeak(found_notch));
      if (!IsPosition(found_hump)) {
        x = notch - Dur50;
        continue;
      }

      const int hump = Refine(found_hump, kCrest, kEarlier, start_);
      int valley = FindValley(hump, start_, kEarlier);
      if (!IsPosition(valley)) {
        valley = start_;
        if (hump - valley > Dur80) return;
      }
      if (HasAtrialWidth(valley, hump, notch, Dur125) && !HasTPhaseWithin(hump - Dur20, notch - Dur20)) {
        Add({valley, hump, notch, std::abs(HeightOverChord(valley, hump, notch))});
        x = valley;
      } else {
        x = hump - valley < Dur20 ? valley - Dur20 : valley;
      }
    }
  }

 private:
  // ---- Where the walks go

  /// A wave that begins on T may reach beyond its end.
  int ExtendedEnd() const {
    const int pq = CurrentPReference().RefPQ;
    const int extension = pq < Dur60 ? int{Dur30} : RoundHalfEven(0.6 * pq);
    return std::min(end_ + extension, CurrentComplex().Onset - Dur30);
  }

  /// The last phase that stands above the end of T. An inverted T is walked from its start.
  int PeakOfT() const {
    for (const int phase : TPhasesLastFirst()) {
      if (IsPosition(phase) && signal_[phase] > signal_[end_]) return std::min(phase, end_);
    }
    return start_;
  }

  std::array<int, 2> TPhasesLastFirst() const { return {points_[kSecondTPoint], points_[kFirstTPoint]}; }

  bool HasTPhaseWithin(int first, int last) const {
    return std::ranges::any_of(TPhasesLastFirst(), [&](int phase) { return phase >= first && phase <= last; });
  }

  // ---- Turning points; kNoPosition = there is none

  float FallFromPeak(int x) const { return PerSample(signal_[peak_] - signal_[x], std::abs(x - peak_)); }

  /// Where the flank stops falling; or, on a steep one close to the peak, where it gets clearly flatter.
  int FindNotch(int x, int limit, int direction) const {
    for (; IsBefore(x, limit, direction); x += direction) {
      const int fall_ahead = signal_[x] - signal_[x + direction * Dur20];
      const int curvature = signal_.Curvature(x);
      const float fall = FallFromPeak(x);
      const bool stops = fall_ahead <= 1 && curvature > 3 && signal_[peak_] - signal_[x] >= 5;
      const bool flattens = fall_ahead <= 10 && curvature >= 6 && static_cast<float>(curvature) > 1.5F * fall;
      if (stops || (flattens && fall > 3 && std::abs(x - peak_) <= Dur40)) return x;
    }
    return kNoPosition;
  }

  int FindLaterHump(int notch) const {
    for (int x = notch + 1; x < std::min(extended_end_, notch + Dur80); ++x) {
      const int fall_ahead = signal_[x] - signal_[x + Dur20];
      const bool falls = fall_ahead > 3 || signal_[x] - signal_[x + Dur40] > 6;
      if (signal_.Curvature(x) <= -6 && falls && fall_ahead > signal_[notch] - signal_[x]) {
        return x - notch > Dur15 ? x : kNoPosition;
      }
    }
    return kNoPosition;
  }

  int FindEarlierHump(int notch) const {
    for (int x = notch - 1; x > std::max(start_, notch - Dur80); --x) {
      const int fall_ahead = signal_[x] - signal_[x - Dur20];
      if (signal_.Curvature(x) < -4 && fall_ahead > 4 && fall_ahead > signal_[notch] - signal_[x]) {
        return notch - x > Dur20 ? x : kNoPosition;
      }
    }
    return kNoPosition;
  }

  /// Up to `last` itself.
  int FindValley(int hump, int last, int direction) const {
    const int limit = last + direction;
    for (int x = hump + direction; IsBefore(x, limit, direction); x += direction) {
      if (signal_.Curvature(x) < 3 || signal_[x] - signal_[x + direction * Dur20] > 3) continue;
      if (!TurnsBack(x, kTrough, direction)) return SharpestFrom(x, kTrough, direction, limit);
      return ExtremeFrom(x, std::min<int>(Dur20, std::abs(last - x)), kTrough, direction);
    }
    return kNoPosition;
  }

  /// Moves a turning point to the extreme sample ahead; a mere shoulder to its sharpest bend before `limit`.
  int Refine(int x, int kind, int direction, int limit) const {
    if (TurnsBack(x, kind, direction)) return ExtremeFrom(x, Dur20, kind, direction);
    return SharpestFrom(x, kind, direction, limit);
  }

  bool TurnsBack(int x, int kind, int direction) const {
    const int ahead = kind * signal_[x + direction * Dur20];
    return ahead > kind * signal_[x] || ahead > kind * signal_[x + direction];
  }

  int ExtremeFrom(int x, int samples, int kind, int direction) const {
    int extreme = x;
    for (int step = 1; step < samples; ++step) {
      if (kind * signal_[x + direction * step] < kind * signal_[extreme]) extreme = x + direction * step;
    }
    return extreme;
  }

  int SharpestFrom(int x, int kind, int direction, int limit) const {
    while (IsBefore(x + direction, limit, direction) &&
           kind * signal_.Curvature(x + direction) >= kind * signal_.Curvature(x)) {
      x += direction;
    }
    return x;
  }

  // ---- The peak as the atrial wave: it reaches as far to its other side as to the notch

  bool IsCloseToPeak(int notch) const { return std::abs(notch - peak_) > 3 && std::abs(notch - peak_) <= Dur40; }

  void JudgePeakBefore(int notch, int hump) {
    if (!IsCloseToPeak(notch)) return;
    if (signal_.Curvature(notch) > 6) {
      TakePeakOverChord(notch - peak_);
    } else if (notch - peak_ < hump - notch && signal_[peak_] > signal_[hump]) {
      TakePeakOverNotch(notch);
    }
  }

  /// A sharp notch in a steep flank needs no hump.
  void JudgePeakBehind(int notch, int hump, float flank_slope) {
    const int reach = peak_ - notch;
    if (!IsCloseToPeak(notch) || peak_ + reach >= CurrentComplex().Onset - Dur20) return;
    const int curvature = signal_.Curvature(notch);
    const bool clear_of_qrs = notch - PreviousComplex().QrsEnd > Dur100;
    if ((curvature > 6 && IsPosition(hump)) || (curvature > 15 && flank_slope > 4)) {
      TakePeakOverChord(reach);
    } else if (IsPosition(hump) && clear_of_qrs && reach < notch - hump && signal_[peak_] > signal_[hump]) {
      TakePeakOverNotch(notch);
    }
  }

  void TakePeakOverChord(int reach) {
    const int flanks = 2 * signal_[peak_] - signal_[peak_ - reach] - signal_[peak_ + reach];
    TakePeak(reach, HeightOverChord(peak_ - reach, peak_, peak_ + reach), PerSample(flanks, 2 * reach));
  }

  void TakePeakOverNotch(int notch) {
    const float to_notch = FallFromPeak(notch);
    const float to_other_side = FallFromPeak(2 * peak_ - notch);
    if (to_notch <= 2 || to_other_side <= 2) return;
    TakePeak(std::abs(notch - peak_), signal_[peak_] - signal_[notch], to_notch + to_other_side);
  }

  void TakePeak(int reach, int amplitude, float sharpness) {
    if (sharpness <= kSharpestPeak) {
      Add({peak_ - reach, peak_, peak_ + reach, amplitude});
    } else {
      found_.Level = std::max(found_.Level, amplitude);
    }
  }

  // ---- The hump as the atrial wave

  static bool HasAtrialWidth(int start, int crest, int end, int widest) {
    const auto [shorter, longer] = std::minmax({crest - start, end - crest});
    return shorter >= 3 && longer <= Dur100 && end - start >= Dur35 && end - start <= widest;
  }

  /// The bump is a phase of T or holds its end, or it only leads out of or into a negative phase.
  bool LaterBumpIsT(int notch, int hump, int valley) const {
    if (points_[kTEndPoint] > notch + 2 && points_[kTEndPoint] < hump + 2) return true;
    return std::ranges::any_of(TPhasesLastFirst(), [&](int phase) {
      const int height = signal_[phase] - signal_[extended_end_];
      if (height >= 0) return height > 0 && phase > notch + 2 && phase <= hump + 2;
      const bool leads_out = phase >= notch - Dur40 && phase <= notch + Dur30 && valley - notch > Dur100;
      const bool leads_into = phase > hump && phase <= valley + Dur30 && valley - hump >= Dur70;
      return leads_out || leads_into;
    });
  }

  /// A bump behind T could be the U wave that the main form always has, and that is small against T.
  bool CouldBeUWave(int hump, int amplitude) const {
    const FormRecord& form = FormTable[CurrentForm];
    const int usual = form.SetA[lead_][kUElement];
    const LeadElements& next_t = CurrentComplex().SetA[lead_];
    const int t_size = std::max(std::abs(next_t[kFirstTElement]), std::abs(next_t[kSecondTElement]));
    return usual != 0 && amplitude <= 1.5 * usual && hump <= PreviousComplex().TEnd + form.SetC[lead_][kUElement] &&
           t_size >= 2 * amplitude;
  }

  /// Result: where the bump ends.
  int TakeLaterBump(int notch, int hump, int valley) {
    if (hump >= PreviousComplex().TEnd) {
      const int amplitude = HeightOverChord(notch, hump, valley);
      if (!CouldBeUWave(hump, amplitude)) Add({notch, hump, valley, amplitude});
      return valley;
    }
    // On T the longer side runs on into the flank of T.
    const int reach = std::min(hump - notch, valley - hump);
    const int amplitude = HeightOverChord(hump - reach, hump, hump + reach);
    if (amplitude > 3) Add({hump - reach, hump, hump + reach, amplitude});
    return hump + reach;
  }

  int HeightOverChord(int start, int crest, int end) const {
    const float slope = PerSample(signal_[end] - signal_[start], end - start);
    return signal_[crest] - signal_[start] - RoundHalfEven(static_cast<float>(crest - start) * slope);
  }

  void Add(const WaveCandidate& candidate) {
    constexpr std::size_t kMostCandidates = 7;
    if (found_.Candidates.size() < kMostCandidates) found_.Candidates.push_back(candidate);
  }

  const int lead_;
  const WindowLead signal_;
  const WavePointTable& points_;
  const int start_;
  const int end_;
  const int extended_end_;
  const int peak_;
  LeadCandidates& found_;
};

}  // namespace

LeadCandidates FindTWaveNotches(int lead, HiddenWaveCheck purpose) {
  const QrsComplex& previous = PreviousComplex();
  const QrsComplex& current = CurrentComplex();
  if (PreviousBeat < 1 || previous.LeadCodes[lead] < kGoodLead) return {};
  const int noise = BeatLeadActivity[CurrentBeat][lead];
  const int deviation = BeatRepolDeviation[PreviousBeat][lead];
  if (noise >= 30 || (purpose == HiddenWaveCheck::kAtrialOrigin && deviation >= 25)) return {};

  LeadCandidates found{.Candidates = {},
                       .Noise = std::max<int>(noise, current.ComplexPrecedingNoise[lead]),
                       .Level = std::max<int>(deviation, current.ComplexSecondDeflection[lead])};
  const int start = previous.QrsEnd + Dur30;
  const int end = std::min(previous.TEnd + Dur30, current.Onset - Dur30);
  const bool in_reach = start >= kFirstKeptPosition && end <= PortionLength + 1000;
  if (start > end || end - start > 100 || !in_reach) return found;

  NotchSearch search(lead, start, end, found);
  search.WalkLaterFlank();
  search.WalkEarlierFlank();
  return found;
}

}  // namespace ecg::hidden_wave
