#include "test.h"
#include "Ext/GUI/FlyHint.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/uiHooks.h"
#include "engine/host/files.h"
#include "stage.h"

namespace {
// With the game's own layouts.
struct Game : Stage {
    UiHooks before = uiHooks();
    std::string packaged = FileUtils::getInstance().getPackagedPath();
    Game() {
        FileUtils::getInstance().setRoots(BUILD_DIR "/data/", FileUtils::getInstance().getWritablePath());
        uiHooks().text = [](const std::string& key) { return key; };
    }
    ~Game() {
        PopupViewController::getInstance()->forceClearAll(false);
        uiHooks() = before;
        FileUtils::getInstance().setRoots(packaged, FileUtils::getInstance().getWritablePath());
    }
    // A finger on the middle of a member.
    void tapOn(Node* window, const char* name) {
        Node* node = window->findByName(name);
        REQUIRE(node);
        tap(node->convertToWorldSpace(Vec2(node->getContentSize()) / 2));
    }
    std::string textOf(Node* window, const char* name) {
        auto* label = dynamic_cast<Label*>(window->findByName(name));
        return label && label->hasVisibleParents() ? label->getString() : "";
    }
};

CallFunc* note(std::string& log, std::string what) { return CallFunc::create([&log, what] { log += what + " "; }); }
PopupBaseView* top() { return PopupViewController::getInstance()->getCurrentPopupView(); }
}

TEST_CASE("a message box: who is told of which tap") {
    Game game;
    std::string log;
    struct Row { const char* what; const char* member; Vec2 point; bool open; const char* log; };
    const Row rows[] = {
        {"OK", "m_btnOk", {}, false, "yes "},
        {"cancel", "m_btnCancel", {}, false, "no "},
        {"on its frame", nullptr, {320, 600}, false, "closed "},
        {"beside it", nullptr, {320, 830}, false, ""},
    };
    for (const Row& row : rows) {
        INFO(row.what);
        log.clear();
        Question question{.text = "Really?", .hasCancel = true, .yes = note(log, "yes"), .no = note(log, "no"), .closed = note(log, "closed")};
        YesNoDialog* dialog = YesNoDialog::open(question);
        REQUIRE(top() == dialog);
        if (row.member) game.tapOn(dialog, row.member);
        else game.tap(row.point);
        game.run(0.05);
        CHECK((top() != nullptr) == row.open);
        CHECK(log == row.log);
    }
}

TEST_CASE("a price falls with the time that is left; at the end the box goes without a word") {
    Game game;
    std::string log;
    uiHooks().freeSeconds = [] { return 30; };
    YesNoDialog* dialog = YesNoDialog::showTime("Speed up?", note(log, "yes"), 120, "Now", true, 600, 50);
    CHECK(game.textOf(dialog, "m_goldNum") == "10");
    CHECK(game.textOf(dialog, "m_timeLabel") == "10865900:01:59");
    game.run(60.05);
    CHECK(game.textOf(dialog, "m_goldNum") == "5");
    CHECK(game.textOf(dialog, "m_timeLabel") == "10865900:00:59");
    game.run(31);
    CHECK(game.textOf(dialog, "m_goldNum") == "");
    CHECK(game.textOf(dialog, "m_btnText") == "103672");  // free now
    CHECK(top());
    game.run(28.5);
    CHECK(!top());
    CHECK(log == "");
}

TEST_CASE("a long message scrolls, and a drag doesn't close it") {
    Game game;
    std::string text;
    for (int i = 0; i < 100; ++i) text += "many words ";
    YesNoDialog::show(text);
    auto* area = top()->findByName("m_subLayer");
    REQUIRE(area->getChildrenCount() == 1);
    auto* view = dynamic_cast<ScrollView*>(area->getChildren().front().get());
    REQUIRE(view);
    Vec2 start = view->getContentOffset(), point = area->convertToWorldSpace({100, 20});
    auto& dispatcher = EventDispatcher::getInstance();
    dispatcher.dispatchTouches(TouchPhase::began, {{1, point}});
    for (int i = 1; i <= 5; ++i) dispatcher.dispatchTouches(TouchPhase::moved, {{1, point + Vec2(0, 20.f * i)}});
    dispatcher.dispatchTouches(TouchPhase::ended, {{1, point + Vec2(0, 100)}});
    CHECK(view->getContentOffset().y > start.y + 50);
    CHECK(top());
}

TEST_CASE("while the chat covers the game, boxes wait") {
    Game game;
    bool chat = true;
    uiHooks().isChatShowing = [&] { return chat; };
    uiHooks().leaveChat = [&] { chat = false; };
    CHECK(!YesNoDialog::showYesDialog("first"));
    chat = true;
    CHECK(!YesNoDialog::showYesDialog("second"));
    game.run(0.05);
    REQUIRE(top());
    CHECK(PopupViewController::getInstance()->getCurrViewCount() == 1);  // the later one
    top()->closeSelf();
    chat = true;
    uiHooks().isForumShowing = [] { return true; };
    CHECK(!YesNoDialog::showYesDialog("third"));
    chat = false;
    game.run(0.1);
    CHECK(!top());
}

TEST_CASE("hints of a kind replace each other, and go by themselves") {
    Game game;
    auto hints = [&] {
        std::string texts;
        for (auto& child : game.scene->getChildren())
            if (auto* hint = dynamic_cast<FlyHint*>(child.get())) texts += hint->content() + " ";
        return texts;
    };
    flyHint("", "", "one", 0);
    flyHint("", "", "#FF0000two", 0);
    flyHint("", "", "three", 2);
    CHECK(hints() == "two three ");
    CHECK(game.scene->findByName("m_rednode")->isVisible());
    CHECK(!game.scene->findByName("m_yelnode")->isVisible());
    game.run(3.3);
    CHECK(hints() == "two three ");
    game.run(0.2);
    CHECK(hints() == "");
}
