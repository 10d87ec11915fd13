#pragma once

#include "conclusions/rule_records.h"

namespace ecg {

/// Lists the chosen statements in the report on one ECG, rates their urgency and sums them up in conclusion_codes.h.
/// The methods are called in the order in which they stand here. Lines that are only a number are markers for a reader
/// of the report.
class ConclusionReport {
 public:
  /// The stated findings, then the doubtful ones; without any, that the ECG is normal. Result: false when the report
  /// was given up because a file of the recording had failed.
  [[nodiscard]] bool ListFindings(bool reciprocal_changes);
  void CloseFindings() const;
  void ListRemarks();
  void AdviseOnUrgency() const;

 private:
  bool ListStated(bool reciprocal_changes);
  void ListDoubtful();
  void CountFinding(const Statement& statement, int level);
  void NoteCode(const Statement& statement);

  int listed_code_count_ = 0;
  bool abnormal_found_ = false;
  bool has_doubtful_ = false;
  bool has_remark_ = false;
};

}  // namespace ecg
