// The message field in the whole game: what rises for the keyboard, and that it always comes back down.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/levels.h"
#include "controller/core/SceneController.h"
#include "engine/scene/director.h"
#include "engine/ui/control_button.h"
#include "engine/ui/edit_box.h"
#include "tests/game.h"
#include "tests/test.h"

namespace {
struct Typing : Game {
    Node* scene = Director::getInstance()->getRunningScene();
    Observers ears{scene};
    std::string heard;

    Typing() : Game({.level = 6}) {
        TextInput::getInstance().setKeyboardHeight(400);
        ears.on("InputFieldMultiLine.open", [this] { heard += "open "; });
        ears.on("InputFieldMultiLine.close", [this] { heard += "close "; });
    }
    ~Typing() { TextInput::getInstance().setKeyboardHeight(0); }

    static InputFieldMultiLine* fieldIn(Node* parent, float y) {
        auto* field = InputFieldMultiLine::create({300, 40}, "u_spite28.png", 20);
        field->setPosition(parent->convertToNodeSpace({100, y}));
        parent->addChild(field, 1000);
        return field;
    }
    PopupBaseView* open(bool dialog) {
        auto* window = createNode<PopupBaseView>();
        window->setContentSize(Director::getInstance()->getWinSize());
        dialog ? openDialog(window) : openPanel(window);
        wait(0.5);
        return window;
    }
    std::string heights() const {
        return fmt::format(
            "{} {} {}", scene->getPositionY(), levelNode(kPanelLevel)->getPositionY(), levelNode(kDialogLevel)->getPositionY());
    }
};
}

TEST_CASE("the scene rises for the keyboard; after any way of leaving the field it is down, and can be changed") {
    struct Row {
        const char* way;
        void (*leave)(Typing&, InputFieldMultiLine*);
    };
    const Row rows[] = {
        {"a tap beside it", [](Typing& game, InputFieldMultiLine*) { game.play("tap 600,900"); }},
        {"the back key", [](Typing& game, InputFieldMultiLine*) { game.play("key back"); }},
        {"the return key", [](Typing&, InputFieldMultiLine*) { TextInput::getInstance().insertText("\n"); }},
        {"it is removed", [](Typing&, InputFieldMultiLine* field) { field->removeFromParent(); }},
        {"a popup came in between",
         [](Typing& game, InputFieldMultiLine* field) {
             game.open(true);
             field->closeIME();
         }},
    };
    for (const Row& row : rows) {
        INFO(row.way);
        Typing game;
        const CCSafeObject<InputFieldMultiLine> field = game.fieldIn(game.scene, 100);
        field->setOnlySingleLine(true);
        field->setMaxChars(15);
        game.play("tap 150,120; type 1234567890123456");
        CHECK(field->getText() == "123456789012345");
        CHECK(game.heights() == "300 0 0");
        row.leave(game, field);
        CHECK(game.heights() == "0 0 0");
        CHECK_FALSE(TextInput::getInstance().getTarget());
        field->removeFromParent();
        SceneController::getInstance()->gotoScene(kSecondCityScene);
        game.wait(5);
        CHECK(SceneController::getInstance()->currentSceneId == kSecondCityScene);
    }
}

TEST_CASE("in a window, the field lifts that window's level, and always tells when typing has ended") {
    struct Row {
        const char* what;
        bool dialog;
        float y;
        std::optional<int> rise;
        const char *heights, *heard;
    };
    const Row rows[] = {
        {"in a panel", false, 100, {}, "0 300 0", "open close "},
        {"in a dialog over a panel", true, 100, {}, "0 0 300", "open close "},
        {"clear of the keyboard", true, 700, {}, "0 0 0", "close "},
        {"by half the window", false, 100, -1, "0 538 0", "open close "},
        {"by less than the keyboard needs", false, 100, 5, "0 300 0", "open close "},
    };
    Typing game;
    for (const Row& row : rows) {
        INFO(row.what);
        game.heard.clear();
        PopupBaseView* panel = game.open(false);
        InputFieldMultiLine* field = game.fieldIn(row.dialog ? game.open(true) : panel, row.y);
        field->setMoveFlag(row.rise.has_value());
        field->setAddH(row.rise.value_or(0));
        field->openIME();
        CHECK(game.heights() == row.heights);
        field->closeIME();
        CHECK(game.heights() == "0 0 0");
        CHECK(game.heard == row.heard);
        field->openIME();
        closeAllWindows();
        game.wait(0.5);
        CHECK(game.heights() == "0 0 0");
    }
}

TEST_CASE("a field that takes the keyboard from another gets room, too") {
    Typing game;
    PopupBaseView* panel = game.open(false);
    InputFieldMultiLine *name = game.fieldIn(panel, 350), *body = game.fieldIn(panel, 100);
    name->openIME();
    CHECK(game.heights() == "0 50 0");
    game.play("tap 150,170; type hello");
    CHECK(game.heights() == "0 300 0");
    CHECK_FALSE(name->getIsEditing());
    CHECK(body->getText() == "hello");
    body->closeIME();
    CHECK(game.heights() == "0 0 0");
}

TEST_CASE("the screen rises for a one-line field, too, and the tap that lowers it again presses nothing") {
    Typing game;
    PopupBaseView* panel = game.open(false);
    auto* box = EditBox::create({300, 40}, nullptr);
    box->setPosition(250, 120);
    panel->addChild(box, 1000);
    int pressed = 0;
    auto* button = ControlButton::create();
    button->setPreferredSize({200, 60});
    button->setPosition(500, 500);
    button->addHandler(ControlEvent::touchUpInside, [&](Ref*, ControlEvent) { ++pressed; });
    panel->addChild(button, 1000);
    game.play("tap 250,120; type hello");
    CHECK(game.heights() == "300 0 0");
    CHECK(box->getText() == "hello");
    game.play("tap 500,500");
    CHECK(game.heights() == "0 0 0");
    CHECK(pressed == 0);
    game.play("tap 500,500");
    CHECK(pressed == 1);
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
