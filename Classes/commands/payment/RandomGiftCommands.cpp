/*
 * Turns a gift from the server into a store item, gives it to the scripts' controller and, for a
 * replacement, refreshes the view with it.
 */
#include "RandomGiftCommands.h"
#include "controller/lua/LuaController.h"
#include "records/lua/scriptTexts.h"
#include "records/payment/StoreInfo.h"

bool readRandomGift(const Dictionary& gift) {
    Dictionary* offer = gift.getDictionary("toExchange");
    if (!offer) return false;
    const auto item = CCSafeObject<GoldExchangeItem>::adopt(new GoldExchangeItem(offer));
    // Values beside "toExchange" win over those inside it; where one is missing, the offer's own
    // stays. The type is "10" in any case.
    item->id = gift.getString("exchangeId", item->id);
    item->popup_image = gift.getString("popup_image", item->popup_image);
    item->md5_v3 = gift.getString("md5_v3", item->md5_v3);
    item->type = "10";
    scripting().updateRandItem(item);
    return true;
}

void replaceRandomGift(const Dictionary& gift) {
    if (!readRandomGift(gift)) return;
    // Read back only after readRandomGift() has stored the new item.
    const GoldExchangeItem& item = *scripting().getRandItem();
    scripting().refreshRandView(toString(item), scripting().checkResValid(item.popup_image, item.md5_v3, item.type));
}

void GetRandPackage::onReply(const Dictionary& params) { replaceRandomGift(params); }
