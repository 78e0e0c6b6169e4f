// Stand-ins for two sites of the web: the provider who takes payments in the region "mol", and the points store.
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "engine/base/convert.h"
#include "server/net/pages.h"
#include "server/payment/payment.h"
#include "server/texts.h"

namespace server {

// Each opening of the window asks for one: an unpaid order serves again, for what the package holds by now.
static Id openWebOrder(Player& lord, const Dictionary& package) {
    Dictionary& open = lord.section("_webOrders");
    const std::string id = package.getString("id"), before = open.getString(id);
    open.set(id, makeOrder(lord, package, isOrderPaid(lord, before) ? "" : before));
    return open.getString(id);
}

static Dictionary* startWebPayment(Call& call) {
    const Dictionary* package = findPackage(call.player, call.params.getString("itemId"));
    if (const char* why = whyNotSold(call.player, package)) return refusal(why);
    Dictionary* reply = Dictionary::create();
    reply->set("orderId", openWebOrder(call.player, *package));
    reply->set("itemId", package->getString("id"));
    reply->set("produceId", package->getString("product_id"));
    reply->set("amount", localPrice(call.player, *package));
    return reply;
}

static std::optional<std::string> takeWebPayment(const PageQuery& query) {
    const std::string channel = valueOf(query, "channel"), order = valueOf(query, "orderid"), uid = valueOf(query, "uid");
    const std::string serviceId = service::text("webPayServiceId"), price = valueOf(query, "price");
    const bool isBySms = channel == "psms";
    const std::string signedText = channel + (isBySms ? "gold" + order + price : order) + serviceId + uid;
    if (valueOf(query, "sid") != serviceId || valueOf(query, "sig") != md5Hex(signedText + service::text("webPayKey"))) return std::nullopt;
    Player* buyer = findLord(uid);
    const Dictionary* package = buyer ? packageOfOrder(*buyer, order) : nullptr;
    if (!package || (isBySms && price != std::to_string(localPrice(*buyer, *package)) + "THB")) return std::nullopt;
    const auto lang = wordsIn(languageCodeOf(*buyer));
    if (isOrderPaid(*buyer, order)) return pageOf(lang("payment_page_title"), "<p>" + lang("payment_page_paid"));
    // The numbers of orders are easily guessed, so only the one that he has open counts.
    if (buyer->section("_webOrders").getString(package->getString("id")) != order) return std::nullopt;
    pushCredit(*buyer, credit(*buyer, *package, order));
    return pageOf(lang("payment_page_title"), "<p>" + lang("payment_page_done"));
}

static std::optional<std::string> showPointMall(const PageQuery& query) {
    const Player* guest = findLord(valueOf(query, "uid"));
    const auto lang = wordsIn(guest ? languageCodeOf(*guest) : "");
    return pageOf(lang("80170002"), "<p>" + replaceAll(lang("points_page_text"), "{0}", escapedForPage(valueOf(query, "name"))));
}

void addStoreWebRules(Rules& rules) {
    rules.add(HandlerRow{"molsea.payment.start", startWebPayment});
    addPage({"/pay", takeWebPayment, kLordHimself});
    addPage({"/shop/", showPointMall});
}

}  // namespace server
