#pragma once

#include <string>

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "base/text_1251.h"

namespace ecg {

/// Diagnosis code (PacientInfo.kd) of a patient with a pacemaker.
inline constexpr int kPacemakerDiagnosis = 21;

/// The modes of a pacemaker, by PacientInfo.HeartPacemakerType.
inline constexpr int kLastPacemakerMode = 10;
inline constexpr Table<const char*, 0, kLastPacemakerMode> PacemakerModeNames{"???", "V00", "A00", "D00", "AAI", "VVI",
                                                                              "VVT", "VAT", "VDD", "DVI", "DDD"};

/// Who the patient is and how the recorder was set. The fields have the names that they have in "Pacient.dta". All of
/// the file is kept, also what the analysis has no use for.
struct PatientDescription {
  // The person and the insurance; the analysis reads date of birth and sex.
  TextBuffer<50> Company;
  TextBuffer<8> Seria;
  TextBuffer<8> Num;
  TextBuffer<20> IdNum;
  TextBuffer<20> Fam;    ///< surname
  TextBuffer<12> Name;   ///< first name
  TextBuffer<12> PName;  ///< patronymic
  Double BirthDate;      ///< days since 30 December 1899
  bool OnlyBirthYear;
  bool Gender;  ///< true = male
  TextBuffer<100> Address;
  TextBuffer<50> WorkPlace;
  TextBuffer<40> InsuranceContract;
  TextBuffer<20> CaseHistoryNum;

  // The patient's state
  Byte Kons;     ///< constitution
  Word ADS;      ///< systolic blood pressure
  Word ADD;      ///< diastolic blood pressure
  bool APMFlag;  ///< there is a pacemaker
  bool SincFlag;
  Table<Word, 1, 5> kd;     ///< diagnoses
  Table<Word, 1, 5> medik;  ///< medication
  TextBuffer<50> Ucast;
  TextBuffer<50> Wrac;
  TextBuffer<100> Comment;
  Byte HeartPacemakerType;  ///< mode of the pacemaker, 0..10

  // The recording
  Byte StartMonitorFlag;
  bool ECGAtRestFlag;  ///< the ECG at rest is stored
  Word RegNum;
  Byte LeadsCount;  ///< leads of a frame of the signal; see CorrectLeadsCount
  Byte VHFlag;      ///< amplitude class; with 3 some limits are wider
  Byte FilterType;
  Byte FreqMult;  ///< 1 or 4
  Integer RegistratorType;
  Integer Registratorklass;
};

RECORDED(PatientDescription) PacientInfo;

/// 1 when the recorder is known to take 250 samples a second; else the constants are those of 200 Hz.
RECORDED(SmallInt) Recorder250Hz;
/// 1 for recorders whose first of 2 or 3 leads is I instead of V2.
RECORDED(SmallInt) RecorderClassFlag;
/// 1 when P waves are matched with the preset template.
RECORDED(SmallInt) VelmoFlag;

/// Reads the description of a recording from its directory (a path that ends in "/") into all of the above:
/// "Pacient.dta", or where that is missing the older "dan.dta". For 7 to 11 leads it also lists in LeadList which
/// chest leads there are.
///
/// Raises an Error when there is no description, when it has no valid date of birth or when a number doesn't fit its
/// field; the fields before that one have been read then.
void LoadPacientInfo(const std::string& directory);

/// Takes a recording whose description has a number of leads that can't be right (0 or more than 12) for one of 3.
void CorrectLeadsCount();

}  // namespace ecg
