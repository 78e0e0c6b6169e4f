/*
 * Turns the server's dictionaries into the records of the world map and writes places as text.
 * Tables of member pointers let fillRecord copy the plain fields; what has to be worked out, such
 * as a default banner, a finding's description or the grouping of a march's troops, follows by
 * hand and relies on the fields filled before it. The small place helpers at the top read the
 * player's and the alliance's server from shared state at each call.
 */
#include "worldRecords.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/resourceUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "place.h"
#include "records/alliance/AllianceInfo.h"
#include "records/allianceevents/LaunchCentre.h"
#include "records/data.h"
#include "records/fillRecord.h"

// A server of 0 or less stands for the player's own: for a player of server 7, index 500 with
// server 0 gives kingdom 7, index 500.
worldGrid::Place placeAt(int index, int server) { return {server > 0 ? server : player().serverId, index}; }
worldGrid::Place placeOfAlliance(int index) { return placeAt(index, ownAlliance().serverId); }
// Without a "serverId" the push is placed by currentServerId, while placeAt falls back on
// serverId.
worldGrid::Place placeOfNews(const Dictionary& push, const char* key) {
    return {push.getInt("serverId", player().currentServerId), push.getInt(key)};
}
bool liesAbroad(const worldGrid::Place& place) { return place.kingdom != player().serverId; }
std::string placeText(const worldGrid::Place& place) {
    const auto [x, y] = place.tile();
    return written::place(x, y, liesAbroad(place) ? place.kingdom : 0);
}
std::string throneName(int kingdom) { return lang(isLaunchCentre(kingdom) ? "171880" : "110140"); }

void ServerListInfo::fill(const Dictionary& dict) {
    using S = ServerListInfo;
    constexpr Field<S> fields[] = {
        SAME_NAMES(S, id, name, hot, banner, kingName, kingAllianceName, allianceIcon),
        {"abbr", &S::allianceTag},
    };
    fillRecord(*this, fields, dict);
    // Has to come after fillRecord, since it judges the filled value.
    if (banner.empty()) banner = "UN";
}

MonsterSearchResultInfo::MonsterSearchResultInfo(const Dictionary& dict, int earlier) {
    using M = MonsterSearchResultInfo;
    constexpr Field<M> fields[] = {
        {"t", &M::kind},
        {"time", &M::time},
        {"fr", &M::won},
        SAME_NAMES(M, exp, itemId, dead, npcId),
        {"fid", &M::fightId},
        {"resType", &M::resType},
        {"resValue", &M::resValue},
    };
    fillRecord(*this, fields, dict);
    // The number shown counts from 1: with no finding before it, earlier is 0 and the text gets 1.
    description = lang("108674", earlier + 1);
    std::string list;
    if (kind == kFight) {
        description += lang(won ? "108662" : "108661") + lang("108663", CCCommonUtils::getNameById(npcId), written::count(exp));
    } else if (kind == kItem) {
        description += lang("108664", CCCommonUtils::getNameById(itemId));
    } else if (kind == kLosses) {
        // Without losses in the answer the list stays empty, but the sentence is still added.
        if (dead)
            for (const std::string& unit : dead->allKeys())
                list += CCCommonUtils::getNameById(unit) + " " + written::times(dead->getLong(unit)) + " ";
        description += lang("108665", list);
    } else if (kind == kResources) {
        // The two texts run in parallel and the shorter one ends the loop: types "1|2" with
        // amounts "300|50|9" give two entries, and the 9 is dropped.
        const auto types = splitText(resType, "|"), amounts = splitText(resValue, "|");
        for (size_t i = 0; i < std::min(types.size(), amounts.size()); ++i)
            list += CCCommonUtils::getResourceNameByType(toInt(types[i])) + " " + written::times(toLong(amounts[i])) + " ";
        description += lang("108664", list);
    }
}

void QJOccypyCenterInfo::update(const Dictionary& dict) {
    using Q = QJOccypyCenterInfo;
    constexpr Field<Q> fields[] = {SAME_NAMES(Q, name, abbr, uid, icon, leader, rank, target, progress)};
    fillRecord(*this, fields, dict);
}

static MarchSoldierDetail soldierDetailOf(const Dictionary& soldier, const std::string& member, const std::string& monsterId) {
    return {soldier.getString("armyId"), member, monsterId, soldier.getInt("count"), soldier.getInt("star"), soldier.getBool("leader")};
}

// Can be called again on the same record: groups and members are built anew, while generals and
// the troop total may outlive an answer that doesn't mention them.
void MarchDetailInfo::setInfo(const Dictionary& dict) {
    using D = MarchDetailInfo;
    constexpr Field<D> fields[] = {
        SAME_NAMES(D, uid, uuid, name, ownerUid, targetPointIndex, marchState, targetType, marchType, startStamp, endStamp, actionMax),
    };
    fillRecord(*this, fields, dict);
    heroId = dict.getString("heroId");
    heroLevel = dict.getInt("heroLevel");
    soldierGroups.clear();
    members.clear();

    // Numbers are handed out in the order of the members, and the leader's is skipped, not reused:
    // if the second of three members leads, the groups are 2, 1 and 4.
    int nextGroup = kLeaderGroup + 1;
    bool isToldByMembers = false;
    // The loop below adds to the total, so a second answer would otherwise count the troops twice.
    if (dict.getArray("members")) totalTroops = 0;
    eachDictionary(dict.getArray("members"), [&](const Dictionary& member) {
        isToldByMembers |= member.getString("uid") == uid || member.has("monsterId");
        int group = nextGroup;
        eachDictionary(member.getArray("soldiers"), [&](const Dictionary& soldier) {
            const MarchSoldierDetail detail = soldierDetailOf(soldier, member.getString("name"), member.getString("monsterId"));
            if (detail.leader) group = kLeaderGroup;
            soldierGroups[group].push_back(detail);
            totalTroops += detail.count;
        });
        members[group] = {member.getString("uuid"), member.getString("heroId"), member.getInt("heroLevel")};
        ++nextGroup;
    });
    // Once a member bears this march's uid or a monsterId, the soldiers at the top level are left
    // out. Otherwise they get the number after the last member's, which is 2 when there are no
    // members.
    if (!isToldByMembers) {
        // A total given by the server wins over the sum of the members.
        totalTroops = dict.getInt("totalTroops", totalTroops);
        eachDictionary(dict.getArray("soldiers"),
                       [&](const Dictionary& soldier) { soldierGroups[nextGroup].push_back(soldierDetailOf(soldier, name, "")); });
    }
    // Cleared only when new ones come, so that they replace the old ones instead of piling up
    // behind them.
    if (dict.has("generals")) generals.clear();
    eachDictionary(dict.getArray("generals"),
                   [this](const Dictionary& general) { generals.push_back({general.getString("genId"), general.getInt("level")}); });
}

// The group of the top-level soldiers has no entry in members, so it finds none.
const MarchDetailUserInfo* MarchDetailInfo::getMarchDetailUserInfo(int group) const { return findIn(members, group); }
