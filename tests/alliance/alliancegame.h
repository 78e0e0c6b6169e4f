#pragma once
// What the tests of alliances do again and again.
#include "Ext/GUI/WindowKit.h"
#include "controller/alliance/AllianceManager.h"
#include "engine/ui/edit_box.h"
#include "server/alliance/alliance.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"

using Texts = std::vector<std::string>;
inline PlayerInfo& me() { return *data().playerInfo; }

inline const Game::Start kOutsider{.level = 5, .neighbours = true}, kLeader{.level = 12, .neighbours = true};
constexpr const char* kToMembers = "tap m_allianceKuang; until AllianceInfoView; wait 1; tap m_memberSpr; wait 1";
constexpr const char* kToManagement = "tap m_allianceKuang; until AllianceInfoView; wait 1; tap m_managerSpr; wait 1";

// The player leads "Iron Wolves", and there is nobody else in the State.
inline Game::Start loneLeader(int gold = 1000) {
    return {.level = 6, .prepare = [gold](server::Player& player) {
                foundWolves(player);
                player.section("user").set("gold", gold);
            }};
}

inline bool isEnabled(Game& game, const char* button) {
    auto* control = dynamic_cast<Control*>(game.find(button));
    REQUIRE(control);
    return control->isEnabled();
}

inline void retype(Game& game, const std::string& name, const std::string& text) {
    auto* box = dynamic_cast<EditBox*>(game.find(name));
    REQUIRE(box);
    box->setText("");
    game.play("tap " + name + "; type " + text + "\\n; wait .6");
}

// What the player's side has said in the alliance's chat, without the remark that it was automatic.
inline Texts saidIn(Game& game) {
    Texts lines;
    for (const auto& line : game.sent("al.msg")) lines.push_back(line->getString("msg").substr(0, line->getString("msg").find("  (")));
    return lines;
}
