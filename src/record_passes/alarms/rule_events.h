#pragma once

#include <string>

#include "base/value_sum.h"

namespace ecg {

// What the tests of the event rules (EventRules) have in common. Rules go by their numbers.

/// Bradycardia with wide complexes: of a changed conduction, or of a ventricular rhythm.
inline constexpr int kWideBradycardiaRule = 18;
/// Ventricular rhythm behind an ischaemic ST shift.
inline constexpr int kRunAfterIschaemiaRule = 16;

/// Samples of so many minutes.
int SamplesOfMinutes(float minutes);

/// Tells whether at this block the rule's duration has passed since its latest report; or half of it.
bool IsRuleDue(int rule, int block);
bool IsRuleHalfDue(int rule, int block);

/// Where the rule's duration is reached by something that began at this absolute position.
int EndOfRuleDuration(int rule, int onset);

/// The clean intervals between two beats.
ValueSum CleanIntervalsBetween(int first, int last);
/// A heart rate as the rules take it. A slow one is cut off: rounding must not lift it to the limit of a bradycardia.
int WholeRate(double rate);

/// Tells whether the T wave changes from beat to beat in most of the fifteen beats up to this one. Only those count
/// that `is_comparable` accepts.
bool TWavesAlternate(int last_beat, bool (*is_comparable)(int beat));

/// The detail of an alarm line that names a heart rate.
std::string MeanRateText(int rate);

/// Notes an event of a rule, at an absolute position.
void FireRule(int rule, int position, std::string detail);
/// The same for a rule on the heart rate.
void FireRateRule(int rule, int rate, int position);

}  // namespace ecg
