// Help: the bubble over a building, the window of requests, and what other members see.
#include "Ext/CCDevice.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/javaMethods.h"
#include "Ext/utils/written.h"
#include "desktop/server_hook.h"
#include "server/net/GameServer.h"
#include "server/queue/queues.h"
#include "servicesgame.h"
#include "tests/fullDisk.h"
#include "tests/logged.h"
#include "view/queue/AcceleratePropsView.h"

static constexpr int kDepot = 404000007;

static Dictionary& giveJob(Game& game, server::Player& lord, int type, int item) {
    Dictionary* job = Dictionary::create();
    job->set("itemId", item);
    Dictionary& queue = *server::freeQueue(lord, type, game.now());
    server::begin(queue, game.now(), 9000, job);
    return queue;
}
// When the phone will tell of the first builder's job; 0: not at all.
struct BuilderNotice {
    double time = 0;
    BuilderNotice() {
        provide(java::notices::pushNotification,
                [this](int id, int delay) { time = id == kFirstBuilder ? data().getWorldTime() + delay : time; });
        provide(java::notices::cancelNotification, [this](int id, int) { time = id == kFirstBuilder || id == -1 ? 0 : time; });
    }
    ~BuilderNotice() {
        for (const JavaMethod& method : {java::notices::pushNotification, java::notices::cancelNotification})
            provide(method, [](int, int) {});
    }

private:
    static void provide(const JavaMethod& method, std::function<void(int id, int delay)> heard) {
        JavaBridge::getInstance().provide(java::notices::kClass, method.name, [heard](const std::vector<JavaValue>& args) {
            heard(std::get<int>(args[0]), args.size() > 1 ? std::get<int>(args[1]) : 0);
            return JavaValue();
        });
    }
};

static std::string callOf(const Dictionary& queue) { return fmt::format(R"({{"queueId": "{}"}})", queue.getString("uuid")); }
static std::string helpOf(const Dictionary& help) { return fmt::format(R"({{"helpId": "{}"}})", help.getString("helpId")); }

TEST_CASE("help: eight allies shorten an upgrade by 720 seconds, and the bubble doesn't come back") {
    Game::Start start = kLeader;
    start.prepare = raiseEmbassy;
    Game game(start);
    const BuilderNotice notice;
    upgrade(game, kDepot);
    const double end = queue().finishTime, notified = notice.time;
    CHECK(std::abs(end - QJCommonUtils::getBuildingFreeTime() - notified) <= 1);
    REQUIRE(secondsLeft() > 2000);
    lookAtBuilding(game, kDepot);
    game.play("tap m_helpBtn; wait 1");
    CHECK(game.find(lang("115095")));
    game.play("open AllianceHelpView; wait 10");
    CHECK(game.find("help:" + me().name));
    game.skip(500);
    CHECK(queue().finishTime == end - 720);
    CHECK(game.find(lang("115078") + " 8/8"));
    CHECK(std::abs(notified - 720 - notice.time) <= 1);
    closeAllWindows();
    CCDevice::cancelNotice(-1);  // as one who plays as another meanwhile
    game.logInAgain();
    game.wait(2);
    CHECK(std::abs(notified - 720 - notice.time) <= 1);
    CHECK((!game.find("m_helpBtn") && queue().finishTime == end - 720));
    game.reconnect([&] { server::hasten(game.player(), *server::queueOfUuid(game.player(), queue().uuid), 1e6, game.now()); });
    CHECK(notice.time == 0);
}

TEST_CASE("help: the next alliance may be asked where nobody has helped yet") {
    Game::Start start = kLeader;
    start.prepare = raiseEmbassy;
    Game game(start);
    const auto askForDepot = [&game](int then) {
        alliances().callHelp(kFirstBuilder);
        game.wait(1);
        game.skip(then);
    };
    upgrade(game, kDepot);
    askForDepot(secondsLeft() + 5);  // helped, and done
    upgrade(game, kDepot);
    askForDepot(0);
    game.play("server alliance dissolve; server alliance join LNT; wait 1");
    CHECK(queue().canHelp);

    askForDepot(15);
    game.logInAgain();
    game.play("server alliance expel; wait 1");
    CHECK_FALSE(queue().canHelp);
}

TEST_CASE("help: the Armory's window follows the forging that allies shorten") {
    Game game({.level = 12, .neighbours = true});
    game.play("open QJEquipmentSetView; wait 1");
    const int forging = queues().getMinTimeQidByType(queueTypes::kForging);
    game.play(fmt::format(R"(server as me al.callhelp {{"queueId": "{}"}})", queue(forging).uuid));
    game.skip(60);
    CHECK(game.text("m_proText").substr(0, 5) == written::countdown(secondsLeft(forging)).substr(0, 5));
}

TEST_CASE("help: members see each other's requests come, shrink and go") {
    Game game(loneLeader());
    server::Player& ann = addFellow(game, "Ann", 6);
    for (auto [type, item] : {std::pair<int, int>{server::kHealing, server::kHospital}, {server::kResearch, 700100}})
        CHECK(errorOf(game, ann, "al.callhelp", callOf(giveJob(game, ann, type, item))).empty());
    Dictionary& forging = giveJob(game, ann, 11, itemIds::kChip);
    CHECK(errorOf(game, ann, "al.callhelp", callOf(forging)).empty());
    game.wait(1);
    CHECK(game.text("m_helpNumText") == "3");

    game.play("tap m_allianceHelpAll; wait 1; tap m_helpBtn; wait 1");
    CHECK((ownAlliance().helpCount == 2 && game.sent("al.renderhelp").size() == 1));
    CHECK(game.pushedTo(ann, "push.al.help.update").back()->getInt("nowCount") == 1);
    game.as(ann, "queue.cancel", fmt::format(R"({{"uuid": "{}"}})", forging.getString("uuid")));
    game.wait(1);
    CHECK(ownAlliance().helpCount == 1);
    game.play("tap m_helpAll; wait 1");
    CHECK((ownAlliance().helpCount == 0 && !game.find("m_helpBtn") && !isEnabled(game, "m_helpAll")));

    // The list is empty now: a new request wakes the button again.
    game.as(ann, "al.callhelp", callOf(giveJob(game, ann, server::kBuilding, 0)));
    game.refuse("al.renderhelp");
    game.play("wait 1; until m_helpAll 1; tap m_helpBtn; wait 1; tap m_btnOk; wait 1");
    CHECK((ownAlliance().helpCount == 1 && game.find("m_helpBtn")));

    // Another ally helps while the finger is down: both count.
    server::Player& ben = addFellow(game, "Ben");
    const Array& helps = *game.as(ann, "al.showhelp").getArray("helps");
    const std::string help = helpOf(*helps.getDictionary(helps.count() - 1));
    const Node* button = game.find("m_helpBtn");
    const Vec2 place = button->convertToWorldSpace(Vec2(button->getContentSize()) / 2);
    const auto finger = [place](TouchPhase phase) { EventDispatcher::getInstance().dispatchTouches(phase, {{1, place}}); };
    finger(TouchPhase::began);
    game.as(ben, "al.renderhelp", help);
    CHECK(game.find(lang("115078") + " 1/5"));
    finger(TouchPhase::ended);
    game.wait(1);
    CHECK((ownAlliance().helpCount == 0 && !game.find("m_helpBtn")));
}

TEST_CASE("help: nobody helps himself, twice, from outside, or a job that is over") {
    Game game(loneLeader());
    server::Player &ann = addFellow(game, "Ann"), &ben = game.addLord("Ben");
    const std::string uuid = giveJob(game, ann, server::kHealing, server::kHospital).getString("uuid"),
                      call = fmt::format(R"({{"queueId": "{}"}})", uuid);
    const auto endOfJob = [&] { return server::queueOfUuid(ann, uuid)->getDouble("updateTime"); };
    REQUIRE(errorOf(game, ann, "al.callhelp", call).empty());
    CHECK(errorOf(game, ann, "al.callhelp", call) == "help_asked");
    CHECK_FALSE(errorOf(game, game.player(), "al.callhelp", call).empty());
    const std::string help = helpOf(*game.as(ann, "al.showhelp").getArray("helps")->getDictionary(0));
    const double end = endOfJob();
    CHECK(errorOf(game, ann, "al.renderhelp", help) == "help_over");
    CHECK(errorOf(game, ben, "al.renderhelp", help) == "alliance_gone");
    CHECK(errorOf(game, game.player(), "al.renderhelp", help).empty());
    CHECK(errorOf(game, game.player(), "al.renderhelp", help) == "help_over");
    CHECK(endOfJob() == end - 60000);

    const std::string other = callOf(giveJob(game, ann, server::kResearch, 700100));
    REQUIRE(errorOf(game, ann, "al.callhelp", other).empty());
    server::leaveAlliance(ann);
    CHECK(game.as(game.player(), "al.showhelp").getArray("helps")->count() == 0);
    server::foundAlliance(ann, "Night Owls", "OWL");  // which may go on where nobody has helped
    CHECK(errorOf(game, ann, "al.callhelp", call) == "help_asked");
    CHECK(errorOf(game, ann, "al.callhelp", other).empty());
}

TEST_CASE("help: an open speed-up window follows, and what was given to an absent player is there when he returns") {
    Game::Start start = loneLeader();
    const auto found = start.prepare;
    start.level = 12;
    start.prepare = [found](server::Player& player) {
        found(player);
        raiseEmbassy(player);
    };
    Game game(start);
    server::Player &ann = addFellow(game, "Ann"), &ben = addFellow(game, "Ben");
    upgrade(game, kDepot);
    alliances().callHelp(kFirstBuilder);
    game.wait(1);
    const std::string help = helpOf(*game.as(ann, "al.showhelp").getArray("helps")->getDictionary(0));
    auto* window = AcceleratePropsView::create(AcceleratePropsView::kBuilding, kDepot, kFirstBuilder);
    openPanel(window);
    game.wait(1);
    const double end = queue().finishTime;
    CHECK(errorOf(game, ann, "al.renderhelp", help).empty());
    game.wait(1);
    CHECK(queue().finishTime == end - 90);
    const std::string left = CC_SECTOA(secondsLeft());
    CHECK_MESSAGE(game.find(left), left);

    closeAllWindows();
    CHECK(errorOf(game, ben, "al.renderhelp", help).empty());  // nobody hears of it before the login
    game.logInAgain();
    CHECK(queue().finishTime == end - 180);
}

TEST_CASE("help: jobs whose end can't be saved just now can't be helped either") {
    Game game(loneLeader());
    server::Player& ann = addFellow(game, "Ann", 6);
    for (auto [type, item] : {std::pair<int, int>{server::kBuilding, 0}, {server::kResearch, 700100}})
        REQUIRE(errorOf(game, ann, "al.callhelp", callOf(giveJob(game, ann, type, item))).empty());
    const Dictionary& help = *game.as(ann, "al.showhelp").getArray("helps")->getDictionary(0);
    const Logged expected;
    const FullDisk full;
    for (const char* request : {"al.renderhelp", "al.helpall"}) {
        const server::Answer answer = runningServer()->realm().request(game.player(), request, help, game.now() + 10000);
        CHECK(answer.reply->getString("errorCode") == "game_not_saved");
    }
}
