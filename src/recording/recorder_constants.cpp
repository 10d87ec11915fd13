/*
 * Sets the constants that depend on the recorder's sampling rate, then prepares the leads and
 * their limits. A table pairs each sample count with its values for 250 and 200 samples a second,
 * and one flag selects the column for all of them. The patient description has to be loaded first,
 * because the flag, the lead count and the amplitude class come from it.
 */
#include "recording/recorder_constants.h"

#include <cstdint>

#include "recording/lead_limits.h"
#include "recording/lead_list.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/record_signal.h"
#include "recording/rest_ecg.h"

namespace ecg {
namespace {

// Both values of a constant stand in one row. They are literal because no single rounding rule
// gives them: at 250 a second, 75 ms is 18.75 samples and listed as 19, but 35 ms is 8.75 and
// listed as 8. A formula in their place would change some limits.
struct Span {
  SmallInt* samples;
  std::int16_t at_250_hz;
  std::int16_t at_200_hz;
};

// clang-format off
constexpr Span kSpans[]{
    {&PortionLength,      7500,  6000},
    {&PortionLength2,    15000, 12000},
    {&FormWaveformLength,  156,   125},
    {&AverageQrsLength,    225,   180},
    {&Dur15,                 4,     3},
    {&Dur20,                 5,     4},
    {&Dur25,                 6,     5},
    {&Dur30,                 7,     6},
    {&Dur35,                 8,     7},
    {&Dur40,                10,     8},
    {&Dur50,                12,    10},
    {&Dur60,                15,    12},
    {&Dur65,                16,    13},
    {&Dur70,                17,    14},
    {&Dur75,                19,    15},
    {&Dur80,                20,    16},
    {&Dur90,                22,    18},
    {&Dur100,               25,    20},
    {&Dur110,               27,    22},
    {&Dur120,               30,    24},
    {&Dur125,               31,    25},
    {&Dur150,               37,    30},
    {&Dur175,               44,    35},
    {&Dur200,               50,    40},
    {&Dur225,               56,    45},
    {&Dur250,               62,    50},
    {&Dur275,               69,    55},
    {&Dur300,               75,    60},
    {&Dur325,               81,    65},
    {&Dur350,               87,    70},
    {&Dur400,              100,    80},
    {&Dur435,              109,    87},
    {&Dur450,              112,    90},
    {&Dur500,              125,   100},
    {&Dur550,              137,   110},
    {&Dur600,              150,   120},
    {&Dur650,              162,   130},
    {&Dur700,              175,   140},
    {&Dur750,              187,   150},
    {&Dur800,              200,   160},
    {&Dur850,              212,   170},
    {&Dur900,              225,   180},
    {&Dur1000,             250,   200},
    {&Dur1200,             300,   240},
    {&Dur1250,             312,   250},
    {&Dur1275,             318,   255},
    {&Dur1350,             337,   270},
    {&Dur1400,             350,   280},
    {&Dur1500,             375,   300},
    {&Dur1800,             450,   360},
    {&Dur2000,             500,   400},
    {&Dur2500,             625,   500},
    {&Dur3000,             750,   600},
    {&Dur4000,            1000,   800},
    {&Dur5000,            1250,  1000},
    {&Dur6000,            1500,  1200},
    {&Dur7500,            1875,  1500},
    {&Dur15000,           3750,  3000},
    {&Dur25000,           6250,  5000},
};
// clang-format on

}  // namespace

void SetupAnalysisConstants() {
  const bool has_250_hz = Recorder250Hz == 1;
  // Every entry is written on each call, so changing from one recorder to another leaves no count
  // of the old rate.
  for (const Span& span : kSpans) *span.samples = has_250_hz ? span.at_250_hz : span.at_200_hz;
  // This is the rate relative to 200 a second: 40 samples there times 1.25 are 50 here, as in the
  // row of Dur200. The next two are 1 at 250 a second, and at 200 they are the ratios 200/250 and
  // 250/200.
  RateFactor = has_250_hz ? 1.25F : 1.0F;
  RateFactorLow = has_250_hz ? 1.0F : 0.8F;
  RateFactorHigh = has_250_hz ? 1.0F : 1.25F;
  MsPerSample = has_250_hz ? 4 : 5;

  // Has to come before the count is used for the list of leads.
  CorrectLeadsCount();
  ListRecordedLeads(PacientInfo.LeadsCount);
  SetLeadLimits(LeadCount, PacientInfo.VHFlag);

  WorkMode = 4;
  // Not in the table above, since a short record has 250 samples a second with either recorder.
  RecordLength = kRestEcgLength;
}

}  // namespace ecg
