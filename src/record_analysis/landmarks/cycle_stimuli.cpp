#include "record_analysis/landmarks/cycle_stimuli.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/landmarks/cycle_in_lead.h"
#include "recording/pacing_windows.h"
#include "recording/rest_ecg.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::right_side {
namespace {

/// A phase of a stimulus is higher than this.
constexpr int kPhaseHeight = 15;

bool MayPaceVentricle() { return PacingChamber != kAtrialPacing; }
bool MayPaceAtrium() { return PacingChamber != kVentricularPacing; }

void NoteAtrialStimulus() { PacingStimulusCode = PacingStimulusCode == 0 ? kAtrialStimulus : kBothStimuli; }

// ---- From the recorder's list

void CopyListedStimulus(int entry, int slot, int kind, int qrs_onset) {
  PacingStimulusValues[kind] = RestStimulusValues[entry][slot];
  PacingStimulusDistance[kind] = qrs_onset - RestStimulusPositions[entry];
  PacingStimulusLeadValue[kind] = RestStimulusLeadValues[entry][slot];
}

/// `slot` is the lead's position in LeadList. Of several stimuli of a kind the last one counts.
void TakeListedStimuli(int slot) {
  const int onset = LandmarkVector[Landmark::kQrsOnset];
  const auto lies_between = [&](int entry, int after, int before) {
    const int position = RestStimulusPositions[entry];
    return RestStimulusValues[entry][slot][1] != 0 && position > after && position < before;
  };

  int ventricular_entry = 0;
  for (int entry = 1; MayPaceVentricle() && entry <= kMaxRestStimuli; ++entry) {
    if (!lies_between(entry, onset - 5 - PacingIntervalMin, onset + PacingIntervalMin)) continue;
    CopyListedStimulus(entry, slot, kVentricularStimulus, onset);
    PacingStimulusCode = kVentricularStimulus;
    ventricular_entry = entry;
  }

  const int earliest = std::max<int>(InitialD1, onset - 5 - PacingIntervalMax);
  for (int entry = 1; MayPaceAtrium() && entry <= kMaxRestStimuli; ++entry) {
    if (entry == ventricular_entry || !lies_between(entry, earliest, onset - PacingIntervalMin)) continue;
    CopyListedStimulus(entry, slot, kAtrialStimulus, onset);
    NoteAtrialStimulus();
  }
}

// ---- From the signal

struct Spike {
  int position = 0;  ///< 0 = none
  int size = 0;
};

class StimulusSearch : CycleInLead {
 public:
  using CycleInLead::CycleInLead;

  void Run() {
    if (MayPaceVentricle()) FindVentricularStimulus();
    if (MayPaceAtrium() && TakeSpike(kAtrialStimulus, PacingIntervalMax, qrs_onset_.at - PacingIntervalMin)) {
      NoteAtrialStimulus();
    }
  }

 private:
  void FindVentricularStimulus();
  void TakeQAsStimulus();
  bool TakeRAndSAsStimulus(int start);
  void TakeRAsStimulus(int start);
  bool TakeSpike(int kind, int reach, int end);
  Spike FindSpike(int first, int end) const;
  int Sharpness(int position) const;
  int FootOf(int apex, int side) const;

  /// The onset may lie on a sample that DelineationSignal leaves out.
  int LevelAt(int position) const { return HasValue(position) ? Level(position) : RecordLevel(position); }

  /// Behind a stimulus the complex itself has yet to come.
  bool IsNarrowLeadIn(int start, int end) const {
    return end - start < width_limit_ && j_point_.at - end > 1.8 * (end - start);
  }
  bool IsWideComplex() const {
    const auto lies_far_from_end = [&](const WavePoint& trough) {
      return trough.IsSet() && j_point_.at - trough.at > 20;
    };
    return lies_far_from_end(s_) || lies_far_from_end(last_s_) || j_point_.at - qrs_onset_.at > 25;
  }

  /// Notes the next phase of the ventricular stimulus.
  void AddPhase(int height, int distance) {
    PacingStimulusCode = kVentricularStimulus;
    PacingStimulusDistance[kVentricularStimulus] = distance;
    PacingStimulusValues[kVentricularStimulus][++phases_] = height;
  }

  const int width_limit_ = IsWideComplex() ? 12 : 7;
  const int onset_level_ = LevelAt(qrs_onset_.at);
  int phases_ = 0;
};

/// A ventricular stimulus runs straight into the complex, so that its phases are often taken for the first QRS waves.
void StimulusSearch::FindVentricularStimulus() {
  if (q_.IsSet()) TakeQAsStimulus();
  const int start = q_.AtOr(qrs_onset_);
  if (r_.IsSet() && !TakeRAndSAsStimulus(start)) TakeRAsStimulus(start);

  if (PacingStimulusCode != 0) {
    q_.at = 0;
    return;
  }
  const int later_onset = std::max<int>(qrs_onset_.at, QrsPointTable[kQrsOnset][lead_][cycle_]);
  if (TakeSpike(kVentricularStimulus, PacingIntervalMin, later_onset)) PacingStimulusCode = kVentricularStimulus;
}

void StimulusSearch::TakeQAsStimulus() {
  const int depth = onset_level_ - LevelAt(q_.at);
  int end = q_.at + 1;
  while (end < r_.at && RecordLevel(end) < RecordLevel(qrs_onset_.at)) ++end;

  const bool stands_out = depth >= kPhaseHeight && Level(r_) - onset_level_ < depth;
  if (depth >= 36 || (stands_out && IsNarrowLeadIn(qrs_onset_.at, end))) {
    AddPhase(-depth, r_.at - q_.at);
    q_.at = 0;
  }
}

/// Then the second R is the R wave. False = they aren't a stimulus.
bool StimulusSearch::TakeRAndSAsStimulus(int start) {
  if (!second_r_.IsSet() || !IsNarrowLeadIn(start, s_.at)) return false;
  const int trough = LevelAt(s_.at);
  const bool r_is_phase = Level(r_) - LevelAt(start) > kPhaseHeight;
  const bool s_is_phase = Level(r_) - trough > kPhaseHeight && Level(second_r_) - trough > kPhaseHeight;
  if (!r_is_phase && !s_is_phase) return false;

  if (r_is_phase) AddPhase(Level(r_) - onset_level_, s_.at - start);
  if (s_is_phase) AddPhase(trough - std::min(onset_level_, Level(second_r_)), second_r_.at - start);
  r_.at = second_r_.at;
  second_r_.at = 0;
  s_.at = 0;
  return true;
}

/// Then the R apex moves to the end of that phase.
void StimulusSearch::TakeRAsStimulus(int start) {
  const int rise_length = r_.at - start;
  const bool comes_early = 2 * rise_length < j_point_.at - r_.at && (rise_length <= width_limit_ || phases_ > 0);
  if (!comes_early || Level(r_) - LevelAt(start) <= kPhaseHeight) return;

  int end = r_.at + 1;
  while (end < j_point_.at && RecordLevel(end) > RecordLevel(start)) ++end;
  if (!IsNarrowLeadIn(start, end)) return;

  AddPhase(Level(r_) - onset_level_, end - start);
  if (s_.IsSet() && LevelAt(s_.at) < LevelAt(start) && IsNarrowLeadIn(start, s_.at)) {
    AddPhase(LevelAt(s_.at) - onset_level_, s_.at - start);
  }
  r_.at = NearestValue(end);
}

/// Notes a spike between `reach` samples before the QRS onset and `end` as the stimulus. False = there is none.
bool StimulusSearch::TakeSpike(int kind, int reach, int end) {
  const Spike spike = FindSpike(std::max<int>(qrs_onset_.at - reach, InitialD1), end);
  if (spike.position == 0) return false;
  PacingStimulusDistance[kind] = qrs_onset_.at - spike.position;
  PacingStimulusValues[kind][1] = spike.size;
  return true;
}

/// The sharpest spike before `end` with its height, if it is narrow and towers over the next one: noise has many.
Spike StimulusSearch::FindSpike(int first, int end) const {
  Spike sharpest;
  Spike rival;
  for (int i = first; i < end; ++i) {
    const Spike here{i, Sharpness(i)};
    const bool is_apart = i - sharpest.position > 3;
    if (here.size > sharpest.size) {
      if (sharpest.position > 0 && is_apart) rival = sharpest;
      sharpest = here;
    } else if (here.size > rival.size && is_apart) {
      rival = here;
    }
  }
  if (sharpest.size <= 20) return {};
  if (FootOf(sharpest.position, kRightwards) - FootOf(sharpest.position, kLeftwards) > 9) return {};

  const auto height_at = [&](int apex) {
    return std::abs(RoundHalfEven(
        (2 * RecordLevel(apex) - RecordLevel(FootOf(apex, kLeftwards)) - RecordLevel(FootOf(apex, kRightwards))) *
        0.5));
  };
  const int height = height_at(sharpest.position);
  const int rival_height = rival.position > 0 ? height_at(rival.position) : 0;
  return height > 2.5 * rival_height ? Spike{sharpest.position, height} : Spike{};
}

/// How far the sample stands out, up or down, from both that lie two samples away.
int StimulusSearch::Sharpness(int position) const {
  const int left = RecordLevel(position) - RecordLevel(position - 2);
  const int right = RecordLevel(position) - RecordLevel(position + 2);
  return std::max({std::min(left, right), std::min(-left, -right), 0});
}

/// Right of the spike only a steep step still belongs to it: the wave that it caused begins there.
int StimulusSearch::FootOf(int apex, int side) const {
  const int polarity = RecordLevel(apex) > RecordLevel(apex - 2) ? 1 : -1;
  const int least_step = side == kLeftwards ? 1 : 21;
  const auto drop = [&](int from, int to) { return polarity * (RecordLevel(from) - RecordLevel(to)); };

  int foot = apex + 2 * side;
  if (drop(foot, apex + side) > 0) foot = apex + side;
  for (int i = apex + 3 * side; i >= 1 && i <= RecordLength && drop(foot, i) > least_step; i += side) foot = i;
  return foot;
}

}  // namespace

void FindCycleStimuli(int lead, int cycle) {
  int slot = 1;
  for (int i = 1; i <= LeadCount; ++i) {
    if (LeadList[i] == lead) slot = i;
  }
  if (PacingFileOpen == 1 && LeadIndexMap[slot] <= kStimulusLeads) {
    TakeListedStimuli(slot);
  } else {
    StimulusSearch(lead, cycle).Run();
  }
}

}  // namespace ecg::right_side
