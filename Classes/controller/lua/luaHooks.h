#pragma once
// What the scripts' controller asks of features beside it. Sorted by group and name.
#include "Ext/hook.h"
#include "engine/base/values.h"

class ActivityEventObj;
class GoldExchangeItem;

struct LuaHooks {
    using Text = const std::string&;

    // events
    Hook<std::vector<ActivityEventObj*>()> events{"events"};
    Hook<void(Text id)> openEventRewards{"openEventRewards"};

    // store
    Hook<Node*(int a, int b)> makeOfferList{"makeOfferList"};
    Hook<void(Text id)> openHeroOffer{"openHeroOffer"};  // unless it is on top already
    Hook<void(GoldExchangeItem& offer)> openInviteForPackage{"openInviteForPackage"};
    Hook<void(int id)> openOfferItems{"openOfferItems"};
    Hook<void()> openRechargeEvent{"openRechargeEvent"};
    Hook<void(Text itemId, int backTo)> pickReceiver{"pickReceiver"};

    // troops
    Hook<void(int kind, int buildingId, int qid)> openSpeedUps{"openSpeedUps"};
};

LuaHooks& luaHooks();

void registerScriptBindings(class ScriptEngine& scripts);
