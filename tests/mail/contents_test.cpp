// What a mail's contents become.
#include "Ext/utils/textUtils.h"
#include "records/mail/mailContents.h"
#include "records/world/worldGrid.h"
#include "tests/game.h"
#include "tests/ownData.h"
#include "tests/test.h"
#include "tests/wireData.h"
#include "view/mail/MailWindow.h"

TEST_CASE("templates are filled with their arguments") {
    Game game;
    const OwnTexts texts("900=plain\n904={0}-{1}-{2}-{3}\n905={0} {4}\n105741={0} and {1}\n133019=Wave {0}\n901=met {0}\n902=used {0}:{1}\n"
                         "110056=attack {0}\n110062=upkeep {0}\n105524=scouted by {0}\n137429=camp scouted by {0}\n78000162={0} x{1}\n");
    const struct {
        int type, isKey;
        const char *contents, *shown;
    } cases[] = {
        {mailType::system, 1, "900", "plain"},
        {mailType::system, 0, "900", "900"},
        {mailType::system, 1, "904|a|b|c|d", "a-b-c-d"},
        {mailType::system, 1, "905|a|b|c|d|e", "a e"},
        {mailType::system, 1, "105741|900|900", "plain and plain"},
        {mailType::system, 1, "901|133019|14", "met Wave XIV"},
        {mailType::system, 1, "901|<a href=\"x\">y</a>", "met < a href=\"x\">y</a>"},
        {mailType::system, 1, "902@0@8,5;64,10;1,1;8", "used :\nattack +5\nupkeep -10\n"},
        {mailType::scouted, 0, "Ben", "scouted by Ben"},
        {mailType::scouted, 0, "Ben|1|0", "camp scouted by Ben"},
        {mailType::prison, 0, R"({"operateType": 0, "contents": "78000162", "ownerName": "Ben", "thrashNum": 5})", "Ben x5"},
        {mailType::prison, 0, "{broken", "{broken"},
    };
    for (const auto& each : cases) {
        MailInfo& mail = *MailInfo::create();
        mail.type = each.type;
        mail.itemIdFlag = each.isKey;
        mailContents::refreshMailContent(mail, std::string(each.contents));
        CHECK(mail.showContent == each.shown);
    }
}

TEST_CASE("a report calls the place by the name that it has in its State") {
    Game game;
    for (auto [kingdom, name] : {std::pair{server::kFirstKingdom, "110140"}, {server::kLaunchCentre, "171880"}}) {
        MailInfo& mail = *MailInfo::create();
        mail.parse(*wireData(
            fmt::format(R"({{"type": {}, "pointType": {}, "warServerId": {}}})", int(mailType::camp), int(kThroneTile), kingdom)));
        CHECK(mail.title == lang("105710", lang(name)));
        CHECK(mailContents::occupationText(mail) == lang("105712", lang(name)));
    }
}

TEST_CASE("a Commander's name is never taken for the key of a text") {
    Game game;
    for (const char* sender : {"7", ""}) {
        MailInfo& mail = *MailInfo::create();
        mail.parse(*wireData(
            fmt::format(R"({{"type": {}, "itemIdFlag": 1, "fromUid": "{}", "fromName": "110140"}})", int(mailType::gift), sender)));
        CHECK(mail.senderName == (*sender ? "110140" : lang("110140")));
    }
}

TEST_CASE("only whole markers make a link") {
    const struct {
        const char* body;
        std::vector<std::string> urls;
    } cases[] = {
        {R"(a <a href="one">b</a> c <a href="two">d</a>)", {"one", "two"}},
        {R"(</a>"> <a href="one">b</a>)", {"one"}},
        {R"(</a> "> <a href=")", {}},
        {R"(<a href="one">b)", {}},
        {"[link]x[/link]", {}},
    };
    for (const auto& each : cases) CHECK(linkedTextOf(each.body).urls == each.urls);
}

TEST_CASE("a battle is told from the side of who reads it") {
    Game game;
    const std::string armies = R"("atkGen": [], "defGen": [], "atkArmyTotal": {"kill": 100, "dead": 7}, "atkGenKill": [20, 3],
        "defArmyTotal": {"kill": 1, "dead": 123}, "defGenKill": [2], "defTowerKill": [{"kill": 1}], "defFortLost": [{"kill": 3}])";
    const struct {
        const char *attacker, *defender, *winner, *helper;
        bool hasArmies;
        const char* headline;
        long long kills, losses;
    } cases[] = {
        {"me", "x", "me", "", true, "105578", 123, 7},
        {"me", "x", "x", "", true, "105582", 123, 7},
        {"me", "x", "", "", true, "105582", 123, 7},  // a draw
        {"y", "x", "y", "me", true, "105578", 123, 7},
        {"x", "me", "me", "", true, "105579", 7, 123},
        {"x", "me", "x", "", true, "105580", 7, 123},
        {"me", "x", "x", "", false, "105583", 0, 0},
    };
    for (const auto& each : cases) {
        const std::string json = fmt::format(
            R"({{"battleType": 3, "atkUser": {{"uid": "{}"}}, "defUser": {{"uid": "{}"}}, "winner": "{}", "atkHelper": ["{}"]{}}})",
            each.attacker,
            each.defender,
            each.winner,
            each.helper,
            each.hasArmies ? ", " + armies : "");
        INFO(json);
        MailInfo& mail = *MailInfo::create();
        mail.type = mailType::battle;
        mail.isSharedReport = true;
        mail.reportOwnerUid = "me";
        mailContents::fill(mail, *wireData(json));
        CHECK(mailContents::headlineOf(mail).name == lang(each.headline));
        CHECK(mailContents::calculateKillandLoss(mail).kills == each.kills);
        CHECK(mailContents::calculateKillandLoss(mail).losses == each.losses);
    }
}

TEST_CASE("effects and abilities are read from the module's texts, and pass as they are from the server") {
    for (const char* json : {R"({"atkWarEffect": ["{\"8\":5}"], "atkGen": [{"ability": ["{\"id\":\"601\",\"level\":2}"]}]})",
                             R"({"atkWarEffect": [{"8": 5}], "atkGen": [{"ability": [{"id": 601, "level": 2}]}]})"}) {
        const Dictionary& battle = *mailContents::withParsedEffects(*wireData(json));
        CHECK(battle.getArray("atkWarEffect")->getDictionary(0)->getInt("8") == 5);
        const Dictionary& ability = *battle.getArray("atkGen")->getDictionary(0)->getArray("ability")->getDictionary(0);
        CHECK((ability.getString("id") == "601" && ability.getInt("level") == 2));
    }
}
