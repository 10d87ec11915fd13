#include "record_passes/durations/rhythm_durations.h"

#include <algorithm>
#include <optional>

#include "monitoring/beat_pass.h"
#include "record_passes/durations/run_rhythm.h"
#include "record_passes/durations/ventricular_run.h"
#include "record_passes/stored_marks.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"

namespace ecg {
namespace durations {
namespace {

/// The bookkeeping of one run during the walk.
class FollowedRun {
 public:
  FollowedRun(EctopicRun& run, Integer& open_start)
      : run_(run), open_start_(open_start), is_carried_over_(PassesTakeParts() && open_start > 0) {
    ClearCounts();
  }

  bool IsEmpty() const { return run_.Beats == 0; }
  bool IsLong() const { return run_.Beats >= std::max<int>(ParoxysmRunLength, 1); }
  bool IsCarriedOver() const { return is_carried_over_; }
  bool IsOpenEpisode() const { return open_start_ > 0; }

  /// Takes up the episode that the previous part has left open. Returns the beat behind it.
  int Resume(CodeSet classes) {
    run_.FirstBeat = open_start_;
    for (int beat = run_.FirstBeat; beat <= run_.LastBeat; ++beat) {
      if (HasClass(beat, classes)) Count(beat);
    }
    return run_.LastBeat + 1;
  }

  void Begin(int beat, int base_rhythm) {
    run_.FirstBeat = beat;
    run_.BaseRhythm = base_rhythm;
  }

  void ExtendTo(int beat) {
    run_.LastBeat = beat;
    run_.OtherBeats = run_.SlowBeats = run_.FastBeats = 0;
  }

  void Count(int beat) {
    ++run_.Beats;
    run_.RrSum += BeatRR[beat];
  }

  /// A beat of one of these classes is slow a little above the pace of the run; any other has to be well above it.
  void Interrupt(int beat, CodeSet steady_classes) {
    ++run_.OtherBeats;
    if (BeatRR[beat] > (HasClass(beat, steady_classes) ? 1.1 : 1.3) * run_.MeanRr()) ++run_.SlowBeats;
  }

  /// Marks the run as that episode; see MarkRhythmEpisode.
  std::optional<int> Mark(const RunEpisode& episode, MarkEditor& marks) {
    is_carried_over_ = false;
    return MarkRhythmEpisode(episode, run_, marks);
  }

  /// What the previous part has left open is no episode after all. Left standing, it would keep this part and all later
  /// ones from being searched.
  void GiveUpCarriedEpisode() {
    if (is_carried_over_) open_start_ = 0;
    is_carried_over_ = false;
  }

  void Drop() {
    GiveUpCarriedEpisode();
    ClearCounts();
  }

 private:
  void ClearCounts() { run_.Beats = run_.RrSum = run_.OtherBeats = run_.SlowBeats = run_.FastBeats = 0; }

  EctopicRun& run_;
  Integer& open_start_;
  bool is_carried_over_;
};

class RunWalk {
 public:
  void Walk() {
    if (atrial_.IsCarriedOver()) {
      beat_ = atrial_.Resume(kSupraventricularGroup);
    } else if (ventricular_.IsCarriedOver()) {
      beat_ = ventricular_.Resume(kVentricularGroup);
    }
    for (; beat_ < BeatCount; ++beat_) {
      if (IsMarkedBeat(beat_)) {
        EndRunsAtMark();
      } else {
        if (FollowsAtrialRuns()) FollowAtrialRun();
        FollowVentricularRun();
      }
      // The mark of such a beat names its conduction, and no pattern of extrasystoles.
      if (HasClass(beat_, kConductionBeat) && EctopyMarks[beat_] > kWorseConduction)
        EctopyMarks[beat_] = ConductionCode;
    }
    if (ventricular_.IsLong() && !ventricular_.IsOpenEpisode()) {
      HandOnVentricularRun();
    } else if (atrial_.IsLong() && !atrial_.IsOpenEpisode()) {
      HandOnAtrialRun(0);
    }
  }

 private:
  // ---- Finished runs

  void HandOnVentricularRun() {
    if (const std::optional<RunEpisode> episode = CloseEctopicEpisode()) {
      rhythm_ = ventricular_.Mark(*episode, marks_).value_or(rhythm_);
    }
    ventricular_.GiveUpCarriedEpisode();
  }

  /// The walk goes on behind the episode, which may reach further than the run did.
  void HandOnAtrialRun(int closing_mark) {
    const std::optional<RunEpisode> episode = ScanRhythmEpisode(closing_mark);
    if (episode && episode->rhythm != kSinusArrhythmia) rhythm_ = atrial_.Mark(*episode, marks_).value_or(rhythm_);
    atrial_.GiveUpCarriedEpisode();
    if (episode) beat_ = atrial_.IsOpenEpisode() ? int{BeatCount} : std::max<int>(beat_, SvRun.LastBeat);
  }

  void EndRunsAtMark() {
    const int mark = RhythmMarks[beat_];
    if (mark >= 0) rhythm_ = mark;
    if (mark == kPacedRhythm) AtrialState = PacingStateMarks[beat_];
    if (ventricular_.IsLong()) {
      HandOnVentricularRun();
    } else if (atrial_.IsLong()) {
      ventricular_.Drop();
      HandOnAtrialRun(std::max(mark, 0));
    }
    atrial_.Drop();
    ventricular_.Drop();
  }

  // ---- The supraventricular run

  /// Not within a fibrillation, unless that is the open run itself.
  bool FollowsAtrialRuns() const {
    if (OpenAfEpisodeStart > 0 && beat_ >= OpenAfEpisodeStart) return false;
    return rhythm_ != kFibrillationRhythm || (PassesTakeParts() && atrial_.IsOpenEpisode() && !atrial_.IsEmpty());
  }

  bool JoinsAtrialRun() const {
    const bool is_uncertain_but_narrow =
        HasClass(beat_, kUncertainVentricularBeat) && BeatForm[beat_] == kMainForm && SvRun.Beats >= VRun.Beats;
    return (HasClass(beat_, kSupraventricularGroup) || is_uncertain_but_narrow) &&
           (HasMark(beat_, kRunMarks) || (HasMark(beat_, kPairMark) && SvRun.Beats > 1));
  }

  bool IsBackAtOldPace() const {
    constexpr CodeSet kOnTimeClasses =
        kSteadyAtrialClasses | CodeSet{kMissedStimulusBeat, kUnconfirmedPacedBeat, kPseudofusionBeat};
    const int rr = BeatRR[beat_];
    return HasClass(beat_, kOnTimeClasses) && 1.25 * rr > BeatReferenceRR[beat_] && rr > 1.2 * SvRun.MeanRr();
  }

  static bool HasAtrialRunEnded() {
    const int outsiders = SvRun.FastBeats + SvRun.OtherBeats;
    return SvRun.SlowBeats >= SvRunGapLimit || (SvRun.OtherBeats > 1 && SvRun.OtherBeats >= SvRunGapLimit) ||
           (outsiders > 2 && outsiders > SvRunGapLimit);
  }

  void FollowAtrialRun() {
    if (JoinsAtrialRun()) {
      if (atrial_.IsEmpty()) atrial_.Begin(beat_, rhythm_);
      atrial_.ExtendTo(beat_);
      atrial_.Count(beat_);
      return;
    }
    if (atrial_.IsEmpty()) return;

    const bool might_belong = HasClass(beat_, {kArtefactBeat, kSupraventricularBeat, kUncertainVentricularBeat}) &&
                              BeatRR[beat_] < 1.2 * SvRun.MeanRr();
    if (might_belong) {
      ++SvRun.FastBeats;
    } else {
      atrial_.Interrupt(beat_, kSteadyAtrialClasses);
    }

    if (!atrial_.IsLong() && IsBackAtOldPace()) {
      atrial_.Drop();
      if (VRun.FirstBeat < SvRun.LastBeat && !ventricular_.IsLong()) ventricular_.Drop();
    } else if (HasAtrialRunEnded()) {
      const bool lies_in_other_run = ventricular_.IsLong() && VRun.FirstBeat < SvRun.FirstBeat;
      const bool is_handed_on = atrial_.IsLong() && !lies_in_other_run;
      if (is_handed_on) HandOnAtrialRun(0);
      if (!is_handed_on || !atrial_.IsOpenEpisode()) atrial_.Drop();
    }
  }

  // ---- The ventricular run

  bool JoinsVentricularRun() const {
    if (!HasMark(beat_, kRunMarks)) return false;
    if (HasClass(beat_, {kVentricularBeat, kAberrantBeat})) return true;
    if (HasClass(beat_, kConductionBeat)) return !ventricular_.IsEmpty();
    // In a fibrillation an uncertain beat is too little to begin a run with.
    const bool is_wide = QrsDuration(beat_) > Dur100;
    return HasClass(beat_, kUncertainVentricularBeat) && is_wide &&
           (rhythm_ != kFibrillationRhythm || !ventricular_.IsEmpty());
  }

  /// The first beat of a run often lacks its mark, or passes for a single beat of changed conduction.
  int StartOfVentricularRun() const {
    const bool began_earlier = HasClass(beat_ - 1, kVentricularGroup) ||
                               (HasClass(beat_ - 1, kConductionBeat) && HasOtherClass(beat_ - 2, kConductionBeat));
    return began_earlier ? beat_ - 1 : beat_;
  }

  void FollowVentricularRun() {
    if (JoinsVentricularRun()) {
      if (ventricular_.IsEmpty()) ventricular_.Begin(StartOfVentricularRun(), rhythm_);
      ventricular_.ExtendTo(beat_);
      if (!HasClass(beat_, kConductionBeat)) ventricular_.Count(beat_);
      return;
    }
    constexpr CodeSet kNeutralClasses = kVentricularGroup | CodeSet{kArtefactBeat, kParasystolicBeat};
    if (ventricular_.IsEmpty() || HasClass(beat_, kNeutralClasses)) return;

    ventricular_.Interrupt(beat_, kRhythmClasses);
    if (!ventricular_.IsLong()) {
      if (SvRun.FirstBeat < VRun.LastBeat && !atrial_.IsLong() && VRun.Beats > 1) atrial_.Drop();
      ventricular_.Drop();
    } else if (VRun.OtherBeats > VRunGapLimit || VRun.SlowBeats >= VRunGapLimit) {
      EndVentricularRun();
    }
  }

  void EndVentricularRun() {
    const bool lies_in_other_run = atrial_.IsLong() && SvRun.FirstBeat < VRun.FirstBeat;
    if (lies_in_other_run) {
      ventricular_.Drop();
      return;
    }
    HandOnVentricularRun();
    if (!ventricular_.IsOpenEpisode()) ventricular_.Drop();
    if (SvRun.FirstBeat < VRun.LastBeat) atrial_.Drop();
  }

  /// Beats that keep to the pace of the rhythm around a supraventricular run.
  static constexpr CodeSet kSteadyAtrialClasses{kNormalBeat, kLateBeat, kPauseBeat, kConductionBeat, kPacedBeat};

  FollowedRun atrial_{SvRun, OpenSvEpisodeStart};
  FollowedRun ventricular_{VRun, OpenVEpisodeStart};
  MarkEditor marks_;
  int beat_ = PassStartBeat;
  /// The rhythm in force there.
  int rhythm_ = PassStartRhythm;
};

const char* DurationLabel(int rhythm) {
  switch (rhythm) {
    case kAtrialRhythm:
      return "Продолжительность предсердного ритма ";
    case kFibrillationRhythm:
      return "Продолжительность мерцат.аритмии тахиформы ";
    case kSupraventricularTachycardia:
      return "Продолжительность наджел. тахикардии ";
    case kVentricularRhythm:
      return "Продолжительность желудочкового ритма ";
    default:
      return "";
  }
}

}  // namespace
}  // namespace durations

void RhythmDurationsSummary() {
  RhythmDurations.Fill(0);
  RhythmEpisodeCounts.Fill(0);
  durations::RunWalk().Walk();
  if (PassesTakeParts()) return;
  for (int rhythm = kUndeterminedRhythm; rhythm <= kSinusArrhythmia; ++rhythm) {
    if (RhythmEpisodeCounts[rhythm] > 0)
      RhythmDurations[rhythm] = std::max(RoundHalfEven(RhythmDurations[rhythm] / 60.0), 1);
  }
}

std::string RhythmDurationLine(int rhythm) {
  return durations::DurationLabel(rhythm) + std::to_string(RhythmDurations[rhythm]) + " мин,  " +
         std::to_string(RhythmEpisodeCounts[rhythm]) + " эпизодов";
}

}  // namespace ecg
