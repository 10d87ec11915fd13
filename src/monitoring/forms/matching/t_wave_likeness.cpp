// Whether a candidate that has come early is only the T wave of the beat before it. A T wave is slow and rounded where
// a QRS is steep and sharp; and it has the size and the width of the T wave of that beat's form.

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_terms.h"
#include "monitoring/window_samples.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

using namespace qrs_forms;

/// Signal units per 5 ms, or per sample: what is less speaks for a T wave, what is more for a QRS.
constexpr float kNeutralSlope = 6.0F;

struct Evidence {
  float t_wave = 0.0F;
  float qrs = 0.0F;
};

class LeadVote {
 public:
  /// A lead votes for a QRS when the evidence for it is more than `qrs_ratio` times that for a T wave.
  explicit LeadVote(float qrs_ratio) : qrs_ratio_(qrs_ratio) {}

  void Add(Evidence lead) {
    sum_.t_wave += lead.t_wave;
    sum_.qrs += lead.qrs;
    if (lead.t_wave > 1.5F * lead.qrs) ++t_leads_;
    if (qrs_ratio_ * lead.t_wave < lead.qrs) ++qrs_leads_;
  }

  bool IsClearlyForT() const {
    return t_leads_ > 0 && (sum_.t_wave > 2 * sum_.qrs || (t_leads_ >= qrs_leads_ && sum_.t_wave > 1.25F * sum_.qrs));
  }
  bool LeansToT() const { return t_leads_ > 0 && 1.25F * sum_.t_wave > sum_.qrs; }

 private:
  const float qrs_ratio_;
  Evidence sum_;
  int t_leads_ = 0;
  int qrs_leads_ = 0;
};

// ---- The shape of the candidate

struct LeadShape {
  bool examined = false;
  /// The largest swing over the whole width.
  float steepness = 0.0F;
  /// How fast the signal falls away on both sides of the main peak.
  float sharpness = 0.0F;
  bool slow = false;
};
using LeadShapes = Table<LeadShape, 1, kMaxLeads>;

/// The search for a QRS puts the onset of a T wave somewhere on its rise. This takes it down to the foot.
void MoveOnsetToFoot(int lead) {
  const WindowLead signal(lead);
  const int baseline = signal[LatestComplex().Onset];
  const int earliest = LatestComplex().QrsEnd + Dur50;
  WavePointTable& points = NewComplex().WavePoints[lead];
  int onset = points[kOnsetPoint];
  while (signal[onset] > baseline && onset > earliest && signal[onset - 1] < signal[onset]) --onset;
  points[kOnsetPoint] = onset;
  NewComplex().SetB[lead][kQrsEndElement] = points[kQrsEndPoint] - onset;
}

float Steepness(int lead) {
  const int width = NewComplex().SetB[lead][kQrsEndElement];
  if (width < 1) return 10.0F;
  return SlopePer5Ms(NewComplex().SetA[lead][kSwingElement], width);
}

float Sharpness(int lead) {
  const WindowLead signal(lead);
  const bool downward = NewComplex().SetA[lead][kTopElement] < NewComplex().SetA[lead][kBottomElement];
  const int peak = NewComplex().WavePoints[lead][downward ? kBottomPoint : kTopPoint];
  const auto height = [&](int position) { return downward ? -signal[position] : signal[position]; };
  const auto flank_end = [&](int step) {
    int end = peak + step;
    while (std::abs(end - peak) < Dur20 && height(end + step) <= height(end)) end += step;
    return end;
  };
  const int left = flank_end(-1);
  const int right = flank_end(1);
  return static_cast<float>(2 * height(peak) - height(left) - height(right)) / static_cast<float>(right - left);
}

/// The swing is clearly larger than the top although nothing lies far below the onset: the wave began above the
/// baseline.
bool FallsBelowItsOnset(const LeadElements& amplitudes, int by) {
  return amplitudes[kBottomElement] < 15 && amplitudes[kSwingElement] > amplitudes[kTopElement] + by;
}

/// The top is clearly higher than the swing: the wave hardly comes down again.
bool StaysAboveItsOnset(const LeadElements& amplitudes) {
  return amplitudes[kBottomElement] < 15 && amplitudes[kTopElement] > amplitudes[kSwingElement] + 15;
}

/// The flatter the wave is as a whole, the steeper its largest swing may be.
bool IsSlow(int lead, float steepness) {
  struct Limits {
    float steepness;
    int swing_slope;
  };
  constexpr Limits kSlow[] = {{5.5F, 18}, {4.5F, 20}, {4.0F, 25}, {3.5F, 30}, {3.0F, 35}, {2.5F, 40}};
  const int swing_slope = NewComplex().SetB[lead][kSwingElement];
  const auto is_within = [&](Limits limits) {
    return steepness < limits.steepness && swing_slope < limits.swing_slope;
  };
  return std::ranges::any_of(kSlow, is_within) || (steepness < 5.5F && FallsBelowItsOnset(NewComplex().SetA[lead], 30));
}

LeadShapes MeasureShapes() {
  LeadShapes shapes{};
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (NewComplex().LeadCodes[lead] <= kNoisyLead || NewComplex().SetA[lead][kSwingElement] <= 0) continue;
    MoveOnsetToFoot(lead);
    const float steepness = Steepness(lead);
    shapes[lead] = {true, steepness, Sharpness(lead), IsSlow(lead, steepness)};
  }
  return shapes;
}

Evidence EvidenceOfShape(const LeadShape& shape) {
  Evidence evidence{std::max(kNeutralSlope - shape.sharpness, 0.0F), std::max(shape.sharpness - kNeutralSlope, 0.0F)};
  if (shape.slow) {
    evidence.t_wave += kNeutralSlope - shape.steepness;
  } else if (shape.steepness > kNeutralSlope) {
    evidence.qrs += shape.steepness - kNeutralSlope;
  }
  return evidence;
}

// ---- The candidate against the T wave of a form

/// Two phases of one direction are one wave: the larger one stands for it, for good.
void JoinTPhases(FormRecord& form, int lead) {
  const int first = form.SetA[lead][kFirstTElement];
  const int second = form.SetA[lead][kSecondTElement];
  if (second == 0 || first * second < 0) return;
  if (std::abs(first) < std::abs(second)) SetValues(form, lead, kFirstTElement, ValuesOf(form, lead, kSecondTElement));
  SetValues(form, lead, kSecondTElement, {});
}

/// The larger of the candidate's two R or two S waves.
int LargestWave(const LeadElements& amplitudes, bool upward) {
  const int first = upward ? kRElement : kSElement;
  const int second = upward ? kSecondRElement : kSecondSElement;
  return amplitudes[first] < amplitudes[second] ? second : first;
}

/// Distance between the points next to a wave of the candidate, within its onset and end; 0 = not known.
int WidthAround(const WavePointTable& points, int wave, bool whole_complex) {
  int before = whole_complex ? kOnsetPoint : wave - 1;
  int after = whole_complex ? kQrsEndPoint : wave + 1;
  if (after > kQrsEndPoint) return 0;
  while (before > kOnsetPoint && !IsPosition(points[before])) --before;
  while (after < kQrsEndPoint && !IsPosition(points[after])) ++after;
  return IsPosition(points[before]) && IsPosition(points[after]) ? points[after] - points[before] : 0;
}

/// One wave of the candidate against a T phase. The search for a QRS takes in only a part of a T wave, so being smaller
/// or narrower than the phase is held less against the wave than being larger.
Evidence CompareWithPhase(int lead, int wave, const ElementValues& phase) {
  const LeadElements& amplitudes = NewComplex().SetA[lead];
  const bool is_plateau = (wave == kSElement || wave == kSecondSElement) && StaysAboveItsOnset(amplitudes);

  const int phase_size = std::abs(phase.a);
  int like = phase_size;
  int unlike = amplitudes[wave] - phase_size;
  if (amplitudes[wave] <= phase_size) {
    like = amplitudes[wave];
    if (wave == kRElement && FallsBelowItsOnset(amplitudes, 15)) like = amplitudes[kSwingElement];
    if (is_plateau) like = amplitudes[kTopElement];
    unlike = RoundHalfEven(0.25 * std::abs(like - phase_size));
  }

  const int width = WidthAround(NewComplex().WavePoints[lead], wave, is_plateau);
  const int like_width = std::min(width, phase.c);
  const int unlike_width = width > phase.c ? width - phase.c : std::max(std::min<int>(phase.c, Dur150) - width, 0);

  const auto size = static_cast<float>(std::max<int>(amplitudes[kSwingElement], amplitudes[kTopElement]));
  const auto with_width = [&](int points, int samples) {
    return static_cast<float>(points +
                              RoundHalfEven(static_cast<float>(2 * samples) * static_cast<float>(points) / size));
  };
  return {with_width(like, like_width), with_width(unlike, unlike_width)};
}

/// The larger phase of the form's T is paired with the largest wave of its direction, the other one with the wave next
/// to that. The remaining waves speak for a QRS.
Evidence CompareWithTWave(const FormRecord& form, int lead) {
  const LeadElements& amplitudes = NewComplex().SetA[lead];
  const LeadElements& phases = form.SetA[lead];
  const bool second_is_larger = std::abs(phases[kFirstTElement]) < std::abs(phases[kSecondTElement]);
  const int main_phase = second_is_larger ? kSecondTElement : kFirstTElement;
  const bool upward = phases[main_phase] >= 0;
  const int shift = LargestWave(amplitudes, upward) - main_phase;

  Evidence evidence;
  for (int phase = upward ? main_phase : kFirstTElement; phase <= kSecondTElement; ++phase) {
    const Evidence pair = CompareWithPhase(lead, phase + shift, ValuesOf(form, lead, phase));
    evidence.t_wave += pair.t_wave;
    evidence.qrs += pair.qrs;
  }
  for (int wave = kQElement; wave <= kSecondSElement; ++wave) {
    if (!IsTPhase(wave - shift)) evidence.qrs += amplitudes[wave];
  }
  return evidence;
}

/// A sharp peak is no T wave, however well its size fits.
float DampedBySharpness(float t_wave, float sharpness) {
  if (sharpness <= 4.5F) return t_wave;
  const double factor = sharpness > 8.0F ? 0.2 : sharpness > 6.0F ? 0.3 : 0.5;
  return static_cast<float>(RoundHalfEven(t_wave * factor));
}

LeadVote VoteOnForm(FormRecord& form, const LeadShapes& shapes) {
  LeadVote vote(1.0F);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const LeadShape& shape = shapes[lead];
    if (shape.slow) {
      JoinTPhases(form, lead);
      const Evidence evidence = CompareWithTWave(form, lead);
      vote.Add({DampedBySharpness(evidence.t_wave, shape.sharpness), evidence.qrs});
    } else if (shape.examined) {
      vote.Add({.qrs = static_cast<float>(NewComplex().SetA[lead][kSwingElement])});
    }
  }
  return vote;
}

}  // namespace

void MatchBySignal() {
  const LeadShapes shapes = MeasureShapes();
  LeadVote by_shape(1.5F);
  for (const LeadShape& shape : shapes) {
    if (shape.examined) by_shape.Add(EvidenceOfShape(shape));
  }
  SmallInt& likeness = NewComplex().TWaveLikeness;
  likeness = by_shape.IsClearlyForT() ? kTWaveShape : 0;

  for (int form = kFirstForm; form <= MonitoringResult.FormsInUse && likeness < kClearTWaveMatch; ++form) {
    const bool may_precede = form < 1 || form == LatestComplex().BestForm;
    if (!may_precede || FormTable[form].ComplexCount <= 0) continue;

    const LeadVote vote = VoteOnForm(FormTable[form], shapes);
    if (vote.IsClearlyForT()) {
      likeness = kClearTWaveMatch;
    } else if (vote.LeansToT()) {
      likeness = kWeakTWaveMatch;
    }
  }
}

}  // namespace ecg
