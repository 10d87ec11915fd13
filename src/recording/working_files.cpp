#include "recording/working_files.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <string>

#include "base/message_sinks.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

constexpr int kMaxFragments = 50;

/// "uid.dta".
struct UidRecord {
  Table<Byte, 1, 6> unused;
  Packed<Double> RecordingDate;  ///< days since 30 December 1899
};
static_assert(sizeof(UidRecord) == 14);

/// "dve.dta".
struct DveRecord {
  Table<Byte, 1, 1407> unused_1;
  Byte LeadFlag;
  Table<Byte, 1, 9> unused_2;
};
static_assert(sizeof(DveRecord) == 1417);

/// "Fragments.dta": one piece of the recording.
using FragmentRecord = Table<Byte, 1, 16>;

/// Reads the first record of a working file.
template <class Record>
IoResult ReadWorkingFile(std::string_view name, Record& record) {
  RecordFile<Record> file;
  const IoResult opened = file.Open(WorkDirectory + std::string(name));
  return opened == IoResult::kOk ? file.Read(record) : opened;
}

IoResult TryToOpen(std::string_view name) { return BinaryFile().Open(WorkDirectory + std::string(name)); }

/// Notes that a file is missing which a recording has to have.
void RequiredFileFailed(std::string_view name, IoResult result) {
  ShowMessageStub(std::string(IoErrorText(result)) + "  " + WorkDirectory + std::string(name) + " ");
  FileOpenError = kRequiredFileFailed;
}

bool HasPacemaker() {
  return PacientInfo.kd[1] == kPacemakerDiagnosis || PacientInfo.kd[2] == kPacemakerDiagnosis || PacientInfo.APMFlag;
}

/// Whole years between two dates. A damaged date that gives no possible age raises a RangeError.
int YearsBetween(double first, double second) {
  constexpr double kHalfMillisecond = 0.5 / (24 * 60 * 60 * 1000);
  constexpr double kDaysInYear = 365.25;
  const double years = (std::fabs(second - first) + kHalfMillisecond) / kDaysInYear;
  if (!(years <= std::numeric_limits<std::int16_t>::max())) RaiseRangeError();  // not-a-number included
  return static_cast<int>(years);
}

void ReadBadLeadFlags() {
  if (ReadWorkingFile<Table<Byte, 1, kMaxLeads>>("xotv.dta", BadLeadFlags) != IoResult::kOk) BadLeadFlags.Fill(0);
}

void ReadDveLeadFlag() {
  DveRecord record;
  if (ReadWorkingFile("dve.dta", record) == IoResult::kOk) DveLeadFlag = record.LeadFlag;
}

void CountFragments() {
  RecordFile<FragmentRecord> file;
  if (file.Open(WorkDirectory + "Fragments.dta") != IoResult::kOk) return;
  const std::int64_t count = file.Count();
  FragmentCount = count > 1 ? std::min<std::int64_t>(count, kMaxFragments) : 0;
}

}  // namespace

IoResult LoadHolDta() { return ReadWorkingFile<HolHeaderRecord>("hol.dta", HolHeader); }

IoResult SaveHolDta() {
  RecordFile<HolHeaderRecord> file;
  IoResult result = file.Open(WorkDirectory + "hol.dta");  // written in place: a full disk doesn't cost the old header
  if (result == IoResult::kOk) result = file.Write(HolHeader);
  return result == IoResult::kOk ? file.Close() : result;
}

bool OpenRecordFiles() {
  ReadBadLeadFlags();

  UidRecord uid;
  if (const IoResult result = ReadWorkingFile("uid.dta", uid); result != IoResult::kOk) {
    RequiredFileFailed("uid.dta", result);
    return false;
  }
  PatientAge = YearsBetween(PacientInfo.BirthDate, uid.RecordingDate);
  PacemakerFlag = HasPacemaker();
  SetupAnalysisConstants();

  ReadDveLeadFlag();
  if (TryToOpen("Tven.dta") != IoResult::kOk) FileOpenError = kRestEcgMissing;
  PacingFileOpen = PacemakerFlag == 1 && TryToOpen("Peism.dta") == IoResult::kOk;

  const std::string_view trend_file = Recorder250Hz == 1 ? "Tmhn.dta" : "Tmh.dta";
  if (const IoResult result = TryToOpen(trend_file); result != IoResult::kOk) {
    RequiredFileFailed(trend_file, result);
  } else if (Recorder250Hz == 1) {
    CountFragments();
  }
  return true;
}

std::string_view IoErrorText(IoResult result) {
  switch (result) {
    case IoResult::kOk:
      return "";
    case IoResult::kNotFound:
      return "Не найден файл ";
    case IoResult::kNotAccessible:
      return "Файл не доступен ";
    case IoResult::kReadFailed:
      return "Ошибка чтения файла ";
    case IoResult::kWriteFailed:
      return "Ошибка записи на диск ";
  }
  return "";
}

}  // namespace ecg
