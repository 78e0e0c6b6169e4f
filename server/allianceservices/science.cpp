// Members pay for the alliance's sciences, an officer has them researched, and all members gain.
#include "engine/base/convert.h"
#include "records/alliance/scienceRules.h"
#include "records/core/effectIds.h"
#include "server/city/defence.h"
#include "server/deeds.h"
#include "server/marches/march.h"
#include "services.h"
#include <cmath>
#include <random>

namespace server::services {

constexpr const char *kNotOffered = "science_not_offered", *kNotNow = "science_done", *kWaits = "science_busy";
constexpr const char *kTooNew = "115164", *kOtherRuns = "115807", *kLocked = "115806";

static const Dictionary* recordOf(int science) {  // null: there is none
    const Dictionary& all = *configGroup("alliancescience");
    return all.getDictionary(std::to_string(science));
}
template <class Take> static void eachScience(Take take) {
    for (auto& [id, record] : *configGroup("alliancescience")) take(toInt(id.view()), *static_cast<Dictionary*>(record));
}
static Science scienceIn(const Services& services, int id) {
    const auto found = services.sciences.find(id);
    return found == services.sciences.end() ? Science() : found->second;
}

static int starCost(const Dictionary& record, const Science& science) { return 100 * record.getInt("floor") * (science.level + 1); }
static bool isAtTop(const Dictionary& record, const Science& science) { return science.level >= record.getInt("max_lv"); }
static bool isPaid(const Dictionary& record, const Science& science) { return science.stars >= record.getInt("donate"); }
static bool isOpen(const Services& services, const Dictionary& record) {
    int levels = 0;
    for (auto& [id, science] : services.sciences) levels += science.level;
    return levels >= record.getInt("points");
}

static double gainOf(const Dictionary& record, int level) { return record.getDouble("step") * level; }

static double gainsIn(const Alliance& alliance, int number) {
    double sum = 0;
    for (auto& [id, science] : servicesOf(alliance).sciences)
        if (const Dictionary* record = recordOf(id); record && record->getInt("adds") == number) sum += gainOf(*record, science.level);
    return sum;
}

static double scienceEffect(const Player& player, int number, double) {
    static const std::set<int> gained = [] {
        std::set<int> numbers;
        eachScience([&](int, const Dictionary& record) { numbers.insert(record.getInt("adds")); });
        return numbers;
    }();
    const Alliance* alliance = gained.contains(number) ? allianceOf(player) : nullptr;
    return alliance ? gainsIn(*alliance, number) : 0;
}

// A member's wall grows by what he gains, and is no less whole for it.
static void changeWall(Player& lord, double by) {
    if (const int change = strengthen(lord, int(by))) tell(lord, "push.update.delCity", wireOf("delCityDef", -change));
}

// --- what a member may give. The draw changes with each of his donations; until then it holds, also when his headquarters opens more.

struct Option {
    int resource = -1, amount = 0, contribution = 0, progress = 0;
    bool isOffered = false;
};

constexpr int resourcesByOpening[] = {0, 3, 2, 1};
static int openResources(const Player& lord) {
    return int(std::ranges::count_if(resourcesByOpening, [&](int resource) { return mayGather(lord, resource); }));
}

static std::array<Option, 3> optionsFor(const Player& lord, int science) {
    constexpr int kGold = 5, kGoldOption = 2;
    constexpr struct {
        int load, progress, contribution, oneTimeIn;
    } kinds[] = {{500, 10, 20, 1}, {2000, 30, 60, 2}, {20, 100, 200, 5}};
    std::minstd_rand draw(unsigned(std::hash<std::string>()(lord.uid)) + unsigned(science) * 31u +
                          unsigned(purseOf(lord).getInt("donations")) * 7919u);
    draw.discard(8);
    const int open = purseOf(lord).getInt("openResources", 2);
    std::array<Option, 3> options;
    for (int i = 0; i < 3; ++i) {
        const int resource = i == kGoldOption ? kGold : resourcesByOpening[draw() / 64 % open];
        options[i] = {resource,
                      i == kGoldOption ? kinds[i].load : kinds[i].load / std::max(1, int(weightOf(resource))),
                      kinds[i].contribution,
                      kinds[i].progress,
                      draw() / 64 % kinds[i].oneTimeIn == 0};
    }
    return options;
}

static void describeOptions(const Player& lord, int science, Dictionary& wire) {
    constexpr const char* names[] = {"low", "mid", "high"};
    const auto options = optionsFor(lord, science);
    for (int i = 0; i < 3; ++i) {
        const std::string name = names[i];
        setAll(wire,
               {{(name + "Res").c_str(), options[i].resource},
                {(name + "Num").c_str(), options[i].amount},
                {(name + "Contribute").c_str(), options[i].contribution},
                {(name + "Progress").c_str(), options[i].progress}});
        if (i) wire.set(name + "Available", int(options[i].isOffered));
    }
}

static Dictionary* describeProgress(const Services& services, int id) {
    const Dictionary& record = *recordOf(id);
    const Science science = scienceIn(services, id);
    const int stars = record.getInt("donate"), cost = starCost(record, science);
    const bool paid = isPaid(record, science);
    return wireOf({{"scienceId", id},
                   {"level", science.level},
                   {"star", paid ? stars : science.stars + 1},
                   {"currentPro", paid ? cost : science.paid},
                   {"needPro", cost},
                   {"startTime", science.start * 1000},
                   {"finishTime", science.end * 1000},
                   {"para1", record.getString("adds")},
                   {"para2", fmt::format("{:g}", gainOf(record, science.level))},
                   {"nextPara2", isAtTop(record, science) ? std::string() : fmt::format("{:g}", gainOf(record, science.level + 1))}});
}

static void tellScience(const Alliance& alliance, int id) {
    tell(alliance.uids(), "push.al.science", describeProgress(servicesOf(alliance), id));
}

// --- giving

static void addProgress(const Dictionary& record, Science& science, int progress) {
    science.paid += progress;
    for (const int cost = starCost(record, science); science.paid >= cost && !isPaid(record, science); ++science.stars)
        science.paid -= cost;
    if (isPaid(record, science)) science.paid = 0;
}

static double donationsEnd(const Player& lord) { return purseOf(lord).getDouble("donateEnd"); }  // UTC seconds
static bool mayDonate(const Player& lord, double now) { return !purseOf(lord).getBool("isDonateStopped") || donationsEnd(lord) <= now; }

static const char* whyNotPay(const Services& services, int id) {
    const Dictionary* record = recordOf(id);
    if (!record) return kOddRequest;
    const Science science = scienceIn(services, id);
    if (!isOpen(services, *record)) return kLocked;
    return isAtTop(*record, science) || science.end > 0 || isPaid(*record, science) ? kNotNow : nullptr;
}

// He came from another alliance within the last day.
static bool isNewHere(const Player& lord, const Alliance& alliance) {
    const bool isFirstAlliance = lord.section("user").getInt("isfirstJoin") != 0;
    return !isFirstAlliance && turnTime() - alliance.member(lord.uid)->since < switchOf("alliance_science", "k3");
}

static Dictionary* donate(Call& call) {
    constexpr int kCooldown = 20 * 60;
    Player& lord = call.player;
    const Alliance* alliance = allianceOf(lord);
    const int id = call.params.getInt("scienceId"), number = call.params.getInt("option");
    if (!alliance) return refusal(kNoAlliance);
    if (const char* why = whyNotPay(servicesOf(*alliance), id)) return refusal(why);
    if (isNewHere(lord, *alliance)) return refusal(kTooNew);
    if (!mayDonate(lord, call.now)) return refusal(kWaits);
    if (number < 1 || number > 3) return refusal(kOddRequest);
    const Option option = optionsFor(lord, id)[number - 1];
    if (!option.isOffered) return refusal(kNotOffered);
    Price price;
    if (option.resource < 4) price.resources[option.resource] = option.amount;
    if (const char* why = charge(lord, price, false, option.resource < 4 ? 0 : option.amount)) return refusal(why);

    addProgress(*recordOf(id), changeServices(*alliance).sciences[id], option.progress);
    addContribution(lord, *alliance, option.progress, option.contribution);
    Dictionary& purse = purseOf(lord);
    const double end = std::max(call.now, donationsEnd(lord)) + kCooldown;
    setAll(purse,
           {{"donateEnd", end},
            {"isDonateStopped", end - call.now > switchOf("alliance_science", "k6")},
            {"donations", purse.getInt("donations") + 1},
            {"openResources", openResources(lord)}});
    happened(lord, {Deed::donated, 1, id});
    tellScience(*alliance, id);

    Dictionary *reply = describeProgress(servicesOf(*alliance), id), *options = Dictionary::create();
    describeOptions(lord, id, *options);
    setAll(*reply,
           {{"options", options},
            {"accPoint", purse.getInt("accPoint")},
            {"donateAvailable", int(mayDonate(lord, call.now))},
            {"donateCDTime", end * 1000},
            {"gold", goldOf(lord)},
            {"resource", amounts(lord)}});
    return reply;
}

static Dictionary* tellOptions(Call& call) {
    const int id = call.params.getInt("scienceId");
    if (!allianceOf(call.player)) return refusal(kNoAlliance);
    if (!recordOf(id)) return refusal(kOddRequest);
    Dictionary* reply = wireOf("scienceId", id);
    describeOptions(call.player, id, *reply);
    return reply;
}

static Dictionary* clearWaiting(Call& call) {
    if (!allianceOf(call.player)) return refusal(kNoAlliance);
    if (const double left = donationsEnd(call.player) - call.now; left > 0)
        if (const char* why = chargeGold(call.player, scienceRules::priceOfWaiting(int(left), switchOf("alliance_science", "k4"))))
            return refusal(why);
    setAll(purseOf(call.player), {{"donateEnd", 0}, {"isDonateStopped", false}});
    return wireOf({{"gold", goldOf(call.player)}, {"donateCDTime", 0}});
}

// --- research

static Dictionary* research(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    const int id = call.params.getInt("scienceId");
    const Dictionary* record = recordOf(id);
    if (!alliance) return refusal(kNoAlliance);
    if (!hasRight(call.player, ALLIANCE_SCIENCE)) return refusal(kNoAllianceRight);
    if (!record) return refusal(kOddRequest);
    for (auto& [other, science] : servicesOf(*alliance).sciences)
        if (science.end > 0) return refusal(kOtherRuns);
    const Science before = scienceIn(servicesOf(*alliance), id);
    if (isAtTop(*record, before) || !isPaid(*record, before)) return refusal(kNotNow);
    Science& science = changeServices(*alliance).sciences[id];
    science.start = std::floor(call.now);
    science.end = science.start + 1800 * record->getInt("floor") * (science.level + 1);
    at(science.end,
       "alliance.science",
       wireOf({{"alliance", alliance->uid}, {"science", id}, {"lord", call.player.uid}}),
       "alliance.science." + alliance->uid);
    tellScience(*alliance, id);
    return Dictionary::create();
}

static void reach(const Alliance& alliance, int id, int level) {
    const double before = gainsIn(alliance, effectIds::kDefence);
    changeServices(alliance).sciences[id] = {.level = level};
    tellScience(alliance, id);
    const double more = gainsIn(alliance, effectIds::kDefence) - before;
    // Each, whatever it adds: whoever is away gathers at another speed from now on.
    for (const Id& uid : alliance.uids()) changeWall(lord(uid), more);
}

static void finishResearch(const Dictionary& args, double) {
    const Alliance* alliance = findAlliance(args.getString("alliance"));
    const int id = args.getInt("science");
    if (!alliance) return;
    reach(*alliance, id, scienceIn(servicesOf(*alliance), id).level + 1);
    const Player* starter = lookAt(args.getString("lord"));
    logAllianceEvent(alliance->uid, kScienceRaised, {args.getString("lord"), starter ? starter->name() : "", std::to_string(id)});
}

// --- samples and the driver

const char* setScienceLevel(const Alliance& alliance, int id, int level) {
    const Dictionary* record = recordOf(id);
    if (!record || level < 0 || level > record->getInt("max_lv")) return record ? "no such level" : "no such science";
    cancel("alliance.science." + alliance.uid);
    for (auto& [other, science] : changeServices(alliance).sciences) science.start = science.end = 0;
    reach(alliance, id, level);
    return nullptr;
}

void payScience(const Alliance& alliance, int id) { changeServices(alliance).sciences[id].stars = recordOf(id)->getInt("donate"); }

const char* donateAsSample(const Alliance& alliance, int id, int progress, int turn) {
    if (whyNotPay(servicesOf(alliance), id)) return "nothing can be given to it now";
    const auto members = sampleMembers(alliance);
    if (members.empty() || progress < 1) return "nobody gives that";
    addProgress(*recordOf(id), changeServices(alliance).sciences[id], progress);
    addContribution(lord(members[turn % members.size()]->uid), alliance, progress, progress * 2);
    tellScience(alliance, id);
    return nullptr;
}

void careForSciences(const Alliance& alliance, int turn, double now) {
    constexpr int kGift = 10;
    std::vector<int> wanting;
    const Player* leader = lookAt(alliance.leader());
    eachScience([&](int id, const Dictionary& record) {
        const Services& services = servicesOf(alliance);
        if (!whyNotPay(services, id)) wanting.push_back(id);
        else if (leader->isNeighbour() && isPaid(record, scienceIn(services, id)))
            handle(lord(leader->uid), "al.science.research", *wireOf("scienceId", id), now);
    });
    if (!wanting.empty()) donateAsSample(alliance, wanting[turn % wanting.size()], kGift, turn);
}

static void describeSciences(const Alliance& alliance, const Player& member, Dictionary& wire) {
    Array* all = Array::create();
    eachScience([&](int id, const Dictionary&) {
        Dictionary* science = describeProgress(servicesOf(alliance), id);
        describeOptions(member, id, *science);
        all->addObject(science);
    });
    setAll(
        wire,
        {{"allianceScience", all}, {"donateCDTime", donationsEnd(member) * 1000}, {"donateAvailable", int(mayDonate(member, turnTime()))}});
}

constexpr HandlerRow scienceHandlers[] = {
    {"al.science.donate", donate},
    {"al.science.donate.cd", clearWaiting},
    {"al.science.fresh", tellOptions},
    {"al.science.research", research},
};

void addScienceRules(Rules& rules) {
    rules.add(scienceHandlers);
    rules.add(EventRow{"alliance.science", finishResearch});
    rules.add(EffectRow{scienceEffect});
    addAllianceRow({.joined = [](Player& lord, const Alliance& alliance) { changeWall(lord, gainsIn(alliance, effectIds::kDefence)); },
                    .left = [](Player& lord, const Alliance& alliance) { changeWall(lord, -gainsIn(alliance, effectIds::kDefence)); },
                    .describe = describeSciences});
}

}  // namespace server::services

namespace server {

int scienceLevelsOf(const Alliance& alliance) {
    int levels = 0;
    for (auto& [id, science] : services::servicesOf(alliance).sciences) levels += science.level;
    return levels;
}

}  // namespace server
