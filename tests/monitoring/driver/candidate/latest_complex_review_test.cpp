/*
 * Checks how ReviewLatestComplex judges complex 1 once a candidate follows it. It drops complex 1,
 * leaves it in peace or hands both over to the choice between them. The start is a large complex
 * without a form in the middle of an interval, and each row adds a reason for or against it; with
 * a single lead, size, distance and steepness have to decide.
 */
#include "monitoring/driver/steady_window.h"

namespace ecg::driver {
namespace {

/// Complex 1 has no form and splits an interval.
void StartWithSplitInterval(int lead_count) {
  StartSteadyWindow(lead_count);
  // 105 + 95 = 200: without complex 1 the candidate would be exactly on time, which makes complex
  // 1 suspect.
  SpaceComplexes({200, 200, 105, 95});
  MakeFormless(kLatestComplex);
}

// The cases call their function without arguments, so the empty argument is supplied here.
Stage Review() { return ReviewLatestComplex({}); }

TEST(LatestComplexReview, SeveralLeads) {
  ExpectCases<Stage>(
      [] { StartWithSplitInterval(3); }, Review,
      {
          {"large and clean", [] {}, Stage::kChooseBetweenComplexes},
          {"steady rhythm",
           [] {
             // Complex 1 comes after 200 like the beats before it, so its missing form alone is no
             // reason to doubt it.
             SpaceComplexes({200, 200, 200, 249});
           },
           Stage::kTrimSingleLeadOnset},
          {"one of an early pair", [] { LatestComplex().EarlyPairFlag = 1; }, Stage::kTrimSingleLeadOnset},
          {"a stimulus with nothing behind it", [] { PacemakerFlag = 1; }, Stage::kDropLatest},
          {"small", [] { ShapeAllLeads(LatestComplex(), 25, 10); }, Stage::kDropLatest},
          {"small, but with room for a beat",
           [] {
             // Without complex 1 a gap of 260 would remain instead of 200. A size that costs it
             // its place in the row above is therefore left to the choice.
             ShapeAllLeads(LatestComplex(), 25, 10), SpaceComplexes({200, 200, 130, 130});
           },
           Stage::kChooseBetweenComplexes},
          {"T wave of the beat before", [] { LatestComplex().TWaveLikeness = kWeakTWaveMatch; },
           Stage::kDropLatestUnmerged},
          {"weak in two leads", [] { LatestComplex().LeadCodes[1] = LatestComplex().LeadCodes[2] = kUnsteadyLead; },
           Stage::kDropLatest},
          {"weak in one lead", [] { LatestComplex().LeadCodes[1] = kUnsteadyLead; }, Stage::kChooseBetweenComplexes},
          {"merely good", [] { LatestComplex().LeadCodes.Fill(kGoodLead); }, Stage::kChooseBetweenComplexes},
          {"merely good, fast heart", [] { LatestComplex().LeadCodes.Fill(kGoodLead), ReferenceRR = 174; },
           Stage::kDropLatest},
          {"weak, but the candidate has no form either",
           [] { LatestComplex().LeadCodes.Fill(kUnsteadyLead), MakeFormless(kNewComplex); },
           Stage::kChooseBetweenComplexes},
      });
}

TEST(LatestComplexReview, SingleLead) {
  // The start has 95 samples between the two complexes, and the row with 94 shows that one sample
  // less is already too close.
  ExpectCases<Stage>([] { StartWithSplitInterval(1); }, Review,
                     {
                         {"large and steep", [] {}, Stage::kChooseBetweenComplexes},
                         {"small", [] { ShapeAllLeads(LatestComplex(), 25, 10); }, Stage::kDropLatest},
                         {"within a QT", [] { NewComplex().RR = 94; }, Stage::kDropLatest},
                         {"slow wave",
                          [] {
                            // The S point 37 samples behind the onset makes a wave of 110 that is
                            // high but slow, so height alone does not save it.
                            ShapeAllLeads(LatestComplex(), 110, 0),
                                LatestComplex().WavePoints[1][kSPoint] = LatestComplex().Onset + 37;
                          },
                          Stage::kDropLatest},
                     });
}

}  // namespace
}  // namespace ecg::driver
