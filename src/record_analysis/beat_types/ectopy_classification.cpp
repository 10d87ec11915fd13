#include "record_analysis/beat_types/ectopy_classification.h"

#include "record_analysis/beat_types/aberrant_cycles.h"
#include "record_analysis/beat_types/blocked_extrasystole.h"
#include "record_analysis/beat_types/ectopic_cycles.h"
#include "record_analysis/beat_types/ectopic_unification.h"
#include "record_analysis/beat_types/episodes.h"
#include "record_analysis/beat_types/extrasystole_grading.h"
#include "record_analysis/beat_types/supraventricular_episodes.h"
#include "record_analysis/beat_types/ventricular_episodes.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/rhythm/rhythm_terms.h"

namespace ecg {
namespace {

using namespace rhythm;
using Code = EcgRecordCode;

// Values of the record codes that speak of ectopic beats.
constexpr int kNothingToNote = 1;
constexpr int kNoted = 2;

bool HasCycles(int type) { return CountCyclesOfType(type) > 0; }

/// EctopyState for the grading.
int VentricularStateToGrade() { return HasCycles(kOtherFormCycle) || HasCycles(kShortPqCycle) ? 2 : 0; }

// ---- Cycles of another form

/// Whether R or S is far larger than usual in several leads.
bool IsMarkedlyLarge(Cycle cycle) {
  int large_waves = 0;
  for (const int lead : LeadsOfPass(cycle.pass)) {
    for (const int wave : {EcgParameter::kR, EcgParameter::kS}) {
      const float height = cycle.Value(lead, wave);
      const float usual = LeadResultValue(lead, wave);
      large_waves += height > usual + 10 || (height > usual + 6 && height > 2 * usual);
    }
  }
  return large_waves > LeadLimit2;
}

void SortOtherForms() {
  if (!BeatsFollowNoPWave()) {
    ClassifyEctopicCycles();
    if (EctopyState != 0) FindAberrantCycles(/*search_only=*/false);
    return;
  }
  // Without a P wave or a steady pulse to go by, only its size tells a ventricular beat.
  for (const Cycle cycle : CyclesOfRecord()) {
    if (cycle.Type() == kOtherFormCycle && IsMarkedlyLarge(cycle)) ResultCode(Code::kMarkedVentricular) = kNoted;
  }
}

int LengthOfWideRun(Cycle cycle) {
  const auto wide = [](Cycle other) {
    return IsAmong(other.Type(), {kOtherFormCycle, kAberrantCycle, kVentricularEpisodeCycle});
  };
  Cycle first = cycle;
  Cycle last = cycle;
  while (!first.IsFirst() && wide(first.Previous())) first = first.Previous();
  while (!last.IsLast() && wide(last.Next())) last = last.Next();
  return last.number - first.number + 1;
}

/// It takes three beats to make an episode; fewer are extrasystoles.
void DissolveShortEpisodes() {
  for (const Cycle cycle : CyclesOfRecord()) {
    if (cycle.Type() == kVentricularEpisodeCycle && LengthOfWideRun(cycle) < kShortestEpisode)
      cycle.SetType(kOtherFormCycle);
  }
}

void SettleCycleTypes() {
  if (HasCycles(kPrematureCycle)) SupraventricularState = 1;
  AberrancyState = HasCycles(kAberrantCycle);
  EctopyState = HasCycles(kOtherFormCycle);
  if (EctopyState != 0) SortOtherForms();

  // Aberrant cycles that were just found may explain further ones.
  EctopyState = HasCycles(kOtherFormCycle);
  if (EctopyState != 0 && AberrancyState == 2) FindAberrantCycles(/*search_only=*/false);
  FindVentricularEpisodes();
  UnifyEctopicTypes();
  DissolveShortEpisodes();

  // A first grading shows whether the ventricular cycles keep a beat of their own; if not, those that were taken back
  // may be aberrant after all.
  EctopyState = VentricularStateToGrade();
  if (EctopyState != 0) GradeVentricularExtrasystoles();
  if (RevertState != 0 && ResultCode(Code::kVentricularOrigin) < EctopyOrigin::kDoubtfulParasystole) {
    FindAberrantCycles(/*search_only=*/true);
  }
}

// ---- The record codes

void NoteTransientConduction() {
  SmallInt& code = ResultCode(Code::kTransientConduction);
  for (const Cycle cycle : CyclesOfRecord()) {
    if (cycle.Type() == kRightBundleBranchCycle) code = WideQrsKind::kRightBundleBranchBlock;
    if (cycle.Type() == kLeftBundleBranchCycle) code = WideQrsKind::kLeftBundleBranchBlock;
    if (cycle.Type() == kPreExcitationCycle) code = WideQrsKind::kPreExcitation;
  }
  // Atrial waves that fall into some complexes make them seem wider.
  const bool widths_mislead = FoundAnyOf({RhythmFinding::kCompleteAvBlock, RhythmFinding::kSinoatrialWenckebach,
                                          RhythmFinding::kRegularFlutter, RhythmFinding::kIrregularFlutter});
  if (code < kNoted && WideQrsGroupKind >= kNoted && !widths_mislead) code = WideQrsGroupKind;
}

void NoteEpisode() {
  for (int kind = EpisodeKind::kTallerP; kind <= EpisodeKind::kVentricular; ++kind) {
    if (EpisodeKindFlags[kind] != 0) ResultCode(Code::kEpisode) = kind;
  }
  // The ectopic beats explain an irregular rhythm and the doubts about it.
  const bool explained = ResultCode(Code::kSupraventricular) > kNothingToNote ||
                         ResultCode(Code::kEpisode) > EpisodeKind::kSupraventricular;
  if (explained && RhythmCode() < RhythmFinding::kMigration) RhythmCode() = RhythmFinding::kNone;
}

void GradeEctopy() {
  EctopyState = VentricularStateToGrade();
  AberrancyState = HasCycles(kAberrantCycle) ? 2 : 0;
  if (!HasCycles(kVentricularEpisodeCycle)) {
    EpisodeKindFlags[EpisodeKind::kAberrant] = 0;
    EpisodeKindFlags[EpisodeKind::kVentricular] = 0;
  }
  for (int code = Code::kVentricular; code <= Code::kVentricularEscape; ++code) ResultCode(code) = kNothingToNote;
  NoteTransientConduction();

  FindSupraventricularEpisodes();
  if (EctopyState != 0) GradeVentricularExtrasystoles();
  if (AberrancyState != 0) GradeAberrantExtrasystoles();
  NoteEpisode();
  if (SupraventricularState != 0) GradeSupraventricularExtrasystoles();
}

/// An escape beat needs a block or an extrasystole whose pause it ends; without one it is an extrasystole itself.
void DropUnexplainedEscapeBeats() {
  const bool block = IsAmong(
      RhythmCode(), {RhythmFinding::kTransientAvBlock, RhythmFinding::kCompleteAvBlock, RhythmFinding::kSinoatrialBlock,
                     RhythmFinding::kMobitz2, RhythmFinding::kMobitz1, RhythmFinding::kSinoatrialWenckebach});
  if (block || EctopyState != 0 || SupraventricularState != 0 || AberrancyState != 0) return;

  const auto count_as_extrasystole = [](int escape, int pattern) {
    if (ResultCode(escape) == EscapeBeats::kSingle && ResultCode(pattern) < kNoted)
      ResultCode(pattern) = ExtrasystolePattern::kSingle;
  };
  count_as_extrasystole(Code::kVentricularEscape, Code::kVentricular);
  count_as_extrasystole(Code::kAberrantEscape, Code::kAberrant);
  for (const int code :
       {Code::kVentricularEscape, Code::kAberrantEscape, Code::kEscapeBeats, Code::kSupraventricularEscape}) {
    ResultCode(code) = kNothingToNote;
  }
}

}  // namespace

void ClassifyEctopy() {
  SettleCycleTypes();
  GradeEctopy();
  if (RhythmCode() == RhythmFinding::kSinoatrialBlock && PausesHideBlockedExtrasystole()) {
    Raise(RhythmFinding::kBlockedExtrasystole);
    RhythmCode() = RhythmFinding::kBlockedExtrasystole;
  }
  DropUnexplainedEscapeBeats();
}

}  // namespace ecg
