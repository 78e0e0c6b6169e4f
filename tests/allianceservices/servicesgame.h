#pragma once
// What the tests of an alliance's services do again and again.
#include "server/allianceservices/allianceservices.h"
#include "server/city/city.h"
#include "scene/cropscene/DozizedoBaseScene.h"
#include "tests/alliance/alliancegame.h"

// A city whose headquarters let everything else rise, and an Embassy of level 10.
inline void raiseEmbassy(server::Player& player) {
    constexpr int kSite = 14;
    server::placeBuilding(player, server::kHeadquarters, 0, 20, 0);
    server::placeBuilding(player, buildingTypes::kEmbassy, kSite, 10, 0);
}
inline void lookAtBuilding(Game& game, int id) {
    DozizedoBaseScene::shown()->lookAt(id, kMoveCentre);
    game.wait(1.2);
}

// Another lord of the player's alliance, with a city of that level. He begins as one who is in his first alliance.
inline server::Player& addFellow(Game& game, const char* name, int level = 0) {
    server::Player& lord = game.addLord(name, level);
    game.play(std::string("server for ") + name + " alliance join IRW; wait .5");
    return lord;
}
inline std::string errorOf(Game& game, server::Player& lord, const std::string& request, const std::string& json = "{}") {
    return game.as(lord, request, json).getString("errorCode");
}
