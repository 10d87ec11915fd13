#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace ecg {

/// What the library finds in real recordings, to be compared with what it has found so far: a table in tests/results/
/// with one line for each record.
///
///     StoredResults results("rest_cycles");   // tests/results/rest_cycles.csv
///     for (each record) {
///       results.AddRecord(name);
///       results.Add("cycles", Cikl[1]);       // a new column is one more such line
///     }
///     EXPECT_EQ(results.Differences(), "");
class StoredResults {
 public:
  explicit StoredResults(const std::string& table);

  /// Starts a line. All lines have the same columns in the same order.
  void AddRecord(const std::string& name);
  /// The text has no comma.
  void Add(const std::string& column, const std::string& text);
  void Add(const std::string& column, int number) { Add(column, std::to_string(number)); }

  /// A line for each value that isn't the stored one; empty when all are. With RENEW_RESULTS in the environment
  /// (scripts/renew-results) the table is written instead.
  [[nodiscard]] std::string Differences() const;

 private:
  std::string Text() const;

  std::string path_;
  std::vector<std::string> columns_;
  std::vector<std::vector<std::string>> lines_;
};

/// Stands for more values than a line has room for: six hexadecimal digits that change when any of them does.
class Fingerprint {
 public:
  /// Whole and floating-point numbers, also stored ones; every bit counts.
  void Add(double number);
  void Add(std::string_view text);
  /// All numbers of a table, of any dimension.
  void AddAll(const auto& table) {
    for (const auto& element : table) {
      if constexpr (requires { element.begin(); }) {
        AddAll(element);
      } else {
        Add(element);
      }
    }
  }

  std::string Text() const;

 private:
  std::uint32_t hash_ = 2'166'136'261;  // FNV-1a
};

}  // namespace ecg
