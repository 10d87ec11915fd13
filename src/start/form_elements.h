#pragma once

#include "start/rest_cycles.h"

namespace ecg::start_pass {

// What the two ways of seeding a form have in common. Each step fills one lead (`position`) of the form CurrentForm.

/// The waves of a lead, or of one of its cycles, in signal units and samples.
struct WaveSizes {
  /// From a row of EcgResult or of CycleParameters.
  explicit WaveSizes(const auto& parameters)
      : q(ToSignalUnits(parameters[EcgParameter::kQ])),
        r(ToSignalUnits(parameters[EcgParameter::kR])),
        s(ToSignalUnits(parameters[EcgParameter::kS])),
        q_duration(ToSamples(parameters[EcgParameter::kQDuration])),
        r_width(ToSamples(parameters[EcgParameter::kRWidth])),
        s_width(ToSamples(parameters[EcgParameter::kSWidth])),
        split((parameters[EcgParameter::kFirstR] > 0 && parameters[EcgParameter::kSecondR] > 0) ||
              (parameters[EcgParameter::kFirstS] > 0 && parameters[EcgParameter::kSecondS] > 0)),
        first_r(ToSignalUnits(parameters[EcgParameter::kFirstR])),
        first_s(ToSignalUnits(parameters[EcgParameter::kFirstS])),
        second_r(ToSignalUnits(parameters[EcgParameter::kSecondR])),
        second_s(ToSignalUnits(parameters[EcgParameter::kSecondS])),
        positive_t(ToSignalUnits(parameters[EcgParameter::kPositiveT])),
        negative_t(ToSignalUnits(parameters[EcgParameter::kNegativeT])) {}

  int q, r, s;
  int q_duration, r_width, s_width;
  /// There are two R waves or two S waves; `r` and `s` are then the larger ones.
  bool split;
  int first_r, first_s, second_r, second_s;
  /// Height and depth.
  int positive_t, negative_t;
};

/// Signed amplitudes; a T of one phase has no second.
struct TPhases {
  int first = 0;
  int second = 0;
};
/// The phases in the order of time. `polarity` is that of CycleTPolarity; where it is 0, `upright` chooses the only
/// one.
TPhases PhasesOfT(const WaveSizes& waves, int polarity, bool upright);

/// What the cycles with a downstroke show in a lead.
struct Downstrokes {
  int count = 0;
  /// Their rounded mean CycleTPolarity.
  int t_polarity = 0;
};
/// Takes the fall from the R peak in the cycles with that mark for the largest swing of the QRS, and decides by it
/// whether the lead can be used.
Downstrokes SeedSwing(int position, const CycleMarks& marks, int mark);

/// Sets the R and S waves in their order, and counts them in the histograms.
void SeedRAndS(int position, const WaveSizes& waves);

/// Counts Q, top and bottom of the QRS and the T phases, as the form has them now, in its histograms.
void CountMeansInHistograms(int position);

/// Gives the current P type the lead's P wave.
void SeedPWave(int position);

}  // namespace ecg::start_pass
