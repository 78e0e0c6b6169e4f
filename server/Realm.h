#pragma once
// The three kingdoms with all their lords, records and events, and the turns that change them. It knows no connection and no clock of its
// own: whoever runs it says what time it is. The functions of handlers.h and store.h act on the realm whose turn it is; outside of turns,
// as in a test, on the newest one, and what they change is saved at its next `advance`.
//
//     Realm realm({}, now);                                   // in memory, empty
//     Player &anna = *realm.create("", now), &ben = *realm.create("", now);
//     realm.listen(ben.uid);
//     handle(anna, "gift.food", *params, now);
//     CHECK(realm.heard(ben.uid).back().name == "push.city.refresh");
#include "server/handlers.h"
#include <memory>
#include <optional>

namespace server {

class Realm {
public:
    struct Options {
        std::string file;              // of the store; "": nothing is kept
        std::string oldPlayers;        // a folder with a file for each player, as earlier versions kept them; taken over once
        int sampleLevel = 0;           // above 0: new players get a grown city of this level
        bool neighbours = false;       // a home that has none yet gets its sample lords
        bool leadsNewPlayers = false;  // by the tutorial, but for those with a grown city
    };
    Realm(const Options& options, double now);
    ~Realm();
    bool isOpen() const;  // false: the store can't be had, as when another server holds it
    double time() const;  // of the last turn; the first one is at most a minute behind any that was saved

    // Runs the events that are due. After a long absence they take their time: `seconds` is how long they may, and
    // one runs in any case. False: some are left.
    bool advance(double now, double seconds = 1e9);
    bool turn(double now, const std::function<bool()>& rule);  // after those; false takes all back
    Answer request(Player& player, const std::string& name, const Dictionary& params, double now);
    struct Outcome {
        bool isDone;
        std::string text;  // the answer, or why not
    };
    Outcome order(Player& player, const std::vector<std::string>& words, double now);  // by the first word's row

    const char* whyNotSaved() const;  // the last turn that no rule has refused: the key of what its player reads

    // --- players
    Player* find(const Id& uid);                    // to be changed
    Player* playerOf(const Id& uid);                // to act here; only a turn may change him
    Player* findDevice(const std::string& device);  // who last played there; null: nobody, or the next start begins a new game
    Player* lastEverOn(const std::string& device);  // also when he has left it since
    // Null: he can't be saved.
    Player* create(const std::string& device, double now, std::optional<int> sampleLevel = {});
    Id nextUid();  // the one that `create` gives
    // Forgets everything. `kept` begins anew under his uid, secrets and device, with the sample of `level` if that is above 0.
    void startOver(Player& kept, int level, bool neighbours, double now);

    // --- connections
    std::vector<Message> logIn(
        Player& player, double now);  // the init data, and what follows them; a visitor gets only the latter. Empty: it can't be saved
    void logOut(Player& player, double now);
    std::function<void(const Id& address, const Message& push)> deliver;  // all pushes but those in an Answer, once they are saved
    void listen(const Id& uid);                                           // he counts as online from now on, and what he is told is noted
    std::vector<Message>& heard(const Id& uid);

    struct Inside;

private:
    std::unique_ptr<Inside> m_inside;
};

}  // namespace server
