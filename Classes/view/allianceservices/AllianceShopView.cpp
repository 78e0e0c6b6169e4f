// The alliance's store: one tab to stock it, one to buy.
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/alliance/notices.h"
#include "records/data.h"
#include "servicesKit.h"

namespace {

enum Tab { kStock, kBag };

int goodsLeft(int item) { return valueIn(allianceState().shopStock, item); }

std::vector<int> catalogue() {
    std::vector<const ToolInfo*> items;
    for (auto& [id, item] : tools().getTools())
        if (item.priceAll > 0) items.push_back(&item);
    std::ranges::stable_sort(items, {}, &ToolInfo::allianceOrder);
    std::vector<int> ids;
    for (const ToolInfo* item : items) ids.push_back(item->itemId);
    return ids;
}

class AllianceShopCell : public LayoutCell<AllianceShopCell> {
public:
    bool init() override { return load("AllianceShopCell"); }
    void setData(int id, bool isBag) {
        const ToolInfo& item = tools().getToolInfoById(id);
        setName(fmt::format("goods:{}", id));
        m_nameText->setString(item.getName());
        m_priceText->setString(written::count(int(item.priceAll)));
        m_alliancePointSpr->setVisible(!isBag);
        m_allianceContributionSpr->setVisible(isBag);
        m_numText->setVisible(isBag);
        m_nunBGSpr->setVisible(isBag && !item.onsale);
        m_numText->setString(item.onsale ? lang("115822") : written::count(goodsLeft(id)));
        ItemCell::in(m_picNode, Reward::item(id, 0), 96, {.counted = false, .tip = false});
    }

private:
    BIND_ALL(m_nameText, m_priceText, m_numText, m_nunBGSpr, m_picNode, m_alliancePointSpr, m_allianceContributionSpr);
    CCSafeObject<CCLabelVQ> m_nameText, m_priceText, m_numText;
    CCSafeObject<Node> m_nunBGSpr, m_picNode, m_alliancePointSpr, m_allianceContributionSpr;
};

class AllianceShopView : public PopupBaseView {
public:
    static AllianceShopView* create(bool stocksFirst) { return make<AllianceShopView>(stocksFirst); }
    using PopupBaseView::init;
    bool init(bool stocksFirst) {
        if (!load("AllianceShopView", {common(20), itemIcons()})) return false;
        m_list.make(m_infoList, {202, 250}, [this](int place) { onGoodsTapped(m_goods[place]); }, {.columns = 3});
        m_tabs.use({m_storeBtn, m_bagBtn}, [this](int) { updateInfo(false); });
        m_tabs.mark(stocksFirst ? kStock : kBag);
        m_observers.on({notice::allianceShopCame, "al.shop.buy.usr"}, [this] { updateInfo(true); });
        m_observers.on("al.shop.buy.al", [this] { refreshPoint(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("115206"));
        refreshPoint();
        (new AllianceShopShowCommand)->fills(m_list)->sendAndRelease();
    }

private:
    bool isBag() const { return m_tabs.selected() == kBag; }

    void refreshPoint() {
        m_pointLabel->setString(lang(isBag() ? "115810" : "115815"));
        m_pointNumLabel->setString(written::count(isBag() ? ownAlliance().accPoint : ownAlliance().alliancePoint));
        m_alliancePointSpr->setVisible(!isBag());
        m_allianceContributionSpr->setVisible(isBag());
    }

    void updateInfo(bool keepPlace) {
        refreshPoint();
        m_goods.clear();
        for (int id : catalogue()) {
            const ToolInfo& item = tools().getToolInfoById(id);
            if (item.onsale || (isBag() ? goodsLeft(id) > 0 : buildings().getMainCityLv() >= item.lv)) m_goods.push_back(id);
        }
        m_noMSG->setVisible(m_goods.empty());
        m_list.show(int(m_goods.size()), [this](AllianceShopCell* cell, int place) { cell->setData(m_goods[place], isBag()); }, keepPlace);
    }

    static void reportShopping(const std::string& goods, const std::string& name, bool buys) {
        const int rank = ownAlliance().rank;
        if (buys) FBUtilies::appEventAllianceHonorExchange(name, toInt(goods), buildings().getMainCityLv(), player().level, rank);
        else FBUtilies::appEventAllianceScoreUsage(name, toInt(goods), rank);
    }

    // The question keeps the item's id: the list may change meanwhile.
    void onGoodsTapped(int id) {
        const ToolInfo& item = tools().getToolInfoById(id);
        const int price = int(item.priceAll);
        if (!isBag() && !AllianceManager::mayI(ALLIANCE_SHOP)) return flyHintOf(lang("115828"));
        if (price > (isBag() ? ownAlliance().accPoint : ownAlliance().alliancePoint)) return flyHintOf(lang(isBag() ? "115826" : "115827"));
        if (!isBag() && item.onsale) return flyHintOf(lang("alliance_always_there"));
        constexpr int kAlliancePoints = 6, kContribution = 7;  // kinds of prices
        const std::string goods = std::to_string(id);
        YesNoDialog::showButtonAndPriceType(lang(isBag() ? "115816" : "115817", item.getName()),
                                            CallFunc::create([goods, name = item.getName(), buys = isBag()] {
                                                CommandBase* request =
                                                    buys ? static_cast<CommandBase*>(new AllianceShopUserBuyCommand(goods))
                                                         : new AllianceShopLeaderBuyCommand(goods);
                                                request->withSpinner()->sendAndRelease();
                                                reportShopping(goods, name, buys);
                                            }),
                                            lang("102148").c_str(),
                                            isBag() ? kContribution : kAlliancePoints,
                                            price);
    }

    void onTipBtnClick() {
        openDialog(isBag() ? TipsVipView::create(lang("115810"), lang("115818") + "\n\n\n\n" + lang("115819"))
                           : TipsVipView::create(lang("115815"), lang("115820") + "\n\n\n\n" + lang("115821")));
    }

    BIND_ALL(m_infoList, m_storeBtn, m_bagBtn, m_pointLabel, m_pointNumLabel, m_noMSG, m_alliancePointSpr, m_allianceContributionSpr,
             onTipBtnClick);
    CCSafeObject<Node> m_infoList, m_alliancePointSpr, m_allianceContributionSpr;
    CCSafeObject<ControlButton> m_storeBtn, m_bagBtn;
    CCSafeObject<CCLabelVQ> m_pointLabel, m_pointNumLabel, m_noMSG;
    std::vector<int> m_goods;
    Tabs m_tabs;
    ListOf<AllianceShopCell> m_list;
    Observers m_observers{this};
};
}

PopupBaseView* openAllianceShop(bool stocksFirst) { return asPanel(AllianceShopView::create(stocksFirst)); }
