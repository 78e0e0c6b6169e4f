#pragma once
// What the game server does: a table of requests by name. It knows no connection and no clock of its own, so tests call `handle` with any
// time they like.
//
//     static Dictionary* renameCity(Call& call) {
//         if (call.params.getString("name").empty()) return refusal("E100078");
//         call.player.section("user").set("name", call.params.getString("name"));
//         return Dictionary::create();
//     }
//     constexpr HandlerRow rows[] = {{"city.rename", renameCity}};
//
// A new file of rows gets a line in the lists of handlers.cpp.
#include "engine/base/values.h"
#include <span>

namespace server {

// Whatever is kept of a player stands in `state`, a section a key, as the init message sends it: "user", "building", "queue"... Keys that
// begin with "_" stay here. It is written to the player's file after each request.
struct Player {
    std::string uid, uuid;  // the second is the player's secret
    CCSafeObject<Dictionary> state = Dictionary::create();
    bool isVisitor = false;  // of another kingdom: only looks, nothing is kept

    Dictionary& section(const std::string& name);  // an empty one when there is none yet
    Array& list(const std::string& name);
};

struct Message {
    std::string name;
    CCSafeObject<Dictionary> params;
};

struct Call {
    Player& player;
    const Dictionary& params;      // as sent: a number may come as a text
    double now;                    // UTC seconds
    std::vector<Message>& pushes;  // sent behind the reply
    void push(const std::string& name, Dictionary* params) { pushes.push_back({name, params}); }
};

struct HandlerRow {
    const char* name;
    Dictionary* (*handle)(Call& call);  // answers the reply's "params"
};
struct SettleRow {  // ends what is due: before each request, and each second while the player is there
    void (*settle)(Player& player, double now, std::vector<Message>& pushes);
};
struct StartRow {  // gives a new player what everybody begins with
    void (*start)(Player& player, double now);
};
struct InitRow {  // adds to the init data what isn't kept but worked out
    void (*fill)(Player& player, double now, Dictionary& init);
};

struct Answer {
    CCSafeObject<Dictionary> reply;
    std::vector<Message> pushes;
};
Answer handle(Player& player, const std::string& name, const Dictionary& params, double now);
std::vector<Message> settle(Player& player, double now);
void start(Player& player, double now);

Dictionary* refusal(const std::string& textKey);   // changes nothing, and the player reads that text
Dictionary* initData(Player& player, double now);  // all that a client needs after a login

// The data files, as tools/make-data writes them from data/config: the server's own tables, then those that clients have too.
Dictionary* configRecord(const std::string& id);   // an empty one when absent
Dictionary* configGroup(const std::string& name);  // records by id
Dictionary& switches();                            // what every client is told at login

// Numbers beyond 32 bits, as times in milliseconds are, travel in their own kind.
Ref* number(double value);

}  // namespace server
