#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/measurement/qt_interval.h"
#include "support/pulses.h"

// A record as the delineation leaves it, for the tests of what builds on its tables. Its signal is flat.

namespace ecg::measured {

/// Sets a value of a cycle in all leads.
inline void SetValue(int cycle, int parameter, double value) {
  for (const int lead : LeadsOfPass(1)) CycleParameters[lead][cycle][parameter] = value;
}

inline void SetCode(int cycle, int code, int value) {
  for (const int lead : LeadsOfPass(1)) CycleFormCodes[lead][cycle][code] = value;
}

inline void SetPHeights(int cycle, double positive, double negative) {
  SetValue(cycle, EcgParameter::kPositiveP, positive);
  SetValue(cycle, EcgParameter::kNegativeP, negative);
  SetValue(cycle, EcgParameter::kP, positive + negative);
}

/// Puts a P wave of 25 samples so many samples before the QRS onset.
inline void PlaceP(int cycle, int samples) {
  const int onset = CycleQrsOnset[1][cycle] - samples;
  SetValue(cycle, EcgParameter::kPq, samples * kSecondsPerSample);
  CyclePoint[Landmark::kPOnset][1][cycle] = onset;
  CyclePoint[Landmark::kPEnd][1][cycle] = onset + 25;
  for (const int lead : LeadsOfPass(1)) {
    CycleLandmarkTable[lead][cycle][Landmark::kPOnset] = onset;
    CycleLandmarkTable[lead][cycle][Landmark::kPApex] = onset + 12;
  }
}

/// Starts a record of leads 1..lead_count with a cycle for each CycleType, given as a hexadecimal digit. `intervals`
/// lie behind cycle 1, 2, ...; the missing ones and the mean are 200. All cycles are like the result: P 1.0 with a PQ
/// of 40 samples, R 10, QT 90 samples.
inline void StartCycles(int lead_count, std::string_view types, std::vector<int> intervals = {}) {
  StartFlatRecord(lead_count);
  ClearEcgResult();
  intervals.resize(types.size(), 200);
  Cikl[1] = types.size();
  RRInterval[1][0] = PassMeanRR[1] = RecordMeanRR = RegularMeanRR = 200;
  RecordHeartRate = 75;
  ExpectedQt = 90;
  CycleTEnd[1][0] = 20;

  for (int cycle = 1, onset = 130; cycle <= Cikl[1]; onset += intervals[cycle++ - 1]) {
    CycleType[1][cycle] = std::stoi(std::string(1, types[cycle - 1]), nullptr, 16);
    ReferenceFormMatch[1][cycle] = 1;
    RRInterval[1][cycle] = intervals[cycle - 1];
    CycleQrsOnset[1][cycle] = CommonQrsOnset[1][cycle] = onset;
    CycleTEnd[1][cycle] = CyclePoint[Landmark::kTEnd][1][cycle] = onset + 90;
    for (const int lead : LeadsOfPass(1)) {
      QrsPointTable[kQrsOnset][lead][cycle] = CycleLandmarkTable[lead][cycle][Landmark::kQrsOnset] = onset;
      QrsPointTable[kRPeak][lead][cycle] = onset + 10;
      QrsPointTable[kTroughAfterR][lead][cycle] = onset + 15;
      QrsPointTable[kQrsEnd][lead][cycle] = onset + 22;
      CycleLandmarkTable[lead][cycle][Landmark::kTEnd] = onset + 90;
    }
    PlaceP(cycle, 40);
    SetPHeights(cycle, 1, 0);
    SetValue(cycle, EcgParameter::kPDuration, 0.1);
    SetValue(cycle, EcgParameter::kPSharpness, 40);
    SetValue(cycle, EcgParameter::kR, 10);
  }
  for (const int lead : LeadsOfPass(1)) {
    CycleParameters[lead][kRepresentativeCycle] = CycleParameters[lead][1];
    for (int k = 1; k <= kCycleParameters; ++k) EcgResult.Parameters[lead][k] = CycleParameters[lead][1][k];
  }
}

/// Turns a record of 12 leads into a pass of the limb leads and one of the chest leads, which have the same cycles.
inline void SplitIntoTwoPasses() {
  PassCount = 2;
  LeadCount = 6;
  const auto copy = [](auto&... tables) { ((tables[2] = tables[1]), ...); };
  copy(Cikl, CycleType, RRInterval, PassMeanRR, ReferenceFormMatch, CycleQrsOnset, CommonQrsOnset, CycleTEnd);
  for (auto& points : CyclePoint) copy(points);
}

/// The types in the form that StartCycles takes.
inline std::string Types() {
  std::string types;
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) types += "0123456789AB"[CycleType[1][cycle]];
  return types;
}

inline int Code(int record_code) { return EcgResult.RecordCodes[record_code]; }

}  // namespace ecg::measured
