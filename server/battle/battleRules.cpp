// Replays, and the game masters who may watch them.
#include "engine/base/convert.h"
#include "records/core/staff.h"
#include "server/battle/battle.h"
#include "server/battle/grudges.h"
#include "server/store.h"

namespace server {

struct Replay {
    std::string document;
    void fields(auto& field) { field("document", document); }
};
struct LatestReplay {
    Id reportUid;
    void fields(auto& field) { field("reportUid", reportUid); }
};
constexpr Kind<Replay> kReplays{"replay"};
constexpr Kind<LatestReplay> kLatestReplays{"latestReplay"};  // by lord

Id newReplayUid() { return newId(kReplays); }

void keepReplay(const Id& reportUid, const std::string& document, const std::vector<Id>& lords) {
    constexpr int kKept = 200;
    edit(kReplays, reportUid).document = document;
    for (const Id& lord : lords) edit(kLatestReplays, lord).reportUid = reportUid;
    for (const Id& old : idsOf(kReplays))
        if (toLong(old) <= toLong(reportUid) - kKept) erase(kReplays, old);
}

// A victory with every kind of step, a defeat and a draw.
static std::string testFight(int id, Player& player) {
    Party own{.troops = {{"107003", 1000}}, .uid = player.uid, .name = player.name(), .level = player.section("user").getInt("level")};
    Party enemy{.troops = own.troops, .name = "Raiders"};
    if (id == 3) return fight({{own}}, {{enemy}}).document;
    if (id == 2) {
        enemy.troops = {{"107303", 1500}, {"107203", 600}};
        return fight({{own}}, {{enemy}}, {}, 2).document;
    }
    own.troops = {{"107003", 1800}, {"107103", 1100}, {"107203", 1100}};
    own.hero = {240020, 30};
    enemy.troops = {{"107003", 900}, {"107303", 800}, {"108003", 1500}};
    enemy.hero = {240021, 10};
    return fight({{own}}, {{enemy}, {8}}, {}, 1).document;
}

static bool mayWatchReplays(const Player& player) { return player.gmFlag() == staff::kGameMaster; }

static Dictionary* withReport(const std::string& document) {
    Dictionary* reply = Dictionary::create();
    reply->set("report", document);
    return reply;
}

static Dictionary* sendReplay(Call& call) {
    if (!mayWatchReplays(call.player)) return refusal(kOddRequest);
    const Replay* replay = read(kReplays, call.params.getString("reportUid"));
    return replay ? withReport(replay->document) : refusal("115282");
}

static Dictionary* sendTestFight(Call& call) {
    if (!mayWatchReplays(call.player)) return refusal(kOddRequest);
    const int id = call.params.getInt("id");
    if (id < 0 || id > 3) return refusal("115282");
    const LatestReplay* latest = id == 0 ? read(kLatestReplays, call.player.uid) : nullptr;
    const Replay* replay = latest ? read(kReplays, latest->reportUid) : nullptr;
    return withReport(replay ? replay->document : testFight(id, call.player));
}

static const char* setGameMaster(Order& order) {
    const int flag = order.number(0, -1);
    if (flag < 0) return "needs a number";
    order.player.section("user").set("gmFlag", flag);
    Dictionary* update = Dictionary::create();
    update->set("gmFlag", flag);
    tell(order.player, "push.user.update", update);
    return nullptr;
}

static const char* fightByWords(Order& order) {
    Party parties[] = {{.uid = order.player.uid, .name = order.player.name()}, {.name = "Raiders"}};
    size_t side = 0;
    unsigned seed = 0;
    for (const std::string& word : order.words) {
        const size_t sign = word.find('=');
        if (word == "vs") side = 1;
        else if (sign == word.npos) seed = toInt(word);
        else if (configRecord(word.substr(0, sign))->getInt("health") <= 0) return "no such unit";
        else parties[side].troops[word.substr(0, sign)] = toInt(word.substr(sign + 1));
    }
    if (side == 0) return "needs two sides, with vs between them";
    const FightResult result = fight({{parties[0]}}, {{parties[1]}}, {}, seed);
    const Id uid = newReplayUid();
    keepReplay(uid, result.document, {order.player.uid});
    constexpr const char* verdicts[] = {"attacker wins", "defender wins", "draw"};
    order.answer = fmt::format("{} after {} rounds, losses {} and {}, report {}",
                               verdicts[int(result.winner)],
                               result.rounds,
                               result.attackers.fallen(),
                               result.defenders.fallen(),
                               uid);
    return nullptr;
}

constexpr HandlerRow replayHandlers[] = {{"fight.report", sendReplay}, {"fight.test", sendTestFight}};
constexpr WordRow battleWords[] = {
    {"fight", "UNIT=N... vs UNIT=N... [SEED]: fights by the rule, and keeps the replay", fightByWords},
    {"gm", "N: 1 makes a game master, 2, 4 and 5 a moderator, 0 a player", setGameMaster},
};

void addBattleRules(Rules& rules) {
    rules.add(replayHandlers);
    rules.add(battleWords);
    addGrudgeRules(rules);
}

}  // namespace server
