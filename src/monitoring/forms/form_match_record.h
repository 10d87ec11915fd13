#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

/// How one QRS description resembles another, lead by lead. Similarity less Difference is the score by which the best
/// match is chosen.
struct FormMatchRecord {
  /// Sums over the compared leads of the points below.
  Integer Similarity;
  Integer Difference;
  /// Number of leads that are clearly alike, and of those that are clearly different.
  Integer AlikeLeads;
  Integer DifferentLeads;
  /// Points of each lead; 0 when it wasn't compared.
  Table<Integer, 1, kMaxLeads> LeadSimilarity;
  Table<Integer, 1, kMaxLeads> LeadDifference;
  /// By how many elements the QRS waves (-2, 0 or 2) and the T phases (-1, 0 or 1) had to be shifted to match best.
  Table<SmallInt, 1, kMaxLeads> ComponentShift;
  Table<SmallInt, 1, kMaxLeads> TComponentShift;
  /// Graded deviation of each element in amplitude and in width, from -3 to 3.
  Table<Single, 1, kMaxLeads, 0, 15> AmplitudeGrades;
  Table<Single, 1, kMaxLeads, 0, 15> PositionGrades;

  /// By how much the two are rather alike than different.
  int Margin() const { return Similarity - Difference; }

  /// Takes the comparison back. The points of the single leads stay until the next one.
  void ClearResult() {
    Similarity = 0;
    Difference = 0;
    AlikeLeads = 0;
    DifferentLeads = 0;
    ComponentShift = {};
    TComponentShift = {};
    // All-zero memory is 0. This is the faster way for tables of this size, and each beat clears some dozens of them.
    ClearMemory(&AmplitudeGrades, sizeof AmplitudeGrades);
    ClearMemory(&PositionGrades, sizeof PositionGrades);
  }
};

/// The ComponentShift that was graded last, in whichever lead and comparison: a lead of the same shift isn't graded
/// anew.
RECORDED(SmallInt) LastWaveShift;

}  // namespace ecg
