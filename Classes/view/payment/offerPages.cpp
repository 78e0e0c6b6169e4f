// The pages that sell one offer each, and the two windows that show them: one page, or all of them to leaf through.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "controller/lua/LuaController.h"
#include "controller/payment/MonthCardController.h"
#include "controller/payment/PayController.h"
#include "controller/payment/monthCardOffer.h"
#include "engine/base/convert.h"
#include "offerParts.h"
#include "paymentWindows.h"
#include "records/account/notices.h"
#include "records/data.h"
#include "records/lua/scriptTexts.h"
#include "view/lua/services.h"

static void closeTopWindow() { popups().removeLastPopupView(); }

// A tap beside a page's plate closes the window that the page is in. A swipe is the pager's.
class BesidePlate : public Touchable<Node> {
public:
    explicit BesidePlate(Node* plate) : m_plate(plate) { setTouchEnabled(true); }

    bool onTouchBegan(Touch* touch, Event*) override {
        return isNodeVisible(this) && isTouchInside(getParent(), touch) && !isTouchInside(m_plate, touch);
    }
    void onTouchEnded(Touch* touch, Event*) override {
        if (touch->isTap(15) && !isClosing(this)) closeTopWindow();
    }

private:
    Node* m_plate;
};

class OfferPage : public OfferNode {
protected:
    void closeBeside(Node* plate) { addChild(autoreleased(new BesidePlate(plate))); }
};

class GoldExchangeSaleView : public OfferPage {
public:
    static GoldExchangeSaleView* create(const GoldExchangeItem& offer, bool isAlone) { return make<GoldExchangeSaleView>(offer, isAlone); }
    using Node::init;
    bool init(const GoldExchangeItem& offer, bool isAlone) {
        m_packageId = offer.id;
        if (!load("GoldExchangeCommonLuaView", {itemIcons(), equipIcons()})) return false;
        m_titleLabel->setString(lang(offer.name));
        m_lblDes->setString(descriptionOf(offer));
        m_percentLabel->setString(offer.percent + "%");
        m_newPriceLabel->setString(priceOf(offer));
        m_oldPriceLabel->setString(oldPriceOf(offer));
        const int single = toInt(offer.gold_doller);
        m_undoubleGlodNum->setString(written::count(single));
        showGold(m_getGoldNumText, offer, [=, this](int gold) {
            m_doubleNode->setVisible(gold > single);
            return written::count(gold);
        });
        m_btnGivePackage->setVisible(offer.send_mail);
        if (offer.send_mail) m_timeNode->setPositionY(m_btnGivePackage->getPositionY() + 38);
        // Pages to leaf through are all as high.
        m_list.make(m_listNode, GoldExchangeMoreListCell::kSize, nullptr, {.plate = isAlone ? m_touchNode.get() : nullptr});
        m_list.show(packLinesOf(offer));
        m_soleOutSpr->setVisible(offer.bought);
        m_costBtn->setEnabled(!offer.bought);
        if (!offer.bought) addButtonLight(m_costBtn);
        dress(offer.popup_image);
        if (Node* info = scriptServices::createButtonGoldExchange(offer.id, m_infoNode)) info->setPosition({});
        if (!data().exchangeSwitch) closeBeside(m_touchNode);
        startCountdown(m_timeLabel, offer.time);
        return true;
    }

private:
    BIND_ALL(m_titleLabel, m_lblDes, m_percentLabel, m_getGoldNumText, m_undoubleGlodNum, m_timeLabel, m_oldPriceLabel, m_newPriceLabel,
             m_oldPriceNode, m_doubleNode, m_listNode, m_infoNode, m_touchNode, m_soleOutSpr, m_btnGivePackage, m_timeNode, m_costBtn,
             onClickCostBtn, onCloseBtnClick, onClickGivePackageBtn);

    void dress(const std::string& picture) {
        if (picture == "thanksgiving" || picture == "winter") {
            m_oldPriceNode->setVisible(false);
            m_soleOutSpr->setVisible(false);
            m_percentLabel->setScale(m_percentLabel->getScale() * 1.3f);
        }
        if (picture != "lover") return;
        for (const char* name : {"particleImg/Petal_1", "particleImg/Petal_2"})
            if (Node* petals = ParticleController::createParticleForLua(name, false)) {
                petals->setPosition(window().width / 2, window().height);
                addChild(petals, -1);
            }
    }

    void onClickCostBtn() { buy("GoldExchangePopupView"); }
    void onClickGivePackageBtn() { scripting().toSelectUser(m_packageId, true, 1); }

    // A returning player who leaves without buying is reminded of his gifts, once.
    void onCloseBtnClick() {
        const std::string key = settings().getStringForKey("game_uid") + "_VateranPlayerImport";
        closeTopWindow();
        if (goldFactor() == 1 || !settings().getBoolForKey(key, true)) return;
        closeAllWindows();
        postNotification(notice::veteranOffer, Integer::create(1));
        settings().setBoolForKey(key, false);
    }

    CCSafeObject<CCLabelVQ> m_titleLabel, m_lblDes, m_percentLabel, m_getGoldNumText, m_undoubleGlodNum, m_timeLabel, m_oldPriceLabel,
        m_newPriceLabel;
    CCSafeObject<Node> m_oldPriceNode, m_doubleNode, m_listNode, m_infoNode, m_touchNode, m_soleOutSpr, m_btnGivePackage, m_timeNode;
    CCSafeObject<ControlButton> m_costBtn;
    ListOf<GoldExchangeMoreListCell> m_list;
};

class GoldExchangeFirstPayCell : public OfferPage {
public:
    static GoldExchangeFirstPayCell* create(const GoldExchangeItem& offer) { return make<GoldExchangeFirstPayCell>(offer); }
    using Node::init;
    bool init(const GoldExchangeItem& offer) {
        constexpr int kWorth = 1600;  // per cent
        m_packageId = offer.id;
        if (!load("GoldExchangeFirstPayActView", {itemIcons()})) return false;
        m_percentLabel->setString(written::count(kWorth));
        showGold(m_getGoldNumText, offer);
        m_priceLabel3->setString(lang("101245", priceOf(offer)));
        RewardGrid::in(m_rewardNode, packageRewards(offer.item, offer.equipment), {.size = 88, .gap = 12, .centred = true});
        addButtonLight(m_costBtn);
        closeBeside(m_touchNode);
        startCountdown(m_timeLabel, offer.time * 3600);
        return true;
    }

private:
    BIND_ALL(m_getGoldNumText, m_percentLabel, m_priceLabel3, m_timeLabel, m_rewardNode, m_touchNode, m_costBtn, onClickCostBtn,
             onCloseBtnClick);
    void onClickCostBtn() { buy("GoldExchangeView"); }
    void onCloseBtnClick() { closeTopWindow(); }

    CCSafeObject<CCLabelVQ> m_getGoldNumText, m_percentLabel, m_priceLabel3, m_timeLabel;
    CCSafeObject<Node> m_rewardNode, m_touchNode, m_costBtn;
};

class MonthCardAdvertisingCell : public OfferPage {
public:
    static MonthCardAdvertisingCell* create(const GoldExchangeItem& offer) { return make<MonthCardAdvertisingCell>(offer); }
    using Node::init;
    bool init(const GoldExchangeItem& offer) {
        m_packageId = offer.id;
        if (!load("MonthCardSaleActView", {itemIcons()})) return false;
        m_priceLabel->setString(lang("101245", priceOf(offer)));
        if (const MonthCardInfo* card = monthCards().getMonthCardInfo(offer.id)) {
            m_percentLabel->setString(lang("88160035", card->getCount()));
            RewardGrid::in(m_rewardNode, rewardsOf(card->reward), {.size = 88, .centred = true});
        }
        closeBeside(m_touchNode);
        return true;
    }

private:
    BIND_ALL(m_percentLabel, m_priceLabel, m_rewardNode, m_touchNode, onClickCostBtn, onCloseBtnClick, onTipClick);
    void onClickCostBtn() {
        const CCSafeObject<GoldExchangeItem> card = package();
        closeTopWindow();
        payments().callPayment(card, "GoldExchangeView");
    }
    void onCloseBtnClick() { closeTopWindow(); }
    void onTipClick() { explainMonthCard(); }

    CCSafeObject<CCLabelVQ> m_percentLabel, m_priceLabel;
    CCSafeObject<Node> m_rewardNode, m_touchNode;
};

// The scripts leave room for a title bar.
class ScriptedOfferPage : public OfferNode {
public:
    static ScriptedOfferPage* create(const GoldExchangeItem& offer) { return make<ScriptedOfferPage>(offer); }
    using Node::init;
    bool init(const GoldExchangeItem& offer) {
        if (offer.end > 0) m_timeLeft.start([](int) {}, offer.end, closeAllWindows);
        return load("ScriptedOfferPage");
    }
    CCSafeObject<Node> m_scriptNode;

private:
    BIND_ALL(m_scriptNode, onCloseClick);
    void onCloseClick() { closeTopWindow(); }
    Countdown m_timeLeft{this};
};

Node* makeOfferPage(GoldExchangeItem& offer, bool isPopup) {
    if (offer.type == "5") return MonthCardAdvertisingCell::create(offer);
    if (offer.popup_image == "new_recharge") return GoldExchangeFirstPayCell::create(offer);
    const bool hasScript = scripting().checkResValid(offer.popup_image, offer.md5_v3, offer.type);
    if (offer.type != "10" && (!hasScript || (data().exchangeSwitch && !offer.isBig))) return GoldExchangeSaleView::create(offer, isPopup);
    ScriptedOfferPage* page = ScriptedOfferPage::create(offer);
    followGold(page, offer, [=](const GoldExchangeItem& now) {
        page->m_scriptNode->removeAllChildren();
        if (now.type == "10") scripting().showGoldRandView(page->m_scriptNode, toString(now), hasScript);
        else scripting().showExchangeSale(page->m_scriptNode, toString(now), isPopup ? "true" : "false", "false", "");
    });
    return page;
}

// --- the windows

class RechargeACTVCell : public PopupBaseView {
public:
    static RechargeACTVCell* create(GoldExchangeItem* offer) { return make<RechargeACTVCell>(offer); }
    using PopupBaseView::init;
    bool init(GoldExchangeItem* offer) {
        if (!PopupBaseView::init()) return false;
        setContentSize(window());
        m_offer = offer;
        addChild(m_page = makeOfferPage(*m_offer, true));
        return true;
    }
    void onNewLogin() override {
        const bool isRandom = m_offer->type == "10";  // another one may have been drawn
        if (GoldExchangeItem* renewed = isRandom ? scripting().getRandItem() : storeState().find(m_offer->id)) m_offer = renewed;
        m_page->removeFromParent();
        addChild(m_page = makeOfferPage(*m_offer, true));
    }

private:
    CCSafeObject<GoldExchangeItem> m_offer;
    CCSafeObject<Node> m_page;
};

GoldExchangeItem* bestSaleOffer() {
    const auto ids = offersWhere([](const GoldExchangeItem& offer) { return offer.type == "3" && offer.popup_image != "close"; });
    return ids.empty() ? nullptr : storeState().find(ids[0]);
}

GoldExchangeItem* cardToOffer() {
    GoldExchangeItem* card = nullptr;
    for (auto& [id, package] : storeState().goldExchangeMap)
        if (package->type == "5") card = package;
    const MonthCardInfo* state = card ? monthCards().getMonthCardInfo(card->id) : nullptr;
    if (!state || state->canReward() || !showMonthCard()) return nullptr;
    card->popup_image = "month";
    return card;
}

static GoldExchangeItem* chooseOffer(int kind, const std::string& id) {
    if (kind == kRandomOffer && scripting().getRandItem()) return scripting().getRandItem();
    if (GoldExchangeItem* topUp = scripting().getMarkedItem(); kind == kTopUpOffer && topUp)
        if (scripting().checkResValid(topUp->popup_image, topUp->md5_v3, topUp->type)) return topUp;
    if (GoldExchangeItem* named = storeState().find(id); named && named->end > data().getWorldTime()) return named;
    if (GoldExchangeItem* ofKind = storeState().find(std::to_string(kind))) return ofKind;
    return bestSaleOffer() ? bestSaleOffer() : cardToOffer();
}

PopupBaseView* openOffer(int kind, const std::string& id) {
    GoldExchangeItem* offer = chooseOffer(kind, id);
    return offer ? asDialog(RechargeACTVCell::create(offer)) : nullptr;
}

class GoldExchangePopUpView : public PopupBaseView {
public:
    static GoldExchangePopUpView* create(const std::vector<std::string>& ids, const std::string& firstId) {
        return make<GoldExchangePopUpView>(ids, firstId);
    }
    using PopupBaseView::init;
    bool init(const std::vector<std::string>& ids, const std::string& firstId) {
        if (!PopupBaseView::init()) return false;
        setContentSize(window());
        auto makePage = [](const std::string& id) {
            return storeState().find(id) ? makeOfferPage(*storeState().find(id), false) : nullptr;
        };
        constexpr float kBelowMiddle = 399;  // just under the tallest page, however long the screen is
        constexpr float kDotStep = 24;
        const float dotsY = window().height / 2 - kBelowMiddle;
        m_pager =
            Pager::create({.size = window(), .deadZone = 100, .swipe = 100, .dotsY = dotsY, .dotStep = kDotStep, .makePage = makePage});
        if (ids.size() > 1) {  // a ground for them, or on a short screen they lie among the HUD's words
            Scale9Sprite* ground = CCLoadSprite::createScale9Sprite("label_bg.png");
            ground->setPreferredSize({kDotStep * float(ids.size()) + 16, 24});
            ground->setPosition(window().width / 2, dotsY);
            addChild(ground);
        }
        addChild(m_pager);
        m_pager->show(ids, firstId);
        return true;
    }
    void onNewLogin() override {
        const auto ids = offersWhere(isAdvertised);
        if (ids.empty()) closeSelf();
        else m_pager->show(ids);
    }

private:
    CCSafeObject<Pager> m_pager;
};

PopupBaseView* openOffers(const std::string& firstId) {
    const auto ids = offersWhere(isAdvertised);
    if (ids.empty() || !sellsOffers()) return nullptr;
    return asDialog(GoldExchangePopUpView::create(ids, firstId));
}

void explainMonthCard() { openDialog(TipsView::create(lang("101286") + "\n" + lang("101289") + "\n" + lang("101288"))); }
