#pragma once

#include "record_analysis/cycle_tables.h"

namespace ecg {

// How the searches for QRS complexes move along LeadWorkSignal. A walk goes on by the number of samples that a Step
// function returns and ends at 0. It steps over notches, since noise must not cut a complex in two.

/// A larger fall within five samples (20 ms) is an artefact, not the beginning of a complex.
inline constexpr int kArtefactFall = 650;

/// How far the signal rises from one sample to another, in signal units; `to` may lie before `from`.
inline int Rise(int from, int to) { return LeadWorkSignal[to] - LeadWorkSignal[from]; }
/// How far it falls.
inline int Fall(int from, int to) { return -Rise(from, to); }
/// An amplitude as the tables hold it. Only next to a missing sample it can be larger.
inline int LimitedAmplitude(int amplitude) { return amplitude < 32'767 ? amplitude : 32'767; }

/// How sharply the signal bends at a sample: positive in a trough, negative on a peak.
inline int Bend(int position) { return Rise(position, position - 5) + Rise(position, position + 5); }

/// Down into a trough.
int StepDown(int position);
/// The same over a larger notch.
int StepDownOverNotch(int position);
/// Up from a trough.
int StepUp(int position);
/// Up from the trough of a complex to its end: not much higher than its onset.
int StepToEnd(int position, int onset);

/// Whether the signal falls on behind a wave of 10 to 15 samples.
bool FallsBehindWave(int position);

/// Whether a complex is only a spike: its fall takes less than four samples, and it stands on a step of the baseline or
/// between two steep falls.
bool IsSpike(int peak, int trough, int swing, bool on_baseline_step);

/// Moves a roughly known peak and the trough behind it to the extremes between them: the last one of equally high
/// peaks, then the first one of equally deep troughs.
void SettleOnExtremes(int& peak, int& trough);

/// Of two samples equally near to a level: the one further out on the flank of the wave, or the one nearer to its top.
enum class OnTie { kOuter, kInner };

/// The samples between which the waves of a complex are measured.
struct QrsExtent {
  int onset, highest, lowest, end;
};

/// Width of the R or S wave of a complex at 0.4 of its amplitude, taken between the samples of its flanks that come
/// nearest to that level; 0 when there is no such wave. The amplitude counts from the level of the onset.
int MeasureRWidth(const QrsExtent& qrs, int amplitude, OnTie on_tie);
int MeasureSWidth(const QrsExtent& qrs, int amplitude);

/// The flanks of the larger wave of a complex, R or S.
struct WaveFlanks {
  float slope_before, slope_behind;  ///< signal units per sample
  int bend_before, bend_behind;      ///< at the feet of the flanks

  float Steepest() const { return slope_before > slope_behind ? slope_before : slope_behind; }
  int SharpestBend() const;
};
struct WaveHeights {
  int r, s, swing;
};
WaveFlanks MeasureFlanks(int onset, int peak, int trough, int end, const WaveHeights& heights);

}  // namespace ecg
