// The next complex as one lead sees it: its first slot, unless that is the T wave of the latest beat, or a better slot
// follows too closely to be another beat.

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/detection/slot_choice.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::detection {
namespace {

bool BeginsWithStimulus(const WaveSlot& slot) {
  return slot.SlotComponentCount > kMissingLead && slot.SlotStimulusValues[1] != 0 &&
         slot.SlotStimulusPosition < slot.Onset() + 5;
}

bool IsComplete(const WaveSlot& slot) {
  return slot.SlotComponentCount != kMissingLead && IsPosition(slot.SlotWavePoints[kTopPoint]) &&
         IsPosition(slot.Onset());
}

// ---- Is the first slot a T wave?

bool IsWideAndInsideQt(const WaveSlot& slot) {
  const QrsComplex& latest = LatestComplex();
  if (!IsPosition(latest.Onset)) return false;
  // A QRS that is wider than usual delays its T wave.
  const int delay = std::max(latest.QrsEnd - latest.Onset - QrsWidthOfForm(CurrentForm), 0);
  if (slot.SlotAbsoluteOnset >= latest.AbsoluteOnset + TrackedQt + delay - Dur30) return false;
  return slot.QrsDuration() > (MeanRR < Dur400 ? Dur90 : Dur100);
}

/// The whole wave around the peak of a slot.
struct Hump {
  int left_foot;
  int peak;
  int right_foot;
};

Hump HumpOf(WindowLead signal, const WaveSlot& slot) {
  int left = slot.Onset();
  while (left > LatestComplex().QrsEnd + Dur50 && signal[left - 1] < signal[left]) --left;
  int right = slot.SlotWavePoints[kBottomPoint];
  while (right < slot.QrsEnd() && signal[right + 1] < signal[right]) ++right;
  return {left, slot.SlotWavePoints[kTopPoint], right};
}

int LargestCurvature(WindowLead signal, const WaveSlot& slot) {
  int largest = 0;
  for (int position = slot.Onset() + 3; position < slot.QrsEnd() - 3; ++position) {
    largest = std::max(largest, std::abs(signal.Curvature(position)));
  }
  return largest;
}

/// Mean slope of the two limbs of a peak, per sample.
float LimbSlope(WindowLead signal, int left, int peak, int right) {
  return static_cast<float>(static_cast<double>(2 * signal[peak] - signal[left] - signal[right]) / (right - left));
}

enum class HumpShape { kSmooth, kUnclear, kSharp };

/// A T wave is round and slow, a QRS has corners and steep limbs.
HumpShape ShapeOf(WindowLead signal, const WaveSlot& slot, const Hump& hump) {
  const int curvature = LargestCurvature(signal, slot);
  const float whole_slope = LimbSlope(signal, hump.left_foot, hump.peak, hump.right_foot);
  const int left = std::max(hump.peak - Dur40, hump.left_foot);
  const int right = std::min(hump.peak + Dur40, hump.right_foot);
  const float top_slope = right - left > Dur40 ? LimbSlope(signal, left, hump.peak, right) : 0;

  if (curvature < 30 && top_slope < 3 && whole_slope < 3) return HumpShape::kSmooth;
  if (curvature >= 30 && top_slope >= 3 && whole_slope >= 3) return HumpShape::kSharp;
  return curvature >= 40 || top_slope >= 4 || whole_slope >= 4 ? HumpShape::kSharp : HumpShape::kUnclear;
}

/// The first slot may hold a T wave together with an early complex on its fall: if so, the complex takes the slot.
bool ReplaceByComplexBehindHump(int lead, const Hump& hump, int base_level) {
  SearchBegin = hump.right_foot;
  SearchEnd = LeadWaveSlots[lead].Slots[1].SlotWavePoints[kSPoint];
  FindWaveComponents(lead, hump.right_foot - Dur50, base_level, {.fixed_left_limit = true});
  if (WaveSearchResult.Grade < kGoodLead) return false;
  StoreWaveSlot(lead, 1);
  return true;
}

/// Returns the first slot that is no T wave: 1 or 2, which the lead may not have. A complex that follows a T wave is
/// searched again, so that it begins behind it.
int SkipTWave(int lead) {
  const LeadSlots& slots = LeadWaveSlots[lead];
  const WaveSlot& first = slots.Slots[1];
  if (!IsWideAndInsideQt(first)) return 1;
  const WindowLead signal(lead);
  const Hump hump = HumpOf(signal, first);
  if (hump.right_foot - hump.left_foot <= (MeanRR < Dur350 ? Dur100 : Dur125)) return 1;

  const int base_level = signal[LatestComplex().Onset];
  const int second_onset = slots.Slots[2].Onset();
  const bool second_follows_closely =
      slots.SlotCount > 1 && (second_onset - hump.right_foot < Dur100 || second_onset - first.QrsEnd() < Dur35);
  if (!second_follows_closely) {
    const HumpShape shape = ShapeOf(signal, first, hump);
    if (shape == HumpShape::kSharp) return 1;
    if (shape == HumpShape::kUnclear && ReplaceByComplexBehindHump(lead, hump, base_level)) return 1;
  }
  if (slots.SlotCount > 1) SearchSlotAgain(lead, 2, hump.right_foot, base_level, {.fixed_left_limit = true});
  return 2;
}

// ---- Is a later slot better?

/// Two slots so close together that only one of them can be a beat.
class SlotContest {
 public:
  SlotContest(int lead, const WaveSlot& earlier, const WaveSlot& later)
      : earlier_(earlier), later_(later), usual_swing_(FormTable[CurrentForm].SetA[lead][kSwingElement]) {}

  bool LaterWins() const {
    for (const auto rule :
         {&SlotContest::ByQuality, &SlotContest::BySizeWhenAdjacent, &SlotContest::ByRhythm, &SlotContest::BySize}) {
      if (const Winner winner = (this->*rule)(); winner != Winner::kOpen) return winner == Winner::kLater;
    }
    return LaterIsSteeperAndNarrower();
  }

 private:
  enum class Winner { kOpen, kEarlier, kLater };

  Winner ByQuality() const {
    const int earlier_code = earlier_.SlotComponentCount;
    const int later_code = later_.SlotComponentCount;
    if (earlier_code == kSwingLead) return Winner::kEarlier;
    if (earlier_code >= kVeryGoodLead && later_code < kGoodLead) return Winner::kEarlier;
    if (earlier_code < kUnsteadyLead && later_code >= kCleanLead && LaterIsHigherBy(2)) return Winner::kLater;
    return LaterIsPoorerAndWiderThan(Dur200) ? Winner::kEarlier : Winner::kOpen;
  }

  /// At the distance of a P wave or a stimulus from its QRS.
  Winner BySizeWhenAdjacent() const {
    if (later_.Onset() - earlier_.Onset() >= Dur200) return Winner::kOpen;
    if (later_.SwingAmplitude() < earlier_.SwingAmplitude()) return Winner::kEarlier;
    if (LaterIsHigherBy(2)) return Winner::kLater;
    if (later_.QrsDuration() > Dur200 || LaterIsPoorerAndWiderThan(Dur175)) return Winner::kEarlier;
    return LaterIsHigherBy(1.4) ? Winner::kLater : Winner::kOpen;
  }

  Winner ByRhythm() const {
    const int expected_onset = LatestComplex().Onset + MeanRR;
    if (std::abs(earlier_.Onset() - expected_onset) >= Dur100) return Winner::kOpen;
    const bool looks_usual = earlier_.SwingAmplitude() > 0.75 * usual_swing_ &&
                             std::abs(earlier_.QrsDuration() - QrsWidthOfForm(CurrentForm)) < Dur50;
    return looks_usual || later_.Onset() > expected_onset + Dur150 ? Winner::kEarlier : Winner::kOpen;
  }

  Winner BySize() const {
    // With a single lead no other one could correct a guess.
    if (LeadCount == 1 || 1.5 * later_.SwingAmplitude() < earlier_.SwingAmplitude()) return Winner::kEarlier;
    const bool both_are_low = 1.5 * later_.SwingAmplitude() < usual_swing_;
    return both_are_low && LaterIsHigherBy(2) ? Winner::kLater : Winner::kOpen;
  }

  bool LaterIsSteeperAndNarrower() const {
    const int earlier_time = earlier_.SlotSetC[kSwingElement];
    const int later_time = later_.SlotSetC[kSwingElement];
    if (earlier_time <= 0) return true;
    if (later_time <= 0) return false;
    return static_cast<double>(later_.SwingAmplitude()) / later_time > 1.5 * earlier_.SwingAmplitude() / earlier_time &&
           later_.QrsDuration() < earlier_.QrsDuration() - Dur25;
  }

  bool LaterIsHigherBy(double factor) const { return later_.SwingAmplitude() > factor * earlier_.SwingAmplitude(); }

  bool LaterIsPoorerAndWiderThan(int duration) const {
    return later_.SlotComponentCount < earlier_.SlotComponentCount && later_.QrsDuration() > duration;
  }

  const WaveSlot& earlier_;
  const WaveSlot& later_;
  const int usual_swing_;
};

int BestSlotOf(int lead) {
  const LeadSlots& slots = LeadWaveSlots[lead];
  if (slots.SlotCount == 0) return 0;
  const WaveSlot& first = slots.Slots[1];
  if (first.SlotComponentCount == kSwingLead || BeginsWithStimulus(first)) return 1;

  int best = IsComplete(first) ? SkipTWave(lead) : 2;
  if (best > slots.SlotCount) return 0;
  for (int slot = best + 1; slot <= slots.SlotCount; ++slot) {
    const WaveSlot& later = slots.Slots[slot];
    if (later.SlotAbsoluteOnset - slots.Slots[best].SlotAbsoluteOnset >= TrackedQt - Dur100) break;
    if (SlotContest(lead, slots.Slots[best], later).LaterWins()) best = slot;
  }
  return best;
}

}  // namespace

void ChooseSlotWithinLead(int lead) { LeadWaveSlots[lead].ChosenSlot = BestSlotOf(lead); }

}  // namespace ecg::detection
