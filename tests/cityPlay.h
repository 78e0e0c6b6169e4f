#pragma once
// What tests of buildings and queues do again and again.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/city/cityShorthands.h"
#include "controller/items/ToolController.h"
#include "game.h"
#include "records/data.h"
#include "server/queue/queues.h"
#include "server/stock.h"
#include "test.h"

// Of the grown city.
constexpr int kFarm = 415000027, kOtherFarm = 415000028, kWell = 413000023, kEmptySite = 29;
constexpr int kFirstBuilder = 1101, kSecondBuilder = 1102;
constexpr double kTimeOut = 38;  // by then a request without an answer is given up

inline ToolController& tools() { return *ToolController::getInstance(); }
inline int held(int item) { return tools().getToolInfoById(item).getCNT(); }
inline int gold() { return data().playerInfo->gold; }
inline FunBuildInfo& building(int id) {
    REQUIRE(buildings().getFunbuildById(id));
    return *buildings().getFunbuildById(id);
}
inline QueueInfo& queue(int qid = kFirstBuilder) {
    REQUIRE(queues().getQueueInfoById(qid));
    return *queues().getQueueInfoById(qid);
}
inline int secondsLeft(int qid = kFirstBuilder) { return int(queue(qid).finishTime - data().getWorldTime()); }
// The HUD lists more icons than fit.
inline void tapEventIcon(Game& game, const char* icon) {
    constexpr float kListEnd = 800;
    const auto isInSight = [&] {
        Node* node = game.find(icon);
        return node && middleOf(node).y > kListEnd;
    };
    for (int drags = 0; drags < 12 && !isInSight(); ++drags) game.play("drag 596,790 596,850 .3; wait .4");
    game.play(std::string("tap ") + icon);
}

// A value of the server's tables, for as long as this lives.
class ServerRule {
public:
    ServerRule(int record, const char* key, const std::string& value)
        : m_record(find(record)), m_key(key), m_old(m_record->getString(key)) {
        m_record->set(key, value);
    }
    ServerRule(int record, const char* key, int value) : ServerRule(record, key, std::to_string(value)) {}
    ~ServerRule() { m_record->set(m_key, m_old); }

private:
    static Dictionary* find(int record) {
        [[maybe_unused]] static const bool launched = (Game(), true);  // the tables are read with the first game
        return server::configRecord(std::to_string(record));
    }
    CCSafeObject<Dictionary> m_record;
    std::string m_key, m_old;
};

// A city of level 7 whose farms have level 5; their next level takes so long.
struct FarmTime : ServerRule {
    explicit FarmTime(int seconds) : ServerRule(415006, "time", seconds) {}
};
inline Game::Start farmCity(std::function<void(server::Player&)> more = nullptr) {
    return {.level = 7, .prepare = [more](server::Player& player) {
                for (Dictionary* each : server::rows(player.list("building")))
                    if (each->getInt("itemId") == buildingTypes::kFarm) each->set("level", 5);
                player.section("vip").set("vipEndTime", 0);   // its bonuses would blur the figures
                player.section("_units").removeAllObjects();  // or they would eat
                if (more) more(player);
            }};
}
inline void setItems(server::Player& player, int item, int count) {
    server::addItem(player, item, count - server::itemCount(player, item));
}
inline void giveEffect(server::Player& player, int effect, int value) {
    const int state = 590000 + effect;
    Dictionary* status = Dictionary::create();
    status->set("effNum", effect);
    status->set("effVal", value);
    status->set("stateId", state);
    player.list("status").addObject(status);
    player.section("effectState").setObject(server::number(4e12), std::to_string(state));
}
inline void rentSecondBuilder(Game& game, int seconds) {
    Dictionary* rented = server::queueOfUuid(game.player(), queue(kSecondBuilder).uuid);
    server::extendRent(*rented, seconds, game.now());
    queues().openQueue(*server::queueInfo(game.player(), *rented));
}
inline void upgrade(Game& game, int id = kFarm) {
    REQUIRE(buildings().startUpFunBuild(id));
    game.wait(0.2);
}

// The server does what the request asks, but its answer is lost.
inline void loseAnswer(Game& game, const std::string& request, const std::function<void()>& send) {
    game.answer(request, nullptr);
    send();
    game.wait(0.2);
    REQUIRE(!game.sent(request).empty());
    REQUIRE(!server::handle(game.player(), request, *game.sent(request).back(), game.now()).reply->has("errorCode"));
    game.skip(kTimeOut);
}

class Posts {
public:
    explicit Posts(const std::string& name) {
        CCSafeNotificationCenter::getInstance()->add(m_ear, [this](Ref*) { ++count; }, name);
    }
    ~Posts() { CCSafeNotificationCenter::getInstance()->removeAllObserver(m_ear); }
    int count = 0;

private:
    struct Ear : Ref {};
    CCSafeObject<Ref> m_ear = CCSafeObject<Ref>::adopt(new Ear);
};
