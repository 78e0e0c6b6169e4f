// The bars around city and world: what they show, whom they belong to, and what a touch of them opens.
#include "Ext/GUI/WindowKit.h"
#include "Ext/LocalController.h"
#include "controller/city/FunBuildController.h"
#include "controller/heroes/QJHeroController.h"
#include "engine/host/settings.h"
#include "engine/scene/director.h"
#include "engine/scene/progress.h"
#include "records/queue/QueueState.h"
#include "records/stages/StageState.h"
#include "server/city/city.h"
#include "tests/chatModule.h"
#include "tests/hud/hudGame.h"
#include "view/queue/BuildQueueCell.h"
#include "view/upgrade/BuildListView.h"
#include "view/upgrade/BuildUpgradeView.h"
#include <fmt/ranges.h>
#include <set>

namespace {
struct Tap {
    const char *node, *window;
};
constexpr Tap taps[] = {
    {"m_mailBG", "MailPopUpView"},
    {"m_vipNode", "VipDetailView"},
    {"m_chatBG", "ChatView"},
    {"m_quest", "HeroListPopupView"},
    {"m_storeBG", "StoreView"},
    {"m_allianceKuang", "JoinAllianceView"},
    {"m_configSet", "SuggestionView"},
    {"m_statusBtn", "ItemStatusView"},
    {"m_questBG", "ChangeNickNameView"},
    {"m_mailBGNew", "QuestNewPopUpView"},
    {"m_newuserHelpBG", "HelpPopupView"},
    {"m_healthNode", "AddHealthView"},
    {"m_woodBarNode", "UseResToolView"},
    {"m_stoneBarNode", "UseResToolView"},
    {"m_ironBarNode", "UseResToolView"},
    {"m_foodBarNode", "UseResToolView"},
    {"m_playerBG", "GeneralsPopupViewNew"},
    {"m_nodeGoldIconTouch", "GoldExchangeView"},
};
}

TEST_CASE("hud: only what is true shows, all of it on the screen") {
    for (const char* screen : {"640x852", "640x1494"}) {
        Hud game({.level = 12, .screen = screen});
        const Size window = Director::getInstance()->getWinSize();
        std::set<std::string> texts;
        for (Node* node : below(&hud())) {
            INFO(screen, " ", pathOf(node));
            if (!node->hasVisibleParents()) continue;
            if (textOf(node).empty()) continue;
            if (pathOf(node).find("BuildQueueCell") == std::string::npos) texts.insert(node->getName());
            const Rect box = rectangleOf(node);
            CHECK((box.origin.x >= 0 && box.origin.y >= 0 && box.origin.x + box.size.width <= 640 &&
                   box.origin.y + box.size.height <= window.height));
        }
        CHECK(
            fmt::format("{}", fmt::join(texts, " ")) ==
            " m_allianceBtnTitle m_food m_goldNum m_healthTxt m_iron m_level m_mailBtnTimes m_mailBtnTitle "
            "m_messageText m_nameLabel m_power m_powerName m_questBtnTitle m_questBtnTitleNew m_questGotoTitleLabel m_questTipNum m_stageStrengthVal "
            "m_stone m_storeBtnTitle m_title m_vipText m_wood m_worldBtnTitle");
        CHECK(textIn("m_power") == CC_CMDITOAL((long long)me().getTotalPower()));
        CHECK(game.warnings() == Texts{});
    }
}

TEST_CASE("hud: each area opens its window with one tap") {
    Hud game;
    game.fill();
    for (const char* badge : {"m_mailBGNode3", "m_bagBGNode3", "m_questTipBG"}) CHECK(shown(badge));
    for (const Tap& tap : taps) {
        INFO(tap.node);
        CHECK(shown(tap.node));
        finger(TouchPhase::began, middleOf(part(tap.node)));
        CHECK(bool(hud().findByName("glow")) == (tap.window == std::string("UseResToolView")));
        finger(TouchPhase::ended, middleOf(part(tap.node)));
        const Texts opened = game.opened();
        CHECK_MESSAGE(opened == Texts{tap.window}, fmt::format("{}", opened));
    }
    CHECK(hud().getNodeByIndex("UI_alliance") == part("m_allianceKuang"));
    CHECK_FALSE(hud().getNodeByIndex("UI_nonsense"));
    CHECK_FALSE(shown("m_helpNumNode"));

    game.play("tap m_homeBG; until WorldMapView 8; wait 2");
    REQUIRE(SceneController::getInstance()->currentSceneId == kWorldScene);
    for (const Tap& tap : {Tap{"m_skillBG", "UseSkillPopUpView"},
                           Tap{"m_faveBG", "FavoriteList"},
                           Tap{"m_miniBG", "MinimapView"},
                           Tap{"m_worldUINode", "MoveToView"}}) {
        tapAt(middleOf(part(tap.node)));
        CHECK(game.opened() == Texts{tap.window});
    }
    CHECK((shown("m_homeBack") && !shown("m_world") && !shown("queues") && !shown("m_UIQuestNode")));
    CHECK(game.warnings() == Texts{});
}

TEST_CASE("hud: on the shortest phone the question mark and the quill stand side by side") {
    Hud game({.level = 5, .screen = "640x852"});
    for (const Tap& tap : {Tap{"m_configSet", "SuggestionView"}, Tap{"m_newuserHelpBG", "HelpPopupView"}}) {
        tapAt(middleOf(part(tap.node)));
        CHECK(game.opened() == Texts{tap.window});
    }
}

TEST_CASE("hud: taps that go on where one has closed a window open nothing beneath it") {
    Hud game;
    game.play("open StoreView; wait 1");
    const Vec2 back = middleOf(part("m_popupReturnBtn"));  // the portrait lies below
    const auto tapQuickly = [&](Vec2 place) {
        for (TouchPhase phase : {TouchPhase::began, TouchPhase::ended}) touch(phase, place);
        game.wait(0.25);
    };
    for (int taps = 0; taps < 4; ++taps) tapQuickly(back);
    CHECK(game.opened() == Texts{});
    tapQuickly(middleOf(part("m_mailBG")));  // elsewhere it is meant
    CHECK(game.opened() == Texts{"MailPopUpView"});

    const std::string before = game.play("find site33");
    tapQuickly(back);
    game.opened();
    popups().setTouchPos({300, 500});
    popups().waitForPause();
    touch(TouchPhase::began, {300, 500});
    for (float x : {340, 380, 420}) {
        touch(TouchPhase::moved, {x, 500});
        game.wait(0.03);
    }
    touch(TouchPhase::ended, {420, 500});
    game.wait(0.5);
    CHECK(game.play("find site33") != before);  // a drag is meant
    CHECK(game.opened() == Texts{});
    tapAt(back);
    CHECK(game.opened() == Texts{"GeneralsPopupViewNew"});
}

TEST_CASE("hud: quick taps on the back button lead through a dialog and its panels to the city") {
    Hud game;
    game.play("open StoreView; wait 1; open MailPopUpView; wait 1");
    confirm("?", [] {});
    game.wait(1);
    CHECK(popups().getCurrViewCount() + popups().getGoBackViewCount() == 3);
    game.tapTwice("m_popupReturnBtn");
    CHECK(popups().getCurrViewCount() + popups().getGoBackViewCount() == 2);  // a double tap beside the dialog closes it alone
    game.tapTwice("m_popupReturnBtn", 4);
    CHECK(popups().getCurrViewCount() == 0);
}

TEST_CASE("hud: a finger that moves or is cancelled opens nothing, and leaves nothing") {
    Hud game;
    game.fill();
    const struct {
        Vec2 moved;
        TouchPhase end;
        bool opens;
    } cases[] = {
        {{30, 0}, TouchPhase::ended, true},
        {{0, -30}, TouchPhase::ended, true},
        {{31, 0}, TouchPhase::ended, false},
        {{0, -31}, TouchPhase::ended, false},
        {{}, TouchPhase::cancelled, false},
    };
    for (auto& each : cases)
        for (const char* area : {"m_woodBarNode", "m_questBG", "m_mailBG"}) {
            INFO(area, " ", each.moved.x, ",", each.moved.y);
            tapAt(middleOf(part(area)), each.moved, each.end);
            game.wait(0.3);
            CHECK(game.opened().size() == size_t(each.opens));
            CHECK_FALSE(hud().findByName("glow"));
            CHECK_FALSE(shown("m_mailclick"));
            CHECK(part("m_questGotoBg")->getScale() == 1);
        }
    finger(TouchPhase::began, middleOf(part("m_woodBarNode")));
    CHECK(hud().findByName("glow"));
    openPanel(panel("In between"));
    finger(TouchPhase::ended, middleOf(part("m_woodBarNode")));
    CHECK(game.taken() == Texts{});
}

TEST_CASE("hud: a zone war takes bars and touches away, and neither is lost") {
    Hud game;
    game.fill();
    const Vec2 mail = middleOf(part("m_mailBG"));
    hud().UIHide();
    for (const char* bar : {"m_UserNode", "m_goldNewNode", "m_mainControlNode", "m_UIQuestNode"}) CHECK_FALSE(shown(bar));
    CHECK(hud().getWoodIconPos() == Vec2());
    hud().UIMove(true);
    game.wait(0.5);
    CHECK((shown("m_UserNode") && shown("m_UIQuestNode") && middleOf(part("m_mailBG")) == mail));
    CHECK(hud().m_collectNode->convertToWorldSpace(hud().getWoodIconPos()).distance(middleOf(part("m_woodIcon"))) < 1);

    hud().setCanTouch(false);
    tapAt(mail);
    tapAt(middleOf(part("m_statusBtn")));
    CHECK(game.taken() == Texts{});
    game.goTo(kWorldScene);
    tapAt(mail);
    CHECK(game.opened() == Texts{"MailPopUpView"});
}

TEST_CASE("hud: gold counts to its new amount") {
    Hud game({.prepare = [](server::Player& player) { player.section("user").set("gold", 0); }});
    UIComponent::updateGold(1000);
    Texts seen;
    for (int i = 0; i < 18; ++i) {
        game.wait(0.05);
        seen.push_back(textIn("m_goldNum"));
    }
    CHECK(seen == Texts{"500",
                        "750",
                        "875",
                        "937",
                        "968",
                        "984",
                        "989",
                        "990",
                        "991",
                        "992",
                        "993",
                        "994",
                        "995",
                        "996",
                        "997",
                        "998",
                        "999",
                        "1,000"});

    UIComponent::updateGold(-5);
    game.wait(1);
    CHECK(textIn("m_goldNum") == "1,000");
    CHECK(part("m_goldNum")->getScale() == 1);
    CHECK(game.warnings().size() == 1);

    SceneController::getInstance()->removeGUI();
    UIComponent::updateGold(70);
    CHECK_FALSE(UIComponent::IsInstanceExist());
    CHECK(me().gold == 70);
}

TEST_CASE("hud: only what changed flies a text") {
    Hud game({.level = 0});
    auto flown = [&](Ref* object = nullptr) {
        postNotification("city_resources_update", object);
        const Texts texts = textsBelow(&hud(), "CCFloatingText");
        if (!texts.empty()) CHECK(game.find(texts[0])->getColor() == (texts[0][0] == '-' ? palette::red : palette::green));
        game.wait(1);
        return texts;
    };
    data().resourceInfo.wood = 0;
    CHECK(flown(Bool::create(true)) == Texts{});
    data().resourceInfo.wood = 1234;
    CHECK(flown() == Texts{"+1234"});
    CHECK(textIn("m_wood") == "1.2K");
    data().resourceInfo.food -= 50;
    data().resourceInfo.iron += 9;  // its bar comes with a later level
    CHECK(flown() == Texts{"-50"});
    me().gold += 10;
    CHECK(flown() == Texts{});
}

TEST_CASE("hud: the bars belong to the view on top") {
    Hud game({.level = 0});
    game.fill();
    auto bars = [] {
        std::string all;
        for (const char* bar : {"m_popupReturnBtn",
                                "m_popupHelp",
                                "m_closeBtn",
                                "m_woodBarNode",
                                "m_ironBarNode",
                                "m_stoneBarNode",
                                "m_playerBG",
                                "m_goldNewNode",
                                "queues",
                                "m_UIQuestNode",
                                "m_mainControlNode"})
            if (shown(bar)) all += std::string(bar) + " ";
        return all + (shown("m_popupTitleName") ? textIn("m_popupTitleName") : "");
    };
    const std::string overlay = "m_woodBarNode m_playerBG m_goldNewNode queues m_UIQuestNode m_mainControlNode ";
    const std::string store = "m_popupReturnBtn m_popupHelp m_goldNewNode Store";
    const Vec2 home = part("m_woodBarNode")->getPosition();
    REQUIRE(bars() == overlay);
    openPanel(panel("Store", HudMode::store));
    hud().showPopupHelp(true);
    CHECK(bars() == store);

    SUBCASE("one covers it, and leaves") {
        for (bool slides : {false, true}) {
            slides ? popups().addPopupInViewWithAnim(panel("Item")) : openPanel(panel("Item"));
            hud().showCloseBtn(true);
            game.wait(0.5);
            CHECK(bars() == "m_popupReturnBtn m_closeBtn Item");
            game.play("tap m_popupReturnBtn");
            CHECK(bars() == store);
            game.wait(0.5);
            CHECK(bars() == store);
        }
        game.play("tap m_popupReturnBtn");
    }
    SUBCASE("a dialog has its own wishes, for as long as it is there") {
        PopupBaseView* dialog = panel("");
        openDialog(dialog);
        CHECK(bars() == store);
        hud().showResourceBar(true, false);
        hud().setResourceButtonPos(true);
        CHECK(bars() == "m_popupReturnBtn m_popupHelp m_woodBarNode ");
        CHECK(part("m_woodBarNode")->getPosition() == part("m_woodPos")->getPosition());
        dialog->closeSelf();
        CHECK(bars() == store);
        closeAllWindows();
    }
    SUBCASE("one has a way back of its own") {
        openPanel(panel("Item"));
        postNotification("msg_show_backbutton_unvisible");
        CHECK(bars() == "Item");
        closeAllWindows();
    }
    SUBCASE("the scene changes while one slides") {
        popups().addPopupInViewWithAnim(panel("Item"));
        game.goTo(kWorldScene);
        game.goTo(kCityScene);
    }
    SUBCASE("build menu and upgrade window") {
        closeAllWindows();
        openPanel(BuildListView::create(6));
        game.wait(1);
        const std::string menu = bars();
        openPanel(BuildUpgradeView::create(400000000));
        game.wait(1);
        CHECK((shown("m_popupReturnBtn") && !shown("queues") && !shown("m_ironBarNode") && !shown("m_stoneBarNode")));
        game.play("tap m_popupReturnBtn; wait 1");
        CHECK(bars() == menu);
        game.play("tap m_popupReturnBtn; wait 1");
    }
    CHECK(bars() == overlay);
    CHECK(part("m_woodBarNode")->getPosition() == home);
}

TEST_CASE("hud: mail lists are edited from the title bar") {
    Hud game;
    game.fill();
    ChatModule module({"setMailSave"});
    game.listen("mail_edit_msg");
    openPanel(panel("Mail", HudMode::mail));
    game.play("tap m_delMailOpBtn");
    hud().showPopupHelp(false);
    CHECK((shown("m_cancelDelMailBtn") && !shown("m_delMailOpBtn")));
    game.play("tap m_cancelDelMailBtn");
    CHECK(shown("m_delMailOpBtn"));
    mailState().pendingMailSaveMap = {{"a", 1}, {"b", 0}};
    game.play("tap m_popupReturnBtn");
    CHECK(game.taken() == Texts{"mail_edit_msg", "mail_edit_msg"});
    CHECK(module.taken() == Texts{"setMailSave(a,1)", "setMailSave(b,0)"});
}

TEST_CASE("hud: the builders' column folds, and stays folded") {
    Hud game;
    BuildQueueCell* builder = hud().getBuildQueueCell1();
    REQUIRE((builder && hud().getBuildQueueCell2()));
    const float open = part("m_openQueueNode")->getPositionY();
    REQUIRE(FunBuildController::getInstance()->startUpFunBuild(400000000));
    game.wait(1.5);
    CHECK(hud().getBuildQueueCell1() == builder);
    CHECK(builder->getCurrState() == BuildQueueCell::kWorking);
    CHECK(game.text("m_queueWorkingLabel") == "1");

    tapAt(middleOf(part("m_openQueueNode")));
    game.wait(0.1);
    tapAt(middleOf(part("m_openQueueNode")));
    game.wait(1);
    for (const char* notice : {"msg_queue_add", "msg_queue_remove", "SortQueuePosition", "show_science_queue", "scene_changed"})
        postNotification(notice);
    game.wait(3);
    CHECK_FALSE(builder->hasVisibleParents());
    CHECK(part("m_openQueueNode")->getPositionY() == -190);
    CHECK((shown("m_queueWorkingBg") && game.text("m_queueWorkingLabel") == "1"));

    game.play("tap m_openQueueNode; wait 1");
    CHECK(builder->hasVisibleParents());
    CHECK(part("m_openQueueNode")->getPositionY() == doctest::Approx(open));
    hud().updateBuildState(false);
    CHECK((!hud().getBuildQueueCell1() && !shown("m_openQueueNode")));
}

TEST_CASE("hud: researchers are listed no longer than their Institute is being built") {
    Game game({.prepare = [](server::Player& lord) { server::placeBuilding(lord, buildingTypes::kHeadquarters, 0, 8, 0); }});
    game.refuse("build.create");
    REQUIRE(buildings().startOpenFunBuild(buildingTypes::kInstitute, 6));
    game.wait(3);
    REQUIRE(buildings().getBuildNumByType(buildingTypes::kInstitute) == 0);
    CHECK_FALSE(game.find("ScienceQueueCell"));
}

TEST_CASE("hud: marches are listed while they run, two rows or all") {
    Hud game;
    game.fill();
    game.quest->nameKey = "102162";
    game.quest->showtype = 4;
    game.goTo(kWorldScene);
    for (int i = 0; i < 6; ++i) {
        QueueInfo& queue = queueState().queueMap[9000 + i];
        queue.type = i == 0 || i == 5 ? 14 : 15;
        queue.finishTime = data().getWorldTime() + (i < 5 ? 600 : -1);  // the last has ended, though its queue hasn't
        queue.endTime = data().getWorldTime() + 600;
    }
    postNotification("msg_queue_add");
    CHECK(textsBelow(part("m_questNameNode"))[0].ends_with(lang("77775138")));
    CHECK(part("m_queueCell")->getChildrenCount() == 2);
    CHECK(game.text("m_lbExpansion") == "3 more");
    game.play("tap m_cdExpansion");
    CHECK(part("m_queueCell")->getChildrenCount() == 5);
    CHECK(part("m_cdBG")->getPositionY() - part("m_expansionNode")->getPositionY() == 177);
}

TEST_CASE("hud: moving a building has a hint that can end it") {
    Hud game;
    FunBuildController* buildings = FunBuildController::getInstance();
    buildings->OpenMoveBuild();
    CHECK(game.text("m_moveBuildLabel") == lang("102366"));
    buildings->SetMoveBuildPos(buildingIds::placeOf(kDepot));
    CHECK(game.text("m_moveBuildLabel") == lang("102368"));
    game.play("tap m_closeNodeBtn");
    CHECK((!buildings->isMoveMode() && !shown("m_MoveBuildMsgNode")));
}

TEST_CASE("hud: a finished building counts the power up, once") {
    Hud game({.level = 0});
    const double before = me().getTotalPower();
    auto power = [] { return std::stod(CCCommonUtils::replaceString(textIn("m_power"), ",", "")); };
    REQUIRE(FunBuildController::getInstance()->startUpFunBuild(400000000));
    std::vector<double> seen;
    for (int i = 0; i < 200; ++i) {
        game.wait(0.05);
        seen.push_back(power());
    }
    const double total = me().getTotalPower();
    CHECK(total > before);
    CHECK(std::ranges::is_sorted(seen));
    CHECK(seen.back() == total);
    const auto between = std::ranges::count_if(seen, [&](double value) { return value > before && value < total; });
    CHECK((between > 1 && between < 10));
    game.logInAgain();
    CHECK(me().getTotalPower() == total);
}

TEST_CASE("hud: level and rings") {
    Hud game;
    auto ring = [] { return static_cast<ProgressTimer*>(part("m_expNode")->getChildren()[0].get())->getPercentage(); };
    HeroInfo& hero = *heroes().getHeroCurMaxExp();
    hero.heroCurrentExp = 30;
    hero.heroLvMaxExp = 40;
    hud().setUserData();
    CHECK(ring() == 68.75);

    heroState().heroMap.clear();  // until there is one, the player's own counts
    const struct {
        int exp, most;
        float percent;
    } cases[] = {{50, 100, 62.5}, {0, 0, 50}, {-4, 10, 50}};
    for (auto& each : cases) {
        game.push("push.user.update", dict({{"exp", CC_ITOA(each.exp)}, {"maxExp", CC_ITOA(each.most)}}));
        CHECK(ring() == each.percent);
    }
    me().level = data().playerMaxK1;
    hud().setUserData();
    CHECK(textIn("m_level") == lang("102183"));

    for (int i = 0; i < 6; ++i) {  // a server that never raises the level
        game.answer("user.lv", Dictionary::create());
        me().exp = me().maxExp + 1;
        game.rebuild();
    }
    CHECK(ring() == 75);
    CHECK(game.sent("user.lv").size() == 4);
}

TEST_CASE("hud: each step of the tick runs, whatever the others did") {
    Hud game;  // above the level for help hints
    game.fill();
    UserDefault::getInstance().setStringForKey("ZombieAttack", "1");
    const double now = data().getWorldTime();
    game.sendMarches({{.type = 9, .arrival = now + 8, .ignored = true}, {.type = 9, .arrival = now + 16}});
    game.joinAlliance();
    me().sanBuQuStage = 3;
    game.refuse("get.leader.pt");
    game.wait(4);
    CHECK_FALSE(game.find("ZombieAttack_new"));
    game.wait(6);
    CHECK(findNodes("ZombieAttack_new").size() == 1);
    game.wait(44);
    CHECK(game.sent("get.leader.pt").size() == 1);
    CHECK(me().allianceInfo->leaderWorldPoint == -1);

    game.answer("get.leader.pt", dict({{"leaderWorldPoint", CC_ITOA(worldGrid::indexOf({300, 300}))}}));
    ToolController::getInstance()->takeLocally(itemIds::kAllianceRelocation, 1);  // the sample's move to the alliance
    game.play("until m_joinBtn 15; wait 1");
    game.answer("get.leader.pt", dict({{"leaderWorldPoint", CC_ITOA(worldGrid::indexOf({340, 300}))}}));  // she has moved since
    game.play("tap m_joinBtn; until WorldMapView 8; wait 2");
    CHECK(isOnScreen(game.find("tile:340,300")));
    CHECK(me().sanBuQuStage == -1);
    game.goTo(kCityScene);
    me().sanBuQuStage = 3;
    UserDefault::getInstance().setBoolForKey(me().uid + "isFirstHelpMoveCity", false);
    game.wait(5);
    CHECK_FALSE(game.find("m_joinBtn"));  // he has moved by himself

    game.listen("msg.talk.open");
    hud().resetTalkPrompt();
    game.wait(5.5);
    openPanel(panel("Quiet again"));
    game.wait(5.5);
    CHECK(game.taken() == Texts{});
    game.wait(2);
    CHECK(game.taken().size() == 1);
}

TEST_CASE("hud: a battle ends it, and the next one goes on where it stood") {
    Hud game;
    game.fill();
    game.listen("guide_index_change");
    game.joinAlliance();
    me().allianceInfo->leaderWorldPoint = 5;
    me().sanBuQuStage = -1;
    data().serverSwitchMap["new_invite"] = "1";
    data().newInvite = "friend";
    stageState().towerDefenseInfo.isNewState = true;
    game.rebuild();
    const Texts before = textsBelow(part("m_upNode"));

    hud().telephoneShowAni();
    game.goTo(kReplayScene);
    CHECK_FALSE(UIComponent::IsInstanceExist());
    CHECK_FALSE(game.find("flight"));
    CHECK(game.taken() == Texts{"quest_ani"});
    for (const char* notice : {"city_resources_update", "msg_queue_add", "scene_changed"}) postNotification(notice);
    game.push("player.info", Dictionary::create());
    CHECK_FALSE(UIComponent::IsInstanceExist());

    game.goTo(kCityScene);
    CHECK(textsBelow(part("m_upNode")) == before);
    CHECK((shown("queues") && shown("m_UIQuestNode")));
    CHECK(me().sanBuQuStage == -1);
    CHECK(game.sent("newinvite.accept").size() == 1);
    CHECK(game.sent("towerdefense.remove.newState").size() == 1);
    CHECK(game.warnings() == Texts{});
}

TEST_CASE("hud: its buttons make way only in a large city") {
    Hud game;
    game.fill();
    FunBuildInfo* headquarters = FunBuildController::getInstance()->getFunbuildById(400000000);
    postNotification("msg_hide_gameui_button");
    CHECK(hud().getShowGameUI());
    headquarters->level = 31;
    int prompts = 0;
    for (int i = 0; i < 12; ++i) {
        postNotification("msg_hide_gameui_button");
        game.wait(0.5);
        CHECK_FALSE(game.find("m_mailBG"));
        prompts += bool(game.find(lang("108903")));
        postNotification("msg_show_gameui_button");
        game.wait(2);
        CHECK(game.find("m_mailBG"));
    }
    CHECK(prompts == 10);

    GlobalData::shared()->gameUiVisible = true;
    postNotification("msg_hide_gameui_button");
    openPanel(panel("Any"));
    CHECK(hud().getShowGameUI());
}

TEST_CASE("hud: a quiet second and notices without news make nothing new") {
    Hud game;
    game.fill();
    game.sendMarches({{.type = 9}});
    data().cityFireTime = (game.now() + 60) * 1000;
    game.wait(2);
    const auto before = below(&hud());
    game.wait(2);
    for (const char* notice : {"city_resources_update", "msg_queue_add", "SortQueuePosition"}) postNotification(notice);
    CHECK(std::ranges::equal(below(&hud()), before, [](Node* a, Node* b) { return a == b; }));
}

TEST_CASE("hud: odd notices and rows change nothing") {
    Hud game;
    game.fill();
    game.addIcon(14);
    Dictionary* rows = LocalController::shared()->getGroupByKey("btn_on");
    rows->setObject(dict({{"id", "1"}, {"order", "1"}}), "1");
    rows->setObject(dict({{"id", "2"}, {"type", "99"}}), "2");
    game.rebuild();
    const Texts before = textsBelow(&hud());
    for (const char* notice : {"Veteran_Player_Import",
                               "onResponsed3rdPlatform",
                               "guide.prop.use",
                               "show_guide_video",
                               "leave_ckf_server",
                               "GoldExchange.Change",
                               "questStateUpdate",
                               "city_resources_update",
                               "msg_guide_startscene_first",
                               "msg_queue_remove",
                               "vip.refresh",
                               "scene_changed"})
        for (Ref* object : std::initializer_list<Ref*>{nullptr, Array::create(), Float::create(1)}) postNotification(notice, object);
    postNotification("onResponsed3rdPlatform", String::create("{broken"));
    hud().findByName("Guide_StartScene")->removeFromParent();  // that notice needs no object
    CHECK(textsBelow(&hud()) == before);
    CHECK(hud().eventIcons().findCell(14));
    CHECK(game.warnings().size() == 2 + 5 * 3 + 2);  // the rows; the five that need an object; the broken text, which two read
}

TEST_CASE("hud: it works without any one of its members") {
    Hud game;
    game.fill();
    game.sendMarches({{.type = 9}});
    game.quest->state = QuestInfo::kComplete;
    Texts differences;
    LayoutView::onLoaded = [&](LayoutView*, const Layout& layout) {
        std::ranges::copy(layout.differences(), std::back_inserter(differences));
    };
    game.rebuild();
    LayoutView::onLoaded = nullptr;
    CHECK(differences == Texts{});

    const auto file = LayoutFile::load("ccbi/gameUI.ccbi", "en");
    for (LayoutItem& item : const_cast<LayoutFile&>(*file).items) {
        const std::string name = std::exchange(item.name, "");
        if (name.empty()) continue;
        INFO(name);
        game.rebuild();
        openPanel(panel("Title"));
        hud().showReturnGuide();
        closeAllWindows();
        hud().updateTime();
        hud().onQuestGuide(true);
        hud().onFlyOutPut(0);
        hud().onQueueAnimation();
        hud().onMoveAndPlay(0);
        tapAt({160, 1110});
        item.name = name;
        const Texts warnings = game.warnings();
        CHECK_MESSAGE(warnings.size() <= 1, fmt::format("{}", warnings));
    }
}
