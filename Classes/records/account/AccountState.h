#pragma once
// The player's settings, as the server keeps them.
#include "records/GlobalData.h"
#include "records/core/smallRecords.h"

struct AccountState {
    std::vector<CCSafeObject<PushSettingInfo>> pushSettingList;
    std::string newHeadPictures;      // names of those that came lately
    std::vector<ServerInfo> servers;  // the States, once they were asked for

    // --- for features to come; nobody uses these yet
    std::vector<std::string> languageList;
};

inline AccountState& accountState() { return GlobalData::state<AccountState>(); }
