#pragma once
// Players whose messages are not shown.
#include "records/GlobalData.h"
#include "records/fillRecord.h"

class ShieldInfo : public Ref {
public:
    std::string name, uuid, uid;  // uuid: the entry's own id; uid: the blocked player
    int power = 0;
    std::string pic, abbr;
    int repLevel = 0, picVer = 0;
};

class ChatShieldInfo {
public:
    bool loaded = false;
    std::vector<CCSafeObject<ShieldInfo>> list;  // each uid once
    int max = 0;

    void parse(const Array& entries);
    void addToList(const Dictionary& dict);
    bool isShield(const std::string& uid) const;
    ShieldInfo* getShieldInfo(const std::string& uuid) const;
    std::string getUuid(const std::string& uid) const;
    void removeFromList(const std::string& uid);

    // --- for features to come; nobody uses these yet
    bool isReachLimit() const { return int(list.size()) >= max; }
};

inline ChatShieldInfo& chatShieldInfo() { return GlobalData::state<ChatShieldInfo>(); }
