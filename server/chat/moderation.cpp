// Mutes by moderators, everybody's own blocks, and complaints.
#include "moderation.h"
#include "channels.h"
#include "engine/base/utf8.h"
#include "server/alliance/alliance.h"
#include "server/lord/commander.h"
#include "server/social/friends.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"

namespace server {

constexpr const char *kNobodyThere = "2210004", *kBlocksAreFull = "2210005", *kNotTheirs = "2210009";

// --- mutes

bool isMuted(const Player& lord, double now) {
    const double until = lord.state->getDouble("_mutedUntil");
    return until < 0 || until > now;
}

void mute(Player& lord, double until, const std::string& by) {
    lord.state->set("_mutedUntil", until);
    lord.state->set("_mutedBy", by);
}

Dictionary* addMute(const Player& lord, Dictionary& wire) {
    if (!isMuted(lord, turnTime())) return &wire;
    const double until = lord.state->getDouble("_mutedUntil");
    setAll(wire, {{"banTime", until < 0 ? -1 : inMilliseconds(until)}, {"banGmName", lord.state->getString("_mutedBy")}});
    return &wire;
}

struct Spoken {  // by one lord, lately
    std::vector<double> times;
    void fields(auto& field) { field("times", times); }
};
constexpr Kind<Spoken> kSpoken{"chat.spoken"};

bool speaksTooFast(Call& call) {
    constexpr size_t kMostLines = 10;
    constexpr double kSeconds = 10;
    return isTooMany(edit(kSpoken, call.player.uid).times, call.now, kMostLines, kSeconds);
}

static void tellOfMute(Player& lord) {
    Dictionary* news = wireOf({{"uid", lord.uid}, {"banTime", 0}, {"banGmName", ""}});
    tell(wholeKingdom(lord.kingdom()), "push.chat.ban", addMute(lord, *news));
}

static const char* whyNotMute(Call& call, Player* lord) {
    if (call.player.gmFlag() <= 0) return kNotTheirs;
    if (!lord) return kNobodyThere;
    return lord->gmFlag() > 0 ? kNotTheirs : nullptr;
}

static Dictionary* muteLord(Call& call) {
    constexpr int kForGood = -1, spans[] = {3600, 14400, 86400, kForGood};
    Player* lord = findLord(call.params.getString("uid"));
    const int seconds = call.params.getInt("time");
    if (const char* why = whyNotMute(call, lord)) return refusal(why);
    if (!std::ranges::count(spans, seconds)) return refusal(kOddRequest);
    mute(*lord, seconds == kForGood ? -1 : call.now + seconds, call.player.name());
    tellOfMute(*lord);
    return addMute(*lord, *wireOf("uid", lord->uid));
}

static Dictionary* unmuteLord(Call& call) {
    Player* lord = findLord(call.params.getString("uid"));
    if (const char* why = whyNotMute(call, lord)) return refusal(why);
    mute(*lord, 0);
    tellOfMute(*lord);
    return wireOf({{"uid", lord->uid}, {"banGmName", ""}});
}

// --- blocks: a lord's own, who keep nobody else from hearing them

size_t roomOfLine(std::string_view text) { return countUtf8(text) + 19 * std::ranges::count(text, '\n'); }

bool hasBlocked(const Player& lord, const Id& otherUid) {
    Array* blocked = lord.state->getArray("chatShield");
    return blocked && std::ranges::any_of(rows(*blocked), [&](Dictionary* entry) { return entry->getString("other") == otherUid; });
}

static Dictionary* describeBlock(Player& blocker, const Player& other) {
    const Dictionary& user = other.section("user");
    const Alliance* alliance = allianceOf(other);
    return wireOf({{"uuid", blocker.uid + "-" + other.uid},
                   {"other", other.uid},
                   {"name", other.name()},
                   {"pic", user.getString("pic")},
                   {"picVer", user.getInt("picVer")},
                   {"abbr", alliance ? alliance->tag : ""},
                   {"power", totalPowerOf(other)}});
}

static Array* blocksOf(Player& lord) {
    Array* list = Array::create();
    for (Dictionary* entry : rows(lord.list("chatShield")))
        if (const Player* other = lookAt(entry->getString("other"))) list->addObject(describeBlock(lord, *other));
    return list;
}

static Dictionary* blockLord(Call& call) {
    const Player* other = lookAt(call.params.getString("uid"));
    if (!other || other->uid == call.player.uid) return refusal(kNobodyThere);
    if (!hasBlocked(call.player, other->uid)) {
        Array& blocked = call.player.list("chatShield");
        if (int(blocked.count()) >= switchOf("chatShieldMax")) return refusal(kBlocksAreFull);
        blocked.addObject(wireOf("other", other->uid));
        endFriendRequest(call.player, other->uid);
    }
    return wireOf("chatShield", Array::create({describeBlock(call.player, *other)}));
}

static Dictionary* unblockLord(Call& call) {
    const std::string uuid = call.params.getString("uuid");
    Array& blocked = call.player.list("chatShield");
    for (Dictionary* entry : rows(blocked)) {
        if (call.player.uid + "-" + entry->getString("other") != uuid) continue;
        blocked.removeObject(entry);
        return wireOf("uuid", uuid);
    }
    return refusal(kNobodyThere);
}

static Dictionary* listBlocked(Call& call) { return wireOf("chatShield", blocksOf(call.player)); }
static void fillBlocks(Player& player, double, Dictionary& init) { init.setObject(blocksOf(player), "chatShield"); }

// --- complaints: one of each lord about the same thing

struct Complaint {
    Id from, about;
    std::string text;  // what was said; "": a portrait
    double time = 0;
    void fields(auto& field) {
        field("from", from);
        field("about", about);
        field("text", text);
        field("time", time);
    }
};
constexpr Kind<Complaint> kComplaints{"chat.complaint"};

static Dictionary* keepComplaint(Call& call, const Id& about, const std::string& text) {
    constexpr size_t kLongestQuote = 2000;
    const std::string quote(clampUtf8(text, kLongestQuote)), mine = call.player.uid + "/" + about + "/";
    const Player* lord = lookAt(about);
    if (!lord || lord->uid == call.player.uid) return refusal(kNobodyThere);
    for (const Id& id : idsOf(kComplaints, mine))
        if (read(kComplaints, id)->text == quote) return Dictionary::create();
    edit(kComplaints, mine + newId(kComplaints)) = {call.player.uid, about, quote, call.now};
    return Dictionary::create();
}
static Dictionary* reportLine(Call& call) {
    return keepComplaint(call, call.params.getString("reportUid"), call.params.getString("content"));
}
static Dictionary* reportPortrait(Call& call) { return keepComplaint(call, call.params.getString("uid"), ""); }

static const char* listComplaints(Order& order) {
    for (const Id& id : idsOf(kComplaints)) {
        const Complaint& complaint = *read(kComplaints, id);
        order.answer +=
            fmt::format("{} about {}: {}\n", complaint.from, complaint.about, complaint.text.empty() ? "the portrait" : complaint.text);
    }
    return nullptr;
}

static const char* orderMute(Order& order) {
    Player* lord = order.word(0) == "player" ? &order.player : order.lordAt(0);
    if (!lord) return "no such lord";
    const int seconds = order.number(1, 3600);
    const double until = seconds <= 0 ? seconds : order.now + seconds;
    if (order.word(2) == "horn") {
        lord->section("user").setObject(number(inMilliseconds(std::max(0., until))), "noticeBanTime");
        return nullptr;
    }
    mute(*lord, until, "Warden");
    tellOfMute(*lord);
    return nullptr;
}

constexpr HandlerRow moderationHandlers[] = {
    {"chat.ban", muteLord},
    {"chat.lock", blockLord},
    {"chat.report", reportLine},
    {"chat.shield.list", listBlocked},
    {"chat.unban", unmuteLord},
    {"chat.unlock", unblockLord},
    {"report.picVer", reportPortrait},
};
constexpr WordRow moderationWords[] = {
    {"complaints", ": lists what lords have complained about", listComplaints},
    {"mute", "LORD|player SECONDS [horn]: he may not talk; -1 for good, 0 again", orderMute},
};

void addModerationRules(Rules& rules) {
    rules.add(moderationHandlers);
    rules.add(moderationWords);
    rules.add(InitRow{fillBlocks});
}

}  // namespace server
