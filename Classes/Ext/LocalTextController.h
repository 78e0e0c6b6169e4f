#pragma once
// The texts of the player's language, and fixed values, from files of key=text lines. A downloaded copy hides the packaged one, which
// speaks again when the download is damaged. Reading is free for any thread; loading is not while others read.
#include "engine/base/contiguous_hash.h"
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include <string>
#include <string_view>
#include <vector>

class CCRapidXMLParser;

class CCINIParser : public Ref {
public:
    static CCINIParser* parseWithFile(const std::string& first, const std::string& second);  // null when neither can be read
    bool initWithFile(const std::string& path);  // adds to what is there; false when it can't be read
    void parse(std::string content);

    bool has(std::string_view key) const { return find(key).data(); }
    std::string getObjectByKey(std::string_view key) const;  // "" when there is none
    // "{0}", "{1}"... replaced in order, as many as `count` says, up to the first null: getObjectByKey("105324", "1", minutes)
    template <std::convertible_to<const char*>... Args> std::string getObjectByKey(std::string_view key, const char* count,
                                                                                   Args... arguments) const {
        return filled(key, count, {static_cast<const char*>(arguments)...});
    }
    std::string fill(std::string_view key, const std::vector<std::string>& arguments) const;
    // The text cut at each "$"; what stands at odd places is to be highlighted.
    std::vector<std::string> getHighlightStringVector(std::string_view key) const;
    static std::vector<std::string> normalizeRichText(std::string_view text);
    size_t count() const { return m_texts.size(); }

private:
    std::string filled(std::string_view key, const char* count, const std::vector<const char*>& arguments) const;
    std::string_view find(std::string_view key) const;
    using Table = contiguous_hash<chash_map_config_t<std::string_view, std::string_view, true>>;
    Table m_texts;
    std::vector<std::unique_ptr<std::string>> m_files;  // what the table's keys and texts lie in
};

class LocalTextController {
public:
    static LocalTextController* shared();

    CCINIParser* TextINIManager();  // never null: without a file it is empty
    CCINIParser* ConstantTextINIManager();
    CCRapidXMLParser* DBOtherXMLManager();  // "database.other.xml"; likewise

    void initINIInfo();  // reads the texts anew
    void initConstantINIInfo();
    void purgeData();
    void setLanguage(const std::string& code);  // the player's choice: texts and configuration are read anew

    const std::string& getLanguageFileName();  // "en" or "zh_CN"
    static std::string getLanguageFileNameBasedOnUserSystem();

    // --- for features to come; nobody uses these yet
    void resetAllXMlInfo() {
        initINIInfo();
        initConstantINIInfo();
    }

private:
    CCSafeObject<CCINIParser> m_texts, m_constants;
    CCSafeObject<CCRapidXMLParser> m_other;
    std::string m_language;
};
