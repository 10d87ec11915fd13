// Sorts the leads of the beat under analysis into LeadFeatureCounts, and sums up how much they have changed.

#include <algorithm>
#include <cstdlib>

#include "monitoring/classification/beat_classification.h"
#include "monitoring/classification/features/lead_features.h"

namespace ecg::classifier {
namespace {

// ---- Which leads are analysed

/// How the noise of a lead compares with a share of its QRS; 0 when it is small against the form or against the beat.
float NoiseRatio(const LeadView& view) {
  const auto ratio = [&](int noise, float share, bool large_anyway) {
    const bool counts = (large_anyway || noise > share * view.Swing()) && noise > share * view.FormSwing();
    if (!counts) return 0.0F;
    return view.Swing() <= 0 ? 20.0F : noise / (share * view.Swing());
  };
  return std::max(ratio(view.NoiseMaxNear(), 0.5F, false), ratio(view.NoiseSumMid(), 0.75F, view.NoiseSumMid() >= 150));
}

/// Of three or more leads that are all good, one can be spared.
void DemoteNoisiestLead(int form) {
  if (LeadCount < 3) return;
  int noisiest = 0;
  float worst = 1;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!IsGoodLead(lead)) return;
    const float ratio = NoiseRatio(LeadView(lead, form));
    if (ratio > worst) {
      worst = ratio;
      noisiest = lead;
    }
  }
  if (noisiest > 0) CurrentComplex().LeadCodes[noisiest] = kUnsteadyLead;
}

/// The large T wave of a known extrasystole passes for noise, so noise doesn't count against such a beat.
bool IsFitForAnalysis(const LeadView& view) {
  if (!IsGoodLead(view.lead)) return false;
  if (view.NoiseMaxNear() < 90 && view.NoiseSumNear() < 150) return true;
  return (HasMatch(kFurtherFormMatch) || EctopicFormMargin > 0) && EctopicFormMargin > CurrentFormMargin &&
         FormTable[CurrentComplex().BestFurtherForm].ComplexCount > 5;
}

bool ShowsNeighbouringBeat(int lead) {
  return SecondPreviousComplex().LeadCodes[lead] > kMissingLead || PreviousComplex().LeadCodes[lead] > kMissingLead ||
         LatestComplex().LeadCodes[lead] > kMissingLead;
}

/// A loose electrode disturbs the beats on both sides, too.
bool IsPoorOnBothSides(int lead) {
  return PreviousComplex().LeadCodes[lead] < kGoodLead && LatestComplex().LeadCodes[lead] < kGoodLead;
}

// ---- One lead

class LeadJudgement {
 public:
  /// Measures the lead, with the effects that lead_features.h describes.
  explicit LeadJudgement(const LeadView& view) : view_(view) {}

  void AddToFeatures() const {
    AddToChangeSums();
    if (IsTooWideForQrs()) {
      ++LeadFeatureCounts[kLeftOutLeads];
      return;
    }

    const bool changed = CanShowChange() && IsChanged();
    if (changed) {
      ++LeadFeatureCounts[kChangedLeads];
    } else if (IsSimilar()) {
      ++LeadFeatureCounts[kSimilarLeads];
    }
    if (deviation_.widening >= 1) {
      ++LeadFeatureCounts[kWiderLeads];
    } else if (deviation_.narrowing < 0 && deviation_.qrs_is_shorter) {
      ++LeadFeatureCounts[kNarrowerLeads];
    }

    if (HasLargeStrayWaves()) {
      ++LeadFeatureCounts[kLeftOutLeads];
    } else if (IsPosition(view_.Onset() - Dur50) && view_.QrsEnd() > view_.Onset()) {
      CountByDisturbance(changed && IsChangeClean());
    }
  }

 private:
  /// Drift and stray waves explain a part of the change, but never all of a distinct one.
  float ChangeScore(float width_change) const {
    const float change =
        (width_change + deviation_.t_wave) + 0.5F * deviation_.swing + deviation_.upward + deviation_.downward;
    const float unexplained = (change - surroundings_.drift) - 0.5F * surroundings_.extra_waves;
    return std::max(unexplained, change >= 1 ? 1.0F : 0.0F);
  }

  void AddToChangeSums() const {
    const float with_narrowing = ChangeScore(-deviation_.narrowing);
    const float with_widening = ChangeScore(deviation_.widening);
    // An early beat that is wide for all its narrowing can still be ventricular.
    const bool narrowing_counts =
        with_narrowing > with_widening && view_.QrsWidth() >= Dur100 && TimingGrade >= kWithinQtGrade;
    LeadChangeScoreSum += with_narrowing;
    LeadChangeScoreSumAdj += narrowing_counts ? with_narrowing : with_widening;
  }

  bool IsTooWideForQrs() const {
    return view_.QrsWidth() > Dur250 || (view_.QrsWidth() > Dur175 && surroundings_.level_shift > 80);
  }

  /// Only a QRS on a steady baseline that has widened, or is wide, counts as changed. More is asked of a patient whose
  /// conduction varies.
  bool CanShowChange() const {
    const int width = view_.QrsWidth();
    const bool other_amplitudes = deviation_.upward + deviation_.downward > 2;
    const bool steady = surroundings_.drift < (HasMatch(kFurtherFormMatch) ? 3 : 2);
    const bool widened = deviation_.widening > 0.3 || (width >= Dur120 && other_amplitudes);
    if (!steady || !widened) return false;
    if (ConductionBeatCount < 5 || deviation_.widening >= 1) return true;
    return other_amplitudes && (width >= Dur110 || (deviation_.widening >= 0.5F && width >= Dur100));
  }

  /// The less the amplitudes differ, the more has to come from width, T wave and timing.
  bool IsChanged() const {
    constexpr CodeSet kClearlyEarly{kInterpolatedGrade, kCompensatedGrade, kLongNextRRGrade};
    const float amplitudes = deviation_.QrsAmplitudes();
    const float width_and_t = deviation_.widening + deviation_.t_wave;
    const bool no_drift = surroundings_.drift == 0;
    const bool early = HasGrade(kClearlyEarly | kEarlyGrade);
    if (amplitudes > 2) return true;
    if (amplitudes == 2 && ((width_and_t > 0.3 && no_drift) || width_and_t >= 1)) return true;
    if (amplitudes > 1 && ((width_and_t >= 1 && no_drift) || width_and_t > 1 || early)) return true;
    if (!no_drift) return false;

    const bool other_t_wave = deviation_.t_wave > 0.3;
    const bool by_width = deviation_.widening >= 1 && (HasGrade(kClearlyEarly) || other_t_wave);
    const bool by_t_wave = HasGrade(kClearlyEarly) && deviation_.t_wave > 1 && view_.DeflectionBehind() < 10;
    const bool by_main_wave = deviation_.peak_widening > 0.3 && deviation_.narrowing == 0 && other_t_wave;
    return (amplitudes > 0.3 && (by_width || by_t_wave)) || by_main_wave;
  }

  bool IsChangeClean() const {
    const float amplitudes = deviation_.QrsAmplitudes();
    const bool thorough = (deviation_.t_wave > 0.3 || ChangeScore(deviation_.widening) >= 5) &&
                          (deviation_.widening > 1 || amplitudes >= 3) && amplitudes > 1;
    const int deflection = std::max(view_.DeflectionBefore(), view_.DeflectionBehind());
    const bool quiet = deflection < 40 || deflection < 2 * view_.PSwing();
    return thorough && quiet && view_.Code() >= kVeryGoodLead && surroundings_.drift == 0;
  }

  /// A large complex may deviate a little more.
  bool IsSimilar() const {
    const float total =
        deviation_.widening + deviation_.upward + deviation_.downward + deviation_.swing + deviation_.t_wave;
    const int size =
        std::abs(view_.amplitudes[kFirstTElement]) + std::abs(view_.amplitudes[kSecondTElement]) + view_.Height();
    const bool large = size > 180 || (deviation_.widening < 0.5F && size > 80);
    return total <= 0.5F || (total <= 1 && large && !HasMatch(kFurtherFormMatch));
  }

  bool HasLargeStrayWaves() const {
    const auto exceeds_p_wave = [&](int deflection) { return deflection > 40 && deflection > 1.6 * view_.PSwing(); };
    const int before = view_.DeflectionBefore();
    const int behind = view_.DeflectionBehind();
    const bool large_before = before > 70 || (exceeds_p_wave(before) && before > 0.2 * view_.Swing());
    const bool large_behind =
        behind > 70 || behind > 0.75F * view_.Swing() || (exceeds_p_wave(behind) && HasGrade(kWedgedGrades));
    return large_before || large_behind || view_.NoiseSumNear() > 1.75F * view_.Swing();
  }

  /// A single lead has no other one to confirm it: it is suspect sooner, and can count twice.
  void CountByDisturbance(bool cleanly_changed) const {
    const auto [total, poor_repolarization] = GradeDisturbance(view_, surroundings_, deviation_.narrowing);
    const bool single_and_suspect = LeadCount == 1 && (poor_repolarization || deviation_.narrowing < 0);
    if ((LeadCount == 1 && total > 3) || (single_and_suspect && total > 2)) {
      LeadFeatureCounts[kDisturbedLookingLeads] = 2;
    } else if (total > 2 || single_and_suspect) {
      ++LeadFeatureCounts[kDisturbedLookingLeads];
    } else if (cleanly_changed) {
      ++LeadFeatureCounts[kCleanChangedLeads];
    }
    if (total <= 2 && (view_.Code() == kGoodLead || view_.Code() == kVeryGoodLead)) {
      ++LeadFeatureCounts[kQuietGoodLeads];
    }
  }

  const LeadView& view_;
  LeadSurroundings surroundings_ = ExamineSurroundings(view_);
  const LeadDeviation deviation_ = ScoreDeviation(view_, surroundings_);
};

}  // namespace
}  // namespace ecg::classifier

void ecg::ComputeFormFeatures(int form) {
  classifier::DemoteNoisiestLead(form);
  int analysed = 0;
  int of_loose_electrodes = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const classifier::LeadView view(lead, form);
    if (classifier::IsFitForAnalysis(view)) {
      classifier::LeadJudgement(view).AddToFeatures();
      ++analysed;
    } else if (classifier::ShowsNeighbouringBeat(lead)) {
      ++LeadFeatureCounts[kDisturbedLeads];
      if (classifier::IsPoorOnBothSides(lead)) ++of_loose_electrodes;
    }
  }
  // They say nothing against this beat, as long as another lead could be analysed.
  if (analysed > 0) LeadFeatureCounts[kDisturbedLeads] -= of_loose_electrodes;
}
