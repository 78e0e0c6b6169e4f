#pragma once
// The one offer of the gold store that is pushed at the player: as a page, and as a small box. Null: there is none.
#include <string>

class Node;
class PopupBaseView;

enum OfferKind { kOfferOfScripts = 12, kBestOffer = 13, kRandomOffer = 14, kAmountOffer = 15 };  // any other: the package of that id

// That package while it runs, else the best one. Not `isPopup`: a page of the offer strip.
PopupBaseView* makeOfferPage(int kind, const std::string& packageId, bool isPopup);
PopupBaseView* openOffer(int kind, const std::string& packageId = "");

enum OfferBoxKind { kPackageBox = 1, kMonthCardBox = 2, kRandomOfferBox = 3 };
Node* makeOfferBox(int kind, const std::string& packageId = "");
Node* makeRepayIcon();
