/*
 * Checks the references taken from the parameters of the ECG at rest: the offsets of the typical
 * beat, the reference RR and the starting P wave. The tests write parameters in seconds into the
 * row of the record or of a lead, call SetRecordReferences and read the global tables, which count
 * in samples.
 */
#include "start/record_references.h"

#include "monitoring/p_waves/p_reference.h"
#include "rest_tables.h"

namespace ecg::start_pass {
namespace {

TEST(RecordReferences, PlaceTheTypicalBeat) {
  // At 250 Hz a PQ of 0.16 s gives 40 samples. One of 0.35 s would give 87.5 and is held at 75,
  // and one of 0.05 s would give 12.5 and is raised to 25. Without a QT, ExpectedQt takes its
  // place: 90, or 72 at 200 Hz.
  const struct {
    const char* what;
    float pq, qt;
    bool has_250_hz;
    Numbers offsets;
  } cases[] = {
      {"as measured", 0.16F, 0.4F, true, {-40, 0, 24, 0, 100, 40}},
      {"a long PQ", 0.35F, 0.4F, true, {-75, 0, 24, 0, 100, 40}},
      {"a short PQ", 0.05F, 0.4F, true, {-25, 0, 24, 0, 100, 40}},
      {"nothing measured", 0, 0, true, {-42, 0, 24, 0, 90, 40}},
      {"the same at 200 Hz", 0, 0, false, {-34, 0, 19, 0, 72, 40}},
  };
  for (const auto& c : cases) {
    FillRestTables({2}, c.has_250_hz);
    ExpectedQt = 90;
    SetParameters(EcgResult.Parameters[kRecordRow], {{EcgParameter::kPq, c.pq}, {EcgParameter::kQt, c.qt}});
    SetRecordReferences();
    EXPECT_EQ(NumbersOf(WaveOffsets), c.offsets) << c.what;
    EXPECT_EQ(ReferenceRR, c.has_250_hz ? 200 : 160);
  }
}

TEST(RecordReferences, TakeTheLongestDurationsWhenTheLeadsHaveNoneInCommon) {
  FillRestTables({2, 11});
  ExpectedQt = 90;
  SetParameters(EcgResult.Parameters[kRecordRow], {{EcgParameter::kQrs, 0}, {EcgParameter::kQt, 0}});
  SetParameters(EcgResult.Parameters[2], {{EcgParameter::kQrs, 0.08F}, {EcgParameter::kQt, 0.48F}});
  SetParameters(EcgResult.Parameters[11], {{EcgParameter::kQrs, 0.072F}, {EcgParameter::kQt, 0.4F}});
  SetRecordReferences();
  // Lead 2 has the longer durations: 0.08 s is 20 samples and 0.48 s is 120. The QT gives way only
  // to a larger ExpectedQt, as with 130 below.
  EXPECT_EQ(WaveOffsets[kQrsDuration], 20);
  EXPECT_EQ(WaveOffsets[kTEnd], 120);
  ExpectedQt = 130;
  SetRecordReferences();
  EXPECT_EQ(WaveOffsets[kTEnd], 130);
}

TEST(RecordReferences, ChooseThePType) {
  // Polarity 0 means undecided and keeps the sinus type. A P of exactly 1.0 with three leads, or
  // 2.0 with twelve, is still undecided, and so is 2.0 against 2.5, while 1.0 against 1.3 counts
  // as negative.
  const struct {
    int leads;
    float positive, negative;
    int polarity, type;
  } cases[] = {{3, 1.0F, 0, 0, kSinusP},    {3, 1.1F, 0, 1, kSinusP},  {3, 1.0F, 1.3F, 2, kLowAtrialP},
               {3, 2.0F, 2.5F, 0, kSinusP}, {12, 0, 2.0F, 0, kSinusP}, {12, 0, 2.1F, 2, kLowAtrialP}};
  for (const auto& c : cases) {
    // Both lists begin with 2, 7 and 11, so place 3 of RestPNegative is lead 11 in each case.
    FillRestTables(c.leads == 3 ? Numbers{2, 7, 11} : Numbers{2, 7, 11, 1, 3, 4, 5, 6, 8, 9, 10, 12});
    EcgResult.Parameters[2][EcgParameter::kPositiveP] = c.positive;
    EcgResult.Parameters[11][EcgParameter::kNegativeP] = c.negative;
    EcgResult.Parameters[kRecordRow][EcgParameter::kPDuration] = 0.1F;
    SetRecordReferences();
    SetStartPWave();
    EXPECT_EQ((Numbers{PPolarity, CurrentPType, PendingCopyType}), (Numbers{c.polarity, c.type, c.type}))
        << c.positive << " against " << c.negative;
    EXPECT_EQ(PReferenceTable[c.type].RefPQ, 40);
    EXPECT_EQ(PReferenceTable[c.type].RefPDuration, 25);
    EXPECT_EQ(MonitoringResult.RestPNegative[3], -c.negative);
  }
}

}  // namespace
}  // namespace ecg::start_pass
