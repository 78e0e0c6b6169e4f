#pragma once
// What the tests of alliances do again and again.
#include "Ext/GUI/WindowKit.h"
#include "controller/alliance/AllianceManager.h"
#include "engine/ui/edit_box.h"
#include "server/alliance/alliance.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include "view/hud/hudHooks.h"

using Texts = std::vector<std::string>;
inline PlayerInfo& me() { return *data().playerInfo; }

inline const Game::Start kOutsider{.level = 5, .neighbours = true}, kLeader{.level = 12, .neighbours = true};
constexpr const char* kToMembers = "tap m_allianceKuang; until AllianceInfoView; wait 1; tap m_memberSpr; wait 1";
constexpr const char* kToManagement = "tap m_allianceKuang; until AllianceInfoView; wait 1; tap m_managerSpr; wait 1";

// The player leads "Iron Wolves", and there is nobody else in the State.
inline Game::Start loneLeader(int gold = 1000) {
    return {.level = 6, .prepare = [gold](server::Player& player) {
                server::foundAlliance(player, "Iron Wolves", "IRW");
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

// The automatic lines that go to the alliance's chat while this lives.
struct ChatLines {
    Texts lines;
    std::function<void(const std::string&)> former =
        std::exchange(hudHooks().sendAllianceChat, [this](const std::string& line) { lines.push_back(line.substr(0, line.find("  ("))); });
    ~ChatLines() { hudHooks().sendAllianceChat = former; }
};
