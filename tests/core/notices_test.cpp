// Tips, bubbles, banners, flying rewards and help, in the running game.
#include "Ext/GUI/FlyHint.h"
#include "Ext/GUI/NoticeBanner.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipBubbles.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/WaitInterface.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/game/ConfirmDialogView.h"
#include "Ext/GUI/game/FlyReward.h"
#include "Ext/GUI/game/GainHint.h"
#include "Ext/GUI/levels.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/soldierUtils.h"
#include "commands/CommandBase.h"
#include "controller/city/cityHooks.h"
#include "controller/items/ToolController.h"
#include "engine/base/clock.h"
#include "engine/scene/render_texture.h"
#include "records/GlobalData.h"
#include "records/items/itemIds.h"
#include "records/research/ScienceInfo.h"
#include "tests/game.h"
#include "tests/test.h"
#include "view/hud/UIComponent.h"
#include "view/kit/GainAnimations.h"
#include "view/tutorial/HelpViews.h"

namespace {
// A running game with the helpers these cases share. The base class is built before the members,
// so the hooks are copied and the level is looked up once the game stands. The destructor does its
// work before Game's own, while that level still exists, and takes back the hooks whose lambdas
// refer to a case's variables.
struct City : Game {
    UiHooks hooks = uiHooks();
    Node* top = levelNode(8);
    ~City() {
        top->removeAllChildren();
        uiHooks() = hooks;
    }
    // Takes a point in world coordinates. It first lets time run while the popups report the point
    // as resting, then sends the beginning and the end of one touch without a frame between them,
    // and gives the game 0.1 seconds to react.
    void tapAt(Vec2 point) {
        while (popups().isResting(point)) wait(0.1);
        for (TouchPhase phase : {TouchPhase::began, TouchPhase::ended}) EventDispatcher::getInstance().dispatchTouches(phase, {{1, point}});
        wait(0.1);
    }
    static int windows() { return PopupViewController::getInstance()->getCurrViewCount(); }
};

// Collects the nodes of one type below the given one, which isn't included itself. A parent comes
// before its children and siblings keep their order, so [0] in the cases is the first match from
// the top.
template <class T> std::vector<T*> allBelow(Node* node) {
    std::vector<T*> found;
    for (auto& child : node->getChildren()) {
        if (auto* fitting = dynamic_cast<T*>(child.get())) found.push_back(fitting);
        std::ranges::copy(allBelow<T>(child), std::back_inserter(found));
    }
    return found;
}

// Ends each text with a semicolon, so that 20 and 4 can't be mistaken for 204.
std::string textsBelow(Node* node) {
    std::string texts;
    for (Label* label : allBelow<Label>(node)) texts += label->getString() + ";";
    return texts;
}

// Builds a reply with a reward list as the client reads it. The counts are what the player owns
// afterwards, not what was won: with 2 in the bag a count of 5 is a gain of 3.
Dictionary* reward(std::initializer_list<std::pair<int, int>> totals) {
    Array* list = Array::create();
    for (auto [id, count] : totals) {
        Dictionary *entry = Dictionary::create(), *value = Dictionary::create();
        value->set("itemId", id);
        value->set("count", count);
        entry->setObject(value, "value");
        list->addObject(entry);
    }
    Dictionary* reply = Dictionary::create();
    reply->setObject(list, "reward");
    return reply;
}
}

TEST_CASE("missing resources: only what lacks is listed, and a yes counts once") {
    City city;
    std::string log;
    // The messages and the purchase go into one string, which thereby also records their order.
    uiHooks().scriptMessage = [&](const std::string& json) { log += json; };
    auto open = [&] {
        auto* dialog = ConfirmDialogView::create(0, 1500, -3, 0, 20, 7, [&] { log += "buy "; });
        dialog->addExtraRes(0, 4);
        dialog->luaTag = "hire";
        openDialog(dialog);
        return dialog;
    };
    open();
    // 1500 is shown as 1.5K and 20 as it is, while the amounts of 0 and -3 mean that nothing lacks
    // and get no line. The 4 comes from addExtraRes.
    CHECK(textsBelow(city.find("m_resNode")) == "1.5K;20;4;");
    // A tap on the dialog's own text leaves it open; the one beside it closes it without buying or
    // sending anything.
    city.tapAt(middleOf(city.find("m_tipTxt")));
    CHECK(city.windows() == 1);
    city.tapAt({320, 100});
    CHECK(city.windows() == 0);
    CHECK(log == "");

    const Vec2 ok = middleOf(open()->findByName("m_btnOk"));
    city.tapAt(ok);
    // The purchase runs first and the script is told afterwards, once each. The message is made
    // from the dialog's tag: hire becomes hire.lack.res.
    CHECK(log == R"(buy {"cmd":"hire.lack.res"})");
    CHECK(city.windows() == 0);
}

TEST_CASE("tips hold their text, and close at a tap beside it") {
    City city;
    std::string many;
    for (int i = 0; i < 80; ++i) many += "word ";
    struct Row {
        // The table creates the tips before the first one is opened, so each has to be held until
        // its turn.
        CCSafeObject<PopupBaseView> tip;
        bool closesOnText;
    };
    const Row rows[] = {
        {TipsView::create(many), false},
        {TipsNewView::create("title", many), false},
        {TipsVipView::create("title", "text"), false},
        {TipsGuideView::create("text"), true},
    };
    for (const Row& row : rows) {
        INFO(row.tip->getName());
        openDialog(row.tip);
        Node *text = row.tip->findByName("m_msgLabel"), *plate = row.tip->findByName("m_buildBG");
        // The plate grows with the text and leaves at least 39 units of its height free.
        CHECK(plate->getContentSize().height >= dynamic_cast<Label*>(text)->getTextSize().height + 39);
        CHECK(dynamic_cast<Label*>(text)->getString() != "title");
        city.tapAt(middleOf(text));
        // The guide tip closes at a tap on its own text, the others stay: the count has to be 0 or
        // 1 accordingly.
        CHECK(city.windows() == !row.closesOnText);
        if (city.windows()) city.tapAt({320, 100});
        CHECK(city.windows() == 0);
    }
}

TEST_CASE("a tip that is too long for the screen scrolls, from its first line") {
    City city;
    std::string many;
    for (int i = 0; i < 600; ++i) many += "word ";
    const CCSafeObject<PopupBaseView> tips[] = {
        TipsView::create(many), TipsNewView::create("title", many), TipsVipView::create("title", many)};
    for (auto& tip : tips) {
        INFO(tip->getName());
        openDialog(tip);
        Node *text = tip->findByName("m_msgLabel"), *plate = tip->findByName("m_buildBG");
        // The height of a node's upper edge on the screen. World coordinates grow upwards.
        auto topOf = [](Node* node) { return node->convertToWorldSpace({0, node->getContentSize().height}).y; };
        const float start = topOf(text);
        // The text starts below the plate's upper edge, so its first line is in view.
        CHECK(start < topOf(plate));
        // However long the text is, the plate ends more than 60 below the top of the screen, which
        // is 1136 high.
        CHECK(topOf(plate) < 1136 - 60);
        city.play("drag 320,560 320,700 0.5; wait 0.5");
        // The finger moves up by 140 and the text has to follow by more than 100; a little may be
        // lost before the scrolling starts.
        CHECK(topOf(text) > start + 100);
        tip->closeSelf();
    }
}

TEST_CASE("a box of text opens on the side where it fits, and may go by itself") {
    City city;
    struct Row {
        Vec2 point;
        const char* text;
        Vec2 anchor;
        float x;
    };  // the box's corner that stands at x and the point's height
    // The rows keep pointers into these strings, so the strings have to outlive the table. The
    // parentheses matter: with braces the number would be taken as a character.
    const std::string wide(90, 'W'), half(22, 'W');
    // The screen is 640 wide. From 600 a short tip opens to the left, from 10 to the right, and
    // near the top it hangs down. The text of 22 letters fits on neither side of 330 and ends 2
    // before the edge, at 638; the one of 90 starts at 2.
    const Row rows[] = {
        {{600, 500}, "tip", {1, 0}, 600},
        {{10, 10}, "tip", {0, 0}, 10},
        {{630, 1130}, "tip", {1, 1}, 630},
        {{10, 1130}, "tip", {0, 1}, 10},
        {{330, 500}, half.c_str(), {1, 0}, 638},
        {{400, 500}, wide.c_str(), {0, 0}, 2},
    };
    for (const Row& row : rows) {
        CCSafeObject<CCAutoTipsNode> tip = CCAutoTipsNode::create();
        tip->setContent(row.text);
        tip->setIsAutoHide(true);
        REQUIRE(tip->show(row.point));
        Node* box = allBelow<LayerColor>(tip)[0];
        const Vec2 corner =
            box->convertToWorldSpace({box->getContentSize().width * row.anchor.x, box->getContentSize().height * row.anchor.y});
        CHECK(corner.distance({row.x, row.point.y}) < 0.1f);
        // The box hides by itself after about two seconds, and must then have left the tree too.
        city.wait(2.1);
        CHECK(!tip->getParent());
    }
}

TEST_CASE("a bubble comes and goes, and changes its text only while nobody sees it") {
    City city;
    auto* tip = AllianceIntroTip::createAutoAdjust(kTipRight, "", 360);
    city.top->addChild(tip);
    // An empty list comes first: it must neither fail nor leave a second cycle running beside the
    // one set next, which would spoil the count below.
    tip->setAutoChangeText({}, 2, 1);
    tip->setAutoChangeText({"170350", "103046"}, 2, 1);
    Label* label = allBelow<Label>(tip)[0];
    std::set<std::string> texts;
    int seen = 0;
    // 360 steps of 0.1 seconds are 36 seconds, ten cycles of 3.6.
    for (int step = 0; step < 360; ++step) {
        const std::string before = label->getString();
        city.wait(0.1);
        if (label->getString() != before) CHECK(label->getOpacity() == 0);
        texts.insert(label->getString());
        seen += label->getOpacity() > 127;
    }
    CHECK(texts.size() == 2);
    // Ten cycles with 13 visible steps each make 130; the leeway is one step per cycle.
    CHECK(std::abs(seen - 130) <= 10);  // 1.3 of every 3.6 seconds
    tip->playAnimationOnetime(1);
    // One cycle takes 3.6 seconds, so after 3.7 a bubble that plays once is gone.
    city.wait(3.7);
    CHECK(label->getOpacity() == 0);
}

TEST_CASE("collected items fly until the first without a gain; the bag gets them all") {
    City city;
    Node* level = levelNode(kDialogLevel);
    ToolController::getInstance()->addTool(itemIds::kSpeedUp15m, 2, "");
    ToolController::getInstance()->addTool(itemIds::kSpeedUp1h, 9, "");
    // The first item goes from 2 to 5 and flies as + 3. The second stays at 9, which is no gain,
    // and ends the row. The third would be a gain of 4 but comes too late to fly; its count in the
    // bag is still set.
    cityHooks().showGains(*reward({{itemIds::kSpeedUp15m, 5}, {itemIds::kSpeedUp1h, 9}, {itemIds::kSpeedUp3h, 4}}));
    CHECK(textsBelow(level) == "+ 3;");
    CHECK(ToolController::getInstance()->getToolInfoById(itemIds::kSpeedUp15m).getCNT() == 5);
    CHECK(ToolController::getInstance()->getToolInfoById(itemIds::kSpeedUp3h).getCNT() == 4);

    // A newer row takes its place; the item flies on and arrives.
    int arrived = 0;
    Observers ears(city.top);
    ears.on("msg_uicomponent_shake_head", [&] { ++arrived; });
    city.wait(0.5);
    FlyReward::create(reward({{itemIds::kSpeedUp15m, 6}}));
    // The same total of 6 again: the call before has already brought the bag from 5 to 6, so
    // nothing is left to fly.
    FlyReward::create(reward({{itemIds::kSpeedUp15m, 6}}));
    city.wait(1.7);
    // One arrival from the first row and one from the second; a newer row must not cut off the
    // older one's.
    CHECK(arrived == 2);
    CHECK(level->getChildrenCount() == 0);
}

TEST_CASE("every item of a reward is on the screen, clear of its neighbour") {
    City city;
    // The bag starts with none of these, so each total of 1 in the reply is a gain, and the row
    // isn't cut short.
    for (int item = itemIds::kSpeedUp5m; item <= itemIds::kSpeedUp8h; ++item) ToolController::getInstance()->addTool(item, 0, "");
    FlyReward::create(reward({{itemIds::kSpeedUp5m, 1},
                              {itemIds::kSpeedUp15m, 1},
                              {itemIds::kSpeedUp1h, 1},
                              {itemIds::kSpeedUp3h, 1},
                              {itemIds::kSpeedUp8h, 1}}));
    std::vector<float> places;
    for (auto& child : levelNode(kDialogLevel)->getChildren())
        if (child->getName() == "flying reward") places.push_back(child->getPositionX());
    REQUIRE(places.size() == 5);
    // Each picture counts as 90 wide: its middle keeps 45 from the edges of the 640 wide screen
    // and 90 from the next one.
    CHECK(places.front() >= 45);
    CHECK(places.back() <= 640 - 45);
    CHECK(places[1] - places[0] >= 90);
}

TEST_CASE("the first flying picture to arrive takes the dark away") {
    City city;
    Node* hud = levelNode(kHudLevel);
    const size_t before = hud->getChildrenCount();
    for (float delay : {0.f, 1.f}) FlyRewardPic::addFlyRewardAnim("goods", {300, 300}, "ui_gold.png", delay);
    // Two pictures and the one dark layer they share.
    CHECK(hud->getChildrenCount() == before + 3);
    city.wait(1.2);
    // The first picture has landed and taken the dark with it; the one that started a second later
    // is still flying.
    CHECK(hud->getChildrenCount() == before + 1);
    city.wait(1);
    CHECK(hud->getChildrenCount() == before);
}

TEST_CASE("a server update's banner opens at its marks, also after a pause, and goes at the end") {
    City city;
    CCSafeObject<FlySystemUpdateHint> banner = FlySystemUpdateHint::create((city.now() + 310) * 1000, false, "", kHintServerUpdate, "");
    city.top->addChild(banner);
    // The end lies 310 seconds ahead, so 302 are left here and the banner is still folded up.
    // After the next wait 297.5 are left: the mark at 300 has been passed, and the text speaks of
    // 5 minutes.
    city.wait(8);
    CHECK(banner->getScaleY() == 0);
    city.wait(4.5);
    CHECK(banner->getScaleY() == 1);
    CHECK(textsBelow(banner) == lang("105324", 5) + ";");
    city.wait(banner->getRollTime());
    CHECK(banner->getScaleY() == 0);

    // Before the jump 297.5 seconds less the roll time are left. The roll time cancels out, and
    // 37.5 remain: a mark that was jumped over still has to open the banner.
    gameClock::step(290 - banner->getRollTime() - 30);
    city.wait(1.5);
    CHECK(banner->getScaleY() == 1);
    // About 36 seconds are left, so 40 more go past the end, and the banner removes itself.
    gameClock::step(40);
    city.wait(1.1);
    CHECK(!banner->getParent());
}

TEST_CASE("a banner takes taps only when they lead somewhere") {
    City city;
    std::string log;
    // Lays a banner over a tip that closes at any tap, then taps the banner. If the tip is still
    // open, the banner kept the tap for itself; if it is closed and no hook was called, the tap
    // went through.
    auto tap = [&](int kind) {
        auto* banner = FlySystemUpdateHint::create((city.now() + 60) * 1000, true, "news", kind, "");
        banner->setPosition(320, 700);
        city.top->addChild(banner);
        // Nothing here removes the banner of the round before, so a count of 1 shows that a new
        // one takes its place.
        CHECK(city.top->getChildrenCount() == 1);
        openDialog(TipsGuideView::create("closes at any tap"));
        city.wait(1.5);
        city.tapAt({320, 700});
        log += city.windows() ? "open, " : "closed, ";
        closeAllWindows();
    };
    uiHooks().openChat = nullptr;
    tap(kHintChat);
    uiHooks().openChat = [&] { log += "chat "; };
    uiHooks().showThrone = [&] { log += "throne "; };
    for (int kind : {kHintChat, kHintKingdom, kHintCommon}) tap(kind);
    // Chat without a hook leads nowhere, so the tap goes through; with one the banner keeps it.
    // The kingdom's banner calls its hook and the tip is gone as well, and the common one lets the
    // tap through.
    CHECK(log == "closed, chat open, throne closed, closed, ");
}

TEST_CASE("a notice that comes over a window takes its tap for itself") {
    Game game({.level = 12});
    game.play("server event 57012 soon 500; login; wait 3");
    // The tip below would close at any tap that reached it, so it shows whether the notice's
    // button let one through. It is held so that it can still be asked after closing.
    const CCSafeObject<PopupBaseView> below = TipsGuideView::create("closes at any tap");
    openDialog(below);
    game.play("wait 1; tap " + lang("150602") + "; until SingleScoreWaiteView 2; wait 1");
    CHECK(below->isRunning());
    game.push("push.mergeServer.notice", Dictionary::create());
    game.play("wait 1; tap " + lang("79001003") + "; wait 1");
    CHECK_FALSE(game.find("QJMoveServerWarnLayer"));
    CHECK(game.find("SingleScoreWaiteView"));
}

TEST_CASE("the help page shows as many entries as there are, and a tap leads to one") {
    City city;
    std::vector<int> wanted;
    const std::vector<HelpItem> first{{1000, "102104", "building_icon", true}, {1002, "102104", "building_icon", false}},
        second{{1005}, {1006}};
    auto* page = HelpPopupView::create();
    page->onChoice = [&](int id) { wanted.push_back(id); };
    page->show(first, second);
    openDialog(page);
    // The two lists share the places: the first list's entries stand in m_node1 and m_node3, and
    // the second's begin in m_node2.
    for (const char* holder : {"m_node1", "m_node2", "m_node3"}) city.tapAt(middleOf(page->findByName(holder)));
    CHECK(wanted == std::vector{1000, 1005, 1002});
    // With one list m_node2 is left out, and four entries go to the places 1, 3, 4 and 5. Each
    // entry is a child whose tag is its id.
    page->show({{1}, {2}, {3}, {4}, {5}}, {});
    for (auto [holder, id] : {std::pair{"m_node1", 1}, {"m_node3", 2}, {"m_node4", 3}, {"m_node5", 4}})
        CHECK(page->findByName(holder)->getChildByTag(id));
    // m_node4 held an entry a moment ago. After the return to two lists it has to be empty again,
    // so that a tap there hits no entry and closes the page.
    page->show(first, second);
    city.tapAt(middleOf(page->findByName("m_node4")));
    CHECK(city.windows() == 0);
}

TEST_CASE("gains fly to their icon on the HUD, which bounces for each") {
    City city;
    const Vec2 place = UIComponent::getInstance()->getIconWorldPoint(Reward::kFood);
    // Adds the animation, checks that its last picture ends less than 1 from the icon, and counts
    // bounces until the animation has removed itself.
    auto gain = [&](Node* animation, const char* holder, float seconds) {  // how often the icon bounced
        city.top->addChild(animation);
        city.wait(seconds);  // it has arrived, and fades
        CHECK(middleOf(animation->findByName(holder)->getChildren().back()).distance(place) < 1);
        int bounces = 0;
        // Looks at the icon each 0.025 seconds and counts the moments at which it turns small. A
        // bounce seen in several frames thereby counts once.
        for (bool small = false; city.top->getChildrenCount() > 0; city.wait(0.025)) {
            const bool isSmall = city.find("m_foodIcon")->getScale() < 1;
            bounces += isSmall && !small;
            small = isSmall;
        }
        return bounces;
    };
    CHECK(gain(DropSacrificeAnim::create(Reward::kFood, 2), "m_dropNode10_1_1", 1.3f) == 2);
    CHECK(gain(ParachuteAnim::create(Reward::kFood), "m_mainNode", 1.85f) == 1);

    Node* prize = DropSacrificeAnim::create(itemIds::kSpeedUp1h, 1);
    CHECK(prize->findByName("m_dropNode10_1_1")->getChildrenCount() == 1);
}

TEST_CASE("a question mark explains its word") {
    City city;
    auto* word = CCLabelVQ::create("Upkeep");
    word->setPosition(200, 500);
    city.top->addChild(word);
    ExplainController* explainer = ExplainController::getInstance();
    auto* neighbour = CCLabelVQ::create("Load");  // in the same parent, with a mark of its own
    neighbour->setPosition(200, 600);
    city.top->addChild(neighbour);
    REQUIRE(explainer->addExplainNode("103459", neighbour));
    // A word without an explanation gets no mark, and the call gives null.
    CHECK(!explainer->addExplainNode("102104", word));
    Sprite* mark = explainer->addExplainNode("103459", word, 24);
    REQUIRE(mark);
    CHECK(mark->boundingBox().getMinX() == doctest::Approx(word->boundingBox().getMaxX()));

    std::vector<bool> hits;
    CCSafeObject<TouchListener> finger = TouchListener::create();
    finger->setSwallowTouches(true);
    finger->onTouchBegan = [&](Touch* touch, Event*) {
        // Asks the explainer at each tap whether it belongs to this word or its mark. The
        // neighbour's tap must not count, though it has a mark in the same parent.
        hits.push_back(explainer->onTouchExplainNode("103459", mark, touch, true));
        return true;
    };
    EventDispatcher::getInstance().addEventListenerWithSceneGraphPriority(finger, word);
    for (Vec2 point : {middleOf(neighbour), middleOf(word), middleOf(mark)}) city.tapAt(point);
    CHECK(hits == std::vector{false, true, true});
    const auto hints = allBelow<FlyHint>(levelNode(kHintLevel));
    // Two taps hit, but one hint stands: the second takes the place of the first.
    REQUIRE(hints.size() == 1);
    CHECK(hints[0]->content().size() > 10);
    // The explanation's key is the word's key with 600 before it: 103459 gives 600103459.
    CHECK(hints[0]->content() == lang("600103459"));
}

TEST_CASE("a spotlight panel darkens by its kind, and has its own way back") {
    City city;
    struct Row {
        // The opacity of the dark at the opening and 0.3 seconds later: kind 2 fades in from 0 to
        // 200, kind 3 stands at 230 from the start.
        int kind, atOnce, later;
    };
    for (Row row : {Row{2, 0, 200}, Row{3, 230, 230}}) {
        ArcPopupBaseView* panel = ArcPopupBaseView::create();
        panel->init(row.kind, 1);
        openPanel(panel);
        Node* dark = allBelow<RenderTexture>(panel)[0]->getSprite();
        CHECK(dark->getOpacity() == row.atOnce);
        city.wait(0.3);
        CHECK(dark->getOpacity() == row.later);
        city.play("tap m_backBtn; wait 0.1");
        CHECK(city.windows() == 0);
    }
}

TEST_CASE("the spinner turns once in half a second, without a stop") {
    City city;
    Node* wheel = WaitInterface::show(city.top, {320, 500}, {100, 100}, -1, 0)->findByName("wheel");
    city.wait(0.1);
    for (int step = 0; step < 12; ++step) {
        const float before = wheel->getRotation();
        city.wait(0.1);
        // A turn in half a second is 360 * 0.1 / 0.5 = 72 degrees a step. Adding 360 before fmod
        // keeps the difference right if the angle starts again from 0: 62 - 350 + 360 = 72. Twelve
        // steps span two turns, so a halt between turns would show.
        CHECK(std::fmod(wheel->getRotation() - before + 360, 360) == doctest::Approx(72).epsilon(0.02));
    }
}

TEST_CASE("the back key does nothing during a slide, and a new account finds no window waiting") {
    City city;
    auto* popups = PopupViewController::getInstance();
    openPanel(createNode<PopupBaseView>());
    CCSafeObject<PopupBaseView> sliding = createNode<PopupBaseView>();
    popups->addPopupInViewWithAnim(sliding);
    // The key comes while the window is still sliding in, so it must close neither that window nor
    // the one it replaces.
    city.play("key back; wait 0.5");
    CHECK(popups->getCurrentPopupView() == sliding);

    popups->pushPop(TipsView::create("for the old player"));
    city.logInAgain();
    // Would open whatever still waits in the queue. The tip was put there before the login, so the
    // login has to have emptied it.
    popups->showPushPop();
    city.play("wait 0.1");
    CHECK(city.windows() == 0);
}

TEST_CASE("a request's spinner stands until the reply, the refusal, or the end of the wait") {
    City city;
    Node* button = Node::create();
    city.top->addChild(button);
    struct Row {
        // Null means that no reply comes at all, and then the end of the wait has to take the
        // spinner away.
        CCSafeObject<Dictionary> answer;
        bool late;
    };
    for (const Row& row : {Row{Dictionary::create(), false}, Row{server::refusal("E100085"), false}, Row{nullptr, true}}) {
        city.answer("test.buy", row.answer);
        (new CommandBase("test.buy"))->busy(button)->sendAndRelease();
        CHECK(button->getChildrenCount() == 1);
        city.wait(1);
        // After a second the spinner is gone with either reply; without one it still stands, as
        // the single child of the button.
        CHECK(button->getChildrenCount() == row.late);
        if (row.late) city.skip(15);
        CHECK(button->getChildrenCount() == 0);
    }
}

TEST_CASE("an icon takes the place of the last, finds its sheet and fits") {
    City city;
    PopupBaseView* window = TipsView::create("");
    openDialog(window);
    Node* holder = Node::create();
    holder->setContentSize({100, 100});
    window->addChild(holder);
    for (auto [frame, shown] : {std::pair{"item200047.png", "item200047.png"}, {"no such.png", "no_iconFlag.png"}}) {
        Sprite* picture = icon(holder, frame, 60);
        CHECK(holder->getChildrenCount() == 1);
        // Without this a missing frame would pass the next check, since two nulls are equal.
        REQUIRE(CCLoadSprite::getSF(shown));
        CHECK(picture->getSpriteFrame() == CCLoadSprite::getSF(shown));
        // The longer side is brought to 60, whatever the picture's shape, and the middle lies in
        // the middle of the 100 by 100 holder.
        CHECK(std::max(picture->boundingBox().size.width, picture->boundingBox().size.height) == doctest::Approx(60));
        CHECK(picture->getPosition() == Vec2(50, 50));
    }
}

TEST_CASE("there is one hint of new troops, wholly on the screen, and it goes by itself") {
    City city;
    Node* level = levelNode(kHintLevel);
    // A touch at the very bottom would put the hint partly below the screen. It reaches 102 down
    // from its middle, so it has to be moved up to 102 at least.
    PopupViewController::getInstance()->setTouchPos({300, 0});
    for (int count : {5, 120})
        FlyHint_new::static_FlyHint("ico107000.png", "", "", "Militia", count, "107000", false, 1, 3, 0, false, 0, true);
    const auto hints = allBelow<FlyHint_new>(level);
    // The hint for 120 replaces the one for 5, and the number below has to be the newer one.
    REQUIRE(hints.size() == 1);
    CHECK(hints[0]->getPositionY() >= 102);
    city.wait(0.5);
    CHECK(city.text("m_contentText_num") == "+120");
    const Rect figure = hints[0]->findByName("m_picContainer")->getChildren().front()->boundingBox();
    CHECK(figure.getMinY() > -102);  // from boots to helmet
    CHECK(figure.getMaxY() < 102);
    CHECK(figure.size.height > 150);
    CHECK(city.text("m_labTip") == lang("170675"));
    city.wait(1.1);
    CHECK(allBelow<FlyHint_new>(level).empty());
}

TEST_CASE("special and elite troops are grey until their research is done") {
    City city;
    auto learn = [](int science) { scienceInfo().scienceMap[science].level = 1; };
    // Pairs the unit 107001 with the research 5001.
    GlobalData::shared()->specialArmsK2 = "107001,5001";
    CHECK(!CCCommonUtils::isUnitLocked("107001", 0));
    // The same unit is open with 0 and locked with 31: the second argument decides whether the
    // special research counts. 107009 is locked with 0 too, by the research named in its own
    // configuration.
    CHECK(CCCommonUtils::isUnitLocked("107001", 31));
    CHECK(CCCommonUtils::isUnitLocked("107009", 0));
    learn(5001);
    learn(std::stoi(CCCommonUtils::getPropById("107009", "science")));
    CHECK(!CCCommonUtils::isUnitLocked("107001", 31));
    CHECK(!CCCommonUtils::isUnitLocked("107009", 0));
}
