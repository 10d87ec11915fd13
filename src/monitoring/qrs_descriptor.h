#pragma once

#include "base/numbers.h"
#include "base/table.h"
#include "recording/lead_list.h"
#include "recording/signal_window.h"

namespace ecg {

// How the monitoring describes a heartbeat, in each lead by 16 elements: element e measures wave or landmark e, which
// lies at wave point e of the lead. Complexes and the QRS forms that they are compared with share this description.
//
// Set A holds amplitudes, set B times, set C widths: SetA[lead][kRElement] is the height of R, SetB its duration, SetC
// its width at half that height. QrsDescriptor tells what the elements of other landmarks hold.

// Elements. One whose wave the lead doesn't show is 0.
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

// Wave points: where these waves and landmarks are.
inline constexpr int kBeforeOnsetPoint = -1;  ///< never found by the monitoring
inline constexpr int kOnsetPoint = 0;
inline constexpr int kQPoint = 1;
inline constexpr int kRPoint = 2;
inline constexpr int kSPoint = 3;
inline constexpr int kSecondRPoint = 4;
inline constexpr int kSecondSPoint = 5;
inline constexpr int kQrsEndPoint = 6;
inline constexpr int kTOnsetPoint = 7;
inline constexpr int kFirstTPoint = 8;
inline constexpr int kSecondTPoint = 9;
inline constexpr int kTEndPoint = 10;
inline constexpr int kUEndPoint = 12;
inline constexpr int kTopPoint = 13;
inline constexpr int kBottomPoint = 14;
inline constexpr int kNotchPoint = 15;

/// The value of set C at kNotchElement for a notch or slur on the first limb of the QRS, as pre-excitation makes it.
inline constexpr int kSlurWidth = -1;

/// The elements of one lead, and those of each lead (position in LeadList).
using LeadElements = Table<SmallInt, 0, 15>;
using DescriptorSet = Table<SmallInt, 1, kMaxLeads, 0, 15>;

// The measures of a whole complex.
inline constexpr int kQrsMeasure = 1;  ///< from the QRS onset to the QRS end
inline constexpr int kQtMeasure = 2;   ///< from the QRS onset to the end of T
inline constexpr int kUMeasure = 3;    ///< from there to the end of U; only the main form of the start has it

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

/// Tells a position from kNoPosition. 0 and the numbers below it are positions like any other.
inline bool IsPosition(int position) { return position > kNoPosition; }

/// Wave points of a lead.
using WavePointTable = Table<WindowPosition, -1, 15>;

}  // namespace ecg
