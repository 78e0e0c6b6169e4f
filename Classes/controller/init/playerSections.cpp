/*
 * Spreads the init reply over the records for the player, the alliance, the lord, the city, mail,
 * push settings and social data. Each section function looks up its own part of the reply, and an
 * absent part usually leaves the records as they are; initVipStoreData and initMixInfo also ask
 * whether the reply is partial. The order inside initPlayerInfo matters, because readUser settles
 * the player's uid before rememberAccounts saves it. Linked accounts also go into the device's
 * settings, where they outlast the session.
 */
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/core/GameController.h"
#include "controller/items/ToolController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/account/AccountState.h"
#include "records/account/AccountStore.h"
#include "records/account/accountKinds.h"
#include "records/chat/ChatShieldInfo.h"
#include "records/data.h"
#include "records/mail/MailState.h"
#include "records/mail/notices.h"
#include "records/social/SocialState.h"
#include "records/store/VipUtil.h"
#include "sections.h"

// --- the player

constexpr Field<GlobalData> accountFields[] = {
    SAME_NAMES(GlobalData, deviceBindTimes, serverMax, serverType),
    {"sign_science", &GlobalData::signScience},
};

struct AccountSetting {
    const char* key;  // of "user"
    // The name under which the device keeps the value. Renaming one loses sight of what devices
    // have already stored.
    const char* setting;
};
constexpr AccountSetting accountSettings[] = {
    // linked accounts, remembered on the device
    {"deviceId", "device_uid"},
    {"email", "custom_uid"},
    {"emailConfirm", "email_Confirm"},
    {"facebook", "facebookUserID"},
    {"facebookAccountName", "FaceBook_Name"},
    {"googleAccountName", "googlePlayName"},
    {"googlePlay", "googlePlayID"},
    {"oicq", "OICQ_USERID"},
    {"qj_account", "QJ_Account"},
    {"qj_account_status", "QJ_AccountStatus"},
    {"weibo", "WEIBO_USERID"},
};

// Must run after readUser, since it saves the uid found there. It changes only what is stored on
// the device, not the player record.
static void rememberAccounts(const Dictionary& user) {
    UserDefault& settings = UserDefault::getInstance();
    for (auto& row : accountSettings) {
        std::string value = user.getString(row.key);
        // A value that canBeKept refuses leaves the stored one alone, and an unchanged value is
        // not written again.
        if (canBeKept(value) && settings.getStringForKey(row.setting) != value) settings.setStringForKey(row.setting, value);
    }
    // Of some kinds only the id is told: a name goes with it.
    for (const AccountKind& kind : accountKinds)
        if (linkedId(kind).empty()) rememberLink(kind, "", "");
    // The stored account is loaded first and only the uuid and uid are replaced, so its other
    // fields survive the save. An empty uuid or uid never wipes a stored one.
    Account account = AccountStore::load();
    if (const std::string secret = user.getString("uuid"); !secret.empty()) account.uuid = secret;
    if (!player().uid.empty()) account.uid = player().uid;
    AccountStore::save(account);
}

// Fills the account fields, then the server, then the player, and finally repairs the uid if the
// reply gave none that can be kept.
static void readUser(const Dictionary& user) {
    fillRecord(data(), accountFields, user);
    if (user.has("serverId")) {
        player().serverId = user.getInt("serverId");
        // Back from the background, or after a lost connection, the player goes on looking at the same map.
        const bool keepsLooking = WorldMap::shown() || data().returnedToForeground;
        // With home server 5 and the map open on 8, the player stays on 8. A current server of -1
        // counts as not set, so it takes the home server even then.
        if (!keepsLooking || player().currentServerId == -1) player().currentServerId = player().serverId;
    }
    player().fillUser(user);
    if (!canBeKept(player().uid)) player().uid = AccountStore::load().uid;  // settings bear it in their names
    // The first counter moves to the end: "7,3,9" is stored as "3", "9", "7". With fewer than
    // three parts all of them become "0".
    std::string counters = user.getString("zombieEventLog");
    auto parts = splitText(counters, ",");
    if (parts.size() >= 3) player().clickZombieRw = {std::string(parts[1]), std::string(parts[2]), std::string(parts[0])};
    else player().clickZombieRw = {"0", "0", "0"};
}

// Reads the user first, because the later steps add to the same player record and the account is
// saved from it. The two top-level flags and roomName are written even if the reply lacks them.
void sections::initPlayerInfo(const InitReply& reply) {
    data().newAccount = reply.data.getBool("newAccount");
    data().receiveStat = reply.data.getInt("receiveStat");
    Dictionary* user = reply.dict("user");
    if (user) readUser(*user);
    initAlliance(reply);
    if (Dictionary* info = reply.dict("playerInfo")) player().updateInfo(*info);
    player().roomName = reply.data.getString("roomName");
    if (user) rememberAccounts(*user);
    data().cityArtSet = 2;
    game().addMidnightObserver(0);
    // The VIP data is read before the effect is updated, so that the update can work from this
    // reply.
    if (Dictionary* vip = reply.dict("vip")) {
        VipUtil::read(*vip);
        player().updateVipEffect(true);
    }
    if (Dictionary* mixed = reply.dict("mixedInfo")) {
        player().seeUserEquip = mixed->getString("seeUserEquip");
        storeValue(player().discoveryRemainCount, mixed->objectForKey("discoveryRemainCount"));
    }
}

// Serves as a section of its own and as a step of initPlayerInfo.
void sections::initAlliance(const InitReply& reply) {
    if (Dictionary* alliance = reply.dict("alliance")) player().allianceInfo->updateAllianceInfo(*alliance);
}

// Rows outside SAME_NAMES include those whose key differs from the member, such as "levelUp" for
// levelUpReward, and the one time that goes through wholeSeconds.
constexpr Field<GlobalData> lordFields[] = {
    SAME_NAMES(GlobalData, buyEnergyTimesDaily, buyGeneralTimes, energy, feedCount, freshRechargeTotal, gmGold, gmGoldLimit),
    {"lastAcceptEnergyTime", &GlobalData::lastAcceptEnergyTime, wholeSeconds},
    {"levelUp", &GlobalData::levelUpReward},
    {"loginAward", &GlobalData::loginAwardAvailable},
    {"medal", &GlobalData::medal},
    {"nextEnergyRecoverTime", &GlobalData::nextEnergyRecoverTime},
};
// Read from the same "lord" dictionary, but a field table is bound to one record type and these
// members live in GeneralConfig.
constexpr Field<GeneralConfig> recruitFields[] = {SAME_NAMES(GeneralConfig, firstRndGenFlag, singleRndGenFreeNum)};

void sections::initLord(const InitReply& reply) {
    Dictionary* lord = reply.dict("lord");
    if (!lord) return;
    fillRecord(data(), lordFields, *lord);
    fillRecord(data().generalConfig, recruitFields, *lord);
    // The reply gives milliseconds: 1700000000000 becomes 1700000000 before changeTime. A missing
    // or zero time leaves the known next day in place.
    if (const double nextDay = lord->getDouble("nextDay") / 1000; nextDay > 0) tools().nextDayTime = data().changeTime(nextDay);
    if (lord->has("exchange")) tools().exchangeFlag = lord->getBool("exchange");
}

// These keys lie at the top level of the reply, not in a dictionary of their own.
constexpr Field<PlayerInfo> vipStoreFields[] = {
    {"activepoint", &PlayerInfo::vipActivePoint},
    {"baseBuildingLevel", &PlayerInfo::baseBuildingLevel},
    {"maxLevel", &PlayerInfo::vipMaxLevel},
    {"upgradepoint", &PlayerInfo::vipUpgradePoint},
    {"vipstorestate", &PlayerInfo::vipStoreOpen, notZero},
};

void sections::initVipStoreData(const InitReply& reply) {
    // In a full reply silence means closed. This must come before the fields are read, so that
    // "vipstorestate" can open the store again.
    if (!reply.partial) player().vipStoreOpen = false;
    fillRecord(player(), vipStoreFields, reply.data);
}

void sections::initMixInfo(const InitReply& reply) {
    Dictionary* mixed = reply.dict("mixedInfo");
    // A full reply without "mixedInfo" turns the switch off, while a partial one leaves it as it
    // was.
    if (mixed || !reply.partial) data().scoreSwitch = mixed && mixed->getBool("scoreSwitch");
    if (mixed) data().firstLoginToday = mixed->getInt("todayLoginTimes") == 1;
}

// --- the city

void sections::initResource(const InitReply& reply) {
    if (Dictionary* stock = reply.dict("resource")) data().resourceInfo.fill(*stock);
}

void sections::initFacilities(const InitReply& reply) {
    Array* effects = reply.array("facilities_effect_list");
    if (!effects) return;
    // The new list replaces the old buffs as a whole, so an empty list removes them all, whereas
    // an absent one has already returned above.
    player().facilityBuffs = {};
    for (size_t i = 0; i < effects->count(); ++i)
        if (Dictionary* effect = effects->getDictionary(i))
            player().initFacilitiesBuffInfo(effect->getInt("itemId"),
                                            int(i),
                                            effect->getInt("effectId"),
                                            float(effect->getDouble("effectVal")),
                                            effect->getInt("effectEndTime"));
}

void sections::initDebuff(const InitReply& reply) {
    // Stores each dictionary itself under its buffID. Earlier debuffs stay in the map unless the
    // same id comes again.
    if (Dictionary* debuffs = reply.dict("debuffObj"))
        eachDictionary(debuffs->getArray("debuffList"), [](Dictionary& debuff) { player().debuffMap[debuff.getInt("buffID")] = &debuff; });
}

// --- mail, push settings, notices

void sections::initMailCount(const InitReply& reply) {
    Dictionary* counts = reply.dict("mailCount");
    if (!counts) return;
    // Starts from fresh counts, so one that the reply leaves out does not keep its old number. The
    // notification comes last, when observers can read the finished counts.
    mailState().mailCount = {};
    mailState().mailCount.fill(*counts);
    postNotification(notice::mailsChanged);
}

// Updates the list in place by type: a known setting keeps its object and is parsed again, an
// unknown one is appended. Settings the reply does not mention stay, and entries without a type
// share the type -1.
void sections::initPushSetting(const InitReply& reply) {
    auto& list = accountState().pushSettingList;
    eachDictionary(reply.array("pushSetting"), [&](Dictionary& dict) {
        int type = dict.getInt("type", -1);
        auto setting = std::find_if(list.begin(), list.end(), [&](auto& old) { return old->type == type; });
        if (setting == list.end()) setting = list.insert(list.end(), CCSafeObject<PushSettingInfo>::adopt(new PushSettingInfo()));
        (*setting)->type = type;
        (*setting)->parse(dict);
    });
}

void sections::initFBShare(const InitReply& reply) {
    eachDictionary(reply.array("fbShare"), [](Dictionary& share) {
        // Entries without an id are skipped, since the id is the key; a repeated id replaces the
        // earlier share.
        if (std::string id = share.getString("id"); !id.empty()) socialState().fbShareMap[id] = &share;
    });
}

void sections::initChatShield(const InitReply& reply) {
    if (Array* blocked = reply.array("chatShield")) chatShieldInfo().parse(*blocked);
}

void sections::initServerStopTime(const InitReply& reply) {
    if (reply.data.getString("serverStoptime").empty()) return;
    double stop = reply.data.getDouble("serverStoptime");
    // The stop time comes in milliseconds, and the cast drops the fraction of a minute: 630
    // seconds left are announced as 10 minutes. The callback below copies its values because this
    // function has returned by then.
    int minutes = (data().changeTime(stop / 1000) - data().getWorldTime()) / 60;
    std::string message = lang("105324", std::to_string(minutes));
    // A moment later: the screen may just be changing.
    Scheduler::getInstance().schedule(
        GlobalData::shared(),
        "CCCommonUtils_initServerStopTime",
        [=](float) { CCCommonUtils::flySystemUpdateHint(stop, true, message, 0, ""); },
        0.1f,
        0);
}
