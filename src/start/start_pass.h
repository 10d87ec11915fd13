#pragma once

namespace ecg {

// The start pass analyses the ECG at rest and takes from it everything that the monitoring compares later beats with:
//
//   patient_limits           what is normal at the patient's age
//   record_references        reference RR, intervals of the typical beat, kind of P wave
//   paced_start              with a pacemaker: which chambers are paced, and which cycles (with stimulus_templates)
//   conduction_variant       without one: bundle branch block or pre-excitation, in all cycles or in some
//   form_seeding             the main QRS forms (with template_statistics and form_elements)
//   start_complex            the averaged beat of each lead and its ST level
//   repolarization_elements  J point, ST slope and U wave of the form, from that beat
//   start_results            what the answers begin with
//
// It leaves recording/start_references.h, forms 0 and -1 of FormTable, PReferenceTable, PTemplates and the first part
// of MonitoringResult. monitoring_start.h goes on from there.

/// Runs the start pass over the record in RecordSignal. Description, constants and LeadList are set before. AbortFlag
/// is set when the record can't serve as reference; what was derived until then stays, and must not be used.
///
/// The arguments are the StartOptions in their order, 0 or 1; a recording starts with 0, 0, 0. Another `run` is
/// refused.
void Nac_hol(int run, int adjust_to_bands, int visible_stimuli_only);

struct StartOptions {
  /// The record is a later piece of a recording that goes on: forms, P types and pacing state stay, and a disturbed ST
  /// segment makes it unusable.
  bool continued = false;
  /// See AdjustToBands (start_results.h).
  bool adjust_to_bands = false;
  /// A wide QRS alone is no sign of pacing, whatever the recorder's header says; unless the text log is on.
  bool visible_stimuli_only = false;
};

/// The part of Nac_hol behind the analysis of the record and its conclusions: it only reads their tables.
void DeriveFromRestEcg(const StartOptions& options);

}  // namespace ecg
