/*
 * Grades how the PQ varies over the cycles of a pass and leaves the grade in IzmPq. A run of three
 * cycles with growing PQ is sought first and also updates the PQ values of EcgResult; the scatter
 * of single cycles counts only while IzmPq is still kNone. Dpq, wes, dpq0, PqMin and PqMax must be
 * settled before.
 */
#include <cmath>

#include "record_analysis/p_waves/migration_steps.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "recording/ecg_result.h"

namespace ecg::p_waves {
namespace {

bool HasSurePq(int pass, int cycle) {
  return CycleType[pass][cycle] <= kPrematureCycle && wes[pass][cycle] > 3 * LeadSumLimit;
}

/// Whether the PQ grows twice from this cycle on, at least once clearly, and is too long after the first time.
bool BeginsLengthening(int pass, int cycle) {
  if (!HasSurePq(pass, cycle) || !HasSurePq(pass, cycle + 1) || !HasSurePq(pass, cycle + 2)) return false;
  const auto& pq = Dpq[pass];
  const float first_step = pq[cycle + 1] - pq[cycle];
  const float second_step = pq[cycle + 2] - pq[cycle + 1];
  const float both = pq[cycle + 2] - pq[cycle];
  const bool grows = first_step > 0.003 && second_step > 0.003 && (first_step > 0.04 || second_step > 0.04);
  // PQs of 0.18, 0.23 and 0.26 s pass: steps of 0.05 and 0.03, 0.08 in all.
  return grows && pq[cycle + 1] > 0.2 && both > 0.07 && both < 0.4;
}

void NoteLengthening(float first_pq) {
  IzmPq = PqChange::kLengthening;
  auto& result = EcgResult.Parameters[kRecordRow];
  result[EcgParameter::kShortestPq] = PqMin;
  result[EcgParameter::kLongestPq] = PqMax;
  if (PqMin <= first_pq && first_pq <= PqMax) result[EcgParameter::kPq] = first_pq;
}

/// By the deviations from the PQ of the record; without one, from that of the cycle before.
int ScatterOfPq(int pass) {
  int steady = 0;
  int deviating = 0;
  int far_off = 0;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (!HasSurePq(pass, cycle)) continue;
    // Without dpq0 a cycle needs a sure predecessor, which also keeps the index below from
    // reaching 0.
    if (dpq0 <= 0 && (cycle == 1 || !HasSurePq(pass, cycle - 1))) continue;
    const float expected = dpq0 > 0 ? float{dpq0} : float{Dpq[pass][cycle - 1]};
    const float deviation = std::fabs(Dpq[pass][cycle] - expected);
    // Deviations from 0.022 to 0.04 s count neither way.
    steady += deviation < 0.022;
    deviating += deviation > 0.04;
    far_off += deviation > 0.1;
  }
  // Tested first, since these cycles also count as deviating.
  if (far_off > RecordTenSecondUnits && far_off >= steady) return PqChange::kLarge;
  return deviating >= 3 * RecordTenSecondUnits ? PqChange::kFrequent : PqChange::kNone;
}

}  // namespace

void ClassifyPqChange(int pass) {
  for (int cycle = 1; cycle <= Cikl[pass] - 2 && IzmPq != PqChange::kLengthening; ++cycle) {
    if (BeginsLengthening(pass, cycle)) NoteLengthening(Dpq[pass][cycle]);
  }
  // A grade from an earlier call stands, though lengthening may replace it.
  if (IzmPq == PqChange::kNone) IzmPq = ScatterOfPq(pass);
}

}  // namespace ecg::p_waves
