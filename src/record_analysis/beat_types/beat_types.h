#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/cycle_tables.h"
#include "recording/record_signal.h"

namespace ecg {

// What kind of beat each cycle is. BuildCycles tells ordinary, premature and excluded cycles and those of another QRS
// form. InterpretRecord sorts the latter, joins ectopic cycles to episodes and grades the extrasystoles for EcgResult.

// ---- Further values of CycleType

// kMigrationCycle then also stands for the cycles of a supraventricular episode.
inline constexpr int kAberrantCycle = 5;  ///< from the atria, but conducted like a ventricular one
inline constexpr int kVentricularEpisodeCycle = 6;
// Another form that comes neither early nor late: the conduction in the ventricles has changed (see WideQrsKind) ...
inline constexpr int kRightBundleBranchCycle = 7;
inline constexpr int kLeftBundleBranchCycle = 8;
inline constexpr int kPreExcitationCycle = 9;
// ... or the form shows nothing like it.
inline constexpr int kShortPqCycle = 10;  ///< the PQ is too short for a conducted beat; graded as ventricular
inline constexpr int kUnclearFormCycle = 11;

/// Whether cycles of this CycleType count as ventricular extrasystoles.
inline bool IsVentricularType(int type) { return type == kOtherFormCycle || type == kShortPqCycle; }

// ---- Forms

/// 1 = a cycle of another form keeps to the QRS and T of the representative cycles after all. The other cycles have no
/// value.
RECORDED(Table<SmallInt, 1, kMaxPasses, 1, kMaxCycles>) RepresentativeMatch;
/// QRS duration of the cycle in seconds, 0 = not known.
inline float CycleQrsSeconds(int pass, int cycle) {
  return static_cast<float>(CycleQrsDuration[pass][cycle] * kSecondsPerSample);
}
/// Its mean over the ordinary cycles, 0 = there are none.
RECORDED(Single) OrdinaryQrsMean;

// ---- Episodes

/// Several cycles in a row that aren't ordinary beats. EcgRecordCode::kEpisode is the highest kind up to kVentricular.
struct EpisodeKind {
  enum : int {
    kTallerP = 1,           ///< another place in the atria
    kFlatP = 2,             ///< AV rhythm: P is flat or missing
    kSupraventricular = 3,  ///< P is negative, or the cycles are premature
    kFibrillation = 4,      ///< premature cycles with irregular intervals and atrial waves
    kAberrant = 5,          ///< with aberrant cycles
    kVentricular = 6,
    // Slow runs of the CycleType with the same number
    kRightBundleBranch = 7,
    kLeftBundleBranch = 8,
    kPreExcitation = 9,
  };
};
/// By EpisodeKind: 1 = the record has one.
RECORDED(Table<Byte, 1, 9>) EpisodeKindFlags;

// ---- Extrasystoles

/// How extrasystoles of one origin follow each other; the highest prevails. EcgRecordCode::kSupraventricular,
/// kVentricular and kAberrant have the same values, but 1 for none.
struct ExtrasystolePattern {
  enum : int {
    kNone = 0,
    kSingle = 2,
    kTrigeminy = 3,
    kBigeminy = 4,
    kPair = 5,
    kSeveral = 6,  ///< without a pattern
  };
};

/// Values of EcgRecordCode::kSupraventricularOrigin, kVentricularOrigin and kAberrantOrigin; 1 = nothing to note.
struct EctopyOrigin {
  enum : int {
    kSeveralPlaces = 2,  ///< the intervals before the extrasystoles vary
    kDoubtfulParasystole = 3,
    kParasystole = 4,  ///< they keep to a beat of their own
  };
};
/// Values of kSupraventricularTiming, kVentricularTiming and kAberrantTiming.
struct EctopyTiming {
  enum : int {
    kEarly = 2,
    kPOnT = 3,
    kInterpolated = 4,  ///< between two beats that keep their interval
  };
};
/// Values of kEscapeBeats, kSupraventricularEscape, kVentricularEscape and kAberrantEscape.
struct EscapeBeats {
  enum : int {
    kSingle = 2,
    kPair = 3,
    kAfterLongPause = 4,
  };
};

// The states below, and EctopyState for the ventricular cycles, tell whether the record has cycles of an origin (1 or
// 2) or not (0): that decides which steps run. The grading replaces them by the ExtrasystolePattern of the last pass.

/// Aberrant cycles; 2 = FindAberrantCycles marked some, or they are to be graded.
RECORDED(Byte) AberrancyState;
/// Premature supraventricular cycles.
RECORDED(Byte) SupraventricularState;
/// 1 = FindAberrantCycles took aberrant cycles back, since they resemble a ventricular one.
RECORDED(Byte) RevertState;

}  // namespace ecg
