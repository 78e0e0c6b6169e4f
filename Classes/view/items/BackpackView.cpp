// The held items as a grid of slots, in four tabs.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/notices.h"
#include "commands/world/PlaceCommands.h"
#include "controller/items/ToolController.h"
#include "itemWindows.h"
#include "records/items/notices.h"
#include "view/kit/kit.h"
#include "view/store/StoreBagView.h"

class BackpackCell : public LayoutCell<BackpackCell> {
public:
    static constexpr int kEmpty = -1;
    bool init() override { return load("BackpackCell"); }
    void setData(int itemId) {
        m_picNode->removeAllChildren();
        if (itemId == kEmpty) return;
        ItemCell::in(m_picNode, Reward::item(itemId, tools().getToolInfoById(itemId).getCNT()), 92, {.tip = false});
    }

private:
    BIND_ALL(m_picNode);
    CCSafeObject<Node> m_picNode;
};

class BackpackView : public PopupBaseView {
public:
    static BackpackView* create(int tab) { return make<BackpackView>(tab); }
    using PopupBaseView::init;
    bool init(int tab) {
        if (!load("BackpackView", {itemIcons()})) return false;
        m_grid.make(m_infoList, kSlot, [this](int index) { use(m_ids[index]); }, {.columns = kColumns});
        m_tabs.use({m_warBtn, m_spdBtn, m_resBtn, m_othBtn}, [this](int) { refreashData(false); });
        m_tabs.select(std::clamp(tab, 1, 4) - 1);
        m_observers.on(notice::toolsChanged, [this] { refreashData(true); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("102160"));
        refreashData(true);
    }

private:
    static constexpr Size kSlot{103, 110};
    static constexpr int kColumns = 6;
    BIND_ALL(m_infoList, m_warBtn, m_spdBtn, m_resBtn, m_othBtn);

    void refreashData(bool keepPlace) {
        const ToolController::Ids* const pages[] = {&tools().pageList1, &tools().pageList2, &tools().pageList3, &tools().pageList4};
        m_ids.clear();
        std::ranges::copy_if(*pages[m_tabs.selected()], std::back_inserter(m_ids), [&](int id) { return tools().isHaveToolByID(id); });
        const size_t page = size_t(m_infoList->getContentSize().height / kSlot.height) * kColumns;
        if (m_ids.size() < page) m_ids.resize(page, BackpackCell::kEmpty);
        m_grid.show(m_ids, keepPlace);
    }

    void use(int itemId) {
        if (itemId == BackpackCell::kEmpty) return;
        if (itemId != itemIds::kRandomRelocation) useFromBag(itemId, nullptr);
        else if (moveCityByItem(0, itemId)) closeAllWindows();
    }

    void onRemoveAnimationPlayBack(bool flag) override {
        PopupBaseView::onRemoveAnimationPlayBack(flag);
        postNotification(notice::windowRemoved, String::create("2"));
    }

    CCSafeObject<Node> m_infoList;
    CCSafeObject<ControlButton> m_warBtn, m_spdBtn, m_resBtn, m_othBtn;
    Tabs m_tabs;
    ListOf<BackpackCell> m_grid;
    std::vector<int> m_ids;
    Observers m_observers{this};
};

PopupBaseView* openBackpack(int tab) { return asPanel(BackpackView::create(tab)); }
