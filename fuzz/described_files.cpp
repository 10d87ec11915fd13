/*
 * Turns the bytes of an Input into the contents of working files and rule files, which stay in
 * memory as Files until PutFiles writes them out. The odd working files start from the orderly
 * ones; the rule files come from a RuleBaseBuilder that is filled with elements drawn one by one.
 * Both pass through Damage at the very end. The order in which choices are drawn is part of the
 * format: another order would give the same bytes another meaning.
 */
#include "described_files.h"

#include <filesystem>
#include <iterator>

#include "base/errors.h"
#include "base/record_file.h"
#include "recording/working_files.h"
#include "support/rule_base_builder.h"
#include "support/working_directory.h"

namespace ecg::fuzz {
namespace {

using namespace test_rules;

/// Removes files, cuts them, and overwrites bytes and numbers in them.
void Damage(Input& input, Files& files) {
  // Zero to seven times, and the same file can be hit again. Each round asks whether files are
  // left, since the one before may have erased the last, and Below(0) would divide by zero.
  for (int count = input.Below(8); count > 0 && !files.empty(); --count) {
    const auto file = std::next(files.begin(), input.Below(static_cast<int>(files.size())));
    std::string& bytes = file->second;
    // The place runs from 0 to the size itself, so bytes can also be appended; the + 1 keeps the
    // division valid for an empty file.
    const std::size_t place = input.Below(0x10000) % (bytes.size() + 1);
    const int damage = input.Below(16);
    if (damage == 15) {
      files.erase(file);
    } else if (damage == 14) {
      bytes.resize(place);
    } else if (damage == 13) {
      bytes = RandomBytes(bytes.size(), place);
    } else if (damage >= 9) {
      const int number = input.OneOf({0, -1, 13, 128, 256, 32767, -32768, 0x7FFFFFFF, -0x7FFFFFFF - 1, 0x7F7FFFFF});
      // This overwrites what is there and adds the rest: four bytes put at place 8 of a 10-byte
      // file make it 12 bytes long.
      bytes.replace(place, sizeof number, reinterpret_cast<const char*>(&number), sizeof number);
    } else {
      const std::string_view patch = input.Bytes(damage + 1);
      bytes.replace(place, patch.size(), patch);
    }
  }
}

// ---- Working files

std::string DescribeEntry(Input& input) {
  const std::string key = input.OneOf({"LeadsCount",
                                       "RegistratorType",
                                       "Registratorklass",
                                       "VHFlag",
                                       "FreqMult",
                                       "FilterType",
                                       "APMFlag",
                                       "kd1",
                                       "medik1",
                                       "Kons",
                                       "ADS",
                                       "Velmo",
                                       "HeartPacemakerType",
                                       "StartMonitorFlag",
                                       "RegNum",
                                       "Comment",
                                       "ECGAtRestFlag",
                                       "[Police]\nBirthDate",
                                       "[Police]\nFam",
                                       "[Police]\nGender",
                                       "[Leads]\nV1",
                                       "[Leads]\nV5"});
  const std::string value =
      input.OneIn(4) ? std::string(input.Bytes(input.Below(24))) : std::to_string(input.Between(0, 14));
  return key + '=' + value + "\r\n";
}

// ---- Rule files

/// Conditions and rules are few, so that most references meet one.
constexpr int kElementsOfAKind = 4;

RuleReference DescribeReference(Input& input) {
  return {input.Between(ConditionKind::kCode, ConditionKind::kStatement), input.Between(1, kElementsOfAKind)};
}

Term DescribeTerm(Input& input) {
  const Term term = DescribeReference(input);
  return input.OneIn(3) ? Not(term) : term;
}

Leads DescribeLeads(Input& input) {
  return {input.Below(12), input.Below(4), {input.Between(1, 13), input.Between(1, 13), input.Below(14)}};
}

PairDraft DescribePair(Input& input) {
  // Members in braces are initialized from left to right, so the draws take their bytes in the
  // order written here. The arguments of a function call would have no such order.
  return {.a = input.Below(64),
          .row_a = input.Below(16),
          .b = input.Below(64),
          .row_b = input.Below(16),
          .operation = input.Below(5),
          .relation = input.Below(6),
          .limit = static_cast<float>(input.Below(8)),
          .leads = DescribeLeads(input)};
}

void AddStatement(Input& input, RuleBaseBuilder& rules, RuleReference fact) {
  const auto element = [&] { return input.OneIn(3) ? DescribeReference(input) : fact; };
  const auto exception = [&] { return ExceptionDraft{DescribeReference(input), input.OneIn(2)}; };
  const int number = input.Between(1, kMaxStatements);
  // A number drawn twice is dropped before anything else of the statement is read, so the next
  // element begins with the byte that follows.
  if (rules.statements.contains(number)) return;
  StatementDraft draft{.number = number, .text = "Statement", .code = "1"};
  for (int slots = input.Between(1, 3); slots > 0; --slots) {
    SlotDraft& slot = draft.slots.emplace_back(SlotDraft{element(), input.Below(9), input.OneIn(4)});
    if (input.OneIn(4)) slot.exceptions.push_back(exception());
  }
  if (input.OneIn(4)) draft.exceptions.push_back(exception());
  if (input.OneIn(4)) draft.variants.push_back({ConditionKind::kVariant, input.Between(1, kElementsOfAKind)});
  draft.urgency = input.Below(8);
  draft.statement_class = input.Below(8);
  draft.area = input.Below(8);
  draft.explained = input.OneIn(2);
  rules.AddStatement(draft);
}

void AddElement(Input& input, RuleBaseBuilder& rules, RuleReference fact) {
  // Of the twelve choices four, 8 to 11, fall to statements and two to rules; the other six kinds
  // get one each.
  switch (input.Below(12)) {
    case 0:
      rules.AddCode({.code = input.Below(40),
                     .values = {input.Below(8), input.Below(8)},
                     .sense = input.Below(3),
                     .leads = DescribeLeads(input)});
      break;
    case 1:
      rules.AddParameter({.parameter = input.Below(64),
                          .relation = input.Below(6),
                          .limit = static_cast<float>(input.Below(8)),
                          .leads = DescribeLeads(input)});
      break;
    case 2:
      rules.AddParameterPair(DescribePair(input));
      break;
    case 3:
      rules.AddLeadPair(DescribePair(input));
      break;
    case 4:
    case 5:
      rules.AddRule({.combination = input.Below(6),
                     .terms = {DescribeTerm(input), DescribeTerm(input)},
                     .leads = DescribeLeads(input),
                     .comment_line = input.Below(3)});
      break;
    case 6:
      rules.AddSubRule(
          {.required = input.Below(3), .references = {DescribeReference(input), DescribeReference(input)}});
      break;
    case 7:
      rules.AddVariant({.placement = input.Below(4), .phrases = {{"phrase", {DescribeTerm(input)}}}});
      break;
    default:
      AddStatement(input, rules, fact);
  }
}

}  // namespace

Files DescribeWorkingFiles(Input& input, int lead_count) {
  // The number goes straight behind the key, so a key may hold the start of the value: with a draw
  // of 40 the birth date below becomes 01.01.1983.
  const auto entry = [](const char* key, int value) { return key + std::to_string(value) + "\r\n"; };
  std::string description = "[Common]\r\n" + entry("RegistratorType=", 11) + entry("LeadsCount=", lead_count);
  description += entry("APMFlag=", input.OneIn(4));
  description += "[Police]\r\n" + entry("Gender=", input.Below(2));
  description += entry("BirthDate=01.01.", 2023 - input.Below(100));

  HolHeaderRecord header{};
  header.StartHour = input.Below(24);
  header.HeaderLeadCount = lead_count;
  header.HiddenPacingFlag = input.Below(2);
  header.SingleLead = input.Below(13);

  std::string bad_leads(kMaxLeads, '\0');
  if (const int lead = input.Below(128); lead < kMaxLeads) bad_leads[lead] = 1;

  static const std::string uid = WorkingDirectory().Read("uid.dta");
  return {{"Pacient.dta", description},
          {"hol.dta", {reinterpret_cast<const char*>(&header), sizeof header}},
          {"uid.dta", uid},
          {"xotv.dta", bad_leads},
          {"Tmhn.dta", ""}};
}

Files DescribeOddWorkingFiles(Input& input, int lead_count) {
  Files files = DescribeWorkingFiles(input, lead_count);
  for (int count = input.Below(4); count > 0; --count) {
    // Each entry goes to the very front with a [Common] line of its own, so the one added last
    // stands first and all stand before the orderly ones.
    files["Pacient.dta"].insert(0, "[Common]\r\n" + DescribeEntry(input));
  }
  const std::pair<const char*, int> rare_files[]{{"dan.dta", 142}, {"dve.dta", 1417},      {"Fragments.dta", 900},
                                                 {"Tmh.dta", 0},   {"Peism_pok.dta", 840}, {"Peism.dta", 0}};
  for (const auto& [name, size] : rare_files) {
    const int content = input.Below(8);
    // Draws of 0 to 3 leave the file out, 4 fills it with zeros, and 5 to 7 ask for random bytes.
    if (content >= 4) files[name] = content == 4 ? std::string(size, '\0') : RandomBytes(size, content);
  }
  // This must follow the entries: there files["Pacient.dta"] would create the erased file again,
  // with nothing but the odd entries in it.
  if (input.OneIn(8)) files.erase("Pacient.dta");
  Damage(input, files);
  return files;
}

Files DescribeRuleFiles(Input& input) {
  // The damage takes its 48 bytes first, because the loop below may read until the input is used
  // up. An input of 48 bytes or fewer therefore gives a rule base with the fact alone, before
  // damage.
  Input damage(input.Bytes(48));
  RuleBaseBuilder rules;
  const RuleReference fact = rules.AddFact(true);
  rules.comment_lines = {"first", "second"};
  // AtEnd is asked only between elements; one that runs out of bytes midway is completed with
  // zeros.
  for (int count = 0; count < 40 && !input.AtEnd(); ++count) AddElement(input, rules, fact);
  Files files = rules.Files();
  Damage(damage, files);
  return files;
}

void PutFiles(const std::string& directory, const Files& files) {
  // Whatever the last input left goes first, subdirectories included, so that it can't mix with
  // the files of this one. The directory must exist and its name must end in a slash, for file
  // names are simply appended.
  for (const auto& entry : std::filesystem::directory_iterator(directory)) std::filesystem::remove_all(entry);
  for (const auto& [name, bytes] : files) {
    BinaryFile file;
    if (file.Create(directory + name) != IoResult::kOk || file.Write(bytes.data(), bytes.size()) != IoResult::kOk) {
      throw Error("can't write " + directory + name);
    }
  }
}

}  // namespace ecg::fuzz
