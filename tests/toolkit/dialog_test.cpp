/*
 * Tests message boxes and flying hints as a player meets them: a box is opened with the game's own
 * layouts, a finger taps or drags, the stage's clock runs on, and then the labels and a log of
 * answers are compared. Answers are actions that add a word to a string, so an exact log tells who
 * was told as well as who wasn't. What lies outside the boxes, such as the chat, the store or the
 * ban time, is played by hooks that a test sets and the fixture puts back when it ends.
 */
#include "Ext/GUI/FlyHint.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/utils/uiUtils.h"
#include "engine/host/files.h"
#include "records/GlobalData.h"
#include "tests/ownData.h"
#include "tests/stage.h"
#include "tests/test.h"

namespace {
// With the game's own layouts.
struct Game : Stage {
    UiHooks before = uiHooks();
    std::string packaged = FileUtils::getInstance().getPackagedPath();
    Game() {
        FileUtils::getInstance().setRoots(BUILD_DIR "/data/", FileUtils::getInstance().getWritablePath());
        // Texts that are their own keys make a caption easy to tell from what follows it:
        // "10865900:01:59" is the text 108659 and then the time 00:01:59.
        OwnTexts::add("confirm=confirm\n108659=108659\n103672=103672\n105591=105591\nwait=Wait {0}");
    }
    ~Game() {
        PopupViewController::getInstance()->forceClearAll(false);
        uiHooks() = before;
        GlobalData::purgeData();
        FileUtils::getInstance().setRoots(packaged, FileUtils::getInstance().getWritablePath());
    }
    // While the windows report the point as resting, time runs on in steps of 0.1 s, and the tap
    // follows after that. It hides Stage::tap, so tests wait without asking for it.
    void tap(Vec2 point) {
        while (popups().isResting(point)) run(0.1);
        Stage::tap(point);
    }
    // A finger on the middle of a member.
    void tapOn(Node* window, const char* name) {
        Node* node = window->findByName(name);
        REQUIRE(node);
        tap(middleOf(node));
    }
    // Gives an empty text for a member that is missing, is no label, or is hidden itself or
    // through a parent. A check against "" therefore means that the player reads nothing there.
    std::string textOf(Node* window, const char* name) {
        auto* label = dynamic_cast<Label*>(window->findByName(name));
        return label && label->hasVisibleParents() ? label->getString() : "";
    }
};

// The word is copied into the action, but the log is held by reference and must live as long as
// the box can still answer.
CallFunc* note(std::string& log, std::string what) {
    return CallFunc::create([&log, what] { log += what + " "; });
}
PopupBaseView* top() { return PopupViewController::getInstance()->getCurrentPopupView(); }
}

TEST_CASE("a message box: who is told of which tap") {
    Game game;
    std::string log;
    struct Row {
        const char* what;
        const char* member;
        Vec2 point;
        bool open;
        const char* log;
    };
    const Row rows[] = {
        {"OK", "m_btnOk", {}, false, "yes "},
        {"cancel", "m_btnCancel", {}, false, "no "},
        {"on its frame", nullptr, {320, 560}, false, "closed "},
        {"beside it", nullptr, {320, 830}, false, ""},
    };
    for (const Row& row : rows) {
        INFO(row.what);
        log.clear();
        Question question{
            .text = "Really?", .hasCancel = true, .yes = note(log, "yes"), .no = note(log, "no"), .closed = note(log, "closed")};
        YesNoDialog* dialog = YesNoDialog::open(question);
        REQUIRE(top() == dialog);
        if (row.member) game.tapOn(dialog, row.member);
        else game.tap(row.point);
        game.run(0.05);
        CHECK((top() != nullptr) == row.open);
        // The whole log is compared: "yes " also says that closed wasn't told, and the empty one
        // that a tap beside the box closes it without telling anyone.
        CHECK(log == row.log);
    }
}

TEST_CASE("a price falls with the time that is left; at the end the box goes without a word") {
    Game game;
    std::string log;
    GlobalData::shared()->freeSpeedUpTime = 30;
    // The price is 50 gold for 600 s, in proportion: 120 s cost 120 x 50 / 600 = 10, and the 60 s
    // that are left later cost 5.
    YesNoDialog* dialog = YesNoDialog::showTime("Speed up?", note(log, "yes"), 120, "Now", true, 600, 50);
    CHECK(game.textOf(dialog, "m_goldNum") == "10");
    CHECK(game.textOf(dialog, "m_timeLabel") == "10865900:01:59");
    game.run(60.05);
    CHECK(game.textOf(dialog, "m_goldNum") == "5");
    CHECK(game.textOf(dialog, "m_timeLabel") == "10865900:00:59");
    // Now 91.05 s have gone and less than the free 30 s are left, so the price disappears and the
    // button's text changes.
    game.run(31);
    CHECK(game.textOf(dialog, "m_goldNum") == "");
    CHECK(game.textOf(dialog, "m_btnText") == "103672");  // free now
    CHECK(top());
    game.run(27.5);
    CHECK(game.textOf(dialog, "m_timeLabel") == "10865900:00:01");
    game.run(1);
    CHECK(!top());
    CHECK(log == "");
}

TEST_CASE("what the kinds of box show on their button, about its middle") {
    Game game;
    GlobalData::shared()->cdGoldMap = {{"k1", 10}};  // seconds for one gold
    // Gives 200 for 100 s, where cdGoldMap asks 100 / 10 = 10 gold for the same time, so the last
    // two rows tell which of them was used.
    uiHooks().goldForExploration = [](int seconds) { return seconds * 2; };
    using D = YesNoDialog;
    // Sets the caption through either setter. With a price both write to the label m_btnText;
    // without one setYesButtonTitle puts it on the button itself, as the fifth row shows.
    auto then = [](D* dialog, void (D::*set)(const std::string&)) {
        (dialog->*set)("Buy");
        return dialog;
    };
    struct Row {
        CCSafeObject<D> box;
        const char *title, *caption, *price;
    };
    const Row rows[] = {
        {D::show("?"), "confirm", "", ""},
        {D::show("?", nullptr, 125000), "", "", "125,000"},
        {then(D::show("?", nullptr, 5), &D::setYesText), "", "Buy", "5"},
        {then(D::show("?", nullptr, 5), &D::setYesButtonTitle), "", "Buy", "5"},
        {then(D::show("?"), &D::setYesButtonTitle), "Buy", "", ""},
        {D::show("?", nullptr, 0, false, nullptr, nullptr, "Go on"), "", "", "Go on"},
        {D::lotteryShow("?", nullptr, 0, true, nullptr, nullptr, "x3", "ui_food.png"), "", "", "x3"},
        {D::showButtonAndGold("?", nullptr, "Buy", 0), "", "Buy", "0"},
        {D::showButtonAndPriceType("?", nullptr, "Buy", 6, 12000), "", "Buy", "12,000"},
        {D::showTime("?", nullptr, 100, "Now", true, 600, 1), "", "Now", "1"},
        {D::showTime("?", nullptr, 100, "Now"), "", "Now", "10"},
        {D::showTime("?", nullptr, 100, "Now", true, 0, 0, 9), "", "Now", "200"},
    };
    for (const Row& row : rows) {
        CAPTURE(int(&row - rows));
        auto* button = dynamic_cast<ControlButton*>(row.box->findByName("m_btnOk"));
        CHECK(button->getTitleForState(ControlState::normal) == row.title);
        CHECK(game.textOf(row.box, "m_btnText") == row.caption);
        CHECK(game.textOf(row.box, "m_goldNum") == row.price);
        if (!*row.price) continue;
        Node *icon = row.box->findByName("m_goldIcon"), *price = row.box->findByName("m_goldNum");
        // The left edge, at the icon or at the price where the icon is hidden, and the right edge
        // must lie about equally far from zero: edges at -30 and 31 add up to 1, which passes.
        CHECK(std::abs((icon->isVisible() ? icon : price)->boundingBox().getMinX() + price->boundingBox().getMaxX()) <= 2);
    }
}

TEST_CASE("times in a box follow the clock, also over a pause") {
    Game game;
    auto message = [](Node* box) { return dynamic_cast<Label*>(box->findByName("m_subNode")->getChildren().front().get())->getString(); };
    CCSafeObject<YesNoDialog> prefixed = YesNoDialog::showTimeWithDes("?", "Muted:", 100),
                              inText = YesNoDialog::showYesDialogWithTime("wait", 100),
                              queue = YesNoDialog::showQueueConfirm("Busy", nullptr, "Farm", "Wall", 100, 500, "Now", 5),
                              staying = YesNoDialog::showVariableTitle("?", nullptr, "", false, 100);
    // 59 s are jumped and 1.05 s are run, so 39.95 s of the 100 are left and show as 39. In the
    // queue the Farm line has come down to 40, while the Wall line keeps its 500 s, which is
    // 00:08:20.
    gameClock::step(59);
    game.run(1.05);
    CHECK(game.textOf(prefixed, "m_timeLabel") == "Muted: 00:00:39");
    CHECK(message(inText) == "Wait 00:00:39");
    CHECK(message(queue) == "Busy\nFarm 00:00:40\nWall 00:08:20");
    gameClock::step(59);
    game.run(1);
    // By now 120.05 s have gone: three boxes have left, and the one that stays shows zero instead
    // of a negative time.
    CHECK(PopupViewController::getInstance()->getCurrViewCount() == 1);
    CHECK(game.textOf(staying, "m_timeLabel") == "00:00:00");
    CHECK(message(YesNoDialog::showYesDialogWithTime("wait", 0)) == "Wait 00:00:00");
}

TEST_CASE("the back key answers no where there is a no") {
    Game game;
    std::string log;
    struct Row {
        const char* what;
        bool hasNo;
        std::function<void(YesNoDialog*)> prepare;
        const char* log;
        bool open, hasTwoWays = false;
    };
    const Row rows[] = {
        {"a note", false, [](auto*) {}, "closed ", false},
        {"cancel shown later", false, [](auto* box) { box->showCancelButton(); }, "", false},
        {"a no without a button", true, [](auto*) {}, "no ", false},
        {"tagged to close",
         true,
         [](auto* box) {
             box->showCancelButton();
             box->setTag(100001);
         },
         "closed ",
         false},
        {"cancel works once",
         true,
         [](auto* box) {
             // Pressing cancel already logs no and leaves the box open. The back key that follows
             // adds nothing, so the log holds a single no.
             box->setCloseOnNoButton(false);
             box->setDisableWhenTouched(true);
             box->keypressedBtnCancel();
         },
         "no ",
         true},
        {"it is to stay", false, [](auto* box) { box->setshouldSave(true); }, "closed ", true},
        {"the second button is another way on", true, [](auto* box) { box->showCancelButton(); }, "closed ", false, true},
    };
    for (const Row& row : rows) {
        INFO(row.what);
        log.clear();
        YesNoDialog* box = YesNoDialog::open({.text = "?",
                                              .yes = note(log, "yes"),
                                              .no = row.hasNo ? note(log, "no") : nullptr,
                                              .closed = note(log, "closed"),
                                              .offersTwoWays = row.hasTwoWays});
        row.prepare(box);
        CHECK(box->onBackKey());
        CHECK(log == row.log);
        CHECK((top() != nullptr) == row.open);
        closeAllWindows();
    }
}

TEST_CASE("a box that must be answered yields to the back key only where it says cancel") {
    Game game;
    std::string log;
    // With an empty caption the key answers no and closes the box. With another caption it is
    // still taken, but it neither answers nor closes, so the box is open exactly where no answer
    // is expected.
    for (auto [cancel, answers] : {std::pair("", "no "), {"Quit the game", ""}}) {
        log.clear();
        YesNoDialog* box = YesNoDialog::open(
            {.text = "?", .cancel = cancel, .hasCancel = true, .yes = note(log, "yes"), .no = note(log, "no"), .mustAnswer = true});
        CHECK(box->onBackKey());
        CHECK(log == answers);
        CHECK((top() != nullptr) == !*answers);
        closeAllWindows();
    }
}

TEST_CASE("a ban lasts as long as the marked box says, also without a tap") {
    Game game;
    int seconds = 0;
    uiHooks().setBanTime = [&](int chosen) { seconds = chosen; };
    struct Row {
        const char *box, *label, *caption;
        int seconds;
    };
    // A caption is the number of hours before the text 105591: 4 hours are 14400 s, 24 are 86400,
    // and ∞ is told as -1. The row without a tap comes last, when seconds still holds -1 from the
    // row before, so its 3600 must come from showing the choice.
    for (Row row : {Row{"m_box2", "m_txt2", "4105591", 14400},
                    Row{"m_box3", "m_txt3", "24105591", 86400},
                    Row{"m_box4", "m_txt4", "∞", -1},
                    Row{nullptr, "m_txt1", "1105591", 3600}}) {
        int banned = 0;
        YesNoDialog* box = YesNoDialog::show("?", [&] { banned = seconds; });
        box->showMuteTimeNode();
        if (row.box) game.tapOn(box, row.box);
        CHECK(game.textOf(box, row.label) == row.caption);
        CHECK(box->findByName(row.box ? row.box : "m_box1")->boundingBox().containsPoint(box->findByName("m_selectSpr")->getPosition()));
        game.tapOn(box, "m_btnOk");
        CHECK(banned == row.seconds);
    }
}

TEST_CASE("boxes that do more: a tick, lamps, closing all, answering by themselves") {
    Game game;
    std::string log;
    YesNoDialog* box = YesNoDialog::show("?", nullptr, 0, false, nullptr, note(log, "tick"));
    CHECK(box->findByName("m_noticeSpr")->hasVisibleParents());
    game.tapOn(box, "m_noticeBtn");
    CHECK(!box->findByName("m_noticeSpr")->isVisible());
    CHECK(log == "tick tick ");

    uiHooks().isConnected = [] { return false; };
    box = YesNoDialog::show2BtnsDiaLog("?", nullptr, nullptr, "Retry", "Quit", true);
    for (const char* lamp : {"m_netNodeSub1", "m_isConnect_red", "m_netServer"}) CHECK(box->findByName(lamp)->hasVisibleParents());
    CHECK(!box->findByName("m_isConnect")->isVisible());

    log.clear();
    // The two boxes from above are still open when this one is answered. The log would say "over
    // another" if the hook were called before they had been closed.
    uiHooks().openAllianceHome = [&] { log += top() ? "over another " : "home "; };
    game.tapOn(YesNoDialog::showAllianceConfirm("!", "OK"), "m_btnOk");
    YesNoDialog::show("!", note(log, "yes"))->setUpAutoClose();
    game.run(1.4);
    CHECK(log == "home ");
    game.run(0.2);
    CHECK(log == "home yes ");
    CHECK(!top());
}

TEST_CASE("who lacks gold is led to the store only where there is one") {
    Game game;
    for (bool store : {false, true}) {
        bool opened = false;
        uiHooks().hasGoldStore = [=] { return store; };
        uiHooks().openGoldStore = [&] { opened = true; };
        game.tapOn(YesNoDialog::gotoPayTips(), "m_btnOk");
        CHECK(opened == store);
    }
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
    // The finger starts 20 above the area's lower edge and goes up 100 in five steps. More than 50
    // of that must reach the offset, which leaves room for the first bit of a touch that doesn't
    // yet count as a drag.
    dispatcher.dispatchTouches(TouchPhase::began, {{1, point}});
    for (int i = 1; i <= 5; ++i) dispatcher.dispatchTouches(TouchPhase::moved, {{1, point + Vec2(0, 20.f * i)}});
    dispatcher.dispatchTouches(TouchPhase::ended, {{1, point + Vec2(0, 100)}});
    CHECK(view->getContentOffset().y > start.y + 50);
    CHECK(top());
}

TEST_CASE("while the chat covers the game, boxes wait") {
    Game game;
    bool chat = true;
    // Both hooks share the flag: leaving the chat clears it, so it is set again before the next
    // box is asked for.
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

TEST_CASE("what waits to be read isn't said again, however often it comes") {
    Game game;
    // The two texts take turns, so the box opened last has the other text, and the older one must
    // be found too.
    for (int i = 0; i < 20; ++i) {
        YesNoDialog::showYesDialog("Thank you");
        YesNoDialog::showYesDialog("The card runs");
    }
    CHECK(popups().getCurrViewCount() == 2);
    std::string log;
    for (int i = 0; i < 2; ++i) YesNoDialog::showYesDialog("Thank you", false, note(log, "yes"));  // each has its own answer
    CHECK(popups().getCurrViewCount() == 4);
}

TEST_CASE("hints of a kind replace each other, and go by themselves") {
    Game game;
    auto hints = [&] {
        std::string texts;
        for (auto& child : game.scene->getChildren())
            if (auto* hint = dynamic_cast<FlyHint*>(child.get())) texts += hint->content() + " ";
        return texts;
    };
    CCCommonUtils::flyHint("", "", "one", 0);
    // "two" has the same last number as "one" and takes its place; "three" has another and stands
    // beside it. The colour in front of a text isn't part of the content: #FF0000two reads as two.
    CCSafeObject<FlyHint> two = CCCommonUtils::flyHint("", "title", "#FF0000two", 0), three = CCCommonUtils::flyHint("", "", "three", 2);
    CHECK(game.textOf(two, "m_titleText") == "title");
    CHECK(two->getPositionY() - three->getPositionY() >= 104);  // both can be read
    CHECK(hints() == "two three ");
    CHECK(game.scene->findByName("m_rednode")->isVisible());
    CHECK(!game.scene->findByName("m_yelnode")->isVisible());
    CHECK(two->getScaleY() == 0);
    // A hint has unfolded after 0.225 s, still stands at 3.175 s, is folding at 3.375 s and is
    // gone at 3.425 s.
    game.run(0.225);
    CHECK(two->getScaleY() == 1);
    game.run(2.95);
    CHECK(two->getScaleY() == 1);
    game.run(0.2);
    CHECK(two->getScaleY() < 1);
    CHECK(hints() == "two three ");
    game.run(0.05);
    CHECK(hints() == "");

    std::string inChat;
    uiHooks().isChatShowing = [] { return true; };
    uiHooks().chatHint = [&](auto&, auto&, const std::string& text, auto&&...) { inChat = text; };
    CHECK(!CCCommonUtils::flyHint("", "", "four"));
    CHECK(inChat == "four");
}
