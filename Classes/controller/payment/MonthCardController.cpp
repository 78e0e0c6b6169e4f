#include "MonthCardController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "commands/payment/PaymentCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/core/RewardController.h"
#include "controller/items/itemHooks.h"
#include "paymentResult.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"

MonthCardController* MonthCardController::getInstance() {
    static MonthCardController instance;
    return &instance;
}

MonthCardInfo* MonthCardController::getMonthCardInfo(const std::string& cardId) const { return CCCommonUtils::getMonthCardInfo(cardId); }

bool MonthCardController::isBuyMonthCard(const std::string& cardId) const {
    return std::ranges::any_of(storeState().monthCardMap,
                               [&](auto& card) { return (cardId.empty() || card.first == cardId) && card.second->canReward(); });
}

CommandBase* MonthCardController::rewardMonthCard(const std::string& cardId) {
    if (cardId.empty()) return nullptr;
    auto* request = new MonthCardRewardCommand(cardId);
    return request->sendAndRelease();
}

void MonthCardController::retReward(const std::string& cardId, const Dictionary& reply) {
    if (cardId == "9007") showChest(reply);
    else toastText(rewarder().retReward(reply.getArray("reward"), true, false));
    if (MonthCardInfo* card = getMonthCardInfo(cardId)) {
        card->addTime();
        postNotification(notice::monthCardsChanged);
    }
    postNotification(notice::packagesCame, String::create(cardId));
}

void MonthCardController::updateMonthCardInfo(const Dictionary& push) {
    MonthCardInfo* card = getMonthCardInfo(push.getString("itemId"));
    if (!card) return;
    card->setServerInfo(push);
    ChatServiceNative::setPlayerInfo();
    settings().setDoubleForKey("BuildQueueTime", 0);  // the second builder's reminders begin anew
    postNotification(notice::monthCardsChanged);
    if (push.getInt("firstAward") != 1 || card->firstItemIds.empty()) return toast("100930");
    const std::string gifts = fmt::format("{}", fmt::join(std::exchange(card->firstItemIds, {}), "|"));
    closeAllWindows();
    paymentHooks().openRewards(card->itemId, gifts, nullptr, "");
    toast("100930");
}
