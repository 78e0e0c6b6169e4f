// All wars of the alliance: rallies and attacks by and against its members. And the bulletin of those that are over.
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "controller/world/WorldMap.h"
#include "records/alliance/AllianceRecords.h"
#include "records/alliance/notices.h"
#include "records/alliancewar/notices.h"
#include "records/data.h"
#include "view/alliance/alliance.h"
#include "warKit.h"

namespace {
constexpr const char* kRowIsOver = "msg_update_alliance_war_cell_data";
constexpr float kRallyHeight = 330, kSingleHeight = 212;

bool isRally(const AllianceTeamInfo& team) {
    return isOneOf(team.battleType, {AllianceTeamInfo::kOwnRally, AllianceTeamInfo::kEnemyRally}) && !isDemolition(team);
}
double secondsLeft(const AllianceTeamInfo& team) {
    if (isDemolition(team)) return team.territoryCrashTime - data().getTimeStamp();
    return (isGathering(team) ? team.waitTime : team.marchTime) - data().getWorldTime();
}
bool isOver(const AllianceTeamInfo& team) {
    if (isDemolition(team)) return secondsLeft(team) <= 0;
    return team.marchTime < data().getWorldTime() && !isContested(team);
}

std::string stateOf(const AllianceTeamInfo& team) {
    const std::string time = written::countdown(std::max(0LL, (long long)secondsLeft(team)));
    if (isDemolition(team)) return lang("115311") + " " + time;
    if (isGathering(team)) return lang("115130", time);
    return team.marchType == kMissileMarch ? lang("109574") + " " + time : lang("115131", time);
}

// --- rows. Each counts down, and says when it is over.

template <class Self> class WarRow : public LayoutCell<Self> {
protected:
    void follow(CCLabelVQ* label, const TeamRef& team) {
        m_team = team;
        const bool gathers = isGathering(*team);
        auto tick = [this, label, gathers] {
            if (isOver(*m_team)) {
                m_tick.stop();
                return postNotification(kRowIsOver);
            }
            if (gathers != isGathering(*m_team)) return static_cast<Self*>(this)->setData(TeamRef(m_team));  // who came too late is out
            label->setString(stateOf(*m_team));
        };
        label->setString(stateOf(*team));
        m_tick.every(1, tick);
    }
    static void leadTo(Node* area, const WarSide& side) {
        TapArea::over(area, [side] { side.show(); })->setSwallowsTouches(true);
    }
    TeamRef m_team;
    Timer m_tick{this};
};

class AllianceWarCell : public WarRow<AllianceWarCell> {
public:
    bool init() override { return load("NewAllianceWarCell2"); }
    void setData(const TeamRef& team) {
        const bool attacks = team->mySide == 1;
        const WarSide attacker = attackerOf(*team), target = targetOf(*team), &own = attacks ? attacker : target,
                      &other = attacks ? target : attacker;
        setName("rally:" + team->attackName);
        m_teamTitleTxt->setString(lang(attacks ? "108582" : "115221"));
        icon(m_teamAction1, attacks ? "u_alliance_icon09.png" : "u_alliance_icon10.png", 34);
        icon(m_teamAction2, attacks ? "u_alliance_icon10.png" : "u_alliance_icon09.png", 34);
        m_teamTitleTxt->setColor(attacks ? palette::red : Color3B{90, 200, 255});
        m_teamTxt1->setString(own.name(22));
        m_teamTxt3->setString(other.name(22));
        m_teamTargetTxt->setString(cutToLetters(target.lord.name, 13));
        m_teamTargetPosTxt1->setString(target.position());
        target.showHead(m_cityIconNode, 96);
        leadTo(m_posNode2, target);

        const int attackers = int(countedMembers(*team).size()), defenders = int(team->reinforce.size()) + 1;
        m_teamTxt2->setString(written::count(attacks ? attackers : defenders));
        m_teamTxt4->setString(attacks ? "?" : written::count(team->monsterCount > 0 ? team->monsterCount : attackers));
        showAttackerHeads(*team, attacks ? m_teamHeadNode1 : m_teamHeadNode2, !attacks);
        showDefenderHeads(*team, attacks ? m_teamHeadNode2 : m_teamHeadNode1, attacks);
        follow(m_teamStatusTxt, team);
    }

private:
    BIND_ALL(m_posNode2, m_teamAction1, m_teamAction2, m_teamTitleTxt, m_teamStatusTxt, m_teamTargetPosTxt1, m_teamTargetTxt,
             m_cityIconNode, m_teamTxt1, m_teamTxt2, m_teamTxt3, m_teamTxt4, m_teamHeadNode1, m_teamHeadNode2);
    CCSafeObject<Node> m_posNode2, m_teamAction1, m_teamAction2, m_cityIconNode, m_teamHeadNode1, m_teamHeadNode2;
    CCSafeObject<CCLabelVQ> m_teamTitleTxt, m_teamStatusTxt, m_teamTargetPosTxt1, m_teamTargetTxt, m_teamTxt1, m_teamTxt2, m_teamTxt3,
        m_teamTxt4;
};

class AllianceWarSoloCell : public WarRow<AllianceWarSoloCell> {
public:
    bool init() override { return load("NewAllianceWarCell1"); }
    void setData(const TeamRef& team) {
        const bool attacks = team->mySide == 1, isMissile = team->marchType == kMissileMarch;
        const WarSide attacker = attackerOf(*team), target = targetOf(*team), &own = attacks ? attacker : target,
                      &other = attacks ? target : attacker;
        setName("war:" + team->attackName);
        m_sTitleTxt->setString(lang(attacks ? "115220" : "115221"));
        m_sTitleTxt->setColor(attacks ? palette::red : Color3B{90, 200, 255});
        m_sTxt1->setString(own.name(15));
        m_sTxt2->setString(other.name(15));
        m_sTxt3->setString(own.position());
        m_sTxt4->setString(other.position());
        own.showHead(m_head1, 92);
        other.showHead(m_head2, 92);
        leadTo(m_signClick2, own);
        leadTo(m_signClick4, other);
        icon(m_signNode, isDemolition(*team) ? "territory_destroy.png" : isMissile ? team->missileId + ".png" : "icon_combat.png", 64);
        m_missileName1->setString(isMissile ? lang(QJCommonUtils::getMissilePropById(team->missileId, "name")) : "");
        follow(m_sStatusTxt, team);
    }

private:
    BIND_ALL(m_signClick2, m_signClick4, m_signNode, m_head1, m_head2, m_sStatusTxt, m_sTitleTxt, m_sTxt1, m_sTxt2, m_sTxt3, m_sTxt4,
             m_missileName1);
    CCSafeObject<Node> m_signClick2, m_signClick4, m_signNode, m_head1, m_head2;
    CCSafeObject<CCLabelVQ> m_sStatusTxt, m_sTitleTxt, m_sTxt1, m_sTxt2, m_sTxt3, m_sTxt4, m_missileName1;
};

// --- the list

class AllianceWarView : public PopupBaseView {
public:
    static AllianceWarView* create(int tab) { return make<AllianceWarView>(tab); }
    using PopupBaseView::init;
    bool init(int tab) {
        if (!load("AllianceWarView", {common(16)})) return false;
        m_tabNode->setVisible(false);
        m_listHeight = m_infoList->getContentSize().height;
        m_list.make(m_infoList, {608, kRallyHeight}, [this](int row) { openRow(row); });
        m_tabs.use({m_tabBtn1, m_tabBtn2}, [this](int) { showRows(); });
        m_tabs.mark(tab);
        m_observers.on(notice::allianceJoined, [this] { onShown(); });
        m_observers.on(kRowIsOver, [this] {
            if (!m_refresh.isRunning()) m_refresh.once(0.01f, [this] { refresh(); });  // not from within a row
        });
        return true;
    }
    void onShown() override {
        setTitleName(lang("115190"));
        const bool isMember = player().isInAlliance();
        m_noAllianeNode->setVisible(!isMember);
        m_bottomNode->setVisible(isMember);
        if (isMember) return ask((new GetAllianceWarListCommand)->fills(m_list));
        m_teams.clear();
        showRows();
    }

private:
    void ask(CommandBase* request) {
        request->then(this, [this](const Dictionary& reply) { updateInfo(reply); })->sendAndRelease();
    }
    void updateInfo(const Dictionary& reply) {
        m_teams = warsIn(reply);
        const auto isEvent = [](const TeamRef& team) { return team->monsterCount > 0; };
        if (!m_teams.empty() && std::ranges::all_of(m_teams, isEvent)) m_tabs.mark(1);
        m_isLoaded = true;
        refresh();
    }

    void refresh() {
        std::erase_if(m_teams, [](const TeamRef& team) { return isOver(*team); });
        ownAlliance().militaryNum = int(m_teams.size());
        postNotification(notice::alliedMarchesChanged);
        showRows();
    }

    void showRows() {
        const auto isEvent = [](const TeamRef& team) { return team->monsterCount > 0; };
        const bool hasEvents = std::ranges::any_of(m_teams, isEvent);
        if (m_tabNode->isVisible() != hasEvents || !m_isPlaced) {
            m_tabNode->setVisible(hasEvents);
            m_infoList->setContentSize({m_infoList->getContentSize().width, m_listHeight + (hasEvents ? 0 : 68)});
            m_list.table()->setViewSize(m_infoList->getContentSize());
            m_isPlaced = true;
        }
        m_shown = m_teams;
        if (hasEvents) std::erase_if(m_shown, [&](const TeamRef& team) { return isEvent(team) != (m_tabs.selected() == 1); });
        for (const TeamRef& team : m_shown)
            if (isRally(*team)) m_list.add<AllianceWarCell>(kRallyHeight, team);
            else m_list.add<AllianceWarSoloCell>(kSingleHeight, team);
        m_list.show();
        m_infoTxt->setString(m_shown.empty() && m_isLoaded ? lang("115129") : "");
    }

    void openRow(int row) {
        const TeamRef team = m_shown[row];
        if (team->marchType == kMissileMarch || isDemolition(*team)) return;
        openRallyDetail(team);
    }

    void openJoinAlliance() {
        closeAllWindows();
        openAllianceLobby();
    }
    void onClickResult() { openWarBulletin(); }

    BIND_ALL(m_infoList, m_infoTxt, m_noAllianeNode, m_bottomNode, m_tabNode, m_tabBtn1, m_tabBtn2, openJoinAlliance, onClickResult);
    CCSafeObject<Node> m_infoList, m_noAllianeNode, m_bottomNode, m_tabNode;
    CCSafeObject<CCLabelVQ> m_infoTxt;
    CCSafeObject<ControlButton> m_tabBtn1, m_tabBtn2;
    std::vector<TeamRef> m_teams, m_shown;
    bool m_isLoaded = false, m_isPlaced = false;
    float m_listHeight = 0;
    MixedList m_list;
    Tabs m_tabs;
    Timer m_refresh{this};
    Observers m_observers{this};
    AlliedMarches m_news{this, [this] { ask((new GetAllianceWarListCommand)->silently()); }};
};

// --- the bulletin

struct FightKind {
    int type;
    const char* picture;  // null: none
    bool hasResult = true;
};
constexpr FightKind fightKinds[] = {{4, "tile_pop_icon7.png"},
                                    {6, "Allance_boss_team_targr.png"},
                                    {8, "tile_pop_icon21.png"},
                                    {13, "2_missileIcon.png", false},
                                    {-1, "tile_pop_icon4.png"}};

class AllianceWarResultCell : public LayoutCell<AllianceWarResultCell> {
public:
    bool init() override { return load("AllianceWarResultCell"); }
    void setData(const CCSafeObject<AllianceFightInfo>& fight, int index) {
        constexpr size_t kLongest = 17;
        const FightKind* kind = std::begin(fightKinds);
        while (kind->type != -1 && kind->type != fight->type) ++kind;
        const std::string monster = fight->monsterId.empty() ? "" : CCCommonUtils::getNameById(fight->monsterId);
        m_bgNode1->setVisible(index % 2 == 0);
        m_bgNode2->setVisible(index % 2 == 1);
        m_attTxt->setString(
            CCCommonUtils::formatStrByLen(fight->type == 8 ? monster : nameWithTag(fight->attackName, fight->attAsn), kLongest, 0));
        m_defTxt->setString(
            CCCommonUtils::formatStrByLen(fight->type == 6 ? monster : nameWithTag(fight->defName, fight->defAsn), kLongest, 0));
        for (auto [label, hasWon] : {std::pair{m_resultTxt1.get(), fight->win == 0}, {m_resultTxt2.get(), fight->win != 0}}) {
            label->setVisible(kind->hasResult);
            label->setString(lang(hasWon ? "115236" : "115237"));
            label->setColor(hasWon ? palette::green : palette::red);
        }
        icon(m_iconNode, kind->picture, 46);
        m_timeTxt->setString(
            CCCommonUtils::getLanguageFormatTime(data().getWorldTime() - data().changeTime(std::trunc(fight->time / 1000))));
    }

private:
    BIND_ALL(m_resultTxt1, m_resultTxt2, m_attTxt, m_defTxt, m_timeTxt, m_iconNode, m_bgNode1, m_bgNode2);
    CCSafeObject<CCLabelVQ> m_resultTxt1, m_resultTxt2, m_attTxt, m_defTxt, m_timeTxt;
    CCSafeObject<Node> m_iconNode, m_bgNode1, m_bgNode2;
};

class AllianceWarResultView : public PopupBaseView {
public:
    static AllianceWarResultView* create() { return make<AllianceWarResultView>(); }
    bool init() override {
        if (!load("AllianceWarResultView")) return false;
        m_list.make(m_infoList, {608, 82}, nullptr, {.more = [this] { callMore(); }, .empty = "115230"});
        callMore();
        return true;
    }
    void onShown() override { setTitleName(lang("115203")); }

private:
    void callMore() {
        constexpr int kPage = 20, kMost = 500;
        const int start = int(m_fights.size());
        if (start >= kMost) return;
        (new AllianceFightBulletinCommand(start, start + kPage))
            ->fills(m_list)
            ->then(this,
                   [this, start](const Dictionary& reply) {
                       const Array* page = reply.getArray("result");
                       const size_t told = page ? page->count() : 0;
                       for (size_t i = 0; i < told; ++i)
                           m_fights.emplace_back(autoreleased(new AllianceFightInfo()))->parseInfo(page->getString(i));
                       m_list.setHasMore(told == kPage);
                       m_list.show(int(m_fights.size()),
                                   [this](AllianceWarResultCell* cell, int row) { cell->setData(m_fights[row], row); });
                       if (start > 0) m_list.scrollTo(start, false);
                   })
            ->sendAndRelease();
    }
    BIND_ALL(m_infoList);
    CCSafeObject<Node> m_infoList;
    std::vector<CCSafeObject<AllianceFightInfo>> m_fights;
    ListOf<AllianceWarResultCell> m_list;
};
}

PopupBaseView* openAllianceWar(int tab) { return asPanel(AllianceWarView::create(tab)); }
PopupBaseView* openWarBulletin() { return asPanel(AllianceWarResultView::create()); }
