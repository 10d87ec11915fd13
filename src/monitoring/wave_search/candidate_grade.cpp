// Is it plausible that this is a QRS of this patient?

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "monitoring/forms/form_table.h"
#include "monitoring/recent_beats.h"
#include "monitoring/wave_search/final_tests.h"
#include "recording/patient_info.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

/// The surroundings reach 500 ms to either side, but not beyond the block of the window. This is the position after
/// them.
int EndOfSurroundings(const WaveSearchState& qrs) { return std::min(qrs.QrsEnd + Dur500, PortionLength - 3); }

// Judges the signal around the QRS but not the QRS itself, whose own swing may be large. The
// extremes start from the onset sample and only widen.
void GradeBySwingAround(const WaveSearchState& qrs) {
  const int begin = std::max(qrs.Onset - Dur500, kFirstWindowPosition + 2);
  const int end = EndOfSurroundings(qrs);
  auto lowest = static_cast<std::int16_t>(qrs.signal[qrs.Onset]);
  auto highest = lowest;
  // Takes in the positions from `from` up to but not including `to`, cut to the surroundings.
  const auto take_in = [&](int from, int to) {
    for (const std::int16_t sample : qrs.signal.Stretch(std::max(from, begin), std::min(to, end) - 1)) {
      lowest = std::min(lowest, sample);
      highest = std::max(highest, sample);
    }
  };
  take_in(qrs.Onset - Dur200 + 1, qrs.Onset);
  take_in(qrs.QrsEnd + 1, qrs.QrsEnd + Dur200);
  // Has to be read before the two outer stretches are taken in, since they widen the same
  // extremes.
  const int near_swing = highest - lowest;
  take_in(begin, qrs.Onset - Dur200 + 1);
  take_in(qrs.QrsEnd + Dur200, end);

  if (near_swing > kArtefactSwing) {
    WaveSearchResult.Grade = kMissingLead;
  } else if (near_swing > 1300 || highest - lowest > kArtefactSwing) {
    // Better grades drop to usable; a lead that was only usable or worse becomes noisy.
    WaveSearchResult.Grade = WaveSearchResult.Grade > kUsableLead ? kUsableLead : kNoisyLead;
  }
}

/// A jump of exactly 70 units out of a quiet signal is made by a 200-Hz recorder, not by a heart.
bool HasRecorderStep(const WaveSearchState& qrs) {
  const WindowLead received = WindowLead::Received(qrs.lead);
  const auto step_to = [received](int position) { return std::abs(received[position] - received[position - 1]); };
  const int end = EndOfSurroundings(qrs);
  for (int at = std::max(qrs.Onset - Dur500, kFirstWindowPosition + 4); at < end; ++at) {
    // The four steps before the jump must each be below 5. Samples 0, 1, 3, 2, 2, 72 match; with
    // 73 at the end they don't.
    if (step_to(at) == 70 && std::max({step_to(at - 1), step_to(at - 2), step_to(at - 3), step_to(at - 4)}) < 5) {
      return true;
    }
  }
  return false;
}

bool IsMuchWiderThanForms(const WaveSearchState& qrs) { return qrs.ComplexWidth > 1.5 * qrs.widest_form_qrs; }

/// Sizes that a QRS hardly ever has.
void GradeExtremes(const WaveSearchState& qrs) {
  const int swing = qrs.MainSwing;
  const int width = qrs.ComplexWidth;
  // Both forms have to be far exceeded, so a patient whose known beats are large isn't marked down
  // for another large one. A form with swing 0 holds nothing back.
  const bool is_huge = swing > 1200 && swing > 8 * FormTable[kMainForm].SetA[qrs.lead][kSwingElement] &&
                       swing > 10 * FormTable[kChangedForm].SetA[qrs.lead][kSwingElement];
  // Being short isn't enough: the width must also be less than half of the form's, so a patient
  // with a narrow QRS passes.
  const bool is_narrow = width < Dur50 && 2 * width < qrs.form_qrs;
  const bool is_wide = width > Dur300 && IsMuchWiderThanForms(qrs);
  // A narrow complex is given up if it is under 40 ms, steeper than 10 units per sample of its
  // width, or hardly visible.
  const bool is_spike_or_blip = is_narrow && (width < Dur40 || swing > 10 * width || swing < 20);
  const bool has_waves_on_wrong_side = qrs.PeakHeight < -10 || qrs.TroughDepth < -10 || qrs.QDepth < -10;

  // The gravest case comes first, since the branches exclude each other and a huge or wide complex
  // would otherwise stop at a milder grade.
  if ((is_huge && swing > kArtefactSwing) || is_spike_or_blip || (is_wide && width > Dur400)) {
    WaveSearchResult.Grade = kMissingLead;
  } else if (is_wide && has_waves_on_wrong_side) {
    WaveSearchResult.Grade = kDoubtfulLead;
  } else if (is_huge || is_narrow || is_wide) {
    CapGrade(kUsableLead);
  }
}

/// Flaws of a complex that is otherwise very good.
void GradeShape(const WaveSearchState& qrs) {
  // The tests below run in order and each overwrites the grade, so the last one that applies
  // decides.
  SmallInt& grade = WaveSearchResult.Grade;
  const int width = qrs.ComplexWidth;
  if (qrs.PeakHeight < 10 && qrs.TroughDepth < -10 && qrs.QDepth < -10) grade = kGoodLead;

  // An end far from the onset level that the ST level of the lead doesn't explain.
  const bool ends_off_level = (qrs.EndLevel < -50 && -2 * qrs.EndLevel > qrs.PeakHeight) ||
                              (qrs.EndLevel > 50 && 2 * qrs.EndLevel > qrs.TroughDepth);
  // With an end level of -60, a peak of 100 and a last ST value of -10, the end is off level (120
  // > 100) and 50 away from the ST value, so the grade changes.
  if (ends_off_level && std::abs(LastStValue[qrs.lead] - qrs.EndLevel) > 45) {
    grade = qrs.Onset - qrs.left_limit > Dur150 ? kGoodLead : kVeryGoodLead;
  }

  // The relative and the absolute limit both have to hold. Against a form of 90 ms the gap of 50
  // ms decides: only a width below 40 ms is narrow.
  const bool is_narrow = width < Dur60 && 1.5 * width < qrs.form_qrs && width < qrs.form_qrs - Dur50;
  if (is_narrow && !qrs.has_pacemaker) grade = kGoodLead;

  if (!IsMuchWiderThanForms(qrs)) return;
  // Paced beats are wide by nature, so they get wider limits and drop no further than good.
  if (qrs.has_pacemaker) {
    if (width > Dur275 || (width > Dur250 && qrs.MainSwing < 120)) grade = kGoodLead;
  } else if (width > Dur275) {
    grade = kUsableLead;
  } else if (width > Dur200 || (width > Dur175 && qrs.MainSwing < 60)) {
    grade = kGoodLead;
  }
}

bool DiffersFromCurrentForm(const WaveSearchState& qrs) {
  const auto differs = [&qrs](int amplitude, int element) {
    const int usual = qrs.form_amplitudes[element];
    // The factor protects large waves, the 100 units small ones. A usual 150 differs below 50 or
    // above 250, a usual 400 below 267 or above 600.
    return (1.5 * amplitude < usual && amplitude < usual - 100) || (amplitude > 1.5 * usual && amplitude > usual + 100);
  };
  const bool is_wider = qrs.ComplexWidth > 1.5 * qrs.form_qrs && qrs.ComplexWidth > qrs.form_qrs + Dur60;
  return is_wider || differs(qrs.MainSwing, kSwingElement) || differs(qrs.PeakHeight, kTopElement) ||
         differs(qrs.TroughDepth, kBottomElement);
}

}  // namespace

// Expects the grade from the search in WaveSearchResult and changes it in stages, from the
// surroundings to fine points of shape. A missing lead is final.
void GradeCandidateAgainstForm(const WaveSearchState& qrs) {
  // A reference, so the tests below see what the helpers write to the result.
  SmallInt& grade = WaveSearchResult.Grade;
  if (grade == kMissingLead) return;
  GradeBySwingAround(qrs);
  if (grade == kMissingLead) return;
  if (Recorder250Hz == 0 && HasRecorderStep(qrs)) {
    grade = kNoisyLead;
    return;
  }
  GradeExtremes(qrs);
  if (grade >= kVeryGoodLead) GradeShape(qrs);
  // Only the top grade is at stake here, and a paced beat may differ from the form without losing
  // it.
  if (grade == kCleanLead && !qrs.has_pacemaker && DiffersFromCurrentForm(qrs)) grade = kVeryGoodLead;
}

}  // namespace ecg::wave_search
