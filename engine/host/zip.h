#pragma once
// Archives and compressed bytes. Entries with absolute names, "..", a backslash or a NUL make the whole archive refused,
// and so does more content than there is room for.
#include "engine/host/files.h"
#include <functional>

struct ZipEntry {
    std::string name;  // folders end in "/"
    uint64_t size = 0;
};
// Walks the entries in order; `take` answers where to write one (full path), or "" to leave it out. False when anything failed.
bool unzip(const std::string& archive, const std::function<std::string(const ZipEntry&)>& take);
uint64_t roomIn(const std::string& folder);  // for what comes from outside: half of what the disk has left
Result<std::vector<ZipEntry>> zipEntries(const std::string& archive);

// zlib or gzip, told by the first bytes; at most `limit` bytes come out.
Result<Bytes> inflateBytes(const void* data, size_t size, size_t limit = 64 << 20);
Bytes deflateBytes(const void* data, size_t size, int level = 1);  // zlib
