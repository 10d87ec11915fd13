/*
 * Keeps a running template of each kind of stimulus, lead by lead, in the shared PTemplates, fed
 * from CurrentComplex. CreatePTemplate copies a first stimulus; UpdatePTemplate then draws
 * distance, widths and phases towards each later one. For the phases, the update finds the shift
 * at which stimulus and template fit best, averages the phases that meet, and takes over or
 * shrinks those without a partner. The peak is then taken anew, and phases that are small against
 * it are dropped.
 */
#include "monitoring/pacing/template_upkeep.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "base/saturation.h"
#include "monitoring/complex_window.h"
#include "monitoring/pacing/pacing_state.h"
#include "monitoring/pacing/stimulus_phases.h"

namespace ecg::pacing {
namespace {

/// A new beat counts for a sixth.
int Blended(int mean, int value) { return RoundHalfEven((5 * mean + value) * (1.0 / 6)); }

/// What is kept of a phase that only one of the two, template or stimulus, shows.
int ThreeQuartersOf(int amplitude) { return RoundHalfEven(0.75F * static_cast<float>(amplitude)); }

/// 0 would say that there is no value.
int NotZero(int value) { return value == 0 ? 1 : value; }

/// A template in one lead, and the stimulus that it takes up.
class LeadTemplateUpdate {
 public:
  LeadTemplateUpdate(int lead, int stimulus)
      : seen_(CurrentComplex().PCandidateComponents[lead][stimulus]),
        seen_count_(std::max(PhaseCount(seen_), 1)),
        phases_(PTemplates.PTemplateAmplitudes[lead][stimulus]),
        count_(PTemplates.PTemplateComponentCount[lead][stimulus]),
        peak_(PTemplates.PTemplatePeak[lead][stimulus]) {}

  void Run() {
    if (count_ == 0) {  // a lead that didn't show the first stimulus never gets a count, nor a peak
      for (int phase = 1; phase <= seen_count_; ++phase) phases_[phase] = ThreeQuartersOf(seen_[phase]);
    } else if (count_ == 1 && seen_count_ == 1 && phases_[1] * seen_[1] >= 0) {
      phases_[1] = Blended(phases_[1], seen_[1]);
    } else {
      // If no two phases agree in sign, the shift stays 0 and opposites are blended: 60 and -60
      // give 40.
      BlendAligned(ComparePComponents(seen_, phases_).shift);
    }
    // Has to come before the dropping, which measures each phase against this peak. The largest
    // phase never counts as faded, so at least one phase remains.
    peak_ = count_ > 0 ? int{phases_[LargestPhase(phases_, count_)]} : 0;
    DropFadedPhases();
  }

 private:
  // Phase n of the stimulus belongs to phase n + shift of the template. A positive shift leaves
  // the first template phases without a partner, a negative one the first stimulus phases.
  void BlendAligned(int shift) {
    int phase = 1;
    int seen_phase = 1;
    for (; phase <= shift; ++phase) phases_[phase] = ThreeQuartersOf(phases_[phase]);
    for (; seen_phase <= -shift; ++seen_phase) {
      if (count_ >= kMaxPPhases || seen_[seen_phase] * phases_[1] >= 0) continue;  // phases have to alternate
      PutInFront(ThreeQuartersOf(seen_[seen_phase]));
      // The old first phase has moved up by one, so the index follows it to keep the pairs
      // together.
      ++phase;
    }

    for (; std::max(phase, seen_phase) <= kMaxPPhases; ++phase, ++seen_phase) {
      if (phase <= count_) {
        // Behind the last phase of the stimulus its value is 0, so the template phase shrinks to
        // five sixths: 60 becomes 50.
        phases_[phase] = Blended(phases_[phase], seen_[seen_phase]);
      } else if (seen_phase <= seen_count_) {
        phases_[phase] = ThreeQuartersOf(seen_[seen_phase]);
        ++count_;
      }
    }
    // Phases are left over here when leading stimulus phases were skipped above and the stimulus
    // index reached its limit first.
    for (; phase <= count_; ++phase) phases_[phase] = RoundHalfEven(phases_[phase] * 0.8);
  }

  void PutInFront(int amplitude) {
    ++count_;
    // Runs from the top down, so that no phase is overwritten before it has moved. The caller
    // makes sure that there is room for one more.
    for (int phase = count_; phase >= 2; --phase) phases_[phase] = phases_[phase - 1];
    phases_[1] = amplitude;
  }

  // Below a fifth of the peak, and also below 10 units or a tenth of the peak. With a peak of 100,
  // a phase of 9 has faded and one of 15 stays; with a peak of 200, 15 has faded.
  bool HasFaded(int phase) const {
    const int size = std::abs(phases_[phase]);
    const int peak = std::abs(peak_);
    return size < 0.2 * peak && (size < 10 || size < 0.1 * peak);
  }

  void DropFadedPhases() {
    int phase = 1;
    while (phase <= count_) {
      if (!HasFaded(phase)) {
        ++phase;
      } else if (phase == 2 && count_ == kMaxPPhases) {  // without the swing between them, the outer two are one
        // 60, -5, 50 becomes a single phase of 110.
        phases_ = {SmallInt(Saturated16(phases_[1] + phases_[3]))};
        count_ = 1;
      } else {
        // `phase` stays where it is, so the phase that moves down into its place is tested next.
        for (int later = phase; later < count_; ++later) phases_[later] = phases_[later + 1];
        phases_[count_] = 0;
        --count_;
      }
    }
  }

  const Phases& seen_;
  const int seen_count_;
  Phases& phases_;
  SmallInt& count_;
  SmallInt& peak_;
};

void UpdateWidth(int lead, int stimulus) {
  SmallInt& width = PTemplates.PTemplateWidths[lead][stimulus];
  const int seen = CurrentComplex().PCandidateWidth[lead][stimulus];
  // A width of 8 and a new one of 12 give 9. Without a new width the old one stays, but 0 becomes
  // 1.
  width = NotZero(seen > 0 ? RoundHalfEven((3 * width + seen) * 0.25) : int{width});
}

}  // namespace

void CreatePTemplate(int stimulus) {
  PTemplates.PTemplatePosition[stimulus] = CurrentComplex().PCandidateDistance[stimulus];
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const Phases& phases = CurrentComplex().PCandidateComponents[lead][stimulus];
    const int count = PhaseCount(phases);
    const int largest = LargestPhase(phases);
    PTemplates.PTemplateAmplitudes[lead][stimulus] = phases;
    PTemplates.PTemplateComponentCount[lead][stimulus] = count;
    PTemplates.PTemplatePeak[lead][stimulus] = phases[largest];
    // LargestPhase returns 1 even for an empty stimulus, so the count decides whether there is a
    // peak to point to.
    PTemplates.PTemplatePeakIndex[lead][stimulus] = count > 0 ? largest : 0;
  }
}

void UpdatePTemplate(int stimulus) {
  SmallInt& position = PTemplates.PTemplatePosition[stimulus];
  // BestReference takes distance 0 for an absent template, so the mean must not become 0.
  position = NotZero(Blended(position, CurrentComplex().PCandidateDistance[stimulus]));

  int ventricular_peaks = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    UpdateWidth(lead, stimulus);
    LeadTemplateUpdate(lead, stimulus).Run();
    // Read after Run, so that an update of the ventricular template counts with its new peak. An
    // atrial update sums the unchanged ones.
    ventricular_peaks += std::abs(PTemplates.PTemplatePeak[lead][kVentricularSpike]);
  }
  PTemplates.PTemplate2PeakSum = ventricular_peaks;
}

}  // namespace ecg::pacing
