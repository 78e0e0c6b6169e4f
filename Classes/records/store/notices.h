#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char vipChanged[] = "vip.refresh";
constexpr char vipStoreChanged[] = "VIP_STORE_REFRSH";
constexpr char vipStoreBought[] = "buy.confirm.ok";
constexpr char hotGoodsCame[] = "msg.tool.hotget.return";
constexpr char merchantLeft[] = "msg.tool.merchante.leave";
constexpr char supplyChestsLeft[] = "port.store.end";  // Integer: the item to buy, if any
}
