#include "record_analysis/delineation/comparison/p_waves_on_t.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/delineation_signal.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/extra_p_waves.h"

namespace ecg {
namespace {

/// Apexes that lie closer than so many samples are those of the same wave.
constexpr int kSameWave = 35;
/// The least height of a wave in the T wave, in signal units, and of a P wave, in the unit of CycleParameters.
constexpr int kLeastHeight = 4;
constexpr double kLeastP = 0.3;

template <class Action>
void ForEachOrdinaryCycle(Action action) {
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      if (IsOrdinaryWithOnset(pass, cycle)) action(pass, cycle);
    }
  }
}

bool ShowsWave(int lead, int cycle) {
  return CycleTPoint[lead][cycle] > 0 && CycleTAmplitude[lead][cycle] >= kLeastHeight;
}

bool IsAtCommonPosition(int pass, int lead, int cycle) {
  const int common = TWavePPosition[pass][cycle];
  return common == 0 || std::abs(CycleTPoint[lead][cycle] - common) < kSameWave;
}

float LargerTPhase(int lead, int cycle) {
  const auto& parameters = CycleParameters[lead][cycle];
  return std::max<float>(parameters[EcgParameter::kPositiveT], parameters[EcgParameter::kNegativeT]);
}

/// Height in signal units of a phase of the lead's P waves: the one that is nearest to all others, 0 = none.
int TypicalPPhase(int pass, int lead, int phase) {
  std::vector<float> heights;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (!IsOrdinaryWithOnset(pass, cycle) || !IsAcceptedIn(lead, cycle)) continue;
    if (const float height = CycleParameters[lead][cycle][phase]; height > kLeastP) heights.push_back(height);
  }
  if (heights.empty()) return 0;
  const auto distance = [&](float height) {
    float sum = 0.0F;
    for (const float other : heights) sum += std::abs(height - other);
    return sum;
  };
  return RoundHalfEven(10.0F * std::ranges::min(heights, {}, distance));
}

/// The apex in the lead that has the most, highest and nearest waves of other leads around it.
void SetCommonPosition(int pass, int cycle) {
  int best_count = 0;
  float best_weight = 0.0F;
  TWavePPosition[pass][cycle] = 0;
  for (const int lead : LeadsOfPass(pass)) {
    if (!ShowsWave(lead, cycle)) continue;
    int count = 0;
    float weight = 0.0F;
    for (const int other : LeadsOfPass(pass)) {
      const int nearness = kSameWave - std::abs(CycleTPoint[lead][cycle] - CycleTPoint[other][cycle]);
      if (other == lead || !ShowsWave(other, cycle) || nearness <= 0) continue;
      ++count;
      weight += static_cast<float>(CycleTAmplitude[other][cycle] * nearness) / kSameWave;
    }
    // What a lead lacks in the one it must make up for in the other.
    const float share = count > best_count ? 0.75F : count == best_count ? 1.0F : 1.25F;
    if (count < best_count - 1 || weight <= share * best_weight) continue;
    best_count = count;
    best_weight = weight;
    TWavePPosition[pass][cycle] = CycleTPoint[lead][cycle];
  }
}

/// A blocked P wave lies midway between its neighbours. When the wave is too early for that and the apex of T, at
/// about the same level, lies in the right place, the two were mixed up.
void MoveApexToAtrialRhythm(int pass, int lead, int cycle) {
  const auto has_p = [lead](int c) { return CycleParameters[lead][c][EcgParameter::kP] > kLeastP; };
  const auto& landmarks = CycleLandmarkTable[lead];
  const int apex = CycleTPoint[lead][cycle];

  int back = 0;
  if (has_p(cycle)) {
    back = apex - landmarks[cycle][Landmark::kPApex];
  } else if (cycle >= 3 && ShowsWave(lead, cycle - 1)) {
    back = apex - CycleTPoint[lead][cycle - 1];
  }
  int forward = 0;
  if (cycle < Cikl[pass] && has_p(cycle + 1)) {
    forward = landmarks[cycle + 1][Landmark::kPApex] - apex;
  } else if (cycle < Cikl[pass] && ShowsWave(lead, cycle + 1)) {
    forward = CycleTPoint[lead][cycle + 1] - apex;
  }

  const int t_apex = landmarks[cycle][Landmark::kTApex];
  const int shift = t_apex - apex;
  if (back <= 0 || forward - 25 <= back || shift <= 0) return;
  const bool same_level = std::abs(DelineationSignal[lead][t_apex] - DelineationSignal[lead][apex]) < 15;
  if (same_level && forward - shift - 25 < back + shift) CycleTPoint[lead][cycle] = t_apex;
}

/// What the leads show of the wave in a cycle.
struct WaveOverLeads {
  int agreeing = 0;
  /// Of those the leads in which it recurs and is as high as their upright P waves.
  int like_p = 0;
  /// Leads with clear P waves that don't show it.
  int missing = 0;
  /// Earliest onset well behind the QRS, ExtendedLength = none.
  int onset = ExtendedLength;
  int apex_sum = 0;
  int greatest_height = 0;
  int highest_apex = 0;
};

class WavesOnT {
 public:
  void Run() {
    ForEachOrdinaryCycle(SetCommonPosition);
    for (int pass = 1; pass <= PassCount; ++pass) {
      for (const int lead : LeadsOfPass(pass)) StudyLead(pass, lead);
    }
    MeasurePlainQt();
    ForEachOrdinaryCycle([this](int pass, int cycle) { JudgeCycle(pass, cycle); });
  }

 private:
  struct LeadHabits {
    int upright_p = 0;
    int inverted_p = 0;
    /// The lead shows the wave again and again.
    bool recurs = false;
  };

  void StudyLead(int pass, int lead) {
    int count = 0;
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      if (!IsAcceptedIn(lead, cycle)) continue;
      if (!ShowsWave(lead, cycle) || !IsAtCommonPosition(pass, lead, cycle)) continue;
      ++count;
      MoveApexToAtrialRhythm(pass, lead, cycle);
    }
    leads_[lead] = {TypicalPPhase(pass, lead, EcgParameter::kPositiveP),
                    TypicalPPhase(pass, lead, EcgParameter::kNegativeP),
                    static_cast<float>(count) > RecordTenSecondUnits};
    if (leads_[lead].recurs) ++recurring_leads_;
  }

  void MeasurePlainQt() {
    int sum = 0;
    int count = 0;
    ForEachOrdinaryCycle([&](int pass, int cycle) {
      const int t_end = CyclePoint[Landmark::kTEnd][pass][cycle];
      int leads_with_wave = 0;
      for (const int lead : LeadsOfPass(pass)) {
        if (CycleTPoint[lead][cycle] <= 0) continue;
        if (leads_[lead].recurs) return;
        ++leads_with_wave;
      }
      if (t_end <= 0 || leads_with_wave > LeadLimit2) return;
      sum += t_end - CycleQrsOnset[pass][cycle];
      ++count;
    });
    if (static_cast<float>(count) > 2 * RecordTenSecondUnits) plain_qt_ = RoundedMean(sum, count);
  }

  void JudgeCycle(int pass, int cycle) const {
    const WaveOverLeads wave = CollectWave(pass, cycle);
    Integer& position = TWavePPosition[pass][cycle];
    if (!IsAtrial(wave)) {
      position = 0;
      return;
    }
    if (BeginsBehindT(pass, cycle, wave.onset) && CountLeadsStillOnT(pass, cycle, wave.onset) <= LeadLimit2) {
      EndTAt(pass, cycle, wave.onset);
    } else {
      position = RoundedMean(wave.apex_sum, wave.agreeing);
    }
    if (position > 0 && position < wave.highest_apex) position = wave.highest_apex;
  }

  /// A bend well within the tall T wave of V2 to V5 says nothing either way.
  static bool IsWithinTallT(int pass, int lead, int cycle) {
    return lead >= kLeadV2 && lead <= kLeadV5 && LeadCount >= 6 && LargerTPhase(lead, cycle) >= 15 &&
           CycleTEnd[pass][cycle] - CycleTPoint[lead][cycle] > 15;
  }

  WaveOverLeads CollectWave(int pass, int cycle) const {
    WaveOverLeads wave;
    for (const int lead : LeadsOfPass(pass)) {
      if (IsWithinTallT(pass, lead, cycle)) continue;
      const auto& [upright_p, inverted_p, recurs] = leads_[lead];
      const int apex = CycleTPoint[lead][cycle];
      const int height = CycleTAmplitude[lead][cycle];
      if (!IsAtCommonPosition(pass, lead, cycle) || height < kLeastHeight) {
        if (upright_p + inverted_p > 10) ++wave.missing;
        continue;
      }
      ++wave.agreeing;
      wave.apex_sum += apex;
      if (height > wave.greatest_height) {
        wave.greatest_height = height;
        wave.highest_apex = apex;
      }
      const int onset = CycleTSecondPoint[lead][cycle];
      if (onset > CyclePoint[Landmark::kJPoint][pass][cycle] && apex > CycleQrsOnset[pass][cycle] + 75) {
        wave.onset = std::min(wave.onset, onset);
      }
      const bool as_high_as_p = height > 0.4 * upright_p && height < 1.5 * upright_p;
      if (recurs && 2 * inverted_p <= upright_p && as_high_as_p) ++wave.like_p;
    }
    return wave;
  }

  bool IsAtrial(const WaveOverLeads& wave) const {
    if (wave.agreeing >= LeadLimit4) return true;
    if (wave.agreeing > LeadLimit2 && wave.like_p > wave.missing) return true;
    return recurring_leads_ > LeadLimit2 && wave.agreeing > wave.missing;
  }

  bool BeginsBehindT(int pass, int cycle, int wave_onset) const {
    if (wave_onset >= ExtendedLength) return false;
    const int delay = wave_onset - CycleQrsOnset[pass][cycle];
    if (plain_qt_ > 0) return delay >= plain_qt_ - 5;
    // Every T wave may have been measured with a P wave in it.
    return wave_onset >= CyclePoint[Landmark::kTEnd][pass][cycle] - 30 && delay > ExpectedQt - 5 &&
           delay >= TypicalQt - 30;
  }

  /// The end of the lead's waves behind the QRS when it lies beyond a sample, else 0.
  static int EndBeyond(int lead, int cycle, int sample) {
    for (const int landmark : {Landmark::kUEnd, Landmark::kTEnd}) {
      if (const int end = CycleLandmarkTable[lead][cycle][landmark]; end > sample) return end;
    }
    return 0;
  }

  /// Leads that haven't returned to the baseline at the wave's onset: from there the way to the next QRS is steeper
  /// than from their end of T.
  static int CountLeadsStillOnT(int pass, int cycle, int wave_onset) {
    const int next_onset = cycle < Cikl[pass] ? int{CycleQrsOnset[pass][cycle + 1]} : 0;
    int count = 0;
    for (const int lead : LeadsOfPass(pass)) {
      const int end = EndBeyond(lead, cycle, wave_onset);
      if (end == 0 || next_onset <= end) continue;
      const auto steepness_from = [&](int x) {
        return std::abs(SlopeOf(RecordSignal[lead][next_onset] - RecordSignal[lead][x], next_onset - x));
      };
      if (steepness_from(wave_onset) > steepness_from(end) + 0.2) ++count;
    }
    return count;
  }

  static void EndTAt(int pass, int cycle, int sample) {
    CycleTEnd[pass][cycle] = sample;
    for (const int lead : LeadsOfPass(pass)) {
      if (EndBeyond(lead, cycle, sample) == 0) continue;
      auto& landmarks = CycleLandmarkTable[lead][cycle];
      landmarks[Landmark::kTEnd] = sample;
      landmarks[Landmark::kUApex] = 0;
      landmarks[Landmark::kUEnd] = sample;
    }
  }

  Table<LeadHabits, 1, kMaxLeads> leads_{};
  int recurring_leads_ = 0;
  /// Mean QT of the cycles without such a wave, 0 = there are too few.
  int plain_qt_ = 0;
};

// ---- The cycle's own P wave

enum class POnset { kUnclear, kApartFromT, kOnT, kOnTWithStep };

POnset JudgePOnset(int lead, int cycle) {
  const auto& landmarks = CycleLandmarkTable[lead][cycle];
  const int t_end = CycleLandmarkTable[lead][cycle - 1][Landmark::kUEnd];
  const int onset = landmarks[Landmark::kPOnset];
  if (!IsAcceptedIn(lead, cycle) || t_end <= 0 || onset <= 0) return POnset::kUnclear;

  const bool has_end = landmarks[Landmark::kPEnd] > 0;
  const int end = landmarks[has_end ? Landmark::kPEnd : Landmark::kQrsOnset];
  const int step = std::abs(RecordSignal[lead][onset] - RecordSignal[lead][end]);
  const float height = CycleParameters[lead][cycle][EcgParameter::kP];
  if (LargerTPhase(lead, cycle - 1) <= 1.4 || (height < 0.5F && step < 5)) return POnset::kUnclear;

  const int length = end - onset;
  const bool follows_gap = t_end < onset - 20 || (t_end < onset - 10 && step < 5);
  const bool rises_late =
      length > 40 && landmarks[Landmark::kPApex] - onset > 20 && landmarks[Landmark::kFirstPApex] - onset > 20;
  const bool is_flat = length <= 0 || 10 * height / static_cast<float>(length) <= 0.2;
  if (follows_gap || rises_late || is_flat) return POnset::kApartFromT;
  return step > (has_end ? 3 : 6) ? POnset::kOnTWithStep : POnset::kOnT;
}

void MarkPOnT(int pass, int cycle) {
  if (cycle == 1) return;
  int apart = 0;
  int on_t = 0;
  int with_step = 0;
  for (const int lead : LeadsOfPass(pass)) {
    const POnset onset = JudgePOnset(lead, cycle);
    if (onset == POnset::kApartFromT) ++apart;
    if (onset == POnset::kOnT || onset == POnset::kOnTWithStep) ++on_t;
    if (onset == POnset::kOnTWithStep) ++with_step;
  }
  if (on_t > LeadLimit6 || (on_t > LeadLimit2 && 2 * apart <= on_t)) {
    CyclePOnT[pass][cycle] = 1;
    if (2 * with_step > on_t) CyclePOnTStep[pass][cycle] = 1;
  }
}

}  // namespace

void FindPWavesOnT() {
  WavesOnT().Run();
  ForEachOrdinaryCycle(MarkPOnT);
}

}  // namespace ecg
