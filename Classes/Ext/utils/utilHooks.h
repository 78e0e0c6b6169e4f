#pragma once
// What the helpers ask of features. Sorted by group and name.
#include "Ext/hook.h"
#include "engine/base/values.h"
#include <optional>

struct ItemFacts {     // of an item that the item list holds
    std::string name;  // to show
    std::string descriptionKey;
    std::string para;
    int type = 0, color = 0, count = 0;
};

struct UtilHooks {
    // effects: what each feature adds to an effect's value
    Hook<float(int effect)> equipmentEffect{"equipmentEffect"};
    Hook<float(int effect)> generalEffect{"generalEffect"};
    Hook<float(int effect)> heroEffect{"heroEffect"};
    Hook<float(const std::string& itemId, int level, int effect)> territoryEffect{"territoryEffect"};

    // items and payment
    Hook<std::optional<ItemFacts>(int id)> item{"item"};
    Hook<void(int id, int count, const std::string& uuid)> setItemCount{"setItemCount"};
    Hook<void(const std::string& packageId, const std::string& source)> pay{"pay"};
    Hook<void(int showType)> showMonthCards{"showMonthCards"};
    Hook<void(const std::string& itemId)> takeMonthCardReward{"takeMonthCardReward"};
    Hook<double(int type)> speedUpEnd{"speedUpEnd"};  // of a working speed-up item, server milliseconds; 0: none

    // reports
    Hook<void(const std::string& category, const std::string& action, int value)> countChange{"countChange"};  // of the player's resources
    Hook<void(int type, const std::string& text)> serverLog{"serverLog"};

    // banners
    Hook<void(double time, bool flag, const std::string& text, int type, const std::string& icon)> systemBanner{
        "systemBanner"};  // until a time of the server, in milliseconds

    // tower battles
    Hook<Dictionary*(int chapter)> towerChapter{"towerChapter"};  // its record; null: there is none
};

UtilHooks& utilHooks();
