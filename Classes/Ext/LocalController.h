#pragma once
// The game's configuration: records by id, and groups of them, from XML files. A downloaded copy hides the packaged one, which counts
// again when the download is damaged. Reading is free for any thread; loading is not while others read.
#include "engine/base/values.h"
#include <deque>
#include <memory>
#include <mutex>
#include <unordered_map>

// Records stay as the file has them until somebody wants the dictionary. That is shared: who changes it changes it for all.
class CCRapidXMLParser : public Ref {
public:
    CCRapidXMLParser();
    ~CCRapidXMLParser() override;
    static CCRapidXMLParser* parseWithFile(const std::string& first, const std::string& second);  // null when neither can be read
    bool initWithFile(const std::string& path);  // adds to what is there; false, and nothing added, when damaged
    bool parse(std::string content);

    Dictionary* getObjectByKey(std::string_view id) const;                     // an empty one when there is none
    Dictionary* getGroupByKey(std::string_view id) const;                      // records by id, in the order of the file; likewise
    std::string getProperty(std::string_view id, std::string_view key) const;  // one attribute, "" when there is none
    size_t count() const { return m_byId.size(); }

private:
    struct File;
    struct Record;
    struct Group;
    Dictionary* dictionaryOf(const Record& record) const;

    std::vector<std::unique_ptr<File>> m_files;
    std::deque<Record> m_records;
    std::deque<Group> m_groups;
    template <class T> using ById = contiguous_hash<chash_map_config_t<std::string_view, const T*, true>>;
    ById<Record> m_byId;
    ById<Group> m_groupById;
    mutable std::mutex m_mutex;  // of the dictionaries, made when first asked for
};

enum LocalXmlType {
    kXmlMain = 0,
    kXmlRandomEffect,
    kXmlEventShow,
    kXmlDiscovery,
    kXmlMissile,
    kXmlArmsDialog,
    kXmlPlayerGuide,
    kXmlMergeShop,
    kXmlOneYear,
    kXmlExchangeCycle,
    kXmlDebuff,
    kXmlScoreFix,
    kXmlFlexibleDownload,
    kXmlExplain,
    kXmlGreatFortress,
    kXmlUnlockCityZone,
    kXmlZombieEvent,
    kXmlTowerStages,
    kXmlChapter = 39
};

class LocalController {
public:
    static LocalController* shared();  // the first call reads the main database
    void init();                       // reads it anew

    CCRapidXMLParser* DBXMLManager();                                      // never null: without a file it is empty
    CCRapidXMLParser* getRapidXMLParser(int type);                         // reads the file when first asked for; null: the type has none
    Dictionary* getObjectByKey(std::string_view id, int type = kXmlMain);  // empty when there is none
    Dictionary* getGroupByKey(std::string_view id, int type = kXmlMain);
    std::string getProperty(std::string_view id, std::string_view key, int type = kXmlMain);

    void loadNewLocalHeroSkill();  // into the main database
    void resetAllXMlInfo();        // texts anew, and the smaller files when they are next asked for
    void purgeData();
    static std::string getCountry();

    // --- for features to come; nobody uses these yet
    // Each reads its file at once; records that are there already are replaced.
    void loadRandomEffect() { loadLocalXmlFile(kXmlRandomEffect); }
    void initDiscoveryXml() { loadLocalXmlFile(kXmlDiscovery); }
    void initMissileXml() { loadLocalXmlFile(kXmlMissile); }
    void initIntroXml() { loadLocalXmlFile(kXmlArmsDialog); }
    void initNewPlayerGuideXml() { loadLocalXmlFile(kXmlPlayerGuide); }
    void initMergeshopXml() { loadLocalXmlFile(kXmlMergeShop); }
    void initOneYearXml() { loadLocalXmlFile(kXmlOneYear); }
    void initSevenDayXml() { loadLocalXmlFile(kXmlExchangeCycle); }
    void initDebuffXml() { loadLocalXmlFile(kXmlDebuff); }
    void initscoreFixXML() { loadLocalXmlFile(kXmlScoreFix); }
    void initFlexDownXML() { loadLocalXmlFile(kXmlFlexibleDownload); }
    void intiExplainXml() { loadLocalXmlFile(kXmlExplain); }
    void initGreatLaunchCenterParserXml() { loadLocalXmlFile(kXmlGreatFortress); }
    void initUnlockCityZoneParserXml() { loadLocalXmlFile(kXmlUnlockCityZone); }
    void initVAZStageParseXml() { loadLocalXmlFile(kXmlTowerStages); }
    void initChapterTaskParseXml() { loadLocalXmlFile(kXmlChapter); }

private:
    void loadLocalXmlFile(int type, const char* name = nullptr);  // null: the type's own file
    void loadDatabase();
    std::unordered_map<int, CCSafeObject<CCRapidXMLParser>> m_parsers;  // null: could not be read
};
