#include "stock.h"
#include "Ext/utils/prices.h"
#include "deeds.h"
#include "engine/base/convert.h"
#include <cmath>

namespace server {

// --- reading

template <class Row> static std::vector<Row*> rowsOf(const Array& list) {
    std::vector<Row*> found;
    for (auto& element : list)
        if (auto* row = dynamic_cast<Row*>(element.get())) found.push_back(row);
    return found;
}
std::vector<Dictionary*> rows(Array& list) { return rowsOf<Dictionary>(list); }
std::vector<const Dictionary*> rows(const Array& list) { return rowsOf<const Dictionary>(list); }

std::vector<std::pair<int, int>> pairs(const std::string& text) {
    std::vector<std::pair<int, int>> found;
    for (std::string_view entry : splitText(text, "|")) {
        const auto parts = splitText(entry, ";");
        if (parts.size() >= 2) found.emplace_back(toInt(parts[0]), toInt(parts[1]));
    }
    return found;
}

std::vector<std::pair<int, int>> startEntries(const char* id) {
    const std::string what = configRecord(id)->getString("what");
    return pairs(replaceAll(replaceAll(what, " ", "|"), "=", ";"));
}

int switchOf(const char* name, const char* member) {
    if (!member) return switches().getInt(name);
    const Dictionary* members = switches().getDictionary(name);
    return members ? members->getInt(member) : 0;
}

double inMilliseconds(double now) { return std::floor(now) * 1000; }
Dictionary* copyOf(const Dictionary& dictionary) { return autoreleased(new Dictionary(dictionary)); }

// --- amounts

constexpr long long kMost = INT_MAX;

long long amountOf(const Player& player, int resource) { return player.section("resource").getLong(resourceNames[resource]); }
void addAmount(Player& player, int resource, double amount) {
    const double sum = std::clamp(double(amountOf(player, resource)) + std::trunc(amount), 0., double(kMost));
    player.section("resource").setObject(number(sum), resourceNames[resource]);
}

Dictionary& todays(Player& player, const char* name) {
    Dictionary& section = player.section(name);
    if (const int today = dayOf(turnTime()); section.getInt("day") != today) {
        section.removeAllObjects();
        section.set("day", today);
    }
    return section;
}
const Dictionary& todays(const Player& player, const char* name) {
    const Dictionary& section = player.section(name);
    return section.getInt("day") == dayOf(turnTime()) ? section : *Dictionary::create();
}
Dictionary* amounts(Player& player) { return copyOf(player.section("resource")); }

int goldOf(Player& player) { return player.section("user").getInt("gold"); }
void addGold(Player& player, long long gold) { player.section("user").set("gold", int(std::clamp(goldOf(player) + gold, 0LL, kMost))); }

// --- items

static Dictionary* itemRow(Player& player, int item) {
    for (Dictionary* row : rows(player.list("items")))
        if (row->getInt("itemId") == item) return row;
    return nullptr;
}
int itemCount(Player& player, int item) {
    const Dictionary* row = itemRow(player, item);
    return row ? row->getInt("count") : 0;
}
Dictionary* addItem(Player& player, int item, int count) {
    Dictionary* row = itemRow(player, item);
    if (!row) {
        row = Dictionary::create();
        row->set("itemId", item);
        row->set("uuid", "item" + std::to_string(item));
        player.list("items").addObject(row);
    }
    row->set("count", int(std::clamp(row->getInt("count") + (long long)count, 0LL, kMost)));
    if (const int keeps = count > 0 ? configRecord(std::to_string(item))->getInt("keeps") : 0)
        row->setObject(number(inMilliseconds(turnTime()) + keeps * 1000.), "vanishTime");
    // A row without any stays: clients learn from it that none is left.
    return copyOf(*row);
}
int itemOfUuid(Player& player, const std::string& uuid) {
    for (Dictionary* row : rows(player.list("items")))
        if (row->getString("uuid") == uuid) return row->getInt("itemId");
    return 0;
}

// --- prices

Price::Price(const Dictionary& record, int times) {
    for (size_t i = 0; i < resources.size(); ++i) resources[i] = std::max(0LL, record.getLong(resourceNames[i])) * times;
    for (auto [item, count] : pairs(record.getString("item")))
        if (count > 0) items[item] += count * times;
}

Dictionary* Price::toRecord() const {
    Dictionary* record = Dictionary::create();
    for (size_t i = 0; i < resources.size(); ++i) record->setObject(number(double(resources[i])), resourceNames[i]);
    std::string text;
    for (auto [item, count] : items) text += fmt::format("{}{};{}", text.empty() ? "" : "|", item, count);
    record->set("item", text);
    return record;
}

static float curve(const char* name, int step) {
    const Dictionary* members = switches().getDictionary(name);
    return members ? float(members->getDouble("k" + std::to_string(step))) : 0;
}
int goldForTime(int seconds) { return prices::ofTime(curve, seconds); }
int goldForResource(int resource, long long amount) { return prices::ofResource(curve, resource, int(std::clamp(amount, 0LL, kMost))); }

static const ChargeRow& currencyNamed(const std::string& name) {
    const auto row = std::ranges::find(rules().currencies, name, &ChargeRow::currency);
    assert(row != rules().currencies.end());
    return *row;
}

const char* charge(Player& player, const Price& price, bool buying, long long gold) {
    auto isNegative = [](auto& entry) { return entry.second < 0; };
    if (gold < 0 || std::ranges::min(price.resources) < 0 || std::ranges::any_of(price.items, isNegative) ||
        std::ranges::any_of(price.others, isNegative))
        return kOddRequest;
    for (auto& [name, amount] : price.others)
        if (currencyNamed(name).held(player) < amount) return currencyNamed(name).lacking;
    long long total = gold;
    for (int i = 0; i < 4; ++i) {
        const long long missing = price.resources[i] - amountOf(player, i);
        if (missing > 0 && !buying) return "102197";
        total += goldForResource(i, missing);
    }
    for (auto [item, count] : price.items) {
        const int missing = count - itemCount(player, item);
        if (missing <= 0) continue;
        const Dictionary* record = configRecord(std::to_string(item));
        if (!buying || record->getBool("denyBuy") || record->getInt("price") <= 0) return "102198";
        total += (long long)missing * record->getInt("price");
    }
    if (total > goldOf(player)) return "E100001";
    addGold(player, -total);
    for (int i = 0; i < 4; ++i) addAmount(player, i, -double(price.resources[i]));
    for (auto [item, count] : price.items) addItem(player, item, -count);
    for (auto& [name, amount] : price.others) currencyNamed(name).take(player, amount);
    happened(player, {Deed::spent, total});
    return nullptr;
}

const char* chargeGold(Player& player, long long gold) { return charge(player, Price(), false, gold); }

const char* chargeItem(Player& player, int item, int count) {
    Price price;
    price.items[item] = count;
    return charge(player, price);
}

void giveBack(Player& player, const Price& price) {
    for (int i = 0; i < 4; ++i) addAmount(player, i, double(price.resources[i]));
    for (auto [item, count] : price.items) addItem(player, item, count);
    for (auto& [name, amount] : price.others) currencyNamed(name).take(player, -amount);
}

// --- effects

double effect(const Player& player, int number, double now) {
    double sum = 0;
    for (const EffectRow& row : rules().effects) sum += row.of(player, number, now);
    return sum;
}

int shortened(double seconds, double percent) { return int(seconds / (1 + std::max(percent, -99.) / 100)); }

}  // namespace server
