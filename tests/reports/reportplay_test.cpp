// Reports as a player reads them: by taps from the city, and with the texts that he sees.
#include "Ext/CCDevice.h"
#include "controller/core/SceneController.h"
#include "controller/world/WorldController.h"
#include "engine/scene/progress.h"
#include "server/lord/armedSkills.h"
#include "server/stock.h"
#include "tests/mail/mailPlay.h"
#include "tests/mishaps.h"
#include "view/kit/kit.h"
#include "view/reports/ReportCard.h"
#include "view/reports/reportWindows.h"

namespace {

struct Reader : Game {
    Reader() : Game({.level = 12}) { play("server lord Anna 12; wait 0.5"); }
    void report(const std::string& kind, int count = 1) { play(fmt::format("server report {} {} Anna; wait 1", kind, count)); }
    // The newest of its type, as a tap on its row opens it.
    void read(const std::string& kind, int type) {
        report(kind);
        openMail(*this, heldOf(type).at(0)->uid);
    }
    bool reads(const std::string& text) { return find(text); }
    void scrollTo(const std::string& name) {
        for (int i = 0; i < 20 && !find(name); ++i) play("drag 320,300 320,700 0.3; wait 0.6");
        REQUIRE(find(name));
        play("drag 320,300 320,500 0.5; wait 1");  // with what belongs to it
    }
};

float ringOf(Game& game, const char* name) { return dynamic_cast<ProgressTimer&>(*game.find(name)).getPercentage(); }

}

TEST_CASE("the reader stands on the left, his victory is a victory, and his loot a share of the next power of ten") {
    Reader game;
    game.report("attack");
    game.play("tap m_mailBG; wait 1; tap Reports; wait 1; tap m_summaryText; wait 1");
    CHECK(shownWindow() == "BattleReportMail_New");
    CHECK(game.reads("You vs. Anna"));
    CHECK(game.text("m_upTitle") == "Attack: Victory");
    CHECK(ringOf(game, "m_ring0") == doctest::Approx(95));
    CHECK(ringOf(game, "m_ring1") == doctest::Approx(3));
    CHECK(textsOnScreen("m_nameText").size() >= 2);
    CHECK(allOnScreen("m_nameText")[0]->convertToWorldSpace({}).x < allOnScreen("m_nameText")[1]->convertToWorldSpace({}).x);

    game.play("close; wait 1; close; wait 1; close; wait 1");
    game.read("defence", mailType::battle);
    CHECK(game.text("m_upTitle") == "Defence: Defeat");
    CHECK(game.text("m_loot0") == "-950");
    game.read("draw", mailType::battle);
    CHECK(game.reads(lang("105549")));
    game.read("hopeless", mailType::battle);
    CHECK(game.reads(lang("105535")));
    CHECK_FALSE(game.find("m_detailPage"));
}

TEST_CASE("tabs and boxes open and close, and the tabs stay where they were") {
    Reader game;
    onServer(game, [](server::Player& player) { server::armSkill(player, server::kPlunderSkill); });
    game.read("captive", mailType::battle);
    game.scrollTo("m_detailPage");
    CHECK(game.reads(lang("200499")));  // the mark on the loser's hero
    game.scrollTo("m_legendBtn");
    game.play("tap m_legendBtn; wait 1");
    CHECK(shownWindow() == "MailBattlePropertyLegendView");
    game.play("key back; wait 1; tap m_dataPage; wait 1.5");
    const float place = rectangleOf(game.find("m_dataPage")).getMidY();
    game.play("tap m_killBox; wait 1; tap m_detailPage; wait 1");
    CHECK(rectangleOf(game.find("m_dataPage")).getMidY() == doctest::Approx(place));
    game.play("tap DetailBuffSkillCell#2; wait 0.5");
    CHECK(game.text("m_buffDes") == lang("600605200", 50));
    game.play("tap m_cellIcon; wait 0.5");
    CHECK_FALSE(game.find("m_cellIcon"));
    game.play("tap DetailBuffSkillCell; wait 0.5");
    CHECK(game.text("m_cellTitle") == lang("101400"));  // whichever item began it
    game.play("tap m_cellIcon; wait 0.5");
    const float end = rectangleOf(game.find("m_deleteBtn")).getMaxY();  // of what is in sight
    const float sign = rectangleOf(game.find("DetailBuffSkillCell")).getMidY();
    game.play(fmt::format("drag 10,900 10,{} 1.5; wait 0.5; tap DetailBuffSkillCell; wait 1", 1000 + end - sign));
    CHECK(rectangleOf(game.find("m_buffDetailNode")).getMinY() >= end);
    game.play("tap m_cellIcon; wait 0.5");
    game.scrollTo("m_numTxt");
    game.reconnect();
    CHECK(game.find("m_numTxt"));
}

TEST_CASE("the older reader has the same figures") {
    Reader game;
    game.read("captive", mailType::battle);
    const Texts figures = textsOnScreen("m_killNumText");
    game.play("close; wait 1");
    openPanel(makeOldBattleReport(*heldOf(mailType::battle).at(0)));
    game.wait(1);
    game.scrollTo("m_killNumText");
    CHECK(textsOnScreen("m_killNumText") == figures);
    game.scrollTo("m_detailBtn");
    game.play("tap m_detailBtn; wait 1");
    CHECK(shownWindow() == "MailBattleDetailView");
}

TEST_CASE("a saved report stays, also after a new login, and another one goes") {
    Reader game;
    game.read("attack", mailType::battle);
    game.play("tap m_unSaveBtn; wait 0.6; tap m_deleteBtn; wait 0.5");
    CHECK_FALSE(game.find("YesNoDialog"));
    game.logInAgain();
    REQUIRE(heldOf(mailType::battle).size() == 1);
    openMail(game, heldOf(mailType::battle)[0]->uid);
    game.play("tap m_addSaveBtn; wait 0.6; tap m_deleteBtn; wait 0.5; tap m_btnOk; wait 1.5");
    CHECK(heldOf(mailType::battle).empty());
    CHECK(shownWindow() == "");
}

TEST_CASE("a scouted building of an alliance has one name, in the list and in its report") {
    Reader game;
    const std::string uid = receive(game,
                                    {.type = mailType::scouting,
                                     .header = wireData(R"({"pointType": 14})"),
                                     .detail = wireData(R"({"pointType": 14, "user": {"noDef": 1, "tItemId": "6002", "abbr": "OWL"}})")});
    const std::string name = lang("114101", "(OWL)" + lang("115442", 2));
    game.play("tap m_mailBG; wait 1");
    CHECK(game.reads(name));
    game.play("close; wait 0.5");
    openMail(game, uid);
    CHECK(game.reads(name));
}

TEST_CASE("a place abroad names its State, and leads to the map") {
    Reader game;
    game.play("server place 600 500 Anna 2");
    game.read("attack", mailType::battle);
    const Texts places = textsOnScreen("m_posText");  // of the battle, the player and Anna
    REQUIRE(places.size() == 3);
    CHECK((places[0] == "X:600 Y:500 #2" && places[1].find('#') == std::string::npos && places[2] == places[0]));
    game.play("close; wait 1");
    game.read("scout", mailType::scouting);
    CHECK(game.reads("Anna"));
    game.play("tap m_posText; wait 6");
    CHECK(SceneController::getInstance()->currentSceneId == kWorldScene);
    CHECK(shownWindow() != "DetectMailPopUpView");
}

TEST_CASE("a missile's report names the State of the other side too") {
    Reader game;
    game.play("server place 600 500 Anna 2");
    game.read("missile", mailType::missile);
    CHECK(game.text("m_posTxt") == "X:600 Y:500 #2");
    game.play("tap m_posTxt; wait 6");
    CHECK(world().getCurrentServerId() == server::kSecondKingdom);
    CHECK(game.text("m_serverIdText") == lang("108762", "Saltmarsh"));
}

TEST_CASE("two pulls bring all of 45 harvests; one is deleted, a new one comes on top, and the badge clears at closing") {
    Reader game;
    game.report("harvest", 45);
    game.logInAgain();
    auto* group = dynamic_cast<MailResourceCellInfo*>(heldOf(mailType::gathering).at(0));
    CHECK(group->reports.size() == 20);
    openMail(game, group->uid);
    for (int pull = 0; pull < 2; ++pull) {
        for (int i = 0; i < 12; ++i) game.play("drag 320,250 320,1000 0.2; wait 0.3");
        game.wait(1);
    }
    game.reconnect();
    CHECK(group->reports.size() == 45);
    for (int i = 0; i < 25; ++i) game.play("drag 320,1000 320,250 0.2; wait 0.2");
    game.report("goods");
    game.report("harvest");
    CHECK(group->reports.size() == 46);
    CHECK(group->unreadItems() == 1);
    game.tapTwice("m_deleteBtn");
    CHECK(group->reports.size() == 45);  // the one that came up there stays
    game.play("close; wait 1");
    CHECK(group->unreadItems() == 0);
}

TEST_CASE("a harvest that comes in moves none of those in sight") {
    Reader game;
    game.report("harvest", 15);
    openMail(game, heldOf(mailType::gathering).at(0)->uid);
    game.play("drag 320,300 320,800 2; wait 2");
    const auto sight = [] { return std::pair(textsOnScreen("m_nunText"), rectangleOf(allOnScreen("m_nunText").at(0)).getMidY()); };
    const auto before = sight();
    game.report("harvest");
    CHECK(sight() == before);
}

TEST_CASE("what was gathered in another State names it, and its place leads there") {
    Reader game;
    const auto moveTo = [&](int kingdom) { game.play(fmt::format("server place 300 300 {} {}", game.player().name(), kingdom)); };
    moveTo(server::kSecondKingdom);
    game.report("harvest");
    moveTo(server::kFirstKingdom);
    game.logInAgain();
    openMail(game, heldOf(mailType::gathering).at(0)->uid);
    CHECK(game.text("m_posTxt").ends_with(" #2"));
    game.play("tap m_posTxt; wait 6");
    CHECK(world().getCurrentServerId() == server::kSecondKingdom);
}

TEST_CASE("who deletes all harvests that he sees gets the next ones") {
    Reader game;
    game.report("harvest", 22);
    game.logInAgain();
    auto* group = dynamic_cast<MailResourceCellInfo*>(heldOf(mailType::gathering).at(0));
    REQUIRE(group->reports.size() == 20);
    openMail(game, group->uid);
    for (int i = 0; i < 20; ++i) game.play("tap m_deleteBtn; wait 0.5");
    game.wait(1);
    CHECK(group->reports.size() == 2);
}

TEST_CASE("a list ends, though its oldest reports have made room for newer ones") {
    Reader game;
    game.report("harvest", 100);
    game.logInAgain();
    game.report("harvest", 3);
    auto* group = dynamic_cast<MailResourceCellInfo*>(heldOf(mailType::gathering).at(0));
    mails().reloadMailMore(group->kind().list, int(group->reports.size()), 100);
    game.wait(1);
    CHECK((group->reports.size() == 100 && group->totalCount == 100));
}

TEST_CASE("harvests that were deleted unheard leave the open list, and the next one comes into it") {
    Reader game;
    onServer(game, [](server::Player& player) {  // they are all that he has
        server::findMail(player.uid, server::mailsOf(player.uid).at(0)->uid)->rewardStatus = 1;
    });
    game.as(game.player(), "mail.delete.all");
    game.report("harvest", 2);
    openMail(game, heldOf(mailType::gathering).at(0)->uid);
    game.loseAnswer("chatMail.delete");
    game.tapOn(allOnScreen("m_deleteBtn").back());
    game.wait(1);
    game.reconnect();
    CHECK((game.reads(lang("report_empty")) && !game.find("m_deleteBtn")));
    game.report("harvest");
    CHECK(allOnScreen("m_posTxt").size() == 1);
}

TEST_CASE("a boss's reward blocks deleting, survives a refusal and is paid once") {
    Reader game;
    game.read("boss", mailType::worldBoss);
    CHECK(game.reads("37.5%"));
    CHECK(game.reads("25.0%"));
    game.play("tap m_deleteBtn; wait 0.5");
    CHECK_FALSE(game.find("YesNoDialog"));
    const long long gold = server::goldOf(game.player());
    game.refuse("mail.reward");
    game.scrollTo("m_getRewardBtn");
    game.play("tap m_getRewardBtn; wait 1; tap m_btnOk; wait 0.5; tap m_getRewardBtn; wait 2; tap m_getRewardBtn; wait 1");
    CHECK(server::goldOf(game.player()) == gold + 50);
    CHECK(game.sent("mail.reward").size() == 2);
    checkSameStock(game);
}

TEST_CASE("a game master copies the effects of both sides, one after the other") {
    Reader game;
    game.play("server gm 1; server learn 600005; server for Anna learn 600001; wait 0.5");
    game.read("attack", mailType::battle);
    game.play("tap " + lang("report_effects") + "; wait 1");
    CHECK(shownWindow() == "MailBattleEffForGM");
    std::set<std::string> copies;
    for (int i = 0; i < 4; ++i) {
        game.play("tap m_copyBtn; wait 0.3");
        copies.insert(CCDevice::clipboardGetText());
    }
    CHECK(copies.size() == 3);
}

TEST_CASE("the alliance hears of a report once in ten minutes; a refusal lifts the lock, and the State's ear has its price") {
    Reader game;
    game.read("scout", mailType::scouting);
    strike(game, "al.msg", "tap m_shareBtn; wait 0.5");
    game.forgetSent();
    game.answer("al.msg", Dictionary::create());
    game.play("tap m_shareBtn; wait 0.5");
    REQUIRE(game.sent("al.msg").size() == 1);
    CHECK(game.sent("al.msg")[0]->getString("reportUid") == heldOf(mailType::scouting)[0]->uid);
    game.play("wait 4; tap m_shareBtn; wait 0.3");
    CHECK(game.reads(lang("115276", 10)));
    CHECK(game.sent("al.msg").size() == 1);

    game.play("close; wait 1");
    game.read("attack", mailType::battle);
    const long long gold = server::goldOf(game.player());
    strike(game, "chat.country", "tap m_shareWorldBtn; wait 0.5; tap m_btnOk; wait 1");
    game.play("tap m_shareWorldBtn; wait 0.5; tap m_btnOk; wait 1");
    CHECK(server::goldOf(game.player()) == gold - 100);
    checkSameStock(game);
    const std::string uid = heldOf(mailType::battle)[0]->uid;

    // Who reads it there sees the sharer's side, and may change nothing.
    server::Player& anna = server::lord(server::uidOfName("Anna"));
    const std::string asked = fmt::format(R"({{"uid": "{}|", "type": "4|"}})", uid);
    const Array* result = game.as(anna, "mail.read", asked).getArray("result");
    REQUIRE(result->count() == 1);
    const CCSafeObject<MailInfo> shared = MailInfo::create();
    shared->reportOwnerUid = anna.uid;
    shared->isReadContent = true;
    shared->parseBattleMail(*result->getDictionary(0));
    game.play("close; wait 1");
    openPanel(makeNewBattleReport(*shared));
    game.wait(1);
    CHECK(game.text("m_upTitle") == "Defence: Defeat");
    for (const char* button : {"m_deleteBtn", "m_addSaveBtn", "m_unSaveBtn", "m_shareBtn", "m_shareWorldBtn"})
        CHECK_FALSE(game.find(button));
}

TEST_CASE("a tap on a line of the chat opens the report as its owner reads it, and nothing can be done with it") {
    const struct {
        const char* kind;
        int type, post;
        const char* seen;
    } shares[] = {{"attack", mailType::battle, 4, "Attack: Victory"},
                  {"scout", mailType::scouting, 5, "Can be taken"},
                  {"missile", mailType::missile, 20, "Missile hit"}};
    for (const auto& [kind, type, post, seen] : shares) {
        CAPTURE(kind);
        Reader game;
        server::Player& anna = server::lord(server::uidOfName("Anna"));
        game.play(fmt::format("server for Anna report {}; wait 0.5", kind));
        onServer(game, [&](server::Player&) { server::lord(anna.uid).section("user").set("gold", 100); });
        std::string uid;
        for (const server::StoredMail* mail : server::mailsOf(anna.uid))
            if (mail->type == type) uid = mail->uid;
        game.as(anna, "chat.country", fmt::format(R"({{"msg": "Look", "post": {}, "reportUid": "{}"}})", post, uid));
        game.play("wait 1; tap m_chatBG; wait 1.5; tap m_tab0; wait 1.5; tap m_joinBtn; wait 1.5");
        CHECK(game.reads(seen));
        for (const char* button : {"m_deleteBtn", "m_addSaveBtn", "m_unSaveBtn", "m_shareBtn", "m_shareWorldBtn"})
            CHECK_FALSE(game.find(button));
    }
}

TEST_CASE("a virtual player has his name, in the report and where it is shared, a profile, and stores for scouts") {
    Reader game;
    game.play("server place 300 300; server spawn virtual 1 303 303; server units 107000 500");
    const int camp = worldGrid::indexOf({303, 303});
    game.as(game.player(), "world.march", fmt::format(R"({{"point": {}, "type": 1}})", camp));
    game.skip(120);
    openMail(game, heldOf(mailType::scouting).at(0)->uid);
    CHECK(game.reads(lang("114126")));
    game.play("close; wait 1");
    game.as(game.player(), "world.march", fmt::format(R"({{"point": {}, "soldiers": {{"107000": 500}}}})", camp));
    game.skip(120);
    openMail(game, heldOf(mailType::battle).at(0)->uid);
    CHECK(game.reads("You vs. Scrapyard"));
    game.play("tap m_head#2; until VirtualPlayerInfoView 2; wait .5; key back; wait 1");
    game.play("tap m_shareWorldBtn; wait .5; tap m_btnOk; wait 1; close; wait 1; tap m_chatBG; wait 1.5; tap m_tab0; wait 1.5");
    CHECK(game.reads(lang("115277", "Scrapyard")));
}

TEST_CASE("what a card says, and its height") {
    Reader game;
    const auto cardOfNewest = [&](const char* kind, int type) {
        game.report(kind);
        for (MailInfo* mail : heldOf(type))
            if (auto* hunts = dynamic_cast<MailMonsterCellInfo*>(mail)) return cardOf(*hunts->reports[0], *hunts);
            else if (auto* strikes = dynamic_cast<MailMissileCellInfo*>(mail)) return cardOf(*strikes->reports[0], *strikes);
        return ReportCardData();
    };
    CHECK(ReportCard::heightOf(cardOfNewest("firstkill", mailType::hunt)) == 723);  // five rewards take two rows
    CHECK(ReportCard::heightOf(cardOfNewest("missed", mailType::hunt)) == 365);
    CHECK(ReportCard::heightOf(cardOfNewest("repelled", mailType::hunt)) == 365);
    const std::pair<const char*, const char*> strikes[] = {
        {"missile", "109517"}, {"intercepted", "109518"}, {"struck", "109519"}, {"shotdown", "109520"}};
    for (const auto& [kind, title] : strikes) CHECK(cardOfNewest(kind, mailType::missile).title == lang(title));

    MailInfo::Dict sides =
        wireData(R"({"atkUser": {"uid": "9400", "monster": 1}, "defGen": [], "atkReport": [{"dead": 30, "num": 50, "hurt": 20}]})");
    auto* group = autoreleased(new MailHeiqishiCellInfo());
    group->addReport(*sides, true);
    openPanel(makeWaveList(*group));
    game.wait(1);
    CHECK(game.reads("30.0%"));
    CHECK(game.reads("100"));
}

TEST_CASE("the HUD's sign opens the hunts") {
    Reader game;
    game.report("hunt");
    game.play("wait 2; tap m_reportNode; wait 1");
    CHECK(game.reads(lang("103715")));
}

TEST_CASE("a camp lists its four kinds, and leads to its own tile") {
    Reader game;
    game.read("camp", mailType::camp);
    CHECK(findNodes("m_headPicNode").size() == 4);
    const auto* view = dynamic_cast<const ScrollView*>(game.find("m_listContainer")->getChildren()[0].get());
    REQUIRE(view);
    CHECK(view->getContentSize().height == 996);
    game.play("tap m_posText; wait 6");
    CHECK(SceneController::getInstance()->currentSceneId == kWorldScene);
}
