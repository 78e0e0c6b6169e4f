// A stake of one resource that comes back many times over a day later. The lord's "_stake" holds it.
#include "engine/base/convert.h"
#include "heroRules.h"
#include "server/city/city.h"
#include "server/lord/armedSkills.h"
#include "server/lord/skillTrees.h"
#include "server/mail/mail.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"
#include <random>

namespace server {

constexpr const char* kInvestment = "650005";
constexpr int kStakeTime = 24 * 3600, kGoldOffer = 50, kGoldType = 5;

// Its resource, the most of it for each level of the headquarters, and the switch that opens it.
constexpr struct {
    int resource, perLevel;
    const char* opens;
} offers[] = {
    {0, 2000, nullptr},
    {3, 2000, nullptr},
    {2, 1000, "k3"},
    {1, 500, "k4"},
};

static int offerOf(Player& lord, int resource) {
    if (resource == kGoldType) return kGoldOffer;
    const int level = highestLevel(lord, kHeadquarters);
    for (auto& offer : offers)
        if (offer.resource == resource) return !offer.opens || level >= switchOf("building_base", offer.opens) ? level * offer.perLevel : 0;
    return 0;
}

static Dictionary* stateOfStake(Player& lord, double now) {
    const Dictionary* stake = lord.state->getDictionary("_stake");
    if (!stake) {
        std::string text;
        for (int resource : {0, 3, 2, 1, kGoldType})
            if (const int most = offerOf(lord, resource)) text += fmt::format("{}{};{}", text.empty() ? "" : "|", resource, most);
        return wireOf({{"popup", 0}, {"para1", text}});
    }
    return merged(wireOf("popup", now >= stake->getDouble("end") ? 2 : 1), stake);
}

static Dictionary* timesOfStake(Player& lord) {
    const Dictionary* stake = lord.state->getDictionary("_stake");
    const double end = stake ? inMilliseconds(stake->getDouble("end")) : 0;
    return wireOf({{"uuid", kInvestment},
                   {"ownerId", lord.uid},
                   {"skillId", kInvestment},
                   {"startTime", stake ? end - kStakeTime * 1000. : 0},
                   {"endTime", end},
                   {"stat", int(stake != nullptr)}});
}

static Dictionary* answer(Player& lord, double now, Dictionary* more = nullptr) {
    Dictionary* reply = merged(merged(stateOfStake(lord, now), timesOfStake(lord)), amounts(lord));
    reply->set("gold", goldOf(lord));
    return merged(reply, more);
}

static int drawRate() {
    static std::mt19937 random(std::random_device{}());
    const int chance = std::uniform_int_distribution(0, 99)(random);
    if (chance < 80) return 2;
    if (chance < 95) return 3;
    return chance < 99 ? 5 : 10;
}

static Dictionary* invest(Call& call) {
    Player& lord = call.player;
    const int resource = call.params.getInt("resourceType", -1), amount = call.params.getInt("investVal");
    if (lord.state->has("_stake") || amount <= 0 || call.params.getDouble("investVal") != amount || amount > offerOf(lord, resource))
        return refusal(kOddRequest);
    Price price;
    if (resource != kGoldType) price.resources[resource] = amount;
    if (const char* why = charge(lord, price, false, resource == kGoldType ? amount : 0)) return refusal(why);
    const int rate = drawRate();
    lord.state->setObject(wireOf({{"resourceType", resource},
                                  {"investVal", amount},
                                  {"gainsVal", amount * rate},
                                  {"rate", rate},
                                  {"end", call.now + kStakeTime}}),
                          "_stake");
    return answer(lord, call.now);
}

static Dictionary* collectStake(Call& call) {
    Player& lord = call.player;
    const Dictionary* stake = lord.state->getDictionary("_stake");
    if (!stake || call.now < stake->getDouble("end")) return refusal(kOddRequest);
    const int resource = stake->getInt("resourceType"), gain = stake->getInt("gainsVal");
    if (resource == kGoldType) addGold(lord, gain);
    else addAmount(lord, resource, gain);
    lord.state->removeObjectForKey("_stake");
    return answer(lord, call.now);
}

static Dictionary* onBank(Call& call) {
    if (skillLevel(call.player, kInvestment) < 1 || call.params.getString("gUid") != generalUid(call.player)) return refusal("118005");
    const int method = call.params.getInt("method");
    return method == 1 ? invest(call) : method == 2 ? collectStake(call) : refusal(kOddRequest);
}

// Who has forgotten the skill can't collect: what is due comes by mail.
static double lostStakeEnd(Player& lord) {
    const Dictionary* stake = lord.state->getDictionary("_stake");
    return stake && skillLevel(lord, kInvestment) < 1 ? stake->getDouble("end") : 0;
}

static void mailLostStake(Player& lord, double now, std::vector<Message>&) {
    if (const double end = lostStakeEnd(lord); end == 0 || end > now) return;
    const Dictionary& stake = *lord.state->getDictionary("_stake");
    const Reward gain{stake.getInt("resourceType"), 0, stake.getInt("gainsVal")};
    lord.state->removeObjectForKey("_stake");
    sendMail(lord.uid, {.title = "130902", .contents = "investment_paid", .reward = mailRewardText({gain})}, now);
}

// Using the skill only tells how the stake stands, and never cools down.
static const char* showStake(SkillUse& use) {
    merged(&use.reply, answer(use.player, use.call.now));
    use.coolsDown = false;
    return nullptr;
}

void addBankRules(Rules& rules) {
    constexpr int kInvesting = 35;
    rules.add(HandlerRow{"user.bank", onBank});
    rules.add(SettleRow{mailLostStake, lostStakeEnd});
    addSkillKind({kInvesting, showStake});
}

}  // namespace server
