// States that are merged: what comes when, which State leads, and a shop that takes the contest's tokens.
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/utils/written.h"
#include "commands/items/ItemCommands.h"
#include "contestKit.h"
#include "controller/items/ToolController.h"
#include "controller/platform/ECServiceNative.h"
#include "records/contests/notices.h"
#include "records/items/notices.h"
#include "view/events/events.h"
#include "view/store/store.h"

namespace {

constexpr const char *kMerger = "57023", *kMergerContest = "57024";
ActivityEventObj* eventNamed(const char* id) { return events().getActObj(id); }

class MergeMailCell : public LayoutCell<MergeMailCell> {
public:
    bool init() override { return load("MergeSeverCell", {itemIcons()}); }
    void setData(const MergeShopInfo& offer) {
        setName(fmt::format("offer:{}", offer.id));
        m_itemName0->setString(tools().getToolInfoById(offer.itemID).getName());
        m_priceNum0->setString(written::count(offer.price));
        ItemCell::in(m_itemPic0, Reward::item(offer.itemID), 96, {.counted = false, .tip = false});
        ItemCell::in(m_tokenNode, Reward::item(itemIds::kMergerToken), 32, {.counted = false, .tip = false});
    }

private:
    BIND_ALL(m_itemName0, m_priceNum0, m_itemPic0, m_tokenNode);
    CCSafeObject<CCLabelVQ> m_itemName0, m_priceNum0;
    CCSafeObject<Node> m_itemPic0, m_tokenNode;
};

class MergePopupView : public PopupBaseView {
public:
    static MergePopupView* create(int page) { return make<MergePopupView>(page); }
    using PopupBaseView::init;
    bool init(int page) {
        m_event = eventNamed(kMerger);
        if (!m_event || !load("MergeSeverView", {common(19), common(108), itemIcons()})) return false;
        if (Node* figure = CCCommonUtils::getFigureSpine("General_102")) m_spineNode->addChild(figure);
        ItemCell::in(m_tokenNode, Reward::item(itemIds::kMergerToken), 44, {.counted = false});
        tools().initMergeShop();
        m_list.make(m_infoList, {m_infoList->getContentSize().width / 2, 186}, [this](int place) { buy(place); }, {.columns = 2});
        m_tabs.use({m_ActivityBtn, m_StrongerBtn, m_storeBtn}, [this](int page) { showPage(page); });
        m_tabs.setPages({m_ActivityNode, m_StrongerNode, m_ShopNode});
        m_observers.on(notice::mergePackageBought, [] { toast("79001069"); });
        m_observers.on(notice::toolsChanged, [this] { showTokens(); });
        m_observers.on(notice::stagesChanged, [this] { showLeader(); });
        closeOutside(m_touchNode);
        m_tabs.select(page);
        return true;
    }
    void onShown() override { showTime(); }
    void onNewLogin() override {
        showTime();
        showPage(m_tabs.selected());
    }

private:
    enum Page { kAbout, kStrongest, kShop };
    enum Phase { kNone, kComing, kMerged };
    Phase phase() const {
        const double now = data().getWorldTime();
        return now > m_event->startTime && now <= m_event->preTime  ? kComing
               : now > m_event->preTime && now <= m_event->lastTime ? kMerged
                                                                    : kNone;
    }

    void showTime() {
        const Phase now = phase();
        m_timeLeft.stop();
        m_cdText->setString(now == kNone ? "" : lang(now == kComing ? "79001015" : "79001025"));
        m_timeLabel->setString("");
        if (now == kNone) {
            const auto announce = [this](int) { m_timeLabel->setString(timeTextOf(*m_event, "105801")); };
            const bool isAhead = m_event->startTime >= data().getWorldTime();
            return isAhead ? m_timeLeft.start(announce, m_event->startTime + 1, [this] { showTime(); }) : announce(0);
        }
        // The phase holds to its last second.
        const double end = now == kComing ? m_event->preTime + 1 : m_event->lastTime + 1;
        m_timeLeft.start([this](int left) { m_timeLabel->setString(written::countdown(std::max(0, left - 1))); },
                         end,
                         [this] {
                             showTime();
                             if (m_tabs.selected() == kStrongest) showPage(kStrongest);
                         });
    }

    void showPage(int page) {
        if (page == kStrongest) {
            const bool isMerged = data().getWorldTime() > m_event->preTime;
            m_closeLab->setVisible(!isMerged);
            m_detailNode->setVisible(isMerged);
            showLeader();
            if (const ActivityEventObj* contest = isMerged ? eventNamed(kMergerContest) : nullptr)
                scores().getSingleScoreData(contest->activityid)->busy(m_flagNode)->sendAndRelease();
        } else if (page == kShop) {
            const bool isOpen = CCCommonUtils::checkIsOpenByKey("merge_shop");
            m_infoList->setVisible(isOpen);
            m_shopItemNode->setVisible(isOpen);
            m_storeText->setVisible(!isOpen);
            showTokens();
            m_list.show(tools().mergeShopList);
        }
    }
    void showTokens() { m_itemLab->setString(written::count(tools().getToolInfoById(itemIds::kMergerToken).getCNT())); }
    void showLeader() {
        const Array* leaders = scores().rankFirstKingdom;
        const Dictionary* first = leaders ? leaders->getDictionary(0) : nullptr;
        m_stateLabel->setString(first ? first->getString("name") : "");
        if (first) icon(m_flagNode, CCCommonUtils::getCountryIconByName(first->getString("banner")), 90);
    }

    void buy(int place) {
        const MergeShopInfo offer = tools().mergeShopList.at(place);
        const Reward goods = Reward::item(offer.itemID);
        MergeMailCell* cell = m_list.cellAt(place);
        confirmPurchase({.goods = goods,
                         .title = rewardName(goods),
                         .description = rewardDescription(goods),
                         .unitPrice = offer.price,
                         .costType = itemIds::kMergerToken,
                         .from = cell,
                         .buy = [offer](int) -> CommandBase* {
                             auto* request = new ToolMergeBuyCommand(CC_ITOA(offer.id), 1, offer.price);
                             return request->sendAndRelease();
                         }});
    }

    void onDetailClick() {
        const CCSafeObject<ActivityEventObj> contest = eventNamed(kMergerContest);
        if (!contest) return;
        closeSelf();
        openContest(*contest);
    }
    void onJumpClick() { ECServiceNative::showSingleFAQ("45215"); }
    void onCloseClick() { closeSelf(); }

    BIND_ALL(m_touchNode, m_ActivityBtn, m_StrongerBtn, m_storeBtn, m_ActivityNode, m_StrongerNode, m_ShopNode, m_cdText, m_timeLabel,
             m_closeLab, m_detailNode, m_stateLabel, m_flagNode, m_storeText, m_infoList, m_shopItemNode, m_tokenNode, m_itemLab,
             m_spineNode, onDetailClick, onJumpClick, onCloseClick);
    CCSafeObject<Node> m_touchNode, m_ActivityNode, m_StrongerNode, m_ShopNode, m_closeLab, m_detailNode, m_flagNode, m_storeText,
        m_infoList, m_shopItemNode, m_tokenNode, m_spineNode;
    CCSafeObject<ControlButton> m_ActivityBtn, m_StrongerBtn, m_storeBtn;
    CCSafeObject<CCLabelVQ> m_cdText, m_timeLabel, m_stateLabel, m_itemLab;
    CCSafeObject<ActivityEventObj> m_event;
    Tabs m_tabs;
    ListOf<MergeMailCell> m_list;
    Countdown m_timeLeft{this};
    Observers m_observers{this};
};
}

PopupBaseView* openMerger(int page) {
    MergePopupView* view = MergePopupView::create(page);
    return view ? asDialog(view) : nullptr;
}
