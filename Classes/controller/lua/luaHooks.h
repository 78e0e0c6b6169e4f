#pragma once
// What the scripts' controller asks of features beside it. Each has a harmless default; whoever owns the thing fills it in at start.
// Sorted by group and name.
#include "engine/base/values.h"
#include <functional>

class ActivityEventObj;
class GoldExchangeItem;

struct LuaHooks {
    using Text = const std::string&;

    // events
    std::function<std::vector<ActivityEventObj*>()> events = [] { return std::vector<ActivityEventObj*>(); };
    std::function<void(Text id)> openEventRewards = [](Text) {};

    // HUD

    // store
    std::function<Node*(int a, int b)> makeOfferList = [](int, int) -> Node* { return nullptr; };
    std::function<void(Text id)> openHeroOffer = [](Text) {};  // unless it is on top already
    std::function<void(GoldExchangeItem& offer)> openInviteForPackage = [](GoldExchangeItem&) {};
    std::function<void(int id)> openOfferItems = [](int) {};
    std::function<void()> openRechargeEvent = [] {};
    std::function<void(Text itemId, int backTo)> pickReceiver = [](Text, int) {};

    // troops
    std::function<void(int kind, int buildingId, int qid)> openSpeedUps = [](int, int, int) {};
};

LuaHooks& luaHooks();

void registerScriptBindings(class ScriptEngine& scripts);
