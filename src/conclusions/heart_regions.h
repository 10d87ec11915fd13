#pragma once

#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// Where in the heart muscle a finding lies. A statement of the conclusion can hold for several regions; the rules call
// them its groups.

struct HeartRegion {
  static constexpr int kAnterior = 1;
  static constexpr int kInferior = 2;
  static constexpr int kAnteroseptal = 3;
  static constexpr int kApical = 4;
  static constexpr int kLateral = 5;
  static constexpr int kHighLateral = 6;
  static constexpr int kPosterior = 7;
};
inline constexpr int kHeartRegions = 7;

// clang-format off

/// The leads that show a region; 0 = no further one.
inline constexpr Table<int, 1, kHeartRegions, 1, 3> GroupLeads{
    9, 1, 0,    // V3, I
    2, 3, 6,    // II, III, aVF
    7, 8, 0,    // V1, V2
    10, 0, 0,   // V4
    11, 12, 0,  // V5, V6
    5, 0, 0,    // aVL
    7, 8, 0,    // V1, V2
};

/// The leads that look at the heart from the opposite side, by lead number; 0 = no further one. An infarction raises
/// ST in the leads above it and lowers it in these.
inline constexpr Table<int, 1, kMaxLeads, 1, 4> ReciprocalLeads{
    3, 6, 0, 0,    // I: III, aVF
    0, 0, 0, 0,    // II
    1, 5, 8, 9,    // III: I, aVL, V2, V3
    0, 0, 0, 0,    // aVR
    3, 6, 0, 0,    // aVL: III, aVF
    1, 5, 8, 9,    // aVF: I, aVL, V2, V3
    3, 6, 11, 12,  // V1: III, aVF, V5, V6
    3, 6, 11, 12,  // V2: III, aVF, V5, V6
    3, 6, 0, 0,    // V3: III, aVF
    0, 0, 0, 0,    // V4
    0, 0, 0, 0,    // V5
    0, 0, 0, 0,    // V6
};

// clang-format on

/// The entry of AreaUrgency that a region counts for.
inline constexpr Table<int, 1, kHeartRegions> GroupAreas{8, 9, 6, 10, 7, 5, 9};

}  // namespace ecg
