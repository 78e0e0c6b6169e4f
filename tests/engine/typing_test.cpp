// Fields to type in, in the whole game: the screen rises for a phone's keyboard, and always comes back down.
#include "Ext/GUI/CCEditText.h"
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/levels.h"
#include "Ext/tell.h"
#include "desktop/screen_names.h"
#include "engine/scene/director.h"
#include "engine/ui/control_button.h"
#include "engine/ui/edit_box.h"
#include "engine/ui/scroll_view.h"
#include "tests/game.h"
#include "tests/test.h"

namespace {
struct Typing : Game {
    Typing() : Game({.level = 6, .prepare = foundWolves}) { play("keyboard 400"); }
    ~Typing() { play("keyboard 0"); }

    PopupBaseView* open(bool dialog) {
        auto* window = createNode<PopupBaseView>();
        window->setContentSize(Director::getInstance()->getWinSize());
        dialog ? openDialog(window) : openPanel(window);
        wait(0.5);
        return window;
    }
    // Of the panels and of the dialogs.
    static std::string heights() {
        return fmt::format("{} {}", levelNode(kPanelLevel)->getPositionY(), levelNode(kDialogLevel)->getPositionY());
    }
};

struct Kind {
    const char* name;
    Node* (*make)();
    Vec2 place;  // its lower edge stands 100 above the screen's
};
const Kind kinds[] = {
    {"one line", [] { return static_cast<Node*>(EditBox::create({300, 40})); }, {250, 120}},
    {"message",
     [] {
         auto* field = InputFieldMultiLine::create({300, 40}, "u_spite28.png", 20);
         field->setOnlySingleLine(true);
         return static_cast<Node*>(field);
     },
     {100, 100}},
    {"drawn by the game", [] { return static_cast<Node*>(CCEditText::create({300, 24}, "u_spite28.png", false, false)); }, {100, 120}},
};

template <class Field> Field* add(Field* field, Node* window, Vec2 place) {
    field->setPosition(window->convertToNodeSpace(place));
    window->addChild(field, 1000);
    return field;
}
}

TEST_CASE("every kind of field rises with its window just above the keyboard, and all is back in its place however typing ends") {
    struct Row {
        const char* way;
        void (*leave)(Typing&, Node* field);
    };
    const Row rows[] = {
        {"the back key", [](Typing& game, Node*) { game.play("key back"); }},
        {"the return key", [](Typing& game, Node*) { game.play("type \\n"); }},
        {"it is removed", [](Typing&, Node* field) { field->removeFromParent(); }},
        {"its window closes", [](Typing& game, Node*) { game.play("close; wait 0.5"); }},
        {"a login", [](Typing& game, Node*) { game.play("login"); }},
        {"a window came in between",
         [](Typing& game, Node*) {
             game.open(true);
             game.play("key back");
         }},
        {"another app",
         [](Typing& game, Node*) {
             game.play("background");
             TextInput::getInstance().close();  // as the phone does
             game.play("foreground; wait 1");
         }},
    };
    Typing game;
    for (const Kind& kind : kinds)
        for (size_t i = 0; i < std::size(rows); ++i) {
            INFO(kind.name << ", " << rows[i].way);
            const bool dialog = i % 2;
            PopupBaseView* window = game.open(dialog);
            const CCSafeObject<Node> field = add(kind.make(), window, kind.place);
            game.play("tap 250,120; type hello");
            CHECK(game.heights() == (dialog ? "0 310" : "310 0"));
            rows[i].leave(game, field);
            CHECK(game.heights() == "0 0");
            CHECK_FALSE(TextInput::getInstance().getTarget());
            game.play("close; wait 0.5");
        }
}

TEST_CASE("another field gets room, too, and a tap that lowers the screen presses nothing") {
    Typing game;
    PopupBaseView* panel = game.open(false);
    auto* name = add(EditBox::create({300, 40}), panel, {250, 370});
    auto* body = add(InputFieldMultiLine::create({300, 40}, "u_spite28.png", 20), panel, {100, 100});
    auto* button = add(ControlButton::create(), panel, {500, 500});
    button->setPreferredSize({200, 60});
    int pressed = 0;
    button->addHandler(ControlEvent::touchUpInside, [&](Ref*, ControlEvent) { ++pressed; });
    body->openIME();
    CHECK(game.heights() == "310 0");
    name->openKeyboard();
    CHECK(game.heights() == "60 0");
    game.play("tap 500,500");
    CHECK((game.heights() == "0 0" && pressed == 0));
    game.play("tap 500,500");
    CHECK(pressed == 1);
    body->openIME();
    game.play("tap 300,900");
    CHECK(game.heights() == "0 0");
}

TEST_CASE("an alliance's board is written on above the keyboard") {
    Typing game;
    game.play("open AllianceCommentView; wait 1; tap m_input; type Hello");
    CHECK(rectangleOf(game.find("m_input")).getMinY() == 410);
    CHECK(rectangleOf(game.find("m_sendBtn")).getMinY() >= 400);
    toast("105307");
    game.wait(0.5);
    CHECK(rectangleOf(game.find(lang("105307"))).getMinY() >= 400);
    game.play("tap m_sendBtn; wait 1; key back");
    CHECK(game.find("Hello"));
    CHECK(game.heights() == "0 0");
}

TEST_CASE("a list that another window covers while one types fills its own again") {
    Typing game;
    for (const char* name : {"AllianceCommentView", "MailDialogView"}) {
        game.play(fmt::format("open {}; wait 1", name));
        const auto* list = dynamic_cast<ScrollView*>(game.find("m_infoList")->getChildren().front().get());
        const float height = list->getViewSize().height;
        game.play("tap m_input");
        CHECK(list->getViewSize().height < height);
        game.open(false);
        game.play("key back; wait 1");
        CHECK(list->getViewSize().height == height);
        game.play("close; wait 1");
    }
}

TEST_CASE("a button beside a chat's field answers the first tap, and leaves the keyboard where it is") {
    Typing game;
    for (auto [field, tapped, shown] : {std::tuple{"open ChatView; wait 1; tap m_input", "m_btnState", "m_noticeBGNode"},
                                        {"open MailDialogView; wait 1; tap InputFieldMultiLine", "m_unSaveBtn", "m_addSaveBtn"}}) {
        game.play(fmt::format("{}; tap {}; wait 1", field, tapped));
        CHECK((game.find(shown) && TextInput::getInstance().getTarget()));
        game.play("close; wait 1");
    }
}
