#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/beat_tables.h"

namespace ecg {

/// Heart rate of the latest beats that were put forward as an AV rhythm. It grades the episodes of other rhythms too.
RECORDED(Integer) AvRate;
/// The rhythm that the latest migration of the pacemaker started from.
RECORDED(SmallInt) PreMigrationCode;

namespace episodes {

/// A beat that a scan has passed.
struct HistoryEntry {
  /// As in PWaveTypes and BeatPRecurrence; both 0 for a beat whose P wave says nothing about the rhythm.
  int p_type = kEmpty;
  int p_recurrence = 0;
  int rr = 0;

  static constexpr int kEmpty = -1;
};
/// 1 is the most recent one.
using BeatHistory = Table<HistoryEntry, 1, 10>;

/// Keeps track of the rhythm while a scan goes over the beats, and writes the episodes that the scan finds.
class EpisodeRegister {
 public:
  /// Starts from PassStartRhythm, with an empty history.
  void BeginScan();

  /// The rhythm in force, and the beat of the latest mark.
  int Rhythm() const { return rhythm_; }
  int LastMarkBeat() const { return last_mark_beat_; }
  /// Takes note of a mark that is there already.
  void Follow(int rhythm, int mark_beat);

  const BeatHistory& History() const { return history_; }
  void Remember(int beat);
  void ForgetHistory() { history_ = {}; }

  /// Opens an episode of a rhythm that was noticed at a beat. Its first beat is sought before that one; beats of other
  /// P types are passed over only within `back_scan_limit` beats. An AV rhythm that is too fast becomes another rhythm
  /// or is refused, as is a doubtful atrial rhythm whose P wave hasn't changed enough.
  void RecordRhythmEpisode(int code, int detection_beat, int back_scan_limit = 0);

 private:
  int JudgeAvRate(int detection_beat) const;
  int FindStart(int code, int detection_beat, int back_scan_limit) const;
  bool AcceptDoubtfulAtrialRhythm(int start, int detection_beat);
  void EraseIfTooShort(int end);
  void WriteEpisode(int code, int start);

  int rhythm_ = kUndeterminedRhythm;
  int last_mark_beat_ = 0;
  /// Where the latest episode of another than sinus or undetermined rhythm was written; 0 = none.
  int last_episode_start_ = 0;
  /// Doubtful atrial rhythm is refused until another episode is written.
  bool doubtful_atrial_blocked_ = false;
  BeatHistory history_;
};

}  // namespace episodes
}  // namespace ecg
