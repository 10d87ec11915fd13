/*
 * Brings the recorder's small files into the shared state that the analysis reads. OpenRecordFiles
 * runs the sequence and needs PacientInfo filled beforehand: it gives up if hol.dta or uid.dta
 * fails, sets the constants, then takes what the other files offer. Most results pass through
 * Succeeded, which keeps the words for a failure, or through Require, which also shows them and
 * sets FileOpenError. HolHeader itself is moved only by LoadHolDta and SaveHolDta.
 */
#include "recording/working_files.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <limits>
#include <string>
#include <string_view>

#include "base/message_sinks.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

struct IoError {
  int code;
  const char* text;
};

/// The codes and their words are common to all programs that work with these files. IoResult names the codes that this
/// library itself can meet.
constexpr IoError kIoErrors[]{
    {1, "Не найден файл "},
    {2, "Не найден файл "},
    {3, "Путь не найден "},
    {4, "Слишком много открытых файлов "},
    {5, "Файл не доступен "},
    {6, "Ошибка файлового канала "},
    {12, "Ошибка доступа к файлу "},
    {15, "Номер дисковода недопустим "},
    {16, "Нельзя удалить текущий каталог "},
    {17, "Нельзя при переименовании указывать разные дисководы "},
    {100, "Ошибка чтения файла "},
    {101, "Ошибка записи на диск "},
    {102, "Файл не распределен "},
    {103, "Файл не открыт "},
    {104, "Файл не открыт для ввода "},
    {105, "Файл не открыт для вывода "},
    {106, "Ошибочный формат "},
    {150, "Диск защищен от записи "},
    {151, "Неизвестный модуль "},
    {152, "Дисковод не готов "},
    {154, "Ошибка в данных "},
    {156, "Ошибка дисковода "},
    {157, "Неизвестный тип носителя "},
    {158, "Сектор не найден "},
    {159, "Кончилась бумага "},
    {160, "Ошибка при записи на диск  "},
    {161, "Ошибка чтения с устройства "},
    {162, "Сбой аппаратуры "},
};

/// "uid.dta".
struct UidRecord {
  Table<Byte, 1, 6> unused;
  Packed<Double> RecordingDate;  ///< days since 30 December 1899
};
// 6 bytes and a double of 8, with no padding between them; otherwise the date would be read from
// the wrong place.
static_assert(sizeof(UidRecord) == 14);

/// "dve.dta".
struct DveRecord {
  Table<Byte, 1, 1407> unused_1;
  Byte LeadFlag;
  Table<Byte, 1, 9> unused_2;
};
// 1407 + 1 + 9 bytes, which puts LeadFlag at offset 1407.
static_assert(sizeof(DveRecord) == 1417);

/// Reads the first record of a working file.
template <class Record>
IoResult ReadWorkingFile(std::string_view name, Record& record) {
  RecordFile<Record> file;
  const IoResult opened = file.Open(WorkDirectory + std::string(name));
  return opened == IoResult::kOk ? file.Read(record) : opened;
}

IoResult TryToOpen(std::string_view name) { return BinaryFile().Open(WorkDirectory + std::string(name)); }

/// Takes note of the result of a file operation.
bool Succeeded(IoResult result) {
  // Success has no entry in kIoErrors, so the words of an earlier failure survive it.
  IoErrorText(result);
  return result == IoResult::kOk;
}

/// The same for a file that every recording has to have.
bool Require(std::string_view name, IoResult result) {
  if (Succeeded(result)) return true;
  ShowMessageStub(IoErrorMessage + "  " + WorkDirectory + std::string(name) + " ");
  FileOpenError = kRequiredFileFailed;
  return false;
}

bool HasPacemaker() {
  return PacientInfo.kd[1] == kPacemakerDiagnosis || PacientInfo.kd[2] == kPacemakerDiagnosis || PacientInfo.APMFlag;
}

/// Whole years between two dates. A damaged date that gives no possible age raises a RangeError.
int YearsBetween(double first, double second) {
  // Added before the cast cuts off the fraction, so that a rounding error just below a whole year
  // doesn't cost that year. 14610 days / 365.25 give 40.
  constexpr double kHalfMillisecond = 0.5 / (24 * 60 * 60 * 1000);
  constexpr double kDaysInYear = 365.25;
  const double years = (std::fabs(second - first) + kHalfMillisecond) / kDaysInYear;
  // Written as a negation because not-a-number fails every comparison; casting it, or a value too
  // large for int, would be undefined.
  if (!(years <= std::numeric_limits<int>::max())) RaiseRangeError();  // not-a-number included
  return static_cast<int>(years);
}

void ReadBadLeadFlags() {
  // 0 makes all leads usable and replaces flags left from before.
  if (!Succeeded(ReadWorkingFile<Table<Byte, 1, kMaxLeads>>("xotv.dta", BadLeadFlags))) BadLeadFlags.Fill(0);
}

void ReadDveLeadFlag() {
  DveRecord record;
  // The record is uninitialised until a read succeeds, hence the test first.
  if (Succeeded(ReadWorkingFile("dve.dta", record))) DveLeadFlag = record.LeadFlag;
}

void ReadFragments() {
  RecordFile<decltype(FragmentTable)::Element> file;
  if (!Succeeded(file.Open(WorkDirectory + "Fragments.dta"))) return;
  const auto count = std::min<std::int64_t>(file.Count(), kMaxFragments);
  // A single piece is a continuous recording: 1 gives 0, 2 gives 2, and 60 are cut to 50.
  FragmentCount = count > 1 ? count : 0;
  for (int i = 1; i <= FragmentCount; ++i) {
    if (!Require("Fragments.dta", file.Read(FragmentTable[i]))) return;
  }
}

}  // namespace

IoResult LoadHolDta() { return ReadWorkingFile<HolHeaderRecord>("hol.dta", HolHeader); }

IoResult SaveHolDta() {
  RecordFile<HolHeaderRecord> file;
  IoResult result = file.Open(WorkDirectory + "hol.dta");  // written in place: a full disk doesn't cost the old header
  if (result == IoResult::kOk) result = file.Write(HolHeader);
  // A failure that shows only on closing still reaches the caller.
  return result == IoResult::kOk ? file.Close() : result;
}

bool OpenRecordFiles() {
  if (!Require("hol.dta", TryToOpen("hol.dta"))) return false;
  ReadBadLeadFlags();

  UidRecord uid;
  if (!Require("uid.dta", ReadWorkingFile("uid.dta", uid))) return false;
  PatientAge = YearsBetween(PacientInfo.BirthDate, uid.RecordingDate);
  PacemakerFlag = HasPacemaker();
  // From here on the result is true; later failures show only in the data and error codes.
  SetupAnalysisConstants();

  ReadDveLeadFlag();
  // LoadRestEcg returns at once when it finds this value.
  if (!Succeeded(TryToOpen("Tven.dta"))) FileOpenError = kRestEcgMissing;
  if (PacemakerFlag == 1) {
    // Bypasses Succeeded: a missing list leaves IoErrorMessage alone and only clears
    // PacingFileOpen, without which LoadRestEcg skips the stimulus measurements.
    PacingIoCode = static_cast<int>(TryToOpen("Peism.dta"));
    PacingFileOpen = PacingIoCode == 0;
  }

  const std::string_view trend_file = Recorder250Hz == 1 ? "Tmhn.dta" : "Tmh.dta";
  if (Require(trend_file, TryToOpen(trend_file)) && Recorder250Hz == 1) ReadFragments();
  return true;
}

const std::string& IoErrorText(IoResult result) {
  const auto* const error = std::ranges::find(kIoErrors, static_cast<int>(result), &IoError::code);
  // A code without an entry keeps the previous words.
  if (error != std::end(kIoErrors)) IoErrorMessage = error->text;
  return IoErrorMessage;
}

}  // namespace ecg
