#pragma once

#include "base/numbers.h"
#include "base/table.h"
#include "recording/lead_list.h"
#include "recording/signal_window.h"

namespace ecg {

// How the monitoring describes a heartbeat, in each lead by 16 elements: element e measures wave or landmark e, which
// lies at wave point e of the lead. Complexes and the QRS forms that they are compared with share this description.

// Elements and wave points. An element whose wave the lead doesn't show is 0.
inline constexpr int kOnsetElement = 0;
inline constexpr int kQElement = 1;
inline constexpr int kRElement = 2;
inline constexpr int kSElement = 3;
inline constexpr int kSecondRElement = 4;
inline constexpr int kSecondSElement = 5;
inline constexpr int kQrsEndElement = 6;
inline constexpr int kStElement = 7;       ///< where T begins
inline constexpr int kFirstTElement = 8;   ///< T, or its first phase when it has two
inline constexpr int kSecondTElement = 9;  ///< the second phase of T
inline constexpr int kTEndElement = 10;
inline constexpr int kUElement = 11;       ///< the U wave; wave point 11 stays empty, point 12 is its end
inline constexpr int kSwingElement = 12;   ///< the largest swing of the QRS, from its top to its bottom
inline constexpr int kTopElement = 13;     ///< top of that swing: the highest point of the QRS
inline constexpr int kBottomElement = 14;  ///< bottom of that swing
inline constexpr int kNotchElement = 15;   ///< notch or slur of the QRS

/// One value for each lead (position in LeadList) and element.
using DescriptorSet = Table<SmallInt, 1, kMaxLeads, 0, 15>;

// The measures of a whole complex.
inline constexpr int kQrsMeasure = 1;  ///< from the QRS onset to the QRS end
inline constexpr int kQtMeasure = 2;   ///< from the QRS onset to the end of T

struct QrsDescriptor {
  /// Amplitudes in signal units against the level at the lead's onset. Those of the QRS waves and of the largest swing
  /// are positive in the wave's own direction, those of landmarks and T are signed.
  DescriptorSet SetA;
  /// Samples: durations of the QRS waves (1..5), distances of the others from the lead's onset. Element 12 is the slope
  /// of the swing per 5 ms.
  DescriptorSet SetB;
  /// Samples: widths of the QRS waves at half amplitude, durations of the others. Element 6 is ten times the slope of
  /// the ST segment per 5 ms, element 10 the bend of the signal at the end of T in degrees, element 15 is -1 for a
  /// slur.
  DescriptorSet SetC;
  /// Samples; entry 0 has no use, entry 3 is an allowance behind the end of T.
  Table<SmallInt, 0, 3> Measures;
};

/// A position in the signal window that isn't known.
inline constexpr int kNoPosition = kFirstWindowPosition;
/// A position in the signal window. The window moves by PortionLength, and what then lies before its start is
/// kNoPosition.
using WindowPosition = StartsAt<SmallInt, kNoPosition>;

/// Wave points of a lead. Points 0..15 go with the elements; point -1 would lie before the onset.
using WavePointTable = Table<WindowPosition, -1, 15>;

}  // namespace ecg
