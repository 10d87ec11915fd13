// Neither the candidate nor complex 1 is false by itself. Either the heart can beat twice in this time, or one of them
// has to go: by its form, by its stimuli, by its scores, and at last lead by lead.

#include <cstdlib>
#include <optional>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/candidate/candidate_terms.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "recording/lead_limits.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

/// None = the rule doesn't decide.
using Verdict = std::optional<Stage>;

bool HasForm(const QrsComplex& complex) { return complex.MatchStatus != kNoFormMatch; }

// ---- Both are beats

/// The ventricles are refractory for about 250 ms; for less in a child, or in a ventricular tachycardia.
bool ExceedsRefractoryTime() {
  const QrsComplex& candidate = NewComplex();
  const QrsComplex& latest = LatestComplex();
  const int interval = candidate.RR;
  const bool latest_holds_its_stimulus = candidate.Onset - candidate.PCandidateDistance[kAtrialSpike] < latest.QrsEnd;
  if (PacemakerFlag != 0 && latest_holds_its_stimulus && interval < Dur400) return false;

  const bool both_have_forms = HasForm(candidate) && HasForm(latest);
  if (PatientAge < 7) return interval >= Dur200 || (interval >= Dur175 && both_have_forms);

  const bool unlike_any_form =
      !HasForm(candidate) && ComplexScoreMargins[kNewComplex] < 0 && candidate.BestMatch().Similarity < MatchLimit580;
  if (unlike_any_form && IsWideWaveBehindLatest()) return false;

  // Complex 1 isn't counted yet: these are the beats of complex 4 and of the one before it (see beat_numbers.h).
  const bool continues_run = HasClass(PreviousBeat, kVentricularGroup) &&
                             HasClass(SecondPreviousBeat, kVentricularGroup) && interval > 0.9 * latest.RR &&
                             interval > 1.1 * CurrentComplex().RR;
  return interval >= Dur250 || (interval >= Dur200 && (both_have_forms || continues_run));
}

bool IsApartFromLatest() {
  const QrsComplex& candidate = NewComplex();
  const QrsComplex& latest = LatestComplex();
  if (candidate.RR < Dur250 || candidate.PCandidateDistance[kAtrialSpike] > 0) return false;
  if (latest.RR >= 0.9 * ReferenceRR && latest.QrsEnd + Dur120 <= candidate.Onset) return true;

  // The nearer it lies to the T wave, the better the leads have to show both.
  if (candidate.RR >= CurrentQt + Dur50) return true;
  const bool both_well_shown = candidate.WeakLeadCount <= LeadQuorum && latest.WeakLeadCount <= LeadQuorum;
  const bool late_in_qt = candidate.RR >= CurrentQt || (candidate.RR >= 0.7 * CurrentQt && both_well_shown);
  return late_in_qt && !IsWeakNearlyEverywhere(candidate) && !IsWeakNearlyEverywhere(latest);
}

// ---- One of them is

/// Tells whether complex 1 has a stimulus that can't be the one that has led to the candidate.
bool LatestHasOwnStimulus() {
  const int to_candidate = LatestComplex().PCandidateDistance[kVentricularSpike] + NewComplex().RR;
  return HasVentricularSpike(LatestComplex()) && to_candidate > PacingIntervalMin &&
         (to_candidate > PacingIntervalMax || PacingChamber == kVentricularPacing);
}

Verdict ChooseByForm() {
  const QrsComplex& candidate = NewComplex();
  const QrsComplex& latest = LatestComplex();
  if (HasForm(latest) && !HasForm(candidate)) {
    const int stimulus = candidate.Onset - candidate.PCandidateDistance[kVentricularSpike];
    if (!HasVentricularSpike(candidate) || stimulus <= latest.QrsEnd) return Stage::kDropCandidate;
  }
  if (HasForm(candidate) && !HasForm(latest)) {
    if (PacemakerFlag != 0) {
      const bool paced = latest.PTemplateChoice[kVentricularSpike] == kVentricularSpike || LatestHasOwnStimulus();
      if (!paced) return Stage::kDropLatest;
    } else {
      // The last two beats that were analysed, those of complexes 3 and 4.
      const bool amid_artefacts = HasClass(CurrentBeat, kArtefactBeat) && HasClass(PreviousBeat, kArtefactBeat);
      if (latest.RR < 0.8 * ReferenceRR && !amid_artefacts) return Stage::kDropLatest;
    }
  }
  return std::nullopt;
}

Verdict ChooseByStimuli() {
  if (PacemakerFlag == 0) return std::nullopt;
  const QrsComplex& candidate = NewComplex();
  const QrsComplex& latest = LatestComplex();
  const int lag = ComplexScoreMargins[kLatestComplex] - ComplexScoreMargins[kNewComplex];

  if (!HasAtrialSpike(candidate) && !HasVentricularSpike(candidate)) {
    const bool latest_is_paced = HasAtrialSpike(latest) || LatestHasOwnStimulus();
    if (latest_is_paced && lag > 0 && SimilarityGap() < 0) return Stage::kDropCandidate;
    return std::nullopt;
  }

  const bool latest_is_unpaced =
      !HasAtrialSpike(latest) &&
      (!HasVentricularSpike(latest) || latest.PCandidateDistance[kVentricularSpike] < -PacingIntervalMin);
  if (latest_is_unpaced && !HasForm(latest)) return Stage::kDropLatest;
  if (latest.RR > 0.95 * ReferenceRR && lag > 50) return Stage::kDropCandidate;

  // What looks like the atrial stimulus of the candidate may be the ventricular one of complex 1.
  if (!HasVentricularSpike(candidate) && !HasForm(candidate) && (lag > 0 || HasForm(latest))) {
    const int width = candidate.Measures[kQrsMeasure];
    const bool too_wide = width > Dur120 && width > PresentForm().Measures[kQrsMeasure] + Dur25;
    const int stimulus_kind = latest.PTemplateChoice[kVentricularSpike];
    if (stimulus_kind == kVentricularSpike || (stimulus_kind == 0 && too_wide)) return Stage::kDropCandidate;
  }
  return std::nullopt;
}

bool FitsFarBetter(int margin, int other_margin, int similarity_gap) {
  const bool far_ahead = (margin > 2 * other_margin && margin > other_margin + MatchLimit290) ||
                         (margin > 1.5F * other_margin && margin > other_margin + MatchScoreMargin);
  return far_ahead && similarity_gap > MatchLimit145 && margin > 0;
}

Verdict ChooseByScores() {
  const int candidate_margin = ComplexScoreMargins[kNewComplex];
  const int latest_margin = ComplexScoreMargins[kLatestComplex];
  const int gap = SimilarityGap();

  // The one that is nearer to the time when a beat is due needs only a small lead.
  const int candidate_off = std::abs(SpanAroundLatest() - ReferenceRR);
  const int latest_off = std::abs(LatestComplex().RR - ReferenceRR);
  if (candidate_off > latest_off && latest_margin > 1.2 * candidate_margin && gap < -100) return Stage::kDropCandidate;
  if (candidate_off < latest_off && candidate_margin > 1.2 * latest_margin && gap > 100) return Stage::kDropLatest;

  if (FitsFarBetter(latest_margin, candidate_margin, -gap)) return Stage::kDropCandidate;
  if (FitsFarBetter(candidate_margin, latest_margin, gap)) return Stage::kDropLatest;
  return std::nullopt;
}

/// Points that leads give against the two complexes.
struct Flaws {
  int candidate = 0;
  int latest = 0;
};

int OwnFlaws(const QrsComplex& complex, int lead) {
  const int code = complex.LeadCodes[lead];
  if (code < kUsableLead) return 2;
  const int size = Swing(complex, lead);
  const int usual = Swing(PresentForm(), lead);
  return code < kGoodLead || 4 * size < usual || (2 * size < usual && size < 120) ? 1 : 0;
}

bool Outshines(const QrsComplex& complex, const QrsComplex& other, int lead) {
  const int code = complex.LeadCodes[lead];
  return code - 1 > other.LeadCodes[lead] ||
         (code >= kVeryGoodLead && 1.5F * Swing(other, lead) < Swing(complex, lead));
}

Flaws FlawsInLead(int lead) {
  const QrsComplex& candidate = NewComplex();
  const QrsComplex& latest = LatestComplex();
  const Flaws own{.candidate = OwnFlaws(candidate, lead), .latest = OwnFlaws(latest, lead)};
  if (own.candidate + own.latest > 0) return own;

  if (IsRestlessNear(latest, lead) || candidate.RR < 0.7 * CurrentQt) {
    if (Outshines(candidate, latest, lead)) return {.latest = 1};
    if (Outshines(latest, candidate, lead)) return {.candidate = 1};
  }
  const int noise = latest.ComplexNoiseMaxNear[lead];
  return {.candidate = noise > 0.6 * Swing(candidate, lead) ? 1 : 0,
          .latest = noise > 0.6 * Swing(latest, lead) ? 1 : 0};
}

int SumOfLeadCodes(const QrsComplex& complex) {
  return SumOverLeads([&](int lead) -> int { return complex.LeadCodes[lead]; });
}

Stage ChooseByLeads() {
  const QrsComplex& candidate = NewComplex();
  const QrsComplex& latest = LatestComplex();
  Flaws flaws;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const Flaws in_lead = FlawsInLead(lead);
    flaws.candidate += in_lead.candidate;
    flaws.latest += in_lead.latest;
  }

  const bool candidate_in_qt = candidate.RR < 0.7 * CurrentQt;
  const bool either_in_qt = candidate_in_qt || latest.RR < 0.7 * CurrentQt;
  if (flaws.candidate >= flaws.latest) {
    if (flaws.candidate > LeadQuorum || candidate_in_qt) return Stage::kDropCandidate;
  } else if (flaws.latest > LeadQuorum || (flaws.latest > LeadQuorumMin && either_in_qt)) {
    return Stage::kDropLatest;
  }

  if (candidate.RR >= CurrentQt - Dur40 || candidate.QrsEnd - latest.Onset >= CurrentQt + Dur40) {
    return Stage::kTrimSingleLeadOnset;
  }
  if (candidate.WeakLeadCount != latest.WeakLeadCount) {
    return candidate.WeakLeadCount > latest.WeakLeadCount ? Stage::kDropCandidate : Stage::kDropLatest;
  }
  return SumOfLeadCodes(latest) >= SumOfLeadCodes(candidate) ? Stage::kDropCandidate : Stage::kDropLatest;
}

}  // namespace

Stage ChooseBetweenComplexes() {
  if (ExceedsRefractoryTime() || IsApartFromLatest()) return Stage::kTrimSingleLeadOnset;
  for (const auto rule : {ChooseByForm, ChooseByStimuli, ChooseByScores}) {
    if (const Verdict verdict = rule()) return *verdict;
  }
  return ChooseByLeads();
}

}  // namespace ecg::driver
