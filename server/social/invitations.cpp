// Who brought whom into the game, and what that pays. A lord's "_inviter" is for ever; "_invitees" are those whom he brought.
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/host/json.h"
#include "network.h"
#include "server/deeds.h"
#include "server/mail/mail.h"
#include "server/payment/payment.h"
#include "server/rewards.h"
#include "server/signature.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"
#include "social.h"

namespace server {

constexpr int kWelcomeGold = 100;
constexpr Kind<Id> kInviteCodes{"inviteCode"}, kInviteLinks{"inviteLink"};  // uids, by code and by the digest of a link's data

// --- codes. Compared without case, so only capitals are kept.

static std::string codeOf(Player& lord) {
    constexpr std::string_view kLetters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
    constexpr int kLength = 8;
    Dictionary& user = lord.section("user");
    while (user.getString("inviCode").empty()) {
        std::string code;
        for (int i = 0; i < kLength; ++i) code += kLetters[size_t(randomInt(0, int(kLetters.size()) - 1))];
        if (read(kInviteCodes, code)) continue;
        edit(kInviteCodes, code) = lord.uid;
        user.set("inviCode", code);
    }
    return user.getString("inviCode");
}

static Id ownerOfCode(std::string code) {
    for (char& letter : code) letter = char(std::toupper(uint8_t(letter)));
    const Id* owner = read(kInviteCodes, code);
    return owner ? *owner : "";
}

// --- inviters

static std::vector<Id> inviteesOf(const Player& lord) {
    std::vector<Id> uids;
    const Array* list = lord.state->getArray("_invitees");
    for (size_t i = 0; list && i < list->count(); ++i)
        if (lookAt(list->getString(i))) uids.push_back(list->getString(i));
    return uids;
}
static Id inviterOf(const Player& lord) { return lord.state->getString("_inviter"); }

static bool playOnOneDevice(Player& a, Player& b) {
    const auto devices = a.section("_devices").allKeys();
    return std::ranges::any_of(devices, [&](const std::string& device) { return b.section("_devices").has(device); });
}

static Dictionary* tellInviter(Player& player, Dictionary* reply) {
    if (const Player* inviter = lookAt(inviterOf(player)))
        setAll(*reply, {{"uid", inviter->uid}, {"name", inviter->name()}, {"server", std::to_string(inviter->kingdom())}});
    return reply;
}

static const char* setInviter(Player& player, const Id& uid) {
    constexpr const char* kNoSuchCode = "105077";
    Player* inviter = findLord(uid);
    if (!inviterOf(player).empty()) return "105044";
    if (!inviter || uid == player.uid || playOnOneDevice(player, *inviter)) return kNoSuchCode;
    player.state->set("_inviter", uid);
    inviter->list("_invitees").addObject(String::create(player.uid));
    sendMail(player.uid,
             {.title = "invite_welcome_title",
              .contents = mailText("invite_welcome_text", {inviter->name()}),
              .reward = mailRewardText({{Reward::kGold, 0, kWelcomeGold}})},
             turnTime());
    return nullptr;
}

static Dictionary* acceptFrom(Call& call, const Id& inviter) {
    if (const char* why = setInviter(call.player, inviter)) return refusal(why);
    return tellInviter(call.player, Dictionary::create());
}
static Dictionary* acceptCode(Call& call) {
    return acceptFrom(call, ownerOfCode(call.params.getString("code", call.params.getString("inviteCode"))));
}
static Dictionary* acceptRequest(Call& call) {
    const std::string from = call.params.getString("fbId");
    if (!hasRequest(outsideIdOf(call.player), from)) return refusal("105077");
    return acceptFrom(call, playerOfOutsider(from));
}
// Links are sent unasked, perhaps again: one that doesn't hold changes nothing.
static Dictionary* acceptDeepLink(Call& call) {
    setInviter(call.player, call.params.getString("inviteUid"));
    return Dictionary::create();
}
static Dictionary* acceptLink(Call& call) {
    const Id* owner = read(kInviteLinks, call.params.getString("data"));
    if (owner) setInviter(call.player, *owner);
    return Dictionary::create();
}

// Whatever the link's data hold of the device stays there: only their digest is kept.
static Dictionary* keepLink(Call& call) {
    const std::string data = call.params.getString("data");
    std::string fault;  // is no matter for the log
    if (data.size() > 1000 || Value::parse(data, &fault)["uid"].asString() != call.player.uid) return refusal(kOddRequest);
    edit(kInviteLinks, sha256Of(data)) = call.player.uid;
    return Dictionary::create();
}

// --- gifts for invitations

static std::vector<const Dictionary*> inviteSteps() {
    std::vector<const Dictionary*> steps;
    for (auto& [id, entry] : *configGroup("invite_step")) steps.push_back(static_cast<Dictionary*>(entry));
    std::ranges::sort(steps, {}, [](const Dictionary* step) { return step->getInt("count"); });
    return steps;
}

static Dictionary* tellInvitations(Call& call) {
    Array* steps = Array::create();
    for (const Dictionary* step : inviteSteps())
        steps->addObject(wireOf({{"count", step->getInt("count")}, {"reward", previewOf(parseRewards(step->getString("rewards")))}}));
    return tellInviter(call.player,
                       wireOf({{"receiveCount", call.player.state->getInt("_inviteStep")},
                               {"inviteCount", inviteesOf(call.player).size()},
                               {"reward", steps}}));
}

static Dictionary* claimStep(Call& call) {
    const int wanted = call.params.getInt("count"), claimed = call.player.state->getInt("_inviteStep");
    for (const Dictionary* step : inviteSteps()) {
        if (step->getInt("count") <= claimed) continue;
        if (step->getInt("count") != wanted || int(inviteesOf(call.player).size()) < wanted) break;
        call.player.state->set("_inviteStep", wanted);
        return wireOf({{"reward", give(call.player, parseRewards(step->getString("rewards")))}, {"receiveCount", wanted}});
    }
    return refusal("invite_too_few");
}

// --- points

constexpr int kDirect = 10, kIndirect = 5, kDirectPerDollar = 2, kIndirectPerDollar = 1;

static void noteDollars(Player& player, const Deed& deed) {
    if (deed.kind != Deed::paid) return;
    const Dictionary* package = findPackage(player, std::to_string(deed.id));
    if (package) player.state->set("_dollars", player.state->getInt("_dollars") + toInt(package->getString("dollar")));
}

// Of what an invitee's own invitees bring, the entry stands under his name.
static Dictionary* tellScore(Call& call) {
    enum { kCame, kTheirsCame, kPaid, kTheirsPaid };
    Array* entries = Array::create();
    for (const Id& uid : inviteesOf(call.player)) {
        const Player& invitee = *lookAt(uid);
        const auto add = [&](int type, int points) {
            if (points > 0)
                entries->addObject(wireOf({{"inviteeUid", uid}, {"inviteeName", invitee.name()}, {"gold", points}, {"type", type}}));
        };
        int theirs = 0, theirDollars = 0;
        for (const Id& other : inviteesOf(invitee)) {
            ++theirs;
            theirDollars += lookAt(other)->state->getInt("_dollars");
        }
        add(kCame, kDirect);
        add(kTheirsCame, kIndirect * theirs);
        add(kPaid, kDirectPerDollar * invitee.state->getInt("_dollars"));
        add(kTheirsPaid, kIndirectPerDollar * theirDollars);
    }
    return tellInviter(call.player,
                       wireOf({{"inviters", entries},
                               {"directScore", kDirect},
                               {"indirectScore", kIndirect},
                               {"goldDirectScore", kDirectPerDollar},
                               {"goldIndirectScore", kIndirectPerDollar}}));
}

// --- packages that friends earn. Each outside id counts once, for the friend whose request brought it.

struct Brought {
    std::string by;  // an outside id
    std::string name;
    double time = 0;
    void fields(auto& field) {
        field("by", by);
        field("name", name);
        field("time", time);
    }
};
constexpr Kind<Brought> kBrought{"broughtBy"};  // by outside id

static Dictionary* countForPackages(Call& call) {
    const std::string own = outsideIdOf(call.player), inviter = call.params.getString("inviter");
    if (own.empty() || !hasRequest(own, inviter) || read(kBrought, own)) return Dictionary::create();
    edit(kBrought, own) = {inviter, call.player.section("user").getString("facebookAccountName"), call.now};
    return Dictionary::create();
}

static std::vector<std::pair<std::string, std::string>> friendsFor(Player& player, const Dictionary& package) {
    constexpr double kOneWeek = 7 * 86400;  // how long an offer runs
    std::vector<std::pair<std::string, std::string>> friends;
    const std::string own = outsideIdOf(player);
    for (const Id& id : idsOf(kBrought))
        if (const Brought& brought = *read(kBrought, id);
            !own.empty() && brought.by == own && brought.time >= package.getDouble("end") - kOneWeek)
            friends.emplace_back(id, brought.name);
    return friends;
}

static Dictionary* findEarned(Player& player, const std::string& id) {  // null: no such package, or it is over
    Dictionary* package = findPackage(player, id);
    return package && package->getInt("amount") > 0 && package->getDouble("end") > turnTime() ? package : nullptr;
}

static Dictionary* tellPackageFriends(Call& call) {
    const Dictionary* package = findEarned(call.player, call.params.getString("itemId"));
    if (!package) return refusal("171037");
    Array* friends = Array::create();
    for (auto& [id, name] : friendsFor(call.player, *package)) friends->addObject(wireOf({{"id", id}, {"name", name}}));
    return wireOf({{"friend", friends}, {"amount", package->getInt("amount")}, {"rewarded", package->getBool("bought")}});
}

// Its "orderId" is only a time, by which the client knows its answer.
static Dictionary* claimPackage(Call& call) {
    const std::string asked = call.params.getString("orderId");
    const auto refused = [&](const char* why) {
        Dictionary* reply = refusal(why);
        reply->set("orderId", asked);
        return reply;
    };
    const Dictionary* package = findEarned(call.player, call.params.getString("itemId"));
    if (!package) return refused("171037");
    if (package->getBool("bought")) return refused("88160022");
    if (int(friendsFor(call.player, *package).size()) < package->getInt("amount")) return refused("invite_too_few");
    const Id order = fmt::format("friends {} {:.0f}", package->getString("id"), package->getDouble("end"));
    Dictionary* result = credit(call.player, *package, order);
    result->set("orderId", asked);
    return result;
}

static Dictionary* tellUnknown(Call& call) {
    std::string unknown;
    const std::string ids = call.params.getString("ids");
    for (std::string_view id : splitText(ids, ","))
        if (playerOfOutsider(std::string(id)).empty()) unknown += (unknown.empty() ? "" : ",") + std::string(id);
    return wireOf("unknown", unknown);
}

// --- samples and the driver

static const char* addInvitees(Order& order) {
    int left = order.number(0, 1);
    for (const Player* neighbour : lookAtAll()) {
        if (left <= 0) break;
        if (!neighbour->isNeighbour() || !inviterOf(*neighbour).empty() || neighbour->uid == order.player.uid) continue;
        lord(neighbour->uid).state->set("_inviter", order.player.uid);
        order.player.list("_invitees").addObject(String::create(neighbour->uid));
        const std::string own = outsideIdOf(order.player), brought = outsideIdOf(*neighbour);
        if (!own.empty() && !brought.empty()) edit(kBrought, brought) = {own, neighbour->name(), order.now};
        --left;
    }
    return left > 0 ? "there are no more sample lords" : nullptr;
}

static void giveInvitees(Player& player, int level, double now) {
    constexpr int kFromLevel = 6;
    if (level < kFromLevel) return;
    Order order{player, {"3"}, now, {}};
    addInvitees(order);
}

static void noteDevice(Player& player, double) {
    constexpr size_t kMost = 8;
    const std::string device = player.state->getString("_device");
    if (device.empty()) return;
    Dictionary& devices = lord(player.uid).section("_devices");
    const std::string digest = sha256Of(device);
    if (!devices.has(digest) && devices.count() < kMost) devices.set(digest, 1);
}

static const char* refuseEarned(Player&, const Dictionary& package) { return package.getInt("amount") > 0 ? "package_not_sold" : nullptr; }

void addInvitationRules(Rules& rules) {
    static constexpr HandlerRow handlers[] = {
        {"Branch.Invite", keepLink},
        {"Branch.LinkData", acceptLink},
        {"fbId.confirm", tellUnknown},
        {"get.invite.score", tellScore},
        {"invite.accept", acceptCode},
        {"invite.bind", countForPackages},
        {"invite.exchange", tellPackageFriends},
        {"invite.exchange.reward", claimPackage},
        {"invite.fbId.accept", acceptRequest},
        {"invite.info", tellInvitations},
        {"invite.reward", claimStep},
        {"invitecode.accept", acceptCode},
        {"newinvite.accept", acceptDeepLink},
    };
    rules.add(handlers);
    rules.add(DeedRow{noteDollars});
    addPackageRow({.refuse = refuseEarned});
    rules.add(PresenceRow{noteDevice});
    rules.add(SampleRow{giveInvitees});
    rules.add(InitRow{[](Player& player, double, Dictionary& init) {
        Dictionary* user = copyOf(*init.getDictionary("user"));
        user->set("inviCode", codeOf(player));
        user->set("payDollerTotal", player.state->getInt("_dollars"));
        init.setObject(user, "user");
    }});
    rules.add(WordRow{"invitees", "N: so many sample lords have come by the player's invitation", addInvitees});
}

}  // namespace server
