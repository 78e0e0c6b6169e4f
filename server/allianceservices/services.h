#pragma once
// What the sources of this folder share. What members do for each other is one record of the alliance: sciences, store, today's sign-ins,
// and what each has given.
#include "allianceservices.h"
#include "server/alliance/alliance.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"

namespace server::services {

struct Science {
    int level = 0, stars = 0, paid = 0;  // whole stars of the next level, and what the one after them has got
    double start = 0, end = 0;           // of its research: UTC seconds, 0: none
    void fields(auto& field) {
        field("level", level);
        field("stars", stars);
        field("paid", paid);
        field("start", start);
        field("end", end);
    }
};

struct Given {  // by one member, in this alliance
    long long progress = 0, contribution = 0;
    void fields(auto& field) {
        field("progress", progress);
        field("contribution", contribution);
    }
};
enum Span { kToday, kThisWeek, kEver, kSpans };

struct Services {
    long long points = 0;
    std::map<int, Science> sciences;
    std::map<int, int> stock;  // by item
    std::set<Id> signedIn;     // today
    long long contributedToday = 0;
    std::map<Id, Given> given[kSpans];
    void fields(auto& field) {
        field("points", points);
        field("sciences", sciences);
        field("stock", stock);
        field("signedIn", signedIn);
        field("contributedToday", contributedToday);
        field("today", given[kToday]);
        field("week", given[kThisWeek]);
        field("ever", given[kEver]);
    }
};
constexpr Kind<Services> kServices{"allianceServices"};  // by the alliance's uid

const Services& servicesOf(const Alliance& alliance);
Services& changeServices(const Alliance& alliance);

// A lord keeps these when he leaves: "accPoint" he has to spend, "donateEnd", "isDonateStopped", "donations".
inline Dictionary& purseOf(Player& lord) { return lord.section("_services"); }
inline const Dictionary& purseOf(const Player& lord) { return lord.section("_services"); }

std::vector<const Player*> sampleMembers(const Alliance& alliance);  // without those who have deserted it
// They ask for help, with jobs of all kinds; `turn` chooses who and with which kind first.
void askAsSamples(const Alliance& alliance, int count, double now, int turn = 0);
const char* donateAsSample(const Alliance& alliance, int science, int progress, int turn = 0);
void careForSciences(const Alliance& alliance, int turn, double now);  // one gives a little, and their leader has research done
const char* setScienceLevel(const Alliance& alliance, int science, int level);
void payScience(const Alliance& alliance, int science);               // as far as its next level takes
bool sign(Player& lord, const Alliance& alliance);                    // he is here today; false: he was before
std::vector<const Player*> missingSamples(const Alliance& alliance);  // who haven't signed in today
void signIn(const Alliance& alliance, std::span<const Player* const> lords);
void tellContributions(const Alliance& alliance);

void addHelpRules(Rules& rules);
void addScienceRules(Rules& rules);
void addChestRules(Rules& rules);
void addAllianceShopRules(Rules& rules);
void addRankingRules(Rules& rules);
void addDailyLife(Rules& rules);

}  // namespace server::services
