#pragma once

#include <cstddef>
#include <type_traits>

namespace ecg {

/// Anything that belongs to the recording under analysis; see RECORDED.
class RecordedData {
 public:
  RecordedData(const RecordedData&) = delete;
  RecordedData& operator=(const RecordedData&) = delete;

 protected:
  RecordedData();
  ~RecordedData() = default;

 private:
  friend void ResetRecordedData();
  virtual void Reset() = 0;

  RecordedData* const next_;
};

/// Returns everything that was declared with RECORDED to its start values. Every recording begins with this call;
/// tests make it between cases.
void ResetRecordedData();

/// Clears memory. Large stretches go back to the system, which hands them out again as zeros when they are next
/// touched: clearing a table costs what was used of it, and a table that nobody uses costs nothing.
void ClearMemory(void* memory, std::size_t size);

/// A `T` that ResetRecordedData returns to its start value; in everything else it is a `T`.
template <class T>
class Recorded final : public RecordedData, public T {
 public:
  Recorded() = default;  // leaves the memory of a table untouched: it is zero already
  Recorded(const Recorded&) = delete;
  using T::operator=;
  Recorded& operator=(const Recorded& other) {
    T::operator=(other);
    return *this;
  }

 private:
  void Reset() override {
    T& data = *this;
    if constexpr (std::is_trivially_default_constructible_v<T> && std::is_trivially_copyable_v<T>) {
      ClearMemory(&data, sizeof(T));
    } else {
      data = T();
    }
  }
};

}  // namespace ecg

/// Declares data of the recording under analysis, in the header of its topic and only there:
///
///     /// Number of leads under analysis.
///     RECORDED(SmallInt) LeadCount;
///     /// Step of the trend that is filled next.
///     RECORDED(StartsAt<SmallInt, 1>) RrTrendIndex;
///
/// The variable starts at 0 (numbers, tables and records of them), at the value given by StartsAt, or empty (texts),
/// and returns to that with every new recording.
///
/// The build makes one source of all headers, in which these declarations become definitions. Told that they
/// are the library's own, the compiler reaches them without a table of addresses.
#ifdef DEFINE_RECORDED_DATA
#define RECORDED(...) ::ecg::Recorded<__VA_ARGS__>
#else
#define RECORDED(...) extern __attribute__((visibility("hidden"))) ::ecg::Recorded<__VA_ARGS__>
#endif
