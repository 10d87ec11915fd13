/*
 * Runs whole starts of a recording against rule files on disk and checks how a conclusion reaches
 * the monitoring through StartConductionCode. RulesFor builds a small rule base, WriteTo stores it
 * below the current directory, and Start runs with whatever lies there. The results are globals,
 * so a start has to replace what the one before left behind.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "conclusions/conclusion_state.h"
#include "host/recording_start.h"
#include "recording/ecg_result.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"
#include "support/rule_base_builder.h"
#include "support/synthetic_ecg.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

using namespace test_rules;

/// The rule base is read from "us" below the current directory, so these tests move there.
class ConclusionsAtStart : public testing::Test {
 protected:
  ConclusionsAtStart() { std::filesystem::current_path(directory_.Path()); }
  // This body runs before the members are destroyed, so the process has left the directory by the
  // time directory_ goes.
  ~ConclusionsAtStart() override { std::filesystem::current_path(home_); }

  void Start() const {
    // The signal is made once and shared by the tests. Beats 0.8 s apart are 60 / 0.8 = 75 per
    // minute.
    static const std::string signal = EcgSignal({.beats = RegularBeats(10, 0.8), .noise = 5});
    InitializeRecording(directory_.Path(), signal);
    EXPECT_EQ(MonitoringReady, 1);
  }

  /// Makes a statement for a heart rate above this one and a tall R in two of the left leads.
  static RuleBaseBuilder RulesFor(int statement, float rate, int region = 0) {
    RuleBaseBuilder rules;
    const auto fast = rules.AddParameter({.parameter = EcgParameter::kHeartRate, .relation = kAbove, .limit = rate});
    const auto tall = rules.AddParameter({.parameter = EcgParameter::kR,
                                          .relation = kAbove,
                                          .limit = 5,
                                          .leads = InSome(2, {kLeadI, kLeadV5, kLeadV6})});
    rules.AddStatement({.number = statement, .slots = {{rules.AddRule({.terms = {fast, tall}}), region}}});
    return rules;
  }

  // Member initializers run before the constructor body, so this still holds the directory from
  // before the move.
  const std::filesystem::path home_ = std::filesystem::current_path();
  const WorkingDirectory directory_;
  const std::string rule_directory_ = directory_.Path() + "us/";
};

TEST_F(ConclusionsAtStart, AStatedConductionIsThatOfTheMonitoring) {
  // At 75 beats per minute a limit of 70 is exceeded and one of 80 is not. A WPW statement tied to
  // a region gets status 5 instead of 4 and leaves the conduction normal.
  const struct {
    int statement;
    float rate;
    int region, status, conduction;
  } cases[] = {
      {kLeftBundleBranchBlockStatement, 70, 0, 4, 1},
      {kRightBundleBranchBlockStatement, 70, 0, 4, 2},
      {kWpwStatement, 70, 0, 4, 3},
      {kWpwStatement, 80, 0, 0, kNormalConduction},
      {kWpwStatement, 70, HeartRegion::kLateral, 5, kNormalConduction},
  };
  for (const auto& c : cases) {
    RulesFor(c.statement, c.rate, c.region).WriteTo(rule_directory_);
    Start();
    EXPECT_EQ(ConclusionState.StatementStatus[c.statement], c.status) << c.statement;
    EXPECT_EQ(StartConductionCode, c.conduction) << c.statement;
  }
}

TEST_F(ConclusionsAtStart, NothingRemainsOfARuleBaseThatIsGone) {
  RulesFor(kWpwStatement, 70).WriteTo(rule_directory_);
  Start();
  std::filesystem::remove_all(rule_directory_);
  // The first start stated WPW; this one finds no rules and must clear both the status and the
  // conduction code.
  Start();
  for (const int status : ConclusionState.StatementStatus) EXPECT_LT(status, StatementStatus::kDoubtful);
  EXPECT_EQ(StartConductionCode, kNormalConduction);
}

TEST_F(ConclusionsAtStart, DamagedRuleFilesDoNotStopARecording) {
  const RuleBaseBuilder rules = RulesFor(kWpwStatement, 70);
  rules.WriteTo(rule_directory_);
  for (const auto& [name, bytes] : rules.Files()) directory_.Write("us/" + name, bytes.substr(0, bytes.size() * 2 / 3));
  Start();
  for (unsigned seed = 0; const auto& [name, bytes] : rules.Files()) {
    // The seeds count up from 1, so each file gets its own bytes and a failure can be repeated.
    // The check is inside Start: monitoring must be ready in spite of the damage.
    directory_.Write("us/" + name, RandomBytes(300'000, ++seed));
  }
  Start();
}

}  // namespace
}  // namespace ecg
