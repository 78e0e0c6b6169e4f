#include "texts.h"
#include "Ext/LocalTextController.h"
#include <map>

namespace server {

std::string languageCodeOf(const Player& lord) {
    const std::string country = lord.section("user").getString("countryflag"), told = lord.state->getString("_language");
    if (told.empty()) return country == "CN" || country == "TW" ? "zh" : "en";
    return told.substr(0, told.find('_'));
}

std::string textIn(const std::string& language, std::string_view key) {
    // The game beside this server has a table too, of its own player's language.
    static auto& tables = *new std::map<std::string, CCSafeObject<CCINIParser>>;
    const std::string file = language == "zh" ? "local/text_zh_CN.ini" : "local/text_en.ini";
    CCSafeObject<CCINIParser>& texts = tables[file];
    if (!texts) texts = CCINIParser::parseWithFile(file, file);
    return texts ? texts->getObjectByKey(key) : "";
}

}  // namespace server
