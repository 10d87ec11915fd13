#pragma once

namespace ecg {

// The T wave of one lead (position in LeadList) against another one, phase by phase.

struct TWaveLikenessScores {
  int like = 0;
  int unlike = 0;
};

/// What the two numbers of CompareLeadPairWithComplex are.
enum class TWavePair { kComplexAndForm, kComplexes, kBeats };

TWaveLikenessScores CompareLeadPairWithComplex(int lead, TWavePair pair, int first, int second);

struct TWaveDeparture {
  /// Signal units; 0 = none.
  int size = 0;
  /// kFirstTElement or kSecondTElement; 0 without a departure.
  int element = 0;
};

/// The phase in which the T wave of complex 3 departs most from that of an earlier beat.
TWaveDeparture CompareLeadPairByPositions(int lead, int beat);

}  // namespace ecg
