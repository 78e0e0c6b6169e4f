#pragma once
// The whole game against its server, played by the driver's commands on a clock that moves only with them. The program lives once a
// process; each `Game` logs in anew, as a player who has just begun. Nothing is painted, and "shot" is passed over, unless the
// environment has PICTURES=1.
//
//     Game game({.level = 6});                       // a grown city
//     game.refuse("build.upgrade");
//     game.play("tap 404000007; until FunBuildBtnsView; tap m_btn1");
//     CHECK(game.sent("build.upgrade").size() == 1);
//
// `play` takes the driver's server words too ("server wound 107000 40"). A request that the server has no row for fails the test.
// To play a story with each of its requests refused and lost, see mishaps.h.
#include "server/handlers.h"
#include <functional>
#include <map>
#include <set>

class Node;

server::Id foundWolves(server::Player& leader);  // the tests' usual alliance: "Iron Wolves", IRW

class Game {
public:
    struct Start {
        int level = 0;                                 // of a grown city; 0: a new player's
        std::function<void(server::Player&)> prepare;  // changes what the server knows, before the login
        const char* screen = "640x1136";
        bool neighbours = false;  // the sample lords; else the player is alone in the kingdom
        bool sellsLand = false;   // the server's older way, without districts
    };
    Game() : Game(Start()) {}
    explicit Game(const Start& start);  // ends in the city, at rest
    ~Game();

    std::string play(const std::string& commands);  // between ";"; the answers. One that fails ends the test.
    bool attempt(const std::string& commands);      // the same, up to the first that fails; false: one did
    void wait(double seconds);
    void skip(double seconds, double frame = 0.5);         // the same in long frames: for timers, not for what moves
    void jump(double seconds);                             // at once, as if the phone had slept: for hours and days
    Node* find(const std::string& name);                   // on screen, as the driver names it; null: none
    void tapOn(const Node* node);                          // a finger on its middle
    void tapTwice(const std::string& name, int taps = 2);  // at one place, whatever the first tap leaves there
    std::string text(const std::string& name);             // of the label that is on screen under this name
    // As after quitting: the client forgets, the server doesn't. The day's rewards, which would open by themselves, are taken.
    void logInAgain();
    // The line drops and comes back, which is a login behind the open windows. The server changes meanwhile, and nobody hears of it.
    void reconnect(const std::function<void()>& meanwhile = nullptr);

    // --- the other end
    server::Player& player();
    double now() const;                                                                                        // UTC seconds
    const std::vector<CCSafeObject<Dictionary>>& sent(const std::string& request) { return m_sent[request]; }  // the parameters of each
    void forgetSent() { m_sent.clear(); }
    void answer(const std::string& request, Dictionary* reply);                 // the next one gets this; null: no answer at all
    void loseAnswer(const std::string& request) { m_unheard.insert(request); }  // the next one is done, and nobody hears of it
    void refuse(const std::string& request, const std::string& textKey = "E100085") { answer(request, server::refusal(textKey)); }
    void push(const std::string& name, Dictionary* params);

    // --- other lords
    server::Player& addLord(const std::string& name, int level = 0);  // online from now on; above 0: with the sample of that level
    Dictionary& as(server::Player& lord, const std::string& request, const std::string& json = "{}");  // the reply, also a refusal
    // The parameters of each such push since he was added, or since `listen`: that makes a neighbour count as online.
    std::vector<CCSafeObject<Dictionary>> pushedTo(const server::Player& lord, const std::string& push);
    void listen(const server::Player& lord);

    std::function<void(const std::string& request)> onRequest;  // as the server gets it
    std::function<void()> afterCommand;                         // of `play`, and after `skip`

private:
    std::vector<CCSafeObject<Dictionary>> m_replies;  // of `as`
    std::map<std::string, std::vector<CCSafeObject<Dictionary>>> m_sent;
    std::map<std::string, CCSafeObject<Dictionary>> m_answers;
    std::set<std::string> m_unheard;
};
