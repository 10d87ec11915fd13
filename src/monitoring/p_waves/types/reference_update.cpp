// The current P type follows the slow changes of the P wave with posture and heart rate, but not so far that it could
// no longer be told from its neighbour on the scale of the types (p_types.h).

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/p_waves/types/p_phases.h"
#include "monitoring/p_waves/types/p_types.h"
#include "monitoring/p_waves/types/type_learning.h"
#include "recording/beat_tables.h"

namespace ecg {
namespace atrial {
namespace {

// Directions on the scale of the types.
constexpr int kMoreUpright = 1;
constexpr int kMoreInverted = -1;

/// The fields of a type that describe one phase of its P wave.
struct PhaseFields {
  PerLead PReference::*height;
  Table<Single, 1, kMaxLeads> PReference::*mean;
  PerLead PReference::*extreme;
  PerLead PReference::*middle;
  /// Where a type moves when the phase grows.
  int direction;
};

constexpr PhaseFields kPositivePhase{&PReference::RefPositive, &PReference::RefPositiveMean,
                                     &PReference::RefPositiveExtreme, &PReference::RefPositiveMid, kMoreUpright};
constexpr PhaseFields kNegativePhase{&PReference::RefNegative, &PReference::RefNegativeMean,
                                     &PReference::RefNegativeExtreme, &PReference::RefNegativeMid, kMoreInverted};

/// One phase of the current type in one lead.
class TypePhase {
 public:
  TypePhase(const PhaseFields& fields, int lead) : fields_(fields), lead_(lead) {}

  void StartAt(int height) {
    Mean() = height;
    Height() = Extreme() = Middle() = height;
  }

  void Follow(int height) {
    if (ComesTooNearToAnotherType(height)) return;
    Mean() = (Mean() * 24 + static_cast<float>(height)) * 0.04F;
    Height() = RoundHalfEven(Mean());
  }

  void TrackExtreme() {
    const int outwards = fields_.direction * (CurrentPType == kSinusP ? kMoreUpright : kMoreInverted);
    if (outwards * (Height() - Extreme()) <= 0) return;
    Extreme() = Height();
    Middle() = RoundHalfEven(0.5 * (SavedHeight() + Extreme()));
  }

 private:
  SmallInt& Height(int type = CurrentPType) const { return (PReferenceTable[type].*fields_.height)[lead_]; }
  SmallInt& Middle(int type = CurrentPType) const { return (PReferenceTable[type].*fields_.middle)[lead_]; }
  SmallInt& Extreme() const { return (CurrentPReference().*fields_.extreme)[lead_]; }
  Single& Mean() const { return (CurrentPReference().*fields_.mean)[lead_]; }
  int SavedHeight() const { return (PReferenceCopy[CurrentPType].*fields_.height)[lead_]; }

  bool ComesTooNearToAnotherType(int height) const {
    const bool has_type_between = IsKnownPType(kOtherAtrialP);
    switch (CurrentPType) {
      case kSinusP:
        return ComesTooNear(height, has_type_between ? kOtherAtrialP : kLowAtrialP, kMoreInverted, 0.4);
      case kLowAtrialP:
        return ComesTooNear(height, has_type_between ? kOtherAtrialP : kSinusP, kMoreUpright, 0.4);
      default:
        return ComesTooNear(height, kSinusP, kMoreUpright, 0.6) ||
               ComesTooNear(height, kLowAtrialP, kMoreInverted, 0.5);
    }
  }

  /// The neighbour lies on `side` of the current type, and `kept_share` of their usual distance has to remain.
  bool ComesTooNear(int height, int neighbour, int side, double kept_share) const {
    const int towards = fields_.direction * side;
    if (!IsKnownPType(neighbour) || towards * (height - Height()) <= 0) return false;

    // The type in between stays as flat as it was saved.
    if (CurrentPType == kOtherAtrialP && towards > 0 && height > SavedHeight()) return true;
    const int distance = towards * (Height(neighbour) - Height());
    const int usual_distance = towards * (Middle(neighbour) - Middle());
    return distance < kept_share * usual_distance;
  }

  const PhaseFields& fields_;
  int lead_;
};

int MovedByAFifth(int value, int target) { return RoundHalfEven((4 * value + target) * 0.2); }

void FollowLead(PReference& type, int lead) {
  const PPhases wave = PhasesOfBeat(CurrentBeat, lead);
  const int duration = BeatLeadPDuration[CurrentBeat][lead];
  const bool notched = BeatLeadPNotched[CurrentBeat][lead] != 0;
  if (type.RefLeadValid[lead] == 0) {
    TypePhase(kPositivePhase, lead).StartAt(wave.positive);
    TypePhase(kNegativePhase, lead).StartAt(wave.negative);
    type.RefLeadPDuration[lead] = duration;
    if (notched) type.RefNotchVotes[lead] = kMaxNotchVotes;
    type.RefLeadValid[lead] = 1;
  } else {
    TypePhase(kPositivePhase, lead).Follow(wave.positive);
    TypePhase(kNegativePhase, lead).Follow(wave.negative);
    type.RefLeadPDuration[lead] = MovedByAFifth(type.RefLeadPDuration[lead], duration);
    VoteOnNotch(type, lead, notched);
  }
  type.RefSwing[lead] = PhasesOfType(type, lead).Swing();
}

/// A P wave of the usual size moves PQ by a fifth, a weaker one by less.
int BlendedPQ(const PReference& type, int pq) {
  const int usual_size = std::max(SwingSum(type), 4 * LeadCount);
  const float weight = std::min(static_cast<float>(static_cast<double>(AgreeingPAmplitudeSum) / usual_size), 1.0F);
  return RoundHalfEven((static_cast<float>(4 * type.RefPQ) + static_cast<float>(pq) * weight) / (4 + weight));
}

void FollowIntervals(PReference& type) {
  const int pq = BeatPQ[CurrentBeat];
  const int blended = type.RefPQ == 0 ? pq : BlendedPQ(type, pq);
  // Without a step of one more sample the rounding would keep it from ever arriving.
  type.RefPQ = std::clamp(pq, blended - 1, blended + 1);

  const int duration = BeatPDuration[CurrentBeat];
  type.RefPDuration = type.RefPDuration == 0 ? duration : MovedByAFifth(type.RefPDuration, duration);
}

}  // namespace
}  // namespace atrial

void UpdatePReference() {
  using namespace atrial;

  const bool is_of_type = BeatPMatch[CurrentBeat] == CurrentPType || PWaveTypes[CurrentBeat] == CurrentPType;
  if (!is_of_type || (PAlikeRecent[1] == 0 && PAlikeRecent[2] == 0)) return;

  PReference& type = CurrentPReference();
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const bool repeats = LeadPSimilar[1][lead] == 1 || LeadPSimilar[2][lead] == 1;
    if (BeatLeadPValid[CurrentBeat][lead] != 0 && repeats) FollowLead(type, lead);
    TypePhase(kPositivePhase, lead).TrackExtreme();
    TypePhase(kNegativePhase, lead).TrackExtreme();
  }
  SumUpPhases(type);
  // Before a QRS of another form, PQ ends at another place.
  if (BeatPQ[CurrentBeat] > 0 && CurrentComplex().MatchStatus == kCurrentFormMatch) FollowIntervals(type);
}

}  // namespace ecg
