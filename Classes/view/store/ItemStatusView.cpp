// The city's buffs: the list of their kinds, and for one kind the items that start it.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "commands/items/ItemCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/troops/TroopsController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/core/EffectState.h"
#include "records/items/notices.h"
#include "storeKit.h"

namespace {
constexpr int kMarchSizeStatus = 14, kResourceShieldStatus = 18, kSkinStatus = 100, kPrankStatus = 201, kFirstConfiguredStatus = 1000;

struct StatusKind {
    int key;  // "type2" of its items and states
    const char *name, *description, *details;
    const char* picture = nullptr;  // else that of its first item
    bool opens = true;
};
// clang-format off
constexpr StatusKind statusKinds[] = {
    {1,   "101400",   "101440",   "137435"},
    {2,   "101401",   "101421",   "137432"},
    {3,   "101402",   "101422",   "137433"},
    {4,   "101403",   "101423",   "101446"},
    {5,   "101404",   "101424",   ""},
    {6,   "101405",   "101425",   "101447"},
    {7,   "101412",   "101434",   "101449"},
    {8,   "101406",   "101441",   "137434"},
    {9,   "101407",   "101427",   ""},
    {10,  "79000168", "79000169", ""},
    {11,  "101409",   "101429",   ""},
    {12,  "101410",   "101430",   ""},
    {13,  "101411",   "101431",   ""},
    {14,  "101413",   "101442",   "101450"},
    {15,  "101414",   "101436",   "", "skill2_612000.png", false},
    {16,  "101415",   "101437",   "", "501050_status.png", false},
    {18,  "79000168", "79000169", ""},
    {100, "101482",   "101513",   "", "icon_common_decorate.png"},
    {201, "171616",   "171617",   "", "hallowen_joke.png", false},
};
// clang-format on

const StatusKind* statusKindOf(int key) { return firstWith(statusKinds, key, &StatusKind::key); }

std::string aboutStatus(int key, const char* attribute) {
    const auto state = tools().stateMap.find(key);
    return state == tools().stateMap.end() ? "" : CCCommonUtils::getPropById(std::to_string(state->second.stateId), attribute);
}

std::vector<int> goodsOfStatus(int key) {
    std::vector<int> ids;
    for (auto& [id, item] : tools().getTools()) {
        if (item.type2 != key || item.lv > buildings().getMainCityLv() || !item.startsState()) continue;
        const bool onlyWhileHeld = item.type == ToolInfo::kCostlyState || key == kResourceShieldStatus;
        const bool isHiddenSkin = key == kSkinStatus && item.price <= 0 && !tools().runningState(key);
        if (onlyWhileHeld ? item.getCNT() > 0 : !isHiddenSkin) ids.push_back(id);
    }
    std::ranges::stable_sort(ids, {}, [](int id) { return toolOf(id).orderNum; });
    return ids;
}

// Such as a missile's: they have no items.
std::vector<int> configuredStatuses() {
    std::vector<int> keys;
    for (auto& [key, state] : tools().stateMap)
        if (key >= kFirstConfiguredStatus && state.stateId != stateIds::kDoubleGold && effectState().isRunning(state.stateId))
            keys.push_back(key);
    std::ranges::stable_sort(keys, {}, [](int key) { return toInt(aboutStatus(key, "order")); });
    return keys;
}

std::vector<int> listedStatuses() {
    std::vector<int> keys = configuredStatuses();
    if (!CCCommonUtils::checkIsOpenByKey("skin_change_switch") && !goodsOfStatus(kSkinStatus).empty())
        keys.insert(keys.begin(), kSkinStatus);
    for (int key : {1, 2, 3, 4, 6, 7, 8, kMarchSizeStatus, kResourceShieldStatus})
        if (!goodsOfStatus(key).empty()) keys.push_back(key);
    for (auto [state, key] : {std::pair(stateIds::kNoPlunder, 15), {501050, 16}})
        if (effectState().isRunning(state)) keys.push_back(key);
    if (tools().runningState(kPrankStatus)) keys.push_back(kPrankStatus);
    return keys;
}

void showStatusPicture(Node* holder, int key, float size) {
    const StatusKind* kind = statusKindOf(key);
    const std::vector<int> goods = goodsOfStatus(key);
    const bool showsState = !kind || (tools().runningState(key) && (key == kResourceShieldStatus || goods.empty()));
    const char* picture = kind ? kind->picture : nullptr;
    holder->removeAllChildren();
    if (picture) icon(holder, picture, size);
    else if (showsState) {
        icon(holder, tools().getColorSpName(key), size);
        holder->addChild(
            CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(tools().getStateSpName(key), true), int(size * 0.84f), true));
    } else if (!goods.empty()) ItemCell::in(holder, Reward::item(goods.back(), 0), size, {.tip = false});
}

// The layouts' piece `timebar`; unseen while its state doesn't run.
class StatusBar {
public:
    explicit StatusBar(Node* owner) : m_countdown(owner) {}
    void follow(int key, Node* holder, Node* bar, Label* time, Node* glow) {
        const ItemState* state = tools().runningState(key);
        const bool counts = state && state->endTime > 0;
        holder->setVisible(counts);
        m_countdown.stop();
        if (!counts) return;
        if (glow->getChildrenCount() == 0) ParticleController::burst(glow, "Loading_", 3, {}, 0, false);
        auto show = [=, total = std::max(1., (state->endTime - state->startTime) / 1000)](int left) {
            bar->setScaleX(float(std::min(1., left / total)));
            glow->setPositionX(bar->getPositionX() + bar->getScaleX() * bar->getContentSize().width);
            time->setString(lang("105805", written::countdown(left)));
        };
        m_countdown.start(show, data().changeTime(std::ceil(state->endTime / 1000)));
    }

private:
    Countdown m_countdown;
};

bool concernsStatus(const Integer* changed, int key) { return changed->getValue() == key || changed->getValue() == kSkinStatus; }
}

// --- the list

class ItemStatusTypeCell : public LayoutCell<ItemStatusTypeCell> {
public:
    bool init() override {
        if (!load("ItemStatusTypeCell02")) return false;
        play("loop");
        m_observers.on(notice::statesChanged, [this](Integer* changed) {
            if (concernsStatus(changed, m_key)) setData(m_key);
        });
        return true;
    }
    void setData(int key) {
        const StatusKind* kind = statusKindOf(m_key = key);
        setName("status" + std::to_string(key));
        m_nameTxt->setString(lang(kind ? kind->name : aboutStatus(key, "name")));
        m_descTxt->setString(lang(kind ? kind->description : aboutStatus(key, "description")));
        m_sprArrow->setVisible(kind && kind->opens);
        showStatusPicture(m_iconNode, key, 100);
        m_bar.follow(key, m_barNode, m_progress, m_timeTxt, m_glowNode);
        centreBlock({m_nameTxt, m_descTxt, m_barNode});
        m_receiveGlow->setVisible(tools().runningState(key));
    }

private:
    BIND_ALL(m_receiveGlow, m_iconNode, m_nameTxt, m_descTxt, m_barNode, m_progress, m_timeTxt, m_glowNode, m_sprArrow);
    int m_key = 0;
    CCSafeObject<Node> m_receiveGlow, m_iconNode, m_barNode, m_progress, m_glowNode, m_sprArrow;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_descTxt, m_timeTxt;
    StatusBar m_bar{this};
    Observers m_observers{this};
};

class ItemStatusView : public PopupBaseView {
public:
    static ItemStatusView* create() { return make<ItemStatusView>(); }
    bool init() override {
        if (!load("ItemStatusView02", {itemIcons()})) return false;
        m_list.make(m_infoList, {610, 140}, [this](int index) { openRow(m_keys[index]); }, {.empty = "80170011"});
        m_observers.on(notice::statesChanged, [this] { showStates(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("102282"));
        // Without an answer it shows what the login has told.
        (new ShowStatusItemCommand)->fills(m_list)->atEnd(this, [this] { showStates(); })->sendAndRelease();
    }

private:
    BIND_ALL(m_infoList);
    void showStates() { m_list.show(m_keys = listedStatuses()); }
    static void openRow(int key) {
        if (const StatusKind* kind = statusKindOf(key); kind && kind->opens) openItemStatus(key, true);
    }
    std::vector<int> m_keys;
    CCSafeObject<Node> m_infoList;
    ListOf<ItemStatusTypeCell> m_list;
    Observers m_observers{this};
};

// --- one kind

class UseItemStatusView : public ItemListWindow {
public:
    static UseItemStatusView* create(const StatusKind* kind, bool fromList) { return make<UseItemStatusView>(kind, fromList); }
    using PopupBaseView::init;
    bool init(const StatusKind* kind, bool fromList);
    HudMode hudMode() const override { return HudMode::store; }
    void onShown() override {
        setTitleName(lang(m_kind->name));
        refreshItems();
    }
    void use(int itemId) override;
    void buy(int itemId) override;
    void dress(UseToolCell& cell, int itemId) override {
        if (isForOneMarch(itemId)) cell.setChosen(marchTroops().getSelectArmyMaxItem() == itemId);
    }

private:
    BIND_ALL(m_infoList, m_icon, m_descriptionText, m_timeNode, m_bar, m_timeLabel, m_glowNode);
    static bool isForOneMarch(int itemId) { return toolOf(itemId).type == 16 || toolOf(itemId).type == 23; }
    std::vector<int> listedItems() override;
    void refreshItems() override;
    void afterPrisonersQuestion(int itemId, std::function<void()> go);
    void afterStateQuestion(int itemId, std::function<void()> go);
    void buyAndUse(int itemId);

    const StatusKind* m_kind = nullptr;
    bool m_fromList = false;
    CCSafeObject<Node> m_icon, m_timeNode, m_bar, m_glowNode;
    CCSafeObject<CCLabelVQ> m_descriptionText, m_timeLabel;
    StatusBar m_time{this};
};

bool UseItemStatusView::init(const StatusKind* kind, bool fromList) {
    if (!load("UseItemStatusView", {itemIcons()})) return false;
    m_kind = kind;
    m_fromList = fromList;
    m_descriptionText->setString(lang(*kind->details ? kind->details : kind->description));
    makeList();
    m_observers.on("msg.select.army.max.item", [this] {
        refreshItems();
        popups().waitForPause();  // the same button now takes it back
    });
    m_observers.on(notice::statesChanged, [this](Integer* changed) {
        if (concernsStatus(changed, m_kind->key)) refreshItems();
    });
    return true;
}

std::vector<int> UseItemStatusView::listedItems() {
    std::vector<int> ids;
    if (m_kind->key == kMarchSizeStatus && (!m_fromList || CCCommonUtils::checkIsOpenByKey("city_buff_marchitem")))
        for (auto& [id, item] : tools().getTools())
            if (isForOneMarch(id) && item.getCNT() > 0) ids.push_back(id);
    std::ranges::stable_sort(ids, {}, [](int id) { return toolOf(id).orderNum; });
    std::ranges::copy_if(goodsOfStatus(m_kind->key), std::back_inserter(ids), [](int id) {
        return (toolOf(id).price > 0 || toolOf(id).getCNT() > 0) &&
               (QJCommonUtils::isInMergeServer() || !QJCommonUtils::isMergerProtItem(id));
    });
    return ids;
}

void UseItemStatusView::refreshItems() {
    showStatusPicture(m_icon, m_kind->key, 84);
    m_time.follow(m_kind->key, m_timeNode, m_bar, m_timeLabel, m_glowNode);
    placeList(m_timeNode->getPositionY() + (m_timeNode->isVisible() ? -10 : m_timeNode->getContentSize().height + 6));
    ItemListWindow::refreshItems();
}

void UseItemStatusView::afterPrisonersQuestion(int itemId, std::function<void()> go) {
    if (tools().isProtectTool(itemId) && holdsPrisoners()) ask("78000190", std::move(go));
    else go();
}

void UseItemStatusView::afterStateQuestion(int itemId, std::function<void()> go) {
    if (!tools().checkUseStateTool(itemId, live(go))) go();
}

void UseItemStatusView::use(int itemId) {
    if (isForOneMarch(itemId)) {
        marchTroops().setSelectArmyMaxItem(marchTroops().getSelectArmyMaxItem() == itemId ? 0 : itemId);
        return postNotification("msg.select.army.max.item");
    }
    if (!tools().mayBuyAndUse(itemId)) return;
    afterPrisonersQuestion(itemId, [=, this] { afterStateQuestion(itemId, [=, this] { waitFor(sendItemUse(itemId, 1, true)); }); });
}

void UseItemStatusView::buy(int itemId) {
    if (!tools().mayBuyAndUse(itemId)) return;
    auto agreed = [=, this] { afterPrisonersQuestion(itemId, [=, this] { buyAndUse(itemId); }); };
    afterStateQuestion(itemId, [=, this] { confirmOneItem(itemId, live(agreed)); });
}

void UseItemStatusView::buyAndUse(int itemId) {
    if (CCCommonUtils::checkIsOpenByKey("buy_and_use")) return void(waitFor(tools().buyAndUseTool(itemId)));
    if (CommandBase* request = tools().mayBuyAndUse(itemId) ? sendItemPurchase(itemId, 1, "UseItemStatusView") : nullptr)
        waitFor(request)->then(holding(itemId, [](int id) { sendItemUse(id, 1, true); }));
}

PopupBaseView* openItemStatusList() { return asPanel(ItemStatusView::create()); }

PopupBaseView* openItemStatus(int key, bool fromStatusList) {
    const StatusKind* kind = statusKindOf(key);
    return kind ? asPanel(UseItemStatusView::create(kind, fromStatusList)) : nullptr;
}
