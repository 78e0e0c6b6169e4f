// The small box in the HUD that stands for the best offer of the gold store.
#include "Ext/GUI/ParticleController.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "controller/lua/LuaController.h"
#include "engine/base/convert.h"
#include "engine/scene/child.h"
#include "offerViews.h"
#include "records/lua/scriptTexts.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"
#include "storeKit.h"
#include "view/payment/paymentWindows.h"

static bool scriptsHave(const GoldExchangeItem& offer) { return scripting().checkResValid(offer.popup_image, offer.md5_v3, offer.type); }
static bool isOpenSale(const GoldExchangeItem& offer) {
    return offer.type == "3" && offer.end > data().getWorldTime() && !offer.bought && offer.popup_image != "close";
}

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
    if (const GoldExchangeItem* random = kind == kRandomOfferBox ? scripting().getRandItem() : nullptr) {
        scripting().createExchangeRandIcon(this, toString(*random), scriptsHave(*random));
        return true;
    }
    const GoldExchangeItem* offer = storeState().find(id);
    if (!offer || !isOpenSale(*offer)) offer = bestSaleOffer() ? bestSaleOffer() : cardToOffer();
    if (!offer) return false;
    m_packageId = offer->id;
    if (scriptsHave(*offer)) {
        scripting().createExchangeIcon(this, toString(*offer));
        return true;
    }
    if (offer->popup_image != "newyear") {
        load("ActivitiesCoin");
        if (Node* sparks = ParticleController::createParticle("libao_1")) addChild(sparks, 1);
    }
    if (offer->popup_image == "month") {
        showMonthTexts();
        return true;
    }
    tick();
    m_tick.every(0.25f, [this] { tick(); });
    return true;
}

void ActivityBox::showMonthTexts() {
    for (auto [tag, text] : {std::pair{100, lang("80170014")}, {101, "30"}})
        if (auto* label = childOf<Label>(m_contentNode, tag)) label->setString(text);
    m_timeLabel->setString(lang("101283"));
}

void ActivityBox::tick() {
    const GoldExchangeItem* offer = storeState().find(m_packageId);
    const bool isOpen = offer && isOpenSale(*offer);
    if (offer && m_timeLabel) m_timeLabel->setString(written::countdown(offer->secondsLeft(offer->time)));
    if (getParent()) getParent()->setVisible(isOpen);
    if (isOpen) return;
    m_tick.stop();
    postNotification(notice::packagesChanged);  // the HUD shows the next one
}

Node* makeOfferBox(int kind, const std::string& packageId) { return ActivityBox::create(kind, packageId); }
