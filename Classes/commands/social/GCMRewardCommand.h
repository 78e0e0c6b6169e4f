/*
 * Credits the silver for a post: the reply updates the player's resources, then the windows are
 * told and the gain is shown as a flying text.
 */
#pragma once
#include "Ext/CCSafeNotificationCenter.h"
#include "commands/CommandBase.h"
#include "records/GlobalData.h"
#include "records/core/notices.h"

class GCMRewardCommand : public CommandBase {  // silver for a post in the social network
public:
    GCMRewardCommand() : CommandBase("feed.reward") {}
    void onReply(const Dictionary& params) override {
        int& silver = GlobalData::shared()->resourceInfo.silver;
        // "MONEY" is the new total, not the gain: with 500 before and 800 in the reply, "+ 300"
        // flies. If it is missing, the silver stays.
        const int before = std::exchange(silver, params.getInt("MONEY", silver));
        postNotification(notice::resourcesChanged);
        postNotification(notice::flyingText, String::create("+ " + std::to_string(silver - before)));
    }
};
