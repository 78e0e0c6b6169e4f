// The driver's and the tests' ways to the server.
#include "Ext/GUI/WindowKit.h"
#include "desktop/server_words.h"
#include "desktop/window_faults.h"
#include "engine/base/result.h"
#include "engine/ui/control_button.h"
#include "engine/ui/edit_box.h"
#include "engine/ui/scroll_view.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include "tests/test.h"

namespace {
using namespace server;

Dictionary* giveFood(Call& call) {
    Player* other = findLord(call.params.getString("uid"));
    if (!other) return refusal("E100085");
    addAmount(*other, 3, 7);
    tell(*other, "test.gift", copyOf(call.params));
    return amounts(*other);
}

const char* setGold(Order& order) {
    addGold(order.player, order.number(0) - goldOf(order.player));
    return order.words.empty() ? "how much?" : nullptr;
}

void addTestRows() {
    [[maybe_unused]] static const bool added = [] {
        rules().add(HandlerRow{"test.give", giveFood});
        rules().add(WordRow{"testgold", "N: sets it", setGold});
        return true;
    }();
}
}

TEST_CASE("words change the player or another lord, who can act and be told") {
    Game game;
    addTestRows();
    CHECK(lookAtAll().size() == 1);
    Player &anna = game.addLord("Anna", 6), &ben = game.addLord("Ben");
    CHECK(goldOf(anna) > goldOf(ben));

    game.play("server testgold 11; server for Anna testgold 22");
    CHECK(goldOf(game.player()) == 11);
    CHECK(goldOf(anna) == 22);
    CHECK(game.play("help").find("server testgold N: sets it") != std::string::npos);

    const long long food = amountOf(ben, 3);
    game.play("server as Anna test.give {\"uid\": \"" + ben.uid + "\"}");
    CHECK(game.as(anna, "test.give", "{\"uid\": \"" + ben.uid + "\"}").getLong("food") == food + 14);
    CHECK(game.pushedTo(ben, "test.gift").size() == 2);
    CHECK(game.pushedTo(anna, "test.gift").empty());
    CHECK(game.play("server heard Ben").starts_with("test.gift {"));

    const std::vector<std::string> wrong[] = {
        {"testgold"}, {"dance"}, {"as", "Anna"}, {"as", "Nobody", "test.give"}, {"as", "Anna", "test.give"}};
    for (const auto& words : wrong) CHECK_THROWS_AS(runServerWord(words, ""), Failure);
    CHECK(goldOf(game.player()) == 11);
}

TEST_CASE("a request without a row is refused and noted") {
    Game game;
    CHECK(takeUnknownRequests().empty());
    CHECK(handle(game.player(), "no.such.request", *Dictionary::create(), game.now()).reply->has("errorCode"));
    CHECK(takeUnknownRequests() == std::vector<std::string>{"no.such.request"});
}

TEST_CASE("a story is replayed with each of its requests refused and lost") {
    std::vector<std::string> seen;
    const auto story = [](Game& game) {
        upgrade(game);
        queues().startCancelQueue(kFirstBuilder);
        game.wait(0.2);
        CHECK(!queue().hasJob());  // never reached after a mishap
    };
    const FarmTime time(3600);
    replayWithMishaps(farmCity(), story, [&](Game&, const Mishap& mishap) {
        seen.push_back(fmt::format("{} {} {}", mishap.request, mishap.isLost, queue().hasJob()));
    });
    CHECK(seen == std::vector<std::string>{
                      "build.upgrade false false", "build.upgrade true false", "queue.cancel false true", "queue.cancel true true"});
}

TEST_CASE("labels that can't be read are found") {
    const struct {
        const char *text, *fault;
        Vec2 place;
        Size box;
        bool inList;
    } cases[] = {
        {"fits", "", {300, 300}, {200, 40}, false},
        {"far too many words for so small a box", "leaves its box", {300, 300}, {80, 30}, false},
        {"over the edge", "leaves the screen", {630, 300}, {}, false},
        {"short", "", {560, 300}, {400, 40}, false},  // only its box does
        {"scrolled away", "", {100, -900}, {}, true},
        {"cut at the side", "leaves its list", {190, 100}, {}, true},
        {"Owned: {0}", "isn't filled in", {300, 300}, {}, false},
    };
    Game game;
    for (const auto& each : cases) {
        INFO(each.text);
        PopupBaseView* view = PopupBaseView::create();
        view->init();
        view->setContentSize({640, 1136});
        Label* label = Label::createWithSystemFont(each.text, "", 24);
        label->setDimensions(each.box.width, each.box.height);
        label->setAlignment(TextHAlignment::center);
        label->setPosition(each.place);
        ScrollView* list = ScrollView::create({200, 200});
        list->setDirection(ScrollView::vertical);
        view->addChild(list);
        (each.inList ? static_cast<Node*>(list) : view)->addChild(label);
        openPanel(view);
        const std::vector<std::string> faults = windowFaults();
        CHECK((faults.empty() ? "" : faults[0].substr(0, faults[0].find(':'))) == each.fault);
        closeAllWindows();
    }
}

TEST_CASE("buttons that can't be tapped are found") {
    Game game;
    for (const auto& [place, fault] :
         {std::pair{Vec2(100, 150), ""}, {Vec2(100, 60), "lies on "}, {Vec2(100, 330), "lies beside the window's plate"}}) {
        PopupBaseView* view = PopupBaseView::create();
        view->init();
        view->setContentSize({640, 1136});
        Node* plate = Node::create();
        plate->setContentSize({300, 300});
        view->addChild(plate);
        view->closeOutside(plate);
        for (Vec2 each : {Vec2(100, 50), place}) {
            ControlButton* button = ControlButton::create();
            button->setContentSize({100, 40});
            button->setPosition(each);
            plate->addChild(button);
        }
        openPanel(view);
        const std::vector<std::string> faults = windowFaults();
        CHECK(faults.size() == (*fault ? 1 : 0));
        for (const std::string& each : faults) CHECK(each.starts_with(fault));
        closeAllWindows();
    }
}

TEST_CASE("a field that lies outside the screen is found") {
    Game game;
    for (const auto& [place, isFound] : {std::pair{Vec2(300, 300), false}, {Vec2(-60, 300), true}}) {
        PopupBaseView* view = PopupBaseView::create();
        view->init();
        view->setContentSize({640, 1136});
        EditBox* field = EditBox::create({200, 40});
        field->setPosition(place);
        view->addChild(field);
        openPanel(view);
        const std::vector<std::string> faults = windowFaults();
        INFO((faults.empty() ? "" : faults[0]));
        CHECK(faults.size() == size_t(isFound));
        closeAllWindows();
    }
}
