#include "monitoring/detection/lead_wave_slots.h"

#include <algorithm>

namespace ecg {

bool HasWaitingWaveSlot() {
  return std::ranges::any_of(LeadWaveSlots, [](const LeadSlots& lead) { return lead.SlotCount > 0; });
}

}  // namespace ecg
