#pragma once
// Files by name: the first search path that has one wins, so a downloaded copy hides the packaged one. Any thread may read.
#include "engine/base/log.h"
#include "engine/base/result.h"
#include "engine/fwd.h"
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

using Bytes = std::vector<uint8_t>;

class FileUtils {
public:
    static FileUtils& getInstance();

    // Where the game is installed, and where it may write; both end in "/". Set by the host before anything is read.
    void setRoots(std::string packaged, std::string writable);
    const std::string& getPackagedPath() const { return m_packaged; }
    const std::string& getWritablePath() const { return m_writable; }
    // The card, which outlives the app, and the app's own root; the host sets them where they differ from the writable folder.
    void setDeviceRoots(std::string card, std::string data);
    const std::string& getSDCardPath() const { return m_card.empty() ? m_writable : m_card; }
    const std::string& getDataPath() const { return m_data.empty() ? m_writable : m_data; }

    void setSearchPaths(std::vector<std::string> paths);  // relative ones lie in the packaged folder; "" is that folder itself
    std::vector<std::string> getSearchPaths();
    void addSearchPath(const std::string& path, bool first = false);
    void purgeCachedEntries();  // after files came or went

    std::string fullPathForFilename(const std::string& name);  // "" when no search path has it, or it lies outside of the game's folders
    std::string fullPathFromRelativeFile(const std::string& name, const std::string& beside);
    bool isFileExist(const std::string& name) { return !fullPathForFilename(name).empty(); }
    Result<Bytes> getData(const std::string& name);
    std::string getString(const std::string& name);  // "" when there is none

    // Full paths from here on.
    static Result<Bytes> read(const std::string& path);
    static bool write(const std::string& path, const void* data, size_t size);  // under a temporary name, then renamed
    static bool write(const std::string& path, std::string_view text) { return write(path, text.data(), text.size()); }
    static bool exists(const std::string& path);
    static bool makeFolder(const std::string& path);  // with those above it
    static bool remove(const std::string& path);      // a folder with all in it

private:
    bool isOurs(const std::string& path) const;
    std::mutex m_mutex;
    std::string m_packaged = "./", m_writable = "./", m_card, m_data;
    std::vector<std::string> m_paths{""};
    std::unordered_map<std::string, std::string> m_found;
};

inline std::string_view asText(const Bytes& bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

// What T::parse makes of a file; nullptr and a log line when it can't be read.
template <class T, class... More> T* parseFile(const std::string& file, More... more) {
    const auto data = FileUtils::getInstance().getData(file);
    if (data) return T::parse(asText(*data), file, more...);
    logWarn("{}", data.failure().what);
    return nullptr;
}
