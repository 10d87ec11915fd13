/*
 * Checks how the waves chosen in each lead become one new complex with a common onset, and how
 * overlapping complexes are merged. The assembly tests put waves into a slot of each lead, mark
 * that slot as chosen and grade it, then call AssembleNewComplex and read the result through
 * NewComplex. Some add pacemaker stimuli to the slots, which can move the common onset. The window
 * is started afresh first, so offsets, grades and stimuli have to be set after that.
 */
#include "monitoring/window/complex_assembly.h"

#include <gtest/gtest.h>

#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/pacing_windows.h"
#include "support/hand_filled_window.h"

namespace ecg {
namespace {

WaveSlot& FirstSlot(int lead) { return LeadWaveSlots[lead].Slots[1]; }

/// Three leads whose chosen slots hold a QRS with these onsets; lead 1 is the reference.
void ChooseSlots(const std::vector<int>& onsets) {
  StartEmptyWindow(3);
  FormTable[kMainForm].Measures[kQrsMeasure] = 24;
  ComplexReferenceLead = 1;
  QrsComplex& drawn = ComplexWindow[5];
  for (int lead = 1; lead <= 3; ++lead) {
    DrawRs(drawn, lead, onsets[lead - 1], 310, 318, 323 + lead);
    FirstSlot(lead).SlotWavePoints = drawn.WavePoints[lead];
    FirstSlot(lead).SlotSetA = drawn.SetA[lead];
    FirstSlot(lead).SlotSetB = drawn.SetB[lead];
    LeadWaveSlots[lead].ChosenSlot = 1;
    ChosenComponentCount[lead] = kCleanLead;
  }
}

TEST(ComplexAssembly, TakesTheChosenSlotsAndForgetsTheLastCandidate) {
  ChooseSlots({300, 300, 300});
  WindowOffset = 7500;
  // Leads 2 and 3 get the same grade, but lead 3 is also flagged as dropped, and that decides
  // whether the points in its slot are kept.
  ChosenComponentCount[2] = ChosenComponentCount[3] = kMissingLead;
  DroppedLeadFlags[3] = 1;
  DroppedLeadCount = 1;
  QrsComplex& complex = NewComplex();
  complex.TEnd = 50;
  complex.MatchStatus = kCurrentFormMatch;
  complex.FormMatches[kLastForm].Similarity = 9;

  AssembleNewComplex();

  EXPECT_EQ(complex.AbsoluteOnset, 7800);
  EXPECT_EQ(complex.QrsEnd, 324);
  EXPECT_FALSE(IsPosition(complex.WavePoints[2][kTopPoint]));
  EXPECT_EQ(complex.WavePoints[3][kTopPoint], 310) << "a dead lead keeps its waves";
  EXPECT_EQ(complex.LeadCodes[3], kDroppedLead);
  EXPECT_EQ(complex.DroppedLeadCount, 1);
  EXPECT_FALSE(IsPosition(complex.TEnd));
  EXPECT_EQ(complex.MatchStatus, kNoFormMatch);
  EXPECT_EQ(complex.FormMatches[kLastForm].Similarity, 0);
}

TEST(ComplexAssembly, FindsTheCommonOnset) {
  const struct {
    const char* name;
    std::vector<int> onsets, codes;
    // One clean lead at 299 is enough to pull the onset forward from 304, but 265, 39 samples
    // earlier, is too far off to count. Where no lead has a grade, the 304 of reference lead 1
    // stands.
    int onset;
  } cases[] = {
      {"a clean lead that moves earlier", {304, 304, 299}, {7, 7, 7}, 299},
      {"a lead that creeps up from far before", {304, 304, 265}, {7, 7, 7}, 304},
      {"an early lead that isn't good", {304, 304, 299}, {7, 7, 4}, 304},
      {"no good lead", {304, 301, 301}, {0, 3, 3}, 301},
      {"no lead at all", {304, 301, 301}, {0, 0, 0}, 304},
  };
  for (const auto& c : cases) {
    ChooseSlots(c.onsets);
    for (int lead = 1; lead <= 3; ++lead) ChosenComponentCount[lead] = c.codes[lead - 1];
    AssembleNewComplex();
    EXPECT_EQ(NewComplex().Onset, c.onset) << c.name;
  }
}

TEST(ComplexAssembly, SearchesLateLeadsOfAWideBeatAgain) {
  const struct {
    int changed_form_width, previous_onset;
    // The second search needs a changed form at least two samples wider than the main form's 24,
    // and a previous beat far enough back: 200 will do, 224 won't.
    bool searched;
  } cases[] = {{26, 200, true}, {25, 200, false}, {26, 224, false}};
  for (const auto& c : cases) {
    ChooseSlots({304, 304, 294});
    FormTable[kChangedForm].Measures[kQrsMeasure] = c.changed_form_width;
    LatestComplex().AbsoluteOnset = c.previous_onset;
    AssembleNewComplex();
    EXPECT_EQ(NewComplex().RemeasureLead[1] == 1, c.searched) << c.changed_form_width << ", " << c.previous_onset;
    EXPECT_EQ(NewComplex().RemeasureLead[3], 0);
  }
}

/// The patient has a pacemaker, and the search of this lead has found a stimulus.
void FindStimulus(int lead, int position) {
  PacemakerFlag = 1;
  PacingIntervalMin = Dur125;
  FirstSlot(lead).SlotStimulusPosition = position;
  FirstSlot(lead).SlotStimulusValues[1] = 80;
}

TEST(ComplexAssembly, AttachesAStimulusThatCanHaveCausedIt) {
  // A stimulus at the onset itself gets distance 1, because 0 stands for none. With the onset at
  // 300, 269 is still attached and 268 isn't, yet its values are copied all the same.
  const struct { int stimulus, distance; } cases[] = {{290, 10}, {300, 1}, {269, 31}, {268, 0}};
  for (const auto& c : cases) {
    ChooseSlots({300, 300, 300});
    FindStimulus(2, c.stimulus);
    AssembleNewComplex();
    EXPECT_EQ(NewComplex().PCandidateDistance[kVentricularSpike], c.distance) << c.stimulus;
    EXPECT_EQ(NewComplex().PCandidateComponents[2][kVentricularSpike][1], 80);
  }
}

TEST(ComplexAssembly, BeginsNearTheStimulusWhenOnlyTheVentricleIsPaced) {
  // Against 100 ventricular stimuli, 4 atrial ones still count as pacing of the ventricle alone
  // and 5 don't. The onset then goes from 300 to 302, and the distance, counted from it, from 3 to
  // 5.
  const struct { int atrial_beats, onset; } cases[] = {{4, 300}, {5, 302}};
  for (const auto& c : cases) {
    ChooseSlots({302, 302, 300});
    LatestComplex().AbsoluteOnset = 250;  // too close for a second search
    FindStimulus(1, 297);
    PacingStatistics.StimulusBeatCount[kVentricularPacing] = 100;
    PacingStatistics.StimulusBeatCount[kAtrialPacing] = c.atrial_beats;
    AssembleNewComplex();
    EXPECT_EQ(NewComplex().Onset, c.onset);
    EXPECT_EQ(NewComplex().PCandidateDistance[kVentricularSpike], c.onset - 297);
  }
}

TEST(ComplexAssembly, DoesNotBeginWithAnAtrialStimulus) {
  const struct {
    int like_template, second_stimulus, onset, distance;
  } cases[] = {{kVentricularSpike, 301, 298, 28}, {kAtrialSpike, 301, 304, 3}, {kAtrialSpike, 270, 304, 0}};
  for (const auto& c : cases) {
    ChooseSlots({298, 298, 304});
    ChosenComponentCount[3] = kUsableLead;
    LatestComplex().AbsoluteOnset = 250;
    PTemplates.PTemplatePosition[c.like_template] = 40;
    for (int lead = 1; lead <= 3; ++lead) {
      FindStimulus(lead, lead < 3 ? 270 : c.second_stimulus);
      // The same 80 as FindStimulus writes, so that the stimulus resembles the chosen template. If
      // that is the atrial one, the onset moves from the 298 of leads 1 and 2 to lead 3's 304.
      PTemplates.PTemplateAmplitudes[lead][c.like_template][1] = 80;
    }
    AssembleNewComplex();
    EXPECT_EQ(NewComplex().Onset, c.onset) << "case " << &c - cases;
    EXPECT_EQ(NewComplex().PCandidateDistance[kVentricularSpike], c.distance) << "case " << &c - cases;
  }
}

TEST(ComplexMerging, OutlastsMinutesOfFalseComplexes) {
  StartEmptyWindow(1);
  SetIntervals({200, 200, 200, 200, 200});
  // Merging adds this interval to the new one. 32,700 + 200 would exceed 32,767, the most a signed
  // 16-bit number holds, so the sum stops there.
  LatestComplex().RR = 32'700;
  MergeOverlappingComplexes();
  EXPECT_EQ(NewComplex().RR, 32'767);
}

TEST(ComplexMerging, MeasuresAgainOnlyWhatWasCutShort) {
  for (const int interval : {111, 112}) {
    StartEmptyWindow(1);
    ReferenceRR = 200;
    // Puts the limit, QT plus Dur50, at exactly 112. An interval of 111 falls below it and clears
    // the flag; 112 leaves it set.
    FormTable[kMainForm].Measures[kQtMeasure] = 112 - Dur50;
    SetIntervals({200, 200, 200, interval, 200 - interval});
    DrawRs(CurrentComplex(), 1, 600, 606, 614, 620);
    CurrentComplex().QrsEnd = 620;
    CurrentComplex().ComplexChangedFlag = 1;

    MergeOverlappingComplexes();

    EXPECT_EQ(NewComplex().RR, 200);
    EXPECT_EQ(LatestComplex().Onset, 600);
    EXPECT_EQ(LatestComplex().QrsEnd, 620);
    EXPECT_EQ(CurrentComplex().ComplexChangedFlag, interval == 111 ? 0 : 1);
  }
}

}  // namespace
}  // namespace ecg
