#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "monitoring/classification/features/lead_features.h"
#include "monitoring/current_beat.h"
#include "monitoring/recent_beats.h"
#include "recording/working_files.h"

namespace ecg::classifier {
namespace {

using Grades = Table<Single, 0, 15>;

/// How much the lead has varied from beat to beat in the last 1.5 s, or in up to 4 s when it takes that long to find
/// three comparisons. An artefact counts as half a usual difference.
int RecentVariation(const LeadView& view) {
  constexpr int kSlots = RecentBeatRing.kLast;
  int sum = 0;
  int compared = 0;
  int artefacts = 0;
  for (int back = 0; back < kSlots; ++back) {
    const int slot = (RecentBeatSlot - 1 - back + kSlots) % kSlots + 1;
    if (RecentBeatRing[slot] == 0) break;
    const int age = BeatOnset[CurrentBeat] - BeatOnset[RecentBeatRing[slot]];
    if (age > Dur4000 || (age > Dur1500 && compared >= 3)) break;

    const int difference = RecentBeatValues[slot][view.lead];
    if (difference >= 0) {
      sum += difference;
      ++compared;
    } else if (difference == kComparedWithArtefact) {
      ++artefacts;
    }
  }
  if (compared == 0) return RoundHalfEven(view.FormSwing() * 0.25F * artefacts);
  return sum + artefacts * RoundHalfEven(sum * 0.5F / compared);
}

/// In a paced rhythm whose stimuli the recorder has listed, a beat is measured against the patient's own form.
FormMatchRecord& MatchToScore() {
  const bool against_own_form = CurrentForm == kChangedForm && PacemakerFlag != 0 && BothMainForms > 0 &&
                                PacingFileOpen != 0 && FormTable[kMainForm].ComplexCount > 3;
  return CurrentComplex().FormMatches[against_own_form ? kMainForm : int{CurrentForm}];
}

// ---- Flutter waves run through QRS and T, and deform them a little in every beat

void ClearWidthGradesOfSmallWaves(const LeadView& view, Grades& width_grades) {
  for (const int element : {kTopElement, kBottomElement}) {
    if (view.amplitudes[element] < 4 * view.PSwing()) width_grades[element] = 0.0F;
  }
}

void AllowForAtrialWaves(const LeadView& view, LeadDeviation& deviation) {
  const float amplitudes = std::max(deviation.upward, deviation.downward);
  float width_allowance = 0;
  if (view.PSwing() > 25) {
    deviation.t_wave -= 2;
    if (amplitudes < 2) width_allowance = amplitudes <= 1 ? 2 : 1;
  } else if (view.PSwing() > 12) {
    deviation.t_wave -= 1;
    if (amplitudes <= 1) width_allowance = 1;
  }
  deviation.widening -= width_allowance;
  deviation.narrowing += width_allowance;
}

// ---- The scores

void ScoreAmplitudes(const LeadView& view, const FormMatchRecord& match, int variation, LeadDeviation& deviation) {
  const auto grade = [&](int element) { return std::abs(float{match.AmplitudeGrades[view.lead][element]}); };
  deviation.swing = grade(kSwingElement);
  deviation.upward = grade(kTopElement);
  deviation.downward = grade(kBottomElement);

  const bool small_waves_count =
      view.NoiseSumMid() < 100 && (variation < 100 || deviation.upward + deviation.downward < 3);
  if (small_waves_count) {
    deviation.upward = std::max({deviation.upward, grade(kRElement), grade(kSecondRElement)});
    deviation.downward = std::max({deviation.downward, grade(kQElement), grade(kSElement), grade(kSecondSElement)});
  }

  // A wave of another height has changed all the more when it is wider, too.
  const Grades& widths = match.PositionGrades[view.lead];
  if (deviation.upward > 0 && widths[kTopElement] > 0) deviation.upward += 0.5F * widths[kTopElement];
  if (deviation.downward > 0 && widths[kBottomElement] > 0) deviation.downward += 0.5F * widths[kBottomElement];

  const bool t_on_flat_baseline = std::abs(float{CommonOnsetSlope[view.lead][kToNextBeat]}) < 0.4;
  if (t_on_flat_baseline) deviation.t_wave = grade(kFirstTElement) + grade(kSecondTElement);
}

void ScoreWidths(const Grades& widths, LeadDeviation& deviation) {
  const float qrs = widths[kQrsEndElement];
  const float peak_narrowing = std::min<float>({0, widths[kTopElement], widths[kBottomElement]});
  deviation.peak_widening = std::max<float>({0, widths[kTopElement], widths[kBottomElement]});
  deviation.qrs_is_shorter = qrs < 0;
  deviation.narrowing = std::min(qrs, 0.0F) + peak_narrowing;

  // A narrower wave in a wider QRS is one more sign of another form.
  const float qrs_widening = qrs > 0 ? qrs + 0.5F * std::abs(peak_narrowing) : 0;
  deviation.widening = 0.5F * qrs_widening + deviation.peak_widening;
}

/// By how much noise that rivals the QRS devalues the scores: 1 to 5.
float NoiseFactor(const LeadView& view, int variation) {
  constexpr float kLargestFactor = 5;
  const int noise = RoundHalfEven(variation * 0.65) + view.NoiseSumMid();
  const float tolerated = 0.75F * view.FormSwing();
  const bool noisy = (noise >= 150 || noise > 0.75F * view.Swing()) && noise > tolerated;
  if (!noisy) return 1;
  return view.FormSwing() <= 0 ? kLargestFactor : std::min(noise / tolerated, kLargestFactor);
}

}  // namespace

LeadDeviation ScoreDeviation(const LeadView& view, LeadSurroundings& surroundings) {
  FormMatchRecord& match = MatchToScore();
  const int variation = RecentVariation(view);
  const bool among_atrial_waves = AtrialTrainsAreFrequent();

  LeadDeviation deviation;
  if (among_atrial_waves) ClearWidthGradesOfSmallWaves(view, match.PositionGrades[view.lead]);
  ScoreAmplitudes(view, match, variation, deviation);
  ScoreWidths(match.PositionGrades[view.lead], deviation);
  if (among_atrial_waves) AllowForAtrialWaves(view, deviation);
  deviation.t_wave = std::max(deviation.t_wave - surroundings.extra_waves, 0.0F);
  deviation.widening = std::max(deviation.widening, 0.0F);
  deviation.narrowing = std::min(deviation.narrowing, 0.0F);

  const float factor = NoiseFactor(view, variation);
  for (float* score : {&deviation.swing, &deviation.upward, &deviation.downward, &deviation.t_wave, &deviation.widening,
                       &deviation.narrowing, &deviation.peak_widening, &surroundings.drift}) {
    *score /= factor;
  }
  return deviation;
}

}  // namespace ecg::classifier
