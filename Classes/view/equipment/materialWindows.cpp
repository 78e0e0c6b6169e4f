// Materials and gems: merging them, making them in the Armory, and where to get what is missing.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "equipmentParts.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/equipment/MaterialMakeInfo.h"
#include "records/equipment/notices.h"
#include "records/heroes/notices.h"
#include "records/items/notices.h"
#include "records/queue/notices.h"
#include "records/queue/queueTypes.h"
#include "view/items/BatchItemCell.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/store/storeKit.h"

// --- merging

struct MergeKind {
    int type, needed, topGrade;
    Supply supply;
    const char *layout, *title, *getMore;
};
constexpr MergeKind mergeKinds[] = {
    {7, 4, 6, Supply::materials, "equipmentSynthesisView", "77100037", "77100027"},
    {9, 3, 12, Supply::gems, "equipmentSynthesisGemView", "77100036", "77100016"},
};

class EquipmentSynthesisView : public PopupBaseView {
public:
    static EquipmentSynthesisView* create(int type, int itemId) { return make<EquipmentSynthesisView>(type, itemId); }
    using PopupBaseView::init;
    bool init(int type, int itemId);
    void onShown() override {
        setTitleName(lang(m_kind->title));
        refresh();
    }

private:
    BIND_ALL(m_slotRow, m_resultNode, m_new_equipment_label, m_lacking_label, m_nodeParts, m_synBtn, m_synBtn_all, m_buyBtn, onSynBtnClick,
             onSynAllBtnClick, onBuyBtnClick);
    void refresh();
    void merge(bool all);
    void onSynBtnClick() { merge(false); }
    void onSynAllBtnClick() { merge(true); }
    void onBuyBtnClick() { openSupply(m_kind->supply, m_kind->supply == Supply::materials ? m_item : 0); }

    const MergeKind* m_kind = nullptr;
    int m_item = 0;  // stays chosen while the strip is filled anew
    std::vector<int> m_grades;
    CCSafeObject<Node> m_slotRow, m_resultNode, m_nodeParts;
    CCSafeObject<CCLabelVQ> m_new_equipment_label, m_lacking_label;
    CCSafeObject<ControlButton> m_synBtn, m_synBtn_all, m_buyBtn;
    Observers m_observers{this};
};

bool EquipmentSynthesisView::init(int type, int itemId) {
    m_kind = std::ranges::find(mergeKinds, type, &MergeKind::type);
    if (m_kind == std::end(mergeKinds) || !load(m_kind->layout, {common(26), equipIcons(), itemIcons()})) return false;
    const int series = goods(itemId).seriesId;
    m_item = itemId;
    m_grades = type == ToolInfo::kPart ? equipment().getPartsList(series) : equipment().getMetasList(series);
    CCCommonUtils::setButtonTitle(m_buyBtn, lang(m_kind->getMore));
    m_observers.on(notice::toolsChanged, [this] { refresh(); });
    return !m_grades.empty();
}

void EquipmentSynthesisView::refresh() {
    const int held = goods(m_item).getCNT(), grade = goods(m_item).color;
    const bool isTop = grade >= m_kind->topGrade, isEnough = held >= m_kind->needed;
    m_slotRow->removeAllChildren();
    const float step = m_slotRow->getContentSize().width / float(m_kind->needed);
    for (int i = 0; i < m_kind->needed; ++i) {
        Node* place = Node::create();
        place->setName(fmt::format("slot{}", i + 1));
        place->setPosition(step * (i + 0.5f), m_slotRow->getContentSize().height / 2);
        m_slotRow->addChild(place);
        const bool isFilled = i < held;
        ItemLook look{.counted = false, .gray = !isFilled};
        if (!isFilled) look.tapped = [this] { onBuyBtnClick(); };
        ItemCell::in(place, Reward::item(m_item, 0), 108, look);
    }
    m_resultNode->removeAllChildren();
    if (!isTop) ItemCell::in(m_resultNode, Reward::item(m_item + 1, 0), 120, {.gray = !isEnough});
    m_new_equipment_label->setString(isTop ? "" : goods(m_item + 1).getName() + "  " + lang("115422", grade + 1));
    m_lacking_label->setString(isTop ? lang("77100040") : isEnough ? "" : lang("77100038"));
    for (ControlButton* button : {m_synBtn.get(), m_synBtn_all.get()}) button->setEnabled(isEnough && !isTop);

    Rewards strip;
    for (int item : m_grades) strip.push_back(Reward::item(item, 0));
    m_nodeParts->removeAllChildren();
    constexpr int kInRow = 6;
    constexpr float kRow = 112;
    const Size room = m_nodeParts->getContentSize();
    const float width = room.width / kInRow, height = kRow * float((strip.size() + kInRow - 1) / kInRow);
    addPlate(m_nodeParts, "label_bg.png", {{0, room.height - height}, {room.width, height}});
    for (size_t i = 0; i < strip.size(); ++i) {
        Node* place = Node::create();
        place->setName(fmt::format("grade{}", i + 1));
        place->setPosition(width * (i % kInRow + 0.5f), room.height - kRow * (i / kInRow + 0.5f));
        m_nodeParts->addChild(place);
        const int item = m_grades[i];
        Node* cell = ItemCell::in(place, strip[i], 92, {.tapped = [this, item] {
                                      m_item = item;
                                      refresh();
                                  }});
        if (goods(item).getCNT() == 0) {
            cell->setCascadeOpacityEnabled(true);
            cell->setOpacity(110);
        }
        addText(place, "count", {36, -32}, {.font = 20, .anchor = 1})->setString(std::to_string(goods(item).getCNT()));
        if (item != m_item) continue;
        Sprite* frame = Sprite::createWithSpriteFrameName("sel_general.png");
        CCCommonUtils::setSpriteMaxSize(frame, 104, true);
        place->addChild(frame, 5);
    }
}

void EquipmentSynthesisView::merge(bool all) {
    const int times = all ? goods(m_item).getCNT() / m_kind->needed : 1;
    CommandBase* request =
        m_kind->type == ToolInfo::kPart ? equipment().compoundParts(m_item, all) : equipment().startMaterialCreate(m_item, all);
    request->busy(all ? m_synBtn_all : m_synBtn)->then(this, [this, times, next = m_item + 1] {
        ParticleController::burst(m_resultNode, "ScienceOut_", 6);
        CCCommonUtils::flyHint("", "", lang("77100065", goods(next).getName(), times), 0, 2);
        refresh();
    });
}

PopupBaseView* openMerging(int type, int itemId) { return asPanel(EquipmentSynthesisView::create(type, itemId)); }

// --- where to get what is missing

class EquipMaterialsPlugInRandomListView : public ItemListWindow {
public:
    static EquipMaterialsPlugInRandomListView* create(Supply kind, int itemId, const std::string& heroId) {
        return make<EquipMaterialsPlugInRandomListView>(kind, itemId, heroId);
    }
    using PopupBaseView::init;
    bool init(Supply kind, int itemId, const std::string& heroId);
    void onShown() override;
    void use(int itemId) override;
    void buy(int itemId) override;

private:
    BIND_ALL(m_infoList, m_recruitmentLabel);
    bool isOfItem() const { return m_kind != Supply::materials && m_kind != Supply::gems; }
    std::vector<int> listedItems() override;
    std::vector<BatchItemCell::Bundle> bundles() const;
    void showLabel();
    Supply m_kind{};
    int m_item = 0;
    std::string m_heroId;
    CCSafeObject<CCLabelVQ> m_recruitmentLabel;
    ListOf<BatchItemCell> m_offers;
};

bool EquipMaterialsPlugInRandomListView::init(Supply kind, int itemId, const std::string& heroId) {
    m_kind = kind;
    m_item = itemId;
    m_heroId = heroId;
    if (!load("QJUseResToolView", {itemIcons(), equipIcons()})) return false;
    if (isOfItem()) m_offers.make(m_infoList, BatchItemCell::kSize);
    else makeList();
    m_observers.on({notice::toolsChanged, notice::resourcesChanged, notice::heroGained}, [this] { showLabel(); });
    return true;
}

void EquipMaterialsPlugInRandomListView::onShown() {
    setTitleName(m_kind == Supply::heroItem ? lang("7801000") : lang("77113006", isOfItem() ? goods(m_item).getName() : lang("77100002")));
    showLabel();
    if (isOfItem()) m_offers.show(bundles());
    else refreshItems();
}

void EquipMaterialsPlugInRandomListView::showLabel() {
    const std::string needed = m_heroId.empty() ? "" : CCCommonUtils::getPropById(m_heroId, "num");
    std::string text = m_item > 0 ? written::titled(goods(m_item).getNameWithoutLv(), written::count(goods(m_item).getCNT())) : "";
    if (!isOfItem() && m_item > 0)
        text = written::titled(goods(m_item).getNameWithoutLv(), written::count(equipment().getSeriesMateCount(goods(m_item).seriesId)));
    if (m_kind == Supply::heroCard && CCCommonUtils::isRecruitAdjutant(m_heroId)) text = lang("200537");
    else if (m_kind == Supply::heroCard && !needed.empty())
        text = lang("104911", goods(m_item).getName(), written::count(goods(m_item).getCNT()), needed);
    m_recruitmentLabel->setString(text);
}

std::vector<BatchItemCell::Bundle> EquipMaterialsPlugInRandomListView::bundles() const {
    const ToolInfo& item = goods(m_item);
    if (m_kind == Supply::heroItem)
        return item.price > 0 ? std::vector<BatchItemCell::Bundle>{{m_item, 1, item.price}} : std::vector<BatchItemCell::Bundle>();
    std::vector<BatchItemCell::Bundle> all;
    for (auto& offer : CCCommonUtils::splitString(item.sales, "|"))
        if (const auto parts = CCCommonUtils::splitString(offer, ";"); parts.size() == 2)
            all.push_back({m_item, toInt(parts[0]), float(toDouble(parts[1])), true, m_kind == Supply::heroCard});
    return all;
}

std::vector<int> EquipMaterialsPlugInRandomListView::listedItems() {
    std::vector<int> items;
    if (m_item > 0) {
        for (auto& id : CCCommonUtils::splitString(CCCommonUtils::getPropById(std::to_string(m_item), "para"), ";"))
            if (toInt(id) > 0) items.push_back(toInt(id));
        return items;
    }
    for (int id : tools().typeMap[ToolInfo::kChest]) {
        const ToolInfo& chest = goods(id);
        if (chest.type2 == int(m_kind) && chest.price > 0 && (buildings().getMainCityLv() >= chest.lv || chest.getCNT() > 0))
            items.push_back(id);
    }
    return items;
}

void EquipMaterialsPlugInRandomListView::use(int itemId) {
    if (goods(itemId).getCNT() == 1) waitFor(sendItemUse(itemId, 1));
    else openToolNumSelect(itemId);
}

void EquipMaterialsPlugInRandomListView::buy(int itemId) {
    constexpr int kMostChests = 100;  // they are all opened at once
    Purchase purchase = Purchase::ofItem(itemId);
    purchase.most = std::min(purchase.most, kMostChests);
    purchase.description = lang("102371");
    purchase.buy = [itemId](int count) -> CommandBase* {
        CommandBase* request = sendItemPurchase(itemId, count, "EquipMaterialsPlugInRandomListView");
        return request ? request->then(holding(itemId, [](int id) { sendItemUse(id, goods(id).getCNT()); })) : nullptr;
    };
    confirmPurchase(std::move(purchase));
}

PopupBaseView* openSupply(Supply kind, int itemId, const std::string& heroId) {
    return asPanel(EquipMaterialsPlugInRandomListView::create(kind, itemId, heroId));
}

// --- making materials

constexpr const char* kChosenSuit = "SelectSuitId";  // behind the player's uid

class MaterialSuitCell : public LayoutCell<MaterialSuitCell> {
public:
    bool init() override { return load("MaterialSynthnesisCell1"); }
    void setData(const Dictionary* suit, bool isChosen, bool isLocked) {
        icon(m_picNode, suit->getString("icon") + ".png", 62);
        if (isLocked) CCCommonUtils::setAllSpriteGray(m_picNode, true);
        m_boxName->setString(lang(suit->getString("name")));
        m_use->setVisible(isChosen);
        m_lockNode->setVisible(isLocked);
    }

private:
    BIND_ALL(m_picNode, m_boxName, m_use, m_lockNode);
    CCSafeObject<Node> m_picNode, m_use, m_lockNode;
    CCSafeObject<CCLabelVQ> m_boxName;
};

class MaterialSynthesisView : public PopupBaseView {
public:
    static MaterialSynthesisView* create(bool speedUp) { return make<MaterialSynthesisView>(speedUp); }
    using PopupBaseView::init;
    bool init(bool speedUp);
    void onShown() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchMoved(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;
    void onTouchCancelled(Touch*, Event*) override {
        endDrag();
        showQueue();
    }

private:
    static constexpr int kForgingItems = 8, kMost = 4;
    BIND_ALL(m_infoList1, m_boundingBox, m_collectNode, m_materialItem, m_timeText, m_speedBtn, m_infoList2, m_flyNode, m_detailName,
             m_detailLabel, m_itemRow, onSpeedClick, onEquipBagBtnClick);

    int armoryLevel() const { return buildings().getFunbuildById(m_armory)->level; }
    bool isLocked(const Dictionary& suit) const { return suit.getInt("unlock") > armoryLevel(); }
    void choose(int index);
    void showMaterials();
    void showQueue();
    void fillPlace(Node* place, int index, int item);
    void collect();
    void buyPlace();
    int placeUnder(Touch* touch) const;  // 0: what is being made; -1: none
    void endDrag();
    void onSpeedClick() {
        if (m_qid != QUEUE_NONE) openPanel(AcceleratePropsView::create(kForgingItems, m_armory, m_qid));
    }
    void onEquipBagBtnClick() { openWarehouse(false, true); }

    int m_armory = 0, m_qid = QUEUE_NONE, m_dragged = -1, m_dropped = 0;
    std::vector<CCSafeObject<Dictionary>> m_suits;
    int m_suit = 0;
    std::vector<int> m_materials, m_orders;
    std::vector<Node*> m_places;
    CCSafeObject<Node> m_infoList1, m_boundingBox, m_collectNode, m_materialItem, m_infoList2, m_flyNode, m_itemRow;
    CCSafeObject<CCLabelVQ> m_timeText, m_detailName, m_detailLabel;
    CCSafeObject<ControlButton> m_speedBtn;
    ListOf<MaterialSuitCell> m_list;
    Countdown m_timeLeft{this};
    Observers m_observers{this};
};

bool MaterialSynthesisView::init(bool speedUp) {
    m_armory = buildings().getMaxLvBuildByType(buildingTypes::kArmory);
    if (!buildings().getFunbuildById(m_armory) || !load("MaterialSynthesisView", {common(26), equipIcons(), itemIcons()})) return false;
    for (Dictionary* suit : equipment().getSuitEquipDataList())
        if (!suit->getString("materialSeriesId").empty() && CCCommonUtils::isOnlineServerId(suit->getString("is_visible")))
            m_suits.emplace_back(suit);
    if (m_suits.empty()) return false;
    std::ranges::stable_sort(m_suits, {}, [](auto& suit) { return suit->getInt("unlock"); });
    const std::string stored = UserDefault::getInstance().getStringForKey(player().uid + kChosenSuit);
    for (size_t i = 0; i < m_suits.size(); ++i)
        if (m_suits[i]->getString("id") == stored && !isLocked(*m_suits[i])) m_suit = int(i);
    m_list.make(m_infoList1, {200, 116}, [this](int index) { choose(index); }, {.horizontal = true});
    hudRecord().resources = true;
    setTouchEnabled(true);
    m_observers.on({notice::materialMade, notice::materialSlotBought, notice::queueTimeChanged}, [this] { showQueue(); });
    if (speedUp) {
        showQueue();
        onSpeedClick();
    }
    return true;
}

void MaterialSynthesisView::onShown() {
    setTitleName(lang("equip_making"));
    choose(m_suit);
    showQueue();
}

void MaterialSynthesisView::choose(int index) {
    if (isLocked(*m_suits[index])) return tell("79022113", m_suits[index]->getString("unlock"));
    m_suit = index;
    UserDefault::getInstance().setStringForKey(player().uid + kChosenSuit, m_suits[index]->getString("id"));
    m_list.show(int(m_suits.size()),
                [this](MaterialSuitCell* cell, int i) { cell->setData(m_suits[i], i == m_suit, isLocked(*m_suits[i])); });
    showMaterials();
}

void MaterialSynthesisView::showMaterials() {
    m_materials.clear();
    for (auto& item : CCCommonUtils::splitString(m_suits[m_suit]->getString("materialSeriesId"), "|")) m_materials.push_back(toInt(item));
    m_itemRow->removeAllChildren();
    const float step = m_itemRow->getContentSize().width / float(std::max<size_t>(kMost, m_materials.size()));
    for (size_t i = 0; i < m_materials.size(); ++i) {
        Node* place = Node::create();
        place->setName(fmt::format("material{}", i + 1));
        place->setContentSize({144, 180});
        place->setAnchorPoint({0.5f, 0.5f});
        place->setPosition(step * (i + 0.5f), m_itemRow->getContentSize().height / 2);
        m_itemRow->addChild(place);
        Node* picture = Node::create();
        picture->setPosition(72, 108);
        place->addChild(picture);
        ItemCell::in(picture, Reward::item(m_materials[i], 0), 128, {.tip = false});
        addText(place, "time", {72, 20}, {.font = 22, .color = palette::dim, .anchor = 0.5f})
            ->setString(written::countdown(toInt(goods(m_materials[i]).para3)));
    }
}

void MaterialSynthesisView::showQueue() {
    m_qid = queues().getMinTimeQidByType(queueTypes::kMaterials);
    const QueueInfo* queue = queues().getQueueInfoById(m_qid);
    m_orders.clear();
    if (queue)
        for (auto& item : CCCommonUtils::splitString(queue->allianceId, ";")) m_orders.push_back(toInt(item));

    m_materialItem->removeAllChildren();
    if (!m_orders.empty()) ItemCell::in(m_materialItem, Reward::item(m_orders[0], 0), 110);
    m_infoList2->removeAllChildren();
    m_places.clear();
    const int most = std::max(2, shownCount(materialMakeInfo().makeMaxNum));
    const float step = m_infoList2->getContentSize().width / float(most - 1);
    for (int index = 1; index < most; ++index) {
        Node* place = Node::create();
        place->setName(fmt::format("place{}", index));
        place->setContentSize({std::min(step, 108.f), 108});
        place->setAnchorPoint({0.5f, 0.5f});
        place->setPosition(step * (index - 0.5f), m_infoList2->getContentSize().height / 2);
        m_infoList2->addChild(place);
        m_places.push_back(place);
        fillPlace(place, index, index < int(m_orders.size()) ? m_orders[index] : 0);
    }

    m_timeText->setString("");
    m_timeLeft.stop();
    m_speedBtn->setVisible(queue && queue->isBusy(data().getWorldTime()));
    if (queue && queue->finishTime > data().getWorldTime()) m_timeLeft.start(m_timeText, queue->finishTime, [this] { collect(); });
    else if (queue) collect();
}

void MaterialSynthesisView::fillPlace(Node* place, int index, int item) {
    Node* middle = Node::create();
    middle->setPosition(Vec2(place->getContentSize()) / 2);
    place->addChild(middle);
    const bool isLocked = index >= materialMakeInfo().unlockMaterialNum;
    addPlate(middle, "bgKuang_3.png", {{-50, -50}, Size(100, 100)});
    if (isLocked) {
        Node* lock = Node::create();
        middle->addChild(lock);
        icon(lock, "build_lock.png", 48);
        TapArea::over(place, [this] { buyPlace(); });
    }
    if (!item) return;
    ItemCell::in(middle, Reward::item(item, 0), 92);
    Sprite* cancel = Sprite::createWithSpriteFrameName("red_no.png");
    cancel->setName("cancel");
    cancel->setPosition(34, 34);
    middle->addChild(cancel, 6);
    TapArea::over(cancel, [index, place] {
        popups().waitForPause();  // the next order comes up there
        equipment().cancelMaterial(index)->busy(place);
    })->setSwallowsTouches(true);
}

// Once by itself; who refuses leaves the job to the next tap on the Armory.
void MaterialSynthesisView::collect() {
    if (m_qid != QUEUE_NONE) queues().autoHavestMateTool(std::exchange(m_qid, QUEUE_NONE), m_armory);
}

void MaterialSynthesisView::buyPlace() {
    const int price = int(materialMakeInfo().getCostByunlockMaterialNum());
    if (price < 0) return;
    askText(
        lang("79022098", written::count(price)),
        [this, price] {
            if (player().gold < price) return void(YesNoDialog::gotoPayTips());
            equipment().buyMaterialPlace()->busy(m_infoList2);
        },
        price);
}

// --- dragging a material onto the places, each of which orders one

int MaterialSynthesisView::placeUnder(Touch* touch) const {
    // Then anywhere on the panel will do.
    const bool isIdle = m_orders.empty() && !m_dropped;
    if (isTouchInside(isIdle ? m_boundingBox : m_collectNode, touch)) return 0;
    for (size_t i = 0; i < m_places.size(); ++i)
        if (isTouchInside(m_places[i], touch)) return int(i) + 1;
    return -1;
}

bool MaterialSynthesisView::onTouchBegan(Touch* touch, Event*) {
    if (m_dragged >= 0) return false;
    for (size_t i = 0; i < m_materials.size(); ++i) {
        if (!isTouchInside(m_itemRow->getChildren()[i], touch)) continue;
        m_dragged = int(i);
        m_dropped = 0;
        m_detailName->setString(goods(m_materials[i]).getName());
        m_detailLabel->setString(lang(goods(m_materials[i]).description));
        m_flyNode->setVisible(true);
        ItemCell::in(m_flyNode, Reward::item(m_materials[i], 0), 110, {.tip = false});
        m_flyNode->setPosition(m_flyNode->getParent()->convertToNodeSpace(touch->getLocation()));
        return true;
    }
    return false;  // else that finger would drop what another one holds
}

void MaterialSynthesisView::onTouchMoved(Touch* touch, Event*) {
    if (m_dragged < 0) return;
    m_flyNode->setPosition(m_flyNode->getParent()->convertToNodeSpace(touch->getLocation()));
    const int next = int(m_orders.size()) + m_dropped;
    if (placeUnder(touch) != next || next >= materialMakeInfo().unlockMaterialNum) return;
    ++m_dropped;
    Node* target = next == 0 ? m_materialItem.get() : m_places[next - 1]->getChildren()[0].get();
    ItemCell::in(target, Reward::item(m_materials[m_dragged], 0), next == 0 ? 110 : 92, {.tip = false});
}

void MaterialSynthesisView::onTouchEnded(Touch* touch, Event* event) {
    if (m_dragged < 0) return;
    onTouchMoved(touch, event);
    // Let go over what is being made, it takes the next free place.
    if (!m_dropped && placeUnder(touch) == 0 && int(m_orders.size()) < materialMakeInfo().unlockMaterialNum) m_dropped = 1;
    const int item = m_materials[m_dragged], count = m_dropped;
    endDrag();
    if (count) equipment().makeMaterials(item, count, m_suits[m_suit]->getString("suitid"))->busy(m_infoList2);
}

void MaterialSynthesisView::endDrag() {
    m_dragged = -1;
    m_dropped = 0;
    m_flyNode->setVisible(false);
    m_detailName->setString("");
    m_detailLabel->setString(lang("equip_making_hint"));
}

PopupBaseView* openMaterialMaking(bool speedUp) { return asPanel(MaterialSynthesisView::create(speedUp)); }
