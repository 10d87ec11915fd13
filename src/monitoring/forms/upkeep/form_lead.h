/*
 * Binds one form and lead to their record in FormTable, so that updating code reads and writes the
 * means in place and passes observed values on to the form's histograms. The object holds a
 * reference, not a copy, so its const methods still change the table.
 */
#pragma once

#include "monitoring/forms/form_table.h"
#include "monitoring/forms/form_terms.h"

namespace ecg::qrs_forms {

/// One lead of a form, for those who let it learn.
class FormLead {
 public:
  FormLead(int form, int lead) : form_(form), lead_(lead), record_(FormTable[form]) {}

  SmallInt& A(int element) const { return record_.SetA[lead_][element]; }
  SmallInt& B(int element) const { return record_.SetB[lead_][element]; }
  SmallInt& C(int element) const { return record_.SetC[lead_][element]; }
  Single& RealB(int element) const { return record_.MeanRealB[lead_][element]; }
  Single& RealC(int element) const { return record_.MeanRealC[lead_][element]; }

  ElementValues Means(int element) const { return ValuesOf(record_, lead_, element); }
  void SetMeans(int element, const ElementValues& values) const { SetValues(record_, lead_, element, values); }

  void AddToHistograms(int element, const ElementValues& values) const {
    AddToFormHistograms(form_, lead_, element, values.a, values.b, values.c);
  }

  /// The lead is usable if it has a QRS.
  void RenewLeadCode() const {
    // Judged by the mean swing as it stands at this call; a later change of that mean needs
    // another call.
    record_.FormLeadCodes[lead_] = A(kSwingElement) > 0 ? kUsableFormLead : kUnusableFormLead;
  }

  int form() const { return form_; }
  int lead() const { return lead_; }

 private:
  const int form_;
  const int lead_;
  FormRecord& record_;
};

}  // namespace ecg::qrs_forms
