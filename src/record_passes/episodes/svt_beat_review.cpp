// Is a supposed supraventricular extrasystole only the fast phase of a sinus arrhythmia? The evidence is tried from the
// strongest to the weakest: the swings of the rhythm, the course of the intervals next to the beat, its P wave.

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/episodes/rhythm_terms.h"
#include "record_passes/episodes/rr_patterns.h"
#include "record_passes/episodes/svt_review.h"
#include "record_passes/stored_beats.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::svt {
namespace {

using episodes::kForeignClasses;

/// Beats whose own interval says nothing of the rhythm.
constexpr CodeSet kUntimelyClasses = kForeignClasses | kSupraventricularGroup;

/// The nearest of the three beats on one side (1 or -1) whose interval the beat can be measured against.
int ReferenceBeat(int beat, int side) {
  // The search stops at the third beat whatever its class. With an artefact at 99 and a
  // supraventricular beat at 98, the reference before beat 100 is 97, unchecked.
  constexpr CodeSet kPassedOver = kSupraventricularGroup | CodeSet{kArtefactBeat, kUncertainVentricularBeat};
  int distance = 1;
  while (distance < 3 && HasClass(beat + side * distance, kPassedOver)) ++distance;
  return beat + side * distance;
}

// Where a beat lies in the runs of RRPatternTable. kAtTrough holds for each beat of a run next to
// a trough, not just for the shortest one.
enum class PlaceInSwing { kOutside, kShortening, kLengthening, kAtTrough };

PlaceInSwing PlaceOf(int beat) {
  using enum PlaceInSwing;
  // Searched from the last row, so that a beat at the border of two runs gets the place in the
  // later one. The long end belongs to neither kind of run, the short end to both.
  for (int row = RRPatternCount; row >= 1; --row) {
    const RRPattern& run = RRPatternTable[row];
    if (run.Kind == kShorteningRun && run.LongBeat < beat && beat <= run.ShortBeat)
      return TroughFollowsRun(row) ? kAtTrough : kShortening;
    if (run.Kind == kLengtheningRun && run.ShortBeat <= beat && beat < run.LongBeat)
      return TroughFollowsRun(row - 1) ? kAtTrough : kLengthening;
  }
  return kOutside;
}

/// Number of troughs that come close to this interval.
int CountTroughs(int rr) {
  int count = 0;
  for (int row = 1; row <= RRPatternCount; ++row) {
    const int trough = RRPatternTable[row].ShortBeat;
    // Neighbouring runs can share a trough, so one that lies at most two beats behind that of the
    // row before isn't counted again. Of short beats at 50, 52 and 60, the first and the last
    // count.
    const bool is_new = row == 1 || RRPatternTable[row - 1].ShortBeat + 2 < trough;
    // There is only an upper limit: for an interval of 100, a trough of 70 counts as well as one
    // of 114.
    if (is_new && BeatRR[trough] < 1.15 * rr) ++count;
  }
  return count;
}

enum class Degree { kNone, kSlight, kMarked };

/// How the intervals go on behind the beat.
enum class Course { kUnclear, kStaysFast, kSlowsGradually };

// Reviews one beat. The reference beats are chosen on construction, from the classes of that
// moment. The measured members hold defaults until MeasureSurroundings and then MeasureTiming have
// run, so the Weigh methods must come after both.
class BeatReview {
 public:
  explicit BeatReview(int beat) : beat_(beat) {}

  // The cheap tests on the neighbours come first and can end the review. A beat whose P wave is
  // merely compatible with sinus rhythm has one chance, the swings, and becomes no more than a
  // variant there; the later steps need supporting evidence.
  void Run(int rhythm) {
    DropLoneMixedPairMark();
    if (OnlySeemsEarly()) return Relabel(beat_, kNormalBeat);
    if (IsClearlyPremature() || !MarkAllowsSinusOrigin()) return;
    const SinusEvidence evidence = RateSinusEvidence(beat_, rhythm);
    if (evidence == SinusEvidence::kAgainst) return;
    // MeasureSurroundings counts the runs of this table, so it has to reach far enough ahead
    // before that.
    RenewRRPatterns(beat_, 100);
    if (IsCompensated()) return;

    MeasureSurroundings();
    if (FitsTheSwings()) {
      ++SvtPatternRelabelCount;
      return MakeSinusBeat(evidence == SinusEvidence::kSupporting ? kNormalBeat : kSupraventricularVariantBeat);
    }
    if (evidence != SinusEvidence::kSupporting) return;

    MeasureTiming();
    WeighCourseBehind();
    // The class is read anew, since WeighCourseBehind may just have made this a normal beat.
    if (HasClass(beat_, kSupraventricularGroup)) WeighAllTiming();
    if (HasClass(beat_, kSupraventricularBeat) && HasSinusPWave() && IsHardlyEarly()) {
      BeatClasses[beat_] = kSupraventricularVariantBeat;
      ++SvtTimingEvidenceCount;
    }
  }

 private:
  // The interval of a beat is the one that ends with it: RR() leads to the beat, RR(1) is the
  // possible pause behind it.
  int RR(int offset = 0) const { return BeatRR[beat_ + offset]; }
  /// Intervals counted from the two reference beats.
  int RRBefore(int offset = 0) const { return BeatRR[before_ + offset]; }
  int RRBehind(int offset = 0) const { return BeatRR[behind_ + offset]; }
  bool Is(int offset, CodeSet classes) const { return HasClass(beat_ + offset, classes); }
  bool IsTimely(int offset) const { return !Is(offset, kUntimelyClasses); }

  /// What was the pause of an extrasystole is then a long interval in its own right.
  void MakeSinusBeat(int beat_class) {
    Relabel(beat_, beat_class);
    // With an interval of 100, the next beat becomes a late one if its own interval is above 140,
    // and only if it was normal before.
    if (Is(1, kNormalBeat) && RR(1) > 1.4 * RR()) Relabel(beat_ + 1, kLateBeat);
  }

  // ---- What is plain from the neighbours

  void DropLoneMixedPairMark() {
    // A mixed pair needs a ventricular beat next to this one. If the mark stayed, WeighAllTiming,
    // which asks for kNoMark, could make the beat no more than a variant.
    if (HasMark(beat_, kMixedPairMark) && !Is(-1, kVentricularGroup) && !Is(1, kVentricularGroup))
      EctopyMarks[beat_] = kNoMark;
  }

  /// Its interval is measured from an artefact or an interpolated beat.
  bool OnlySeemsEarly() const {
    const int both = RR(-1) + RR();
    // A foreign beat has split one normal interval in two. With 40 and 60 around it and 100 both
    // before and behind, the sum of 100 lies between 80 and 130, so the beat came in time.
    const bool both_make_one = 0.8 * RR(1) < both && both < 1.3 * RR(1) && (both < 1.3 * RR(-2) || both < 1.3 * RR(2));
    if (Is(-1, kForeignClasses) && both_make_one) return true;
    const bool with_pause =
        1.3 * RR() <= RR(1) && RR(1) >= 1.2 * RR(2) && !Is(1, kArtefactBeat) && !Is(2, kArtefactBeat);
    // After two artefacts the interval proves nothing, and only a pause behind the beat can still
    // speak for an extrasystole.
    return Is(-1, kArtefactBeat) && Is(-2, kArtefactBeat) && !with_pause;
  }

  bool IsClearlyPremature() const {
    // Intervals of 100, 100, 100, then 60 for the beat, then 100 and 100 meet all three
    // conditions: 90 is below 100, the rhythm before was steady, and it is back at once. No P wave
    // is asked for then.
    const bool very_early = 1.5 * RR() < RR(-1) || 1.6 * RR() < RR(-2);
    const bool steady_before = 1.2 * RR(-1) > RR(-2) && 1.2 * RR(-2) > RR(-3);
    const bool back_at_once = 1.15 * RR(1) > RR(-1) && RR(2) < 1.2 * RR(1);
    return very_early && steady_before && back_at_once;
  }

  bool MarkAllowsSinusOrigin() const {
    return HasMark(beat_, {kNoMark, kInterpolatedMark, kPairMark, kMixedPairMark, kFourBeatPeriodMark}) ||
           (HasMark(beat_, kRunMark) && PWaveTypes[beat_] == kSinusP);
  }

  /// Early out of a rhythm that wasn't speeding up, with one long interval behind it.
  bool IsCompensated() const {
    // With 100 and 100 before, 80 for the beat, then 120 and 100, the beat is compensated: 88 <
    // 100, 120 > 107, 100 < 102 and 100 < 104. Had the earlier interval been 110, the rhythm would
    // have been speeding up, and the review would go on.
    const bool back_to_rhythm = RRBehind(1) < 1.04 * RRBefore() ||
                                (HasClass(before_, kSupraventricularBeat) && RRBehind(1) < 1.04 * RRBefore(-1));
    return 1.1 * RR() < RRBefore() && RRBehind() > 1.07 * RRBefore() && RRBefore(-1) < 1.02 * RRBefore() &&
           back_to_rhythm;
  }

  // ---- The swings of the rhythm

  /// How often the rhythm takes steps of two thirds of those to and from the beat.
  void MeasureSurroundings() {
    // With 100 before the beat, 80 for it and 120 behind, the limits are 13 and 26. For a beat
    // that isn't shorter than its surroundings they are zero or negative, and hardly hold back a
    // run.
    const int drop_limit = RoundHalfEven(0.65 * (RRBefore() - RR()));
    const int rise_limit = RoundHalfEven(0.65 * (RRBehind() - RR()));
    steep_drops_ = CountSteepRuns(kShorteningRun, drop_limit);
    steep_rises_ = CountSteepRuns(kLengtheningRun, rise_limit);
    swings_ = CountSwings(kShorteningRun, rise_limit);
    place_ = PlaceOf(beat_);
    steps_ = ComputeRRWindowStats(beat_, drop_limit, rise_limit);
  }

  bool FitsTheSwings() const {
    const bool irregular = steps_.RRMeanStep > Dur75 || steps_.RRLargeStepPercent > 20 ||
                           (steps_.RRDropPercent > 3 && steps_.RRRisePercent > 3) || steps_.RRDropPercent > 5;
    // A beat outside the runs can't pass. At a trough three steep drops are enough; within a run
    // it takes four steps of its own direction.
    const bool its_step_is_usual = (place_ == PlaceInSwing::kAtTrough && steep_drops_ > 2) ||
                                   (place_ == PlaceInSwing::kShortening && steep_drops_ > 3) ||
                                   (place_ == PlaceInSwing::kLengthening && steep_rises_ > 3);
    // More than one trough is required, so that the beat's own swing can't serve as the proof that
    // such swings are usual.
    return irregular && swings_ > 3 && its_step_is_usual && CountTroughs(RR()) > 1;
  }

  // ---- The intervals next to the beat

  Degree Irregularity() const {
    // The names are bound in the order in which RRWindowStats declares its fields. Swapping two
    // fields there would compile and silently apply the wrong limits here.
    const auto [mean_step, large_steps, drops, rises] = steps_;
    if (mean_step > Dur125 || large_steps > 30 || (drops > 5 && rises > 5) || drops > 10) return Degree::kMarked;
    return mean_step > Dur50 || (mean_step > Dur35 && large_steps > 10) || drops > 5 ? Degree::kSlight : Degree::kNone;
  }

  bool EarlierBeatWasAsFast() const {
    for (int back = 1; back <= 4; ++back) {
      const double share = back == 1 ? 0.92 : 0.9;
      // The interval of a beat that follows a foreign one is measured from that foreign beat, so
      // it is no yardstick. For an earlier interval of 100 the beat needs more than 90, or more
      // than 92 when it is the one directly before.
      if (IsTimely(-back) && !Is(-back - 1, kForeignClasses) && RR() > share * RR(-back)) return true;
    }
    return false;
  }

  /// Whether the rhythm was speeding up before the beat.
  Degree Acceleration() const {
    if (Is(-1, kVentricularGroup)) return Degree::kNone;
    // Intervals of 130, 125 and 100 up to the reference beat meet the first line, as 120 < 125 <
    // 130. Intervals of 125, 112 and 100 meet the second, with 110 < 112 and 123.2 < 125.
    if ((1.2 * RRBefore() < RRBefore(-1) && RRBefore(-1) < RRBefore(-2)) ||
        (1.1 * RRBefore() < RRBefore(-1) && 1.1 * RRBefore(-1) < RRBefore(-2)))
      return Degree::kMarked;

    const bool small_step = RR(-2) - Dur50 > RR(-1);
    const bool one_step = 1.1 * RR(-1) < RR(-2) && IsTimely(-3);
    const bool two_steps = (1.05 * RR(-1) < RR(-2) && 1.02 * RR(-2) < RR(-3)) || (small_step && 1.05 * RR(-2) < RR(-3));
    // The step before the beat has to continue in or behind it: after an interval of 100, the beat
    // and the next one must together take less than 190, or the next must be clearly shorter
    // still.
    const bool goes_on = small_step && IsTimely(-3) && (1.05 * RR(1) < RR() || RR() + RR(1) < 1.9 * RR(-1));
    const bool earlier_step = IsTimely(-4) && RR(-3) - Dur100 > RR(-2) && RR(-2) + Dur20 > RR(-1);
    return one_step || two_steps || goes_on || earlier_step ? Degree::kSlight : Degree::kNone;
  }

  Course CourseBehind() const {
    const bool sinus_beats_follow = !HasClass(behind_, kVentricularGroup) && !HasClass(behind_ + 1, kUntimelyClasses);
    // An interval of 80 followed by 78, 85 and 86 stays fast, since 0.92 of the last two is 78.2
    // and 79.1.
    const bool as_fast = RRBehind() < RR() && 0.92 * RRBehind(1) <= RR() && 0.92 * RRBehind(2) <= RR();
    if (sinus_beats_follow && as_fast && 1.5 * RR() > RR(-1)) return Course::kStaysFast;

    // An interval of 80 followed by 86 and 92 slows by steps: 86 > 84 and 92 > 90.3. An
    // extrasystole would have its longest interval at once.
    const bool by_steps = RRBehind() > 1.05 * RR() && RRBehind(1) > 1.05 * RRBehind();
    // The second interval must be long too, which a single pause doesn't give. With 100 before,
    // 125 and 118 behind will do: 118 > 115 and 129.8 > 125.
    const bool stays_slow = RRBehind(1) > 1.15 * RRBefore() && 1.1 * RRBehind(1) > RRBehind();
    return !Is(1, kVentricularGroup) && (by_steps || stays_slow) ? Course::kSlowsGradually : Course::kUnclear;
  }

  void MeasureTiming() {
    // This reads steps_, which MeasureSurroundings has filled.
    irregularity_ = Irregularity();
    acceleration_ = Acceleration();
    course_ = CourseBehind();
    const bool steady_behind = RR() > 0.9 * RR(1) && RR() > 0.92 * RR(2) && RR() > 0.9 * RR(3);
    sinus_like_behind_ = steady_behind || course_ != Course::kUnclear;
    sinus_like_before_ = EarlierBeatWasAsFast() || acceleration_ != Degree::kNone;
  }

  void WeighCourseBehind() {
    if (!sinus_like_behind_) return;
    // Counted even if the class stays as it is, and a later step may count the same beat again.
    // The sum decides SinusArrhythmiaIsEstablished, and so how lenient IsHardlyEarly is.
    ++SvtTimingEvidenceCount;
    const bool drifts_into_fast_phase = irregularity_ != Degree::kNone && course_ == Course::kStaysFast &&
                                        !Is(-3, kVentricularGroup | kSupraventricularBeat) && RR(-2) - Dur25 > RR(-1);
    const bool many_swings = swings_ > 10;
    if (sinus_like_before_ || drifts_into_fast_phase || (many_swings && Is(0, kSupraventricularVariantBeat))) {
      MakeSinusBeat(kNormalBeat);
    } else if (many_swings) {
      Relabel(beat_, kSupraventricularVariantBeat);
    }
  }

  void WeighAllTiming() {
    // Without any sign of a sinus rhythm on either side, only a markedly irregular rhythm keeps
    // the beat under consideration.
    if (!sinus_like_behind_ && !sinus_like_before_ && irregularity_ != Degree::kMarked) return;
    const bool in_usual_drop =
        (place_ == PlaceInSwing::kShortening || place_ == PlaceInSwing::kAtTrough) && steep_drops_ > 10;
    const bool not_early = RR(-1) <= RR() && IsTimely(-1);
    if (!in_usual_drop && !not_early && acceleration_ != Degree::kMarked && irregularity_ != Degree::kMarked) return;

    ++SvtTimingEvidenceCount;
    // An interval of 95 before a next one of 100 leaves no pause. Full return to a normal beat
    // also takes a P wave that isn't unlike the recent ones and no ectopy mark; otherwise the beat
    // becomes a variant.
    const bool no_pause = Is(1, {kNormalBeat, kArtefactBeat}) && RR() > 0.9 * RR(1);
    if (no_pause && BeatPRecurrence[beat_] != kUnlikeRecentP && HasMark(beat_, kNoMark)) {
      MakeSinusBeat(kNormalBeat);
    } else {
      BeatClasses[beat_] = kSupraventricularVariantBeat;
    }
  }

  // ---- The P wave

  bool HasPAndPQOf(int other) const {
    return BeatPQ[other] - Dur30 < BeatPQ[beat_] && BeatPQ[beat_] < BeatPQ[other] + Dur40 &&
           PWaveTypes[other] == PWaveTypes[beat_];
  }

  bool HasSinusPWave() const {
    const bool clear = PWaveTypes[beat_] != 0 && BeatPAmplitudeSum[beat_] > BlockLimit24;
    // Likeness to the previous P wave is asked for only if that one matched the sinus P, as an
    // ectopic one would be the wrong model.
    const bool unchanged =
        BeatPRecurrence[beat_] != kUnlikeRecentP && (BeatPLikePrevious[beat_] == 1 || BeatPMatch[beat_ - 1] != kSinusP);
    return clear && unchanged && BeatPMatch[beat_] == kSinusP && (HasPAndPQOf(beat_ - 1) || HasPAndPQOf(beat_ - 2));
  }

  /// The earlier the beat, the less of a pause may follow it.
  bool IsHardlyEarly() const {
    int shorter = RR(-1);
    int longer = RR(-1);
    // The variables are captured by reference, so the calls further down see the widened range. At
    // first both are the previous interval: with 100, a beat of 88 may be followed by less than
    // 115, one of 84 only by less than 110.
    const auto within = [&](double earliness, double pause) {
      return earliness * RR() > shorter && RRBehind() < pause * longer;
    };
    if (within(1.15, 1.15) || within(1.2, 1.1) || within(1.1, 1.2)) return true;
    if (!SinusArrhythmiaIsEstablished()) return false;
    // In an established arrhythmia the more favourable of two yardsticks counts on each side. With
    // 100 before and a reference of 90, a beat of 76 passes the first pair (91.2 > 90) if less
    // than 120 follows.
    shorter = std::min<int>(shorter, BeatReferenceRR[beat_]);
    longer = std::max<int>(longer, BeatReferenceRR[beat_]);
    return within(1.2, 1.2) || within(1.27, 1.17) || within(1.17, 1.3);
  }

  // Must stay the first member: the initialisers of the next two read it, and members are
  // initialised in the order of declaration.
  const int beat_;
  // The reference beats lie at most three beats away, and intervals up to two beats beyond them
  // are read. That uses up the five stored beats on either side.
  const int before_ = ReferenceBeat(beat_, -1);
  const int behind_ = ReferenceBeat(beat_, 1);

  int steep_drops_ = 0;
  int steep_rises_ = 0;
  int swings_ = 0;
  PlaceInSwing place_ = PlaceInSwing::kOutside;
  RRWindowStats steps_;

  Degree irregularity_ = Degree::kNone;
  Degree acceleration_ = Degree::kNone;
  Course course_ = Course::kUnclear;
  bool sinus_like_before_ = false;
  bool sinus_like_behind_ = false;
};

}  // namespace

// Beats marked as bigeminy or trigeminy keep their class, whatever their P wave or timing.
void ReviewSupraventricularBeat(int beat, int rhythm) {
  if (HasClass(beat, kSupraventricularGroup) && HasOtherMark(beat, {kBigeminyMark, kTrigeminyMark}))
    BeatReview(beat).Run(rhythm);
}

}  // namespace ecg::svt
