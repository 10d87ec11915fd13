/*
 * Holds texts and default numbers for the alarms of the monitoring and loads the numbers into
 * global variables. SetAlarmDefaults sets the general limits and clears the report state,
 * SetStAlarmThresholds sets the ST limits of the leads under analysis, and PrepareAlarmRules
 * copies numbers of the constant EventRules into tables that can change. LeadCount must be set
 * before SetStAlarmThresholds. SetAlarmDefaults and PrepareAlarmRules both set Uv_css and Um_css,
 * so the one called last decides.
 */
#include "recording/monitoring_events.h"

#include <algorithm>
#include <initializer_list>
#include <span>

namespace ecg {

// The place of a text is its index. One put in between would shift the index of all that follow,
// so a new one belongs at the end, with the upper bound raised.
constexpr Table<std::string_view, 0, 12> RhythmNames{"Неопределенный ритм",
                                                     "Синусовый ритм",
                                                     "предсердный ритм",
                                                     "Предсердный ритм под ?",
                                                     "Фибрилляция (трепетание) предсердий",
                                                     "Миграция водителя ритма",
                                                     "Наджелудочкова тахикардия",
                                                     "Синусовая тахикардия",
                                                     "AV-ритм",
                                                     "Желудочковый ритм",
                                                     "Навязанный ритм",
                                                     "Наджелудочковая абер. тахикардия",
                                                     "Синусовая аритмия"};

// Some of these texts end in a blank and some don't, which matters to code that joins more text to
// them.
constexpr Table<std::string_view, 0, 18> ArrhythmiaNames{"Преходящая БЛН ",
                                                         "Преходящая БПН ",
                                                         "Преходящий синдром WPW ",
                                                         "Преходящее нарушение проводимости",
                                                         "Групповая желудочковая экстрасистолия ",
                                                         "Парная желудочковая экстрасистолия",
                                                         "Желудочковая экстрасистолия ",
                                                         "Групповая наджелудочковая экстрасистолия ",
                                                         "Парная наджелудочковая экстрасистолия",
                                                         "Наджелудочковая экстрасистолия ",
                                                         "Вставочные желудочковые экстрасистолы",
                                                         "Желудочковая бигеминия",
                                                         "Желудочковая тригеминия",
                                                         "Ранняя желудочковая экстрасистолия",
                                                         "Желудочковая парасистолия",
                                                         "Наджелудочковая бигеминия",
                                                         "Наджелудочковая тригеминия",
                                                         "Безответные импульсы при кардиостимуляции ",
                                                         "Паузы "};

constexpr Table<std::string_view, 0, 2> FindingNames{"Максимальная пауза ",
                                                     "АВ блокада 1 степени, PQ= ", "Удлинённое QT "};

// clang-format off
constexpr Table<zaklu_h, 1, kEventRules> EventRules{{
    //      kind, limit, span, minutes, hidden by, text
    /*  1 */ {0, 230, 20,    2, {10, 11, 12, 13, 36, 14, 15, 15, 17, 2, 3}, "Внезапная тахикардия более 2 минут "},
    /*  2 */ {0, 180, 20,   10, {13, 3}, "Внезапная тахикардия более 10 минут "},
    /*  3 */ {1, 150, 20,   30, {},
              "Внезапная тахикардия За последние 30 минут ЧСС>150 и cуммарная продожительность эпизодов тахикардии "
              "более 25 мин "},
    /*  4 */ {1, 175, 20,   13, {2, 3, 5}, "Фибрилляция предсердий тахиформы более 15 минут "},
    /*  5 */ {1, 140, 20,   30, {},
              "Преходящая Фибрилляция предсердий. За последние 30 минут ЧСС>140 и cуммарная продожительность "
              "эпизодов ФП более 25 мин, "},
    /*  6 */ {1,  30, -3,   10, {18, 10, 8}, "Внезапная брадикардия более 10 минут "},
    /*  7 */ {1,  30, -3,   60, {8, 9}, "Брадикардия. За последний час "},
    /*  8 */ {1,  30, -3,   10, {9}, "Фибрилляция предсердий брадиформы  10 минут "},
    /*  9 */ {1,  40, -5,   60, {}, "Преходящая Фибрилляция предсердий, боле 1часа, "},
    /* 10 */ {0, 200, 20,  0.5, {36}, "Внезапная Желудочковая тахикардия более 30 сек, "},
    /* 11 */ {0, 180, 20,    1, {36, 10}, "Внезапная Желудочковая тахикардия более 1 минуты, "},
    /* 12 */ {0, 150, 20,    5, {36, 10, 11}, "Внезапная Желудочковая тахикардия более 5 минут, "},
    /* 13 */ {1, 130, 20,   10, {36, 10, 11, 12}, "Внезапная Желудочковая тахикардия более 10 минут, "},
    /* 14 */ {0, 100, 20,    1, {36, 10, 11, 12, 13}, "Полиморфная Желудочковая тахикардия более 1 минуты, "},
    /* 15 */ {0, 130, 20,    1, {36, 10, 11, 12, 13, 14},
              "Желудочковая тахикардия с предшествующей макроальтернацие Т, "},
    /* 16 */ {1,  90,  0,  0.5, {36, 10, 11, 12, 13, 14, 15},
              "Эпизоды Жел. ритма с предшествующим Ишемическим смещением ST, "},
    /* 17 */ {1, 100,  0,    1, {36, 10, 11, 12, 13, 14, 15, 16}, "Желудочковый ритм более 1 минуты на фоне"},
    /* 18 */ {0,  30, -3,   10, {}, "Брадикардия с широкими QRS более 10 минут, "},
    /* 19 */ {0,   0,  0,    0, {}, ""},
    /* 20 */ {0,   0,  0,    0, {}, ""},
    /* 21 */ {1,  10,  5,    1, {15}, "Желудочковая экстрасистолия, "},
    /* 22 */ {1,  10,  5,    1, {16}, "Желудочковая экстрасистолия, "},
    /* 23 */ {0,   0,  0,    0, {}, ""},
    /* 24 */ {0,   0,  0,    0, {}, ""},
    /* 25 */ {0,   6,  2,    0, {}, "Пауза "},
    /* 26 */ {1,   3,  2,    0, {25}, "Пауза "},
    /* 27 */ {0,   0,  2,    0, {}, ""},
    /* 28 */ {0,   0,  0,    0, {}, ""},
    /* 29 */ {3,   0,  0,    5, {}, ""},
    /* 30 */ {0,   0,  0,    0, {}, ""},
    /* 31 */ {1,   0,  0,    5, {}, "Ишемическая элевация ST более 2 мм более 5 минут"},
    /* 32 */ {1,   0,  0,    1, {}, "Ишемическая элевация ST более 2 мм более 1 минуты"},
    /* 33 */ {1,   0,  0,    2, {}, "Ишемическая элевация ST более 1 мм более 2 минут"},
    /* 34 */ {1,   0,  0,    7, {},
              "Ишемическая депрессия ST более 7 минут с уменьшением R и нарастанием ST или отриц.Т. "},
    /* 35 */ {1,   0,  0,   20, {34}, "Ишемическая депрессия ST более 2 мм более 20 минут. "},
    /* 36 */ {0, 230, 20, 0.25, {}, "Внезапная Желудочковая тахикардия более 15 сек, "},
}};
// clang-format on

namespace {

// Fills a table from its first entry, whatever index that has. The list must not be longer than
// the table, as the length isn't checked; a shorter one leaves the remaining entries as they were.
// All numbers of a list need the same type, or Value can't be deduced.
template <class Numbers, class Value>
void Assign(Numbers& numbers, std::initializer_list<Value> values) {
  std::copy(values.begin(), values.end(), numbers.begin());
}

/// ST levels of the leads at some positions.
struct StSteps {
  // Positions in LeadList, not lead numbers; the last one is included.
  int first;
  int last;
  // Three steps, each farther from zero than the one before. Those of depression are negative.
  float elevation[3];
  float depression[3];
};

// All three positions are set even with one or two leads, while those from 4 on keep their former
// steps.
constexpr StSteps kStepsOfFewLeads[]{
    {1, 1, {1.5F, 2.0F, 2.5F}, {-1.0F, -1.2F, -1.5F}},
    {2, 2, {1.0F, 1.2F, 1.4F}, {-1.5F, -2.0F, -2.5F}},
    {3, 3, {0.6F, 0.9F, 1.3F}, {-1.5F, -2.0F, -2.5F}},
};

// The rows cover positions 1 to 12 without gap or overlap, so no position in use is left without
// steps, however many leads there are.
constexpr StSteps kStepsOfManyLeads[]{
    {1, 6, {0.6F, 0.9F, 1.3F}, {-0.7F, -1.0F, -1.5F}},
    {7, 9, {1.5F, 2.0F, 2.5F}, {-0.7F, -1.0F, -1.5F}},
    {10, 10, {0.6F, 1.0F, 1.5F}, {-1.0F, -1.5F, -2.0F}},
    {11, 12, {0.5F, 0.9F, 1.3F}, {-1.5F, -2.0F, -2.5F}},
};

// Spreads each group over its positions. Position 8 lies in the group 7 to 9 of kStepsOfManyLeads
// and gets 1.5, 2.0 and 2.5 for elevation, -0.7, -1.0 and -1.5 for depression.
void SetStAlarmSteps(std::span<const StSteps> groups) {
  for (const StSteps& group : groups) {
    for (int position = group.first; position <= group.last; ++position) {
      std::copy_n(group.elevation, 3, StAlarmSteps[kElevation][position].begin());
      std::copy_n(group.depression, 3, StAlarmSteps[kDepression][position].begin());
    }
  }
}

}  // namespace

void SetAlarmDefaults() {
  F_rytm.Fill(1);
  // Has to follow the Fill, which would set it back to 1.
  F_rytm[7] = 0;
  Preh.Fill(1);

  P_max_css = 170;
  Uv_css = 5;
  G_max_css = 200;
  P_min_css = 40;
  Um_css = 2;
  G_min_css = 30;
  // A second set of the same six numbers with narrower ranges: 60 to 120 where the first has 40 to
  // 170, and 40 to 180 where it has 30 to 200.
  P_max_css_merc = 120;
  Uv_css_merc = 5;
  G_max_css_merc = 180;
  P_min_css_merc = 60;
  Um_css_merc = 5;
  G_min_css_merc = 40;

  Assign(P_max, {0, 0, 3, 0, 0, 3, 2, 2, 2, 2, 2, 2, 2, 2, 0});
  Assign(Uv_max, {2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 1});
  Assign(G_max, {10, 10, 20, 10, 10, 20, 15, 15, 15, 15, 15, 15, 15, 15, 7});

  Assign(P_maxf, {1.8, 0.35, 0.44});
  Assign(Uv_maxf, {0.2, 0.1, 0.1});
  Assign(G_maxf, {3.0, 0.5, 0.6});

  // Goes over all twelve positions and not just up to LeadCount, so these defaults don't depend on
  // the leads being listed yet.
  for (int position = 1; position <= kMaxLeads; ++position) {
    P_to[position] = -3.0;
    Uv_to[position] = 0.5;
    G_to[position] = -6.0;
    P_sm_to[position] = -2.0;
    Uv_sm_to[position] = 0.5;
    G_sm_to[position] = -3.0;
    TAlarmBlocks[position] = 0;
  }

  // A number below 0 lies before any block counted from 0: even block 0 is 120 away from it.
  constexpr int kLongAgo = -120;
  RuleLastBlock.Fill(kLongAgo);
  RhythmReportCounts.Fill(0);
  ConductionReportCounts.Fill(0);
}

void SetStAlarmThresholds() {
  // Positions beyond LeadCount keep their old limits and counts, so a larger LeadCount needs a new
  // call. That call also sets the counts of all leads in use back to 0.
  for (int position = 1; position <= LeadCount; ++position) {
    StAlarmLimits[kElevation][position] = 0.8;
    StAlarmLimits[kDepression][position] = -0.8;
    StAlarmCounts[kElevation][position] = 0;
    StAlarmCounts[kDepression][position] = 0;
  }
  // LeadCount leaves out unusable leads, so a recorder of four leads with one taken out gets the
  // steps for few leads.
  if (LeadCount <= 3) {
    SetStAlarmSteps(kStepsOfFewLeads);
  } else {
    SetStAlarmSteps(kStepsOfManyLeads);
  }
}

void PrepareAlarmRules() {
  // Values changed in these tables since the last call are lost. Empty rules such as 19 are copied
  // as well, so that an index stays the number of its rule.
  for (int i = 1; i <= kEventRules; ++i) {
    const zaklu_h& rule = EventRules[i];
    RuleMinutes[i] = rule.DefaultMinutes;
    RuleLimit[i] = rule.DefaultLimit;
    // The bound lies one span away from the limit, below it when the span is negative: rule 1 gets
    // 230 + 20 = 250, rule 6 gets 30 - 3 = 27. A span of 0 gives 0 and not the limit itself, so
    // rule 16 has 0 here and not 90.
    RuleLimitBound[i] = rule.LimitSpan == 0 ? 0 : rule.DefaultLimit + rule.LimitSpan;
    RuleDetail[i].clear();
  }
  // Uv_css is the same as in SetAlarmDefaults, but Um_css goes from 2 to 1.
  Uv_css = 5;
  Um_css = 1;
}

}  // namespace ecg
