#pragma once
// Texts and configuration of a test's own, over the game's, for as long as the object lives.
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"

struct OwnTexts {
    explicit OwnTexts(const std::string& lines) { add(lines); }  // "key=text", one a line
    ~OwnTexts() { LocalTextController::shared()->initINIInfo(); }
    static void add(const std::string& lines) { LocalTextController::shared()->TextINIManager()->parse(lines); }
};

// Each of these keys is its own text.
inline OwnTexts keysAsTexts(std::initializer_list<std::string> keys) {
    std::string lines;
    for (const std::string& key : keys) lines += key + "=" + key + "\n";
    return OwnTexts(lines);
}

struct OwnConfig {
    OwnConfig(const std::string& group, const std::string& records) {
        LocalController::shared()->DBXMLManager()->parse("<all><Group id='" + group + "'>" + records + "</Group></all>");
    }
    ~OwnConfig() { LocalController::shared()->init(); }
};
