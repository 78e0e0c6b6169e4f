#include "languages.h"
#include "Ext/CCCommonUtils.h"
#include "engine/base/find.h"

static constexpr struct Language {
    const char *codes[2], *name, *nameKey, *flag;
} languages[] = {
    {{"zh-Hans", "zh_CN"}, "简体中文", "102914", "CN"},
    {{"zh-Hant", "zh_TW"}, "繁體中文", "102915", "TW"},
    {{"ms", "id"}, "Indonesia", "102941", "ID"},
    {{"ja"}, "日本語", "102928", "JP"},
    {{"en"}, "English", "102913", "GbUs"},
    {{"fr"}, "Français", "102917", "FR"},
    {{"it"}, "Italiano", nullptr, "IT"},
    {{"de"}, "Deutsch", "102919", "DE"},
    {{"ru"}, "Русский", "102920", "RU"},
    {{"ko"}, "한국어", "102921", "KR"},
    {{"th"}, "ไทย", "102935", "TH"},
    {{"pt"}, "Português", "102918", "BrPr"},
    {{"es"}, "Español", "102916", "ES"},
    {{"ar"}, "ﺍﻟﻌﺮﺑﻴﺔ", nullptr, "AE"},  // in joined forms: the engine sets letters from right to left, but joins none
    {{"tr"}, "Türkçe", "102936", "TR"},
    {{"pl"}, "Polski", nullptr, "PL"},
    {{"nl"}, "Nederlands", nullptr, "NL"},
};

static const Language* languageOf(const std::string& code) {
    return firstWhere(languages, [&](auto& each) { return code == each.codes[0] || (each.codes[1] && code == each.codes[1]); });
}

std::string languageName(const std::string& code) {
    const Language* language = languageOf(code);
    return language ? language->name : "";
}

std::string languageInWords(const std::string& code) {
    const Language* language = languageOf(code);
    return language && language->nameKey ? lang(language->nameKey) : code;
}

std::string languageFlag(const std::string& code) {
    const Language* language = languageOf(code);
    if (!language) return "";
    const std::string flag = language->flag;
    return (flag == "TW" && CCCommonUtils::checkTaiWanFlag() ? "CN" : flag) + ".png";
}

std::vector<std::string> languageCodes() {
    std::vector<std::string> codes;
    for (const Language& language : languages) codes.emplace_back(language.codes[0]);
    return codes;
}
