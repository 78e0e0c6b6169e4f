#include "LocalTextController.h"
#include "CCDevice.h"
#include "DebugHelper.h"
#include "LocalController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/settings.h"
#include "engine/layout/layout.h"
#include "packedFile.h"
#include "records/GlobalData.h"
#include "utils/textUtils.h"
#include <mutex>
#include <set>

namespace {
constexpr const char* kLanguageSetting = "preferred-language";
constexpr const char* kDataVersionSetting = "current-version-code";

// Texts hold line feeds as two characters.
std::string withLineFeeds(std::string text) { return text.find('\\') == text.npos ? text : replaceAll(std::move(text), "\\n", "\n"); }

CCSafeObject<CCINIParser> load(const std::string& downloaded, const std::string& packaged, const char* complaint) {
    bool hasDownload = FileUtils::exists(downloaded);
    CCSafeObject<CCINIParser> table = CCINIParser::parseWithFile(hasDownload ? downloaded : packaged, packaged);
    if (!table) printBackTraceTolog(complaint);
    return table ? table : CCSafeObject<CCINIParser>::adopt(new CCINIParser());
}
}

CCINIParser* CCINIParser::parseWithFile(const std::string& first, const std::string& second) {
    CCINIParser* table = autoreleased(new CCINIParser());
    if (table->initWithFile(first)) return table;
    if (first == second) return nullptr;
    logWarn("{} is damaged, {} speaks", first, second);
    return table->initWithFile(second) ? table : nullptr;
}

bool CCINIParser::initWithFile(const std::string& path) {
    auto content = readDataFile(path);
    if (content) parse(std::move(*content));
    return content.has_value();
}

void CCINIParser::parse(std::string content) {
    std::string_view all = *m_files.emplace_back(std::make_unique<std::string>(std::move(content)));
    for (size_t start = 0; start < all.size();) {
        size_t end = start, equals = all.npos;
        for (; end < all.size(); ++end) {
            char c = all[end];
            if (c == '=' && equals == all.npos) equals = end;
            else if (c == '\n' || c == '\r' || c == 0) break;
        }
        if (equals != all.npos) m_texts[all.substr(start, equals - start)] = all.substr(equals + 1, end - equals - 1);
        start = end + 1;
    }
}

std::string_view CCINIParser::find(std::string_view key) const {
    auto found = key.empty() ? m_texts.end() : m_texts.find(key);
    return found == m_texts.end() ? std::string_view() : found->second;
}

std::string CCINIParser::getObjectByKey(std::string_view key) const { return withLineFeeds(std::string(find(key))); }

std::string CCINIParser::fill(std::string_view key, const std::vector<std::string>& arguments) const {
    std::string text(find(key));
    for (size_t i = 0; i < arguments.size() && !text.empty(); ++i)
        text = replaceAll(std::move(text), fmt::format("{{{}}}", i), arguments[i]);
    return withLineFeeds(std::move(text));
}

std::string CCINIParser::filled(std::string_view key, const char* count, const std::vector<const char*>& arguments) const {
    std::vector<std::string> texts;
    for (size_t i = 0, most = count ? std::max(0, toInt(count)) : 0; i < std::min(most, arguments.size()) && arguments[i]; ++i)
        texts.emplace_back(arguments[i]);
    return fill(key, texts);
}

std::vector<std::string> CCINIParser::getHighlightStringVector(std::string_view key) const {
    std::string_view text = find(key);
    return text.data() ? normalizeRichText(text) : std::vector<std::string>();
}

std::vector<std::string> CCINIParser::normalizeRichText(std::string_view text) {
    std::vector<std::string> parts;
    // Before the "$" that begins this part.
    bool blank = false;
    for (std::string_view piece : splitText(text, "$")) {
        std::string part = (blank ? " " : "") + std::string(piece);
        blank = part.ends_with(' ');
        parts.push_back(std::move(part));
    }
    for (size_t i = 0; i + 1 < parts.size(); ++i)
        if (parts[i].ends_with(' ')) parts[i].pop_back();
    return parts;
}

LocalTextController* LocalTextController::shared() {
    static auto* controller = new LocalTextController();  // until the process ends
    return controller;
}

CCINIParser* LocalTextController::TextINIManager() {
    if (!m_texts) initINIInfo();
    return m_texts;
}

CCINIParser* LocalTextController::ConstantTextINIManager() {
    if (!m_constants) initConstantINIInfo();
    return m_constants;
}

CCRapidXMLParser* LocalTextController::DBOtherXMLManager() {
    constexpr const char* file = "localRelease/database.other.xml";
    if (!m_other) m_other = CCRapidXMLParser::parseWithFile(file, file);
    if (!m_other) {
        printBackTraceTolog("Must init other DBXML before use the XML!");
        m_other = CCSafeObject<CCRapidXMLParser>::adopt(new CCRapidXMLParser());
    }
    return m_other;
}

void LocalTextController::initINIInfo() {
    std::string file = "text_" + getLanguageFileName() + ".ini";
    m_texts = load(FileUtils::getInstance().getWritablePath() + file, "local/" + file, "Must init before use the INI!");
    layoutSettings().language = m_language.starts_with("zh") ? "zh" : "en";
}

void LocalTextController::initConstantINIInfo() {
    m_constants =
        load(FileUtils::getInstance().getWritablePath() + "constant.ini", "local/constant.ini", "Must init before use the constantINI!");
}

void LocalTextController::purgeData() { m_other = nullptr; }

void LocalTextController::setLanguage(const std::string& code) {
    auto& settings = UserDefault::getInstance();
    settings.setStringForKey(kLanguageSetting, code);
    settings.setStringForKey(kDataVersionSetting, "");
    settings.flush();
    m_language.clear();
    LocalController::shared()->init();
    initINIInfo();
}

const std::string& LocalTextController::getLanguageFileName() {
    if (!m_language.empty()) return m_language;
    auto& settings = UserDefault::getInstance();
    std::string stored = settings.getStringForKey(kLanguageSetting);
    m_language = stored.empty() ? getLanguageFileNameBasedOnUserSystem() : stored;
    if (m_language != "zh_CN" || !FileUtils::getInstance().isFileExist("local/text_zh_CN.ini")) m_language = "en";
    if (m_language != stored) {
        settings.setStringForKey(kLanguageSetting, m_language);
        // What was downloaded is of another language.
        settings.setStringForKey(kDataVersionSetting, "");
        settings.flush();
    }
    return m_language;
}

std::string LocalTextController::getLanguageFileNameBasedOnUserSystem() {
    // The first that occurs anywhere in the device's text decides.
    static constexpr std::pair<const char*, const char*> languages[] = {
        {"zh_TW", "zh_TW"}, {"zh-Hant", "zh_TW"}, {"zh_CN", "zh_CN"}, {"zh-Hans", "zh_CN"}, {"en", "en"}, {"pt", "pt"}, {"tr", "tr"},
        {"fr", "fr"},       {"no", "no"},         {"ko", "ko"},       {"ja", "ja"},         {"nl", "nl"}, {"it", "it"}, {"de", "de"},
        {"es", "es"},       {"th", "th"},         {"ru", "ru"},       {"pl", "pl"},         {"ar", "ar"}, {"fa", "pr"},
    };
    if (GlobalData::shared()->isCafebazaar()) return "pr";
    std::string device = CCDevice::getLanguage();
    for (auto& [part, language] : languages)
        if (device.find(part) != device.npos) return language;
    return "en";
}

bool hasText(std::string_view key) { return LocalTextController::shared()->TextINIManager()->has(key); }

static void tellOfMissingText(std::string_view key) {
    static std::mutex mutex;
    static std::set<std::string> told;
    const std::lock_guard lock(mutex);
    if (told.emplace(key).second) logWarn("no text {}", key);
}

std::string lang(std::string_view key) { return langWith(key, {}); }
std::string langWith(std::string_view key, const std::vector<std::string>& arguments) {
    std::string text = LocalTextController::shared()->TextINIManager()->fill(key, arguments);
    if (text.empty() && !key.empty() && !hasText(key)) tellOfMissingText(key);
    return text;
}
