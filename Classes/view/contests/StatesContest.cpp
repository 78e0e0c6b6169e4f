// The contest of two States: both with their scores, what goes on in it, and the gifts on sale for it; also its icon on the HUD.
#include "Ext/LocalController.h"
#include "Ext/notices.h"
#include "Ext/utils/written.h"
#include "contestKit.h"
#include "contestRules.h"
#include "controller/payment/PayController.h"
#include "engine/base/convert.h"
#include "records/contests/notices.h"
#include "records/fillRecord.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"
#include "view/events/events.h"
#include "view/payment/offerParts.h"
#include "view/payment/paymentWindows.h"

namespace {

// Flags, names and scores, and a bar that each pulls to his side.
class StatesDuel : public Node, public LayoutView {
public:
    static StatesDuel* create() { return make<StatesDuel>(); }
    bool init() override { return load("ContestStates", {common(108)}); }
    void setData(const Dictionary& first, const Dictionary& second) {
        showState(first, m_kingLNode, m_kingLLabel, m_kingLScore);
        showState(second, m_kingRNode, m_kingRLabel, m_kingRScore);
        const long long left = first.getLong("score"), right = second.getLong("score");
        const TugBar bar = tugBar(left, right);
        m_blueBar->setScaleX(bar.first);
        m_redBar->setScaleX(bar.second);
        m_bigLabel->setString((left < right ? second : first).getString("name"));
    }

private:
    static void showState(const Dictionary& state, Node* flag, CCLabelVQ* name, CCLabelVQ* score) {
        icon(flag, CCCommonUtils::getCountryIconByName(state.getString("banner")), 76);
        name->setString(state.getString("name"));
        score->setString(written::brief(state.getLong("score")));
    }
    BIND_ALL(m_kingLNode, m_kingRNode, m_kingLLabel, m_kingRLabel, m_kingLScore, m_kingRScore, m_blueBar, m_redBar, m_bigLabel);
    CCSafeObject<Node> m_kingLNode, m_kingRNode, m_blueBar, m_redBar;
    CCSafeObject<CCLabelVQ> m_kingLLabel, m_kingRLabel, m_kingLScore, m_kingRScore, m_bigLabel;
};

// --- what goes on

class CountryActiveCell : public LayoutCell<CountryActiveCell> {
public:
    bool init() override { return load("CountryActiveCell", {common(20)}); }
    void setData(const Dictionary* feature) {
        const bool isLeft = feature->getInt("position") < 2;
        m_cellNode1->setVisible(isLeft);
        m_cellNode2->setVisible(!isLeft);
        icon(isLeft ? m_iconNode1 : m_iconNode2, feature->getString("icon") + ".png", 120);
        (isLeft ? m_nameLabel1 : m_nameLabel2)->setString(lang(feature->getString("name")));
        (isLeft ? m_descLabel1 : m_descLabel2)->setString(lang(feature->getString("desc")));
    }

private:
    BIND_ALL(m_cellNode1, m_cellNode2, m_iconNode1, m_iconNode2, m_nameLabel1, m_nameLabel2, m_descLabel1, m_descLabel2);
    CCSafeObject<Node> m_cellNode1, m_cellNode2, m_iconNode1, m_iconNode2;
    CCSafeObject<CCLabelVQ> m_nameLabel1, m_nameLabel2, m_descLabel1, m_descLabel2;
};

std::vector<const Dictionary*> featuresOf(const std::string& eventId) {
    std::vector<const Dictionary*> rows;
    for (auto& [id, entry] : *CCCommonUtils::getDictionaryData("event_show", kXmlEventShow))
        if (const Dictionary* row = CCCommonUtils::castDict(entry); row->getString("eventid") == eventId) rows.push_back(row);
    std::ranges::sort(rows, {}, [](const Dictionary* row) { return std::pair(row->getInt("order"), row->getInt("id")); });
    return rows;
}

// --- gifts

constexpr std::string_view kBoxGift = "10", kItemGift = "11";  // what a package's "show_type" begins with

// One of each kind: a later package takes the place of an earlier one.
std::vector<std::string> giftsOnSale() {
    std::map<std::string, std::string> ids;
    for (auto& [id, package] : storeState().goldExchangeMap) {
        const std::string_view kind = splitText(package->show_type, ";")[0];
        if ((kind == kBoxGift || kind == kItemGift) && storeState().onSale(id)) ids[package->show_type + "," + package->type] = id;
    }
    std::vector<std::string> sorted;
    for (auto& [key, id] : ids) sorted.push_back(id);
    return sorted;
}

class ContestGiftCell : public LayoutCell<ContestGiftCell> {
public:
    bool init() override { return load("ContestGiftCell", {itemIcons()}); }
    void setData(const std::string& packageId) {
        const GoldExchangeItem* package = storeState().find(packageId);
        if (!package) return;
        m_packageId = packageId;
        const Rewards contents = packageRewards(package->item);
        const bool isBox = splitText(package->show_type, ";")[0] == kBoxGift || contents.empty();
        m_nameLabel->setString(isBox ? lang(package->name) : rewardName(contents.back()));
        m_rewardNode->removeAllChildren();
        if (isBox) icon(m_rewardNode, "Commond7_5_9.png", 96);
        else ItemCell::in(m_rewardNode, contents.back(), 84, {.tip = false});
        CCCommonUtils::setButtonTitle(m_buyBtn, priceOf(*package));
        m_oldPriceNode->setVisible(!package->oldPrice.empty());
        m_oldPriceLabel->setString(oldPriceOf(*package));
    }

private:
    void onBuyClick() { payments().callPayment(storeState().onSale(m_packageId), "GoldExchangeView"); }
    BIND_ALL(m_nameLabel, m_rewardNode, m_buyBtn, m_oldPriceNode, m_oldPriceLabel, onBuyClick);
    CCSafeObject<CCLabelVQ> m_nameLabel, m_oldPriceLabel;
    CCSafeObject<Node> m_rewardNode, m_oldPriceNode;
    CCSafeObject<ControlButton> m_buyBtn;
    std::string m_packageId;
};

// --- the page

class CountryActiveView : public PopupBaseView {
public:
    static CountryActiveView* create() { return make<CountryActiveView>(); }
    bool init() override {
        if (!load("CountryActiveView", {common(20)})) return false;
        hudRecord().help = true;
        m_features.make(m_infoNode, {m_infoNode->getContentSize().width, 140}, nullptr, {.empty = "105800"});
        m_gifts.make(m_giftNode,
                     {200, m_giftNode->getContentSize().height},
                     [this](int place) { openOffer(kAnyOffer, m_giftIds[place]); },
                     {.horizontal = true, .empty = "101242"});
        m_observers.on(notice::stagesChanged, [this] { retData(); });
        m_observers.on(notice::packagesChanged, [this] { updateRechargeInfo(); });
        m_observers.on(notice::helpWanted, [] { openContestSupport(); });
        return true;
    }
    void onShown() override {
        constexpr int kSpan = 59, kStatesContest = 14;
        setTitleName(lang("101097"));
        retData();
        updateRechargeInfo();
        const ActivityEventObj* event = events().firstOfType(kStatesContest);
        if (event && scores().isSingleUpdate(kSpan, kKingdomScore))
            scores().getSingleScoreData(event->activityid)->fills(m_features)->sendAndRelease();
    }
    void onEnter() override {
        PopupBaseView::onEnter();
        storeState().countryActiveViewOpen = true;
    }
    void onExit() override {
        storeState().countryActiveViewOpen = false;
        PopupBaseView::onExit();
    }

private:
    void retData() {
        m_vsNode->setVisible(showStates(m_vsNode));
        const ActivityInfo* stage = scores().of(kKingdomScore).stage;
        m_features.show(featuresOf(stage ? stage->eventId : ""));
    }
    void updateRechargeInfo() { m_gifts.show(m_giftIds = giftsOnSale()); }
    BIND_ALL(m_vsNode, m_infoNode, m_giftNode);
    CCSafeObject<Node> m_vsNode, m_infoNode, m_giftNode;
    std::vector<std::string> m_giftIds;
    ListOf<CountryActiveCell> m_features;
    ListOf<ContestGiftCell> m_gifts;
    Observers m_observers{this};
};

class CrossSeverIcon : public Node, public LayoutView {
public:
    static CrossSeverIcon* create() { return make<CrossSeverIcon>(); }
    bool init() override {
        setName("StatesContest");
        return load("M_CrossSever");
    }
};
}

bool showStates(Node* holder) {
    const Array* states = scores().vsCountry;
    const Dictionary *first = states ? states->getDictionary(0) : nullptr, *second = states ? states->getDictionary(1) : nullptr;
    if (!first || !second) return false;
    auto* duel = StatesDuel::create();
    putInMiddle(holder, duel, "m_duel");
    duel->setPosition({0, 0});
    duel->setData(*first, *second);
    return true;
}

Node* makeStatesContestIcon() { return CrossSeverIcon::create(); }
PopupBaseView* openStatesContest() { return asPanel(CountryActiveView::create()); }
