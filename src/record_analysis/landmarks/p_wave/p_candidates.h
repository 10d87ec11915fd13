#pragma once

#include "base/table.h"

namespace ecg {

/// Takes a second look at everything between the T wave before and the QRS of a cycle (1 or more) that has a P wave:
/// lists the upright waves there (p_candidates.cpp) and judges them (p_candidate_judgement.cpp). An earlier one may be
///  - the real P wave: the landmarks and measures of P move there, and `wave_sign`, the direction of P, becomes 1;
///  - the U wave of the cycle before: it is entered in that cycle's CycleLandmark19Level;
///  - a P wave that wasn't conducted: ExtraPApex and ExtraPHeight;
///  - one of a row of flutter or fibrillation waves: PCandidateLevel.
/// The last two are noted in WaveKindCodes[EcgLeadCode::kFibrillation].
void FindPWaveCandidates(int pass, int lead, int cycle, int& wave_sign);

namespace p_landmarks {

/// An upright wave: positions, height above its feet and width.
struct Candidate {
  int onset = 0;
  int apex = 0;
  int end = 0;
  int height = 0;
  int width = 0;
};

inline constexpr int kMaxCandidates = 10;

struct CandidateList {
  /// From the QRS leftwards. The first is mostly the P wave as it was found.
  Table<Candidate, 1, kMaxCandidates> waves = {};
  int count = 0;
  /// Of the P wave, or of the upright wave beside an inverted one: height, and height per sample of width.
  int reference_height = 0;
  float reference_slope = 0.0F;
};

/// For a list of two waves or more.
void JudgeCandidates(CandidateList& list, int pass, int lead, int cycle, int& wave_sign);

/// The first vertex behind the start of the polyline that lies, or has its apex, before the position; VertexCount() + 1
/// = there is none.
int FirstVertexBefore(int position);

}  // namespace p_landmarks
}  // namespace ecg
