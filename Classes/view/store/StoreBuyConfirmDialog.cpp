// The question before every purchase. It sends nothing itself; when the caller's request has succeeded, the goods fly off.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/platform/SoundController.h"
#include "engine/scene/actions.h"
#include "records/data.h"
#include "records/store/notices.h"
#include "storeKit.h"
#include "view/payment/paymentWindows.h"

// Describes a purchase, asks the player to confirm it and shows the goods arriving.
// confirmPurchase opens the dialog; its OK button compares the price with what the player holds,
// asks once more for amounts other than one, and then calls the purchase's own buy function. While
// the answer is awaited m_waiting is shown, which also blocks a second tap. Success passes through
// onBought to the effect, whose last step closes the window, and the closed callback learns
// whether a purchase was made. If no answer came, the figures kept by onOKBuy let onNewLogin find
// out whether the purchase went through.
Purchase Purchase::ofItem(int itemId) {
    const ToolInfo& item = toolOf(itemId);
    const int price = int(item.price);
    // With 950 gold and a price of 300 the most is 3. With 100 gold the division gives 0 and is
    // raised to 1, so the amount can still be chosen and the OK button can explain the shortage. A
    // price of 0 skips the division.
    return {.goods = Reward::item(itemId),
            .title = item.getName(),
            .description = rewardDescription(Reward::item(itemId)),
            .unitPrice = price,
            .most = std::max(1, price > 0 ? player().gold / price : 1)};
}

// The whole price goes along as the need for a resource, not the part that is missing; the
// resource window works out from it how many packs to propose.
static void topUp(int costType, int price) {
    if (costType == Purchase::kGold) openGoldStore();
    else if (costType == Purchase::kStorePoints) openUseTool("use.vip");
    else openResourceItems(costType, {{costType, price}});
}

class StoreBuyConfirmDialog : public AmountDialog {
public:
    static StoreBuyConfirmDialog* create(Purchase purchase) { return make<StoreBuyConfirmDialog>(std::move(purchase)); }
    using PopupBaseView::init;
    bool init(Purchase purchase);
    void onShown() override;
    void onNewLogin() override;

private:
    BIND_ALL(m_sprBG, m_plate, m_topNode, m_sprIconBG, m_nodeIcon, m_lblTitle, m_subNode, m_numNode, m_barNode, m_editNode, m_costNode,
             m_costNum, m_sprEffect, m_lblEffect, keyPressedBtnOk, onAddClick, onSubClick);
    void onRemoveAnimationPlayBack(bool keep) override;
    void dropSelector();
    Vec2 placeOf(Node* node) const { return convertToNodeSpace(middleOf(node)); }
    // Widened before the multiplication: 3,000,000 apiece times 1,000 is 3,000,000,000, which a
    // 32-bit product could not hold.
    long long total() const { return (long long)m_purchase.unitPrice * m_picker.amount(); }
    long long held() const;
    // Goods other than items have no count in the bag and give 0, so onNewLogin has to leave them
    // out of its comparison.
    int goodsInBag() const { return m_purchase.goods.type == Reward::kGoods ? toolOf(m_purchase.goods.id).getCNT() : 0; }
    bool canPay() const;
    void showCost();
    void keyPressedBtnOk();
    void tellShortage();
    void onOKBuy();
    void onBought();
    void playBuyEffect();
    void showEffect();
    FiniteTimeAction* flight();

    Purchase m_purchase;
    // Empty when the caller named no node: the icon then starts at its own place, or shrinks where
    // it is instead of flying.
    std::optional<Vec2> m_from, m_target;  // in the window's points
    // Set when the effect starts. It blocks the OK button from then on and is the result handed to
    // the closed callback.
    bool m_bought = false;
    // When an answer never came: what is left at most if it has been bought, and how many of these lay in the bag before.
    long long m_heldIfBought = -1;
    int m_hadInBag = 0;
    CCSafeObject<Node> m_sprBG, m_plate, m_topNode, m_sprIconBG, m_nodeIcon, m_subNode, m_numNode, m_costNode, m_sprEffect, m_lblEffect;
    CCSafeObject<CCLabelVQ> m_lblTitle, m_costNum;
    // Also serves as the mark of a request under way: onBought does nothing unless it is shown.
    Busy m_waiting;
    Observers m_observers{this};
};

bool StoreBuyConfirmDialog::init(Purchase purchase) {
    if (!load("StoreBuyConfirmDialog", {itemIcons()})) return false;
    m_purchase = std::move(purchase);
    // Both nodes are turned into points here, so the later animations do not depend on the
    // caller's nodes still being there.
    if (m_purchase.from) m_from = placeOf(m_purchase.from);
    if (m_purchase.target) m_target = placeOf(m_purchase.target);
    m_lblTitle->setString(m_purchase.title);
    scrollText(m_subNode, CCLabelVQ::create(m_purchase.description, 20));
    ItemCell::in(m_nodeIcon, m_purchase.goods, 136, {.counted = m_purchase.goods.count > 1, .tip = false});
    showCurrency(m_costNode, m_purchase.costType, 38);
    // A most of 0 or less means that there is no amount to choose. Purchase::ofItem gives at least
    // 1, so it keeps the selector unless its caller changes the value.
    if (m_purchase.most > 0) m_numNode->setVisible(true);
    else dropSelector();
    makePicker(m_purchase.most, m_purchase.proposed, [this](int) { showCost(); });
    closeOutside(m_sprBG);
    // This notice and the request's own answer can both report the same success; whichever comes
    // first hides m_waiting, and onBought drops the other.
    m_observers.on(notice::vipStoreBought, [this] { onBought(); });
    return true;
}

void StoreBuyConfirmDialog::dropSelector() {
    // With a selector 84 high, less is 100: the background and the plate both lose 100 in height.
    const float less = m_numNode->getContentSize().height + 16;
    for (Node* part : {m_sprBG.get(), m_plate.get()})
        part->setContentSize({part->getContentSize().width, part->getContentSize().height - less});
    // Half the loss, so that a background anchored at its middle keeps its upper edge: 100 less in
    // height lowers that edge by 50, and this lifts it by 50 again.
    m_sprBG->setPositionY(m_sprBG->getPositionY() + less / 2);
    m_topNode->setPositionY(m_topNode->getPositionY() - less);
}

void StoreBuyConfirmDialog::onShown() {
    const Vec2 home = placeOf(m_sprIconBG);
    m_nodeIcon->setPosition(m_from.value_or(home));
    m_nodeIcon->setScale(0.8f);
    m_nodeIcon->runAction(Spawn::create(EaseExponentialOut::create(MoveTo::create(0.5f, home)), ScaleTo::create(0.25f, 1)));
}

void StoreBuyConfirmDialog::onRemoveAnimationPlayBack(bool keep) {
    // The callback and the result are taken into locals because nothing after the base call may
    // rely on members. Emptying the field also keeps the callback from running twice.
    auto closed = std::exchange(m_purchase.closed, nullptr);
    const bool bought = m_bought;
    PopupBaseView::onRemoveAnimationPlayBack(keep);
    if (closed) closed(bought);
}

long long StoreBuyConfirmDialog::held() const {
    const int type = m_purchase.costType;
    // Types above kStorePoints are item ids, and the balance is the number of those items in the
    // bag. tellShortage draws the same line.
    if (type > Purchase::kStorePoints) return toolOf(type).getCNT();
    return type == Purchase::kStorePoints ? player().vipActivePoint
           : type == Purchase::kGold      ? player().gold
                                          : CCCommonUtils::getCurResourceByType(type);
}

bool StoreBuyConfirmDialog::canPay() const { return total() <= held(); }

// Whoever was told to try again would pay twice for what he has. The price may also have gone into something else.
void StoreBuyConfirmDialog::onNewLogin() {
    showCost();
    // Taking the figure out makes one unanswered request count for one login. With -1 in its
    // place, a balance of 0 or more is not taken for paid.
    const bool isPaid = held() <= std::exchange(m_heldIfBought, -1);
    // Goods that are not items cannot be counted in the bag, so for them the balance alone
    // decides.
    const bool isThere = m_purchase.goods.type != Reward::kGoods || goodsInBag() > m_hadInBag;
    if (!m_bought && isPaid && isThere) playBuyEffect();
}

void StoreBuyConfirmDialog::showCost() {
    m_costNum->setString(written::count(total()));
    m_costNum->setColor(canPay() ? Color3B{255, 255, 255} : palette::red);
}

void StoreBuyConfirmDialog::keyPressedBtnOk() {
    // A second tap during the request would buy again, and one during the effect would buy after
    // the window has done its work.
    if (m_waiting.isShown() || m_bought) return;
    if (!canPay()) return tellShortage();
    if (m_picker.amount() == 1) return onOKBuy();
    askText(lang("104954", m_purchase.title + " " + written::times(m_picker.amount())), [this] { onOKBuy(); });
}

void StoreBuyConfirmDialog::tellShortage() {
    const int type = m_purchase.costType;
    closeSelf();
    if (type == itemIds::kMergerToken) return toast("79001068");
    if (type > Purchase::kStorePoints) return void(YesNoDialog::showYesDialog(lang("104957", toolOf(type).getName(), m_purchase.title)));
    const std::string name = CCCommonUtils::getResourceNameByType(type);
    if (type == Reward::kSilver) return void(YesNoDialog::showYesDialog(lang("104957", name, m_purchase.title)));  // nobody sells it
    // Type and price are copied, since the callback runs after this dialog has been told to close.
    // The price is capped because topUp takes an int, while the total may be larger.
    auto* yes = CallFunc::create([type, price = int(std::min<long long>(total(), INT_MAX))] { topUp(type, price); });
    YesNoDialog::open({.text = lang("104943", name, name), .ok = lang("104944", name), .yes = yes});
}

void StoreBuyConfirmDialog::onOKBuy() {
    // The limit lies halfway between paid and unpaid: holding 1000 with a total of 300 gives 1000
    // - 150 = 850. A paid balance of 700 may grow by 150 and still pass, while an untouched 1000
    // does not. Rounding up makes a total of 1 count as 1. Free goods leave no trace in the
    // balance and get -1.
    const long long heldIfBought = total() > 0 ? held() - (total() + 1) / 2 : -1;  // meanwhile the city makes resources
    m_hadInBag = goodsInBag();
    CommandBase* request = m_purchase.buy ? m_purchase.buy(m_picker.amount()) : nullptr;
    // Without a request nothing is awaited; the dialog stays open and usable.
    if (!request) return;
    m_waiting.show(this);
    request->then(this, [this] { onBought(); })->orElse(this, [this, request, heldIfBought] {
        m_waiting.hide();
        // An answer that refuses settles the matter. Only silence leaves it open, and then the
        // figure is kept for onNewLogin.
        if (!request->getRecieve()) m_heldIfBought = heldIfBought;
    });
}

void StoreBuyConfirmDialog::onBought() {
    if (!m_waiting.isShown()) return;
    m_waiting.hide();
    playBuyEffect();
}

void StoreBuyConfirmDialog::playBuyEffect() {
    m_bought = true;
    m_sprBG->setVisible(false);
    // The opening move may still be running and would pull the icon towards a different place.
    m_nodeIcon->stopAllActions();
    m_nodeIcon->runAction(EaseExponentialOut::create(MoveTo::create(1, placeOf(m_sprBG))));
    // Runs beside the one-second move to the middle. The burst comes at 0.8 seconds, and the
    // flight starts at 1.5 seconds, or at 1.0 when the icon shrinks in place, so the two moves do
    // not overlap.
    m_nodeIcon->runAction(Sequence::create(DelayTime::create(0.8f),
                                           CallAction::create([this] { showEffect(); }),
                                           DelayTime::create(m_purchase.shrinksInPlace ? 0.2f : 0.7f),
                                           flight(),
                                           CallAction::create([this] { closeSelf(); })));
}

void StoreBuyConfirmDialog::showEffect() {
    sounds().playEffects("harvest_light");
    ParticleController::burst(m_nodeIcon, "MallBag_", 3, {}, -1);
    // The glow and the label belong to the place of arrival and are left out when nothing flies
    // there.
    if (!m_target || m_purchase.shrinksInPlace) return;
    for (Node* part : {m_sprEffect.get(), m_lblEffect.get()}) part->setPosition(*m_target);
    m_lblEffect->setPositionY(m_target->y - 66);
    m_lblEffect->setVisible(true);
    m_sprEffect->runAction(FadeIn::create(1));
}

// Chooses the icon's ending: without a target it shrinks to nothing, in place it shrinks to 0.4,
// and otherwise it rises above the target for 0.6 seconds and drops into it within 0.3.
FiniteTimeAction* StoreBuyConfirmDialog::flight() {
    if (!m_target) return ScaleTo::create(0.3f, 0);
    if (m_purchase.shrinksInPlace) return ScaleTo::create(0.6f, 0.4f);
    auto rise = Spawn::create(ScaleTo::create(0.6f, 0.4f), EaseExponentialOut::create(MoveTo::create(0.6f, *m_target + Vec2(-20, 70))));
    return Sequence::create(rise, Spawn::create(ScaleTo::create(0.3f, 0), EaseOut::create(MoveTo::create(0.3f, *m_target))));
}

PopupBaseView* confirmPurchase(Purchase purchase) { return asDialog(StoreBuyConfirmDialog::create(std::move(purchase))); }

void closeBuyConfirmation() {
    // The cast gives null when another window, or none, is on top, and nothing is closed then.
    if (auto* dialog = dynamic_cast<StoreBuyConfirmDialog*>(popups().getCurrentPopupView())) dialog->closeSelf();
}
