/*
 * Writes one statement into the report: an optional dash and opening notes, the finding, its
 * region, phrases and measured values, then the explanation of its evidence. The parts are
 * appended to one open line, which ReportLine ends, so their order in the code is their order in
 * the text. Numbers of statements select the special cases. Merge marks and counters set before
 * the writing can replace the text, cut the line short or suppress it.
 */
#include "conclusions/texts/statement_text.h"

#include <string>

#include "conclusions/compared_ecgs.h"
#include "conclusions/conclusion_state.h"
#include "conclusions/evaluation/statement_phrases.h"
#include "conclusions/rule_elements.h"
#include "conclusions/statement_terms.h"
#include "conclusions/texts/localisation.h"
#include "conclusions/texts/statement_evidence.h"
#include "conclusions/texts/statement_notes.h"
#include "recording/ecg_result.h"

namespace ecg {
namespace {

using namespace statement_notes;

// The statements are the rule base's; this program knows by their numbers which of them get a note or a value.

bool IsLocalised(int statement) {
  return IsAmong(statement, {11, 13, 14, 19, 27, 52, 53, 57, 67, 98, 100, 118, 119, 121, 122});
}

// ---- Measured values

float Measured(int parameter, int row = kRecordRow) { return EcgResult.Parameters[row][parameter]; }

std::string Rate(float rate) { return FloatToPaddedStr(3, 0, rate); }

std::string RateRange(float lowest, float mean, float highest) {
  return Rate(lowest) + " - " + Rate(mean) + " - " + Rate(highest);
}

// Turns a rate per minute into the seconds between two beats: 24 per minute gives 2.5. The rate is
// a divisor, so callers check first that it is above 0.
std::string PauseAt(float rate) { return FloatToPaddedStr(4, 1, 60 / rate) + " с "; }

/// Row 1 holds a second, corrected set of the rates of the record.
void WriteHeartRate() {
  const float mean = Measured(EcgParameter::kHeartRate, 1);
  const float lowest = Measured(EcgParameter::kLowestRate, 1);
  const float highest = Measured(EcgParameter::kHighestRate, 1);
  // Written as a negation so that a NaN is turned away as well as zero and negative rates.
  if (!(mean > 0)) return;
  const bool varies = lowest > 0 && lowest < mean && highest > Measured(EcgParameter::kHeartRate);
  ReportText(NoteText(kWithHeartRate) + (varies ? RateRange(lowest, mean, highest) : Rate(mean)) +
             NoteText(kPerMinute));
}

/// The lowest and the highest rate of an episode lie in rows 1 and 2.
void WriteEpisodeRate() {
  const float mean = Measured(EcgParameter::kEpisodeRate);
  const float lowest = Measured(EcgParameter::kEpisodeRate, 1);
  const float highest = Measured(EcgParameter::kEpisodeRate, 2);
  if (!(mean > 0)) return;
  // A range needs three values in strictly rising order: 80, 95 and 110 are all written, while 95,
  // 95 and 110 give the mean alone.
  const bool varies = lowest > 0 && lowest < mean && highest > mean;
  ReportText(" (" + (varies ? RateRange(lowest, mean, highest) : Rate(mean)) + NoteText(kPerMinute) + ")");
}

// Adds the values that belong to a statement number. The lists overlap, so one statement can get
// several values: 48 can show the atrial rate, the heart rate and the conduction ratio, in this
// order. A value that wasn't measured drops only its own part.
void WriteValues(int statement) {
  const float atrial_rate = Measured(EcgParameter::kAtrialRate);
  const float lowest_rate = Measured(EcgParameter::kLowestRate);
  const int ratio = EcgResult.RecordCodes[EcgRecordCode::kConductionRatio];

  const bool tells_atrial_rate = IsAmong(statement, {48, 49, 54, 55});
  const bool tells_heart_rate = IsAmong(statement, {35, 37, 39, 40, 41, 45, 46, 48, 55, 107});
  const bool tells_length_of_pause = statement == 120;
  const bool tells_episode_rate = IsAmong(statement, {62, 86, 87, 109, 110});
  const bool tells_conduction_ratio = IsAmong(statement, {48, 49});
  const bool tells_longest_pause = IsAmong(statement, {49, 50, 51, 54, 96});

  if (tells_atrial_rate && atrial_rate > 0) {
    ReportText(NoteText(kAtrialRate) + Rate(atrial_rate) + NoteText(kPerMinute) + ")");
  }
  if (tells_heart_rate) WriteHeartRate();
  if (tells_length_of_pause && lowest_rate > 0) ReportText(NoteText(kLasting) + PauseAt(lowest_rate));
  if (tells_episode_rate) WriteEpisodeRate();
  // Only the ratios 2:1 and 3:1 are written; other codes add nothing.
  if (tells_conduction_ratio && (ratio == 2 || ratio == 3)) ReportText(' ' + IntToPaddedStr(ratio, 0) + ":1");
  // A pause is worth naming from 2 seconds on.
  if (tells_longest_pause && lowest_rate > 0 && lowest_rate < 30) {
    ReportText(NoteText(kLongestPause) + PauseAt(lowest_rate));
  }
}

// ---- The line

void WriteOpening(const Statement& statement) {
  if (DashOff == 0) ReportText("-");
  const bool is_doubtful = ConclusionState.StatementStatus[statement.Number] < StatementStatus::kStated;
  const bool is_change =
      EcgSelector == EcgChoice::kSecondOfPair && statement.StatementClass == StatementClass::kComparison;
  const bool rests_on_history = statement.Number == 53 && ConclusionState.CodeConditionMarks[40] != 0;
  // Doubt alone adds no words here. It shows only together with a change in the second ECG of a
  // pair, or with the history behind statement 53.
  if (is_doubtful && is_change) ReportText(NoteText(kRuleOut));
  if (is_doubtful && rests_on_history) ReportText(NoteText(kGivenTheHistory));
  WritePhraseTexts(statement, PhrasePlacement::kBeforeText, ConclusionState.PhraseMarks);
}

/// A statement that has absorbed others says so.
void WriteFinding(const Statement& statement) {
  // Here the note takes the place of the statement's own text. The early return also leaves
  // GroupsSuperseded untouched, for a later statement to use.
  if (statement.Number == 98 && MergedInto98 == 2) {
    ReportText(NoteText(kFocalChanges));
    return;
  }
  ReportText(RuleText(statement.StatementText));
  if (IsAmong(statement.Number, {11, 14, 98, 100}) && GroupsSuperseded > 0) {
    // Clearing the count gives the note to just the first of these statements that is written, so
    // the order of writing decides which one carries it.
    GroupsSuperseded = 0;
    ReportText(NoteText(kAndOfT));
  }
}

/// Returns whether anything follows the line: its closing marker and the explanation.
bool WriteLine(const Statement& statement) {
  const int number = statement.Number;
  WriteOpening(statement);
  // In this case the phrase that WriteOpening has written is the whole line: text, region, later
  // phrases and values are all left out.
  const bool phrase_says_all = number == 7 && ConclusionState.ParameterConditionMarks[15] != 0;
  if (!phrase_says_all) {
    WriteFinding(statement);
    // The note ends the line at once, and the false result makes WriteStatementText skip the
    // closing marker and the explanation.
    if (number == 103 && MergedInto103 > 0) {
      ReportLine(NoteText(kAroundInfarction));
      return false;
    }
    if (IsLocalised(number)) WriteLocalisation(statement);
    WritePhraseTexts(statement, PhrasePlacement::kAfterText, ConclusionState.PhraseMarks);
    WriteValues(number);
  }
  ReportLine();
  return true;
}

}  // namespace

void WriteStatementText(const Statement& statement) {
  TConclLogger::ConclMarkOne(ONEECG);
  // Statements 1, 18 and 103 lose their line when Statement103Mark is 1, but still reach the
  // closing marker and, if ListingSwitch is 1, their explanation.
  const bool has_line = !(IsAmong(statement.Number, {1, 18, 103}) && Statement103Mark == 1);
  if (has_line && !WriteLine(statement)) return;
  TConclLogger::ConclMarkZero(ONEECG);
  if (statement.ListingSwitch == 1) ExplainEvidence(statement);
}

}  // namespace ecg
