/*
 * Fills the shared patient description from one of two formats: a text file with sections and
 * keys, or a fixed block of 142 bytes. LoadPacientInfo picks the format and afterwards derives two
 * recorder flags, which the choice of the sampling constants depends on. Both readers write
 * straight into PacientInfo, and both turn the birth date into a day number through DateNumber,
 * which throws for an impossible day. The reader of the older format clears the description first;
 * the other one assigns it field by field.
 */
#include "recording/patient_info.h"

#include <chrono>
#include <string_view>

#include "base/diagnostic_log.h"
#include "base/errors.h"
#include "base/number_text.h"
#include "base/record_file.h"
#include "recording/ini_file.h"
#include "recording/lead_list.h"

namespace ecg {
namespace {

/// A date as the description keeps it. Raises an Error when there is no such day.
double DateNumber(int year, int month, int day) {
  using namespace std::chrono;
  // The ranges are checked before the conversion to calendar types, which can't hold every int.
  // The -1 that NumberAt returns for unreadable digits fails here too.
  if (year >= 1 && year <= 9999 && month >= 1 && month <= 12 && day >= 1 && day <= 31) {
    const year_month_day date(std::chrono::year(year), std::chrono::month(static_cast<unsigned>(month)),
                              std::chrono::day(static_cast<unsigned>(day)));
    // Days that only some months have, such as 30 February, pass the ranges above and are caught
    // by ok(). The result counts from 30 December 1899 as day 0, so 1 January 1900 gives 2.
    if (date.ok()) return (sys_days(date) - sys_days(1899y / December / 30)).count();
  }
  throw Error("No valid date of birth");
}

/// The number at a place of a text; -1 when there is something else.
int NumberAt(std::string_view text, std::size_t position, std::size_t length) {
  // substr throws for a start beyond the end, so a text that is too short has to be answered here.
  // It then ends in the same Error as a wrong digit.
  if (position >= text.size()) return -1;
  return ParseNumber<int>(text.substr(position, length)).value_or(-1);
}

/// A date written as day, month and year in two, two and four digits with any characters between them.
double ParseDate(std::string_view text) {
  // "05.03.1962" has its year at 6, its month at 3 and its day at 0, which gives DateNumber(1962,
  // 3, 5). The separators are skipped by position, so a day or month without its leading zero
  // shifts the rest.
  return DateNumber(NumberAt(text, 6, 4), NumberAt(text, 3, 2), NumberAt(text, 0, 2));
}

void ListDescribedLeads(const IniFile& file) {
  // The limb leads are taken as present without asking the file. The places behind them become 0
  // first, so that no lead of an earlier recording stays in the list.
  for (int position = 1; position <= kMaxLeads; ++position) LeadList[position] = position <= kLeadAvf ? position : 0;
  int position = kLeadAvf;
  for (int i = 1; i <= 6; ++i) {
    // Chest leads are packed without gaps: with only V2 and V5 present, the two places after aVF
    // get kLeadAvf + 2 and kLeadAvf + 5.
    if (file.Integer("Leads", std::string("V") + std::to_string(i), 0) == 1) LeadList[++position] = kLeadAvf + i;
  }
}

void ReadDescription(const IniFile& file) {
  PatientDescription& info = PacientInfo;

  constexpr std::string_view kPerson = "Police";
  String_ToByteArray(file.Text(kPerson, "Company"), info.Company);
  String_ToByteArray(file.Text(kPerson, "Seria"), info.Seria);
  String_ToByteArray(file.Text(kPerson, "Num"), info.Num);
  String_ToByteArray(file.Text(kPerson, "IdNum"), info.IdNum);
  String_ToByteArray(file.Text(kPerson, "Fam"), info.Fam);
  String_ToByteArray(file.Text(kPerson, "Name"), info.Name);
  String_ToByteArray(file.Text(kPerson, "PName"), info.PName);
  // An invalid date ends the whole load here, so the order of these lines decides which fields are
  // already filled by then.
  info.BirthDate = ParseDate(file.Text(kPerson, "BirthDate"));
  info.OnlyBirthYear = file.Boolean(kPerson, "OnlyBirthYear", true);
  info.Gender = file.Boolean(kPerson, "Gender", true);
  String_ToByteArray(file.Text(kPerson, "Address"), info.Address);
  String_ToByteArray(file.Text(kPerson, "WorkPlace"), info.WorkPlace);
  String_ToByteArray(file.Text(kPerson, "InsuranceContract"), info.InsuranceContract);

  constexpr std::string_view kRecording = "Common";
  String_ToByteArray(file.Text(kRecording, "CaseHistoryNum"), info.CaseHistoryNum);
  info.Kons = file.Integer(kRecording, "Kons", 0);
  info.ADS = file.Integer(kRecording, "ADS", 0);
  info.ADD = file.Integer(kRecording, "ADD", 0);
  info.APMFlag = file.Boolean(kRecording, "APMFlag", false);
  info.SincFlag = file.Boolean(kRecording, "SincFlag", false);
  for (int i = 1; i <= 5; ++i) info.kd[i] = file.Integer(kRecording, std::string("kd") + std::to_string(i), 0);
  for (int i = 1; i <= 5; ++i) info.medik[i] = file.Integer(kRecording, std::string("medik") + std::to_string(i), 0);
  String_ToByteArray(file.Text(kRecording, "Ucast"), info.Ucast);
  String_ToByteArray(file.Text(kRecording, "Wrac"), info.Wrac);
  String_ToByteArray(file.Text(kRecording, "Comment"), info.Comment);
  info.HeartPacemakerType = file.Integer(kRecording, "HeartPacemakerType", 0);
  VelmoFlag = file.Integer(kRecording, "Velmo", 0);
  info.StartMonitorFlag = file.Integer(kRecording, "StartMonitorFlag", 0);
  info.ECGAtRestFlag = file.Boolean(kRecording, "ECGAtRestFlag", false);
  info.RegNum = file.Integer(kRecording, "RegNum", 0);
  info.LeadsCount = file.Integer(kRecording, "LeadsCount", 3);
  info.VHFlag = file.Integer(kRecording, "VHFlag", 5);
  info.FilterType = file.Integer(kRecording, "FilterType", 0);
  info.FreqMult = file.Integer(kRecording, "FreqMult", 1);
  // Any multiplier other than 4 becomes 1; a 2 in the file, for example, is read as 1.
  if (info.FreqMult != 4) info.FreqMult = 1;
  info.RegistratorType = file.Integer(kRecording, "RegistratorType", 0);
  info.Registratorklass = file.Integer(kRecording, "Registratorklass", 0);

  // Other counts leave LeadList untouched here.
  if (info.LeadsCount >= 7 && info.LeadsCount <= 11) ListDescribedLeads(file);
}

/// "dan.dta": the description as older recorders write it.
struct OlderDescription {
  Table<Byte, 1, 2> unused_1;
  TextBuffer<20> surname;
  Packed<SmallInt> birth_year;  ///< two digits
  TextBuffer<1> sex;
  Packed<SmallInt> systolic_pressure;
  Packed<SmallInt> diastolic_pressure;
  TextBuffer<13> work_place;
  TextBuffer<25> address;
  TextBuffer<13> district;
  TextBuffer<13> doctor;
  Table<Packed<SmallInt>, 1, 2> diagnoses;
  TextBuffer<24> comment;
  Packed<SmallInt> pacemaker_type;
  Packed<SmallInt> unused_2;
  Packed<SmallInt> start_monitor;
  Packed<SmallInt> constitution;
  Packed<SmallInt> medication;
  Packed<SmallInt> no_ecg_at_rest;
  Packed<SmallInt> number;
};
// The block is read in one piece, so its layout must match the file byte for byte. The sum is 2
// unused bytes, 116 for seven texts (109 characters and one extra byte each) and 24 for twelve
// numbers. Packed is needed because birth_year, for one, starts at the odd offset 23.
static_assert(sizeof(OlderDescription) == 142);

void ReadOlderDescription(const std::string& path) {
  OlderDescription old;
  BinaryFile file;
  // Nothing in PacientInfo has changed yet when this throws.
  if (file.OpenForReading(path) != IoResult::kOk || file.Read(&old, sizeof old) != IoResult::kOk) {
    throw Error(path + " can't be read");
  }

  PatientDescription& info = PacientInfo;
  // The older format has no counterpart for many fields, such as Company or kd[3] to kd[5].
  // Without the reset they would keep the values of the recording loaded before.
  info = PatientDescription();
  CopyBuffer1251(info.Fam, old.surname);
  CopyBuffer1251(info.WorkPlace, old.work_place);
  CopyBuffer1251(info.Address, old.address);
  CopyBuffer1251(info.Ucast, old.district);
  CopyBuffer1251(info.Wrac, old.doctor);
  // Two digits up to 5 belong to the 2000s, the others to the 1900s: 5 gives 2005, 6 gives 1906.
  // Only the year is known, so 1 January stands in for the day and OnlyBirthYear is set.
  info.BirthDate = DateNumber(old.birth_year + (old.birth_year <= 5 ? 2000 : 1900), 1, 1);
  info.OnlyBirthYear = true;
  const std::string sex = BufferToString(old.sex);
  // Either case of the Cyrillic letter counts as male; any other content gives false.
  info.Gender = sex == "М" || sex == "м";
  info.ADS = old.systolic_pressure;
  info.ADD = old.diastolic_pressure;
  info.Kons = old.constitution;
  info.HeartPacemakerType = old.pacemaker_type;
  info.StartMonitorFlag = old.start_monitor;
  info.RegNum = old.number;
  info.kd[1] = old.diagnoses[1];
  info.kd[2] = old.diagnoses[2];
  // This format has no pacemaker flag, so it follows from either of the two diagnoses being code
  // 21.
  info.APMFlag = info.kd[1] == kPacemakerDiagnosis || info.kd[2] == kPacemakerDiagnosis;
  info.medik[1] = old.medication;
  // The stored number has the opposite sense: 0 means that there is an ECG at rest.
  info.ECGAtRestFlag = old.no_ecg_at_rest == 0;
  // The one comment field can hold the case history number instead, depending on this option. The
  // target that isn't chosen stays as the reset left it.
  if (IniFile("holter.ini").Boolean("options", "InputCaseHistory", false)) {
    CopyBuffer1251(info.CaseHistoryNum, old.comment);
  } else {
    CopyBuffer1251(info.Comment, old.comment);
  }
  // These aren't part of the older format; the values equal the defaults that ReadDescription uses
  // for them.
  info.LeadsCount = 3;
  info.VHFlag = 5;
  info.FreqMult = 1;
}

}  // namespace

void LoadPacientInfo(const std::string& directory) {
  const std::string path = directory + "Pacient.dta";
  // Only the existence of the newer file decides. If it is there but can't be read properly, its
  // error goes to the caller and "dan.dta" isn't tried.
  if (IsRegularFile(path)) {
    ReadDescription(IniFile(path));
  } else {
    WriteLog(path + " NOT FOUND");
    ReadOlderDescription(directory + "dan.dta");
  }
  // An Error above skips both lines, so the flags then still belong to the earlier recording.
  Recorder250Hz = PacientInfo.RegistratorType == 11 ? 1 : 0;
  RecorderClassFlag = PacientInfo.Registratorklass == 1 ? 1 : 0;
}

void CorrectLeadsCount() {
  // 12 is kept, while 0 and 13 both become 3.
  if (PacientInfo.LeadsCount < 1 || PacientInfo.LeadsCount > kMaxLeads) PacientInfo.LeadsCount = 3;
}

}  // namespace ecg
