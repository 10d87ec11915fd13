/*
 * Revises the class of one beat from how well its complex matches the main and further forms, how
 * its intervals compare with the reference, and the rhythm around it. ReviseBeatClass builds a
 * ClassRevision, whose Run takes the beat through a fixed chain of rules: first towards a
 * ventricular beat, then away from it, then those for fibrillation, and last the settling of what
 * is still open. The rules pass their results on through the per-beat tables, so a later one sees
 * the class that an earlier one wrote. ParamRecord must already hold this beat's record.
 */
#include "record_passes/beats/class_revision.h"

#include <cstdlib>

#include "monitoring/classification/reference_rr.h"
#include "monitoring/current_beat.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/beats/beat_passes.h"
#include "record_passes/beats/beat_terms.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg::stored_beats {
namespace {

using enum FormVerdict;

constexpr CodeSet kVentricularClasses = kVentricularGroup | kParasystolicBeat;
constexpr CodeSet kCertainVentricularClasses{kVentricularBeat, kParasystolicBeat};

/// The BeatSubtype of an artefact tells which form it is like.
int SubtypeOfArtefact(FormVerdict verdict) {
  return verdict == kOwnForm ? 1 : verdict == kFurtherForm ? 2 : verdict == kOtherMainForm ? 3 : kNoSubtype;
}

/// The BeatSubtype of a beat with changed conduction that no episode of its kind bears out.
constexpr int kUnconfirmedConductionSubtype = 1;

/// Each rule works on the class that the rules before it have left.
class ClassRevision : FormEvidence {
 public:
  ClassRevision(int beat, const FormEvidence& evidence, const BeatContext& context)
      : FormEvidence(evidence), beat_(beat), context_(context) {}

  void Run() {
    if (Is(kArtefactBeat)) {
      ReviewArtefact();
      if (verdict != kFurtherForm) return;
    }
    // In fibrillation, a beat that may well be conducted skips the rules that would reject it or
    // move it towards a ventricular one.
    if (!MayBeConductedInFibrillation()) {
      RejectSplitInterval();
      PromoteWideComplex();
      ReviewConductionBeatOfFurtherForm();
    }
    if (Is(kVentricularClasses) && verdict == kNone) DoubtShapelessBeat();
    if (Is(kVentricularClasses) && verdict == kOwnForm && OwnFormIsConfirmed()) {
      // Leaving here keeps the ventricular class, as none of the later rules gets to see the beat.
      if (IsWedgedBetweenNormalBeats()) return;
      DemoteBeatOfOwnForm();
    }
    ReviewBeatOfOtherMainForm();
    DoubtNoisyBeat();
    if (InFibrillation()) ReviewInFibrillation();
    // This comes after the fibrillation rules because they can leave a beat of the other main form
    // uncertain.
    SettleUncertainBeatOfOtherMainForm();
    ReviewSupraventricularBesideVentricular();
    // Several rules above make conduction beats, so their mark and subtype are settled last.
    SettleConductionBeat();
  }

 private:
  bool Is(CodeSet classes) const { return HasClass(beat_, classes); }
  bool InFibrillation() const { return context_.rhythm == kFibrillationRhythm; }
  // RR() is the interval that ends at the beat, RR(1) the one behind it. IntervalOf may be asked
  // beyond the last beat, where it gives 0.
  int RR(int offset = 0) const { return IntervalOf(beat_ + offset); }
  int Reference(int offset = 0) const { return BeatReferenceRR[beat_ + offset]; }
  int Best() const { return BeatBestScore[beat_]; }

  bool CameAmidChangedForm() const { return ParamRecord.CurrentForm == kChangedForm; }
  // This and the other comparisons with < rely on the order in which the grades are numbered.
  bool IsHardlyEarly() const { return grade_ < kWithinQtGrade; }
  bool IsWedged() const { return grade_ == kWithinQtGrade || grade_ == kInterpolatedGrade; }
  bool HasPauseBehind() const { return grade_ == kCompensatedGrade || grade_ == kLongNextRRGrade; }
  static bool SecondMainFormOccurs() { return ConductionChangeEstablished != 0 || BothMainForms != 0; }

  /// Inside an episode of changed conduction it is the normal beat that stands out.
  void MakeConductionBeat() {
    const bool in_episode = context_.conduction != kNormalConduction;
    Relabel(beat_, kConductionBeat, in_episode ? kNormalConduction : int{ConductionCode});
  }

  void ReviewArtefact() {
    BeatSubtype[beat_] = SubtypeOfArtefact(verdict);
    // With a reference of 800 ms, intervals of 770 and 830 ms keep the rhythm, while one of 750 ms
    // doesn't.
    const bool keeps_the_rhythm = std::abs(RR() - Reference()) < Dur40 && std::abs(RR(1) - Reference()) < Dur40;
    if (verdict == kOwnForm && keeps_the_rhythm) BeatClasses[beat_] = kNormalBeat;
  }

  // ---- Towards a ventricular beat

  /// What a further form gains over a main form may be due to noise, or to a conduction that often varies.
  bool NoiseExplainsGainOverOwn() const { return GainOverOwn() < MatchLimit174 && GainOverOwn() < 3 * noise; }
  bool AberrationExplainsGainOverOwn() const {
    return GainOverOwn() < MatchLimit58 + MatchLimit290 && ConductionBeatCount > 3;
  }

  // Either main form will do if its score isn't too low and noise accounts for the lead of the
  // further form. Otherwise a changed conduction must account for it, which takes more than three
  // conduction beats so far.
  bool MayBeConductedInFibrillation() const {
    if (!InFibrillation()) return false;
    const bool noise_explains_gain_over_other = GainOverOther() < MatchLimit232 && GainOverOther() < 3 * noise;
    return (own > -MatchScoreMargin && NoiseExplainsGainOverOwn()) ||
           (other > -MatchScoreMargin && noise_explains_gain_over_other) ||
           ((own > -MatchLimit290 || other > -MatchLimit290) && AberrationExplainsGainOverOwn());
  }

  /// A single lead can't confirm a complex. A poor one that cuts a regular interval in two is an artefact.
  void RejectSplitInterval() {
    const auto splits_interval_like = [&](int regular) {
      // With 800 ms before the beat and 800 ms as the regular interval, the two parts must add up
      // to less than 880 ms, such as 400 and 450. The last two tests demand that the regular
      // intervals are alike: 800 and 700 pass, 800 and 600 don't.
      return RR() + RR(1) < 0.55 * (RR(-1) + regular) && RR(-1) > 0.85 * regular && regular > 0.85 * RR(-1);
    };
    // The regular interval may come from either side, so a disturbance on one of them doesn't hide
    // the split.
    if (LeadCount == 1 && (splits_interval_like(RR(-2)) || splits_interval_like(RR(2))) &&
        Best() - noise < MatchLimit145)
      Relabel(beat_, kArtefactBeat);
  }

  // The second test doesn't depend on `limit`: a gain of more than half of main_similarity passes
  // for every caller.
  bool GainOverOwnExceeds(int limit) const { return GainOverOwn() > limit || 2 * GainOverOwn() > main_similarity; }
  bool FurtherFormIsFarAhead() const {
    return further > 2 * own && further > 2 * other && GainOverOther() > MatchLimit232;
  }

  bool IsDoubtfulEctopicBeat() const {
    if (Is(kUncertainVentricularBeat)) return true;
    // With an own score of 100 the further form needs more than 200, or more than 150 where no
    // second main form occurs. If the own score is 0 or below, any positive further score is
    // enough.
    return Is(kSupraventricularBeat) && context_.rhythm == kSinusRhythm &&
           (further > 2 * own || (2 * further > 3 * own && !SecondMainFormOccurs()));
  }

  /// A beat on time has only its form to speak for it.
  bool FormAloneProvesVentricular() const {
    // BeatForm serves as an index here, so it must be above 0. PromoteWideComplex has checked that
    // before it calls.
    const bool form_is_frequent = FormTable[BeatForm[beat_]].ComplexCount > 40;
    return GainOverOwnExceeds(MatchLimit145) &&
           ((form_is_frequent && GainOverOther() > MatchLimit145) || FurtherFormIsFarAhead());
  }

  void PromoteWideComplex() {
    if (width_ <= Dur110 || !IsDoubtfulEctopicBeat() || BeatForm[beat_] <= 0 || verdict != kFurtherForm) return;
    const bool strong_score = further > MatchLimit145 ||
                              (further > MatchLimit58 && FurtherFormIsFarAhead() && GainOverOwnExceeds(MatchLimit232));
    if (!strong_score || noise >= further) return;
    // A beat below kEarlyGrade lacks the evidence of prematurity, so the form has to make up for
    // it.
    if (grade_ < kEarlyGrade && !FormAloneProvesVentricular()) return;
    if (!InFibrillation() || GainOverOwnExceeds(MatchLimit290)) Relabel(beat_, kVentricularBeat);
  }

  bool ConductionBeatLooksEctopic() const {
    // Both widths must be exceeded: with a main form of 80 ms the limit is 110 ms, with one of 100
    // ms it is 120 ms.
    const bool wide = width_ > Dur110 && width_ > Dur20 + QrsWidthOfForm(kMainForm);
    if (verdict != kFurtherForm || BeatForm[beat_] < 1 || !wide) return false;
    const bool good_score = further > MatchLimit290;
    // A beat on time needs more than its width: a good score, and where a second main form occurs,
    // also twice the score of that other form.
    if (grade_ == kOnTimeGrade && !(good_score && (!SecondMainFormOccurs() || further > 2 * other))) return false;
    return HasOtherMark(beat_, kNormalConduction) && Best() > 0 && Best() > noise;
  }

  void ReviewConductionBeatOfFurtherForm() {
    // ConductionBeatLooksEctopic also makes sure that the form is at least 1, which the table
    // lookups below need.
    if (!Is(kConductionBeat) || !ConductionBeatLooksEctopic()) return;
    const int form = BeatForm[beat_];
    // A form that is like the changed one and doesn't tend to come early bears out the changed
    // conduction, so the beat keeps its class.
    if (ConductionFormFlags[kChangedForm][form] == 1 && PrematureFormFlags[form] == 0) return;

    // With a reference of 800 ms, intervals of 760 and 800 ms count as not premature, since 760 is
    // at least 740 and 800 at least 720. Such a beat becomes ventricular only if its form is
    // clear; otherwise it is left uncertain.
    const bool not_premature = RR() >= RR(1) - Dur60 && RR(1) >= 0.9 * Reference();
    const bool unlike_main_forms = own < -MatchScoreMargin && other < -MatchScoreMargin;
    const bool form_is_clear = further > MatchScoreMargin || (further > MatchLimit290 && unlike_main_forms);
    if (own < further && ConductionCode == kNormalConduction && (!not_premature || form_is_clear)) {
      Relabel(beat_, kVentricularBeat);
    } else {
      Relabel(beat_, kUncertainVentricularBeat);
      BeatSubtype[beat_] = kNoSubtype;
    }
    // The long interval behind it is then its compensating pause.
    if (HasClass(beat_ + 1, {kLateBeat, kPauseBeat}) && RR(1) < 1.9 * Reference()) BeatClasses[beat_ + 1] = kNormalBeat;
  }

  // ---- Away from a ventricular beat

  /// The ventricles can't be excited twice within a QT.
  void DoubtShapelessBeat() {
    const bool no_room = IsWedged() || RR() < TrackedQt || RR(1) < TrackedQt;
    // The doubt goes one step at a time: a beat of a firmer class becomes uncertain even without
    // room, and one that was uncertain already becomes an artefact.
    BeatClasses[beat_] = Is(kUncertainVentricularBeat) && no_room ? kArtefactBeat : kUncertainVentricularBeat;
  }

  // A strong score that stands out from the noise is enough by itself, and a very low one rules
  // the form out. In between, noise or a varying conduction has to explain the difference, or the
  // own form must at least beat the further one after more than five conduction beats.
  bool OwnFormIsConfirmed() const {
    if (own > MatchLimit145 && own > 2 * noise) return true;
    if (own <= -MatchLimit290) return false;
    return (InFibrillation() && (NoiseExplainsGainOverOwn() || AberrationExplainsGainOverOwn())) ||
           (ConductionBeatCount > 5 && further < own);
  }

  /// A beat from the atria would have reset the sinus node.
  bool IsWedgedBetweenNormalBeats() const {
    // With a reference of 800 ms on both sides, two intervals below 560 ms count as wedged
    // whatever the grade.
    const bool wedged = IsWedged() || (RR() < 0.7 * Reference() && RR(1) < 0.7 * Reference(1));
    return !Is(kCertainVentricularClasses) && wedged && !InFibrillation() && HasClass(beat_ - 1, kNormalBeat) &&
           HasClass(beat_ + 1, kNormalBeat);
  }

  void DemoteBeatOfOwnForm() {
    // A beat that was held for certain isn't turned into an atrial or normal one in a single step.
    if (Is(kCertainVentricularClasses)) return Relabel(beat_, kUncertainVentricularBeat);
    // In fibrillation the intervals prove nothing, so each beat passes as on time. Elsewhere, with
    // a reference of 800 ms, it must come after more than 720 ms.
    const bool on_time = (IsHardlyEarly() && RR() > 0.9 * Reference()) || InFibrillation();
    Relabel(beat_, on_time && GainOverOwn() < MatchLimit58 ? kNormalBeat : kSupraventricularBeat);
    BeatSubtype[beat_] = kNoSubtype;
  }

  void ReviewBeatOfOtherMainForm() {
    if (!Is(kVentricularClasses) || verdict != kOtherMainForm || other <= MatchLimit145 || other <= 2 * noise) return;
    const bool clear_and_timely =
        other > 2 * further && (IsHardlyEarly() || grade_ == kOverlongPauseGrade || InFibrillation());
    // While the changed form is current, the other main form is the normal one coming back. A
    // lower score is then enough, unless the timing is that of an extrasystole.
    const bool normal_form_returns =
        CameAmidChangedForm() && (PacemakerFlag != 0 || (other > 0.3 * further && !IsWedged() && !HasPauseBehind()));
    if (!clear_and_timely && !normal_form_returns) return;
    if (PacemakerFlag != 0) return Relabel(beat_, kNormalBeat);
    MakeConductionBeat();
  }

  /// A good match with a further form makes up for some noise.
  void DoubtNoisyBeat() {
    if (!Is(kVentricularClasses)) return;
    // Noise counts only as far as it exceeds a positive score: noise of 500 against a score of 300
    // leaves 200. Without a form or a positive score all 500 count.
    const int excess = BeatForm[beat_] > 0 && Best() > 0 ? noise - Best() : noise;
    if (excess <= NoiseLimit || noise <= ScaledLimit320) return;
    const bool timed_like_extrasystole = excess <= ActivityLimit && BeatForm[beat_] != kMainForm && HasPauseBehind();
    // An uncertain beat must earn its place by moderate noise or by the timing of an extrasystole.
    // A firmer one drops to uncertain first, unless the excess is beyond ScaledLimit3200.
    const bool still_a_beat = !Is(kUncertainVentricularBeat) || noise <= ScaledLimit800 || timed_like_extrasystole;
    Relabel(beat_, excess <= ScaledLimit3200 && still_a_beat ? kUncertainVentricularBeat : kArtefactBeat);
  }

  // ---- In fibrillation no beat is early, and no P wave proves an atrial origin: only the form is left

  void ReviewInFibrillation() {
    // The new class is a ventricular one, so the beat goes on through the form tests below and may
    // lose it again.
    if (Is(kAberrantBeat)) {
      Relabel(beat_, kVentricularBeat);
      BeatSubtype[beat_] = kOnTWaveSubtype;
    }
    if (Is(kUncertainVentricularBeat) && verdict == kOwnForm) BeatClasses[beat_] = kNormalBeat;
    if (!Is(kVentricularClasses | kConductionBeat)) return;

    // A conduction beat that is like the other main form or a further form matches none of these
    // branches and stays as it is.
    if (verdict == kNone || verdict == kOwnForm) {
      ReviewWithoutEctopicForm();
    } else if (Is(kVentricularClasses) && verdict == kOtherMainForm) {
      ReviewOtherMainFormInFibrillation();
    } else if (Is(kVentricularClasses)) {
      ReviewFurtherFormInFibrillation();
    }
    if (Is({kNormalBeat, kArtefactBeat}) && HasMark(beat_, kPairMark)) DissolvePair();
  }

  void ReviewWithoutEctopicForm() {
    // Noise is judged first, because the scores that the next branches use mean little in a
    // disturbed beat. A good further score lets a beat stand somewhat more noise.
    if (noise > ScaledLimit800 || (noise > ScaledLimit400 && further < ScaledLimit800)) {
      Relabel(beat_, kArtefactBeat);
    } else if (further < -MatchLimit290 && ConductionChangeEstablished > 0 && own < 0) {
      MakeConductionBeat();
    } else if (own > 0 && (GainOverOwn() < MatchLimit290 || own_deviation <= ClassLimit16 || Is(kConductionBeat))) {
      BeatClasses[beat_] = kNormalBeat;
    } else if (!Is(kConductionBeat)) {
      Relabel(beat_, kUncertainVentricularBeat);
    }
  }

  void ReviewOtherMainFormInFibrillation() {
    // A weak match isn't enough to change a firmer class, but an uncertain beat is decided even
    // so.
    if (other <= MatchLimit290 && !Is(kUncertainVentricularBeat)) return;
    if (CameAmidChangedForm() || IsHardlyEarly() || grade_ == kOverlongPauseGrade) return MakeConductionBeat();
    Relabel(beat_, kUncertainVentricularBeat);
  }

  bool IsNearMainForm() const {
    // The further form may be a variant of a main form by ConductionFormFlags, with a limited gain
    // over it. Failing that, a low further score whose gain lies within the noise also counts as
    // near.
    const bool like_changed = ConductionFormFlags[kChangedForm][further_form] == 1 && GainOverOther() < ScaledLimit800;
    const bool like_main = ConductionFormFlags[kMainForm][further_form] == 1 && GainOverOwn() < ScaledLimit800;
    const bool gain_within_noise =
        (own > -MatchLimit290 && GainOverOwn() < 3 * noise) || (other < -MatchLimit290 && GainOverOther() < 3 * noise);
    return like_changed || like_main || (further < MatchLimit29 && gain_within_noise);
  }

  void ReviewFurtherFormInFibrillation() {
    const bool in_pattern = HasMark(beat_, {kBigeminyMark, kTrigeminyMark, kPairMark, kRunMark, kParoxysmMark});
    // A pattern of extrasystoles supports the ventricular class, but only together with a good
    // score. Without a pattern, the distance from the main forms has to do so.
    if ((in_pattern && further >= MatchLimit145) || !IsNearMainForm()) return;
    const bool stays_ventricular = (Is(kCertainVentricularClasses) && further > 0) || own <= -MatchLimit29;
    Relabel(beat_, stays_ventricular ? kUncertainVentricularBeat : kNormalBeat);
  }

  // Once one beat is no longer ventricular, its neighbour can't go on as half of a pair. The beat
  // behind loses just its mark, while the one before is made uncertain.
  void DissolvePair() {
    const auto is_partner = [](int beat) { return HasClass(beat, kVentricularClasses) && HasMark(beat, kPairMark); };
    if (is_partner(beat_ + 1)) {
      EctopyMarks[beat_ + 1] = kNoMark;
    } else if (is_partner(beat_ - 1)) {
      Relabel(beat_ - 1, kUncertainVentricularBeat);
    }
  }

  // ---- What is left

  void SettleUncertainBeatOfOtherMainForm() {
    if (!Is(kUncertainVentricularBeat) || verdict != kOtherMainForm) return;
    if (PacemakerFlag != 0) {
      BeatClasses[beat_] = kNormalBeat;
    } else if (IsHardlyEarly() || RR() > 0.93 * Reference()) {
      MakeConductionBeat();
    }
  }

  /// Tells whether the two beats on one side (1 or -1) come from the atria, so that their intervals show the rhythm.
  bool SideIsUndisturbed(int side) const {
    const auto disturbs = [](int beat) {
      return IsCounted(beat) && HasClass(beat, kVentricularClasses | CodeSet{kArtefactBeat, kPacedBeat});
    };
    return !disturbs(beat_ + side) && !disturbs(beat_ + 2 * side);
  }

  static bool IsAtrialExtrasystole(int beat) {
    return HasClass(beat, kSupraventricularBeat) && PWaveTypes[beat] != kSinusP;
  }

  /// Next to a ventricular beat a normal one easily seems early. It needs a proof from its other side.
  void ReviewSupraventricularBesideVentricular() {
    if (!Is(kSupraventricularBeat)) return;
    // Behind the beat, 900 ms followed by 800 ms is a proof, since 864 would do. Before it, 800 ms
    // followed by 720 ms is just enough. An atrial extrasystole next to the beat replaces the
    // comparison.
    const bool proof_behind = SideIsUndisturbed(1) && (RR(1) >= 1.08 * RR(2) || IsAtrialExtrasystole(beat_ + 1));
    const bool proof_before = SideIsUndisturbed(-1) && (RR() <= 0.9 * RR(-1) || IsAtrialExtrasystole(beat_ - 1));
    // A ventricular beat on one side spoils the proof from there, so the opposite side has to
    // supply it. Between two ventricular beats neither side can, and the beat becomes normal.
    if ((HasClass(beat_ - 1, kVentricularGroup) && !proof_behind) ||
        (HasClass(beat_ + 1, kVentricularGroup) && !proof_before))
      BeatClasses[beat_] = kNormalBeat;
  }

  void SettleConductionBeat() {
    if (!Is(kConductionBeat)) return;
    // Inside an episode the changed form is the usual one.
    if (context_.conduction > kNormalConduction && BeatForm[beat_] == kChangedForm) {
      BeatClasses[beat_] = kNormalBeat;
      return;
    }
    if (HasOtherMark(beat_, kNormalConduction)) {
      const bool only_noise = noise > ScaledLimit320 && (noise - Best() > ScaledLimit800 || verdict == kOwnForm);
      if (only_noise) return Relabel(beat_, kArtefactBeat);
      if (verdict == kOtherMainForm && kNamedConductions.Has(ConductionCode) && ConductionCode != context_.conduction)
        EctopyMarks[beat_] = ConductionCode;
    }
    // This reads the mark again because the step above may just have set it to ConductionCode,
    // which then counts as the same kind.
    const bool of_other_kind =
        ConductionCode != kNormalConduction && HasOtherMark(beat_, {kNormalConduction, ConductionCode});
    BeatSubtype[beat_] = ConductionChangeEstablished < 1 || of_other_kind ? kUnconfirmedConductionSubtype : kNoSubtype;
  }

  const int beat_;
  const BeatContext context_;
  // The width and the grade are read from ParamRecord on construction and don't change while the
  // rules rewrite the class.
  const int width_ = ParamRecord.Descriptor.Measures[kQrsMeasure];
  const int grade_ = ParamRecord.TimingGrade;
};

}  // namespace

void ReviseBeatClass(int beat, const FormEvidence& evidence, const BeatContext& context) {
  ClassRevision(beat, evidence, context).Run();
}

}  // namespace ecg::stored_beats
