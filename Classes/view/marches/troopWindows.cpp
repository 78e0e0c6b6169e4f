// The panel of a march, and the windows that list troops: of a march, on a field, in the Capitol.
#include "Ext/utils/written.h"
#include "commands/marches/MarchCommands.h"
#include "controller/marches/marchActions.h"
#include "marches.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/allianceRights.h"
#include "records/core/effectIds.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "scene/world/MapTaps.h"
#include "scene/world/mapKit.h"
#include "troopCards.h"
#include "view/store/store.h"
#include "view/world/NewBaseTileInfo.h"

double gatheredBy(const MarchInfo& march) {
    const bool changed = march.speedChangeTime != 0;
    return std::max(
        0.,
        (changed ? march.collected : 0) + march.gatherSpeed * (worldNow() - (changed ? march.speedChangeTime : march.gatherStart)) / 1000);
}

namespace {
class TroopArmyCell : public LayoutCell<TroopArmyCell> {
public:
    bool init() override { return load("TroopArmyCell"); }
    void setData(const TroopCard& card) {
        m_nameTxt->setString(card.name);
        m_numTxt->setString(card.count);
        icon(m_iconNode, card.picture, 88);
        m_levelNode->removeAllChildren();
        m_airSolder->setVisible(!card.armyId.empty() && CCCommonUtils::isAirSolder(card.armyId));
        if (!card.armyId.empty()) m_levelNode->addChild(CCCommonUtils::getRomanSprite(toInt(card.armyId) % 10 + 1));
    }

private:
    BIND_ALL(m_nameTxt, m_numTxt, m_iconNode, m_levelNode, m_airSolder);
    CCSafeObject<CCLabelVQ> m_nameTxt, m_numTxt;
    CCSafeObject<Node> m_iconNode, m_levelNode, m_airSolder;
};

class TroopPairRow : public TableViewCell {
public:
    static TroopPairRow* create() { return createNode<TroopPairRow>(); }
    void setData(const std::vector<TroopCard>& cards) {
        removeAllChildren();
        for (size_t i = 0; i < cards.size(); ++i) placeOn(this, TroopArmyCell::create(), {4 + 264.f * i, 0})->setData(cards[i]);
    }
};

class TroopMemberRow : public TableViewCell {
public:
    static TroopMemberRow* create() { return createNode<TroopMemberRow>(); }
    void setData(const std::string& name, long long total, const std::function<void()>& kick) {
        removeAllChildren();
        addPlate(this, "ui_dengji_frame.png", {6, 6, 520, 46});
        addText(this, "m_memberName", {20, 29}, {.color = palette::amber, .max = 230})->setString(name);
        addText(this, "m_memberTotal", {kick ? 466.f : 512.f, 29}, {.anchor = 1, .max = 200})
            ->setString(written::titled(lang("108638"), written::count(total)));
        if (!kick) return;
        Sprite* cross = placeOn(this, CCLoadSprite::createSprite("panel_close_btn.png"), {498, 29});
        cross->setName("kick");
        cross->setScale(0.75f);
        TapArea::over(cross, {-12, -12, 82, 82}, kick);
    }
};

long long totalOf(const std::vector<MarchSoldierDetail>& soldiers) {
    long long total = 0;
    for (const MarchSoldierDetail& soldier : soldiers) total += soldier.count;
    return total;
}

void addMember(MixedList& list, const MarchDetailInfo& detail, int group, std::function<void()> kick = nullptr) {
    const std::vector<MarchSoldierDetail>& soldiers = detail.soldierGroups.at(group);
    if (soldiers.empty()) return;
    const MarchSoldierDetail& first = soldiers.front();
    const std::string name = first.memberName.empty() ? detail.name : first.memberName;
    list.add<TroopMemberRow>(
        58, first.monsterId.empty() ? name : name + " " + CCCommonUtils::getNameById(first.monsterId), totalOf(soldiers), kick);
    addTroopCards(list, troopCardsOf(detail, group));
}

MarchDetailInfo marchDetailOf(const Dictionary& params) {
    MarchDetailInfo detail;
    detail.setInfo(params);
    return detail;
}

class TroopInformationView : public PopupBaseView {
public:
    static TroopInformationView* create(const std::string& uuid, bool asMonster) { return make<TroopInformationView>(uuid, asMonster); }
    using PopupBaseView::init;
    bool init(const std::string& uuid, bool asMonster) {
        if (!load("TileInfo", {common(109)})) return false;
        closeOutside(m_tileBg);
        m_list.make(m_listNode, {532, 104}, nullptr, {.empty = "140174", .plate = m_tileBg});
        auto* request = new WorldMarchDetailUpdateCommand(uuid);
        if (const MarchInfo* march = world().getMarchInfo(uuid); march && march->method == kKnightMarch) request->with("msFlag", 1);
        request->fills(m_list)->orElse(this, [this] { m_list.show(); });
        request->then(this, [this, asMonster](const Dictionary& params) { show(marchDetailOf(params), asMonster); })->sendAndRelease();
        return true;
    }

private:
    BIND_ALL(m_tileBg, m_listNode, onCloseClick);
    void onCloseClick() { closeSelf(); }
    void show(const MarchDetailInfo& detail, bool asMonster) {
        long long total = 0;
        for (auto& [group, soldiers] : detail.soldierGroups) {
            total += totalOf(soldiers);
            if (!asMonster) addMember(m_list, detail, group);
        }
        auto property = [&](const char* key) { return CCCommonUtils::getPropById(detail.uid, key); };
        if (asMonster) addTroopCards(m_list, {{lang(property("monstername")), written::count(total), property("icon_body") + ".png"}});
        m_list.show();
    }

    CCSafeObject<Node> m_tileBg, m_listNode;
    MixedList m_list;
};

class TroopBuildingDetailView : public PopupBaseView {
public:
    static TroopBuildingDetailView* create(const std::string& uuid, int index) { return make<TroopBuildingDetailView>(uuid, index); }
    using PopupBaseView::init;
    bool init(const std::string& uuid, int index) {
        if (!load("TroopBuildingDetailView")) return false;
        closeOutside(m_touchLayer, 30);
        m_list.make(m_scrollNode, {532, 104}, nullptr, {.empty = "140174", .plate = m_touchLayer});
        m_uuid = uuid;
        m_index = index;
        return true;
    }
    void onShown() override {
        if (m_uuid.empty() && m_index == -1) return m_list.show();
        CommandBase* request = m_index == -1 ? static_cast<CommandBase*>(new WorldMarchDetailUpdateCommand(m_uuid))
                                             : new WorldGetOccupiedTroopsCommand(m_index);
        request->fills(m_list)->orElse(this, [this] { m_list.show(); });
        request->then(this, [this](const Dictionary& params) { showMembers(marchDetailOf(params)); })->sendAndRelease();
    }

private:
    BIND_ALL(m_touchLayer, m_scrollNode, onCloseClick);
    void onCloseClick() { closeSelf(); }
    void showMembers(const MarchDetailInfo& detail) {
        const bool canKick = player().uid == detail.ownerUid || (player().isInAlliance() && player().allianceInfo->rank >= kLeaderRank);
        for (auto& [group, soldiers] : detail.soldierGroups) {
            const MarchDetailUserInfo* member = detail.getMarchDetailUserInfo(group);
            if (!member || soldiers.empty()) continue;
            const std::string& name = soldiers.front().memberName;
            auto kick = [this, uuid = member->uuid, name] { askKick(uuid, name); };
            addMember(m_list, detail, group, canKick && name != player().name ? std::function<void()>(kick) : nullptr);
        }
        m_list.show();
    }
    // Only the first kick asks.
    void askKick(const std::string& uuid, const std::string& name) {
        if (!s_confirmKick) return kick(uuid);
        askText(lang("106208", name), [this, uuid] {
            s_confirmKick = false;
            kick(uuid);
        });
    }
    void kick(const std::string& uuid) {
        (new WorldMarchKickCommand(uuid))->then(this, [this] { onShown(); })->sendAndRelease();
    }

    static inline bool s_confirmKick = true;
    CCSafeObject<Node> m_touchLayer, m_scrollNode;
    MixedList m_list;
    std::string m_uuid;
    int m_index = -1;
};

class ResourceTileInfoPopUpView : public PopupBaseView {
public:
    static ResourceTileInfoPopUpView* create(const WorldCityInfo& field, const std::string& uuid, int total, float rawSpeed) {
        return make<ResourceTileInfoPopUpView>(field, uuid, total, rawSpeed);
    }
    using PopupBaseView::init;
    bool init(const WorldCityInfo& field, const std::string& uuid, int total, float rawSpeed) {
        if (!load("TipsView")) return false;
        closeOutside(m_buildBG);
        const int type = field.resource.type;
        m_uuid = uuid;
        m_total = total;
        m_rawSpeed = rawSpeed;
        m_isGold = type == Reward::kGold;
        icon(m_icon, CCCommonUtils::getResourceIconByType(type), 44);
        m_nameAndLevelText->setString(fmt::format("{} {}  {}",
                                                  written::level(field.resource.level),
                                                  CCCommonUtils::getResourceProductByType(type),
                                                  written::place(int(field.point.x), int(field.point.y))));
        m_capLabel->setString(lang("108870"));
        m_introText->setString(lang(m_isGold ? "108631" : "108629"));
        m_toolUseBtn->setVisible(!m_isGold);
        m_list.make(m_listContainer, {532, 104}, nullptr, {.empty = "140174"});
        auto* request = new WorldMarchDetailUpdateCommand(uuid);
        request->fills(m_list)->then(this, [this](const Dictionary& params) {
            const MarchDetailInfo detail = marchDetailOf(params);
            for (auto& [group, soldiers] : detail.soldierGroups) addTroopCards(m_list, troopCardsOf(detail, group));
        });
        request->atEnd(this, [this] { m_list.show(); })->sendAndRelease();
        showAmounts();
        scheduleUpdate();
        return true;
    }

private:
    BIND_ALL(m_buildBG, m_icon, m_listContainer, m_toolUseBtn, m_nameAndLevelText, m_capLabel, m_capText, m_speedText, m_speedAddText,
             m_speedTimeText, m_alreadyGetText, m_introText, onToolUseBtnClick, onCloseClick);
    static constexpr int kGatheringBoost = 8;
    void onCloseClick() { closeSelf(); }
    void onToolUseBtnClick() {
        closeSelf();
        openItemStatus(kGatheringBoost);
    }

    // What the field gives an hour, and what bonuses add. Gold comes so slowly that its bonus has decimals.
    void showSpeed(double speed) {
        const double whole = speed * 3600;
        const double base = m_rawSpeed > 0 ? m_rawSpeed * 3600
                            : m_isGold     ? whole
                                           : whole / (1 + CCCommonUtils::getEffectValueByNum(effectIds::kGathering) / 100);
        const double bonus = m_isGold ? std::round(whole * 100 - base * 100) / 100 : std::round(whole - std::round(base));
        const std::string size = m_isGold ? fmt::format("{:.2f}", std::abs(bonus)) : written::count(std::llround(std::abs(bonus)));
        m_speedText->setString(lang("108869", written::count(std::llround(base))));
        m_speedAddText->setString(bonus == 0 ? "" : (bonus > 0 ? "+ " : "- ") + size + written::perHourUnit());
        m_speedAddText->setColor(bonus > 0 ? palette::green : palette::red);
    }

    void update(float) override {
        const MarchInfo* march = world().getMarchInfo(m_uuid);
        if (march && march->state == kMarchStaying) return showAmounts();
        unscheduleUpdate();
        // Full, recalled or beaten: nobody gathers any more.
        closeSelf();
    }

    void showAmounts() {
        const MarchInfo* march = world().getMarchInfo(m_uuid);
        const long long gathered = march ? std::min<long long>(gatheredBy(*march), march->load) : 0;
        const int boostLeft = CCCommonUtils::hasSpeedEffect(kGatheringBoost) ? CCCommonUtils::getSpeedEffectTime(kGatheringBoost) : 0;
        if (march) showSpeed(march->gatherSpeed);
        m_capText->setString(written::count(std::max(0LL, m_total - gathered)));
        m_alreadyGetText->setString(lang("108868", written::count(gathered)));
        m_speedTimeText->setString(m_isGold ? lang("135011") : written::joined(lang("102361"), written::countdown(boostLeft)));
    }

    CCSafeObject<Node> m_buildBG, m_icon, m_listContainer, m_toolUseBtn;
    CCSafeObject<CCLabelVQ> m_nameAndLevelText, m_capLabel, m_capText, m_speedText, m_speedAddText, m_speedTimeText, m_alreadyGetText,
        m_introText;
    MixedList m_list;
    std::string m_uuid;
    int m_total = 0;
    float m_rawSpeed = 0;
    bool m_isGold = false;
};

class TroopInfoPanel : public NewBaseTileInfo {
public:
    bool init(const std::string& uuid) {
        m_uuid = uuid;
        if (!march() || !NewBaseTileInfo::init()) return false;
        playSound("world_march");
        m_addNode->setVisible(false);
        refreshView();
        timeCount();
        m_tick.every(0.2f, [this] { timeCount(); });
        TapArea::over(m_infoBG, [this] { goToTarget(); })->setSwallowsTouches(true);
        return true;
    }
    using NewBaseTileInfo::init;
    void closeThis() override {
        if (WorldMapView* view = WorldMapView::instance(); view && !isFading()) view->taps().stopFollowing();
        NewBaseTileInfo::closeThis();
    }

private:
    // Null: it has arrived. Who waits for a rally has the rally's times.
    const MarchInfo* march() const {
        const MarchInfo* march = world().getMarchInfo(m_uuid);
        const bool waitsForRally = march && march->method == kJoinRallyMarch && march->state == kMarchStaying;
        return march && !waitsForRally && march->lastEndTime() > worldNow() ? march : nullptr;
    }
    bool isAllianceEvent() const { return isOneOf(march()->method, {kAllianceEventMarch, kAllianceEventReply}); }
    bool isMine() const {
        auto isOwnMember = [this](auto& entry) { return entry.second.team == m_uuid && entry.second.isOwn(); };
        return !isAllianceEvent() &&
               (march()->isOwn() || (march()->method == kRallyMarch && std::ranges::any_of(world().marches, isOwnMember)));
    }
    bool showsTarget() const { return march()->isOwn() || (isAllianceEvent() && march()->owner == kAlliedMarch); }
    std::string screenName() const {
        const MarchInfo& m = *march();
        return m.method == kGiftMarch          ? "PMarchCmdr"
               : m.method == kScoutMarch       ? "PScoutMarch"
               : m.targetType == kResourceTile ? "PGatherMarch"
                                               : "PMarch";
    }

    void refreshView() override {
        const MarchInfo& m = *march();
        m_shownState = m.state;
        setTitle(m.method == kZombieMarch || m.method == kKnightMarch ? lang("77001000") : nameWithTag(m.ownerName, m.allianceTag));
        m_gotoLb->setVisible(showsTarget());
        m_gotoLb->setString(lang("108740", int(m.getEndPoint().x), int(m.getEndPoint().y)));
        m_pointLineSp9->setVisible(showsTarget() && m.state == kMarchGoing);

        const bool isSiege = m.method == kKnightMarch && isOwnAlliance(m.targetAlliance);
        auto troops = [uuid = m_uuid, isSiege] {
            reportMapScreen("PMarch_Troops");
            openMarchTroops(uuid, isSiege);
        };
        if (isSiege) return setButtons({{1, {9, "108557", "troops"}, troops}});
        if (!isMine()) return setButtons({});
        reportMapScreen(screenName());
        const TileButton speedUp{m.method == kGiftMarch ? 1 : 3, {15, "108558", "speedup"}, [this] {
                                     report("Speedup");
                                     openMarchSpeedUp(m_uuid);
                                 }};
        const TileButton look{2, {5, "108557", "troops"}, troops};
        auto recall = [&](int position) {
            return TileButton{position, {16, m.method == kRallyMarch ? "115191" : "108556", "recall"}, [this] { onRecall(); }};
        };
        if (m.method == kMissileMarch && m.steps.cross) setButtons({});
        else if (m.method == kGiftMarch || m.method == kMissileMarch) setButtons({speedUp});
        else if (m.state == kMarchReturning || m.method == kJoinRallyMarch) setButtons({speedUp, look});
        else if (isOneOf(m.method, {kScoutMarch, kTradeMarch})) setButtons({speedUp, recall(2)});
        else setButtons({speedUp, look, recall(1)});
    }

    void report(const char* action) const {
        if (!march()) return;
        reportMapScreen((screenName() == "PMarch" && march()->targetType == kCampTile ? "Ptroop" : screenName()) + "_" + action);
    }

    void onRecall() {
        if (!march()) return;
        report("Recall");
        if (march()->state == kMarchStaying) return void(afterMarchCancel(m_uuid));
        Dictionary* params = Dictionary::create();
        params->setObject(String::create(m_uuid), "marchId");
        openUseTool(march()->method == kRallyMarch ? "march.cancel.rally" : "march.cancel", params);
    }

    void timeCount() {
        const MarchInfo* m = march();
        if (!m) return closeThis();
        if (m->state != m_shownState) refreshView();
        const char* going = m->method == kTradeMarch ? "102280" : m->method == kScoutMarch ? "108539" : "108562";
        const std::string state = m->state == kMarchStaying ? "" : lang(m->state == kMarchGoing ? going : "108572");
        m_tilePoint->setString(state + "  " + written::countdown((long long)(m->lastEndTime() - worldNow()) / 1000));
        m_tilePoint->setMaxScaleXByWidth(270);
    }

    void goToTarget() {
        const std::optional<Vec2> target =
            march() && march()->state == kMarchGoing && showsTarget() ? std::optional(march()->getEndPoint()) : std::nullopt;
        closeThis();
        if (target) WorldMap::shown()->gotoTilePoint(*target);
    }

    std::string m_uuid;
    MarchState m_shownState = kMarchGoing;
    Timer m_tick{this};
};
}

void addTroopCards(MixedList& list, const std::vector<TroopCard>& cards) {
    for (size_t i = 0; i < cards.size(); i += 2)
        list.add<TroopPairRow>(104, std::vector(cards.begin() + i, cards.begin() + std::min(i + 2, cards.size())));
}

std::vector<TroopCard> troopCardsOf(const MarchDetailInfo& detail, int group) {
    std::vector<TroopCard> cards;
    const MarchDetailUserInfo* member = detail.getMarchDetailUserInfo(group);
    const bool leads = group == MarchDetailInfo::kLeaderGroup && (!member || toInt(member->heroId) == 0);
    if (const std::string hero = leads ? detail.heroId : member ? member->heroId : ""; toInt(hero) > 0)
        cards.push_back({CCCommonUtils::getNameById(hero),
                         written::level(leads ? detail.heroLevel : member->heroLevel),
                         heroConfig(hero).exists() ? heroConfig(hero).pic + "_herohead.png" : "dafaultHeroIcon.png"});
    if (const auto found = detail.soldierGroups.find(group); found != detail.soldierGroups.end())
        for (const MarchSoldierDetail& soldier : found->second)
            cards.push_back({CCCommonUtils::getNameById(soldier.armyId),
                             written::count(soldier.count),
                             CCCommonUtils::getHeadIconByXml(soldier.armyId),
                             soldier.armyId});
    return cards;
}

NewBaseTileInfo* createTroopInfoPanel(const std::string& uuid) { return createNode<TroopInfoPanel>(uuid); }
const MarchInfo* ownMarchTo(WorldCityType target) {
    for (auto& [uuid, march] : world().marches)
        if (march.isOwn() && march.targetType == target) return &march;
    return nullptr;
}

PopupBaseView* openMarchTroops(const std::string& uuid, bool asMonster) { return asDialog(TroopInformationView::create(uuid, asMonster)); }
PopupBaseView* openOccupiedTroops(const std::string& uuid, int index) { return asDialog(TroopBuildingDetailView::create(uuid, index)); }
PopupBaseView* openFieldDetails(const WorldCityInfo& field, const std::string& uuid, int total, float rawSpeed) {
    return asDialog(ResourceTileInfoPopUpView::create(field, uuid, total, rawSpeed));
}
