// Where the conduction is known to change, a beat on time that looks like a main form is no extrasystole.

#include "monitoring/current_beat.h"
#include "monitoring/forms/form_matching.h"
#include "record_passes/beats/beat_passes.h"
#include "record_passes/beats/beat_terms.h"
#include "record_passes/param_file.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

using namespace stored_beats;

/// An episode can begin before the monitoring knows the kind of the change. It is of the kind found later when one of
/// its first three beats is like form -1.
void NameWorseConduction(int start, ParamFile& file) {
  if (BeatConductionCodes[start] != kWorseConduction || !kNamedConductions.Has(ConductionCode)) return;
  for (int beat = start; beat < start + 3 && beat < BeatCount; ++beat) {
    file.Read(beat, ParamRecord);
    CompareRecordWithForm(kChangedForm);
    if (RecordFormMatches[kChangedForm].Margin() > 0) {
      BeatConductionCodes[start] = ConductionCode;
      return;
    }
  }
}

/// A beat that was taken for ventricular, though neither it nor its form is known to come early.
bool MayBeConducted(int beat) {
  const int form = BeatForm[beat];
  const bool has_neighbours = beat > 3 && beat < BeatCount - 2 && BeatRR[beat + 1] > 0;
  return HasClass(beat, kVentricularGroup) && form > 0 && PrematureFormFlags[form] == 0 && has_neighbours &&
         BeatRR[beat] > Dur400 && !IsTimedLikeExtrasystole(beat);
}

/// Number of the intervals around the beat against which it is early.
int SignsOfPrematurity(int beat) {
  const bool changed_form_is_rare = FormTable[kChangedForm].ComplexCount < 100;
  int signs = IsEarlierThan(beat, changed_form_is_rare ? 0.85 : 0.8) ? 1 : 0;
  for (const int neighbour : {beat - 2, beat - 1, beat + 2}) {
    if (BeatRR[beat] < 0.85 * BeatRR[neighbour]) ++signs;
  }
  return signs;
}

void ReviewVentricularBeat(int beat, bool in_episode) {
  if (!MayBeConducted(beat) || SignsOfPrematurity(beat) >= 2) return;
  const int form = BeatForm[beat];
  const bool was_certain = HasClass(beat, kVentricularBeat);
  const bool like_changed_form = ConductionFormFlags[kChangedForm][form] == 1;

  if (like_changed_form && !in_episode) {
    Relabel(beat, kConductionBeat, ConductionCode);
  } else if (like_changed_form) {
    BeatClasses[beat] = kSupraventricularBeat;
    BeatSubtype[beat] = kNoSubtype;
  } else if (in_episode && ConductionFormFlags[kMainForm][form] == 1) {
    Relabel(beat, kConductionBeat, kNormalConduction);
    BeatSubtype[beat] = kNoSubtype;
  } else {
    return;
  }
  if (was_certain) --FormTable[form].ComplexCount;
}

}  // namespace

void SumTransientBlocks() {
  ParamFile file;
  AlternateForm = kChangedForm;
  for (int beat = 1; beat <= BeatCount; ++beat) {
    const int code = BeatConductionCodes[beat];
    if (code == kNormalConduction) {
      AlternateForm = kChangedForm;
    } else if (code > kNormalConduction) {
      AlternateForm = kMainForm;
      NameWorseConduction(beat, file);
    } else {
      ReviewVentricularBeat(beat, /*in_episode=*/AlternateForm == kMainForm);
    }
  }
}

}  // namespace ecg
