#pragma once
// The gold store's windows, for other features. Each answers its window; null: there is nothing to show.
#include <functional>
#include <string>

class GoldExchangeItem;
class Node;
class PopupBaseView;

PopupBaseView* openGoldStore();
PopupBaseView* openOffers(const std::string& firstId = "");  // all sale packs, a page each

// One offer: that of `id`, else the package whose id is `kind`, else the best sale pack or a month card.
enum OfferKind { kAnyOffer = 13, kRandomOffer = 14, kTopUpOffer = 15 };
PopupBaseView* openOffer(int kind = kAnyOffer, const std::string& id = "");
GoldExchangeItem* bestSaleOffer();  // of the highest "popup"; null: none runs
GoldExchangeItem* cardToOffer();    // the month card's package, where it may be pushed at the player

// A strip of 640 x 110 with the offers made for one place of the game: kind 2 and a resource. Null: there are none.
Node* makeOfferStrip(int kind, int sub);

PopupBaseView* openPackageContents(const std::string& packageId);
PopupBaseView* openHeroOffer(const std::string& what);  // "1;hero" or "5;piece of a suit"
PopupBaseView* openFreshRecharge();
PopupBaseView* openMonthCard(int benefit = 0);  // shows that one; null without the card
PopupBaseView* openMonthCardBrand(bool canChoose, int cardType = 6);
void explainMonthCard();
// What a package brought, with what was `drawn` from its chances, or `items` ("200200;5|..."). `closed` runs once it has gone.
PopupBaseView* openPurchaseRewards(const std::string& packageId, const std::string& items = "", std::function<void()> closed = nullptr,
                                   const std::string& drawn = "");
