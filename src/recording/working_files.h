#pragma once

#include <string>

#include "base/numbers.h"
#include "base/record_file.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// The small files that the recorder leaves in the working directory, beside the description of the patient. Each of
// them is open only while it is read or written.

/// "hol.dta": what the recorder says about the recording as a whole.
struct HolHeaderRecord {
  /// Hour of the day (0..23) at which the recording started.
  Byte StartHour;
  Byte unused_1;
  /// Number of leads of the recording.
  Byte HeaderLeadCount;
  /// 1 = a wide QRS without a visible stimulus may count as paced.
  Byte HiddenPacingFlag;
  /// Number of recorded blocks of 30 seconds; 0 during monitoring.
  Packed<Word> BlockCount;
  /// Absolute sample positions, in ascending order, at which beats are no true beats; the first value of 0 or below
  /// ends the list.
  Table<Packed<Integer>, 1, 200> HeaderMarks;
  /// A second list of the same form.
  Table<Packed<Integer>, 1, 200> SecondHeaderMarks;
  /// Lead number (1..12) of a recording of one lead.
  Byte SingleLead;
  Table<Byte, 1, 2> unused_2;
  /// 1 once monitoring has started on the recording.
  Byte ProcessedFlag;
};
static_assert(sizeof(HolHeaderRecord) == 1610);

RECORDED(HolHeaderRecord) HolHeader;

/// 1 = the lead at that position of the lead list is unusable; any other value means usable.
RECORDED(Table<Byte, 1, kMaxLeads>) BadLeadFlags;
/// 1 = the three recorded leads are the bipolar chest leads D, A and J.
RECORDED(Byte) DveLeadFlag;
/// The pieces of a recording that was interrupted, as the recorder lists them, and their number; 0 = the recording is
/// continuous.
inline constexpr int kMaxFragments = 50;
RECORDED(Table<Byte, 1, kMaxFragments, 1, 16>) FragmentTable;
RECORDED(SmallInt) FragmentCount;
/// Age of the patient at the recording date, in whole years.
RECORDED(SmallInt) PatientAge;
/// 1 = the patient has a pacemaker.
RECORDED(Byte) PacemakerFlag;
/// 1 = the recorder has left a list of pacing stimuli; 0 once monitoring has started.
RECORDED(Byte) PacingFileOpen;

// Values of FileOpenError; 0 = all files are there.
inline constexpr int kRequiredFileFailed = 1;
inline constexpr int kRestEcgMissing = 2;

RECORDED(SmallInt) FileOpenError;

/// What went wrong the last time that something did, in Russian and with a blank at the end.
RECORDED(std::string) IoErrorMessage;
/// The IoResult of opening, last of all, a list of pacing stimuli or the ECG at rest.
RECORDED(Word) PacingIoCode;

// Values of ExitCode; 0 = no failure.
inline constexpr int kPacingMeasurementsMissing = 5;
inline constexpr int kRestEcgUnreadable = 6;
inline constexpr int kRecordingTooShort = 9;

/// Why the ECG at rest could not be loaded, or the recording not be analysed. No answer reports it; above 0 it shortens
/// the start of the session.
RECORDED(Integer) ExitCode;

/// Reads HolHeader from "hol.dta".
[[nodiscard]] IoResult LoadHolDta();
/// Writes HolHeader back to "hol.dta".
[[nodiscard]] IoResult SaveHolDta();

/// Reads the other small files and derives from them, and from the description of the patient, all data above and the
/// constants of the analysis (SetupAnalysisConstants). Result: whether these constants were set. A recording without
/// them ("hol.dta" or "uid.dta" can't be read) can't be analysed; whatever else is missing leaves its data at 0.
[[nodiscard]] bool OpenRecordFiles();

/// Keeps the words for the failure of a file operation in IoErrorMessage, and returns that.
const std::string& IoErrorText(IoResult result);

}  // namespace ecg
