// The lucky draw: a board of nine prizes for gold, then a shot at each for diamonds.
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "records/lottery/luckyDraw.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"
#include "shootingContest.h"

namespace server {
namespace {

struct LuckyDraw {
    std::vector<DrawPrize> board, firstBoard;
    std::vector<DrawShot> shots;
    int boards = 0, fired = 0;  // counters that clients send back: an old one asks for its answer again
    int today = 0;              // boards of that day
    double day = 0, changed = 0;
    bool isNew = true;                                 // he has never fired
    CCSafeObject<Dictionary> boardAnswer, shotAnswer;  // the last ones
    std::vector<int> next;                             // the driver's choice
    void fields(auto& field) {
        field("board", board);
        field("shots", shots);
        field("boards", boards);
        field("fired", fired);
        field("today", today);
        field("day", day);
        field("changed", changed);
        field("isNew", isNew);
        field("boardAnswer", boardAnswer);
        field("shotAnswer", shotAnswer);
        field("next", next);
        field("firstBoard", firstBoard);
    }
};
constexpr Kind<LuckyDraw> kLuckyDraws{"luckyDraw"};

int weightOf(const DrawPrize& prize) {
    for (auto& [id, row] : *configGroup("lottery_prize")) {
        const Dictionary& record = *static_cast<Dictionary*>(row);
        if (record.getInt("prize") == prize.id && record.getLong("count") == prize.count) return record.getInt("weight");
    }
    return 1;
}

DrawPrize takeByWeight(std::vector<DrawPrize>& prizes) {
    int sum = 0;
    for (const DrawPrize& prize : prizes) sum += weightOf(prize);
    int drawn = randomInt(0, sum - 1);
    const auto found = std::ranges::find_if(prizes, [&](const DrawPrize& prize) { return (drawn -= weightOf(prize)) < 0; });
    const DrawPrize prize = *found;
    prizes.erase(found);
    return prize;
}

std::vector<DrawPrize> newBoard() {
    std::vector<DrawPrize> real, multipliers, board;
    for (auto& [id, row] : *configGroup("lottery_prize")) {
        const Dictionary& record = *static_cast<Dictionary*>(row);
        const DrawPrize prize{record.getInt("prize"), record.getLong("count")};
        (prize.multiplier() ? multipliers : real).push_back(prize);
    }
    for (int i = randomInt(1, 2); i > 0; --i) board.push_back(takeByWeight(multipliers));
    while (board.size() < kDrawPrizes) board.push_back(takeByWeight(real));
    for (int i = kDrawPrizes - 1; i > 0; --i) std::swap(board[i], board[randomInt(0, i)]);
    return board;
}

std::vector<DrawPrize> prizesLeft(const LuckyDraw& draw) {
    std::vector<DrawPrize> left = draw.board;
    for (const DrawShot& shot : draw.shots) left.erase(std::ranges::find(left, shot.prize));
    return left;
}

// The last prize left is never a multiplier: it would have nothing to multiply.
DrawPrize drawPrize(LuckyDraw& draw) {
    std::vector<DrawPrize> left = prizesLeft(draw), multipliers;
    while (!draw.next.empty()) {
        const int wanted = draw.next.front();
        draw.next.erase(draw.next.begin());
        const auto found = std::ranges::find(left, wanted, &DrawPrize::id);
        if (found != left.end()) return *found;
    }
    std::ranges::copy_if(left, std::back_inserter(multipliers), [](const DrawPrize& prize) { return prize.multiplier() > 0; });
    const bool isLastReal = multipliers.size() + 1 == left.size();
    return takeByWeight(isLastReal && !multipliers.empty() ? multipliers : left);
}

std::string boardText(const std::vector<DrawPrize>& board) {
    std::string text;
    for (const DrawPrize& prize : board) text += fmt::format("{}{}:{}", text.empty() ? "" : "|", prize.id, prize.count);
    return text;
}

// --- requests

const char* whyClosed(Player& lord) { return highestLevel(lord, kHeadquarters) < switchOf("lottery_open", "k2") ? "170108" : nullptr; }

int boardPrice(int number) {  // "0;1|20;2|50;3": from the last one on it stays
    int price = 0;
    for (auto [gold, from] : pairs(switches().getDictionary("lottery_cost")->getString("k12")))
        if (number >= from) price = gold;
    return price;
}

Dictionary* drawBoard(Call& call) {
    LuckyDraw& draw = edit(kLuckyDraws, call.player.uid);
    if (call.params.getInt("times") + 1 == draw.boards && draw.boardAnswer) return copyOf(*draw.boardAnswer);
    if (!draw.shots.empty()) return refusal("lottery_board_open");
    if (draw.day != dayOf(call.now)) {
        draw.day = dayOf(call.now);
        draw.today = 0;
    }
    if (const char* why = chargeGold(call.player, boardPrice(draw.today + 1))) return refusal(why);
    draw.board = newBoard();
    ++draw.today;
    ++draw.boards;
    draw.changed = std::floor(call.now);
    Dictionary* reply = wireOf({{"times1", draw.boards},
                                {"times2", draw.fired},
                                {"todayCount", draw.today},
                                {"updatetime", draw.changed * 1000},
                                {"lottery", boardText(draw.board)},
                                {"rewards", wireOf("rewardId", 100)},
                                {"resource", wireOf("gold", goldOf(call.player))}});
    draw.boardAnswer = reply;
    return copyOf(*reply);
}

Dictionary* fire(Call& call) {
    constexpr int kRealPrize = 1;
    Player& lord = call.player;
    LuckyDraw& draw = edit(kLuckyDraws, lord.uid);
    const int position = call.params.getInt("position", -1);
    if (call.params.getInt("times") + 1 == draw.fired && draw.shotAnswer) return copyOf(*draw.shotAnswer);
    const bool isFree = position >= 0 && position < kDrawPrizes && std::ranges::count(draw.shots, position, &DrawShot::position) == 0;
    if (!isFree || draw.shots.size() >= draw.board.size()) return refusal("lottery_target_used");

    const int price = switchOf("lottery_cost2", fmt::format("k{}", draw.shots.size() + 1).c_str());
    Dictionary& stores = lord.section("resource");
    if (stores.getInt("diamond") < price) return refusal("170101");
    stores.set("diamond", stores.getInt("diamond") - price);
    scoreShots(lord, price);

    draw.shots.push_back({drawPrize(draw), position});
    draw.isNew = false;
    ++draw.fired;
    const DrawPrize& prize = draw.shots.back().prize;
    const int factor = factorOf(draw.shots, draw.shots.size() - 1);
    Dictionary* won = wireOf({{"rewardId", prize.multiplier() ? prize.id : kRealPrize}, {"multiple", factor}});
    if (!prize.multiplier())
        if (const Array* told = give(lord, {prize.reward(factor)}); told->count()) merged(won, told->getDictionary(0));
    Dictionary* reply = wireOf({{"times1", draw.boards},
                                {"times2", draw.fired},
                                {"position", position},
                                {"rewards", won},
                                {"resource", wireOf({{"diamond", stores.getInt("diamond")}, {"gold", goldOf(lord)}})}});
    draw.shotAnswer = reply;
    return copyOf(*reply);
}

Dictionary* startLottery(Call& call) {
    constexpr int kShot = 2;
    if (const char* why = whyClosed(call.player)) return refusal(why);
    return call.params.getInt("type") == kShot ? fire(call) : drawBoard(call);
}

Dictionary* endBoard(Call& call) {
    LuckyDraw& draw = edit(kLuckyDraws, call.player.uid);
    draw.board.clear();
    draw.shots.clear();
    draw.changed = std::floor(call.now);
    return wireOf({{"times1", draw.boards}, {"times2", draw.fired}, {"updatetime", draw.changed * 1000}});
}

constexpr HandlerRow lotteryHandlers[] = {{"lottery.cancel", endBoard}, {"lottery.start", startLottery}};

// --- what a login tells

void fillLottery(Player& lord, double now, Dictionary& init) {
    if (configGroup("lottery_prize")->count() < kDrawPrizes) return;
    constexpr int kBoards = 1, kShots = 2;
    const LuckyDraw* draw = read(kLuckyDraws, lord.uid);
    if (!draw || (draw->board.empty() && draw->isNew)) {  // his guide needs one
        LuckyDraw& first = edit(kLuckyDraws, lord.uid);
        // Who puts it away gets the same again.
        if (first.firstBoard.empty()) first.firstBoard = newBoard();
        first.board = first.firstBoard;
        first.changed = std::floor(now);
        draw = &first;
    }
    std::string shots;
    for (const DrawShot& shot : draw->shots)
        shots += fmt::format("{}{}:{}:{}", shots.empty() ? "" : "|", shot.prize.id, shot.prize.count, shot.position);
    init.setObject(wireOf({{"isNewLottery", int(draw->isNew)},
                           {"type", draw->board.empty() ? kBoards : kShots},
                           {"times1", draw->boards},
                           {"times2", draw->fired},
                           {"todayCount", draw->day == dayOf(now) ? draw->today : 0},
                           {"updatetime", draw->changed * 1000},
                           {"lotteryInfo", boardText(draw->board)},
                           {"rewards", shots},
                           {"isOpen", 1}}),
                   "lottery");
}

void giveDiamonds(Player& lord, int count) { lord.section("resource").set("diamond", count); }

const char* choosePrizes(Order& order) {
    LuckyDraw& draw = edit(kLuckyDraws, order.player.uid);
    draw.next.clear();
    for (size_t i = 0; i < order.words.size(); ++i) draw.next.push_back(order.number(i));
    // What isn't on the board takes the place of something that hasn't been won.
    std::vector<DrawPrize> left = prizesLeft(draw);
    for (int wanted : draw.next) {
        if (const auto there = std::ranges::find(left, wanted, &DrawPrize::id); there != left.end()) {
            left.erase(there);
            continue;
        }
        const auto spare = std::ranges::find_if(left, [&](const DrawPrize& prize) { return std::ranges::count(draw.next, prize.id) == 0; });
        if (spare == left.end()) return "the board has no room for it";
        *std::ranges::find(draw.board, *spare) = {wanted, 1};
        left.erase(spare);
    }
    return nullptr;
}

}

void addLotteryRules(Rules& rules) {
    rules.add(lotteryHandlers);
    rules.add(InitRow{fillLottery});
    rules.add(StartRow{[](Player& lord, double) {
        if (!lord.isNeighbour()) giveDiamonds(lord, 100);
    }});
    rules.add(SampleRow{[](Player& lord, int, double) { giveDiamonds(lord, 2000); }});
    rules.add(WordRow{
        "lottery", "ID...: what the next shots of the lucky draw win; a board without these gets them, seen after `login`", choosePrizes});
    addShootingRules(rules);
}

}  // namespace server
