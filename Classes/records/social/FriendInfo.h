#pragma once
// A friend, or somebody who wants to be one.
#include "engine/base/values.h"

enum class Contact {
    stranger = 0,
    friendly = 1,
    starred = 2,
    askedByMe = 3,  // he has yet to answer
    asksMe = 4,     // the player has yet to answer
};

class FriendInfo : public Ref {
public:
    static FriendInfo* create() { return autoreleased(new FriendInfo); }
    static FriendInfo* create(const Dictionary& dict);
    void updateInfo(const Dictionary& dict);  // only what it has

    std::string uid, name, pic, abbr, allianceId, lang;
    std::string description;  // the player's own note on him
    int relation = 0;         // a Contact
    int picVer = 0, serverId = 0, vipLevel = 0, crossFightSrcServerId = 0, gmFlag = 0, rank = 0, mainBuildingLevel = 0;
    int online = 0;                                     // above 0: he is
    double vipEndTime = 0, offLineTime = 0, power = 0;  // the times in UTC milliseconds

    Contact contact() const { return Contact(relation); }
    const std::string& shownName() const { return description.empty() ? name : description; }
    std::string nameWithServer() const;  // "(TAG)Name#1"
};
