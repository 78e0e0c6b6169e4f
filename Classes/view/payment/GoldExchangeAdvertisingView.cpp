// The gold store's carousel of sale packs, and the strip of offers for a resource window.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/written.h"
#include "controller/lua/LuaController.h"
#include "controller/payment/PayController.h"
#include "engine/base/convert.h"
#include "offerParts.h"
#include "paymentWindows.h"
#include "records/core/notices.h"
#include "records/lua/scriptTexts.h"
#include "records/payment/notices.h"
#include "view/store/store.h"

class GoldExchangeAdvertisingCommCell : public OfferNode {
public:
    static GoldExchangeAdvertisingCommCell* create(const GoldExchangeItem& offer) { return make<GoldExchangeAdvertisingCommCell>(offer); }
    using Node::init;
    bool init(const GoldExchangeItem& offer) {
        m_packageId = offer.id;
        if (!load("GoldAdvertisingCommonCell", {itemIcons()})) return false;
        showGold(m_getGoldNumText, offer);
        m_percentLabel->setString(offer.percent + "%");
        m_desLabel->setString(descriptionOf(offer));
        m_newPriceLabel->setString(priceOf(offer));
        Rewards best = packageRewards(offer.item);
        best.resize(std::min<size_t>(best.size(), 4));
        RewardGrid::in(m_rewardNode, best, {.size = 70, .gap = 6, .item = {.tip = false}});
        m_showMoreNode->setVisible(!offer.item.empty());
        TapArea::over(m_showMoreNode, [this] { showContents(); });
        m_btnGivePackage->setVisible(offer.send_mail);
        addButtonLight(m_costBtn);
        startCountdown(m_timeLabel, offer.time);
        return true;
    }

private:
    BIND_ALL(m_getGoldNumText, m_percentLabel, m_timeLabel, m_desLabel, m_newPriceLabel, m_rewardNode, m_showMoreNode, m_btnGivePackage,
             m_costBtn, onClickCostBtn, onClickGivePackageBtn);
    void onClickCostBtn() { buy("GoldExchangeView"); }
    void onClickGivePackageBtn() { scripting().toSelectUser(m_packageId, true, 2); }
    void showContents() {
        if (openPackageContents(m_packageId)) postNotification(notice::bannersStopped);
    }

    CCSafeObject<CCLabelVQ> m_getGoldNumText, m_percentLabel, m_timeLabel, m_desLabel, m_newPriceLabel;
    CCSafeObject<Node> m_rewardNode, m_showMoreNode, m_btnGivePackage, m_costBtn;
};

// Pages of these pictures stay empty: the carousel's own title and button serve them.
static bool hasEmptyPage(const GoldExchangeItem& offer) {
    constexpr std::string_view pictures[] = {
        "thanksgiving", "winter", "christmas", "newyear", "silent", "throne", "equip", "lover", "chunjie"};
    return std::ranges::count(pictures, offer.popup_image) > 0;
}

static Node* makeAdvertPage(const std::string& id) {
    const GoldExchangeItem* offer = storeState().find(id);
    if (!offer || hasEmptyPage(*offer)) return nullptr;
    if (!scripting().checkResValid(offer->popup_image, offer->md5_v3, offer->type)) return GoldExchangeAdvertisingCommCell::create(*offer);
    Node* page = Node::create();
    page->setPosition(20, 15);
    followGold(page, *offer, [=](const GoldExchangeItem& now) {
        page->removeAllChildren();
        const Rect price = scripting().createExchangeAdvCell(page, toString(now), false);
        TapArea::over(page, {{}, {price.origin.x, 190}}, [id] { scripting().showDetailPopup(id); });
    });
    return page;
}

class GoldExchangeAdvertisingView : public OfferNode {
public:
    static GoldExchangeAdvertisingView* create() { return make<GoldExchangeAdvertisingView>(); }
    bool init() override {
        if (!load("GoldAdvertisingView")) return false;
        m_pager = Pager::create(
            {.size = {640, 220}, .turnsAfter = 10, .dotsY = -8, .makePage = makeAdvertPage, .shown = [this](const std::string& id) {
                 setButtonState(id);
             }});
        m_scrollContainer->addChild(m_pager);
        m_observers.on({notice::purchaseAnswered, notice::packagesChanged, notice::initDone}, [this] { refreshView(); });
        m_observers.on(notice::bannersScrolled, [this] { m_pager->setTurning(true); });
        m_observers.on(notice::bannersStopped, [this] { m_pager->setTurning(false); });
        refreshView();
        return true;
    }

private:
    BIND_ALL(m_scrollContainer, m_bgNode, m_costBtn, m_titleLabel, m_newPriceLabel, onClickCostBtn);
    void refreshView() { m_pager->show(sellsOffers() ? offersWhere(isAdvertised) : std::vector<std::string>()); }
    void setButtonState(const std::string& id) {
        m_packageId = id;
        const bool isBare = !package() || hasEmptyPage(*package());
        m_bgNode->setVisible(isBare);
        m_costBtn->setVisible(package() && isBare);
        m_titleLabel->setString(lang(package() ? package()->name : "101242"));
        m_newPriceLabel->setString(package() ? priceOf(*package()) : "");
    }
    void onClickCostBtn() { buy("GoldExchangeView"); }

    CCSafeObject<Node> m_scrollContainer, m_bgNode, m_costBtn;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_newPriceLabel;
    CCSafeObject<Pager> m_pager;
    Observers m_observers{this};
};

Node* makeAdvertCarousel() { return GoldExchangeAdvertisingView::create(); }

// --- the strip

class RechargeADVCell : public OfferNode {
public:
    static RechargeADVCell* create(const GoldExchangeItem& offer, int resource) { return make<RechargeADVCell>(offer, resource); }
    using Node::init;
    bool init(const GoldExchangeItem& offer, int resource) {
        m_packageId = offer.id;
        m_resource = resource;
        if (!load("ResourceAdCell", {itemIcons(), common(8)})) return false;
        m_nowCost->setString(priceOf(offer));
        m_beforeCost->setString(oldPriceOf(offer));
        showGold(m_goldTxt, offer, [](int gold) { return written::count(gold) + " " + lang("107518"); });
        m_adTxt->setString(descriptionOf(offer));
        showResource();
        TapArea::over(m_touchNode, [this] { openOffer(kAnyOffer, m_packageId); });
        startCountdown(m_timeLabel, offer.time);
        return true;
    }

private:
    static constexpr int kChips = 22;
    BIND_ALL(m_bgNode, m_iconNode, m_touchNode, m_timeLabel, m_adTxt, m_goldTxt, m_beforeCost, m_nowCost, onTrainBtnClick);

    void showResource() {
        constexpr struct {
            int resource;
            const char *ground, *picture;
        } looks[] = {{0, "u_ResourceAd/u_ResourceAdBg04.png", "item400.png"},
                     {1, "u_ResourceAd/u_ResourceAdBg02.png", "item401.png"},
                     {2, "u_ResourceAd/u_ResourceAdBg03.png", "item402.png"},
                     {3, "u_ResourceAd/u_ResourceAdBg01.png", "item403.png"},
                     {kChips, "u_ResourceAd/u_ResourceAdBg07.png", "item200047.png"},
                     {kStaminaResource, "", "Ui_tili.png"}};
        for (auto& look : looks) {
            if (look.resource != m_resource) continue;
            if (*look.ground) icon(m_bgNode, look.ground, 620)->setOpacity(90);
            icon(m_iconNode, look.picture, 82);
        }
    }

    // The purchase closes all windows; this brings the player back to what he wanted it for.
    void onTrainBtnClick() {
        buy("RechargeADVCell", [resource = m_resource] {
            if (resource != kChips) openResourceItems(resource);
            else if (auto* hiring = dynamic_cast<PopupBaseView*>(scripting().showHireArmyView())) openPanel(hiring);
        });
    }

    CCSafeObject<Node> m_bgNode, m_iconNode, m_touchNode;
    CCSafeObject<CCLabelVQ> m_timeLabel, m_adTxt, m_goldTxt, m_beforeCost, m_nowCost;
    int m_resource = -1;
};

Node* makeOfferStrip(int kind, int sub) {
    const std::string place = fmt::format("{};{}", kind, sub);
    const auto ids =
        offersWhere([&](const GoldExchangeItem& offer) { return std::ranges::count(splitText(offer.show_type, "|"), place) > 0; });
    if (ids.empty() || !sellsOffers()) return nullptr;
    auto makePage = [sub](const std::string& id) {
        return storeState().find(id) ? RechargeADVCell::create(*storeState().find(id), sub) : nullptr;
    };
    Pager* strip = Pager::create({.size = {640, 110}, .deadZone = 100, .swipe = 100, .dotsY = 11, .dotStep = 18, .makePage = makePage});
    strip->show(ids);
    return strip;
}
