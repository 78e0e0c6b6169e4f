#include "SocialController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/social/notices.h"

constexpr Field<FriendsMine> mineFields[] = {
    SAME_NAMES(FriendsMine, id, exp, miner),
    {"helpTime", &FriendsMine::helpTime, worldSeconds},
    {"mineTime", &FriendsMine::mineTime, worldSeconds},
    SAME_NAMES(FriendsMine, goldReward, level, xml_exp, xml_gold, xml_miner, xml_weektime),
};

void SocialController::parse(const Dictionary& dict) {
    static_cast<FriendsMine&>(*this) = {};
    parseCollect(dict);
}
void SocialController::parseCollect(const Dictionary& dict) { fillRecord(static_cast<FriendsMine&>(*this), mineFields, dict); }

int SocialController::restLeft() const { return std::max(0, int(mineTime - data().getWorldTime())); }
int SocialController::ownRestLeft() const { return std::max(0, int(helpTime - data().getWorldTime())); }

int SocialController::shownLevel() const {
    constexpr int kHighest = 3;  // of the four numbers of "goldmine_fb"
    return std::max(1, std::min(level, data().goldmineFb[kHighest]));
}

void SocialController::onCall(const Dictionary& params) {
    if (const std::string name = params.getString("fbName"); !name.empty()) toast("107076", name);
    if (!params.getString("fId").empty()) postNotification(notice::networkHelpChanged, const_cast<Dictionary*>(&params));
}

void SocialController::onHelped(const Dictionary& params) {
    if (params.getDouble("time") != 0 && restLeft() == 0) ++miner;
    if (const std::string name = params.getString("name"); !name.empty()) toast("107075", name);
}
