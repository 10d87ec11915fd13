/*
 * Sorts the beat at BeatCursor by its class and raises the counters that fit it, each together
 * with the number of its latest beat. The rhythm in force is checked first for early beats, so
 * CurrentRhythm has to be up to date before the call. One beat can raise several counters, which
 * therefore don't add up to a number of beats.
 */
#include "record_passes/trends/ectopy_counters.h"

#include "monitoring/beat_classes.h"
#include "monitoring/data_blocks.h"
#include "record_passes/pass_position.h"

namespace ecg {
namespace {

/// Rhythms in which an early beat from the atria is nothing special.
constexpr CodeSet kRestlessAtria{kAtrialRhythm,    kDoubtfulAtrialRhythm,        kFibrillationRhythm,
                                 kMigrationRhythm, kSupraventricularTachycardia, kSinusTachycardia};

void Count(int counter, int beat) {
  ++EctopyCounters[counter];
  EctopyLastBeats[counter] = beat;
}

// The total comes first, then each pattern the beat has part in: a parasystolic beat with
// kParasystolePairMark raises three counters, the total, the pairs and the parasystole.
void CountVentricularBeat(int beat) {
  Count(kVentricularCounter, beat);
  if (HasMark(beat, kInterpolatedMark)) Count(kInterpolatedCounter, beat);
  if (HasMark(beat, kBigeminyMark)) Count(kVentricularBigeminyCounter, beat);
  if (HasMark(beat, kTrigeminyMark)) Count(kVentricularTrigeminyCounter, beat);
  if (HasMark(beat, {kPairMark, kParasystolePairMark})) Count(kVentricularPairCounter, beat);
  if (HasMark(beat, {kRunMark, kParoxysmMark})) Count(kVentricularRunCounter, beat);
  if (!HasClass(beat, kAberrantBeat) && HasSubtype(beat, kOnTWaveSubtype)) Count(kOnTWaveCounter, beat);
  if (HasClass(beat, kParasystolicBeat)) Count(kParasystoleCounter, beat);
}

void CountSupraventricularBeat(int beat) {
  Count(kSupraventricularCounter, beat);
  if (HasMark(beat, kBigeminyMark)) Count(kSupraventricularBigeminyCounter, beat);
  if (HasMark(beat, kTrigeminyMark)) Count(kSupraventricularTrigeminyCounter, beat);
  if (HasMark(beat, {kPairMark, kMixedPairMark, kParasystoleAtrialMark})) Count(kSupraventricularPairCounter, beat);
  if (HasMark(beat, {kRunMark, kParoxysmMark})) Count(kSupraventricularRunCounter, beat);
}

}  // namespace

void CountEctopyBins(int block) {
  const int beat = BeatCursor;
  switch (BeatClasses[beat]) {
    case kVentricularBeat:
    case kParasystolicBeat:
    case kAberrantBeat:
      // Leaves before BlockVCounts too, so the block and the recording agree on what an
      // extrasystole is.
      if (kWideRhythms.Has(CurrentRhythm)) break;
      ++BlockVCounts[block];
      CountVentricularBeat(beat);
      break;
    case kUncertainVentricularBeat:
      if (kWideRhythms.Has(CurrentRhythm)) break;
      // Kept out of EctopyCounters, so that the ventricular total rests on beats with a reliable
      // form.
      ++UncertainVCount;
      UncertainVLastBeat = beat;
      break;
    case kSupraventricularBeat:
      if (!kRestlessAtria.Has(CurrentRhythm)) CountSupraventricularBeat(beat);
      break;
    case kPauseBeat:
      // Unlike early beats, pauses and missed stimuli count in whatever rhythm is in force.
      Count(kPauseCounter, beat);
      break;
    case kMissedStimulusBeat:
      Count(kMissedStimulusCounter, beat);
      break;
    default:
      break;
  }
}

}  // namespace ecg
