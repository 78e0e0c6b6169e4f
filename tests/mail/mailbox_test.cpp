// The server's rules, without a client.
#include "engine/base/convert.h"
#include "server/Realm.h"
#include "server/chat/moderation.h"
#include "server/mail/mail.h"
#include "server/mail/rooms.h"
#include "server/mail/translation.h"
#include "server/stock.h"
#include "server/world/land.h"
#include "tests/packagedData.h"
#include "tests/test.h"
#include "tests/wireData.h"

using namespace server;

namespace {
// Exercises the mail, chat room and translation rules by calling the server in process, on a clock
// that the cases move by hand. Each mail or room case builds its own PostOffice with three lords
// whose welcome mail is gone. Requests go through ask, which advances the clock and hands back the
// reply, while send, login and change work inside a turn of the realm without a request. Members
// are built in the order of their declaration, so the clock, the pause and the realm must stand
// before the lords, whose creation already sends requests.
struct PostOffice {
    PackagedData files;
    double now = 1600000000, pause = 5;
    Realm realm{{}, now};
    Player &anna = lordWithoutMail(), &ben = lordWithoutMail(), &cleo = lordWithoutMail();

    // The reward is claimed first, because a mail that still holds one cannot be deleted. Both
    // requests move the clock by 5 seconds, so three lords leave it at 1600000030.
    Player& lordWithoutMail() {
        Player& lord = *realm.create("", now);
        const std::string welcome = mailsOf(lord.uid).at(0)->uid;
        ask(lord, "mail.reward", R"({"uid": "$"})", welcome);
        ask(lord, "mail.delete", R"({"uids": "$"})", welcome);
        return lord;
    }
    // "$" stands for `value`. Time moves on, so that nobody writes too fast.
    CCSafeObject<Dictionary> ask(Player& lord, const std::string& name, std::string json, const std::string& value = "") {
        // The search starts again from the front after each replacement, so `value` must not hold
        // a "$" itself.
        for (size_t at; (at = json.find('$')) != json.npos;) json.replace(at, 1, value);
        // The clock moves before the request is handled. With a pause of 0, several requests fall
        // at the same moment.
        return realm.request(lord, name, *wireData(json), now += pause).reply;
    }
    // Gives "" for a request that was accepted, as its reply carries no errorCode.
    std::string refusalOf(Player& lord, const std::string& name, const std::string& json, const std::string& value = "") {
        return ask(lord, name, json, value)->getString("errorCode");
    }
    // The clock goes on by a second for each mail, so mails sent in a row differ in age.
    std::string send(Player& to, const Mail& mail) {
        std::string uid;
        realm.turn(++now, [&] {
            uid = sendMail(to.uid, mail, now);
            return true;
        });
        return uid;
    }
    // The text is pasted into the JSON as it stands: it may hold no bare quote or backslash, and a
    // "$" in it would turn into the receiver's uid.
    std::string write(Player& from, Player& to, const std::string& text) {
        return refusalOf(from, "mail.send", R"({"targetUid": "$", "contents": ")" + text + "\"}", to.uid);
    }
    CCSafeObject<Dictionary> login(Player& lord) {
        CCSafeObject<Dictionary> init;
        realm.turn(now, [&] {
            init = initData(lord, now);
            return true;
        });
        return init;
    }
    int count(Player& lord, const char* counter) { return login(lord)->getDictionary("mailCount")->getInt(counter); }
    void change(Player& lord, const std::function<void(Player&)>& edit) {
        realm.turn(now, [&] {
            edit(server::lord(lord.uid));
            return true;
        });
    }
};
}

TEST_CASE("a reward is paid once, to its owner, from the level that the mail asks") {
    PostOffice post;
    post.realm.listen(post.anna.uid);
    // The last part, "short", is no complete reward. It must neither stop the other two from being
    // paid nor add anything. The header brings a "reward" of its own, which must not reach the
    // client.
    const std::string uid =
        post.send(post.anna, {.reward = "gold,0,70|goods,200201,2|short", .header = wireData(R"({"reward": {"gold": 9}})")});
    const Dictionary& push = *post.realm.heard(post.anna.uid).back().params;
    CHECK(push.getString("rewardId") == "gold,0,70|goods,200201,2|short");
    CHECK_FALSE(push.has("reward"));

    const int gold = goldOf(post.anna), items = itemCount(post.anna, itemIds::kSpeedUp15m);
    CHECK(post.refusalOf(post.ben, "mail.reward", R"({"uid": "$"})", uid) == "2210001");
    // A batch does not refuse a stranger's mail as the single claim does; it leaves it out and
    // names what it paid, here nothing.
    CHECK(post.ask(post.ben, "mail.reward.batch", R"({"uids": "$"})", uid)->getString("uids") == "");
    CHECK(post.ask(post.ben, "mail.read", R"({"uid": "$|"})", uid)->getArray("result")->count() == 0);
    CHECK(post.ask(post.anna, "mail.read", R"({"uid": "$"})", uid)->getArray("result")->count() == 1);
    post.ask(post.ben, "mail.delete", R"({"uids": "$"})", uid);
    // Also proves that Ben's delete just before did nothing: the mail is still there, and its
    // unclaimed reward keeps even Anna from deleting it.
    CHECK(post.refusalOf(post.anna, "mail.delete", R"({"uids": "$"})", uid) == "105512");

    // For a mail above her level the reply names the level asked and nothing is paid. The total
    // below is therefore gold + 70, not gold + 75.
    const std::string early = post.send(post.anna, {.reward = "gold,0,5", .header = wireData(R"({"mbLevel": 9})")});
    CHECK(post.ask(post.anna, "mail.reward", R"({"uid": "$"})", early)->getInt("mbLevel") == 9);
    // The same uid stands twice in the list but is paid and named once. The "gold" of the reply is
    // the new total, not the amount added.
    const auto paid = post.ask(post.anna, "mail.reward.batch", R"({"uids": "$", "types": "0"})", uid + "," + uid);
    CHECK(paid->getString("uids") == uid);
    CHECK(paid->getInt("gold") == gold + 70);
    CHECK(post.refusalOf(post.anna, "mail.reward", R"({"uid": "$"})", uid) == "2210003");
    CHECK(goldOf(post.anna) == gold + 70);
    CHECK(itemCount(post.anna, itemIds::kSpeedUp15m) == items + 2);
}

TEST_CASE("the 201st mail that is neither saved nor holds a reward pushes out the oldest, and the 101st save is refused") {
    PostOffice post;
    // Index 0 holds a reward and index 1 gets saved, so indexes 2 to 201 are the 200 mails that
    // count against the limit.
    std::vector<std::string> uids = {post.send(post.anna, {.reward = "gold,0,1"})};
    while (uids.size() < 202) {
        uids.push_back(post.send(post.anna, {}));
        if (uids.size() == 2) post.ask(post.anna, "mail.save", R"({"uid": "$"})", uids[1]);
    }
    CHECK(post.count(post.anna, "sysT") == 202);  // those two take no room
    post.send(post.anna, {});
    const auto left = mailsOf(post.anna.uid);
    CHECK(left.size() == 202);
    // The new mail is the 201st that counts, so uids[2], the oldest of those, has gone. The total
    // stays at 202, and mailsOf lists the oldest first.
    CHECK(std::vector{left[0]->uid, left[1]->uid, left[2]->uid} == std::vector{uids[0], uids[1], uids[3]});

    // Indexes 3 to 101 are 99 mails. With uids[1], saved earlier, they make exactly 100, so the
    // next save is one too many.
    const std::string more = fmt::format("{}", fmt::join(uids.begin() + 3, uids.begin() + 102, ","));
    CHECK(post.refusalOf(post.anna, "mail.save.batch", R"({"uids": "$", "flag": 1})", more) == "");
    CHECK(post.refusalOf(post.anna, "mail.save", R"({"uid": "$"})", uids[150]) == "2210002");
    const auto deleted = post.ask(post.anna, "mail.delete.batch", R"({"types": "0"})");
    // Of the 202 mails, 100 are saved and one holds a reward. These 101 stay and the other 101 go.
    CHECK(deleted->getDictionary("RetObj")->getInt("t0") == 101);
}

TEST_CASE("letters that say the same are one, with all that they brought; a lord leaves others a hundred things in half a minute") {
    // A handler made for this case, so that sendMoreOf runs within a request of Ben's and the
    // letters count as his.
    rules().add(HandlerRow{"test.letter", [](Call& call) {
                               sendMoreOf(call.params.getString("to"),
                                          {.contents = call.params.getString("key"), .reward = call.params.getString("reward")},
                                          call.now);
                               return Dictionary::create();
                           }});
    PostOffice post;
    const auto bring = [&](const std::string& key, const char* reward = "") {
        // Doubled braces come out of fmt as single ones; the "$" passes through it untouched and
        // is filled with Anna's uid by ask.
        return post.refusalOf(
            post.ben, "test.letter", fmt::format(R"({{"to": "$", "key": "{}", "reward": "{}"}})", key, reward), post.anna.uid);
    };
    for (int i = 0; i < 10; ++i) bring("present", "gold,0,5");
    for (int i = 0; i < 10; ++i) bring("news");
    bring("other", "gold,0,5");
    std::vector<std::string> rewards;
    for (const StoredMail* mail : mailsOf(post.anna.uid)) rewards.push_back(mail->reward);
    // Ten letters of 5 gold became one with a single sum of 50. "other" brought the same reward
    // but says something else, so it stays apart.
    CHECK(rewards == std::vector<std::string>{"gold,0,50", "", "gold,0,5"});

    post.realm.listen(post.anna.uid);
    // A minute takes the 21 letters above out of the half minute that is counted. Without a pause,
    // the hundred that follow all fall at one moment, and their differing keys keep them from
    // merging.
    post.now += 60;
    post.pause = 0;
    for (int i = 0; i < 100; ++i) REQUIRE(bring(std::to_string(i)) == "");
    CHECK(bring("more") == "writes_too_fast");
    post.now += 31;
    CHECK(bring("more") == "");
}

TEST_CASE("what was saved of a conversation stays, however much is written on") {
    PostOffice post;
    post.write(post.ben, post.anna, "I owe you 500 gold");
    const Id promise = mailsOf(post.anna.uid).at(0)->uid;
    post.ask(post.anna, "mail.save", R"({"uid": "$"})", promise);
    // That makes 211 lines with the first. The newest 200 stay, plus the saved one, which takes no
    // room among them; ten are pushed out. Equal texts are not merged here, unlike the letters
    // above.
    for (int i = 0; i < 210; ++i) post.write(post.ben, post.anna, "x");
    CHECK(mailsOf(post.anna.uid).size() == 201);
    CHECK(mailsOf(post.anna.uid).at(0)->uid == promise);
    // The newest line is not saved itself. It is refused because deleting goes for the whole
    // conversation, and that holds a saved line.
    CHECK(post.refusalOf(post.anna, "mail.delete", R"({"uids": "$"})", Id(mailsOf(post.anna.uid).back()->uid)) == "105575");
}

TEST_CASE("reports of a kind are one row, with their own pages, and keep the newest 100") {
    PostOffice post;
    std::string newest;
    // The level numbers the reports from 1 to 103, so later checks can tell which were kept: 4 to
    // 103. After the loop, `newest` is the uid of number 103.
    for (int i = 1; i <= 103; ++i)
        newest = post.send(post.anna, {.type = 4, .detail = wireData(fmt::format(R"({{"level": {}}})", i)), .isWave = true});
    // The same type without isWave is another kind, with a row of its own, counted under fightT.
    post.send(post.anna, {.type = 4});
    CHECK(post.count(post.anna, "sysT") == 1);
    CHECK(post.count(post.anna, "sysR") == 100);
    CHECK(post.count(post.anna, "fightT") == 1);
    const auto init = post.login(post.anna);
    CHECK(init->getArray("mails")->getDictionary(1)->getArray("knight")->count() == 20);
    // Here "num" is where the page starts and "offset" how long it may be. Counted from the
    // newest, 90 reports are passed over and only 10 of the 20 asked for are left, levels 13 down
    // to 4.
    const auto page = post.ask(post.anna, "mread.batch", R"({"type": 11, "num": 90, "offset": 20})");
    REQUIRE(page->getArray("result")->count() == 10);
    CHECK(page->getArray("result")->getDictionary(9)->getInt("level") == 4);

    CHECK(post.ask(post.ben, "mail.read", R"({"uid": "$"})", newest)->getArray("result")->count() == 0);
    post.change(post.anna, [&](Player& anna) { CHECK(shareMail(anna, newest, SharedWith::kingdom)); });
    CHECK(post.ask(post.ben, "mail.read", R"({"uid": "$"})", newest)->getArray("result")->getDictionary(0)->getInt("level") == 103);
    post.ask(post.anna, "mail.delete.batch", R"({"uids": "$"})", newest);
    // One uid took the whole row of 100 with it; the report without isWave is what remains.
    CHECK(mailsOf(post.anna.uid).size() == 1);
}

TEST_CASE("what may not be written is refused, and reaches nobody") {
    PostOffice post;
    // Cleo shuts Anna out, which the third row below relies on.
    post.ask(post.cleo, "chat.lock", R"({"uid": "$"})", post.anna.uid);
    const struct {
        std::string json, value, refusal;
    } cases[] = {
        {R"({"name": "$", "contents": "hi"})", "Nobody at all", "2210004"},
        {R"({"name": "$", "contents": "hi"})", post.anna.name(), "2210006"},
        {R"({"name": "$", "contents": "hi"})", post.cleo.name(), "2210008"},
        {R"({"name": "$", "contents": " "})", post.ben.name(), "105540"},
        {R"({"name": "$", "contents": ")" + std::string(301, 'x') + "\"}", post.ben.name(), "2210007"},
        {R"({"name": "$", "contents": "hi", "type": 24})", post.ben.name(), "2210009"},
        {R"({"name": "$", "contents": "hi", "type": 31})", post.ben.name(), "2210009"},
        {R"({"allianceId": "$", "contents": "hi"})", "7", "2210009"},
        {R"({"name": "$", "contents": "hi", "thanksUid": "1"})", post.ben.name(), "2210001"},
    };
    for (auto& row : cases) {
        INFO(row.json, row.value);
        CHECK(post.refusalOf(post.anna, "mail.send", row.json, row.value) == row.refusal);
    }
    // The next request comes 5 seconds later, still 3 seconds inside the mute. Adding 10 more
    // below puts the clock past its end.
    post.change(post.anna, [&](Player& anna) { mute(anna, post.now + 8); });
    CHECK(post.write(post.anna, post.ben, "hi") == "E100173");
    for (Player* lord : {&post.anna, &post.ben, &post.cleo}) CHECK(mailsOf(lord->uid).empty());

    post.now += 10;
    post.pause = 1;
    for (int i = 0; i < 20; ++i) REQUIRE(post.write(post.anna, post.ben, "hi") == "");
    CHECK(post.write(post.anna, post.ben, "hi") == "105307");
    CHECK(post.count(post.ben, "perR") == 20);
    CHECK(post.count(post.ben, "perT") == 1);
    // Her own lines do not count as new to the writer.
    CHECK(post.count(post.anna, "perR") == 0);
}

TEST_CASE("a gift takes its wrap and its item together, or nothing, and is thanked for once") {
    PostOffice post;
    const auto give = [&](const char* item) {
        return post.refusalOf(post.anna,
                              "mail.gift.send",
                              R"({"name": ")" + post.ben.name() + R"(", "contents": "x", "consum_item": "200010", "gift_item": "$"})",
                              item);
    };
    post.change(post.anna, [](Player& anna) {
        // Adds the difference, so she ends with exactly two, whatever a new lord starts with.
        addItem(anna, itemIds::kSpeedUp1d, 2 - itemCount(anna, itemIds::kSpeedUp1d));
        addItem(anna, itemIds::kRelocationVoucher, 1);
    });
    // She owns the gift but no wrap yet.
    CHECK(give("200205") != "");
    post.change(post.anna, [](Player& anna) { addItem(anna, itemIds::kGiftBox, 2); });
    // 200010 is the wrap itself, and "nonsense" is no item id at all. None of the four may use up
    // a wrap, as the next check shows.
    for (const char* item : {"200005", "200010", "200334", "nonsense"}) CHECK(give(item) != "");
    CHECK(itemCount(post.anna, itemIds::kGiftBox) == 2);
    CHECK(give("200205") == "");
    CHECK(itemCount(post.anna, itemIds::kGiftBox) == 1);
    CHECK(itemCount(post.anna, itemIds::kSpeedUp1d) == 1);
    // Unlike a plain letter, a gift leaves its sender something new to read too.
    CHECK(post.count(post.anna, "perR") == 1);

    // A copy, so that uid and reward can still be used after the requests below have changed the
    // mailbox.
    const StoredMail gift = *mailsOf(post.ben.uid).at(0);
    CHECK(gift.reward == "goods,200205,1");
    // The name belongs to nobody here: thanksUid decides, and the answer goes to whoever sent the
    // gift.
    const char* thanks = R"({"name": "whoever", "contents": "thanks", "thanksUid": "$"})";
    CHECK(post.ask(post.ben, "mail.send", thanks, gift.uid)->getString("toUid") == post.anna.uid);
    CHECK(post.refusalOf(post.ben, "mail.send", thanks, gift.uid) == "2210011");
}

TEST_CASE("a room is its members' alone; only the founder removes, the oldest member follows him, and an empty room ends") {
    PostOffice post;
    // Ben is named twice and "0" is no lord. Neither may add a member: after Cleo has joined and
    // Anna has left, the count below is 2.
    const std::string id =
        post.ask(post.anna, "chat.room.mk", R"({"name": "Watch", "members": ["$", "$", "0"]})", post.ben.uid)->getString("id");
    // Cleo's uid is put in at once, while "$" is left for the room's id, since ask can fill in
    // only one value.
    const std::string cleo = R"({"id": "$", "members": [")" + post.cleo.uid + "\"]}";
    for (const char* name : {"chat.room.send", "chat.room.msg", "chat.room.members", "chat.room.name", "chat.room.member.invite"})
        CHECK(post.refusalOf(post.cleo, name, R"({"id": "$", "msg": "x", "name": "x", "seqId": 1, "count": 9})", id) == "2210013");
    CHECK(post.refusalOf(post.ben, "chat.room.member.invite", cleo, id) == "");
    CHECK(post.refusalOf(post.ben, "chat.room.member.kick", cleo, id) == "2210009");
    // With the founder gone, Ben is the oldest member. The same kick that was refused above now
    // succeeds.
    post.ask(post.anna, "chat.room.member.quit", R"({"id": "$"})", id);
    CHECK(post.ask(post.ben, "chat.room.members", R"({"id": "$"})", id)->getArray("members")->count() == 2);
    post.realm.listen(post.cleo.uid);
    CHECK(post.refusalOf(post.ben, "chat.room.member.kick", cleo, id) == "");
    CHECK(post.realm.heard(post.cleo.uid).back().params->getDictionary("body")->getInt("type") == 2);
    CHECK(mailsOf(post.cleo.uid).back()->contents == mailText("room_removed_you", {post.ben.name(), "Watch"}));  // he may be away

    for (int i = 0; i < 200; ++i) post.ask(post.ben, "chat.room.send", R"({"id": "$", "msg": "anybody?"})", id);
    const auto lines = post.ask(post.ben, "chat.room.msg", R"({"id": "$", "seqId": 1, "count": 10})", id);
    // Numbers 5 to 204 are kept: Ben's 200 lines came after four others. Of the ten asked for from
    // number 1, only 5 to 10 are still there, which makes 6.
    CHECK(lines->getInt("firstSeqId") == 5);  // two hundred are kept
    CHECK(lines->getArray("msg")->count() == 6);
    post.ask(post.ben, "chat.room.member.quitmult", R"({"roomids": ["$"]})", id);
    for (Player* lord : {&post.anna, &post.ben, &post.cleo})
        CHECK(post.ask(*lord, "chat.room.user.rooms", "{}")->getArray("rooms")->count() == 0);
}

TEST_CASE("a lord is in twenty rooms, of which one whose row he has deleted makes way, and nobody floods them") {
    PostOffice post;
    const auto found = [&](Player& founder) {
        return post.refusalOf(founder, "chat.room.mk", R"({"name": "Watch", "members": ["$"]})", post.anna.uid);
    };
    const auto roomsOfAnna = [&] { return rooms::roomsOf(post.anna.uid); };
    for (int i = 0; i < 20; ++i) REQUIRE(found(post.ben) == "");
    // Cleo is in no room herself; Anna, whom she names, is already in twenty.
    CHECK(found(post.cleo) == "105344");
    // Neither the oldest nor the newest, so that only the deleted row can explain why this one
    // goes.
    const Id spare = roomsOfAnna()[7];
    post.ask(post.anna, "mail.delete", R"({"uids": "$"})", spare);
    CHECK(found(post.cleo) == "");
    // The inner parentheses are needed because doctest does not take a bare && in a check.
    CHECK((roomsOfAnna().size() == 20 && !std::ranges::count(roomsOfAnna(), spare)));

    // Ten lines at half a second each take 5 seconds, and the eleventh is too many.
    post.pause = 0.5;
    const Id room = rooms::roomsOf(post.ben.uid).back();
    const auto shout = [&] { return post.refusalOf(post.ben, "chat.room.send", R"({"id": "$", "msg": "Hey"})", room); };
    for (int i = 0; i < 10; ++i) REQUIRE(shout() == "");
    CHECK(shout() == "105307");
}

TEST_CASE("the translation page answers only what a client has signed") {
    std::map<std::string, std::string> form = {{"sc", "a&b"}, {"sf", "en"}, {"tf", "zh-Hans"}, {"t", "7"}, {"ch", "vorny"}};
    // Made from the two languages and "t" only, yet a changed "ch" must be turned down as well.
    form["sig"] = translationSignature("en", "zh-Hans", "7");
    CHECK(Value::parse(translationPage(form).value())["translateMsg"].asString() == "[zh-Hans] a&b");
    for (const char* field : {"tf", "t", "ch", "sig"}) {
        // Each round changes a fresh copy, so exactly one field is wrong at a time.
        auto forged = form;
        forged[field] += "1";
        CHECK_FALSE(translationPage(forged));
    }
}
