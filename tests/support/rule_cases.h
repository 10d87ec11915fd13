#pragma once

#include <gtest/gtest.h>

#include <initializer_list>

namespace ecg {

/// A change to a prepared state, and what a rule makes of it.
template <class Result>
struct RuleCase {
  const char* name;
  void (*arrange)();
  Result expected;
};

/// Runs each case on the state that `start` has prepared.
template <class Result>
void ExpectCases(const auto& start, const auto& rule, std::initializer_list<RuleCase<Result>> cases) {
  for (const RuleCase<Result>& c : cases) {
    start();
    c.arrange();
    EXPECT_EQ(rule(), c.expected) << c.name;
  }
}

}  // namespace ecg
