#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/qrs_descriptor.h"
#include "recording/lead_list.h"
#include "recording/start_references.h"

namespace ecg {

// What the driver works out about the beat under analysis (complex 2) for all rooms. Leads are positions in LeadList.

// The two intervals of the slopes below.
inline constexpr int kToNextBeat = 1;
inline constexpr int kFromPreviousBeat = 2;

/// [lead][interval]: slope of the baseline between the lead's own QRS onsets, in signal units per 5 ms; 0 = none.
RECORDED(Table<Single, 1, kMaxLeads, 1, 2>) LeadOnsetSlope;
/// The same between the common onsets, or the flattest slope between T and P.
RECORDED(Table<Single, 1, kMaxLeads, 1, 2>) CommonOnsetSlope;

/// A complex as it was measured, before the classification changed anything in it. A record of "Param.tmp".
struct ComplexRecord {
  /// [lead][wave point]: positions in the signal window of that time.
  Table<SmallInt, 1, kMaxLeads, 0, 15> WavePoints;
  QrsDescriptor Descriptor;
  Table<ShortInt, 1, kMaxLeads> LeadCodes;
  SmallInt TimingGrade;
  /// Only set when the record is written to the file.
  SmallInt CurrentForm;
};
static_assert(sizeof(ComplexRecord) == 1560);

/// The beat under analysis; in a pass over the stored beats the one that was read last.
RECORDED(ComplexRecord) ParamRecord;
/// Only in passes over the stored beats: an earlier beat that ParamRecord is compared with.
RECORDED(ComplexRecord) ReferenceParamRecord;

}  // namespace ecg
