#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/leads/limb_waves.h"
#include "monitoring/window_samples.h"

namespace ecg::atrial {
namespace {

/// The chest leads are measured against the mean of the three limb electrodes, so they all show a third of what
/// disturbs one of these.
struct ElectrodeArtefact {
  LimbPattern pattern;
  int chest_sign;
};

constexpr ElectrodeArtefact kElectrodeArtefacts[] = {
    // Right arm
    {{kLeadI, kLeadII, kLeadIII, 1}, 1},
    {{kLeadII, kLeadI, kLeadIII, 1}, 1},
    // Left arm
    {{kLeadI, kLeadIII, kLeadII, -1}, -1},
    {{kLeadIII, kLeadI, kLeadII, -1}, 1},
    // Left leg
    {{kLeadII, kLeadIII, kLeadI, 1}, -1},
    {{kLeadIII, kLeadII, kLeadI, 1}, -1},
};

/// When one of I, II and III is unusable, other leads have moved into their places.
bool HasAllLimbLeads() {
  return RecordedLeadCount == kMaxLeads && LeadCount >= kLeadIII && LeadList[1] == kLeadI && LeadList[2] == kLeadII &&
         LeadList[3] == kLeadIII;
}

/// The chest leads have electrodes of their own; the other limb leads are calculated from I and II. Limb leads that
/// were taken out have moved the chest leads forward.
bool IsChestLead(int lead) { return LeadList[lead] >= kLeadV1; }

/// The wave of the segment that reaches furthest in a direction; 0 = none.
int LargestWave(int lead, int direction) {
  int largest = 0;
  int largest_size = 0;
  for (int wave = 1; wave <= SegmentWaveCount[lead]; ++wave) {
    const int size = direction * LeadWaveLists[lead][wave].WaveAmplitude;
    if (size <= largest_size) continue;
    largest = wave;
    largest_size = size;
  }
  return largest;
}

bool ShowsInChestLeads(const LimbMatch& wave, int direction, int chest_sign) {
  const int expected = direction * RoundHalfEven(wave.LimbMeanAmplitude / 3.0);
  int leads = 0;
  for (int lead = kLeadIII + 1; lead <= LeadCount; ++lead) {
    if (!IsChestLead(lead)) continue;
    const int size = direction * chest_sign * std::abs(ThreePointAmplitude(lead, wave));
    if (size >= 0.5 * expected && size <= 1.8 * expected) ++leads;
  }
  return leads >= 5;
}

bool HasElectrodeArtefact() {
  for (const auto& [pattern, chest_sign] : kElectrodeArtefacts) {
    for (const int direction : {kUpwards, kDownwards}) {
      const int wave = LargestWave(pattern.source_lead, direction);
      const LimbMatch match =
          direction == kUpwards ? EstimatePositiveLimbWave(pattern, wave) : EstimateNegativeLimbWave(pattern, wave);
      if (match.LimbConfirmedAmplitude > 10 && ShowsInChestLeads(match, direction, chest_sign)) return true;
    }
  }
  return false;
}

}  // namespace

bool CheckLimbLeads() {
  if (!HasAllLimbLeads()) return true;

  int invalid_leads = 0;
  for (const int lead : {kLeadI, kLeadII, kLeadIII}) invalid_leads += LeadPValid[lead] == 0;
  // The chest leads alone won't do: a third of what moves a limb electrode reaches them, and looks like fibrillation.
  if (invalid_leads >= 2) return false;

  if (LeadPValid[kLeadI] == 0 || LeadPValid[kLeadII] == 0) {
    for (int lead = kLeadIII; lead <= LeadCount && !IsChestLead(lead); ++lead) LeadPValid[lead] = 0;
  }
  return !HasElectrodeArtefact();
}

}  // namespace ecg::atrial
