#include "game.h"
#include "Ext/GUI/PopupViewController.h"
#include "commands/net/LogoutCommand.h"
#include "controller/core/SceneController.h"
#include "desktop/driver.h"
#include "desktop/screen_names.h"
#include "desktop/server_hook.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/host/files.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "scene/cropscene/CityFolk.h"
#include "server/net/GameServer.h"
#include "server/city/city.h"
#include "test.h"
#include <sstream>
#include <unistd.h>

constexpr const char* kUid = "1001";

// Never ended: the game's controllers live as long as the process.
static Host& host() {
    static Host* const only = [] {
        setLogLevel(LogLevel::warn);
        Options options;
        options.headless = true;
        options.neighbours = false;
        options.pictures = std::getenv("PICTURES");
        options.data = BUILD_DIR "/data";
        options.home = fmt::format("{}/test-homes/{}", BUILD_DIR, getpid());
        FileUtils::remove(options.home);
        std::atexit([] { FileUtils::remove(host().home()); });
        return new Host(options, *makeApplication());
    }();
    return *only;
}

static void waitForCity(Game& game) {
    for (int i = 0; i < 300 && SceneController::getInstance()->currentSceneId != 1; ++i) game.wait(0.1);
    REQUIRE(SceneController::getInstance()->currentSceneId == 1);
    game.wait(2);
}

Game::Game(const Start& start) {
    play(std::string("screen ") + start.screen + "; clock 12:00");
    if (!host().isLaunched()) waitForCity((wait(0.1), *this));

    gameClock::setLead(gameClock::lead() + std::ceil(now()) - now() + 0.01);  // seconds turn in the same frames in every run
    LogoutCommand::reloadNow();
    wait(0.05);  // the player before has had his last word

    runningServer()->realm().startOver(player(), start.level, start.neighbours, now());
    if (start.prepare) start.prepare(player());

    runningServer()->intercept = [this](const std::string& name, Dictionary& params) -> std::optional<server::Answer> {
        m_sent[name].push_back(&params);
        auto other = m_answers.extract(name);
        if (!other) return std::nullopt;
        return server::Answer{other.mapped()};
    };
    randomSource().seed(1);
    waitForCity(*this);
}

Game::~Game() {
    runningServer()->intercept = nullptr;
    runningServer()->interceptWeb = nullptr;
    runningServer()->onAccepted = nullptr;
    PopupViewController::getInstance()->removeAllPopupView();
}

void Game::logInAgain() {
    LogoutCommand::reloadNow();
    wait(0.1);
    waitForCity(*this);
}

std::string Game::play(const std::string& commands) {
    std::string lines;
    for (std::string_view line : splitText(commands, ";")) {
        if (host().options().pictures || line.find("shot ") == line.npos) lines.append(line) += '\n';
        else logWarn("{}: only with PICTURES=1", line);
    }
    std::istringstream in(lines);
    std::ostringstream out;
    const int failed = Driver(host(), out).run(in);
    INFO(commands, "\n", out.str());
    REQUIRE(!failed);
    return out.str();
}

void Game::wait(double seconds) { play(fmt::format("wait {}", seconds)); }

void Game::skip(double seconds) {
    Director* director = Director::getInstance();
    const double usual = director->getAnimationInterval();
    director->setAnimationInterval(0.5);
    for (; seconds >= 0.5; seconds -= 0.5) {
        if (DozizedoScene* city = DozizedoScene::shown()) city->part<CityFolk>().reSetTalkTime();  // or advice would cover the city
        host().step(false);
    }
    director->setAnimationInterval(usual);
    if (seconds > 0) wait(seconds);
}

Node* Game::find(const std::string& name) {
    if (Node* place = host().application().findPlace(name)) return place;
    const std::vector<Node*> found = findNodes(name);
    return !found.empty() && isOnScreen(found[0]) ? found[0] : nullptr;
}

std::string Game::text(const std::string& name) {
    Node* node = find(name);
    INFO(name);
    REQUIRE(node);
    return textOf(node);
}

server::Player& Game::player() { return *runningServer()->realm().find(kUid); }
double Game::now() const { return gameClock::wall(); }
void Game::answer(const std::string& request, Dictionary* reply) { m_answers[request] = reply; }

void Game::push(const std::string& name, Dictionary* params) {
    REQUIRE(runningServer()->push(kUid, name, params));
    wait(0.1);
}
