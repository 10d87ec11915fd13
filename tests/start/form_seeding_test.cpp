/*
 * Checks how the form table gets its first contents from the ECG at rest, either from the averaged
 * measurements of the record or from single cycles. The marks pick the cycles of the main form (1)
 * and the changed form (2), and the tables of both are filled accordingly. FillRestTables and
 * SetRecordReferences have to run before any seeding, which is why the fixture calls them and the
 * last test repeats them in its loops. Form tables number the leads by their place in the list, so
 * leads 2, 7 and 11 are 1, 2 and 3.
 */
#include "start/form_seeding.h"

#include "monitoring/p_waves/p_reference.h"
#include "rest_tables.h"
#include "start/record_references.h"
#include "start/template_statistics.h"

namespace ecg::start_pass {
namespace {

using P = EcgParameter;

class FormSeeding : public testing::Test {
 protected:
  FormSeeding() {
    FillRestTables();
    SetRecordReferences();
  }

  static void SetWaves(auto& row) {
    // Amplitudes are stored tenfold and durations in samples of 4 ms: R = 12 becomes 120, the Q
    // duration of 0.02 s becomes 5 and the QRS of 0.088 s becomes 22.
    SetParameters(row, {{P::kQ, 0.5F}, {P::kR, 12}, {P::kS, 3}, {P::kQDuration, 0.02F}, {P::kRWidth, 0.04F}});
    SetParameters(row, {{P::kSWidth, 0.028F}, {P::kPositiveT, 2}, {P::kNegativeT, 2}, {P::kQrs, 0.088F}});
  }
  // With these values the row 40, 30, 120 is expected in SetA: first R, first S, second R.
  static void SplitR(auto& row) { SetParameters(row, {{P::kFirstR, 4}, {P::kSecondR, 12}, {P::kFirstS, 3}}); }

  const FormRecord& main_ = FormTable[kMainForm];
};

TEST_F(FormSeeding, TakesTheMeasurementsOfTheRecord) {
  for (const int lead : {2, 7, 11}) SetWaves(EcgResult.Parameters[lead]);
  SplitR(EcgResult.Parameters[7]);
  CycleTPolarity[7].Fill(-1);
  // Lead 7 loses one cycle and keeps the others, whereas no cycle of lead 11 is delineated, so its
  // histograms stay empty and its lead code stays 0.
  CycleRejected[7][1] = kCycleRejected;
  CycleRejected[11].Fill(kCycleNotDelineated);
  SetParameters(EcgResult.Parameters[7], {{P::kPositiveP, 0.75F}, {P::kNegativeP, 0.25F}, {P::kPDuration, 0.1F}});
  EcgResult.LeadCodes[7][EcgLeadCode::kNotchedP] = WaveCode::kTwoHumps;

  SeedFormsFromRecord(MarksOf("1111100000"));

  EXPECT_EQ(NumbersOf(main_.SetA[1]), (Numbers{0, 5, 120, 30, 0, 0, 0, 0, 20, 0, 0, 0, 100, 120, 30, 0}));
  EXPECT_EQ(NumbersOf(main_.SetB[1]), (Numbers{0, 5, 0, 0, 0, 0, 22, 0, 0, 0, 100, 0, 12, 0, 0, 0}));
  EXPECT_EQ(NumbersOf(main_.SetC[1]), (Numbers{0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8, 10, 7, 0}));
  EXPECT_EQ(main_.HistogramsC[1][kRElement].Max, 10);
  EXPECT_EQ(main_.HistogramsA[1][kSecondTElement].Count, 1);
  // A negative T polarity puts the negative T first and keeps the positive one behind it, where
  // lead 2 shows the positive T alone.
  EXPECT_EQ(NumbersOf(main_.SetA[2]), (Numbers{0, 5, 40, 30, 120, 0, 0, 0, -20, 20, 0, 0, 100, 120, 30, 0}));
  EXPECT_EQ(main_.HistogramsC[2][kRElement].Max, 0);
  EXPECT_EQ(NumbersOf(main_.SetB[3]), (Numbers{0, 5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})) << "no cycles";
  EXPECT_EQ(main_.HistogramsA[3][kSwingElement].Count, 0);
  EXPECT_EQ((Numbers{main_.FormLeadCodes[1], main_.FormLeadCodes[3]}), (Numbers{kUsableFormLead, 0}));

  EXPECT_EQ(main_.ComplexCount, 5);
  EXPECT_EQ(NumbersOf(main_.Measures), (Numbers{0, 24, 100, 0}));
  EXPECT_EQ((Numbers{TrackedQt, MeanRR, PacedRR}), (Numbers{100, 200, 0}));
  // The QT of 100 samples is 0.4 s.
  EXPECT_EQ(MonitoringResult.RestQt, 0.4F);
  const PReference& p = PReferenceTable[kSinusP];
  // Tenfold, 0.75 and 0.25 are 7.5 and 2.5, stored as 8 and 2 because halves go to the even
  // number. The swing is taken from the unrounded sum of 1.0, and 0.1 s are 25 samples.
  EXPECT_EQ((Numbers{p.RefPositive[2], p.RefNegative[2], p.RefSwing[2], p.RefLeadPDuration[2], p.RefLeadValid[2],
                     p.RefNotchVotes[2], p.RefNotchVotes[1]}),
            (Numbers{8, 2, 10, 25, 1, 10, 0}));
}

TEST_F(FormSeeding, AveragesSingleCycles) {
  for (int cycle = 1; cycle <= 4; ++cycle) {
    SetWaves(CycleParameters[2][cycle]);
    // The Q of 9 belongs to the cycle rejected below and must not count. The other three average
    // 0.55 / 3 = 0.183, tenfold 1.83, which is stored as 2.
    CycleParameters[2][cycle][P::kQ] = Table<float, 1, 4>{0.1F, 0.2F, 0.25F, 9}[cycle];
    QrsPointTable[kTroughAfterR][2][cycle] = OnsetOf(cycle) + 40;
  }
  SplitR(CycleParameters[2][3]);
  CycleRejected[2][4] = kCycleRejected;
  // The rejection concerns a lead and not the whole cycle, so this QT still enters the mean: (3 *
  // 100 + 120) / 4 = 105. For the same reason four complexes are counted but only three R waves.
  CycleQt[kRestPass][4] = 120;
  CycleRejected[7].Fill(kCycleRejected);

  CalcTemplateStats(MarksOf("1111222222"), kMainFormCycle);

  EXPECT_EQ(NumbersOf(main_.SetA[1]), (Numbers{0, 2, 40, 30, 120, 0, 0, 0, -20, 0, 0, 0, 100, 120, 30, 0}));
  EXPECT_EQ(NumbersOf(main_.SetB[1]), (Numbers{0, 5, 0, 0, 0, 0, 22, 0, 0, 0, 0, 0, 4, 0, 0, 0}));
  EXPECT_EQ(NumbersOf(main_.SetC[1]), (Numbers{0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 25, 10, 7, 0}));
  EXPECT_EQ(main_.HistogramsA[1][kRElement].Count, 3);
  EXPECT_EQ(NumbersOf(main_.SetA[2]), Numbers(16, 0));
  EXPECT_EQ(NumbersOf(main_.Measures), (Numbers{0, 24, 105, 0}));
  EXPECT_EQ(main_.ComplexCount, 4);
  EXPECT_EQ(AbortFlag, 0);
}

TEST_F(FormSeeding, NeedsAQrsDuration) {
  WaveOffsets[kQrsDuration] = 0;
  SeedFormsFromRecord(MarksOf("1"));
  EXPECT_EQ(AbortFlag, 1);

  // The flag isn't cleared by seeding, so it is lowered by hand to show that the second call
  // raises it.
  AbortFlag = 0;
  CycleParameters[11][2][P::kQrs] = 0;
  SeedOwnAndPacedForms(MarksOf("12"));
  EXPECT_EQ(AbortFlag, 1);
}

TEST_F(FormSeeding, StartsWithTheFormOfMoreCycles) {
  const struct {
    const char* marks;
    int form;
    bool both;
  } cases[] = {{"2211", kMainForm, true}, {"221", kChangedForm, true}, {"211", kMainForm, false}};
  // A tie of two against two starts with the main form. A single changed cycle, as in "211", isn't
  // enough for both forms to count as established, but a single main cycle, as in "221", is.
  for (const auto& c : cases) {
    for (const bool paced : {false, true}) {
      FillRestTables();
      SetRecordReferences();
      CycleQt[kRestPass][1] = CycleQt[kRestPass][2] = SmallInt(110);
      StartConductionCode = kPreExcitation;
      EcgResult.RecordCodes[EcgRecordCode::kTransientConduction] = 4;
      (paced ? SeedOwnAndPacedForms : SeedFormsFromRecord)(MarksOf(c.marks));

      SCOPED_TRACE(std::string(c.marks) + (paced ? " paced" : " transient"));
      // The alternate is written as -1 - form, so 0 goes with -1 and the other way round.
      EXPECT_EQ((Numbers{CurrentForm, AlternateForm}), (Numbers{c.form, -1 - c.form}));
      EXPECT_EQ(paced ? BothMainForms : ConductionChangeEstablished, c.both);
      // With pacing the tracked QT follows the starting form, which may be the 110 of the first
      // two cycles; after a transient change it stays with the main form.
      EXPECT_EQ(TrackedQt, FormTable[paced ? c.form : kMainForm].Measures[kQtMeasure]);
      EXPECT_EQ(FormTable[kChangedForm].Measures[kQtMeasure], 110);
      EXPECT_EQ(StartConductionCode == kNormalConduction, !paced && c.form == kMainForm);
    }
  }
}

}  // namespace
}  // namespace ecg::start_pass
