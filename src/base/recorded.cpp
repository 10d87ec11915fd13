#include "base/recorded.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>
#include <cstring>

namespace ecg {
namespace {

/// Below this size plain clearing is faster than asking the system.
constexpr std::size_t kLargeMemory = 64 * 1024;

/// The list of all recorded data. It is complete before the first recording starts.
constinit RecordedData* first_recorded = nullptr;

}  // namespace

RecordedData::RecordedData() : next_(first_recorded) { first_recorded = this; }

void ResetRecordedData() {
  for (RecordedData* data = first_recorded; data != nullptr; data = data->next_) data->Reset();
}

void ClearMemory(void* memory, std::size_t size) {
  if (size >= kLargeMemory) {
    const auto page = static_cast<std::uintptr_t>(sysconf(_SC_PAGESIZE));
    const auto begin = reinterpret_cast<std::uintptr_t>(memory);
    const std::uintptr_t first_page = (begin + page - 1) / page * page;
    const std::uintptr_t end_page = (begin + size) / page * page;
    if (first_page < end_page &&
        madvise(reinterpret_cast<void*>(first_page), end_page - first_page, MADV_DONTNEED) == 0) {
      std::memset(memory, 0, first_page - begin);
      std::memset(reinterpret_cast<void*>(end_page), 0, begin + size - end_page);
      return;
    }
  }
  std::memset(memory, 0, size);
}

}  // namespace ecg
