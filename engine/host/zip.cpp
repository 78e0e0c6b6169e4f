#include "zip.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include <filesystem>
#include <minizip/unzip.h>
#include <zlib.h>

static constexpr size_t kBlock = 8192, kLongestName = 512;
using Archive = std::unique_ptr<void, int (*)(unzFile)>;

// A name that would leave the folder it is unpacked to.
static bool isHostile(std::string_view name) {
    if (name.empty() || name.size() >= kLongestName || name[0] == '/' || (name.size() > 1 && name[1] == ':')) return true;
    if (name.find('\\') != name.npos || name.find('\0') != name.npos) return true;
    for (std::string_view part : splitText(name, "/"))
        if (part == "..") return true;
    return false;
}

// Calls `take` for each entry, standing on it. False when the archive is damaged or `take` gives up.
template <class Take> static bool walk(unzFile archive, Take take) {
    unz_global_info64 all;
    if (unzGetGlobalInfo64(archive, &all) != UNZ_OK) return false;
    if (all.number_entry == 0) return true;
    int state = unzGoToFirstFile(archive);
    for (; state == UNZ_OK; state = unzGoToNextFile(archive)) {
        unz_file_info64 info;
        if (unzGetCurrentFileInfo64(archive, &info, nullptr, 0, nullptr, 0, nullptr, 0) != UNZ_OK) return false;
        ZipEntry entry{std::string(info.size_filename, 0), info.uncompressed_size};
        if (unzGetCurrentFileInfo64(archive, nullptr, entry.name.data(), entry.name.size(), nullptr, 0, nullptr, 0) != UNZ_OK) return false;
        if (!take(entry)) return false;
    }
    return state == UNZ_END_OF_LIST_OF_FILE;
}

static bool unpack(unzFile archive, const std::string& path) {
    if (!FileUtils::makeFolder(path.substr(0, path.rfind('/') + 1)) || unzOpenCurrentFile(archive) != UNZ_OK) return false;
    std::string temporary = path + ".new";
    FILE* file = std::fopen(temporary.c_str(), "wb");
    char block[kBlock];
    int got = 0;
    bool good = file;
    while (good && (got = unzReadCurrentFile(archive, block, kBlock)) > 0) good = std::fwrite(block, 1, got, file) == size_t(got);
    good = good && got == 0;
    good = unzCloseCurrentFile(archive) == UNZ_OK && good;  // compares the checksum
    if (file) good = std::fclose(file) == 0 && good;
    good = good && std::rename(temporary.c_str(), path.c_str()) == 0;
    if (!good && file) std::remove(temporary.c_str());
    return good;
}

Result<std::vector<ZipEntry>> zipEntries(const std::string& path) {
    Archive archive(unzOpen64(path.c_str()), unzClose);
    std::vector<ZipEntry> entries;
    bool hostile = false;
    bool good = archive && walk(archive.get(), [&](ZipEntry& entry) {
                    hostile = isHostile(entry.name);
                    entries.push_back(std::move(entry));
                    return !hostile;
                });
    if (good) return entries;
    return Failure{hostile ? path + ": an entry would lie outside its folder" : path + ": no archive, or damaged"};
}

uint64_t roomIn(const std::string& folder) {
    std::error_code error;
    const auto disk = std::filesystem::space(folder, error);
    return error ? 0 : disk.available / 2;
}

bool unzip(const std::string& path, const std::function<std::string(const ZipEntry&)>& take) {
    // All names are looked at before anything is written.
    auto entries = zipEntries(path);
    if (!entries) {
        logWarn("{}", entries.failure().what);
        return false;
    }
    // A few bytes can stand for a full disk. No entry gives more than the size that it tells.
    uint64_t room = roomIn(path.substr(0, path.rfind('/') + 1));
    for (const ZipEntry& entry : *entries) {
        if (entry.size > room) {
            logWarn("{}: too large to unpack", path);
            return false;
        }
        room -= entry.size;
    }
    std::string broken;
    Archive archive(unzOpen64(path.c_str()), unzClose);
    bool good = archive && walk(archive.get(), [&](const ZipEntry& entry) {
                    std::string target = take(entry);
                    if (target.empty() || (entry.name.back() == '/' ? FileUtils::makeFolder(target) : unpack(archive.get(), target)))
                        return true;
                    broken = entry.name;
                    return false;
                });
    if (!good) logWarn("{}: can't unpack {}", path, broken);
    return good;
}

Result<Bytes> inflateBytes(const void* data, size_t size, size_t limit) {
    z_stream stream{};
    if (inflateInit2(&stream, MAX_WBITS + 32) != Z_OK) return Failure{"no memory to inflate"};
    std::unique_ptr<z_stream, int (*)(z_stream*)> ended(&stream, inflateEnd);
    stream.next_in = static_cast<Bytef*>(const_cast<void*>(data));
    stream.avail_in = uInt(std::min<size_t>(size, UINT32_MAX));
    Bytes out(std::min(limit, std::max(kBlock, size * 4)));
    size_t filled = 0;
    for (;;) {
        if (filled == out.size()) {
            // A byte more than allowed tells whether the end fits exactly.
            if (filled > limit) return Failure{"compressed data gives more than " + std::to_string(limit) + " bytes"};
            out.resize(std::min(limit + 1, std::max(out.size() * 2, kBlock)));
        }
        uInt room = uInt(std::min<size_t>(out.size() - filled, 1 << 30));
        stream.next_out = out.data() + filled;
        stream.avail_out = room;
        int state = inflate(&stream, Z_NO_FLUSH);
        filled += room - stream.avail_out;
        if (state == Z_STREAM_END) break;
        if (state != Z_OK) return Failure{"damaged compressed data", state};
    }
    if (filled > limit) return Failure{"compressed data gives more than " + std::to_string(limit) + " bytes"};
    out.resize(filled);
    return out;
}

Bytes deflateBytes(const void* data, size_t size, int level) {
    Bytes out(compressBound(size));
    uLongf filled = out.size();
    if (compress2(out.data(), &filled, static_cast<const Bytef*>(data), size, level) != Z_OK) filled = 0;
    out.resize(filled);
    return out;
}
