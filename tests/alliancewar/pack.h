#pragma once
// The player's alliance on the world map: he leads it, Ben is a member, and Rex an enemy beside them.
#include "server/alliance/alliance.h"
#include "server/items/states.h"
#include "server/stock.h"
#include "server/wire.h"
#include "tests/world/map.h"
#include <sstream>

struct Pack : OnMap {
    server::Player &ben, &rex;
    struct More {
        const char* before = "";  // commands in the city
        int level = 12;
        int infantry = 0;  // the player's whole army; 0: the sample's
    };
    Pack() : Pack(More()) {}
    explicit Pack(const char* before) : Pack(More{before}) {}
    explicit Pack(const More& more)
        : OnMap({.level = more.level,
                 .prepare =
                     [infantry = more.infantry](server::Player& player) {
                         if (!server::allianceOf(player)) foundWolves(player);
                         if (infantry == 0) return;
                         player.section("_units").removeAllObjects();
                         server::addUnits(player, "107000", infantry);
                     }},
                more.before),
          ben(neighbour("Ben", 304, 304, more.level)), rex(neighbour("Rex", 308, 300, more.level)) {
        if (!server::allianceOf(ben)) server::joinAlliance(ben, server::allianceOf(player())->uid);
        server::addUnits(ben, "107000", 3000);
        server::endShield(rex);
        refresh();
    }

    void openEntry(const char* title) {  // of the alliance's home
        play(fmt::format("close; wait .5; tap m_allianceKuang; until AllianceInfoView 3; wait 1; tap entry:{}; wait 1.5", title));
    }
    void openWars() { openEntry("115190"); }

    // With a driver's word that answers a place.
    worldGrid::Tile put(const std::string& order) {
        std::istringstream answer(play("server " + order));
        worldGrid::Tile place;
        answer >> place.x >> place.y;
        REQUIRE(worldGrid::isInside(place));
        refresh();
        return place;
    }
    void tapAt(worldGrid::Tile place) {
        play("close; wait .5");
        look(place.x, place.y);
        tap(place.x, place.y);
    }
    void openInfo(worldGrid::Tile place) {
        tapAt(place);
        press("info");
        wait(1.5);
    }
    // A part of a row that has a name.
    void tapIn(const std::string& row, const std::string& part) {
        INFO(row, " ", part);
        Node* node = find(row) ? find(row)->findByName(part) : nullptr;
        REQUIRE(node);
        tapOn(node);
        wait(0.8);
    }
    void arriveAs(const server::Player& lord) { skip(std::max(0., server::marchesOf(lord.uid).at(0)->end / 1000 - now()) + 1); }
};
