#pragma once
// What the store's suites do again and again.
#include "desktop/screen_names.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include "view/store/store.h"

inline Node* partOf(Game& game, const std::string& row, const std::string& member) {
    INFO(row, " ", member);
    REQUIRE(game.find(row));
    Node* part = game.find(row)->findByName(member);
    REQUIRE(part);
    return part;
}
inline std::string textIn(Game& game, const std::string& row, const std::string& member) { return textOf(partOf(game, row, member)); }
inline std::string placeOf(Node* node) {
    const Rect box = rectangleOf(node);
    return fmt::format("{},{}", int(box.origin.x + box.size.width / 2), int(box.origin.y + box.size.height / 2));
}
inline void tapIn(Game& game, const std::string& row, const std::string& member) {
    game.play("tap " + placeOf(partOf(game, row, member)) + "; wait .4");
}
inline void agree(Game& game) { tapIn(game, "YesNoDialog", "m_btnOk"); }
inline bool says(Game& game, const std::string& text) { return game.find(text) && textOf(game.find(text)) == text; }
inline std::string shownAmount(Game& game) { return textOf(game.find("EditBox")); }
inline std::string topWindow() {
    PopupBaseView* window = PopupViewController::getInstance()->getCurrentPopupView();
    return window ? window->getName() : "";
}
inline void setFood(server::Player& player, double amount) { server::addAmount(player, 3, amount - double(server::amountOf(player, 3))); }
inline void emptyBag(server::Player& player) { player.list("items").removeAllObjects(); }
