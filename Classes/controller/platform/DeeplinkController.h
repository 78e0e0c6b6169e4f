#pragma once
#include <string>

struct DeeplinkController {
    static void postDeeplink(const std::string& link);  // the next login sends it
};
