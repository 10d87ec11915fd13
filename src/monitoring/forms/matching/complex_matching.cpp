// Which form a complex of the window has. It is compared with the current main form, with the other one, with the
// further forms, and with the descriptions halfway between the current form and the others; each comparison may change
// the status that those before it have left.

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/forms/comparison/comparator.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_terms.h"
#include "recording/lead_limits.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

using namespace qrs_forms;

/// The margin of a main form that wasn't compared.
constexpr int kNotCompared = -1000;

/// A lead that is alive and quiet but doesn't show the complex takes part: that it is flat there belongs to the form.
CodesOfLeads CodesWithQuietLeads(const QrsComplex& complex) {
  CodesOfLeads codes = complex.LeadCodes;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const bool is_quiet = LatestComplex().ComplexLargestDeflection[lead] < ScaledLimit160 &&
                          CurrentComplex().ComplexLargestDeflection[lead] < ScaledLimit160;
    if (codes[lead] == kMissingLead && complex.SlotSelectionFlags[lead] == 0 && is_quiet) codes[lead] = kGoodLead;
  }
  return codes;
}

/// What speaks for the changed conduction (form -1) or for the normal one (form 0), apart from the scores.
class ConductionSigns {
 public:
  explicit ConductionSigns(const QrsComplex& complex) : complex_(complex) {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (complex.LeadCodes[lead] < kGoodLead) continue;
      if (complex.SetC[lead][kNotchElement] == kSlurWidth && ConductionCode == kPreExcitation) ++slurred_leads_;
      if (IsWidened(lead) || HasNewSecondR(lead) || HasNewNotch(lead)) ++blocked_leads_;
    }
  }

  /// A lead with a slur and with signs of a block counts twice.
  int ChangedLeads() const { return slurred_leads_ + blocked_leads_; }

  /// Tells whether the leads speak for this main form.
  bool LeadsFavour(int main_form) const { return (ChangedLeads() >= LeadQuorum) == (main_form == kChangedForm); }

  /// Enough leads show the same kind of change.
  bool ShowOneKindOfChange() const { return slurred_leads_ >= LeadQuorum || blocked_leads_ >= LeadQuorum; }

  /// Tells whether the two main forms differ in width, and the complex has the width of this one.
  bool WidthDecidesFor(int main_form) const {
    if (changed_width_ - normal_width_ <= Dur25) return false;
    if (main_form == kChangedForm) return IsWideComplex(0.5);
    // Pre-excitation needn't widen the complex much.
    const bool is_narrow = width_ < normal_width_ + Dur15 && width_ < Dur120 && width_ < WidthAt(0.4);
    return is_narrow && slurred_leads_ < LeadQuorum;
  }

  /// Tells whether the complex is clearly wider than form 0 (for form -1), or clearly narrower than form -1.
  bool WidthLeansTo(int main_form) const {
    return (main_form == kChangedForm ? width_ - normal_width_ : changed_width_ - width_) >= Dur25;
  }

 private:
  /// The width that lies this share of the way from form 0 to form -1.
  double WidthAt(double share) const { return normal_width_ + share * (changed_width_ - normal_width_); }
  bool IsBeyond(int width, double share) const { return width > WidthAt(share) || width > normal_width_ + Dur30; }
  bool IsWideComplex(double share) const {
    return width_ > normal_width_ + Dur20 && width_ > Dur120 && IsBeyond(width_, share);
  }

  bool IsWidened(int lead) const { return IsWideComplex(0.4) && IsBeyond(complex_.SetB[lead][kQrsEndElement], 0.4); }

  bool HasNewSecondR(int lead) const {
    const LeadElements& own = complex_.SetA[lead];
    const LeadElements& normal = FormTable[kMainForm].SetA[lead];
    return own[kRElement] > 10 && own[kSecondRElement] > 25 && (normal[kRElement] == 0 || normal[kSecondRElement] == 0);
  }

  bool HasNewNotch(int lead) const {
    const int height = complex_.SetA[lead][kNotchElement];
    const bool is_high = height > 40 || height > 0.4 * complex_.SetA[lead][kTopElement];
    return is_high && complex_.SetC[lead][kNotchElement] > Dur15 &&
           height > 2 * FormTable[kMainForm].SetA[lead][kNotchElement];
  }

  const QrsComplex& complex_;
  const int width_ = complex_.Measures[kQrsMeasure];
  const int normal_width_ = QrsWidthOfForm(kMainForm);
  const int changed_width_ = QrsWidthOfForm(kChangedForm);
  int slurred_leads_ = 0;
  int blocked_leads_ = 0;
};

class FormChoice {
 public:
  FormChoice(QrsComplex& complex, int code_limit)
      : complex_(complex),
        status_(complex.MatchStatus),
        code_limit_(code_limit),
        codes_(CodesWithQuietLeads(complex)) {}

  void Choose() {
    if (empty_current_leads_ <= LeadQuorumMajor) MatchCurrentForm();
    if (KnowsBothMainForms()) MatchOtherMainForm();

    int last_compared = 0;
    for (int form = 1; form <= MonitoringResult.FormsInUse; ++form) {
      if (FormTable[form].ComplexCount == 0) continue;
      MatchFurtherForm(form);
      last_compared = form;
    }
    for (int form = 1; form <= MonitoringResult.FormsInUse; ++form) {
      const bool stands_alone = FormConductionLink[form] == kNoConductionLink && SavedFormLink[form] == 0;
      if (FormTable[form].ComplexCount > 0 && stands_alone) MatchHalfwayToFurtherForm(form, last_compared);
    }
    PreferNearerFurtherForm();
  }

 private:
  struct Outcome {
    bool alike = false;
    int margin = 0;
  };

  static bool KnowsBothMainForms() { return ConductionChangeEstablished > 0 || BothMainForms > 0; }

  // ---- The main forms

  void MatchCurrentForm() {
    const Outcome current = CompareWithForm(CurrentForm);
    if (current.alike) status_ = kCurrentFormMatch;
    complex_.BestForm = CurrentForm;
    current_margin_ = current.margin;
    if (!KnowsBothMainForms() && MayBeFirstNormalComplex()) status_ = kEitherMainFormMatch;
  }

  /// The recording has shown nothing but the changed conduction, and here is a narrow complex that fits it badly.
  bool MayBeFirstNormalComplex() const {
    const int width = complex_.Measures[kQrsMeasure];
    const bool is_narrow = width > 0 && width < Dur120 && width < QrsWidthOfForm(kChangedForm) - Dur30;
    const FormMatchRecord& match = complex_.FormMatches[kChangedForm];
    return CurrentForm == kChangedForm && is_narrow && 2 * match.Difference > match.Similarity;
  }

  void MatchOtherMainForm() {
    AlternateForm = other_form_;
    const CodesOfLeads& form_codes = FormTable[other_form_].FormLeadCodes;
    if (CountLeadsWhere([&](int lead) { return form_codes[lead] == kUsableFormLead; }) < LeadQuorum) return;

    const ConductionSigns signs(complex_);
    const Outcome other = CompareWithForm(other_form_);
    other_margin_ = other.margin;
    if (other_margin_ > MarginOf(CurrentForm)) complex_.BestForm = other_form_;

    if ((other.alike || other_margin_ > 0) && other_margin_ > 1.1 * current_margin_) {
      status_ = status_ == kCurrentFormMatch ? StatusWhenBothFit(signs) : StatusWhenOnlyOtherFits(signs);
      complex_.BestForm = other_form_;
    }
    if (MainScoresAreClose() && LeadsContradictStatus(signs)) status_ = kEitherMainFormMatch;

    const bool is_open = status_ == kNoFormMatch || status_ == kCurrentFormMatch;
    if (is_open && empty_current_leads_ <= LeadQuorum) MatchHalfwayToOtherMainForm(signs);
  }

  int StatusWhenBothFit(const ConductionSigns& signs) const {
    if (signs.WidthDecidesFor(other_form_)) return kOtherMainFormMatch;

    const int advantage = other_margin_ - current_margin_;
    const bool leads_agree = signs.LeadsFavour(other_form_);
    if (other_margin_ > 2 * current_margin_ && advantage > MatchLimit145) {
      return advantage > MatchLimit290 || leads_agree ? kOtherMainFormMatch : kEitherMainFormMatch;
    }
    return leads_agree ? kEitherMainFormMatch : kCurrentFormMatch;
  }

  /// The leads have to agree clearly. Where they are divided, scores and width together decide.
  int StatusWhenOnlyOtherFits(const ConductionSigns& signs) const {
    const bool some_changed = signs.ChangedLeads() >= LeadQuorum;
    const bool most_changed = signs.ChangedLeads() >= LeadQuorumMajor;
    const bool far_better = other_margin_ - current_margin_ >= 3 * FormMatchLimit330 && signs.WidthLeansTo(other_form_);
    const bool is_certain = other_form_ == kChangedForm ? most_changed || (some_changed && far_better)
                                                        : !some_changed || (!most_changed && far_better);
    return is_certain ? kOtherMainFormMatch : kEitherMainFormMatch;
  }

  bool MainScoresAreClose() const {
    const int gap = std::abs(current_margin_ - other_margin_);
    const bool close_in_ratio = current_margin_ < 1.5 * other_margin_ && other_margin_ < 1.5 * current_margin_;
    return gap < (close_in_ratio ? 30 : 25) * LeadCount;
  }

  bool LeadsContradictStatus(const ConductionSigns& signs) const {
    return status_ == (signs.LeadsFavour(other_form_) ? kCurrentFormMatch : kOtherMainFormMatch);
  }

  /// The conduction may change by degrees. From here on the halfway description stands for the other form.
  void MatchHalfwayToOtherMainForm(const ConductionSigns& signs) {
    if (!HasHalfwayDescription(other_form_)) return;
    const Outcome halfway = CompareWithHalfway(other_form_, other_form_);
    other_margin_ = halfway.margin;

    const bool alike =
        halfway.alike || (other_form_ == kChangedForm && halfway.margin > 0 && signs.ShowOneKindOfChange());
    const bool good_enough = other_form_ == kMainForm || halfway.margin > 1.2 * current_margin_;
    if (alike && good_enough && signs.LeadsFavour(other_form_)) Decide(kEitherMainFormMatch, other_form_);
  }

  // ---- The further forms

  void MatchFurtherForm(int form) {
    const Outcome further = CompareWithForm(form);
    const bool is_best = complex_.BestFurtherForm == 0 || further.margin > MarginOf(complex_.BestFurtherForm);
    if (complex_.FormMatches[form].Similarity > 0 && is_best) complex_.BestFurtherForm = form;

    // A form of one beat takes no complex away from another form.
    if (!further.alike || (FormTable[form].ComplexCount <= 1 && status_ != kNoFormMatch)) return;
    switch (status_) {
      case kNoFormMatch:
        Decide(ResemblesCurrentForm() ? kFurtherOverMainMatch : kFurtherFormMatch, form);
        break;
      case kCurrentFormMatch:
        if (further.margin > current_margin_) Decide(kFurtherOverMainMatch, form);
        break;
      case kFurtherFormMatch:
      case kFurtherOverMainMatch:
        if (complex_.BestFurtherForm == form) complex_.BestForm = form;
        break;
      default:
        CompeteWithOtherMainForm(form, further.margin);
    }
  }

  bool ResemblesCurrentForm() const {
    const FormMatchRecord& current = complex_.FormMatches[CurrentForm];
    return current.Similarity > 1.3 * current.Difference ||
           complex_.FormMatches[complex_.BestFurtherForm].Similarity < current.Similarity;
  }

  /// A fusion beat lies between the current form and that of the extrasystoles.
  void MatchHalfwayToFurtherForm(int form, int codes_form) {
    if (!HasHalfwayDescription(form)) return;
    const Outcome halfway = CompareWithHalfway(form, codes_form);
    const bool is_open = status_ == kNoFormMatch || status_ == kCurrentFormMatch;
    if (!halfway.alike || (FormTable[form].ComplexCount <= 3 && !is_open)) return;

    const bool wins = status_ == kNoFormMatch ||
                      (status_ == kCurrentFormMatch && halfway.margin > 1.2 * current_margin_) ||
                      (status_ == kFurtherFormMatch && halfway.margin > MarginOf(complex_.BestFurtherForm));
    if (wins) {
      Decide(kFurtherOverMainMatch, form);
      complex_.BestFurtherForm = form;
    } else {
      CompeteWithOtherMainForm(form, halfway.margin);
    }
  }

  /// Only for a complex that has gone to the other main form, or to either.
  void CompeteWithOtherMainForm(int form, int margin) {
    if (status_ == kOtherMainFormMatch && margin > other_margin_) {
      Decide(kFurtherOverOtherMatch, form);
    } else if (status_ == kEitherMainFormMatch && margin > std::max(other_margin_, current_margin_)) {
      Decide(current_margin_ > other_margin_ ? kFurtherOverMainMatch : kFurtherOverOtherMatch, form);
    }
  }

  /// A complex that matches nothing still has a form that is nearest.
  void PreferNearerFurtherForm() {
    const int form = complex_.BestFurtherForm;
    if (status_ == kNoFormMatch && form > 0 && MarginOf(form) > MarginOf(complex_.BestForm)) complex_.BestForm = form;
  }

  // ---- Comparing

  /// Only against form 0 a wider complex pays in full.
  Outcome CompareWithForm(int form) {
    const ComparatorOptions options{
        .code_limit = code_limit_, .with_grades = true, .statistics_weight = 2, .width_lenient = form != kMainForm};
    FormMatchRecord& match = complex_.FormMatches[form];
    const bool alike = CompareDescriptorSets(AgainstForm(FormTable[form], complex_, codes_), options, match);
    return {alike, match.Margin()};
  }

  static bool HasHalfwayDescription(int form) {
    return EmptyLeads(SavedFormDescriptors[CurrentForm][form]) <= LeadQuorum;
  }

  /// The description has no lead codes of its own: those of `codes_form` stand in.
  Outcome CompareWithHalfway(int form, int codes_form) const {
    const ComparatorSides sides{SavedFormDescriptors[CurrentForm][form], FormTable[codes_form].FormLeadCodes, complex_,
                                codes_};
    FormMatchRecord match;
    const bool alike = CompareDescriptorSets(sides, {.code_limit = code_limit_, .width_lenient = form > 0}, match);
    return {alike, match.Margin()};
  }

  int MarginOf(int form) const { return complex_.FormMatches[form].Margin(); }

  void Decide(int status, int form) {
    status_ = status;
    complex_.BestForm = form;
  }

  QrsComplex& complex_;
  SmallInt& status_;
  const int code_limit_;
  const CodesOfLeads codes_;
  const int other_form_ = MainFormOtherThan(CurrentForm);
  const int empty_current_leads_ = EmptyLeads(FormTable[CurrentForm]);
  int current_margin_ = kNotCompared;
  int other_margin_ = kNotCompared;
};

}  // namespace

void MatchComplexToForms(int complex, int code_limit) {
  QrsComplex& subject = ComplexWindow[complex];
  const bool lead_changed = CountLeadsWhere([&](int lead) { return subject.RemeasureLead[lead] == 1; }) > 0;
  if (code_limit > 0 || lead_changed) subject.ComplexChangedFlag = 1;
  if (subject.ComplexChangedFlag == 0) return;

  for (FormMatchRecord& match : subject.FormMatches) match.ClearResult();

  // An older complex that has lost too many leads keeps what was decided when it still had them.
  const int weak_leads = CountLeadsWhere([&](int lead) { return subject.LeadCodes[lead] <= code_limit; });
  const bool can_be_matched = weak_leads <= LeadQuorumMajor;
  if (can_be_matched || complex == kNewComplex) {
    subject.MatchStatus = kNoFormMatch;
    subject.BestForm = 0;
    subject.BestFurtherForm = 0;
  }
  if (can_be_matched) FormChoice(subject, code_limit).Choose();
}

}  // namespace ecg
