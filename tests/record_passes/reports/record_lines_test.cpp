/*
 * Checks which findings of a pass are worded as lines, with what importance, and how reporting
 * changes the limits for later passes. A test fills found_ and the global counters, then Report
 * clears the record and has AddRecordLines judge them at a given block. The limits and report
 * counts are globals that outlive a report, so calling Report again with the same findings shows
 * how they adapt or fall silent.
 */
#include "record_passes/reports/record_lines.h"

#include <functional>

#include "record_passes/conclusion_fixture.h"
#include "record_passes/episodes/fibrillation_episodes.h"
#include "record_passes/st_episodes/st_episodes.h"
#include "record_passes/trends/ectopy_counters.h"

namespace ecg::conclusion_test {
namespace {

class RecordLines : public ConclusionFixture {
 protected:
  // Leaves found_ untouched, so a test can report the same findings block after block. Only the
  // record is cleared here; moved limits stay in force for the next call.
  Lines Report(int block) {
    PassEndBlock = block;
    ClearConclusionRecord();
    AddRecordLines(found_);
    return LinesSoFar();
  }

  PassFindings found_;
};

TEST_F(RecordLines, WordsWhatLiesBeyondItsLimit) {
  const auto begins = [this](int rhythm) { found_.rhythm_onsets[rhythm].Note(7); };
  const struct {
    std::function<void()> find;
    Lines lines;
    int importance;
  } cases[] = {
      {[&] { begins(kPacedRhythm), begins(kSinusTachycardia); }, {}, 0},
      {[&] { ContinuationAfEpisodes = 1, begins(kAtrialRhythm); },
       {"Исключить фибрилляцию предсердий", "предсердный ритм"},
       1},
      {[&] {
         ContinuationAfEpisodes = 1, begins(kFibrillationRhythm), found_.fibrillation_rates.fast = {900, 150};
       },
       {"Фибрилляция (трепетание) предсердий"},
       2},
      {[&] {
         // The first number of the pair must exceed 750: with 750 a rate of 180 is passed over,
         // with 751 it is told.
         found_.rates.fast = {750, 180};
       },
       {},
       0},
      {[&] {
         // Both pairs hold the same rate, yet a single line results: the plain one here, the one
         // for fibrillation in the next case, where a ventricular rhythm has begun.
         found_.rates.fast = found_.fibrillation_rates.fast = {751, 180};
       },
       {"Тахикардия 180 уд/мин"},
       1},
      {[&] {
         begins(kVentricularRhythm), found_.rates.fast = found_.fibrillation_rates.fast = {751, 180};
       },
       {"Желудочковый ритм", "Тахиформа фибрилляции (трепетания) 180 уд/мин"},
       2},
      {[&] {
         found_.rates.slow = {751, 28};
       },
       {"Брадикардия 28 уд/мин"},
       1},
      {[&] {
         // One beat a minute less than the case before raises the importance from 1 to 2.
         found_.rates.slow = {751, 27};
       },
       {"Брадикардия 27 уд/мин"},
       2},
      {[&] {
         found_.fibrillation_rates.slow = {751, 27};
       },
       {"Брадиформа фибрилляции (трепетания) 27 уд/мин"},
       1},
      {[&] { found_.conduction_changes[kPreExcitation].Note(7); }, {"Преходящий синдром WPW "}, 2},
      {[&] { EctopyCounters[kVentricularRunCounter] = 1; }, {"Групповая желудочковая экстрасистолия "}, 2},
      {[&] { EctopyCounters[kVentricularCounter] = 2, UncertainVCount = 2; }, {}, 0},
      {[&] { EctopyCounters[kVentricularCounter] = 2, UncertainVCount = 3; },
       {"Желудочковая экстрасистолия   4 за 30 сек"},
       1},
      {[&] {
         // Nine ventricular extrasystoles get no count of their own here; the bigeminy is told
         // instead, beside the rhythm.
         begins(kVentricularRhythm),
             EctopyCounters[kVentricularCounter] = EctopyCounters[kVentricularBigeminyCounter] = 9;
       },
       {"Желудочковый ритм", "Желудочковая бигеминия"},
       2},
      {[&] { begins(kSupraventricularTachycardia), EctopyCounters[kSupraventricularCounter] = 9; },
       {"Наджелудочкова тахикардия"},
       2},
      {[&] {
         // Only the QT goes beyond its limit. A pause of exactly 1.8 s is still allowed, while the
         // 1.812 s of the next case is told, cut to two decimals.
         found_.longest = {{{1.8F}, {0.35F}, {0.45F}}};
       },
       {"Удлинённое QT 0.45сек"},
       1},
      {[&] { found_.longest[kPauseFinding] = {1.812F}; }, {"Максимальная пауза 1.81сек"}, 2},
      {[&] { StEpisodeRise[kElevation][2] = 8, StEpisodeRise[kDepression][2] = -8, found_.t_drops[2].fall = -20; },
       {},
       0},
      {[&] { StEpisodeRise[kElevation][2] = 12, found_.t_drops[2].fall = -21; },
       {"Подъём сегмента ST в отв.V2 на 1.2мм  порог_смещ=0.8",
        "Нарушение процессов реполяризации, углубление Т в отв.V2"},
       2},
      {[&] { StEpisodeRise[kDepression][2] = -10, found_.t_drops[2].fall = -21; },
       {"Снижение сегмента ST в отв.V2 на 1.0мм  порог_смещ=-0.8"},
       1},
  };
  for (const auto& c : cases) {
    StartAnew();
    LeadList[2] = kLeadV2;
    // StartAnew belongs to the base fixture and does not reset this member, so findings of the
    // case before would otherwise add lines to this one.
    found_ = {};
    c.find();
    EXPECT_EQ(Report(1), c.lines) << &c - cases;
    EXPECT_EQ(ConclusionRecord.Importance, c.importance) << &c - cases;
  }
}

TEST_F(RecordLines, ExtrasystolesAreCountedOverTheWholePass) {
  EctopyCounters[kVentricularCounter] = 111;
  // Ten blocks of 30 s make the 300 s in the line; the count is given as it stands and not scaled
  // to one block.
  EXPECT_EQ(Report(10), Lines{"Желудочковая экстрасистолия   111 за 300 сек"});
}

TEST_F(RecordLines, EachReportMovesItsLimitUpToABound) {
  found_.rates = {.fast = {900, 250}, .slow = {900, 20}};
  found_.longest[kPauseFinding] = {5.0F};
  found_.t_drops[1].fall = -50;
  EctopyCounters[kVentricularPairCounter] = 99;
  Report(1);
  // After a single report the bradycardia limit has gone from 40 to 38, and the T wave finding has
  // noted block 1 as its last report.
  EXPECT_EQ((Numbers{P_max_css, P_min_css, P_max[2], TAlarmBlocks[1]}), (Numbers{175, 38, 2, 1}));
  EXPECT_EQ((std::vector<float>{P_maxf[1], P_to[1], P_sm_to[1]}), (std::vector{2.0F, -3.5F, -2.5F}));

  EXPECT_EQ(Report(2).size(), 4U) << "no ectopy in two blocks running";
  for (int block = 3; block <= 20; ++block) Report(block);
  // Rates of 250 and 20 and a pause of 5 s still lie beyond these final limits, so it is the
  // bounds that stop the movement and not a lack of findings.
  EXPECT_EQ((Numbers{P_max_css, P_min_css, P_max[2]}), (Numbers{200, 30, 10}));
  EXPECT_EQ((std::vector<float>{P_maxf[1], P_to[1], P_sm_to[1]}), (std::vector{3.0F, -6.0F, -3.0F}));
}

TEST_F(RecordLines, RhythmsAndConductionFallSilent) {
  found_.rhythm_onsets[kDoubtfulAtrialRhythm].Note(7);
  found_.conduction_changes[kLeftBundleBranchBlock].Note(9);
  Numbers counts;
  for (int block = 1; block <= 5; ++block) counts.push_back(static_cast<int>(Report(block).size()));
  // The two findings have separate allowances: one is told in two reports, the other in four, and
  // the fifth report is empty although found_ has not changed.
  EXPECT_EQ(counts, (Numbers{2, 2, 1, 1, 0}));
}

TEST_F(RecordLines, TheSeventhLineIsNeitherAddedNorCounted) {
  for (int rhythm = kAtrialRhythm; rhythm <= kAberrantTachycardia; ++rhythm)
    found_.rhythm_onsets[rhythm].Note(10 * rhythm);
  // The slow rate and the elevation come after the rhythms, when the six places are already taken.
  found_.rates.slow = {900, 20};
  StEpisodeRise[kElevation][1] = 30;
  EXPECT_EQ(Report(1).back(), "AV-ритм");
  // LineBeats counts from 1, so entry 6 is the last line, begun at beat 10 * 8 = 80. What found no
  // room must leave no trace: the bradycardia limit is still 40, not 38, and the counts are 0, so
  // these findings can be told later.
  EXPECT_EQ((Numbers{ConclusionRecord.LineBeats[6], RhythmReportCounts[kVentricularRhythm], P_min_css,
                     StAlarmCounts[kElevation][1]}),
            (Numbers{80, 0, 40, 0}));
}

}  // namespace
}  // namespace ecg::conclusion_test
