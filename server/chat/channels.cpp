#include "channels.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/utf8.h"
#include "moderation.h"
#include "records/core/textLimits.h"
#include "server/alliance/alliance.h"
#include "server/deeds.h"
#include "server/mail/mailbox.h"
#include "server/mail/rooms.h"
#include "server/mail/translation.h"
#include "server/payment/monthCards.h"
#include "server/reports/reports.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/store/vip.h"
#include "server/wire.h"

namespace server {

constexpr size_t kLinesInChannel = 200, kLinesAtOnce = 20;
constexpr const char *kNothingSaid = "105311", *kTooLong = "2210007", *kNotInAlliance = "E100068", *kNoHorns = "105334";

struct KeptLine {
    Id sender;
    std::string text, sendLocalTime;
    int post = 0, seqId = 0;
    double time = 0;
    CCSafeObject<Dictionary> more;
    void fields(auto& field) {
        field("sender", sender);
        field("text", text);
        field("sendLocalTime", sendLocalTime);
        field("post", post);
        field("seqId", seqId);
        field("time", time);
        field("more", more);
    }
};
struct KeptChannel {
    std::vector<KeptLine> newestLast;
    int lastSeqId = 0;
    void fields(auto& field) {
        field("lines", newestLast);
        field("last", lastSeqId);
    }
};
constexpr Kind<KeptChannel> kChannels{"chat"};

ChatChannel countryChannel(int kingdom) { return {chatChannel::country, "state" + std::to_string(kingdom)}; }
ChatChannel allianceChannel(const Id& alliance) { return {chatChannel::alliance, alliance}; }

static Id recordOf(const ChatChannel& channel) { return channel.type == chatChannel::country ? channel.id : "alliance" + channel.id; }

static std::vector<ChatChannel> channelsOf(Player& lord) {
    std::vector<ChatChannel> channels = {countryChannel(lord.kingdom())};
    if (const Alliance* alliance = allianceOf(lord)) channels.push_back(allianceChannel(alliance->uid));
    return channels;
}

static std::optional<ChatChannel> channelOf(Player& reader, int type) {
    for (const ChatChannel& channel : channelsOf(reader))
        if (channel.type == type) return channel;
    return {};
}

// --- as they travel

static Dictionary* chatWireOf(const ChatChannel& channel, const KeptLine& line) {
    Dictionary* wire =
        wireOf({{"type", channel.type}, {"senderUid", line.sender}, {"msg", line.text}, {"post", line.post}, {"seqId", line.seqId}});
    setAll(*wire, {{"time", inMilliseconds(line.time)}, {"lastUpdateTime", int(line.time)}, {"originalLang", languageOf(line.text)}});
    if (!line.sendLocalTime.empty()) wire->set("sendLocalTime", line.sendLocalTime);
    if (const Player* sender = lookAt(line.sender)) {
        const Dictionary& user = sender->section("user");
        const Alliance* alliance = allianceOf(*sender);
        setAll(*wire, {{"senderName", sender->name()}, {"senderPic", user.getString("pic")}, {"senderPicVer", user.getInt("picVer")}});
        setAll(*wire, {{"asn", alliance ? alliance->tag : ""}, {"senderAllianceId", alliance ? alliance->uid : ""}});
        setAll(*wire,
               {{"vip", isVip(*sender) ? vipOf(*sender).level : 0},
                {"gmFlag", user.getInt("gmFlag")},
                {"officer", user.getString("officer")}});
        if (hasCardBenefit(*sender, CardBenefit::badge))
            setAll(*wire, {{"brand", user.getInt("brand")}, {"bubble", user.getInt("bubble")}});
        addMute(*sender, *wire);
    }
    return merged(wire, line.more.get());
}

// Newest first, as clients want them; `first` and `last` count from the newest. Whom the reader has blocked he doesn't hear: clients
// leave out only what is said while they listen.
static Array* chatLinesOf(const Player& reader, const ChatChannel& channel, int first, int last, int afterSeqId = 0) {
    Array* lines = Array::create();
    const KeptChannel* kept = read(kChannels, recordOf(channel));
    if (!kept) return lines;
    int place = 0;
    for (auto line = kept->newestLast.rbegin(); line != kept->newestLast.rend() && line->seqId > afterSeqId && place <= last; ++line)
        if (!hasBlocked(reader, line->sender) && place++ >= first) lines->addObject(chatWireOf(channel, *line));
    return lines;
}

void addChatChannels(Player& lord, const std::map<std::string, int>& knownByChannel, Array& channels) {
    for (const ChatChannel& channel : channelsOf(lord)) {
        const KeptChannel* kept = read(kChannels, recordOf(channel));
        if (!kept || kept->newestLast.empty()) continue;
        Array* lines = chatLinesOf(lord, channel, 0, kLinesAtOnce - 1, valueIn(knownByChannel, channel.id));
        channels.addObject(wireOf({{"type", channel.type == chatChannel::country ? 0 : 1},
                                   {"id", channel.id},
                                   {"firstSeqId", kept->newestLast.front().seqId},
                                   {"lastSeqId", kept->lastSeqId},
                                   {"msg", lines}}));
    }
}

// --- speaking

void keepLine(const ChatChannel& channel, const Id& sender, const ChatLine& line, double time) {
    KeptChannel& kept = edit(kChannels, recordOf(channel));
    kept.newestLast.push_back({sender, line.text, line.sendLocalTime, line.post, ++kept.lastSeqId, time, line.more});
    keepLast(kLinesInChannel, kept.newestLast);
}

bool isSilent(const ChatChannel& channel) { return !read(kChannels, recordOf(channel)); }

void say(const ChatChannel& channel, const Id& sender, const ChatLine& line) {
    keepLine(channel, sender, line, turnTime());
    const Alliance* alliance = channel.type == chatChannel::alliance ? findAlliance(channel.id) : nullptr;
    const Audience readers = alliance ? Audience(alliance->uids()) : wholeKingdom(toInt(channel.id.substr(5)));
    tell(readers, "push.chat", chatWireOf(channel, read(kChannels, recordOf(channel))->newestLast.back()));
}

static std::vector<ChatPostRow>& chatPostRows() {
    static std::vector<ChatPostRow> rows;
    return rows;
}
void addChatPost(const ChatPostRow& row) { chatPostRows().push_back(row); }

static const char* preparePlain(Call&, const ChatChannel&, ChatLine&) { return nullptr; }

static const char* prepareRecruitment(Call& call, const ChatChannel& channel, ChatLine& line) {
    constexpr int kRankThatRecruits = 4;
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance || channel.type != chatChannel::country) return kOddRequest;
    if (allianceRankOf(call.player) < kRankThatRecruits) return kNoAllianceRight;
    line.more = wireOf({{"allianceId", alliance->uid}, {"inviteAlliance", alliance->name}});
    return chargeGold(call.player, switchOf("invite_cost", "k1"));
}

static const char* prepareLottery(Call& call, const ChatChannel&, ChatLine& line) {
    constexpr size_t kSlots = 9, kLongestBoard = 400;
    const std::string board = call.params.getString("lotteryInfo");
    if (board.size() > kLongestBoard || mailbox::listed(board, ";").size() != kSlots) return kOddRequest;
    line.more = wireOf("lotteryInfo", board);
    return nullptr;
}

const char* blowHorn(Player& lord, const std::string& text, bool withGold, const std::string& sendLocalTime) {
    if (trimmed(text).empty()) return kNothingSaid;
    if (int(countUtf8(text)) > switchOf("notice", "k2")) return kTooLong;
    if (isMuted(lord, turnTime())) return kMuted;
    if (lord.section("user").getDouble("noticeBanTime") > turnTime() * 1000) return kNoHorns;
    if (const char* why = withGold ? chargeGold(lord, switchOf("notice", "k3")) : chargeItem(lord, itemIds::kLoudspeaker, 1)) return why;
    if (!withGold) happened(lord, {Deed::usedItem, 1, itemIds::kLoudspeaker});
    say(countryChannel(lord.kingdom()),
        lord,
        {.post = chatPost::horn,
         .text = text,
         .more = wireOf("itemId", itemIds::kLoudspeaker),
         .sendLocalTime = sendLocalTime.substr(0, 20)});
    return nullptr;
}

static const char* prepareReport(Call& call, const ChatChannel& channel, ChatLine& line) {
    const Id report = call.params.getString("reportUid");
    line.more = wireOf({{"reportUid", report}, {"reportLang", call.params.getString("reportLang").substr(0, 20)}});
    return shareReport(call.player, report, channel.type == chatChannel::alliance ? SharedWith::alliance : SharedWith::kingdom, *line.more);
}

// An alliance reads a keyed line each in his own language.
static void takeKey(Call& call, ChatLine& line) {
    constexpr size_t kMostArguments = 5;
    const std::string key = call.params.getString("dialog");
    const Array* arguments = call.params.getArray("msgarr");
    if (key.empty() || key.size() > 30 || !arguments || !arguments->count() || arguments->count() > kMostArguments) return;
    std::string extra = key;
    for (size_t i = 0; i < arguments->count(); ++i) {
        std::string argument = arguments->getString(i);
        std::erase(argument, '|');
        extra += "|" + argument;
    }
    if (countUtf8(extra) > textLimits::kChatLine) return;
    line.text = key;
    line.more = merged(wireOf("extra", extra), line.more.get());
}

template <int type> static Dictionary* sayLine(Call& call) {
    ChatLine line{.post = call.params.getInt("post"), .text = call.params.getString("msg")};
    line.sendLocalTime = call.params.getString("sendLocalTime").substr(0, 20);
    const auto channel = channelOf(call.player, type);
    if (!channel) return refusal(kNotInAlliance);
    if (trimmed(line.text).empty()) return refusal(kNothingSaid);
    if (roomOfLine(line.text) > textLimits::kChatLine) return refusal(kTooLong);
    if (isMuted(call.player, call.now)) return addMute(call.player, *refusal("105201"));
    if (speaksTooFast(call)) return refusal(kTooFast);
    const auto row = std::ranges::find(chatPostRows(), line.post, &ChatPostRow::post);
    if (row == chatPostRows().end()) return refusal(kOddRequest);
    const int gold = goldOf(call.player);
    if (const char* why = row->prepare(call, *channel, line)) return refusal(why);
    if (type == chatChannel::alliance) takeKey(call, line);
    say(*channel, call.player, line);
    return goldOf(call.player) == gold ? Dictionary::create() : wireOf("gold", goldOf(call.player));
}

static Dictionary* sayWithHorn(Call& call) {
    if (speaksTooFast(call)) return refusal(kTooFast);
    const bool withGold = call.params.getInt("usePoint") == 1;
    const char* why = blowHorn(call.player, call.params.getString("msg"), withGold, call.params.getString("sendLocalTime"));
    if (why == kNoHorns) return merged(refusal(why), wireOf("noticeBanTime", call.player.section("user").getDouble("noticeBanTime")));
    if (why) return refusal(why);
    return withGold ? wireOf("gold", goldOf(call.player)) : Dictionary::create();
}

static Dictionary* listLines(Call& call) {
    constexpr int kMostAtOnce = 100;
    const auto channel = channelOf(call.player, call.params.getInt("type"));
    if (!channel) return refusal(kNotInAlliance);
    const int first = std::max(0, call.params.getInt("start"));
    return wireOf("msg",
                  chatLinesOf(call.player, *channel, first, std::min<long long>(call.params.getInt("end"), first + kMostAtOnce - 1LL)));
}

// Here channels have the Java module's numbers.
static Dictionary* listLinesBySeqId(Call& call) {
    enum { kModuleCountry, kModuleAlliance, kModuleRoom = 3 };
    const int first = call.params.getInt("start"), last = call.params.getInt("end"), type = call.params.getInt("type");
    if (type == kModuleRoom) return wireOf("msg", rooms::linesBetween(call.player, call.params.getString("id"), first, last));
    const auto channel = channelOf(call.player, type == kModuleAlliance ? chatChannel::alliance : chatChannel::country);
    if (!channel || (type != kModuleCountry && type != kModuleAlliance)) return refusal(kNotInAlliance);
    Array* lines = Array::create();
    if (const KeptChannel* kept = read(kChannels, recordOf(*channel)))
        for (auto line = kept->newestLast.rbegin(); line != kept->newestLast.rend(); ++line)
            if (line->seqId >= first && line->seqId <= last && !hasBlocked(call.player, line->sender))
                lines->addObject(chatWireOf(*channel, *line));
    return wireOf("msg", lines);
}

static Dictionary* listNewLines(Call& call) {
    Array* channels = Array::create();
    const std::map<std::string, int> known = mailbox::knownChannels(call.params.getString("params"));
    addChatChannels(call.player, known, *channels);
    rooms::addChannels(call.player, known, *channels);
    return wireOf("rooms", channels);
}

static void forgetChannel(const Alliance& alliance) { erase(kChannels, recordOf(allianceChannel(alliance.uid))); }

constexpr HandlerRow channelHandlers[] = {
    {"al.msg", sayLine<chatChannel::alliance>},
    {"chat.country", sayLine<chatChannel::country>},
    {"chat.get", listLines},
    {"chat.get.by.seq", listLinesBySeqId},
    {"chat.get.new", listNewLines},
    {"chat.notice", sayWithHorn},
};

void addChannelRules(Rules& rules) {
    rules.add(channelHandlers);
    for (int post : {chatPost::plain, chatPost::founding, chatPost::remark, chatPost::chest, chatPost::sevenDays})
        addChatPost({post, preparePlain});
    addChatPost({chatPost::recruitment, prepareRecruitment});
    addChatPost({chatPost::lottery, prepareLottery});
    for (int post : {chatPost::battleReport, chatPost::scoutReport, chatPost::missileReport}) addChatPost({post, prepareReport});
    addAllianceRow({.dissolved = forgetChannel});
}

}  // namespace server
