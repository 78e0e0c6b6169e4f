/*
 * Turns the names the game uses into full paths, and reads, writes and removes files. A relative
 * name is tried in the search paths in their order, and a hit is remembered in `m_found` until the
 * roots or search paths change or the cache is purged. Lookups give out only paths that `isOurs`
 * accepts. The mutex guards roots, search paths and cache, while the functions that take a full
 * path use none of these.
 */
#include "files.h"
#include <algorithm>
#include <cstdio>
#include <filesystem>

namespace fs = std::filesystem;

FileUtils& FileUtils::getInstance() {
    static FileUtils* files = new FileUtils;
    return *files;
}

// An empty path stays empty: a slash would turn it into the root of the file system.
static std::string withSlash(std::string path) { return path.empty() || path.back() == '/' ? path : path + '/'; }

void FileUtils::setRoots(std::string packaged, std::string writable) {
    std::lock_guard lock(m_mutex);
    m_packaged = withSlash(std::move(packaged));
    m_writable = withSlash(std::move(writable));
    // Remembered paths were built from the old roots.
    m_found.clear();
}

void FileUtils::setDeviceRoots(std::string card, std::string data) {
    std::lock_guard lock(m_mutex);
    m_card = withSlash(std::move(card));
    m_data = withSlash(std::move(data));
}

void FileUtils::setSearchPaths(std::vector<std::string> paths) {
    std::lock_guard lock(m_mutex);
    for (auto& path : paths) path = withSlash(path);
    m_paths = std::move(paths);
    m_found.clear();
}

std::vector<std::string> FileUtils::getSearchPaths() {
    std::lock_guard lock(m_mutex);
    return m_paths;
}

void FileUtils::addSearchPath(const std::string& path, bool first) {
    std::lock_guard lock(m_mutex);
    // Order decides: of two files with the same name, the one in the earlier path is found.
    m_paths.insert(first ? m_paths.begin() : m_paths.end(), withSlash(path));
    m_found.clear();
}

void FileUtils::purgeCachedEntries() {
    std::lock_guard lock(m_mutex);
    m_found.clear();
}

// Scripts, layouts and sheets name files too, and a server may have sent them: all else on the machine doesn't exist for them.
bool FileUtils::isOurs(const std::string& path) const {
    // Reads the roots without locking, so the caller has to hold the mutex. Normalising resolves
    // "..": "/app/../etc/x" becomes "/etc/x" and no longer starts with "/app/". The slash at a
    // root's end keeps "/app2/x" out as well.
    const std::string plain = fs::path(path).lexically_normal();
    const auto isBelow = [&](const std::string& folder) {
        const std::string root = fs::path(folder).lexically_normal();
        return root == "." || plain.starts_with(root);  // the first: the host has named no folder yet
    };
    // Relative search paths are put below the packaged root, so only absolute ones count as roots
    // of their own.
    return isBelow(m_packaged) || isBelow(m_writable) ||
           std::ranges::any_of(m_paths, [&](const std::string& folder) { return folder.starts_with('/') && isBelow(folder); });
}

std::string FileUtils::fullPathForFilename(const std::string& name) {
    if (name.empty()) return "";
    std::lock_guard lock(m_mutex);
    if (name[0] == '/') return exists(name) && isOurs(name) ? name : "";
    // Hits aren't checked again, so after files are moved or deleted the cache has to be purged.
    // Misses aren't kept: a file that appears later is found.
    if (auto known = m_found.find(name); known != m_found.end()) return known->second;
    for (auto& path : m_paths) {
        // With the packaged root "/app/", path "art/" and name "a.png" give "/app/art/a.png". An
        // absolute search path stands by itself, an empty one means the packaged root.
        std::string full = (path.empty() || path[0] != '/' ? m_packaged : "") + path + name;
        if (exists(full) && isOurs(full)) return m_found[name] = full;
    }
    return "";
}

std::string FileUtils::fullPathFromRelativeFile(const std::string& name, const std::string& beside) {
    std::string full = fullPathForFilename(beside);
    size_t slash = full.rfind('/');
    // Beside "/app/ui/main.json", "bg.png" becomes "/app/ui/bg.png", whether or not it exists. If
    // `beside` isn't found, the name comes back unchanged.
    return slash == full.npos ? name : full.substr(0, slash + 1) + name;
}

Result<Bytes> FileUtils::getData(const std::string& name) {
    std::string path = fullPathForFilename(name);
    return path.empty() ? Result<Bytes>(Failure{"no file " + name}) : read(path);
}

std::string FileUtils::getString(const std::string& name) {
    auto data = getData(name);
    // A missing file and an empty one both give "".
    return data ? std::string(data->begin(), data->end()) : "";
}

// The system reads a path as far as a zero byte, so what was checked isn't what it opens.
static bool isWhole(const std::string& path) { return path.find('\0') == path.npos; }

Result<Bytes> FileUtils::read(const std::string& path) {
    if (!isWhole(path)) return Failure{"no file"};
    std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    std::error_code error;
    uint64_t size = fs::file_size(path, error);
    if (!file || error) return Failure{"can't read " + path, errno};
    Bytes bytes(size);
    // A file that yields fewer bytes than its size is a failure, not a short result.
    if (std::fread(bytes.data(), 1, size, file.get()) != size) return Failure{"can't read " + path, errno};
    return bytes;
}

bool FileUtils::write(const std::string& path, const void* data, size_t size) {
    // Written beside the target and then renamed over it, so a reader finds the old file or the
    // new one, never half of one.
    std::string temporary = path + ".new";
    FILE* file = std::fopen(temporary.c_str(), "wb");
    if (!file) return false;
    bool good = std::fwrite(data, 1, size, file) == size;
    // Closing writes out what is still buffered and can fail on a full disk. It stands first so
    // that the file is closed even after a failed write.
    good = std::fclose(file) == 0 && good;
    good = good && std::rename(temporary.c_str(), path.c_str()) == 0;
    if (!good) std::remove(temporary.c_str());
    return good;
}

bool FileUtils::exists(const std::string& path) {
    std::error_code error;
    return isWhole(path) && fs::exists(path, error);
}

bool FileUtils::makeFolder(const std::string& path) {
    std::error_code error;
    fs::create_directories(path, error);
    // `create_directories` also returns false when the folder was there already, so the result is
    // asked for directly. A plain file of that name gives false.
    return fs::is_directory(path, error);
}

bool FileUtils::remove(const std::string& path) {
    std::error_code error;
    // Nothing to remove gives 0 and counts as success; only an error gives -1. `finish` and
    // `unpack` call this for paths that may not exist.
    return fs::remove_all(path, error) != static_cast<uintmax_t>(-1);
}
