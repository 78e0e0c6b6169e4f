// The record of an alliance: what is told of it, and the one way in and out.
#include "allianceStore.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/lord/commander.h"
#include "server/stock.h"
#include "server/texts.h"
#include <cmath>

namespace server::alliances {

// Built at the first call, so a row can be added from another file's static objects, whatever
// order they are set up in.
static std::vector<AllianceRow>& addedRows() {
    static std::vector<AllianceRow> rows;
    return rows;
}
const std::vector<AllianceRow>& featureRows() { return addedRows(); }

// The cast matters: a byte above 127 would reach tolower as a negative number where char is
// signed, and that is undefined.
std::string lowered(std::string text) {
    for (char& letter : text) letter = char(std::tolower(uint8_t(letter)));
    return text;
}

// Null when he may. Having no alliance is asked first, because hasRight is false then too and he
// would be told that his rank is too low.
const char* whyNoRight(Player& lord, RankType right) {
    return !allianceOf(lord) ? kNoAlliance : hasRight(lord, right) ? nullptr : kNoAllianceRight;
}

constexpr int kBasePlaces = 50;

// The further places hang on the leader alone: if his effect is 12, there are 62. While there is
// no leader, there are 50.
int placesOf(const Alliance& alliance) {
    const Player* leader = lookAt(alliance.leader());
    return kBasePlaces + (leader ? int(effect(*leader, effectIds::kAlliancePlaces)) : 0);
}

Dictionary* describeLord(const Player& lord) {
    const Dictionary& user = lord.section("user");
    // Rank and tag come from the alliance's record, not from the marks in his state. A lord in
    // none gets rank 0 and an empty tag.
    const Alliance* alliance = allianceOf(lord);
    Dictionary* row = wireOf({{"uid", lord.uid}, {"name", lord.name()}, {"pic", user.getString("pic")}, {"picVer", user.getInt("picVer")}});
    setAll(*row,
           {{"power", totalPowerOf(lord)},
            {"kills", lord.section("_record").getInt("armyKill")},
            {"mainCityLv", highestLevel(lord, kHeadquarters)}});
    setAll(*row, {{"lang", languageCodeOf(lord)}, {"rank", allianceRankOf(lord)}, {"abbr", alliance ? alliance->tag : ""}});
    return row;
}

// --- the log

void addLogEntry(const Id& alliance, Log::Entry entry) {
    constexpr size_t kEntriesKept = 100;
    auto& entries = edit(kLogs, alliance).newestLast;
    // Times in a log strictly rise. Two entries of one turn at 5000 get 5000 and 5001, and an
    // entry older than the last is moved to just after it.
    if (!entries.empty()) entry.time = std::max(entry.time, entries.back().time + 1);
    entries.push_back(std::move(entry));
    keepLast(kEntriesKept, entries);
}

Dictionary* describeLogEntry(const Log::Entry& entry) {
    Array* parameters = Array::create();
    for (const std::string& parameter : entry.parameters) parameters->addObject(String::create(parameter));
    // The time goes out as a whole number in a string; without the format a double of this size
    // could be written with an exponent.
    return wireOf({{"ct", fmt::format("{:.0f}", entry.time)}, {"t", entry.type}, {"p", parameters}});
}

// --- members

static void markMember(const Alliance& alliance, const Alliance::Member& member) {
    // His state gets a copy of what the record says. allianceTagOf and leadsAlliance answer from
    // this copy alone, and allianceOf takes the id from it, so it must be written again whenever
    // tag, name, flag, leader or rank change.
    Player& marked = lord(member.uid);
    marked.section("user").set("allianceId", alliance.uid);
    setAll(marked.section("alliance"),
           {{"uid", alliance.uid},
            {"abbr", alliance.tag},
            {"alliancename", alliance.name},
            {"icon", alliance.flag},
            {"learderUid", alliance.leader()},
            {"rank", member.rank}});
}

void markMembers(const Alliance& alliance) {
    for (const Alliance::Member& member : alliance.members) markMember(alliance, member);
}

// The uid must be a member's. A post has one holder, so whoever has it loses it first; if he holds
// it himself, he gets it back on the next lines. He is told only when the rank differs, but his
// mark is written in either case.
void setRank(Alliance& alliance, const Id& uid, int rank, int post) {
    for (Alliance::Member& other : alliance.members)
        if (other.post == post) other.post = 0;
    Alliance::Member& member = *alliance.member(uid);
    member.post = post;
    if (member.rank != rank) {
        member.rank = rank;
        tell(uid, "player.rank", wireOf("rank", rank));
    }
    markMember(alliance, member);
}

// The old leader steps down before the new one rises, so that two never hold the leader's rank:
// leader() would just return the first of them.
void setLeader(Alliance& alliance, const Id& member) {
    if (const Id old = alliance.leader(); !old.empty()) setRank(alliance, old, kLowestRank);
    setRank(alliance, member, kLeaderRank);
    // All marks name the leader, and setRank has renewed only those of the two. The old leader's
    // was even written at a moment when nobody led.
    markMembers(alliance);
    Dictionary* news = describeAlliance(alliance, lord(member));
    Dictionary* leader = Dictionary::create();
    for (const char* key : {"learderName", "learderUid", "learderPic", "learderPicVer", "curMember"})
        leader->setObject(news->objectForKey(key), key);
    tell(alliance.uids(), "push.al.leader.trans", wireOf("alliance", leader));
    tellAllianceChanged(alliance);
}

// This shortens alliance.members, so no caller may be walking that list. The rows run last and
// find him out of both the record and his own state.
static void takeOut(Player& lord, Alliance& alliance) {
    std::erase_if(alliance.members, [&](const Alliance::Member& member) { return member.uid == lord.uid; });
    lord.section("user").removeObjectForKey("allianceId");
    // A new game starts with 1 here, and leaving sets it to 0.
    lord.section("user").set("isfirstJoin", 0);
    lord.state->removeObjectForKey("alliance");
    for (const AllianceRow& row : featureRows())
        if (row.left) row.left(lord, alliance);
}

// The record has to outlast the loops, since the refusals and the rows are given it. The members
// are walked by uids(), which is a copy, because takeOut removes them from the list meanwhile.
void dissolve(const Alliance& alliance) {
    Alliance& ending = change(alliance);
    for (const Id& applicant : ending.applicants) tellRefused(applicant, ending, "114116", "alliance_ended");
    for (const Id& uid : ending.uids()) takeOut(lord(uid), ending);
    for (const AllianceRow& row : featureRows())
        if (row.dissolved) row.dissolved(ending);
    // A copy, because the last erase ends the record to which `ending` refers, and its uid with
    // it.
    const Id uid = ending.uid;
    erase(kLogs, uid);
    erase(kBoards, uid);
    erase(kAlliances, uid);
}

// The alliance's tag, name and flag must be set by now, for they are copied into his mark. He
// becomes a member before his applications are withdrawn; withdrawApplications relies on that to
// pass over his new alliance when it tells of the change.
static void takeIn(Player& lord, Alliance& alliance, int rank, const Id& causer) {
    markMember(alliance, alliance.members.emplace_back(Alliance::Member{lord.uid, rank, 0, turnTime()}));
    withdrawApplications(lord, causer);
    for (const AllianceRow& row : featureRows())
        if (row.joined) row.joined(lord, alliance);
    happened(lord, {Deed::joinedAlliance});
}

// The power is handed in because it is a sum over the members and the same for all viewers:
// telling 50 members takes one sum instead of 50. Outsiders get the first part, members the rest
// as well.
static Dictionary* describeWith(const Alliance& alliance, const Player& viewer, long long power) {
    const Player* leader = lookAt(alliance.leader());
    // An empty section stands in when nobody leads, so that the fields are sent all the same.
    const Dictionary& chief = leader ? leader->section("user") : *Dictionary::create();
    const Id known = viewer.isVisitor ? "" : viewer.uid;  // nothing proves who a visitor is
    const Alliance::Member* member = alliance.member(known);
    Dictionary* wire =
        wireOf({{"uid", alliance.uid}, {"serverId", alliance.kingdom}, {"alliancename", alliance.name}, {"abbr", alliance.tag}});
    setAll(*wire, {{"icon", alliance.flag}, {"language", alliance.language}, {"intro", alliance.intro}, {"recruit", int(alliance.isOpen)}});
    setAll(*wire,
           {{"learderUid", alliance.leader()},
            {"learderName", chief.getString("name")},
            {"learderPic", chief.getString("pic")},
            {"learderPicVer", chief.getInt("picVer")},
            {"country", chief.getString("countryflag")}});
    // A member's client adds the further places itself.
    setAll(*wire,
           {{"curMember", alliance.members.size()}, {"maxMember", member ? kBasePlaces : placesOf(alliance)}, {"fightpower", power}});
    setAll(*wire,
           {{"monthlyCardRestriction", alliance.whileOpen.monthCard},
            {"castleRestriction", alliance.whileOpen.level},
            {"powerRestriction", alliance.whileOpen.power}});
    setAll(*wire,
           {{"monthlyCardRestrictionN", alliance.whileClosed.monthCard},
            {"castleRestrictionN", alliance.whileClosed.level},
            {"powerRestrictionN", alliance.whileClosed.power}});
    setAll(*wire, "applied", std::ranges::count(alliance.applicants, known));
    if (!member) return wire;

    setAll(*wire,
           {{"rank", member->rank}, {"jointime", inMilliseconds(member->since)}, {"announce", alliance.announcement}, {"reicon", 1}});
    // Members below the officers' rank get 0, even when applicants are waiting.
    setAll(*wire,
           {{"abbrRename", int(alliance.wasRetagged)}, {"applyCount", member->rank >= kOfficerRank ? alliance.applicants.size() : 0}});
    // The keys stand in the order of the ranks, from rankone for the lowest upwards, and must stay
    // so.
    int rank = kLowestRank;
    for (const char* key : {"rankone", "ranktwo", "rankthree", "rankfour", "rankfive"}) wire->set(key, valueIn(alliance.rankNames, rank++));
    // Behind the return for outsiders, so what a feature adds here reaches members alone. Being
    // last, a row can also replace a field set above.
    for (const AllianceRow& row : featureRows())
        if (row.describe) row.describe(alliance, viewer, *wire);
    return wire;
}

}  // namespace server::alliances

namespace server {

const Alliance::Member* Alliance::member(const Id& lord) const { return firstWith(members, lord, &Member::uid); }

// A copy in the order of the members, so the caller may change the membership while walking it.
// fromRank itself counts: 4 gives those of rank 4 and 5.
std::vector<Id> Alliance::uids(int fromRank) const {
    std::vector<Id> found;
    for (const Member& each : members)
        if (each.rank >= fromRank) found.push_back(each.uid);
    return found;
}

// Empty when nobody has the leader's rank, as happens for a moment inside setLeader.
Id Alliance::leader() const {
    const auto found = std::ranges::find(members, kLeaderRank, &Member::rank);
    return found == members.end() ? "" : found->uid;
}

void addAllianceRow(const AllianceRow& row) { alliances::addedRows().push_back(row); }

const Alliance* findAlliance(const Id& uid) { return uid.empty() ? nullptr : read(alliances::kAlliances, uid); }

Id allianceIdOf(const Player& lord) { return lord.section("user").getString("allianceId"); }

// Read from his own state without a look at the alliance's record, so it is as fresh as his last
// mark. leadsAlliance does likewise.
std::string allianceTagOf(const Player& lord) {
    const Dictionary* alliance = lord.state->getDictionary("alliance");
    return alliance ? alliance->getString("abbr") : "";
}

bool leadsAlliance(const Player& lord) {
    const Dictionary* alliance = lord.state->getDictionary("alliance");
    return alliance && alliance->getInt("rank") == kLeaderRank;
}

// Both sides must agree: his state names the alliance, and its record lists him. An id left over
// from an alliance that is gone or no longer has him gives null.
const Alliance* allianceOf(const Player& lord) {
    const Alliance* alliance = findAlliance(allianceIdOf(lord));
    return alliance && alliance->member(lord.uid) ? alliance : nullptr;
}

std::vector<const Alliance*> alliancesOf(int kingdom) {
    std::vector<const Alliance*> found;
    for (const Id& uid : idsOf(alliances::kAlliances))
        if (const Alliance* alliance = findAlliance(uid); !kingdom || alliance->kingdom == kingdom) found.push_back(alliance);
    return found;
}

int allianceRankOf(const Player& lord) {
    const Alliance* alliance = allianceOf(lord);
    // allianceOf has just found him among the members, so the inner pointer can't be null.
    return alliance ? alliance->member(lord.uid)->rank : 0;
}

bool hasRight(const Player& lord, RankType right) {
    const int rank = allianceRankOf(lord);
    // The ranks have consecutive records: rank 1 reads kFirstRankRecord, rank 5 the one four
    // further on. Rank 0 must stop before that, or it would read the record ahead of the first.
    return rank && configRecord(std::to_string(kFirstRankRecord + rank - 1))->getInt(rightColumns[right]) == 1;
}

long long powerOf(const Alliance& alliance) {
    long long power = 0;
    for (const Alliance::Member& member : alliance.members) power += totalPowerOf(*lookAt(member.uid));
    return power;
}

Dictionary* describeAlliance(const Alliance& alliance, Player& viewer) {
    return alliances::describeWith(alliance, viewer, powerOf(alliance));
}

// Those offline are dropped before the power is summed, so a change that nobody would hear costs
// no sum.
void tellAllianceChanged(const Alliance& alliance) {
    std::vector<Id> hearers = alliance.uids();
    std::erase_if(hearers, [](const Id& uid) { return !isOnline(uid); });
    const long long power = hearers.empty() ? 0 : powerOf(alliance);
    for (const Id& uid : hearers) tell(uid, "push.al.update", wireOf("alliance", alliances::describeWith(alliance, *lookAt(uid), power)));
}

void logAllianceEvent(const Id& uid, AllianceEventType type, const std::vector<std::string>& parameters, const Id& causer) {
    const Alliance* alliance = findAlliance(uid);
    if (!alliance) return;
    alliances::addLogEntry(uid, {inMilliseconds(turnTime()), type, parameters});
    std::vector<Id> hearers = alliance->uids();
    std::erase(hearers, causer);
    // Read back from the log, since addLogEntry may have moved the time; hearers then have the
    // same time as the log.
    tell(hearers, "push.al.event", alliances::describeLogEntry(read(alliances::kLogs, uid)->newestLast.back()));
}

Id foundAlliance(Player& leader, const std::string& name, const std::string& tag) {
    const Id uid = newId(alliances::kAlliances);
    Alliance& alliance = edit(alliances::kAlliances, uid);
    alliance.uid = uid;
    alliance.kingdom = leader.kingdom();
    alliance.name = name;
    alliance.tag = tag;
    // The remainder keeps the index inside the table: with 10 flags, uid 7 would get 28 % 10 = 8.
    alliance.flag = allianceFlags[toInt(uid) * 4 % std::size(allianceFlags)];
    alliance.language = alliances::kAllLanguages;
    alliances::takeIn(leader, alliance, kLeaderRank, leader.uid);
    return uid;
}

// He must be in no alliance, as nothing here takes him out of one. The entry is logged before he
// is in, so he doesn't hear of his own joining as an event; the update at the end does reach him.
void joinAlliance(Player& lord, const Id& uid, int rank, const Id& causer) {
    Alliance& alliance = edit(alliances::kAlliances, uid);
    logAllianceEvent(uid, kMemberJoined, {lord.uid, lord.name()}, causer);
    alliances::takeIn(lord, alliance, rank, causer);
    tellAllianceChanged(alliance);
}

// Looks through the alliances of all kingdoms, and opens for change just those where he has
// applied. Their officers hear of it, but for the causer.
void withdrawApplications(Player& lord, const Id& causer) {
    for (const Alliance* other : alliancesOf(0)) {
        if (!std::ranges::count(other->applicants, lord.uid)) continue;
        std::erase(alliances::change(*other).applicants, lord.uid);
        alliances::settleApplicationMails(*other, lord.uid);
        std::vector<Id> officers = other->uids(kOfficerRank);
        std::erase(officers, causer);
        tell(officers, "push.al.apply", wireOf({{"u", lord.uid}, {"add", 0}}));
        // If he is a member here, takeIn is calling, and joinAlliance tells of the change once he
        // is wholly in.
        if (!other->member(lord.uid)) tellAllianceChanged(*other);
    }
}

// He must be in an alliance. He is taken out before the entry is logged, so neither the event nor
// the update goes to him. A leader needs a successor first, by setLeader, or nobody leads
// afterwards.
void leaveAlliance(Player& lord, const Id& causer) {
    Alliance& alliance = alliances::change(*allianceOf(lord));
    alliances::takeOut(lord, alliance);
    logAllianceEvent(alliance.uid, kMemberLeft, {lord.uid, lord.name()}, causer);
    tellAllianceChanged(alliance);
}

Dictionary* noteGuideStep(Call& call) {
    constexpr int kFirstStep = 15070903, kSteps = 3;
    // Step 15070903 gives stage 1 and 15070905 stage 3. Other ids change nothing and get the same
    // empty reply.
    const int stage = call.params.getInt("id") - kFirstStep + 1;
    if (stage >= 1 && stage <= kSteps) call.player.state->set("sanBuQuStage", stage);
    return Dictionary::create();
}

}  // namespace server
