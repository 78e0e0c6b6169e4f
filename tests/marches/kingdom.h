#pragma once
// Lords on the server's land, without any client, and a clock of their own.
#include "engine/base/convert.h"
#include "server/Realm.h"
#include "server/city/city.h"
#include "server/items/states.h"
#include "server/marches/march.h"
#include "server/stateFile.h"
#include "tests/packagedData.h"
#include "tests/test.h"
#include "tests/wireData.h"
#include <fmt/format.h>

inline int tileAt(int x, int y) { return worldGrid::indexOf({x, y}); }

struct Kingdom {
    using Player = server::Player;
    static constexpr double kStart = 1600128000;  // a Tuesday's midnight
    PackagedData data;
    double now = kStart;
    std::unique_ptr<server::Realm> realm;

    explicit Kingdom(const server::Realm::Options& options = {}) : realm(new server::Realm(options, now)) {}

    // A grown city without shield, soldiers or stock.
    Player& lord(int x, int y, int level = 10, const std::string& alliance = "", bool leads = false) {
        Player& made = *realm->create("", now);
        server::growBuildings(made, level, now);
        for (const char* section : {"effectState", "_units", "resource"}) made.section(section).removeAllObjects();
        if (!alliance.empty()) join(made, alliance, leads);
        order(made, fmt::format("place {} {}", x, y));
        realm->listen(made.uid);
        return made;
    }
    void join(Player& member, const std::string& alliance, bool leads) {
        member.section("user").set("allianceId", alliance);
        member.section("alliance").set("abbr", alliance);
        member.section("alliance").set("rank", leads ? 5 : 1);
    }
    std::string order(Player& lord, const std::string& line) {
        std::vector<std::string> words;
        for (std::string_view word : splitText(line, " ")) words.emplace_back(word);
        const auto outcome = realm->order(lord, words, now);
        INFO(line, ": ", outcome.text);
        REQUIRE(outcome.isDone);
        return outcome.text;
    }
    // Whatever is refused must leave the lord and his marches as they were.
    CCSafeObject<Dictionary> ask(Player& lord, const std::string& name, const std::string& json = "{}") {
        server::settle(lord, now);
        const auto state = [&] { return server::writeState(*lord.state) + std::to_string(server::marchesOf(lord.uid).size()); };
        const std::string before = state();
        const server::Answer answer = realm->request(lord, name, *wireData(json), now);
        if (answer.reply->has("errorCode")) CHECK(state() == before);
        for (const server::Message& push : answer.pushes) realm->heard(lord.uid).push_back(push);
        return answer.reply;
    }
    std::string refusal(Player& lord, const std::string& name, const std::string& json) {
        return ask(lord, name, json)->getString("errorCode");
    }
    static std::string marchTo(int x, int y, int infantry, const std::string& more = "") {
        return fmt::format(R"({{"point": {}, "soldiers": {{"107000": {}}} {}}})", tileAt(x, y), infantry, more.empty() ? "" : ", " + more);
    }
    server::Id send(Player& lord, int x, int y, int infantry, const std::string& more = "") {
        if (const int missing = infantry - server::soldiersAtHome(lord)["107000"]; missing > 0) server::addUnits(lord, "107000", missing);
        const auto reply = ask(lord, "world.march", marchTo(x, y, infantry, more));
        REQUIRE(reply->getString("errorCode") == "");
        return reply->getString("uuid");
    }
    void pass(double seconds) { realm->advance(now += seconds); }
    void arrive(const server::Id& uuid) { realm->advance(now = server::findMarch(uuid)->end / 1000 + 0.002); }  // or come home
    std::vector<CCSafeObject<Dictionary>> heard(Player& lord, const std::string& name) {
        std::vector<CCSafeObject<Dictionary>> found;
        for (const server::Message& push : realm->heard(lord.uid))
            if (push.name == name) found.push_back(push.params);
        return found;
    }
    // Wherever they are: at home, out, wounded or lost.
    static long long allSoldiers(Player& lord) {
        long long sum = server::sizeOf(server::soldiersAtHome(lord)) + server::sizeOf(server::soldiersAway(lord)) +
                        server::sizeOf(server::woundedOf(lord));
        return sum + server::sizeOf(server::troopsOf(&lord.section("_lost")));
    }
};
