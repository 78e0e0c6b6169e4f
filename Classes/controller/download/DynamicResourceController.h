#pragma once
// Art that doesn't come with the app. The login lists packs with their MD5s; what is missing or old is fetched, one pack at a time,
// once more from the other host when it fails, and then given up until somebody asks again.
#include "engine/base/values.h"
#include "records/download/notices.h"
#include <deque>
#include <functional>
#include <map>

enum DownLoadType { kMainPacks = 1, kIslandPacks = 3, kLaunchCentrePacks = 4 };

struct DynamicResource {
    std::string name, md5;
    bool remove = false;  // its folder goes before it is unpacked
    int space = 0, retries = 0;
};

class PackQueue : public Ref {
public:
    void checkRes();                                        // of all that logins have listed
    int getLastNum() const { return int(m_queue.size()); }  // with the one that is arriving
    bool isDownLoading() const { return m_downloading; }

    std::function<void(float percent, double total, double received)> onProgress;

protected:
    explicit PackQueue(const char* notification) : m_notification(notification) {}
    virtual bool hasListedFiles(const std::string& name) const = 0;
    void readList(const Dictionary& reply, DownLoadType type);
    bool need(const DynamicResource& pack, bool hasFiles);  // true: it is there; otherwise it is queued

private:
    void startDownload();
    void finish(bool installed);

    const char* m_notification;
    std::vector<DynamicResource> m_known;
    std::deque<DynamicResource> m_queue;
    bool m_downloading = false;
};

// Skins and the like. `notice::artPacksCame` tells the name of each pack that has come.
class DynamicResourceController : public PackQueue {
public:
    static DynamicResourceController* getInstance();
    void initDownLoadData(Dictionary* reply);

    // `flat`: its files lie in the common folder of downloads, not in one of its own.
    bool checkMainCityResource(const std::string& name, const std::string& md5, bool flat) {
        return hasNameTypeResource(name, 512, md5, flat, false);
    }
    bool checkMainCityResourceNimb(const std::string& name, const std::string& md5) { return hasNameTypeResourceNimb(name, 512, md5); }
    bool hasNameTypeResource(const std::string& name, int space, const std::string& md5, bool flat, bool remove);
    bool hasNameTypeResourceNimb(const std::string& name, int space, const std::string& md5);
    bool checkResourceFile(const std::string& name, bool flat) const;
    bool checkResourceFileNimb(const std::string& name) const;

    void initMainCityConfig(const std::string& name, std::map<std::string, std::string>& out) const;
    std::string getDownloadPath() const;

    // --- for features to come; nobody uses these yet
    void loadNameTypeResource(const std::string& name, bool unload);  // its sheet, counted

private:
    DynamicResourceController() : PackQueue(notice::artPacksCame) {}
    bool hasListedFiles(const std::string& name) const override { return checkResourceFile(name, false); }
    std::map<std::string, unsigned> m_uses;
};
inline DynamicResourceController& artPacks() { return *DynamicResourceController::getInstance(); }

// Areas that can't be entered without their packs; these are fetched only when the player wants to go there.
class DynamicResourceFuDaoController : public PackQueue {
public:
    static constexpr int kUnknown = 9999;  // no login has listed any
    static DynamicResourceFuDaoController* getInstance();
    void setDic(Dictionary* reply) { m_reply = reply; }
    void initDownLoadData(Dictionary* reply, DownLoadType type);  // null: the login's

    int getNeedDownLoadFileNume(DownLoadType type) const;
    // False: they are on their way, and a window shows it, whose button then leads on.
    bool onCheckResReady(DownLoadType type, std::function<bool()> onDone = nullptr);

    std::function<void(DownLoadType type, std::function<bool()> onDone)> openPopup = [](DownLoadType, auto&&) {};

    // --- for features to come; nobody uses these yet
    bool hasNameTypeResource(const std::string& name, int space, const std::string& md5, bool remove);
    bool checkResourceFile(const std::string& name) const { return hasListedFiles(name); }

private:
    DynamicResourceFuDaoController() : PackQueue(notice::supportPacksCame) {}
    bool hasListedFiles(const std::string& name) const override;
    CCSafeObject<Dictionary> m_reply;
};
inline DynamicResourceFuDaoController& supportPacks() { return *DynamicResourceFuDaoController::getInstance(); }
