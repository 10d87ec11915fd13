/*
 * Sets the limits that depend on the number of leads by copying one column of two constant tables
 * into global variables. Each row pairs the address of a limit with its twelve values, so
 * SetLeadLimits can walk the rows without naming the limits. The four slope limits stand apart,
 * since they follow the amplitude class. Nothing is computed from earlier values: a later call
 * with another valid number of leads replaces the former limits, and going back to the first
 * number restores them.
 */
#include "recording/lead_limits.h"

#include <cstdint>

#include "recording/lead_list.h"

namespace ecg {
namespace {

// A limit that is a whole number. It gets its value only through a row, so one that is declared in
// the header without a row here isn't set.
struct CountLimit {
  SmallInt* limit;
  // Index 0 stands for one lead. Many rows follow no single formula: ScaledLimit100 has 42 for 5
  // leads, which is 100 * 5 / 12 rounded, but 10 for one lead, where that would give 8. A row with
  // fewer than twelve numbers still compiles and gets 0 for the rest.
  std::int16_t with_leads[kMaxLeads];
};

struct FractionLimit {
  Single* limit;
  // Quotients such as 10.0/3 are converted to float at compile time. One operand needs its decimal
  // point: 4/3 would be the integer 1 and not 1.33.
  float with_leads[kMaxLeads];
};

// clang-format off
constexpr CountLimit kCountLimits[]{
    // leads:                1    2    3     4     5     6     7     8     9    10    11    12
    {&LeadQuorumMin,       {  0,   0,   0,    0,    0,    1,    1,    1,    1,    1,    1,    1}},
    {&LeadQuorum,          {  0,   0,   1,    1,    2,    2,    2,    3,    3,    3,    4,    3}},
    {&RescanQuorum,        {  1,   1,   1,    1,    2,    2,    2,    3,    3,    3,    4,    3}},
    {&ClassQuorumMin,      {  0,   0,   0,    0,    0,    1,    1,    1,    1,    1,    1,    1}},
    {&ClassLimit16,        {  1,   2,   4,    5,    7,    8,    9,   11,   12,   13,   15,   16}},
    {&ClassLimit20,        {  2,   3,   5,    7,    8,   10,   12,   13,   15,   17,   18,   20}},
    {&ClassLimit24,        {  2,   4,   6,    8,   10,   12,   14,   16,   18,   20,   22,   24}},
    {&ClassLimit36,        {  3,   6,   9,   12,   15,   18,   21,   24,   27,   30,   33,   36}},
    {&ClassLimit48,        {  4,   8,  12,   16,   20,   24,   28,   32,   36,   40,   44,   48}},
    {&ClassLimit60,        {  5,  10,  15,   20,   25,   30,   35,   40,   45,   50,   55,   60}},
    {&ScaledLimit80,       {  8,  14,  20,   27,   33,   40,   47,   53,   60,   67,   73,   80}},
    {&ScaledLimit100,      { 10,  15,  25,   33,   42,   50,   58,   67,   75,   83,   92,  100}},
    {&ScaledLimit120,      { 13,  20,  30,   40,   50,   60,   70,   80,   90,  100,  110,  120}},
    {&ScaledLimit160,      { 15,  25,  40,   53,   67,   80,   93,  107,  120,  133,  147,  160}},
    {&ScaledLimit320,      { 30,  50,  80,  107,  133,  160,  187,  213,  240,  267,  293,  320}},
    {&ScaledLimit400,      { 35,  65, 100,  133,  167,  200,  233,  267,  300,  333,  367,  400}},
    {&ScaledLimit480,      { 40,  80, 120,  160,  200,  240,  280,  320,  360,  400,  440,  480}},
    {&ScaledLimit640,      { 60, 110, 160,  213,  267,  320,  373,  427,  480,  533,  587,  640}},
    {&ScaledLimit800,      { 70, 140, 200,  267,  333,  400,  467,  533,  600,  667,  733,  800}},
    {&NoiseLimit,          {100, 200, 300,  400,  500,  600,  700,  800,  900, 1000, 1100, 1200}},
    {&ActivityLimit,       {160, 280, 400,  533,  667,  800,  933, 1067, 1200, 1333, 1467, 1600}},
    {&ScaledLimit3200,     {300, 500, 800, 1067, 1333, 1600, 1867, 2133, 2400, 2667, 2933, 3200}},
    {&PWaveLimit27,        {  4,   6,   9,   12,   15,   18,   21,   24,   27,   30,   33,   27}},
    {&PWaveLimit30,        {  5,   7,  10,   13,   17,   20,   23,   27,   30,   33,   37,   30}},
    {&PWaveLimit36,        {  5,   8,  12,   16,   20,   24,   28,   32,   36,   40,   44,   36}},
    {&PWaveLimit45,        {  5,  10,  15,   20,   25,   30,   35,   40,   45,   50,   55,   45}},
    {&PWaveLimit60,        {  7,  14,  20,   27,   33,   40,   47,   53,   60,   67,   73,   60}},
    {&PWaveLimit75,        {  8,  16,  25,   33,   42,   50,   58,   67,   75,   83,   92,   75}},
    {&BlockLimit18,        {  3,   4,   6,    8,   10,   12,   14,   16,   18,   20,   22,   18}},
    {&BlockLimit24,        {  4,   5,   8,   11,   13,   16,   19,   21,   24,   27,   29,   24}},
    {&BlockLimit30,        {  5,   7,  10,   13,   17,   20,   23,   27,   30,   33,   37,   30}},
    {&BlockLimit60,        {  7,  14,  20,   27,   33,   40,   47,   53,   60,   67,   73,   60}},
    {&RecentMatchLimit230, { 40,  60,  75,  100,  125,  150,  175,  200,  225,  250,  275,  230}},
    {&RecentMatchLimit450, { 80, 120, 150,  200,  250,  300,  350,  400,  450,  500,  550,  450}},
    {&PatternLimit165,     { 17,  33,  50,   67,   83,  100,  117,  133,  150,  167,  183,  165}},
    {&PatternLimit230,     { 22,  46,  70,   93,  117,  140,  163,  187,  210,  233,  257,  230}},
    {&FormMatchLimit330,   { 30,  66, 100,  133,  167,  200,  233,  267,  300,  333,  367,  330}},
    {&MatchLimit29,        {  8,  14,  20,   21,   22,   23,   24,   25,   26,   27,   28,   29}},
    {&MatchLimit58,        { 15,  25,  40,   42,   44,   46,   48,   50,   52,   54,   56,   58}},
    {&MatchLimit116,       { 30,  50,  80,   84,   88,   92,   96,  100,  104,  108,  112,  116}},
    {&MatchLimit145,       { 35,  65, 100,  105,  110,  115,  120,  125,  130,  135,  140,  145}},
    {&MatchLimit174,       { 40,  80, 120,  126,  132,  138,  144,  150,  156,  162,  168,  174}},
    {&MatchLimit232,       { 60, 110, 160,  168,  176,  184,  192,  200,  208,  216,  224,  232}},
    {&MatchLimit290,       { 70, 140, 200,  210,  220,  230,  240,  250,  260,  270,  280,  290}},
    {&MatchScoreMargin,    {100, 200, 300,  315,  330,  345,  360,  375,  390,  405,  420,  435}},
    {&MatchLimit580,       {160, 280, 400,  420,  440,  460,  480,  500,  520,  540,  560,  580}},
};

// Values don't always rise up to the last column: LeadFactor10 falls from 11.0 with 11 leads to
// 10.0 with 12, and LeadQuorumMajor stays at 7.0 from 10 leads on. A change to one column
// therefore can't be derived from its neighbours.
constexpr FractionLimit kFractionLimits[]{
    // leads:                1      2    3    4       5    6       7       8    9      10      11    12
    {&LeadQuorumMajor,    {0.5,   1.0, 2.0, 3.0,    3.0, 4.0,    5.0,    5.0, 6.0,    7.0,    7.0,  7.0}},
    {&ClassQuorum,        {0.5,   1.0, 1.0, 1.0,    2.0, 2.0,    2.0,    3.0, 3.0,    3.0,    4.0,  4.0}},
    {&WeakLeadScoreLimit, {1.0, 4.0/3, 2.0, 2.5, 10.0/3, 4.0, 14.0/3, 16.0/3, 6.0, 20.0/3, 22.0/3,  8.0}},
    {&LeadFactor10,       {1.0,   2.0, 3.0, 4.0,    5.0, 6.0,    7.0,    8.0, 9.0,   10.0,   11.0, 10.0}},
    {&PWaveFactor,        {0.4,   0.8, 1.0, 1.2,    1.5, 1.8,    2.1,    2.4, 2.7,    3.0,    3.3,  3.5}},
};
// clang-format on

}  // namespace

void SetLeadLimits(int lead_count, int amplitude_class) {
  // These four come before the check of the lead count, so they change even when that count is
  // refused. Class 3 gets the wider values, and any other number gets the narrower ones.
  AmplitudeLimit1 = amplitude_class == 3 ? 0.6F : 0.3F;
  AmplitudeLimit2 = amplitude_class == 3 ? 0.7F : 0.4F;
  AmplitudeLimit3 = amplitude_class == 3 ? 0.8F : 0.6F;
  AmplitudeLimit4 = amplitude_class == 3 ? 1.0F : 0.8F;

  // The count minus 1 becomes an index, so 0 or 13 would read outside the rows.
  if (lead_count < 1 || lead_count > kMaxLeads) return;
  // With 3 leads the index is 2, which gives LeadQuorum 1, NoiseLimit 300 and MatchLimit29 20;
  // with 12 leads they are 3, 1200 and 29.
  for (const CountLimit& row : kCountLimits) *row.limit = row.with_leads[lead_count - 1];
  for (const FractionLimit& row : kFractionLimits) *row.limit = row.with_leads[lead_count - 1];
}

}  // namespace ecg
