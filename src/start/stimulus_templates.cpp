#include "start/stimulus_templates.h"

#include <cstdlib>

#include "base/value_sum.h"
#include "monitoring/pacing/pacing_state.h"
#include "monitoring/pacing/stimulus_phases.h"
#include "start/rest_cycles.h"

namespace ecg::start_pass {
namespace {

using pacing::LargestPhase;
using pacing::PhaseCount;
using pacing::Phases;

/// For tables in which 0 says that there is no value.
int NonZeroMean(const ValueSum& values) { return values.count > 0 && values.Mean() == 0 ? 1 : values.Mean(); }

template <class Phase>
void MoveLater(Table<Phase, 1, kMaxPPhases>& phases) {
  phases = {Phase{}, phases[1], phases[2]};
}
void MoveEarlier(Phases& phases) { phases = {phases[2], phases[3], SmallInt{}}; }

/// The template of the atrial or the ventricular stimulus in one lead.
class LeadTemplate {
 public:
  LeadTemplate(int position, int stimulus) : position_(position), lead_(LeadList[position]), stimulus_(stimulus) {}

  void Build() {
    const int source = ChooseSource();
    if (source == 0) return;
    const Phases& model = PhasesOf(source);
    for (int phase = 1; phase <= Count(); ++phase) means_[phase].Add(model[phase]);

    for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
      if (cycle == source || !HasStimulus(cycle, lead_, stimulus_)) continue;
      Phases& phases = PhasesOf(cycle);
      if (phases[1] * model[1] < 0) Align(phases);
      for (int phase = 1; phase <= kMaxPPhases; ++phase) {
        if (phases[phase] != 0) means_[phase].Add(phases[phase]);
      }
    }
    for (int phase = 1; phase <= kMaxPPhases; ++phase) {
      PTemplates.PTemplateAmplitudes[position_][stimulus_][phase] = means_[phase].Mean();
    }
  }

 private:
  Phases& PhasesOf(int cycle) const { return CyclePacingValues[cycle][lead_][stimulus_]; }
  SmallInt& Count() const { return PTemplates.PTemplateComponentCount[position_][stimulus_]; }
  SmallInt& Peak() const { return PTemplates.PTemplatePeak[position_][stimulus_]; }
  SmallInt& PeakIndex() const { return PTemplates.PTemplatePeakIndex[position_][stimulus_]; }

  /// Takes count and peak from the stimulus with the most phases, the largest one of these. Result: its cycle, 0 = no
  /// stimulus has a phase.
  int ChooseSource() {
    int source = 0;
    for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
      if (!HasStimulus(cycle, lead_, stimulus_)) continue;
      const Phases& phases = PhasesOf(cycle);
      const int count = PhaseCount(phases);
      const int largest = LargestPhase(phases);
      if (count > Count() || (count == Count() && std::abs(phases[largest]) > std::abs(Peak()))) {
        Count() = count;
        Peak() = phases[largest];
        PeakIndex() = largest;
        source = cycle;
      }
    }
    return source;
  }

  /// A stimulus that begins in the other direction than the source has missed a phase, or caught one more.
  void Align(Phases& phases) {
    const int count = PhaseCount(phases);
    if (count == kMaxPPhases) {  // the smaller of its outer phases is given up
      if (std::abs(phases[1]) >= std::abs(phases[3])) {
        MoveLater(phases);
      } else {
        MoveEarlier(phases);
      }
    } else if (count < Count() || (count == 2 && PeakIndex() != 1)) {
      MoveLater(phases);
    } else if (count == 2) {  // the template begins with its peak, and this stimulus shows a phase before it
      MoveLater(means_);
      Count() = kMaxPPhases;
    }
  }

  const int position_;
  const int lead_;
  const int stimulus_;
  Table<ValueSum, 1, kMaxPPhases> means_;
};

/// The mean width in each lead, and the mean distance to the QRS over all leads.
void SetWidthsAndPosition(int stimulus) {
  ValueSum distance;
  for (int position = 1; position <= LeadCount; ++position) {
    const int lead = LeadList[position];
    ValueSum width;
    for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
      if (!HasStimulus(cycle, lead, stimulus)) continue;
      distance.Add(CyclePacingOffsets[cycle][lead][stimulus]);
      width.Add(CyclePacingSpikeData[cycle][lead][stimulus]);
    }
    PTemplates.PTemplateWidths[position][stimulus] = NonZeroMean(width);
  }
  // A ventricular stimulus may well lie at the QRS onset itself.
  PTemplates.PTemplatePosition[stimulus] = stimulus == kVentricularStimulus ? NonZeroMean(distance) : distance.Mean();
}

int MeanDelayBetweenStimuli() {
  ValueSum delay;
  for (const int lead : ListedLeads(1, LeadCount)) {
    for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
      if (CyclePacingKind[cycle][lead] != kBothStimuli) continue;
      const auto& distances = CyclePacingOffsets[cycle][lead];
      delay.Add(distances[kAtrialStimulus] - distances[kVentricularStimulus]);
    }
  }
  return delay.Mean();
}

}  // namespace

void BuildStimulusTemplates() {
  for (const int stimulus : {kAtrialStimulus, kVentricularStimulus}) {
    for (int position = 1; position <= LeadCount; ++position) LeadTemplate(position, stimulus).Build();
    SetWidthsAndPosition(stimulus);
  }
  PTemplates.PTemplatePosition[kDelayBetweenStimuli] = MeanDelayBetweenStimuli();
}

}  // namespace ecg::start_pass
