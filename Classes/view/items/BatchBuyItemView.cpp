// Buying what an upgrade lacks, in the item's bundles.
#include "BatchItemCell.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/written.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "itemWindows.h"
#include "records/items/notices.h"

void BatchItemCell::setData(const Bundle& bundle) {
    m_bundle = bundle;
    const ToolInfo& tool = tools().getToolInfoById(bundle.itemId);
    ItemCell::in(m_picNode, Reward::item(bundle.itemId), 100, {.counted = false, .tip = false});
    m_nameLabel->setString(tool.getName() + (bundle.count > 1 ? " " + written::times(bundle.count) : ""));
    m_desLabel->setString(lang(tool.description));
    centreBlock({m_nameLabel, m_desLabel});
    m_inBtnGoldNum->setString(written::count((long long)bundle.price));
    const float listPrice = tool.price * float(bundle.count);
    const bool isCheaper = (bundle.showsListPrice || bundle.asks) && listPrice != bundle.price;
    m_hotpriceLabel1->setString(isCheaper ? written::count((long long)listPrice) : "");
    m_hotLineSpr1->setVisible(isCheaper);
}

void BatchItemCell::onClickBuyBtn() {
    if (!m_bundle.asks) return buy(m_bundle);
    const std::string name = tools().getToolInfoById(m_bundle.itemId).getName();
    askText(lang("200500", written::count((long long)m_bundle.price), m_bundle.count, name), [this, bundle = m_bundle] { buy(bundle); });
}

void BatchItemCell::buy(const Bundle& bundle) {
    popups().waitForPause();  // the answer may come between taps that go on
    if (CommandBase* request = tools().buyTool(bundle.itemId, bundle.count, nullptr, bundle.price, false, false, "BatchBuyItemView"))
        request->busy(m_buyBtn);
}

class BatchBuyItemView : public PopupBaseView {
public:
    static BatchBuyItemView* create(int itemId, int needed) { return make<BatchBuyItemView>(itemId, needed); }
    using PopupBaseView::init;
    bool init(int itemId, int needed) {
        if (!load("BatchBuyItemView", {itemIcons()})) return false;
        m_itemId = itemId;
        m_needed = needed;
        if (itemId == itemIds::kJesterToken) {  // nothing needs it
            Node* heading = m_nameLabel->getParent();
            heading->setVisible(false);
            const Size list = m_infoList->getContentSize();
            m_infoList->setContentSize({list.width, list.height + heading->getContentSize().height});
        }
        std::vector<BatchItemCell::Bundle> bundles;
        for (std::string_view entry : splitText(tool().sales, "|"))
            if (const auto parts = splitText(entry, ";"); parts.size() == 2)
                bundles.push_back({itemId, toInt(parts[0]), float(toInt(parts[1]))});
        m_list.make(m_infoList, BatchItemCell::kSize, nullptr, {.empty = "88160001"});
        m_list.show(bundles);
        m_observers.on(notice::toolsChanged, [this] { refreashData(); });
        return true;
    }
    HudMode hudMode() const override { return HudMode::store; }
    void onShown() override {
        setTitleName(lang("104910"));
        refreashData();
    }

private:
    BIND_ALL(m_infoList, m_nameLabel);
    const ToolInfo& tool() const { return tools().getToolInfoById(m_itemId); }
    void refreashData() {
        m_nameLabel->setString(lang("104911", tool().getName(), written::count(tool().getCNT()), written::count(m_needed)));
        m_nameLabel->setColor(tool().getCNT() < m_needed ? palette::red : palette::green);
    }

    CCSafeObject<Node> m_infoList;
    CCSafeObject<CCLabelVQ> m_nameLabel;
    ListOf<BatchItemCell> m_list;
    int m_itemId = 0, m_needed = 0;
    Observers m_observers{this};
};

PopupBaseView* openBatchBuy(int itemId, int needed) { return asPanel(BatchBuyItemView::create(itemId, needed)); }
