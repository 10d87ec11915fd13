// An electrode that hums, moves or comes loose costs no more than its own leads.

#include <gtest/gtest.h>

#include <vector>

#include "support/played_ecg.h"
#include "support/synthetic_rhythm.h"

namespace ecg {
namespace {

/// The places of the leads that an electrode disturbs most.
const std::vector<int> kOfLeftLeg = {2, 3, 4, 5, 6};
const std::vector<int> kOfV1AndV2 = {7, 8};

TEST(BadElectrodes, LeaveRateExtrasystolesAndPausesToTheOtherLeads) {
  // The rate climbs from 60 to 110 before the extrasystoles come, so a rate held from the
  // beginning would fail. Three rounds of a V and five N give the three extrasystoles, and Pause
  // gives the one pause.
  const SyntheticEcg ecg = Rhythm(60).Then("30N").Towards(110, 60).Then("20N 3(V 5N)").Pause(3.5).Then("20N").Ecg();
  const struct {
    std::vector<int> leads;
    BadElectrode electrode;
  } cases[] = {
      {kAllLeads, {kOfV1AndV2, Disturbance::kHum, 3000}}, {kAllLeads, {kOfLeftLeg, Disturbance::kHum, 3000}},
      {kAllLeads, {kOfLeftLeg, Disturbance::kHum, 300}},  {kAllLeads, {kOfLeftLeg, Disturbance::kMuscle, 1000}},
      {kThreeLeads, {{3}, Disturbance::kHum, 3000}},      {kThreeLeads, {{1}, Disturbance::kHum, 100}},
      {kThreeLeads, {{3}, Disturbance::kMuscle, 1000}},   {kTwoLeads, {{2}, Disturbance::kHum, 3000}},
      {kTwoLeads, {{1}, Disturbance::kWander, 8000}},     {kTwoLeads, {{2}, Disturbance::kJumps, 1000}},
  };
  // An electrode names places in the list of leads, not lead numbers: place 2 of two leads is the
  // second one, whichever lead that is.
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &c - cases);
    const PlayedEcg played(ecg, {.leads = c.leads, .bad_electrode = c.electrode});
    EXPECT_EQ(played.Errors(), "");
    EXPECT_NEAR(played.Answer().Number("heartRate"), 110, 2);
    EXPECT_EQ(played.Answer().Number("vent_count"), 3) << played.Events();
    EXPECT_EQ(played.Answer().Number("pause_count"), 1) << played.Events();
  }
}

TEST(BadElectrodes, HideNoVentricularTachycardia) {
  const struct {
    std::vector<int> leads;
    BadElectrode electrode;
    int focus;
  } cases[] = {{kAllLeads, {kOfLeftLeg, Disturbance::kHum, 300}, 8},
               {{2, 11}, {{2}, Disturbance::kHum, 150}, 8},
               {{2, 11}, {{2}, Disturbance::kHum, 300}, 3},
               {{2, 11}, {{1}, Disturbance::kHum, 300}, 8}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &c - cases);
    // The run of 30 beats at 150 per minute lasts 12 seconds. Up to five of its beats may go
    // uncounted, but a run lost to the disturbed lead would fail.
    const SyntheticEcg ecg = Rhythm(70).Then("25N").Focus(c.focus).Rate(150).Then("30V").Rate(70).Then("15N").Ecg();
    const PlayedEcg played(ecg, {.leads = c.leads, .bad_electrode = c.electrode});
    EXPECT_EQ(played.Errors(), "");
    EXPECT_GE(played.Answer().Number("vent_count"), 25) << played.Events();
  }
}

TEST(BadElectrodes, OfAPacedPatientHideNoExtrasystoles) {
  // Two rounds and then ten rounds with one V each make the 12 extrasystoles; the A beats between
  // them mustn't add to the count.
  const SyntheticEcg ecg = Rhythm(60).Then("12A 2(V 4A) 10(V 5A)").Ecg();
  const PlayedEcg played(ecg, {.bad_electrode = {kOfLeftLeg, Disturbance::kHum, 200}});
  EXPECT_EQ(played.Errors(), "");
  EXPECT_EQ(played.Answer().Number("vent_count"), 12) << played.Letters();
}

TEST(BadElectrodes, DontOutvoteTheOtherOfTwoLeads) {
  // The patient turns over, again and again.
  const SyntheticEcg ecg = Rhythm(70).Then("25N 10(V 5N b 7N) 10N").Ecg();
  // Place 1 is lead 2, so lead 11 alone is undisturbed. Each of the ten rounds has one V and one
  // b, and the counts below expect one extrasystole and one pause from each round.
  const PlayedEcg played(ecg, {.leads = {2, 11}, .bad_electrode = {{1}, Disturbance::kWander, 8000}});
  EXPECT_EQ(played.Errors(), "");
  EXPECT_EQ(played.Answer().Number("vent_count"), 10) << played.Letters();
  EXPECT_EQ(played.Answer().Number("pause_count"), 10) << played.Letters();
}

TEST(BadElectrodes, MakeNoArtefactsOfTheBeatsInTheOneLeadThatIsLeft) {
  const SyntheticEcg ecg = Rhythm(75).Then("80N").Ecg();
  for (const Disturbance disturbance : {Disturbance::kHum, Disturbance::kMuscle, Disturbance::kJumps}) {
    // The electrode disturbs places 2 to 6 of these six leads, which leaves only the first. Up to
    // two of the 80 beats may still be taken for artefacts.
    const PlayedEcg played(ecg, {.leads = {1, 2, 3, 4, 5, 6}, .bad_electrode = {kOfLeftLeg, disturbance, 300}});
    EXPECT_EQ(played.Errors(), "");
    EXPECT_LE(played.Beats("?").size(), 2U) << played.Letters();
  }
}

}  // namespace
}  // namespace ecg
