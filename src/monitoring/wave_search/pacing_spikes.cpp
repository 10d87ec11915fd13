// The walks take the phases of a pacing stimulus for Q, R and S. They differ by being over within a few samples, long
// before the complex ends.

#include "base/rounding.h"
#include "monitoring/wave_search/final_tests.h"

namespace ecg::wave_search {
namespace {

/// Per 5 ms; no spike is slower.
constexpr float kSpikeSlope = 4.0F;

class SpikeSearch {
 public:
  explicit SpikeSearch(WaveSearchState& qrs) : qrs_(qrs), too_wide_(qrs.RightPos - qrs.Onset > 20 ? 9 : 7) {}

  void Run() {
    if (IsPosition(qrs_.Q)) TakeSpikeAtQ();
    const int base = qrs_.Q > qrs_.Onset ? qrs_.Q : qrs_.Onset;
    TakeSpikeAtR(base);
    TakeSpikeAtS(base);
  }

 private:
  void TakeSpikeAtQ() {
    const int end = EndOfReturn(qrs_.Q, qrs_.R);
    const float slope = SlopePer5Ms(qrs_.Rise(qrs_.Q, end), end - qrs_.Onset);
    const bool is_marked =
        qrs_.QDepth > 40 || (qrs_.QDepth > 7 && (qrs_.Height(qrs_.R) < qrs_.QDepth || slope > 15.0F));
    if (end - qrs_.Onset >= too_wide_ || !IsInFirstThird(end) || slope <= kSpikeSlope || !is_marked) return;
    Record(qrs_.QDepth, qrs_.Onset, end);
    qrs_.Q = kNoPosition;
    qrs_.QDepth = 0;
  }

  void TakeSpikeAtR(int base) {
    const int height = qrs_.RHeight;
    const int rest = qrs_.RightPos - qrs_.R;
    if (qrs_.R <= qrs_.Onset || 3 * (qrs_.R - base) >= rest || height <= 7) return;
    const int end = EndOfDescent();
    const float slope = SlopePer5Ms(height, end - base);
    // The lower it is, the steeper it has to be.
    const float least_slope = height > 40 ? kSpikeSlope : height > 25 ? 7.0F : height > 20 ? 10.0F : 15.0F;
    const bool is_narrow = end - base < too_wide_ && IsInFirstThird(end) && slope > least_slope;
    if (!is_narrow && !(4 * (qrs_.R - base) < rest && HasSharpTip(base, end))) return;
    Record(height, base, end);
    qrs_.R = end;
    qrs_.Q = kNoPosition;
  }

  void TakeSpikeAtS(int base) {
    const bool is_early = qrs_.RightPos - qrs_.S > 1.8 * (qrs_.S - qrs_.Onset);
    if (qrs_.SecondR <= qrs_.R || qrs_.S <= qrs_.R || !is_early || qrs_.SDepth <= 7) return;
    const int end = EndOfReturn(qrs_.S, qrs_.SecondR);
    if (end - qrs_.Onset >= too_wide_ || SlopePer5Ms(qrs_.SDepth, end - base) <= kSpikeSlope) return;
    Record(qrs_.SDepth, qrs_.S, end);
    qrs_.DropFirstPair();
    qrs_.Q = kNoPosition;
  }

  /// Of the steep way from a trough back to the onset level.
  int EndOfReturn(int trough, int next_peak) const {
    int end = trough + 1;
    while (end < next_peak && qrs_.Height(end) < 0 && (qrs_.Rise(end, end + 1) > 1 || qrs_.Rise(end, end + 2) > 3)) {
      ++end;
    }
    return end;
  }

  /// Of the steep way from R back to the onset level. In the lowest quarter it goes on only at full speed.
  int EndOfDescent() const {
    int end = qrs_.R + 1;
    for (; end + 1 < qrs_.S && qrs_.Height(end) > 0; ++end) {
      const SignalAround at = qrs_.Around(end);
      const bool is_high = 4 * qrs_.Fall(qrs_.R, end) < 3 * qrs_.RHeight;
      if (!(is_high ? at[1] < -1 || at[2] < -3 : at[1] < -3)) break;
    }
    return end;
  }

  /// A spike on top of a broader wave.
  bool HasSharpTip(int base, int end) const {
    const int left = qrs_.R - (qrs_.R - base > 1 ? 2 : 1);
    const int right = qrs_.R + (end - qrs_.R > 1 ? 2 : 1);
    const int tip = qrs_.signal[qrs_.R] - RoundHalfEven(0.5 * (qrs_.signal[left] + qrs_.signal[right]));
    return tip > 25 && SlopePer5Ms(tip, right - left) > 7.0F;
  }

  bool IsInFirstThird(int position) const { return 2 * (position - qrs_.Onset) < qrs_.RightPos - position; }

  void Record(int amplitude, int begin, int end) {
    WaveSearchResult.SpikeAmplitudes[++count_] = amplitude;
    WaveSearchResult.StimulusPosition = begin;
    WaveSearchResult.StimulusEnd = end;
  }

  WaveSearchState& qrs_;
  /// In samples.
  const int too_wide_;
  int count_ = 0;
};

/// The main downstroke may have been that of a spike.
void ChooseMainWaveAgain(WaveSearchState& qrs) {
  const bool has_second_pair = IsPosition(qrs.SecondR) && IsPosition(qrs.SecondS);
  if (qrs.Top != qrs.R && qrs.Top != qrs.SecondR) {
    qrs.Top = has_second_pair && qrs.Fall(qrs.SecondR, qrs.SecondS) > qrs.Fall(qrs.R, qrs.S) ? qrs.SecondR : qrs.R;
  }
  if ((qrs.Bottom == qrs.S || qrs.Bottom == qrs.SecondS) && qrs.Bottom >= qrs.Top) return;
  const bool is_second_deeper = IsPosition(qrs.SecondS) && qrs.Fall(qrs.S, qrs.SecondS) > 0;
  qrs.Bottom = qrs.Top == qrs.SecondR || is_second_deeper ? qrs.SecondS : qrs.S;
}

}  // namespace

void FindPacingSpikes(WaveSearchState& qrs) {
  WaveSearchResult.SpikeAmplitudes.Fill(0);
  WaveSearchResult.StimulusPosition = kNoPosition;
  WaveSearchResult.StimulusEnd = kNoPosition;
  SpikeSearch(qrs).Run();
  ChooseMainWaveAgain(qrs);
}

}  // namespace ecg::wave_search
