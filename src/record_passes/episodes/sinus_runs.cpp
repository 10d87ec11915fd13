#include "record_passes/episodes/sinus_runs.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/episodes/rhythm_terms.h"
#include "record_passes/stored_marks.h"
#include "recording/lead_limits.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"

namespace ecg::episodes {
namespace {

/// Slow, and with a large sinus P wave.
bool Qualifies(int beat, int reference_rr) {
  const int rr = BeatRR[beat];
  const int amplitude = BeatPAmplitudeSum[beat];
  const bool slow = rr > Dur700 && (rr > Dur800 || rr > 1.2 * reference_rr);
  const bool large_p = amplitude > BlockLimit18 + BlockLimit24 && amplitude > 3 * BeatAtrialWaveSum[beat];
  return HasClass(beat, kRhythmClasses) && slow && PWaveTypes[beat] == kSinusP && large_p;
}

/// By how much the P wave rises above the noise and the other atrial waves, summed over the leads.
std::int64_t PExcess(int beat) {
  std::int64_t sum = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (BeatLeadPValid[beat][lead] == 0) continue;
    const std::int64_t rivals = std::int64_t{BeatLeadActivitySum[beat][lead]} + BeatLeadAtrialWave[beat][lead];
    sum += std::max<std::int64_t>(0, BeatLeadPPositive[beat][lead] - rivals);
  }
  return sum;
}

int IntervalChange(int beat) { return std::abs(BeatRR[beat] - BeatRR[beat - 1]); }
bool IsLikePrevious(int beat) { return BeatPLikePrevious[beat] != 0 && IntervalChange(beat) <= Dur110; }

/// One such P wave can be a large wave of fibrillation: it takes a neighbour like it.
bool IsSinusLike(int beat) {
  if (!Qualifies(beat, BeatReferenceRR[beat])) return false;
  if (PExcess(beat) <= std::max<int>(BlockLimit30, 3 * BeatAtrialWaveSum[beat])) return false;
  return (IsLikePrevious(beat) && Qualifies(beat - 1, BeatReferenceRR[beat - 1])) ||
         (IsLikePrevious(beat + 1) && Qualifies(beat + 1, BeatReferenceRR[beat]));
}

/// For a beat that isn't sinus-like.
int FibrillationPoints(int beat) {
  const int amplitude = BeatPAmplitudeSum[beat];
  const int waves = BeatAtrialWaveSum[beat];
  const bool waves_dominate = waves > 1.5 * amplitude && waves >= BlockLimit18;
  const bool waves_fill_pause = BeatRR[beat] > Dur1200 && waves > 2 * amplitude && waves >= BlockLimit24;
  return 1 + (waves_dominate ? 1 : 0) + (waves_fill_pause ? 1 : 0);
}

class SinusRunSearch {
 public:
  void Run() {
    for (int beat = std::max<int>(PassStartBeat, 2); beat < BeatCount; ++beat) {
      if (RhythmMarks[beat] >= 0) {
        BeginRhythm(beat);
      } else if (fibrillating_ && IsSinusLike(beat)) {
        AddSinusBeat(beat);
      } else if (run_.sinus_beats > 0) {
        AddOtherBeat(beat);
      }
    }
    if (PassesTakeParts() && run_.IsLongEnough()) {
      RhythmMarks[run_.start] = kSinusRhythm;
      OpenAfEpisodeStart = 0;
    }
  }

 private:
  /// Beats that aren't sinus-like, since the last one that is.
  struct Interruption {
    int first_beat = 0;
    int beats = 0;
    int jumps = 0;
    int fibrillation_points = 0;
  };

  /// A run is open while it has sinus beats.
  struct SinusRun {
    int start = 0;
    int sinus_beats = 0;
    int other_beats = 0;
    /// Changes of the interval by more than 50 ms.
    int jumps = 0;
    Interruption interruption;

    bool IsLongEnough() const { return sinus_beats > 3; }
  };

  static int JumpsAt(int beat) { return IntervalChange(beat) > Dur50 ? 1 : 0; }

  void BeginRhythm(int beat) {
    if (run_.IsLongEnough() && run_.jumps + run_.interruption.beats < 0.5 * run_.sinus_beats) MarkSinusStart();
    fibrillating_ = RhythmMarks[beat] == kFibrillationRhythm;
    if (fibrillating_) episode_start_ = beat;
    run_ = {};
  }

  void AddSinusBeat(int beat) {
    if (run_.sinus_beats == 0) {
      run_.start = IsLikePrevious(beat) ? beat - 1 : beat;
    } else {
      run_.jumps += JumpsAt(beat) + run_.interruption.jumps;
    }
    ++run_.sinus_beats;
    run_.other_beats += run_.interruption.beats;
    run_.interruption = {};
  }

  void AddOtherBeat(int beat) {
    Interruption& interruption = run_.interruption;
    if (++interruption.beats == 1) interruption.first_beat = beat;
    interruption.jumps += JumpsAt(beat);
    interruption.fibrillation_points += FibrillationPoints(beat);
    if (interruption.fibrillation_points < 2) return;

    if (run_.IsLongEnough() && run_.jumps + run_.other_beats < 0.35 * run_.sinus_beats) {
      MarkSinusStart();
      RhythmMarks[interruption.first_beat] = kFibrillationRhythm;
    }
    run_ = {};
  }

  /// Fewer than three beats before the run are no episode.
  void MarkSinusStart() const {
    RhythmMarks[run_.start - episode_start_ < 3 ? episode_start_ : run_.start] = kSinusRhythm;
  }

  bool fibrillating_ = PassStartRhythm == kFibrillationRhythm;
  int episode_start_ = fibrillating_ ? int{StoredMarkBeat} : 1;
  SinusRun run_;
};

}  // namespace

void CutOutSinusRuns() { SinusRunSearch().Run(); }

}  // namespace ecg::episodes
