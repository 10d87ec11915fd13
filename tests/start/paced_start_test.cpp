/*
 * Checks what the stimuli in the cycles at rest say about a pacemaker: which chambers are paced,
 * which beats are the patient's own, and what a typical stimulus looks like. Pace writes the
 * stimuli of lead V1 into the cycle tables, and the functions under test read them together with
 * QRS widths and cycle types. SetStartPacedState stores the state and the starting form in
 * globals, and MarkPacedCycles depends on that form. The templates are averages over cycles whose
 * phases must first be brought into line.
 */
#include "start/paced_start.h"

#include "monitoring/pacing/pacing_state.h"
#include "rest_tables.h"
#include "start/stimulus_templates.h"

namespace ecg::start_pass {
namespace {

/// One digit of CyclePacingKind for each cycle of V1, the second lead.
void Pace(std::string_view kinds, int ventricular_offset = 2) {
  // The digits add up: 1 is an atrial stimulus, 2 a ventricular one and 3 both. Offsets count back
  // from the QRS onset, so a negative one lies inside the QRS.
  for (int cycle = 1; cycle <= std::ssize(kinds); ++cycle) {
    CyclePacingKind[cycle][kLeadV1] = kinds[cycle - 1] - '0';
    CyclePacingOffsets[cycle][kLeadV1][kAtrialStimulus] = 45;
    CyclePacingOffsets[cycle][kLeadV1][kVentricularStimulus] = ventricular_offset;
    CyclePacingValues[cycle][kLeadV1][kVentricularStimulus][1] = -30;
  }
}

TEST(PacedStart, FindsThePacedChambers) {
  const struct {
    const char* what;
    const char* kinds;
    int offset, qrs;
    bool hidden_pacing;
    int state;
  } cases[] = {
      {"half of the cycles", "1111100000", 2, 24, false, kAtrialPacing},
      {"fewer", "1111000000", 2, 24, false, kNoPacing},
      {"ventricle", "2222200000", 2, 36, false, kVentricularPacing},
      {"both", "3333300000", 2, 36, false, kDualPacing},
      {"wide without stimuli", "2000000000", 2, 29, false, kNoPacing},
      {"the recorder misses stimuli", "2000000000", 2, 29, true, kVentricularPacing},
      {"but the QRS isn't wide", "2000000000", 2, 28, true, kNoPacing},
      {"but there is none at all", "0000000000", 2, 29, true, kNoPacing},
      {"late in a wide QRS", "2222222222", -5, 36, false, kVentricularPacing},
      {"too late", "2222222222", -6, 36, false, kNoPacing},
      {"late in a narrow QRS", "3333333333", -3, 27, false, kAtrialPacing},
  };
  for (const auto& c : cases) {
    FillRestTables();
    WaveOffsets[kQrsDuration] = c.qrs;
    HolHeader.HiddenPacingFlag = c.hidden_pacing;
    Pace(c.kinds, c.offset);
    SetStartPacedState(true);
    EXPECT_EQ((Numbers{StartPacedState, AtrialState, CandidateAtrialState}), Numbers(3, c.state)) << c.what;
    EXPECT_EQ(CurrentForm, c.state > kAtrialPacing ? kChangedForm : kMainForm) << c.what;
    // The peak enters the sum without its sign: the only phase is -30. With atrial pacing alone
    // there is no ventricular stimulus to add.
    EXPECT_EQ(PTemplates.PTemplate2PeakSum, c.state > kAtrialPacing ? 30 : 0) << c.what;
  }
}

TEST(PacedStart, TellsOwnBeatsFromPacedOnes) {
  FillRestTables();
  WaveOffsets[kQrsDuration] = 40;
  Pace("2222200010");
  // Cycles 5 to 8 are the doubtful ones: a stimulus too late for its beat, an excluded cycle,
  // another form, and a QRS almost as wide as the paced 40 samples but without a stimulus.
  CyclePacingOffsets[5][kLeadV1][kVentricularStimulus] = -5;
  CycleType[kRestPass][6] = kExcludedCycle;
  CycleType[kRestPass][7] = kOtherFormCycle;
  CycleQrsDuration[kRestPass][8] = 38;
  CycleMarks marks = MarksOf("1111111111");

  CurrentForm = kChangedForm;
  EXPECT_TRUE(MarkPacedCycles(marks));
  // While the paced form is current, the other form in cycle 7 counts as an own beat and the wide
  // cycle 8 is left out. With the main form current it is the reverse. The second call gets the
  // marks of the first, so they are set anew and not merely reduced.
  EXPECT_EQ(TextOf(marks), "2222101011");
  CurrentForm = kMainForm;
  EXPECT_TRUE(MarkPacedCycles(marks));
  EXPECT_EQ(TextOf(marks), "2222100111");
  // With stimuli before all ten complexes there are no own beats to set against the paced ones,
  // and the answer is false.
  Pace("2222222222");
  EXPECT_FALSE(MarkPacedCycles(marks));
}

TEST(StimulusTemplate, AlignsThePhases) {
  // Phases are averaged where their signs match, not by their place. In the second row -40 is
  // paired with -20, giving -30, and the 10 before it stands alone. With three places taken, a
  // small outer phase such as -4 is dropped. The peak isn't averaged: it is one measured value, so
  // it may differ from the amplitude beside it. Cycles without phases don't count.
  const struct {
    const char* what;
    std::vector<Numbers> stimuli;
    Numbers amplitudes;
    Numbers count_peak_and_index;
  } cases[] = {
      {"alike", {{20, -10, 0}, {30, -30, 0}, {0, 0, 0}}, {25, -20, 0}, {2, 30, 1}},
      {"the first phase missed", {{-40, 0, 0}, {10, -20, 0}}, {10, -30, 0}, {2, -20, 2}},
      {"one more behind the peak", {{10, -40, 0}, {-30, 6, 0}}, {10, -35, 6}, {2, -40, 2}},
      {"one more before the peak", {{40, -10, 0}, {-6, 30, 0}}, {-6, 35, -10}, {3, 40, 1}},
      {"three, the last is small", {{10, -50, 10}, {-30, 20, -4}}, {10, -40, 15}, {3, -50, 2}},
      {"three, the first is small", {{10, -50, 10}, {-4, 20, -30}}, {15, -40, 10}, {3, -50, 2}},
      {"no phases", {{0, 0, 0}}, {0, 0, 0}, {0, 0, 0}},
  };
  for (const auto& c : cases) {
    FillRestTables();
    int cycle = 0;
    for (const Numbers& phases : c.stimuli) {
      CyclePacingKind[++cycle][kLeadV1] = kVentricularStimulus;
      std::ranges::copy(phases, CyclePacingValues[cycle][kLeadV1][kVentricularStimulus].begin());
    }
    BuildStimulusTemplates();
    EXPECT_EQ(NumbersOf(PTemplates.PTemplateAmplitudes[2][2]), c.amplitudes) << c.what;
    EXPECT_EQ((Numbers{PTemplates.PTemplateComponentCount[2][2], PTemplates.PTemplatePeak[2][2],
                       PTemplates.PTemplatePeakIndex[2][2]}),
              c.count_peak_and_index)
        << c.what;
    // A distance of 0 means that there is no stimulus, so one exactly at the onset is stored as 1.
    EXPECT_EQ(NumbersOf(PTemplates.PTemplatePosition), (Numbers{0, 1, 0})) << "a stimulus at the onset exists";
    EXPECT_EQ(NumbersOf(PTemplates.PTemplateWidths[2]), (Numbers{0, 1}));
  }
}

TEST(StimulusTemplate, AveragesDistancesOverAllLeads) {
  FillRestTables();
  Pace("331", 4);
  CyclePacingKind[1][kLeadII] = kVentricularStimulus;
  CyclePacingOffsets[1][kLeadII][kVentricularStimulus] = -20;
  CyclePacingSpikeData[1][kLeadV1][kAtrialStimulus] = 9;
  BuildStimulusTemplates();
  // The ventricular distance averages V1 twice and lead II once: (4 + 4 - 20) / 3 = -4. The last
  // value is averaged separately from cycles with both stimuli in one lead, 45 - 4 = 41;
  // subtracting the two means would give 49.
  EXPECT_EQ(NumbersOf(PTemplates.PTemplatePosition), (Numbers{45, -4, 41}));
  // Only the first of the three atrial stimuli has a width, and the others count as 0: 9 / 3 = 3.
  EXPECT_EQ(PTemplates.PTemplateWidths[2][kAtrialStimulus], 3);
}

}  // namespace
}  // namespace ecg::start_pass
