// Members shorten each other's jobs: a request is kept under its alliance until the job ends.
#include "help.h"
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/queue/queues.h"
#include "server/research/science.h"
#include "services.h"

namespace server::services {

struct Help {
    Id owner, queue;
    int type = 0, item = 0, level = 0, most = 0, seconds = 0;
    std::vector<Id> helpers;
    void fields(auto& field) {
        field("owner", owner);
        field("queue", queue);
        field("type", type);
        field("item", item);
        field("level", level);
        field("most", most);
        field("seconds", seconds);
        field("helpers", helpers);
    }
    bool isOpenTo(const Id& lord) const {
        return lord != owner && int(helpers.size()) < most && std::ranges::find(helpers, lord) == helpers.end();
    }
};
constexpr Kind<Help> kHelps{"allianceHelp"};  // "12/000000031": the alliance's uid, and a number

constexpr const char *kAsked = "help_asked", *kOver = "help_over";
constexpr int kFirstSampleHelps = 10, kNextSampleHelps = 60;  // seconds later

static const Alliance* allianceOfHelp(const Id& id) { return findAlliance(id.substr(0, id.find('/'))); }
static std::vector<Id> helpsOf(const Alliance& alliance) { return idsOf(kHelps, alliance.uid + "/"); }

static std::vector<Id> whoMayHelp(const Alliance& alliance, const Help& help) {
    std::vector<Id> uids = alliance.uids();
    std::erase_if(uids, [&](const Id& uid) { return !help.isOpenTo(uid); });
    return uids;
}

static std::vector<Id> openTo(const Alliance& alliance, const Id& lord) {
    std::vector<Id> ids = helpsOf(alliance);
    std::erase_if(ids, [&](const Id& id) { return !read(kHelps, id)->isOpenTo(lord); });
    return ids;
}

static Dictionary* progressOf(const Id& id, const Help& help, size_t count) {
    return wireOf({{"helpId", id},
                   {"senderId", help.owner},
                   {"queueId", help.queue},
                   {"type", help.type},
                   {"itemId", std::to_string(help.item)},
                   {"level", help.level},
                   {"nowCount", count},
                   {"maxCount", help.most}});
}

static void endHelp(const Id& id) {
    const Help* help = read(kHelps, id);
    if (!help) return;
    if (const Alliance* alliance = allianceOfHelp(id))
        tell(whoMayHelp(*alliance, *help), "push.al.help.update", progressOf(id, *help, help->most));
    cancel("help.over." + id);
    cancel("help.sample." + id);
    erase(kHelps, id);
}

static Dictionary* describeHelp(const Alliance& alliance, const Id& id, const Help& help) {
    const Player& owner = *lookAt(help.owner);
    const Dictionary& user = owner.section("user");
    return wireOf({{"helpId", id},
                   {"senderId", help.owner},
                   {"allianceId", alliance.uid},
                   {"name", owner.name()},
                   {"pic", user.getString("pic")},
                   {"picVer", user.getInt("picVer")},
                   {"isValid", 1},
                   {"qType", help.type},
                   {"itemId", std::to_string(help.item)},
                   {"level", help.level},
                   {"nowcount", help.helpers.size()},
                   {"maxcount", help.most}});
}

// --- asking

static int embassy(Player& lord, const char* para) {
    const int value = levelSum(lord, kEmbassy, para);
    return value > 0 ? value : configRecord(std::to_string(kEmbassy + 1))->getInt(para);
}

static Id ask(Player& owner, const Alliance& alliance, const Dictionary& queue) {
    Dictionary& job = *queue.getDictionary("job");
    const Id id = fmt::format("{}/{:0>9}", alliance.uid, newId(kHelps));
    Help& help = edit(kHelps, id);
    help.owner = owner.uid;
    help.queue = queue.getString("uuid");
    help.type = queue.getInt("type");
    help.item = job.getInt("itemId");
    if (const Dictionary* building = buildingOfUuid(owner, job.getString("building"))) {
        help.item = building->getInt("itemId");
        help.level = building->getInt("level") + 1;
    }
    help.most = embassy(owner, "para1");
    help.seconds = embassy(owner, "para2") + int(effect(owner, effectIds::kHelpSeconds));
    job.set("help", id);
    jobHastened(job, queue.getDouble("updateTime") / 1000);
    tell(alliance.uids(), "push.al.help.new", describeHelp(alliance, id, help));
    return id;
}

static Dictionary* callHelp(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    const Dictionary* queue = queueOfUuid(call.player, call.params.getString("queueId"));
    constexpr int helpedTypes[] = {kBuilding, kHealing, kResearch, kForging};
    if (!queue || !std::ranges::count(helpedTypes, queue->getInt("type"))) return refusal(kOddRequest);
    const Dictionary* job = queue->getDictionary("job");
    if (!job || queue->getDouble("updateTime") <= call.now * 1000) return refusal(kOver);
    if (job->has("help")) return refusal(kAsked);
    const Id id = ask(call.player, *alliance, *queue);
    if (!sampleMembers(*alliance).empty()) at(call.now + kFirstSampleHelps, "help.sample", wireOf("help", id), "help.sample." + id);
    return Dictionary::create();
}

// --- helping

static void help(Player& helper, const Alliance& alliance, const Id& id) {
    // While nothing can be saved, jobs that are over keep their requests: `lord` ends them, all of the owner's at once.
    const Help* request = read(kHelps, id);
    if (!request) return;
    Player& owner = lord(request->owner);
    if (!read(kHelps, id)) return;
    Help& help = edit(kHelps, id);
    std::vector<Id> others = whoMayHelp(alliance, help);
    std::erase(others, helper.uid);
    help.helpers.push_back(helper.uid);
    Dictionary& queue = *queueOfUuid(owner, help.queue);
    happened(helper, {Deed::helped});
    if (Dictionary* job = queue.getDictionary("job")) job->set("reduceSec", help.seconds * 1000);
    hasten(owner, queue, help.seconds, turnTime());
    const Dictionary& user = helper.section("user");
    Dictionary* thanks = progressOf(id, help, help.helpers.size());
    setAll(*thanks,
           {{"helpName", helper.name()},
            {"uid", helper.uid},
            {"pic", user.getString("pic")},
            {"picVer", user.getInt("picVer")},
            {"random", 1},
            {"reduceSec", help.seconds * 1000.},
            {"updateTime", queue.has("job") ? queue.getDouble("updateTime") : inMilliseconds(turnTime())}});
    tellAhead(owner, "push.al.help.update", thanks);
    if (read(kHelps, id)) tell(others, "push.al.help.update", progressOf(id, help, help.helpers.size()));
}

static Dictionary* helpOne(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    const Id id = call.params.getString("helpId");
    const Help* request = read(kHelps, id);
    if (!request || allianceOfHelp(id) != alliance || !request->isOpenTo(call.player.uid)) return refusal(kOver);
    help(call.player, *alliance, id);
    return Dictionary::create();
}

static Dictionary* helpAll(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    for (const Id& id : openTo(*alliance, call.player.uid)) help(call.player, *alliance, id);
    return Dictionary::create();
}

static Dictionary* listHelps(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    Array* all = Array::create();
    for (const Id& id : helpsOf(*alliance)) {
        const Help& help = *read(kHelps, id);
        const bool isOpen = help.isOpenTo(call.player.uid);
        if (!isOpen && help.owner != call.player.uid) continue;
        Dictionary* row = describeHelp(*alliance, id, help);
        row->set("stats", int(isOpen));
        all->addObject(row);
    }
    return wireOf("helps", all);
}

// --- sample lords

static void helpAsSample(const Dictionary& args, double now) {
    const Id id = args.getString("help");
    const Help* request = read(kHelps, id);
    const Alliance* alliance = allianceOfHelp(id);
    if (!request || !alliance) return;
    for (const Player* member : sampleMembers(*alliance)) {
        if (!request->isOpenTo(member->uid)) continue;
        help(lord(member->uid), *alliance, id);
        if (read(kHelps, id)) at(now + kNextSampleHelps, "help.sample", wireOf("help", id), "help.sample." + id);
        return;
    }
}

// What a sample lord of that level can have under way; null: nothing.
static Dictionary* sampleJob(Player& player, int type) {
    constexpr int kScience = 700100;
    const int headquarters = highestLevel(player, kHeadquarters);
    if (type == kHealing) return wireOf("itemId", kHospital);
    if (type == kForging) return wireOf("itemId", itemIds::kChip);
    if (type == kResearch) return scienceLevel(player, kScience) < headquarters ? wireOf("itemId", kScience) : nullptr;
    // The headquarters rise once everything else has reached their level.
    const Dictionary* next = nullptr;
    for (const Dictionary* building : rows(player.list("building"))) {
        const int kind = building->getInt("itemId"), level = building->getInt("level");
        if (level < highestPossible(kind) && (kind == kHeadquarters ? !next : level < headquarters)) next = building;
    }
    return next ? wireOf({{"building", next->getString("uuid")}, {"opType", 1}}) : nullptr;
}

// Somebody of the sample lords, with a job that takes six hours, unless all have something to do.
static void askAsSample(const Alliance& alliance, int type, double now, int turn) {
    constexpr int kHours = 6;
    std::vector<const Player*> members = sampleMembers(alliance);
    if (members.empty()) return;
    std::ranges::rotate(members, members.begin() + turn % members.size());
    for (const Player* each : members) {
        const Dictionary* busy = queueAtWork(*each, type);
        if ((busy && !isOver(*busy, now)) ||
            std::ranges::any_of(helpsOf(alliance), [&](const Id& id) { return read(kHelps, id)->owner == each->uid; }))
            continue;  // one each
        Player& member = lord(each->uid);
        if (Dictionary* done = queueAtWork(member, type)) clear(*done);  // nobody else collects it
        Dictionary *queue = freeQueue(member, type, now), *job = queue ? sampleJob(member, type) : nullptr;
        if (!job) continue;
        begin(*queue, now, kHours * 3600, job);
        ask(member, alliance, *queue);
        return;
    }
}

void askAsSamples(const Alliance& alliance, int count, double now, int turn) {
    constexpr int types[] = {kBuilding, kResearch, kHealing, kForging};
    for (int i = 0; i < count; ++i) askAsSample(alliance, types[(turn + i) % std::size(types)], now, turn);
}

// His next alliance may be asked for a job with which nobody has helped yet.
static void forgetOwner(Player& owner, const Alliance& alliance) {
    for (const Id& id : helpsOf(alliance)) {
        const Help& help = *read(kHelps, id);
        if (help.owner != owner.uid) continue;
        Dictionary* queue = help.helpers.empty() ? queueOfUuid(owner, help.queue) : nullptr;
        if (Dictionary* job = queue ? queue->getDictionary("job") : nullptr) job->removeObjectForKey("help");
        endHelp(id);
    }
}

constexpr HandlerRow handlers[] = {
    {"al.callhelp", callHelp},
    {"al.helpall", helpAll},
    {"al.renderhelp", helpOne},
    {"al.showhelp", listHelps},
};
constexpr EventRow events[] = {
    {"help.over", [](const Dictionary& args, double) { endHelp(args.getString("help")); }},
    {"help.sample", helpAsSample},
};

void addHelpRules(Rules& rules) {
    rules.add(handlers);
    rules.add(events);
    addAllianceRow({.left = forgetOwner, .describe = [](const Alliance& alliance, const Player& member, Dictionary& wire) {
                        wire.set("helpcount", int(openTo(alliance, member.uid).size()));
                    }});
}

}  // namespace server::services

namespace server {

void jobHastened(const Dictionary& job, double end) {
    if (const Id id = job.getString("help"); !id.empty()) at(end, "help.over", wireOf("help", id), "help.over." + id);
}
void jobEnded(const Dictionary& job) {
    if (const Id id = job.getString("help"); !id.empty()) services::endHelp(id);
}

}  // namespace server
