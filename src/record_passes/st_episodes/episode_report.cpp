/*
 * Writes a closed ST episode to a file and puts such a record into words. The start and peak are
 * read from the shared episode tables, so ReportStEpisode has to be called before the episode is
 * reset.
 */
#include "record_passes/st_episodes/episode_report.h"

#include "base/number_text.h"
#include "record_passes/pass_files.h"
#include "record_passes/pass_position.h"
#include "record_passes/st_episodes/st_episodes.h"
#include "recording/processing_options.h"
#include "recording/st_limits.h"

namespace ecg {
namespace {

// Step 12 is one minute.
std::string TimeText(int steps) { return HoursMinutesSeconds(5 * steps); }

}  // namespace

// Peaks are stored in tenths: 15 gives 1.5 mm, and a depression stays negative.
float StPeakMillimetres(int kind, int lead) { return static_cast<float>(StEpisodePeak[kind][lead] * 0.1); }

void ReportStEpisode(int kind, int lead, int end_step) {
  if (!PassesTakeParts() || ConclusionFileFlag == 0 || AlarmMode != 0) return;
  // Zeroed first, so that the unused fields reach the file as 0.
  Ep_st_ episode{};
  episode.Lead = lead;
  episode.Kind = kind;
  episode.StartStep = StEpisodeStart[kind][lead];
  episode.EndStep = end_step;
  episode.Peak = StPeakMillimetres(kind, lead);
  episode.PeakStep = StEpisodePeakStep[kind][lead];
  AppendPassRecord("ep_st.tmp", &episode, sizeof episode);
}

std::string StEpisodeText(const Ep_st_& episode) {
  std::string text = episode.Kind == kElevation ? "- Элевация в отв." : "- Депрессия в отв.";
  text += LeadNames[LeadList[episode.Lead]];
  return text + " макс. смещ " + FixedText(episode.Peak, 1) + "мм" + " с " + TimeText(episode.StartStep) + " по " +
         TimeText(episode.EndStep) + " Длит= " + TimeText(episode.EndStep - episode.StartStep);
}

}  // namespace ecg
