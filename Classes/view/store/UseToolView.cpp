// The items that complete one action, which a key names: held ones to use, the others to buy and use.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/utils/written.h"
#include "commands/marches/MarchCommands.h"
#include "controller/world/WorldController.h"
#include "engine/base/log.h"
#include "records/store/VipUtil.h"
#include "records/store/notices.h"
#include "storeKit.h"

namespace {
struct Purpose;

// All that the use needs, also when the window has gone before a purchase is answered.
struct ToolTask {
    // Points into the static table of purposes, so it stays valid however long a purchase takes to
    // be answered.
    const Purpose* purpose;
    int itemId;
    CCSafeObject<Dictionary> params;
    WeakObject<PopupBaseView> window;
    WeakObject<Node> list;
};

// One row ties a key to its title, its items, its way of buying and the function that sends the
// request. A nonzero item names a single item; with zero, type and type2 select the items from the
// tool records.
struct Purpose {
    enum Buying { atOnce, afterQuestion, inQuantity };
    const char *key, *title;
    int item, type, type2;  // one item, or those of a kind
    Buying buying;
    bool closes;
    CommandBase* (*use)(const ToolTask&);
};

CommandBase* useOnePiece(const ToolTask& task) { return sendItemUse(task.itemId, 1); }
// The count is read when the request is made, which after a purchase is later than the moment the
// task was built.
CommandBase* useAllPieces(const ToolTask& task) { return sendItemUse(task.itemId, toolOf(task.itemId).getCNT()); }
CommandBase* recallMarch(const ToolTask& task) {
    return (new WorldMarchCancelCommand(task.params->getString("marchId"), toolOf(task.itemId).uuid))->sendAndRelease();
}
// Only then does a recall take an item.
bool isOnItsWay(const std::string& marchUuid) {
    // False for an unknown march, for one in another state, and for one whose end time has been
    // reached. The window uses this test to decide whether a recall still makes sense.
    const MarchInfo* march = world().getMarchInfo(marchUuid);
    return march && march->state == kMarchGoing && march->lastEndTime() > worldNow();
}
CommandBase* changePicture(const ToolTask& task) { return tools().useItemChnagePic(task.itemId, task.params->getString("pic")); }

// clang-format off
constexpr Purpose purposes[] = {
    {"change.pic",         "105226", itemIds::kPortraitCard, 0, 0,  Purpose::atOnce,        true,  changePicture},
    {"march.cancel",       "104039", itemIds::kRecallOrder,  0, 0,  Purpose::afterQuestion, true,  recallMarch},
    {"march.cancel.rally", "115191", itemIds::kRallyRecall,  0, 0,  Purpose::afterQuestion, true,  recallMarch},
    {"qj.lottery.buy",     "170098", 0,                      3, 7,  Purpose::afterQuestion, false, useOnePiece},
    {"use.vip",            "103002", 0,                      6, 11, Purpose::inQuantity,    false, useAllPieces},
    {"use.vip.activity",   "103004", 0,                      3, 12, Purpose::inQuantity,    false, useAllPieces},
    {"use.vip.guide",      "103004", 0,                      3, 12, Purpose::afterQuestion, false, useOnePiece},
};
// clang-format on

void completeTask(const ToolTask& task) {
    // The uuid is looked up at the moment of use. It is written into the dictionary that the
    // window and its tasks share, so the caller's own dictionary gains the entry too.
    task.params->set("goodsId", toolOf(task.itemId).uuid);
    CommandBase* request = task.purpose->use(task);
    // By now the request has been made. A missing window merely skips the busy sign and the
    // closing; it does not stop the use.
    if (!request || !task.window) return;
    request->busy(task.list.get());
    if (task.purpose->closes) request->then(task.window.get(), [window = task.window] { window->closeSelf(); });
}

// Chains the use to the purchase, so completeTask waits for the answer. The task is handed on with
// it, and null comes back when no purchase request was made.
CommandBase* buyForTask(const ToolTask& task, int count) {
    CommandBase* request = sendItemPurchase(task.itemId, count, "UseToolView");
    return request ? request->then(holding(task, completeTask)) : nullptr;
}
}

class UseToolView : public ItemListWindow {
public:
    static UseToolView* create(const Purpose* purpose, Dictionary* params) { return make<UseToolView>(purpose, params); }
    using PopupBaseView::init;
    bool init(const Purpose* purpose, Dictionary* params);
    HudMode hudMode() const override { return HudMode::store; }
    void onShown() override {
        setTitleName(lang(m_purpose->title));
        refreshItems();
    }
    void use(int itemId) override;
    void buy(int itemId) override;
    void dress(UseToolCell& cell, int itemId) override;

private:
    BIND_ALL(m_infoList, m_numTTF);
    // A string_view compares the characters, not the addresses, so a literal matches the key in
    // the table.
    bool isFor(std::string_view key) const { return key == m_purpose->key; }
    ToolTask taskOf(int itemId) { return {m_purpose, itemId, m_params, this, m_infoList.get()}; }
    std::vector<int> listedItems() override;
    void refreshItems() override {
        ItemListWindow::refreshItems();
        m_numTTF->setString(lang("170099", written::count(data().resourceInfo.diamond), m_params->getInt("cost")));
    }

    const Purpose* m_purpose = nullptr;
    CCSafeObject<Dictionary> m_params;
    CCSafeObject<CCLabelVQ> m_numTTF;
    Timer m_tick{this};
};

bool UseToolView::init(const Purpose* purpose, Dictionary* params) {
    if (!load("UseToolView", {itemIcons()})) return false;
    m_purpose = purpose;
    // From here on m_params is not null, so the other methods read it without a test; openUseTool
    // may be called without parameters.
    m_params = params ? params : Dictionary::create();
    makeList();
    m_observers.on(notice::vipChanged, [this] { refreshItems(); });
    if (isFor("change.pic")) closeOnceChanged([] { return player().pic; });
    // Comparing the function covers both march keys with one test, and a new row that uses
    // recallMarch would get the same watch.
    if (m_purpose->use == recallMarch) {
        // The march id is copied into the test, which therefore does not depend on later changes
        // to the dictionary.
        closeWithout([uuid = m_params->getString("marchId")] { return isOnItsWay(uuid); });
        // A march can arrive merely because time passes, so its state is looked at four times a
        // second.
        m_tick.every(0.25f, [this] {
            if (isOutlived()) closeAllWindows();  // also the question whether to buy
        });
    }
    m_numTTF->setVisible(isFor("qj.lottery.buy"));
    // The list has to start below the label when that is shown: with the label's lower edge at 60,
    // the list is placed at 56.
    if (m_numTTF->isVisible()) placeList(m_numTTF->boundingBox().origin.y - 4);
    return true;
}

std::vector<int> UseToolView::listedItems() {
    // The recall skill gets a row of its own after the item; the rally key goes on to the next
    // line and lists its item alone.
    if (isFor("march.cancel")) return {m_purpose->item, kRecallSkillRow};
    if (m_purpose->item) return {m_purpose->item};
    std::vector<int> ids;
    // An item needs the right type2 and must be held or have a price. With none held and a price
    // of 50 it is listed to be bought; with none held and a price of 0 it is left out.
    std::ranges::copy_if(tools().typeMap[m_purpose->type], std::back_inserter(ids), [this](int id) {
        return toolOf(id).type2 == m_purpose->type2 && (toolOf(id).getCNT() > 0 || toolOf(id).price > 0);
    });
    return ids;
}

void UseToolView::dress(UseToolCell& cell, int itemId) {
    // All four conditions must hold: the guide's key, the one-day item, a visible use button, and
    // a player whose VIP was never active.
    if (isFor("use.vip.guide") && itemId == itemIds::kVip1d && cell.useButton()->isVisible() && !VipUtil::wasEverActive())
        fireBorder(cell.useButton());
}

void UseToolView::use(int itemId) {
    // Two or more pieces lead to the choice of a number, which receives just the item id. A single
    // piece goes straight to completeTask, where useAllPieces sends a count of 1.
    if (m_purpose->buying == Purpose::inQuantity && toolOf(itemId).getCNT() > 1) openToolNumSelect(itemId);
    else completeTask(taskOf(itemId));
}

void UseToolView::buy(int itemId) {
    auto buyOne = [this, itemId] { waitFor(buyForTask(taskOf(itemId), 1)); };
    if (m_purpose->buying == Purpose::atOnce) return buyOne();
    // buyOne captures this window, and the answer may come after it has closed, so the delayed
    // call is wrapped in live().
    if (m_purpose->buying == Purpose::afterQuestion) return confirmOneItem(itemId, live(buyOne));
    Purchase purchase = Purchase::ofItem(itemId);
    // Lowers the limit but does not raise it: 250 becomes 100, while 7 stays 7.
    purchase.most = std::min(purchase.most, 100);
    // Captures a finished task instead of this window, so the purchase and the use after it can go
    // on without the window.
    purchase.buy = [task = taskOf(itemId)](int count) { return buyForTask(task, count); };
    confirmPurchase(std::move(purchase));
}

PopupBaseView* openUseTool(const std::string& key, Dictionary* params) {
    // The projection compares the text of each key. An unknown key yields the end of the table,
    // which is logged and answered with null.
    const Purpose* purpose = std::ranges::find(purposes, key, &Purpose::key);
    if (purpose != std::end(purposes)) return asPanel(UseToolView::create(purpose, params));
    logWarn("no items are used for {}", key);
    return nullptr;
}
