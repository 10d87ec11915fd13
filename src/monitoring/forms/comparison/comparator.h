#pragma once

#include "monitoring/forms/form_match_record.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/forms/form_terms.h"
#include "monitoring/qrs_descriptor.h"

// Compares two descriptions of a heartbeat. In each lead that both can offer, what their waves have in common counts as
// similarity and the rest as difference: first the QRS (qrs_comparison.h), then the T wave (t_phases.h). On request
// each wave also gets a grade of how far it departs (wave_grades.h). The sums over the leads give the verdict.
namespace ecg::qrs_forms {

struct ComparatorSides {
  /// What the candidate is measured against. Two of its QRS waves with an empty one between them are joined for good.
  QrsDescriptor& reference;
  const CodesOfLeads& reference_codes;
  const QrsDescriptor& candidate;
  const CodesOfLeads& candidate_codes;
  /// If the reference is a form: how its amplitudes scatter. A value that is usual for the form is held less against
  /// the candidate.
  const ElementHistograms* statistics = nullptr;
};

inline ComparatorSides AgainstForm(FormRecord& form, const QrsDescriptor& candidate, const CodesOfLeads& codes) {
  return {form, form.FormLeadCodes, candidate, codes, &form.HistogramsA};
}

struct ComparatorOptions {
  /// Leads with a code up to this one, on either side, are left out.
  int code_limit = 0;
  /// Fills AmplitudeGrades and PositionGrades; else they are 0.
  bool with_grades = false;
  /// Widths count as well as amplitudes.
  bool with_durations = true;
  /// Weight of the statistics against the mean value, which has 1.
  int statistics_weight = 1;
  /// A candidate that is wider than the reference pays only half for it.
  bool width_lenient = false;
};

/// Fills `record` for the leads under analysis, and tells whether the two are alike.
bool CompareDescriptorSets(const ComparatorSides& sides, const ComparatorOptions& options, FormMatchRecord& record);

/// Points for what two waves or leads have in common and for what sets them apart, in signal units.
struct MatchPoints {
  int like = 0;
  int unlike = 0;

  int Margin() const { return like - unlike; }
  MatchPoints& operator+=(const MatchPoints& other) {
    like += other.like;
    unlike += other.unlike;
    return *this;
  }
};

/// The best way to pair the waves of two sides: element e of the reference with element e + shift of the candidate.
/// A pairing that is no better than the start values is never taken.
struct WavePairing {
  MatchPoints points{.like = 0, .unlike = 10'000};
  int shift = 0;

  void TakeIfBetter(const WavePairing& other) {
    if (other.points.Margin() > points.Margin()) *this = other;
  }
};

}  // namespace ecg::qrs_forms
