// Two pages of the web inside the game: the points store, and the provider who takes payments in the region "mol".
#include "Ext/CCDevice.h"
#include "Ext/GUI/CCWebView.h"
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "Ext/staticDefaults.h"
#include "commands/payment/PaymentCommands.h"
#include "engine/base/log.h"
#include "engine/ui/host_views.h"
#include "records/data.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"
#include "storeKit.h"

class PointMallWebView : public PopupBaseView {
public:
    static PointMallWebView* create() { return make<PointMallWebView>(); }
    bool init() override { return load("PointMallWebView"); }
    // The phone lays the page where its node stands when it is made.
    void onShown() override {
        const std::string picture = player().getCustomPicUrl();
        const size_t scheme = picture.find("://");
        const service::Query query{{"uid", player().uid},
                                   {"name", player().name},
                                   {"iconUrl", scheme == std::string::npos ? picture : picture.substr(scheme + 3)}};
        m_listContainer->removeAllChildren();
        CCWebView::create({}, m_listContainer->getContentSize(), m_listContainer)
            ->loadUrl(service::pageAt("pointMallBase", "/shop/", query));
    }
    void onNewLogin() override {}

private:
    BIND_ALL(m_listContainer, onCloseClick);
    void onCloseClick() { closeSelf(); }
    CCSafeObject<Node> m_listContainer;
};

class MolPaymentPopupView : public PopupBaseView {
public:
    static MolPaymentPopupView* create(const GoldExchangeItem* package, const std::string& priceText) {
        return make<MolPaymentPopupView>(package, priceText);
    }
    using PopupBaseView::init;
    bool init(const GoldExchangeItem* package, const std::string& priceText);
    void onShown() override;
    void onNewLogin() override {}  // the order stands

private:
    BIND_ALL(payPanel, packagename, rolename, price, channel0, channel1, channel2, channel3, channel4);
    static constexpr std::string_view kBySms = "psms";
    void makeWebView();
    std::string addressOf(const std::string& channel) const;
    void pay(const std::string& channel);
    void onPageFailed();

    std::string m_itemId, m_productId, m_orderId, m_amount;
    int m_tries = 0;
    CCSafeObject<Node> payPanel, channel0, channel1, channel2, channel3, channel4;
    CCSafeObject<CCLabelVQ> packagename, rolename, price;
    CCSafeObject<WebView> m_page;
    Busy m_loading;
    Observers m_observers{this};
};

bool MolPaymentPopupView::init(const GoldExchangeItem* package, const std::string& priceText) {
    if (!load("Paymentchannels")) return false;
    m_itemId = package->id;
    m_productId = package->product_id;
    packagename->setString(CCDevice::getPackageName());
    rolename->setString(player().name);
    price->setString(priceText);
    Node* const pictures[] = {channel0, channel1, channel2, channel3, channel4};
    for (size_t i = 0; i < std::size(pictures); ++i) {
        const std::string code = molChannels[i];
        pictures[i]->setVisible(code != kBySms || isMolSmsPrice(priceText));
        TapArea::over(pictures[i], [this, code] { pay(code); });
    }
    makeWebView();
    closeOutside(payPanel);
    m_observers.on(notice::purchaseAnswered, [this] { closeSelf(); });
    return true;
}

void MolPaymentPopupView::makeWebView() {
    payPanel->addChild(m_page = WebView::create(), 1);
    m_page->setContentSize(payPanel->getContentSize());
    m_page->setVisible(false);
    m_page->onDidFailLoading = live([this](WebView*, const std::string&) { onPageFailed(); });
    m_page->onDidFinishLoading = live([this](WebView*, const std::string&) {
        m_loading.hide();
        m_page->setVisible(true);
    });
}

void MolPaymentPopupView::onShown() {
    auto ordered = [this](const Dictionary& order) {
        m_orderId = order.getString("orderId");
        m_amount = order.has("amount") ? order.getString("amount") + "THB" : "";
    };
    (new PaymentStartCommand(m_productId, m_itemId))
        ->busy(payPanel)
        ->then(this, ordered)
        ->orElse(this, [this] { closeSelf(); })
        ->sendAndRelease();
}

std::string MolPaymentPopupView::addressOf(const std::string& channel) const {
    const std::string serviceId = service::text("webPayServiceId"), &uid = player().uid;
    service::Query query{{"sid", serviceId}, {"channel", channel}, {"orderid", m_orderId}, {"uid", uid}};
    if (channel == kBySms) query.insert(query.end(), {{"for", "gold"}, {"price", m_amount}});
    const std::string order = channel == kBySms ? "gold" + m_orderId + m_amount : m_orderId;
    query.emplace_back("sig", md5Hex(channel + order + serviceId + uid + service::text("webPayKey")));
    return service::pageAt("webPayBase", "/pay", query);
}

void MolPaymentPopupView::pay(const std::string& channel) {
    if (m_orderId.empty() || m_loading.isShown() || m_page->isVisible()) return;
    m_tries = 1;
    m_loading.show(payPanel);
    m_page->loadURL(addressOf(channel));
}

void MolPaymentPopupView::onPageFailed() {
    constexpr int kMostTries = 3;
    if (m_tries++ < kMostTries) return m_page->reload();
    m_loading.hide();
    tell("80170013");
}

PopupBaseView* openPointMall() { return asDialog(PointMallWebView::create()); }

PopupBaseView* openWebPayment(const std::string& packageId, const std::string& priceText) {
    if (const auto package = storeState().goldExchangeMap.find(packageId); package != storeState().goldExchangeMap.end())
        return asDialog(MolPaymentPopupView::create(package->second, priceText));
    logWarn("no package {} to pay for", packageId);
    return nullptr;
}
