// The library hands the pages of its large tables back to the system at every start, and the next input needs the same
// pages again. On a virtual machine that can be a quarter of a short input's time. So the linker leads the call here
// (--wrap in CMakeLists.txt), where pages that are in use are cleared and kept. The library can't tell the difference.

#include <sys/mman.h>
#include <unistd.h>

#include <cstring>

extern "C" int __real_madvise(void* memory, std::size_t size, int advice);

extern "C" int __wrap_madvise(void* memory, std::size_t size, int advice) {
  static const std::size_t page = sysconf(_SC_PAGESIZE);
  static unsigned char in_use[0x10000];
  const std::size_t pages = size / page;
  if (advice != MADV_DONTNEED || pages > sizeof in_use || mincore(memory, size, in_use) != 0) {
    return __real_madvise(memory, size, advice);
  }
  for (std::size_t first = 0, end = 0; first < pages; first = end) {
    const void* other = std::memchr(in_use + first, !in_use[first], pages - first);
    end = other == nullptr ? pages : static_cast<const unsigned char*>(other) - in_use;
    char* const stretch = static_cast<char*>(memory) + first * page;
    if (in_use[first] != 0) {
      std::memset(stretch, 0, (end - first) * page);
    } else if (__real_madvise(stretch, (end - first) * page, advice) != 0) {
      return -1;
    }
  }
  return 0;
}
