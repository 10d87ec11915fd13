#pragma once

namespace ecg::t_end_search {

/// Where the T wave of a cycle is looked for, in samples of the record.
struct Bounds {
  int qrs_onset = 0;
  /// Of the next cycle, 0 = not known.
  int next_qrs_onset = 0;
  /// Shortly before the next QRS or the record's end.
  int next_onset_limit = 0;

  /// The end of T by ExpectedQt, and by the bounds of QtWindow.
  int expected_end = 0;
  int earliest_normal_end = 0;
  int latest_normal_end = 0;

  /// Apexes are looked for from the first sample on and before the second; the end of T up to the third.
  int first_apex = 0;
  int apex_limit = 0;
  int end_limit = 0;
};

/// The end of the T wave in a lead.
struct LeadTEnd {
  /// 0 = the lead shows none.
  int end = 0;
  /// Where the tangent to the last limb meets the baseline, `end` at the latest.
  int tangent_end = 0;
  /// Of that limb from one block to the next, with its sign; 0 = the end is too unsure to count.
  int steepest_step = 0;
  /// Level at the apex above that at the end.
  int drop = 0;
  /// How far the signal falls in the 60 ms behind the end.
  int fall_after_end = 0;
};

/// Finds the highest peak and the lowest trough behind the QRS on the block means of DelineationSignal, takes the later
/// one for the apex unless it is rather a small wave behind T, and follows its limb until it flattens at the baseline.
LeadTEnd FindLeadTEnd(int lead, const Bounds& bounds);

}  // namespace ecg::t_end_search
