// A bundle branch block and a ventricular extrasystole can look the same. The block comes on time, the extrasystole
// early: so the timing of the beats that look like form -1 tells whether that form is a changed conduction at all.

#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_terms.h"
#include "record_passes/beats/beat_passes.h"
#include "record_passes/beats/beat_terms.h"
#include "recording/lead_limits.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

using namespace stored_beats;

/// The more the likeness outweighs the difference, the more the single waves may deviate.
bool ResemblesMainForm(int form, int main_form) {
  CompareFormDescriptors(form, main_form, true);
  const FormMatchRecord& match = FormTable[form].MatchRecords[main_form];
  const float in_amplitudes = qrs_forms::SummedGrades(match.AmplitudeGrades);
  const float in_all = in_amplitudes + qrs_forms::SummedGrades(match.PositionGrades);
  const auto within = [&](int least_similarity, double lead_over_difference, float all_limit, float amplitude_limit) {
    return match.Similarity > least_similarity && match.Similarity > lead_over_difference * match.Difference &&
           (in_all < all_limit || in_amplitudes < amplitude_limit);
  };
  return within(ScaledLimit800, 0.85, ClassLimit36, ClassLimit16) ||
         within(ScaledLimit800, 1.1, ClassLimit48, ClassLimit20) ||
         within(ActivityLimit, 1.8, ClassLimit60, ClassLimit24);
}

/// The beats of the ventricular group that have one form. A clearly early beat mostly counts as slightly early, too.
struct FormTiming {
  int beats = 0;
  int early = 0;
  int slightly_early = 0;

  bool IsPremature() const {
    return (early >= 11 && early > 0.1 * beats) || (early >= 2 && early > 0.2 * beats) ||
           (slightly_early >= 2 && early > 0.3 * beats);
  }
  int Earliness() const { return early + slightly_early; }
};

FormTiming TimingOfForm(int form) {
  FormTiming timing;
  for (int beat = 1; beat <= BeatCount; ++beat) {
    if (!HasClass(beat, kVentricularGroup) || BeatForm[beat] != form) continue;
    ++timing.beats;
    if (IsTimedLikeExtrasystole(beat)) ++timing.early;
    if (IsEarlierThan(beat, 0.8)) ++timing.slightly_early;
  }
  return timing;
}

/// The premature forms that resemble form -1, taken together.
struct PrematureForms {
  int beats = 0;
  int earliness = 0;
  int earliest_form = 1;
  int earliness_of_that_form = 0;

  void Add(int form, const FormTiming& timing) {
    beats += timing.beats;
    earliness += timing.Earliness();
    if (timing.Earliness() <= earliness_of_that_form) return;
    earliest_form = form;
    earliness_of_that_form = timing.Earliness();
  }
  bool SpeakAgainstConduction() const { return earliness >= 51 || (earliness >= 11 && earliness > 0.1 * beats); }
};

PrematureForms FlagForms() {
  ConductionFormFlags.Fill(0);
  PrematureFormFlags.Fill(0);
  PrematureForms premature;
  for (int form = 1; form <= kLastForm; ++form) {
    if (FormTable[form].ComplexCount <= 0) continue;
    for (const int main_form : {kChangedForm, kMainForm})
      ConductionFormFlags[main_form][form] = ResemblesMainForm(form, main_form);
    if (ConductionFormFlags[kChangedForm][form] != 1) continue;

    const FormTiming timing = TimingOfForm(form);
    if (!timing.IsPremature()) continue;
    PrematureFormFlags[form] = 1;
    premature.Add(form, timing);
  }
  return premature;
}

constexpr CodeSet kAtrialClasses = kSupraventricularGroup | kNormalBeat;

int AtrialBeatsInEpisodes() {
  int count = 0;
  int conduction = kNormalConduction;
  for (int beat = 1; beat <= BeatCount; ++beat) {
    FollowConduction(beat, conduction);
    if (conduction != kNormalConduction && HasClass(beat, kAtrialClasses)) ++count;
  }
  return count;
}

/// The supposed episode was a ventricular run, and the beats that stood out in it were the normal ones.
void TakeBackInsideEpisode(int beat, int ventricular_form) {
  const int form = BeatForm[beat];
  if (HasClass(beat, kAtrialClasses) && form != kMainForm) {
    Relabel(beat, form == kChangedForm ? kVentricularBeat : kUncertainVentricularBeat, kRunMark);
  } else if (HasClass(beat, kConductionBeat) && form == kMainForm) {
    BeatClasses[beat] = kNormalBeat;
  }
  if (form == kChangedForm) BeatForm[beat] = ventricular_form;
}

void TakeBackOutsideEpisode(int beat, int ventricular_form) {
  const int form = BeatForm[beat];
  if ((HasClass(beat, kConductionBeat) && form != kMainForm) ||
      (HasClass(beat, kAtrialClasses) && form == kChangedForm))
    BeatClasses[beat] = kVentricularBeat;
  if (form == kChangedForm) BeatForm[beat] = ventricular_form;
}

void TakeConductionChangeBack(int ventricular_form) {
  bool in_episode = false;
  for (int beat = 1; beat <= BeatCount; ++beat) {
    const int code = BeatConductionCodes[beat];
    if (code > kNormalConduction || (in_episode && code == kNormalConduction)) {
      in_episode = code > kNormalConduction;
      BeatConductionCodes[beat] = kNoConductionMark;
    }
    if (in_episode) {
      TakeBackInsideEpisode(beat, ventricular_form);
    } else {
      TakeBackOutsideEpisode(beat, ventricular_form);
    }
  }

  ConductionChangeEstablished = 0;
  FormTable[kChangedForm].Measures[kQrsMeasure] = 0;  // makes it count as empty
  ConductionFormFlags[kChangedForm].Fill(0);
}

}  // namespace

void ClassifyConductionForms() {
  const PrematureForms premature = FlagForms();
  // With a pacemaker form -1 is that of the paced beats.
  if (PacemakerFlag != 0 || !premature.SpeakAgainstConduction()) return;
  // A tenth of the recording is too much for ventricular runs.
  if (AtrialBeatsInEpisodes() < 0.1 * BeatCount) TakeConductionChangeBack(premature.earliest_form);
}

}  // namespace ecg
