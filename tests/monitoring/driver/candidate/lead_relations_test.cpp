/*
 * Checks how CheckLeadRelations tells a disturbed electrode from a beat by comparing complex 1
 * across the leads. It answers kDropLatest for a disturbance and otherwise kRematchCandidate,
 * which goes on with the candidate. The start is a formless complex that splits an interval,
 * shaped to look like a fault with four or with twelve leads, and each row takes away or replaces
 * one sign of it. The last test looks at what the check changes in the candidate.
 */
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/driver/steady_window.h"

namespace ecg::driver {
namespace {

void StartWithStrayComplex(int lead_count) {
  StartSteadyWindow(lead_count);
  SpaceComplexes({200, 200, 100, 100});
  MakeFormless(kLatestComplex);
}

// The place is taken from the onset of complex 1 at the time of the call, so the complexes have to
// be spaced before.
void AddSpike(int lead, int height) { PortionSignalWindow[lead][LatestComplex().Onset + 8] = height; }

TEST(LeadRelations, FourLeads) {
  // Complex 1 is missing in aVF, and the same in V2 and V5.
  const auto start = [] {
    StartWithStrayComplex(4);
    ShapeLead(LatestComplex(), 4, 10, 5);
    // Leads 2 and 3 are V2 and V5, and lead 4 is aVF. The check needs equal signals as well as
    // equal measures, so both get the same spike.
    for (const int lead : {2, 3}) AddSpike(lead, 110);
  };
  // Chest leads count as equal up to a difference of 39: 110 against 71 drops complex 1, 110
  // against 70 does not.
  ExpectCases<Stage>(
      start, CheckLeadRelations,
      {
          {"equal chest leads", [] {}, Stage::kDropLatest},
          {"not within one interval", [] { NewComplex().RR = 200; }, Stage::kRematchCandidate},
          {"of a main form", [] { LatestComplex().MatchStatus = kOtherMainFormMatch; }, Stage::kRematchCandidate},
          {"a lead was taken out", [] { LeadCount = 3; }, Stage::kRematchCandidate},
          {"chest leads differ by 39", [] { ShapeLead(LatestComplex(), 3, 71, 40), AddSpike(3, 71); },
           Stage::kDropLatest},
          {"chest leads differ by 40", [] { ShapeLead(LatestComplex(), 3, 70, 40), AddSpike(3, 70); },
           Stage::kRematchCandidate},
          {"aVF only fairly small, I doesn't cancel V2", [] { ShapeLead(LatestComplex(), 4, 40, 5); },
           Stage::kRematchCandidate},
          {"small in V5, aVF cancels V2",
           [] { ShapeLead(LatestComplex(), 4, 10, 140), AddSpike(4, -140), ShapeLead(LatestComplex(), 3, 10, 5); },
           Stage::kDropLatest},
          {"large everywhere", [] { ShapeLead(LatestComplex(), 4, 110, 40); }, Stage::kRematchCandidate},
      });
}

/// The left leg's electrode is disturbed: nothing in I, the same in II and III, a little in every chest lead.
void StartWithDisturbedElectrode() {
  StartWithStrayComplex(12);
  ShapeAllLeads(LatestComplex(), 7, 18);
  ShapeLead(LatestComplex(), kLeadI, 2, 2);
  ShapeLead(LatestComplex(), kLeadII, 100, 90);
  ShapeLead(LatestComplex(), kLeadIII, 100, 90);
}

void GiveChestLeadsOwnComplexes() {
  // The height grows by 20 from lead to lead, so the chest leads are neither small nor copies of
  // one another.
  for (int lead = kLeadV1; lead <= kLeadV6; ++lead) ShapeLead(LatestComplex(), lead, 20 * lead, 60);
}

TEST(LeadRelations, TwelveLeads) {
  ExpectCases<Stage>(StartWithDisturbedElectrode, CheckLeadRelations,
                     {
                         {"one electrode", [] {}, Stage::kDropLatest},
                         {"chest leads show a beat", GiveChestLeadsOwnComplexes, Stage::kRematchCandidate},
                         {"chest leads are missing",
                          [] {
                            // The chest leads get the shapes of a beat first, so the row shows
                            // that a missing code outweighs them.
                            GiveChestLeadsOwnComplexes();
                            for (int lead = kLeadV1; lead <= kLeadV6; ++lead)
                              LatestComplex().LeadCodes[lead] = kMissingLead;
                          },
                          Stage::kDropLatest},
                         {"on time and utterly unlike",
                          [] {
                            // Arriving on time does not save a complex that matches no form at
                            // all; the next row needs a better match for that.
                            SpaceComplexes({200, 200, 200, 200});
                          },
                          Stage::kDropLatest},
                         {"on time and somewhat alike",
                          [] {
                            SpaceComplexes({200, 200, 200, 200}), SetMatch(kLatestComplex, kNoFormMatch, 300, 900);
                          },
                          Stage::kRematchCandidate},
                         {"a limb lead was taken out", [] { LeadList[3] = kLeadAvr; }, Stage::kRematchCandidate},
                     });
}

TEST(LeadRelations, SwingsBehindAFalseComplexAreNoFlutter) {
  // The swings in lead 5 belong to the same disturbance as complex 1. Once that is found to be
  // false, they must not go on as a sign of flutter.
  StartWithDisturbedElectrode();
  NewComplex().LeadCodes[5] = kSwingLead;
  // The slot keeps the lead code in SlotComponentCount, so the code of the candidate and that of
  // its slot have to be reset together.
  LeadWaveSlots[5].Slots[3].SlotComponentCount = kSwingLead;
  CheckLeadRelations();
  EXPECT_EQ(NewComplex().LeadCodes[5], kGoodLead);
  EXPECT_EQ(LeadWaveSlots[5].Slots[3].SlotComponentCount, kGoodLead);
}

}  // namespace
}  // namespace ecg::driver
