/*
 * Checks how findings that belong together are settled: merged, explained as mirror images,
 * absorbed by stronger ones or limited by the record. Given writes a line of findings into the
 * global state, Settled applies the interactions and writes the remaining statements in the same
 * notation, and ExpectCases compares the two for a whole table. The tables work mostly as small
 * contrasts, where one added word changes the outcome. The last test looks at flags and codes that
 * this notation doesn't show.
 */
#include "conclusions/interactions/statement_interactions.h"

#include <gtest/gtest.h>

#include <sstream>
#include <string>
#include <vector>

#include "conclusions/conclusion_state.h"
#include "conclusions/rule_tables.h"
#include "recording/ecg_result.h"

namespace ecg {
namespace {

// Findings are written as words: "27=5@13" is statement 27 with status 5 in regions 1 and 3; "c72", "p238", "r853" and
// "s40" are a code condition, a parameter condition, a rule and a sub-rule that hold.
void Given(const std::string& findings) {
  // Marks and statuses are global, so without this each case would inherit the findings of the one
  // before.
  ResetRecordedData();
  UrgencyLevel = 1;
  // An ordinary rate keeps clear of the slow rates that raise the urgency in the last test.
  EcgResult.Parameters[kRecordRow][EcgParameter::kHeartRate] = 70;
  for (int i = 1; i <= kMaxStatements; ++i) StatementOrderRecord.StatementOrder[i] = i;

  std::istringstream words(findings);
  for (std::string word; words >> word;) {
    // The search starts at the first digit from 1 to 9 and so skips the letter; stoi stops at the
    // equals sign.
    const int number = std::stoi(word.substr(word.find_first_of("123456789")));
    if (word[0] == 'c') ConclusionState.CodeConditionMarks[number] = 1;
    if (word[0] == 'p') ConclusionState.ParameterConditionMarks[number] = 1;
    if (word[0] == 'r') ConclusionState.RuleMarks[number] = 1;
    if (word[0] == 's') ConclusionState.SubRuleMarks[number] = 1;
    const std::size_t equals = word.find('=');
    if (equals == std::string::npos) continue;
    ConclusionState.StatementStatus[number] = word[equals + 1] - '0';
    // The regions start three places behind the equals sign, after the status digit and the @. For
    // "25=4" this is already past the end, so no region is marked.
    for (std::size_t i = equals + 3; i < word.size(); ++i) GroupMarks[number][word[i] - '0'] = GroupMark::kMember;
  }
}

/// The statements that are left, in the same words, and "mirror" for reciprocal changes.
std::string Settled() {
  // This call changes the state that is read below, so it must come first, and a second call would
  // apply the interactions to settled findings.
  std::string text = ApplyStatementInteractions().ReciprocalChanges ? " mirror" : "";
  for (int statement = 1; statement <= kMaxStatements; ++statement) {
    const int status = ConclusionState.StatementStatus[statement];
    // Statements that were taken back have a lower status and are left out, just like those never
    // found.
    if (status < StatementStatus::kDoubtful) continue;
    std::string regions;
    for (int region = 1; region <= kHeartRegions; ++region) {
      if (GroupMarks[statement][region] == GroupMark::kMember) regions += std::to_string(region);
    }
    text += " " + std::to_string(statement) + "=" + std::to_string(status) + (regions.empty() ? "" : "@" + regions);
  }
  return text.empty() ? text : text.substr(1);
}

struct Case {
  const char* found;
  const char* left;
};

void ExpectCases(const std::vector<Case>& cases) {
  for (const Case& c : cases) {
    Given(c.found);
    EXPECT_EQ(Settled(), c.left) << c.found;
  }
}

// Condition c40 turns two doubtful findings into a sure one, but does nothing for a single one.
// Two findings may also end in doubt: 67 and 53, both sure, leave 53 with status 3. With c72 the
// statements 13 and 19 merge only if they share a region. Statement 25 with p15 keeps 53 and 98
// apart.
TEST(StatementInteractions, FocalFindingsBecomeOne) {
  ExpectCases({
      {"", ""},
      {"13=3@1 27=3@2 c40", "27=5@12"},
      {"13=5@1 27=3@2", "27=5@12"},
      {"53=3@1 c40", "53=3@1"},
      {"53=3@1 13=3@2 c40", "13=5@12"},
      {"53=5@1 27=3@2", "27=5@12"},
      {"122=5@1 13=3@2 67=3@5", "122=5@125"},
      {"67=5@1 53=5@2", "53=3@12"},
      {"53=5@1 13=3@2", "13=3@12"},
      {"13=3@1 19=3@1 c72", "27=5@1"},
      {"13=3@1 19=3@2 c72", "13=3@1 19=3@2"},
      {"27=5@1 14=5@3 57=5@4", "27=5@134"},
      {"13=5@1 98=3@15", "13=5@1 27=5@15"},
      {"53=5@1 98=5@1 25=4 p15", "25=4 53=5@1 98=5@1"},
      {"13=3@1 s6", "13=3@1 60=4"},
  });
}

// The finding on the other side disappears and "mirror" is reported. For 13 with r853 and 19 in
// region 2 this also takes p238, and c9 prevents it. A third statement can hold it back as well,
// as 25 and 24 do in the last two cases.
TEST(StatementInteractions, MirrorImagesAreNoFindings) {
  ExpectCases({
      {"14=5@1 11=5@2", "mirror 14=5@1"},
      {"14=5@1 11=5@2 p448", "mirror 52=5@1"},
      {"14=5@2 18=5@5 p448 6=4", "mirror 6=4 14=5@2"},
      {"14=3@7 11=3@5", "mirror 14=5@7"},
      {"13=5@1 r853 19=5@2 p238", "mirror 27=5@1"},
      {"13=5@1 r853 19=5@2", "13=5@1 19=5@2"},
      {"13=5@1 r853 19=5@2 p238 c9", "13=5@1 19=5@2"},
      {"13=3@1 r853 18=5@2", "mirror 27=5@1"},  // the second round makes it sure
      {"13=3@3 r752 18=5@2", "mirror 27=3@3"},
      {"53=5@2 r751 p241", "mirror 27=5@2"},  // needs no statement on the other side
      {"53=5@2 r751 p241 25=4", "25=4 53=5@2"},
      {"53=5@2 r936 p240 24=4", "24=4 53=5@2"},
  });
}

// The absorbing statement gains the regions of the other, but not always its certainty: 19 stays
// doubtful when it takes region 2 from a sure 3. Statement 30 blocks the step from 11 to 121 even
// with doubtful status 2. In the case of 118, 13 and 11, each region ends up with one statement: 1
// with 13, 2 with 118 and 5 with 11.
TEST(StatementInteractions, StrongerChangesAbsorbWeakerOnes) {
  ExpectCases({
      {"19=3@1 3=5@2", "19=3@12"},
      {"98=3@1 14=5@3 1=4", "98=5@13"},
      {"14=5@34 r853", "14=5@134"},
      {"100=3@1 11=5@5", "100=5@15"},
      {"14=5@1 c8", "52=5@1"},
      {"14=3@1 r357", "14=5@1"},  // it only becomes sure later
      {"14=5@1 r357", "52=5@1"},
      {"11=3@5 r970", "121=5@5"},
      {"11=3@5 r970 30=2", "11=3@5 30=2"},
      {"57=5@1 c103", "118=5@1"},
      {"57=5@1 r971 24=4 p15", "24=4 57=5@1"},
      {"118=5@12 13=3@1 11=5@25", "11=5@5 13=3@1 118=5@2"},
      {"11=5@5 19=5@15", "11=5@15"},
      {"57=3@1 19=5@2 3=5@5", "57=5@125"},
      {"13=5@1 19=5@24", "13=5@1 19=5@2"},
      {"13=5@1 19=5@4", "13=5@1 103=5"},  // the apex borders on the anterior wall
      {"124=4 14=3@1", "7=4 14=5@1"},
      {"45=4 11=5@5 1=4", "18=5@5 45=4"},
      {"13=5@2 6=4 38=4", "13=5@2"},
      {"13=5@1 6=4", "6=4 13=5@1"},
      {"67=3@2 6=4 p263", "6=2 67=3@2"},
  });
}

// Which statement survives doesn't depend on certainty alone: a doubtful 44 displaces a sure 58,
// and a doubtful 88 becomes sure by absorbing a doubtful 11. Regions matter too, since 88 gives
// way to 13 in regions 1 and 2 but stays beside it in regions 1 and 6.
TEST(StatementInteractions, OneStatementStandsForSlightChanges) {
  ExpectCases({
      {"3=3@1 103=4", "3=4@1"},
      {"58=3@1", "58=3@1"},
      {"58=5@1 44=2", "44=2"},
      {"1=5@1 18=3@2 16=5@5", "1=5@125"},
      {"1=4 55=4", "55=4"},
      {"88=2 11=3@5", "88=4"},
      {"88=2 19=5@1 33=4", "23=4 88=4"},
      {"88=4 13=3@12", "13=3@12"},
      {"88=4 13=3@16", "13=3@16 88=4"},
      {"33=4 1=4 63=4", "33=4"},
      {"33=4 14=5@5", "14=5@5 30=2"},
      {"33=4 14=5@5 r993", "14=5@5 23=4"},
      {"33=4 19=5@1 c179 p392", "19=5@15 23=4"},
  });
}

// A parameter condition decides what becomes of 44 here: p370 leaves 13 and 44 doubtful and
// removes 46, while p371 replaces 44 by 41, or drops it when 24 is present.
TEST(StatementInteractions, TheRecordLimitsWhatCanBeSaid) {
  ExpectCases({
      {"46=4 36=4 94=2", "46=4"},
      {"92=4 44=2", "92=4"},
      {"13=5@1 44=4 46=4 p370", "13=3@1 44=2"},
      {"44=5 24=4 p371", "24=4"},
      {"44=4 p371", "41=4"},
  });
}

TEST(StatementInteractions, LeaveWhatTheTextsNeed) {
  Given("11=5@5 19=5@1");
  Settled();
  EXPECT_EQ(GroupsSuperseded, 1);

  Given("13=5@2 19=5@5");
  // Merging the two statements into 103 has to clear this axis code as well.
  EcgResult.RecordCodes[EcgRecordCode::kAxis] = 3;
  Settled();
  EXPECT_EQ(MergedInto103, 1);
  EXPECT_EQ(EcgResult.RecordCodes[EcgRecordCode::kAxis], 0);

  Given("27=5@2 r751 p239");
  Settled();
  // The merge sets the mark of a rule and of a phrase directly, without any evaluation of rules in
  // this test.
  EXPECT_EQ(ConclusionState.RuleMarks[644], 1);
  EXPECT_EQ(ConclusionState.PhraseMarks[8][2], 1);

  // The limit of 35 is inclusive: exactly 35 raises the urgency to 7, and 35.01 leaves it at 1.
  for (const float rate : {35.0F, 35.01F}) {
    Given("");
    EcgResult.Parameters[kRecordRow][EcgParameter::kHeartRate] = rate;
    Settled();
    EXPECT_EQ(UrgencyLevel, rate == 35.0F ? 7 : 1);
  }
}

}  // namespace
}  // namespace ecg
