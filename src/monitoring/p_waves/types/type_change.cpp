// The atrial rhythm changes when three beats in a row show another P wave: one that has to be learnt, or a known one.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/types/p_types.h"
#include "monitoring/p_waves/types/type_learning.h"
#include "recording/processing_options.h"

namespace ecg::atrial {
namespace {

// ---- The three beats

/// The two beats before are no extrasystoles, and the P wave prevails over flutter waves.
bool BeatsBelongToRhythm() {
  return HasClass(PreviousBeat, kRhythmClassesOfAnyConduction) &&
         HasClass(SecondPreviousBeat, kRhythmClassesOfAnyConduction) &&
         BeatPAmplitudeSum[CurrentBeat] >= BeatAtrialWaveSum[CurrentBeat] * 1.5;
}

bool InAllThreeComplexes(const auto& holds) {
  return holds(CurrentComplex()) && holds(PreviousComplex()) && holds(SecondPreviousComplex());
}

bool BeatsCanTeach(const BeatFindings& findings) {
  const bool clear = EnoughLeadsShowP(findings) && InAllThreeComplexes(MostLeadsWereCompared) &&
                     findings.ClearPAmplitude * 1.5 > AgreeingPAmplitudeSum;
  const bool alike = PAlikeRecent[1] == 1 && PAlikeRecent[2] == 1;
  const bool all_have_p = PWaveTypes[PreviousBeat] < kNoPWave && PWaveTypes[SecondPreviousBeat] < kNoPWave;
  return clear && alike && all_have_p && LearnedPTypeCount < PReferences::kSize;
}

/// All three P waves are more upright, or more inverted, than the current type by more than `least`.
bool AllHaveRisen(double least) {
  return InAllThreeComplexes([&](const QrsComplex& complex) { return complex.ComplexPShift > least; });
}
bool AllHaveDropped(double least) {
  return InAllThreeComplexes([&](const QrsComplex& complex) { return -complex.ComplexPShift > least; });
}

void ChangeCurrentType(int type, int first_beat) {
  PTypeChangeCodes[first_beat] = 10 * CurrentPType + type;
  CurrentPType = type;
}

void GiveBeatsCurrentType() {
  for (int beat = SecondPreviousBeat; beat <= CurrentBeat; ++beat) {
    BeatPMatch[beat] = CurrentPType;
    PWaveTypes[beat] = CurrentPType;
    BeatPRecurrence[beat] = kLikeRecentP;
  }
}

/// In a recording that is processed as a whole, types change places only once.
void LockTypePlaces() {
  if (!IsMonitoring() && !PassesTakeParts()) PTypeSwitchLock = 1;
}

// ---- A start in an ectopic rhythm

/// By how much the P waves exceed the sinus type as it was at the start.
int GainOverSavedSinusP() {
  int gain = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPValid[lead] > 0) gain += LeadPAmplitude[lead] - PReferenceCopy[kSinusP].RefPositive[lead];
  }
  return gain;
}

/// The only type so far is a low upright one, and now a much higher P wave appears.
bool TrueSinusPAppears(const BeatPShape& shape) {
  const PReference& supposed = PReferenceTable[kSinusP];
  const bool only_type = CurrentPType == kSinusP && !IsKnownPType(kLowAtrialP) && !IsKnownPType(kOtherAtrialP);
  if (PTypeSwitchLock != 0 || !only_type || supposed.RefPositiveSum >= PWaveLimit60) return false;

  const TypeComparison& sums = shape.Against[kSinusP];
  const bool twice_as_high = sums.TypeShiftNegative * 3 < sums.TypeShiftPositive &&
                             sums.Shift() > supposed.RefPositiveSum &&
                             sums.Shift() > (supposed.RefPositiveSum + supposed.RefNegativeSum) * 0.7;
  const int gain = GainOverSavedSinusP();
  return twice_as_high && AllHaveRisen(PWaveLimit45) && gain > sums.TypeShiftPositive * 0.75 && gain > 5 * LeadCount;
}

/// What was taken for the sinus type becomes the other one, as it was before it followed the beats.
void DemoteSinusType() {
  PReferenceTable[kOtherAtrialP] = PReferenceCopy[kSinusP];
  PReferenceTable[kSinusP] = {};
  CurrentPType = kOtherAtrialP;
  PTypeChangeCodes[SecondPreviousBeat] = 10 * kOtherAtrialP + kSinusP;
  PendingCopyType = kOtherAtrialP;
  PendingCopyFlag = 1;
  LockTypePlaces();
}

// ---- A new type

bool FitsNoKnownType(const BeatPShape& shape) {
  const int match = BeatPMatch[CurrentBeat];
  if (match > 0 && IsKnownPType(match)) return false;
  if (BeatPMatch[PreviousBeat] == CurrentPType || BeatPMatch[SecondPreviousBeat] == CurrentPType) return false;
  const TypeComparison& sums = shape.Against[CurrentPType];
  return sums.TypeMatchSum < sums.TypeMismatchSum * 1.5 && sums.TypeMismatchSum > PWaveLimit45;
}

/// All three P waves have moved from one end of the scale towards the other.
bool HasLeftCurrentType(const BeatPShape& shape) {
  const TypeComparison& sums = shape.Against[CurrentPType];
  const int rise = sums.TypeShiftPositive;
  const int drop = sums.TypeShiftNegative;
  if (CurrentPType == kSinusP) {
    return rise * 3 < drop && drop > PWaveLimit45 && drop - rise > shape.PosSum &&
           AllHaveDropped(CurrentPReference().RefPositiveSum * 0.6);
  }
  return CurrentPType == kLowAtrialP && drop * 3 < rise && rise > PWaveLimit45 &&
         AllHaveRisen(CurrentPReference().RefNegativeSum * 0.6);
}

/// The type that the direction of the P wave suggests.
int TypeByDirection(const BeatPShape& shape) {
  if (shape.IsInverted(PWaveLimit36) && shape.NegativeLeadCount > LeadQuorum) return kLowAtrialP;

  int sinus_height = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) sinus_height += PReferenceTable[kSinusP].RefPositive[lead];
  return shape.IsUpright(PWaveLimit30) && shape.PosSum > sinus_height * 0.5 ? kSinusP : kOtherAtrialP;
}

/// The empty type that is to take the P wave; 0 = none. It may demote the sinus type to make room, or settle the beat's
/// match instead.
int MakeRoomForNewType(const BeatPShape& shape) {
  if (TrueSinusPAppears(shape)) {
    DemoteSinusType();
    return kSinusP;
  }
  if (!FitsNoKnownType(shape) || !HasLeftCurrentType(shape)) return 0;

  const int type = TypeByDirection(shape);
  if (!IsKnownPType(type)) return type;
  if (!IsKnownPType(kOtherAtrialP) && std::abs(shape.Against[type].Shift()) > PWaveLimit60) return kOtherAtrialP;
  if (type == kLowAtrialP) BeatPMatch[CurrentBeat] = kLowAtrialP;
  return 0;
}

/// A type that was learnt as the one in between, but lies beyond an outer type, belongs in the place of that.
int PlaceOnScale(int new_type, const BeatPShape& shape) {
  if (new_type != kOtherAtrialP) return new_type;
  if (IsKnownPType(kSinusP) && shape.Against[kSinusP].Shift() > 0) return kSinusP;
  if (IsKnownPType(kLowAtrialP) && shape.Against[kLowAtrialP].Shift() < 0) return kLowAtrialP;
  return new_type;
}

/// The sums, extremes and midpoints stay in their places.
void ExchangeTypes(PReference& a, PReference& b) {
  std::swap(a.RefPQ, b.RefPQ);
  std::swap(a.RefPDuration, b.RefPDuration);
  std::swap(a.RefLeadValid, b.RefLeadValid);
  std::swap(a.RefPositive, b.RefPositive);
  std::swap(a.RefNegative, b.RefNegative);
  std::swap(a.RefSwing, b.RefSwing);
  std::swap(a.RefPositiveMean, b.RefPositiveMean);
  std::swap(a.RefNegativeMean, b.RefNegativeMean);
  std::swap(a.RefLeadPDuration, b.RefLeadPDuration);
  std::swap(a.RefNotchVotes, b.RefNotchVotes);
}

/// Makes it the current type. False when it would have to change places for that, and may not.
bool AdoptNewType(int new_type, const BeatPShape& shape) {
  const int place = PlaceOnScale(new_type, shape);
  if (place != new_type) {
    if (PTypeSwitchLock > 0) return false;
    LockTypePlaces();
    ExchangeTypes(PReferenceTable[place], PReferenceTable[new_type]);
  }
  ChangeCurrentType(place, SecondPreviousBeat);
  if (PendingCopyFlag != 0) {
    PReferenceCopy[PendingCopyType] = PReferenceTable[PendingCopyType];
    PendingCopyFlag = 0;
  }
  GiveBeatsCurrentType();
  return true;
}

// ---- A known type

bool FollowsThreeBeatsWithoutP() {
  return CurrentBeat > 3 && PWaveTypes[CurrentBeat - 1] == kNoPWave && PWaveTypes[CurrentBeat - 2] == kNoPWave &&
         PWaveTypes[CurrentBeat - 3] == kNoPWave;
}

void ReturnToMatchedType() {
  const int match = BeatPMatch[CurrentBeat];
  if (match <= 0 || match == CurrentPType || !IsKnownPType(match)) return;
  if (BeatPMatch[PreviousBeat] != match || BeatPMatch[SecondPreviousBeat] != match) return;

  ChangeCurrentType(match, FollowsThreeBeatsWithoutP() ? int{CurrentBeat} : int{SecondPreviousBeat});
  LearnMissingLeads(CurrentPReference());
  GiveBeatsCurrentType();
}

}  // namespace

void FollowAtrialRhythm(const BeatFindings& findings, const BeatPShape& shape) {
  if (!BeatsBelongToRhythm()) return;

  const int new_type = BeatsCanTeach(findings) ? MakeRoomForNewType(shape) : 0;
  if (new_type != 0) {
    if (!LearnPType(PReferenceTable[new_type])) return;
    if (AdoptNewType(new_type, shape)) return;
  }
  ReturnToMatchedType();
}

}  // namespace ecg::atrial
