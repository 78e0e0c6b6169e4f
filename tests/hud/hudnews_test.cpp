// What the HUD tells by itself: alarms, invitations, the chat's line, rewards, events and hints.
#include "Ext/GUI/WindowKit.h"
#include "Ext/LocalController.h"
#include "controller/city/FunBuildController.h"
#include "controller/events/ActivityController.h"
#include "engine/base/clock.h"
#include "engine/host/settings.h"
#include "records/city/CityState.h"
#include "records/queue/QueueState.h"
#include "tests/chatModule.h"
#include "tests/hud/hudGame.h"
#include "view/tutorial/tutorial.h"
#include <fmt/ranges.h>

// Thirty days without a harvest fill each farm, and then three resource updates come in a row. The
// whole list of floating texts is compared, so a second notice fails the test just as none at all
// would.
TEST_CASE("hud: full farms say so once") {
    Hud game;
    for (auto& [id, building] : cityState().buildingMap)
        if (buildingIds::typeOf(id) == buildingTypes::kFarm) building.refreshTime -= 30 * 86400;
    FunBuildController::getInstance()->updateAllOutPut();
    for (int i = 0; i < 3; ++i) postNotification("city_resources_update");
    CHECK(textsBelow(&hud(), "CCFloatingText") == Texts{lang("102286")});
}

// An ally before or after an enemy gives red, so the order of the marches mustn't matter. The
// later steps use the same HUD, and each has to clear away what the one before it left.
TEST_CASE("hud: the watchtower is red for any enemy that isn't ignored") {
    Hud game;
    game.fill();
    // An ally's march alone gives green, but the missile is an ally's too and still has to give
    // red: its type 13 outweighs the flag. An ignored march gives neither colour and doesn't spoil
    // an ally's green.
    const Incoming ally{.ally = true}, enemy, ignored{.ignored = true}, missile{.type = 13, .ally = true};
    // clang-format off
    const struct { std::vector<Incoming> marches; bool red, green; } cases[] = {
        {{ally}, false, true},           {{ally, enemy}, true, false}, {{enemy, ally}, true, false}, {{ignored, ally}, false, true},
        {{ally, missile}, true, false},  {{ignored}, false, false},    {{}, false, false},
    };
    // clang-format on
    for (auto& each : cases) {
        INFO((&each - cases));
        game.sendMarches(each.marches);
        game.wait(1);
        CHECK(shown("m_watchNode") == each.red);
        CHECK(shown("m_greenWatchNode") == each.green);
    }
    game.sendMarches({ignored});
    game.push("push.world.march.fail", dict({{"uuid", "ignored"}}));  // he has arrived, by the server's clock
    game.wait(1);
    CHECK(!shown("m_watchNode"));
    game.sendMarches({{.type = kZombieMarch}, {.type = kReinforceMarch, .ally = true}});
    game.wait(1);
    CHECK(hud().findByName("redFrame"));
    UserDefault::getInstance().setStringForKey("zombieGuide", "11970300");  // his first horde came with the tutorial
    game.sendMarches({{.type = kZombieMarch}, enemy});
    game.wait(1);
    tapAt(middleOf(part("m_watchNode")));
    CHECK(game.opened() == Texts{"WatchtowerView"});
    CHECK(hud().findByName("redFrame"));
    // The frame is still up from the marches when the loop starts, so level -1 already shows that
    // the event takes it away. After 4 it has to go at 5 and come back at 8.
    for (int level = -1; level <= 10; ++level) {
        enemyInfo().warningLevel = level;
        postNotification("enemy_info_change");
        CHECK(bool(hud().findByName("redFrame")) == (level == 0 || level == 4 || level == 8 || level == 9));
    }
    me().armyPower = 1100;
    // Against an army of 1100, a horde of 900 is 82 percent and green, 1000 is 91 percent and
    // yellow, 1200 is stronger and red. So green ends somewhere between the first two, before the
    // sides are equal.
    for (auto [zombies, icon] : {std::pair(900, "icon_green.png"), std::pair(1000, "icon_yellow.png"), std::pair(1200, "icon_red.png")}) {
        game.sendMarches({{.type = 9, .zombiePower = double(zombies)}});
        game.wait(1);
        // Exactly one child also means that the former icon was taken out and not just covered by
        // the new one.
        REQUIRE(part("m_showAttack")->getChildrenCount() == 1);
        CHECK(static_cast<Sprite*>(part("m_showAttack")->getChildren()[0].get())->getTextureRect().origin ==
              CCLoadSprite::createSprite(icon)->getTextureRect().origin);
    }
}

TEST_CASE("hud: alarms close up, and the city burns until its time, in the city only") {
    Hud game({.level = 12, .prepare = [](server::Player& player) {
                  // The reply carries ft in milliseconds: the wall clock plus 30 seconds, times
                  // 1000. The wait for the end of the fire divides cityFireTime by 1000 again.
                  player.section("world").setObject(server::number((gameClock::wall() + 30) * 1000), "ft");
              }});
    game.fill();
    const float lowest = part("m_fireNode")->getPositionY();
    CHECK(shown("m_fireNode"));
    game.sendMarches({{}});
    game.joinAlliance();
    me().allianceInfo->helpCount = 8;
    postNotification("msg_alliance_help_num_change");
    postNotification("mailMonster_List_Change");
    game.wait(1.2);
    Texts opened;
    for (float y = lowest; const char* alarm : {"m_allianceHelpAll", "m_watchNode", "m_fireNode", "m_reportNode"}) {
        // exchange hands the expected height to the comparison and then moves y up by 80, so the
        // four alarms stand at lowest, +80, +160 and +240, in the order of the list.
        CHECK(part(alarm)->getPositionY() == std::exchange(y, y + 80));
        tapAt(middleOf(part(alarm)));
        for (const std::string& window : game.opened()) opened.push_back(window);
    }
    CHECK(fmt::format("{}", fmt::join(opened, " ")) == "AllianceHelpView WatchtowerView");
    CHECK(game.find(lang("report_empty")));

    game.goTo(kWorldScene);
    CHECK_FALSE(shown("m_fireNode"));
    // Without the fire the report comes down from +240 to +160, so a hidden alarm leaves no gap.
    CHECK(part("m_reportNode")->getPositionY() == lowest + 160);
    game.goTo(kCityScene);
    // Waits until one and a half seconds before the fire's end; the three seconds further on then
    // lead one and a half seconds past it.
    game.wait(data().cityFireTime / 1000 - game.now() - 1.5);
    CHECK(shown("m_fireNode"));
    game.wait(3);
    CHECK((!shown("m_fireNode") && part("m_fireGlow")->getChildrenCount() == 0));
}

TEST_CASE("hud: the banner offers an open invitation, and keeps to it") {
    Hud game;
    game.fill();
    hud().saveSanBuQuStage(0);
    me().sanBuQuStage = 1;
    // Invitation 2 is given 1 and invitation 1 is given 0, the value that deal still has later
    // when nobody has joined. The banner must pass over the first and name the second.
    game.invite("2", 1);
    game.invite("1", 0, false);
    postNotification("msg_alliance_invites_data");
    game.play("until m_joinBtn 27; wait 1");
    CHECK(textIn("m_tomic").starts_with("Ravens1"));
    CHECK(hud().getSanBuQuShowed());
    CHECK_FALSE(UIComponent::checkAllInviteCondition());
    // Another open invitation comes while the banner is up: the request sent later must still name
    // mail 1.
    game.invite("3", 0);
    tapAt(middleOf(part("m_tomic")));  // the chat line lies below

    // doctest runs the whole test once for each subcase, with a new Hud each time. The lines below
    // serve all three, and joins tells them what to expect: only the accepted invitation may
    // change deal, the stage and the window.
    bool joins = false;
    SUBCASE("refused") { game.refuse("al.acceptinvite"); }
    SUBCASE("the alliance is gone") { game.answer("al.acceptinvite", dict({{"resultCode", "1"}})); }
    SUBCASE("accepted") {
        Dictionary *reply = Dictionary::create(), *info = Dictionary::create();
        info->setObject(dict({{"uid", "7"}}), "alliance");
        reply->setObject(info, "allianceInfo");
        game.answer("al.acceptinvite", reply);
        game.refuse("get.leader.pt");
        joins = true;
    }
    game.play("tap m_joinBtn; wait 1");
    REQUIRE(game.sent("al.acceptinvite").size() == 1);
    CHECK(game.sent("al.acceptinvite")[0]->getString("mailId") == "1");
    CHECK(mailState().mailMap["1"]->deal == int(joins));
    CHECK(me().sanBuQuStage == (joins ? 2 : 1));
    CHECK(bool(game.find("AllianceInfoView")) == joins);  // under the word that this server knows no such alliance
}

TEST_CASE("hud: who takes a new name on the alliance's advice greets it") {
    Hud game({.level = 6, .prepare = [](server::Player& lord) { foundWolves(lord); }});
    game.play("server item 200021 1; wait .5");
    renameStage() = 2;  // he agreed to the banner
    game.play(
        "tap m_playerBG; until GeneralsPopupViewNew 3; wait .5; open ChangeNickNameView; wait .5; tap m_nameEdit; type Trailblazer\\n; "
        "wait 1; tap m_okBtn; until ChatView 3");
    CHECK(me().name == "Trailblazer");
    // The stage goes from 2 to 5 in the course of the script, which types the name, confirms it
    // and waits for the chat to open.
    CHECK(renameStage() == 5);
}

TEST_CASE("hud: the chat line shows one line of one channel") {
    Hud game;
    game.fill();
    auto line = [] { return Texts{textIn("m_chatName"), textIn("m_playername"), textIn("m_messageText")}; };
    const Texts country{"VIP 3", "(RVN)Mara", "Rally at the old bridge"};
    CHECK(line() == country);
    // Type 2 goes to the alliance's channel. The line stands on the country's, type 0, so it must
    // not change; further down, the same message does show once the channel has been switched.
    game.say({{"type", "2"}, {"senderName", "Olek"}, {"msg", "Need help"}});
    CHECK(line() == country);

    std::string chinese;
    for (int i = 0; i < 80; ++i) chinese += "集结";
    // Four ways to be too long: wide letters, narrow ones, 160 Chinese characters without a space,
    // and bytes that are no valid UTF-8, since \xff never occurs in it and \xc3 lacks its second
    // byte.
    for (const std::string& text : {std::string(5000, 'W'), std::string(300, 'i'), chinese, "🙂\xff\xc3" + std::string(200, 'x')}) {
        game.say({{"type", "0"}, {"senderName", text}, {"msg", text}});
        CHECK(rectangleOf(part("m_messageText")).size.width <= 550);
        // The lower bound keeps the cut from coming too early: the dots must follow nearly as much
        // text as 550 can hold.
        CHECK(rectangleOf(part("m_messageText")).size.width > 500);
        CHECK(textIn("m_messageText").ends_with("..."));
    }
    game.say({{"type", "0"}, {"senderName", "Mara"}, {"msg", "first\nsecond"}});
    CHECK(textIn("m_messageText") == "first");

    me().isFirstJoin = 0;
    tapAt(middleOf(part("m_chatBG")), {-25, 0});  // in no alliance, its channel is empty and offers one
    CHECK(game.opened() == Texts{"ChatView"});
    game.wait(0.5);
    CHECK((textIn("m_messageText") == lang("105310") && shown("m_allianceIcon")));
    game.joinAlliance();
    game.say({{"type", "2"}, {"senderName", "Olek"}, {"msg", "Need help"}});
    CHECK(line() == Texts{"", "Olek", "Need help"});

    ChatModule module({});
    JavaBridge::getInstance().provide("com/tessly/chatservice/controller/ServiceInterface", "isStickMsg", [](auto&) { return true; });
    tapAt(middleOf(part("m_chatBG")), {200, 0});
    CHECK((textIn("m_messageText") == "[Pinned message]" && shown("m_countryIcon")));
}

TEST_CASE("hud: a quest's reward flies after the reply") {
    Hud game;
    game.fill();
    // A record of the configuration stands in for a quest's.
    Dictionary* record = LocalController::shared()->getObjectByKey("7000001");
    // Three items but two counts: the third has no number to go with it and must be left out, so
    // the expected texts are 2 and 3 for the items, then 5, 1.5K for 1500, and 7.
    for (auto [key, value] : {std::pair("item", "200008|200021|200101"),
                              std::pair("num", "2|3"),
                              std::pair("gold", "5"),
                              std::pair("food", "1500"),
                              std::pair("exp", "7")})
        record->set(key, value);
    game.giveQuest("7000001", QuestInfo::kComplete);
    postNotification("questStateUpdate");
    CHECK((shown("m_canGet") && shown("m_questReceiveBg") && !shown("m_questGotoBg")));

    // A refusal must start no flight and must clear gettingReward, or the reward would still count
    // as being fetched.
    game.refuse("task.reward.get");
    game.play("tap m_questReceiveBg; wait 0.2");
    CHECK(textsBelow(hud().m_collectNode) == Texts{});
    CHECK_FALSE(quests().gettingReward);

    postNotification("questStateUpdate", game.quest);
    game.wait(0.5);
    CHECK(textsBelow(hud().m_collectNode) == Texts{"2", "3", "5", "1.5K", "7"});
    std::vector<float> places;
    for (Node* node : below(hud().m_collectNode))
        if (!textOf(node).empty()) places.push_back(node->getParent()->getPositionX() - 320);
    // Measured from x = 320. The first four stand 155 apart around the middle, from -233 to 232;
    // the fifth is centred at 0.
    CHECK(places == std::vector<float>{-233, -78, 77, 232, 0});
    game.wait(1.5);
    CHECK(hud().m_flyLayer->getChildrenCount() == 40);
    game.wait(5);
    CHECK(below(hud().m_collectNode).size() == 2);

    // giveQuest puts another quest into game.quest, so the claimed one is held here until its
    // notification is posted.
    const CCSafeObject<QuestInfo> claimed = game.quest;
    game.giveQuest("2200102", QuestInfo::kOpen);  // the next quest's burst takes the flight's place
    postNotification("questStateUpdate", claimed);
    CHECK((textsBelow(hud().m_collectNode).empty() && part("m_questAnimNode")->getChildrenCount() > 0));
    quests().currentQuests.clear();
    postNotification("questNumChange");
    CHECK(textsBelow(part("m_questNameNode"))[0] == lang("171520"));
    CHECK(game.warnings() == Texts{});
}

TEST_CASE("hud: the tutorial hears the end of each of its shows") {
    Hud game;
    game.fill();
    game.listen("guide_index_change");
    for (bool shortened : {false, true}) {
        data().shortenEnforceGuide = shortened;
        UserDefault::getInstance().setStringForKey("hideQuestGuide", "hideQuest");
        hud().hideQuest();
        // The icon has to be hidden first, or the check after the show couldn't tell that the show
        // brought it back.
        REQUIRE_FALSE(hud().isQuestIconVisible());
        hud().telephoneShowAni();
        game.wait(3.5);
        CHECK(game.taken() == Texts{"quest_ani"});
        CHECK((hud().isQuestIconVisible() && part("m_bigKuang")->getScaleX() == 1 && !game.find("flight")));
    }
    hud().flyScienceAni();
    game.wait(4.5);
    // The first file must raise no signal, the second must: the list below has one entry for both.
    for (const char* file : {"video/other.mp4", "video/battle2.mp4"}) {
        postNotification("show_guide_video", String::create(file));
        game.wait(2.4);  // a card that names it
    }
    CHECK(game.taken() == Texts{"fly_science_icon", "play_battle_video_2"});
    CHECK_FALSE(hud().getChildByTag(600001));

    for (int i = 0; i < 2; ++i) postNotification("msg_guide_startscene_first");
    CHECK(findNodes("Guide_StartScene").size() == 1);
}

TEST_CASE("hud: the help hint comes a few times a day, and again the next day") {
    Hud game({.level = 6});
    game.fill();
    UserDefault& settings = UserDefault::getInstance();
    data().guideHintK1 = 3;
    data().guideHintK2 = 6;
    data().guideHintK3 = 30;
    REQUIRE(FunBuildController::getInstance()->startUpFunBuild(400000000));
    game.wait(1);
    queueState().queueMap[1101].finishTime += 9000;
    queueState().queueMap[1102].endTime = 0;
    // guideHintK3 works as 30 minutes, 1800 seconds, and guideHintK1 as the day's limit of 3.
    // After 1790 seconds nothing comes; after 1800 the count goes from 2 to 3; after 86000 the
    // limit holds; after 86400 a day has passed and the count starts again at 1.
    const struct {
        int ago, count, after;
    } cases[] = {{1790, 0, 0}, {1800, 2, 3}, {86000, 3, 3}, {86400, 3, 1}};
    for (auto& each : cases) {
        settings.setDoubleForKey("last_user_help_hint_open_time", data().getWorldTime() - each.ago);
        settings.setIntegerForKey("daily_user_help_hint_open_count", each.count);
        game.wait(2);
        CHECK(settings.getIntegerForKey("daily_user_help_hint_open_count") == each.after);
        if (each.ago >= 1800) CHECK(bool(game.find(lang("171000"))) == (each.after != each.count));
    }
}

TEST_CASE("hud: a score event is announced once before its start and its end") {
    Hud game;
    const CCSafeObject<ActivityEventObj> event = ActivityEventObj::create();
    event->type = 12;
    // The start is 65 seconds ahead and the end 70 after that. The first three seconds leave 62
    // and bring nothing; the next ten lead to 52 and bring the first notice, which fits eventPopK2
    // as one minute.
    event->startTime = int(data().getWorldTime()) + 65;
    event->endTime = event->startTime + 70;
    events().list = {event};
    data().eventPopK1 = 3;
    data().eventPopK2 = 1;
    // Kept outside the lambda, so that a notice still on the screen when one call ends isn't
    // counted again by the next.
    bool isShown = false;
    const auto told = [&](int seconds) {
        Texts titles;
        for (; seconds > 0; --seconds) {
            game.wait(1);
            const Node* title = game.find("m_titleText");
            if (title && !std::exchange(isShown, true)) titles.push_back(game.text("m_titleText"));
            isShown = title;
        }
        return titles;
    };
    CHECK(told(3) == Texts{});
    CHECK(told(10) == Texts{lang("150602")});
    game.rebuild();
    CHECK(told(130) == Texts{lang("150261")});
    CHECK(event->scoreRefreshed);
    CHECK(game.sent("hero.event.info.get").size() == 1);
}

TEST_CASE("hud: event icons stand in their order, and the fourth brings the arrow") {
    Hud game;
    auto icon = [](int type) { return hud().eventIcons().findCell(type); };
    for (int type : {14, 9, 6}) game.addIcon(type);
    game.rebuild();
    CHECK_FALSE(shown("m_ArrowNode"));
    CHECK((middleOf(icon(14)).y > middleOf(icon(6)).y && middleOf(icon(6)).y > middleOf(icon(9)).y));
    // A finger that moves by 21 doesn't count as a tap: this touch and the plain one after it give
    // one entry in the list, not two.
    tapAt(middleOf(icon(14)), {0, 21});
    game.wait(1);
    tapAt(middleOf(icon(14)));
    CHECK(game.taken() == Texts{"icon 14"});
    tapAt({middleOf(icon(14)).x, boxInWindow(*icon(14)).getMinY()});  // where two meet
    CHECK(game.taken() == Texts{"icon 14"});

    game.addIcon(10);
    // The notification has to bring the icon although isListed keeps answering no, and not at
    // once: it's missing right after the post and there three seconds later.
    hudIcons()[10].isListed = [] { return false; };
    postNotification("Veteran_Player_Import", Integer::create(1));
    CHECK_FALSE(icon(10));
    game.wait(3);
    REQUIRE((icon(10) && shown("m_ArrowNode")));
    tapAt(middleOf(icon(10)) - Vec2(0, 30));  // scrolled out of the list
    CHECK(game.taken() == Texts{});
    const Vec2 first = middleOf(icon(6));
    game.play("tap m_ArrowNode");
    tapAt(first - Vec2(0, 60));
    CHECK((!shown("m_rechargeInfoNode") && game.taken().empty()));

    game.goTo(kWorldScene);  // no tips there: three need no arrow, and unfold
    CHECK((!icon(9) && !shown("m_ArrowNode") && shown("m_rechargeInfoNode")));
    game.addIcon(13);  // pinned
    hud().eventIcons().resetTypeList();
    // With 13 the world shows four icons, 14, 6, 10 and 13, so the arrow is back.
    CHECK((middleOf(icon(13)).y > middleOf(icon(6)).y && shown("m_ArrowNode")));
}
