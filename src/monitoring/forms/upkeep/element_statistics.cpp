// The means and the three histograms of an element travel together: to another element, or into another form.

#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/forms/form_terms.h"
#include "monitoring/forms/form_upkeep.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

using namespace qrs_forms;

// What the target element held is lost, and the source element is left empty. Both records may be
// the same one, but then the two elements must differ, or the element would wipe itself out.
void MoveElement(FormRecord& source, int from_element, FormRecord& target, int to_element, int lead) {
  SetValues(target, lead, to_element, ValuesOf(source, lead, from_element));
  SetValues(source, lead, from_element, {});
  for (const auto histograms : {&FormRecord::HistogramsA, &FormRecord::HistogramsB, &FormRecord::HistogramsC}) {
    (target.*histograms)[lead][to_element] = (source.*histograms)[lead][from_element];
    (source.*histograms)[lead][from_element] = {};
  }
}

/// Makes Q, R and S the S, R' and S', unless the form has an R' of its own.
void NumberQrsWavesLater(int form, int lead) {
  // An R' that has been counted would be overwritten by the R.
  if (FormTable[form].HistogramsA[lead][kSecondRElement].Count != 0) return;
  // From S down to Q, because Q moves into the place of S, which must have been vacated by then. Q
  // and R are empty afterwards.
  for (int wave = kSElement; wave >= kQElement; --wave) MoveFormPointStats(form, lead, wave, wave + 2);
}

// Does nothing when the second phase has a count already, as the move would overwrite it.
void MakeTWaveSecondPhase(int form, int lead) {
  if (FormTable[form].HistogramsA[lead][kSecondTElement].Count != 0) return;
  MoveFormPointStats(form, lead, kFirstTElement, kSecondTElement);
}

/// Gives the waves that the comparison of the two forms has paired the same numbers.
void LineUpWaves(int source, int target, int lead) {
  // Needs the comparison of the target with the source to have been made before. Only the sign of
  // a shift counts here: below 0 the target is renumbered, above 0 the source.
  const FormMatchRecord& match = FormTable[target].MatchRecords[source];
  if (const int shift = match.ComponentShift[lead]; shift != 0) NumberQrsWavesLater(shift < 0 ? target : source, lead);
  if (const int shift = match.TComponentShift[lead]; shift != 0)
    MakeTWaveSecondPhase(shift < 0 ? target : source, lead);
}

/// The mean of a value of the source and one of the target, by their numbers of complexes.
class WeightedMean {
 public:
  // The counts must not both be 0, as their sum is the divisor. With 30 and 10 complexes the
  // weights are 0.75 and 0.25, and Of(20, 40) gives 15 + 10 = 25.
  WeightedMean(int source_count, int target_count)
      : source_weight_(static_cast<float>(static_cast<double>(source_count) / (source_count + target_count))),
        target_weight_(static_cast<float>(static_cast<double>(target_count) / (source_count + target_count))) {}

  int Of(int source, int target) const {
    return RoundHalfEven(source_weight_ * static_cast<float>(source) + target_weight_ * static_cast<float>(target));
  }

  /// For values whose 0 means that there is none.
  int OfKnown(int source, int target) const {
    // With those weights a plain mean of 0 and 40 would be 10, though the only value known is 40.
    if (target == 0) return source;
    return source == 0 ? target : Of(source, target);
  }

 private:
  const float source_weight_;
  const float target_weight_;
};

/// The amplitude of a landmark is its level, and it exists even where that is 0.
bool IsLandmark(int element) {
  return element == kQrsEndElement || element == kStElement || element == kTEndElement || element == kNotchElement;
}

void MergeMeans(const FormRecord& source, FormRecord& target, int lead, int element, const WeightedMean& mean) {
  const ElementValues from = ValuesOf(source, lead, element);
  const ElementValues to = ValuesOf(target, lead, element);
  const ElementValues merged{mean.Of(from.a, to.a), mean.OfKnown(from.b, to.b), mean.OfKnown(from.c, to.c)};
  // A small wave that one form lacks can fade out: 8 in a source of 10 complexes against 0 in a
  // target of 30 gives 2, and all three means are cleared. The histograms aren't touched by this.
  const bool has_vanished = std::abs(merged.a) < 4 && !IsLandmark(element);
  SetValues(target, lead, element, has_vanished ? ElementValues{} : merged);
}

// Count can't tell this, since merging adds up the counts even where the source has no amplitudes.
bool HasAmplitudes(const FormRecord& form, int lead, int element) {
  const ElementHistogram& histogram = form.HistogramsA[lead][element];
  return histogram.Min != 0 || histogram.Max != 0;
}

void MergeHistograms(FormRecord& source, FormRecord& target, int lead, int element) {
  const bool source_has_wave = HasAmplitudes(source, lead, element);
  if (source_has_wave && !HasAmplitudes(target, lead, element)) {
    // The element moves over whole, so the source's own means replace those that MergeMeans has
    // just stored.
    MoveElement(source, element, target, element, lead);
    return;
  }
  const auto merge = [&](const ElementHistograms& from, ElementHistograms& to, HistogramSign sign) {
    if (source_has_wave) MergeHistogram(from[lead][element], to[lead][element], sign);
    to[lead][element].Count += from[lead][element].Count;
  };
  merge(source.HistogramsA, target.HistogramsA, SignOfSetA(element));
  merge(source.HistogramsB, target.HistogramsB, HistogramSign::kUnsigned);
  merge(source.HistogramsC, target.HistogramsC, SignOfSetC(element));
}

}  // namespace

void MoveFormPointStats(int form, int lead, int from_element, int to_element) {
  MoveElement(FormTable[form], from_element, FormTable[form], to_element, lead);
}

// The element is empty in the source form afterwards, so the two forms must be different ones.
void CopyFormPointStats(int source, int target, int lead, int element) {
  MoveElement(FormTable[source], element, FormTable[target], element, lead);
}

// Changes the source too, as waves may be renumbered in it or moved out of it. Its complex count
// stays, so a second call would count its complexes twice.
void MergeFormStatistics(int source, int target, int lead) {
  FormRecord& from = FormTable[source];
  FormRecord& to = FormTable[target];
  if (from.LeadComplexCounts[lead] + to.LeadComplexCounts[lead] == 0) return;
  // The weights are fixed here, before the target's count grows at the end.
  const WeightedMean mean(from.LeadComplexCounts[lead], to.LeadComplexCounts[lead]);

  const auto& source_waveform = MonitoringResult.FormWaveforms[source][lead];
  auto& waveform = MonitoringResult.FormWaveforms[target][lead];
  for (int sample = 1; sample <= FormWaveformLength; ++sample) {
    // A sample of 0 is a level like any other, hence Of and not OfKnown.
    waveform[sample] = mean.Of(source_waveform[sample], waveform[sample]);
  }

  // Must come before the loop, which merges equal element numbers and would otherwise mix waves
  // that the comparison hasn't paired.
  LineUpWaves(source, target, lead);
  for (int element = kOnsetElement; element <= kNotchElement; ++element) {
    // The means go first: MergeHistograms may empty the source element, and its zeros would then
    // pull down the mean.
    MergeMeans(from, to, lead, element, mean);
    MergeHistograms(from, to, lead, element);
  }
  to.LeadComplexCounts[lead] += from.LeadComplexCounts[lead];
}

}  // namespace ecg
