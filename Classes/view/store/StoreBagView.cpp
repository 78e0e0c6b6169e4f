#include "StoreBagView.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/written.h"
#include "engine/base/find.h"
#include "engine/scene/actions.h"
#include "engine/scene/child.h"
#include "records/data.h"
#include "records/items/notices.h"
#include "view/hud/UIComponent.h"

constexpr float kBagRow = 156, kBagPanel = 204, kBagSlot = 132;

class StoreBagEffect : public Node, public LayoutView {
public:
    static StoreBagEffect* create() { return make<StoreBagEffect>(); }
    bool init() override { return load("StoreBagEffect"); }
};

class StoreBagCell : public LayoutCell<StoreBagCell> {
public:
    bool init() override { return load("StoreBagCell"); }
    void setData(std::span<const int> ids, StoreBagView* bag);
    Node* slot(int place) const { return std::array{m_picBG1, m_picBG2, m_picBG3, m_picBG4}[place]; }
    Node* useButton() const { return m_useBtn; }

private:
    BIND_ALL(m_itemsNode, m_picBG1, m_picBG2, m_picBG3, m_picBG4, m_selectSpr, m_desNode, m_arrowSpr, m_nameLabel, m_desLabel,
             m_leftTimeLabel, m_timeLabel, m_useBtn, m_FuseBtn, onClickUseBtnClick, onClickFuseBtnClick);
    static void fillSlot(Node* slot, int itemId, StoreBagView* bag);
    void showPanel(const ToolInfo& item);
    void showButtons(const ToolInfo& item);
    void showValidity(const ToolInfo& item);
    void onClickUseBtnClick() { useFromBag(m_itemId, m_useBtn); }
    void onClickFuseBtnClick() { fuseFromBag(m_itemId); }

    int m_itemId = 0;
    CCSafeObject<Node> m_itemsNode, m_picBG1, m_picBG2, m_picBG3, m_picBG4, m_selectSpr, m_desNode, m_arrowSpr;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_leftTimeLabel, m_timeLabel;
    CCSafeObject<ControlButton> m_useBtn, m_FuseBtn;
    Countdown m_validity{this};
};

void StoreBagCell::setData(std::span<const int> ids, StoreBagView* bag) {
    for (int place = 0; place < StoreBagView::kSlots; ++place) fillSlot(slot(place), place < int(ids.size()) ? ids[place] : 0, bag);
    const auto chosen = std::ranges::find(ids, tools().bagSelectedItemId);
    const bool isOpen = chosen != ids.end();
    setContentSize({getContentSize().width, kBagRow + (isOpen ? kBagPanel : 0)});
    m_itemsNode->setPositionY(isOpen ? kBagPanel : 0);
    m_desNode->setVisible(isOpen);
    m_selectSpr->setVisible(isOpen);
    m_validity.stop();
    if (!isOpen) return;
    for (Node* mark : {m_selectSpr.get(), m_arrowSpr.get()}) mark->setPositionX(slot(int(chosen - ids.begin()))->getPositionX());
    showPanel(toolOf(m_itemId = *chosen));
}

void StoreBagCell::fillSlot(Node* slot, int itemId, StoreBagView* bag) {
    const Reward held = Reward::item(itemId, toolOf(itemId).getCNT());
    auto* shown = childOf<ItemCell>(slot, "item" + std::to_string(itemId));
    const bool isNew = std::ranges::count(tools().newGoodsList, itemId);
    if (shown && shown->reward() == held && bool(shown->getChildByName("m_newNode")) == isNew) return;  // only the selection has moved
    slot->removeAllChildren();
    if (itemId == 0) return;
    shown = ItemCell::create(held, kBagSlot, {.tapped = [bag, itemId] { bag->select(itemId); }});
    putInMiddle(slot, shown, "item" + std::to_string(itemId));
    if (!isNew) return;
    Node* mark = StoreBagEffect::create();
    mark->setName("m_newNode");
    mark->setPosition(-kBagSlot / 2 + 28, -kBagSlot / 2 + 20);
    shown->addChild(mark);
}

void StoreBagCell::showPanel(const ToolInfo& item) {
    m_nameLabel->setString(item.getName());
    m_desLabel->setString(rewardDescription(Reward::item(item.itemId)));
    showButtons(item);
    showValidity(item);
}

void StoreBagCell::showButtons(const ToolInfo& item) {
    constexpr int kMissiles = 35;
    const bool isPack = item.type == ToolInfo::kPack, opens = item.paraMap.contains(4) && !item.paraMap.at(4).empty();
    const bool fuses = isPack || (item.type == ToolInfo::kCostlyState && item.para != "-1");
    const bool uses = isPack ? opens : fuses || item.type == kMissiles || item.use == 1 || item.useall == 1;
    m_useBtn->setVisible(uses);
    m_FuseBtn->setVisible(fuses);
    m_useBtn->setPositionY(fuses ? 136 : 97);
    m_FuseBtn->setPositionY(uses ? 58 : 97);
}

void StoreBagCell::showValidity(const ToolInfo& item) {
    const bool isNewcomers = item.itemId == itemIds::kStateRelocation, expires = !isNewcomers && item.vanishTime > 0;
    m_leftTimeLabel->setVisible(isNewcomers);
    m_timeLabel->setVisible(expires);
    if (isNewcomers)
        m_validity.start(
            [this](int left) { m_leftTimeLabel->setString(left > 0 ? lang("170336", written::countdown(left)) : lang("170348")); },
            data().changeTime(player().regTime + data().getTeleportLimitTime() * 3600.));
    else if (expires)
        m_validity.start([this](int left) { m_timeLabel->setString(lang("170336", left > 0 ? written::countdown(left) : "0:0:0")); },
                         data().changeTime(item.vanishTime / 1000));
}

// --- the bag

StoreBagView::StoreBagView() = default;
StoreBagView::~StoreBagView() = default;

bool StoreBagView::init() {
    if (!load("StoreBagView", {itemIcons()})) return false;
    auto lengthOf = [this](int row) {
        const int chosen = indexIn(m_ids, tools().bagSelectedItemId);
        return kBagRow + (chosen >= 0 && chosen / kSlots == row ? kBagPanel : 0);
    };
    m_list = std::make_unique<ListOf<StoreBagCell>>();
    m_list->make(m_infoList, {616, kBagRow}, nullptr, {.lengthOf = lengthOf});
    setSwallowsTouches(false);
    setTouchEnabled(true);
    m_observers.onAny(notice::toolUseEnded, [this](Ref* used) {
        if (auto* id = dynamic_cast<Integer*>(used)) playUseEffect(id->getValue());
        else refreshView();
    });
    m_observers.on(notice::toolsChanged, [this] { m_news.once(1, [this] { refreshView(); }); });  // by then what was used has burst
    m_observers.on(notice::chestClosed, [this] {
        if (UIComponent* hud = UIComponent::getInstance(); hud && m_guided) hud->shineOnBackBtn();
    });
    m_observers.on(notice::toolUseSent, [this](CommandBase* request) {
        const int place = indexIn(m_ids, tools().bagSelectedItemId);
        if (StoreBagCell* row = place < 0 ? nullptr : m_list->cellAt(place / kSlots)) request->busy(row->useButton());
    });
    return true;
}

void StoreBagView::onEnter() {
    CCVQTouchNode::onEnter();
    refreshView();
}

void StoreBagView::onExit() {
    if (UIComponent* hud = UIComponent::getInstance()) hud->removeShineOnBackBtn();
    m_guided = false;
    tools().newGoodsList.clear();
    postNotification(notice::newTools);
    CCVQTouchNode::onExit();
}

bool StoreBagView::onTouchBegan(Touch* touch, Event*) { return !isTouchInside(m_infoList, touch); }

void StoreBagView::onTouchEnded(Touch* touch, Event*) {
    if (tools().bagSelectedItemId == 0 || !touch->isTap(10)) return;
    tools().bagSelectedItemId = 0;
    refreshView();
}

Node* StoreBagView::getGuideNode(const std::string& name) {
    m_guided = true;
    StoreBagCell* first = m_list->cellAt(0);
    if (first && name == "GD_first") return first->slot(0);
    return first && name == "GD_use" ? first->useButton() : nullptr;
}

void StoreBagView::refreshView() {
    constexpr int kLeastRows = 10;
    m_ids.clear();
    std::ranges::copy_if(tools().bagList, std::back_inserter(m_ids), [](int id) { return toolOf(id).getCNT() > 0; });
    std::ranges::stable_sort(m_ids, {}, [](int id) { return toolOf(id).orderNum; });
    if (indexIn(m_ids, tools().bagSelectedItemId) < 0) tools().bagSelectedItemId = 0;
    m_list->show(std::max(kLeastRows, (int(m_ids.size()) + kSlots - 1) / kSlots), [this](StoreBagCell* cell, int row) {
        const size_t first = std::min<size_t>(row * kSlots, m_ids.size());
        cell->setData(std::span(m_ids).subspan(first, std::min<size_t>(kSlots, m_ids.size() - first)), this);
    });
}

void StoreBagView::select(int itemId) {
    playTapSound();
    const bool opens = tools().bagSelectedItemId != itemId;
    tools().bagSelectedItemId = opens ? itemId : 0;
    refreshView();
    if (!opens) return;
    bringPanelIntoSight();
    tellGuide("GD_first");
}

void StoreBagView::bringPanelIntoSight() {
    const int place = indexIn(m_ids, tools().bagSelectedItemId);
    if (place < 0) return;
    TableView* table = m_list->table();
    const float below = float(m_list->count() - 1 - place / kSlots) * kBagRow;
    const float highest = table->getViewSize().height - kBagRow - kBagPanel - below;
    table->setContentOffset(table->clampedOffset({0, std::max(std::min(table->getContentOffset().y, highest), -below)}));
}

void StoreBagView::playUseEffect(int itemId) {
    const int place = indexIn(m_ids, itemId);
    StoreBagCell* row = place < 0 ? nullptr : m_list->cellAt(place / kSlots);
    if (!row) return refreshView();
    Node* slot = row->slot(place % kSlots);
    slot->removeAllChildren();
    row->useButton()->setVisible(toolOf(itemId).getCNT() > 0);

    Node* effect = Node::create();
    effect->setPosition(m_infoList->convertToNodeSpace(middleOf(slot)));
    m_infoList->addChild(effect, 1);
    ItemCell* picture = ItemCell::create(Reward::item(itemId, 0), 120, {.tip = false});
    effect->addChild(picture);
    ParticleController::burst(effect, "MallBagUse_", 3);
    if (toolOf(itemId).getCNT() > 0) picture->runAction(Sequence::create(ScaleTo::create(0.5f, 1.5f), ScaleTo::create(0.5f, 1)));
    else
        picture->runAction(Sequence::create(
            ScaleTo::create(0.35f, 1.5f), ScaleTo::create(0.15f, 1.2f), ScaleTo::create(0.15f, 1.5f), ScaleTo::create(0.35f, 0)));
    effect->runAction(callAfter(1, [this, effect] {
        refreshView();
        effect->removeFromParent();
    }));
}
