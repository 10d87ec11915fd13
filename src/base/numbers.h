#pragma once

#include <array>
#include <bit>
#include <concepts>
#include <cstdint>
#include <iosfwd>
#include <limits>
#include <type_traits>
#include <utility>

#include "base/errors.h"

namespace ecg {

/// Converts a whole number to the type `To`, or raises a RangeError when it does not fit.
template <std::integral To, std::integral From>
constexpr To CheckedCast(From value) {
  if constexpr (std::is_same_v<To, From> || std::is_same_v<From, bool>) {
    return static_cast<To>(value);
  } else {
    if (!std::in_range<To>(value)) RaiseRangeError();
    return static_cast<To>(value);
  }
}

/// What a number can be set to: built-in numbers and named constants of an unscoped enum.
template <class V>
inline constexpr bool IsAssignable = std::is_arithmetic_v<V> ||
                                     (std::is_enum_v<V> && std::is_convertible_v<V, std::int64_t>);

/// A number as tables, records and process-wide variables keep it: it checks its range when it is assigned and
/// reads as a plain built-in number. Locals, parameters and results are plain `int`, `float` and `double`, so a
/// value that does not fit raises an error where it is stored, never earlier.
///
/// `Start` is the whole number that all-zero memory stands for. Returning data to its start values is thus always the
/// clearing of memory, and memory that nobody touched already reads as reset.
///
/// A `Packed` number has no alignment, as records of files need it.
///
/// A whole number takes no fraction: say how it is rounded (RoundHalfEven) or cut off (static_cast) first.
template <class T, int Start = 0, bool Packed = false>
class Stored {
 public:
  using Value = T;
  static constexpr int kStart = Start;

  Stored() = default;
  template <class V>
  requires IsAssignable<V>
  constexpr explicit Stored(V value) { *this = value; }

  constexpr operator T() const { return std::bit_cast<T>(static_cast<Bits>(std::bit_cast<Bits>(memory_) ^ kMask)); }

  template <class V>
  requires IsAssignable<V>
  constexpr Stored& operator=(V value) {
    if constexpr (std::is_enum_v<V>) {
      *this = static_cast<std::underlying_type_t<V>>(value);
    } else if constexpr (std::is_floating_point_v<T>) {
      Store(static_cast<T>(value));
    } else {
      static_assert(!std::is_floating_point_v<V>, "round the value before storing it as a whole number");
      Store(CheckedCast<T>(value));
    }
    return *this;
  }
  template <class U, int OtherStart, bool OtherPacked>
  constexpr Stored& operator=(const Stored<U, OtherStart, OtherPacked>& other) {
    return *this = static_cast<U>(other);
  }

  constexpr Stored& operator+=(auto value) { return *this = Wide(*this) + value; }
  constexpr Stored& operator-=(auto value) { return *this = Wide(*this) - value; }
  constexpr Stored& operator*=(auto value) { return *this = Wide(*this) * value; }
  constexpr Stored& operator++() { return *this += 1; }
  constexpr Stored& operator--() { return *this -= 1; }
  constexpr T operator++(int) {
    const T before = *this;
    ++*this;
    return before;
  }
  constexpr T operator--(int) {
    const T before = *this;
    --*this;
    return before;
  }

  /// How a failed test shows it. Without this, a Byte would be a character that nobody can read.
  friend void PrintTo(const Stored& number, std::ostream* out) { *out << +number; }

 private:
  using Bits = std::conditional_t<sizeof(T) == 1, std::uint8_t,
                                  std::conditional_t<sizeof(T) == 2, std::uint16_t,
                                                     std::conditional_t<sizeof(T) == 4, std::uint32_t, std::uint64_t>>>;
  using Memory = std::conditional_t<Packed, std::array<std::uint8_t, sizeof(T)>, Bits>;
  /// What sums and products are formed in before the result is checked.
  using Wide = std::conditional_t<std::is_floating_point_v<T>, T, std::int64_t>;
  static constexpr Bits kMask = std::bit_cast<Bits>(T{Start});

  constexpr void Store(T value) {
    memory_ = std::bit_cast<Memory>(static_cast<Bits>(std::bit_cast<Bits>(value) ^ kMask));
  }

  Memory memory_;
};

using Byte = Stored<std::uint8_t>;
using ShortInt = Stored<std::int8_t>;
using Word = Stored<std::uint16_t>;
using SmallInt = Stored<std::int16_t>;
using Integer = Stored<std::int32_t>;
using Single = Stored<float>;
using Double = Stored<double>;

/// The number type `S` whose start value is `Start` instead of 0, e.g. StartsAt<SmallInt, -200>.
template <class S, int Start>
using StartsAt = Stored<typename S::Value, Start>;

/// The number type `S` without alignment, for a field at an odd place of a file record, e.g. Packed<Integer>.
template <class S>
using Packed = Stored<typename S::Value, S::kStart, true>;

static_assert(std::endian::native == std::endian::little, "records are read from files as they lie in memory");

}  // namespace ecg
