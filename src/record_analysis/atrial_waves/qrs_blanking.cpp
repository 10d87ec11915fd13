#include "record_analysis/atrial_waves/qrs_blanking.h"

#include <algorithm>

#include "record_analysis/cycle_tables.h"

namespace ecg::atrial_waves {
namespace {

// The inner points of a complex, beside those that cycle_tables.h names.
constexpr int kTroughBeforeR = 4;
constexpr int kLatePeak = 7;
constexpr int kLateTrough = 8;

/// Signal units per sample from which on a flank is too steep for an atrial wave.
constexpr float kQrsSlope = 5.0F;

/// Where the blank of one complex begins and ends.
class Complex {
 public:
  Complex(int pass, int lead, int cycle) : lead_(lead), cycle_(cycle), floor_(LowestLevelBehind(pass)) {}

  int BlankStart() {
    if (Point(kQrsOnset) == 0 && Point(kFootOfRise) > 0) Point(kQrsOnset) = Point(kFootOfRise);
    const int onset = Point(kQrsOnset);
    const int trough = Point(kFootOfRise);
    const bool slow_beginning = onset >= 1 && trough - onset >= 11 && -Slope(onset, trough) < kQrsSlope;
    return slow_beginning ? trough : onset;
  }

  int BlankEnd() {
    if (Point(kLateTrough) >= 1) return EndsGentlyFrom(Point(kLateTrough)) ? Point(kLateTrough) : Point(kQrsEnd);
    return Point(kLatePeak) > Point(kQrsOnset) ? EndWithLatePeak() : EndWithTrough();
  }

 private:
  Integer& Point(int point) const { return QrsPointTable[point][lead_][cycle_]; }

  /// A point that isn't set has no level.
  int Level(int sample) const {
    return sample >= 1 && sample <= kMaxRecordSamples ? RecordSignal[lead_][sample] : kMissingSample;
  }

  float Slope(int from, int to) const {
    return static_cast<float>((Level(to) - Level(from)) / static_cast<double>(to - from));
  }

  int LowestLevelBehind(int pass) const {
    const int next_complex = cycle_ < Cikl[pass] ? CommonQrsOnset[pass][cycle_ + 1] - 10 : RecordLength;
    const int limit = std::min(next_complex, Point(kTroughAfterR) + 80);
    int lowest = Level(Point(kQrsEnd));
    for (int i = Point(kQrsEnd); i < limit; ++i) lowest = std::min(lowest, Level(i));
    return lowest;
  }

  /// A trough much deeper than anything behind the complex is an S wave, not the trough of an atrial wave.
  bool IsShallow(int trough) const { return Level(trough) > floor_ - 15; }

  bool EndsGentlyFrom(int trough) const {
    const int end = Point(kQrsEnd);
    return trough < end && IsShallow(trough) && Slope(trough, end) < kQrsSlope;
  }

  int EndWithLatePeak() {
    const int peak = Point(kLatePeak);
    const int end = Point(kQrsEnd);
    if (peak == end || -Slope(peak, end) >= 1.5F) return end;

    if (Point(kTroughBeforeR) == 0) Point(kTroughBeforeR) = Point(kTroughAfterR);
    const int trough = Point(kTroughBeforeR);
    return trough < peak && IsShallow(trough) && Slope(trough, peak) < kQrsSlope ? trough : peak;
  }

  int EndWithTrough() const {
    const int trough = Point(kTroughAfterR);
    const int end = Point(kQrsEnd);
    const bool short_low_tail = end <= trough + 10 && Level(trough) <= floor_ + 10;
    return EndsGentlyFrom(trough) && !short_low_tail && !HasSharpFall(trough, end) ? trough : end;
  }

  bool HasSharpFall(int from, int to) const {
    for (int i = from; i <= to - 3; ++i) {
      if (Level(i + 1) - std::min(Level(i + 3), Level(i + 4)) >= 5) return true;
    }
    return false;
  }

  const int lead_;
  const int cycle_;
  const int floor_;
};

void Blank(LeadSignal& work, int start, int end) {
  if (start <= 0) return;
  for (int i = start; i <= end; ++i) work[i] = kMissingSample;
}

}  // namespace

int LeadWithRPeak(int pass, int cycle, int lead) {
  if (QrsPointTable[kRPeak][lead][cycle] > 0) return lead;
  for (int i = 1; i <= LeadCount; ++i) {
    const int other = PassLeadOrder[pass][i];
    if (other > 0 && QrsPointTable[kRPeak][other][cycle] > 0) return other;
  }
  return 0;
}

void BlankQrsComplexes(int pass, int lead, LeadSignal& work) {
  for (int i = 1; i <= RecordLength; ++i) work[i] = RecordSignal[lead][i];

  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    const int shown_by = LeadWithRPeak(pass, cycle, lead);
    if (shown_by == lead) {
      Complex complex(pass, lead, cycle);
      const int start = complex.BlankStart();  // first: the end depends on the onset that it may fill in
      Blank(work, start, complex.BlankEnd());
    } else if (shown_by > 0) {
      Blank(work, QrsPointTable[kQrsOnset][shown_by][cycle], QrsPointTable[kQrsEnd][shown_by][cycle]);
    }
  }
}

}  // namespace ecg::atrial_waves
