// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "controller/Features.h"
#include "controller/events/RepayController.h"

static void readSpendAndGet(Ref*, Dictionary* init) { RepayController::getInstance()->initRepayInfo(init->getDictionary("repayinfo")); }
constexpr InitRow eventInitRows[] = {{20, "", readSpendAndGet}};

void registerRewardPushes();

void registerEvents() {
    features::add(eventInitRows);
    registerRewardPushes();
}
