#include "storeKit.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/levels.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "controller/exploration/PrisonController.h"
#include "controller/platform/SoundController.h"
#include "records/heroes/HeroState.h"
#include "records/items/notices.h"
#include "view/heroes/heroes.h"

CommandBase* sendItemUse(int id, int count, bool stateConfirmed, const std::string& heroId) {
    return tools().useTool(id, count, true, stateConfirmed, heroId);
}

CommandBase* sendItemPurchase(int id, int count, const char* source) { return tools().buyTool(id, count, nullptr, 0, true, false, source); }

void confirmOneItem(int id, std::function<void()> yes) {
    YesNoDialog::showButtonAndGold(lang("104919"), CallFunc::create(std::move(yes)), lang("104906").c_str(), int(toolOf(id).price));
}

void showCurrency(Node* holder, int costType, float size) {
    holder->removeAllChildren();
    if (costType > Purchase::kStorePoints) ItemCell::in(holder, Reward::item(costType, 0), size, {.tip = false});
    else icon(holder, costType == Purchase::kStorePoints ? "item513.png" : CCCommonUtils::getResourceIconByType(costType), size);
}

void strikeThrough(Label* price, Node* line, long long amount) {
    price->setVisible(amount > 0);
    line->setVisible(amount > 0);
    price->setString(written::count(amount));
    line->setContentSize({price->getTextSize().width + 10, line->getContentSize().height});
}

void tellItemUsed(int id) {
    CCCommonUtils::flyHintWithDefault(rewardPicture(Reward::item(id)), lang("104908"), lang("104909", toolOf(id).getName()), 1);
}

void playTapSound() { sounds().playEffects("ui_confirm"); }

bool holdsPrisoners() { return !PrisonController::convicts().empty(); }

// --- details

// The "para" of a chest that can be shared is a text's key.
Rewards contentsOf(const ToolInfo& item) {
    return item.type == ToolInfo::kChest && item.paraMap.size() > 1 ? itemRewardsOf(item.para) : Rewards();
}

class StoreMallCellTip : public Node, public LayoutView {
public:
    static StoreMallCellTip* create(const ToolInfo& item) { return make<StoreMallCellTip>(item); }
    using Node::init;
    bool init(const ToolInfo& item) {
        if (!load("StoreMallCellTip")) return false;
        const Rewards contents = contentsOf(item);
        const GridLook look{.size = 96, .gap = 20, .item = {.named = true, .tip = false}};
        m_titleName->setString(item.getName());
        m_desLabel->setString(contents.empty() ? lang(item.description) : "");
        RewardGrid::in(m_rewardList, contents, look);
        const float body = contents.empty() ? m_desLabel->getContentSize().height
                                            : RewardGrid::heightOf(contents.size(), m_rewardList->getContentSize().width, look);
        const float more = body + 14 - m_rewardList->getPositionY();
        for (Node* part : std::initializer_list<Node*>{m_titleName, m_desLabel, m_rewardList})
            part->setPositionY(part->getPositionY() + more);
        setContentSize({getContentSize().width, getContentSize().height + more});
        m_rewardBG->setContentSize(getContentSize());
        return true;
    }

private:
    BIND_ALL(m_rewardBG, m_titleName, m_desLabel, m_rewardList);
    CCSafeObject<Node> m_rewardBG, m_rewardList;
    CCSafeObject<CCLabelVQ> m_titleName, m_desLabel;
};

static void hideDetails() {
    Node* hints = levelNode(kHintLevel);
    if (Node* tip = hints ? hints->getChildByName("StoreMallCellTip") : nullptr) tip->removeFromParent();
}

static void showDetails(Node* picture, int itemId) {
    Node* hints = levelNode(kHintLevel);
    if (!hints) return;
    auto* tip = StoreMallCellTip::create(toolOf(itemId));
    const Size box = tip->getContentSize();
    const Vec2 foot = picture->convertToWorldSpace({}), head = picture->convertToWorldSpace(Vec2(picture->getContentSize()));
    const float y = head.y + box.height < window().height ? head.y : foot.y - box.height;
    tip->setName("StoreMallCellTip");
    tip->setPosition(hints->convertToNodeSpace({std::min(foot.x, window().width - box.width - 8), std::max(y, 0.f)}));
    hints->addChild(tip);
}

void showDetailsOnHold(Node* picture, int itemId) {
    TapArea* area = TapArea::over(picture, nullptr);
    area->held = [area, picture, itemId](bool down) {
        if (down) return area->scheduleOnce([picture, itemId](float) { showDetails(picture, itemId); }, 0.2f, "hold");
        area->unschedule("hold");
        hideDetails();
    };
}

// --- amounts

void AmountDialog::makePicker(int most, int proposed, std::function<void(int)> changed) {
    m_picker.make({m_barNode, m_editNode}, changed);
    m_picker.setRange(1, most);
    m_picker.setAmount(proposed);
    if (changed) changed(m_picker.amount());
}

void AmountDialog::closeAndTell(const std::function<CommandBase*()>& send) {
    closeSelf();
    if (CommandBase* request = send()) postNotification(notice::toolUseSent, request);
}

// --- lists of items

constexpr const char* kRecallSkill = "601000";

void ItemListWindow::useRecallSkill() {
    waitFor(lordSkillRequest(kRecallSkill))->then(this, [this] { closeSelf(); })->sendAndRelease();
}

void UseToolCell::showRecallSkill() {
    setName("recallSkill");
    icon(m_picNode, "skill2_601000.png", 104);
    m_nameLabel->setString(lang("129010"));
    m_desLabel->setString(lang("130010"));
    m_numLabel->setString("");
    centreBlock({m_nameLabel, m_desLabel});
    m_buyNode->setVisible(false);
    m_receiveGlow->setVisible(false);
    m_useBtn->setVisible(true);
    m_useBtn->setEnabled(isSkillReady(kRecallSkill));
    m_useBtn->setTitleForState(lang("102137"), ControlState::normal);
    fireBorder(m_useBtn, false);
}

void UseToolCell::setData(int itemId, ItemListWindow* window) {
    const ToolInfo& item = toolOf(itemId);
    const bool isHeld = item.getCNT() > 0;
    m_itemId = itemId;
    m_window = window;
    if (itemId == kRecallSkillRow) return showRecallSkill();
    m_useBtn->setEnabled(true);
    setName("item" + std::to_string(itemId));
    ItemCell::in(m_picNode, Reward::item(itemId, 0), 104, {.tip = false});
    m_nameLabel->setString(item.getName());
    m_desLabel->setString(rewardDescription(Reward::item(itemId)));
    m_numLabel->setString(isHeld ? lang("80170010", written::count(item.getCNT())) : "");
    centreBlock({m_nameLabel, m_desLabel, m_numLabel}, 2);
    m_inBtnGoldNum->setString(written::count(int(item.price)));
    m_useBtn->setVisible(isHeld);
    m_buyNode->setVisible(!isHeld && item.price > 0);
    m_receiveGlow->setVisible(false);
    m_useBtn->setTitleForState(lang("102137"), ControlState::normal);
    fireBorder(m_useBtn, false);
    window->dress(*this, itemId);
}

void UseToolCell::setChosen(bool chosen) {
    m_receiveGlow->setVisible(chosen);
    m_useBtn->setTitleForState(lang(chosen ? "cancel_btn_label" : "171001"), ControlState::normal);
}

void UseToolCell::onClickUseBtn() { m_itemId == kRecallSkillRow ? m_window->useRecallSkill() : m_window->use(m_itemId); }
void UseToolCell::onClickBuyBtn() { m_window->buy(m_itemId); }

void ItemListWindow::makeList() {
    m_list.make(m_infoList, {610, 140}, nullptr, {.empty = "80170011"});
    m_observers.on(notice::toolUseSent, [this](CommandBase* request) { waitFor(request); });
    // Whoever taps on after the last piece uses up no other item, and buys none.
    m_observers.on(notice::toolsChanged, [](Integer* changed) {
        if (toolOf(changed->getValue()).getCNT() == 0) popups().waitForPause();
    });
    m_observers.on(notice::toolsChanged, [this] { refreshItems(); });
}

void ItemListWindow::placeList(float top) {
    const Size room(m_infoList->getContentSize().width, top - m_infoList->getPositionY());
    if (room == m_infoList->getContentSize()) return;
    m_infoList->setContentSize(room);
    m_list.table()->setViewSize(room);
    m_list.refresh();
}

void ItemListWindow::refreshItems() {
    const std::vector<int> ids = listedItems();
    m_list.show(int(ids.size()), [this, ids](UseToolCell* cell, int index) { cell->setData(ids[index], this); });
}
