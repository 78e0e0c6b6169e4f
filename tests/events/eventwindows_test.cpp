// What the list's windows do: banners, month cards, the mad scientist, and help with contests.
#include "Ext/CCDevice.h"
#include "controller/events/ActivityController.h"
#include "controller/events/contestSupport.h"
#include "controller/research/ScienceController.h"
#include "desktop/screen_names.h"
#include "tests/payment/buyer.h"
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
