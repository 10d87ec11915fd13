#include "record_analysis/measurement/leads/interference.h"

#include <algorithm>
#include <cmath>

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/r_peaks/swing_amplitude.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg {
namespace {

constexpr int kRhythmsWithAtrialWaves[] = {RhythmFinding::kDoubtfulFlutter, RhythmFinding::kFibrillation,
                                           RhythmFinding::kRegularFlutter, RhythmFinding::kIrregularFlutter,
                                           RhythmFinding::kAtrialTachycardia};

class RunningMean {
 public:
  void Add(float value) {
    sum_ += value;
    ++count_;
  }
  int Count() const { return count_; }
  float Value() const { return count_ > 0 ? sum_ / static_cast<float>(count_) : 0.0F; }

 private:
  float sum_ = 0.0F;
  int count_ = 0;
};

/// What the ordinary cycles of a lead show of atrial waves.
class AtrialWaveEvidence {
 public:
  AtrialWaveEvidence(int pass, int lead) {
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      const bool delineated = CycleQrsOnset[pass][cycle] > 0 && IsAcceptedIn(lead, cycle);
      if (CycleType[pass][cycle] == kOrdinaryCycle && delineated) Add(lead, cycle);
    }
  }

  /// In the unit of EcgResult. Waves that are not in step with the beats also move the ST level from cycle to cycle.
  float Height() const {
    return std::max(static_cast<float>(Trust() * wave_height_.Value() * 0.1), st_variation_.Value());
  }

 private:
  void Add(int lead, int cycle) {
    const int waves = CycleFormCodes[lead][cycle][EcgLeadCode::kFibrillation];
    regular_ += waves >= WaveCode::kRegularLargeWaves;
    marked_ += waves == WaveCode::kExtraP || waves == WaveCode::kMarkedWaves;
    small_ += waves == WaveCode::kSmallWaves;
    if (waves == WaveCode::kSmallWaves || waves == WaveCode::kMarkedWaves || waves == WaveCode::kRegularLargeWaves) {
      wave_height_.Add(CyclePWaveMean[lead][cycle]);
    }
    const float st_shift =
        std::abs(EcgResult.Parameters[lead][EcgParameter::kSt] - CycleParameters[lead][cycle][EcgParameter::kSt]);
    if (st_shift < 5.0F) st_variation_.Add(st_shift);  // more is an artefact
  }

  /// The share of the measured height that counts: the clearer the waves are that recur, the more.
  float Trust() const {
    const float once = RecordTenSecondUnits;  // in ten seconds
    const auto recur = [&](int cycles, bool backed_by_weaker_waves) {
      return cycles * 8 > st_variation_.Count() && (cycles >= 2 * once || (cycles >= once && backed_by_weaker_waves));
    };
    if (recur(regular_, marked_ >= once)) return 0.9F;
    if (recur(regular_ + marked_, small_ > 0)) return 0.8F;
    return regular_ + marked_ + small_ >= once ? 0.7F : 0.0F;
  }

  /// Cycles by the kind of their waves.
  int regular_ = 0;
  int marked_ = 0;
  int small_ = 0;
  RunningMean wave_height_;
  RunningMean st_variation_;
};

/// The first measurement looked for fast swings only; slower ones disturb the results just as much.
void MeasureTremorAgain(int pass, int lead) {
  int long_stretches = 0;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    const int to = QrsPointTable[kQrsOnset][lead][cycle];
    const int t_end = CycleTEnd[pass][cycle - 1];
    if (QrsPointTable[kRPeak][lead][cycle] <= 0 || to <= 0 || t_end <= 0) continue;
    // At a fast rate nothing would be left behind T.
    const int qrs_end = QrsPointTable[kQrsEnd][lead][cycle - 1];
    const int from = PassMeanRR[pass] < 150 && qrs_end >= 1 ? qrs_end + 50 : t_end;

    TpLength[lead][cycle] = to - from;
    if (to - from >= kLongTpStretch) ++long_stretches;
    TpSwing[lead][cycle] =
        std::max<int>(TpSwing[lead][cycle], MeasureSwingAmplitude(from, to, lead, SwingLength::kLong));
  }
  AtrialActivityLevel[lead] = std::max<int>(AtrialActivityLevel[lead], MeanTpSwing(pass, lead, long_stretches));
}

}  // namespace

void MeasureInterference() {
  const int rhythm = EcgResult.RecordCodes[EcgRecordCode::kRhythm];
  const bool waves_prevail = std::ranges::count(kRhythmsWithAtrialWaves, rhythm) > 0;
  const bool waves_found =
      std::ranges::any_of(kRhythmsWithAtrialWaves, [](int finding) { return RhythmFindings[finding] != 0; });

  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) {
      auto& row = EcgResult.Parameters[lead];
      if (waves_prevail && LeadAtrialWaveAmplitude[lead] >= 1) {
        row[EcgParameter::kFibrillation] = LeadAtrialWaveAmplitude[lead] * 0.1;
      } else if (waves_found) {
        row[EcgParameter::kFibrillation] = AtrialWaveEvidence(pass, lead).Height();
      } else {
        row[EcgParameter::kFibrillation] = 0;
        MeasureTremorAgain(pass, lead);
      }
      row[EcgParameter::kTremor] = AtrialActivityLevel[lead] * 0.1;
    }
  }
}

}  // namespace ecg
