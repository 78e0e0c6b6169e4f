// Life in an alliance: the member list and its cards, the log, the settings, the board and the picker.
#include "Ext/shorthands.h"
#include "alliancegame.h"
#include "controller/items/ToolController.h"
#include "controller/mail/MailController.h"
#include "records/mail/MailState.h"
#include "records/world/worldClock.h"
#include "server/mail/mail.h"
#include "server/world/land.h"
#include "view/alliance/AllianceFlagPar.h"
#include "view/mail/mail.h"

static void openAllGroups() { settings().setStringForKey("alliance_member_btn_status", "1,1,1,1,1,1"); }
static std::string ownId() { return me().getAllianceId(); }

static server::Player& addMember(Game& game, const char* name, int rank = 1) {
    server::Player& lord = game.addLord(name);
    game.as(lord, "al.apply", R"({"applyType": 0})");
    for (int step = 2; step <= rank; ++step)
        game.as(game.player(), "al.setrank", fmt::format(R"({{"playerId": "{}", "rank": {}}})", lord.uid, step));
    game.wait(0.5);
    return lord;
}

static Node* descendant(Node* node, const std::string& name) {
    for (Node* child : node->getChildren())
        if (Node* found = child->getName() == name ? child : descendant(child, name)) return found;
    return nullptr;
}

static bool hasMail(server::Player& lord, int type) {
    return std::ranges::count(server::mailsOf(lord.uid), type, &server::StoredMail::type);
}

TEST_CASE("alliance: an applicant is accepted, promoted, given a post, demoted and expelled") {
    Game::Start start = loneLeader();
    start.screen = "640x1385";
    Game game(start);
    server::Player& ben = game.addLord("Ben");
    game.as(ben, "al.apply", fmt::format(R"({{"allianceId": "{}", "applyType": 1}})", ownId()));
    game.wait(1);
    CHECK(game.text("m_helpNumTxt") == std::to_string(1 + ownAlliance().allianceActiveRewardNum));  // and the boxes of daily tasks
    openAllGroups();
    game.play(std::string(kToMembers) + "; tap lord:Ben; wait 1; tap accept; wait 1");
    CHECK((ownAlliance().curMember == 2 && ownAlliance().getApplyCount() == 0));
    CHECK(game.pushedTo(ben, "push.al.join").at(0)->getDictionary("alliance")->getInt("curMember") == 2);

    game.play("tap lord:Ben; wait 1");
    game.tapOn(PopupViewController::getInstance()->getCurrentPopupView()->findByName("m_head"));
    game.play("wait 2; key back; wait 1");
    CHECK((!game.find("promote") && game.find("lord:Ben")));  // not left beneath his profile

    game.play("tap lord:Ben; wait 1; tap promote; wait 1; tap m_btnOk; wait 1; tap promote; wait 1; tap m_btnOk; wait 1");
    CHECK(server::allianceRankOf(ben) == 3);
    game.play("tap m_renming2; wait 1");
    CHECK(game.text("m_officalName2") == "Ben");
    game.play("tap lord:Ben; wait 1");
    CHECK_FALSE(game.find("promote"));
    game.play("tap demote; wait 1; tap m_btnOk; wait 1");
    CHECK(game.text("m_officalName2") == lang("alliance_vacant"));
    game.play("tap expel; wait 1; tap m_btnOk; wait 1");
    CHECK((!game.find("lord:Ben") && ownAlliance().curMember == 1 && hasMail(ben, mailType::kickOut)));
    CHECK(saidIn(game) == Texts{lang("115184", "Ben", 1, 2),
                                lang("115184", "Ben", 2, 3),
                                lang("77000042", "Ben", lang("77000033")),
                                lang("115185", "Ben", 4, 3),
                                lang("115187", "Ben")});
    game.play("key back; wait 2");
    CHECK(std::ranges::count(alliances().events, kMemberLeft, [](auto& entry) { return entry.second->type; }) == 1);
}

TEST_CASE("alliance: a refused or lost change of a member changes no row and says nothing in the chat") {
    const auto story = [&](Game& game) {
        addMember(game, "Ben");
        openAllGroups();
        game.play("open AllianceInfoMembersView; wait 1; tap lord:Ben; wait 1; tap promote; wait 1; tap m_btnOk; wait 1");
        game.play("tap expel; wait 1; tap m_btnOk; wait 1");
    };
    replayWithMishaps(loneLeader(), story, [&](Game& game, const Mishap& mishap) {
        if (mishap.request != "al.setrank" && mishap.request != "al.kick") return;
        CHECK(saidIn(game).size() == (mishap.request == "al.kick" ? 1 : 0));
        CHECK((game.find("lord:Ben") && ownAlliance().curMember == 2));
        if (mishap.request == "al.setrank") CHECK((game.find("promote") && !game.find("demote")));
    });
}

TEST_CASE("alliance: groups stay as they were left; a deserted leader is replaced, and the leadership handed on") {
    Game game(kOutsider);
    game.player().section("user").set("gold", 1200);
    game.play("server alliance join ASH; server alliance rank 2; login; " + std::string(kToMembers));
    const auto tapLeader = [&] { game.play("tap lord:" + ownAlliance().leaderName + "; wait 1; tap takeOver; wait 1"); };
    tapLeader();
    CHECK_FALSE(isEnabled(game, "m_btnOk"));

    game.play("close; server alliance expel; server alliance join LNT; server alliance rank 2; login; " + std::string(kToMembers));
    CHECK(game.find("8" + lang("105592") + " " + lang("105593")));
    tapLeader();
    const std::string former = ownAlliance().leaderName;
    game.play("tap m_btnOk; wait 1");
    CHECK((ownAlliance().rank == 5 && gold() == 200 && game.find(lang("115242"))));

    game.play("tap group:5; wait 1; tap group:1; wait 1; key back; wait 1; tap m_memberSpr; wait 1");
    CHECK((!game.find("lord:" + me().name) && game.find("lord:" + former)));
    game.play("tap lord:" + former + "; wait 1; tap handOver; wait 1; tap m_btnOk; wait 1");
    CHECK((ownAlliance().rank == 1 && ownAlliance().leaderName == former && !game.find("expel")));
}

TEST_CASE("alliance: the open member list follows what another officer does") {
    Game game(loneLeader());
    server::Player &ben = addMember(game, "Ben", 4), &cleo = addMember(game, "Cleo");
    settings().setStringForKey("alliance_member_btn_status", "0,0,0,1,0,0");
    game.play(kToMembers);
    CHECK_FALSE(game.find("lord:Cleo"));
    game.as(ben, "al.setrank", fmt::format(R"({{"playerId": "{}", "rank": 2}})", cleo.uid));
    game.wait(1);
    CHECK(game.find("lord:Cleo"));
    game.play("tap m_helpBtn; wait 1");  // another window lies above
    game.as(ben, "al.setrank", fmt::format(R"({{"playerId": "{}", "rank": 3}})", cleo.uid));
    game.play("wait 1; key back; wait 1");
    CHECK_FALSE(game.find("lord:Cleo"));
    game.play("tap group:3; wait 1; tap lord:Cleo; wait 1");
    game.as(ben, "al.setrank", fmt::format(R"({{"playerId": "{}", "rank": 2}})", cleo.uid));
    game.play("wait 1; tap promote; wait 1");
    CHECK(game.find(lang("115114", "Cleo", 2, 3)));
}

TEST_CASE("alliance: the log and the applicants tell what happened while the line was down") {
    Game game(loneLeader());
    const std::string toOwn = fmt::format(R"({{"allianceId": "{}", "applyType": 1}})", ownId());
    server::Player &ben = game.addLord("Ben"), &cleo = game.addLord("Cleo");
    game.as(ben, "al.apply", toOwn);
    openAllGroups();
    game.play(std::string("wait 1; ") + kToMembers);
    game.reconnect([&] {
        game.as(ben, "al.cancelapply", toOwn);
        game.as(cleo, "al.apply", toOwn);
        addMember(game, "Dan");
    });
    game.play("wait 1; drag 320,200 320,600 .4; wait 1");
    CHECK((game.find("lord:Cleo") && !game.find("lord:Ben")));
    game.play("key back; wait 1; tap m_EditNode; wait 1");
    CHECK(game.find("event:3"));
}

TEST_CASE("alliance: nobody is left in the windows of an alliance that he has dissolved, though the answer was lost") {
    Game game(loneLeader());
    game.loseAnswer("al.dismiss");
    game.play(std::string(kToManagement) + "; tap entry:115037; wait 1; tap m_btnOk; wait 1");
    game.skip(kTimeOut + 2);
    CHECK((!me().isInAlliance() && PopupViewController::getInstance()->getCurrViewCount() == 0));
}

TEST_CASE("alliance: a half written introduction outlives a look at another setting, and a refusal") {
    Game game(loneLeader());
    game.play(std::string(kToManagement) +
              "; tap entry:115250; wait 1; tap setting:115046; wait 1; tap m_btnEdit; type We howl\\n; wait 1");
    game.refuse("al.attr");
    game.play("tap setting:115047; wait 1; tap setting:115046; wait 1; tap m_btnSave; wait 1; tap m_btnOk; wait 1; tap m_btnSave; wait 1");
    CHECK(server::allianceOf(game.player())->intro == "We howl");
}

TEST_CASE("alliance: the log pages by twenty, and a battle leads to its tile") {
    Game game(kLeader);
    game.play("tap m_allianceKuang; wait 1; tap m_EditNode; wait 1");
    std::vector<size_t> loaded;
    for (int pull = 0; pull < 14; ++pull) {
        if (loaded.empty() || loaded.back() != alliances().events.size() - 1) loaded.push_back(alliances().events.size() - 1);
        game.play("drag 320,120 320,820 .5; wait 2");
    }
    CHECK(loaded == std::vector<size_t>{20, 40, 45});
    CHECK(game.sent("al.event").size() == 3);
    game.play("tap event:1; until WorldMapView 10");
}

TEST_CASE("alliance: a new announcement reaches the strip, the chat and the others") {
    Game game(loneLeader());
    server::Player& ben = addMember(game, "Ben", 4);
    game.play("tap m_allianceKuang; wait 1; tap m_EditNode; wait 1; tap event:5; wait 1; tap m_textNode; type Hold the w; wait 1");
    game.play("background; wait 5; foreground; wait 3");  // which closes the windows
    game.play("tap m_allianceKuang; wait 1; tap m_EditNode; wait 1; tap event:5; wait 1; tap m_textNode; type all; wait 1");
    game.refuse("al.attr");
    game.play("tap m_btnSave; wait 1; tap m_btnOk; wait 1; tap m_btnSave; wait 1; tap m_btnArrow; wait 1");
    CHECK((game.find("Hold the wall") && saidIn(game) == Texts{"Hold the wall"}));
    CHECK(game.pushedTo(ben, "push.al.update").back()->getDictionary("alliance")->getString("announce") == "Hold the wall");
    game.as(ben, "al.attr", R"({"announce": "Run"})");
    game.wait(1);
    CHECK((game.find("Run") && saidIn(game).size() == 1));
}

TEST_CASE("alliance: a row of the log flashes before it acts, once, and only for who may use it") {
    Game game(loneLeader());
    addMember(game, "Ben");
    game.play("tap m_allianceKuang; wait 1; tap m_EditNode; wait 1");
    const auto isLit = [&] { return descendant(game.find("event:5"), "m_clickBg")->getOpacity() > 0; };
    game.play("tap event:5; wait .1; tap event:3");
    CHECK((isLit() && !game.find("AllianceEditAnnounceView")));
    game.wait(1);
    CHECK((game.find("AllianceEditAnnounceView") && !game.find("AllianceInfoMembersView")));
    game.play("key back; wait 1; server alliance rank 3; wait 1; tap event:5; wait .1");
    CHECK_FALSE(isLit());
    game.wait(1);
    CHECK_FALSE(game.find("AllianceEditAnnounceView"));
}

TEST_CASE("alliance: a flag takes no touch soon after the last that it took") {
    Game game;
    const CCSafeObject<AllianceFlagPar> flag = AllianceFlagPar::create("Sun.png");
    std::vector<bool> taken;
    for (int touch = 0; touch < 4; ++touch) {
        taken.push_back(flag->onTouchBegan(nullptr, nullptr));
        game.wait(0.15);
    }
    CHECK(taken == std::vector{true, false, true, false});
}

TEST_CASE("alliance: the settings, by taps") {
    Game game(loneLeader());
    server::Player& ben = addMember(game, "Ben");
    const auto told = [&](const char* key) {
        return game.pushedTo(ben, "push.al.update").back()->getDictionary("alliance")->getString(key);
    };
    game.play(std::string(kToManagement) + "; tap entry:115256; wait 1; tap flag:Cure; tap m_btnChange; wait 1; tap entry:115250; wait 1");
    CHECK(gold() == 900);
    for (auto [row, text, left] :
         {std::tuple{"tap setting:115048", "Grey Wolves", 700}, {"tap setting:115058", "GW1", 700}, {"wait 0", "GW2", 500}}) {
        game.play(std::string(row) + "; wait 1");
        retype(game, "m_nameEdit", text);
        game.play("tap m_modifyBtn; wait 1");
        CHECK(gold() == left);
    }

    game.play("tap setting:115047; wait 1");
    game.play("tap m_castleEdit; type 45; tap m_strictBtn; wait 1; tap m_btnOk; wait 1");
    CHECK((told("castleRestriction") == "30" && ownAlliance().castleRestriction == 30));
    const Vec2 besideKnob = game.find("m_touchBtnBg")->convertToWorldSpace({30, 28});
    const std::string flip = fmt::format("tap {:.0f},{:.0f}; wait 1", besideKnob.x, besideKnob.y);
    game.refuse("al.attr");
    game.play(flip + "; tap m_btnOk; wait 1");
    CHECK(game.text("m_ResTitle") == lang("170382"));
    game.play(flip);
    CHECK((told("recruit") == "0" && static_cast<EditBox*>(game.find("m_castleEdit"))->getText() == "0"));
    game.loseAnswer("al.attr");
    game.play("tap m_touchBtnBg");
    game.reconnect();
    CHECK(game.text("m_ResTitle") == lang("170382"));

    game.play("tap setting:115047; wait 1; tap setting:115231; wait 1; tap language:500009501; wait 1; tap setting:115119; wait 1");
    retype(game, "m_inputRank1", "ab");
    CHECK_FALSE(isEnabled(game, "m_rankBtn"));
    retype(game, "m_inputRank1", "Cub");
    game.loseAnswer("al.rankname.set");
    game.play("tap m_rankBtn; wait .5");
    game.reconnect();
    CHECK(game.text("m_rankTxt1") == "Cub");
    game.play("wait 1; key back; wait 1; key back; wait 1");
    CHECK(Texts{told("language"), told("rankone"), told("icon")} == Texts{"500009501", "Cub", "Cure"});
    CHECK(game.text("m_nameTxt") == "(GW2)Grey Wolves");

    game.play("server alliance rank 4; tap m_managerSpr; wait 1; tap entry:115250; wait 1");
    CHECK((game.find("setting:115231") && !game.find("setting:115048")));
    game.play("key back; server alliance rank 3; wait 1");
    CHECK_FALSE(game.find("entry:115250"));
}

TEST_CASE("alliance: the ranks have 6, 6, 8, 18 and 24 rights; each flag has its particles") {
    Game game;
    std::vector<int> counts(7);
    for (int rank = 0; rank <= 6; ++rank)
        for (int right = 0; right <= ALL_MAIL; ++right) counts[rank] += AllianceManager::checkRight(RankType(right), rank);
    CHECK(counts == std::vector{0, 6, 6, 8, 18, 24, 0});
    for (const std::string flag : allianceFlags) {
        CAPTURE(flag);
        const Node* effects = AllianceFlagPar::create(flag + ".png")->getChildByName("m_effects");
        CHECK((effects && effects->getChildren().size() >= 2));
    }
    CHECK(AllianceFlagPar::create("Unknown.png")->getChildren().size() == 1);
}

TEST_CASE("alliance: a stranger's post is blocked, and the block lifted") {
    Game game(loneLeader());
    server::Player& ben = game.addLord("Ben");
    const auto post = [&] {
        return game.as(ben, "al.comment", fmt::format(R"({{"allianceId": "{}", "comment": "Cheap gold"}})", ownId()))
            .getString("errorCode");
    };
    game.play("tap m_allianceKuang; wait 1; tap entry:115929; wait 1; open AllianceDonateRankView; wait 1");
    CHECK(post() == "");
    game.play("key back; wait 1");  // what came meanwhile is there
    game.tapOn(descendant(game.find("post:Ben"), "m_head"));
    game.wait(1);
    CHECK((game.find("GeneralsPopupViewNew") && !game.find("ChatFunView")));
    game.play("key back; wait 1");
    game.play("tap m_input; type Go away; tap m_sendBtn; wait 1; tap post:Ben; wait 1; tap ban; wait 1; tap m_btnOk; wait 1");
    CHECK((game.find("post:" + me().name) && post() == "E100080"));
    game.play("key back; wait 1; tap m_managerSpr; wait 1; tap entry:115924; wait 1");
    game.refuse("al.comment.shield.remove");
    game.play("tap m_unBlockBtn; wait 1; tap m_btnOk; wait 1; tap m_unBlockBtn; wait 1");
    CHECK((game.find(lang("115267")) && post() == ""));

    // A moderator mutes him from there, and lifts it.
    game.play("server gm 2; close; wait 1; tap m_allianceKuang; wait 1; tap entry:115929; wait 1; tap post:Ben; wait 1");
    game.play("tap mute; wait 1; tap m_btnOk; wait 1");
    CHECK(post() == "E100173");
    game.play("tap mute; wait 1");
    CHECK(post() == "");
}

TEST_CASE("alliance: backing out of the question blocks nobody; a whole alliance can be kept from the board") {
    Game game(loneLeader());
    server::Player& ben = game.addLord("Ben");
    server::foundAlliance(ben, "Night Owls", "OWL");
    const auto post = [&] {
        return game.as(ben, "al.comment", fmt::format(R"({{"allianceId": "{}", "comment": "Hoot"}})", ownId())).getString("errorCode");
    };
    post();
    game.play("tap m_allianceKuang; wait 1; tap entry:115929; wait 1; tap post:Ben; wait 1; tap banAlliance; wait 1; key back; wait 2");
    CHECK(post() == "");
    game.play("tap post:Ben; wait 1; tap banAlliance; wait 1; tap m_btnOk; wait 2");
    CHECK(post() == "E100080");
    server::Player& cleo = game.addLord("Cleo");
    game.as(cleo, "al.apply", fmt::format(R"({{"allianceId": "{}", "applyType": 0}})", server::allianceOf(ben)->uid));
    CHECK(game.as(cleo, "al.comment", fmt::format(R"({{"allianceId": "{}", "comment": "Hoot"}})", ownId())).getString("errorCode") ==
          "E100080");
}

TEST_CASE("alliance: an accepted and an expelled lord are each counted once") {
    Game game(loneLeader());
    addMember(game, "Dan");
    for (const char* name : {"Ben", "Cleo"})
        game.as(game.addLord(name), "al.apply", fmt::format(R"({{"allianceId": "{}", "applyType": 1}})", ownId()));
    settings().setStringForKey("alliance_member_btn_status", "0,0,0,0,0,1");
    game.play(std::string("wait 1; ") + kToMembers + "; tap lord:Ben; wait 1; tap accept; wait 1");
    CHECK((ownAlliance().getApplyCount() == 1 && ownAlliance().curMember == 3));
    game.play("server mute player 600; tap group:1; wait 1; tap lord:Dan; wait 1; tap expel; wait 1; tap m_btnOk; wait 1");
    CHECK(ownAlliance().curMember == 2);
    CHECK_FALSE(game.find("m_btnOk"));  // the line that goes with it is refused in silence
}

TEST_CASE("alliance: troops go to a member from his card, and by the bounty item in the bag") {
    Game game({.level = 12, .prepare = foundWolves});
    game.as(game.addLord("Ben", 12), "al.apply", R"({"applyType": 0})");
    openAllGroups();
    game.play(std::string("wait 1; ") + kToMembers + "; tap lord:Ben; wait 1; tap reinforce; until YuanJunTipView 2; close; wait 1");
    for (auto& [id, tool] : ToolController::getInstance()->getTools())
        if (tool.getCNT() > 0) game.play(fmt::format("server item {} 0", id));
    game.play("server item 200432 1; wait 1; tap m_storeBG; wait 1; tap item200432; wait 1; tap m_useBtn; wait 1");
    if (game.find("YesNoDialog")) game.play("tap m_btnOk; wait 1");
    game.play("tap lord:Ben; until m_marchBtn 5");
}

TEST_CASE("alliance: the picker invites, and a member is invited to move") {
    Game game(loneLeader());
    for (int i = 0; i < 10; ++i) game.addLord(fmt::format("Lord{}", i));
    server::Player& ben = game.addLord("Ben");
    game.play("tap m_allianceKuang; wait 1; tap m_inviteSpr; wait 1; tap lord:Lord0; wait 1");
    const CCSafeObject<Node> card = game.find("lord:Lord0")->getParent();
    game.play("tap m_btnOk");
    float smallest = 1;
    for (int step = 0; step < 20; ++step) {
        game.wait(0.05);
        smallest = std::min(smallest, card->getScaleX());
    }
    CHECK(smallest < 0.3f);
    CHECK_FALSE(game.find("lord:Lord0"));
    CHECK(card->getScaleX() == 1);  // it shows the next lord
    game.play("drag 320,100 320,900 .5; wait 2; drag 320,100 320,900 .5; wait 2; drag 320,100 320,900 .5; wait 2");
    REQUIRE(game.sent("al.searchuser").size() == 2);
    CHECK(game.sent("al.searchuser")[1]->getInt("page") == 2);
    game.play("tap m_searchBtn; wait 1");
    CHECK(game.find("lord:Lord1"));
    retype(game, "m_nameBox", "ben");
    game.play("tap m_searchBtn; wait 1; tap lord:Ben; wait 1; tap m_btnOk; wait 1");
    CHECK_FALSE(game.find(lang("115204")));  // he had been found
    game.play("close");
    game.as(ben, "al.acceptinvite", fmt::format(R"({{"mailId": "{}"}})", server::mailsOf(ben.uid).back()->uid));

    openAllGroups();
    const std::string call = fmt::format("close; wait 1; {}; tap lord:Ben; wait 1; tap move; wait 1; tap m_btnOk; wait 1", kToMembers);
    const size_t mails = server::mailsOf(ben.uid).size();
    strike(game, "al.invite.move", call, [&] { CHECK(server::mailsOf(ben.uid).size() == mails); });
    game.play(call);
    const server::StoredMail& mail = *server::mailsOf(ben.uid).back();
    REQUIRE(mail.type == mailType::moveInvitation);
    ben.section("user").set("gold", 5000);
    game.as(ben, "world.mv.gold", fmt::format(R"({{"point": {}, "mailId": "{}"}})", mail.detail->getInt("targetPoint"), mail.uid));
    CHECK(worldGrid::stepsBetween(server::cityOf(ben).tile(), server::cityOf(game.player()).tile()) <= 6);
}

TEST_CASE("alliance: the picker goes on when nobody is left in its list") {
    Game game(loneLeader());
    const std::vector<std::string> names{"Asha", "Ashb", "Ashc", "Ashd", "Ashe", "Ashf", "Ashg", "Ashh", "Ashi"};
    for (const std::string& name : names) game.addLord(name);
    const auto isAnybodyListed = [&] { return std::ranges::any_of(names, [&](auto& name) { return game.find("lord:" + name); }); };
    openGiftWriter();
    game.play("wait 1; tap m_chooseBtn; wait 1");
    CHECK(isAnybodyListed());  // though the alliance has no other member
    game.play("close; open AllianceInviteView; wait 1");
    for (int invited = 0; invited < 8; ++invited) game.play("tap 168,820; wait 1; tap m_btnOk; wait 1.5");
    CHECK(isAnybodyListed());
}

TEST_CASE("alliance: the picker returns a mail's receiver; a Governor appoints and gives") {
    Game game(loneLeader());
    server::Player& ben = addMember(game, "Ben");
    for (const char* name : {"Asha", "Ashb", "Ashc", "Ashd", "Ashe", "Ashf", "Ashg", "Ashh", "Ashi"}) addMember(game, name);
    openGiftWriter();
    game.play("wait 1; tap m_chooseBtn; wait 1");
    CHECK_FALSE(game.find("lord:" + me().name));
    retype(game, "m_nameBox", "ash");
    game.play("tap m_searchBtn; wait 1; drag 320,200 320,800 .3; wait 2; drag 320,200 320,800 .3; wait 1");
    CHECK(game.find("lord:Ashi"));  // on the second page
    retype(game, "m_nameBox", "ben");
    game.play("tap m_searchBtn; wait 1");
    game.play("tap lord:Ben; wait 1");
    CHECK((!game.find("AllianceInviteView") && game.find("Ben")));

    game.play("close; server office 216000; server office 222000; open GeneralsPopupViewNew; wait 1; tap door alliance_offices; wait 1");
    game.play("tap office:216001; wait 1; tap lord:Ben; wait 1; tap m_btnOk; wait 2");
    CHECK((ben.section("user").getString("officer") == "216001" && game.find("(IRW)Ben")));
    game.play("tap office:216102; wait 1; tap lord:Ben; wait 1; tap m_btnOk; wait 1; tap lord:Ben; wait 1; tap m_btnOk; wait 1");
    CHECK((server::mailsOf(ben.uid).back()->holdsReward() && game.find(lang("110117", "Ben"))));

    server::Player& wanda = game.addLord("Wanda");  // of another State, whom only the Launch centre's Governor reaches
    game.play(fmt::format("close; server place 300 300 Wanda {}; open GeneralsPopupViewNew; wait 1", int(server::kSecondKingdom)));
    game.play("tap door 171880; wait 1; tap office:222001; wait 1");
    retype(game, "m_serverBox", std::to_string(server::kSecondKingdom));
    game.play("tap m_searchBtn; wait 1; tap lord:Wanda; wait 1; tap m_btnOk; wait 2");
    CHECK((wanda.section("user").getString("un_officer") == "222001" && game.find("Wanda")));
}

TEST_CASE("alliance: on the map a member's city has its tag; he is invited to a tile, and appointed") {
    Game game(loneLeader());
    server::Player& ben = addMember(game, "Ben");
    game.play("server office 216000; server place 100 100; server place 102 102 Ben; login; tap m_homeBG; until WorldMapView; wait 3");
    CHECK(game.find("(IRW)Ben"));
    openAllGroups();
    const int ground = server::nearestFree({server::kFirstKingdom, worldGrid::indexOf({98, 98})}, 2);
    const worldGrid::Tile tile = worldGrid::tileOf(ground);
    game.play(fmt::format("tap tile:{},{}; wait 1; tap invite; wait 1; tap lord:Ben; wait 1; tap m_btnOk; wait 2", tile.x, tile.y));
    CHECK(server::mailsOf(ben.uid).back()->detail->getInt("targetPoint") == ground);
    const worldGrid::Tile besideCity{101, 100};  // where a city would stand on the officer's own
    game.as(
        game.player(),
        "al.invite.move",
        fmt::format(R"({{"targetUid": "{}", "allianceId": "{}", "targetPoint": {}}})", ben.uid, ownId(), worldGrid::indexOf(besideCity)));
    const server::Place offered{server::kFirstKingdom, server::mailsOf(ben.uid).back()->detail->getInt("targetPoint")};
    CHECK(server::isFree(offered, 2));
    CHECK(worldGrid::stepsBetween(offered.tile(), besideCity) <= 3);
    game.play(
        "login; tap m_homeBG; until WorldMapView; wait 3; tap tile:101,101; wait 1; tap appoint; wait 1; tap office:216002; wait 1; tap m_btnOk; wait 1");
    CHECK(ben.section("user").getString("officer") == "216002");
}

TEST_CASE("a new Governor stands on the minimap and may abdicate at once, and neither any more once he has lost the office unheard") {
    Game game(loneLeader());
    server::Player& ben = addMember(game, "Ben");
    game.play("login; tap m_homeBG; until WorldMapView; wait 3; server office 216000; wait 1");
    const auto governor = [&] {
        game.play("close; tap m_miniBG; until MinimapView 2; wait 1");
        return game.text("m_kingLabel");
    };
    CHECK(governor().find(me().name) != std::string::npos);
    CHECK(me().relinquishEndTime > worldNow());
    game.reconnect([&] { game.play("server for Ben office 216000"); });
    game.wait(1);
    CHECK((me().relinquishEndTime == 0 && me().officer.empty()));
    CHECK(governor().find(ben.name()) != std::string::npos);
}

TEST_CASE("alliance: who is invited to move lands near the one who asked, from his mail") {
    Game game({.level = 12});
    server::Player& ben = game.addLord("Ben", 12);
    const server::Id uid = server::foundAlliance(ben, "Night Owls", "OWL");
    game.play("server place 300 300 Ben; server alliance join OWL; wait 1; close");
    game.as(ben, "al.invite.move", fmt::format(R"({{"targetUid": "{}", "allianceId": "{}"}})", me().uid, uid));
    game.wait(1);
    const std::string mail = server::mailsOf(me().uid).back()->uid;
    mails().openMailReadPop(mail);
    game.play("wait 1; tap m_acceptBtn; until MoveCityPopUpView; wait 1; tap m_moveBtn; wait 1");
    if (game.find("YesNoDialog")) game.play("tap m_btnOk; wait 1");
    CHECK(worldGrid::stepsBetween(server::cityOf(game.player()).tile(), {300, 300}) <= 6);
    CHECK(mailState().mailMap.at(mail)->inviteDeal == 1);

    game.play("server place 300 300 Ben 2");
    const std::string invitation = fmt::format(R"({{"targetUid": "{}", "allianceId": "{}"}})", me().uid, uid);
    CHECK(game.as(ben, "al.invite.move", invitation).getString("errorCode") == "invite_move_abroad");
}

TEST_CASE("alliance: a refused or lost founding or setting costs no gold and changes nothing") {
    const auto story = [](Game& game) {
        game.play("open QJCreateAllianceView; wait 1");
        retype(game, "m_nameBox", "Wolves");
        game.play("tap m_btnCreate; wait 2; tap m_managerSpr; wait 1; tap entry:115256; wait 1; tap flag:Cure; tap m_btnChange; wait 1");
        game.play("tap entry:115250; wait 1; tap setting:115119; wait 1");
        retype(game, "m_inputRank1", "Cub");
        game.play("tap m_rankBtn; wait 1; key back; wait 1; tap entry:115037; wait 1; tap m_btnOk; wait 1");
    };
    const Game::Start start{.prepare = [](server::Player& player) { player.section("user").set("gold", 1000); }};
    replayWithMishaps(start, story, [](Game& game, const Mishap& mishap) {
        const server::Alliance* alliance = server::allianceOf(game.player());
        REQUIRE(me().isInAlliance() == bool(alliance));
        if (alliance) CHECK((ownAlliance().icon == alliance->flag && ownAlliance().rankNames[0].empty() == alliance->rankNames.empty()));
        if (mishap.request == "al.attr") CHECK(isEnabled(game, "m_btnChange"));
        if (mishap.request == "al.rankname.set") CHECK(isEnabled(game, "m_rankBtn"));
    });
}
