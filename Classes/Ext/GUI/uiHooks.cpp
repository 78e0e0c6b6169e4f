#include "uiHooks.h"
#include "engine/scene/director.h"

UiHooks& uiHooks() {
    static UiHooks hooks = [] {
        UiHooks defaults;
        defaults.levelNode = [](int) -> Node* { return Director::getInstance()->getRunningScene(); };
        return defaults;
    }();
    return hooks;
}

std::string secondsAsText(int seconds) {
    constexpr int day = 86400;
    std::string time = fmt::format("{:02}:{:02}:{:02}", seconds % day / 3600, seconds / 60 % 60, seconds % 60);
    return seconds < day ? time : fmt::format("{}d {}", seconds / day, time);
}

std::string numberAsText(long long number) {
    std::string text = std::to_string(number);
    for (size_t at = text.size(); at > (number < 0 ? 4 : 3);) text.insert(at -= 3, ",");
    return text;
}
