#include "mailContents.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "MailGroups.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/lord/GeneralInfo.h"
#include "records/world/place.h"
#include "records/world/worldRecords.h"

namespace mailContents {
using M = MailInfo;
using CCCommonUtils::castDict;

std::string textOf(const std::string& key) { return hasText(key) ? lang(key) : ""; }

Vec2 pointOf(int tileIndex) {
    const worldGrid::Tile tile = worldGrid::tileOf(tileIndex);
    return Vec2(tile.x, tile.y);
}

Array* lootOf(const Dictionary& contents, const char* key) {
    if (Array* list = contents.getArray(key)) return list;
    Array* loot = Array::create();
    for (const Reward& reward : mailRewardsOf(contents.getString(key))) {
        if (reward.count <= 0) continue;
        Dictionary* entry = Dictionary::create();
        entry->set("t", std::to_string(reward.type));
        entry->set("v", std::to_string(reward.count));
        entry->set("id", std::to_string(reward.id));
        loot->addObject(entry);
    }
    return loot;
}

std::string throneName(const MailInfo& mail) { return ::throneName(placeAt(0, mail.warServerId).kingdom); }

std::string byPlace(const MailInfo& mail, const char* throne, const char* siegeGun, const char* elsewhere) {
    if (mail.pointType == kThroneTile) return lang(throne, throneName(mail));
    return lang(mail.pointType == kTrebuchetTile ? siegeGun : elsewhere);
}

std::string occupationText(const MailInfo& camp) {
    if (isOneOf(camp.pointType, {kThroneTile, kTrebuchetTile})) return byPlace(camp, "105712", "105713", "");
    const Vec2 place = pointOf(camp.occupyPointId);
    return lang("105538", "", int(place.x), int(place.y));
}

void markScoutingFailed(MailInfo& mail) {
    mail.pointType = kScoutingFailed;
    mail.title = lang("114102");
    mail.contents = mail.showContent = lang("114005");
}

std::string bossLeaderOf(const MailInfo& mail) {
    std::string leader;
    eachDictionary(castDict(mail.worldBossContent)->getArray("attList"), [&](const Dictionary& lord) {
        if (lord.getInt("leader") == 1) leader = lord.getString("name");
    });
    return leader;
}

// --- battles

constexpr Field<M> battleFields[] = {
    SAME_NAMES(M, atkArmyTotal, defArmyTotal, atkAlliance, defAlliance, atkUser, defUser, atkHelpReport, defHelpReport, atkHelper),
    SAME_NAMES(M, defHelper, atkWarEffect, dfWarEffect, defFortLost, defBuffList, attBuffList, defskills, attskills, defTowerKill),
    SAME_NAMES(M, atkGenKill, defGenKill, warServerId, atkPowerLost, defPowerLost, level, pointId, battleType, battleMailType, heroState),
    SAME_NAMES(M, isFreeAll, captureHeroLevel, captureHeroId, winner, reportUid, pointType, userKill, allKill, msReport, failTimes),
    SAME_NAMES(M, winPercent, killRound, userScore, monsterLevel, roundNum, isDemoFight, remainResource, serverType, ckfWarInfo, ckf),
    SAME_NAMES(M, attTroopTranList, defTroopTranList, isResourceShieldState),
};

static Array* generalsOf(const Array* list) {
    Array* generals = Array::create();
    eachDictionary(list, [&](const Dictionary& general) { generals->addObject(GeneralInfo::create(general)); });
    return generals;
}

// A virtual player's name comes as the key of its text.
static void nameVirtualPlayer(const MailInfo& mail, Dictionary* user) {
    if (mail.pointType != kVirtualPlayerTile || !user) return;
    if (const std::string name = user->getString("name"); hasText(name)) user->set("name", lang(name));
}

void refreshMailContent(MailInfo& mail, const Dictionary& battle) {
    fillRecord(mail, battleFields, battle);
    nameVirtualPlayer(mail, mail.defUser);
    if (!mail.atkUser) mail.atkUser = Dictionary::create();
    if (!mail.defUser) mail.defUser = Dictionary::create();
    if (battle.has("warPoint")) mail.warPoint = pointOf(battle.getInt("warPoint"));
    mail.reward = lootOf(battle, "reward");
    if (!battle.has("defGen")) return;  // nobody came back to tell more
    mail.defGen = generalsOf(battle.getArray("defGen"));
    mail.atkGen = generalsOf(battle.getArray("atkGen"));
    mail.atkReport = battle.getArray("atkReport");
    mail.defReport = battle.getArray("defReport");
    mail.defProtectActivate = battle.getBool("defProtectActivate");
}

// Of `{"a":1,"b":2}` the pairs, with their keys unquoted.
static Dictionary* pairsOf(const std::string& text, const char* separator) {
    const auto unquoted = [](std::string_view word) { return std::string(word.size() > 1 ? word.substr(1, word.size() - 2) : word); };
    const size_t open = text.find('{'), close = text.rfind('}');
    if (open == text.npos || close == text.npos || close < open) return nullptr;
    const std::string inner = text.substr(open + 1, close - open - 1);
    Dictionary* pairs = Dictionary::create();
    for (std::string_view pair : splitText(inner, separator))
        if (const auto sides = splitText(pair, ":"); sides.size() == 2 && !sides[0].empty())
            pairs->set(unquoted(sides[0]), unquoted(sides[0]) == "id" && *separator ? unquoted(sides[1]) : std::string(sides[1]));
    return pairs->count() ? pairs : nullptr;
}

static Array* dictionariesOf(const Array* list, const char* separator) {
    Array* parsed = Array::create();
    for (size_t i = 0; list && i < list->count(); ++i)
        parsed->addObject(list->getDictionary(i) ? list->getDictionary(i) : pairsOf(list->getString(i), separator));
    return parsed;
}

Array* parseWarEffect(const Array* effects) { return dictionariesOf(effects, ""); }
void parseAbility(Dictionary& general) {
    if (const Array* abilities = general.getArray("ability")) general.setObject(dictionariesOf(abilities, ","), "ability");
}
void parseBattleContentAbility(const Array* generals) { eachDictionary(generals, parseAbility); }

Dictionary* withParsedEffects(const Dictionary& battle) {
    auto* parsed = autoreleased(new Dictionary(battle));
    for (const char* key : {"dfWarEffect", "atkWarEffect", "defskills", "attskills"})
        if (battle.has(key)) parsed->setObject(parseWarEffect(battle.getArray(key)), key);
    for (const char* key : {"defGen", "atkGen"}) parseBattleContentAbility(battle.getArray(key));
    return parsed;
}

bool isAttacker(const MailInfo& battle) {
    const std::string& reader = battle.isSharedReport ? battle.reportOwnerUid : player().uid;
    for (size_t i = 0; battle.atkHelper && i < battle.atkHelper->count(); ++i)
        if (battle.atkHelper->getString(i) == reader) return true;
    return castDict(battle.atkUser)->getString("uid") == reader;
}

bool hasWon(const MailInfo& battle) { return (battle.winner == castDict(battle.atkUser)->getString("uid")) == isAttacker(battle); }

// Of a list of numbers, or of a key of its dictionaries.
static long long sumOf(const Array* list, const char* key = nullptr) {
    long long sum = 0;
    for (size_t i = 0; list && i < list->count(); ++i) sum += key ? castDict(list->objectAtIndex(i))->getInt(key) : list->getInt(i);
    return sum;
}

Casualties calculateKillandLoss(const MailInfo& battle) {
    const bool attacked = isAttacker(battle);
    if (!castDict(attacked ? battle.atkUser : battle.defUser)->getString("npcId").empty())
        return {sumOf(battle.defReport, "kill"), sumOf(battle.defReport, "dead")};
    const Dictionary& total = *castDict(attacked ? battle.atkArmyTotal : battle.defArmyTotal);
    const long long others = attacked ? sumOf(battle.atkGenKill)
                                      : sumOf(battle.defGenKill) + sumOf(battle.defTowerKill, "kill") + sumOf(battle.defFortLost, "kill");
    return {total.getInt("kill") + others, total.getInt("dead")};
}

Headline headlineOf(MailInfo& battle) {
    constexpr int kAtCity = 3, kOfHorde = 6, kAtTerritory = 7, kOutpost = 25;
    if (!battle.atkUser) return {};  // its contents have not come
    const bool attacked = isAttacker(battle), won = hasWon(battle);
    battle.title = attacked ? lang("105547", lang("102187"), castDict(battle.defUser)->getString("name"))
                            : lang("105547", battle.atkUser->getString("name"), lang(battle.battleType == kAtCity ? "108678" : "102187"));
    const auto [kills, losses] = battle.atkGen ? calculateKillandLoss(battle) : Casualties();
    // Took it, didn't take it, held it, lost it.
    const int side = (attacked ? 0 : 2) + (won ? 0 : 1);

    if (battle.battleType == kAtCity) {
        constexpr const char* throne[] = {"105700", "105701", "105702", "105703"};
        constexpr const char* siegeGun[] = {"105704", "105705", "105706", "105707"};
        constexpr const char* city[] = {"105578", "105582", "105579", "105580"};
        if (!won && !battle.atkGen) return {byPlace(battle, throne[side], siegeGun[side], attacked ? "105583" : "105581"), lang("105535")};
        return {byPlace(battle, throne[side], siegeGun[side], city[side]),
                lang("108554") + written::count(kills) + "  " + lang("105019") + written::count(losses)};
    }
    if (battle.battleType == kAtTerritory) {
        constexpr const char* territory[] = {"115337", "115338", "115339", "115340"};
        constexpr const char* outpost[] = {"115540", "115541", "115542", "115543"};
        return {lang((battle.pointType == kOutpost ? outpost : territory)[side]),
                lang("115341", written::count(kills), written::count(losses))};
    }
    if (battle.battleType == kOfHorde) return {lang("133053"), lang(won ? "105579" : "105580")};
    return battle.msReport == 1 ? Headline{lang("133053"), lang("133083")} : Headline();
}

Headline headlineOfHunts(const MailInfo& mail) {
    constexpr const char* results[] = {"", "103758", "105118", "105117", "103786"};  // by MailMonsterInfo::Result
    auto* group = dynamic_cast<const MailMonsterCellInfo*>(&mail);
    if (!group || group->monsters.empty()) return {};
    const MailMonsterInfo& hunt = *group->monsters.front();
    const std::string name = textOf(CCCommonUtils::getPropById(hunt.monsterId, "name"));
    return {name + " " + written::level(toInt(CCCommonUtils::getPropById(hunt.monsterId, "level"))), lang(results[hunt.resultKind])};
}

// --- the other types

constexpr Field<M> campFields[] = {
    {"arms", &M::arms},
    {"pointId", &M::occupyPointId},
    {"serverId", &M::warServerId},
    {"user", &M::occupyUser},
    {"pointType", &M::pointType},
};
constexpr Field<M> expeditionFields[] = {
    {"point", &M::explorePoint},
    {"serverId", &M::warServerId},
    {"exploredTime", &M::exploredTime},
    {"reward", &M::exploreReward},
};
constexpr Field<M> moveFields[] = {
    {"deal", &M::inviteDeal},
    {"serverId", &M::warServerId},
    SAME_NAMES(M, inviteeUid, inviterUid, inviteeName, inviterName, message, targetPoint, pic, picVer),
};
constexpr Field<M> allianceCardFields[] = {
    SAME_NAMES(M, deal, curMember, maxMember, fightpower),
    {"learderName", &M::leaderName},
    {"alliancename", &M::allianceName},
    SAME_NAMES(M, iconAlliance, allianceId, allianceLang),
    {"inviteName", &M::senderName},
    {"invitePic", &M::pic},
    {"invitePicVer", &M::picVer},
    {"kickerName", &M::senderName},
    {"kickerPic", &M::pic},
    {"kickerPicVer", &M::picVer},
};
constexpr Field<M> applicantFields[] = {
    {"deal", &M::deal},
    {"applicantName", &M::applicantName},
    {"applicantName", &M::senderName},
    SAME_NAMES(M, applicantPic, applicantPower, applicantId, officalType, allianceId),
};

static void refreshTextContent(MailInfo& mail, Dictionary& contents) {
    refreshMailContent(mail, contents.getString("contents"));
    mail.like = contents.getInt("like", mail.like);
}

static void refreshMailDialogContent(MailInfo& mail, Dictionary& contents) {
    eachDictionary(contents.getArray("chats"), [&](const Dictionary& line) { mail.addLine(MailDialogInfo::create(line)); });
    mail.totalNum = contents.getInt("totalNum", mail.totalNum);
    mail.unread = contents.getInt("unread", mail.unread);
}

static void refreshBattleContent(MailInfo& mail, Dictionary& contents) { refreshMailContent(mail, *withParsedEffects(contents)); }
static void refreshOcupyContnet(MailInfo& mail, Dictionary& contents) { fillRecord(mail, campFields, contents); }
static void refreshInviteTeleportContent(MailInfo& mail, Dictionary& contents) { fillRecord(mail, moveFields, contents); }

static void refreshExploreContnet(MailInfo& mail, Dictionary& contents) {
    fillRecord(mail, expeditionFields, contents);
    mail.trap = contents.getDictionary("trap");
}

static void refreshDiGongContnet(MailInfo& mail, Dictionary& contents) {
    refreshTextContent(mail, contents);
    if (mail.itemIdFlag != 1 && hasText(mail.showContent)) mail.showContent = lang(mail.showContent);
    mail.diGongResults = Array::create();
    eachDictionary(contents.getArray("explore"), [&](const Dictionary& result) {
        mail.diGongResults->addObject(autoreleased(new MonsterSearchResultInfo(result, int(mail.diGongResults->count()))));
    });
}

static void refreshDetectContent(MailInfo& mail, Dictionary& contents) {
    mail.detectReport = &contents;
    mail.pointType = contents.getInt("pointType", mail.pointType);
    nameVirtualPlayer(mail, contents.getDictionary("user"));
    if (contents.getString("contents") != "114005") return;
    markScoutingFailed(mail);
    mail.senderName = mail.title;
}

static void refreshGeneralTrainConten(MailInfo& mail, Dictionary& contents) {
    refreshTextContent(mail, contents);
    mail.trainExpAdd = Array::create({Integer::create(contents.getInt("expAdd"))});
    mail.trainGenerals = Array::create({GeneralInfo::create(*castDict(contents.objectForKey("genneral")))});
}

static void refreshWorldBossConten(MailInfo& mail, Dictionary& contents) {
    mail.worldBossContent = &contents;
    mail.senderName = lang("137451");
    refreshTextContent(mail, contents);
}

static void refreshPrisonContent(MailInfo& mail, Dictionary& contents) {
    const std::string key = contents.getString("contents"), owner = contents.getString("ownerName");
    const std::string hero = replaceAll(contents.getString("heroName"), "<a href=", "< a href=");  // his captor may have chosen it
    if (key.starts_with('{')) return refreshMailContent(mail, key);
    if (key == "78000161" || key == "78000166") mail.showContent = lang(key, owner);
    else if (key == "78000162") mail.showContent = lang(key, owner, contents.getInt("thrashNum"));
    else if (key == "78000251" || key == "78000261") mail.showContent = lang(key);
    else if (key == "78000255" || key == "78000265") mail.showContent = lang(key, hero);
    else if (key == "78000156") mail.showContent = lang(key, owner, hero);
}

static void refreshAllianceInviteContnet(MailInfo& mail, Dictionary& contents) {
    refreshTextContent(mail, contents);
    fillRecord(mail, allianceCardFields, contents);
}

static void refreshAllianceApplyContnet(MailInfo& mail, Dictionary& contents) {
    refreshTextContent(mail, contents);
    fillRecord(mail, applicantFields, contents);
    if (mail.type == mailType::officerApplication)
        mail.showContent = lang("77000038", mail.applicantName, textOf(std::to_string(77000031LL + mail.officalType)));
}

static void refreshAllianceKickOutContent(MailInfo& mail, Dictionary& contents) {
    const std::string sent = contents.getString("contents"), key = sent.substr(0, sent.find('|')), dialog = contents.getString("dialog");
    mail.title = mail.contents = key != sent && hasText(key) ? lang(key, mail.alliance) : sent;
    fillRecord(mail, allianceCardFields, contents);
    mail.showContent = hasText(dialog) ? lang(dialog, mail.senderName) : "";
}

struct Kind {
    int type;
    const char* picture;  // "": the sender's
    void (*fill)(MailInfo&, Dictionary&);
};
constexpr Kind kinds[] = {
    {mailType::ownLine, "", refreshMailDialogContent},
    {mailType::line, "", refreshMailDialogContent},
    {mailType::battle, "mail_pic_flag_4", refreshBattleContent},
    {mailType::gathering, "mail_pic_flag_5", nullptr},
    {mailType::scouted, "mail_pic_flag_8", refreshTextContent},
    {mailType::training, "", refreshGeneralTrainConten},
    {mailType::scouting, "mail_pic_flag_8", refreshDetectContent},
    {mailType::camp, "mail_pic_flag_9", refreshOcupyContnet},
    {mailType::news, "", refreshTextContent},
    {mailType::palace, "", refreshDiGongContnet},
    {mailType::expedition, "mail_pic_flag_14", refreshExploreContnet},
    {mailType::announcement, "mail_pic_flag_16", refreshTextContent},
    {mailType::invitation, "", refreshAllianceInviteContnet},
    {mailType::hunt, "mail_pic_flag_18", nullptr},
    {mailType::allianceLine, "", refreshMailDialogContent},
    {mailType::resourceHelp, "mail_pic_flag_5", nullptr},
    {mailType::ownModLine, "", refreshMailDialogContent},
    {mailType::modLine, "", refreshMailDialogContent},
    {mailType::application, "", refreshAllianceApplyContnet},
    {mailType::moveInvitation, "", refreshInviteTeleportContent},
    {mailType::kickOut, "", refreshAllianceKickOutContent},
    {mailType::gift, "", refreshTextContent},
    {mailType::worldBoss, "mail_pic_flag_4_1", refreshWorldBossConten},
    {mailType::officerApplication, "", refreshAllianceApplyContnet},
    {mailType::prison, "mail_pic_flag_2", refreshPrisonContent},
    {mailType::room, "mail_pic_flag_35", nullptr},
    {mailType::missile, "mail_pic_flag_4", nullptr},
};

static Kind kindOf(int type) {
    const auto kind = std::ranges::find(kinds, type, &Kind::type);
    return kind == std::end(kinds) ? Kind{type, "mail_pic_flag_2", refreshTextContent} : *kind;
}

void fill(MailInfo& mail, Dictionary& contents) {
    mail.isReadContent = true;
    if (const Kind kind = kindOf(mail.type); kind.fill && !dynamic_cast<MailGroupInfo*>(&mail)) kind.fill(mail, contents);
    if (mail.pic.empty() || mail.pic == "0") mail.pic = "g044";
}

std::string pictureOf(const MailInfo& mail) {
    return mail.type == mailType::battle && mail.atkUser && isAttacker(mail) ? "mail_pic_flag_4_1" : kindOf(mail.type).picture;
}

}
