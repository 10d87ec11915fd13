/*
 * Checks where FindPacingStimulus and ReassignStimulusCandidates place the stimuli of a complex.
 * Without a recorder's list the search looks for sharp deflections in the signal, which Draw
 * writes into the window. With a list, which List fills, it takes the stimuli from there. Results
 * are distances from the QRS onset: positive before it, negative behind it, and 0 for no stimulus.
 */
#include "monitoring/pacing/paced_window.h"
#include "recording/rest_ecg.h"

namespace ecg::pacing {
namespace {

/// Draws samples from so far before the onset of the beat under analysis on.
void Draw(int distance, std::initializer_list<int> samples, int lead = 1) {
  // The onset is read at the time of the call, so a case that moves the onset has to do so before
  // it draws.
  int position = CurrentComplex().Onset - distance;
  for (const int sample : samples) PortionSignalWindow[lead][position++] = sample;
}

void SetNoise(int largest, int sum) {
  CurrentComplex().ComplexLargestDeflection.Fill(largest);
  CurrentComplex().ComplexPrecedingNoise.Fill(sum);
}

TEST(StimulusSearch, SpikeBeforeTheQrs) {
  const auto search = [] {
    // The stale 99 makes sure that the search itself writes the 0 when it finds nothing.
    CurrentComplex().PCandidateDistance[kAtrialSpike] = 99;
    FindPacingStimulus(kCurrentComplex);
    const int distance = CurrentComplex().PCandidateDistance[kAtrialSpike];
    EXPECT_EQ(PCandidateLeadCount > 0, distance != 0);
    return distance;
  };
  // The rules are the same at positions below 0, where complexes lie after the window has moved.
  for (const int onset : {1400, 0}) {
    SCOPED_TRACE(onset);
    // Spikes count from 14 to 75 samples before the onset; one at 13 or 76 is ignored and the
    // other lead decides alone. Distances of 20 and 21 average 20.5, which becomes 20. Of two
    // spikes in one lead, the larger wins only if it is more than two and a half times as high: 50
    // against 20 fails, 51 passes.
    ExpectCases<int>([onset] { StartPacemakerWindow(3), CurrentComplex().Onset = onset; }, search,
                     {
                         {"just sharp enough", [] { Draw(40, {-13}); }, 40},
                         {"too faint", [] { Draw(40, {12}); }, 0},
                         {"mean of the leads", [] { Draw(20, {50}), Draw(21, {50}, 2); }, 20},
                         {"nearest", [] { Draw(14, {50}), Draw(76, {50}, 2); }, 14},
                         {"farthest", [] { Draw(13, {50}), Draw(75, {50}, 2); }, 75},
                         {"narrow",
                          [] {
                            Draw(44, {5, 10, 20, 40, 90, 40, 20, 10});
                          },
                          40},
                         {"wide",
                          [] {
                            // The peak of 90 again lies 40 samples before the onset, but its
                            // falling slope lasts one sample longer, and that makes it too wide
                            // for a stimulus.
                            Draw(44, {5, 10, 20, 40, 90, 40, 20, 10, 5});
                          },
                          0},
                         {"biphasic", [] { Draw(40, {50}), Draw(31, {-50}); }, 40},
                         {"one of two", [] { Draw(40, {20}), Draw(30, {50}); }, 0},
                         {"far the larger of two", [] { Draw(40, {20}), Draw(30, {51}); }, 30},
                         {"within the noise", [] { Draw(40, {25}), SetNoise(10, 25); }, 0},
                         {"above the noise", [] { Draw(40, {26}), SetNoise(17, 99); }, 40},
                         {"restless lead", [] { Draw(40, {200}), SetNoise(40, 40); }, 0},
                         {"only a good lead", [] { Draw(40, {50}), CurrentComplex().LeadCodes[1] = kGoodLead; }, 0},
                         {"at the window's edge", [] { CurrentComplex().Onset = -7421, Draw(40, {50}); }, 0},
                     });
  }
}

/// Lists stimuli at these distances before the onset of the beat under analysis, the earliest first.
void List(std::initializer_list<int> distances) {
  PacingFileOpen = 1;
  for (const int distance : distances) {
    // Entries count from 1 and have a height of 50 plus their number, so an amplitude found later
    // tells its source: 53 is the third entry.
    const int entry = ++StimulusLists.Count;
    StimulusLists.Position[entry] = CurrentComplex().Onset - distance;
    for (Phases& shape : StimulusLists.Shape[entry]) shape = MakePhases(50 + entry);
  }
}

TEST(ListedStimuli, AtrialAndFarStimulusOfTwelveLeads) {
  StartPacemakerWindow(12);
  PlaceTemplate(kVentricularSpike, 2, MakePhases(60));
  CurrentComplex().RR = 251;
  List({190, 130, 45, 30});  // the first lies in the QRS before, the last is too near
  FindPacingStimulus(kCurrentComplex);
  EXPECT_EQ(CurrentComplex().PCandidateDistance[kFarSpike], 130);
  EXPECT_EQ(CurrentComplex().PCandidateDistance[kAtrialSpike], 45);
  EXPECT_EQ(CurrentComplex().PCandidateComponents[3][kAtrialSpike][1], 53);
  EXPECT_EQ(PCandidateLeadCount, 3);
}

TEST(ListedStimuli, StimulusOfAtrialShapeMakesWayForTheNearestOne) {
  StartPacemakerWindow(12);
  PlaceStimulus(kCurrentComplex, kVentricularSpike, 32);
  CurrentComplex().PTemplateChoice[kVentricularSpike] = kAtrialSpike;
  List({44, 19, -19, -20});
  ReassignStimulusCandidates(kCurrentComplex);
  EXPECT_EQ(CurrentComplex().PCandidateDistance[kAtrialSpike], 32);
  // The listed stimuli 19 samples before and 19 behind the onset are equally near. The one behind
  // takes the ventricular place, which the stimulus at 32 has left for the atrial one.
  EXPECT_EQ(CurrentComplex().PCandidateDistance[kVentricularSpike], -19);
  EXPECT_EQ(CurrentComplex().PCandidateComponents[1][kAtrialSpike][1], 51);
  EXPECT_EQ(CurrentComplex().PCandidateComponents[4][kVentricularSpike][1], 0);
}

}  // namespace
}  // namespace ecg::pacing
