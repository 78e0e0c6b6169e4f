/*
 * Plays a story, notes which requests the client sends, and plays it anew with each of them
 * refused or lost. `replay` gets the list from `requestsOf`, then builds a new game for each
 * pairing of request and mishap, so that no run sees the traces of another. `strike` does this for
 * one request inside a game that goes on. Both end in `settle`, which lets the mishap work itself
 * out and looks at the state that it left, before the caller's own check runs.
 */
#include "mishaps.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/textUtils.h"
#include "server/stateFile.h"
#include "server/stock.h"
#include "test.h"

namespace {
constexpr const char* kRefusal = "E100085";
constexpr double kPatience = 38;  // seconds: by then a request without an answer is given up

struct StoryEnds {};

// The client sends these whatever the player does, or notes there what he does: nothing depends on an answer.
bool isBackground(const std::string& request) {
    return request == "time.heartbeat.check" || request == "record.fileLog" || request.starts_with("stat.");
}

// The handler is set only after `ready` was played, so what that sends isn't listed. A request
// sent several times stands once, at the place of its first sending.
std::vector<std::string> requestsOf(const Game::Start& start, const char* ready, const std::function<void(Game&)>& story) {
    std::vector<std::string> requests;
    Game game(start);
    game.play(ready);
    game.onRequest = [&](const std::string& request) {
        if (!isBackground(request) && std::ranges::count(requests, request) == 0) requests.push_back(request);
    };
    story(game);
    // The handler refers to the local list, so it is taken off before the list is handed out.
    game.onRequest = nullptr;
    return requests;
}

// False: the story never sent the request.
bool playUntil(Game& game, const std::function<void(Game&)>& story, const Mishap& mishap) {
    bool struck = false;
    // A null answer stands for the loss.
    game.answer(mishap.request, mishap.isLost ? nullptr : server::refusal(kRefusal));
    game.onRequest = [&](const std::string& request) { struck |= request == mishap.request; };
    // The story is left between two commands, not from `onRequest`: the client finishes what it
    // was doing when the request went out.
    game.afterCommand = [&] {
        if (struck) throw StoryEnds();
    };
    try {
        story(game);
    } catch (const StoryEnds&) {
    }
    // Both handlers refer to `struck`, which ends with this function, while `settle` goes on using
    // the game.
    game.onRequest = nullptr;
    game.afterCommand = nullptr;
    return struck;
}

void settle(Game& game, Mishap& mishap) {
    if (mishap.isLost) game.skip(kPatience);
    else game.wait(0.5);
    // Looked up before the box is closed, since the text goes with it. A box is closed only if the
    // text was found.
    mishap.wasTold = game.find(lang(kRefusal));
    if (auto* box = dynamic_cast<YesNoDialog*>(PopupViewController::getInstance()->getCurrentPopupView()); box && mishap.wasTold) {
        box->closeSelf();
        game.wait(0.3);
    }
    CHECK_MESSAGE(!game.find("WaitInterface"), "a spinner is left");
    checkSameStock(game);
}
}

void strike(Game& game, const char* request, const std::string& commands, const std::function<void()>& check) {
    strike(game, request, [&] { game.play(commands); }, check);
}

// All that it asks for: what follows a request under its name (the new list of missions) asks for something else.
static std::string wordsOf(const CCSafeObject<Dictionary>& params) {
    // A copy, as the recorded parameters must keep their time.
    const CCSafeObject<Dictionary> plain = server::copyOf(*params);
    plain->removeObjectForKey("cmdBaseTime");
    return server::writeState(*plain);
}

void strike(Game& game, const char* request, const std::function<void()>& send, const std::function<void()>& check) {
    for (const bool isLost : {false, true}) {
        INFO(request, isLost ? " is lost" : " is refused");
        Mishap mishap{request, isLost};
        // The game's list goes on growing, so only what lies behind this mark belongs to the
        // present round.
        const size_t before = game.sent(request).size();
        game.answer(request, isLost ? nullptr : server::refusal(kRefusal));
        send();
        const auto sent = std::span(game.sent(request)).subspan(before);
        REQUIRE(!sent.empty());
        CHECK_MESSAGE(std::ranges::count(sent, wordsOf(sent[0]), wordsOf) == 1, "sent twice: ", wordsOf(sent[0]));
        settle(game, mishap);
        if (check) check();
    }
}

static void replay(const Game::Start& start, const char* ready, const std::function<void(Game&)>& story, const MishapCheck& check) {
    const std::vector<std::string> requests = requestsOf(start, ready, story);
    // A story without requests would pass without having tested anything.
    REQUIRE(!requests.empty());
    for (const std::string& request : requests)
        for (const bool isLost : {false, true}) {
            INFO(request, isLost ? " is lost" : " is refused");
            Mishap mishap{request, isLost};
            Game game(start);
            game.play(ready);
            REQUIRE(playUntil(game, story, mishap));
            settle(game, mishap);
            if (check) check(game, mishap);
        }
}

void replayWithMishaps(const Game::Start& start, const std::function<void(Game&)>& story, const MishapCheck& check) {
    replay(start, "", story, check);
}

void replayWithMishaps(const Game::Start& start, const char* commands, const MishapCheck& check) {
    replay(start, "", [commands](Game& game) { game.play(commands); }, check);
}

void replayWithMishaps(std::span<const MishapStory> stories) {
    for (const MishapStory& story : stories) {
        INFO(story.taps);
        replay(story.start, story.ready, [&](Game& game) { game.play(story.taps); }, {});
    }
}
