#include "start/repolarization_elements.h"

#include <cstdint>
#include <cstdlib>

#include "monitoring/forms/form_table.h"

namespace ecg::start_pass {
namespace {

/// Index of the last sample of the averaged beat before a point of WaveOffsets.
int IndexOf(int point) { return WaveOffsets[point] - WaveOffsets[kPStart]; }

void SeedStSegment(const AveragedBeat& beat, int position) {
  const int j_level = beat.At(position, IndexOf(kQrsDuration));
  const int st_level = beat.At(position, IndexOf(kQrsDuration) + StPointOffset);
  const int level = j_level - beat.At(position, IndexOf(kQrsStart));
  const int slope = RoundedMean(10 * (st_level - j_level), StPointOffset);

  FormRecord& form = FormTable[CurrentForm];
  form.SetA[position][kQrsEndElement] = level;
  form.SetC[position][kQrsEndElement] = slope;
  AddToFormHistograms(CurrentForm, position, kQrsEndElement, level, form.SetB[position][kQrsEndElement], slope);
}

struct UWave {
  /// Above the level at the end of T; 0 = there is none.
  int height = 0;
  /// Samples from the end of T to its own end.
  int duration = 0;
};

/// Where the curve bends upwards most behind the peak; `last` when it never does.
int EndOfUWave(const AveragedBeat& beat, int position, int peak, int last) {
  int end = last;
  int sharpest = 0;
  for (int i = peak + Dur20; i <= last - Dur20; ++i) {
    const int bend = beat.At(position, i + Dur20) + beat.At(position, i - Dur20) - 2 * beat.At(position, i);
    if (bend > sharpest) {
      sharpest = bend;
      end = i;
    }
  }
  return end;
}

UWave FindUWave(const AveragedBeat& beat, int position) {
  const int t_end = IndexOf(kTEnd);
  if (beat.cycle_counts[position] == 0 || beat.length - t_end < 20) return {};

  const int last = std::min(t_end + Dur250, beat.length);
  int height = 0;
  int peak = 0;
  for (int i = t_end + Dur20; i <= last - Dur20; ++i) {
    const int rise = beat.At(position, i) - beat.At(position, t_end);
    if (rise > height) {
      height = rise;
      peak = i;
    }
  }

  // A wave of more than half the size of T is something else, such as the next P.
  const LeadElements& amplitudes = FormTable[CurrentForm].SetA[position];
  const int t_size = std::max(std::abs(amplitudes[kFirstTElement]), std::abs(amplitudes[kSecondTElement]));
  if (height < 2 || 2 * height > t_size) return {};
  return {.height = height, .duration = EndOfUWave(beat, position, peak, last) - t_end};
}

}  // namespace

void SeedRepolarizationElements(const AveragedBeat& beat) {
  FormRecord& form = FormTable[CurrentForm];
  int height_sum = 0;
  std::int64_t weighted_duration = 0;
  for (int position = 1; position <= LeadCount; ++position) {
    SeedStSegment(beat, position);

    const UWave wave = FindUWave(beat, position);
    if (wave.height == 0) continue;
    form.SetA[position][kUElement] = wave.height;
    form.SetC[position][kUElement] = wave.duration;
    AddToFormHistograms(CurrentForm, position, kUElement, wave.height, 0, wave.duration);
    height_sum += wave.height;
    weighted_duration += wave.height * wave.duration;
  }
  form.Measures[kUMeasure] = RoundedMean(weighted_duration, height_sum);
}

}  // namespace ecg::start_pass
