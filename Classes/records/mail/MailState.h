#pragma once
// The player's mailbox.
#include "MailInfo.h"
#include "records/GlobalData.h"

class MailCountObj : public Ref {
public:
    int saveR = 0, sysR = 0, upR = 0, perR = 0, saveT = 0, sysT = 0, perT = 0, studioT = 0, studioR = 0, fightT = 0, fightR = 0, modT = 0,
        modR = 0, total = 0;
    void fill(const Dictionary& dict);
    int& unreadIn(int folder);
    int& totalIn(int folder);
};

struct MailState {
    std::map<std::string, CCSafeObject<MailInfo>> mailMap;  // by uid; a room by its id
    std::map<std::string, int> pendingMailSaveMap;
    MailCountObj mailCount;  // of the whole mailbox, of which the client holds a part; without rooms

    struct ScoutMail {
        std::string mailUid;
        int createTime = 0;
    };
    std::map<std::string, ScoutMail> detectMailMap;  // by the scouted lord's name, or "_31" and the tile; the world map offers these
};

inline MailState& mailState() { return GlobalData::state<MailState>(); }
