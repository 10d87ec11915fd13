#pragma once

#include <concepts>
#include <cstddef>
#include <span>

#include "base/errors.h"

namespace ecg {

template <class T, int First, int Last, int... Inner>
class Table;

namespace detail {
template <class T, int... Bounds>
struct TableElement {
  using Type = Table<T, Bounds...>;
};
template <class T>
struct TableElement<T> {
  using Type = T;
};
}  // namespace detail

/// A table of fixed size with the index bounds of its description; more bounds make more dimensions:
///
///     Table<SmallInt, 1, 12, 0, 300> QrsWidth;   // QrsWidth[lead][cycle], leads 1..12, cycles 0..300
///
/// An index outside the bounds raises a RangeError. A constant table is written with its values in braces:
///
///     constexpr Table<float, 1, 3> kSteps{1.0F, 1.2F, 1.5F};
template <class T, int First, int Last, int... Inner>
class Table {
  static_assert(First <= Last);

 public:
  using Element = typename detail::TableElement<T, Inner...>::Type;
  static constexpr int kFirst = First;
  static constexpr int kLast = Last;
  static constexpr int kSize = Last - First + 1;

  constexpr Element& operator[](int index) { return elements[Place(index)]; }
  constexpr const Element& operator[](int index) const { return elements[Place(index)]; }
  template <std::integral I>
  constexpr Element& operator[](I index) {
    return (*this)[Narrowed(index)];
  }
  template <std::integral I>
  constexpr const Element& operator[](I index) const {
    return (*this)[Narrowed(index)];
  }

  /// The elements from `first` to `last`, none when `last` is the smaller. Both ends are checked here, so that a loop
  /// over many samples needs no check of its own.
  constexpr std::span<const Element> Slice(int first, int last) const {
    if (last < first) return {};
    return {elements + Place(first), elements + Place(last) + 1};
  }
  constexpr std::span<Element> Slice(int first, int last) {
    if (last < first) return {};
    return {elements + Place(first), elements + Place(last) + 1};
  }

  /// Sets every element of every dimension.
  constexpr void Fill(const auto& value) {
    for (Element& element : elements) {
      if constexpr (sizeof...(Inner) > 0) {
        element.Fill(value);
      } else {
        element = value;
      }
    }
  }

  constexpr Element* begin() { return elements; }
  constexpr Element* end() { return elements + kSize; }
  constexpr const Element* begin() const { return elements; }
  constexpr const Element* end() const { return elements + kSize; }

  /// The elements in their order. Public only so that constant tables can be written in braces: use [].
  Element elements[static_cast<std::size_t>(kSize)];

 private:
  static constexpr std::size_t Place(int index) {
    const unsigned place = static_cast<unsigned>(index) - static_cast<unsigned>(First);
    if (place >= static_cast<unsigned>(kSize)) RaiseRangeError();
    return place;
  }
  static constexpr int Narrowed(std::integral auto index) {
    if (index < First || index > Last) RaiseRangeError();
    return static_cast<int>(index);
  }
};

}  // namespace ecg
