// The QT of a complex: that of the lead whose end of T agrees best with large T waves in the others.

#include <algorithm>
#include <cstdlib>
#include <span>

#include "base/rounding.h"
#include "monitoring/measurement/t_wave/lead_t_wave.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::t_wave {
namespace {

struct Vote {
  int qt;
  /// Size of the lead's last T phase; 0 = the lead has no say.
  int weight;
};

bool IsPlausible(int qt) {
  return qt >= std::min<int>(TrackedQt, MonitorExpectedQt) - Dur100 &&
         qt <= std::max<int>(TrackedQt, MonitorExpectedQt) + Dur100;
}

/// A small second phase that makes QT implausible is taken out of the lead, which then ends before it. The lead still
/// votes for the QT that it had.
Vote TakeVote(QrsComplex& complex, int lead) {
  WavePointTable& points = complex.WavePoints[lead];
  const int first = std::abs(complex.SetA[lead][kFirstTElement]);
  const int second = std::abs(complex.SetA[lead][kSecondTElement]);
  const int qt = points[kTEndPoint] - complex.Onset;
  if (IsPlausible(qt)) return {qt, second != 0 ? second : first};

  const bool small_second_phase = second != 0 && second < 20 && second < 0.25 * first;
  if (!small_second_phase) return {qt, 0};
  points[kTEndPoint] = points[kSecondTPoint] - Dur40;
  ClearTPhase(complex, lead, kSecondTElement);
  return {qt, first};
}

/// Votes within 25 ms support a vote, the nearer the more. It is among `votes` itself, with its full weight.
int Score(const Vote& vote, std::span<const Vote> votes) {
  const int reach = Dur25;
  int support = 0;
  for (const Vote& any : votes) {
    const int distance = std::abs(vote.qt - any.qt);
    const int weight = any.weight * (distance <= reach);
    support += RoundFitting(weight * (1 - 0.1 * distance));  // at most the weight
  }
  const int by_others = support - vote.weight;
  return RoundHalfEven(2 * vote.weight - 0.1 * std::abs(vote.qt - TrackedQt)) + by_others;
}

/// 0 = none.
int WinningQt(std::span<const Vote> votes) {
  if (votes.size() == 1) return votes.front().qt;
  int qt = 0;
  int best_score = -1000;
  for (const Vote& vote : votes) {
    if (const int score = Score(vote, votes); score > best_score) {
      best_score = score;
      qt = vote.qt;
    }
  }
  return qt;
}

}  // namespace

void ChooseComplexQt(QrsComplex& complex, int min_code, int qt_allowance) {
  Table<Vote, 1, kMaxLeads> votes;
  int count = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] <= min_code || !IsPosition(complex.WavePoints[lead][kTEndPoint])) continue;
    if (const Vote vote = TakeVote(complex, lead); vote.weight > 0) votes[++count] = vote;
  }

  if (count == 0) {
    complex.TEnd = complex.Onset + qt_allowance;
  } else if (const int qt = WinningQt(votes.Slice(1, count)); qt >= 1) {
    complex.TEnd = complex.Onset + qt;
    complex.Measures[kQtMeasure] = qt;
  }
}

}  // namespace ecg::t_wave
