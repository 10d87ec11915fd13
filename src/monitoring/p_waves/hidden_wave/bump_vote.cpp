// An atrial wave shows in several leads at the same time; noise doesn't.

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/hidden_wave/hidden_wave_search.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::hidden_wave {
namespace {

/// Smaller bumps neither give support nor get any.
constexpr int kSmallestSupported = 4;

/// What is left of a bump against the noise and the other deflections of its lead.
int NetAmplitude(const WaveCandidate& bump, const LeadCandidates& lead) {
  if (bump.Amplitude <= 0.65 * lead.Level) return 0;
  return std::max(bump.Amplitude - RoundHalfEven(0.2 * lead.Noise), 0);
}

/// The bumps of another lead count by the part of them that lies within this one; in full when most of them does.
int Support(const WaveCandidate& bump, const LeadCandidates& other_lead) {
  int support = 0;
  for (const WaveCandidate& other : other_lead.Candidates) {
    const int amplitude = NetAmplitude(other, other_lead);
    const int overlap = std::min(bump.End, other.End) - std::max(bump.Start, other.Start);
    if (amplitude < kSmallestSupported || overlap <= 0) continue;
    const double part = static_cast<double>(overlap) / (other.End - other.Start);
    const int share = part > 0.5 ? amplitude : RoundHalfEven(amplitude * part);
    if (share > 1) support += share;
  }
  return support;
}

int Score(const WaveCandidate& bump, const LeadCandidates& own_lead, const std::vector<LeadCandidates>& leads) {
  int score = NetAmplitude(bump, own_lead);
  if (score < kSmallestSupported) return score;
  for (const LeadCandidates& lead : leads) {
    if (&lead != &own_lead) score += Support(bump, lead);
  }
  return score;
}

/// Less is enough before a complex of a form that has mostly been aberrant.
bool IsStrongEnough(int score) {
  const FormRecord& form = FormTable[CurrentComplex().BestFurtherForm];
  const bool mostly_aberrant = form.AberrantCount > 0.5 * form.ComplexCount;
  return score > 2 * LeadCount && score >= (mostly_aberrant ? 6 : 8);
}

/// With a long QT the wave is taken to begin no earlier than shortly before the last phase of T.
int NotBeforeTPhases(int position) {
  if (CurrentComplex().Measures[kQtMeasure] <= TrackedQt + 2) return position;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const WavePointTable& points = PreviousComplex().WavePoints[lead];
    const int second = points[kSecondTPoint] - Dur40;
    position = position < second ? second : std::max(position, points[kFirstTPoint] - Dur40);
  }
  return position;
}

}  // namespace

std::optional<Finding> ChooseBump(const std::vector<LeadCandidates>& leads) {
  Finding best{0, 0};
  for (const LeadCandidates& lead : leads) {
    for (const WaveCandidate& bump : lead.Candidates) {
      if (const int score = Score(bump, lead, leads); score > best.score) best = {score, bump.Start};
    }
  }
  if (!IsStrongEnough(best.score)) return std::nullopt;
  return Finding{best.score, NotBeforeTPhases(best.position)};
}

}  // namespace ecg::hidden_wave
