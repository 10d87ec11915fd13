/*
 * Checks the class and subtype that a beat gets from its stimuli, timing, form and width. One
 * group of tests starts from the patient's own steady rhythm, the other from a ventricle that has
 * been paced for a while. Small helpers then change single properties of the beat under analysis,
 * and ClassifyPacedBeat reads them from the global window. The last tests look at what it changes
 * besides: the onset, the lead codes, the stimulus template, the counters and the neighbouring
 * beats.
 */
#include "monitoring/current_beat.h"
#include "monitoring/p_waves/p_wave_analysis.h"
#include "monitoring/pacing/paced_window.h"

namespace ecg::pacing {
namespace {

/// Class and subtype.
using Result = std::pair<int, int>;
constexpr Result kUntouched{kNormalBeat, kNoSubtype};
constexpr Result kVentricular{kPacedBeat, kVentricularPacing};
constexpr Result kUnconfirmed{kUnconfirmedPacedBeat, kVentricularPacing};
constexpr Result kPseudofusion{kPseudofusionBeat, kVentricularPacing};
constexpr Result kSpikeArtefact{kArtefactBeat, 3};

Result ResultOf(int beat) { return {BeatClasses[beat], BeatSubtype[beat]}; }
Result Classify() {
  ClassifyPacedBeat();
  return ResultOf(CurrentBeat);
}

QrsComplex& Beat() { return CurrentComplex(); }
// The distance counts back from the onset of the QRS in samples. A negative one therefore lies
// within the QRS, and 0 means that there is no stimulus.
void Ventricular(int distance, int size = 60) {
  PlaceStimulus(kCurrentComplex, kVentricularSpike, distance, MakePhases(size));
}
void Atrial(int distance) { PlaceStimulus(kCurrentComplex, kAtrialSpike, distance), PCandidateLeadCount = 2; }
void Width(int width) { Beat().Measures[kQrsMeasure] = width; }
// The beat under analysis lies within this range, so its own RR changes as well.
void Regular(int rr) {
  for (int complex = kNewComplex; complex <= kPreviousComplex; ++complex) ComplexWindow[complex].RR = rr;
}
void Formless() { Beat().MatchStatus = kNoFormMatch; }
// The form is not only unmatched but also far from the paced one, which sets this apart from
// Formless.
void Strange() { Formless(), Beat().FormMatches[kChangedForm].Difference = 1001; }

void StartOwnRhythm() { StartPacemakerWindow(3); }

/// The ventricle has been paced for a while, with a QRS of 40 samples.
void StartPacedRhythm(int lead_count = 3) {
  StartPacemakerWindow(lead_count);
  CurrentForm = kChangedForm;
  AtrialState = kVentricularPacing;
  PacingStatistics.StateConfirmBeats[kVentricularPacing] = 21;
  FormTable[kChangedForm].Measures[kQrsMeasure] = 40;
  // The steady window leaves the beat matching the main form. The paced form is kept as
  // kChangedForm here, so the two matches change places.
  std::swap(Beat().FormMatches[kMainForm], Beat().FormMatches[kChangedForm]);
  for (LeadElements& widths : Beat().SetC) widths[kTopElement] = 15;
  Width(40);
  Ventricular(2);
}

// Many cases come in pairs on either side of a limit. In a QRS of 40 a stimulus 12 samples after
// the onset still confirms the pacing, and one at 13 does not. With a paced interval of 200 an RR
// of 149 is early, while 150, exactly three quarters, is not.
TEST(PacedBeats, AmongPacedBeats) {
  // The lambda supplies the default lead count, which a plain reference to the function would not
  // carry along.
  ExpectCases<Result>(
      [] { StartPacedRhythm(); }, Classify,
      {
          {"paced", [] {}, kVentricular},
          {"in both chambers", [] { Atrial(45); }, {kPacedBeat, kDualPacing}},
          {"a lone stimulus near the QRS", [] { Ventricular(0), Atrial(20); }, kVentricular},
          {"by its timing", [] { Ventricular(0); }, kVentricular},
          {"neither stimulus nor timing", [] { Ventricular(0), Beat().RR = 181; }, kUntouched},
          {"in a fast, regular rhythm", [] { Ventricular(0), Regular(130); }, kVentricular},
          {"too fast for a pacemaker", [] { Ventricular(0), Regular(90); }, kUntouched},
          {"stimulus within the QRS", [] { Ventricular(-12); }, kVentricular},
          {"too deep within it", [] { Ventricular(-13); }, kUnconfirmed},
          {"deep within a far wider one", [] { Ventricular(-16), Width(53); }, kSpikeArtefact},
          {"either form", [] { Beat().MatchStatus = kEitherMainFormMatch; }, kVentricular},
          {"either form, narrow", [] { Beat().MatchStatus = kEitherMainFormMatch, Width(25); }, kUnconfirmed},
          {"own form", [] { Beat().MatchStatus = kOtherMainFormMatch, Width(22); }, kPseudofusion},
          {"unknown form", [] { Formless(); }, kVentricular},
          {"fusion", [] { Formless(), Width(29), Beat().SetC[1][kTopElement] = 14; }, kUnconfirmed},
          {"own width", [] { Formless(), Width(25); }, kPseudofusion},
          {"strange", [] { Strange(); }, {kPacedBeat, kNoPacing}},
          {"strange in noise", [] { Strange(), Beat().ComplexNoiseTotalMid = 41; }, {kArtefactBeat, kNoSubtype}},
          {"extrasystole", [] { Strange(), Beat().RR = 180, LatestComplex().RR = 220; }, kUntouched},
          {"squeezed in", [] { Formless(), Beat().RR = 100, LatestComplex().RR = 110; }, kSpikeArtefact},
          {"early", [] { Beat().RR = 149; }, {kEarlyPacedBeat, kVentricularPacing}},
          {"not early enough", [] { Beat().RR = 150; }, kVentricular},
          {"early in noise", [] { Beat().RR = 149, MaxWaveAmplitude[1] = 81; }, {kArtefactBeat, kVentricularPacing}},
          {"early with two leads", [] { StartPacedRhythm(2), Beat().RR = 149; }, {kEarlyPacedBeat, kVentricularPacing}},
          {"form lost in noise", [] { Formless(), MaxWaveAmplitude[1] = MaxWaveAmplitude[2] = 61; }, kSpikeArtefact},
          {"spikes in unusable leads", [] { Beat().RR = 181, Beat().LeadCodes.Fill(kUsableLead); }, kSpikeArtefact},
          {"the list has no stimulus", [] { Ventricular(0), PacingFileOpen = 1; }, kUntouched},
      });
}

// An atrial stimulus needs time to be conducted: at 31 samples before the QRS it counts, at 30 it
// stays unconfirmed. One at 75 with an RR of 125 is only 50 behind the onset of the beat before,
// and so is not credited with this one.
TEST(PacedBeats, AmongOwnBeats) {
  ExpectCases<Result>(
      StartOwnRhythm, Classify,
      {
          {"no stimulus", [] {}, kUntouched},
          {"stimulus in the QRS", [] { Ventricular(-3); }, kPseudofusion},
          {"too small to be one", [] { Ventricular(-3, 45); }, {kNormalBeat, kVentricularPacing}},
          {"it has changed the form", [] { Ventricular(2), driver::SetMatch(2, kCurrentFormMatch, 299, 200); },
           kUnconfirmed},
          {"first paced beat", [] { Ventricular(2), Formless(), Width(26); }, kVentricular},
          {"late for it", [] { Ventricular(-2), Formless(), Width(31); }, kPseudofusion},
          {"atrial", [] { Atrial(31); }, {kPacedBeat, kAtrialPacing}},
          {"taken for ventricular", [] { Ventricular(32); }, {kPacedBeat, kAtrialPacing}},
          {"too near to have conducted", [] { Atrial(30); }, {kUnconfirmedPacedBeat, kAtrialPacing}},
          {"nearer to the beat before", [] { Atrial(75), Beat().RR = 125; }, {kPacedBeat, kNoPacing}},
          {"ventricular pacemaker", [] { Atrial(40), PacingChamber = kVentricularPacing; }, kUntouched},
          {"no capture", [] { Beat().PCandidateDistance[kFarSpike] = 125; }, {kMissedStimulusBeat, kNoSubtype}},
      });
}

TEST(PacedBeats, StimulusShortlyAfterAnOwnBeatMarksThatOne) {
  StartOwnRhythm();
  AtrialState = kDualPacing;
  // With an RR of 200, a spike 126 before this beat falls 74 after the onset of the previous one,
  // which is why the verdict goes there.
  Beat().PCandidateDistance[kFarSpike] = 126;
  EXPECT_EQ(Classify(), kUntouched);
  EXPECT_EQ(ResultOf(PreviousBeat), kPseudofusion);
}

TEST(PacedBeats, OnsetMovesToTheEarliestLeadBehindTheStimulus) {
  StartPacedRhythm();
  // The stimulus stands at 1394, so the onset of lead 1 is passed over as the spike itself and
  // 1395 of lead 2 is the earliest that counts.
  Ventricular(6);
  Beat().PCandidateDistance[kAtrialSpike] = 5;
  Beat().WavePoints[1][kOnsetPoint] = 1394;  // the stimulus itself
  Beat().WavePoints[2][kOnsetPoint] = 1395;
  EXPECT_EQ(Classify(), kVentricular);
  EXPECT_EQ(Beat().Onset, 1395);
  EXPECT_EQ(Beat().Measures[kQtMeasure], 105);
  // The onset has moved 5 samples forward, which leaves 6 - 5 = 1 for the ventricular stimulus.
  // The atrial one would come to 5 - 5 = 0, but is held at 1, because 0 would mean no stimulus.
  EXPECT_EQ(Beat().PCandidateDistance[kAtrialSpike], 1);
  EXPECT_EQ(Beat().PCandidateDistance[kVentricularSpike], 1);
  EXPECT_EQ(LastStimulusPosition, 1395);
}

TEST(PacedBeats, SpoiltLeadsLoseTheirCodes) {
  StartPacedRhythm();
  Ventricular(2, 300);
  // The third phase now exceeds the first, 300, in size. Lead 3 keeps the plain stimulus of 300
  // and its code, so that height alone does no harm.
  Beat().PCandidateComponents[1][kVentricularSpike][2] = -301;
  FormTable[kChangedForm].SetB[2][kQrsEndElement] = 40;
  LatestComplex().LeadCodes[2] = kMissingLead;
  CommonOnsetSlope[2][kFromPreviousBeat] = -0.5F;
  EXPECT_EQ(Classify(), kVentricular);
  EXPECT_EQ(Beat().LeadCodes[1], kUsableLead);
  EXPECT_EQ(Beat().LeadCodes[2], kDroppedLead);
  EXPECT_EQ(Beat().LeadCodes[3], kCleanLead);
}

TEST(PacedBeats, RepeatedBeatsAreCountedAndTeachTheTemplate) {
  StartPacedRhythm();
  Beat().SameAsPrevious = 1;
  Beat().PPreviousMatch[kVentricularSpike] = kVentricularSpike;
  ClassifyPacedBeat();
  EXPECT_EQ(PTemplates.PTemplatePeak[1][kVentricularSpike], 60);
  // There is no atrial stimulus yet, so the delay is 0 - 2.
  EXPECT_EQ(PTemplates.PTemplatePosition[kDelayBetweenStimuli], -2);

  Ventricular(2, 120);
  Atrial(45);
  ClassifyPacedBeat();
  // The template moves only a sixth of the way to the new peak: 60 + (120 - 60) / 6 = 70.
  EXPECT_EQ(PTemplates.PTemplatePeak[1][kVentricularSpike], 70);
  EXPECT_EQ(PacingStatistics.StimulusBeatCount[kVentricularPacing], 1);
  EXPECT_EQ(PacingStatistics.StimulusBeatCount[kDualPacing], 1);
  EXPECT_EQ(PacingStatistics.StateConfirmBeats[kVentricularPacing], 22);
  EXPECT_EQ(PacingStatistics.StateConfirmBeats[kDualPacing], 0);
}

TEST(PacedBeats, EarlyComplexAtAListedAtrialStimulus) {
  const auto start = [] {
    StartPacedRhythm();
    PacingFileOpen = 1;
    AtrialState = kDualPacing;
    Formless();
    Width(22);
    Beat().RR = 174;
    Beat().PTemplateChoice[kVentricularSpike] = kAtrialSpike;
    PTemplates.PTemplatePosition[kDelayBetweenStimuli] = 40;
    LatestComplex().PCandidateDistance[kFarSpike] = 160;
  };
  start();
  EXPECT_EQ(Classify(), Result(kPseudofusionBeat, kDualPacing));
  EXPECT_EQ(LatestComplex().PCandidateDistance[kFarSpike], 0);

  // The window is built anew, because the first verdict has already cleared the far spike of the
  // latest complex.
  start();
  driver::ShapeAllLeads(Beat(), 49, 10);
  EXPECT_EQ(Classify(), kSpikeArtefact);
}

}  // namespace
}  // namespace ecg::pacing
