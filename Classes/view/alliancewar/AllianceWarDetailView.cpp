// One rally or attack: both sides, its countdown, and who takes part.
#include "Ext/utils/written.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "commands/lord/ProfileCommands.h"
#include "commands/marches/MarchCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/city/FunBuildController.h"
#include "controller/platform/SoundController.h"
#include "records/data.h"
#include "scene/world/MapTiles.h"
#include "view/allianceservices/allianceservices.h"
#include "view/store/store.h"
#include "warKit.h"

namespace {
using Team = AllianceTeamInfo;

// How a rally's room is asked for and joined, whatever has become of the window.
struct Joining {
    std::string team;
    worldGrid::Place target;
    int room = 0, targetType = 0;
};
void joinRally(const Joining& joining) {
    world().openMarchDeploy({.target = joining.target,
                             .haveOwner = kOwned,
                             .troopLimit = joining.room,
                             .method = kJoinRallyMarch,
                             .team = joining.team,
                             .targetType = joining.targetType});
}

class AllianceWarDetailView : public PopupBaseView {
public:
    static AllianceWarDetailView* create(Team* team) { return make<AllianceWarDetailView>(team); }
    using PopupBaseView::init;
    bool init(Team* team) {
        if (!load("NewAllianceWarDetailView", {LayoutView::worldSheets(1)})) return false;
        m_team = team;
        showButtons();
        if (!m_bottomNode->isVisible()) {  // the list takes its room
            const Size size = m_infoList->getContentSize();
            m_infoList->setContentSize({size.width, size.height + m_infoList->getPositionY()});
            m_infoList->setPositionY(0);
        }
        m_list.make(m_infoList, [this](const TroopRowData& row) { tapPlace(row); });
        showSides();
        m_observers.on(notice::rallyTimeChanged, [this](Dictionary* news) { updateArriveTime(*news); });
        m_tick.every(1, [this] { updateTime(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("115138"));
        showRows();
        updateTime();
        if (std::exchange(m_hasBeenShown, true)) loadAgain();
    }

private:
    static double now() { return data().getWorldTime(); }
    static const std::string& me() { return player().uid; }
    bool isOwnRally() const { return m_team->battleType == Team::kOwnRally; }
    bool weAttack() const { return isOneOf(m_team->battleType, {Team::kOwnAttack, Team::kOwnRally}); }
    bool isLeader() const { return m_team->attackUid == me(); }
    bool isTarget() const { return m_team->targetUid == me(); }
    bool isGathering() const { return m_team->waitTime > now(); }
    int room() const { return m_team->maxSoldiers - m_team->currSoldiers; }
    bool takesPart() const {
        const auto& rows = weAttack() ? m_team->member : m_team->reinforce;
        return std::ranges::any_of(rows, [](const auto& each) { return each->uid == me(); });
    }

    void showSides() {
        constexpr size_t kLongestName = 15;
        const WarSide attacker = attackerOf(*m_team), target = targetOf(*m_team);
        attacker.showHead(m_atticon, 96);
        target.showHead(m_deficon, 96);
        m_attName->setString(attacker.name(kLongestName));
        m_defName->setString(target.name(kLongestName));
        m_attPos->setString(attacker.position());
        m_defPos->setString(target.position());
        if (!attacker.isHorde) showCity(m_attcityIcon, attacker.lord.uid);
        if (!target.isBoss) showCity(m_defcityIcon, target.lord.uid);
    }

    void showCity(Node* holder, const std::string& uid) {
        if (uid.empty()) return;
        auto* request = new GetMultiUserInfoCommand({uid});
        request->silently()->then(this, [holder](const Dictionary& reply) {
            for (const char* list : {"userinfo", "uids"})  // servers differ
                eachDictionary(reply.getArray(list),
                               [holder](const Dictionary& lord) { drawCity(holder, lord.getInt("mainBuildingLevel")); });
        });
        request->sendAndRelease();
    }
    static void drawCity(Node* holder, int level) {
        PlayerTileInfo city;
        city.cityLevel = level;
        if (level <= 0) return;
        Sprite* picture = CCCommonUtils::setSpriteMaxSize(citySprite(&city), 136);
        picture->setAnchorPoint({0.5f, 0.5f});
        putInMiddle(holder, picture, "city");
    }

    void showButtons() {
        const bool sendsHome = !weAttack() && takesPart() && !isTarget();
        m_jieSanBtn->setVisible(isOwnRally() && isLeader());
        m_jieSanBtn->setEnabled(isGathering());
        m_attackBtn->setVisible(m_team->battleType == Team::kOwnAttack && !isLeader());
        m_goHomeBtn->setVisible(sendsHome);
        m_supportBtn->setVisible(!weAttack() && !isTarget() && !sendsHome &&
                                 (m_team->targetType == kCityTile || m_team->reinfoceCount < m_team->reinforceMax));
        m_bottomNode->setVisible(std::ranges::any_of(std::array{m_jieSanBtn, m_attackBtn, m_goHomeBtn, m_supportBtn}, &Node::isVisible));
    }

    std::vector<CCSafeObject<YuanJunInfo>> shownTroops() const {
        return isOwnRally() ? countedMembers(*m_team) : weAttack() ? m_team->member : m_team->reinforce;
    }

    void showRows() {
        std::vector<TroopRowData> rows;
        const auto troops = shownTroops();
        long long soldiers = 0;
        for (const auto& each : troops) {
            soldiers += each->num;
            TroopRowData row{.troops = each, .text = lang(each->isLeader && isGathering() ? "rally_leads" : "115144")};
            if (isOwnRally() && isLeader() && isGathering() && each->uid != me()) {
                row.action = lang("115157");
                row.act = [this, uuid = each->uuid] { sendHome(uuid); };
                if (each->arrivalTime > now()) row.speedUp = [uuid = each->uuid] { openMarchSpeedUp(uuid); };
            }
            rows.push_back(row);
        }
        if (isOwnRally()) {
            const bool isOpen = isGathering();
            for (int i = int(troops.size()); i < shownCount(places()); ++i)
                rows.push_back({.kind = TroopRowData::kFree,
                                .text = lang(isOpen ? "115145" : "115219"),
                                .isGray = !isOpen || room() <= 0 || isLeader() || takesPart()});
            rows.push_back({.kind = TroopRowData::kScience, .text = lang("115146")});
        }
        m_list.show(std::move(rows));
        const long long most = weAttack() ? m_team->maxSoldiers : m_team->reinforceMax,
                        present = weAttack() ? (soldiers ? soldiers : m_team->currSoldiers) : m_team->reinfoceCount;
        m_armyNum->setString(most > 0 ? written::titled(lang("108557"), written::count(present) + "/" + written::count(most)) : "");
        m_TroopsBar->setScaleX(shareOf(double(present), double(most)));
        if (isOneOf(m_team->battleType, {Team::kOwnRally, Team::kEnemyRally})) {
            showAttackerHeads(*m_team, m_attClipper, false);
            showDefenderHeads(*m_team, m_defClipper, true);
        }
        m_shownGathering = isGathering();
        showButtons();
    }
    int places() const { return m_team->targetType == kBossTile ? 6 : baseRallySize(); }

    void updateTime() {
        const bool gathers = isGathering();
        const double end = gathers ? m_team->waitTime : m_team->marchTime, start = gathers ? m_team->createTime : m_team->waitTime;
        if (end - now() <= 0) {
            m_tick.stop();
            return closeSelf();
        }
        m_statusTxt->setString(lang(gathers ? "115130" : "115131", written::countdown((long long)(end - now()))));
        m_TimeBar->setScaleX(end > start ? float(std::clamp(1 - (end - now()) / (end - start), 0., 1.)) : 0);
        if (m_shownGathering != gathers) showRows();
    }

    // Others join it or leave, and its leader may call it off.
    void loadAgain() {
        const auto take = [this](const Dictionary& reply) {
            for (const TeamRef& team : warsIn(reply)) {
                if (team->marchId != m_team->marchId) continue;
                m_team = team;
                showRows();
                return updateTime();
            }
            closeSelf();
        };
        (new GetAllianceWarListCommand)->silently()->then(this, take)->sendAndRelease();
    }

    void updateArriveTime(const Dictionary& news) {
        for (auto& each : m_team->member)
            if (each->uuid == news.getString("uuid")) each->arrivalTime = data().changeTime(news.getDouble("et") / 1000);
        showRows();
    }

    void tapPlace(const TroopRowData& row) {
        if (row.kind == TroopRowData::kScience) return void(openAllianceScience());
        if (!isGathering()) return;
        if (isLeader()) return hintOfWar("115212");
        if (takesPart()) return hintOfWar("115213");
        if (m_team->targetType == kBossTile && int(m_team->member.size()) >= places()) return hintOfWar("137464", std::to_string(places()));
        if (room() <= 0) return hintOfWar("115194", "0");
        const Joining joining{m_team->teamId, attackerOf(*m_team).place, room(), m_team->targetType};
        const bool endsShield = m_team->targetType != kBossTile && player().protectEndTime > worldNow();
        if (endsShield) confirm(lang("101438"), holding(joining, joinRally));
        else joinRally(joining);
    }

    void sendHome(const std::string& uuid) {
        auto* request = new YuanYunReturnCommand(uuid);
        request->with("teamId", m_team->teamId)
            ->withHint()
            ->then(this,
                   [this, uuid] {
                       for (const auto& each : m_team->member)
                           if (each->uuid == uuid) m_team->currSoldiers -= each->num;
                       std::erase_if(m_team->member, [&](const auto& each) { return each->uuid == uuid; });
                       showRows();
                   })
            ->sendAndRelease();
    }

    void jieSanAlliacne() {
        const auto callOff = [team = m_team->teamId] {
            (new CancelAllianceTeamCommand(team))->withHint()->then([](const Dictionary&) { closeAllWindows(); })->sendAndRelease();
        };
        if (m_team->targetType == kBossTile) confirm(lang("137458"), callOff);
        else callOff();
    }
    void onAttackClick() { alliances().onAttackView(targetOf(*m_team).place, m_team->targetType); }
    void onSupportClick() {
        const WarSide target = targetOf(*m_team);
        if (target.building.empty()) openReinforceTip(target.place);
        else target.show();
    }
    void onGoHomeClick() {
        for (const auto& each : m_team->reinforce) {
            if (each->uid != me()) continue;
            auto* request = new WorldMarchCancelCommand(each->uuid);
            request->busy(m_goHomeBtn)
                ->then(this,
                       [this, uuid = each->uuid] {
                           for (const auto& guest : m_team->reinforce)
                               if (guest->uuid == uuid) m_team->reinfoceCount -= guest->num;
                           std::erase_if(m_team->reinforce, [&](const auto& guest) { return guest->uuid == uuid; });
                           showRows();
                       })
                ->sendAndRelease();
            return;
        }
    }

    BIND_ALL(m_infoList, m_bottomNode, m_statusTxt, m_jieSanBtn, m_attackBtn, m_supportBtn, m_goHomeBtn, m_armyNum, m_TroopsBar, m_TimeBar,
             m_attPos, m_defPos, m_attName, m_defName, m_attcityIcon, m_defcityIcon, m_atticon, m_deficon, m_attClipper, m_defClipper,
             jieSanAlliacne, onAttackClick, onSupportClick, onGoHomeClick);
    CCSafeObject<Team> m_team;
    CCSafeObject<Node> m_infoList, m_bottomNode, m_TroopsBar, m_TimeBar, m_attcityIcon, m_defcityIcon, m_atticon, m_deficon, m_attClipper,
        m_defClipper;
    CCSafeObject<CCLabelVQ> m_statusTxt, m_armyNum, m_attPos, m_defPos, m_attName, m_defName;
    CCSafeObject<ControlButton> m_jieSanBtn, m_attackBtn, m_supportBtn, m_goHomeBtn;
    bool m_shownGathering = false, m_hasBeenShown = false;
    TroopList m_list;
    Timer m_tick{this};
    Observers m_observers{this};
    AlliedMarches m_news{this, [this] { loadAgain(); }};
};

// --- how long it gathers

class AllianceMassTeamView : public PopupBaseView {
public:
    static AllianceMassTeamView* create(const worldGrid::Place& target) { return make<AllianceMassTeamView>(target); }
    using PopupBaseView::init;
    bool init(const worldGrid::Place& target) {
        if (!load("AllianceMassTeamView")) return false;
        m_target = target;
        closeOutside(m_viewBg);
        Node* boxes[] = {m_box1, m_box2, m_box3, m_box4};
        CCLabelVQ* texts[] = {m_txt1, m_txt2, m_txt3, m_txt4};
        for (int i = 0; i < int(std::size(boxes)); ++i) {
            texts[i]->setString(std::to_string(data().worldRally[i] / 60) + lang("115133"));
            TapArea::over(boxes[i], [this, i, box = boxes[i]] {
                m_wait = i;
                m_selectSpr->setPosition(markOn(box));
            });
        }
        m_selectSpr->setPosition(markOn(m_box1));
        return true;
    }

private:
    static Vec2 markOn(Node* box) { return box->getPosition() + Vec2(24, box->getContentSize().height / 2); }
    void onClickCancel() { closeSelf(); }
    void onClickConfirm() {
        const MarchSetUp setUp{.target = m_target, .haveOwner = kOwned, .method = kRallyMarch, .rallyWait = m_wait + 1};
        closeSelf();
        world().openMarchDeploy(setUp);
    }
    BIND_ALL(m_viewBg, m_txt1, m_txt2, m_txt3, m_txt4, m_box1, m_box2, m_box3, m_box4, m_selectSpr, onClickConfirm, onClickCancel);
    CCSafeObject<Node> m_viewBg, m_box1, m_box2, m_box3, m_box4, m_selectSpr;
    CCSafeObject<CCLabelVQ> m_txt1, m_txt2, m_txt3, m_txt4;
    worldGrid::Place m_target;
    int m_wait = 0;
};
}

PopupBaseView* openRallyDetail(AllianceTeamInfo* team) { return asPanel(AllianceWarDetailView::create(team)); }

PopupBaseView* openRallySetUp(const worldGrid::Place& target) {
    if (!world().mayMarchTo(target)) return nullptr;
    const char* why = !player().isInAlliance() ? "115218" : !buildings().getMaxLvBuildByType(buildingTypes::kWarRoom) ? "115127" : nullptr;
    if (why) {
        hintOfWar(why);
        return nullptr;
    }
    sounds().playEffects("world_atcbutton");
    return asDialog(AllianceMassTeamView::create(target));
}
