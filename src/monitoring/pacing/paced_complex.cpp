#include "monitoring/pacing/paced_complex.h"

#include <algorithm>
#include <optional>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/pacing/pacing_terms.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::pacing {
namespace {

/// A stimulus that captures comes before the QRS or right at its onset, and the QRS is wide. The deeper it lies in
/// the QRS and the narrower that is, the more of the beat is the patient's own.
class PacedComplexJudgement {
 public:
  explicit PacedComplexJudgement(const PacedBeatEvidence& evidence)
      : evidence_(evidence),
        beat_(CurrentComplex()),
        distance_(beat_.PCandidateDistance[kVentricularSpike]),
        width_(beat_.Measures[kQrsMeasure]) {}

  Verdict Judge() const {
    if (IsDisturbanceInWideComplex()) {
      MarkStimulusArtefact();
      return Verdict::kFinal;
    }
    if (Is(FormRelation::kNarrow)) return JudgeNarrowComplex();
    if (const std::optional<int> beat_class = ClassByPacedForm()) return Accept(*beat_class);
    if (IsTooNarrowForPacedForm()) return Accept(kUnconfirmedPacedBeat);

    if (MayBeExtrasystole()) return Verdict::kFinal;
    if (IsLoneStrangeComplex()) return JudgeLoneStrangeComplex();
    if (IsCapturedByStimulus()) return Accept(kPacedBeat);
    return Accept(HasOwnWidth() ? kPseudofusionBeat : kUnconfirmedPacedBeat);
  }

 private:
  bool Is(FormRelation relation) const { return evidence_.relation == relation; }
  static bool PacedFormIsEstablished() { return VentricularPacedBeats() > 5; }

  /// Gives the beat its class and counts it.
  static Verdict Accept(int beat_class) {
    const int chambers = PCandidateLeadCount > 0 ? kDualPacing : kVentricularPacing;
    BeatClasses[CurrentBeat] = beat_class;
    BeatSubtype[CurrentBeat] = chambers;
    if (beat_class == kPacedBeat) {
      ++PacingStatistics.StimulusBeatCount[chambers];
      if (chambers == AtrialState) ++PacingStatistics.StateConfirmBeats[chambers];
    } else if (chambers == kDualPacing) {  // only the atrial stimulus is sure
      ++PacingStatistics.StimulusBeatCount[kAtrialPacing];
    }
    LastStimulusPosition = CurrentComplex().AbsoluteOnset;
    return Verdict::kOpen;
  }

  /// The spike lies deep in a complex that is far wider than the paced form which it matches.
  bool IsDisturbanceInWideComplex() const {
    return Is(FormRelation::kPacedForm) && distance_ < -15 && width_ > PacedQrsWidth() + Dur50 &&
           PacedFormIsEstablished();
  }

  // ---- Narrow complexes

  Verdict JudgeNarrowComplex() const {
    if (distance_ == 0) {
      return HasClass(CurrentBeat, kPseudofusionBeat) ? Verdict::kOpen : Accept(BeatClasses[CurrentBeat]);
    }
    if (CountLeadsWhere(ShowsUnmistakableStimulus) == 0) return Accept(kNormalBeat);

    const FormMatchRecord& own = beat_.FormMatches[kMainForm];
    const bool may_be_fusion =
        distance_ > 0 && static_cast<float>(own.Similarity) < 1.5F * static_cast<float>(own.Difference);
    if (may_be_fusion) return Accept(kUnconfirmedPacedBeat);

    BeatClasses[CurrentBeat] = kPseudofusionBeat;
    BeatSubtype[CurrentBeat] = PCandidateLeadCount > 0 ? kDualPacing : MostlyPacedChamber();
    return Verdict::kOpen;
  }

  /// The sharp waves of a narrow QRS can pass for a stimulus themselves.
  static bool ShowsUnmistakableStimulus(int lead) {
    const int peak = PCandidate2Peak[lead];
    return peak > 4 * LeadNoiseLevel(lead) &&
           (peak > 45 || (peak > 30 && peak > FormTable[kMainForm].SetA[lead][kSwingElement]));
  }

  static int MostlyPacedChamber() {
    const bool ventricle = VentricularPacedBeats() >= PacingStatistics.StateConfirmBeats[kAtrialPacing];
    return ventricle ? kVentricularPacing : kAtrialPacing;
  }

  // ---- Complexes that match the paced form

  std::optional<int> ClassByPacedForm() const {
    if (Is(FormRelation::kPacedForm)) {
      if (distance_ >= -Dur25 || (distance_ >= -Dur50 && width_ > PacedQrsWidth() - Dur25)) return kPacedBeat;
    } else if (Is(FormRelation::kEitherForm)) {
      const FormMatchRecord& paced = beat_.FormMatches[kChangedForm];
      const bool has_paced_width = distance_ >= -Dur25 && width_ > PacedQrsWidth() - Dur50;
      const bool has_paced_shape = distance_ >= -1 && width_ > Dur100 && paced.Similarity > 2 * paced.Difference;
      return has_paced_width || has_paced_shape ? kPacedBeat : kUnconfirmedPacedBeat;
    }
    return std::nullopt;
  }

  // ---- The others

  /// It is narrower than the paced form, not wide in its own right, and shows one more sign of a fusion beat.
  bool IsTooNarrowForPacedForm() const {
    const bool wide = width_ >= Dur120 && width_ >= OwnQrsWidth() + Dur25;
    if (!PacedFormIsEstablished() || width_ >= PacedQrsWidth() - Dur25 || wide) return false;

    const bool rather_own = beat_.FormMatches[kMainForm].Similarity > beat_.FormMatches[kChangedForm].Similarity &&
                            evidence_.own_margin > evidence_.paced_margin;
    return rather_own || distance_ < -5 || BestWaveIsSlender();
  }

  bool BestWaveIsSlender() const {
    if (evidence_.best_wave_lead == 0) return false;
    const int half_width = beat_.SetC[evidence_.best_wave_lead][evidence_.best_wave_element];
    return 2.5F * static_cast<float>(half_width) <= static_cast<float>(PacedQrsWidth() - Dur20);
  }

  /// It breaks into a paced rhythm with a quite different form: early, and with an odd interval behind it.
  bool MayBeExtrasystole() const {
    const int next_rr = NextRR();
    const bool upsets_rhythm =
        beat_.RR < 0.94 * ReferenceRR && (next_rr > 1.06 * ReferenceRR || next_rr < 0.85 * ReferenceRR);
    return Is(FormRelation::kUndecided) && CurrentForm == kChangedForm && evidence_.paced_margin < -ActivityLimit &&
           upsets_rhythm;
  }

  /// A stimulus starts it, but it is like neither neighbour, nor like the paced form. The longer that has been known,
  /// the less a beat may differ from it.
  bool IsLoneStrangeComplex() const {
    const int known_beats = VentricularPacedBeats();
    const int unlikeness = -evidence_.paced_margin;
    const bool strange = (known_beats > 20 && unlikeness > ActivityLimit) ||
                         (known_beats > 200 && unlikeness > NoiseLimit) ||
                         (known_beats > 2000 && unlikeness > ScaledLimit800);
    const bool lone = beat_.SameAsPrevious == 0 && LatestComplex().SameAsPrevious == 0;
    return Is(FormRelation::kUndecided) && distance_ != 0 && distance_ >= -Dur15 && lone && strange;
  }

  /// It says nothing about the pacing state, and isn't counted.
  Verdict JudgeLoneStrangeComplex() const {
    if (beat_.ComplexNoiseTotalMid > ScaledLimit160) {
      BeatClasses[CurrentBeat] = kArtefactBeat;
    } else {
      BeatClasses[CurrentBeat] = kPacedBeat;
      BeatSubtype[CurrentBeat] = kNoPacing;
    }
    return Verdict::kFinal;
  }

  bool IsCapturedByStimulus() const {
    const bool wide = width_ > Dur100;
    const bool in_time = distance_ >= -Dur15 || (distance_ > -Dur30 && wide);
    const bool wider_than_own = OwnQrsWidth() > 0 && width_ > OwnQrsWidth() + Dur25;
    if (distance_ == 0 || !in_time || !(wide || wider_than_own) || MatchesOwnForm()) return false;

    // A stimulus within the QRS needs a very wide one, unless it lies at the very onset.
    return distance_ > 0 || width_ > Dur125 || (distance_ == -1 && (wide || !PacedFormIsEstablished()));
  }

  bool MatchesOwnForm() const {
    if (CurrentForm == kChangedForm) return beat_.MatchStatus == kOtherMainFormMatch;
    return beat_.MatchStatus == kCurrentFormMatch && evidence_.own_margin >= evidence_.paced_margin + ScaledLimit800;
  }

  /// Until a paced form is known, a stimulus within the QRS is proof enough of a beat of the patient's own.
  bool HasOwnWidth() const {
    if (!Is(FormRelation::kUndecided)) return false;
    if (PacedQrsWidth() == 0) return distance_ < 0 || width_ < OwnQrsWidth() + Dur30;
    return width_ < OwnQrsWidth() + Dur20 && (distance_ < 0 || width_ < PacedQrsWidth() - Dur25);
  }

  const PacedBeatEvidence& evidence_;
  const QrsComplex& beat_;
  /// From the ventricular stimulus to the onset: below 0 within the QRS, 0 = none.
  const int distance_;
  const int width_;
};

}  // namespace

void CorrectPacedOnset() {
  QrsComplex& beat = CurrentComplex();
  int shift = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int onset = beat.WavePoints[lead][kOnsetPoint];
    if (beat.LeadCodes[lead] < kGoodLead || PCandidate2Peak[lead] <= 7 || !IsPosition(onset)) continue;
    const int head_start = beat.Onset - onset;
    if (head_start < beat.PCandidateDistance[kVentricularSpike]) shift = std::max(shift, head_start);
  }
  if (shift == 0) return;

  beat.Onset -= shift;
  beat.AbsoluteOnset -= shift;
  beat.Measures[kQrsMeasure] = beat.QrsEnd - beat.Onset;
  beat.Measures[kQtMeasure] = beat.TEnd - beat.Onset;
  for (SmallInt& distance : beat.PCandidateDistance) {
    if (distance != 0) distance = distance == shift ? 1 : distance - shift;  // 0 would be no stimulus
  }
}

Verdict ClassifyPacedComplex(const PacedBeatEvidence& evidence) { return PacedComplexJudgement(evidence).Judge(); }

}  // namespace ecg::pacing
