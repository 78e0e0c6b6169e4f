// The alliances of the sample lords, the one that `--sample` hands to a player, and the driver's words.
#include "allianceStore.h"
#include "server/city/city.h"
#include "server/stock.h"
#include "server/world/land.h"

namespace server::alliances {

constexpr const char *kEnglish = "500009500", *kChinese = "500009501";
// Code below finds two of the alliances by these tags: one is handed to a player, the other gets a
// leader who is long away.
constexpr const char *kPlayersTag = "IRW", *kDesertedTag = "LNT";

// clang-format off
constexpr struct {
    int kingdom;
    const char *name, *tag, *flag, *language;
    // The leader is counted in. The rows of a State draw on the same free lords from top to
    // bottom; those of the first kingdom need 170 together.
    int size;
    bool isOpen;
    int level;  // that it asks for
    const char* intro;
} sampleAlliances[] = {
    {kFirstKingdom,  "Last Bastion",  "BAS",        "Warhammer", kEnglish,      50, true,  0,  "Fifty cities, one wall. Nobody has got over it yet."},
    {kFirstKingdom,  "Ashen Pact",    "ASH",        "Fire",      kEnglish,      35, true,  0,  "We take everybody who can hold a shovel. Ask for help, and give it."},
    {kFirstKingdom,  "Night Owls",    "OWL",        "Snow",      kEnglish,      28, false, 10, "Veterans only. We hunt after dark, and we don't wait for stragglers."},
    {kFirstKingdom,  "Iron Wolves",   kPlayersTag,  "Wolf",      kEnglish,      22, false, 0,  "The pack eats together. Apply, and tell us what you are good at."},
    {kFirstKingdom,  "Red Lanterns",  "HDL",        "Sun",       kChinese,      15, true,  0,  "红灯不灭，城就还在。欢迎说中文的指挥官。"},
    {kFirstKingdom,  "Green Harbour", "GRN",        "Tree",      kAllLanguages, 12, true,  0,  "Farmers, mostly. But we remember faces."},
    {kFirstKingdom,  "Lost Lantern",  kDesertedTag, "Death",     kEnglish,      7,  false, 0,  "Our leader went out for fuel a week ago."},
    {kFirstKingdom,  "Lone Star",     "ONE",        "Angel",     kEnglish,      1,  false, 0,  "It is quiet here, and I like it that way."},
    {kSecondKingdom, "Salt Company",  "SLT",        "Ocean",     kAllLanguages, 14, true,  0,  "Newcomers by land or by sea: there is a place at our fire."},
};
// clang-format on

static const Alliance* allianceByTag(const std::string& tag) {
    for (const Alliance* each : alliancesOf(0))
        if (lowered(each->tag) == lowered(tag)) return each;
    return nullptr;
}

// Sample lords of that kingdom who are in no alliance at this moment. The answer is out of date as
// soon as one of them joins or leaves.
static std::vector<const Player*> freeSampleLords(int kingdom) {
    std::vector<const Player*> lords = lookAtAll(kingdom);
    std::erase_if(lords, [](const Player* each) { return !each->isNeighbour() || allianceOf(*each); });
    return lords;
}

// In each State that has no alliance yet.
static void groupSampleLords(double now) {
    // Filled before the first founding. If it were asked again for each row, a State would count
    // as grouped after its first alliance and get no second.
    std::set<int> grouped;
    for (const Alliance* each : alliancesOf(0)) grouped.insert(each->kingdom);
    for (const auto& sample : sampleAlliances) {
        // Asked anew for each row, because the row before has used up some of the lords. A State
        // already grouped gets an empty list, which the size check then skips.
        std::vector<const Player*> members =
            grouped.contains(sample.kingdom) ? std::vector<const Player*>() : freeSampleLords(sample.kingdom);
        // A row that can't be filled is passed over, and a smaller one may still fit. With 100
        // free lords in the first kingdom, 50 and 35 are taken, 28 and 22 are skipped, and the 15
        // left make up the next.
        if (members.size() < size_t(sample.size)) continue;
        members.resize(sample.size);
        // The list is cut before it is sorted, so the highest headquarters among the chosen lords
        // leads, not the highest in the State. Lords of equal level keep their order.
        std::ranges::stable_sort(members, std::greater(), [](const Player* each) { return highestLevel(*each, kHeadquarters); });
        Alliance& alliance = edit(kAlliances, foundAlliance(lord(members[0]->uid), sample.name, sample.tag));
        alliance.flag = sample.flag;
        alliance.language = sample.language;
        alliance.intro = alliance.announcement = sample.intro;
        alliance.isOpen = sample.isOpen;
        alliance.whileClosed.level = sample.level;
        // Ranks fall with the headquarters' level, as the members are sorted. With a size of 50,
        // members 1 to 7 get rank 4, those up to 16 rank 3, those up to 30 rank 2, and the other
        // 19 rank 1.
        for (int i = 1; i < sample.size; ++i)
            joinAlliance(lord(members[i]->uid),
                         alliance.uid,
                         i * 7 <= sample.size       ? 4
                         : i * 3 <= sample.size     ? 3
                         : i * 5 <= sample.size * 3 ? 2
                                                    : 1);
        // The founder's mark still has the flag that foundAlliance chose by uid; the others joined
        // after the flag was replaced.
        markMembers(alliance);
        // Its leader is marked as away, with a logout 8 days, or 691200 seconds, before now.
        if (alliance.tag == kDesertedTag)
            setAll(*lord(members[0]->uid).state, {{"_isAway", true}, {"_logout", std::floor(now) - 8 * 86400}});
    }
}

static void writeSampleLog(const Alliance& alliance, double now) {
    constexpr int kEntries = 45;
    // The alliance with this tag has to exist and have at least 9 members, since the loop takes
    // its foes from the first nine.
    const Alliance& foes = *allianceByTag("OWL");
    // The joins and leavings so far are logged with the present time. addLogEntry would push the
    // older sample entries behind them, all a millisecond apart.
    erase(kLogs, alliance.uid);
    for (int i = 0; i < kEntries; ++i) {
        const Player &member = *lookAt(alliance.members[i % alliance.members.size()].uid), &foe = *lookAt(foes.members[i % 9].uid);
        const Tile city = cityOf(member).tile();
        const std::string name = member.name(), x = std::to_string(city.x), y = std::to_string(city.y);
        const Log::Entry entries[] = {
            {0, kMemberJoined, {member.uid, name}},
            {0, kGatherersAttacked, {member.uid, name, "3", x, y, foes.tag, foe.name()}},
            {0, kScienceRaised, {member.uid, name, "701500"}},
            {0, kMemberLeft, {foe.uid, foe.name()}},
            {0, kCityAttacked, {member.uid, name, x, y, foes.tag, foe.name()}},
            {0, kBossBeaten, {member.uid, name, x, y, "", "9412"}},
            {0, kTerritoryPlaced, {name, "18", "3"}},
            {0, kTerritoryGivenUp, {name, "18", "0"}},
        };
        Log::Entry entry = entries[i % std::size(entries)];
        const int age = kEntries - i;
        // The half is a whole number, so entries come in pairs two minutes apart, with about an
        // hour and a half between pairs. The first has age 45 and lies 22 * 5400 + 45 * 120 =
        // 124200 seconds back, the last 120. Going from old to new, they keep their times in
        // addLogEntry.
        entry.time = inMilliseconds(now - age / 2 * 5400 - age * 120);
        addLogEntry(alliance.uid, entry);
    }
}

// Replaces whatever the board held. Both other alliances must exist, and this one needs a second
// member, who writes the answer. The messages stand from old to new, as the list's name demands.
static void writeSampleBoard(const Alliance& alliance, const Id& stranger, double now) {
    const Alliance &friends = *allianceByTag("ASH"), &foes = *allianceByTag("OWL");
    Board& board = edit(kBoards, alliance.uid);
    board.newestLast = {
        {foes.leader(), foes.uid, "The fuel fields north of the river are ours. This is the only warning.", "en", now - 90000},
        {stranger, "", "Cheap gold, ask me!", "en", now - 50000},
        {friends.leader(), friends.uid, "We have no quarrel with you. Shall we keep it that way?", "en", now - 7200},
        {alliance.members[1].uid, alliance.uid, "Agreed. Our gatherers will stay out of your valley.", "en", now - 7000},
    };
    // One is blocked as a lord and the other as an alliance, and both still have a message in the
    // list.
    board.blockedLords = {stranger};
    board.blockedAlliances = {foes.uid};
}

static void handSampleAlliance(Player& player, int level, double now) {
    constexpr int kFromLevel = 6, kApplicants = 3;
    const Alliance* sample = allianceByTag(kPlayersTag);
    // The sample goes to one player at most: once he leads it, its leader is no sample lord and
    // the next player gets nothing.
    if (level < kFromLevel || player.isNeighbour() || !sample || !lookAt(sample->leader())->isNeighbour()) return;
    Alliance& alliance = change(*sample);
    // Fetched before setLeader, after which leader() would name the player.
    Player& founder = lord(alliance.leader());
    // The order counts: the player must be a member before he can lead, and the founder may go
    // only when another leads.
    joinAlliance(player, alliance.uid);
    setLeader(alliance, player.uid);
    leaveAlliance(founder);
    // Takes away all pushes waiting for him, also those from before this function.
    player.pushes.clear();
    player.state->set("_joinPaid", true);
    // The founder stood first and has left, so these are the ones who came next after him by
    // headquarters. The player stands at the end of the list.
    setRank(alliance, alliance.members[0].uid, kOfficerRank, 1);
    setRank(alliance, alliance.members[1].uid, kOfficerRank, 3);
    alliance.announcement = "Shields up before you sleep. On Sunday we march on the Capitol.";
    // The founder is free again and among these himself. With three or fewer, the last is both an
    // applicant and the stranger on the board.
    const std::vector<const Player*> strangers = freeSampleLords(alliance.kingdom);
    for (size_t i = 0; i < kApplicants && i < strangers.size(); ++i) alliance.applicants.push_back(strangers[i]->uid);
    writeSampleLog(alliance, now);
    writeSampleBoard(alliance, strangers.back()->uid, now);
}

// --- the driver's word

static const char* orderJoin(Order& order) {
    const Alliance* alliance = allianceByTag(order.word(1));
    if (!alliance || allianceOf(order.player)) return alliance ? "in an alliance already" : "no such tag";
    // No condition of the alliance is asked. He gets the update that goes to the members, and then
    // the message of joining with the whole alliance in it.
    joinAlliance(order.player, alliance->uid);
    tell(order.player, "push.al.join", wireOf("alliance", describeAlliance(*alliance, order.player)));
    return nullptr;
}

static const char* orderInvitation(Order& order) {
    const Alliance* alliance = allianceByTag(order.word(1));
    if (!alliance) return "no such tag";
    sendInvitation(lord(alliance->leader()), order.player);
    return nullptr;
}

// Their founders are plain members of the large alliances, so that some lords stay free to be invited.
static const char* orderMore(Order& order) {
    // Sources alternate by what is left: 3 takes from ASH, OWL and ASH. When one can't be founded
    // the order ends there, and those already founded stay.
    for (int left = order.number(1, 1); left > 0; --left) {
        const Alliance* source = allianceByTag(left % 2 ? "ASH" : "OWL");
        if (!source || !lookAt(source->members.back().uid)->isNeighbour() || source->members.size() < 2) return "no lords left";
        // The last in the list is taken, and with two members or more that isn't the founder at
        // its head. He must be fetched before he leaves, since back() is somebody else afterwards.
        Player& founder = lord(source->members.back().uid);
        leaveAlliance(founder);
        // At most 14 bytes of his name and 5 more, so 19 in all.
        const std::string name = founder.name().substr(0, 14) + " Band";
        if (!isNameFree(name)) return "the name is taken";
        foundAlliance(founder, name, freeTagFor(name));
    }
    return nullptr;
}

// The first other member of at least that rank, or null. The member given must be in an alliance.
// With the leader's rank it finds the leader, unless he is the one who asks.
static Player* fellowOf(Player& member, int fromRank) {
    for (const Id& uid : allianceOf(member)->uids(fromRank))
        if (uid != member.uid) return &lord(uid);
    return nullptr;
}

static const char* orderRank(Order& order) {
    Alliance& alliance = change(*allianceOf(order.player));
    const int rank = order.number(1);
    if (rank < kLowestRank || rank > kLeaderRank) return "ranks are 1 to 5";
    // There are three cases: he rises to the lead himself; he leads and steps down, so the first
    // fellow takes over; or the lead isn't touched and there is no heir.
    Player* heir = rank == kLeaderRank                     ? &order.player
                   : alliance.leader() == order.player.uid ? fellowOf(order.player, kLowestRank)
                                                           : nullptr;
    if (heir) setLeader(alliance, heir->uid);
    else if (alliance.leader() == order.player.uid) return "nobody else can lead";
    // A leader who goes to rank 3 was put to the lowest rank by setLeader and is raised from there
    // now. For rank 5 setLeader has done it already, and no second message of a rank goes out.
    setRank(alliance, order.player.uid, rank);
    tellAllianceChanged(alliance);
    return nullptr;
}

static const char* orderApplicant(Order& order) {
    const Alliance& alliance = *allianceOf(order.player);
    // Passes over those who have applied, so repeating the order brings a new applicant until no
    // free lord is left. The answer names him to the driver.
    for (const Player* stranger : freeSampleLords(alliance.kingdom))
        if (!std::ranges::count(alliance.applicants, stranger->uid)) {
            order.answer = stranger->uid;
            fileApplication(*stranger, alliance);
            return nullptr;
        }
    return "no lords left";
}

static const char* orderPostApplication(Order& order) {
    // Another member applies, not the player, so that the player has an application to decide on.
    // The answer is that member's uid.
    Player* member = fellowOf(order.player, kLowestRank);
    if (!member || order.number(1) < 1 || order.number(1) > kPostCount) return member ? "posts are 1 to 4" : "nobody else is in it";
    applyForPost(*member, order.number(1));
    order.answer = member->uid;
    return nullptr;
}

static const char* orderExpulsion(Order& order) {
    Player* leader = fellowOf(order.player, kLeaderRank);
    if (!leader) return "a leader can't be expelled";
    expel(order.player, *leader);
    return nullptr;
}

static const char* orderDissolution(Order& order) {
    // Told first, because after dissolve there are no members left to tell.
    tell(allianceOf(order.player)->uids(), "push.al.dismiss", done());
    dissolve(*allianceOf(order.player));
    return nullptr;
}

static std::vector<AllianceWord>& addedWords() {
    static std::vector<AllianceWord> words;
    return words;
}

static const char* orderAlliance(Order& order) {
    constexpr struct {
        const char* word;
        const char* (*run)(Order&);
        bool needsAlliance;
    } words[] = {
        {"applicant", orderApplicant, true},
        {"apply-post", orderPostApplication, true},
        {"dissolve", orderDissolution, true},
        {"expel", orderExpulsion, true},
        {"found", orderMore, false},
        {"invite", orderInvitation, false},
        {"join", orderJoin, false},
        {"rank", orderRank, true},
    };
    // needsAlliance is what lets the functions above use allianceOf without asking for null. Words
    // of this table come first, so an added word of the same name would never run.
    for (const auto& row : words)
        if (order.word(0) == row.word) return row.needsAlliance && !allianceOf(order.player) ? "in no alliance" : row.run(order);
    for (const AllianceWord& row : addedWords())
        if (order.word(0) == row.word) return allianceOf(order.player) ? row.run(order) : "in no alliance";
    return "no such word";
}

void addSampleRules(Rules& rules) {
    // Grouping can run at both moments, since a State that has any alliance is left as it is.
    rules.add(NeighboursRow{[](const std::vector<Player*>&, double now) { groupSampleLords(now); }});
    // Homes from before each State had one.
    rules.add(OpeningRow{groupSampleLords});
    rules.add(SampleRow{handSampleAlliance});
    rules.add(WordRow{
        "alliance",
        "join TAG | rank N | invite TAG | applicant | apply-post N | expel | dissolve | found N | ask N | donate SCIENCE PROGRESS | science ID LEVEL | signin N",
        orderAlliance});
}

}  // namespace server::alliances

namespace server {

// The rows are copied, so the caller's array may go, but the strings to which they point must last
// as long as the server runs.
void addAllianceWords(std::span<const AllianceWord> words) {
    auto& all = alliances::addedWords();
    all.insert(all.end(), words.begin(), words.end());
}

}  // namespace server
