// A living lead always has some noise. One whose electrode is off, or whose amplifier is overdriven, is flat, creeps
// back in single steps, or draws a straight line.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/slot_choice.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::detection {
namespace {

/// So many steps from sample to sample without any change make a lead dead.
constexpr int kDeadRun = 100;

/// Tells whether the received signal stands still for `length` steps in a row, between `begin` and `end`.
bool HasFlatRun(int lead, int begin, int end, int length) {
  const WindowLead received = WindowLead::Received(lead);
  // A run has to cover `last`, so each try goes back from there and mostly ends at once.
  for (int first = begin; first + length <= end;) {
    const int last = first + length;
    int position = last;
    while (position > first && received[position - 1] == received[last]) --position;
    if (position == first) return true;
    first = position;
  }
  return false;
}

/// A second in which the signal moves in one direction only, by the smallest steps.
bool HasStaircase(int lead, int begin, int end) {
  const WindowLead received = WindowLead::Received(lead);
  const WindowLead signal(lead);
  int step = 0;
  int run = 0;
  // The search ends when the rest of the stretch is too short to complete the second.
  for (int position = begin; run < Dur1000 && run + end - position >= Dur1000; ++position) {
    const int change = signal[position + 1] - signal[position];
    if (received[position + 1] == received[position] || change == step || change == 2 * step) {
      ++run;
    } else if (step == 0 && std::abs(change) == 1) {
      step = change;
    } else {
      run = 0;
      step = 0;
    }
  }
  return run >= Dur1000;
}

bool IsStraight(WindowLead signal, int begin, int end) {
  const auto level = [&](int position) {
    return RoundHalfEven((signal[position - 1] + signal[position] + signal[position + 1]) * 0.3333333333333333);
  };
  const int begin_level = level(begin);
  const auto slope = static_cast<float>(static_cast<double>(level(end) - begin_level) / (end - begin));
  int deviations = 0;
  int position = begin + 1;
  for (; position < end && deviations <= 3; ++position) {
    const float line = static_cast<float>(begin_level) + slope * static_cast<float>(position - begin);
    if (std::abs(static_cast<float>(signal[position]) - line) > 1.2F) ++deviations;
  }
  return position == end;
}

/// One and a half seconds of it, shortly before the onset and behind the T wave of the latest beat.
bool HasStraightLine(int lead, int onset) {
  const int too_early = std::max(LatestComplex().Onset + Dur350, onset - Dur3000);
  for (int begin = onset - Dur25 - Dur1500; begin > too_early; begin -= Dur500) {
    if (IsStraight(WindowLead(lead), begin, begin + Dur1500)) return true;
  }
  return false;
}

bool IsDead(int lead, int onset) {
  const int latest_onset = LatestComplex().Onset;
  // What has left the window reads as a flat line, but is none.
  const int begin = std::max(IsPosition(latest_onset) ? latest_onset : onset - Dur1500, kFirstKeptPosition);
  const int interval = onset - latest_onset;
  return HasFlatRun(lead, begin, onset + Dur650, kDeadRun) ||
         (interval > Dur1000 && HasStaircase(lead, begin, onset)) ||
         (interval > Dur2000 && HasStraightLine(lead, onset));
}

/// Tells whether the lead shows a QRS of the usual duration, and not only a jump.
bool ShowsQrs(int lead) {
  return ChosenComponentCount[lead] != kMissingLead &&
         ChosenSlotOf(lead).QrsDuration() >= 0.8 * FormTable[CurrentForm].SetB[lead][kQrsEndElement];
}

/// A lead counts once, however many tests it fails.
void CountAsDead(int lead) {
  if (DroppedLeadFlags[lead] != 0) return;
  ++DroppedLeadCount;
  DroppedLeadFlags[lead] = 1;
}

}  // namespace

int DropDeadLeads(int onset) {
  DroppedLeadCount = 0;
  DroppedLeadFlags.Fill(0);
  // Between the beats of a slow heart a quiet lead is flat, too. That counts only when a beat may have been lost in it.
  const bool in_time = onset - LatestComplex().Onset <= 1.2 * ReferenceRR;
  int lost_slots = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const bool shows_qrs = ShowsQrs(lead);
    if ((in_time && shows_qrs) || !IsDead(lead, onset)) continue;
    CountAsDead(lead);
    if (shows_qrs) continue;  // the lead has come back in time
    if (ChosenComponentCount[lead] != kMissingLead) ++lost_slots;
    ChosenComponentCount[lead] = kDroppedLead;
  }
  return lost_slots;
}

void DropLeadsFlatAroundOnset(int onset) {
  const int length = std::clamp<int>(RoundHalfEven(0.2 * MeanRR), Dur80, Dur200);
  const int begin = std::max({int{LatestComplex().Onset}, onset - Dur275, onset - 3 * length});
  const int end = onset + std::min<int>(3 * length, Dur350);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!HasFlatRun(lead, begin, onset, length) || !HasFlatRun(lead, onset, end, length)) continue;
    if (ChosenComponentCount[lead] > kUsableLead || DroppedLeadCount == 0) CountAsDead(lead);
    ChosenComponentCount[lead] = kDroppedLead;
  }
}

}  // namespace ecg::detection
