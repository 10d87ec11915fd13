/*
 * Checks the screening that skips a beat when the signal before it can't be used. ScreenSignal
 * reads the raw samples, the recorder's marks and the intervals, and writes the class of the
 * current beat. It can also change the beat before and the lead codes.
 */
#include "monitoring/driver/steady_window.h"
#include "recording/beat_tables.h"

namespace ecg::driver {
namespace {

/// The beat under analysis starts at 1400.
void RunWild(int lead, int samples) {
  // From 1250 on, the samples lie between the beats at 1200 and 1400. A run of 36 is long enough
  // to count, 35 is not.
  for (int i = 0; i < samples; ++i) PortionSignalWindow[lead][1250 + i] = 501;
}

TEST(SignalScreen, FindsArtefacts) {
  // The stage and the class must tell the same story: a skipped beat is marked as an artefact, and
  // a passed one stays normal.
  const auto is_artefact = [] {
    const bool skipped = ScreenSignal() != Stage::kCheckForStimulus;
    EXPECT_EQ(BeatClasses[CurrentBeat], skipped ? kArtefactBeat : kNormalBeat);
    return skipped;
  };
  ExpectCases<bool>([] { StartSteadyWindow(); }, is_artefact,
                    {
                        {"flat, but on time", [] {}, false},
                        {"flat and late", [] { CurrentComplex().RR = 241; }, true},
                        {"flat and late at the start of the block",
                         [] { CurrentComplex().RR = 241, PreviousComplex().Onset = 0; }, false},
                        {"two leads run wild", [] { RunWild(1, 36), RunWild(2, 36); }, true},
                        {"one of them too briefly", [] { RunWild(1, 36), RunWild(2, 35); }, false},
                        {"marked by the recorder", [] { HolHeader.SecondHeaderMarks[1] = 1399; }, true},
                        {"the mark is still ahead", [] { HolHeader.SecondHeaderMarks[1] = 1400; }, false},
                        {"all marks are used", [] { SecondHeaderMarkIndex = 201; }, false},
                        {"it has left the window", [] { CurrentComplex().Onset = kNoPosition; }, true},
                    });
}

TEST(SignalScreen, WildLeadsSpoilTheExtrasystoleBeforeThem) {
  StartSteadyWindow();
  // The late beat makes the flat leads suspicious as well, yet the code of lead 2 must stay clean.
  CurrentComplex().RR = 241;
  RunWild(1, 40);
  BeatClasses[PreviousBeat] = kVentricularBeat;
  EXPECT_EQ(ScreenSignal(), Stage::kRestoreHiddenComplex);
  EXPECT_EQ(BeatClasses[PreviousBeat], kArtefactBeat);
  EXPECT_EQ(CurrentComplex().LeadCodes[1], kDoubtfulLead);
  EXPECT_EQ(CurrentComplex().LeadCodes[2], kCleanLead) << "it was only flat";
}

}  // namespace
}  // namespace ecg::driver
