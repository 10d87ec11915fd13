#include "record_passes/episodes/rhythm_episodes.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/episodes/episode_register.h"
#include "record_passes/episodes/mark_cleanup.h"
#include "record_passes/episodes/rhythm_terms.h"
#include "record_passes/stored_beats.h"
#include "recording/lead_limits.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace episodes {
namespace {

/// Number of the latest `depth` entries that pass a test.
int CountRecent(const BeatHistory& history, int depth, auto test) {
  return static_cast<int>(std::count_if(history.begin(), history.begin() + depth, test));
}

int CountPType(const BeatHistory& history, int depth, int p_type) {
  return CountRecent(history, depth, [p_type](const HistoryEntry& entry) { return entry.p_type == p_type; });
}

// ---- What both scans do

void FollowMark(EpisodeRegister& tracker, int beat) {
  tracker.Follow(RhythmMarks[beat] == kSinusArrhythmia ? kSinusRhythm : int{RhythmMarks[beat]}, beat);
  tracker.ForgetHistory();
}

/// Tells whether the P wave of this beat can end the running rhythm.
bool MayChangeRhythm(int beat, int rhythm) {
  constexpr CodeSet kEndedElsewhere{kFibrillationRhythm, kSupraventricularTachycardia, kVentricularRhythm, kPacedRhythm,
                                    kAberrantTachycardia};
  constexpr CodeSet kNotFromTheAtria{kVentricularBeat, kUncertainVentricularBeat, kPacedBeat, kMissedStimulusBeat,
                                     kUnconfirmedPacedBeat};
  const bool confirms_it = PWaveTypes[beat] == rhythm && (kAtrialRhythms | kAvRhythm).Has(rhythm);
  return !kEndedElsewhere.Has(rhythm) && !HasClass(beat, kNotFromTheAtria) && !confirms_it;
}

using BeatRule = void (*)(EpisodeRegister& tracker, int beat);

void Scan(EpisodeRegister& tracker, BeatRule at_mark, BeatRule at_other_beat) {
  tracker.BeginScan();
  for (int beat = PassStartBeat; beat < BeatCount; ++beat) {
    // With another conduction PQ and P are measured differently.
    if (BeatConductionCodes[beat] >= 0) tracker.ForgetHistory();
    if (RhythmMarks[beat] >= 0) {
      at_mark(tracker, beat);
    } else if (MayChangeRhythm(beat, tracker.Rhythm())) {
      if (HasClass(beat, kArtefactBeat) || BeatRR[beat] == 0) PWaveTypes[beat] = 0;
      at_other_beat(tracker, beat);
    }
    tracker.Remember(beat);
  }
}

// ---- The scan of P types

void FollowOrMergeMark(EpisodeRegister& tracker, int beat) {
  const int rhythm = tracker.Rhythm();
  const int last_mark = tracker.LastMarkBeat();
  if (RhythmMarks[beat] == rhythm && rhythm != kPacedRhythm && beat > last_mark) {
    RhythmMarks[beat] = kNoRhythmMark;
  } else if (RhythmMarks[beat] == kFibrillationRhythm) {
    // What had no name, or passed for a tachycardia, was the beginning of the fibrillation.
    const bool began_earlier = CodeSet{kUndeterminedRhythm, kSupraventricularTachycardia}.Has(rhythm) && last_mark > 0;
    if (began_earlier && beat > last_mark) {
      RhythmMarks[last_mark] = kFibrillationRhythm;
      RhythmMarks[beat] = kNoRhythmMark;
    }
    tracker.Follow(kFibrillationRhythm, began_earlier ? last_mark : beat);
  } else {
    FollowMark(tracker, beat);
  }
}

/// How many beats back the P type was first seen, with no other one in between.
int AgeOfPType(int p_type, int beat) {
  int age = 0;
  for (int earlier = beat - 1; earlier > 1; --earlier) {
    if (PWaveTypes[earlier] != p_type && PWaveTypes[earlier] != 0) break;
    if (PWaveTypes[earlier] == p_type) age = beat - earlier;
    if (RhythmMarks[earlier] >= 0) break;
  }
  return age;
}

/// Two slow beats with the same clear sinus P wave are enough for that rhythm.
bool SinusRhythmReturns(int beat, int rhythm) {
  const auto is_clear_sinus_beat = [](int other) {
    const int amplitude = BeatPAmplitudeSum[other];
    return PWaveTypes[other] == kSinusP && BeatRR[other] > Dur800 && amplitude >= BlockLimit24 &&
           amplitude > 3 * BeatAtrialWaveSum[other];
  };
  return (kAtrialRhythms | CodeSet{kUndeterminedRhythm, kAvRhythm}).Has(rhythm) && beat > 1 &&
         is_clear_sinus_beat(beat) && is_clear_sinus_beat(beat - 1) && BeatPLikePrevious[beat] == 1;
}

/// Tells whether a P type other than that of the running rhythm prevails among the latest beats.
bool PTypeTakesOver(int p_type, int rhythm, const BeatHistory& history) {
  if (rhythm == kMigrationRhythm) return false;
  const int in_two = CountPType(history, 2, p_type);
  const int in_four = CountPType(history, 4, p_type);
  const int in_five = CountPType(history, 5, p_type);
  const int loyal = CountRecent(history, 5, [&](const HistoryEntry& entry) {
    const bool both_atrial = kAtrialRhythms.Has(entry.p_type) && kAtrialRhythms.Has(rhythm);
    return rhythm > 0 && entry.p_type != p_type && (entry.p_type == rhythm || both_atrial);
  });

  if (rhythm != kSinusRhythm && p_type != 0 && in_two == 2 && in_five > 2 && loyal == 0) return true;
  if (kRhythmsOfAPType.Has(p_type) && (in_two == 2 || (in_two >= 1 && in_four >= 3))) return true;

  // An AV rhythm gives way more easily, even to P waves of no known type.
  if (rhythm != kAvRhythm || in_five < 2 || loyal >= 3) return false;
  const int with_p =
      CountRecent(history, 5, [](const HistoryEntry& entry) { return entry.p_type > 0 && entry.p_type < kNoPWave; });
  return p_type != 0 || (loyal == 0 && with_p >= 3);
}

void LookForNewPType(EpisodeRegister& tracker, int beat) {
  const int rhythm = tracker.Rhythm();
  // The monitoring has seen the type change here.
  const int announced = PTypeChangeCodes[beat] % 10;
  if (PTypeChangeCodes[beat] > 0 && announced != rhythm) {
    tracker.RecordRhythmEpisode(announced, beat, rhythm == kMigrationRhythm ? 0 : AgeOfPType(announced, beat));
    return;
  }

  const int p_type = PWaveTypes[beat];
  if (p_type == rhythm || (p_type == kSinusP && rhythm == kSinusTachycardia)) return;
  if (SinusRhythmReturns(beat, rhythm) || PTypeTakesOver(p_type, rhythm, tracker.History())) {
    tracker.RecordRhythmEpisode(p_type, beat, CountPType(tracker.History(), 5, p_type));
  }
}

// ---- The scan for a wandering pacemaker

/// How much the interval of an entry differs from that of the beat after it.
int IntervalChange(const BeatHistory& history, int entry, int beat) {
  return std::abs(history[entry].rr - (entry == 1 ? int{BeatRR[beat]} : history[entry - 1].rr));
}

/// P waves that keep changing their shape, together with the interval or with their type.
bool MigrationBegins(int beat, int rhythm, const BeatHistory& history) {
  int jumps = 0;
  int changed = 0;
  int loyal = 0;
  int lately_changed_twofold = 0;
  for (int entry = 1; entry <= BeatHistory::kLast; ++entry) {
    const int p_type = history[entry].p_type;
    const bool jump = IntervalChange(history, entry, beat) >= Dur60;
    if (jump) ++jumps;
    if (rhythm > 0 && p_type == rhythm) ++loyal;
    if (history[entry].p_recurrence != kUnlikeRecentP) continue;
    ++changed;
    const bool other_type = rhythm > 0 && p_type > 0 && p_type != rhythm;
    if (entry <= 5 && (jump || other_type)) ++lately_changed_twofold;
  }
  return (changed > 2 && jumps > 3 && loyal < 7) || lately_changed_twofold > 2;
}

bool MigrationEnds(int beat, const BeatHistory& history) {
  int steady_steps = 0;
  for (int entry = 1; entry <= 6; ++entry) {
    if (IntervalChange(history, entry, beat) <= Dur40) ++steady_steps;
  }
  const int unsettled = CountRecent(history, 5, [](const HistoryEntry& entry) {
    return entry.p_recurrence == kUnlikeRecentP || entry.p_type == HistoryEntry::kEmpty;
  });
  return unsettled < 2 || steady_steps < 2;
}

void EndMigration(EpisodeRegister& tracker, int beat) {
  const BeatHistory& history = tracker.History();
  const bool old_rhythm_is_back =
      kRhythmsOfAPType.Has(PreMigrationCode) && CountPType(history, 5, PreMigrationCode) >= 2;
  const int code = old_rhythm_is_back ? int{PreMigrationCode} : kUndeterminedRhythm;
  for (const HistoryEntry& entry : history) {
    const bool belongs_to_it = entry.p_recurrence != kUnlikeRecentP && (entry.p_type == code || entry.p_type == 0);
    if (!belongs_to_it || beat < 2 || RhythmMarks[beat - 1] != kNoRhythmMark) break;
    --beat;
  }
  tracker.RecordRhythmEpisode(code, beat);
}

void LookForMigration(EpisodeRegister& tracker, int beat) {
  const int rhythm = tracker.Rhythm();
  if (BeatPRecurrence[beat] == kUnlikeRecentP && rhythm <= kDoubtfulAtrialRhythm) {
    if (!MigrationBegins(beat, rhythm, tracker.History())) return;
    PreMigrationCode = rhythm;
    tracker.RecordRhythmEpisode(kMigrationRhythm, beat);
  } else if (BeatPRecurrence[beat] == kLikeRecentP && rhythm == kMigrationRhythm) {
    if (MigrationEnds(beat, tracker.History())) EndMigration(tracker, beat);
  }
}

void ScanPTypeEpisodes(EpisodeRegister& tracker) { Scan(tracker, FollowOrMergeMark, LookForNewPType); }
void ScanMigrationEpisodes(EpisodeRegister& tracker) { Scan(tracker, FollowMark, LookForMigration); }

/// Adds up the episodes that end in this pass, by their marks. At first `rhythm` is in force, since the beat `start`.
void TotalEpisodes(int rhythm, int start) {
  constexpr CodeSet kTotalled = kAtrialRhythms | CodeSet{kMigrationRhythm, kAvRhythm};
  EpisodeCounts.Fill(0);
  EpisodeSeconds.Fill(0);
  for (int beat = std::max(start, 1); beat < BeatCount; ++beat) {
    const int mark = RhythmMarks[beat];
    if (mark == kNoRhythmMark || mark == rhythm) continue;
    if (kTotalled.Has(rhythm) && beat > start) {
      ++EpisodeCounts[rhythm];
      EpisodeSeconds[rhythm] += SecondOfBeat(beat) - SecondOfBeat(start);
    }
    rhythm = mark;
    start = beat;
  }
}

/// Turns the lengths into minutes, at least one.
void ReportRhythmDurations() {
  for (int rhythm = EpisodeCounts.kFirst; rhythm <= EpisodeCounts.kLast; ++rhythm) {
    if (EpisodeCounts[rhythm] == 0) continue;
    EpisodeSeconds[rhythm] = std::max(RoundHalfEven(EpisodeSeconds[rhythm] * (1.0 / 60)), 1);
  }
}

}  // namespace
}  // namespace episodes

void AnalyzeRhythmEpisodes() {
  using namespace episodes;
  // Read before the scans, which change both when they mark a stored beat.
  const int first_rhythm = PassStartRhythm;
  const int its_start = StoredMarkBeat;
  EpisodeRegister tracker;
  ScanPTypeEpisodes(tracker);
  ScanMigrationEpisodes(tracker);

  CorrectRhythmStartBeats();
  ConsolidateRhythmMarks();
  ConsolidateConductionMarks();
  TotalEpisodes(first_rhythm, its_start);
  if (!PassesTakeParts()) ReportRhythmDurations();
}

}  // namespace ecg
