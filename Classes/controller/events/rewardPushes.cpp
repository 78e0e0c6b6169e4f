#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/utils/textUtils.h"
#include "controller/Features.h"

static void onAdReward() {
    if (!isInTutorial()) YesNoDialog::showConfirmCloseAllView(lang("114134"), lang("confirm").c_str());
}

constexpr PushRow rewardPushes[] = {{"push.adreward", onAdReward}};

void registerRewardPushes() { features::add(rewardPushes); }
