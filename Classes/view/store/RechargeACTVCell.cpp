#include "Ext/GUI/ParticleController.h"
#include "Ext/shorthands.h"
#include "controller/events/monthCardOffer.h"
#include "controller/lua/LuaController.h"
#include "engine/base/convert.h"
#include "offerViews.h"
#include "records/lua/scriptTexts.h"
#include "records/payment/StoreState.h"
#include "storeKit.h"
#include "view/payment/paymentWindows.h"

static LuaController& offerScripts() { return *LuaController::getInstance(); }
static bool scriptsHave(const GoldExchangeItem& offer) { return offerScripts().checkResValid(offer.popup_image, offer.md5_v3, offer.type); }
static bool isRunningOffer(const GoldExchangeItem& offer) { return offer.end > data().getWorldTime(); }
static bool isOpenSale(const GoldExchangeItem& offer) {
    return offer.type == "3" && isRunningOffer(offer) && !offer.bought && offer.popup_image != "close";
}

static GoldExchangeItem* offerOfId(const std::string& id) {
    const auto found = storeState().goldExchangeMap.find(id);
    return found == storeState().goldExchangeMap.end() ? nullptr : found->second.get();
}

// The sale with the highest "popup"; without one, the month card where it may be pushed.
static GoldExchangeItem* bestOffer() {
    GoldExchangeItem *best = nullptr, *monthly = nullptr;
    for (auto& [id, offer] : storeState().goldExchangeMap)
        if (offer->type == "5") monthly = offer;
        else if (isOpenSale(*offer) && (!best || offer->popup > best->popup)) best = offer;
    if (best) return best;
    const MonthCardInfo* card = monthly ? CCCommonUtils::getMonthCardInfo(monthly->id) : nullptr;
    if (!showMonthCard() || !card || card->canReward()) return nullptr;
    monthly->popup_image = "month";
    return monthly;
}

// --- the page

class RechargeACTVCell : public PopupBaseView {
public:
    static RechargeACTVCell* create(int kind, const std::string& id, bool isPopup) { return make<RechargeACTVCell>(kind, id, isPopup); }
    using PopupBaseView::init;
    bool init(int kind, const std::string& id, bool isPopup);

private:
    static GoldExchangeItem* choose(int kind, const std::string& id);
    Node* makePage(GoldExchangeItem& offer, bool isPopup);  // null: the scripts have drawn it
};

GoldExchangeItem* RechargeACTVCell::choose(int kind, const std::string& id) {
    GoldExchangeItem *random = offerScripts().getRandItem(), *marked = offerScripts().getMarkedItem();
    if (kind == kRandomOffer && random) return random;
    if (kind == kAmountOffer && marked && scriptsHave(*marked)) return marked;
    if (GoldExchangeItem* asked = offerOfId(id); asked && isRunningOffer(*asked)) return asked;
    GoldExchangeItem* ofKind = offerOfId(std::to_string(kind));
    return ofKind ? ofKind : bestOffer();
}

bool RechargeACTVCell::init(int kind, const std::string& id, bool isPopup) {
    GoldExchangeItem* offer = choose(kind, id);
    if (!offer || !PopupBaseView::init()) return false;
    setContentSize(window());
    setModelLayerOpacity(180);
    if (!isPopup) removeModelLayer();  // the strip has its own
    setSwallowsTouches(isPopup);
    if (Node* page = makePage(*offer, isPopup)) {
        page->setAnchorPoint(kAnchorMiddle);
        page->setPosition(Vec2(window()) / 2);
        addChild(page);
    }
    return true;
}

Node* RechargeACTVCell::makePage(GoldExchangeItem& offer, bool isPopup) {
    if (offer.popup_image == "month") return makeMonthCardOffer(offer.id);
    if (offer.popup_image == "new_recharge") return makeFirstPayPage(offer.id);
    if (offer.type == "10") offerScripts().showGoldRandView(this, toString(offer), scriptsHave(offer));
    else if (scriptsHave(offer) && (!data().exchangeSwitch || offer.isBig))
        offerScripts().showExchangeSale(this, toString(offer), isPopup ? "true" : "false", "false", "");
    else return makeSalePage(offer.id);
    return nullptr;
}

PopupBaseView* makeOfferPage(int kind, const std::string& packageId, bool isPopup) { return RechargeACTVCell::create(kind, packageId, isPopup); }

PopupBaseView* openOffer(int kind, const std::string& packageId) {
    PopupBaseView* page = makeOfferPage(kind, packageId, true);
    return page ? asDialog(page) : nullptr;
}

// --- the box

class ActivityBox : public CCAniNode, public LayoutView {
public:
    static ActivityBox* create(int kind, const std::string& id) { return make<ActivityBox>(kind, id); }
    using CCAniNode::init;
    bool init(int kind, const std::string& id);

private:
    BIND_ALL(m_timeLabel, m_contentNode);
    void showMonthTexts();
    void tick();
    std::string m_packageId;  // the store's list is replaced after each purchase
    CCSafeObject<Node> m_contentNode;
    CCSafeObject<CCLabelVQ> m_timeLabel;
    Timer m_tick{this};
};

bool ActivityBox::init(int kind, const std::string& id) {
    if (kind == kMonthCardBox && !CCCommonUtils::isBuyMonthCard("9007")) return load("ActivitiesNewMonth");
    if (const GoldExchangeItem* random = kind == kRandomOfferBox ? offerScripts().getRandItem() : nullptr)
        return offerScripts().createExchangeRandIcon(this, toString(*random), scriptsHave(*random)), true;
    const GoldExchangeItem* offer = offerOfId(id) && isOpenSale(*offerOfId(id)) ? offerOfId(id) : bestOffer();
    if (!offer) return false;
    m_packageId = offer->id;
    if (scriptsHave(*offer)) return offerScripts().createExchangeIcon(this, toString(*offer)), true;
    if (offer->popup_image != "newyear") {
        load("ActivitiesCoin");
        if (Node* sparks = ParticleController::createParticle("libao_1")) addChild(sparks, 1);
    }
    if (offer->popup_image == "month") return showMonthTexts(), true;
    tick();
    m_tick.every(0.25f, [this] { tick(); });
    return true;
}

void ActivityBox::showMonthTexts() {
    for (auto [tag, text] : {std::pair{100, lang("80170014")}, {101, "30"}})
        if (auto* label = dynamic_cast<Label*>(m_contentNode->getChildByTag(tag))) label->setString(text);
    m_timeLabel->setString(lang("101283"));
}

void ActivityBox::tick() {
    const GoldExchangeItem* offer = offerOfId(m_packageId);
    if (offer && m_timeLabel) m_timeLabel->setString(CC_SECTOA(offer->secondsLeft(offer->time)));
    if (getParent()) getParent()->setVisible(offer && isOpenSale(*offer));
}

Node* makeOfferBox(int kind, const std::string& packageId) { return ActivityBox::create(kind, packageId); }
