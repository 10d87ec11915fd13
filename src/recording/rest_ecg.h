#pragma once

#include <string_view>

#include "base/numbers.h"
#include "base/record_file.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// The ECG at rest: the first 10 seconds of a recording, the reference of everything that monitoring finds later. It
// passes through the working file "Tven.dta", where other programs look for it.

/// Samples of each lead of the ECG at rest, at 250 a second.
inline constexpr int kRestEcgLength = 2500;

/// The ECG at rest by lead number, in tenths of a millimetre.
using RestEcgBlock = Table<SmallInt, 1, kMaxLeads, 1, kRestEcgLength>;

/// Pacing stimuli of the ECG at rest, as the recorder measured them, and their leads: the recorder measures three.
inline constexpr int kMaxRestStimuli = 20;
inline constexpr int kStimulusLeads = 3;

/// Sample position of each stimulus, in ascending order; 0 = no stimulus.
RECORDED(Table<Integer, 1, kMaxRestStimuli>) RestStimulusPositions;
/// Amplitudes of its (up to) three phases, by position in the lead list; 0 = no phase.
RECORDED(Table<SmallInt, 1, kMaxRestStimuli, 1, kStimulusLeads, 1, 3>) RestStimulusValues;
/// Its width, by position in the lead list.
RECORDED(Table<SmallInt, 1, kMaxRestStimuli, 1, kStimulusLeads>) RestStimulusLeadValues;

/// Pacing stimuli that a recorder lists for the monitored signal. The host delivers no such list: it stays empty.
struct StimulusListTable {
  SmallInt Count;
  /// Window positions in the order of time.
  Table<Integer, 1, 200> Position;
  /// Shape[entry][lead][phase]: signed amplitudes.
  Table<SmallInt, 1, 200, 1, kStimulusLeads, 1, 3> Shape;
  Table<SmallInt, 1, 200, 1, kStimulusLeads> Width;
};
RECORDED(StimulusListTable) StimulusLists;

/// Empties StimulusLists.
void ClearRestEcgTable();

/// The ECG at rest of a recording of `lead_count` leads (1..12) from its initial signal (see raw_signal.h). What lies
/// behind 10 seconds is left out. In a shorter signal every lead stays at its last sample, since a jump to 0 would look
/// like a heartbeat; a lead without samples is 0.
RestEcgBlock RestEcgFromSignal(std::string_view data, int lead_count);

/// Writes the ECG at rest of a recording of `lead_count` leads to "Tven.dta": those that
/// StoredLeadsOf counts.
[[nodiscard]] IoResult SaveRestEcg(const RestEcgBlock& block, int lead_count);

/// Makes the ECG at rest in "Tven.dta" the record under analysis (RecordSignal), with all limb leads when there are 6
/// leads or more, and reads the stimulus measurements of a patient with a pacemaker. A file that is missing or too
/// short sets AbortFlag and ExitCode.
void LoadRestEcg();

}  // namespace ecg
