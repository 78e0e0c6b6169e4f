// What the gold store lists. An offer's record says when it "runs": "weekly", "turns" (three of those each week), "new" (a lord's first
// week), "random" (one at a time, for the scripts) or, without it, always. A lord's "_bought" keeps the end of the run in which he bought
// an offer, "_offerEnds" the ends that the driver has set.
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "payment.h"
#include "server/city/city.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

constexpr double kWeek = 7 * 86400;
constexpr int kPacksAWeek = 3;

static std::vector<PackageRow>& packageRows() {
    static std::vector<PackageRow> all;
    return all;
}
void addPackageRow(const PackageRow& row) { packageRows().push_back(row); }
const std::vector<PackageRow>& addedPackageRows() { return packageRows(); }

static std::vector<const Dictionary*> packageRecords(const char* runs = nullptr) {
    std::vector<const Dictionary*> records;
    for (auto& [id, entry] : *configGroup("exchange"))
        if (auto* record = static_cast<Dictionary*>(entry); !runs || record->getString("runs") == runs) records.push_back(record);
    return records;
}

// UTC seconds; 0: it has no end.
static double endOfRun(Player& lord, const Dictionary& record) {
    const std::string runs = record.getString("runs");
    const int week = dayOf(startOfWeek(turnTime())) / 7;
    const double weekEnd = startOfWeek(turnTime()) + kWeek;
    if (const double set = lord.section("_offerEnds").getDouble(record.getString("id")); set > 0) return set;
    if (runs == "weekly") return weekEnd;
    if (runs == "new") return lord.section("user").getDouble("regTime") / 1000 + kWeek;
    if (runs != "turns") return 0;
    const auto packs = packageRecords("turns");
    const int count = int(packs.size()), place = int(std::ranges::find(packs, &record) - packs.begin());
    return (place + count - week * kPacksAWeek % count) % count < kPacksAWeek ? weekEnd : weekEnd - kWeek;
}

static Dictionary* packageInfo(Player& lord, const Dictionary& record) {
    Dictionary* package = copyOf(record);
    const double end = endOfRun(lord, record);
    package->setObject(number(end), "end");
    package->set("bought", end > 0 && lord.section("_bought").getDouble(record.getString("id")) == end);
    if (record.has("giftData")) {
        Array* gifts = Array::create();
        const std::string text = record.getString("giftData");
        for (std::string_view gift : splitText(text, "|")) gifts->addObject(String::create(std::string(gift)));
        package->setObject(gifts, "giftData");
    }
    return package;
}

static bool isHighEnoughFor(Player& lord, const Dictionary& package) { return highestLevel(lord, kHeadquarters) >= package.getInt("lv"); }

// Those of a store channel are for it alone, and its players get no other plain ones.
static bool isOfferedTo(Player& lord, const Dictionary& package) {
    const std::string region = lord.state->getString("_region"), platform = package.getString("platform");
    const bool hasOwn = (region == "mol" || region == "mycard") && package.getString("type") == "1" && !package.getBool("is_show");
    if (platform != (hasOwn ? region : "")) return false;
    if (package.getBool("forBuyers") && lord.section("user").getInt("payTotal") <= 0) return false;
    if (!isHighEnoughFor(lord, package)) return false;
    return package.getDouble("end") == 0 || package.getDouble("end") > turnTime();
}

Array* packagesOnSale(Player& lord) {
    Array* packages = Array::create();
    for (const Dictionary* record : packageRecords())
        if (Dictionary* package = packageInfo(lord, *record); record->getString("runs") != "random" && isOfferedTo(lord, *package))
            packages->addObject(package);
    return packages;
}

Dictionary* findPackage(Player& lord, const std::string& wanted) {
    if (wanted.empty()) return nullptr;
    for (const Dictionary* record : packageRecords())
        if (record->getString("id") == wanted || record->getString("product_id") == wanted) return packageInfo(lord, *record);
    for (const PackageRow& row : packageRows())
        if (Dictionary* package = row.find ? row.find(lord, wanted) : nullptr) return package;
    return nullptr;
}

const char* whyNotSold(Player& lord, const Dictionary* package) {
    if (!package) return "88160021";
    if (package->getBool("bought")) return "88160022";
    const bool isOwn = configGroup("exchange")->has(package->getString("id"));
    if (isOwn && !isOfferedTo(lord, *package)) return "88160021";
    if (package->getString("runs") == "random" && package->getString("id") != lord.state->getString("_randomGift")) return "88160021";
    for (const PackageRow& row : packageRows())
        if (const char* why = row.refuse ? row.refuse(lord, *package) : nullptr) return why;
    return nullptr;
}

int localPrice(const Player& lord, const Dictionary& package) {
    const std::string region = lord.state->getString("_region");
    const int aDollar = region == "mol" ? 35 : region == "mycard" ? 30 : 0;
    return int(std::ceil(package.getDouble("dollar"))) * aDollar;
}

// --- the random gift

static Dictionary* randomGift(Player& lord, bool anew) {
    const std::string before = lord.state->getString("_randomGift");
    if (anew || !findPackage(lord, before)) {
        auto others = packageRecords("random");
        std::erase_if(others, [&](const Dictionary* record) { return record->getString("id") == before; });
        if (others.empty()) return Dictionary::create();
        lord.state->set("_randomGift", others[randomInt(0, int(others.size()) - 1)]->getString("id"));
    }
    Dictionary *package = findPackage(lord, lord.state->getString("_randomGift")), *gift = Dictionary::create();
    gift->setObject(package, "toExchange");
    gift->set("exchangeId", package->getString("id"));
    return gift;
}

// One of an earlier run leaves the present one as it is.
void markBought(Player& lord, const Dictionary& package) {
    const std::string id = package.getString("id");
    if (package.getString("runs") == "random") tell(lord, "push.random.gift", randomGift(lord, true));
    else if (package.getDouble("end") > 0 && !findPackage(lord, id)->getBool("bought"))
        lord.section("_bought").setObject(package.objectForKey("end"), id);
}

// --- what clients are told

static void fillStore(Player& lord, double now, Dictionary& init) {
    Array* prices = Array::create();
    for (const char* group : {"exchange", "seven_day_package"})
        for (auto& [id, entry] : *configGroup(group)) {
            const Dictionary& package = *static_cast<Dictionary*>(entry);
            if (const int price = localPrice(lord, package))
                prices->addObject(wireOf({{"id", package.getString("id")},
                                          {"exchange_id", package.getString("id")},
                                          {"product_id", package.getString("product_id")},
                                          {lord.state->getString("_region").c_str(), price}}));
        }
    init.setObject(packagesOnSale(lord), "exchange");
    init.setObject(prices, "goldprices");
    init.setObject(randomGift(lord, false), "randomGift");
    init.setObject(number(nextDay(now) * 1000), "tomorrow");
}

static Dictionary* listPackages(Call& call) {
    Dictionary* reply = Dictionary::create();
    reply->setObject(packagesOnSale(call.player), "exchange");
    return reply;
}

static const char* orderOffer(Order& order) {
    if (!configGroup("exchange")->has(order.word(0))) return "no such package";
    order.player.section("_offerEnds").setObject(number(std::floor(order.now) + order.number(1, 3600)), order.word(0));
    if (!isHighEnoughFor(order.player, *findPackage(order.player, order.word(0)))) return nullptr;  // it shows once he is
    Dictionary* push = Dictionary::create();
    push->setObject(Array::create({findPackage(order.player, order.word(0))}), "exchange");
    tell(order.player, "exchange.new", push);
    return nullptr;
}

void addPackageRules(Rules& rules) {
    rules.add(HandlerRow{"exchange.info", listPackages});
    rules.add(HandlerRow{"random.gift.refresh", [](Call& call) { return randomGift(call.player, true); }});
    rules.add(InitRow{fillStore});
    rules.add(WordRow{"offer", "ID SECONDS: an offer runs for so long; 0 ends it", orderOffer});
}

}  // namespace server
