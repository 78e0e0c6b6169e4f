/*
 * Multiplies the second number of /proc/self/statm, the resident pages, by the page size, reading
 * anew from offset 0 through a descriptor that stays open.
 */
#include "process_memory.h"
#include "engine/base/convert.h"
#include <algorithm>
#include <fcntl.h>
#include <unistd.h>

size_t processMemory() {
    static const int file = open("/proc/self/statm", O_RDONLY | O_CLOEXEC);
    static const size_t page = size_t(sysconf(_SC_PAGESIZE));
    char text[64] = "";
    const ssize_t size = pread(file, text, sizeof text - 1, 0);
    const auto numbers = splitText({text, size_t(std::max<ssize_t>(size, 0))}, " ");
    return numbers.size() > 1 ? size_t(toLong(numbers[1])) * page : 0;
}
