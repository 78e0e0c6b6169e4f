// The set-up of a march, that of a bounty march, and the editor of formations.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "FormationTabs.h"
#include "QJHeroInfoCell.h"
#include "SoldierChoiceView.h"
#include "commands/city/CityCommands.h"
#include "commands/marches/MarchCommands.h"
#include "commands/troops/TroopsCommands.h"
#include "controller/battle/BattleManager.h"
#include "controller/battle/GmController.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/items/ToolController.h"
#include "controller/marches/marchActions.h"
#include "controller/platform/SoundController.h"
#include "controller/quests/QuestController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/alliance/AllianceTeamInfo.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/heroes/notices.h"
#include "records/lord/SkillCDInfo.h"
#include "records/marches/notices.h"
#include "troops.h"
#include "unitParts.h"
#include "view/alliancewar/alliancewar.h"
#include "view/store/store.h"

namespace {

// In seconds, at the pace of the slowest who is chosen.
int marchSeconds(int target, WorldCityType targetType, MarchMethodType method) {
    const float usual = std::exchange(world().troopSpeed, marchTroops().slowestSpeed());
    const double time = world().getMarchTime(world().getSelfCityIndex(), target, targetType, method);
    world().troopSpeed = usual;
    return int(time / 1000);
}

// Null, and a word to the player, when nobody is chosen.
Dictionary* soldiersToSend() {
    if (marchTroops().chosenTotal() > 0) return marchTroops().saveBattle();
    YesNoDialog::showYesDialog(lang("105112"));
    return nullptr;
}

class BattleView : public SoldierChoiceView, public GuidedTroopsWindow {
public:
    static BattleView* create(const MarchSetUp& setUp, int cityZone = 0) { return make<BattleView>(setUp, cityZone); }
    using PopupBaseView::init;
    bool init(const MarchSetUp& setUp, int cityZone) {
        if (!load("March02", {common(14), common(17), common(105)})) return false;
        m_setUp = setUp;
        m_cityZone = cityZone;
        m_tile = world().tileOrLand(setUp.target);
        if (!world().getWorldCityInfo(setUp.target)) m_tile.type = WorldCityType(setUp.targetType);
        if (cityZone || !tools().isHaveToolByID(marchTroops().getSelectArmyMaxItem())) marchTroops().setSelectArmyMaxItem(0);

        const bool takesHero = isOneOf(setUp.method, {-1, int(kRallyMarch), int(kJoinRallyMarch), int(kReinforceMarch)});
        m_showsHeroes = takesHero && m_heroes.make(m_heroNode, QJHeroInfoCell::kWithState, [this](const std::string& id) { tapHero(id); });
        m_observers.on(notice::heroesChanged, [this] { partFromLostHero(); });
        makeList(false, m_showsHeroes);
        makeFormations();
        m_timeText->setString(lang(titleKey()));
        m_addNode->setVisible(cityZone == 0);
        TapArea::over(m_addNode, live([] { openItemStatus(kMarchSizeItems); }));
        gameMaster().setDemoBattle(m_gmDemoBattle, true, gameMaster().getDemoBattle());
        TapArea::over(m_gmDemoBattle, live([this] { gameMaster().setDemoBattle(m_gmDemoBattle, true, !gameMaster().getDemoBattle()); }));
        showTarget();
        if (m_showsHeroes && hasVehicleSkill()) setHero(kVehicleHero, true);
        return true;
    }

    // Also after the window of items: a march that was filled up stays full, and one that the player has chosen stays his.
    void onShown() override {
        setTitleName(lang(titleKey()));
        m_heroes.show(m_heroId);
        partFromLostHero();
        if (m_isFilled) selectAll();
        showBonuses();
        followMaximum();
    }
    void onNewLogin() override {
        makeFormations();
        if (!setHero(m_heroId, true)) setHero("", true);
        onShown();
    }
    int choose(const std::string& armyId, int count) override {
        m_isFilled = false;
        m_tabs.mark(0);
        return SoldierChoiceView::choose(armyId, count);
    }

    Node* getGuideNode(const std::string& name) override {
        return name == "attack" ? m_marchBtn.get() : name == "quick" ? m_quickBtn.get() : nullptr;
    }

private:
    void bindLayout(const Layout& layout) override {
        SoldierChoiceView::bindLayout(layout);
        BIND_MEMBERS(m_armyNode1, m_armyNode2, m_gmDemoBattle, m_addNode, m_iconContainer, m_msg2Label, m_helpBtn, m_stamineNode,
                     m_hintText, m_heroNode, m_teamText, m_formationNode, m_quickBtn, m_marchBtn, m_timeText, m_timeLabel,
                     onAddStamineClick, onClickQuickBtn, onClickMarchBtn);
    }

    static constexpr int kMarchSizeItems = 14, kVehicles = 2;
    static constexpr const char* kVehicleHero = "240040";

    bool isRally() const { return m_setUp.method == kRallyMarch || m_setUp.method == kJoinRallyMarch; }
    bool hasLimitedRoom() const { return m_setUp.method == kJoinRallyMarch || m_setUp.method == kReinforceMarch; }
    bool gathers() const { return m_tile.type == kResourceTile; }
    bool isBoss() const { return m_setUp.targetType == kBossTile || m_tile.type == kBossTile; }
    bool costsStamina() const { return isBoss() || isOneOf(m_tile.type, {kRuinTile, kMonsterEdgeTile, kMonsterTile}); }
    bool hasVehicleSkill() const { return m_tile.type == kCityTile && lordSkillState("690008") == 2; }
    bool onlyVehicles() const { return m_heroId == kVehicleHero && hasVehicleSkill(); }
    const char* titleKey() const { return isRally() ? "108582" : m_setUp.method == kReinforceMarch ? "115176" : "105150"; }
    int weightOfResource() const { return std::max(1, CCCommonUtils::getResourceLoadByType(m_tile.resource.type)); }

    int maximum() const override {
        const int most = SoldierChoiceView::maximum();
        return hasLimitedRoom() ? std::clamp(m_setUp.troopLimit, 0, most) : most;
    }
    bool admits(const std::string& id) const override { return !onlyVehicles() || armies().getArmyInfo(id)->arm1 == kVehicles; }
    void orderTypes() override {
        if (gathers()) std::ranges::stable_partition(m_ids, [](const std::string& id) { return id == "108007"; });  // gathers first
        std::ranges::stable_partition(m_ids, [this](const std::string& id) { return admits(id); });
        m_hintText->setString(m_ids.empty() ? lang("102151") : "");
    }

    // --- showing

    void makeFormations() {
        m_tabs.make(m_formationNode, 0, [this](int index) { clickFormation(index); });
        m_teamText->setString(marchTroops().getFormatDataSize() == 0 ? lang("111601") : "");
    }

    void showTarget() {
        const int stamina = isBoss() ? data().worldConfig.bossEnergyCost : data().worldConfig.monsterEnergyCost;
        icon(m_iconContainer,
             costsStamina() ? "skill2_650405.png"
             : gathers()    ? CCCommonUtils::getResourceIconByType(m_tile.resource.type)
                            : "data_icon_4.png",
             36);
        if (costsStamina()) m_msg2Label->setString(written::joined(lang("3100112"), written::count(stamina)));
        m_helpBtn->setVisible(!costsStamina());
        m_stamineNode->setVisible(costsStamina());
    }

    void showBonuses() {
        std::vector<const char*> pictures;
        if (CCCommonUtils::getEffectValueByNum(effectIds::kMarchSizePercent) > 0) pictures.push_back("army_max.png");
        if (marchTroops().getSelectArmyMaxItem() > 0) pictures.push_back("recruitment.png");
        Node* const places[] = {m_armyNode1, m_armyNode2};
        for (size_t i = 0; i < std::size(places); ++i)
            if (i < pictures.size()) icon(places[i], pictures[i], 44);
            else places[i]->removeAllChildren();
        if (Node* label = findByName("m_msg3Label")) label->setColor(pictures.empty() ? palette::bone : palette::green);
    }

    void showTime() {
        const int seconds = m_cityZone ? 0 : marchSeconds(m_setUp.target.index, m_tile.type, MarchMethodType(std::max(0, m_setUp.method)));
        m_timeLabel->setString(m_cityZone ? "" : written::countdown(int(float(seconds) * (1 + m_setUp.timeFactor))));
        centreBlock({m_timeText, m_timeLabel});
    }

    void selectionChanged() override {
        showTime();
        if (costsStamina()) return;
        const long long load = (long long)marchTroops().totalLoad() / (gathers() ? weightOfResource() : 1);
        m_msg2Label->setString(written::count(load));
        const bool warns = gathers() && load == 0;
        if (m_warnsOfLoad == warns) return;
        m_warnsOfLoad = warns;
        m_msg2Label->stopAllActions();
        m_msg2Label->setOpacity(255);
        m_msg2Label->setColor(warns ? palette::red : palette::bone);
        if (warns)
            m_msg2Label->runAction(
                RepeatForever::create(Sequence::create(FadeTo::create(0.6f, 127), FadeTo::create(0.6f, 255), DelayTime::create(2))));
    }

    // --- choosing

    // No more than carry all of it, unless it must be fought for, or another march is after it too.
    std::optional<double> wantedLoad() const {
        constexpr int kSpare = 3;
        if (!gathers() || !m_tile.ownerName.empty() || world().ownMarchesTo(m_setUp.target.index)) return {};
        const QuestInfo* quest = quests().recommended();
        const bool followsQuest = quest && quest->id == "2104201" && quest->state == QuestInfo::kOpen;
        return double(followsQuest ? quest->para2 : m_tile.resource.amount + kSpare) * weightOfResource();
    }

    void selectAll() {
        TroopsController& troops = marchTroops();
        troops.setSelection({});
        troops.setLoadRules(m_heroId, gathers());
        std::vector<FillRow> rows;
        for (const std::string& id : m_ids) rows.push_back({id, mostOfType(id), troops.loadOfOne(id)});
        for (int most = 0; most < maximum();) {  // hired soldiers make room for others
            most = maximum();
            troops.setSelection(fillMarch(rows, most, wantedLoad()));
        }
        m_isFilled = true;
        tellGuide("ED_quick");
    }

    void onClickQuickBtn() {
        tellGuide("CZ_quick");
        if (m_ids.empty()) return;
        if (marchTroops().chosenTotal() == 0) selectAll();
        else {
            setHero("", true);
            marchTroops().setSelection({});
            m_isFilled = false;
        }
        refreshRows();
    }

    // False: he can't go.
    bool setHero(const std::string& id, bool silently) {
        const HeroInfo* hero = m_showsHeroes ? ownHero(id) : nullptr;
        if (hero && hero->getHeroState() != HERO_FREE) {
            if (!silently) tell(hero->getHeroState() == HERO_MARCH ? "200605" : "200606");
            return false;
        }
        m_heroId = hero ? id : "";
        m_tabs.mark(0);
        m_heroes.show(m_heroId);
        m_ids = marchTroops().refreshData();
        orderTypes();
        marchTroops().setLoadRules(m_heroId, gathers());
        return true;
    }

    // He was taken, has left, or marches with others. The one whom this march takes along is still its own.
    void partFromLostHero() {
        const HeroInfo* hero = ownHero(m_heroId);
        if (m_isAsking || m_heroId.empty() || (hero && hero->getHeroState() == HERO_FREE)) return;
        setHero("", true);
        followMaximum();
    }

    void tapHero(const std::string& id) {
        if (!setHero(id == m_heroId ? "" : id, false)) return;
        selectAll();
        refreshRows();
    }

    void clickFormation(int index) {
        const QJFormationInfo* formation = marchTroops().getFormatDataByIndex(index);
        if (!formation) {
            m_tabs.mark(0);
            return tell("103685");
        }
        if (!setHero(formation->heroId, true)) setHero("", true);
        if (!applyFormation(*formation)) tell("111610");
        m_isFilled = false;
        m_tabs.mark(index);
        refreshRows();
    }

    void onAddStamineClick() { openResourceItems(kStaminaResource); }

    // --- sending

    bool takesDefender() const {
        const FunBuildInfo* wall = buildings().getFunbuildById(buildingIds::kWall);
        return marchTroops().isHaveDefHeroInBattle() || (wall && !m_heroId.empty() && wall->heroId == toInt(m_heroId));
    }

    void onClickMarchBtn() {
        if (m_isAsking) return;
        if (!takesDefender() || !marchTroops().asksAboutDefenders) return checkTarget();
        m_asksAgain = true;
        const auto sendThem = [this] {
            marchTroops().asksAboutDefenders = m_asksAgain;  // who says no is asked the next time
            checkTarget();
        };
        const auto tick = [this] { m_asksAgain ^= true; };
        YesNoDialog::open({.text = lang("102193"), .yes = CallFunc::create(live(sendThem)), .ticked = CallFunc::create(live(tick))});
    }

    void ask(CommandBase* request) {
        m_isAsking = true;
        const auto refused = [this] {
            m_isAsking = false;
            partFromLostHero();
        };
        request->busy(m_marchBtn)->orElse(this, refused)->sendAndRelease();
    }

    void checkTarget() {
        const WorldCityInfo* known = world().getWorldCityInfo(m_setUp.target);
        const bool isAttack = isOneOf(m_setUp.method, {-1, int(kAttackMarch), int(kRallyMarch)});
        const bool choseCity = m_tile.type == kCityTile && !m_tile.ownerName.empty();
        if (isAttack && choseCity && known && known->type == kCityTile && known->ownerName != m_tile.ownerName) {  // it has moved away
            toast("103730");
            return closeAllWindows();
        }
        // The map no longer shows what was chosen, or never did: the server knows whether it is there.
        const bool mayBeGone = isAttack && (known ? known->type : kEmptyTile) != m_tile.type;
        const bool mayHaveChanged = known && isOneOf(m_tile.type, {kEmptyTile, kCampTile, kResourceTile});
        if ((!mayBeGone && !mayHaveChanged) || m_cityZone || marchTroops().chosenTotal() == 0) return march();
        auto* check = new WorldMarchCheck(m_setUp.target.index, m_tile.type, mayBeGone ? -1 : world().wantToFight);
        check->withHint()->then(this, [this](const Dictionary& reply) { checkCanMarch(reply); })->orElse(this, [check] {
            // The server says that the march is off.
            if (check->getRecieve()) closeAllWindows();
        });
        ask(check);
    }

    void checkCanMarch(const Dictionary& reply) {
        m_isAsking = false;
        const auto goOn = live([this] { march(); });
        if (reply.getBool("needBreakShield")) confirm(lang("101438"), goOn);
        else if (gathers() && m_tile.ownerName.empty() && world().ownMarchesTo(m_setUp.target.index, true))
            YesNoDialog::marchAlertShow(lang("108897"), CallFunc::create(goOn), CallFunc::create(live([this] { closeSelf(); })));
        else march();
    }

    void march() {
        if (worldLesson().fieldMonster) tellGuide("ED_attack");
        if (hasLimitedRoom() && marchTroops().chosenTotal() > m_setUp.troopLimit)
            return void(YesNoDialog::showYesDialog(lang(m_setUp.method == kJoinRallyMarch ? "115194" : "115166", m_setUp.troopLimit)));
        Dictionary* soldiers = soldiersToSend();
        if (!soldiers) return;
        sounds().playEffects("world_march");
        if (gameMaster().getDemoBattle()) sendDemoBattle(soldiers);
        else if (m_cityZone) attackCityZone(soldiers);
        else sendMarch(soldiers);
    }

    void sendDemoBattle(Dictionary* soldiers) {
        marchTroops().cancelSavedBattle();
        CommandBase* request = new Request("world.demo.battle");
        request->with("point", m_setUp.target.index)->with("type", std::max(0, m_setUp.method))->with("heroId", toInt(m_heroId));
        request->then([](const Dictionary& reply) { battles().parseBattleReport(&reply); });
        ask(request->with("soldiers", soldiers)->then(this, [] { closeAllWindows(); }));
    }

    void attackCityZone(Dictionary* soldiers) {
        // No march of the map comes of it.
        marchTroops().cancelSavedBattle();
        if (buildings().isCityZoneUnlocking(m_cityZone))
            (new UnlockCityZoneCommand(m_cityZone, soldiers, toInt(m_heroId)))->sendAndRelease();
        closeAllWindows();
    }

    void sendMarch(Dictionary* soldiers) {
        const int item = marchTroops().getSelectArmyMaxItem();
        if (item > 0 && !settings().getBoolForKey("ArmyMaxItem")) {
            settings().setBoolForKey("ArmyMaxItem", true);
            toast("171020");
        }
        MarchSetUp march = m_setUp;
        march.soldiers = soldiers;
        march.heroId = toInt(m_heroId);
        march.itemId = item;
        const int method = march.method;
        // The map sends it, and tells what comes of it.
        if (method == -1 || (method != kRallyMarch && world().isInWorldScene())) {
            m_isAsking = true;
            const bool isSent = afterMarchDeploy(march);
            m_isAsking = false;
            if (!isSent || worldLesson().fieldMonster) marchTroops().cancelSavedBattle();
            if (isSent) closeAllWindows();
            return;
        }
        auto* request = new WorldMarchCommand({
            .target = march.target,
            .method = MarchMethodType(method),
            .soldiers = soldiers,
            .generals = Array::create(),
            .waitIndex = march.rallyWait,
            .team = march.team,
            .heroId = march.heroId,
            .itemId = item,
            .stamina = isBoss() ? data().worldConfig.bossEnergyCost : 0,
        });
        ask(request->sentFrom(this)->then(this, [method](const Dictionary& reply) {
            closeAllWindows();
            if (const Dictionary* rally = reply.getDictionary("allianceBattleTeam")) {
                auto* team = autoreleased(new AllianceTeamInfo());
                team->parseInfo(*rally);
                openRallyDetail(team);
            } else if (method != kRallyMarch) goToWorld();
        }));
    }

    MarchSetUp m_setUp;
    WorldCityInfo m_tile;
    int m_cityZone = 0;
    bool m_showsHeroes = false, m_warnsOfLoad = false, m_isAsking = false, m_asksAgain = true;
    bool m_isFilled = true;  // by the window, not by hand or a formation
    CCSafeObject<Node> m_armyNode1, m_armyNode2, m_gmDemoBattle, m_addNode, m_iconContainer, m_helpBtn, m_stamineNode, m_heroNode,
        m_formationNode;
    CCSafeObject<CCLabelVQ> m_msg2Label, m_hintText, m_teamText, m_timeText, m_timeLabel;
    CCSafeObject<ControlButton> m_quickBtn, m_marchBtn;
    HeroPicker m_heroes;
    FormationTabs m_tabs;
    Observers m_observers{this};
};

// An escort for an ally, as large as its item says.
class BountyTroopView : public SoldierChoiceView {
public:
    static BountyTroopView* create(const worldGrid::Place& target, int itemId) { return make<BountyTroopView>(target, itemId); }
    using PopupBaseView::init;
    bool init(const worldGrid::Place& target, int itemId) {
        if (!load("BountyTroopView", {common(14), common(17), common(105)})) return false;
        m_target = target;
        m_itemId = itemId;
        makeList(false);
        return true;
    }

    void onShown() override {
        setTitleName(lang("79010946"));
        refreshRows();
    }

private:
    void bindLayout(const Layout& layout) override {
        SoldierChoiceView::bindLayout(layout);
        BIND_MEMBERS(m_marchBtn, m_timeLabel, onClickMarchBtn);
    }

    int maximum() const override {
        constexpr int kUsual = 100;
        const int told = tools().getToolInfoById(m_itemId).getPara(1);
        return told > 0 ? told : kUsual;
    }

    void selectionChanged() override { m_timeLabel->setString(written::countdown(marchSeconds(m_target.index, kCityTile, kBountyMarch))); }

    void onClickMarchBtn() {
        Dictionary* soldiers = m_isAsking ? nullptr : soldiersToSend();
        if (!soldiers) return;
        m_isAsking = true;
        (new WorldMarchCommand({.target = m_target, .method = kBountyMarch, .soldiers = soldiers, .itemId = m_itemId}))
            ->sentFrom(this)
            ->busy(m_marchBtn)
            ->orElse(this, [this] { m_isAsking = false; })
            ->then(this,
                   [] {
                       closeAllWindows();
                       toast("79010952");
                       goToWorld();
                   })
            ->sendAndRelease();
    }

    worldGrid::Place m_target;
    int m_itemId = 0;
    bool m_isAsking = false;
    CCSafeObject<ControlButton> m_marchBtn;
    CCSafeObject<CCLabelVQ> m_timeLabel;
};

class MarchFormationView : public SoldierChoiceView {
public:
    static MarchFormationView* create(int index) { return make<MarchFormationView>(index); }
    using PopupBaseView::init;
    bool init(int index) {
        if (!load("MarchFormationView")) return false;
        m_index = index;
        makeNameBox();
        // It is for one march, and a formation for many.
        marchTroops().setSelectArmyMaxItem(0);
        makeList(true, m_heroes.make(m_heroNode, QJHeroInfoCell::kPlain, [this](const std::string& id) { tapHero(id); }));
        m_observers.on(notice::formationsChanged, [this] {
            makeTabs();
            selectionChanged();  // what was changed since stays
            toast("111605");
        });
        return true;
    }

    void onShown() override {
        setTitleName(lang("111603"));
        getFormationDetail(m_index);
    }
    void onNewLogin() override {
        makeTabs();
        setHero(m_heroId);
        SoldierChoiceView::onNewLogin();
    }

private:
    void bindLayout(const Layout& layout) override {
        SoldierChoiceView::bindLayout(layout);
        BIND_MEMBERS(m_formationNode, m_nameNode, m_nameOkNode, m_msg2Label, m_heroNode, m_marchBtn, onClickMarchBtn);
    }

    void makeNameBox() {
        const Size size = m_nameNode->getContentSize();
        m_nameBox = EditBox::create(size, CCLoadSprite::createScale9Sprite("u_spite28.png"));
        m_nameBox->setFontSize(22);
        m_nameBox->setFontColor(palette::bone);
        m_nameBox->setReturnType(EditBox::ReturnType::done);
        m_nameBox->setPosition(Vec2(size) / 2);
        const auto examine = [this] { examineName(); };
        m_listener.listen(m_nameBox, QJFormationInfo::kLongestName, examine, examine);
        m_nameNode->addChild(m_nameBox);
    }

    void examineName() {
        const std::string& name = m_nameBox->getText();
        if (name.empty()) m_nameOkNode->removeAllChildren();
        else icon(m_nameOkNode, QJFormationInfo::isValidName(name) ? "green_yes.png" : "red_no.png", 34);
        selectionChanged();
    }

    void makeTabs() {
        m_tabs.make(m_formationNode, marchTroops().getMarchFormationCount(), [this](int tapped) { getFormationDetail(tapped); });
        m_tabs.mark(m_index);
    }

    void getFormationDetail(int index) {
        m_index = index;
        makeTabs();
        const QJFormationInfo* saved = marchTroops().getFormatDataByIndex(index);
        const QJFormationInfo formation = saved ? *saved : QJFormationInfo();
        m_nameBox->setText(formation.name);
        m_nameOkNode->removeAllChildren();
        setHero(formation.heroId);
        applyFormation(formation);
        refreshRows();
    }

    void setHero(const std::string& id) {
        m_heroId = ownHero(id) ? id : "";
        m_heroes.show(m_heroId);
        marchTroops().setLoadRules(m_heroId, false);
    }

    // Without its hero it may be too large.
    void tapHero(const std::string& id) {
        setHero(id == m_heroId ? "" : id);
        applyFormation(edited());
        refreshRows();
    }

    QJFormationInfo edited() const {
        const SoldierCounts& chosen = marchTroops().selection();
        return {m_index, m_nameBox->getText(), m_heroId, {chosen.begin(), chosen.end()}};
    }

    // It can be saved when it differs from what is.
    void selectionChanged() override {
        const QJFormationInfo* saved = marchTroops().getFormatDataByIndex(m_index);
        const QJFormationInfo now = edited();
        m_msg2Label->setString(written::count((long long)marchTroops().totalLoad()));
        m_marchBtn->setEnabled(QJFormationInfo::isValidName(now.name) && now.text() != (saved ? *saved : QJFormationInfo()).text());
    }

    void onClickMarchBtn() {
        m_marchBtn->setEnabled(false);
        (new VQTroopFormatCmd(m_index, edited().text()))->busy(m_marchBtn)->orElse(this, [this] { selectionChanged(); })->sendAndRelease();
    }

    int m_index = 1;
    CCSafeObject<Node> m_formationNode, m_nameNode, m_nameOkNode, m_heroNode;
    CCSafeObject<CCLabelVQ> m_msg2Label;
    CCSafeObject<ControlButton> m_marchBtn;
    CCSafeObject<EditBox> m_nameBox;
    BoxListener m_listener;
    HeroPicker m_heroes;
    FormationTabs m_tabs;
    Observers m_observers{this};
};
}

PopupBaseView* openMarchSetUp(const MarchSetUp& setUp) {
    if (setUp.method == kBountyMarch) return asPanel(BountyTroopView::create(setUp.target, setUp.bountyItem));
    return asPanel(BattleView::create(setUp));
}

PopupBaseView* openCityZoneMarch(int zoneId) { return asPanel(BattleView::create({}, zoneId)); }
PopupBaseView* openFormation(int index) { return asPanel(MarchFormationView::create(index)); }
