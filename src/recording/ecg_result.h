#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

/// Row of EcgResultRecord::Parameters that describes the whole record; rows 1..12 are the leads by lead number.
inline constexpr int kRecordRow = 0;

/// What the analysis of a short record measured and concluded. The stages that fill an entry say what it holds.
struct EcgResultRecord {
  /// Parameters[row][EcgParameter].
  Table<Single, kRecordRow, kMaxLeads, 1, 46> Parameters;
  /// LeadCodes[lead][EcgLeadCode].
  Table<SmallInt, 1, kMaxLeads, 1, 15> LeadCodes;
  /// RecordCodes[EcgRecordCode].
  Table<SmallInt, 1, 34> RecordCodes;
};

/// The ECG under analysis.
RECORDED(EcgResultRecord) EcgResult;
/// The ECG with which the conclusion rules compare: what EcgResult was when monitoring last started.
RECORDED(EcgResultRecord) PreviousEcgResult;

/// An EcgRecordCode and an EcgParameter of the record as a whole, and an EcgParameter of a lead.
inline SmallInt& ResultCode(int code) { return EcgResult.RecordCodes[code]; }
inline Single& ResultValue(int parameter) { return EcgResult.Parameters[kRecordRow][parameter]; }
inline float LeadResultValue(int lead, int parameter) { return EcgResult.Parameters[lead][parameter]; }

/// Heart rate of the record per minute; that of the latest interval once monitoring has started.
RECORDED(SmallInt) RecordHeartRate;

/// Returns EcgResult to the values that stand for "nothing found".
void ClearEcgResult();

// The names of the entries; behind them the label that conclusion texts and doctors know.

/// Amplitudes are positive numbers in units of ten signal units, durations are in seconds, rates are per minute.
struct EcgParameter {
  enum : int {
    kPositiveP = 1,        ///< "P+"
    kNegativeP = 2,        ///< "P-"
    kP = 3,                ///< "P"
    kQ = 4,                ///< "Q"
    kFirstR = 5,           ///< "R^"
    kSecondR = 6,          ///< R"
    kR = 7,                ///< "R", the larger one
    kFirstS = 8,           ///< "S^"
    kSecondS = 9,          ///< S"
    kS = 10,               ///< "S", the larger one
    kTAboveSt = 11,        ///< "ST-T"
    kSt = 12,              ///< "ST"
    kPositiveT = 13,       ///< "T+"
    kNegativeT = 14,       ///< "T-"
    kAge = 15,             ///< "Возр"
    kAxis = 16,            ///< "Эл.О.", electrical axis
    kPSharpness = 17,      ///< "Ос.P", degrees
    kTSharpness = 18,      ///< "Ос.T", degrees
    kStAngle = 19,         ///< "УгST"
    kStConvexity = 20,     ///< "ВыST"
    kTSymmetry = 21,       ///< "СимT"
    kRMinusSWidth = 22,    ///< "R-S"
    kRWidth = 23,          ///< "ВВО"
    kPDuration = 24,       ///< "P"
    kPq = 25,              ///< "PQ"
    kQDuration = 26,       ///< "Q"
    kSDuration = 27,       ///< "S"
    kQrs = 28,             ///< "QRS"
    kQt = 29,              ///< "QT"
    kSWidth = 30,          ///< "Ши_S"
    kHeartRate = 31,       ///< "ЧСС"
    kLowestRate = 32,      ///< "миЧСС"
    kHighestRate = 33,     ///< "маЧСС"
    kAgeInDays = 34,       ///< "Дней"
    kEpisodeRate = 35,     ///< "ЭпЧСС"
    kAtrialRate = 36,      ///< "ЧПС"
    kShortestPq = 37,      ///< "PQmin"
    kLongestPq = 38,       ///< "PQmax"
    kSokolowLyon = 39,     ///< "Сокол"
    kElevationNorm = 40,   ///< "НорЭл"
    kDepressionNorm = 41,  ///< "НорДе"
    kTBalance = 42,        ///< "T+-"
    kFibrillation = 43,    ///< "А_фиб", amplitude of the fibrillation waves
    kTremor = 44,          ///< "Трем"
    kRs = 45,              ///< "RS"
    kQtc = 46,             ///< "QTc"
  };
};

/// 0 = not decided.
struct EcgLeadCode {
  enum : int {
    kPShape = 1,        ///< "P"
    kWpw = 2,           ///< "WPW"
    kR = 3,             ///< "R"
    kS = 4,             ///< "S"
    kT = 5,             ///< "T"
    kRs = 6,            ///< "RS"
    kNotchedP = 7,      ///< "P"
    kComplex = 8,       ///< "Компл", form of the QRS
    kFibrillation = 9,  ///< "Мерц"
    kPSharpness = 10,   ///< "Ос.P"
    kTSharpness = 11,   ///< "Ос.T"
    kStForm = 12,       ///< "УгST"
    kStConvexity = 13,  ///< "ВыST "
    kSyndrome = 14,     ///< "Синдр"
    kTSymmetry = 15,    ///< "СимT"
  };
};

/// Most codes are 1 for "nothing to note" and grow with the finding.
struct EcgRecordCode {
  enum : int {
    kSex = 1,                      ///< " Пол"
    kAxis = 2,                     ///< "Э.ось"
    kBloodPressure = 3,            ///< "АДгип"
    kDiagnosis1 = 4,               ///< "Диагн"
    kDiagnosis2 = 5,               ///< "Диагн"
    kRhythm = 6,                   ///< "Ритм"
    kEscapeBeats = 7,              ///< "ВыскЭ"
    kEpisode = 8,                  ///< "Эпизо"
    kArrhythmia = 9,               ///< "Аритм"
    kElectricalPosition = 10,      ///< "Э.поз"
    kAlternation = 11,             ///< "Альт."
    kLowVoltage = 12,              ///< "Сниж."
    kMedication = 13,              ///< "Медик"
    kPqChange = 14,                ///< "ИзмPQ"
    kTransitionZone = 15,          ///< "ПерЗо"
    kConstitution = 16,            ///< "Конст"
    kSupraventricular = 17,        ///< "Над.Э", extrasystoles
    kSupraventricularOrigin = 18,  ///< "Н.п/т", several places of origin
    kSupraventricularTiming = 19,  ///< "Н.ран", how early they come
    kSupraventricularEscape = 20,  ///< "ВыскН"
    kVentricular = 21,             ///< "Жел.Э", extrasystoles
    kVentricularOrigin = 22,       ///< "Ж.п/т"
    kVentricularForms = 23,        ///< "Ж.п/м", several forms
    kVentricularTiming = 24,       ///< "Ж.ран"
    kVentricularEscape = 25,       ///< "ВыскЖ"
    kAberrant = 26,                ///< "Абер."
    kAberrantOrigin = 27,          ///< "А.п/т"
    kAberrantForms = 28,           ///< "А.п/м"
    kAberrantTiming = 29,          ///< "А.ран"
    kAberrantEscape = 30,          ///< "ВыскА"
    kTransientConduction = 31,     ///< "Прех "
    kRate = 32,                    ///< "Тахи "
    kMarkedVentricular = 33,       ///< "ВырЖЭ"
    kConductionRatio = 34,         ///< " N:1 "
  };
};

}  // namespace ecg
