#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// The rhythm of the record. AnalyzeRhythm decides it by the intervals, the P waves and the atrial waves; the searches
// for flutter, blocks and pacemaker migration add their findings. InterpretRecord clears the findings first and sorts
// the beats by them.
//
// In the order of time: the screens of rhythm_screens.h; AnalyzeRhythm, whose phases rhythm_phases.h lists; and, once
// the beats are sorted, MeasureFinalHeartRate.

/// What there is to say about the rhythm. EcgRecordCode::kRhythm is the finding that prevails. Behind the names the
/// label that conclusion texts and doctors know.
struct RhythmFinding {
  enum : int {
    kNone = 0,                   ///< "Нет", never set
    kArrhythmia = 1,             ///< "Аритмия", irregular intervals
    kDoubtfulMigration = 2,      ///< "Мигр.?"
    kDoubtfulFlutter = 3,        ///< "Трепет ?"
    kMigration = 4,              ///< "Мигр.водит.", wandering atrial pacemaker
    kTransientAvBlock = 5,       ///< "Прех.AV-бл."
    kCompleteAvBlock = 6,        ///< "Полн.AV-бл."
    kSinoatrialBlock = 7,        ///< "Синоаур.бл."
    kMobitz2 = 8,                ///< "AV.Мобитц-2"
    kFibrillation = 9,           ///< "Мерц.аритм.", of the atria
    kMobitz1 = 10,               ///< "AV.Мобитц-1"
    kSinoatrialWenckebach = 11,  ///< "SA-бл.Венке"
    kRegularFlutter = 12,        ///< "Треп. прав."
    kIrregularFlutter = 13,      ///< "Треп.не пр."
    kAtrialTachycardia = 14,     ///< "Предс.тахи."
    kBlockedExtrasystole = 15,   ///< "Бл_предс_Э.", of the atria
  };
};
/// By RhythmFinding: 0 = absent, 1 = present. kCompleteAvBlock may also be 2; kSinoatrialWenckebach is the number of
/// its periods.
RECORDED(Table<Byte, 0, 15>) RhythmFindings;

/// 1 when the intervals of the ordinary cycles vary; more sensitive than IrregularRRFlag.
RECORDED(Byte) ArrhythmiaScore;
/// Mean interval between the waves of the atria, conducted or not, in samples; 0 = not known.
RECORDED(Integer) MeanAtrialInterval;
/// Longest interval that counts for the heart rate, in samples; 0 = none.
RECORDED(SmallInt) LongestRR;

/// Decides RhythmFindings and from them EcgRecordCode::kRhythm, after the P waves, the PQ and the migration have been
/// analysed. On the way it corrects which cycles are premature, the mean intervals, the heart rate and IrregularRRFlag,
/// and fills the PQ, the P duration and the rates of EcgResult.
void AnalyzeRhythm();

/// Measures RecordMeanRR, LongestRR and the heart rates anew when the cycles have their final types; the extreme rates
/// are 0 when the intervals don't differ. Their spread decides between no finding and an arrhythmia, and at a fast rate
/// waves halfway between the P waves raise the suspicion of flutter.
void MeasureFinalHeartRate();

}  // namespace ecg
