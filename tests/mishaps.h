#pragma once
// Plays a story once as it is, and then anew for each request that it sends: with that one refused, and with it lost.
//
//     replayWithMishaps({.level = 12}, "open HospitalView; tap m_healthBtn; wait 1", [](Game& game, const Mishap& mishap) {
//         CHECK(mishap.wasTold);
//         game.play("tap m_healthBtn; until HealthingView 2");   // it is usable again
//     });
//
// A replay ends with the command in which its mishap strikes; a lost request is then given its time to run out. Before `check`, no spinner
// may be left, and the client's gold, resources and items must be the server's. A box that tells of the refusal is closed.
#include "game.h"
#include "sameLord.h"
#include <span>

struct Mishap {
    std::string request;
    bool isLost = false;
    bool wasTold = false;  // the text of the refusal was on screen
};
using MishapCheck = std::function<void(Game& game, const Mishap& mishap)>;

void replayWithMishaps(const Game::Start& start, const std::function<void(Game&)>& story, const MishapCheck& check = {});
void replayWithMishaps(const Game::Start& start, const char* commands, const MishapCheck& check = {});

// Short stories need only a row each. What `ready` does meets no mishap.
struct MishapStory {
    Game::Start start;
    const char *ready, *taps;
};
void replayWithMishaps(std::span<const MishapStory> stories);

// The same for one request, in a game that goes on: what sends it is done with it refused, then lost. Both times the end is looked at as
// above. The story that follows does it once more.
void strike(Game& game, const char* request, const std::function<void()>& send, const std::function<void()>& check = {});
void strike(Game& game, const char* request, const std::string& commands, const std::function<void()>& check = {});
