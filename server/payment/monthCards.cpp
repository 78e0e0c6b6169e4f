// A lord's "_cards" has for each card the "day" on which it began, its "count" of days and the "times" that he has claimed. The group
// "month_card" has what each of its benefits pays a day, under the benefit's number. Benefits end with the card's date. Days that are not
// claimed by then stay open until the next login, which sends them by mail.
#include "monthCards.h"
#include "payment.h"
#include "server/lord/profiles.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "server/queue/queues.h"
#include "server/rewards.h"
#include "server/stock.h"

namespace server {

constexpr int kCardDays = 30, kBenefits = 8;

static const Dictionary& cardRecord(const std::string& card) { return *configRecord("card" + card); }
static bool isCard(const std::string& card) { return card == kSupplyCard || card == kBenefitCard; }

static Dictionary& cardState(Player& lord, const std::string& card) {
    Dictionary& cards = lord.section("_cards");
    if (!cards.has(card)) cards.setObject(Dictionary::create(), card);
    return *cards.getDictionary(card);
}

double cardEnd(const Player& lord, const std::string& card) {
    const Dictionary* cards = lord.state->getDictionary("_cards");
    const Dictionary* state = cards ? cards->getDictionary(card) : nullptr;
    return state ? (state->getDouble("day") + state->getInt("count")) * 86400 : 0;
}

bool hasCardBenefit(const Player& lord, CardBenefit, double now) { return cardEnd(lord, kBenefitCard) > now; }

static int claimsWaiting(Player& lord, const std::string& card) {
    const Dictionary& state = cardState(lord, card);
    if (!state.has("day")) return 0;
    return std::min(state.getInt("count"), dayOf(turnTime()) - state.getInt("day") + 1) - state.getInt("times");
}

static Rewards dailyRewards(const std::string& card, int days = 1) {
    Rewards rewards;
    for (int benefit = 1; benefit <= kBenefits; ++benefit)
        std::ranges::copy(parseRewards(cardRecord(card).getString("benefit" + std::to_string(benefit)), days), std::back_inserter(rewards));
    return rewards;
}

static void mailWhatIsLeft(Player& lord, const std::string& card) {
    Dictionary& state = cardState(lord, card);
    const int days = state.getInt("count") - state.getInt("times");
    if (cardEnd(lord, card) > turnTime() || days < 1) return;
    state.set("times", state.getInt("count"));
    sendMail(lord.uid,
             {.title = configRecord(card)->getString("name"),
              .contents = mailText("month_card_rest", {std::to_string(days)}),
              .reward = mailRewardText(dailyRewards(card, days))},
             turnTime());
}

static Dictionary* cardInfo(Player& lord, const std::string& card) {
    const Dictionary &state = cardState(lord, card), &record = cardRecord(card);
    const bool runs = cardEnd(lord, card) > turnTime();
    Dictionary* info = Dictionary::create();
    info->set("itemId", card);
    info->set("available", runs);
    info->set("count", runs ? state.getInt("count") : kCardDays);
    info->set("times", runs ? state.getInt("times") : 0);
    info->set("canTimes", runs ? claimsWaiting(lord, card) : 0);
    info->set("accepted", runs && claimsWaiting(lord, card) == 0);
    info->setObject(number(cardEnd(lord, card) * 1000), "end");
    info->setObject(previewOf(dailyRewards(card)), "reward");
    if (card != kBenefitCard) return info;

    for (const char* key : {"showList", "totalTime", "totalExp"}) info->set(key, record.getString(key));
    for (const char* key : {"brand", "bubble"}) info->set(key, runs ? lord.section("user").getInt(key) : 0);
    if (!state.has("day")) info->set("item_first", record.getString("item_first"));
    for (int benefit = 1; benefit <= kBenefits; ++benefit)
        if (const std::string key = std::to_string(benefit); record.has("benefit" + key))
            info->setObject(previewOf(parseRewards(record.getString("benefit" + key))), key);
    return info;
}

// Its id is the type of queue, its count the seconds for which the second one is open.
static void giveQueue(Player& lord, const Reward& reward, Array& told) {
    for (Dictionary* queue : rows(lord.list("queue")))
        if (queue->getInt("type") == reward.id && queue->getDouble("endTime") > 0) {
            extendRent(*queue, double(reward.count), turnTime());
            return told.addObject(rewardEntry(reward.type, queueInfo(lord, *queue)));
        }
}

Array* addCardMonth(Player& lord, const std::string& card) {
    Dictionary& state = cardState(lord, card);
    const bool isFirst = !state.has("day");
    const double from = std::max(cardEnd(lord, card), std::floor(turnTime()));
    mailWhatIsLeft(lord, card);
    // One whose days are all claimed is followed by a new one, the day after its last.
    if (state.getInt("times") >= state.getInt("count")) {
        state.removeAllObjects();
        state.set("day", dayOf(from));
    }
    state.set("count", state.getInt("count") + kCardDays);

    Rewards rewards = isFirst ? parseRewards(cardRecord(card).getString("item_first")) : Rewards();
    if (card == kBenefitCard) {
        for (int type : {kBuilding, kResearch}) rewards.push_back({Reward::kQueue, type, (long long)(cardEnd(lord, card) - from)});
        if (isFirst)
            for (const char* key : {"brand", "bubble"}) lord.section("user").set(key, 1);
        tellCityMarks(lord);
    }
    Array* given = give(lord, rewards);
    Dictionary* push = cardInfo(lord, card);
    push->set("firstAward", int(isFirst));
    if (isFirst) push->set("item_first", cardRecord(card).getString("item_first"));
    tell(lord, "push.month.card", push);
    return given;
}

// --- selling

// One whose last day is claimed looks ended to its owner.
static const char* refuseRunningCard(Player& lord, const Dictionary& package) {
    const std::string card = package.getString("id");
    if (!isCard(card) || cardEnd(lord, card) <= turnTime()) return nullptr;
    return cardState(lord, card).getInt("times") < cardState(lord, card).getInt("count") ? "88160026" : nullptr;
}

static void creditCard(Player& lord, const Dictionary& package, Dictionary& result) {
    if (!isCard(package.getString("id"))) return;
    for (auto& entry : *addCardMonth(lord, package.getString("id"))) result.getArray("reward")->addObject(entry.get());
}

// --- requests

static Dictionary* claimCardDay(Call& call) {
    const std::string card = call.params.getString("itemId");
    if (!isCard(card) || claimsWaiting(call.player, card) < 1) return refusal("88160027");
    Dictionary &state = cardState(call.player, card), *reply = Dictionary::create();
    state.set("times", state.getInt("times") + 1);
    reply->setObject(give(call.player, dailyRewards(card)), "reward");
    return reply;
}

static Dictionary* chooseBadge(Call& call) {
    if (!hasCardBenefit(call.player, CardBenefit::badge)) return refusal("88160028");
    Dictionary* reply = Dictionary::create();
    reply->set("itemId", kBenefitCard);
    for (const char* key : {"brand", "bubble"}) {
        call.player.section("user").set(key, int(call.params.getInt(key) > 0));
        reply->set(key, call.player.section("user").getInt(key));
    }
    tellCityMarks(call.player);
    return reply;
}

static Ref* shownBadge(const Player& lord, const char* key) {
    return hasCardBenefit(lord, CardBenefit::badge) ? lord.section("user").objectForKey(key) : nullptr;
}

void addMonthCardRules(Rules& rules) {
    addProfileField({"brand", [](const Player& lord) { return shownBadge(lord, "brand"); }});
    addProfileField({"bubble", [](const Player& lord) { return shownBadge(lord, "bubble"); }});
    rules.add(HandlerRow{"change.user.bb", chooseBadge});
    rules.add(HandlerRow{"mCard.reward", claimCardDay});
    rules.add(GiveRow{Reward::kQueue, giveQueue});
    rules.add(InitRow{[](Player& lord, double, Dictionary& init) {
        init.setObject(Array::create({cardInfo(lord, kSupplyCard), cardInfo(lord, kBenefitCard)}), "monthLyCards");
    }});
    rules.add(PresenceRow{.loggedIn = [](Player& lord, double) {
        for (const char* card : {kSupplyCard, kBenefitCard}) mailWhatIsLeft(lord, card);
    }});
    addPackageRow({.refuse = refuseRunningCard, .credited = creditCard});
}

}  // namespace server
