/*
 * Walks through the stored beats, keeps track of the rhythm in force, and tests tachycardias,
 * single early beats and long intervals against the swings of the sinus rhythm. ScanBeats gives a
 * marked tachycardia to ReviewTachycardia first and then reviews the single beat, so later beats
 * see the classes and marks already rewritten. The reviews share RRPatternTable, which has to be
 * renewed for a beat before its runs are counted. What a scan has found is counted, and decides
 * whether a second one follows.
 */
#include "record_passes/episodes/svt_episodes.h"

#include <cstdint>

#include "base/rounding.h"
#include "monitoring/beat_pass.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/episodes/rhythm_terms.h"
#include "record_passes/episodes/rr_patterns.h"
#include "record_passes/episodes/svt_review.h"
#include "record_passes/stored_beats.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg {

namespace svt {
namespace {

// The same P wave speaks for or against the sinus node depending on the rhythm: a sinus P is
// foreign to an atrial rhythm, a low atrial P to a sinus rhythm. A missing P wave counts as
// ectopic in each rhythm.
bool PWaveIsEctopic(int beat, int rhythm) {
  const int type = PWaveTypes[beat];
  if (type == kSinusP)
    return rhythm == kAtrialRhythm || (rhythm == kDoubtfulAtrialRhythm && BeatPLikePrevious[beat] == 0);
  if (type == kLowAtrialP) return episodes::kSinusRhythms.Has(rhythm);
  return type == kNoPWave;
}

bool PWaveIsTheUsualOne(int beat) {
  const int recurrence = BeatPRecurrence[beat];
  const bool like_that_of_normal_beat =
      recurrence == 0 && HasClass(beat - 1, kRhythmClasses) && BeatPLikePrevious[beat] == 1;
  return recurrence == kLikeRecentP || like_that_of_normal_beat ||
         (PWaveTypes[beat] == kSinusP && BeatPMatch[beat] == kSinusP);
}

/// The P wave can't be judged in the noise, or the pause of an extrasystole is missing.
bool NothingShowsEctopy(int beat) {
  if (BeatPRecurrence[beat] == kUnlikeRecentP) return false;
  // An ectopic next beat would cut the pause short, so its interval can't prove that there was
  // none. MeasureTachycardia comes here with the last beat too, hence AtBeat for the one behind
  // it.
  const bool next_is_ectopic = kEctopicClasses.Has(AtBeat(BeatClasses, beat + 1));
  const bool no_pause = !next_is_ectopic && 1.15 * BeatRR[beat] > AtBeat(BeatRR, beat + 1);
  return BeatActivitySum[beat] > ScaledLimit160 || (PWaveTypes[beat] <= kSinusP && no_pause);
}

}  // namespace

SinusEvidence RateSinusEvidence(int beat, int rhythm) {
  if (PWaveIsEctopic(beat, rhythm)) return SinusEvidence::kAgainst;
  return PWaveIsTheUsualOne(beat) || NothingShowsEctopy(beat) ? SinusEvidence::kSupporting : SinusEvidence::kCompatible;
}

void RenewRRPatterns(int beat, int reach) {
  // With a window that ends at 500 and a reach of 100, the table is built anew from beat 401 on.
  // Only the end is compared, so the caller must not go back behind the start of the window.
  if (beat > RRPatternWindowEnd - reach) BuildRRPatternTable(beat);
}

int CountSteepRuns(int kind, int step_limit) {
  int count = 0;
  for (int row = 1; row <= RRPatternCount; ++row) {
    if (RRPatternTable[row].Kind == kind && RRPatternTable[row].MaxStep > step_limit) ++count;
  }
  return count;
}

int CountSwings(int kind, int least_span) {
  int count = 0;
  for (int row = 1; row <= RRPatternCount; ++row) {
    const RRPattern& run = RRPatternTable[row];
    // The span of a pair may stand in the row of this run or in the one before, so both are looked
    // at.
    const bool linked = run.PairSpan > 0 || (row > 1 && RRPatternTable[row - 1].PairSpan > 0);
    if (run.Kind == kind && linked && run.Span >= least_span) ++count;
  }
  return count;
}

}  // namespace svt

namespace {

/// The reviews look so many beats back and ahead.
constexpr int kReviewReach = 5;

constexpr CodeSet kTachycardiaClasses = kSupraventricularGroup | kUncertainVentricularBeat;

struct Tachycardia {
  /// The beat at which the next rhythm begins; 0 = none does.
  int end = 0;
  int mean_rr = 0;
  bool mostly_sinus_p = false;
};

Tachycardia MeasureTachycardia(int start, int rhythm_before) {
  Tachycardia episode;
  int beats = 0;
  int sinus_beats = 0;
  std::int64_t rr_sum = 0;
  for (int beat = start; beat <= BeatCount; ++beat) {
    // A negative mark means that no rhythm begins at the beat.
    if (beat > start && RhythmMarks[beat] >= 0) {
      episode.end = beat;
      break;
    }
    // Other beats inside the episode don't distort the mean. The first beat is counted whatever
    // its class, so the divisor isn't 0.
    if (beat > start && !HasClass(beat, kTachycardiaClasses | kNormalBeat)) continue;
    ++beats;
    rr_sum += BeatRR[beat];
    if (svt::RateSinusEvidence(beat, rhythm_before) != svt::SinusEvidence::kAgainst) ++sinus_beats;
  }
  episode.mean_rr = RoundedMean(rr_sum, beats);
  // Half is enough, as with 3 of 6 beats, and merely compatible P waves have been counted too.
  episode.mostly_sinus_p = 2 * sinus_beats >= beats;
  return episode;
}

/// Hardly faster than the rhythm before it, without a pause at its end, and entered and left by steps that the rhythm
/// around it takes all the time.
bool IsSwingOfSinusRhythm(int start, const Tachycardia& episode) {
  // With a reference of 100, a mean of 85 and 110 at the end, the episode is slow enough (102 >
  // 100) and ends without a pause (110 < 120). The limits are then 10 for the drops and 16 for the
  // swings.
  const int reference = BeatReferenceRR[start];
  const int drop_limit = RoundHalfEven(0.65 * (reference - episode.mean_rr));
  const int rise_limit = episode.end > 0 ? RoundHalfEven(0.65 * (BeatRR[episode.end] - episode.mean_rr)) : 0;
  const bool ends_without_pause = episode.end == 0 || BeatRR[episode.end] < 1.2 * reference;
  return 1.2 * episode.mean_rr > reference && ends_without_pause && episode.mostly_sinus_p &&
         svt::CountSwings(kShorteningRun, rise_limit) > 3 && svt::CountSteepRuns(kShorteningRun, drop_limit) > 2;
}

/// Returns the beat at which the scan goes on: the start of an episode that stays, else its end.
int ReviewTachycardia(int start, int rhythm_before) {
  const Tachycardia episode = MeasureTachycardia(start, rhythm_before);
  // IsSwingOfSinusRhythm counts runs of the table, so this has to come before it.
  svt::RenewRRPatterns(start, 20);
  if (!IsSwingOfSinusRhythm(start, episode)) return start;

  const int rate = RoundedMean(PortionLength2, episode.mean_rr);
  // A fast episode stays one, under the name of a sinus tachycardia. A slower one loses its mark,
  // and the rhythm before it simply goes on.
  if (rate > NormalRateLimit) {
    RhythmMarks[start] = kSinusTachycardia;
  } else {
    RhythmMarks[start] = kNoRhythmMark;
    if (episode.end > 0) RhythmMarks[episode.end] = kNoRhythmMark;
  }
  const int end = episode.end > 0 ? episode.end : int{BeatCount};
  for (int beat = start; beat < end; ++beat) {
    if (HasClass(beat, kTachycardiaClasses)) Relabel(beat, kNormalBeat);
  }
  return end;
}

int RhythmAtScanStart() {
  if (PassStartBlock != 1 && PassStartBeat > 1) return PassStartRhythm;
  return RhythmMarks[1] >= 0 ? int{RhythmMarks[1]} : kSinusRhythm;
}

void ScanBeats() {
  int rhythm = RhythmAtScanStart();
  // The second scan starts at the front again. The window end left by the first would look far
  // enough ahead, and the old table would be used for beats that it doesn't cover.
  RRPatternWindowEnd = 0;
  int beat = PassStartBeat;
  for (; beat <= kReviewReach && beat < BeatCount; ++beat) FollowRhythm(beat, rhythm);

  const int end = BeatCount - kReviewReach;
  for (; beat < end; ++beat) {
    if (RhythmMarks[beat] == kSupraventricularTachycardia) beat = ReviewTachycardia(beat, rhythm);
    // An episode that is still open sends the scan to the last beat, which is beyond the range of
    // the reviews.
    if (beat >= end) return;
    FollowRhythm(beat, rhythm);
    svt::ReviewSupraventricularBeat(beat, rhythm);
    // Beats that this has settled further ahead only update the rhythm and aren't reviewed
    // themselves.
    const int last_settled = svt::ReviewLongRR(beat, rhythm);
    while (beat < last_settled) FollowRhythm(++beat, rhythm);
  }
}

}  // namespace

void AnalyzeSvtEpisodes() {
  ScanBeats();
  // The patient has a marked sinus arrhythmia. Knowing that, the earlier beats deserve another look.
  if (svt::SinusArrhythmiaIsEstablished() || SvtPatternRelabelCount > 20) ScanBeats();
}

}  // namespace ecg
