/*
 * Sends off the requests and reports due once the city's buildings stand, and tells the news of a
 * new level. A player still in need of the tutorial also gets a delayed step that may pass his
 * store name to the server.
 */
#include "CityArrival.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "commands/account/LinkCommands.h"
#include "controller/core/GameController.h"
#include "controller/events/ActivityController.h"
#include "controller/items/ToolController.h"
#include "controller/platform/conversionTracking.h"
#include "controller/research/ScienceController.h"
#include "controller/social/FriendsController.h"
#include "controller/social/sharing.h"
#include "view/cityviews/cityviews.h"

// The name of his account in the phone's store, until he has chosen one.
static void takeStoreName() {
    const std::string name = settings().getStringForKey("loadingGPName", "-1");
    // "-1" is the default for a missing key, so the command goes out only when a store name is
    // known and "googleName" holds nothing else yet.
    if (settings().getStringForKey("googleName", "-1") != "-1" || name == "-1") return;
    (new UpdateGoogleName(name))->sendAndRelease();
}

void CityArrival::onBuildingsUp() {
    sciences().loadIfMissing();
    tools().downloadCustomSkin();  // ready before one is first seen
    events().loginEventData();
    if (friends().m_friendEnabled) {
        if (friends().m_dataReady) friends().checkHasNewApplyForMe();
        else friends().startGetFriendsData();
    }
    conversionTracking::recordGaid();
    game().recordPushData();
    sharing::followAppLink();
    if (needsTutorial()) m_rename.once(3, takeStoreName);
    tellLevelNews();
}
