#pragma once
// What the scripts' controller asks of features beside it. Each has a harmless default; whoever owns the thing fills it in at start.
// Sorted by group and name.
#include "engine/base/values.h"
#include <array>
#include <functional>
#include <optional>

class ActivityEventObj;
class ArmyInfo;
class GoldExchangeItem;

struct LuaHooks {
    using Text = const std::string&;

    // chat
    std::function<bool()> isNoticeOpen = [] { return false; };
    std::function<int()> noticeShowTime = [] { return 5; };  // seconds

    // events
    std::function<std::vector<ActivityEventObj*>()> events = [] { return std::vector<ActivityEventObj*>(); };
    std::function<void(Text id)> openEventRewards = [](Text) {};
    std::function<void()> openWaitingEvent = [] {};  // the window of the game's start, once nothing else is open

    // HUD

    // store
    std::function<Node*(int a, int b)> makeOfferList = [](int, int) -> Node* { return nullptr; };
    std::function<void(bool storeTab)> openBag = [](bool) {};
    std::function<void(Text id)> openHeroOffer = [](Text) {};  // unless it is on top already
    std::function<void(GoldExchangeItem& offer)> openInviteForPackage = [](GoldExchangeItem&) {};
    std::function<void(int id)> openOfferItems = [](int) {};
    std::function<void()> openRechargeEvent = [] {};
    std::function<void(Text itemId, int backTo)> pickReceiver = [](Text, int) {};

    // troops
    std::function<std::optional<std::array<int, 4>>(Text armyId)> armyCosts =  // wood, stone, iron, food, where the server has its own
        [](Text) { return std::optional<std::array<int, 4>>(); };
    std::function<Node*(int badge, Text id, Text count, bool, int)> infoCell = [](int, Text, Text, bool, int) -> Node* { return nullptr; };
    std::function<bool(Text heroId)> isHeroAtHome = [](Text) { return true; };
    std::function<void(int type, Text point)> openSkill = [](int, Text) {};
    std::function<void(Text, Text, Text)> openSkillTexts = [](Text, Text, Text) {};
    std::function<void(int kind, int buildingId, int qid)> openSpeedUps = [](int, int, int) {};
    std::function<void(const Dictionary& reply)> readArmyCosts = [](const Dictionary&) {};
    std::function<std::string(int type, Text point)> skillJson = [](int, Text) { return std::string(); };
    std::function<int(int count, const ArmyInfo& army, Text heroId)> trainTime;  // empty: as long as the type's own time says
};

LuaHooks& luaHooks();

void registerScriptBindings(class ScriptEngine& scripts);
