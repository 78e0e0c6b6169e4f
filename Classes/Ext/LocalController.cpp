/*
 * Answers questions about the configuration by id, from XML files that are read when first needed.
 * LocalController keeps a parser for each type and prefers a downloaded file to the packaged one.
 * A parser keeps the text and its tree, indexes groups and records by id, and builds dictionaries
 * only when they are asked for. The indexes and names are views into the kept text, so they live
 * no longer than the parser.
 */
#include "LocalController.h"
#include "CCDevice.h"
#include "DebugHelper.h"
#include "LocalTextController.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/plist.h"
#include "engine/host/settings.h"
#include "packedFile.h"
#include "records/GlobalData.h"
#include <rapidxml/rapidxml.hpp>

// The size is needed because the tree is parsed without string terminators: the name runs on into
// the rest of the text.
template <class Part> static std::string_view nameOf(const Part* part) { return {part->name(), part->name_size()}; }
template <class Part> static std::string_view valueOf(const Part* part) { return {part->value(), part->value_size()}; }

struct CCRapidXMLParser::File {
    std::string content;  // names and values lie in it
    rapidxml::xml_document<> document;
};

// An indexed element. Its dictionary is null until first asked for, and the record then owns one
// reference, released with it.
struct CCRapidXMLParser::Record {
    const rapidxml::xml_node<>* element;
    std::string_view id;
    mutable std::atomic<Dictionary*> dictionary{nullptr};

    Record(const rapidxml::xml_node<>* element, std::string_view id) : element(element), id(id) {}
    ~Record() {
        if (Dictionary* made = dictionary.load()) made->release();
    }
};

struct CCRapidXMLParser::Group {
    std::string_view id;
    std::vector<const Record*> records;
    mutable std::atomic<Dictionary*> dictionary{nullptr};

    explicit Group(std::string_view id) : id(id) {}
    ~Group() {
        if (Dictionary* made = dictionary.load()) made->release();
    }
};

// Defined here because File, Record and Group are complete types only in this file.
CCRapidXMLParser::CCRapidXMLParser() = default;
CCRapidXMLParser::~CCRapidXMLParser() = default;

CCRapidXMLParser* CCRapidXMLParser::parseWithFile(const std::string& first, const std::string& second) {
    CCRapidXMLParser* parser = autoreleased(new CCRapidXMLParser());
    if (parser->initWithFile(first)) return parser;
    // When both paths are the same, a second attempt could only repeat the failure.
    if (first == second) return nullptr;
    logWarn("{} is damaged, {} counts", first, second);
    return parser->initWithFile(second) ? parser : nullptr;
}

bool CCRapidXMLParser::initWithFile(const std::string& path) {
    auto content = readDataFile(path);
    return content && parse(std::move(*content));
}

// The last of a name counts.
static const rapidxml::xml_attribute<>* attributeOf(const rapidxml::xml_node<>* element, std::string_view name) {
    const rapidxml::xml_attribute<>* found = nullptr;
    for (auto* attribute = element->first_attribute(); attribute; attribute = attribute->next_attribute())
        if (nameOf(attribute) == name) found = attribute;
    return found;
}

// Adds a file to what the parser already holds. All checks come before the first change to the
// indexes, so a failed call leaves them as they were.
bool CCRapidXMLParser::parse(std::string content) {
    // Rapidxml descends into nested elements by recursion, so the depth is checked before it can
    // use up the stack.
    if (!isXmlDepthSafe(content)) return false;
    auto file = std::make_unique<File>();
    // Moved to its final place before parsing: the tree points into this buffer, and moving a
    // short string later would change its address.
    file->content = std::move(content);
    file->document.set_allocator(std::malloc, std::free);  // `new` would fill it with zeroes
    try {
        file->document.parse<rapidxml::parse_no_data_nodes | rapidxml::parse_no_string_terminators | rapidxml::parse_validate_closing_tags>(
            file->content.data());
    } catch (const rapidxml::parse_error&) {
        return false;
    }
    auto* root = file->document.first_node();
    if (!root) return false;
    auto* node = root->first_node();
    // Only the first child decides whether the format is right. A root without children is
    // accepted, and later children of another name are skipped.
    if (node && nameOf(node) != "Group") return false;

    for (; node; node = node->next_sibling()) {
        if (nameOf(node) != "Group") continue;
        auto* groupId = node->first_attribute();  // whatever it is called
        // The indexes keep pointers to groups and records, so both containers must leave their
        // elements in place as they grow.
        Group& group = m_groups.emplace_back(groupId ? valueOf(groupId) : std::string_view());
        m_groupById[group.id] = &group;
        for (auto* item = node->first_node(); item; item = item->next_sibling()) {
            auto* id = attributeOf(item, "id");
            if (!id) continue;
            Record& record = m_records.emplace_back(item, valueOf(id));
            // A repeated id points to the latest record, also across files. The whole record is
            // replaced, not merged, though the earlier group still lists the old one.
            m_byId[record.id] = &record;
            group.records.push_back(&record);
        }
    }
    m_files.push_back(std::move(file));
    return true;
}

// Made once, by whoever comes first.
template <class Source, class Fill> static Dictionary* once(const Source& source, std::mutex& mutex, Fill&& fill) {
    // The acquire here pairs with the release below, so whoever sees the pointer also sees the
    // filled dictionary. The second look, under the lock, catches one made while waiting. `fill`
    // runs with the mutex held and must not lock it again.
    if (Dictionary* made = source.dictionary.load(std::memory_order_acquire)) return made;
    std::lock_guard lock(mutex);
    if (Dictionary* made = source.dictionary.load()) return made;
    auto* made = new Dictionary();
    fill(*made);
    source.dictionary.store(made, std::memory_order_release);
    return made;
}

static void put(Dictionary& dictionary, std::string_view key, Ref* value) {
    dictionary.setObject(value, key);
    // Gives up the creator's reference, which leaves the dictionary as the owner.
    value->release();
}

Dictionary* CCRapidXMLParser::dictionaryOf(const Record& record) const {
    return once(record, m_mutex, [&](Dictionary& made) {
        for (auto* attribute = record.element->first_attribute(); attribute; attribute = attribute->next_attribute())
            put(made, nameOf(attribute), new String(std::string(valueOf(attribute))));
    });
}

// An unknown id gives a new empty dictionary, never null. A known one gives the parser's own
// shared dictionary: changes to it would show in later answers, getProperty's included.
Dictionary* CCRapidXMLParser::getObjectByKey(std::string_view id) const {
    auto found = m_byId.find(id);
    return found == m_byId.end() ? Dictionary::create() : dictionaryOf(*found->second);
}

Dictionary* CCRapidXMLParser::getGroupByKey(std::string_view id) const {
    auto found = m_groupById.find(id);
    if (found == m_groupById.end()) return Dictionary::create();
    const Group& group = *found->second;
    if (Dictionary* made = group.dictionary.load(std::memory_order_acquire)) return made;
    // The records' dictionaries are made first because dictionaryOf takes the same mutex; calling
    // it inside the fill below would deadlock.
    for (const Record* record : group.records) dictionaryOf(*record);
    return once(group, m_mutex, [&](Dictionary& made) {
        for (const Record* record : group.records) made.setObject(record->dictionary.load(), record->id);
    });
}

std::string CCRapidXMLParser::getProperty(std::string_view id, std::string_view key) const {
    auto found = m_byId.find(id);
    if (found == m_byId.end()) return "";
    const Record& record = *found->second;
    if (Dictionary* made = record.dictionary.load(std::memory_order_acquire)) return made->getString(key);
    // Reads the tree without building a dictionary. Taking the last attribute of a name agrees
    // with dictionaryOf, where a later one replaces an earlier.
    auto* attribute = attributeOf(record.element, key);
    return attribute ? std::string(valueOf(attribute)) : "";
}

namespace {
struct XmlFile {
    int type;
    const char* name;
    bool droppedByReset;
};
// The flag marks the files that resetAllXMlInfo drops. kXmlMain is not listed, so it is never
// loaded on demand.
constexpr XmlFile xmlFiles[] = {
    {kXmlRandomEffect, "random_effect.xml", true},
    {kXmlEventShow, "event_show.xml", true},
    {kXmlDiscovery, "discovery.xml", true},
    {kXmlMissile, "missile.xml", true},
    {kXmlArmsDialog, "armsdialog.xml", true},
    {kXmlPlayerGuide, "new_player_guide.xml", true},
    {kXmlMergeShop, "merge_shop.xml", true},
    {kXmlOneYear, "one_year.xml", true},
    {kXmlExchangeCycle, "exchangecycle.xml", true},
    {kXmlDebuff, "debuff.xml", true},
    {kXmlScoreFix, "scoreFix.xml", true},
    {kXmlFlexibleDownload, "flexible_downloadEX.xml", true},
    {kXmlExplain, "explain.xml", true},
    {kXmlGreatFortress, "great_fotress.xml", true},
    {kXmlUnlockCityZone, "unlock_city_zone.xml", false},
    {kXmlZombieEvent, "zombie_event.xml", false},
    {kXmlTowerStages, "map_101.xml", false},
    {kXmlChapter, "chapter.xml", false},
};

const XmlFile* fileOf(int type) {
    auto found = std::find_if(std::begin(xmlFiles), std::end(xmlFiles), [&](auto& file) { return file.type == type; });
    return found == std::end(xmlFiles) ? nullptr : found;
}

std::string downloaded(const std::string& name) { return FileUtils::getInstance().getWritablePath() + name; }
std::string packaged(const std::string& name) { return "localRelease/" + name; }
}

LocalController* LocalController::shared() {
    static LocalController* controller = nullptr;  // until the process ends
    if (!controller) {
        // Assigned before init runs, so a call of shared() from within init gets this object
        // instead of making another.
        controller = new LocalController();
        controller->init();
    }
    return controller;
}

void LocalController::init() {
    loadDatabase();
    m_parsers.erase(kXmlEventShow);
    m_parsers.erase(kXmlPlayerGuide);
}

void LocalController::loadDatabase() {
    const std::string name = "database.local.xml";
    auto& settings = UserDefault::getInstance();
    std::string& label = GlobalData::shared()->downloadedXmlVersion;  // says which data is in use
    // The label ends as the downloaded version, or the app's when there is no download or its
    // version is empty. A damaged download of version 7 gives "xmlError&package&7|0".
    label.clear();
    CCSafeObject<CCRapidXMLParser> parser;
    if (FileUtils::exists(downloaded(name))) {
        label = settings.getStringForKey("current-version-code");
        parser = CCSafeObject<CCRapidXMLParser>::adopt(new CCRapidXMLParser());
        if (!parser->initWithFile(downloaded(name))) {
            logWarn("{} is damaged, the packaged one counts", downloaded(name));
            label = "xmlError&package&" + label;
            parser = nullptr;
        }
    }
    if (!parser) parser = CCRapidXMLParser::parseWithFile(packaged(name), packaged(name));
    if (!parser) printBackTraceTolog("Must init before use the XML!");
    if (label.empty()) label = settings.getStringForKey("current-app-version-code");
    // Of data for tower battles that come by themselves: there are none.
    label += "|0";
    // If nothing could be read, an empty parser takes the place, so lookups find nothing instead
    // of meeting null.
    m_parsers[kXmlMain] = parser ? parser : CCSafeObject<CCRapidXMLParser>::adopt(new CCRapidXMLParser());
}

// Null after purgeData, until the main data is loaded again.
CCRapidXMLParser* LocalController::DBXMLManager() { return m_parsers[kXmlMain]; }

CCRapidXMLParser* LocalController::getRapidXMLParser(int type) {
    // A failed load leaves a null entry, which is found here too, so the file is not tried again
    // until the entry is erased.
    if (auto known = m_parsers.find(type); known != m_parsers.end()) return known->second;
    if (!fileOf(type)) return nullptr;
    loadLocalXmlFile(type);
    return m_parsers[type];
}

// Without a fileName the type must be in the table, as the result of fileOf is used unchecked.
void LocalController::loadLocalXmlFile(int type, const char* fileName) {
    std::string name = fileName ? fileName : fileOf(type)->name;
    // This list of packs comes with the app's own local files.
    std::string first = type == kXmlFlexibleDownload ? FileUtils::getInstance().fullPathForFilename("local/" + name) : downloaded(name);
    if (!FileUtils::exists(first)) first = packaged(name);
    CCSafeObject<CCRapidXMLParser>& parser = m_parsers[type];
    // A parser that exists takes the file in as an addition, whose ids override earlier ones. Here
    // a damaged download is only logged, with no second try at the packaged file.
    if (parser) {
        if (!parser->initWithFile(first)) logWarn("{} can't be read", first);
        return;
    }
    parser = CCRapidXMLParser::parseWithFile(first, packaged(name));
    if (!parser) logWarn("no configuration {}", name);
}

Dictionary* LocalController::getObjectByKey(std::string_view id, int type) {
    CCRapidXMLParser* parser = getRapidXMLParser(type);
    return parser ? parser->getObjectByKey(id) : Dictionary::create();
}

Dictionary* LocalController::getGroupByKey(std::string_view id, int type) {
    CCRapidXMLParser* parser = getRapidXMLParser(type);
    return parser ? parser->getGroupByKey(id) : Dictionary::create();
}

std::string LocalController::getProperty(std::string_view id, std::string_view key, int type) {
    CCRapidXMLParser* parser = getRapidXMLParser(type);
    return parser ? parser->getProperty(id, key) : "";
}

// Merged into the main data, so these records are found under kXmlMain.
void LocalController::loadNewLocalHeroSkill() { loadLocalXmlFile(kXmlMain, "newLocalheroSkill.xml"); }

void LocalController::resetAllXMlInfo() {
    LocalTextController::shared()->initINIInfo();
    // Dropped files are read again at the next question. Dictionaries handed out earlier belong to
    // the old parser, so holders must retain them to keep them.
    for (auto& file : xmlFiles)
        if (file.droppedByReset) m_parsers.erase(file.type);
}

// This drops the main data too, and lookups don't bring it back: they give empty results until
// loadDatabase runs.
void LocalController::purgeData() { m_parsers.clear(); }

std::string LocalController::getCountry() { return CCDevice::getCountry(); }
