#pragma once
// A player on the world map. His city stands at 300,300, on land that is cleared for what a test puts there.
#include "engine/base/convert.h"
#include "scene/world/MapMarches.h"
#include "scene/world/MapTaps.h"
#include "scene/world/MapTiles.h"
#include "scene/world/mapKit.h"
#include "server/Realm.h"
#include "server/marches/march.h"
#include "server/marches/marchStore.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"
#include "tests/test.h"
#include "tests/wireData.h"
#include "view/world/NewBaseTileInfo.h"

struct OnMap : Game {
    static constexpr int kX = 300, kY = 300;

    explicit OnMap(const Start& start = {.level = 12}, const std::string& before = "") : Game(start) {
        for (const server::Site* site : server::sitesAround(place(kX, kY), 12)) server::removeSite(site->place);
        play(fmt::format("server place {} {}; server vip 0 0", kX, kY));
        if (!before.empty()) play(before);
        enter();
    }
    static WorldMapView& map() { return *WorldMapView::instance(); }
    static server::Place place(int x, int y) { return {server::kFirstKingdom, tileAt(x, y)}; }

    void enter() {
        play("close; tap m_homeBG; until WorldMapView 5; wait 2.5");
        REQUIRE(WorldMapView::instance());
    }
    void refresh() {
        map().updateDynamicMap();
        wait(0.5);
    }
    void look(int x, int y) {
        map().gotoTilePoint(Vec2(x, y));
        wait(0.5);
    }
    void tap(int x, int y) { play(fmt::format("tap tile:{},{}; wait 0.8", x, y)); }
    void press(const std::string& button) { play("tap " + button + "; wait 0.8"); }
    void marchOut() { play("until m_marchBtn 3; wait 0.8; tap m_marchBtn; wait 0.5"); }

    // The next answer has these objects besides the own city.
    void showObjects(const std::string& objects) {
        const std::string own = fmt::format(R"({{"i": {}, "t": 1, "o": "{}", "l": 12}})", tileAt(kX, kY), player().name());
        refreshWith("[" + own + "," + objects + "]");
    }
    void refreshWith(const std::string& points) {
        onRequest = [&](const std::string& name) {
            if (name != "world.get") return;
            Dictionary* reply = server::merged(Dictionary::create(), sent(name).back());
            reply->set("points", points);
            answer(name, reply);
        };
        refresh();
        onRequest = nullptr;
    }

    // Of the open popup, sorted.
    static std::string buttons() {
        const NewBaseTileInfo* popup = map().taps().popup();
        if (!popup) return "no popup";
        std::set<std::string> names;
        for (int position = 1; position <= 6; ++position)
            if (const Node* button = popup->getButton(position); button->hasVisibleParents()) names.insert(button->getName());
        return fmt::format("{}", fmt::join(names, " "));
    }
    static bool offers(const std::string& button) { return std::ranges::count(splitText(buttons(), " "), button) > 0; }
    static bool wears(int x, int y, BatchTagType mark) { return !map().tiles().nodesOf(mark, tileAt(x, y)).empty(); }
    static WorldCityType typeAt(int x, int y) { return world().tileOrLand(tileAt(x, y)).type; }

    // Whether any label on the screen has these words.
    static bool reads(const std::string& words, const Node* node = Director::getInstance()->getRunningScene()) {
        if (!node->isVisible()) return false;
        if (auto* label = dynamic_cast<const Label*>(node); label && label->getString().find(words) != std::string::npos) return true;
        return std::ranges::any_of(node->getChildren(), [&](auto& child) { return reads(words, child); });
    }

    const server::March& ownMarch() {
        const auto marches = server::marchesOf(player().uid);
        REQUIRE(!marches.empty());
        return *marches.back();
    }
    void arrive() { skip(std::max(0., ownMarch().end / 1000 - now()) + 1); }

    server::Player& neighbour(const std::string& name, int x, int y, int level = 12) {
        server::Player& lord = addLord(name, level);
        play(fmt::format("server place {} {} {}; wait 0.5", x, y, name));
        return lord;
    }
};
