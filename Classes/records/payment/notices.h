#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char purchaseAnswered[] = "pay_return";
constexpr char packagesChanged[] = "GoldExchange.Change";        // Integer: the kind
constexpr char luckyPackageCame[] = "GoldExchange.Change.rand";  // Integer
constexpr char packagesCame[] = "exchange.info";                 // String: the card that was bought, if it was one
constexpr char monthCardsChanged[] = "monthcard_refresh";
constexpr char monthCardBubble[] = "monthcard_pop";
constexpr char bannersScrolled[] = "goldexchange.advertising.scroll";
constexpr char bannersStopped[] = "goldexchange.advertising.stop.scroll";
constexpr char firstPurchasesChanged[] = "MSG_FRESH_RECHARGE_TOTAL_CHANGED";
constexpr char firstPurchasePrize[] = "FRESH_RECHARGE_REWARD_END";
}
