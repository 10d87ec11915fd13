// When the leads are traced for a train of swings, and when a train is believed.

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/slot_choice.h"
#include "monitoring/detection/swing_train.h"
#include "monitoring/forms/form_table.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::detection {
namespace {

using SwingTrains = Table<SwingTrain, 1, kMaxLeads>;

/// A wave above this amplitude is too high to be mistaken.
constexpr int kHighWave = 90;

/// Weighs what the slot has in common with the present form against their differences, above all those in width.
bool SlotResemblesForm(int lead, const WaveSlot& slot) {
  const FormRecord& form = FormTable[CurrentForm];
  int common = 0;
  int difference = 0;
  const auto compare = [&](int own, int usual, int common_weight, int difference_weight) {
    common += common_weight * std::min(own, usual);
    difference += difference_weight * std::abs(own - usual);
  };

  compare(slot.QrsDuration(), form.Measures[kQrsMeasure], 1, 8);
  for (const int wave : {kTopElement, kBottomElement}) {
    compare(slot.SlotSetA[wave], form.SetA[lead][wave], 1, 1);
    const int width = slot.SlotSetC[wave];
    const int usual_width = form.SetC[lead][wave];
    if (width <= 0 || usual_width <= 0) continue;
    if (width > usual_width + Dur30 && width > 2 * usual_width && slot.SlotSetA[wave] > kHighWave) return false;
    compare(width, usual_width, 2, 15);
  }
  return static_cast<float>(common) >= 1.5F * static_cast<float>(difference);
}

/// Tells whether two leads show their trains at the same time. A single lead has no other one to agree with.
bool HasSimultaneousTrains(const SwingTrains& trains) {
  if (LeadCount == 1) return true;
  const auto reaches_into = [](const SwingTrain& a, const SwingTrain& b) {
    return a.swings[a.count - 1].lower_turn > b.swings[1].start;
  };
  for (int lead = 1; lead < LeadCount; ++lead) {
    for (int other = lead + 1; other <= LeadCount; ++other) {
      const SwingTrain& a = trains[lead];
      const SwingTrain& b = trains[other];
      if (a.count > 1 && b.count > 1 && reaches_into(a, b) && reaches_into(b, a)) return true;
    }
  }
  return false;
}

}  // namespace

SwingStage::SwingStage() {
  // A train goes on when the choice before this one kept it, or has left swings in the slots.
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const WaveSlot& first = LeadWaveSlots[lead].Slots[1];
    if (first.SlotComponentCount != kSwingLead) continue;
    SwingLeadCount = 1;
    trace_end_ = std::max(trace_end_, first.Onset() + Dur1500);
  }
  SwingSlotMode = SwingLeadCount > 0 ? 1 : 0;
  for (int lead = 1; lead <= LeadCount; ++lead) ScreenLead(lead);
}

void SwingStage::ScreenLead(int lead) {
  const auto& slots = LeadWaveSlots[lead].Slots;
  const int count = LeadWaveSlots[lead].SlotCount;
  const auto interval = [&](int slot) { return slots[slot].Onset() - LatestComplex().Onset; };

  const bool first_may_be_t_wave = count > 1 && SwingSlotMode == 0 && interval(1) < Dur300;
  const int first = first_may_be_t_wave ? 2 : 1;
  trace_slots_[lead] = first;
  // The first train of a recording has to show three complexes where the lead has them.
  const bool takes_three = SwingTrainSeen <= 0 && first + 2 <= count &&
                           slots[first + 2].SlotAbsoluteOnset - slots[first].SlotAbsoluteOnset <= Dur800;
  const int last = first + (takes_three ? 2 : 1);
  if (count < last) return;

  // An ordinary beat at its time speaks against flutter, however many slots lie before it.
  const auto is_due = [&](int slot) { return interval(slot) < 1.2 * MeanRR && interval(slot) < Dur1350; };
  bool shows_form = false;
  for (int slot = first; slot <= count && (slot <= last || is_due(slot)); ++slot) {
    if (!SlotResemblesForm(lead, slots[slot])) continue;
    if (slots[slot].SwingAmplitude() > kHighWave) {
      ++steep_form_leads_;
      return;
    }
    shows_form = true;
  }
  if (shows_form || slots[last].Onset() - slots[first].Onset() >= ShortRRLimit * (last - first)) return;

  ++fast_formless_leads_;
  const int end = slots[first].Onset() + Dur1500;
  if (trace_end_ == 0 || trace_end_ > end) trace_end_ = end;
}

void SwingStage::Run() {
  SwingLeadCount = 0;
  const bool looks_like_flutter = fast_formless_leads_ > LeadQuorumMin && steep_form_leads_ < RescanQuorum;
  if (SwingSlotMode == 0 && !looks_like_flutter) return;

  // Behind the newest frame the window holds old signal.
  const int end = std::min<int>(trace_end_, WindowWriteIndex);
  SwingTrains trains{};
  int train_leads = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    trains[lead] = PlaceSwingLandmarks(lead, TraceSwings(lead, trace_slots_[lead], end));
    if (trains[lead].count > 0) ++train_leads;
  }
  // A train that goes on needs one lead, a new one most of them.
  if (train_leads == 0) return;
  if (SwingSlotMode == 0 && (train_leads < LeadQuorumMajor || !HasSimultaneousTrains(trains))) return;

  SwingLeadCount = train_leads;
  SwingTrainSeen = 1;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (trains[lead].count > 0) RebuildSlotsFromSwings(lead, trains[lead]);
  }
}

void SwingStage::RunAgain() {
  trace_slots_.Fill(1);
  Run();
}

}  // namespace ecg::detection
