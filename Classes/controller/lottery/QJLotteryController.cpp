/*
 * Runs a prize draw: the player opens a board of prizes, shoots at targets that hide them, and
 * ends the board. Configuration gives the prices, and parseLotteryData restores the state that the
 * server holds. Requests go through ask, which allows one at a time, and their replies update the
 * board, the shots and the counters. The targets' arrangement is made up here and kept in the
 * settings, tied to the board's updateTime. A position is an index into board throughout, while a
 * slot is a place in the arrangement.
 */
#include "QJLotteryController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "Ext/utils/dailyReset.h"
#include "commands/Request.h"
#include "controller/events/GCMRewardController.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/lottery/notices.h"

constexpr int kBoardRequest = 1, kShotRequest = 2;
constexpr const char *kVariant = "qj.lottery.reward.id", *kPlaces = "qj.lottery.reward.show.info", *kBoardTime = "qj.lottery.update.time";

static bool isOn(const Dictionary& record, const char* key) { return record.getInt(key) == 1; }

void QJLotteryController::parseLotteryData2(const Dictionary& config) {
    if (const Dictionary* rules = config.getDictionary("lottery_open")) {
        open = isOn(*rules, "k1");
        shareOpen = isOn(*rules, "k4");
        mainLvLim = rules->getInt("k2");
    }
    // Entries read "price;number", and the map puts them in the order of their number:
    // "100;2|50;1" gives the prices 50, 100. Of two entries with the same number, the first
    // counts.
    std::map<int, int> prices;  // by the board's number
    for (const std::string& entry :
         CCCommonUtils::splitString(CCCommonUtils::castDict(config.objectForKey("lottery_cost"))->getString("k12"), "|"))
        if (const auto parts = splitText(entry, ";"); parts.size() > 1) prices.emplace(toInt(parts[1]), toInt(parts[0]));
    m_boardPrices.clear();
    m_shotPrices.clear();
    for (auto& [number, price] : prices) m_boardPrices.push_back(price);
    const Dictionary& shotPrices = *CCCommonUtils::castDict(config.objectForKey("lottery_cost2"));
    // Reads k1, k2 and so on, up to the first gap or kDrawPrizes.
    for (int i = 1; i <= kDrawPrizes && shotPrices.has(fmt::format("k{}", i)); ++i)
        m_shotPrices.push_back(shotPrices.getInt(fmt::format("k{}", i)));
}

// Past the end, the last price goes on: with 0, 50, 100, index 5 costs 100. An empty list costs 0.
static int priceAt(const std::vector<int>& prices, size_t index) { return prices.empty() ? 0 : prices[std::min(index, prices.size() - 1)]; }
// The count lapses by itself at the daily reset, so the first price applies again without any word
// from the server.
int QJLotteryController::today() const { return data().getTimeStamp() < m_todayEnds ? m_today : 0; }
int QJLotteryController::getLotteryCost1() const { return priceAt(m_boardPrices, today()); }
// The number of shots already made on this board picks the price of the next.
int QJLotteryController::getLotteryCost2() const { return priceAt(m_shotPrices, shots.size()); }

// A step is shown while the server marks the player as new and the step has not been ended on this
// device.
bool QJLotteryController::isGuide(const std::string& step) const { return guide && !settings().getBoolForKey(step.c_str()); }
void QJLotteryController::endGuide(const std::string& step) {
    settings().setBoolForKey(step.c_str(), true);
    settings().flush();
}

// --- the board

void QJLotteryController::readBoard(const std::string& text) {
    // The shots go with the old board because their positions refer to it. An empty text leaves no
    // board, which is how endBoard uses this. Entries read "id:count"; a count below 1 becomes 1,
    // and entries beyond kDrawPrizes are ignored.
    board.clear();
    shots.clear();
    for (const std::string& entry : CCCommonUtils::splitString(text, "|"))
        if (const auto parts = splitText(entry, ":"); parts.size() > 1 && board.size() < kDrawPrizes)
            board.push_back({toInt(parts[0]), std::max(1, toInt(parts[1]))});
}

void QJLotteryController::parseLotteryData(const Dictionary& lottery) {
    // Must come first: it clears the shots, and the loop below accepts no more shots than the
    // board has prizes.
    readBoard(lottery.getString("lotteryInfo"));
    guide = isOn(lottery, "isNewLottery");
    // A missing "isOpen" means that the draw runs.
    runs = lottery.getString("isOpen").empty() || isOn(lottery, "isOpen");
    takeCounters(lottery);
    data().resourceInfo.diamond = lottery.getInt("diamond", data().resourceInfo.diamond);
    // Past shots read "id:count:position", so "7:2:4" is two of prize 7 found at position 4.
    for (const std::string& entry : CCCommonUtils::splitString(lottery.getString("rewards"), "|"))
        if (const auto parts = splitText(entry, ":"); parts.size() > 2 && shots.size() < board.size())
            shots.push_back({{toInt(parts[0]), std::max(1, toInt(parts[1]))}, toInt(parts[2])});
}

void QJLotteryController::takeCounters(const Dictionary& reply) {
    // The current value is the default throughout, so a reply changes just the counters that it
    // brings.
    m_boards = reply.getInt("times1", m_boards);
    m_fired = reply.getInt("times2", m_fired);
    if (reply.has("todayCount")) {
        m_today = reply.getInt("todayCount");
        // Set together with the count, since today() trusts the count until this moment.
        m_todayEnds = nextDailyReset();
    }
    if (reply.has("updatetime")) updateTime = std::floor(reply.getDouble("updatetime") / 1000);
    const Dictionary* stock = reply.getDictionary("resource");
    // Without stocks in the reply, nobody is told of a change in resources.
    if (!stock) return;
    data().resourceInfo.diamond = stock->getInt("diamond", data().resourceInfo.diamond);
    data().resourceInfo.chip = stock->getInt("chip", data().resourceInfo.chip);
    player().gold = stock->getInt("gold", player().gold);
    postNotification(notice::resourcesChanged);
    postNotification(notice::practiceTip);
}

std::vector<int> QJLotteryController::wonBy() const {
    // Holds, for each prize, the number of the shot that won it, from 1; 0 means not yet won.
    // Skipping prizes already taken, and stopping at the first match, keeps equal prizes apart:
    // with the board A, B, A, two shots that won A give 1, 0, 2.
    std::vector<int> orders(board.size());
    for (size_t shot = 0; shot < shots.size(); ++shot)
        for (size_t i = 0; i < board.size(); ++i)
            if (!orders[i] && board[i] == shots[shot].prize) {
                orders[i] = int(shot) + 1;
                break;
            }
    return orders;
}

std::string QJLotteryController::shareText() {
    std::string text;
    const std::vector<int> orders = wonBy();
    const std::vector<DrawTarget> places = targets();
    // Each entry reads "id,count,slot,order;", so two of prize 7 in slot 0, won by the second
    // shot, give "7,2,0,2;". The index into board holds because targets() returns nothing for a
    // short board and no position from kDrawPrizes up.
    for (size_t slot = 0; slot < places.size(); ++slot) {
        const int prize = places[slot].position;
        text += fmt::format("{},{},{},{};", board[prize].id, board[prize].count, slot, orders[prize]);
    }
    return text;
}

// --- the targets: shuffled once a board, in one of several arrangements, never the same twice in a row

static int chosenArrangement() {
    constexpr int kFirst = 100000;
    const Dictionary& all = *LocalController::shared()->getGroupByKey("lottery_info");
    // With a count of 1, record 100001 is used; with 0, record 100000 itself.
    const int count = CCCommonUtils::castDict(all.objectForKey(std::to_string(kFirst)))->getInt("count");
    // The first record may hold the count alone.
    if (count < 2) return kFirst + std::max(0, count);
    const std::string last = settings().getStringForKey(kVariant);
    int variant = randomInt(0, count - 1);
    // Moves on by one, and wraps round: with three arrangements, a 2 after a 2 becomes 0.
    if (std::to_string(variant) == last) variant = (variant + 1) % count;
    settings().setStringForKey(kVariant, std::to_string(variant));
    return kFirst + variant;
}

static std::string shuffledPlaces() {
    const Dictionary& all = *LocalController::shared()->getGroupByKey("lottery_info");
    const Dictionary& record = *CCCommonUtils::castDict(all.objectForKey(std::to_string(chosenArrangement())));
    const auto listOf = [&](const char* key, const char* usual) {
        const std::string own = record.getString(key);
        return CCCommonUtils::splitString(own.empty() ? usual : own, "|");
    };
    const auto kinds = listOf("dir", "0|0|0|0|1|1|1|1|1"), scales = listOf("scale", "0.65|1.05|0.85|0.8|0.9|0.35|0.9|1.0|0.7"),
               places = listOf("pos", "155;80|227;244|-202;208|12;187|-93;-102|17;-26|-226;-225|0;-329|200;-163");
    // An empty result is stored too, but targets() takes it as missing and tries again on its next
    // call.
    if (std::min({kinds.size(), scales.size(), places.size()}) < kDrawPrizes) return "";
    std::string text;
    std::vector<int> order(kDrawPrizes);
    for (int i = 0; i < kDrawPrizes; ++i) order[i] = i;
    // A Fisher-Yates shuffle of the positions. Kind, scale and place stay together in their slot;
    // what changes is the prize behind them.
    for (int i = kDrawPrizes - 1; i > 0; --i) std::swap(order[i], order[randomInt(0, i)]);
    // A place already holds a ";", so an entry has five fields: position, kind, scale, x and y, as
    // in "4;0;0.65;155;80".
    for (int i = 0; i < kDrawPrizes; ++i) text += fmt::format("{}{};{};{};{}", i ? "|" : "", order[i], kinds[i], scales[i], places[i]);
    return text;
}

std::vector<DrawTarget> QJLotteryController::targets() {
    if (board.size() < kDrawPrizes) return {};
    const std::string time = CC_ITOA(updateTime);
    // A new arrangement is made when the board's time differs from the stored one, or when none is
    // stored. Otherwise the same board looks the same each time, even after a restart.
    if (settings().getStringForKey(kBoardTime) != time || settings().getStringForKey(kPlaces).empty()) {
        settings().setStringForKey(kPlaces, shuffledPlaces());
        settings().setStringForKey(kBoardTime, time);
        settings().flush();
    }
    std::vector<DrawTarget> found;
    for (const std::string& entry : CCCommonUtils::splitString(settings().getStringForKey(kPlaces), "|")) {
        const auto parts = splitText(entry, ";");
        // Stored entries with missing fields or a position outside the board are left out.
        if (parts.size() < 5 || toInt(parts[0]) < 0 || toInt(parts[0]) >= kDrawPrizes) continue;
        found.push_back(
            {toInt(parts[0]), toInt(parts[1]) == 0, float(toDouble(parts[2])), {float(toInt(parts[3])), float(toInt(parts[4]))}});
    }
    return found;
}

// --- requests

// A refusal brings the true counters too.
class LotteryActCommand : public CommandBase {
public:
    using CommandBase::CommandBase;
    bool handleRecieve(Dictionary* reply) override {
        // The counters are taken before the base class handles the reply, so what it sets off
        // already reads the new ones.
        if (const Dictionary* params = reply->getDictionary("params")) luckyDraw().takeCounters(*params);
        return CommandBase::handleRecieve(reply);
    }
};

CommandBase* QJLotteryController::ask(const char* name, std::function<void(const Dictionary&)> answered) {
    // Null means that another request is under way. The flag is set here and not on sending, so
    // the caller must send what it gets: only a reply or a failure clears it.
    if (std::exchange(m_busy, true)) return nullptr;
    CommandBase* request = new LotteryActCommand(name);
    request->with("super", "0")->then([answered = std::move(answered)](const Dictionary& reply) {
        // Cleared before the handler runs, so that the handler itself may ask again.
        luckyDraw().m_busy = false;
        answered(reply);
    });
    return request->orElse([] { luckyDraw().m_busy = false; });
}

// A draw may also win something at once, and bring no board.
static void takeAtOnce(Dictionary& won) {
    constexpr int kOne = 0;
    // With rewardId 0 the dictionary is itself the one reward and is wrapped in a list; otherwise
    // the rewards are under "items".
    Array* rewards = won.getInt("rewardId") == kOne ? Array::create({&won}) : won.getArray("items");
    gcmRewards().retReward2(rewards, true);
}

// Numbers and keys are matched by index, so callers must keep the order type, position, times,
// useGold.
static CommandBase* withNumbers(CommandBase* request, std::array<int, 4> numbers) {
    constexpr const char* keys[] = {"type", "position", "times", "useGold"};
    for (size_t i = 0; i < numbers.size(); ++i) request->with(keys[i], std::to_string(numbers[i]));
    return request;
}

CommandBase* QJLotteryController::startLottery() {
    CommandBase* request = ask("lottery.start", [](const Dictionary& reply) {
        constexpr int kNewBoard = 100;
        // Reward 100 stands for a new board and is not paid out. If the reply then has no board
        // text, the current board stays.
        if (Dictionary* won = reply.getDictionary("rewards"); won && won->getInt("rewardId") != kNewBoard) takeAtOnce(*won);
        else if (const std::string board = reply.getString("lottery"); !board.empty()) luckyDraw().readBoard(board);
        postNotification(notice::dailyQuestPrize);
        postNotification(notice::lotteryChanged);
    });
    // A new board has no target, hence position -1. The price shown to the player is sent along.
    return request ? withNumbers(request, {kBoardRequest, -1, m_boards, getLotteryCost1()})->withSpinner() : nullptr;
}

void QJLotteryController::takeShot(const Dictionary& reply, int position) {
    const Dictionary* won = reply.getDictionary("rewards");
    // Without a reward the shot is not recorded, so the price of the next one stays the same.
    if (!won || won->getInt("rewardId") == 0) return;
    // The factor is at least 1, which also keeps the division below from dividing by zero. A
    // position missing from the reply, or outside the board, is replaced by the one that was asked
    // for.
    const int factor = std::max(1, won->getInt("multiple")), hit = reply.getInt("position", position);
    DrawShot shot{{won->getInt("rewardId")}, hit >= 0 && hit < kDrawPrizes ? hit : position};
    // A multiplier is recorded as a shot but pays out nothing.
    if (!shot.prize.multiplier()) {
        const Reward reward = Reward::from(*won);
        // The board lists the count before multiplying, and wonBy compares with the board. A
        // reward of 600 with a multiple of 3 is therefore recorded as 200, while the full reward
        // is handed on below.
        shot.prize = {reward.isThing() ? reward.id : reward.type, std::max(1LL, reward.count / factor)};
        Array* list = Array::create();
        list->addObject(const_cast<Dictionary*>(won));
        gcmRewards().retReward2(list, false);
    }
    shots.push_back(shot);
    // The first recorded shot ends the guide, and the notice goes out just that once.
    if (std::exchange(guide, false)) postNotification(notice::practiceTip);
}

CommandBase* QJLotteryController::shoot(int position) {
    // The position is captured as the fallback for a reply that names none.
    CommandBase* request = ask("lottery.start", [position](const Dictionary& reply) { luckyDraw().takeShot(reply, position); });
    return request ? withNumbers(request, {kShotRequest, position, m_fired, 0}) : nullptr;
}

CommandBase* QJLotteryController::endBoard() {
    // The board is cleared on the reply; until then it stays as it was.
    CommandBase* request = ask("lottery.cancel", [](const Dictionary&) { luckyDraw().readBoard(""); });
    return request ? request->withSpinner() : nullptr;
}
