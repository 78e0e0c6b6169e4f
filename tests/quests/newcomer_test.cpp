// A newcomer who does what the chapters ask for, by the server's rules alone and without gold.
#include "tests/marches/kingdom.h"
#include "server/alliance/alliance.h"
#include "server/queue/queues.h"
#include "server/stock.h"

using namespace server;

namespace {
// `updateTime` is in milliseconds and `now` in seconds. Rounding up keeps a wait of this length
// from ending too soon: 100500 at second 40 leaves 60.5, which gives 61.
int secondsLeft(const Dictionary& queue, double now) { return int(std::ceil(queue.getDouble("updateTime") / 1000 - now)); }

struct Newcomer {
    Kingdom kingdom;
    // Must stay below `kingdom`, because members are initialized in the order of their declaration
    // and this one uses the realm.
    Player& lord = *kingdom.realm->create("", kingdom.now);

    // Charges four seconds per request, which count towards the hours measured at the end.
    // collect() and the free finish in finish() go to the kingdom directly and cost no time.
    CCSafeObject<Dictionary> ask(const std::string& name, const std::string& json) {
        kingdom.pass(4);  // to find the button
        return kingdom.ask(lord, name, json);
    }
    // An empty string means that the request was accepted; insist() relies on that.
    std::string refusal(const std::string& name, const std::string& json) { return ask(name, json)->getString("errorCode"); }

    void collect() {
        for (Dictionary* building : rows(lord.list("building")))
            if (const int type = building->getInt("itemId"); type == buildingTypes::kOilWell || type == buildingTypes::kFarm)
                kingdom.ask(lord, "build.collect", fmt::format(R"({{"uuid": "{}"}})", building->getString("uuid")));
    }
    // Repeats a request until there is enough for it and its queue is free.
    void insist(const std::string& name, const std::string& json) {
        // A round takes 64 seconds, 4 for the request and 60 of waiting, so 200 rounds are about
        // three and a half hours, well beyond what the test allows for the five chapters.
        for (int tries = 0; tries < 200; ++tries) {
            const std::string why = refusal(name, json);
            if (why.empty()) return;
            INFO(name, " ", json, ": ", why);
            // These two refusals pass with time. Another one would stay, so it fails the test at
            // once instead of being repeated.
            REQUIRE((why == "102197" || why == "E100009"));
            collect();
            kingdom.pass(60);
        }
        FAIL("never enough for ", name, " ", json);
    }
    // A building job is waited for until 300 seconds are left, and queue.ccd without an item then
    // ends it: 500 seconds left mean a wait of 200. With less than 300 left one second passes, so
    // that the loop moves on. Other queues are waited for to their end. The queue is looked up
    // anew each round because settle() may have closed the job.
    void finish(int queueType) {
        while (const Dictionary* queue = queueAtWork(lord, queueType)) {
            const int left = secondsLeft(*queue, kingdom.now), free = queueType == kBuilding ? 300 : 0;
            kingdom.pass(std::max(1, left - free));
            if (free) kingdom.ask(lord, "queue.ccd", fmt::format(R"({{"qUUID": "{}"}})", queue->getString("uuid")));
            settle(lord, kingdom.now);
        }
    }

    // Raises what the next level needs before the building itself, by calling itself for each
    // needed type. This works with a single builder, since finish() ends one job before the next
    // begins.
    void raise(int type, int level) {
        while (highestLevel(lord, type) < level) {
            const int next = highestLevel(lord, type) + 1;
            for (auto [needed, least] : pairs(configRecord(std::to_string(type + next))->getString("building"))) raise(needed, least);
            if (next == 1) build(type);
            else insist("build.upgrade", fmt::format(R"({{"uuid": "{}"}})", uuidOf(type)));
            finish(kBuilding);
        }
    }
    std::string uuidOf(int type) {
        // There may be several buildings of a type. Taking one of the highest level makes upgrades
        // go on where they add to highestLevel(), which raise() waits for.
        for (Dictionary* building : rows(lord.list("building")))
            if (building->getInt("itemId") == type && building->getInt("level") == highestLevel(lord, type))
                return building->getString("uuid");
        return "";
    }
    // Tries the sites from 0 to 81 and skips those that the server rules out. The builder must be
    // idle at the start: a job at work after the request is taken as proof that this one was
    // accepted, and insist() repeats it otherwise.
    void build(int type) {
        for (int site = 0; site < 82; ++site) {
            const std::string json = fmt::format(R"({{"itemId": {}, "pos": {}}})", type, site);
            if (kingdom.refusal(lord, "build.create", json) == "102196") continue;  // nothing may stand there
            if (!queueAtWork(lord, kBuilding)) insist("build.create", json);
            return finish(kBuilding);
        }
        FAIL("no site for ", type);
    }
    void train(int unit, int count) {
        insist("army.add", fmt::format(R"({{"id": "{}", "num": {}}})", unit, count));
        // Units below 107100 belong to the infantry's queue, so 107000 goes there and 107100 to
        // the gunners. The soldiers don't count until army.complete names the finished queue,
        // whose uuid is read while the job is still at work.
        const int queueType = unit < 107100 ? kInfantry : kGunners;
        const std::string uuid = queueAtWork(lord, queueType)->getString("uuid");
        kingdom.pass(secondsLeft(*queueAtWork(lord, queueType), kingdom.now) + 1);
        insist("army.complete", fmt::format(R"({{"uuid": "{}", "id": "{}"}})", uuid, unit));
    }
    // The nearest one of level 1; one that has lost soldiers is still there the next time.
    void march(WorldCityType type, const std::string& subject, const std::string& spawned) {
        // The first round takes what the map already has. If nothing fits, the order below spawns
        // a target and the second round finds it.
        for (int tries = 0; tries < 2; ++tries) {
            for (const Site* site : sitesAround(cityOf(lord), 12)) {
                if (site->type != type || site->level != 1 || (!subject.empty() && site->subject != subject)) continue;
                const Tile tile = site->place.tile();
                // Sends all the 107000 soldiers who are at home, so train() has to come before the
                // first march.
                const auto reply = ask("world.march", Kingdom::marchTo(tile.x, tile.y, int(soldiersAtHome(lord)["107000"])));
                INFO(reply->getString("errorCode"), " with ", soldiersAtHome(lord)["107000"]);
                REQUIRE(!reply->has("errorCode"));
                // Returns once the march is gone from the server, whatever its outcome. A lost
                // fight shows in the task's state, and the test then calls fulfil() again.
                const Id uuid = reply->getString("uuid");
                while (findMarch(uuid)) kingdom.pass(10);
                return;
            }
            kingdom.order(lord, "spawn " + spawned);
        }
        FAIL("there is no ", spawned);
    }

    void fulfil(const Dictionary& task) {
        const std::string goal = task.getString("goal");
        // What `count` means depends on the goal: the level to reach for "level", the number of
        // soldiers for "trained".
        const int of = task.getInt("of"), count = task.getInt("para2");
        if (goal == "level") raise(of, count);
        else if (goal == "buildings") build(of);
        else if (goal == "trained") train(of, count);
        else if (goal == "hordes") march(kMonsterTile, "", "horde 1");
        else if (goal == "gathered") march(kResourceTile, "3", "field 1");
        else if (goal == "renamed") insist("user.modify.nickName", R"({"nickName": "Newcomer"})");
        else if (goal == "alliance") foundAlliance(lord, "Newcomers", "NEW");
        else if (goal == "science") insist("science.research", fmt::format(R"({{"itemId": "{}"}})", of)), finish(kResearch);
        else if (goal == "speedups") {
            // Starts a job just to have one that the item can shorten. finish() takes care of the
            // rest, so the builder is idle again for the next task.
            insist("build.upgrade", fmt::format(R"({{"uuid": "{}"}})", uuidOf(buildingTypes::kOilWell)));
            insist("queue.ccd", fmt::format(R"({{"qUUID": "{}", "itemUUID": "item200200", "count": 1}})",
                                            queueAtWork(lord, kBuilding)->getString("uuid")));
            finish(kBuilding);
        }
    }

    // Reads the states from the data that a login would bring, so they are the server's own view.
    // The pairs are a snapshot and don't follow later changes.
    std::vector<std::pair<std::string, int>> tasks() {
        std::vector<std::pair<std::string, int>> found;
        const Dictionary& chapter = *initData(lord, kingdom.now)->getDictionary("chapterTask");
        for (Dictionary* task : rows(*chapter.getArray("chapterSubTaskArray")))
            found.emplace_back(task->getString("id"), task->getInt("state"));
        return found;
    }
};
}

TEST_CASE("the first five chapters take about an hour without gold") {
    Newcomer newcomer;
    const double start = newcomer.kingdom.now;
    for (int chapter = 1; chapter <= 5; ++chapter) {
        INFO("chapter ", chapter);
        REQUIRE(!newcomer.tasks().empty());
        // A pass works from the states at its start, and the next one asks again. A level task
        // that was met on the way is therefore still called, but raise() finds nothing to do.
        for (int tries = 0; tries < 8; ++tries)  // a horde may need more than one march
            for (auto& [id, state] : newcomer.tasks())
                if (state == 0) newcomer.fulfil(*configRecord(id));
        for (auto& [id, state] : newcomer.tasks()) {
            INFO("task ", id);
            CHECK(state == 1);
        }
        // Claims the chapter's reward, which has to succeed before the next round can see the
        // tasks of the chapter that follows.
        const auto reply = newcomer.ask("chapter.task", fmt::format(R"({{"chapterid": "{}"}})", chapter));
        CHECK(reply->getBool("result"));
    }
    // This is the kingdom's time, not the test's: the limits below stand for 1080 and 6480
    // seconds. The lower one catches rules that let a newcomer through too fast.
    const double hours = (newcomer.kingdom.now - start) / 3600;
    CHECK(hours > 0.3);
    CHECK(hours < 1.8);
}
