// What the list's windows do: banners, month cards, the mad scientist, help with contests, and the spend-and-get bar.
#include "Ext/CCDevice.h"
#include "controller/events/ActivityController.h"
#include "controller/events/contestSupport.h"
#include "controller/research/ScienceController.h"
#include "desktop/screen_names.h"
#include "server/mail/mail.h"
#include "tests/payment/buyer.h"
#include "tests/store/storePlay.h"
#include "tests/wireData.h"
#include "view/events/events.h"
#include "view/kit/Pager.h"

static void listEvents(std::initializer_list<const char*> ids) {
    std::string entries;
    const int now = data().getWorldTime() - data().timeZone * 3600;
    for (const char* id : ids)
        entries +=
            fmt::format(R"({}{{"id": "{}", "startTime": {}000, "endTime": {}000}})", entries.empty() ? "" : ",", id, now - 60, now + 7200);
    events().paraseEventObj(wireData(fmt::format(R"({{"list": [{}]}})", entries))->getArray("list"));
}

static std::vector<float> dots(Game& game) {
    std::vector<float> places;
    for (auto& dot : game.find("m_pageNode")->getChildren()) places.push_back(dot->getPositionX());
    return places;
}

TEST_CASE("four banners have dots, turn by themselves and go round; a small city misses two contests") {
    Game game({.level = 12});
    listEvents({"57025", "57012", "57013", "57009"});
    openEventList();
    game.wait(1);
    CHECK(dots(game) == std::vector<float>{-45, -15, 15, 45});
    auto* pager = dynamic_cast<Pager*>(game.find("Pager"));
    REQUIRE(pager);
    for (const char* place : {"0", "1", "2", "3", "0"}) {
        CHECK(pager->current() == place);
        game.wait(10.2);
    }
    data().heroActivityBuildingLevel = 13;
    closeAllWindows();
    openEventList();
    game.wait(1);
    CHECK(dots(game).size() == 2);
    CHECK_FALSE(game.find("event:57012"));
}

TEST_CASE("a month card is bought and claimed in its row") {
    Buyer game;
    openEventList();
    game.play("wait 1; tap m_buyBtn; wait 3");
    closeAllWindows();
    openEventList();
    game.wait(1);
    const int before = gold();
    game.play("tap m_btnReward; wait 3");
    closeAllWindows();
    CHECK(gold() > before);
    CHECK(gold() == server::goldOf(game.player()));
    openEventList();
    game.wait(1);
    CHECK(game.text("m_timeLabel2").starts_with(lang("101285")));
}

TEST_CASE("the mad scientist introduces himself once, in three lines, and works until his day ends") {
    Game game({.level = 12});
    game.play("server event 57025 start 7200; until QJCrazyScientistPopUp 3; wait .5");
    for (const char* line : {"170813", "170803", "170804"}) {
        CHECK(game.text("m_readyTime") == lang(line));
        game.play("tap m_nextTalk; wait .5");
    }
    CHECK_FALSE(game.find("m_readyTime"));
    game.wait(1.2);
    CHECK_FALSE(findNodes("scientist's light").empty());  // over the Institute
    game.play("login; wait 2");
    CHECK_FALSE(game.find("m_readyTime"));
    CHECK(ScienceController::getInstance()->showsScientist());
    game.jump(7300);
    CHECK_FALSE(ScienceController::getInstance()->showsScientist());
}

TEST_CASE("the mad scientist introduces himself on the map too") {
    Game game({.level = 12});
    game.play("tap m_homeBG; until WorldMapView 8; wait 2; close; wait 1; server event 57025 start 7200; until QJCrazyScientistPopUp 3");
}

TEST_CASE("customer support learns who asks about a contest") {
    Game game;
    const std::string version = CCDevice::getVersionCode();
    data().publishRegion = "market_global";
    data().playerInfo->vipEndTime = 0;
    settings().setStringForKey("server_id", "1");
    CHECK(configForAnswers()["hs-custom-metadata"]["hs-tags"].toJson() == fmt::format(R"(["kuafu_kill","s1","google","{}"])", version));
    CHECK(configForConversation()["hs-custom-metadata"]["hs-tags"].toJson() == R"(["kuafu_kill","s1"])");
    CHECK(configForConversation()["enableContactUs"].asString() == "after_viewing_faqs");
}

TEST_CASE("the mad scientist waits until the player is back from another app") {
    Game game({.level = 12});
    game.play("background; server event 57025 start 7200; wait 1; foreground; until QJCrazyScientistPopUp 5");
}

TEST_CASE("purchases move the spend-and-get bar; past the last level all rows are marked, and its end takes window and icon") {
    Game game({.level = 12});
    CHECK(!game.find("RepayIcon"));
    game.play("server event 57030 start 3600; login");
    buyPackage(game, "9001");
    tapEventIcon(game, "RepayIcon");
    game.play("until RepayView 2; wait .5");
    CHECK(game.find("m_progress")->getScaleX() == doctest::Approx((2100. - 1000) / 4000));
    CHECK(game.text("m_lblPointTitle") == lang("80170017", 2, "2,900"));
    CHECK((partOf(game, "tier1", "m_completeNode")->isVisible() && !partOf(game, "tier2", "m_completeNode")->isVisible()));

    buyPackage(game, "9005");
    tapEventIcon(game, "RepayIcon");
    game.play("until RepayView 2; wait .5; drag 320,900 320,400 .3; wait 1");
    CHECK(game.find("m_progress")->getScaleX() == 1);
    CHECK(game.text("m_lblPointTitle") == lang("80170017", 4, "0"));
    CHECK(partOf(game, "tier4", "m_completeNode")->isVisible());
    CHECK(std::ranges::count(server::mailsOf(game.player().uid), "80170007", [](auto* mail) { return mail->title; }) == 4);
    game.jump(3600);
    game.wait(1);
    CHECK((topWindow() == "" && !game.find("RepayIcon")));
}

// The HUD replaces the spend-and-get icon at a notice that the icon hears too.
TEST_CASE("a listener that an earlier one destroys hears nothing of that notice") {
    Game game({.level = 12});
    Node* owner = game.find("m_storeBG");
    std::optional<Observers> listeners[2];
    int heard = 0;
    for (int index : {0, 1})
        listeners[index].emplace(owner).on("repay.info.init", [&, index] {
            ++heard;
            listeners[1 - index].reset();
        });
    postNotification("repay.info.init");
    CHECK(heard == 1);
}
