// The server's rules, without a client.
#include "server/Realm.h"
#include "server/alliance/alliance.h"
#include "server/allianceservices/allianceservices.h"
#include "server/chat/moderation.h"
#include "server/city/city.h"
#include "server/mail/mail.h"
#include "server/stock.h"
#include "server/world/land.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"
#include "tests/packagedData.h"
#include "tests/test.h"
#include "tests/wireData.h"
#include <filesystem>
#include <unistd.h>

using namespace server;

namespace {
using Reply = CCSafeObject<Dictionary>;
using Names = std::vector<std::string>;

// One realm and the clock it runs on, with helpers that act for a lord. Time stands still unless a
// test raises now, since requests are stamped with that field. The order of the fields matters:
// realm is built from now, and so has to be declared after it. Requests go through ask; found and
// newMember call the server's functions directly, to set a scene without the price or the
// conditions of a request.
struct State {
    PackagedData files;
    double now = 1600000000;
    Realm realm;
    explicit State(const Realm::Options& options = {}) : realm(options, now) {}

    // Gold is written even when it is 0, so that a test's sums start from a known amount.
    Player& newLord(int level = 0, int gold = 0) {
        Player& lord = *realm.create("", now, level);
        lord.section("user").set("gold", gold);
        return lord;
    }
    // Each "$" stands for the next value.
    Reply ask(Player& lord, const std::string& name, std::string json = "{}", const Names& values = {}) {
        // Each value replaces the first "$" still left, so the order of values is the order in the
        // text: {"rank": $, "offical": $} with "4" and "2" becomes {"rank": 4, "offical": 2}. A
        // value that itself holds a "$" would catch the next value, and one value too many makes
        // replace throw, as find then returns npos.
        for (const std::string& value : values) json.replace(json.find('$'), 1, value);
        return realm.request(lord, name, *wireData(json), now).reply;
    }
    // An accepted request has no errorCode and reads as "", which is why the tests compare with ""
    // for success.
    std::string refusalOf(Player& lord, const std::string& name, const std::string& json = "{}", const Names& values = {}) {
        return ask(lord, name, json, values)->getString("errorCode");
    }
    std::string on(Player& lord, const std::string& name, Player& other) {
        return refusalOf(lord, name, R"({"playerId": "$"})", {other.uid});
    }
    // Type 0 asks to join at once, type 1 hands in an application that an officer has to accept.
    // An empty alliance id with type 0 leaves the choice of the alliance to the server.
    std::string apply(Player& lord, const Id& alliance, int type) {
        return refusalOf(lord, "al.apply", R"({"allianceId": "$", "applyType": $})", {alliance, std::to_string(type)});
    }
    // Rank and post go in as bare numbers, the player's id in quotes. Post 0 stands for no post,
    // so a call without the last argument also takes away a post that the member holds.
    std::string setRank(Player& lord, Player& other, int rank, int post = 0) {
        return refusalOf(
            lord, "al.setrank", R"({"playerId": "$", "rank": $, "offical": $})", {other.uid, std::to_string(rank), std::to_string(post)});
    }
    // Founds inside a turn of the realm instead of sending al.create, so a lord without gold can
    // be the founder and the test picks the tag itself.
    Id found(Player& leader, const std::string& name, const std::string& tag) {
        Id uid;
        realm.turn(now, [&] {
            uid = foundAlliance(leader, name, tag);
            return true;
        });
        return uid;
    }
    // The new lord joins at the given rank straight away, with no application and no look at the
    // alliance's conditions.
    Player& newMember(const Id& alliance, int rank = 1) {
        Player& lord = newLord();
        realm.turn(now, [&] {
            // The server:: is needed because the local variable lord hides the function of that
            // name.
            joinAlliance(server::lord(lord.uid), alliance, rank);
            return true;
        });
        return lord;
    }
    // Takes the lord's waiting messages out of the realm, so each call tells what has come since
    // the one before. Tests call realm.listen for the lord first. The prefix "push.al" also lets
    // "push.alliance.num" through; other pushes are dropped, except player.rank.
    Names heard(Player& lord) {
        Names names;
        for (const Message& push : std::exchange(realm.heard(lord.uid), {}))
            if (push.name.starts_with("push.al") || push.name == "player.rank") names.push_back(push.name);
        return names;
    }
    // Goes through the whole list and keeps the last match, which makes it the newest as long as
    // mailsOf lists the oldest first. Returns null if the lord has no mail of the type, so callers
    // that read from the result at once rely on the mail being there.
    static const StoredMail* lastMail(Player& lord, int type) {
        const StoredMail* last = nullptr;
        for (const StoredMail* mail : mailsOf(lord.uid)) last = mail->type == type ? mail : last;
        return last;
    }
};

// A State in which one alliance exists already. The base is built first, then the leader, then the
// alliance he founds, so uid has to stay below leader. The alliance is looked up by id at each
// call rather than kept as a pointer.
struct Pack : State {
    Player& leader = newLord();
    Id uid = found(leader, "Iron Wolves", "IRW");
    const Alliance& alliance() { return *findAlliance(uid); }
};
}

TEST_CASE("alliance rules: founding costs gold below headquarters 6, and takes a free name only") {
    State state;
    // Founding costs 200 below level 6: 150 is too little, 250 leaves 50, and at level 6 a lord
    // with no gold at all can found.
    Player &poor = state.newLord(5, 150), &rich = state.newLord(5, 250), &grown = state.newLord(6, 0);
    CHECK(state.ask(grown, "al.search")->getInt("createFreeFlag") == 1);
    CHECK_FALSE(state.ask(poor, "al.search")->has("createFreeFlag"));
    CHECK(state.refusalOf(poor, "al.create", R"({"name": "Owls"})") == "E100001");
    CHECK(state.ask(rich, "al.create", R"({"name": "Owls"})")->getInt("gold") == 50);
    // Each name breaks one rule: taken apart from upper and lower case, too short, a forbidden
    // sign, a space at either end, a tab, and 21 characters. The doubled backslash leaves \t in
    // the JSON, which turns into a tab only when it is parsed. The check by al.name and the
    // founding itself must agree on all of them.
    for (const char* name : {"oWLS", "ab", "a!c", " abc", "abc ", "a\\tbc", "Twenty one letters xx"}) {
        CAPTURE(name);
        CHECK(state.ask(grown, "al.name", R"({"name": "$"})", {name})->getString("result") == "1");
        CHECK(state.refusalOf(grown, "al.create", R"({"name": "$"})", {name}) == "103932");
    }
    // No tag is sent, so the server makes one from its own rules. "Owls Two" starts like "Owls",
    // yet its tag must differ from the one already in use.
    const Reply second = state.ask(grown, "al.create", R"({"name": "Owls Two"})");
    CHECK(second->getInt("gold") == 0);
    CHECK(second->getDictionary("alliance")->getInt("rank") == 5);
    CHECK(second->getDictionary("alliance")->getString("abbr") != allianceOf(rich)->tag);

    // A leader who is alone may dissolve his alliance, and its name is free again at once: al.name
    // answers "0" for a name that can be taken.
    CHECK(state.refusalOf(rich, "al.dismiss") == "");
    CHECK(state.ask(poor, "al.name", R"({"name": "Owls"})")->getString("result") == "0");
}

TEST_CASE("alliance rules: only the first join pays, and the first leaving ends the welcome") {
    Pack pack;
    Player& ben = pack.newLord();
    // The second round repeats the first with the same lord. His gold stays at the 200 of the
    // first join, and isfirstJoin, still 1 after joining the first time, reads 0 from then on.
    for (int round = 0; round < 2; ++round) {
        CHECK(pack.apply(ben, "", 0) == "");
        CHECK(goldOf(ben) == 200);
        CHECK(ben.section("user").getInt("isfirstJoin") == (round == 0));
        // While another member is there, the leader can neither leave nor dissolve the alliance;
        // both give the same code.
        CHECK(pack.refusalOf(pack.leader, "al.leave") == "115249");
        CHECK(pack.refusalOf(pack.leader, "al.dismiss") == "115249");
        CHECK(pack.refusalOf(ben, "al.leave") == "");
        CHECK_FALSE(initData(ben, pack.now)->has("alliance"));
    }
}

TEST_CASE("alliance rules: the conditions of the side that the switch is on decide") {
    // Settings without the final N belong to joining at once, those with it to applications, and
    // recruit chooses which set counts. Ben's headquarters are at level 5, so a limit of 5 lets
    // him in and 6 doesn't. In the first row he has joined by the time he applies, so he meets
    // E100081 instead of the 170396 of an unmet condition. In the fifth row the 30 isn't looked
    // at, since recruit is 0.
    const struct {
        const char* settings;
        const char *atOnce, *byApplication;
    } cases[] = {
        {R"({"castleRestriction": "5", "castleRestrictionN": "30"})", "", "E100081"},
        {R"({"castleRestriction": "6"})", "170396", ""},
        {R"({"powerRestriction": "1000000"})", "170396", ""},
        {R"({"monthlyCardRestriction": 1})", "170396", ""},
        {R"({"recruit": 0, "castleRestriction": "30"})", "alliance_closed", ""},
        {R"({"recruit": 0, "castleRestrictionN": "6"})", "alliance_closed", "170396"},
    };
    for (const auto& each : cases) {
        CAPTURE(each.settings);
        // Each case needs its own alliance and lord, because settings and membership would
        // otherwise carry over. Joining at once is tried before applying, and the expected codes
        // depend on that order.
        Pack pack;
        Player& ben = pack.newLord(5);
        REQUIRE(pack.refusalOf(pack.leader, "al.attr", each.settings) == "");
        CHECK(pack.apply(ben, pack.uid, 0) == each.atOnce);
        CHECK(pack.apply(ben, pack.uid, 1) == each.byApplication);
    }
}

TEST_CASE("alliance rules: who is accepted withdraws the others, and each hears what is his") {
    Pack pack;
    Player &officer = pack.newMember(pack.uid, 4), &plain = pack.newMember(pack.uid), &ben = pack.newLord();
    std::vector<Id> others;
    for (int i = 0; i < 5; ++i) others.push_back(pack.found(pack.newLord(), fmt::format("Band {}", i), fmt::format("BA{}", i)));
    for (Player* each : {&officer, &plain, &ben}) pack.realm.listen(each->uid);
    CHECK(pack.apply(ben, pack.uid, 1) == "");
    // Both members hear that the alliance has changed, but only the officer of rank 4 hears of the
    // application and gets mail about it.
    CHECK(pack.heard(officer) == Names{"push.al.apply", "push.al.update"});
    CHECK(pack.heard(plain) == Names{"push.al.update"});
    CHECK((State::lastMail(officer, mailType::application) && !State::lastMail(plain, mailType::application)));
    // Withdrawing and applying again three times must not fill the officer's mailbox: the number
    // of mails stays the same, and the last application mail is open again, with deal at 0.
    const size_t mails = mailsOf(officer.uid).size();
    for (int i = 0; i < 3; ++i) {
        CHECK(pack.refusalOf(ben, "al.cancelapply", R"({"allianceId": "$"})", {pack.uid}) == "");
        CHECK(pack.apply(ben, pack.uid, 1) == "");
    }
    CHECK(mailsOf(officer.uid).size() == mails);
    CHECK(State::lastMail(officer, mailType::application)->deal == 0);
    // Empties the plain member's queue, so that the check after the acceptance sees nothing from
    // the earlier applications.
    pack.heard(plain);
    // Ben now waits at six alliances. Accepting him in one has to clear the others, which is
    // checked on the first of them.
    for (const Id& other : others) CHECK(pack.apply(ben, other, 1) == "");

    CHECK(pack.on(pack.leader, "al.acceptapply", ben) == "");
    // The leader was quicker, so the officer finds no application left. The count of 4 is the
    // leader, the officer, the plain member and ben, who was added once.
    CHECK(pack.on(officer, "al.acceptapply", ben) == "alliance_no_application");
    CHECK(pack.alliance().members.size() == 4);
    // The newcomer gets push.al.join, while those already inside get an entry for the log instead.
    // The order of the names is part of the check.
    CHECK(pack.heard(ben) == Names{"push.al.sign", "push.alliance.num", "push.al.update", "push.al.join"});
    CHECK(pack.heard(plain) == Names{"push.al.event", "push.al.sign", "push.alliance.num", "push.al.update"});
    // The officer's copy of the mail is settled too, although it was the leader who accepted.
    CHECK(State::lastMail(officer, mailType::application)->deal == 1);
    CHECK(findAlliance(others[0])->applicants.empty());
}

TEST_CASE("alliance rules: of two applicants one gets the last place; an invitation skips conditions, not the room") {
    Pack pack;
    // With the leader these make 49 of 50 places. Anna takes the last one, and cleo's invitation,
    // sent while there was room, can't get her past the limit.
    for (int i = 0; i < 48; ++i) pack.newMember(pack.uid);
    Player &anna = pack.newLord(), &ben = pack.newLord(), &cleo = pack.newLord();
    for (Player* each : {&anna, &ben}) CHECK(pack.apply(*each, pack.uid, 1) == "");
    CHECK(pack.on(pack.leader, "al.invite", cleo) == "");
    CHECK(pack.on(pack.leader, "al.acceptapply", anna) == "");
    CHECK(pack.on(pack.leader, "al.acceptapply", ben) == "alliance_full");
    // The id is kept here because the mail is used again below, also by ben, to whom it wasn't
    // sent.
    const Names mail{State::lastMail(cleo, mailType::invitation)->uid};
    const auto accept = [&](Player& lord) { return pack.ask(lord, "al.acceptinvite", R"({"mailId": "$"})", mail); };
    CHECK(accept(cleo)->getString("errorCode") == "alliance_full");

    // Anna's leaving frees one place. The settings that follow shut out a lord of level 0 on both
    // ways in, so what lets cleo in afterwards is the invitation alone.
    pack.ask(anna, "al.leave");
    pack.ask(pack.leader, "al.attr", R"({"recruit": 0, "castleRestrictionN": "30"})");
    // A mail that isn't valid for the sender is answered with a resultCode, not with an errorCode
    // like the full alliance above.
    CHECK(accept(ben)->has("resultCode"));
    // The test runs from its start once for each subcase, so each begins with an unused
    // invitation. The checks after the subcases then expect the same refusal for all three
    // reasons.
    SUBCASE("it works once") {
        CHECK(accept(cleo)->has("allianceInfo"));
        pack.ask(cleo, "al.leave");
    }
    // One second more than three days, 259201 in all.
    SUBCASE("for three days") { pack.now += 3 * 86400 + 1; }
    SUBCASE("unless it was refused") { pack.ask(cleo, "al.refuseinvite", R"({"mailId": "$"})", mail); }
    CHECK(accept(cleo)->has("resultCode"));
    CHECK_FALSE(allianceOf(cleo));
}

TEST_CASE("alliance rules: an invitation is the alliance's, whoever of its officers has sent it") {
    Pack pack;
    Player &officer = pack.newMember(pack.uid, 4), &cleo = pack.newLord();
    REQUIRE(pack.on(officer, "al.invite", cleo) == "");
    REQUIRE(pack.on(pack.leader, "al.kick", officer) == "");
    // The officer who sent the invitation is out, but it still counts: the leader can't send a
    // second one, and cleo can accept the first.
    CHECK(pack.on(pack.leader, "al.invite", cleo) == "alliance_invited_already");
    CHECK(pack.ask(cleo, "al.acceptinvite", R"({"mailId": "$"})", {State::lastMail(cleo, mailType::invitation)->uid})->has("allianceInfo"));
}

TEST_CASE("alliance rules: who may promote, demote and expel whom") {
    // By the member's rank, from 1 to 5.
    const struct {
        int viewer;
        // Each digit is a rank on which the action succeeds. A viewer of rank 4 promotes 1 and 2,
        // but not 3, who would become his equal. The leader demotes 2 to 4, as there is no rank 0,
        // and doesn't make a second leader by promoting a 4. Expelling starts at rank 4.
        const char *promotes, *demotes, *expels;
    } cases[] = {{5, "123", "234", "1234"}, {4, "12", "23", "123"}, {3, "1", "2", ""}, {2, "", "", ""}, {1, "", "", ""}};
    Pack pack;
    for (const auto& each : cases) {
        Player& viewer = each.viewer == 5 ? pack.leader : pack.newMember(pack.uid, each.viewer);
        std::string promoted, demoted, expelled;
        for (int rank = 1; rank <= 5; ++rank) {
            const auto tried = [&](std::string& done, auto act) {
                // Each try needs a fresh member, since a successful one changes his rank or puts
                // him out. Rank 5 is the leader himself, as an alliance has one; with viewer 5 he
                // is acting on himself.
                Player& member = rank == 5 ? pack.leader : pack.newMember(pack.uid, rank);
                if (act(member).empty()) done += std::to_string(rank);
            };
            tried(promoted, [&](Player& member) { return pack.setRank(viewer, member, rank + 1); });
            tried(demoted, [&](Player& member) { return pack.setRank(viewer, member, rank - 1); });
            tried(expelled, [&](Player& member) { return pack.on(viewer, "al.kick", member); });
        }
        CAPTURE(each.viewer);
        CHECK(Names{promoted, demoted, expelled} == Names{each.promotes, each.demotes, each.expels});
    }
    // From 1 to 3 skips a rank, which is refused even to the leader.
    CHECK(pack.setRank(pack.leader, pack.newMember(pack.uid), 3) != "");
}

TEST_CASE("alliance rules: who was expelled while he was away isn't told so again once he has joined another alliance") {
    Pack pack;
    Player& anna = pack.newMember(pack.uid);
    const auto tells = [&] {
        // The clock moves on a second with each login. The lord was away when he was expelled, so
        // the news can reach him only among the messages that the login returns.
        return std::ranges::count(pack.realm.logIn(anna, ++pack.now), std::string("push.al.leave"), &Message::name) > 0;
    };
    pack.on(pack.leader, "al.kick", anna);
    CHECK(tells());
    pack.apply(anna, pack.found(pack.newLord(), "Night Watch", "NIW"), 0);
    REQUIRE(allianceOf(anna));
    CHECK_FALSE(tells());
}

TEST_CASE("alliance rules: a post has one holder, of rank 4") {
    Pack pack;
    Player &anna = pack.newMember(pack.uid), &ben = pack.newMember(pack.uid);
    const auto list = [&] { return pack.ask(pack.leader, "al.rank", R"({"allianceId": "$"})", {pack.uid}); };
    const auto holder = [&](const char* post) { return list()->getDictionary("allianceOffical")->getString(post); };
    // A post lifts anna from rank 1 to 4 in a single step, which a change of rank without a post
    // may not do.
    CHECK(pack.setRank(pack.leader, anna, 4, 2) == "");
    CHECK(pack.setRank(anna, ben, 4, 1) == kNoAllianceRight);
    // Giving the post to ben takes it from anna, but she keeps her rank of 4.
    CHECK(pack.setRank(pack.leader, ben, 4, 2) == "");
    CHECK((holder("2") == ben.uid && allianceRankOf(anna) == 4));
    // Posts belong to rank 4, so a demotion to 3 empties the post.
    CHECK(pack.setRank(pack.leader, ben, 3) == "");
    CHECK(holder("2") == "");

    // The order makes a member apply for post 3. That is anna, who has rank 4 and no post, as the
    // answers below name her.
    pack.realm.order(pack.leader, {"alliance", "apply-post", "3"}, pack.now);
    CHECK(list()->getString("officalApply") != "");
    const auto answer = [&](const char* post) {
        return pack.refusalOf(pack.leader,
                              "al.offical.process",
                              R"({"allianceId": "$", "operateType": 1, "officalType": $, "playerId": "$", "uid": "$"})",
                              {pack.uid, post, anna.uid, State::lastMail(pack.leader, mailType::officerApplication)->uid});
    };
    // An answer for another post than the one applied for is refused and leaves the application
    // open, so the right answer still works afterwards. Once it is settled, the same answer is
    // refused.
    CHECK(answer("1") != "");
    CHECK(answer("3") == "");
    CHECK((holder("3") == anna.uid && list()->getString("officalApply") == ""));
    CHECK(State::lastMail(anna, mailType::system)->title == "114124");
    CHECK(answer("3") != "");
}

TEST_CASE("alliance rules: the leadership is taken over after a week to the second, or handed over") {
    Pack pack;
    Player &anna = pack.newMember(pack.uid, 2), &ben = pack.newMember(pack.uid);
    pack.realm.logIn(pack.leader, pack.now);
    // A month passes while the leader is signed in, and he still counts as present: the week
    // starts when he logs out.
    pack.now += 30 * 86400;
    for (Player* each : {&anna, &ben}) each->section("user").set("gold", 1500);
    CHECK(pack.refusalOf(anna, "al.leader.replace") == "alliance_leader_is_here");
    pack.realm.logOut(pack.leader, pack.now);
    // 604799 is one second short of seven days. The next second completes the week, and exactly a
    // week is enough.
    pack.now += 604799;
    CHECK(pack.refusalOf(anna, "al.leader.replace") == "alliance_leader_is_here");
    pack.now += 1;
    CHECK(pack.refusalOf(ben, "al.leader.replace") == kNoAllianceRight);
    pack.realm.logIn(pack.newMember(pack.uid, 4), pack.now);  // a higher rank takes no precedence
    // Taking over costs 1000 of the 1500. The old leader drops to rank 1, not to the rank that
    // anna had.
    CHECK(pack.ask(anna, "al.leader.replace")->getInt("gold") == 500);
    CHECK(std::pair(allianceRankOf(anna), allianceRankOf(pack.leader)) == std::pair(5, 1));
    // Compares the whole text of the last system mail, so the name in it must be that of the new
    // leader.
    const auto readsOf = [](Player& lord, Player& leader) {
        return State::lastMail(lord, mailType::system)->contents == mailText("alliance_leads", {leader.name(), "Iron Wolves"});
    };
    CHECK(readsOf(pack.leader, anna));

    pack.realm.listen(ben.uid);
    CHECK(pack.on(anna, "al.leader.trans", ben) == "");
    CHECK(std::pair(allianceRankOf(ben), allianceRankOf(anna)) == std::pair(5, 1));
    // On a handover the new leader gets the letter about himself as well.
    CHECK(readsOf(ben, ben));
    CHECK(pack.heard(ben) == Names{"player.rank", "push.al.leader.trans", "push.al.update"});
    CHECK(pack.ask(anna, "get.leader.pt")->getInt("leaderWorldPoint") == cityOf(ben).index);
    REQUIRE(pack.realm.order(ben, {"place", "300", "300", ben.name(), "2"}, pack.now).isDone);
    CHECK(pack.ask(anna, "get.leader.pt")->getInt("leaderWorldPoint") == -1);
}

TEST_CASE("alliance rules: what settings cost, and what they refuse") {
    Pack pack;
    Player& ben = pack.newMember(pack.uid);
    pack.found(pack.newLord(), "Night Owls", "OWL");
    pack.leader.section("user").set("gold", 550);
    // The steps build on each other. Repeating the present name and tag costs nothing. A request
    // with one bad setting is refused whole: "Grey Wolves" with recruit 2 changes neither name nor
    // gold, and the name can be bought later. A name costs 200 (550 to 350), the first change of
    // tag nothing, the second 200 (350 to 150) and an icon 100 (150 to 50).
    const struct {
        const char* json;
        int goldLeft;
        bool isRefused = false;
    } steps[] = {
        {R"({"name": "Iron Wolves", "abbr": "IRW"})", 550},
        {R"({"name": "night owls"})", 550, true},
        {R"({"abbr": "owl"})", 550, true},
        {R"({"abbr": "AB"})", 550, true},
        {R"({"icon": "../Sun"})", 550, true},
        {R"({"name": "Grey Wolves", "recruit": 2})", 550, true},
        {R"({"language": "xx"})", 550, true},
        {R"({"castleRestriction": "31"})", 550, true},
        {R"({"powerRestrictionN": "-1"})", 550, true},
        {R"({"name": "Grey Wolves"})", 350},
        {R"({"abbr": "GW1"})", 350},
        {R"({"abbr": "GW2"})", 150},
        {R"({"icon": "Alliance_symbol036"})", 50},
        {R"({"icon": "Cure"})", 50, true},
    };
    for (const auto& step : steps) {
        CAPTURE(step.json);
        CHECK(pack.refusalOf(pack.leader, "al.attr", step.json).empty() != step.isRefused);
        CHECK(goldOf(pack.leader) == step.goldLeft);
    }
    // Read from a plain member, not from the alliance: his own section carries copies of name, tag
    // and icon, which have to follow when the leader changes them.
    const Dictionary& onMap = ben.section("alliance");
    CHECK(Names{onMap.getString("alliancename"), onMap.getString("abbr"), onMap.getString("icon")} ==
          Names{"Grey Wolves", "GW2", "Alliance_symbol036"});
}

TEST_CASE("alliance rules: outsiders, low ranks and foreign ids get a text, and change nothing") {
    Pack pack;
    Player &low = pack.newMember(pack.uid), &other = pack.newMember(pack.uid, 2), &outsider = pack.newLord(), &applicant = pack.newLord();
    Player& stranger = pack.newLord();
    pack.found(stranger, "Night Owls", "OWL");
    pack.apply(applicant, pack.uid, 1);
    // "@" is the lord who is meant; a stranger, though a leader, may not touch him either.
    const struct {
        const char *name, *json;
        // Null for requests that name no lord. Those are tried by the outsider and the low rank
        // but not by the stranger, who as leader of his own alliance could rightly send some of
        // them.
        Player* meant = nullptr;
    } requests[] = {
        {"al.acceptapply", R"({"playerId": "@"})", &applicant},
        {"al.refuseapply", R"({"playerId": "@"})", &applicant},
        {"al.kick", R"({"playerId": "@"})", &other},
        {"al.leader.trans", R"({"playerId": "@"})", &other},
        {"al.setrank", R"({"playerId": "@", "rank": 1, "offical": 0})", &other},
        {"al.setrank", R"({"playerId": "@", "rank": 4, "offical": 1})", &other},
        {"al.offical.process", R"({"playerId": "@", "allianceId": "1", "operateType": 4, "officalType": 1})", &other},
        {"al.invite.move", R"({"targetUid": "@", "allianceId": "1"})", &other},
        {"al.invite", R"({"playerId": "@"})", &other},
        {"kingdom.king.choose", R"({"uid": "@"})", &other},
        {"kingdom.king.exec", R"({"uid": "@", "posId": "216001"})", &other},
        {"Send.King.Present", R"({"toUserId": "@", "presentId": 216101})", &other},
        {"al.applylist", "{}"},
        {"al.attr", R"({"announce": "x"})"},
        {"al.attr", R"({"intro": "x"})"},
        {"al.comment.shield.add", R"({"allianceId": "2"})"},
        {"al.comment.shield.list", "{}"},
        {"al.dismiss", "{}"},
        {"al.leader.replace", "{}"},
        {"al.rankname.set", R"({"rankOne": "Cub"})"},
        {"al.apply", R"({"allianceId": "77", "applyType": 1})"},
        {"al.comment", R"({"allianceId": "77", "comment": "x"})"},
        {"al.rank", R"({"allianceId": "77"})"},
        {"al.refuseinvite", R"({"mailId": "77"})"},
    };
    // Puts the alliance's state into one text to compare before and after. A request that is
    // refused but has already changed something would fail there, not in the checks of the error
    // codes.
    const auto facts = [&] {
        const Alliance& alliance = pack.alliance();
        return fmt::format("{} {} {} {}{}",
                           fmt::join(alliance.uids(2), ","),
                           alliance.members.size(),
                           alliance.applicants.size(),
                           alliance.intro + alliance.announcement,
                           alliance.rankNames.size());
    };
    const std::string before = facts();
    for (const auto& request : requests) {
        CAPTURE(request.name);
        const auto about = [&](const std::string& uid) {
            std::string json = request.json;
            return request.meant ? json.replace(json.find('@'), 1, uid) : json;
        };
        const std::string json = about(request.meant ? request.meant->uid : "");
        for (Player* sender : {&outsider, &low}) CHECK(pack.refusalOf(*sender, request.name, json) != "");
        if (!request.meant) continue;
        CHECK(pack.refusalOf(stranger, request.name, json) != "");
        // The leader has the rights that the others lack, so here it is the unknown id that must
        // cause the refusal.
        CHECK(pack.refusalOf(pack.leader, request.name, about("nobody")) != "");
    }
    CHECK(facts() == before);
}

TEST_CASE("alliance rules: members hear of settings that have changed, and of nothing else") {
    Pack pack;
    Player& member = pack.newMember(pack.uid);
    pack.realm.listen(member.uid);
    // Only counts and leaves the queue as it is, unlike heard, so the number grows and each step
    // compares it with the count just before.
    const auto told = [&] { return std::ranges::count(pack.realm.heard(member.uid), "push.al.update", &Message::name); };
    // The same announcement is sent twice on purpose: it is news the first time, and the second
    // time nothing has changed. The order of the rows therefore matters.
    for (auto [settings, news] : {std::pair{"{}", 0},
                                  {R"({"announce": "We march at dawn"})", 1},
                                  {R"({"announce": "We march at dawn"})", 0},
                                  {R"({"powerRestrictionN": "20"})", 1}}) {
        CAPTURE(settings);
        const auto before = told();
        REQUIRE(pack.refusalOf(pack.leader, "al.attr", settings) == "");
        CHECK(told() == before + news);
    }
}

TEST_CASE("alliance rules: who visits under a member's number reads only what every stranger may") {
    Pack pack;
    Player &member = pack.newMember(pack.uid), &outsider = pack.newLord();
    REQUIRE(pack.refusalOf(pack.leader, "al.attr", R"({"announce": "We march at dawn"})").empty());
    // Built by hand instead of by the realm: it has the member's id but is marked as a visitor.
    // Rights that went by the id alone would show him the announcement.
    Player visitor{.uid = member.uid, .isVisitor = true};
    const auto seenBy = [&](Player& asker) {
        const Reply reply = pack.ask(asker, "get.user.info", R"({"uid": "$"})", {member.uid});
        REQUIRE(reply->getDictionary("alliance"));
        // The reply ends with the lambda, so the inner dictionary is handed on in a holder of its
        // own.
        return CCSafeObject<Dictionary>(reply->getDictionary("alliance")->getDictionary("alliance"));
    };
    CHECK(seenBy(member)->getString("announce") == "We march at dawn");
    // Comparing the whole text also catches a field that no one thought of naming here.
    CHECK(writeState(*seenBy(visitor)) == writeState(*seenBy(outsider)));
}

TEST_CASE("alliance rules: who plays, since when, and where he lives is told to his allies alone") {
    Pack pack;
    Player &stranger = pack.newLord(), &ben = pack.newMember(pack.uid);
    for (const char* list : {"al.searchuser", "all.user.in.server", "get.remote.al.info", "al.rank"})
        for (Player* asker : {&stranger, &ben}) {
            INFO(list, ", ally: ", asker == &ben);
            // One text serves all four requests, as it carries both the State and the alliance.
            const Reply reply = pack.ask(*asker, list, R"({"serverId": 1, "allianceId": "$"})", {pack.uid});
            const std::string text = writeState(*reply->getArray("list")->getDictionary(0));
            // Two of the lists, get.remote.al.info and al.rank, show these fields, and only to an
            // ally. In the two others even ben, who is an ally, must not find them.
            const bool isMembers = std::string_view(list).ends_with("info") || std::string_view(list).ends_with("rank");
            for (const char* key : {"online", "offLineTime", "pointId"})
                CHECK((text.find(key) != text.npos) == (isMembers && asker == &ben));
        }
}

TEST_CASE("alliance rules: the log keeps a hundred entries, and pages through them while the clock stands still") {
    Pack pack;
    for (int lord = 0; lord < 5; ++lord) {
        Player& ben = pack.newLord();
        // Five lords joining and leaving eleven times make 110 entries, more than the hundred that
        // are kept.
        for (int i = 0; i < 11; ++i) {
            pack.apply(ben, pack.uid, 0);
            pack.ask(ben, "al.leave");
        }
    }
    std::set<std::string> keys;
    for (int page = 0; page < 6; ++page) {
        // Each page is asked for from the oldest key seen so far, which is the first in the set;
        // "0" asks for the newest page. All entries arise in the same second, so paging works only
        // if their ct values differ. The set sorts them as text, which agrees with their order in
        // time while they have equal length. Five pages of 20 use up the hundred, and the sixth is
        // empty.
        const Reply reply = pack.ask(pack.leader, "al.event", R"({"lastEventTime": "$"})", {keys.empty() ? "0" : *keys.begin()});
        const Array& events = *reply->getArray("event");
        CHECK((reply->getInt("eventNum") == 100 && events.count() == (page < 5 ? 20 : 0)));
        for (size_t i = 0; i < events.count(); ++i) keys.insert(events.getDictionary(i)->getString("ct"));
    }
    CHECK(keys.size() == 100);
}

TEST_CASE("alliance rules: the board keeps out the muted, the blocked and their alliances") {
    Pack pack;
    Player &ben = pack.newLord(), &owl = pack.newLord();
    const Id owls = pack.found(owl, "Night Owls", "OWL");
    const auto post = [&](Player& author, const std::string& text) {
        return pack.refusalOf(author, "al.comment", R"({"allianceId": "$", "comment": "$"})", {pack.uid, text});
    };
    // The braces make the calls run from left to right, so "Hoo" is the newer comment and comes
    // first on the board. 500 characters are the most a comment may have.
    CHECK(Names{post(ben, std::string(500, 'x')), post(owl, "Hoo")} == Names{"", ""});
    CHECK((post(ben, "") != "" && post(ben, std::string(501, 'x')) != ""));
    const Reply board = pack.ask(ben, "al.commentview", R"({"allianceId": "$", "page": 1})", {pack.uid});
    const Dictionary& newest = *board->getArray("list")->getDictionary(0);
    CHECK(Names{newest.getString("msg"), newest.getString("senderPic")} == Names{"Hoo", findAlliance(owls)->flag});

    pack.ask(pack.leader, "al.comment.shield.add", R"({"playerUid": "$"})", {ben.uid});
    pack.ask(pack.leader, "al.comment.shield.add", R"({"allianceId": "$"})", {owls});
    // The alliance as a whole is blocked, so a member who has just joined it and has never written
    // is refused as well.
    CHECK(Names{post(ben, "x"), post(pack.newMember(owls), "x")} == Names{"E100080", "E100080"});
    CHECK_FALSE(pack.ask(ben, "al.comment.check", R"({"allianceId": "$"})", {pack.uid})->getBool("enable"));
    const Reply blocks = pack.ask(pack.leader, "al.comment.shield.list");
    // The first block on the list is ben's. Lifting it lets him write again, while the one on the
    // owls stays.
    pack.ask(pack.leader, "al.comment.shield.remove", R"({"uuid": "$"})", {blocks->getArray("list")->getDictionary(0)->getString("uuid")});
    CHECK(Names{post(ben, "x"), post(owl, "x")} == Names{"", "E100080"});
    // Each comment comes two seconds after the last. Reading entry 99 below shows that all hundred
    // are still on the board.
    for (int i = 0; i < 100; ++i, pack.now += 2) REQUIRE(post(ben, "Buy!") == "");  // room for 100
    CHECK(pack.ask(ben, "al.commentview", R"({"allianceId": "$", "page": 1})", {pack.uid})
              ->getArray("list")
              ->getDictionary(99)
              ->getString("msg") == "Buy!");
    mute(ben, -1);
    // A muted lord gets another code than a blocked one.
    CHECK(post(ben, "x") == "E100173");
}

TEST_CASE("alliance rules: a Governor fills each office once, and gives each lord one gift while the stock lasts") {
    State state;
    Player &governor = state.newLord(), &anna = state.newLord(), &ben = state.newLord();
    REQUIRE(state.realm.order(governor, {"office", "216000"}, state.now).isDone);
    // Both get the same office in turn. The second appointment succeeds and puts anna out, who is
    // told so by mail.
    for (Player* each : {&anna, &ben})
        CHECK(state.refusalOf(governor, "kingdom.king.exec", R"({"uid": "$", "posId": "216001"})", {each->uid}) == "");
    CHECK(Names{anna.section("user").getString("officer"), ben.section("user").getString("officer")} == Names{"", "216001"});
    const auto newsTo = [](Player& lord) { return State::lastMail(lord, mailType::system)->title; };
    CHECK(Names{newsTo(governor), newsTo(anna), newsTo(ben)} == Names{"110014", "alliance_out_of_office", "110100"});
    const auto give = [&](Player& giver, Player& receiver, const char* gift) {
        return state.refusalOf(giver, "Send.King.Present", R"({"toUserId": "$", "presentId": $})", {receiver.uid, gift});
    };
    // The calls run from left to right, and the results depend on it. Anna's second gift fails
    // though it is of another kind, because she has had one. Ben's fails because the only 216101
    // went to anna.
    CHECK(Names{give(governor, anna, "216101"), give(governor, anna, "216102"), give(governor, ben, "216101")} ==
          Names{"", "110117", "alliance_no_gifts_left"});
    CHECK(State::lastMail(anna, mailType::system)->holdsReward());
    CHECK(state.refusalOf(governor, "kingdom.king.choose", R"({"uid": "$"})", {ben.uid}) == "");
    // Handing over the office by request renews neither the stock nor the list of those who have
    // had a gift, so ben meets the same limits as the governor before him.
    CHECK(Names{give(governor, ben, "216103"), give(ben, governor, "216101"), give(ben, anna, "216103")} ==
          Names{"alliance_not_governor", "alliance_no_gifts_left", "110117"});
    state.realm.turn(state.now, [&] {
        // This does start afresh, although ben governs already: anna can get a 216101 once more.
        makeGovernor(ben.kingdom(), ben.uid);
        return true;
    });
    CHECK(give(ben, anna, "216101") == "");
    CHECK(newsTo(governor) == "110014");  // who abdicates needs no letter about it
}

TEST_CASE("alliance rules: who visits another State joins and founds nothing there, and who moves there is waited for no more") {
    Pack pack;
    Player &guest = pack.newLord(), &mover = pack.newLord();
    REQUIRE(pack.apply(mover, pack.uid, 1) == "");
    pack.realm.turn(pack.now, [&] {
        // Marks the lord as a guest of the second State without moving his city.
        lord(guest.uid).section("_guest").set("kingdom", kSecondKingdom);
        return true;
    });
    const char* why = "79000005";
    CHECK(Names{pack.apply(guest, pack.uid, 0), pack.refusalOf(guest, "al.create", R"({"name": "Strays"})")} == Names{why, why});
    CHECK(pack.on(pack.leader, "al.invite", guest) == "alliance_no_lord");

    // The move uses up an item, so the mover is given one first.
    REQUIRE(pack.realm.order(mover, {"item", "200009", "1"}, pack.now).isDone);
    REQUIRE(pack.refusalOf(mover, "cross.world.mv", R"({"type": 0, "serverId": 2, "point": 0, "itemUUid": "item200009"})") == "");
    // Moving away withdraws the application, so the alliance left behind has nothing to accept.
    CHECK(findAlliance(pack.uid)->applicants.empty());
    CHECK(pack.on(pack.leader, "al.acceptapply", mover) == "alliance_no_application");
}

TEST_CASE("alliance rules: sample allies sign in, ask and give each day, in every State, and stay what they are") {
    State state({.neighbours = true});
    Player& newcomer = state.newLord();
    const auto contributionOf = [&](const Id& alliance) { return pointsOf(*findAlliance(alliance)); };
    for (int kingdom : {kFirstKingdom, kSecondKingdom})
        CHECK(std::ranges::any_of(alliancesOf(kingdom), [](auto* each) { return each->isOpen && !each->announcement.empty(); }));
    REQUIRE(state.apply(newcomer, "", 0) == "");
    const Id own = allianceIdOf(newcomer);
    for (int day = 1; day <= 20; ++day) {
        // Points are compared from one day to the next, so a single day without contributions
        // fails, however many came earlier.
        const long long before = contributionOf(own);
        state.now += 86400;
        state.realm.advance(state.now);
        CAPTURE(day);
        CHECK(contributionOf(own) > before);
        CHECK(state.ask(newcomer, "al.showhelp")->getArray("helps")->count() > 1);
    }
    for (const Id& uid : findAlliance(own)->uids()) {
        const Player& member = *lookAt(uid);
        // A wall may not be higher than the headquarters, but level 1 is allowed even where those
        // read 0.
        CHECK(highestLevel(member, kWall) <= std::max(1, highestLevel(member, kHeadquarters)));
    }
}

TEST_CASE("alliance rules: sample lords answer after a minute, also across a restart") {
    // The process id in the name keeps test runs at the same time out of each other's database.
    const auto folder = std::filesystem::temp_directory_path() / fmt::format("alliance-test-{}", getpid());
    std::filesystem::create_directories(folder);
    const Realm::Options options{.file = folder / "kingdom.db", .neighbours = true};
    // Ids and not references, because the players of the first State are gone when the second one
    // looks for them.
    Id leader, applicant, invited;
    {
        // The block closes the first realm before the second opens the same file, so what is
        // checked below has come from the disk.
        State state(options);
        Player &first = state.newLord(12), &second = state.newLord(12);
        std::multiset<size_t> sizes;
        for (const Alliance* alliance : alliancesOf(0)) sizes.insert(alliance->members.size());
        CHECK(sizes == std::multiset<size_t>{1, 7, 12, 14, 15, 22, 28, 35, 50});
        // With neighbours, the first lord of level 12 starts as the leader of an alliance, and the
        // second has none. The test needs one of each: one to invite, one to apply.
        CHECK((allianceRankOf(first) == 5 && allianceRankOf(second) == 0));
        leader = first.uid;
        applicant = second.uid;
        const Reply found = state.ask(second, "al.search", R"({"key": "owl", "page": 1})");
        CHECK(state.apply(second, found->getArray("list")->getDictionary(0)->getString("uid"), 1) == "");
        invited = state.ask(first, "al.searchuser", R"({"page": 1})")->getArray("list")->getDictionary(3)->getString("uid");
        CHECK(state.on(first, "al.invite", lord(invited)) == "");
    }
    {
        State state(options);
        // The new State's clock starts at the same moment as the old one's, so the minute still
        // counts from the requests: nothing at 59 seconds, both answers at 60.
        state.realm.advance(state.now + 59);
        CHECK((!allianceOf(*lookAt(applicant)) && !allianceOf(*lookAt(invited))));
        state.realm.advance(state.now + 60);
        REQUIRE(allianceOf(*lookAt(applicant)));
        CHECK(allianceOf(*lookAt(applicant))->tag == "OWL");
        CHECK(allianceOf(*lookAt(invited)) == allianceOf(*lookAt(leader)));
    }
    // Comes after the second block, when its realm has closed the database.
    std::filesystem::remove_all(folder);
}

TEST_CASE("alliance rules: an attack on a member is logged, and aid goes home when either side leaves") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(100, 100), &ben = kingdom.lord(104, 100), &enemy = kingdom.lord(110, 100), &cleo = kingdom.lord(100, 104);
    const Id uid = foundWolves(anna);
    for (Player* each : {&ben, &cleo}) joinAlliance(*each, uid);
    // The raw string gives "type": 7 without braces, a piece to be added to the march's request.
    // Type 7 is aid: anna and ben help each other, and cleo helps anna.
    const Id toBen = kingdom.send(anna, 104, 100, 100, R"("type": 7)"), ofBen = kingdom.send(ben, 100, 104, 100, R"("type": 7)");
    const Id ofCleo = kingdom.send(cleo, 100, 100, 100, R"("type": 7)");
    // An hour is enough for all three to arrive, so they are staying with their hosts when ben
    // leaves.
    kingdom.pass(3600);
    kingdom.ask(ben, "al.leave");
    // Ben's leaving ends the aid he gave and the aid he received. Cleo's stays, since she and anna
    // are still allies.
    CHECK(std::vector{findMarch(toBen)->state, findMarch(ofBen)->state, findMarch(ofCleo)->state} ==
          std::vector{kMarchReturning, kMarchReturning, kMarchStaying});

    kingdom.arrive(kingdom.send(enemy, 100, 100, 10));
    // Read from cleo, who wasn't attacked, to show that the other members hear of it. The last
    // event is taken because the joins and ben's leaving are logged as well.
    const Array& words = *kingdom.heard(cleo, "push.al.event").back()->getArray("p");
    CHECK(Names{words.getString(1), words.getString(2), words.getString(5), words.getString(6)} ==
          Names{anna.name(), "100", enemy.name(), "1"});
}
