// Taps, drags and goes back at random. The seed decides who plays, where he begins and all that he does, so a walk can be repeated.
//
//     build/tests/desktop-monkey                             the short walks of `check`
//     MONKEY=7 STEPS=10000 build/tests/desktop-monkey        a long one; with PICTURES=1 the last fault is in build/monkey-7.png
//     seq 20 | xargs -P8 -I{} sh -c 'MONKEY={} STEPS=10000 build-sanitize/tests/desktop-monkey >build/monkey-{}.log 2>&1 || echo {}'
//
// Each step is printed before it is made, as a command of the driver: what a crash follows is the last line.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/textUtils.h"
#include "controller/Features.h"
#include "controller/core/SceneController.h"
#include "desktop/screen_names.h"
#include "engine/scene/director.h"
#include "engine/scene/event.h"
#include "engine/ui/text_input.h"
#include "tests/game.h"
#include "tests/logged.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "tests/windowPlay.h"
#include <random>
#include <set>

namespace {
constexpr double kFrame = 0.05;  // longer than in play: it is the steps that count

void openFirstDistricts(server::Player& lord) { lord.state->set("_block", "8902"); }

struct Walk {
    const char* title;
    Game::Start start;
    const char* way;          // there from the city
    bool jumpsAbout = false;  // into any window of the list, where the data are samples
    bool hasBadLine = false;  // some requests are refused, others lost
};
const Walk walks[] = {
    {"a new player in the city", {}, ""},
    {"a grown player in the city", {.level = 20, .neighbours = true}, ""},
    {"a new player in the world", {.neighbours = true}, "tap m_homeBG; until WorldMapView 10; wait 2"},
    {"a grown player in the world", {.level = 20, .neighbours = true}, "tap m_homeBG; until WorldMapView 10; wait 2"},
    {"a new player among the stages", {.prepare = openFirstDistricts}, "tap 9990017; until TDStageSelectScene 5; wait 1.5"},
    {"a grown player among the stages", {.level = 12, .prepare = openFirstDistricts}, "tap 9990017; until TDStageSelectScene 5; wait 1.5"},
    {"a grown player in any window", {.level = 20, .neighbours = true}, "", true},
    {"a new player with a bad line", {.neighbours = true}, "", false, true},
    {"a grown player with a bad line", {.level = 20, .neighbours = true}, "", false, true},
    {"a grown player in any window, with a bad line", {.level = 20, .neighbours = true}, "", true, true},
};

class Monkey {
public:
    Monkey(Game& game, unsigned seed, const Walk& walk) : m_game(game), m_seed(seed), m_dice(seed), m_luck(seed), m_walk(walk) {
        game.onRequest = [this](const std::string& request) { fmt::print("#   {}{}\n", request, mishap(request)); };
    }
    ~Monkey() { m_game.onRequest = nullptr; }

    void walk(int steps) {
        constexpr int kBetweenVisitsHome = 100;
        for (int step = 1; step <= steps; ++step) {
            if (m_walk.jumpsAbout && step % 10 == 0) jump();
            play(nextStep() + (oneIn(50) ? "; wait 20" : "; wait 0.3"));
            if (stockDifferences(m_game).empty()) m_same = m_last;
            if (step % kBetweenVisitsHome == 0 || step == steps) goHome();
        }
    }

private:
    int below(size_t end) { return int(m_dice() % end); }
    bool oneIn(int times) { return below(size_t(times)) == 0; }
    std::string pointIn(const Rect& wanted) {
        const Rect area = wanted.intersection({{}, Director::getInstance()->getWinSize()});
        const auto inside = [this](float start, float length) { return start + length * (0.1f + 0.8f * float(below(1000)) / 1000); };
        return fmt::format("{:.0f},{:.0f}", inside(area.origin.x, area.size.width), inside(area.origin.y, area.size.height));
    }

    const char* mishap(const std::string& request) {
        if (!m_walk.hasBadLine || request.starts_with("login") || request == "time.heartbeat.check") return "";
        const auto luck = m_luck() % 8;
        if (luck > 1) return "";
        const bool isLost = luck == 1;
        if (isLost) m_game.answer(request, nullptr);
        else m_game.refuse(request);
        return isLost ? ", lost" : ", refused";
    }

    static PopupBaseView* window() { return PopupViewController::getInstance()->getCurrentPopupView(); }
    bool isAskedToQuit() { return m_game.find("QuitGameView") || m_game.find(lang("dialog_message_exit_confirm")); }

    // What a player would aim at: of the window in front, if there is one, and rather what he hasn't tried yet.
    Rect target() {
        const Rect screen{{}, Director::getInstance()->getWinSize()};
        std::vector<Node*> inFront, all;
        for (Node* node : EventDispatcher::getInstance().touchNodes()) {
            const Rect box = rectangleOf(node);
            if (box.size.width < 1 || !isOnScreen(node) || !screen.containsPoint({box.getMidX(), box.getMidY()})) continue;
            all.push_back(node);
            for (const Node* above = node; above; above = above->getParent())
                if (above == window()) inFront.push_back(node);
        }
        const auto& wanted = inFront.empty() ? all : inFront;
        if (wanted.empty() || oneIn(12)) return screen;
        Node* best = nullptr;
        int* fewest = nullptr;
        for (int tries = 0; tries < 4; ++tries) {
            Node* node = wanted[size_t(below(wanted.size()))];
            int& taps = m_taps[pathOf(node)];
            if (!fewest || taps < *fewest) {
                best = node;
                fewest = &taps;
            }
        }
        ++*fewest;
        return rectangleOf(best);
    }

    std::string nextStep() {
        if (isAskedToQuit()) return "key back";
        if (TextInput::getInstance().getTarget() && !oneIn(3)) {
            constexpr const char* texts[] = {"7", "250", "Nora", "市长", "-1", "a b", "\\n"};
            return fmt::format("type {}", texts[below(std::size(texts))]);
        }
        const Rect screen{{}, Director::getInstance()->getWinSize()};
        if (oneIn(12)) return "key back";
        if (oneIn(10)) return fmt::format("drag {} {} 0.{}", pointIn(screen), pointIn(screen), 1 + below(5));
        if (oneIn(60)) return fmt::format("pinch {} {} 0.3", pointIn(screen), oneIn(2) ? "0.5" : "2");
        if (oneIn(200)) return "background; wait 5; foreground";
        return "tap " + pointIn(target());
    }

    void play(const std::string& commands) {
        m_last = commands;
        fmt::print("{}\n", commands);
        std::fflush(stdout);
        m_game.play(commands);
        if (const std::string now = window() ? classOf(window()) : ""; !now.empty() && m_seen.insert(now).second)
            fmt::print("# sees {}, the {}th window\n", now, m_seen.size());
        for (const std::string& line : m_warnings.take()) tell("logs \"" + line + "\"");
        if (Director::getInstance()->isEnded()) FAIL("the game has ended");
    }

    // Once a walk, or a frame's complaint would hide all others.
    void tell(const std::string& fault) {
        if (!m_told.insert(fault).second) return;
        fmt::print("# {}\n", fault);
        takePicture();
        FAIL_CHECK(fault);
    }

    void jump() {
        const auto& rows = features::windows();
        const WindowRow* row = rows[size_t(below(rows.size()))];
        if (endsGame(*row) || *row->fixture || SceneController::getInstance()->currentSceneId != kCityScene ||
            !m_left.insert(row->name).second)
            return;
        play("close; wait 0.5");
        fmt::print("# opens {}\n", row->name);
        row->open();
    }

    // The back key leads to the city without windows, and there it asks whether to quit.
    void goHome() {
        constexpr int kLongest = 60;
        for (int keys = 0; !isAskedToQuit(); ++keys) {
            if (keys == kLongest) {
                takePicture();
                const std::string where = window() ? classOf(window()) : "no window";
                FAIL("the back key doesn't lead home from scene ", SceneController::getInstance()->currentSceneId, ", ", where);
            }
            // A battle is left by its pause, and a fallen city by its button.
            play(m_game.find("m_returnMapBtn") ? "tap m_returnMapBtn; wait 0.7"
                 : m_game.find("cityCrash")    ? "tap m_buttonRebuild; wait 6"
                                               : "key back; wait 0.7");
        }
        CHECK(SceneController::getInstance()->currentSceneId == kCityScene);
        for (int keys = 0; keys < 3 && isAskedToQuit(); ++keys) play("key back; wait 0.7");  // while it slides in, the key does nothing
        CHECK(!isAskedToQuit());
        if (m_game.find("WaitInterface")) play("wait 40");
        CHECK_MESSAGE(!m_game.find("WaitInterface"), "a spinner is left");
        if (!m_walk.jumpsAbout) compareStock();
    }

    // What a lost request took comes back when it is given up, and the question about it may be lost as well. The game goes on after a new
    // login, to find what else there is.
    void compareStock() {
        for (int tries = 0; m_walk.hasBadLine && tries < 5 && !stockDifferences(m_game).empty(); ++tries) play("wait 40");
        const auto differences = stockDifferences(m_game);
        for (const std::string& difference : differences) tell(fmt::format("{}, since the step after \"{}\"", difference, m_same));
        if (!differences.empty()) play("login");
    }

    void takePicture() { m_game.play(fmt::format("shot build/monkey-{}.png", m_seed)); }

    Game& m_game;
    const unsigned m_seed;
    std::mt19937 m_dice, m_luck;  // what is sent in one frame or the next must not change the steps
    const Walk& m_walk;
    Logged m_warnings{LogLevel::warn};
    std::string m_last, m_same;         // steps; the latter ended with the same stock on both sides
    std::map<std::string, int> m_taps;  // by the node's path
    std::set<std::string> m_told, m_seen, m_left;
};

void run(unsigned seed, int steps) {
    const Walk& walk = walks[seed % std::size(walks)];
    fmt::print("# {}. Again: MONKEY={} STEPS={} build/tests/desktop-monkey\n", walk.title, seed, steps);
    INFO("monkey ", seed, ", ", walk.title);
    Game game(walk.start);
    Director* director = Director::getInstance();
    const double usual = director->getAnimationInterval();
    director->setAnimationInterval(kFrame);
    game.play(walk.way);
    Monkey(game, seed, walk).walk(steps);
    director->setAnimationInterval(usual);
}
}

TEST_CASE("a monkey finds no fault, and the back key leads it home") {
    const char *seed = std::getenv("MONKEY"), *steps = std::getenv("STEPS");
    constexpr int kShort = 100;
    if (seed) return run(unsigned(std::atoi(seed)), steps ? std::atoi(steps) : kShort);
    for (unsigned each = 0; each < std::size(walks); ++each) run(each, kShort);
}
