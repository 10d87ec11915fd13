#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/forms/element_histogram.h"
#include "monitoring/forms/form_match_record.h"
#include "monitoring/qrs_descriptor.h"
#include "recording/lead_list.h"

namespace ecg {

// The QRS forms that the recording has shown: form 0 is the main form, -1 the main form of the changed conduction (see
// start_references.h), 1..13 are forms of extrasystoles.

inline constexpr int kFirstForm = -1;
inline constexpr int kLastForm = 13;

// Values of FormLeadCodes; 0 = unknown.
inline constexpr int kUsableFormLead = 7;
inline constexpr int kUnusableFormLead = -1;

/// Value of FormConductionLink for a form that belongs to neither main form.
inline constexpr int kNoConductionLink = 1;

/// [lead][element], leads are positions in LeadList.
using ElementHistograms = Table<ElementHistogram, 1, kMaxLeads, 0, 15>;
using RealDescriptorSet = Table<Single, 1, kMaxLeads, 0, 15>;

/// A QRS form. Its descriptor is the mean of its complexes.
struct FormRecord : QrsDescriptor {
  /// Number of complexes; 0 = the form isn't in use.
  Integer ComplexCount;
  /// Those among them that are aberrant beats.
  Integer AberrantCount;
  /// Whether the lead can be used: kUsableFormLead or kUnusableFormLead.
  Table<ShortInt, 1, kMaxLeads> FormLeadCodes;
  /// Number of complexes that the lead has contributed.
  Table<Integer, 1, kMaxLeads> LeadComplexCounts;
  /// Unrounded means behind SetB, SetC and the QRS measure.
  RealDescriptorSet MeanRealB;
  RealDescriptorSet MeanRealC;
  Single MeasureReal1;
  /// Distributions behind the three sets.
  ElementHistograms HistogramsA;
  ElementHistograms HistogramsB;
  ElementHistograms HistogramsC;
  /// Comparison with each form.
  Table<FormMatchRecord, kFirstForm, kLastForm> MatchRecords;
};

RECORDED(Table<FormRecord, kFirstForm, kLastForm>) FormTable;

/// [main form][form]: the description halfway between the two, for complexes that lie between them.
RECORDED(Table<QrsDescriptor, kFirstForm, 0, kFirstForm, kLastForm>) SavedFormDescriptors;

// Of the forms of extrasystoles:

/// The main form (0 or -1) that the form belongs to.
RECORDED(Table<StartsAt<SmallInt, kNoConductionLink>, 1, kLastForm>) FormConductionLink;
/// The form whose entry in SavedFormDescriptors it is like; 0 = none.
RECORDED(Table<SmallInt, 1, kLastForm>) SavedFormLink;
/// Number of its beats that came early.
RECORDED(Table<Integer, 1, kLastForm>) FormPrematureCount;

// Of the main forms:

/// [main form][lead]: mean height of the U wave in signal units, unrounded. It is the mean behind
/// SetA[lead][kUElement], element 11 of the form.
RECORDED(Table<Single, kFirstForm, 0, 1, kMaxLeads>) ConductionElement11Mean;
/// Number of beats in runs of three and more that show the changed conduction.
RECORDED(Integer) ConductionBeatCount;

/// In samples.
inline int QrsWidthOfForm(int form) { return FormTable[form].Measures[kQrsMeasure]; }

/// Empties a form.
void ClearForm(int form);

enum class FormReset {
  /// All forms, and with them what is known of P waves (PReferenceTable) and pacing stimuli (PTemplates).
  kEverything,
  /// Forms 1..13.
  kFurtherForms,
  /// Forms 1..13; and the P types become those of PReferenceCopy again.
  kFurtherFormsAndPTypes,
};

/// Empties forms. MonitoringResult.FormsInUse stays.
void ResetForms(FormReset what = FormReset::kEverything);

// Levels and the slope of ST have a sign; the sizes of the QRS waves, and all distances and widths, have none.
HistogramSign SignOfSetA(int element);
HistogramSign SignOfSetC(int element);

/// Adds what a complex shows in one lead and element (sets A, B and C) to the histograms of a form. The order of the
/// calls counts: the bins adapt to what came first.
void AddToFormHistograms(int form, int lead, int element, int a, int b, int c);

}  // namespace ecg
