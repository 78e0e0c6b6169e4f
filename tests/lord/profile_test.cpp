// Profiles, names, portraits and bonuses.
#include "Ext/CCCommonUtils.h"
#include "Ext/utils/written.h"
#include "controller/equipment/QJEquipmentController.h"
#include "records/chat/ChatShieldInfo.h"
#include "records/city/buildingTypes.h"
#include "records/data.h"
#include "records/lord/AnniversaryState.h"
#include "records/lord/GeneralState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "server/alliance/alliance.h"
#include "server/deeds.h"
#include "server/lord/profiles.h"
#include "server/lord/skillTrees.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "server/stock.h"
#include "server/wire.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "view/allianceservices/allianceservices.h"
#include "view/lord/history.h"
#include "view/lord/lord.h"

namespace {
bool hasFailed(const Dictionary& reply) { return !reply.getString("errorCode").empty(); }
bool says(Game& game, const std::string& words) { return game.play("tree").find(words) != std::string::npos; }
}

TEST_CASE("the player's own profile, from the HUD's portrait") {
    Game game({.level = 12, .prepare = [](server::Player& player) {
                   player.section("user").set("officer", "216001");
                   server::addStamina(player, -70);
               }});
    const double defence = server::effect(game.player(), 810);
    game.play("server debuff 7601 7200; server debuff 7602 7200; server debuff 7603 1; wait 3");
    CHECK(server::effect(game.player(), 810) == defence - 10);
    CHECK(CCCommonUtils::getEffectValueByNum(810) == doctest::Approx(defence - 10));
    game.play("tap m_playerBG; until GeneralsPopupViewNew 2; wait .5");
    CHECK(says(game, lang("office_attack", 5)));
    CHECK(data().playerInfo->debuffMap.size() == 2);  // the third is over
    game.play("tap m_buffIconNode; until BuffListView 1; wait .3");
    CHECK(says(game, lang("600007601", 10)));
    game.play("key back; wait .5; server debuff 7603 3; wait .5");  // while his profile is open
    CHECK(data().playerInfo->debuffMap.size() == 3);
    game.wait(5);
    CHECK(data().playerInfo->debuffMap.size() == 2);
    game.play("tap m_showKillEnemyNode; until ShowPalyerAttackInfoView 1; wait .3");
    CHECK(says(game, "75%"));
    game.play("key back; wait .5");
    game.push("push.leader.tatto", server::wireOf({{"ownerName", "Anna"}, {"heroName", "Mopsy"}}));  // who holds him renames him
    game.wait(.3);
    CHECK(game.text("m_nameTxt") == "Mopsy");

    const int stamina = server::staminaOf(game.player()).points;
    CHECK(game.text("m_stamineText") == fmt::format("{} {}/100", lang("7801001"), stamina));
    game.play("tap m_staminaBtn; wait .3; tap goods200381; wait 1");
    CHECK(game.text("m_stamineText") == fmt::format("{} {}/100", lang("7801001"), stamina + 50));
    const int exp = player().exp;
    game.play("server item 200382 1; tap m_expBtn; wait .3; tap goods200382; wait 1");
    CHECK(game.text("m_expLabel").find(written::count(exp + 1000) + "/") != std::string::npos);
    game.play("tap m_staminaBtn; wait .3");
    game.play("server item 200381 0; wait .5; tap goods200381; until HeroAdvanceItemsAchieveView 2");  // where to get one
}

TEST_CASE("effects on both sides agree, and the bonus list tells them") {
    Game game({.level = 12});
    game.play("server learn 610001 3; server learn 600001 2; login");
    for (int effect : {8, 50, 53, 60, 65, 66, 68, 69, 78, 801, 811, 820}) {
        INFO(effect);
        CHECK(CCCommonUtils::getEffectValueByNum(effect) == doctest::Approx(server::effect(game.player(), effect)));
    }
    const Dictionary& info = game.as(game.player(), "get.power.info");
    CHECK(info.getDictionary("building")->getDictionary("baseInfo")->getDouble("68") == doctest::Approx(server::effect(game.player(), 68)));
    CHECK(info.getInt("battleWin") == 3);
}

TEST_CASE("a hero adds to the bonuses of the march that he leads") {
    Game game({.level = 12});
    game.play("open QJRolePropertyView; wait 1; tap m_marchBtn; wait .5");
    CHECK(!says(game, lang("500000078")));
    game.play("tap QJHeroInfoCell; wait .5");
    CHECK(says(game, lang("500000078")));
    game.play("tap m_baseBtn; server office 216003; wait .5");  // the open list hears of an office
    CHECK(says(game, lang("500000066")));
}

TEST_CASE("portraits cost the shown price, each time, and none is in review") {
    Game game({.level = 12});
    server::addItem(game.player(), itemIds::kPortraitCard, -server::itemCount(game.player(), itemIds::kPortraitCard));
    game.logInAgain();
    for (int i = 0; i < 3; ++i) {
        const int gold = server::goldOf(game.player());
        openPortraits();
        game.play(i % 2 ? "wait .5; drag 250,600 400,600 .2; wait .3" : "wait .5; drag 400,600 250,600 .2; wait .3");
        CHECK(game.text("m_goldNum") == "200");
        game.play("tap m_resetPicBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait 1");
        CHECK(gold - server::goldOf(game.player()) == 200);
        CHECK(data().playerInfo->pic == (i % 2 ? "g044" : "g026"));
        CHECK(data().playerInfo->picVer == 0);
        CHECK(!game.find("ChangePicPopupView"));
    }
    CHECK(hasFailed(game.as(game.player(), "pic.change", R"({"pic": "g999"})")));
}

TEST_CASE("a name is refused, or reaches everybody") {
    Game game({.level = 12});
    server::Player& anna = game.addLord("Anna", 12);
    std::vector<std::string> refused = {
        "ab", "anna", " Rex", "Rex ", "(ASH)Rex", "[MOD]Rex", "\u200B(ASH)Rex", "abcdefghijklmnopq", "a\\nb c", ""};
    for (const char* alike : {"An\u200Bna", "An\u034Fna", "An\u200Ana", "Anna\u00A0", "\u200B\u200B\u200B", "Sys\u200Dtem"})
        refused.push_back(alike);
    for (const char* sender : {"105305", "3000001", "105536"}) refused.push_back(lang(sender));  // of the game's own letters
    for (const std::string& name : refused) {
        INFO(name);
        CHECK(hasFailed(game.as(game.player(), "user.modify.nickName", fmt::format(R"({{"nickName": "{}"}})", name))));
    }
    CHECK(!server::whyNotName("王明", game.player()));
    const int cards = server::itemCount(game.player(), itemIds::kNameCard);
    CHECK(!hasFailed(game.as(game.player(), "user.modify.nickName", R"({"nickName": "Rex the Red"})")));
    CHECK(server::itemCount(game.player(), itemIds::kNameCard) == cards - 1);
    const Dictionary& seen = game.as(anna, "get.user.info", fmt::format(R"({{"uid": "{}"}})", game.player().uid));
    CHECK(seen.getString("name") == "Rex the Red");
    const std::string all = [&] {
        std::string keys;
        for (const std::string& key : seen.allKeys()) keys += key + " ";
        return keys;
    }();
    for (const char* secret : {"uuid", "gold", "deviceId", "password"}) CHECK(all.find(std::string(secret) + " ") == std::string::npos);
}

TEST_CASE("who has no armour is led to the Armory, or to ground for one, from the world map too") {
    for (const bool stands : {true, false}) {
        INFO(stands);
        Game game({.level = 12, .prepare = [stands](server::Player& lord) {
                       lord.list("equipArray").removeAllObjects();
                       Array& buildings = lord.list("building");
                       for (int i = int(buildings.count()); i-- > 0 && !stands;)
                           if (buildings.getDictionary(i)->getInt("itemId") == buildingTypes::kArmory) buildings.removeObjectAtIndex(i);
                   }});
        game.play("tap m_homeBG; until WorldMapView 5; wait 2.5");
        openProfile();
        game.play(
            "until GeneralsPopupViewNew 2; wait .5; tap m_equipNode3; until YesNoDialog 1; wait .5; tap m_btnOk; until 400000000 12; wait 3");
        REQUIRE(DozizedoScene::shown());
        CHECK(DozizedoScene::shown()->getHand()->isVisible() == !stands);
        CHECK(bool(game.find("FunBuildBtnsView")) == stands);
        if (stands) continue;
        game.play("tap 320,568; until BuildListView 3; wait .5");
        CHECK(game.text("m_nameLabel") == CCCommonUtils::getNameById("429000"));
    }
}

TEST_CASE("another lord's profile, and a virtual one's") {
    Game game({.level = 12});
    server::Player& anna = game.addLord("Anna", 12);
    game.refuse("get.user.info");
    openProfile(anna.uid);
    game.wait(1);
    CHECK(!game.find("GeneralsPopupViewNew"));
    game.play("tap m_btnOk; wait .5");
    game.loseAnswer("get.user.info");
    openProfile(anna.uid);
    game.wait(0.2);
    game.reconnect();
    game.play("until GeneralsPopupViewNew 2; wait .5");
    CHECK(game.text("m_nameTxt") == "Anna");
    CHECK(!game.find("m_stamineText"));
    CHECK(game.find("door 105308"));
    game.play("tap m_head; until HeadBigView 1; wait .6; tap 320,560; wait .8");
    CHECK(game.find("HeadBigView"));
    game.play("tap 320,1100; wait 1");
    CHECK(!game.find("HeadBigView"));
    game.play("key back; wait 1");
    openVirtualProfile("9450");
    game.play("until VirtualPlayerInfoView 2; wait .5");
    CHECK(says(game, "Scrapyard"));
    game.play("key back; wait 1");
    openVirtualProfile("77");
    game.wait(1);
    CHECK(!game.find("VirtualPlayerInfoView"));
}

TEST_CASE("a renamed lord's profile has his new name, and from there he is invited, once, and written to") {
    Game game({.level = 12, .neighbours = true});
    server::Player& anna = game.addLord("Anna", 12);
    server::addItem(anna, itemIds::kNameCard, 1);
    CHECK(!hasFailed(game.as(anna, "user.modify.nickName", R"({"nickName": "Anna the Red"})")));
    openPlayerMenu({.uid = anna.uid, .name = "Anna", .mail = false, .referenceName = "Anna the Red"});  // from an older mail
    game.play("until PlayerInfoBtnPopUpView 1; wait .4; tap m_viewBtn; wait 1");
    CHECK(says(game, lang("105716")));
    game.play("close; wait 3");
    const std::string alliance = data().playerInfo->allianceId;
    const auto invitations = [&] {  // others may invite her too
        return std::ranges::count_if(server::mailsOf(anna.uid), [&](auto* mail) {
            return mail->type == mailType::invitation && mail->detail && mail->detail->getString("allianceId") == alliance;
        });
    };
    openProfile(anna.uid);
    game.play("until GeneralsPopupViewNew 2; wait .5");
    CHECK(game.text("m_nameTxt") == "Anna the Red");
    CHECK(!game.find("m_equipNode1"));
    game.play("tap door 105308; until MailDialogView 2; wait .5; key back; wait 1; tap door 115178; wait 1");
    CHECK(invitations() == 1);
    game.play("wait 2; tap door 115178; wait 1");
    CHECK(says(game, lang("alliance_invited_already")));
    CHECK(invitations() == 1);
}

TEST_CASE("a slot of the profile leads to the wardrobe, and the lord's figures list what he wears") {
    Game game({.level = 12, .screen = "640x1385"});
    game.play("tap m_playerBG; until GeneralsPopupViewNew 2; wait .5; server office 216003; wait .5");  // what moves keeps clear of it
    game.play("tap m_equipNode1; until EquipWareroomView 3; wait .5");
    game.play("tap m_itemNode3; wait .4; tap m_equipment; wait .6");
    REQUIRE(!QJEquipmentController::getInstance()->findOnEquipByIndex(1).empty());
    openRoleInfo(data().playerInfo);
    game.play("until RoleInfoView 2; wait 1");
    CHECK(says(game, lang("77100074")));
}

TEST_CASE("from the donors' ranking a member is written to, blocked and expelled") {
    Game game({.level = 12, .neighbours = true});
    const std::string uid = server::uidOfName("Quillwolf");
    const auto choose = [&](const char* button) {
        game.play("tap Quillwolf; until PlayerInfoBtnPopUpView 1; wait .4; tap " + std::string(button) + "; wait 1");
    };
    openDonationRanking();
    game.play("wait 1; tap " + data().playerInfo->name + "; until RoleInfoView 2; wait .5; key back; wait 1");
    choose("m_mailBtn");
    game.play("until MailDialogView 2; wait .5; key back; wait 1");
    choose("m_blockBtn");
    game.play("tap m_btnOk; wait 1");
    CHECK(chatShieldInfo().isShield(uid));

    game.refuse("al.kick");
    choose("m_kickBtn");
    game.play("tap m_btnOk; wait 1; tap m_btnOk; wait .5");  // yes, and the refusal
    CHECK(server::allianceOf(server::lord(uid)));
    CHECK(game.sent("al.msg").empty());
    choose("m_kickBtn");
    game.play("tap m_btnOk; wait 1");
    CHECK(!server::allianceOf(server::lord(uid)));
    CHECK(game.sent("al.msg").size() == 1);
    CHECK(!game.find("Quillwolf"));
}

TEST_CASE("refused or lost, every request leaves usable windows and loses nothing") {
    const struct {
        void (*open)();
        const char* taps;
    } stories[] = {
        {[] { openSkillTree("50001"); },
         "wait .5; tap skill 610003; until SkillStudyView 1; wait .3; tap m_updateBtn; wait .5; key back; wait .5"},
        {[] { openSkillTree("50001"); }, "wait .5; tap m_skillResetBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait 1"},
        {[] { openTowerTalents(); }, "wait .5; tap skill 3002300; until SkillStudyView 1; wait .3; tap m_updateBtn; wait .5"},
        {[] { openTowerTalents(); }, "wait .5; tap m_skillResetBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait 1"},
        {[] { openTalents(); },
         "wait .5; tap talent 5701; until TalentUpdatePopUpView 1; wait .3; tap m_updateBtn; wait .3; close; wait .3; close; wait .5"},
        {[] { openPortraits(); }, "wait .5; drag 400,600 250,600 .2; wait .3; tap m_resetPicBtn; wait 1"},
        {[] {}, "open QJRolePropertyView; wait 1"},
        {[] {}, "open VirtualPlayerInfoView; wait 1"},
    };
    const Game::Start start{.level = 12, .prepare = [](server::Player& player) {
                                player.section("_skills").set("610001", 3);
                                player.section("_skills").set("3002200", 1);
                                player.section("_defenderPoints").set("more", 20);
                            }};
    for (auto& story : stories) {
        INFO(story.taps);
        const auto play = [&](Game& game) {
            story.open();
            game.play(story.taps);
        };
        replayWithMishaps(start, play, [](Game& game, const Mishap&) {
            game.play("wait .5");
            for (auto [tree, skill] : {std::pair("50001", "610001"), {"50001", "610003"}, {"50004", "3002200"}, {"50004", "3002300"}})
                CHECK(server::skillLevel(game.player(), skill) == lordGeneral()->getSkill(tree, skill)->level);
            CHECK(game.player().section("user").getString("pic", "g044") == data().playerInfo->pic);
        });
    }
}

TEST_CASE("the first year is told for a week, with what has happened") {
    CHECK(compactCount(999) == "999");
    CHECK(compactCount(1500) == "1.5K");
    CHECK(compactCount(2000000) == "2.0M");
    Game game({.level = 12});
    game.play("server anniversary; login; wait 1");
    openHistory();
    game.play("until PlayerCoursePopUp 1; wait .5");
    CHECK(says(game, lang("79010407")));
    CHECK(!says(game, lang("79010409")));
    game.play("key back; wait .5");
    server::foundAlliance(game.player(), "Night Owls", "OWL");
    game.jump(2 * 86400);
    game.logInAgain();
    CHECK(yearStory()->getInt("allianceKingTime") == yearStory()->getInt("allianceJionTime"));
    game.jump(6 * 86400);
    game.logInAgain();
    CHECK(game.as(game.player(), "get.power.info").getInt("alivedays") >= 373);
}
