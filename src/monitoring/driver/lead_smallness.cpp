/*
 * Grades the size of one complex in one lead against a form, for callers that add the grades up
 * over the leads. Each function first settles leads that can't be compared, then tries the
 * conditions for a full point and only then those for half a point, so the order of the returns
 * matters. Most conditions join an absolute size with a share of the form's, and those for
 * complexes 0 and 2 also read CurrentQt, which must be up to date.
 */
#include "monitoring/driver/lead_smallness.h"

#include "monitoring/complex_window.h"
#include "monitoring/driver/pass_terms.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {

float SmallnessOfCandidate(const FormRecord& form, int lead) {
  const QrsComplex& candidate = NewComplex();
  const int code = candidate.LeadCodes[lead];
  const int usual = Swing(form, lead);
  // A code below kMissingLead takes the lead out of the count, whereas a missing or doubtful lead
  // speaks fully against the complex.
  if (code < kMissingLead) return 0;
  if (code == kMissingLead || code == kDoubtfulLead || usual == 0) return 1;

  const int size = SwingOrUpstroke(candidate, lead);
  const bool narrow = LeadQrsWidth(candidate, lead) < 0.7 * LeadQrsWidth(form, lead);
  const bool within_qt = candidate.Onset - LatestComplex().Onset < CurrentQt;
  // The noise is that measured around complex 2, not around the candidate itself.
  const bool drowns_in_noise = 3 * CurrentComplex().ComplexNoiseMaxMid[lead] > size;

  const bool under_half = size < 0.5F * usual;
  const bool smaller_and_narrow = size < 0.78 * usual && narrow;
  if (size < 40 && (under_half || smaller_and_narrow || within_qt)) return 1;
  // Size 45 against a usual 160 is below 48 and gives 1. Against 140 the limit is 42, but 45 is
  // still under half and gives 0.5.
  if (size < 50 && size < 0.3 * usual) return 1;

  const bool noise_on_t_wave = size < 70 && drowns_in_noise && within_qt;
  const bool rather_small = noise_on_t_wave || (size < 50 && under_half) || (size < 40 && narrow);
  // A noisy lead costs half a point even when the wave is tall.
  return rather_small || code == kNoisyLead ? 0.5F : 0;
}

float SmallnessOfLatest(int lead) {
  const QrsComplex& latest = LatestComplex();
  const int code = latest.LeadCodes[lead];
  if (code < kMissingLead) return 0;
  if (code == kMissingLead || code == kDoubtfulLead) return 1;

  const int size = Swing(latest, lead);
  const int usual = Swing(PresentForm(), lead);
  const bool narrow = LeadQrsWidth(latest, lead) < 0.8 * LeadQrsWidth(PresentForm(), lead);
  const bool much_smaller = size < 0.6 * usual;
  const bool smaller_and_narrow = size < 0.8 * usual && narrow;
  if (size < 40 && (much_smaller || smaller_and_narrow)) return 1;
  // Size 60 gives 1 against a usual 210, where the limit is 63; against 110 it is only below 0.6 *
  // 110 = 66 and gives 0.5.
  if (size < 70 && size < 0.3 * usual) return 1;
  const bool rather_small = (size < 70 && much_smaller) || (size < 40 && narrow);
  return rather_small || code == kNoisyLead ? 0.5F : 0;
}

float SmallnessOfCurrentBeat(const FormRecord& form, int lead) {
  const QrsComplex& beat = CurrentComplex();
  const int usual = Swing(form, lead);
  // The newest complex tells which leads work at present.
  if (NewComplex().LeadCodes[lead] < kMissingLead) return 0;
  if (beat.LeadCodes[lead] == kMissingLead || usual == 0) return 1;

  const int size = SwingOrUpstroke(beat, lead);
  const int width = LeadQrsWidth(beat, lead);
  const int usual_width = LeadQrsWidth(form, lead);
  const bool under_half = size < 0.5F * usual;
  const bool within_qt = beat.Onset - PreviousComplex().Onset < CurrentQt;
  const bool candidate_is_narrow = LeadQrsWidth(NewComplex(), lead) < 0.7 * usual_width;

  // Below 0.4 mV one sign against the beat is enough; up to 0.55 mV it takes a stronger one.
  if (size < 40 && (under_half || (size < 0.78 * usual && candidate_is_narrow) || within_qt)) return 1;
  // Noise counts only for a beat under half the usual size: with size 50, usual 110 and a noise
  // sum of 30, 60 > 50 gives 1.
  const bool drowns_in_noise = under_half && 2 * beat.ComplexNoiseSumWide[lead] > size;
  if (size < 55 && (size < 0.3 * usual || drowns_in_noise)) return 1;

  const bool noise_on_t_wave = size < 70 && 3 * beat.ComplexNoiseMaxMid[lead] > size && within_qt;
  // Below 35 a beat gets at least half a point, however small the form is.
  const bool low = size < 35 || (size < 50 && under_half);
  const bool low_and_narrow =
      (size < 40 && width < 0.7 * usual_width) || (size < 55 && size < 0.7 * usual && width < usual_width - 4);
  return noise_on_t_wave || low || low_and_narrow ? 0.5F : 0;
}

}  // namespace ecg::driver
