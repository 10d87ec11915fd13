/*
 * Plays a synthetic signal through a TestHost and compares the beats in the monitoring's tables
 * with those that were made. The constructor does all the work: it builds the signal, plays it and
 * has LineUp fill letters_ and beats_, which stay in step. Most queries read these two, but BeatAt
 * looks into the beat tables themselves and so needs them unchanged since the playing.
 */
#include "support/played_ecg.h"

#include <algorithm>
#include <cmath>

#include "monitoring/beat_numbers.h"
#include "recording/beat_tables.h"

namespace ecg {
namespace {

char LetterOf(int beat) {
  switch (BeatClasses[beat]) {
    case kNormalBeat:
      return 'N';
    case kArtefactBeat:
      return '?';
    case kVentricularBeat:
      return 'V';
    case kUncertainVentricularBeat:
      return 'v';
    case kSupraventricularBeat:
    case kSupraventricularVariantBeat:
      return 'S';
    case kLateBeat:
      return 'l';
    case kPauseBeat:
      return '!';
    case kConductionBeat:
      return 'C';
    case kPacedBeat:
      // Subtypes 1, 2 and 3 give A, P and D; one beyond the text raises std::out_of_range.
      return std::string_view("*APD").at(BeatSubtype[beat]);
    default:
      return '*';
  }
}

}  // namespace

PlayedEcg::PlayedEcg(SyntheticEcg ecg, const Playback& playback)
    : host_(static_cast<int>(playback.leads.size()), !ecg.spikes.empty()) {
  ecg.leads = playback.leads;
  host_.on_answer = playback.on_answer;
  const int lead_count = static_cast<int>(ecg.leads.size());
  const std::string signal = WithBadElectrode(EcgSignal(ecg), lead_count, playback.bad_electrode);
  const bool started = host_.Play(signal, playback.portion_frames);
  errors_ = host_.Errors();
  if (!started || host_.FramesBefore() != TestHost::kInitialFrames) errors_ += "the start was refused\n";
  LineUp(ecg);
}

int PlayedEcg::CountPhrases(std::string_view part) const {
  const auto has_it = [part](const std::string& phrase) { return phrase.find(part) != std::string::npos; };
  return static_cast<int>(std::ranges::count_if(Answer().Phrases(), has_it));
}

std::string PlayedEcg::Events() const {
  const std::size_t first = letters_.find_first_not_of('N');
  // "NNVNSN" gives "VNS": normal beats between the others stay.
  return first == std::string::npos ? "" : letters_.substr(first, letters_.find_last_not_of('N') + 1 - first);
}

std::vector<int> PlayedEcg::Beats(std::string_view letters) const {
  std::vector<int> beats;
  for (std::size_t i = 0; i < beats_.size(); ++i) {
    // Missed beats have number 0 and are left out, even when '-' is asked for.
    if (beats_[i] > 0 && (letters.empty() || letters.find(letters_[i]) != letters.npos)) beats.push_back(beats_[i]);
  }
  return beats;
}

int PlayedEcg::BeatAt(double time) const {
  int beat = 1;
  while (beat < BeatCount && std::abs(OnsetTime(beat + 1) - time) < std::abs(OnsetTime(beat) - time)) ++beat;
  return beat;
}

double PlayedEcg::OnsetTime(int beat) const {
  return static_cast<double>(host_.FramesBefore() + BeatOnset[beat]) / TestHost::kFramesPerSecond;
}

// A found beat matches when its onset lies at most 0.12 s before the time of the made one, and not
// after it. For a beat made at 20.00 s, an onset at 19.95 matches and one at 19.80 is extra. With
// one at 20.05 the made beat is missed, and the found one is kept for comparison with the next.
void PlayedEcg::LineUp(const SyntheticEcg& ecg) {
  constexpr double kLongestWayToPeak = 0.12;
  const TimeSpan judged{12.0, ecg.seconds - 5.0};
  int beat = 1;
  for (const SyntheticBeat& made : ecg.beats) {
    if (made.kind == BeatKind::kBlockedP || made.time < judged.from || made.time > judged.to) continue;
    for (; beat <= BeatCount && OnsetTime(beat) < made.time - kLongestWayToPeak; ++beat) {
      if (OnsetTime(beat) > judged.from) Note('+', beat);
    }
    if (beat <= BeatCount && OnsetTime(beat) <= made.time) {
      Note(LetterOf(beat), beat);
      ++beat;
    } else {
      Note('-', 0);
    }
  }
}

void PlayedEcg::Note(char letter, int beat) {
  letters_ += letter;
  beats_.push_back(beat);
}

}  // namespace ecg
