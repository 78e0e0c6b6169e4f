#include "game.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/timeUtils.h"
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
#include "engine/host/settings.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "scene/cropscene/CityFolk.h"
#include "server/alliance/alliance.h"
#include "server/city/city.h"
#include "server/dailyrewards/dailyRewards.h"
#include "server/handlers.h"
#include "server/net/GameServer.h"
#include "server/stateFile.h"
#include "server/store.h"
#include "test.h"
#include <sstream>
#include <unistd.h>

constexpr const char* kUid = "1001";

server::Id foundWolves(server::Player& leader) { return server::foundAlliance(leader, "Iron Wolves", "IRW"); }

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
    for (int i = 0; i < 300 && SceneController::getInstance()->currentSceneId != kCityScene; ++i) game.wait(0.1);
    REQUIRE(SceneController::getInstance()->currentSceneId == kCityScene);
    game.wait(2);
}

// To link the game: it would open over the city of high lords.
static void skipReminder(const Game& game) {
    UserDefault::getInstance().setStringForKey("bindingTime", CCCommonUtils::timeStampToYMD(long(game.now())));
}

Game::Game(const Start& start) {
    server::stored::readsWhatItSaved = true;
    server::takeUnknownRequests();  // of tests without a game
    play(std::string("screen ") + start.screen);
    if (!host().isLaunched()) waitForCity((wait(0.1), *this));

    UserDefault::getInstance().setIntegerForKey("world_btn_touch_times", 1);              // what the land is for has been said
    UserDefault::getInstance().setIntegerForKey(kUid + std::string("toldMainLevel"), 0);  // as on a new phone
    Director::getInstance()->resume();                                                    // a session that was ended stands still
    LogoutCommand::reloadNow();
    wait(0.05);              // the player before has had his last word,
    host().setClock(12, 0);  // and is away: else the server would live through each minute up to the next noon with him
    std::time_t noon = std::time_t(now());
    int daysToWednesday = (10 - std::localtime(&noon)->tm_wday) % 7;  // rules may know weekdays, so all games begin on the same one
    gameClock::setLead(gameClock::lead() + daysToWednesday * 86400);
    gameClock::setLead(gameClock::lead() + std::ceil(now()) - now() + 0.06);  // seconds turn in the same frames in every run

    runningServer()->realm().startOver(player(), start.level, start.neighbours, now());
    server::switches().set("blocking_tile_switch", start.sellsLand ? "0" : "1");
    if (start.prepare) start.prepare(player());

    runningServer()->intercept = [this](const std::string& name, Dictionary& params) -> std::optional<server::Answer> {
        m_sent[name].push_back(&params);
        if (onRequest) onRequest(name);
        if (m_unheard.erase(name)) {
            runningServer()->realm().request(player(), name, params, now());
            return server::Answer();
        }
        auto other = m_answers.extract(name);
        if (!other) return std::nullopt;
        return server::Answer{other.mapped()};
    };
    randomSource().seed(1);
    skipReminder(*this);
    waitForCity(*this);
}

Game::~Game() {
    for (const std::string& request : server::takeUnknownRequests()) FAIL_CHECK("the server has no row for ", request);
    runningServer()->intercept = nullptr;
    runningServer()->interceptWeb = nullptr;
    runningServer()->onAccepted = nullptr;
    closeAllWindows();
}

void Game::logInAgain() {
    server::endRewardsOfToday(player());
    skipReminder(*this);
    play("login");
}

// Answers whether none failed.
static bool run(Game& game, const std::string& commands, std::ostream& out) {
    Driver driver(host(), out);
    for (std::string_view line : splitText(commands, ";")) {
        if (!host().options().pictures && line.find("shot ") != line.npos) continue;
        std::istringstream in{std::string(line)};
        if (driver.run(in)) return false;
        if (game.afterCommand) game.afterCommand();
    }
    return true;
}

std::string Game::play(const std::string& commands) {
    std::ostringstream out;
    if (!run(*this, commands, out)) FAIL(commands, "\n", out.str());
    return out.str();
}
bool Game::attempt(const std::string& commands) {
    std::ostringstream out;
    return run(*this, commands, out);
}

void Game::wait(double seconds) { play(fmt::format("wait {}", seconds)); }

void Game::skip(double seconds, double frame) {
    Director* director = Director::getInstance();
    const double usual = director->getAnimationInterval();
    director->setAnimationInterval(frame);
    for (; seconds >= frame; seconds -= frame) {
        if (DozizedoScene* city = DozizedoScene::shown()) city->part<CityFolk>().reSetTalkTime();  // or advice would cover the city
        host().step(false);
    }
    director->setAnimationInterval(usual);
    if (seconds > 0) wait(seconds);
    if (afterCommand) afterCommand();
}

void Game::reconnect(const std::function<void()>& meanwhile) {
    runningServer()->dropAll();
    if (meanwhile) meanwhile();
    skip(3, 0.1);
    REQUIRE(GlobalData::shared()->loggedIn);
}

void Game::jump(double seconds) {
    gameClock::step(seconds);
    wait(1);
}

Node* Game::find(const std::string& name) {
    if (Node* place = host().application().findPlace(name)) return place;
    const std::vector<Node*> found = findNodes(name);
    return !found.empty() && isOnScreen(found[0]) ? found[0] : nullptr;
}

void Game::tapOn(const Node* node) {
    REQUIRE(node);
    play(fmt::format("tap {:.0f},{:.0f}", middleOf(node).x, middleOf(node).y));
}

void Game::tapTwice(const std::string& name, int taps) {
    Node* node = find(name);
    REQUIRE(node);
    const Vec2 point = middleOf(node);
    for (; taps > 0; --taps) {
        for (TouchPhase phase : {TouchPhase::began, TouchPhase::ended}) EventDispatcher::getInstance().dispatchTouches(phase, {{1, point}});
        wait(0.2);
    }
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

server::Player& Game::addLord(const std::string& name, int level) {
    const std::string uid = play(fmt::format("server lord {} {}", name, level));
    server::Player& lord = *runningServer()->realm().find(uid.substr(0, uid.find('\n')));
    listen(lord);
    return lord;
}

Dictionary& Game::as(server::Player& lord, const std::string& request, const std::string& json) {
    const server::Answer answer = runningServer()->realm().request(lord, request, *server::readState(json), now());
    for (const server::Message& push : answer.pushes)
        if (!runningServer()->push(lord.uid, push.name, push.params)) runningServer()->realm().heard(lord.uid).push_back(push);
    m_replies.push_back(answer.reply);
    wait(0.05);  // for what it tells the player
    return *m_replies.back();
}

std::vector<CCSafeObject<Dictionary>> Game::pushedTo(const server::Player& lord, const std::string& push) {
    std::vector<CCSafeObject<Dictionary>> found;
    for (const server::Message& message : runningServer()->realm().heard(lord.uid))
        if (message.name == push) found.push_back(message.params);
    return found;
}

void Game::listen(const server::Player& lord) { runningServer()->realm().listen(lord.uid); }
