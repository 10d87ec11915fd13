#include "record_analysis/qrs/qrs_objections.h"

#include <algorithm>
#include <cstdlib>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/r_peaks/lead_walks.h"

namespace ecg {
namespace {

class QrsObjections {
 public:
  QrsObjections(int pass, int lead, int cycle)
      : pass_(pass),
        lead_(lead),
        cycle_(cycle),
        amplitude_(QrsAmplitude[lead][cycle]),
        step_(Fall(QrsPointTable[kQrsOnset][lead][cycle], QrsPointTable[kQrsEnd][lead][cycle])),
        type_(CycleType[pass][cycle]),
        status_(CycleLeadStatus[lead][cycle]) {}

  void Run() {
    JudgeStep();
    if (LeadCount > 4) return;  // the other leads make up for a drift
    JudgeDrift();
    if (LeadCount == 1 && (IsHiddenByNoise() || IsSmallExtraWave() || IsNoisyRise())) type_ = kExcludedCycle;
  }

 private:
  // ---- A step of the baseline between onset and end

  void JudgeStep() {
    if (LiesOnStep()) {
      if (status_ == 0) status_ = kLeadBaselineMoves;
      ForgetOtherForm();
    } else if (status_ == kLeadBaselineMoves) {
      status_ = 0;
    }
  }

  bool LiesOnStep() const {
    if (step_ > 80 && (2 * step_ > amplitude_ || step_ > RAmplitude[lead_][cycle_])) return true;
    if (1.25 * step_ > amplitude_) return true;
    return step_ < -100 || (step_ < -75 && step_ < 0.7 * -amplitude_) || (step_ < -40 && step_ < 0.8 * -amplitude_);
  }

  /// What made the complex look different may be the baseline.
  void ForgetOtherForm() {
    if (type_ == kOtherFormCycle) type_ = kOrdinaryCycle;
  }

  // ---- A drift of the baseline from onset to onset

  void JudgeDrift() {
    const double before = DriftBehind(cycle_ - 1);
    const double behind = DriftBehind(cycle_);
    const double bend = std::abs(before - behind);
    const double limit = IsWide() ? 0.4 : 0.6;
    const bool drifts = std::abs(before) > limit;
    if (LeadCount > 1) {
      if (!drifts && bend <= limit) return;
      status_ = kLeadBaselineMoves;
      ForgetOtherForm();
    } else if (drifts) {
      Exclude(cycle_ - 1, FallBehind(cycle_ - 1));
      Exclude(cycle_, FallBehind(cycle_ - 1));
    } else if (bend > limit) {
      Exclude(cycle_, FallBehind(cycle_));
    } else if (std::abs(before) > 0.3 || std::abs(behind) > 0.3 || bend > 0.4) {
      status_ = kLeadBaselineMoves;
      const bool has_neighbours = Onset(cycle_ - 1) > 0 && Onset(cycle_ + 1) > 0;
      if (has_neighbours) RaiseNoise(cycle_, FallBehind(cycle_ - 1) - FallBehind(cycle_));
    }
  }

  /// Onset of the complex in the lead; 0 when the lead or the pass lacks the cycle.
  int Onset(int cycle) const {
    const bool exists = cycle >= 1 && cycle <= Cikl[pass_] && QrsPointTable[kRPeak][lead_][cycle] > 0;
    return exists ? QrsPointTable[kQrsOnset][lead_][cycle] : 0;
  }

  int FallBehind(int cycle) const { return Fall(Onset(cycle), Onset(cycle + 1)); }

  /// FallBehind per sample; 0 when too little lies between the two complexes to tell.
  float DriftBehind(int cycle) const {
    const int onset = Onset(cycle);
    const int next_onset = Onset(cycle + 1);
    if (onset == 0 || next_onset == 0 || next_onset - QrsPointTable[kQrsEnd][lead_][cycle] <= 90) return 0.0F;
    return static_cast<float>(static_cast<double>(FallBehind(cycle)) / (next_onset - onset));
  }

  void Exclude(int cycle, int movement) const {
    CycleType[pass_][cycle] = kExcludedCycle;
    RaiseNoise(cycle, movement);
  }

  static void RaiseNoise(int cycle, int movement) {
    constexpr int kMostFromDrift = 120;  // signal units
    CycleNoise[cycle] = std::max<int>(CycleNoise[cycle], std::min(std::abs(movement), kMostFromDrift));
  }

  // ---- What is no beat, in a record of one lead

  bool IsHiddenByNoise() const { return 3 * amplitude_ < CycleNoise[cycle_]; }

  /// A small wave between two beats that are hardly more than one interval apart.
  bool IsSmallExtraWave() const {
    const int before = RRInterval[pass_][cycle_ - 1];
    const int behind = RRInterval[pass_][cycle_];
    const int reference = RefQrsAmplitude[lead_];
    if (cycle_ == 1 || before + behind >= 1.2 * RecordMeanRR || amplitude_ >= 50 || amplitude_ >= reference) {
      return false;
    }
    const int noise = CycleNoise[cycle_];
    const bool stands_out = noise <= 2 * amplitude_ && (amplitude_ >= noise || amplitude_ >= 0.3 * reference);
    return QrsWidth[lead_][cycle_] < 18 || !stands_out || before < 90 || behind < 90;
  }

  bool IsNoisyRise() const {
    return step_ < -20 && IsWide() && CycleNoise[cycle_] > 60 && RRInterval[pass_][cycle_] > 0.9 * RecordMeanRR;
  }

  bool IsWide() const {
    const int width = QrsWidth[lead_][cycle_];
    const int reference = RefQrsWidth[lead_];
    return width > 1.25 * reference && width > reference + 6;
  }

  const int pass_;
  const int lead_;
  const int cycle_;
  const int amplitude_;
  /// How much lower the signal is at the end than at the onset.
  const int step_;
  Byte& type_;
  Byte& status_;
};

}  // namespace

void ObjectToQrs(int pass, int lead, int cycle) { QrsObjections(pass, lead, cycle).Run(); }

}  // namespace ecg
