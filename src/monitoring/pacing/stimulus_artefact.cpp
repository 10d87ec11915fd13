// The detection can take a stimulus for a QRS complex. Such a complex is over when the spike is, or nearly so; and it
// is narrow, comes too early, or comes just when the pacemaker was due without disturbing the rhythm.

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_terms.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

class StimulusArtefactTest {
 public:
  explicit StimulusArtefactTest(int complex)
      : complex_(ComplexWindow[complex]),
        next_(complex > kNewComplex ? &ComplexWindow[complex - 1] : nullptr),
        width_(complex_.QrsEnd - complex_.Onset),
        stimulus_(complex_.Onset - std::max<int>(complex_.PCandidateDistance[kVentricularSpike], 0)) {}

  bool Judge() const {
    const bool has_list = PacingFileOpen != 0;
    if (has_list && complex_.PCandidateDistance[kVentricularSpike] == 0) return false;
    if (HasMainForm() && width_ >= Dur50) return false;

    const LeadVotes votes = AskLeads();
    if (votes.qrs >= votes.spike || (has_list && votes.qrs > 0)) return false;
    if (IsTooBrief(votes) || votes.spike == LeadCount || OverlapsNextComplex()) return true;

    if (LacksLeads(complex_) || (next_ != nullptr && LacksLeads(*next_))) return false;
    if (IsStimulusWithinOrdinaryInterval()) return true;
    if (IsWideAndOnTime()) return false;
    return SamplesAfterDueStimulus() > -Dur100 && LeadsAreTooNarrow();
  }

 private:
  /// Leads that show nothing but the spike, and leads in which a QRS follows it.
  struct LeadVotes {
    int spike = 0;
    int qrs = 0;
  };

  static bool LacksLeads(const QrsComplex& complex) { return complex.DroppedLeadCount > LeadQuorumMin; }
  static bool IsSteady(int lead_code) { return lead_code == kUsableLead || lead_code >= kGoodLead; }
  static bool IsNarrowerThanForm(int width, int form_width) { return width < form_width - Dur25; }

  bool HasMainForm() const {
    return complex_.MatchStatus == kCurrentFormMatch || complex_.MatchStatus == kOtherMainFormMatch;
  }

  LeadVotes AskLeads() const {
    LeadVotes votes;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      if (complex_.LeadCodes[lead] == kMissingLead) ++votes.spike;
      if (!IsSteady(complex_.LeadCodes[lead])) continue;

      const auto& widths = PTemplates.PTemplateWidths[lead];
      const int spike_width = std::max<int>(widths[kAtrialSpike], widths[kVentricularSpike]);
      const int duration = complex_.WavePoints[lead][kQrsEndPoint] - stimulus_;
      const bool ends_with_spike = duration <= Dur60 && duration <= 2 * spike_width;
      if (ends_with_spike || SwingBehindSpike(lead, spike_width) < 30) {
        ++votes.spike;
      } else if (duration >= Dur50) {
        ++votes.qrs;
      }
    }
    return votes;
  }

  /// How far the waves behind the spike reach to both sides of the level at which it has died away.
  int SwingBehindSpike(int lead, int spike_width) const {
    const WindowLead signal(lead);
    const int spike_end = stimulus_ + std::max<int>(spike_width, Dur15);
    int highest = signal[stimulus_ + Dur35];
    int lowest = highest;
    for (int point = kQPoint; point <= kQrsEndPoint; ++point) {
      const int position = complex_.WavePoints[lead][point];
      if (!IsPosition(position) || position <= spike_end) continue;
      highest = std::max(highest, signal[position]);
      lowest = std::min(lowest, signal[position]);
    }
    return highest - lowest;
  }

  /// An early complex may be a little wider, and more so with the shape of the atrial stimulus.
  bool IsTooBrief(const LeadVotes& votes) const {
    const bool early = complex_.RR < ReferenceRR - Dur100;
    const bool like_atrial_stimulus = votes.spike > 1 && complex_.PTemplateChoice[kVentricularSpike] == kAtrialSpike;
    return width_ < Dur50 || (early && (width_ < Dur65 || (like_atrial_stimulus && width_ <= Dur70)));
  }

  bool OverlapsNextComplex() const { return next_ != nullptr && next_->Onset < complex_.QrsEnd; }

  /// From the time at which the pacemaker was to fire next to the onset.
  std::int64_t SamplesAfterDueStimulus() const {
    return std::int64_t{complex_.AbsoluteOnset} - LastStimulusPosition - PacedRR;
  }

  bool IsStimulusWithinOrdinaryInterval() const {
    if (next_ == nullptr) return false;
    const int width = complex_.Measures[kQrsMeasure];
    const int own_width = pacing::OwnQrsWidth();
    const bool narrow = IsNarrowerThanForm(width, own_width) || (own_width == 0 && width < Dur40);
    const bool splits_interval = std::abs(complex_.RR + next_->RR - ReferenceRR) < Dur100;
    return narrow && splits_interval && std::abs(SamplesAfterDueStimulus()) < Dur100;
  }

  bool IsWideAndOnTime() const {
    const auto on_time = [](const QrsComplex& complex) { return complex.RR > 0.8 * ReferenceRR; };
    return complex_.Measures[kQrsMeasure] > Dur70 && on_time(complex_) && (next_ == nullptr || on_time(*next_));
  }

  /// Two narrow leads tell, or one when another shows no complex at all. A single wide lead speaks for a heartbeat,
  /// unless it comes very early.
  bool LeadsAreTooNarrow() const {
    int narrow = 0;
    int missing = 0;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      const int code = complex_.LeadCodes[lead];
      if (code == kMissingLead) ++missing;
      if (!IsSteady(code) || code > kCleanLead || complex_.ComplexLargestDeflection[lead] >= 90) continue;

      const int width = complex_.SetB[lead][kQrsEndElement];
      const int own_width = FormTable[kMainForm].SetB[lead][kQrsEndElement];
      const bool wide = (own_width > 0 && width > own_width) || width > Dur65;
      if (width < Dur40 && (own_width == 0 || IsNarrowerThanForm(width, own_width))) {
        ++narrow;
      } else if (wide && complex_.RR > Dur450) {
        return false;
      }
    }
    return narrow > 1 || (narrow == 1 && missing > 0);
  }

  const QrsComplex& complex_;
  /// The complex after it; the newest has none.
  const QrsComplex* const next_;
  const int width_;
  /// Position of its stimulus; the onset, when none lies before that.
  const int stimulus_;
};

}  // namespace

bool IsStimulusArtefact(int complex) { return StimulusArtefactTest(complex).Judge(); }

}  // namespace ecg
