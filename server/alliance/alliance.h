#pragma once
// Alliances, as other rules see them. Who keeps something for members hears by an AllianceRow who joins or leaves.
//
//     const Alliance* alliance = allianceOf(call.player);
//     if (!alliance) return refusal(kNoAlliance);
//     if (!hasRight(call.player, ALLIANCE_SHOP)) return refusal(kNoAllianceRight);
//     tell(alliance->uids(), "al.shop.update", ...);
//
// For maps and lists a member's own state has "allianceId" in "user", and a section "alliance" with "uid", "abbr", "alliancename", "icon",
// "learderUid" and his "rank". What a feature keeps for an alliance is a record of its own kind, under the alliance's uid.
#include "records/alliance/allianceRights.h"
#include "server/handlers.h"
#include <map>

namespace server {

constexpr const char *kNoAlliance = "alliance_gone", *kNoAllianceRight = "alliance_no_right";

struct Alliance {
    struct Member {
        Id uid;
        int rank = kLowestRank, post = 0;
        double since = 0;  // UTC seconds
        void fields(auto& field) {
            field("uid", uid);
            field("rank", rank);
            field("post", post);
            field("since", since);
        }
    };
    struct Conditions {
        int monthCard = 0, level = 0, power = 0;
        bool operator==(const Conditions&) const = default;
        void fields(auto& field) {
            field("monthCard", monthCard);
            field("level", level);
            field("power", power);
        }
    };

    Id uid;
    int kingdom = 0;
    std::string name, tag, flag, language, intro, announcement;
    bool isOpen = true, wasRetagged = false;
    Conditions whileOpen, whileClosed;
    std::map<int, std::string> rankNames;
    std::vector<Member> members;
    std::vector<Id> applicants;

    const Member* member(const Id& lord) const;  // null: he is none
    Member* member(const Id& lord) { return const_cast<Member*>(std::as_const(*this).member(lord)); }
    std::vector<Id> uids(int fromRank = kLowestRank) const;
    Id leader() const;

    void fields(auto& field) {
        field("uid", uid);
        field("kingdom", kingdom);
        field("name", name);
        field("tag", tag);
        field("flag", flag);
        field("language", language);
        field("intro", intro);
        field("announcement", announcement);
        field("isOpen", isOpen);
        field("wasRetagged", wasRetagged);
        field("whileOpen", whileOpen);
        field("whileClosed", whileClosed);
        field("rankNames", rankNames);
        field("members", members);
        field("applicants", applicants);
    }
};

const Alliance* findAlliance(const Id& uid);  // null: there is none
const Alliance* allianceOf(const Player& lord);
Id allianceIdOf(const Player& lord);            // "": he is in none
std::string allianceTagOf(const Player& lord);  // likewise
bool leadsAlliance(const Player& lord);
std::vector<const Alliance*> alliancesOf(int kingdom);  // 0: of all kingdoms
int allianceRankOf(const Player& lord);                 // 0: he is in none
bool hasRight(const Player& lord, RankType right);
long long powerOf(const Alliance& alliance);

Dictionary* describeAlliance(const Alliance& alliance, Player& viewer);  // whole, as clients read it
void tellAllianceChanged(const Alliance& alliance);                      // each member gets it anew
// An entry of its log. Members hear of it at once, but for the one who caused it.
void logAllianceEvent(const Id& alliance, AllianceEventType type, const std::vector<std::string>& parameters, const Id& causer = {});

// What other features do when the members change, and their fields of what a member is told of his alliance.
struct AllianceRow {
    void (*joined)(Player& lord, const Alliance& alliance) = nullptr;  // founders too
    void (*left)(Player& lord, const Alliance& alliance) = nullptr;    // he is out by then
    void (*dissolved)(const Alliance& alliance) = nullptr;             // after all have left
    void (*describe)(const Alliance& alliance, const Player& member, Dictionary& wire) = nullptr;
    void (*describeMember)(const Player& member, Dictionary& row) = nullptr;        // of the member list
    void (*describePlaces)(const Alliance& alliance, Dictionary& reply) = nullptr;  // for the small map
};
void addAllianceRow(const AllianceRow& row);

struct AllianceWord {  // of the driver's "server alliance", for members
    const char* word;
    const char* (*run)(Order& order);
};
void addAllianceWords(std::span<const AllianceWord> words);

// No rule is asked and no price taken: for rules that have checked, samples and tests.
Id foundAlliance(Player& leader, const std::string& name, const std::string& tag);
void joinAlliance(Player& lord, const Id& alliance, int rank = kLowestRank, const Id& causer = {});
void leaveAlliance(Player& lord, const Id& causer = {});
void withdrawApplications(Player& lord, const Id& causer = {});

void makeGovernor(int kingdom, const Id& uid);  // who has won the throne there
void leaveStateOffice(Player& lord);            // he moves to another State for good

Dictionary* noteGuideStep(Call& call);  // "stat.tt": three of its steps lead into an alliance

}  // namespace server
