#include "AllianceCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalTextController.h"
#include "Ext/tell.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/items/ToolController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/find.h"
#include "records/alliance/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/MailState.h"

static std::string refusalIn(const Dictionary* reply) {
    const Dictionary* params = reply->getDictionary("params");
    return params ? params->getString("errorCode") : "";
}

static void markMailAnswered(const std::string& uid) {
    if (const auto mail = mailState().mailMap.find(uid); mail != mailState().mailMap.end()) mail->second->deal = 1;
}

static void postTexts(const char* name, std::initializer_list<std::pair<const char*, std::string>> texts) {
    Dictionary* news = Dictionary::create();
    for (auto& [key, text] : texts) news->set(key, text);
    postNotification(name, news);
}

bool AllianceCommand::handleRecieve(Dictionary* reply) {
    if (const std::string code = refusalIn(reply); code == "EE000000" || code == "115299") silently();
    return CommandBase::handleRecieve(reply);
}

// --- coming and going

void CreateAllianceCommand::onReply(const Dictionary& params) { joinedAlliance(params.getDictionary("alliance"), params); }

ApplyAllianceCommand::ApplyAllianceCommand(Text allianceId, Type type) : AllianceCommand("al.apply") {
    with("allianceId", allianceId)->with("applyType", int(type))->askAgain();
    if (allianceId.empty()) with("language", player().regCountry);
}

void ApplyAllianceCommand::onReply(const Dictionary& params) {
    auto& listed = alliances().searchedAlliances;
    if (const auto entry = listed.find(getData()->getString("allianceId")); entry != listed.end()) {
        if ((entry->second->joined = params.getBool("join"))) listed.erase(entry);
        else entry->second->applied = true;
    }
    alliances().allianceListDirty = true;
    if (!joinedAlliance(params.getDictionary("alliance"), params)) return;
    postNotification(notice::allianceGuideBegins);
    if (ownAlliance().leaderWorldPoint != -1) return;
    ownAlliance().leaderWorldPoint = -2;
    (new GetLeaderPointCommand)->sendAndRelease();
}

void CancelAllianceApplyCommand::onReply(const Dictionary&) {
    alliances().allianceListDirty = true;
    if (AllianceInfo* listed = objectIn(alliances().searchedAlliances, getData()->getString("allianceId"))) listed->applied = false;
}

AnswerApplicationCommand::AnswerApplicationCommand(Text name, Text playerId, Text mailUid) : AllianceCommand(name) {
    putParam("playerId", playerId);
    putUnlessEmpty("mailId", mailUid);
}

void AnswerApplicationCommand::onReply(const Dictionary&) {
    const std::string applicant = getData()->getString("playerId");
    settleApplicationMails(applicant);
    alliances().applicants.erase(applicant);
    postNotification(getCommand() == "al.acceptapply" ? notice::applicantAccepted : notice::memberChanged, String::create(applicant));
    if (ownAlliance().getApplyCount() <= 0) return;
    --ownAlliance().applyCount;
    postNotification(notice::applicationsChanged);
}

bool AcceptAllianceApplyCommand::handleRecieve(Dictionary* reply) {
    const CCSafeObject<CallFunc> callback = getSuccessCallback();
    if (callback) setCallback(nullptr);
    AllianceCommand::handleRecieve(reply);
    if (!callback) return true;
    callback->setObject(NetResult::create(NetResult::kRefused, String::create(refusalIn(reply))));
    callback->execute();
    return true;
}

bool AllianceAcceptInviteCommand::handleRecieve(Dictionary* reply) {
    if (Dictionary* params = reply->getDictionary("params"); params && !params->getString("resultCode").empty())
        params->set("errorCode", "E100070");
    return AllianceCommand::handleRecieve(reply);
}

void AllianceAcceptInviteCommand::onReply(const Dictionary& params) {
    const Dictionary* info = params.getDictionary("allianceInfo");
    if (!joinedAlliance(info ? info->getDictionary("alliance") : nullptr, params)) return;
    markMailAnswered(getData()->getString("mailId"));
    postNotification(notice::allianceGuideBegins);
}

void LeaveAllianceCommand::onReply(const Dictionary&) { leftAlliance(); }

// --- ranks

void AllianceKickMemberCommand::onReply(const Dictionary&) {
    ownAlliance().curMember = std::max(1, ownAlliance().curMember - 1);
    postNotification(notice::memberChanged, String::create(getData()->getString("playerId")));
}

void SetAllianceRankCommand::onReply(const Dictionary&) {
    const Dictionary& sent = *getData();
    postTexts(notice::memberChanged,
              {{"rank", sent.getString("rank")}, {"playerId", sent.getString("playerId")}, {"offical", sent.getString("offical")}});
    CCCommonUtils::flyHint("", "", lang("77000040"), 1, 2);
}

static void takeNewLeader(const Dictionary& params, const std::string& oldLeader, int hisRank) {
    if (const Dictionary* alliance = params.getDictionary("alliance")) ownAlliance().updateAllianceInfo(*alliance);
    postTexts(notice::leaderChanged, {{"rank", std::to_string(hisRank)}, {"playerId", oldLeader}});
}

void AllianceLeaderTransCommand::onReply(const Dictionary& params) {
    takeNewLeader(params, params.getString("oldLeaderId"), params.getInt("oldLeaderRank"));
}

AllianceLeaderReplaceCommand::AllianceLeaderReplaceCommand() : AllianceCommand("al.leader.replace"), m_oldLeader(ownAlliance().leaderUid) {
    withSpinner();
}

void AllianceLeaderReplaceCommand::onReply(const Dictionary& params) {
    takeGoldOf(params);
    takeNewLeader(params, m_oldLeader, kLowestRank);
    toast("115255");
}

void AllianceProcessOfficalCommand::onReply(const Dictionary& params) {
    if (params.getInt("operateType") != kDismiss) return markMailAnswered(getData()->getString("uid"));
    postTexts(notice::memberChanged,
              {{"playerId", params.getString("playerId")},
               {"offical", params.getString("officalType")},
               {"operateType", params.getString("operateType")},
               {"rank", params.getString("rank")}});
}

// --- settings

void ChangeAllianceAttributesCommand::onReply(const Dictionary& params) {
    AllianceInfo& alliance = ownAlliance();
    const Dictionary& sent = *getData();
    takeGoldOf(params);
    if (!player().isInAlliance()) return;
    auto territories = alliance.territories;
    // But for the name, the keys are the record's.
    alliance.updateAllianceInfo(sent);
    alliance.territories = std::move(territories);
    alliance.name = sent.getString("name", alliance.name);
    if (sent.has("abbr")) alliance.abbrRename = 1;
    if (sent.has("icon")) postNotification(notice::allianceFlagChanged);
    if (sent.has("announce")) postNotification(notice::announcementChanged);
}

constexpr const char* rankNameKeys[] = {"rankOne", "rankTwo", "rankThree", "rankFour", "rankFive"};

AllianceSetRankNameCommand::AllianceSetRankNameCommand(const std::vector<std::string>& names) : AllianceCommand("al.rankname.set") {
    askAgain();
    for (size_t i = 0; i < std::size(rankNameKeys); ++i) putParam(rankNameKeys[i], names.at(i));
}

void AllianceSetRankNameCommand::onReply(const Dictionary&) {
    for (size_t i = 0; i < std::size(rankNameKeys); ++i)
        if (const std::string name = getData()->getString(rankNameKeys[i]); !name.empty()) ownAlliance().rankNames[i] = name;
}

constexpr std::pair<const char*, const char*> territoryNameKeys[] = {
    {"nameOne", "uidOne"},
    {"nameTwo", "uidTwo"},
    {"nameThree", "uidThree"},
    {"nameFour", "uidFour"},
    {"nameFive", "uidFive"},
};

AllianceSetTerritoryNameCommand::AllianceSetTerritoryNameCommand(const std::vector<std::string>& names)
    : AllianceCommand("al.territoryname.set") {
    askAgain();
    for (int number = 1; auto [nameKey, uidKey] : territoryNameKeys) {
        const auto territory = ownAlliance().territories.find(number);
        with(nameKey, names.at(number++ - 1))->with(uidKey, territory == ownAlliance().territories.end() ? "" : territory->second.first);
    }
}

void AllianceSetTerritoryNameCommand::onReply(const Dictionary&) {
    for (auto& [number, territory] : ownAlliance().territories)
        for (auto [nameKey, uidKey] : territoryNameKeys)
            if (const std::string name = getData()->getString(nameKey); !name.empty() && getData()->getString(uidKey) == territory.first)
                territory.second = name;
}

// --- lists

GetAllianceListCommand::GetAllianceListCommand(Text key, int page, int type) : AllianceCommand("al.search") {
    with("key", key)->with("page", page)->with("type", type)->askAgain();
    if (type == kBrowse || type == kSearch)
        with("language", CCCommonUtils::getLanguageId(LocalTextController::shared()->getLanguageFileName()));
}

void GetAllianceListCommand::onReply(const Dictionary&) {
    if (!getData()->getString("key").empty()) alliances().searchedAlliances.clear();
}

static void fillPlayers(std::map<std::string, CCSafeObject<PlayerInfo>>& players, const Dictionary& params) {
    players.clear();
    eachDictionary(params.getArray("list"), [&](Dictionary& entry) {
        auto* player = autoreleased(new PlayerInfo());
        player->updateInfo(entry);
        players[entry.getString("uid")] = player;
    });
}

void GetAllianceRankCommand::onReply(const Dictionary& params) { fillPlayers(alliances().rankedPlayers, params); }

void AllianceApplylistCommand::onReply(const Dictionary& params) {
    fillPlayers(alliances().applicants, params);
    ownAlliance().setApplyCount(int(alliances().applicants.size()));
    postNotification(notice::applicationsChanged);
}

void AllianceEventCommand::onReply(const Dictionary& params) {
    if (!player().isInAlliance()) return;
    eachDictionary(params.getArray("event"), [](Dictionary& event) { alliances().updateAllianceEventInfo(event); });
}

void ChatIsInAllanceCommand::onReply(const Dictionary& params) { allianceState().checkedAllianceId = params.getString("allianceId"); }

// --- places

void GetLeaderPointCommand::onReply(const Dictionary& params) { ownAlliance().leaderWorldPoint = params.getInt("leaderWorldPoint", -1); }
void GetLeaderPointCommand::undo() { ownAlliance().leaderWorldPoint = -1; }

void findLeader(std::function<void(int tile)> then) {
    (new GetLeaderPointCommand)
        ->withHint()
        ->then([then = std::move(then)](const Dictionary&) {
            const int tile = ownAlliance().leaderWorldPoint;
            tile >= 0 ? then(tile) : toast("march_no_city");
        })
        ->sendAndRelease();
}

void GetAllianceMemberPointCommand::onReply(const Dictionary& params) {
    postNotification("getMemberPointBack", const_cast<Dictionary*>(&params));
}

void QJAlPointFindCommand::onReply(const Dictionary& params) {
    const int tile = params.getInt("targetPoint", -1);
    if (tile == 0) tell("170345");
    if (tile <= 0) return;
    popups().forceClearAll(true);
    if (tools().getToolInfoById(itemIds::kAllianceRelocation).getCNT() < 1) return;
    showOnWorldMap(placeAt(tile), {.moveTo = tile});
}
