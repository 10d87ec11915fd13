#include "record_analysis/qrs/common_qrs_bounds.h"

#include <cmath>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/qrs/isoline.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

using LeadOrder = Table<Byte, 1, kMaxLeads>;

/// The edges that the leads show on one side of a QRS complex, as distances outwards: later is farther out for the end
/// of the complex, earlier for its onset.
class LeadEdges {
 public:
  void Add(int outwards) {
    ++count_;
    if (outwards >= outermost_) {
      second_ = outermost_;
      outermost_ = outwards;
    } else if (outwards > second_) {
      second_ = outwards;
    }
  }
  bool Empty() const { return count_ == 0; }
  /// The outermost edge, unless it stands alone among several leads.
  int Common() const {
    const bool confirmed = count_ < 4 || outermost_ - second_ <= 5;
    return confirmed ? outermost_ : second_;
  }

 private:
  int count_ = 0;
  int outermost_ = -kMaxRecordSamples;
  int second_ = -kMaxRecordSamples;
};

int Onset(int lead, int cycle) { return QrsPointTable[kQrsOnset][lead][cycle]; }
int RPeak(int lead, int cycle) { return QrsPointTable[kRPeak][lead][cycle]; }
int End(int lead, int cycle) { return QrsPointTable[kQrsEnd][lead][cycle]; }

bool IsUsable(int lead, int cycle) { return RPeak(lead, cycle) > 0 && CycleLeadStatus[lead][cycle] < kLeadFarTooLarge; }

/// IsUsable, but a record of one lead has nothing better to offer.
bool IsUsableOrOnly(int lead, int cycle) { return IsUsable(lead, cycle) || (LeadCount == 1 && RPeak(lead, cycle) > 0); }

bool LiesBehindPreviousQrs(int onset, int distance, int pass, int cycle) {
  return cycle == 1 || onset > CommonQrsEnd[pass][cycle - 1] + distance;
}

/// The onset in the first of the leading leads that shows a credible one, 0 = none does.
int ReferenceOnset(const LeadOrder& order, int leading_leads, int pass, int cycle) {
  for (int i = 1; i <= leading_leads; ++i) {
    const int lead = order[i];
    const int onset = Onset(lead, cycle);
    if (IsUsable(lead, cycle) && onset > 0 && onset > RPeak(lead, cycle) - 30 &&
        LiesBehindPreviousQrs(onset, 20, pass, cycle)) {
      return onset;
    }
  }
  return 0;
}

/// The onset in the first lead that shows one at all, 0 = none does.
int AnyOnset(const LeadOrder& order, int pass, int cycle) {
  for (int i = 1; i <= LeadCount; ++i) {
    const int onset = Onset(order[i], cycle);
    if (IsUsableOrOnly(order[i], cycle) && onset > 0 && LiesBehindPreviousQrs(onset, 0, pass, cycle)) return onset;
  }
  return 0;
}

/// The end in the first of the leading leads that shows a credible one, 0 = none does.
int ReferenceEnd(const LeadOrder& order, int cycle) {
  for (int i = 1; i <= LeadLimit6; ++i) {
    const int lead = order[i];
    const int end = End(lead, cycle);
    if (IsUsable(lead, cycle) && end > 0 && end < RPeak(lead, cycle) + 50) return end;
  }
  return 0;
}

/// How far the signal at the onset lies above or below the isoline; 0 when the lead has none.
float DistanceFromIsoline(int lead, int cycle) {
  if (!HasIsoline(lead, cycle)) return 0.0F;
  const int onset = Onset(lead, cycle);
  const int point = IsolinePoint[lead][cycle];
  const float isoline = RecordSignal[lead][point] + IsolineSlope[lead][cycle] * static_cast<float>(onset - point);
  return std::abs(RecordSignal[lead][onset] - isoline);
}

}  // namespace

void SetCommonQrsBounds(int pass, int cycle) {
  const LeadOrder& order = PassLeadOrder[pass];

  // LeadLimit6 is half of the leads. Of four leads that would be two, too few to rely on for the onset.
  const int leading_leads = LeadCount == 4 ? 3 : LeadLimit6;
  const int reference_onset = ReferenceOnset(order, leading_leads, pass, cycle);
  if (reference_onset == 0) return;
  LeadEdges onsets;
  for (int i = 1; i <= LeadCount; ++i) {
    const int onset = Onset(order[i], cycle);
    if (IsUsable(order[i], cycle) && onset > 0 && onset > reference_onset - 20) onsets.Add(-onset);
  }
  CommonQrsOnset[pass][cycle] = -onsets.Common();

  const int reference_end = ReferenceEnd(order, cycle);
  if (reference_end == 0) return;
  LeadEdges ends;
  for (int i = 1; i <= LeadCount; ++i) {
    const int end = End(order[i], cycle);
    if (IsUsable(order[i], cycle) && end > 0 && end < reference_end + 20) ends.Add(end);
  }
  CommonQrsEnd[pass][cycle] = ends.Common();
}

void RefineCommonQrsOnset(int pass, int cycle) {
  const LeadOrder& order = LeadProcessingOrder[pass];

  int reference = ReferenceOnset(order, LeadLimit6 - 1, pass, cycle);
  if (reference == 0) reference = AnyOnset(order, pass, cycle);
  if (reference == 0) return;
  LeadEdges onsets;
  for (int i = 1; i <= LeadCount; ++i) {
    const int lead = order[i];
    const int onset = Onset(lead, cycle);
    if (IsUsableOrOnly(lead, cycle) && onset > 0 && onset > reference - 12 && DistanceFromIsoline(lead, cycle) < 15) {
      onsets.Add(-onset);
    }
  }
  if (!onsets.Empty()) CommonQrsOnset[pass][cycle] = -onsets.Common();
}

}  // namespace ecg
