/*
 * Tests the final pass over ectopic beats, in which cycle types, rhythm findings and wave sizes
 * are turned into the codes of the result. Each case starts a fresh cycle sequence, plants the
 * findings that earlier steps would have left, and calls `ClassifyEctopy` once. The pass can
 * correct its own input too: it takes back short episodes, replaces a rhythm code and withdraws an
 * escape code.
 */
#include "record_analysis/beat_types/ectopy_classification.h"

#include <gtest/gtest.h>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "support/cycle_sequence.h"

namespace ecg {
namespace {

using Code = EcgRecordCode;

TEST(EctopyClassification, AnEpisodeNeedsThreeBeats) {
  // Two cycles of type 6 are too few, so they return to type 4 and the episode code is 0 even
  // though the episode flag was set beforehand.
  for (const auto& [types, expected] : {std::pair{"006600", "004400"}, {"066600", "066600"}}) {
    StartCycleSequence({200, 130, 130, 130, 280, 200});
    SetCycleDigits(CycleType, types);
    EpisodeKindFlags[EpisodeKind::kVentricular] = 1;
    ClassifyEctopy();
    EXPECT_EQ(CycleTypeDigits(), expected);
    // Cycle 2 has a type only in the sequence with three beats, which makes it the test for a
    // confirmed episode.
    EXPECT_EQ(EcgResult.RecordCodes[Code::kEpisode], CycleType[1][2] != 0 ? EpisodeKind::kVentricular : 0);
  }
}

TEST(EctopyClassification, InFibrillationSizeMarksAVentricularBeat) {
  for (const int large_leads : {1, 2}) {
    StartCycleSequence({200, 200, 130, 280});
    SetCycleDigits(CycleType, "004");
    EcgResult.RecordCodes[Code::kRhythm] = RhythmFinding::kFibrillation;
    // An S wave of 7 in one lead leaves the code at 1; a second lead is needed to raise it to 2.
    for (int lead = 1; lead <= large_leads; ++lead) CycleParameters[lead][3][EcgParameter::kS] = 7;
    ClassifyEctopy();
    EXPECT_EQ(EcgResult.RecordCodes[Code::kMarkedVentricular], large_leads);
  }
}

TEST(EctopyClassification, NotesAChangeOfConduction) {
  // A cycle of type 8 decides the code even though the group of wide complexes says
  // pre-excitation. Without such a cycle the group's kind is used, and in regular flutter the code
  // stays at 1.
  const struct {
    const char* types;
    int finding;
    int code;
  } cases[] = {{"080", RhythmFinding::kArrhythmia, WideQrsKind::kLeftBundleBranchBlock},
               {"000", RhythmFinding::kArrhythmia, WideQrsKind::kPreExcitation},
               {"000", RhythmFinding::kRegularFlutter, 1}};
  for (const auto& c : cases) {
    StartCycleSequence({200, 200, 200});
    SetCycleDigits(CycleType, c.types);
    WideQrsGroupKind = WideQrsKind::kPreExcitation;
    RhythmFindings[c.finding] = 1;
    ClassifyEctopy();
    EXPECT_EQ(EcgResult.RecordCodes[Code::kTransientConduction], c.code);
  }
}

TEST(EctopyClassification, APWaveInTheTWaveExplainsAPause) {
  // A P wave in the T wave needs a growth of 1.5, as 1.2 is not enough. The pause must not be too
  // long either: at 421 the sinoatrial block stands despite the larger wave.
  const struct {
    int pause;
    float bump;
    int rhythm;
  } cases[] = {{380, 1.5F, RhythmFinding::kBlockedExtrasystole},
               {380, 1.2F, RhythmFinding::kSinoatrialBlock},
               {421, 1.5F, RhythmFinding::kSinoatrialBlock}};
  for (const auto& c : cases) {
    StartCycleSequence({200, 200, c.pause, 200});
    SetCycleDigits(RRPatternCode, "006");
    EcgResult.RecordCodes[Code::kRhythm] = RhythmFinding::kSinoatrialBlock;
    // The third interval is the pause, so the T wave in front of it belongs to cycle 2. The wave
    // is raised in leads II and V1 alike.
    for (const int lead : {kLeadII, kLeadV1}) CycleParameters[lead][2][EcgParameter::kPositiveT] = c.bump;
    ClassifyEctopy();
    EXPECT_EQ(EcgResult.RecordCodes[Code::kRhythm], c.rhythm);
  }
}

TEST(EctopyClassification, AnEscapeBeatNeedsABlock) {
  // Without a rhythm finding the escape code planted as 2 is lowered to 1; with a second-degree
  // block it is kept.
  for (const int rhythm : {RhythmFinding::kNone, RhythmFinding::kMobitz2}) {
    StartCycleSequence({200, 200, 300});
    EcgResult.RecordCodes[Code::kRhythm] = rhythm;
    EcgResult.RecordCodes[Code::kSupraventricularEscape] = 2;
    ClassifyEctopy();
    EXPECT_EQ(EcgResult.RecordCodes[Code::kSupraventricularEscape], rhythm != 0 ? 2 : 1);
  }
}

}  // namespace
}  // namespace ecg
