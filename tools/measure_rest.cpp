// Shows what the analysis of the ECG at rest measures in recordings: for the builders of this library, who compare it
// with the findings of cardiologists.
//
//     measure_rest RECORD.ecg... > measured.csv
//
// A record holds 10 seconds of 12 leads as the host delivers them; a "records.csv" beside it describes the patient (see
// support/rest_records.h). The table has a line for each record: heart rate per minute, rhythm, axis in degrees and its
// class, PQ, QRS, QT and QTc in milliseconds (empty = not measured), and the pattern of the extrasystoles of either
// origin. Of a record that the analysis refuses there is only "refused" in place of the rhythm.

#include <exception>
#include <filesystem>
#include <iostream>
#include <string>

#include "base/rounding.h"
#include "base/table.h"
#include "recording/ecg_result.h"
#include "recording/processing_options.h"
#include "support/rest_records.h"

namespace ecg {
namespace {

/// By RhythmFinding.
constexpr Table<const char*, 0, 15> kRhythms{"sinus rhythm",
                                             "arrhythmia",
                                             "doubtful wandering pacemaker",
                                             "doubtful atrial flutter",
                                             "wandering pacemaker",
                                             "transient AV block",
                                             "complete AV block",
                                             "sinoatrial block",
                                             "AV block Mobitz 2",
                                             "atrial fibrillation",
                                             "AV block Mobitz 1",
                                             "sinoatrial Wenckebach block",
                                             "regular atrial flutter",
                                             "irregular atrial flutter",
                                             "atrial tachycardia",
                                             "blocked atrial extrasystole"};
/// By AxisClass.
constexpr Table<const char*, 0, 8> kAxisClasses{"",           "far right", "right",    "vertical",    "normal",
                                                "horizontal", "left",      "far left", "deep S waves"};
/// By ExtrasystolePattern.
constexpr Table<const char*, 0, 6> kExtrasystoles{"none", "none", "single", "trigeminy", "bigeminy", "pair", "several"};

int Rounded(int parameter, double factor = 1) {
  return RoundHalfEven(EcgResult.Parameters[kRecordRow][parameter] * factor);
}

void PrintRecord(const std::filesystem::path& path) {
  AnalyzeRestRecord(path);
  std::cout << path.stem().string() << ',';
  if (AbortFlag != 0) {
    std::cout << ",refused,,,,,,,,\n";
    return;
  }
  const auto& codes = EcgResult.RecordCodes;
  std::cout << Rounded(EcgParameter::kHeartRate) << ',' << kRhythms[codes[EcgRecordCode::kRhythm]] << ',';
  if (codes[EcgRecordCode::kAxis] != 0) std::cout << Rounded(EcgParameter::kAxis);
  std::cout << ',' << kAxisClasses[codes[EcgRecordCode::kAxis]] << ',';
  for (const int duration : {EcgParameter::kPq, EcgParameter::kQrs, EcgParameter::kQt, EcgParameter::kQtc}) {
    if (const int milliseconds = Rounded(duration, 1000); milliseconds > 0) std::cout << milliseconds;
    std::cout << ',';
  }
  std::cout << kExtrasystoles[codes[EcgRecordCode::kSupraventricular]] << ','
            << kExtrasystoles[codes[EcgRecordCode::kVentricular]] << '\n';
}

}  // namespace
}  // namespace ecg

int main(int argc, char** argv) {
  if (argc < 2) {
    std::cerr << "usage: measure_rest RECORD.ecg... > measured.csv\n";
    return 2;
  }
  try {
    std::cout << "record,heart_rate,rhythm,axis,axis_class,pq,qrs,qt,qtc,supraventricular,ventricular\n";
    for (int i = 1; i < argc; ++i) ecg::PrintRecord(argv[i]);
  } catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
  }
}
