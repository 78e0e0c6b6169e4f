#include "handlers.h"
#include "Ext/CCXMLParser.h"
#include "Ext/net/wireValues.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "neighbours.h"
#include "stateFile.h"
#include "stock.h"
#include <cmath>

namespace server {

void start(Player& player, double now) {
    for (auto& row : rules().starts) row.start(player, now);
}

template <class T> static T& part(Dictionary& state, const std::string& name) {
    if (auto* known = dynamic_cast<T*>(state.objectForKey(name))) return *known;
    T* fresh = T::create();
    state.setObject(fresh, name);
    return *fresh;
}
Dictionary& Player::section(const std::string& name) { return part<Dictionary>(*state, name); }
Array& Player::list(const std::string& name) { return part<Array>(*state, name); }

template <class T> static const T& part(const Dictionary& state, const std::string& name) {
    // Never freed: rules may run until the program ends.
    static const T& none = *new T;
    const auto* known = dynamic_cast<const T*>(state.objectForKey(name));
    return known ? *known : none;
}
const Dictionary& Player::section(const std::string& name) const { return part<Dictionary>(*state, name); }
const Array& Player::list(const std::string& name) const { return part<Array>(*state, name); }

static const Dictionary& userOf(const Player& player) {
    const Dictionary* user = player.state->getDictionary("user");
    return user ? *user : *Dictionary::create();
}
std::string Player::name() const { return userOf(*this).getString("name"); }
int Player::kingdom() const { return userOf(*this).getInt("serverId", kFirstKingdom); }
int Player::gmFlag() const { return userOf(*this).getInt("gmFlag"); }
bool Player::isNeighbour() const { return toInt(uid) >= kFirstNeighbourUid; }
double Player::lastLogout() const { return state->getDouble("_logout"); }
Id Player::address() const { return isVisitor ? fmt::format("visitor {}", fmt::ptr(this)) : uid; }

int Order::number(size_t index, int absent) const { return index < words.size() ? toInt(words[index]) : absent; }
std::string Order::wordsFrom(size_t first) const {
    return first < words.size() ? fmt::format("{}", fmt::join(words.begin() + first, words.end(), " ")) : "";
}
Player* Order::lordAt(size_t index) const {
    const Id uid = uidOfName(word(index));
    return findLord(uid.empty() ? word(index) : uid);
}

Dictionary* refusal(const std::string& textKey) {
    Dictionary* reply = Dictionary::create();
    reply->set("errorCode", textKey);
    return reply;
}

Ref* number(double value) {
    if (value != std::floor(value)) return Double::create(value);
    if (std::abs(value) <= INT_MAX) return Integer::create(int(value));
    return CCLongLong::create(saturated(value));
}

// --- data files

struct Tables {
    CCSafeObject<CCXMLParser> own, shared;
    CCSafeObject<Dictionary> switches;
};
static CCXMLParser* parse(const char* file) {
    CCXMLParser* tables = CCXMLParser::parseWithFile(file);
    return tables ? tables : CCXMLParser::parseWithString("<Database/>");
}
static const Tables& tables() {
    static Tables tables;
    static std::string root;
    auto& files = FileUtils::getInstance();
    if (!tables.own || root != files.getPackagedPath()) {
        root = files.getPackagedPath();
        tables = {parse("server/server.xml"), parse("localRelease/database.local.xml"), readState(files.getString("server/switches.json"))};
    }
    return tables;
}

Dictionary* configRecord(const std::string& id) {
    Dictionary* own = tables().own->getObjectByKey(id);
    return own->count() ? own : tables().shared->getObjectByKey(id);
}
Dictionary* configGroup(const std::string& name) {
    Dictionary* own = tables().own->getGroupByKey(name);
    return own->count() ? own : tables().shared->getGroupByKey(name);
}
Dictionary& switches() { return *tables().switches; }

Dictionary* initData(Player& player, double now) {
    Dictionary* init = Dictionary::create();
    // These two names are swapped, and clients know it.
    init->setObject(number(std::floor(now)), "db_timezone_offset");
    init->set("db_utc_timestamp", 0);
    for (auto& [key, section] : *player.state)
        if (!key.view().starts_with('_')) init->setObject(section, key.view());
    init->setObject(copyOf(switches()), "dataConfig");  // rows may add to it
    for (auto& row : rules().inits) row.fill(player, now, *init);
    return init;
}

}  // namespace server
