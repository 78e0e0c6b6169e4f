#pragma once
// Small records that several features build from the server's dictionaries.
#include "records/GlobalData.h"
#include "records/alliance/AllianceInfo.h"
#include "records/fillRecord.h"

class PushSettingInfo : public Ref {
public:
    int type = 0, status = 0, audio = 0;
    void parse(const Dictionary& dict);
};

class ServerInfo {  // an entry of the server list
public:
    int id = -1;
    std::string name;
    bool recommended = false, isNew = false;
    std::string zone, ip;
    int port = 8088;
    std::string platformId, nickName;
    int level = -1;
    std::string gameUid;
    explicit ServerInfo(const Dictionary* dict = nullptr);
};

// --- for features to come; nobody uses these yet

class PlayerSearchInfo : public Ref {
public:
    std::string lang, name, pic, uid, allianceName, abbr;
    int power = 0, level = 0, serverId = -1;
    explicit PlayerSearchInfo(const Dictionary* dict = nullptr);
};

class RewardItem {
public:
    int type = 0;

    std::string getItemName() const;
};
