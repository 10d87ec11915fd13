/*
 * Draws T and U waves behind the QRS complexes of an artificial rhythm, or plants finished lead
 * results, and checks what MeasureComplexLeads makes of them. All of it works on global state:
 * StartRhythm sets up the windows and references, then a test adds its waves and overrides, and
 * the measurement runs last. Amplitudes come back in SetA, distances from the onset in SetB,
 * durations and slopes in SetC, and the QT of the whole complex in Measures.
 */
#include "monitoring/measurement/complex_measurement.h"

#include <gtest/gtest.h>

#include <vector>

#include "monitoring/measurement/drawn_rhythm.h"

namespace ecg {
namespace {

using namespace drawn_rhythm;

int Amplitude(int element, int lead = 1) { return CurrentComplex().SetA[lead][element]; }
int Distance(int element, int lead = 1) { return CurrentComplex().SetB[lead][element]; }
void MeasureCurrent() { MeasureComplexLeads(kCurrentComplex, kUnsteadyLead); }

TEST(ComplexMeasurement, FindsPhasesAndBoundsOfT) {
  struct Case {
    const char* what;
    std::vector<Corner> t;  // from the onset
    int first, second, begin, end;
  };
  const Case cases[] = {
      {"upright", {{50, 0}, {80, 60}, {104, 0}}, 60, 0, 50, 104},
      {"inverted", {{50, 0}, {80, -60}, {104, 0}}, -60, 0, 50, 104},
      {"biphasic", {{44, 0}, {62, -36}, {86, 36}, {104, 0}}, -36, 36, 44, 104},
      {"a ripple of ST is no phase", {{38, 0}, {44, -6}, {50, 0}, {80, 60}, {104, 0}}, 60, 0, 44, 104},
      {"a shoulder is no end", {{40, 0}, {60, 80}, {70, 45}, {84, 45}, {100, 0}}, 80, 0, 40, 100},
  };
  // Each case is copied, because its corners are shifted from distances to window positions below.
  for (Case c : cases) {
    SCOPED_TRACE(c.what);
    StartRhythm(1);
    for (Corner& corner : c.t) corner.sample += kOnset;
    Draw(1, c.t);
    MeasureCurrent();
    EXPECT_NEAR(Amplitude(kFirstTElement), c.first, 5);
    EXPECT_NEAR(Amplitude(kSecondTElement), c.second, 5);
    EXPECT_NEAR(Distance(kStElement), c.begin, 4);
    EXPECT_NEAR(Distance(kTEndElement), c.end, 3);
    const LeadElements& durations = CurrentComplex().SetC[1];
    EXPECT_EQ(durations[kFirstTElement] + durations[kSecondTElement], Distance(kTEndElement) - Distance(kStElement));
    EXPECT_GT(durations[kTEndElement], 10);
    EXPECT_EQ(CurrentComplex().Measures[kQtMeasure], Distance(kTEndElement));
    EXPECT_EQ(CurrentComplex().TEnd, kOnset + Distance(kTEndElement));
  }
}

TEST(ComplexMeasurement, TakesOnlyALowRoundWaveForU) {
  // A wave of 4 is taken for U and gets an end point; one of 8 or 40 leaves an amplitude near 0
  // and no end point.
  for (const auto& [height, expected] : {std::pair{4, 4}, {8, 0}, {40, 0}}) {
    StartRhythm(1);
    Draw(1, {{kOnset + 50, 0}, {kOnset + 80, 60}, {kOnset + 100, 0}});
    DrawWave(1, kOnset + 112, kOnset + 146, height);
    MeasureCurrent();
    EXPECT_NEAR(Amplitude(kUElement), expected, 1) << height;
    EXPECT_EQ(IsPosition(CurrentComplex().WavePoints[1][kUEndPoint]), expected > 0) << height;
  }
}

TEST(ComplexMeasurement, EndsAnInvertedTBeforeALateHump) {
  StartRhythm(1);
  // Replaces the 40 that StartRhythm has set, so it must follow that call, as must TrackedQt
  // below.
  CurrentPReference().RefPQ = 30;
  Draw(1, {{kOnset + 36, 0}, {kOnset + 56, -60}, {kOnset + 76, 0}});
  Draw(1, {{kOnset + 76, 0}, {kOnset + 84, 0}, {kOnset + 92, 4}, {kOnset + 100, 0}});
  Draw(1, {{kOnset + 104, 0}, {kOnset + 116, 10}, {kOnset + 132, 0}});
  TrackedQt = 125;
  MeasureCurrent();
  EXPECT_LT(Distance(kTEndElement), 116);
  EXPECT_NEAR(Amplitude(kFirstTElement), -58, 3);
  EXPECT_EQ(Amplitude(kSecondTElement), 0);
}

TEST(ComplexMeasurement, DoesNotTakeAnEarlyQrsForT) {
  StartRhythm(1);
  const int onset = NewComplex().Onset;
  Draw(1, {{onset + 36, 0}, {onset + 56, -40}, {onset + 76, 0}});
  Draw(1, {{onset + 84, 0}, {onset + 91, 200}, {onset + 98, 0}});
  // Lifts the signal by 1 from the end of T to the end of the early QRS. It steps back down at 98,
  // where LeadTEndEstimate is expected, while the measured QT still ends near 76.
  for (int i = onset + 76; i < onset + 98; ++i) PortionSignalWindow[1][i] += 1;
  NewComplex().RemeasureLead[1] = 1;
  MeasureComplexLeads(kNewComplex, 0);
  EXPECT_EQ(LeadTEndEstimate[1], onset + 98);
  EXPECT_NEAR(NewComplex().SetA[1][kFirstTElement], -38, 3);
  EXPECT_EQ(NewComplex().SetA[1][kSecondTElement], 0);
  EXPECT_NEAR(NewComplex().Measures[kQtMeasure], 76, 3);
}

TEST(ComplexMeasurement, AllowsMoreQtForEveryWideLeadOfTheNewestComplex) {
  StartRhythm(3);
  for (int lead = 1; lead <= 3; ++lead) {
    // The QRS gets 10, 20 and 30 samples wider, but lead 3 isn't marked for remeasuring. The
    // expected T end lies 100 + 10 + 13 = 123 samples behind the onset, and QT stays 0 as no T was
    // drawn.
    NewComplex().WavePoints[lead][kQrsEndPoint] += 10 * lead;
    NewComplex().RemeasureLead[lead] = lead < 3;
  }
  MeasureComplexLeads(kNewComplex, 0);
  EXPECT_EQ(NewComplex().TEnd, NewComplex().Onset + kQt + 10 + 13);
  EXPECT_EQ(NewComplex().Measures[kQtMeasure], 0);
}

TEST(ComplexMeasurement, LowersTheCodesOfLeadsThatCannotBeMeasured) {
  StartRhythm(3);
  Draw(1, {{kOnset + 20, 0}, {kOnset + 220, 240}});
  DrawWave(2, kOnset + 30, kOnset + 150, 420);
  DrawWave(3, kOnset + 30, kOnset + 150, 420);
  // This code has to survive the measurement, whereas lead 2 with the same wave drops from
  // kCleanLead to kUnsteadyLead.
  CurrentComplex().LeadCodes[3] = kSwingLead;
  TrackedQt = 140;
  MeasureCurrent();
  EXPECT_EQ(CurrentComplex().LeadCodes[1], kGoodLead);
  EXPECT_EQ(CurrentComplex().LeadCodes[2], kUnsteadyLead);
  EXPECT_EQ(CurrentComplex().LeadCodes[3], kSwingLead);
  EXPECT_EQ(Amplitude(kFirstTElement, 2), 0);
}

TEST(ComplexMeasurement, GivesUpWithoutRoomBeforeTheNextComplex) {
  StartRhythm(1);
  // 77 differs from the 100 of kQt, so a T end left alone can be told from one set anew.
  CurrentComplex().TEnd = kOnset + 77;
  LatestComplex().RR = 0;
  LatestComplex().Onset = kOnset;
  MeasureCurrent();
  EXPECT_EQ(CurrentComplex().LeadCodes[1], kCleanLead);
  EXPECT_EQ(CurrentComplex().TEnd, kOnset + 77);

  LatestComplex().Onset = kOnset - 1;
  MeasureCurrent();
  EXPECT_EQ(CurrentComplex().LeadCodes[1], kGoodLead);
  EXPECT_EQ(CurrentComplex().TEnd, kOnset + kQt);
}

struct LeadT {
  int qt, first, second = 0;
};

// Plants the T results of each lead instead of drawing waves and returns the QT of the complex.
// The second phase is put 20 samples before the end of T. The complex keeps its state afterwards,
// so a test can still look at its leads.
int AgreedQt(const std::vector<LeadT>& leads) {
  StartRhythm(static_cast<int>(leads.size()));
  QrsComplex& complex = CurrentComplex();
  int lead = 0;
  for (const LeadT& t : leads) {
    ++lead;
    complex.WavePoints[lead][kSecondTPoint] = kOnset + t.qt - 20;
    complex.WavePoints[lead][kTEndPoint] = kOnset + t.qt;
    complex.SetA[lead][kFirstTElement] = t.first;
    complex.SetA[lead][kSecondTElement] = t.second;
    complex.SetB[lead][kSecondTElement] = t.qt - 20;
  }
  MeasureComplexLeads(kCurrentComplex, 0);
  return complex.Measures[kQtMeasure];
}

TEST(ComplexMeasurement, LetsTheLeadsAgreeOnQt) {
  EXPECT_EQ(AgreedQt({{90, 30}, {110, 30}}), 90) << "the first of equal ones";
  // The larger amplitude of 40 loses to two leads whose QT differs by 2 samples.
  EXPECT_EQ(AgreedQt({{90, 40}, {110, 30}, {112, -30}}), 110) << "two that agree";
  EXPECT_EQ(AgreedQt({{90, 80, 5}, {110, 30}}), 110) << "the last phase counts";
  // With a tracked QT of 100, an amplitude of 1 at 125 beats one of 80 at 126.
  EXPECT_EQ(AgreedQt({{125, 1}, {126, 80}}), 125) << "too long a QT has no say";
  EXPECT_EQ(AgreedQt({{74, 80}}), 0);
}

TEST(ComplexMeasurement, DropsASmallLatePhaseWithoutATrace) {
  // QT remains 150 although the T end of the lead moves to 120. The phase of -15 is erased as
  // point, amplitude and distance.
  EXPECT_EQ(AgreedQt({{150, 80, -15}}), 150);
  EXPECT_EQ(CurrentComplex().WavePoints[1][kTEndPoint], kOnset + 120);
  EXPECT_EQ(CurrentComplex().WavePoints[1][kSecondTPoint], kNoPosition);
  EXPECT_EQ(Amplitude(kSecondTElement), 0);
  EXPECT_EQ(Distance(kSecondTElement), 0);
}

TEST(ComplexMeasurement, HoldsTheSlopeOfAFullScaleStep) {
  StartRhythm(1);
  Draw(1, {{kOnset + 50, 0}, {kOnset + 80, 60}, {kOnset + 104, 0}});
  PortionSignalWindow[1][kOnset + 24] = 3000;
  PortionSignalWindow[1][kOnset + 25] = -100;
  // Puts the QRS end right before the fall of 3100 units between two samples. The slope has to
  // stop at the lowest 16-bit value instead of wrapping round.
  CurrentComplex().WavePoints[1][kQrsEndPoint] = kOnset + 24;
  MeasureCurrent();
  EXPECT_EQ(CurrentComplex().SetC[1][kQrsEndElement], -32'768);
}

}  // namespace
}  // namespace ecg
