#pragma once

namespace ecg::p_landmarks {

/// What the search for the P onset remembers from vertex to vertex.
struct OnsetChoice {
  /// The sharpest bend that was passed without being taken, and its change of angle in degrees: the onset if no better
  /// one turns up. 0 = none.
  int fallback = 0;
  int fallback_change = 0;
  /// False = the onset lies so far out that it is a guess, and no duration is measured from it.
  bool is_credible = true;

  void ForgetFallback() { fallback = fallback_change = 0; }
};

/// Takes the vertex (2 or more) as Landmark::kPOnset if the signal before it is flat for long enough. Once there is an
/// onset, the baseline is moved to the QRS onset when that brings it nearer to the P onset; an onset that then stands
/// higher than the apexes of P is withdrawn.
void ChoosePOnsetVertex(int vertex, int lead, OnsetChoice& choice);

}  // namespace ecg::p_landmarks
