// The walks have ended. The points are put in order, and a complex that is too wide is suspected of beginning with a
// wave that isn't its own.

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/wave_search/search_phases.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

/// The complex lies mostly below the baseline. Where R begins only shortly before its top, the onset doesn't tell the
/// baseline, and an earlier sample does.
bool IsMainlyNegative(const WaveSearchState& qrs) {
  const bool has_short_rise = qrs.Top - qrs.Onset <= Dur35;
  int base = qrs.Onset;
  if (has_short_rise) base = qrs.Fall(qrs.left_limit, qrs.Top - Dur60) >= 0 ? qrs.Top - Dur60 : qrs.left_limit;
  const int rise = qrs.Rise(base, qrs.Top);
  return 2 * rise < qrs.Fall(base, qrs.Bottom) && (!has_short_rise || rise > 10);
}

/// A downstroke is much flatter just before or just after this position than it is around. All changes are negative.
bool IsBesideShelf(SignalAround at) {
  const int before = -at[-Dur20];
  const int second_after = at[Dur40] - at[Dur20];
  const int third_after = at[Dur60] - at[Dur40];
  const auto is_shelf = [&](int change) {
    return change > 0.6 * before && (change > 0.6 * second_after || change > 0.6 * third_after);
  };
  return (before > 0.6 * at[Dur20] && before > 0.6 * second_after) || is_shelf(at[Dur20]) || is_shelf(at[3]);
}

}  // namespace

Phase WaveSearch::CompleteWalk() {
  if (IsPosition(EndCap) && RightPos > EndCap) {
    RightPos = EndCap;
    if (SecondR >= RightPos) {
      DropSecondPair();
      Top = R;
      Bottom = S;
    }
  }
  // A first peak that doesn't rise is the onset of a Q wave.
  if (SecondR > R && Top == SecondR && Height(R) < 3) {
    Onset = R;
    Q = S;
    DropFirstPair();
  }
  LeftPos = Onset;
  SearchEnd = Bottom;
  MainSwing = Fall(Top, Bottom);
  ComplexWidth = RightPos - Onset;
  if (R > Onset && SecondR > R) DropSmallPair();
  return Phase::kSplitOffSlowFirstWave;
}

/// A small peak is a mere notch of a larger stroke, or else foreign to a complex that is wide enough without it.
void WaveSearch::DropSmallPair() {
  const double small = 0.2 * MainSwing;
  const bool is_too_wide = ComplexWidth > form_qrs + Dur20;
  if (Height(R) < small && Fall(R, S) < small) {
    if (Q > Onset && Depth(Q) > small) {
      DropFirstPair();
    } else if (is_too_wide && RightPos - S > form_qrs - Dur20) {
      LeftPos = Onset = S;
      Q = kNoPosition;
      DropFirstPair();
    }
  } else if (Rise(S, SecondR) < small && Fall(SecondR, SecondS) < small) {
    const bool is_notch_of_upstroke = RightPos > SecondS && Rise(SecondS, RightPos) > std::max(15, Rise(S, SecondR));
    if (!is_notch_of_upstroke) {
      if (!is_too_wide || SecondS - Onset <= form_qrs - Dur20) return;
      RightPos = SecondR;
    }
    DropSecondPair();
    Bottom = S;
  }
}

/// A long slow way up to R is a P or T wave: the search begins again with a left limit that keeps most of it outside.
Phase WaveSearch::SplitOffSlowFirstWave() {
  const int lead_in = R - Onset;
  const int width = RightPos - Onset;
  const bool is_long = lead_in > Dur65 && lead_in > Bottom - Top;
  if (!is_long || width <= form_qrs + Dur20 || SearchPassCount >= 3) return Phase::kCheckFirstWave;

  const int polarity = Q > Onset + 1 ? kDownwards : kUpwards;
  const int duration = (polarity == kDownwards ? Q : R) - Onset;
  const int half = RoundHalfEven(0.5 * duration);
  const int first_half_change = polarity * Height(Onset + half);
  const float slope =
      std::max(SlopePerSample(polarity * Height(Onset + duration), duration), SlopePerSample(first_half_change, half));

  // The slower the wave, the less its length has to prove.
  const bool is_wide = width > Dur150;
  const bool is_very_long = (width > Dur175 && lead_in > Dur110) || lead_in > Dur125;
  const bool leaves_level_step = is_wide && 2 * Height(RightPos) > first_half_change;
  const bool is_gentle_and_very_long = slope < 3.5F && (is_very_long || leaves_level_step);
  const bool is_slow_and_long = slope < 3.0F && is_wide && lead_in > Dur100;
  const bool is_creeping = slope < 2.0F && (is_wide || lead_in > Dur75);
  const bool is_foreign = is_gentle_and_very_long || is_slow_and_long || is_creeping;
  if (!is_foreign) return Phase::kCheckFirstWave;

  left_limit = Q > Onset ? Onset : R - std::max<int>(RoundHalfEven(0.5 * lead_in), Dur40);
  SearchBegin = R;
  SearchEnd = S;
  ++SearchPassCount;
  return Phase::kFindMainDownstroke;
}

/// A complex that goes on for long after a first peak close to the previous beat: that peak may be a T or P wave.
Phase WaveSearch::CheckFirstWave() {
  const bool goes_on_long = RightPos - R > (ReferenceRR < Dur350 ? Dur100 : Dur125) && Bottom - R > Dur60;
  if (!goes_on_long || R - left_limit >= Dur225 || mode.fixed_left_limit || S <= Onset) {
    return Phase::kCorrectSlowDescents;
  }

  if (SecondR > R && S - Onset > Bottom - Top) {
    const bool makes_level_step = std::abs(Rise(S, RightPos)) + Height(R) < LevelStep();
    const bool is_slow =
        SlopePerSample(Height(R) + Fall(R, S), S - Onset) < 5.0F || S - R > Dur80 || S - Onset > Dur100;
    if (makes_level_step || (is_slow && Fall(R, S) < MainSwing)) return BeginWithSecondPair();
  }
  if (IsPosition(Q) || IsPosition(SecondR) || !IsMainlyNegative(*this)) return Phase::kCorrectSlowDescents;
  return RestartAtNotchOfDownstroke();
}

Phase WaveSearch::BeginWithSecondPair() {
  Onset = S;
  Q = kNoPosition;
  DropFirstPair();
  Top = R;
  Bottom = S;
  return Phase::kCompleteWalk;
}

/// The fall of the wave before may have run into the downstroke. A shelf in its upper half shows where the QRS begins.
Phase WaveSearch::RestartAtNotchOfDownstroke() {
  int steepening = 0;
  int flattening = 0;
  int shelf_end = kNoPosition;
  int shelf_start = kNoPosition;
  for (int position = Top + Dur20; position <= Bottom - Dur30 && Fall(Top, position) < Fall(position, Bottom);
       ++position) {
    const SignalAround at = Around(position);
    const int change = -at[-Dur20] - at[Dur20];
    if (IsBesideShelf(at)) {
      if (change > steepening) {
        steepening = change;
        shelf_end = position;
      }
    } else if (change < flattening) {
      flattening = change;
      shelf_start = position;
    }
  }
  if (!IsPosition(shelf_end)) return Phase::kCorrectSlowDescents;
  return RestartBehindNotch(IsPosition(shelf_start) ? shelf_start : shelf_end - 1, shelf_end);
}

Phase WaveSearch::RestartBehindNotch(int limit, int top) {
  left_limit = limit;
  SearchBegin = top;
  SearchEnd = Bottom;
  if (!CountRestart()) return GiveUpWalking();
  SavedMainPeak = kNoPosition;
  return Phase::kFindMainDownstroke;
}

}  // namespace ecg::wave_search
