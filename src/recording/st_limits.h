#pragma once

#include <string_view>

#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// Constants by lead number.

/// Names of the leads as phrases and reports write them; behind the standard ones those of other chest leads.
inline constexpr Table<std::string_view, 1, 21> LeadNames{"I",  "II", "III", "AVR", "AVL", "AVF", "V1",
                                                          "V2", "V3", "V4",  "V5",  "V6",  "CS2", "SM5",
                                                          "IS", "D",  "A",   "J",   "V7",  "V8",  "V9"};

/// How far the ST segment may normally lie above and below the baseline, in millimetres. Both are positive.
inline constexpr Table<float, 1, kMaxLeads> ElevationLimits{0.8F, 0.8F, 0.8F, 0.8F, 0.8F, 0.8F,
                                                            2.0F, 2.0F, 2.0F, 1.0F, 0.6F, 0.6F};
inline constexpr Table<float, 1, kMaxLeads> DepressionLimits{0.6F, 0.6F, 0.6F, 0.6F, 0.6F, 0.6F,
                                                             0.6F, 0.6F, 0.6F, 0.8F, 1.0F, 1.0F};

/// Bands of normal values in EcgResult: amplitudes in its unit, durations in seconds.
struct NormalValues {
  /// By group of leads (1: I, II, III and aVR, 2: aVL and aVF, 3: chest leads), for "P+", "Q", "R^", R", "ST" and "T-",
  /// in aVR for "P-", "R^", "S", "ST-T", "ST" and "T+", and for the duration of Q.
  Table<float, 1, 3, 1, 7> Upper;
  Table<float, 1, 3, 1, 7> Lower;
  /// Of the whole record: durations of P, PQ, QRS and QT.
  Table<float, 1, 4> RecordUpper;
  Table<float, 1, 4> RecordLower;
};

// clang-format off
inline constexpr NormalValues NormalValueTables{
    .Upper{2.7F,  4.53F, 17.7F,  11.75F, 1.33F, 4.7F,  0.0228F,
           1.35F, 2.26F, 8.83F,  5.87F,  0.7F,  2.35F, 0.0228F,
           0.9F,  1.51F, 5.9F,   4.1F,   0.5F,  1.6F,  0.0228F},
    .Lower{1.9F,  3.3F,  14.45F, 9.6F,   0.99F, 3.47F, 0.0198F,
           0.99F, 1.67F, 7.2F,   4.8F,   0.49F, 1.7F,  0.0198F,
           0.7F,  1.1F,  4.8F,   3.0F,   0.4F,  1.16F, 0.0198F},
    .RecordUpper{0.142F,  0.177F,  0.1013F, 0.5521F},
    .RecordLower{0.1234F, 0.1537F, 0.0881F, 0.4799F},
};
// clang-format on

}  // namespace ecg
