/*
 * Checks the QRS results that need the whole record: electrical axis, heart position, voltage,
 * transition zone, duration and alternation. StartHeart builds R and S of twelve leads from an
 * axis angle, SetQrs changes single leads, and the function under test reads them from EcgResult.
 * The outcome is then read back through ResultValue and ResultCode, or directly through the
 * expected duration.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/record/electrical_axis.h"
#include "record_analysis/measurement/record/qrs_alternation.h"
#include "record_analysis/measurement/record/qrs_duration.h"
#include "record_analysis/measurement/record/qrs_patterns.h"
#include "record_analysis/measurement/result_codes.h"
#include "recording/working_files.h"
#include "support/pulses.h"

namespace ecg {
namespace {

void SetQrs(int lead, double r, double s) {
  EcgResult.Parameters[lead][EcgParameter::kR] = r;
  EcgResult.Parameters[lead][EcgParameter::kS] = s;
}

/// The limb leads of a heart with this axis, and chest leads that turn over in V3.
void StartHeart(int axis, double size = 10) {
  StartFlatRecord(12);
  ClearEcgResult();
  // Angles of the limb leads in degrees, in the order of their lead numbers.
  constexpr Table<int, kLeadI, kLeadAvf> kDirections{0, 60, 120, -150, -30, 90};
  for (int lead = kLeadI; lead <= kLeadAvf; ++lead) {
    // A lead sees the projection of the heart vector on its own direction: with an axis of 60 lead
    // II gets the full size and aVL nothing.
    const double net = size * std::cos((axis - kDirections[lead]) * std::numbers::pi / 180);
    // A positive net value goes to R and a negative one to S. The extra 1 on both sides cancels in
    // R - S but keeps each wave present.
    SetQrs(lead, 1 + std::max(net, 0.0), 1 + std::max(-net, 0.0));
  }
  // R first exceeds S in V4 with 11 against 7, after 8 against 9 in V3, so the transition zone is
  // 3.
  for (int i = 0; i < 6; ++i) SetQrs(kLeadV1 + i, 2 + 3 * i, 13 - 2 * i);
}

// Pairs such as 125 and 115 or -25 and -35 lie on both sides of a class border; -120 shows that
// the far left class continues beyond -90.
TEST(ComputeElectricalAxis, FindsAngleAndClassAllRound) {
  const struct {
    int axis, axis_class;
  } cases[] = {
      {170, AxisClass::kFarRight}, {125, AxisClass::kFarRight},  {115, AxisClass::kRight},
      {95, AxisClass::kRight},     {85, AxisClass::kVertical},   {75, AxisClass::kVertical},
      {55, AxisClass::kNormal},    {20, AxisClass::kHorizontal}, {-5, AxisClass::kLeft},
      {-25, AxisClass::kLeft},     {-35, AxisClass::kFarLeft},   {-120, AxisClass::kFarLeft},
  };
  for (const auto& c : cases) {
    StartHeart(c.axis);
    ComputeElectricalAxis();
    EXPECT_EQ(ResultValue(EcgParameter::kAxis), c.axis);
    EXPECT_EQ(ResultCode(EcgRecordCode::kAxis), c.axis_class) << c.axis;
  }
}

TEST(ComputeElectricalAxis, LetsTheLeadAtTheBorderDecide) {
  StartHeart(45);
  // An axis of 45 would give lead III a net of about +2.6. Here it is 3 - 4 = -1, which turns the
  // angle to 39 and the class to horizontal.
  SetQrs(kLeadIII, 3, 4);
  ComputeElectricalAxis();
  EXPECT_EQ(ResultValue(EcgParameter::kAxis), 39);
  EXPECT_EQ(ResultCode(EcgRecordCode::kAxis), AxisClass::kHorizontal);
}

// S must be deep in all three standard leads at once and have a duration. A flat record of four
// leads gets no class, while two limb leads with waves are enough for an angle.
TEST(ComputeElectricalAxis, KnowsDeepSWavesAndRecordsOfFewerLeads) {
  StartHeart(45);
  for (const int lead : {kLeadI, kLeadII, kLeadIII}) {
    SetQrs(lead, 8, 4);
    EcgResult.Parameters[lead][EcgParameter::kSDuration] = 0.02F;
  }
  ComputeElectricalAxis();
  EXPECT_EQ(ResultCode(EcgRecordCode::kAxis), AxisClass::kDeepSWaves);

  StartFlatRecord(4);
  ComputeElectricalAxis();
  EXPECT_EQ(ResultCode(EcgRecordCode::kAxis), 0);
  LeadList[1] = kLeadAvl;
  LeadList[2] = kLeadAvf;
  SetQrs(kLeadAvl, 5, 0);
  SetQrs(kLeadAvf, 10, 0);
  ComputeElectricalAxis();
  EXPECT_EQ(ResultValue(EcgParameter::kAxis), 60);
}

// At size 3 R and S together reach at most 2 + 3 = 5 mm in the limb leads, so their voltage is low
// and the position cannot be told. The chest leads do not depend on the size.
TEST(ClassifyQrsPatterns, ComparesTheLeads) {
  const struct {
    int axis;
    double size;
    int position, voltage;
  } cases[] = {
      {30, 10, HeartPosition::kIntermediate, LowVoltage::kNone},
      {90, 10, HeartPosition::kVertical, LowVoltage::kNone},
      {60, 10, HeartPosition::kSemiVertical, LowVoltage::kNone},
      {0, 10, HeartPosition::kSemiHorizontal, LowVoltage::kNone},
      {-30, 10, HeartPosition::kHorizontal, LowVoltage::kNone},
      {30, 3, HeartPosition::kIndeterminate, LowVoltage::kLimbLeads},
  };
  for (const auto& c : cases) {
    StartHeart(c.axis, c.size);
    ClassifyQrsPatterns();
    EXPECT_EQ(ResultCode(EcgRecordCode::kElectricalPosition), c.position) << c.axis;
    EXPECT_EQ(ResultCode(EcgRecordCode::kLowVoltage), c.voltage) << c.axis;
    EXPECT_EQ(ResultCode(EcgRecordCode::kTransitionZone), 3);
  }
}

// The 65 samples, or 0.26 s, are passed over in every case. The 35 samples, or 0.14 s, count with
// a second R in an adult, with few leads, or with a split V1. Otherwise the next widest leads
// decide: 24, 24 and 23 samples are about 0.095 s, rounded to 0.10.
TEST(ComputeQrsDuration, TrustsTheWidestLeadOnlyForAReason) {
  const struct {
    const char* name;
    int lead_count, age;
    std::vector<int> samples;
    int split_lead;
    float duration;
  } cases[] = {
      {"mean of the next widest", 12, 50, {35, 65, 24, 24, 23, 15}, 0, 0.10F},
      {"two R waves", 12, 50, {35, 65, 24, 24, 23, 15}, 1, 0.14F},
      {"two R waves of a child", 12, 10, {35, 65, 24, 24, 23, 15}, 1, 0.10F},
      {"few leads", 5, 50, {35, 65, 24, 24, 23}, 0, 0.14F},
      {"plain V1", 12, 50, {22, 22, 22, 22, 0, 0, 35}, 0, 0.09F},
      {"split V1 of a child", 12, 10, {21, 21, 21, 21, 0, 0, 35}, kLeadV1, 0.14F},
      {"none", 12, 50, {}, 0, 0.0F},
  };
  for (const auto& c : cases) {
    StartFlatRecord(c.lead_count);
    PatientAge = c.age;
    int lead = 0;
    for (const int samples : c.samples) {
      SetQrs(++lead, 10, 2);
      auto& row = EcgResult.Parameters[lead];
      row[EcgParameter::kQrs] = samples * 0.004;
      // All leads get two equal R waves, so the split code set below is what tells the cases
      // apart.
      row[EcgParameter::kFirstR] = row[EcgParameter::kSecondR] = 3.0F;
    }
    // Lead 0 stands for no split lead.
    if (c.split_lead != 0) EcgResult.LeadCodes[c.split_lead][EcgLeadCode::kRs] = WaveCode::kSecondR;
    ComputeQrsDuration();
    EXPECT_FLOAT_EQ(ResultValue(EcgParameter::kQrs), c.duration) << c.name;
  }
}

// R alternates between 12.5 and 7.5 at first, which gives code 1, and then between 13 and 7, which
// gives code 2.
TEST(FindQrsAlternation, NeedsMoreThanBreathingExplains) {
  for (const float swing : {2.5F, 3.0F}) {
    StartFlatRecord(1);
    ClearEcgResult();
    Cikl[1] = 6;
    SetQrs(1, 10, 0);
    for (int cycle = 1; cycle <= 6; ++cycle)
      CycleParameters[1][cycle][EcgParameter::kR] = 10 + (cycle % 2 ? swing : -swing);
    FindQrsAlternation();
    EXPECT_EQ(ResultCode(EcgRecordCode::kAlternation), swing > 2.5F ? 2 : 1);
  }
}

}  // namespace
}  // namespace ecg
