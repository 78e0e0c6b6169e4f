// The alliance's buildings: which there are, what they ask for and give, and the stones in stock.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/LocalController.h"
#include "Ext/notices.h"
#include "Ext/utils/written.h"
#include "commands/alliancewar/TerritoryCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/scene/actions.h"
#include "records/alliance/AllianceRecords.h"
#include "records/alliance/notices.h"
#include "records/alliancewar/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "territoryKit.h"
#include "view/alliance/alliance.h"
#include "view/allianceservices/allianceservices.h"
#include "view/store/store.h"

using namespace territoryRules;

bool mayManageTerritory(const std::string& id) {
    if (ownAlliance().rank >= QJTerritoryController::getOpenTerritoryRank(id)) return true;
    hintOfWar("115286");
    return false;
}

static const QJAllianceItemInfo* stones() { return alliances().getAllianceItemInfo(std::string(kStones)); }
static std::string nameOfItem(int id) { return CCCommonUtils::getNameById(std::to_string(id)); }

// --- the stock

StockPanel* StockPanel::in(Node* holder) {
    holder->removeAllChildren();
    StockPanel* panel = createNode<StockPanel>();
    holder->addChild(panel);
    return panel;
}

bool StockPanel::init() {
    if (!load("QJTerritoryStock", {itemIcons()}) || !stones()) return false;
    ItemCell::in(m_rwdPicNode, Reward::item(stones()->itemId, 0), 92, {.tapped = [this] { onDonateClick(); }});
    m_itemInfo->setString(lang("115462", nameOfItem(stones()->itemId)));
    m_stoneDonate->setVisible(false);
    m_observers.on({notice::territoryUpdated, notice::territoryContributed}, [this] { showCount(); });
    return true;
}

// More of them are counted up, while one flies in.
void StockPanel::showCount() {
    constexpr int kSteps = 10;
    const int target = stones()->count;
    const auto write = [this] { m_itemText1->setString(written::count(m_shown) + "/" + written::count(stones()->maxCount)); };
    m_tick.stop();
    if (m_shown < 0 || target <= m_shown) {
        m_shown = target;
        return write();
    }
    m_stoneDonate->setVisible(true);
    m_stoneDonate->setPositionY(-40);
    m_stoneDonate->runAction(Sequence::create(MoveBy::create(0.6f, Vec2(0, 80)), Hide::create()));
    const int step = std::max(1, (target - m_shown) / kSteps);
    m_tick.every(0.05f, [this, step, target, write] {
        m_shown = std::min(target, m_shown + step);
        write();
        if (m_shown >= target) m_tick.stop();
    });
}

static void offerStones() {
    confirm(lang("115420", nameOfItem(stones()->itemId)), [] { openAllianceShop(); });
}

void StockPanel::onDonateClick() {
    if (stones()->count >= stones()->maxCount) return hintOfWar("115450");
    if (tools().getToolInfoById(stones()->itemId).getCNT() <= 0) return offerStones();
    openItemGift(stones()->itemId, stones()->maxCount - stones()->count);
}

namespace {

// --- how many to give

class QJDonateResourceView : public PopupBaseView {
public:
    static QJDonateResourceView* create(int item, int most, const std::string& tower) {
        return make<QJDonateResourceView>(item, most, tower);
    }
    using PopupBaseView::init;
    bool init(int item, int most, const std::string& tower) {
        const int held = tools().getToolInfoById(item).getCNT();
        if (tower.empty()) most = std::min(most, held);
        if (most < 1 || !load("QJDonateResourceView", {itemIcons()})) return false;
        m_item = item;
        m_tower = tower;
        m_held = held;
        m_most = most;
        closeOutside(m_spriteBg);
        // What a building gets comes out of the alliance's stock. Less there: it was given, and only the answer was lost.
        const auto stock = [item, tower] {
            return tower.empty() ? tools().getToolInfoById(item).getCNT() : alliances().getAllianceItemInfo(item)->count;
        };
        closeWithout([stock, before = stock()] { return stock() >= before; });
        ItemCell::in(m_icon, Reward::item(item, 0), 100);
        m_picker.make({m_sliderContainer, m_editBoxNode}, [this](int amount) { showAmount(amount); });
        m_picker.setRange(0, most);
        m_picker.setAmount(0);
        showAmount(0);
        m_observers.on(notice::territoryContributed, [this](Dictionary* reply) { onTerritoryContri(*reply); });
        m_observers.on(notice::territoryUpdated, [this] {
            if (isOutlived()) closeSelf();
        });
        return true;
    }
    void onNewLogin() override {
        m_held = tools().getToolInfoById(m_item).getCNT();
        if (m_tower.empty()) m_picker.setRange(0, std::min(m_most, m_held));
    }

private:
    void showAmount(int amount) {
        m_titleText->setString(lang(m_tower.empty() ? "115455" : "115413", written::count(amount)));
        m_useBtn->setEnabled(amount > 0);
    }
    void onTerritoryContri(const Dictionary& reply) {
        if (reply.has("alliacneResourceInfo")) return;  // the stock was only told anew
        const int given = m_held - reply.getInt("itemLeftCnt");
        const QJAllianceItemInfo* thanks = alliances().getAllianceItemInfo(m_item);
        if (m_tower.empty() && given > 0 && thanks && thanks->schedule > 0 && thanks->contribution > 0)
            CCCommonUtils::flyHint("u_alliance_contributeicon02.png",
                                   "",
                                   lang("115808", written::count(given * thanks->schedule), written::count(given * thanks->contribution)));
        closeSelf();
    }
    void onUseClick() { QJTerritoryController::sendContriCommand(m_tower, m_item, m_picker.amount()); }
    void onAddClick() { m_picker.add(1); }
    void onSubClick() { m_picker.add(-1); }
    BIND_ALL(m_spriteBg, m_titleText, m_icon, m_sliderContainer, m_editBoxNode, m_useBtn, onUseClick, onAddClick, onSubClick);
    CCSafeObject<Node> m_spriteBg, m_icon, m_sliderContainer, m_editBoxNode;
    CCSafeObject<CCLabelVQ> m_titleText;
    CCSafeObject<ControlButton> m_useBtn;
    std::string m_tower;
    int m_item = 0, m_held = 0, m_most = 0;
    AmountPicker m_picker;
    Observers m_observers{this};
};

// --- what a building does

class QJTerritoryFunctionCell : public LayoutCell<QJTerritoryFunctionCell> {
public:
    bool init() override { return load("QJTerritoryFunctionCell"); }
    void setData(const CCSafeObject<Dictionary>& effect, const TerritoryRef& info) {
        const std::string& id = info->tItemId;
        const int most = QJTerritoryController::getMaxLevel(id), level = std::min(info->level, most);
        const auto valueAt = [&](int at) {
            return territories().getTerritoryEffectValue(id, at, *effect) + (effect->getInt("type") == 1 ? "%" : "");
        };
        const std::string next = level < most ? valueAt(level + 1) : "";
        m_nameLabel->setString(lang(effect->getString("title")));
        m_desLabel->setString(
            lang(effect->getString("description"), territories().getTerritoryEffectValue(id, std::max(1, level), *effect)));
        centreBlock({m_nameLabel, m_desLabel});
        icon(m_picNode, effect->getString("pic") + ".png", 76);
        CCCommonUtils::setAllSpriteGray(m_picNode, level < 1 && info->stat < kGuarded);
        m_leftValueText->setString(level > 0 ? valueAt(level) : "0");
        m_leftValueText->setColor(level > 0 ? palette::green : palette::dim);
        m_rightValueText->setString(!next.empty() ? "> " + next : most > 1 ? "max" : "");
    }

private:
    BIND_ALL(m_nameLabel, m_desLabel, m_picNode, m_leftValueText, m_rightValueText);
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_leftValueText, m_rightValueText;
    CCSafeObject<Node> m_picNode;
};

std::vector<CCSafeObject<Dictionary>> effectsOf(const AllianceTerritoryInfo& info) {
    std::vector<CCSafeObject<Dictionary>> found;
    const Dictionary* group = LocalController::shared()->getGroupByKey("territory_effect");
    if (!group || !isOneOf(info.type, {kTerritoryTile, kTerritoryMineTile})) return found;
    for (const std::string& key : group->allKeys()) {
        Dictionary* effect = group->getDictionary(key);
        const int level = std::min(info.level + 1, QJTerritoryController::getMaxLevel(info.tItemId));
        if (toDouble(territories().getTerritoryEffectValue(info.tItemId, level, *effect)) > 0) found.emplace_back(effect);
    }
    return found;
}

class QJTerritoryFunctionView : public PopupBaseView {
public:
    static QJTerritoryFunctionView* create(const std::string& id) { return make<QJTerritoryFunctionView>(id); }
    using PopupBaseView::init;
    bool init(const std::string& id) {
        m_info = territories().getTerritoryInfo(id);
        if (!m_info || effectsOf(*m_info).empty() || !load("QJTerritoryFunctionView")) return false;
        const int most = QJTerritoryController::getMaxLevel(id);
        m_descriptionText->setString(lang("115372", m_info->name));
        m_currentText->setString(
            most > 1 ? written::level(m_info->level) + (m_info->level < most ? "  >  " + written::level(m_info->level + 1) : "") : "");
        m_onOffLb->setString(m_info->getoffEff() == 1 ? lang("171671") : "");
        m_list.make(m_infoList, {608, 110});
        const auto effects = effectsOf(*m_info);
        m_list.show(int(effects.size()), [this, effects](QJTerritoryFunctionCell* cell, int row) { cell->setData(effects[row], m_info); });
        return true;
    }
    void onShown() override { setTitleName(lang("115445", m_info->name)); }

private:
    BIND_ALL(m_infoList, m_descriptionText, m_currentText, m_onOffLb);
    CCSafeObject<Node> m_infoList;
    CCSafeObject<CCLabelVQ> m_descriptionText, m_currentText, m_onOffLb;
    TerritoryRef m_info;
    ListOf<QJTerritoryFunctionCell> m_list;
};

// --- what a building asks for

struct Condition {
    std::string text, picture;
    long long have = 0, need = 1;
    std::function<void()> help = {};  // empty: nothing here helps
    bool isResource = false;          // told in thousands; the player's own
    bool isMet() const { return have >= need; }
};

// Of those that stand, only a whole main building rises.
bool hasNeeds(const AllianceTerritoryInfo& info) {
    return info.pointId <= 0 || (info.isMain && isWhole(info.stat) && info.level < QJTerritoryController::getMaxLevel(info.tItemId));
}

constexpr const char* resources[][2] = {
    {"102209", "ui_wood_max.png"},
    {"102211", "ui_food_max.png"},
    {"102210", "ui_iron_max.png"},
    {"102208", "ui_stone_max.png"},
};
std::string textOf(const Need& price) { return lang("115446", lang(resources[price.what][0]), written::brief(price.amount)); }

std::vector<Condition> conditionsOf(const AllianceTerritoryInfo& info) {
    constexpr int kinds[] = {Reward::kWood, Reward::kFood, Reward::kIron, Reward::kStone};
    const std::string id = info.tItemId;
    const Dictionary* record = QJTerritoryController::getTerritoryConfigData(id);
    std::vector<Condition> found;
    if (!record) return found;
    const int level = territories().getNextLevel(id);
    const bool isUnlocked = info.fromServer && !info.fromConfig;
    if (!isUnlocked || info.pointId > 0)
        for (const Need& need : needsOf(*record, level)) {
            const std::string amount = written::count(need.amount);
            const auto ofAlliance = [&](const char* title, const char* picture, long long have) {
                found.push_back({written::titled(lang(title), amount), picture, have, need.amount});
            };
            if (need.kind == Need::kMembers) ofAlliance("115395", "alliance_currentnum.png", ownAlliance().curMember);
            if (need.kind == Need::kPower) ofAlliance("115396", "alliance_totalforce.png", ownAlliance().fightPower);
            if (need.kind == Need::kScience) ofAlliance("115397", "alliance_science.png", allianceState().scienceLevels());
            if (need.kind != Need::kItem) continue;
            const int given = territories().getLockTerritoryData(id, std::to_string(need.what), level);
            const auto give = [id, item = need.what, missing = int(need.amount) - given] {
                const QJAllianceItemInfo* stock = alliances().getAllianceItemInfo(item);
                if (!mayManageTerritory(id)) return;
                if (!stock || stock->count <= 0) return hintOfWar("115461");
                openItemGift(item, std::min(stock->count, missing), id);
            };
            found.push_back({lang("115417", nameOfItem(need.what), amount),
                             CCCommonUtils::getIcon(std::to_string(need.what)),
                             given,
                             need.amount,
                             give});
        }
    if (const MainLevel main = neededMainLevel(*record); main.level > 0 && !isUnlocked)
        found.push_back({lang(main.title, main.level), main.icon + ".png", territories().getMainLevel(), main.level});
    if (isUnlocked && info.pointId <= 0)
        for (const Need& need : placingPrice(*record)) {
            const auto help = [kind = kinds[need.what], amount = int(std::min<long long>(need.amount, INT_MAX))] {
                const int open = kind == Reward::kStone  ? buildings().getStoneOpenLv()
                                 : kind == Reward::kIron ? buildings().getIronOpenLv()
                                                         : 0;
                if (buildings().getMainCityLv() < open) return hintOfWar("115423", std::to_string(open));
                popups().removeLastPopupView();  // this list, which would cover the items
                openResourceItems(kind, {{kind, amount}});
            };
            found.push_back({textOf(need),
                             resources[need.what][1],
                             QJTerritoryController::getResoureConditionVaule()[need.what],
                             need.amount,
                             help,
                             true});
        }
    std::ranges::stable_partition(found, [](const Condition& condition) { return !condition.isMet(); });
    return found;
}

class QJTerritoryUnlockTipsCell : public LayoutCell<QJTerritoryUnlockTipsCell> {
public:
    bool init() override { return load("QJTerritoryUnlockTipsCell"); }
    void setData(const Condition& condition) {
        m_condition = condition;
        icon(m_iconPosition, condition.picture, 70);
        m_lockLabel->setString(condition.text);
        const auto write = [&](long long amount) { return condition.isResource ? written::brief(amount) : written::count(amount); };
        m_conditionLabel->setString(write(condition.have) + "/" + write(condition.need));
        const double share = double(condition.have) / double(std::max(1LL, condition.need));
        m_bar->setScaleX(float(share >= 1 ? 1 : std::clamp(share, 0., 0.95)));
        m_contriBtn->setVisible(condition.help && !condition.isMet());
        CCCommonUtils::setButtonTitle(m_contriBtn, lang(condition.isResource ? "102153" : "territory_give"));
        m_metSprite->setVisible(condition.isMet());
    }

private:
    void onContriBtnClick() { std::function<void()>(m_condition.help)(); }
    BIND_ALL(m_iconPosition, m_lockLabel, m_bar, m_conditionLabel, m_contriBtn, m_metSprite, onContriBtnClick);
    CCSafeObject<Node> m_iconPosition, m_bar, m_metSprite;
    CCSafeObject<CCLabelVQ> m_lockLabel, m_conditionLabel;
    CCSafeObject<ControlButton> m_contriBtn;
    Condition m_condition;
};

class QJTerritoryUnlockTipsView : public PopupBaseView {
public:
    static QJTerritoryUnlockTipsView* create(const std::string& id) { return make<QJTerritoryUnlockTipsView>(id); }
    using PopupBaseView::init;
    bool init(const std::string& id) {
        m_id = id;
        if (!territories().getTerritoryInfo(id) || !load("QJTerritoryUnlockTipsView", {common(19)})) return false;
        closeOutside(m_spr9Bg);
        closeWithout([id] { return hasNeeds(*territories().getTerritoryInfo(id)); });
        m_list.make(m_conditionList, {530, 104}, nullptr, {.empty = "115384", .plate = m_spr9Bg});
        m_observers.on({notice::territoryUpdated, notice::resourcesChanged}, [this] { updateCellData(); });
        m_observers.on(notice::territoryContributed,
                       [this](Dictionary* reply) { reply->has("territory") ? closeSelf() : updateCellData(); });
        updateCellData();
        return true;
    }

private:
    void updateCellData() {
        if (isOutlived()) return closeSelf();
        const AllianceTerritoryInfo& info = *territories().getTerritoryInfo(m_id);
        const bool isUnlocked = info.fromServer && !info.fromConfig;
        m_titleLabel->setString(info.name);
        m_tipLabel->setString(isUnlocked && info.pointId <= 0        ? lang("115444")
                              : territories().getNextLevel(m_id) < 2 ? lang("115398")
                                                                     : lang("115421", info.name));
        m_list.show(conditionsOf(info));
    }
    BIND_ALL(m_spr9Bg, m_titleLabel, m_tipLabel, m_conditionList);
    CCSafeObject<Node> m_spr9Bg, m_conditionList;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_tipLabel;
    std::string m_id;
    ListOf<QJTerritoryUnlockTipsCell> m_list;
    Observers m_observers{this};
};

// --- all buildings

struct Placing {
    std::string id;
    int tile = 0;
};
void beginPlacing(const Placing& placing) {
    const AllianceTerritoryInfo* info = territories().getTerritoryInfo(placing.id);
    if (!info || !player().isInSelfServer()) return;
    territories().addCreateTerritory(placing.tile, placing.id);
    showOnWorldMap(placeAt(placing.tile), {.placeAt = placing.tile, .territory = info->uid});
}

class QJAllianceTerritoryCell : public LayoutCell<QJAllianceTerritoryCell> {
public:
    bool init() override { return load("QJAllianceTerritoryCell"); }
    void setData(const std::string& id, int tile) {
        const AllianceTerritoryInfo* info = territories().getTerritoryInfo(id);
        m_id = id;
        m_tile = tile;
        m_left.stop();
        if (!info) return;
        setName("territory:" + id);
        const bool isUnlocked = info->fromServer && !info->fromConfig, isPlaced = isUnlocked && info->pointId > 0;
        territories().addSpriteNode(id, m_iconNode, 84);
        CCCommonUtils::setAllSpriteGray(m_iconNode, !isUnlocked);
        m_closedPlate->setVisible(!isUnlocked);
        m_padlock->setVisible(!isUnlocked);
        m_nameLabel->setString(info->name +
                               (QJTerritoryController::isUpgrade(id) && info->level > 0 ? "  " + written::level(info->level) : ""));
        m_defLabel->setString(isPlaced ? lang("115345", written::count(info->curDef)) : "");
        m_coordNode->setVisible(isPlaced);
        m_placeBtn->setVisible(isUnlocked && !isPlaced);
        m_btnFunction->setVisible(!m_placeBtn->isVisible() && info->type != kAllianceResourceTile);
        m_lockBtn->setVisible(!isUnlocked || (isPlaced && hasNeeds(*info)));
        if (isPlaced) {
            const worldGrid::Place place = placeOfAlliance(info->pointId);
            m_coordLabel->setString(placeText(place));
            TapArea::over(m_coordNode, {{0, -16}, {190, 62}}, [place] { showOnWorldMap(place, true); })->setSwallowsTouches(true);
            m_statPlaceLabel->setString(QJTerritoryController::getTerritoryStateName(info->level, info->stat));
        } else if (!isUnlocked) m_statPlaceLabel->setString(lang("115359"));
        else showPlacing(*info);
        arrange();
    }

private:
    void arrange() {  // one button stands in the row's middle, two above each other
        centreBlock({m_placeBtn, m_btnFunction, m_lockBtn});
        centreBlock({m_nameLabel, m_statPlaceLabel, m_defLabel, m_coordNode}, 2);
    }
    void showPlacing(const AllianceTerritoryInfo& info) {
        const bool isAffordable = QJTerritoryController::isResoureCondition(m_id);
        const auto ready = [this, isAffordable] {
            m_statPlaceLabel->setString(lang(isAffordable ? "115384" : "115444"));
            std::vector<std::string> price;
            for (const Need& need : placingPrice(*QJTerritoryController::getTerritoryConfigData(m_id))) price.push_back(textOf(need));
            m_defLabel->setString(fmt::format("{}", fmt::join(price, "  ")));
            m_placeBtn->setEnabled(isAffordable);
            m_lockBtn->setVisible(!isAffordable);
            arrange();
        };
        const int wait = int(info.cdTime - data().getTimeStamp());
        if (wait <= 0) return ready();
        m_placeBtn->setEnabled(false);
        m_left.start([this](int seconds) { m_statPlaceLabel->setString(lang("115448") + " " + written::countdown(seconds)); },
                     data().getWorldTime() + wait,
                     ready);
    }
    void onPlaceBtnClick() {
        if (!isBarredByWar() && mayManageTerritory(m_id)) beginPlacing({m_id, m_tile});
    }
    void onButtonFunction() { openTerritoryEffects(m_id); }
    void onLockClick() { openTerritoryNeeds(m_id); }

    BIND_ALL(m_closedPlate, m_padlock, m_iconNode, m_nameLabel, m_statPlaceLabel, m_defLabel, m_coordNode, m_coordLabel, m_placeBtn,
             m_btnFunction, m_lockBtn, onPlaceBtnClick, onButtonFunction, onLockClick);
    CCSafeObject<Node> m_closedPlate, m_padlock, m_iconNode, m_coordNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_statPlaceLabel, m_defLabel, m_coordLabel;
    CCSafeObject<ControlButton> m_placeBtn, m_btnFunction, m_lockBtn;
    std::string m_id;
    int m_tile = 0;
    Countdown m_left{this};
};

// A kind of field that the station can have in its range: Food, Fuel, Steel, Alloy.
class QJAddResCell : public LayoutCell<QJAddResCell> {
public:
    bool init() override { return load("QjResAddCellNew"); }
    void setData(int kind) {
        constexpr const char* pictures[] = {
            "quest_Farm_icon1.png", "quest_Sawmill_icon1.png", "quest_Iron Mine_icon1.png", "quest_Mithril Mine_icon1.png"};
        m_info = objectIn(territories().resAddInfoMap, kind);
        setVisible(m_info);
        if (!m_info) return;
        setName(fmt::format("field:{}", kind));
        icon(m_icon, pictures[kind], 80);
        m_lvLb->setString(written::level(m_info->level));
        m_numLb->setString(fmt::format("{}/{}", m_info->buildNum, m_info->buildNumLimit));
        m_costLb->setString(written::count(m_info->costStone));
        m_costLb->setColor(stones()->count < m_info->costStone ? palette::red : palette::bone);
        CCCommonUtils::setButtonSprite(m_btn, refusal() ? "btn_dark.png" : "btn_green.png");  // dark, it still tells why
    }

private:
    // The map knows it better, where it shows it.
    static bool stationStands() {
        const AllianceTerritoryInfo* station = territories().getTerritoryInfo(kStation);
        const WorldCityInfo* tile = world().getWorldCityInfo(territories().resAddIndex);
        const bool isOnMap = tile && tile->type == kAllianceResourceTile;
        return (isOnMap ? tile->territory.state : station ? station->stat : kBuilding) > kHalted;
    }
    const char* refusal() const {  // a text key; null: one may be placed
        if (ownAlliance().rank < QJTerritoryController::getOpenTerritoryRank(kStation)) return "115286";
        if (!stationStands()) return "115481";
        if (stones()->count < m_info->costStone) return "115479";
        return m_info->buildNum < m_info->buildNumLimit ? nullptr : "115478";
    }
    void onBtnClick() {
        if (isBarredByWar()) return;
        if (const char* why = refusal()) return hintOfWar(why);
        const int tile = territories().resAddIndex;
        if (tile) showOnWorldMap(placeOfAlliance(tile), {.placeAt = tile, .field = m_info->type});
    }
    BIND_ALL(m_icon, m_lvLb, m_numLb, m_costLb, m_btn, onBtnClick);
    CCSafeObject<Node> m_icon;
    CCSafeObject<CCLabelVQ> m_lvLb, m_numLb, m_costLb;
    CCSafeObject<ControlButton> m_btn;
    CCSafeObject<QJAddResInfo> m_info;
};

class QJAllianceTerritoryView : public PopupBaseView {
public:
    enum Tab { kCore, kFunction, kTabs };
    static QJAllianceTerritoryView* create(int tile, bool places, int tab) { return make<QJAllianceTerritoryView>(tile, places, tab); }
    using PopupBaseView::init;
    bool init(int tile, bool places, int tab) {
        if (!load("QJAllianceTerritoryView")) return false;
        m_tile = tile;
        m_places = places;
        StockPanel::in(m_stockNode);
        m_list.make(m_infoList, {608, 150});
        m_tabs.use({m_button1, m_button2}, [this](int) { showRows(); });
        m_tabs.setGuard([](int wanted) { return wanted != kFunction || world().switches.resourceStation || (toast("115359"), false); });
        m_tabs.mark(tab == kFunction && world().switches.resourceStation ? kFunction : kCore);
        hudRecord().help = true;
        m_observers.on(notice::helpWanted, [] { CCCommonUtils::showSingleFAQ("45205"); });
        m_observers.on({notice::territoryUpdated, notice::territoryContributed}, [this] { showRows(); });
        // Research may be all that it lacked.
        m_observers.on({notice::territoryStatusChanged, notice::allianceScienceChanged}, [] {
            if (player().isInAlliance()) (new AllianceTerritoryShowCommand)->sendAndRelease();
        });
        return true;
    }
    void onShown() override {
        setTitleName(lang("115301"));
        if (!player().isInAlliance()) return showRows();
        QJTerritoryController::sendTerritoryShowCommand();
        (new ResLayerCmd)->sendAndRelease();
    }

private:
    void showRows() {
        const WorldCityType type = m_tabs.selected() == kFunction ? kAllianceResourceTile : kTerritoryTile;
        if (type == kTerritoryTile) m_list.add<HeadingRow>(44, lang(m_places ? "115304" : "115303"));
        for (const std::string& id : territories().getTerritoryIDList())
            if (const Dictionary* record = QJTerritoryController::getTerritoryConfigData(id); record->getInt("type") == type)
                m_list.add<QJAllianceTerritoryCell>(150, id, m_tile);
        if (type == kAllianceResourceTile) {
            m_list.add<HeadingRow>(44, lang("115475"));
            for (int kind = 0; kind < 4; ++kind) m_list.add<QJAddResCell>(112, kind);
        }
        m_list.show();
    }
    BIND_ALL(m_infoList, m_stockNode, m_button1, m_button2);
    CCSafeObject<Node> m_infoList, m_stockNode;
    CCSafeObject<ControlButton> m_button1, m_button2;
    int m_tile = 0;
    bool m_places = false;
    MixedList m_list;
    Tabs m_tabs;
    Observers m_observers{this};
};

class QJAddResLayer : public PopupBaseView {
public:
    static QJAddResLayer* create() { return make<QJAddResLayer>(); }
    bool init() override {
        if (!load("QJAddResLayer")) return false;
        StockPanel::in(m_stockNode);
        m_list.make(m_infoList, {608, 112});
        m_observers.on({notice::territoryTilesTold, notice::territoryContributed}, [this] { m_list.show(std::vector{0, 1, 2, 3}); });
        hudRecord().help = true;
        m_observers.on(notice::helpWanted,
                       [] { data().aiServiceSwitch ? ECServiceNative::showSingleFAQ("1838") : CCCommonUtils::showSingleFAQ("45208"); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("115473"));
        QJTerritoryController::sendTerritoryShowCommand();
        (new ResLayerCmd)->sendAndRelease();
    }

private:
    BIND_ALL(m_infoList, m_stockNode);
    CCSafeObject<Node> m_infoList, m_stockNode;
    ListOf<QJAddResCell> m_list;
    Observers m_observers{this};
};
}

PopupBaseView* openItemGift(int itemId, int most, const std::string& towerId) {
    return asDialog(QJDonateResourceView::create(itemId, most, towerId));
}
PopupBaseView* openTerritoryEffects(const std::string& id) { return asPanel(QJTerritoryFunctionView::create(id)); }
PopupBaseView* openTerritoryNeeds(const std::string& id) { return asDialog(QJTerritoryUnlockTipsView::create(id)); }
PopupBaseView* openTerritory(int tile, bool places, int tab) { return asPanel(QJAllianceTerritoryView::create(tile, places, tab)); }
PopupBaseView* openTerritoryStock() { return asPanel(QJAddResLayer::create()); }
