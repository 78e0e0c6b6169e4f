#include "lordParts.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/chat/ChatController.h"
#include "controller/city/FunBuildController.h"
#include "controller/platform/SoundController.h"
#include "controller/quests/AchievementController.h"
#include "controller/social/FriendsController.h"
#include "records/alliance/AllianceInfo.h"
#include "records/data.h"
#include "records/social/notices.h"
#include "view/alliance/alliance.h"
#include "view/social/social.h"

template <int PlayerInfo::* member> static std::string count(const PlayerInfo& player) { return written::count(player.*member); }
template <double PlayerInfo::* member> static std::string power(const PlayerInfo& player) {
    return written::count((long long)(player.*member));
}

static std::string winRate(const PlayerInfo& player) {
    const long long battles = std::max(1LL, (long long)player.battleWin + player.battleLose);
    return std::to_string(player.battleWin * 100LL / battles) + "%";
}

const std::vector<RecordRow>& battleRecord() {
    using P = PlayerInfo;
    static const std::vector<RecordRow> rows = {
        {"105011", count<&P::battleWin>},
        {"105012", count<&P::battleLose>},
        {"105013", count<&P::attackWin>},
        {"105014", count<&P::attackLose>},
        {"105015", count<&P::defenseWin>},
        {"105016", winRate},
        {"105017", count<&P::detectNum>},
        {"105018", count<&P::armyKill>},
        {"105019", count<&P::armyDead>},
        {"105020", count<&P::armyCure>},
    };
    return rows;
}

std::vector<RecordRow> powerRecord() {
    using P = PlayerInfo;
    std::vector<RecordRow> rows = {
        {"77770052", [](const P& player) { return written::count((long long)player.getTotalPower()); }},
        {"77770053", power<&P::playerPower>},
        {"77100073", power<&P::equipPower>},
        {"105024", power<&P::armyPower>},
        {"105025", power<&P::buildingPower>},
        {"105026", power<&P::sciencePower>},
        {"105027", power<&P::fortPower>},
        {"109124", power<&P::trooptranPower>},
    };
    if (buildings().getMainCityLv() >= buildings().getFuDaoOpenLv()) rows.push_back({"79010329", power<&P::firstAreaPower>});
    return rows;
}

void showWornMedal(Node* holder) {
    holder->removeAllChildren();
    if (const std::string picture = AchievementController::getMedalIconName(data().medal, 0); !picture.empty()) icon(holder, picture, 60);
}

void placeDoors(Node* area, const std::vector<Door>& doors) {
    area->removeAllChildren();
    if (doors.empty()) return;
    constexpr int kMostInRow = 4;
    constexpr float kTallest = 150;
    const Size size = area->getContentSize();
    const int count = int(doors.size()), rows = (count + kMostInRow - 1) / kMostInRow, perRow = (count + rows - 1) / rows;
    const Size door(size.width / float(perRow), std::min(size.height / float(rows), kTallest));
    for (size_t i = 0; i < doors.size(); ++i) {
        const int row = int(i) / perRow, inRow = std::min(perRow, int(doors.size()) - row * perRow);
        const float first = (size.width - float(inRow) * door.width) / 2;
        Node* holder = Node::create();
        holder->setContentSize({door.width - 8, door.height - 8});
        holder->setPosition({first + float(int(i) % perRow) * door.width + 4, size.height - float(row + 1) * door.height + 4});
        holder->setName(std::string("door ") + doors[i].text);
        area->addChild(holder);
        const Size inner = holder->getContentSize();
        addPlate(holder, "btn_dark.png", {{}, inner});
        Node* picture = Node::create();
        picture->setPosition({inner.width / 2, inner.height / 2 + 12});
        holder->addChild(picture, 1);
        icon(picture, doors[i].picture, inner.height - 44);
        addText(holder, "m_doorName", {inner.width / 2, 17}, {.font = 20, .anchor = 0.5f, .max = inner.width - 10})
            ->setString(lang(doors[i].text));
        if (doors[i].count > 0) {
            Node* badge = Node::create();
            badge->setPosition({inner.width - 14, inner.height - 14});
            holder->addChild(badge, 2);
            icon(badge, "hud_count.png", 30);
            addText(badge, "m_doorCount", {}, {.font = 18, .anchor = 0.5f})->setString(std::to_string(doors[i].count));
        }
        TapArea::over(holder, [open = doors[i].open] {
            sounds().playEffects("ui_confirm");
            open();
        });
    }
}

// --- the alliance

int homeStateOf(const PlayerInfo& lord) { return lord.crossFightSrcServerId > 0 ? lord.crossFightSrcServerId : lord.serverId; }
static bool mayInvite(const PlayerInfo& lord) {
    return player().isInSelfServer() && !lord.isInAlliance() && AllianceManager::mayI(INVITE) && lord.serverId == player().serverId &&
           homeStateOf(lord) == homeStateOf(player());
}

std::string allianceButtonText(const PlayerInfo& lord) {
    if (lord.isInAlliance()) return "102161";
    return mayInvite(lord) ? "115178" : "";
}

void useAllianceButton(const PlayerInfo& lord) {
    if (lord.isInAlliance() && lord.allianceId == player().allianceId) return void(openAllianceHome());
    if (lord.isInAlliance()) return void(openAlliancePage(lord.allianceInfo));
    if (!mayInvite(lord)) return void(tell("170381"));
    chats().inviteJoinAlliance(lord.uid, lord.name);
}

// --- friendship

std::string friendButtonText(const std::string& uid) {
    if (!friends().m_friendEnabled || uid.empty() || uid == player().uid) return "";
    return friends().isMyFriend(uid) ? "132102" : friends().isBeingAppliedByMe(uid) ? "132101" : "132100";
}

void useFriendButton(const std::string& uid) { friends().isMyFriend(uid) ? void(openFriendMenu(uid)) : friends().startApplyFriend(uid); }

void onFriendChange(Observers& observers, const std::function<void()>& refresh) {
    observers.on({notice::friendsLoaded,
                  notice::friendAsked,
                  notice::friendAccepted,
                  notice::friendDeleted,
                  notice::friendRejected,
                  notice::friendAsksMe,
                  notice::friendAcceptedMe,
                  notice::friendDeletedMe},
                 refresh);
}
