// The gold store: adverts, the first purchases' progress, and a row for each plain package.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/written.h"
#include "commands/payment/PaymentCommands.h"
#include "controller/payment/FreshRechargeController.h"
#include "controller/payment/PayController.h"
#include "engine/base/convert.h"
#include "offerParts.h"
#include "paymentWindows.h"
#include "records/data.h"
#include "records/payment/notices.h"
#include "view/social/social.h"

static bool hasOwnPackages() { return data().isMol() || data().isMycard(); }
static bool isInvitation(const GoldExchangeItem& offer) { return offer.name == "nullptr"; }

// A row sells the best offer of its price, or else its own package.
static GoldExchangeItem* offerOfRow(const std::string& packageId) {
    GoldExchangeItem* best = storeState().find(packageId);
    if (!best || hasOwnPackages()) return best;
    for (auto& [id, offer] : storeState().goldExchangeMap) {
        const bool isForRows = offer->type == "2" || (offer->type == "3" && offer->popup_image == "close");
        if (isForRows && !offer->bought && !offer->hasEnded() && offer->popup_image != "new_recharge" && offer->dollar == best->dollar &&
            offer->popup > best->popup)
            best = offer;
    }
    return best;
}

class GoldExchangeItemView : public LayoutCell<GoldExchangeItemView> {
public:
    static constexpr Size kSize{640, 80};
    bool init() override { return load("GoldExchangeItemViewNew"); }

    void setData(const std::string& packageId) {
        const GoldExchangeItem* offer = offerOfRow(packageId);
        setName("package " + packageId);
        setVisible(offer);
        if (!offer) return;
        const int number = toInt(packageId) - (data().isMol() ? 71007 : data().isMycard() ? 71026 : 8999);
        m_BG1->setVisible(number % 2 == 0);
        m_BG2->setVisible(number % 2 != 0);
        const std::string heap = fmt::format("gift000{}.png", std::clamp(hasOwnPackages() ? number / 3 + 1 : number, 1, 6));
        const bool invites = isInvitation(*offer), hasBonus = offer->type == "2" || offer->type == "3";
        const int bonus = hasBonus ? int(offer->price) : 0;
        icon(m_iconNode, invites ? "shangchang_friends.png" : heap, 84);
        showGold(m_goldNum, *offer, [=](int gold) { return invites ? lang("105037") : written::count(gold - bonus); });
        m_dollerNum->setString(invites ? lang("102153") : priceOf(*offer));
        m_saleNode->setVisible(hasBonus || invites);
        m_saleText->setString(lang(invites ? "115062" : "101224"));
        m_goldAddNum->setString(hasBonus && !invites ? "+ " + written::count(bonus) : "");
        m_desText->setString(hasBonus && !invites ? lang(offer->type == "2" ? "101238" : "101237") : "");
    }

private:
    BIND_ALL(m_BG1, m_BG2, m_iconNode, m_saleNode, m_goldNum, m_goldAddNum, m_desText, m_saleText, m_dollerNum);
    CCSafeObject<Node> m_BG1, m_BG2, m_iconNode, m_saleNode;
    CCSafeObject<CCLabelVQ> m_goldNum, m_goldAddNum, m_desText, m_saleText, m_dollerNum;
};

class GoldExchangeView : public PopupBaseView {
public:
    static GoldExchangeView* create() { return make<GoldExchangeView>(); }
    bool init() override {
        if (!load("GoldExchangeView", {itemIcons()})) return false;
        m_freshNode->setVisible(firstPurchases().isOpen());
        if (!firstPurchases().isOpen()) m_listNode->setContentSize({640, m_listNode->getContentSize().height + kFreshHeight});
        m_skipNode->addChild(makeFreshRechargeTip());
        m_list.make(m_listNode, GoldExchangeItemView::kSize, [this](int row) { buyRow(m_ids[row]); });
        m_observers.onAny(notice::packagesCame, [this](Ref* bought) {
            if (!bought) return refresh();
            removeScriptedAdvert();
            showProgress();
        });
        m_observers.on({notice::purchaseAnswered, notice::firstPurchasesChanged}, [this] {
            m_list.refresh();
            showProgress();
        });
        if (CCCommonUtils::timeStampToMD(storeState().exchangeParseTime) == CCCommonUtils::timeStampToMD(data().getWorldTime())) refresh();
        else (new GoldExchangeInfoCommand)->busy(m_listNode)->sendAndRelease();
        return true;
    }
    void onNewLogin() override { refresh(); }
    void onExit() override {
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }

private:
    static constexpr float kFreshHeight = 100;
    BIND_ALL(m_listNode, m_freshNode, m_skipNode, m_advertisNode, m_freshLabel, onCloseClick, onSeeBtnClick);

    void refresh() {
        m_ids.clear();
        for (auto& [id, package] : storeState().goldExchangeMap)
            if (package->type == "1" && !package->is_show && (!hasOwnPackages() || package->platform == data().publishRegion))
                m_ids.push_back(id);
        std::ranges::sort(m_ids, {}, [](const std::string& id) { return std::to_string(400000LL + toInt(id)); });
        m_list.show(m_ids);
        if (m_advertisNode->getChildrenCount() == 0) m_advertisNode->addChild(makeAdvertCarousel());
        showProgress();
    }
    // A server's script may have put it there. What lies below takes its room.
    void removeScriptedAdvert() {
        constexpr int kScriptedAdvert = 1000;
        Node* advert = m_advertisNode->getChildByTag(kScriptedAdvert);
        if (!advert) return;
        const float height = advert->getContentSize().height;
        m_freshNode->setPositionY(m_freshNode->getPositionY() + height);
        m_listNode->setContentSize({640, m_listNode->getContentSize().height + height});
        m_list.table()->setViewSize(m_listNode->getContentSize());
        m_list.refresh();
        advert->removeFromParent();
    }
    void showProgress() { m_freshLabel->setString(freshRechargeProgress()); }

    static void buyRow(const std::string& packageId) {
        const CCSafeObject<GoldExchangeItem> offer = offerOfRow(packageId);
        if (!offer || offer->isSoldOut()) return;
        closeAllWindows();
        if (isInvitation(*offer)) openInvitations();
        else payments().callPayment(offer, "GoldExchangeItemView");
    }

    void onCloseClick() { closeSelf(); }
    void onSeeBtnClick() {
        openFreshRecharge();
        closeSelf();
    }

    CCSafeObject<Node> m_listNode, m_freshNode, m_skipNode, m_advertisNode;
    CCSafeObject<CCLabelVQ> m_freshLabel;
    ListOf<GoldExchangeItemView> m_list;
    std::vector<std::string> m_ids;
    Observers m_observers{this};
};

PopupBaseView* openGoldStore() { return asDialog(GoldExchangeView::create()); }
