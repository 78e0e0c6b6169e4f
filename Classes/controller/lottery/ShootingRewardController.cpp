#include "ShootingRewardController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "commands/Request.h"
#include "records/lottery/notices.h"

void ShootingRewardController::askForStages() {
    Request::make("shooting.activity.start")
        ->then([](const Dictionary& reply) {
            ShootingRewardController& contest = *getInstance();
            contest.shootingTotal = reply.getInt("shootingTotal");
            contest.readStages(reply.getArray("shootingReward"), "Gift");
            contest.readTaken(reply.getArray("shootingRewarded") ? *reply.getArray("shootingRewarded") : *Array::create());
            if (reply.getArray("shootingReward")) postNotification(notice::shootingStarted);
        })
        ->sendAndRelease();
}

CommandBase* ShootingRewardController::startReward(int index) {
    if (index < 0 || index >= int(stages.size()) || stages[index].id.empty()) return nullptr;
    CommandBase* request = new CommandBase("shooting.activity.reward");
    return request->with("id", stages[index].id)->then([](const Dictionary& reply) {
        getInstance()->takenIds.push_back(reply.getString("id"));
        postNotification(notice::shootingPaid);
    });
}
