#include "record_passes/trends/rest_renewal.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>

#include "base/record_file.h"
#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_passes/pass_files.h"
#include "record_passes/pass_position.h"
#include "recording/lead_limits.h"
#include "recording/monitoring_result.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/record_signal.h"
#include "recording/rest_ecg.h"
#include "recording/start_references.h"
#include "recording/working_files.h"
#include "start/start_pass.h"

namespace ecg {
namespace {

// ---- Four beats

bool IsInterpolated(int beat) { return HasClass(beat, kEctopicClasses) && HasMark(beat, kInterpolatedMark); }
bool IsOfPattern(int beat) { return HasClass(beat, kEctopicClasses) && HasMark(beat, {kBigeminyMark, kTrigeminyMark}); }

/// One artefact can be borne; a change of rhythm can't.
bool IsDisturbed(int first, int last) {
  int artefacts = 0;
  for (int beat = first; beat <= last; ++beat) {
    if (RhythmMarks[beat] >= 0 || BeatRR[beat] <= 0) return true;
    if (HasClass(beat, kArtefactBeat)) ++artefacts;
  }
  return artefacts > 1;
}

/// Tells whether the interval of a beat differs from one that no extrasystole touches.
bool StandsOut(int beat, int first, int last) {
  for (int other = first; other <= last; ++other) {
    if (HasClass(other, kEctopicClasses) || HasClass(other - 1, kEctopicClasses)) continue;
    const float ratio = static_cast<float>(BeatRR[beat]) / static_cast<float>(BeatRR[other]);
    if (ratio < 0.88 || ratio > 1.12) return true;
  }
  return false;
}

/// An interpolated beat splits an interval in two; each half stands for the whole.
int WholeInterval(int beat) {
  int rr = BeatRR[beat];
  if (IsInterpolated(beat - 1)) rr += BeatRR[beat - 1];
  if (IsInterpolated(beat) && beat < MaxBeats) rr += BeatRR[beat + 1];
  return rr;
}

// ---- The decision

SmallInt& RestRateOfConduction() { return ConductionState == kNormalConduction ? RestHeartRate : RestHeartRateAlt; }

bool IsSlowerThanRest(int heart_rate) {
  const int rest_rate = RestRateOfConduction();
  return ConductionState >= kNormalConduction && (rest_rate == 0 || heart_rate < rest_rate - 1);
}

/// Counts each lead of each beat that is noisy, or still disturbed by an extrasystole.
int CountDisturbedLeads(int first, int last) {
  int count = 0;
  for (int beat = first; beat <= last; ++beat) {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (BeatLeadActivity[beat][lead] > 20 || HasClass(beat - 1, kEctopicClasses)) ++count;
    }
  }
  return count;
}

/// Would fill BlockSignal, if the signal of past blocks were kept anywhere.
bool LoadBlockSignal(int /*block*/) { return false; }

void SaveMonitoringResult() {
  const MonitoringResultRecord& record = MonitoringResult;
  const std::string path = WorkDirectory + "usr.tmp";
  RequireFileOk(ReplaceFile(path, std::string_view(reinterpret_cast<const char*>(&record), sizeof record)), path);
}

}  // namespace

std::optional<FourBeatWindow> MeasureFourBeats(int beat) {
  const int first = beat - 2;
  const int last = beat + 1;
  if (IsDisturbed(first, last)) return std::nullopt;

  // In bigeminy and trigeminy a short and a long interval make up two usual ones.
  int sum = 0;
  int short_count = 0, latest_short = 0;
  int long_count = 0, latest_long = 0;
  for (int member = first; member <= last; ++member) {
    sum += WholeInterval(member);
    if (IsOfPattern(member - 1)) latest_long = member;
    if (IsOfPattern(member)) {
      ++short_count;
      latest_short = member;
    } else if (IsOfPattern(member - 1)) {
      ++long_count;
    } else if (StandsOut(member, first, last)) {
      return std::nullopt;
    }
  }
  if (std::abs(short_count - long_count) > 1) return std::nullopt;

  const int unpaired = short_count > long_count ? latest_short : latest_long;
  const int rr = short_count == long_count ? RoundedMean(sum, 4) : RoundedMean(sum - BeatRR[unpaired], 3);
  if (rr <= 0) return std::nullopt;
  return FourBeatWindow{RoundHalfEven(static_cast<double>(PortionLength2) / rr), short_count + long_count > 0};
}

void StartRestRenewal() {
  const bool changed_conduction = BeatConductionCodes[1] > kNormalConduction;
  RestHeartRate = changed_conduction ? 0 : int{MonitoringResult.StartHeartRate};
  RestHeartRateAlt = changed_conduction ? int{MonitoringResult.StartHeartRateChanged} : 0;
  RestRerunBeat = 0;
}

void OfferRestStretch(int beat, int block) {
  if (AlarmMode != 0 || CurrentRhythm >= kVentricularRhythm || beat <= RestRerunBeat + 20) return;
  const std::optional<FourBeatWindow> window = MeasureFourBeats(beat);
  if (!window || window->has_pattern || !IsSlowerThanRest(window->heart_rate)) return;
  if (CountDisturbedLeads(beat - 2, beat + 1) > LeadQuorumMin) return;

  const int start = std::max(BeatOnset[beat - 1] % PortionLength - 100, 0);
  const int latest_start = Recorder250Hz != 0 ? 5000 : 4000;  // ten seconds before the end of the block
  if (start > latest_start) return;

  RestRerunBeat = beat;
  if (LoadBlockSignal(block)) RenewRestEcg(start, window->heart_rate);
}

void ResampleRestEcg(int start) {
  // Five samples of the record take the time of four at 200 Hz, or of five at 250 Hz.
  const int fifths_per_sample = Recorder250Hz != 0 ? 5 : 4;
  const int end = start + kRestEcgLength * fifths_per_sample / 5;
  for (int position = 1; position <= LeadCount; ++position) {
    const auto& block = BlockSignal[position];
    for (int sample = 1; sample <= kRestEcgLength; ++sample) {
      const auto [whole, fifths] = std::div((sample - 1) * fifths_per_sample, 5);
      const int before = start + 1 + whole;
      const int weighted = (5 - fifths) * block[before] + fifths * block[std::min(before + 1, end)];
      RecordSignal[LeadList[position]][sample] = RoundedMean(weighted, 5);
    }
  }
  RecordLength = kRestEcgLength;

  // The stimuli that the recorder measured are those of the first ECG at rest.
  RestStimulusPositions.Fill(0);
  RestStimulusValues.Fill(0);
  RestStimulusLeadValues.Fill(0);
}

bool RenewRestEcg(int start, int heart_rate) {
  ResampleRestEcg(start);
  const auto before = std::make_unique<MonitoringResultRecord>(MonitoringResult);
  AbortFlag = 0;
  MonitoringResult.ResultScalars6[4] = BeatCount;
  Nac_hol(1, 0, 0);

  const bool usable = AbortFlag == 0 && RecordCycleCount > 2 && LeadsWithoutCycles == 0;
  if (usable) {
    RestRateOfConduction() = heart_rate;
    SaveMonitoringResult();
  } else {
    MonitoringResult = *before;
    AbortFlag = 0;
  }
  return usable;
}

}  // namespace ecg
