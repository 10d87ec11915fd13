#pragma once

#include <optional>

#include "base/table.h"
#include "recording/lead_list.h"

// The steps of FindCharacteristicPWaves in their order, and what An_pq and AnalyzeMigration share with them.

namespace ecg::p_waves {

/// A P wave keeps its distance from its own QRS complex. Waves that keep it from the T wave before while the intervals
/// change belong to that cycle: they lose their heights and their PQ in CycleParameters.
void RemoveWavesTiedToT();

/// Gives the cycles their Dpq and wes, and a P onset where the delineation found none; then the record its first dpq0,
/// and Pmi2, Pma2 and NarrowPDuration.
void EstimatePqOfCycles();

using PqOfLeads = Table<float, 1, kMaxLeads>;
/// Chooses the two characteristic cycles of the pass whose P waves agree best with each other and with the rest, and
/// sets Ap1_har, Ap2_har and wes_har of its leads by them. Returns their mean PQ by lead.
PqOfLeads ChooseReferencePair(int pass);

/// Averages the P waves of the lead that are like those of the pair, and corrects EcgResult by the means.
void MeasureCharacteristicP(int pass, int lead, float pq_of_pair);

// ---- Shared rules

/// How much the P wave of a cycle says in a lead: its size without what noise and atrial waves may have made, so it may
/// be below 0. None when there is no P wave above `least_size` with a PQ.
std::optional<float> PEvidence(int lead, int cycle, double least_size);

/// The share of its evidence that a lead gives to the PQ of another: all of it when both are equal, none from 0.05 s
/// on.
float PqAgreement(float pq, float other_pq);

/// Whether the cycle's PQ can stand for the record: that of a conducted beat with a characteristic P wave.
bool HasTypicalPq(int pass, int cycle);

/// False for the wide P waves of a record in which they can't be trusted, see NarrowPDuration.
bool HasTrustedDuration(float p_duration);

/// The two lowest and the two highest of some values, 0 = none. The second ones are safe from a single error.
struct Extremes {
  float lowest = 0;
  float second_lowest = 0;
  float second_highest = 0;
  float highest = 0;

  void Add(float value);
  float InnerRange() const { return second_highest - second_lowest; }
};

}  // namespace ecg::p_waves
