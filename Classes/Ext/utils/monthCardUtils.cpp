/*
 * Finds month cards in the store's map by showType, id or pending reward, and hands requests to
 * pay, claim or open the window on to utilHooks. The finders return the stored card itself, or
 * null when none fits, and no state is kept here.
 */
#include "monthCardUtils.h"
#include "engine/base/find.h"
#include "records/data.h"
#include "records/payment/StoreState.h"
#include "utilHooks.h"

using namespace CCCommonUtils;

namespace {
// The first fitting card in the map's order wins. Each entry is dereferenced, so none may be null.
template <class Fits> MonthCardInfo* findCard(Fits fits) {
    for (auto& [id, card] : storeState().monthCardMap)
        if (fits(*card)) return card;
    return nullptr;
}
bool isShownAs(const MonthCardInfo& card, int showType) { return card.showMap.contains(showType); }
}

MonthCardInfo* CCCommonUtils::getMonthCardInfo(int showType) {
    return findCard([&](auto& card) { return isShownAs(card, showType); });
}
MonthCardInfo* CCCommonUtils::getMonthCardInfo(const std::string& id) { return objectIn(storeState().monthCardMap, id); }
MonthCardInfo* CCCommonUtils::getBuyMonthCard(int showType) {
    return findCard([&](auto& card) { return card.canReward() && isShownAs(card, showType); });
}
bool CCCommonUtils::isBuyMonthCard(int showType) { return getBuyMonthCard(showType); }
bool CCCommonUtils::isBuyMonthCard(const std::string& id) {
    return findCard([&](auto& card) { return card.canReward() && (id.empty() || card.itemId == id); });
}
bool CCCommonUtils::canRewardMonthCard(const std::string& id) {
    MonthCardInfo* card = getMonthCardInfo(id);
    return card && card->canReward() && card->hasTakenToday();
}
bool CCCommonUtils::checkMonthCardStates(int showType, bool open) {
    MonthCardInfo* card = data().monthlyCardSwitch ? getMonthCardInfo(showType) : nullptr;
    if (!card) return false;
    // One that is over may still have days to be claimed.
    const bool hasEnded = card->endTime > 0 && card->endTime <= data().getTimeStamp();
    // An endTime of 0 sets no end. At endTime 1000 the card has ended from 1000 on, the moment
    // itself included; even with a reward left it then goes on to the window, and the result
    // equals open.
    if (card->canReward() && !hasEnded) return true;
    if (open) utilHooks().showMonthCards(showType);
    return open;
}
void CCCommonUtils::buyMonthCard(const std::string& id) {
    if (!id.empty() && storeState().goldExchangeMap.contains(id)) utilHooks().pay(id, "ActivityMonthCard");
}
void CCCommonUtils::rewardMonthCard(const std::string& itemId) {
    if (!itemId.empty()) utilHooks().takeMonthCardReward(itemId);
}
