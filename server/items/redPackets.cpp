#include "redPackets.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "server/alliance/alliance.h"
#include "server/chat/moderation.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/mail/mail.h"
#include "server/rewards.h"
#include "server/troops/units.h"
#include "server/wire.h"
#include "trade.h"

namespace server {

constexpr double kPacketLasts = 86400, kPacketIsKept = 7 * 86400;
enum PacketStatus { kPacketTaken, kPacketOpen, kPacketEmpty, kPacketExpired };

static int goldLeftIn(const RedPacket& packet) {
    int left = packet.total;
    for (const RedPacket::Share& share : packet.shares) left -= share.gold;
    return left;
}

static int shareOf(const RedPacket& packet, const Id& uid) {
    const auto share = std::ranges::find(packet.shares, uid, &RedPacket::Share::uid);
    return share == packet.shares.end() ? 0 : share->gold;
}

static PacketStatus packetStatus(const RedPacket& packet, const Id& asker) {
    if (shareOf(packet, asker) > 0) return kPacketTaken;
    if (int(packet.shares.size()) >= packet.people) return kPacketEmpty;
    return packet.isExpired ? kPacketExpired : kPacketOpen;
}

// Null also for whom it isn't meant.
static const RedPacket* packetFor(const Player& lord, const Id& id) {
    const RedPacket* packet = read(kRedPackets, id);
    if (!packet) return nullptr;
    return (packet->alliance.empty() ? packet->kingdom == lord.kingdom() : packet->alliance == allianceIdOf(lord)) ? packet : nullptr;
}

// --- sending

Id openRedPacket(const RedPacket& packet) {
    const Id id = newId(kRedPackets);
    edit(kRedPackets, id) = packet;
    Dictionary* args = Dictionary::create();
    args->set("id", id);
    at(packet.time + kPacketLasts, "redPacket.expire", args);
    at(packet.time + kPacketIsKept, "redPacket.forget", args);
    return id;
}

static void sendBack(const Id& sender, const char* why, long long gold) {
    if (gold > 0)
        sendMoreOf(sender, {.title = "500208016", .contents = why, .reward = mailRewardText({{Reward::kGold, 0, gold}})}, turnTime());
}

static void expirePacket(const Dictionary& args, double) {
    RedPacket& packet = edit(kRedPackets, args.getString("id"));
    packet.isExpired = true;
    sendBack(packet.sender, "red_packet_left", goldLeftIn(packet));
}

ChatLine redPacketLine(const Id& id, const RedPacket& packet) {
    return {.post = chatPost::redPacket, .text = packet.message, .more = wireOf({{"redPackets", id}, {"server", packet.kingdom}})};
}

// Of each size: how many may be sent, and how many were sent within a day of their purchase. One that is never sent comes back as gold.
constexpr const char *kPaidPackets = "_paidPackets", *kSentPackets = "_sentPackets";

// Those that he bought in the same hour end together: an event for each would have no end.
void addPaidRedPacket(Player& lord, int total) {
    constexpr int kHour = 3600;
    const int hour = int(turnTime() / kHour);
    addCount(lord, kPaidPackets, std::to_string(total), 1);
    addCount(lord, fmt::format("_packetsOfHour{}", hour).c_str(), std::to_string(total), 1);
    const Id event = fmt::format("redPacket.unsent.{}.{}", lord.uid, hour);
    if (!timeOf(event)) at(double(hour + 1) * kHour + kPacketLasts, "redPacket.unsent", wireOf({{"uid", lord.uid}, {"hour", hour}}), event);
}

static const char* sendPaidPacket(Player& lord, int total) {
    const std::string size = std::to_string(total);
    if (countIn(lord, kPaidPackets, size) < 1) return "88160005";
    addCount(lord, kPaidPackets, size, -1);
    addCount(lord, kSentPackets, size, 1);
    return nullptr;
}

// The oldest are sent first, so the first days to end are theirs.
static void returnPaidPackets(const Dictionary& args, double) {
    Player* lord = findLord(args.getString("uid"));
    if (!lord) return;
    const std::string hour = "_packetsOfHour" + args.getString("hour");
    // An event of an earlier version is for one packet.
    const CCSafeObject<Dictionary> bought = args.has("total") ? wireOf(args.getString("total").c_str(), 1) : &lord->section(hour);
    lord->state->removeObjectForKey(hour);
    long long gold = 0;
    for (const std::string& total : bought->allKeys()) {
        const int count = bought->getInt(total), sent = std::min(count, countIn(*lord, kSentPackets, total));
        const int unsent = std::min(count - sent, countIn(*lord, kPaidPackets, total));
        addCount(*lord, kSentPackets, total, -sent);
        addCount(*lord, kPaidPackets, total, -unsent);
        gold += (long long)unsent * toInt(total);
    }
    sendBack(lord->uid, "red_packet_unsent", gold);
}

// The item's "para1" is "least gold;most gold;fewest shares;most shares".
static Dictionary* sendPacket(Call& call) {
    constexpr int kToAlliance = 1;
    constexpr size_t kLongestMessage = 300;  // bytes
    Player& lord = call.player;
    const Dictionary& item = itemRecord(std::to_string(itemIds::kRedPacket));
    const std::string limitText = item.getString("para1");
    const auto limits = splitText(limitText, ";");
    const bool toAlliance = call.params.getInt("range") == kToAlliance, useGold = call.params.getBool("useGold");
    const RedPacket packet{.sender = lord.uid,
                           .alliance = toAlliance ? allianceIdOf(lord) : "",
                           .kingdom = lord.kingdom(),
                           .total = call.params.getInt("total"),
                           .people = call.params.getInt("num"),
                           .message = call.params.getString("msg"),
                           .time = call.now};
    if (toAlliance && packet.alliance.empty()) return refusal("115299");
    if (highestLevel(lord, kHeadquarters) < item.getInt("lv_limit")) return refusal("102196");
    if (packet.total < std::max(toInt(limits[0]), packet.people) || packet.total > toInt(limits[1]) || packet.people < toInt(limits[2]) ||
        packet.people > toInt(limits[3]) || packet.message.size() > kLongestMessage)
        return refusal("88160006");
    if (isMuted(lord, call.now)) return refusal(kMuted);
    if (speaksTooFast(call)) return refusal(kTooFast);
    Price price;
    price.items[itemIds::kRedPacket] = 1;
    if (const char* why = useGold ? charge(lord, price, false, packet.total) : sendPaidPacket(lord, packet.total)) return refusal(why);

    Dictionary* reply = Dictionary::create();
    const Id id = openRedPacket(packet);
    say(toAlliance ? allianceChannel(packet.alliance) : countryChannel(packet.kingdom), lord, redPacketLine(id, packet));
    reply->set("uuid", id);
    reply->set("gold", goldOf(lord));
    if (!useGold) return reply;
    happened(lord, {Deed::usedItem, 1, itemIds::kRedPacket});
    reply->setObject(addItem(lord, itemIds::kRedPacket, 0), "itemObj");
    return reply;
}

// --- opening

// At least 1, at most twice the mean, and everybody who comes later still gets 1. The last takes the rest.
static int drawShare(const RedPacket& packet) {
    const int left = goldLeftIn(packet), waiting = packet.people - int(packet.shares.size());
    return waiting == 1 ? left : randomInt(1, std::clamp(2 * left / waiting - 1, 1, left - (waiting - 1)));
}

static Dictionary* packetFace(const Id& uid, const char* nameKey) {
    Dictionary* face = Dictionary::create();
    face->set("uid", uid);
    if (const Player* lord = lookAt(uid)) {
        face->set(nameKey, lord->name());
        face->set("pic", lord->section("user").getString("pic"));
        face->set("picV", lord->section("user").getInt("picVer"));
    }
    return face;
}

static Dictionary* packetReceipt(const RedPacket& packet, const Id& asker) {
    Dictionary* about = packetFace(packet.sender, "name");
    about->set("msg", packet.message);
    about->set("total", packet.total);
    about->set("totalPeople", packet.people);
    about->set("curPeople", int(packet.shares.size()));
    about->setObject(number(inMilliseconds(packet.time)), "time");
    Array* shares = Array::create();
    for (const RedPacket::Share& share : packet.shares) {
        Dictionary* line = packetFace(share.uid, "uName");
        line->set("gold", share.gold);
        line->setObject(number(std::floor(share.time)), "getTime");
        shares->addObject(line);
    }
    Dictionary* reply = Dictionary::create();
    reply->setObject(about, "redPack");
    reply->setObject(shares, "record");
    reply->set("recordGold", shareOf(packet, asker));
    reply->set("status", int(packetStatus(packet, asker)));
    return reply;
}

// Who comes late or twice sees the receipt.
static Dictionary* grabPacket(Call& call) {
    const Id id = call.params.getString("uuid");
    const RedPacket* packet = packetFor(call.player, id);
    if (!packet) return refusal("88160007");
    if (call.params.getBool("info") || packetStatus(*packet, call.player.uid) != kPacketOpen)
        return packetReceipt(*packet, call.player.uid);
    const int gold = drawShare(*packet);
    RedPacket& opened = edit(kRedPackets, id);
    opened.shares.push_back({call.player.uid, gold, call.now});
    give(call.player, {{Reward::kGold, 0, gold}});
    Dictionary* reply = packetReceipt(opened, call.player.uid);
    reply->set("getGold", gold);
    reply->set("gold", goldOf(call.player));
    return reply;
}

static Dictionary* tellPacketStatus(Call& call) {
    const RedPacket* packet = packetFor(call.player, call.params.getString("uid"));
    Dictionary* reply = Dictionary::create();
    reply->set("status", int(packet ? packetStatus(*packet, call.player.uid) : kPacketExpired));
    return reply;
}

static Dictionary* listClosedPackets(Call& call) {
    Array* records = Array::create();
    for (const Id& id : idsOf(kRedPackets)) {
        const RedPacket* packet = packetFor(call.player, id);
        if (!packet || packetStatus(*packet, call.player.uid) == kPacketOpen) continue;
        Dictionary* record = Dictionary::create();
        record->set("uid", id);
        record->set("server", packet->kingdom);
        record->set("status", int(packetStatus(*packet, call.player.uid)));
        records->addObject(record);
    }
    Dictionary* reply = Dictionary::create();
    reply->setObject(records, "records");
    return reply;
}

constexpr HandlerRow packetHandlers[] = {
    {"get.red.pack", grabPacket},
    {"redPackets.rvd.id", listClosedPackets},
    {"redPackets.status", tellPacketStatus},
    {"send.red.pack", sendPacket},
};

void addRedPacketRules(Rules& rules) {
    rules.add(packetHandlers);
    rules.add(EventRow{"redPacket.expire", expirePacket});
    rules.add(EventRow{"redPacket.unsent", returnPaidPackets});
    rules.add(EventRow{"redPacket.forget", [](const Dictionary& args, double) { erase(kRedPackets, args.getString("id")); }});
}

}  // namespace server
