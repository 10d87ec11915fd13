#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/cycles/record_heart_rates.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/rhythm_phases.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "recording/processing_options.h"

namespace ecg::rhythm {
namespace {

using Finding = RhythmFinding;

/// The highest finding prevails, but a complete AV block includes the lesser blocks, and a blocked extrasystole only
/// explains a pause that nothing else does.
void ChooseRhythmCode() {
  SmallInt& code = RhythmCode();
  for (int finding = 0; finding < Finding::kBlockedExtrasystole; ++finding) {
    if (Found(finding)) code = finding;
  }
  if (Found(Finding::kCompleteAvBlock) && code < Finding::kFibrillation) code = Finding::kCompleteAvBlock;
  if (Found(Finding::kBlockedExtrasystole) && (code < Finding::kCompleteAvBlock || code == Finding::kSinoatrialBlock)) {
    code = Finding::kBlockedExtrasystole;
  }
}

void RecogniseWenckebachByPq() {
  const bool lengthens_far = IzmPq == PqChange::kLengthening && PqMax - PqMin > 0.15 && PqMax > 0.3;
  if (RhythmCode() >= Finding::kCompleteAvBlock || !lengthens_far || IrregularRRFlag == 0) return;
  RhythmCode() = Finding::kMobitz1;
  ResultValue(EcgParameter::kShortestPq) = PqMin;
  ResultValue(EcgParameter::kLongestPq) = PqMax;
}

void WriteAtrialRate() {
  Single& rate = ResultValue(EcgParameter::kAtrialRate);
  const bool has_waves = IsAmong(RhythmCode(), {Finding::kDoubtfulMigration, Finding::kRegularFlutter,
                                                Finding::kIrregularFlutter, Finding::kAtrialTachycardia});
  const bool av_block =
      IsAmong(RhythmCode(), {Finding::kTransientAvBlock, Finding::kCompleteAvBlock, Finding::kMobitz2});
  if (has_waves) rate = AtrialWaveRate;
  if (av_block && MeanAtrialInterval > 0) rate = RatePerMinute(MeanAtrialInterval);
}

/// Steady ventricles that answer every second or third beat of the atria.
void WriteConductionRatio() {
  if (RecordHeartRate <= 0 || HighestHeartRate - LowestHeartRate > 0.1 * RecordHeartRate) return;
  const float ratio = ResultValue(EcgParameter::kAtrialRate) / RecordHeartRate;
  if (ratio > 1.85 && ratio < 2.15) ResultCode(EcgRecordCode::kConductionRatio) = 2;
  if (ratio > 2.7 && ratio < 3.3) ResultCode(EcgRecordCode::kConductionRatio) = 3;
}

void WriteHeartRates(int row, int rate) {
  EcgResult.Parameters[row][EcgParameter::kHeartRate] = rate;
  EcgResult.Parameters[row][EcgParameter::kLowestRate] = LowestHeartRate;
  EcgResult.Parameters[row][EcgParameter::kHighestRate] = HighestHeartRate;
}

}  // namespace

void NameRhythm() {
  ChooseRhythmCode();
  if (WorkMode < 3 && BeatsFollowNoPWave()) {
    ResultValue(EcgParameter::kPq) = 0;
    ResultValue(EcgParameter::kPDuration) = 0;
  }
  RecogniseWenckebachByPq();
  WriteAtrialRate();
  WriteConductionRatio();
  // The row behind that of the record holds the rate without the ectopic beats, whichever leads there are.
  WriteHeartRates(kRecordRow, InitialHeartRate);
  WriteHeartRates(kRecordRow + 1, RecordHeartRate);
}

}  // namespace ecg::rhythm
