// The server's rules, without a client.
#include "engine/base/convert.h"
#include "records/city/buildingTypes.h"
#include "records/core/staff.h"
#include "server/Realm.h"
#include "server/chat/channels.h"
#include "server/chat/moderation.h"
#include "server/items/redPackets.h"
#include "server/mail/mail.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/packagedData.h"
#include "tests/test.h"
#include "tests/wireData.h"
#include <filesystem>
#include <unistd.h>

using namespace server;

namespace {
using Reply = CCSafeObject<Dictionary>;
using Names = std::vector<std::string>;

struct Talk {
    PackagedData files;
    double now = 1600000000, pause = 2;
    Realm realm;
    Player &anna = *realm.create("", now), &ben = *realm.create("", now), &warden = *realm.create("", now);

    explicit Talk(const Realm::Options& options = {}) : realm(options, now) {
        change(warden, [](Player& lord) { lord.section("user").set("gmFlag", staff::kModerator); });
        for (Player* lord : {&anna, &ben}) change(*lord, [](Player& each) { each.section("user").set("gold", 1000); });
    }
    Reply ask(Player& lord, const std::string& name, const std::string& json = "{}") {
        return realm.request(lord, name, *wireData(json), now += pause).reply;
    }
    std::string refusalOf(Player& lord, const std::string& name, const std::string& json = "{}") {
        return ask(lord, name, json)->getString("errorCode");
    }
    std::string say(Player& lord, const std::string& text, const char* channel = "chat.country", const std::string& more = "") {
        return refusalOf(lord, channel, R"({"msg": ")" + text + "\"" + more + "}");
    }
    void change(Player& lord, const std::function<void(Player&)>& edit) {
        realm.turn(now, [&] {
            edit(server::lord(lord.uid));
            return true;
        });
    }
    Names linesOf(Player& reader, int type, int start = 0, int end = 19) {
        Names texts;
        const Reply reply = ask(reader, "chat.get", fmt::format(R"({{"type": {}, "start": {}, "end": {}}})", type, start, end));
        const Array* lines = reply->getArray("msg");
        for (size_t i = 0; lines && i < lines->count(); ++i) texts.push_back(lines->getDictionary(i)->getString("msg"));
        return texts;
    }
};
std::string about(Player& lord, const std::string& more = "") { return R"({"uid": ")" + lord.uid + "\"" + more + "}"; }
}

TEST_CASE("chat: a line reaches all readers who are there, and stands in the channel for the others") {
    Talk talk;
    talk.realm.listen(talk.ben.uid);
    CHECK(talk.say(talk.anna, "a&b 你好 😀") == "");
    const Dictionary& heard = *talk.realm.heard(talk.ben.uid).back().params;
    CHECK((heard.getString("msg") == "a&b 你好 😀" && heard.getString("senderName") == talk.anna.name() && heard.getInt("seqId") == 1));
    for (int i = 1; i <= 204; ++i) talk.say(talk.anna, std::to_string(i));
    CHECK(talk.linesOf(talk.ben, 0, 0, 1) == Names{"204", "203"});
    CHECK(talk.linesOf(talk.ben, 0, 198, 230) == Names{"6", "5"});  // 200 are kept

    Id alliance;
    talk.realm.turn(talk.now, [&] {
        alliance = foundWolves(server::lord(talk.anna.uid));
        return true;
    });
    CHECK(talk.say(talk.anna, "115184", "al.msg", R"(, "dialog": "115184", "msgarr": ["Be|n", "1", "2"])") == "");
    CHECK(talk.realm.heard(talk.ben.uid).back().params->getString("msg") == "204");
    CHECK((talk.linesOf(talk.anna, 2) == Names{"115184"} && talk.linesOf(talk.ben, 2).empty()));
    const Reply news = talk.ask(talk.anna, "chat.get.new", R"({"params": "state1|202"})");
    CHECK(news->getArray("rooms")->getDictionary(0)->getArray("msg")->count() == 3);
    CHECK(news->getArray("rooms")->getDictionary(1)->getArray("msg")->getDictionary(0)->getString("extra") == "115184|Ben|1|2");
    talk.say(talk.anna, "Long", "al.msg", R"(, "dialog": "115184", "msgarr": [")" + std::string(600, 'x') + "\"]");
    CHECK(talk.linesOf(talk.anna, 2) == Names{"Long", "115184"});  // as plain text
}

TEST_CASE("chat: what was said is there after a restart, and the numbers go on") {
    const auto folder = std::filesystem::temp_directory_path() / fmt::format("chat-test-{}", getpid());
    std::filesystem::create_directories(folder);
    const Realm::Options stored{.file = folder / "kingdom.db"};
    Id anna;
    {
        Talk talk(stored);
        anna = talk.anna.uid;
        talk.say(talk.anna, "a&b 你好 😀");
    }
    Talk talk(stored);
    CHECK(talk.say(talk.ben, "Again") == "");
    CHECK(talk.linesOf(talk.ben, 0) == Names{"Again", "a&b 你好 😀"});
    const Reply lines = talk.ask(talk.ben, "chat.get", R"({"type": 0, "start": 0, "end": 1})");
    CHECK(lines->getArray("msg")->getDictionary(0)->getInt("seqId") == 2);
    CHECK(lines->getArray("msg")->getDictionary(1)->getString("senderUid") == anna);
    std::filesystem::remove_all(folder);
}

TEST_CASE("chat: what may not be said is refused, and costs nothing") {
    Talk talk;
    const struct {
        const char* channel;
        std::string text, more, refusal;
    } cases[] = {
        {"chat.country", "  ", "", "105311"},
        {"chat.country", std::string(501, 'x'), "", "2210007"},
        {"chat.country", replaceAll(std::string(25, '|'), "|", R"(\n)") + "x", "", "2210007"},
        {"al.msg", "Hello", "", "E100068"},
        {"chat.country", "Forged", R"(, "post": 6)", "E100085"},
        {"chat.country", "Forged", R"(, "post": 12, "redPackets": "1")", "E100085"},
        {"chat.country", "Join us", R"(, "post": 3)", "E100085"},
        {"chat.country", "Draw", R"(, "post": 10, "lotteryInfo": "1,1,1,1;")", "E100085"},
        {"chat.notice", " ", R"(, "usePoint": 1)", "105311"},
        {"chat.notice", std::string(141, 'x'), R"(, "usePoint": 1)", "2210007"},
    };
    for (auto& row : cases) {
        INFO(row.channel, row.text, row.more);
        CHECK(talk.say(talk.anna, row.text, row.channel, row.more) == row.refusal);
    }
    CHECK((goldOf(talk.anna) == 1000 && talk.linesOf(talk.anna, 0).empty()));

    talk.pause = 0.5;
    for (int i = 0; i < 10; ++i) REQUIRE(talk.say(talk.ben, "spam") == "");
    CHECK(talk.say(talk.ben, "spam") == "105307");
    CHECK(talk.say(talk.ben, "spam", "chat.notice", R"(, "usePoint": 1)") == "105307");
}

TEST_CASE("chat: what was said long ago goes, whoever has said it") {
    Talk talk;
    const auto say = [&](const Id& sender, const std::string& text) { keepLine(countryChannel(1), sender, {.text = text}, talk.now); };
    say(talk.ben.uid, "We meet at eight");
    for (int i = 0; i < 199; ++i) say(talk.warden.uid, std::to_string(i));
    CHECK(talk.linesOf(talk.anna, 0, 199, 199) == Names{"We meet at eight"});
    say(talk.ben.uid, "Who comes?");
    CHECK(talk.linesOf(talk.anna, 0, 199, 199) == Names{"0"});
    CHECK(talk.linesOf(talk.anna, 0, 0, 0) == Names{"Who comes?"});
}

TEST_CASE("chat: a horn takes its item or gold, and a call for recruits the price that it says") {
    Talk talk;
    talk.change(talk.anna, [](Player& anna) { addItem(anna, itemIds::kLoudspeaker, 1 - itemCount(anna, itemIds::kLoudspeaker)); });
    CHECK(talk.say(talk.anna, "Hear me", "chat.notice", R"(, "usePoint": 0)") == "");
    CHECK((itemCount(talk.anna, itemIds::kLoudspeaker) == 0 && goldOf(talk.anna) == 1000));
    CHECK(talk.say(talk.anna, "Again", "chat.notice", R"(, "usePoint": 0)") != "");
    CHECK(talk.ask(talk.anna, "chat.notice", R"({"msg": "Again", "usePoint": 1})")->getInt("gold") == 900);

    talk.realm.turn(talk.now, [&] {
        foundWolves(server::lord(talk.ben.uid));
        return true;
    });
    CHECK(talk.say(talk.ben, "Join us", "chat.country", R"(, "post": 3)") == "");
    CHECK(goldOf(talk.ben) == 950);
    CHECK(talk.linesOf(talk.anna, 0) == Names{"Join us", "Again", "Hear me"});
}

TEST_CASE("chat: only moderators mute, nobody mutes them, and a mute ends") {
    Talk talk;
    const std::string hour = R"(, "time": 3600)";
    CHECK(talk.refusalOf(talk.ben, "chat.ban", about(talk.anna, hour)) != "");
    CHECK(talk.refusalOf(talk.warden, "chat.ban", about(talk.warden, hour)) != "");
    CHECK(talk.refusalOf(talk.warden, "chat.ban", about(talk.anna, R"(, "time": 7)")) != "");
    talk.realm.listen(talk.ben.uid);
    CHECK(talk.refusalOf(talk.warden, "chat.ban", about(talk.anna, hour)) == "");
    CHECK(talk.realm.heard(talk.ben.uid).back().name == "push.chat.ban");

    const Reply refused = talk.ask(talk.anna, "chat.country", R"({"msg": "But"})");
    CHECK((refused->getString("errorCode") == "105201" && refused->getString("banGmName") == talk.warden.name()));
    CHECK(refused->getDouble("banTime") > talk.now * 1000);
    CHECK(talk.say(talk.anna, "But", "chat.notice", R"(, "usePoint": 1)") == "E100173");
    CHECK(talk.refusalOf(talk.anna, "al.create", R"({"name": "Iron Crows", "intro": "But"})") == "E100173");
    talk.now += 3600;
    CHECK(talk.say(talk.anna, "As I was saying") == "");

    talk.ask(talk.warden, "chat.ban", about(talk.anna, R"(, "time": -1)"));
    CHECK(talk.ask(talk.anna, "chat.country", R"({"msg": "But"})")->getDouble("banTime") == -1);
    CHECK(talk.refusalOf(talk.warden, "chat.unban", about(talk.anna)) == "");
    CHECK(talk.say(talk.anna, "Free") == "");
}

TEST_CASE("chat: the 51st block is refused, and a complaint is kept once") {
    Talk talk;
    for (int i = 0; i < 50; ++i) REQUIRE(talk.refusalOf(talk.anna, "chat.lock", about(*talk.realm.create("", talk.now))) == "");
    CHECK(talk.refusalOf(talk.anna, "chat.lock", about(talk.ben)) == "2210005");
    const std::string first = talk.ask(talk.anna, "chat.shield.list")->getArray("chatShield")->getDictionary(0)->getString("uuid");
    CHECK(talk.refusalOf(talk.anna, "chat.unlock", R"({"uuid": ")" + first + "\"}") == "");
    CHECK(talk.ask(talk.anna, "chat.lock", about(talk.ben))->getArray("chatShield")->count() == 1);
    CHECK(hasBlocked(talk.anna, talk.ben.uid));
    const auto complain = [&](const std::string& of) {
        talk.ask(talk.anna, "chat.report", R"({"reportUid": ")" + talk.ben.uid + R"(", "content": ")" + of + "\"}");
        return talk.realm.order(talk.anna, {"complaints"}, talk.now).text;
    };
    const std::string about = talk.anna.uid + " about " + talk.ben.uid + ": ", spam(2000, 'x');
    for (int i = 0; i < 2; ++i) CHECK(complain(spam + " and more") == about + spam + "\n");
    CHECK(complain(std::string(1999, 'y') + "é").ends_with("y\n"));  // no letter is cut
}

TEST_CASE("chat: moderators are paid once a day, and only their chief appoints others") {
    Talk talk;
    CHECK(talk.refusalOf(talk.ben, "mod.get.gold") != "");
    const int gold = goldOf(talk.warden);
    CHECK(talk.ask(talk.warden, "mod.get.gold")->getInt("gold") == gold + 200);
    CHECK(talk.refusalOf(talk.warden, "mod.get.gold") != "");
    talk.now += 86400;
    CHECK(talk.refusalOf(talk.warden, "mod.get.gold") == "");
    const std::string ben = about(talk.ben, R"(, "serverId": 1)");
    CHECK(talk.refusalOf(talk.warden, "mod.set", ben) != "");
    talk.change(talk.warden, [](Player& lord) { lord.section("user").set("gmFlag", staff::kChiefModerator); });
    CHECK(talk.ask(talk.warden, "mod.set", ben)->getInt("remain") == 8);
    CHECK(talk.refusalOf(talk.warden, "mod.set", ben) != "");
    CHECK(talk.ask(talk.anna, "mod.choose", R"({"lang": "en"})")->getString("uid") != talk.anna.uid);
    CHECK(talk.refusalOf(talk.anna, "mod.choose", R"({"lang": "nl"})") != "");
}

TEST_CASE("chat: a red packet stands in its channel, and a bought one that is never sent comes back as gold") {
    Talk talk;
    talk.change(talk.anna, [](Player& anna) {
        addItem(anna, itemIds::kRedPacket, 1);
        for (Dictionary* building : rows(anna.list("building")))
            if (building->getInt("itemId") == buildingTypes::kHeadquarters) building->set("level", 12);
        for (int i = 0; i < 2; ++i) addPaidRedPacket(anna, 1000);
    });
    const std::string packet = R"({"range": 0, "total": 100, "num": 2, "msg": "Run", "useGold": true})";
    const std::string id = talk.ask(talk.anna, "send.red.pack", packet)->getString("uuid");
    const Reply lines = talk.ask(talk.ben, "chat.get", R"({"type": 0, "start": 0, "end": 0})");
    CHECK((!id.empty() && lines->getArray("msg")->getDictionary(0)->getString("redPackets") == id));
    talk.pause = 0.5;
    for (int i = 0; i < 10; ++i) talk.say(talk.anna, "Grab it!");
    CHECK(talk.refusalOf(talk.anna, "send.red.pack", R"({"total": 1000, "num": 2})") == "105307");
    talk.realm.advance(talk.now += 7200);
    talk.change(talk.anna, [](Player& anna) { addPaidRedPacket(anna, 1000); });
    talk.realm.advance(talk.now += 82800);
    CHECK(mailsOf(talk.anna.uid).back()->reward == "gold,0,2000");  // in one letter: others can give her any number
    talk.realm.advance(talk.now += 7200);
    CHECK(mailsOf(talk.anna.uid).back()->reward == "gold,0,3000");

    // One that was sent leaves the next its own day.
    const char* bought = R"({"range": 0, "total": 500, "num": 2, "msg": "Run"})";
    talk.change(talk.anna, [](Player& anna) { addPaidRedPacket(anna, 500); });
    CHECK(talk.refusalOf(talk.anna, "send.red.pack", bought) == "");
    talk.realm.advance(talk.now += 80000);
    talk.change(talk.anna, [](Player& anna) { addPaidRedPacket(anna, 500); });
    talk.realm.advance(talk.now += 80000);
    CHECK(talk.refusalOf(talk.anna, "send.red.pack", bought) == "");
    CHECK(talk.refusalOf(talk.anna, "send.red.pack", bought) == "88160005");
}
