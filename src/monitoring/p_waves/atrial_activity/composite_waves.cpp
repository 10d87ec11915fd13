#include "monitoring/complex_window.h"
#include "monitoring/p_waves/atrial_activity/listed_waves.h"
#include "monitoring/p_waves/atrial_activity/test_wave.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::atrial {
namespace {

/// The two pieces lie close together, last no longer than a P wave, and come back nearer to the level where they began
/// than the wave alone does. And neither of them has another neighbour that it could belong to as well.
class CompositeSearch {
 public:
  CompositeSearch(const ListedWaves& waves, TestWave& test)
      : lead_(waves.Lead()), wave_(test.wave), waves_(waves), test_(test) {}

  void Run() {
    if (LaterSideIsOpen()) JoinLaterWave();
    const bool has_only_a_stub = test_.merge == MergeCode::kLaterPhase && test_.end - waves_.End(wave_) < Dur25;
    if ((test_.merge == MergeCode::kAlone || has_only_a_stub) && EarlierSideIsOpen()) JoinEarlierWave();
  }

 private:
  // Two waves in either order.
  int Span(int one, int other) const { return waves_.End(std::min(one, other)) - waves_.Onset(std::max(one, other)); }
  int Gap(int one, int other) const { return waves_.Onset(std::min(one, other)) - waves_.End(std::max(one, other)); }
  bool IsCompact(int one, int other) const { return Span(one, other) <= Dur100; }

  bool IsHump(int other) const { return waves_.InSegment(other) && waves_.Polarity(other) == waves_.Polarity(wave_); }
  /// A hump that would make a compact wave with the piece.
  bool HasRival(int piece, int hump) const { return IsHump(hump) && IsCompact(piece, hump); }
  bool Touches(int other) const { return Gap(wave_, other) <= Dur40; }
  bool HasLikeSize(int other) const {
    return 2 * waves_.Size(wave_) > waves_.Size(other) && 2 * waves_.Size(other) > waves_.Size(wave_);
  }
  bool LiesBeforeP(int other) const { return other > MainWaveFirst[lead_] && other > MainWaveLast[lead_]; }

  /// How far the level at the end of the wave is from that at its onset: alone, and joined with another.
  int OwnStep() const { return waves_.Swing(waves_.Onset(wave_), waves_.End(wave_)); }
  int JointStep(int other) const {
    return waves_.Swing(waves_.Onset(std::max(wave_, other)), waves_.End(std::min(wave_, other)));
  }
  /// The level in the wave's own direction.
  int Height(int position) const { return waves_.Polarity(wave_) * waves_.Level(position); }

  bool LaterSideIsOpen() const {
    const int later = wave_ - 1;
    return LiesBeforeP(later) && Touches(later) && IsCompact(wave_, later) && !HasRival(wave_, wave_ + 1) &&
           !HasRival(wave_, wave_ + 2) && !HasRival(later, later - 2);
  }

  bool EarlierSideIsOpen() const {
    const int earlier = wave_ + 1;
    return wave_ > MainWaveFirst[lead_] && waves_.InSegment(earlier) && Touches(earlier) && IsCompact(wave_, earlier) &&
           !HasRival(wave_, wave_ - 1) && !HasRival(wave_, wave_ - 2) && !HasRival(earlier, earlier + 2);
  }

  bool IsSecondHump(int hump, int rival) const {
    return IsHump(hump) && JointStep(hump) <= OwnStep() && HasLikeSize(hump) && !HasRival(hump, rival);
  }

  bool HasLaterFarHump() const {
    const int hump = wave_ - 2;
    return IsSecondHump(hump, hump - 2) && LiesBeforeP(hump) && Touches(hump) &&
           (IsCompact(wave_, hump) || Span(wave_, hump) < 1.5 * LeadPDuration[lead_]);
  }

  bool HasLaterPhase() const {
    const int phase = wave_ - 1;
    const bool has_rival = HasRival(phase, phase - 1) && waves_.Size(phase - 1) >= 3;
    return !IsHump(phase) && JointStep(phase) < OwnStep() && !has_rival;
  }

  /// The wave has to begin in a notch, well above the level where it ends.
  bool HasEarlierFarHump() const {
    const int hump = wave_ + 2;
    if (!IsHump(hump) || !Touches(hump) || !IsCompact(wave_, hump)) return false;
    const int notch = Height(waves_.Onset(wave_)) - Height(waves_.End(wave_));
    const int top = Height(waves_.Peak(wave_)) - Height(waves_.End(wave_));
    return 4 * notch > top && notch > JointStep(hump) && HasLikeSize(hump) && !HasRival(hump, hump + 2);
  }

  /// Only in a pause, a whole cycle before the P wave.
  bool HasEarlierPhase() const {
    const int phase = wave_ + 1;
    const QrsComplex& complex = CurrentComplex();
    const int onset = waves_.Onset(wave_);
    const bool in_pause = complex.RR > 1.5 * ReferenceRR || complex.RR > Dur1500;
    const bool cycle_before_p = complex.Onset - LeadPQ[lead_] - onset > 0.8 * ReferenceRR;
    return in_pause && cycle_before_p && onset > SegmentOrigin - Dur20 && !IsHump(phase) &&
           JointStep(phase) < OwnStep() && !HasRival(phase, phase + 1);
  }

  void JoinLaterWave() {
    if (IsSecondHump(wave_ - 1, wave_ - 2)) {
      JoinHump(wave_ - 1, MergeCode::kLaterHump);
    } else if (HasLaterFarHump()) {
      JoinHump(wave_ - 2, MergeCode::kLaterFarHump);
    } else if (HasLaterPhase()) {
      JoinPhase(wave_ - 1, MergeCode::kLaterPhase);
    }
  }

  void JoinEarlierWave() {
    if (IsSecondHump(wave_ + 1, wave_ + 2)) {
      JoinHump(wave_ + 1, MergeCode::kEarlierHump);
    } else if (HasEarlierFarHump()) {
      JoinHump(wave_ + 2, MergeCode::kEarlierFarHump);
    } else if (HasEarlierPhase()) {
      JoinPhase(wave_ + 1, MergeCode::kEarlierPhase);
    }
  }

  void Join(int other, MergeCode merge) {
    test_.merge = merge;
    test_.start = waves_.Onset(std::max(wave_, other));
    test_.end = waves_.End(std::min(wave_, other));
  }

  /// The peak is that of the higher hump, or of the later one.
  void JoinHump(int hump, MergeCode merge) {
    Join(hump, merge);
    const int earlier_peak = waves_.Peak(std::max(wave_, hump));
    const int later_peak = waves_.Peak(std::min(wave_, hump));
    test_.peak = Height(earlier_peak) > Height(later_peak) ? earlier_peak : later_peak;
  }

  void JoinPhase(int phase, MergeCode merge) {
    Join(phase, merge);
    test_.second_peak = waves_.Peak(phase);
  }

  const int lead_;
  const int wave_;
  const ListedWaves& waves_;
  TestWave& test_;
};

}  // namespace

void FormComposite(const ListedWaves& waves, TestWave& test) { CompositeSearch(waves, test).Run(); }

}  // namespace ecg::atrial
