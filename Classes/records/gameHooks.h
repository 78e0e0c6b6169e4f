#pragma once
// What records and the core controllers ask of rooms above them or beside them. Each has a harmless default; whoever owns the thing
// fills it in at start. Sorted by group and name.
#include "engine/base/values.h"
#include <functional>

struct GameHooks {
    // texts and configuration
    std::function<bool(const std::string& version)> checkVersion = [](const std::string&) { return false; };  // this client is at least that new
    std::function<Dictionary*(const std::string& name)> configGroup = [](const std::string&) { return Dictionary::create(); };
    std::function<Dictionary*(const std::string& id)> configRecord = [](const std::string&) { return Dictionary::create(); };
    std::function<std::string(const std::string& key, const std::vector<std::string>& arguments)> text =
        [](const std::string&, const std::vector<std::string>&) { return std::string(); };

    // reports
    std::function<void(const std::string& resource, int newAmount)> amountChanges = [](const std::string&, int) {};  // before it is stored
    std::function<void(const std::string& step)> loadingStep = [](const std::string&) {};

    // items and queues
    std::function<void(Dictionary* queue)> openQueue = [](Dictionary*) {};
    std::function<void(int itemId, int count, const std::string& uuid)> setItemCount = [](int, int, const std::string&) {};
    std::function<int(int itemId)> itemCount = [](int) { return 0; };

    // screen
    std::function<void(Array* entries)> flyResources = [](Array*) {};  // over the world map, when it is shown
    std::function<void(float share)> screenBrightness = [](float) {};
    std::function<void(double endMilliseconds, const std::string& message, int kind)> systemNotice = [](double, const std::string&, int) {};  // kind 0: server, 1: war

    // names and pictures of configuration records
    std::function<std::string(const std::string& id)> iconOf = [](const std::string&) { return std::string(); };
    std::function<std::string(const std::string& id)> nameOf = [](const std::string&) { return std::string(); };
    std::function<std::string(int type)> resourceIcon = [](int) { return std::string(); };
    std::function<std::string(int type)> resourceName = [](int) { return std::string(); };
    std::function<std::string(long long number)> withCommas = [](long long number) { return std::to_string(number); };

    // pictures of the players' own
    std::function<std::string(const std::string& uid, int version)> customPicUrl = [](const std::string&, int) { return std::string(); };
    std::function<bool(int version)> isCustomPic = [](int) { return false; };
};

GameHooks& gameHooks();
