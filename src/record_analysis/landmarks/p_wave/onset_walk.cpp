// From the apex of the P wave down to its onset, and over the humps before it that may be phases of the same wave.

#include <cstdlib>
#include <optional>

#include "base/rounding.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/landmarks/p_wave/p_delineation.h"

namespace ecg::p_landmarks {
namespace {

/// A wave before the onset, by the vertices of the polyline.
struct EarlierWave {
  // Vertex numbers grow leftwards, so end < apex < onset here, while their samples run the other
  // way.
  int end;
  int apex;
  int onset;  ///< 0 = the signal isn't flat right before the wave
  int sign;
};

// Each public method takes one step along the polyline and returns the step to go on with. Every
// call has a new object, so what a later step needs must be in the PDelineation or the landmark
// record.
class OnsetWalk : public PStepBase {
 public:
  using PStepBase::PStepBase;

  PStep SeekOnset() {
    if (!Advance()) return PStep::kRejected;
    ChoosePOnsetVertex(vertex_, lead_, choice_);
    if (p_onset_ > 0) return LookBeyondOnset();
    if (VerticesLeft() == 0 && p_apex_ - Sample() > 40) return PStep::kRejected;

    // The signal turns back towards the apex before an onset was found. At the last vertex this
    // turn is the onset; otherwise it becomes an apex of its own, and the wave goes on before it.
    if (AngleTowardsApex() > 0) {
      if (VerticesLeft() == 0) {
        p_onset_ = Sample();
        return PStep::kComplete;
      }
      SetLandmarkAtApex(Landmark::kFirstPApex, vertex_);
      choice_.ForgetFallback();
      NoteFoot(p_first_apex_);
      return HasNextVertex() ? PStep::kSeekEarlierApex : PStep::kFinishWalk;
    }
    if (!HasNextVertex()) return PStep::kFinishWalk;

    const bool falls_from_shoulder =
        p_apex_ - Sample() > 9 && Steepness(-1) < 3 && AngleTowardsApex() < -13 && sign_ * Height() > 3;
    if (falls_from_shoulder && qrs_onset_ - p_apex_ > 14) MarkNotchedP();
    return PStep::kSeekOnset;
  }

  PStep SeekEarlierApex() {
    if (!Advance()) return PStep::kFinishWalk;
    ChoosePOnsetVertex(vertex_, lead_, choice_);
    // An upright P takes the onset at once. An inverted one needs more than 5 samples between it
    // and the turn: with the turn at 100, an onset at 96 is passed over and 94 is taken.
    if (p_onset_ > 0 && (sign_ > 0 || p_first_apex_ - p_onset_ > 5)) return PStep::kFinishWalk;

    if (AngleTowardsApex() > -3) {
      if (AngleTowardsApex() < 3 && choice_.fallback == 0) {
        choice_.fallback = Sample();
        choice_.fallback_change = std::abs(Angle() - Angle(-1));
      }
      // The walk goes on only while the next vertex is at most 15 samples before the last turn.
      const int last_turn = p_first_apex_ > 0 ? p_first_apex_ : p_apex_;
      return HasNextVertex() && last_turn - Sample(1) <= 15 ? PStep::kSeekEarlierApex : PStep::kFinishWalk;
    }
    // The signal has turned once more, so an onset passed over lies within the wave. It must be
    // cleared, as SeekEarlierOnset takes any value above 0 for a find.
    p_onset_ = 0;
    SetLandmarkAtApex(Landmark::kEarlierPApex, vertex_);
    if (HasNextVertex()) return PStep::kSeekEarlierOnset;
    SetOnset(D1);
    return DecideShapeWith(true);
  }

  PStep SeekEarlierOnset() {
    if (!Advance()) {
      SetOnset(Steepness(VerticesLeft()) < 5 ? VertexSample(VertexCount()) : int{D1});
      if (p_earlier_apex_ > p_onset_) return DecideShapeWith(true);
      p_earlier_apex_ = 0;
      return PStep::kFinishWalk;
    }
    ChoosePOnsetVertex(vertex_, lead_, choice_);
    // An onset less than 46 samples before the QRS is left open for the step that decides the
    // shape.
    if (p_onset_ > 0) return DecideShapeWith(qrs_onset_ - p_onset_ >= 46);
    if (AngleTowardsApex() > 0) {
      SetOnset(Sample());
      return DecideShapeWith(false);
    }
    if (HasNextVertex()) return PStep::kSeekEarlierOnset;
    SetOnset(D1);
    return DecideShapeWith(true);
  }

 private:
  void SetOnset(int position) {
    p_onset_ = position;
    choice_.fallback = 0;
  }

  PStep DecideShapeWith(bool onset_is_final) {
    search_.onset_is_final = onset_is_final;
    return PStep::kDecideShape;
  }

  void NoteFoot(int position) {
    search_.onset_angle_change = Angle() - Angle(-1);
    search_.onset_over_apex = Level(position) - Level(p_apex_);
  }

  /// A clearly larger wave before the onset is another phase of P when it is near, and else the true P wave.
  PStep LookBeyondOnset() {
    // Each round makes the earlier wave the P wave and looks for a still larger one before it.
    // Without a flat foot, SeekOnset has to walk down its limb first, and for that the onset must
    // be 0.
    while (true) {
      NoteFoot(p_onset_);
      const std::optional<EarlierWave> wave = WalkToEarlierWave();
      if (!wave || !MayBeP(*wave) || !Outweighs(*wave)) return PStep::kFinishWalk;
      if (p_apex_ - VertexSample(wave->apex) <= 30) return AddPhase(*wave);

      p_apex_ = VertexSample(wave->apex);
      SetLandmarkAtKink(Landmark::kPEnd, wave->end);
      sign_ = wave->sign;
      if (wave->onset == 0) {
        p_onset_ = 0;
        return PStep::kSeekOnset;
      }
      SetOnset(VertexSample(wave->onset));
    }
  }

  /// Stops at the apex of the wave.
  std::optional<EarlierWave> WalkToEarlierWave() {
    do {
      if (++vertex_ >= VertexCount()) return std::nullopt;
    } while (Steepness() < 10);
    const int end = vertex_;
    const int sign = Angle() >= 1 ? 1 : -1;
    // Level segments don't end the limb; only one against its direction does, and the apex is
    // where that one starts.
    do {
      if (!Advance()) return std::nullopt;
    } while (sign * Angle() >= 0);
    const int onset = VerticesLeft() > 0 && Steepness(1) < 6 ? vertex_ + 1 : 0;
    return EarlierWave{.end = end, .apex = vertex_, .onset = onset, .sign = sign};
  }

  bool MayBeP(const EarlierWave& wave) const {
    const auto stands_out = [this](int apex) { return apex > 0 && std::abs(Level(apex) - Level(p_onset_)) > 3; };
    // From V2 on a U wave follows T closely; it mustn't displace a P wave that can be seen.
    const bool is_u_wave = (stands_out(p_first_apex_) || stands_out(p_apex_)) && lead_ >= kLeadV2 && cycle_ > 1 &&
                           VertexSample(wave.apex) - CycleTEnd[pass_][cycle_ - 1] <= 30;
    return !is_u_wave && VertexSample(wave.end) - VertexSample(wave.apex) <= 35;
  }

  // Height over the mean level of both feet, so that a sloping baseline adds little to it.
  int HeightOverFeet(int onset, int apex, int end) const {
    return RoundHalfEven(Level(apex) - (Level(onset) + Level(end)) * 0.5);
  }

  bool Outweighs(const EarlierWave& wave) const {
    const int apex = VertexSample(wave.apex);
    const int onset = wave.onset > 0 ? VertexSample(wave.onset) : int{D1};
    const int height = wave.sign * HeightOverFeet(onset, apex, VertexSample(wave.end));
    const int p_height = std::abs(HeightOverFeet(p_onset_, p_apex_, p_end_ > 0 ? p_end_ : qrs_onset_));
    // With a P wave of 10, an earlier wave of 17 wins anywhere, but one of 15 only if its apex is
    // at most 60 samples before the QRS onset.
    return height > 1.6 * p_height || (height > 1.4 * p_height && qrs_onset_ - apex <= 60);
  }

  PStep AddPhase(const EarlierWave& wave) {
    if (wave.sign == sign_) {
      // A second hump; the supposed onset is the dip between the two.
      p_first_apex_ = Take(p_onset_);
      p_earlier_apex_ = VertexSample(wave.apex);
      if (wave.onset == 0) return PStep::kSeekEarlierOnset;
      SetOnset(VertexSample(wave.onset));
      return DecideShapeWith(true);
    }
    // A wave of opposite sign makes P biphasic, and its apex is the first one. If its foot isn't
    // flat, the next vertex counts as one more apex, and the onset is sought beyond that.
    p_first_apex_ = VertexSample(wave.apex);
    if (wave.onset > 0) {
      p_onset_ = VertexSample(wave.onset);
    } else if (VerticesLeft() > 0) {
      p_earlier_apex_ = Sample(1);
      p_onset_ = 0;
      return PStep::kSeekEarlierOnset;
    }
    return PStep::kFinishWalk;
  }
};

}  // namespace

PStep SeekOnset(PDelineation& search) { return OnsetWalk(search).SeekOnset(); }
PStep SeekEarlierApex(PDelineation& search) { return OnsetWalk(search).SeekEarlierApex(); }
PStep SeekEarlierOnset(PDelineation& search) { return OnsetWalk(search).SeekEarlierOnset(); }

}  // namespace ecg::p_landmarks
