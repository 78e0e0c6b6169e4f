#pragma once
// What the helpers ask of features. Each has a harmless default; the feature fills it in at start. Sorted by group and name.
#include "engine/base/values.h"
#include <functional>
#include <optional>

struct ItemFacts {     // of an item that the item list holds
    std::string name;  // to show
    std::string descriptionKey;
    std::string para;
    int type = 0, color = 0, count = 0;
};

struct UtilHooks {
    // effects: what each feature adds to an effect's value
    std::function<float(int effect)> equipmentEffect = [](int) { return 0.f; };
    std::function<float(int effect)> generalEffect = [](int) { return 0.f; };
    std::function<float(int effect)> heroEffect = [](int) { return 0.f; };
    std::function<float(const std::string& itemId, int level, int effect)> territoryEffect = [](const std::string&, int, int) {
        return 0.f;
    };

    // items and payment
    std::function<std::optional<ItemFacts>(int id)> item = [](int) { return std::optional<ItemFacts>(); };
    std::function<void(int id, int count, const std::string& uuid)> setItemCount = [](int, int, const std::string&) {};
    std::function<void(const std::string& packageId, const std::string& source)> pay = [](const std::string&, const std::string&) {};
    std::function<void(int showType)> showMonthCards = [](int) {};
    std::function<void(const std::string& itemId)> takeMonthCardReward = [](const std::string&) {};
    std::function<double(int type)> speedUpEnd = [](int) { return 0.; };  // of a working speed-up item, server milliseconds; 0: none

    // reports
    std::function<void(const std::string& category, const std::string& action, int value)> countChange =
        [](const std::string&, const std::string&, int) {};  // of the player's resources
    std::function<void(int type, const std::string& text)> serverLog = [](int, const std::string&) {};

    // banners
    std::function<void(double time, bool flag, const std::string& text, int type, const std::string& icon)> systemBanner =
        [](double, bool, const std::string&, int, const std::string&) {};  // until a time of the server, in milliseconds

    // tower defence keeps its own data files
    std::function<Dictionary*(int chapter)> towerChapter = [](int) -> Dictionary* { return nullptr; };  // its record; null: there is none
    std::function<std::string(const std::string& name)> towerDataPath;  // of a downloaded file; unset: in the writable folder
    std::function<int()> towerDataVersion = [] { return 0; };
};

UtilHooks& utilHooks();
