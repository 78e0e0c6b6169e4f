#pragma once
// The scripts on this device: which version is installed, which packs of art belong to it, and the downloads that bring both up to
// date, one at a time. It knows neither Lua nor the screen.
#include "engine/host/download.h"
#include <map>
#include <optional>
#include <vector>

struct tagDownRes {  // a pack that waits for its download
    std::string name, md5, kind;
    int tries = 0;
};

class LuaPackage {
public:
    struct Surroundings {
        std::string writable;  // ends in "/"
        std::function<void(Download)> fetch;
        std::function<void(float seconds, std::function<void()>)> later;
        std::function<bool(int size)> hasSpace;
        std::function<void()> filesChanged;  // what was read of them is old
        std::function<void()> installed;     // open screens should ask again
    };
    explicit LuaPackage(Surroundings around);

    // As the login says.
    std::string serverVersion, packageMd5;
    int packageSize = 500, unzipSize = 350;

    bool isOpen() const { return !serverVersion.empty() && serverVersion != "0.0.0"; }
    bool isBusy() const { return m_job.has_value(); }
    bool isCurrent() const { return m_clientVersion == serverVersion; }
    const std::string& clientVersion() const { return m_clientVersion; }
    std::string root() const { return m_around.writable + "lua_v3"; }

    // Each answers whether a download has begun; none does while one runs.
    bool checkUpdate();
    bool resetVersionAndUpdate();
    bool replaceDamaged();  // when a script doesn't load; once for a version, since the fault may be the server's

    // Each answers whether all is there, and otherwise sees to it.
    bool checkPackage();
    bool checkFiles(const std::vector<std::string>& names);  // that only the package brings, below its root
    bool checkNoticeFiles();
    bool checkLuaValid(const std::string& type, const std::string& md5, const std::string& kind);
    bool checkResValid(const std::string& type, const std::string& md5, const std::string& kind);
    bool checkSkeletonFile(const std::string& name) const;

    void pushResItemToVec(const std::string& name, const std::string& md5, const std::string& kind);
    const tagDownRes* getCurTagDownRes(const std::string& name) const;

    // Steps of a download. Scripts can call them too, so each does nothing unless the download has come that far.
    void downloadFinish();
    void unzipFinish();

    static std::string getLuaEncryptDownloadUrl();

    // --- for features to come; nobody uses these yet
    void popResItem(const std::string& name) { m_pending.erase(name); }

private:
    struct Job {           // copied at its start: a login meanwhile changes nothing of it
        std::string pack;  // "": the package itself
        std::string version, url, md5;
        enum { fetching, checked, unpacked, closing } step = fetching;
    };
    bool start(Job job, int space);
    bool updateNewResource(const tagDownRes& pack);
    void advance();
    void dealwithError();
    void saveClientVersion(const Job& job);
    void savePack(const Job& job);
    void replaceNewLuaFile();

    bool initMD5Info();
    bool checkLuaFiles() const;
    bool hasPack(const std::string& name, const std::string& md5, const std::string& kind) const;
    bool hasAll(const std::vector<std::string>& names) const;
    std::vector<std::string> listed(const char* name) const;
    std::string manifestPath() const { return root() + "/luaVersion.bin"; }
    int readManifest();
    void writeManifest(int version) const;

    Surroundings m_around;
    std::string m_clientVersion, m_replacedVersion;
    std::optional<Job> m_job;
    std::map<std::string, std::string> m_manifest;
    std::map<std::string, tagDownRes> m_pending;
};
