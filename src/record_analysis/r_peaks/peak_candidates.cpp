/*
 * Scans one lead for steep falls and turns each acceptable one into a candidate in the cycle
 * tables. The scan steps through LeadWorkSignal, so the lead must have been copied there first. At
 * a fall within the limits, ShapeCandidate finds the extent of the complex, JudgeCandidate weighs
 * it against the slot before, and the scan goes on from the trough. CandidateCount is both the
 * result and the index of the last slot written, so stepping it back is enough to have a candidate
 * overwritten.
 */
#include "record_analysis/r_peaks/peak_candidates.h"

#include <algorithm>
#include <cstdlib>

#include "record_analysis/r_peaks/candidate_acceptance.h"
#include "record_analysis/r_peaks/candidate_shaping.h"
#include "record_analysis/r_peaks/lead_walks.h"

namespace ecg {
namespace {

class CandidateScan {
 public:
  explicit CandidateScan(const PeakSearch& search) : search_(search) {
    const bool one_cycle = search.mode == PeakSearchMode::kOneCycle;
    ScanPos = one_cycle ? search.window_start : EdgeMargin;
    // One less than the slot to fill, so that ReadPrevious sees the cycle before the window. With
    // slot 1 this is 0, which means no previous candidate.
    CandidateCount = one_cycle ? search.SlotIndex - 1 : 0;
  }

  int Run() {
    const int margin = search_.mode == PeakSearchMode::kPreliminary ? 5 * EdgeMargin : EdgeMargin;
    int earliest = 0;  // the peak of a complex lies behind the trough of the one before
    while (ScanPos < AnalysisLimit - margin) {
      ++ScanPos;
      const int fall = Fall(ScanPos, ScanPos + 5);
      if (fall < LeastFall()) continue;
      if (fall > kArtefactFall) {
        // With the increment at the top of the loop the scan resumes 11 samples on; `earliest`
        // keeps its value.
        ScanPos += 10;
        continue;
      }
      // A rejected complex is passed over in the same way. The scan only gets ahead if the trough
      // doesn't lie before the fall.
      ScanPos = Examine(earliest);
      earliest = ScanPos + 1;
      // A round adds one slot at most, so the count can't exceed 15. The interval table of the
      // calibration has just that many entries.
      if (search_.mode == PeakSearchMode::kPreliminary && CandidateCount >= kPreliminaryCandidates) break;
    }
    return CandidateCount;
  }

 private:
  /// The fall within five samples that may belong to a complex.
  int LeastFall() const {
    if (search_.mode != PeakSearchMode::kOneCycle) return LeadCount > 1 ? 12 : 4;
    // Close to the peak that the other leads show, a weaker fall is enough.
    return std::abs(ScanPos - search_.cycle_peak) > EdgeMargin ? 7 : 4;
  }

  /// Takes the complex at the fall as a candidate or drops it. Returns its trough.
  int Examine(int earliest) {
    const PreviousCandidate previous = ReadPrevious();
    QrsCandidate complex = ShapeCandidate(search_, previous, earliest, ScanPos);
    const Verdict verdict = JudgeCandidate(search_, previous, complex);
    // With 5 slots in use this steps back to 4, and the new complex is then stored in slot 5
    // again.
    if (verdict == Verdict::kReplacesPrevious) --CandidateCount;
    if (verdict != Verdict::kRejected && CandidateCount < kMaxCycles) {
      ++CandidateCount;
      // The slot is fixed here: a second candidate in the window overwrites the first instead of
      // spilling into the slot of the next cycle.
      if (search_.mode == PeakSearchMode::kOneCycle) CandidateCount = search_.SlotIndex;
      Store(complex);
      // Must follow Store, which resets the status and fills the positions that are compared with
      // the slot before.
      if (CandidateCount > 1) MarkBaselineStep(complex);
    }
    return complex.trough;
  }

  PreviousCandidate ReadPrevious() const {
    const int lead = search_.SearchLead;
    const int slot = CandidateCount;
    if (slot == 0) return {};
    return {
        .exists = true,
        .found_now = search_.mode != PeakSearchMode::kOneCycle || slot >= search_.SlotIndex,
        .onset = QrsPointTable[kQrsOnset][lead][slot],
        .peak = QrsPointTable[kRPeak][lead][slot],
        .trough = QrsPointTable[kTroughAfterR][lead][slot],
        .end = QrsPointTable[kQrsEnd][lead][slot],
        .swing = QrsAmplitude[lead][slot],
        .width = QrsWidth[lead][slot],
        .noise = CycleNoise[slot],
        .earlier_peak = slot > 1 ? QrsPointTable[kRPeak][lead][slot - 1] : 0,
    };
  }

  void Store(const QrsCandidate& complex) {
    const int lead = search_.SearchLead;
    const int slot = CandidateCount;
    const int highest = complex.highest;
    // The first trough is recorded only if it lies behind the highest sample and the signal is
    // lower there than at the later trough. The scan still goes on from the later one.
    const bool first_trough_is_deeper =
        complex.first_trough > highest && Fall(complex.trough, complex.first_trough) > 0;
    QrsPointTable[kQrsOnset][lead][slot] = complex.onset;
    QrsPointTable[kRPeak][lead][slot] = highest;
    QrsPointTable[kTroughAfterR][lead][slot] = first_trough_is_deeper ? complex.first_trough : complex.trough;
    QrsPointTable[kQrsEnd][lead][slot] = complex.end;

    // R is the height above the onset and S the rest of the swing: a swing of 120 with a rise of
    // 90 gives R 90 and S 30. If the highest sample lies below the onset, R is 0 and S takes the
    // whole swing.
    const int r_amplitude = std::max(Rise(complex.onset, highest), 0);
    const int s_amplitude = std::max(complex.swing - r_amplitude, 0);
    QrsAmplitude[lead][slot] = LimitedAmplitude(complex.swing);
    RAmplitude[lead][slot] = LimitedAmplitude(r_amplitude);
    SAmplitude[lead][slot] = LimitedAmplitude(s_amplitude);
    QrsWidth[lead][slot] = complex.end - complex.onset;
    RWidth[lead][slot] =
        MeasureRWidth({complex.onset, highest, complex.lowest, complex.trough}, r_amplitude, OnTie::kInner);
    SWidth[lead][slot] = MeasureSWidth({complex.onset, highest, complex.lowest, complex.end}, s_amplitude);
    CycleLeadStatus[lead][slot] = 0;
    CycleNoise[slot] = LimitedAmplitude(complex.noise);
  }

  /// Marks a complex that lies on a step of the baseline. The levels 160 ms before and behind it show the step.
  void MarkBaselineStep(const QrsCandidate& complex) {
    if (!MayLieOnStep(complex)) return;
    auto& status = CycleLeadStatus[search_.SearchLead][CandidateCount];
    if (complex.baseline_step != BaselineStep::kNone) status = kLeadBaselineMoves;

    const int before = complex.onset > 42 ? complex.onset - 40 : 2;
    const int behind = complex.end < RecordLength - 42 ? complex.end + 40 : RecordLength - 2;
    const int step = std::abs(Fall(before, behind));
    if (step <= 100) return;
    // For a swing of 80, a step of 101 to 160 means a moving baseline and a larger one far too
    // large. For a swing of 300, steps up to 150 leave the status as it is.
    if (step > 2 * complex.swing) {
      status = kLeadFarTooLarge;
    } else if (step > 0.5 * complex.swing) {
      status = kLeadBaselineMoves;
    }
  }

  bool MayLieOnStep(const QrsCandidate& complex) const {
    if (complex.baseline_step != BaselineStep::kNone || std::abs(complex.baseline_fall) > 70) return true;
    if (LeadCount > 1) return false;
    const auto jumps_from_previous = [&](int point) {
      const auto& positions = QrsPointTable[point][search_.SearchLead];
      return std::abs(Fall(positions[CandidateCount - 1], positions[CandidateCount])) > 100;
    };
    // All three points must jump, since a complex that merely differs in height or depth may shift
    // just one or two of them.
    return jumps_from_previous(kQrsOnset) && jumps_from_previous(kRPeak) && jumps_from_previous(kTroughAfterR);
  }

  const PeakSearch& search_;
  int ScanPos;
  int CandidateCount;  // the last slot in use
};

}  // namespace

int SelectPeakCandidates(const PeakSearch& search) { return CandidateScan(search).Run(); }

}  // namespace ecg
