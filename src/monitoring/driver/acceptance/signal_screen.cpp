#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg::driver {
namespace {

/// EctopyMarks of an artefact that stands in the recorder's second list.
constexpr int kSecondHeaderListMark = 1;

bool IsMarkedByRecorder() {
  if (SecondHeaderMarkIndex > HolHeader.SecondHeaderMarks.kLast) return false;
  const int mark = HolHeader.SecondHeaderMarks[SecondHeaderMarkIndex];
  return mark > 0 && mark < CurrentComplex().AbsoluteOnset;
}

/// What a loose electrode makes of a lead: a flat line, or samples far off the level at the beat's onset.
struct LeadFaults {
  bool flat = false;
  int excursions = 0;
  int last_excursion = kNoPosition;
};

/// A sample further than this from the baseline is an excursion.
constexpr int kLargestSwing = 500;

/// A quick look that clears nearly every lead: block by block the signal moves, and stays near the baseline.
bool IsPlainlySound(int lead, int begin, int end, int baseline) {
  // Under half of Dur550 at either sampling rate, so that a flat line fills a whole block.
  constexpr int kBlock = 48;
  if (begin < kFirstWindowPosition || end > kLastWindowPosition - kBlock) return false;
  for (int first = begin; first < end; first += kBlock) {
    std::int16_t lowest = INT16_MAX;
    std::int16_t highest = INT16_MIN;
    for (const std::int16_t sample : PortionSignalWindow[lead].Slice(first, first + kBlock - 1)) {
      lowest = std::min(lowest, sample);
      highest = std::max(highest, sample);
    }
    if (lowest == highest || highest - baseline > kLargestSwing || baseline - lowest > kLargestSwing) return false;
  }
  return true;
}

/// Scans from the beat before to the beat after, until one of the two faults is certain.
LeadFaults ScanAroundBeat(int lead) {
  const WindowLead signal(lead);
  const int baseline = signal[CurrentComplex().Onset];
  const int begin = PreviousComplex().Onset;
  const int end = begin + (LatestComplex().AbsoluteOnset - PreviousComplex().AbsoluteOnset);
  if (IsPlainlySound(lead, begin, end, baseline)) return {};

  LeadFaults faults;
  int equal_samples = 0;
  for (int position = begin; position < end && !faults.flat && faults.excursions < 40; ++position) {
    // A product, not a choice: on a quiet baseline the processor would guess every other choice wrong.
    equal_samples = (equal_samples + 1) * (signal[position + 1] == signal[position]);
    faults.flat = equal_samples >= Dur550;
    if (std::abs(signal[position] - baseline) > kLargestSwing) {
      ++faults.excursions;
      faults.last_excursion = position;
    }
  }
  return faults;
}

/// Returns the number of faulty leads. Those that ran wild in the last second before the beat, or after it, are no
/// longer used for it.
int DemoteFaultyLeads() {
  QrsComplex& beat = CurrentComplex();
  int faulty = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (beat.LeadCodes[lead] < kUsableLead) continue;
    const LeadFaults faults = ScanAroundBeat(lead);
    // A quiet baseline is flat, too. It only counts when a beat may have been lost in it, or this one is a mere step.
    const bool late_or_narrow =
        beat.RR > 1.2 * ReferenceRR || LeadQrsWidth(beat, lead) < 0.8 * LeadQrsWidth(PresentForm(), lead);
    if (faults.excursions <= 35 && !(faults.flat && late_or_narrow)) continue;

    ++faulty;
    if (beat.Onset - faults.last_excursion < Dur1000) beat.LeadCodes[lead] = kDoubtfulLead;
  }
  return faulty;
}

Stage SkipAsArtefact(Stage next) {
  BeatClasses[CurrentBeat] = kArtefactBeat;
  return next;
}

}  // namespace

Stage ScreenSignal() {
  if (!IsPosition(CurrentComplex().Onset)) return SkipAsArtefact(Stage::kStoreBeatRecords);
  if (CurrentRR() <= 0) return Stage::kRestoreHiddenComplex;

  if (IsMarkedByRecorder()) {
    EctopyMarks[CurrentBeat] = kSecondHeaderListMark;
    ++SecondHeaderMarkIndex;
    return SkipAsArtefact(Stage::kRestoreHiddenComplex);
  }

  if (PreviousComplex().Onset > 0 && 2 * DemoteFaultyLeads() > LeadCount) {
    // Whatever was odd about the beat before was the beginning of this.
    constexpr CodeSet kOddClasses{kVentricularBeat, kSupraventricularBeat, kLateBeat, kUncertainVentricularBeat,
                                  kPauseBeat};
    if (HasClass(PreviousBeat, kOddClasses)) BeatClasses[PreviousBeat] = kArtefactBeat;
    return SkipAsArtefact(Stage::kRestoreHiddenComplex);
  }

  if (LatestComplex().Onset < kFirstWindowPosition + Dur250) return SkipAsArtefact(Stage::kRestoreHiddenComplex);
  return Stage::kCheckForStimulus;
}

}  // namespace ecg::driver
