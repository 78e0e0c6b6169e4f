// The windows of hordes, bosses and ruins.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "NewBaseTileInfo.h"
#include "commands/marches/MarchCommands.h"
#include "controller/alliancewar/QJTerritoryController.h"
#include "controller/city/FunBuildController.h"
#include "controller/exploration/MazeController.h"
#include "controller/mail/MailController.h"
#include "controller/marches/EnemyInfoController.h"
#include "controller/marches/marchActions.h"
#include "records/alliance/AllianceRecords.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/marches/notices.h"
#include "records/world/notices.h"
#include "scene/world/MapGuide.h"
#include "scene/world/mapKit.h"
#include "view/alliance/alliance.h"
#include "view/alliancewar/alliancewar.h"
#include "world.h"

namespace {
// A window about an object on the map: it closes when that is gone.
class TileWindow : public PopupBaseView {
protected:
    void watch(const WorldCityInfo& tile) {
        m_tile = tile;
        m_observers.on(notice::mapChanged, [this] {
            if (world().tileOrLand(m_tile.index).type != m_tile.type) closeSelf();
        });
    }
    void onCloseClick() { closeSelf(); }

    WorldCityInfo m_tile;
    Observers m_observers{this};
};

// Portrait, name, a word about it, and what it may leave: the same in all three layouts.
class HordeWindow : public TileWindow {
protected:
    std::string property(const char* key) const { return CCCommonUtils::getPropById(m_monsterId, key); }
    int level() const { return toInt(property("level")); }

    void showHorde(const std::string& monsterId) {
        m_monsterId = monsterId;
        closeOutside(m_bg);
        const std::string portrait = property("icon_body") + ".png";
        Sprite* bust = CCCommonUtils::setSpriteMaxSize(
            CCLoadSprite::createSprite(CCLoadSprite::getSF(portrait) ? portrait : "horde_bust_1.png"), 270, true);
        placeOn(m_iconNode.get(), bust, {})->setAnchorPoint({0.5f, 0.06f});
        m_nameAndLvText->setString(level() ? CCCommonUtils::getNameById(monsterId) + " " + written::level(level()) : lang("103768"));
        m_dropText->setString(lang("101452"));
        showDrops();
    }
    void describeOn(CCLabelVQ* label) const {
        const std::string keys = property("description");
        const auto choices = splitText(keys, ",");
        if (!keys.empty()) label->setString(lang(choices[randomInt(0, int(choices.size()) - 1)]));
    }

    CCSafeObject<Node> m_bg, m_iconNode;
    CCSafeObject<CCLabelVQ> m_nameAndLvText, m_dropText;

private:
    void showDrops() {
        constexpr int kLuck = 4;  // the last place always tells that there is more
        const std::string ids = property("reward");
        const auto items = splitText(ids, ",");
        for (int place = 1; place <= kLuck; ++place) {
            Node* picture = findByName(fmt::format("m_itemPicNode{}", place));
            auto* name = dynamic_cast<CCLabelVQ*>(findByName(fmt::format("m_itemText{}", place)));
            const int item = place <= int(items.size()) ? toInt(items[place - 1]) : 0;
            if (!picture || !name || (place < kLuck && !item)) continue;
            if (place == kLuck) icon(picture, "MonsterAttack_4.png", 88);
            else ItemCell::in(picture, Reward::item(item, 0), 88);
            name->setString(place == kLuck ? lang("105849") : rewardName(Reward::item(item)));
        }
    }

    std::string m_monsterId;
};

class WildMonsterPopUp : public HordeWindow {
public:
    static WildMonsterPopUp* create(const WorldCityInfo& tile) { return make<WildMonsterPopUp>(tile); }
    using PopupBaseView::init;
    bool init(const WorldCityInfo& tile) {
        if (!load("MonsterAttackCCB", {common(109), itemIcons()})) return false;
        watch(tile);
        showHorde(tile.monster.id);
        describeOn(m_text);
        const bool isTooStrong = !isEventMonster() && level() > world().pveLevel + 1;
        const int marchesLeft = std::max(0, data().worldConfig.detectRewardCount - world().activityMarchesToday);
        const int cost = isEventMonster() ? world().getMonsterUsePower(tile.index) : 0;
        m_btnText->setString(lang(isEventMonster() ? "101474" : "103701"));
        m_costText->setString(CC_ITOA(cost ? cost : data().worldConfig.monsterEnergyCost));
        m_leftNumLb->setString(isEventMonster() ? lang("101471", tile.monster.mrn) : "");
        m_descriptionText->setString(isTooStrong ? "" : isEventMonster() ? lang("170351", marchesLeft) : lang("103050"));
        m_descriptionText2->setString(isTooStrong ? lang("103760", world().pveLevel + 1) : "");
        firstKillHintNode->setVisible(!isEventMonster() && level() > world().pveLevel);
        m_goto->setVisible(isTooStrong);
        m_btn->setVisible(!isTooStrong);
        m_btn->setEnabled(isAtHome(tile));
        return true;
    }
    CCSafeObject<ControlButton> m_btn;

private:
    BIND_ALL(m_bg, m_iconNode, m_nameAndLvText, m_dropText, m_text, m_btn, m_btnText, m_costText, m_goto, m_leftNumLb, m_descriptionText,
             m_descriptionText2, firstKillHintNode, onAttackButton, onGotoClick, onCloseClick);
    bool isEventMonster() const { return property("NPC") == "1"; }

    void onAttackButton() {
        if (!world().canAttackMonster()) return toast("E100047");
        if (isEventMonster()) return attackEventMonster();
        const worldGrid::Place place = m_tile.place();
        closeSelf();
        world().openMarchDeploy({.target = place, .targetType = kMonsterTile});
    }

    void attackEventMonster() {
        const WorldConfig& rules = data().worldConfig;
        auto isOnItsWay = [this](auto& entry) { return entry.second.isOwn() && entry.second.farIndex() == m_tile.index; };
        if (world().getCurrentMarchCount() >= world().getMaxMarchCount()) return toast("108867", world().getMaxMarchCount());
        if (m_tile.monster.id != rules.detectRewardText && buildings().getMainCityLv() < rules.detectRewardNumber)
            return tell("170377", rules.detectRewardNumber);
        if (std::ranges::any_of(world().marches, isOnItsWay)) return toast("101465");
        (new WorldChristmasMarchCheck(m_tile.index, m_tile.type))->then(holding(m_tile.index, attackChristmas))->sendAndRelease();
        closeSelf();
    }

    void onGotoClick() {
        if (!CCCommonUtils::checkIsOpenByKey("search_for_zombie_animation"))
            return void(findNearMonster()->then(this, [this] { closeSelf(); })->sendAndRelease());
        closeSelf();
        openFindNearMonster();
    }

    CCSafeObject<CCLabelVQ> m_text, m_btnText, m_costText, m_leftNumLb, m_descriptionText, m_descriptionText2;
    CCSafeObject<Node> m_goto, firstKillHintNode;
};

class ActBossPopUp : public HordeWindow {
public:
    static ActBossPopUp* create(const WorldCityInfo& tile) { return make<ActBossPopUp>(tile); }
    using PopupBaseView::init;
    bool init(const WorldCityInfo& tile) {
        if (!load("ActBossPopUp", {common(109), itemIcons()})) return false;
        watch(tile);
        showHorde(tile.monster.id);
        describeOn(m_text);
        m_dropText->setString(lang("137467"));
        CCCommonUtils::setButtonTitle(m_btn, lang(player().isInAlliance() ? "137447" : "137448"));
        m_btn->setEnabled(isAtHome(tile));
        showHealth(tile.monster.hp, tile.monster.maxHp);
        m_observers.on(notice::mapChanged, [this] {
            const WorldCityInfo::Monster boss = world().tileOrLand(m_tile.objectIndex()).monster;
            showHealth(boss.hp, boss.maxHp);
        });
        auto told = [this](const Dictionary& detail) {
            if (detail.has("mmhp") && detail.has("mchp")) showHealth(detail.getInt("mchp"), detail.getInt("mmhp"));
        };
        (new WorldDetailCommand(tile.objectIndex(), tile.serverId))->askAgain()->then(this, told)->sendAndRelease();
        return true;
    }

private:
    BIND_ALL(m_bg, m_iconNode, m_nameAndLvText, m_dropText, m_text, m_btn, m_bar, m_hpLabel, onAttackButton, onCloseClick);
    void showHealth(int left, int most) {
        const float share = shareOf(left, most);
        m_hpLabel->setString(fmt::format("{:.1f}%", share * 100));
        m_bar->setScaleX(share);
    }
    void onAttackButton() {
        const worldGrid::Place place = m_tile.place();
        const bool isMember = player().isInAlliance();
        if (isMember && world().stamina.points < data().worldConfig.bossEnergyCost) return toast("E100047");
        closeSelf();
        if (isMember) openRallySetUp(place);
        else openAllianceLobby();
    }

    CCSafeObject<ControlButton> m_btn;
    CCSafeObject<Node> m_bar;
    CCSafeObject<CCLabelVQ> m_text, m_hpLabel;
};

class MonsterAttackUp : public HordeWindow {
public:
    static MonsterAttackUp* create() { return make<MonsterAttackUp>(); }
    bool init() override {
        const EnemyInfo* horde = enemyInfo().firstOfType(kZombieMarch);
        if (!horde || !load("MonsterAttackMSG", {common(109), itemIcons()})) return false;
        showHorde(horde->uid);
        m_nameAndLvText->setString(lang("77001000"));
        m_vs_label->setString("VS");
        m_observers.on(notice::enemiesChanged, [this] { onShown(); });
        scheduleUpdate();
        return true;
    }
    void onShown() override {
        const EnemyInfo* horde = enemyInfo().firstOfType(kZombieMarch);
        if (!horde) return closeSelf();
        m_coordText->setString(horde->attackText);
        const long long own = std::llround(player().getArmyPower()), advised = toLong(horde->allianceId);
        m_recommended_forceNum->setString(written::count(advised));
        m_player_forceNum->setString(written::count(own));
        const std::string judgement = own * 10 >= advised * 11 ? "green" : own * 100 >= advised * 99 ? "yellow" : "red";
        for (const std::string colour : {"green", "yellow", "red"})
            for (const std::string& name : {"m_playerForce_" + colour + "Bg", "m_" + colour})
                if (Node* sign = findByName(name)) sign->setVisible(colour == judgement);
        update(0);
    }

private:
    BIND_ALL(m_bg, m_iconNode, m_nameAndLvText, m_dropText, m_vs_label, m_coordText, m_recommended_forceNum, m_player_forceNum,
             m_progressText, onScoutBtnClick, onCloseClick);
    void update(float) override {
        if (const EnemyInfo* horde = enemyInfo().firstOfType(kZombieMarch))
            m_progressText->setString(written::countdown(std::max(0LL, (long long)horde->arrival - data().getWorldTime())));
    }
    void onScoutBtnClick() {
        if (const EnemyInfo* horde = enemyInfo().firstOfType(kZombieMarch)) showOnWorldMap(placeAt(horde->attackIndex));
    }

    CCSafeObject<CCLabelVQ> m_vs_label, m_coordText, m_recommended_forceNum, m_player_forceNum, m_progressText;
};

class FindNearMonster : public PopupBaseView {
public:
    static FindNearMonster* create() { return make<FindNearMonster>(); }
    bool init() override {
        if (!load("FindMonsterCCB")) return false;
        setModelLayerTouchCallback([this](Touch*) { closeSelf(); });
        findNearMonster()->atEnd(this, [this] { m_shown.once(0.5f, [this] { closeSelf(); }); })->sendAndRelease();
        return true;
    }

private:
    BIND_ALL(m_findText);
    CCSafeObject<CCLabelVQ> m_findText;
    Timer m_shown{this};  // until the map has begun to move
};

// --- ruins

class MonsterDetailView : public TileWindow {
public:
    static MonsterDetailView* create(const WorldCityInfo& ruin) { return make<MonsterDetailView>(ruin); }
    using PopupBaseView::init;
    bool init(const WorldCityInfo& ruin) {
        if (!load("TIPS_yerenyingdi", {common(109)})) return false;
        watch(ruin);
        closeOutside(m_newClickArea);
        constexpr const char* titles[] = {"108669", "108670", "108671", "108672"};
        for (int i = 0; i < 4; ++i) CCCommonUtils::setButtonTitle(button(i), lang(titles[i], i ? minutes(i) / 60 : minutes(i)));
        showTime();
        m_tick.every(1, [this] { tick(); });
        return true;
    }
    CCSafeObject<ControlButton> m_button1;

private:
    BIND_ALL(m_newClickArea, m_progressLabel, m_button1, m_button2, m_button3, m_button4, onClickButton1, onClickButton2, onClickButton3,
             onClickButton4, onCloseClick);
    static int minutes(int duration) { return data().worldConfig.worldMapTimeList[duration]; }
    ControlButton* button(int duration) const { return std::array{m_button1, m_button2, m_button3, m_button4}[duration]; }
    long long secondsLeft() const {
        const WorldCityInfo* now = world().getWorldCityInfo(m_tile.objectIndex());
        return (long long)((now ? now : &m_tile)->windowEnd - worldNow()) / 1000;
    }
    void showTime() {
        m_progressLabel->setString(lang("108657", written::countdown(std::max(0LL, secondsLeft()))));
        for (int i = 0; i < 4; ++i) button(i)->setEnabled(secondsLeft() >= minutes(i) * 60);
    }
    void tick() {
        const int index = m_tile.objectIndex();
        const bool isSearched = world().ownMarchStayingAt(index);
        if (secondsLeft() >= 0 && !isSearched) return showTime();
        closeSelf();
        if (isSearched) openRuinSearch(index);
    }
    void explore(int duration) {
        const worldGrid::Place place = m_tile.place();
        closeSelf();
        world().openMarchDeploy({.target = place, .haveOwner = kRuinTimes + duration, .targetType = kRuinTile});
        if (duration == 0) tellGuide("TX_15");
    }
    void onClickButton1() { explore(0); }
    void onClickButton2() { explore(1); }
    void onClickButton3() { explore(2); }
    void onClickButton4() { explore(3); }

    CCSafeObject<Node> m_newClickArea;
    CCSafeObject<CCLabelVQ> m_progressLabel;
    CCSafeObject<ControlButton> m_button2, m_button3, m_button4;
    Timer m_tick{this};
};

class TextCell : public TableViewCell {
public:
    static constexpr float kWidth = 560, kFont = 21;
    static TextCell* create() { return createNode<TextCell>(); }
    static CCLabelVQ* labelFor(const std::string& text) { return CCLabelVQ::create(text, kFont, {kWidth, 0}); }
    void setData(const std::string& text, bool animated) {
        removeAllChildren();
        CCLabelVQ* label = placeOn(this, labelFor(text), {16, 6});
        label->setAnchorPoint({});
        label->setColor(animated ? palette::amber : palette::bone);
        if (animated)
            label->schedule(
                [label, text, dots = 0](float) mutable { label->setString(text + std::string(dots++ % 6 + 1, '.')); }, "dots", 0.2f);
    }
};

class MonsterAttackDetailView : public PopupBaseView {
public:
    static MonsterAttackDetailView* create(int index) { return make<MonsterAttackDetailView>(index); }
    using PopupBaseView::init;
    bool init(int index) {
        if (!load("NewworldMonsterView")) return false;
        m_index = index;
        hudRecord().title = lang("108655");
        m_list.make(m_scrollContainer, {592, 36});
        m_mostLines = m_listBg->getContentSize().height;
        m_observers.on(notice::findingsChanged, [this] { showFindings(); });
        takeTurns();
        showFindings();
        if (!world().findings.isLoaded || world().findings.results.empty()) askFindings();
        m_tick.every(1, [this] { tick(); });
        return true;
    }
    void onNewLogin() override { askFindings(); }

private:
    BIND_ALL(m_bgContainer, m_listBg, m_scrollContainer, m_cdProgress, m_timeLabel, m_progressLabel, onReturnClick);
    static constexpr int kFindingSeconds = 180;

    void askFindings() {
        (new WorldDetailCommand(m_index, world().getSelfServerId()))->then(this, [this] { showFindings(); })->sendAndRelease();
    }

    // The time and the share stand in the same place.
    void takeTurns() {
        m_timeLabel->runAction(
            forever(Sequence::create(DelayTime::create(4), FadeOut::create(0.5f), DelayTime::create(4), FadeIn::create(0.5f))));
        m_progressLabel->setOpacity(0);
        m_progressLabel->runAction(forever(Sequence::create(
            DelayTime::create(4.5f), FadeIn::create(0.5f), DelayTime::create(3), FadeOut::create(0.5f), DelayTime::create(0.5f))));
    }

    // Until the server has told, the march knows how long it stays.
    std::pair<double, double> times() const {
        const MarchInfo* march = world().ownMarchStayingAt(m_index);
        if (world().findings.isLoaded || !march) return {world().findings.start, world().findings.end};
        return {march->exploreStart / 1000, march->exploreEnd / 1000};
    }
    int secondsLeft() const { return std::max(0, int(times().second - worldNow() / 1000)); }

    void tick() {
        if (secondsLeft() < 1 || !world().ownMarchStayingAt(m_index)) return closeSelf();
        showTime();
    }

    void showTime() {
        const auto [start, end] = times();
        const float share = end > start ? std::clamp(float(1 - secondsLeft() / (end - start)), 0.f, 1.f) : 0;
        m_timeLabel->setString(written::joined(lang("108673"), written::countdown(secondsLeft())));
        m_progressLabel->setString(fmt::format("{:.0f}%", share * 100));
        m_cdProgress->setScaleX(share);
        if (m_openFlagLabel) m_openFlagLabel->setString(written::countdown(secondsLeft() % kFindingSeconds));
    }

    void showFindings() {
        const auto& findings = world().findings.results;
        // With the last one, and a margin.
        float lines = 50;
        for (const MonsterSearchResultInfo* finding : findings) {
            const CCLabelVQ* label = TextCell::labelFor(finding->description);
            const float height = label->getContentSize().height * label->getScaleY() + 12;
            m_list.add<TextCell>(height, finding->description, false);
            lines += height;
        }
        m_list.add<TextCell>(38, lang("108658"), true);
        m_list.show();
        const Size before = m_listBg->getContentSize(), now{before.width, std::min(m_mostLines, lines)};
        m_listBg->setContentSize(now);
        m_listBg->setPositionY(m_listBg->getPositionY() + (before.height - now.height) * (1 - m_listBg->getAnchorPoint().y));
        m_list.scrollTo(int(findings.size()), false);
        showMaze(int(findings.size()));
        showTime();
    }

    void showMaze(int findings) {
        MazeController& maze = *MazeController::getInstance();
        maze.generateNewMaze(findings);
        Vec2 least{1e9f, 1e9f}, most = least * -1;
        for (auto& [index, piece] : maze.pieceMap) {
            const Vec2 place = MazeController::getRealPosByIndex(index);
            least = {std::min(least.x, place.x), std::min(least.y, place.y)};
            most = {std::max(most.x, place.x), std::max(most.y, place.y)};
        }
        const Size room = m_bgContainer->getContentSize();
        const float scale = std::min({3.f, room.width / (most.x - least.x + 68), (room.height - 30) / (most.y - least.y + 34)});
        auto placeOf = [&](int index) {
            return (MazeController::getRealPosByIndex(index) - (least + most) / 2) * scale + Vec2(room) / 2 - Vec2(0, 10);
        };
        m_bgContainer->removeAllChildren();
        for (auto& [index, piece] : maze.pieceMap)
            placeOn(m_bgContainer.get(), CCLoadSprite::createSprite(fmt::format("maze_{}.png", piece)), placeOf(index))->setScale(scale);
        for (auto& [step, index] : maze.flagMap)
            addFlag(findings / MazeController::kFlags * MazeController::kFlags + step, step - maze.openIdx, placeOf(index));
    }

    // `ahead`: of the flag that the troops are at.
    void addFlag(int number, int ahead, Vec2 place) {
        Node* flag = placeOn(m_bgContainer.get(), Node::create(), place, ahead == 0 ? 2 : 1);
        flag->setName(fmt::format("flag{}", number));
        Node* mark = placeOn(flag, Node::create(), {});
        mark->setScale(0.8f);  // they stand close together
        placeOn(mark,
                CCLoadSprite::createSprite(fmt::format("NewWorldMonsterView_qi_{}.png",
                                                       ahead < 0    ? "cheng"
                                                       : ahead == 0 ? "hong"
                                                                    : "hui")),
                {12, 20});
        placeOn(mark, CCLoadSprite::createSprite("NewWorldMonsterView_kuang.png"), {-18, 14})->setScale(0.56f);
        placeOn(mark, mapLabel(CC_ITOA(number), 20, ahead < 0 ? palette::amber : palette::bone), {-18, 14});
        if (ahead != 0) return;
        addPlate(flag, "name_bg.png", {-50, 34, 100, 26});
        m_openFlagLabel = placeOn(flag, mapLabel("", 19, palette::amber), {0, 47}, 1);
    }

    void onReturnClick() {
        ask("108667", [this] {
            const MarchInfo* march = world().ownMarchStayingAt(m_index);
            if (!march) return;
            afterMarchCancel(march->uuid);
            closeSelf();
        });
    }

    CCSafeObject<Node> m_bgContainer, m_listBg, m_scrollContainer, m_cdProgress;
    float m_mostLines = 0;
    CCSafeObject<CCLabelVQ> m_timeLabel, m_progressLabel, m_openFlagLabel;
    MixedList m_list;
    int m_index = 0;
    Observers m_observers{this};
    Timer m_tick{this};
};

// --- scouting, and the war's notice

class ScoutInfo : public TileWindow {
public:
    static ScoutInfo* create(const WorldCityInfo& tile) { return make<ScoutInfo>(tile); }
    using PopupBaseView::init;
    bool init(const WorldCityInfo& tile) {
        if (!load("ScoutInfo")) return false;
        watch(tile);
        closeOutside(m_tileBg);
        m_name->setString(targetName());
        m_tilePoint->setString(written::place(int(tile.point.x), int(tile.point.y)));
        m_scoutTime->setString(lang("137425"));
        m_hideNode->setVisible(false);
        showReport();
        if (m_mailNode->isVisible()) m_tick.every(1, [this] { showReport(); });
        (new WorldScoutDetailCommand(tile.index))->then(this, [this](const Dictionary& detail) { showDetail(detail); })->sendAndRelease();
        return true;
    }

private:
    BIND_ALL(m_tileBg, m_picContainer, m_hideNode, m_scoutNode, m_mailNode, m_name, m_tilePoint, m_scoutTime, m_time, m_cost,
             m_lastScoutTimeLb, onClickButtonScout, onMialBtnCilck, onCloseClick);
    bool isUnguardedBuilding() const { return !m_tile.territory.itemId.empty() && m_tile.ownerName.empty(); }
    std::string targetName() const {
        if (m_tile.type == kVirtualPlayerTile) return nameWithTag(virtualName(m_tile.virtualPlayer), m_tile.virtualPlayer.allianceTag);
        if (isUnguardedBuilding()) return nameWithTag(territoryNameOf(m_tile), m_tile.territory.tag);
        return nameWithTag(m_tile.ownerName, m_tile.allianceTag);
    }
    void showDetail(const Dictionary& detail) {
        m_scoutCost = detail.getInt("scoutCost");
        const std::string building = isUnguardedBuilding() ? detail.getString("tItemId") : "", pic = detail.getString("pic");
        if (!building.empty()) icon(m_picContainer, territories().getPicName(building) + ".png", 90);
        else PlayerHead::in(m_picContainer, {.pic = pic.empty() ? "g026" : pic}, 92, {.framed = false});
        m_hideNode->setVisible(true);
        m_cost->setString(written::count(m_scoutCost));
        m_cost->setColor(data().resourceInfo.food < m_scoutCost ? palette::red : palette::bone);
        m_time->setString(written::countdown(detail.getLong("scoutTime") / 1000));
    }
    void onClickButtonScout() {
        const worldGrid::Place place = m_tile.place();
        const int cost = m_scoutCost;
        closeSelf();
        if (world().getCurrentMarchCount() >= world().getMaxMarchCount()) world().showMarchAlert(world().getMaxMarchCount());
        else if (data().resourceInfo.food < cost) YesNoDialog::showYesDialog(lang("108654"));
        else sendScout(place, cost);
    }
    void showReport() {
        const MailState::ScoutMail* report = freshScoutMark(m_tile);
        m_mailNode->setVisible(report);
        if (!report) return m_scoutNode->setPositionX(m_tileBg->getContentSize().width / 2);
        const int age = std::max(0, int(worldNow() / 1000) - report->createTime);
        m_lastScoutTimeLb->setString(age > 59 ? lang("108799", age / 60) : lang("108798", age));
    }
    void onMialBtnCilck() {
        const std::string uid = freshScoutMark(m_tile) ? freshScoutMark(m_tile)->mailUid : "";
        closeSelf();
        if (mails().getIsNewMailListEnable()) mails().getDetectMailByMailUid(uid);
        else mails().openMailReadPop(uid);
    }

    CCSafeObject<Node> m_tileBg, m_picContainer, m_hideNode, m_scoutNode, m_mailNode;
    CCSafeObject<CCLabelVQ> m_name, m_tilePoint, m_scoutTime, m_time, m_cost, m_lastScoutTimeLb;
    int m_scoutCost = 1000;
    Timer m_tick{this};
};

class WarNoticeInfoView : public PopupBaseView {
public:
    static WarNoticeInfoView* create(double start) { return make<WarNoticeInfoView>(start); }
    using PopupBaseView::init;
    bool init(double start) {
        if (!load("WarNoticeInfoView", {common(109)})) return false;
        closeOutside(m_bg);
        m_timeTitle->setString(lang(start > worldNow() ? "110087" : "world_no_war"));
        if (start > worldNow()) m_left.start(m_timeLabel, data().changeTime(start / 1000), [this] { closeSelf(); });
        return true;
    }

private:
    BIND_ALL(m_bg, m_timeTitle, m_timeLabel, onCloseClick);
    void onCloseClick() { closeSelf(); }
    CCSafeObject<Node> m_bg;
    CCSafeObject<CCLabelVQ> m_timeTitle, m_timeLabel;
    Countdown m_left{this};
};
}

PopupBaseView* openWildMonster(const WorldCityInfo& tile) { return asDialog(WildMonsterPopUp::create(tile)); }
PopupBaseView* openActBoss(const WorldCityInfo& tile) { return asDialog(ActBossPopUp::create(tile)); }
PopupBaseView* openMonsterAttackUp() { return asDialog(MonsterAttackUp::create()); }
PopupBaseView* openFindNearMonster() { return asDialog(FindNearMonster::create()); }
PopupBaseView* openRuinDurations(const WorldCityInfo& ruin) { return asDialog(MonsterDetailView::create(ruin)); }
PopupBaseView* openRuinSearch(int index) { return asPanel(MonsterAttackDetailView::create(index)); }
PopupBaseView* openScout(const WorldCityInfo& tile) { return asDialog(ScoutInfo::create(tile)); }
PopupBaseView* openWarNotice(const WorldActivityTimeInfo& times) { return asDialog(WarNoticeInfoView::create(times.st)); }

Node* worldGuideNode(PopupBaseView* window, const std::string& name) {
    if (auto* horde = dynamic_cast<WildMonsterPopUp*>(window)) return name == "attack" ? horde->m_btn.get() : nullptr;
    auto* ruin = dynamic_cast<MonsterDetailView*>(window);
    return ruin && ruin->m_button1->isEnabled() ? ruin->m_button1.get() : nullptr;
}
