// The heart shows in every lead. A disturbance at one electrode shows only in the leads that use this electrode, and
// in all of them alike: so it can be told from a beat by the relations between the leads. Both tests judge complex 1.

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/driver/candidate/candidate_terms.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"

namespace ecg::driver {
namespace {

int Top(int lead) { return LatestComplex().SetA[lead][kTopElement]; }
int Bottom(int lead) { return LatestComplex().SetA[lead][kBottomElement]; }
int Size(int lead) { return Swing(LatestComplex(), lead); }
int Code(int lead) { return LatestComplex().LeadCodes[lead]; }

// ---- Four leads

// Their positions in LeadList.
constexpr int kRowI = 1;
constexpr int kRowV2 = 2;
constexpr int kRowV5 = 3;
constexpr int kRowAvf = 4;

int LargerNeighbour(int lead) { return std::max(Swing(NewComplex(), lead), Swing(CurrentComplex(), lead)); }

bool IsMissingOnlyHere(int lead) {
  return Code(lead) == kMissingLead &&
         (NewComplex().LeadCodes[lead] >= kGoodLead || CurrentComplex().LeadCodes[lead] >= kGoodLead);
}

bool IsSmall(int lead) {
  return IsMissingOnlyHere(lead) || (Size(lead) < 40 && LargerNeighbour(lead) > 1.4 * Size(lead)) ||
         (Size(lead) < 50 && LargerNeighbour(lead) > 3 * Size(lead));
}

/// Tells whether complex 1 vanishes from a combination of leads in which one electrode cancels out: nothing steep is
/// left of it, or little of a complex that is wide, and tall in `tall_lead`.
bool CancelsOut(const auto& combination, int tall_lead) {
  constexpr int kLongestStep = 4;
  const int first = LatestComplex().Onset - 2;
  const int length = std::min(LatestComplex().QrsEnd + 2 - first + 1, 100);
  int steepest = 0;
  for (int position = first + kLongestStep; position < first + length; ++position) {
    for (int step = 1; step <= kLongestStep; ++step) {
      steepest = std::max(steepest, std::abs(combination(position) - combination(position - step)));
    }
  }
  return steepest < 40 || (steepest < 50 && length > 50 && Size(tall_lead) > 200);
}

bool AreEqual(int a, int b) {
  const int difference = std::abs(a - b);
  return difference < 10 || difference < 0.18 * std::min(a, b);
}

bool IsFalseInFourLeads() {
  const QrsComplex& latest = LatestComplex();
  const bool splits_interval = SpanAroundLatest() < 1.5F * ReferenceRR && latest.RR < 0.9 * ReferenceRR;
  if (!splits_interval || latest.MatchStatus == kCurrentFormMatch || latest.MatchStatus == kOtherMainFormMatch) {
    return false;
  }
  const WindowLead lead_i(kRowI), v2(kRowV2), v5(kRowV5), avf(kRowAvf);

  if (IsSmall(kRowAvf)) {
    const bool tiny = Size(kRowAvf) < 40 && LargerNeighbour(kRowAvf) >= 3 * Size(kRowAvf);
    if (!tiny && !CancelsOut([&](int at) { return lead_i[at] + v2[at]; }, kRowV5)) return false;
    // A QRS complex never looks the same in V2 and V5.
    if (AreEqual(Top(kRowV2), Top(kRowV5)) && AreEqual(Bottom(kRowV2), Bottom(kRowV5))) return true;
    return CancelsOut([&](int at) { return v2[at] - v5[at]; }, kRowV5);
  }

  if (!IsSmall(kRowV5)) return false;
  if (IsMissingOnlyHere(kRowI) || (Size(kRowI) < 40 && LargerNeighbour(kRowI) > 3 * Size(kRowI))) {
    return CancelsOut([&](int at) { return v2[at] - avf[at]; }, kRowAvf);
  }
  return CancelsOut([&](int at) { return v2[at] + RoundHalfEven(0.75F * avf[at]); }, kRowAvf);
}

// ---- Twelve leads

constexpr int kChestLeads = 6;

/// What a disturbance at a limb electrode puts into every chest lead, upside down, through the central terminal.
struct LimbShare {
  int top;
  int bottom;
};

/// Numbers of chest leads.
struct ChestFindings {
  int missing = 0;
  /// Of the others: those that show just the share of the limbs, and else those that are weak.
  int mirroring = 0;
  int weak = 0;
  /// Of the others again: those that look like a neighbouring lead, and those that show next to nothing.
  int like_neighbour = 0;
  int low = 0;

  int WithoutOwnComplex() const { return missing + mirroring + weak; }
  int WithoutSignal() const { return missing + low; }
};

bool Mirrors(int share, int amplitude) {
  const int difference = std::abs(share - amplitude);
  return difference < 20 || difference < 0.35 * std::max(share, amplitude);
}

bool LookAlike(int a, int b) { return std::abs(Top(a) - Top(b)) < 10 && std::abs(Bottom(a) - Bottom(b)) < 10; }

ChestFindings ExamineChestLeads(LimbShare share) {
  ChestFindings chest;
  for (int lead = kLeadV1; lead <= LeadCount; ++lead) {
    if (Code(lead) <= kMissingLead) {
      ++chest.missing;
      continue;
    }
    if (Mirrors(share.bottom, Top(lead)) && Mirrors(share.top, Bottom(lead))) {
      ++chest.mirroring;
    } else if (Code(lead) < kGoodLead) {
      ++chest.weak;
    }
    if (LookAlike(lead - 1, lead) || (lead < kLeadV6 && LookAlike(lead, lead + 1))) ++chest.like_neighbour;
    if (Top(lead) + Bottom(lead) < 30) ++chest.low;
  }
  return chest;
}

/// Tells whether a limb lead is as low in one of the main forms.
bool IsLowByNature(int lead) {
  const auto fits = [lead](const FormRecord& form, int element) {
    const int usual = form.SetA[lead][element];
    const int present = LatestComplex().SetA[lead][element];
    const int lack = usual - present;
    return lack < 15 || (lack < 20 && lack < 0.5F * usual) || lack < 0.25F * std::max(usual, present);
  };
  for (const int number : {kChangedForm, kMainForm}) {
    const FormRecord& form = FormTable[number];
    if (form.Measures[kQrsMeasure] > 0 && fits(form, kTopElement) && fits(form, kBottomElement)) return true;
  }
  return false;
}

/// Tells whether the two limb leads other than `lead` show the same, as they do when it comes from their common
/// electrode. Lead III has that electrode at the other pole than I and II have.
bool OtherLimbLeadsAgree(int lead) {
  const auto close = [](int difference, int a, int b) {
    return std::abs(difference) < 20 || std::abs(difference) < 0.25F * std::min(a, b);
  };
  const auto agree = [&](int a, int b) { return close(a - b, a, b); };
  if (lead == kLeadIII) {
    return agree(Top(kLeadI), Top(kLeadII)) && agree(Bottom(kLeadI), Bottom(kLeadII)) &&
           agree(Size(kLeadI), Size(kLeadII));
  }
  const int other = lead == kLeadI ? kLeadII : kLeadI;
  return agree(Top(other), Bottom(kLeadIII)) && close(Bottom(other) - Top(kLeadIII), Bottom(other), Bottom(kLeadIII));
}

bool IsFlatLimbLead(int lead) {
  const bool low = Top(lead) + Bottom(lead) < 20 && Size(lead) < 30;
  const bool lacks_complex = Code(lead) == kMissingLead || (low && !IsLowByNature(lead));
  return lacks_complex && OtherLimbLeadsAgree(lead);
}

bool PointsToOneElectrode(LimbShare share, const ChestFindings& chest) {
  if (IsFlatLimbLead(kLeadI) || IsFlatLimbLead(kLeadII) || IsFlatLimbLead(kLeadIII)) return true;
  return (chest.WithoutOwnComplex() == kChestLeads && chest.mirroring >= 3) ||
         (chest.WithoutSignal() == kChestLeads && share.top + share.bottom <= 10) ||
         chest.like_neighbour == kChestLeads;
}

bool LatestIsUnlikeAnyForm() {
  const QrsComplex& latest = LatestComplex();
  const int similarity = latest.BestMatch().Similarity;
  const int margin = latest.BestMatch().Margin();
  return latest.MatchStatus == kNoFormMatch && similarity < NoiseLimit &&
         (margin < -ScaledLimit400 || similarity < ScaledLimit120);
}

/// A bottom above the onset level is no trough. The complex keeps the corrected values.
void ClearFalseLimbTroughs() {
  for (const int lead : {kLeadI, kLeadII}) LatestComplex().SetA[lead][kBottomElement] = std::max(Bottom(lead), 0);
}

/// The leads point to one electrode, nearly no chest lead has a complex of its own, and the timing doesn't save it.
bool IsFalseInTwelveLeads() {
  const QrsComplex& latest = LatestComplex();
  const int similarity = latest.BestMatch().Similarity;
  const int margin = latest.BestMatch().Margin();
  const LimbShare share{.top = RoundHalfEven((Top(kLeadI) + Top(kLeadII)) / 6.0),
                        .bottom = RoundHalfEven((Bottom(kLeadI) + Bottom(kLeadII)) / 6.0)};
  const ChestFindings chest = ExamineChestLeads(share);
  if (!PointsToOneElectrode(share, chest)) return false;
  if (chest.WithoutOwnComplex() < 5 && chest.missing + chest.like_neighbour + chest.weak < 5) return false;

  const int span = SpanAroundLatest();
  const bool splits_interval = span < 1.3 * ReferenceRR && latest.RR < 0.9 * ReferenceRR;
  const bool absent_from_chest = chest.WithoutOwnComplex() >= kChestLeads && chest.WithoutSignal() >= kChestLeads;
  const bool utterly_unlike =
      similarity <= ScaledLimit120 + ScaledLimit80 && (margin <= -ScaledLimit800 || similarity <= ScaledLimit120);
  if (splits_interval || (absent_from_chest && utterly_unlike)) return true;

  const bool on_time = latest.RR > 0.9 * ReferenceRR && latest.RR < 1.1 * ReferenceRR;
  const bool spans_two_beats = span > 1.5F * ReferenceRR && span < 2.5F * ReferenceRR;
  return !on_time && (latest.RR <= 0.8 * ReferenceRR || (margin <= 0 && !spans_two_beats));
}

/// Returns whether complex 1 stems from one electrode. Each test needs its leads at their places: unusable leads that
/// were taken out shift those behind them, and a host's four leads are listed as I, II, III and aVR.
bool RunElectrodeTest() {
  if (RecordedLeadCount == 4) return LeadCount == 4 && LeadList[kRowV2] == kLeadV2 && IsFalseInFourLeads();
  const bool has_limb_leads =
      LeadCount >= 3 && LeadList[1] == kLeadI && LeadList[2] == kLeadII && LeadList[3] == kLeadIII;
  if (RecordedLeadCount != kMaxLeads || !has_limb_leads || !LatestIsUnlikeAnyForm()) return false;
  ClearFalseLimbTroughs();
  return IsFalseInTwelveLeads();
}

/// Swings that began with a disturbance are no flutter: what was built from them counts as ordinary complexes.
void DistrustSwings() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    for (int slot = 1; slot <= 3; ++slot) {
      Byte& code = LeadWaveSlots[lead].Slots[slot].SlotComponentCount;
      if (code == kSwingLead) code = kGoodLead;
    }
    if (NewComplex().LeadCodes[lead] == kSwingLead) NewComplex().LeadCodes[lead] = kGoodLead;
  }
}

}  // namespace

Stage CheckLeadRelations() {
  if (!RunElectrodeTest()) return Stage::kRematchCandidate;
  DistrustSwings();
  return Stage::kDropLatest;
}

}  // namespace ecg::driver
