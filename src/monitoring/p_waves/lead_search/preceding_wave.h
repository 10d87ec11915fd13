#pragma once

#include <optional>

#include "monitoring/p_waves/lead_search/searched_lead.h"

namespace ecg::atrial::lead_search {

/// A maximum (polarity 1) or minimum (-1). Its bounds are only the nearest places where the signal has left the level
/// of the peak.
struct FoundWave {
  int polarity;
  int onset;
  int peak;
  int end;

  bool operator==(const FoundWave&) const = default;
};

struct WaveScan {
  /// Where the scan begins, and the latest position for the end of the wave.
  int ScanPosition;
  int ScanLimit;
  /// By how many signal units a peak has to stand out.
  int ExtremumMargin;
};

/// Scans backwards for the next wave, at most to just behind the previous QRS. The last entry of the lead's list is
/// taken for the wave that follows it.
std::optional<FoundWave> FindPrecedingWave(const SearchedLead& searched, const WaveScan& scan);

}  // namespace ecg::atrial::lead_search
