// What is said in a new home's channels before its player comes, and the driver's words.
#include "channels.h"
#include "server/alliance/alliance.h"
#include "server/items/redPackets.h"
#include "server/reports/reports.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

struct SampleLine {
    const char* text;
    int post = chatPost::plain;
    const char* more = "";  // "key=value", for what it shares
};

// clang-format off
constexpr SampleLine stateLines[] = {
    {"Anyone else hear engines from the north last night?"},
    {"That was us. Two trucks, one road, no headlights."},
    {"Fuel for Steel, fair price. Write to me."},
    {"How do you all keep the Depot from overflowing?"},
    {"Spend it. The dead don't take savings."},
    {"New here. What do I build first?"},
    {"Farms, then walls, then everything else."},
    {"And join an alliance before your shield ends. Seriously."},
    {"Last Bastion has been founded. Join us.  (automatic message)", 1},
    {"He isn't joking. Mine ended at four in the morning."},
    {"The Capitol is quiet today. Too quiet.", chatPost::horn, "itemId=200011"},
    {"I got three Loudspeakers out of one crate. Expect noise."},
    {"The horde by the river has grown to level nine. Bring friends."},
    {"We brought friends. It ate them."},
    {"有人一起去打河边的尸群吗？我带了三百名步枪手。"},
    {"I can bring two hundred. Meet at the bridge in an hour."},
    {"The reward was a hammer and a wet map, but the company was good.", chatPost::chest},
    {"Seven days here, and the gate still holds. Look what I got for it.", chatPost::sevenDays},
    {"Draw of the day. I was after the wrench.", chatPost::lottery,
     "lotteryInfo=200201,2,0,0;200200,5,1,1;200205,1,2,0;200005,1,3,3;200,1,4,2;200201,1,5,0;200200,2,6,0;200010,1,7,0;200204,1,8,0;"},
    {"Is the Market open at night?"},
    {"Always. The owner doesn't sleep either."},
    {"Whoever left a crate of food at my gate: thank you."},
    {"周日州府见，别迟到。", chatPost::plain, "translationMsg=See you at the Capitol on Sunday. Don't be late."},
    {"Somebody is digging under the east road.", chatPost::horn, "itemId=200011"},
    {"Moles."},
    {"Moles don't wear boots."},
    {"My new rifle, and it only jams on Sundays.", chatPost::equipment},
    {"Rally on the city by the bridge in ten minutes, three places left.", chatPost::rally},
    {"I have written down how my city made it through the first winter, because three of you asked. We slept in the Headquarters, all of us, "
     "and burned the furniture from the top floor down. Every second day one truck went out for food, never the same road twice. We traded a "
     "generator for eleven sacks of beans and ate beans until April. When the horde came we switched off every light and waited, and it walked "
     "past us like a river. Nobody spoke for an hour. That is the whole secret: stay warm, stay quiet."},
    {"Printed, framed, hung over the bunk."},
    {"We married the generator's buyer to my sister."},
    {"Recruiting", chatPost::recruitment},
    {"Twelve farms, no roof. Priorities."},
    {"If you find a grey cat, her name is Colonel."},
    {"The Colonel is in my kitchen. She outranks me."},
    {"Scouts at tile 512 again. Wave at them."},
    {"Shields up before you sleep, people.", chatPost::horn, "itemId=200011"},
    {"Mine is up. My neighbour's isn't. Just saying."},
    {"Good."},
};
constexpr const char* allianceTalk[] = {
    "Morning. The wall stands, the coffee doesn't.",
    "Who took the last crate of Fuel from the warehouse?",
    "Me. I wrote it on the board. In very small letters.",
    "Helped everybody's queues. Tap mine too, please.",
    "Done.",
    "Done, twice, by accident.",
    "Their gatherers are back in our valley.",
    "Let them gather. Then let us gather.",
    "That is the plan, yes.",
    "I need two hundred men in my city tonight.",
    "Sending. They eat a lot, sorry.",
    "明天早上我在线，可以一起集结。",
    "Good, then we go at eight.",
    "Eight where I live, or where you live?",
    "Eight by the clock in the corner.",
    "The siege gun needs Alloy. Anybody?",
    "I have Alloy and no friends.",
};
// clang-format on
constexpr double kTwoDays = 2 * 86400;

static std::vector<const Player*> sampleTalkers(int kingdom) {
    std::vector<const Player*> lords = lookAtAll(kingdom);
    std::erase_if(lords, [](const Player* each) { return !each->isNeighbour(); });
    return lords;
}

static CCSafeObject<Dictionary> sampleAttachment(const SampleLine& line) {
    const std::string_view text = line.more;
    const size_t sign = text.find('=');
    if (sign == text.npos) return nullptr;
    return wireOf(std::string(text.substr(0, sign)).c_str(), std::string(text.substr(sign + 1)));
}

// The system's packets are marked as such in their receipt.
constexpr const char* kSystemPacket = "3000002|System";
static Id speakerOf(const Id& packetSender) { return packetSender.substr(0, packetSender.find('|')); }

static void keepSamplePacket(const ChatChannel& channel, const Id& sender, int taken, const std::vector<const Player*>& lords,
                             double time) {
    constexpr int kGold = 120, kShares = 3;
    RedPacket packet{
        .sender = sender, .kingdom = kFirstKingdom, .total = kGold, .people = kShares, .message = "For whoever is awake.", .time = time};
    for (int i = 0; i < taken; ++i) packet.shares.push_back({lords[20 + i]->uid, i == 0 ? 50 : 35, time + 40 + i * 25});
    keepLine(channel, speakerOf(sender), redPacketLine(openRedPacket(packet), packet), time);
}

// Reports that lords have anyway, told to the whole State.
static void keepSampleReports(const ChatChannel& channel, const std::vector<const Player*>& lords, const std::function<double()>& next) {
    const struct {
        int post, type;
        const char *text, *key;
    } shares[] = {{chatPost::battleReport, mailType::battle, "A good day.", "115279"},
                  {chatPost::scoutReport, mailType::scouting, "What my scouts have seen.", ""},
                  {chatPost::missileReport, mailType::missile, "Look up!", ""}};
    for (const auto& share : shares)
        for (const Player* lord : lords) {
            const std::vector<const StoredMail*> mails = mailsOf(lord->uid);
            const auto mail = std::ranges::find(mails, share.type, &StoredMail::type);
            if (mail == mails.end()) continue;
            const CCSafeObject<Dictionary> more = wireOf({{"reportUid", (*mail)->uid}, {"reportLang", share.key}});
            if (!shareReport(server::lord(lord->uid), (*mail)->uid, SharedWith::kingdom, *more)) {
                keepLine(channel, lord->uid, {.post = share.post, .text = share.text, .more = more}, next());
                break;
            }
        }
}

// Said once, for the first player who gets a sample.
static void fillStateChannel(int kingdom, const std::vector<const Player*>& lords, double now) {
    const ChatChannel channel = countryChannel(kingdom);
    const std::vector<const Alliance*> alliances = alliancesOf(kingdom);
    const size_t count = std::size(stateLines) + 6;
    double time = now - kTwoDays;
    const auto next = [&] { return time += kTwoDays / double(count + 1); };
    for (size_t i = 0; i < std::size(stateLines); ++i) {
        const SampleLine& sample = stateLines[i];
        ChatLine line{.post = sample.post, .text = sample.text, .more = sampleAttachment(sample)};
        Id sender = lords[(i * 7 + 3) % lords.size()]->uid;
        if (sample.post == chatPost::recruitment && !alliances.empty()) {
            sender = alliances[0]->leader();
            line.more = wireOf({{"allianceId", alliances[0]->uid}, {"inviteAlliance", alliances[0]->name}});
        }
        keepLine(channel, sender, line, next());
    }
    keepSampleReports(channel, lords, next);
    keepSamplePacket(channel, lords[5]->uid, 3, lords, next());
    keepSamplePacket(channel, kSystemPacket, 0, lords, next());
    keepSamplePacket(channel, lords[9]->uid, 1, lords, next());
}

static void fillAllianceChannel(const Alliance& alliance, const Id& player, double now) {
    const ChatChannel channel = allianceChannel(alliance.uid);
    std::vector<Id> members = alliance.uids();
    std::erase(members, player);
    const size_t count = std::size(allianceTalk) + 3;
    double time = now - kTwoDays / 2;
    const auto say = [&](size_t talker, const ChatLine& line) {
        keepLine(channel, members[talker % members.size()], line, time += kTwoDays / 2 / double(count + 1));
    };
    for (size_t i = 0; i < std::size(allianceTalk); ++i) say(i * 5 + 1, {.text = allianceTalk[i]});
    say(2, {.post = 2, .text = "115184", .more = wireOf("extra", "115184|Ashwalker|2|3")});
    say(4, {.text = "77000053_sanbuqujp20150921"});
    say(6, {.text = "You get used to the smell."});
}

static void giveSampleChat(Player& player, int, double now) {
    constexpr size_t kTalkers = 40;
    if (player.isNeighbour()) return;
    const std::vector<const Player*> lords = sampleTalkers(player.kingdom());
    if (lords.size() < kTalkers) return;
    if (isSilent(countryChannel(player.kingdom()))) fillStateChannel(player.kingdom(), lords, now);
    const Alliance* alliance = allianceOf(player);
    if (alliance && alliance->members.size() > 1 && isSilent(allianceChannel(alliance->uid)))
        fillAllianceChannel(*alliance, player.uid, now);
    for (size_t i : {30, 31}) player.list("chatShield").addObject(wireOf("other", lords[i]->uid));
    addItem(player, itemIds::kLoudspeaker, 3);
}

// --- the driver's words

static const char* orderSay(Order& order) {
    Player* sender = order.lordAt(0);
    if (!sender || order.wordsFrom(2).empty()) return sender ? "no text" : "no such lord";
    const Alliance* alliance = allianceOf(*sender);
    if (order.word(1) == "alliance" && !alliance) return "he is in no alliance";
    say(order.word(1) == "alliance" ? allianceChannel(alliance->uid) : countryChannel(sender->kingdom()),
        *sender,
        {.text = order.wordsFrom(2)});
    return nullptr;
}

static const char* orderHorn(Order& order) {
    Player* sender = order.lordAt(0);
    if (!sender) return "no such lord";
    addItem(*sender, itemIds::kLoudspeaker, 1);
    return blowHorn(*sender, order.wordsFrom(1), false);
}

static const char* orderPacket(Order& order) {
    const bool isSystem = order.word(0) == "system";
    Player* sender = isSystem ? nullptr : order.lordAt(0);
    const int gold = order.number(1), people = order.number(2, 2);
    if (!sender && !isSystem) return "no such lord";
    if (people < 1 || gold < people) return "each share needs gold";
    const RedPacket packet{.sender = isSystem ? Id(kSystemPacket) : sender->uid,
                           .kingdom = order.player.kingdom(),
                           .total = gold,
                           .people = people,
                           .time = order.now};
    order.answer = openRedPacket(packet);
    say(countryChannel(packet.kingdom), speakerOf(packet.sender), redPacketLine(order.answer, packet));
    return nullptr;
}

static const char* orderNotice(Order& order) {
    if (order.word(0).empty()) return "which text?";
    Array* arguments = Array::create();
    for (size_t i = 1; i < order.words.size(); ++i) arguments->addObject(wireOf({{"t", "v"}, {"v", order.words[i]}}));
    tell(order.player, "push.common.notice", wireOf({{"msgId", order.word(0)}, {"para", arguments}}));
    return nullptr;
}

constexpr WordRow chatWords[] = {
    {"horn", "LORD TEXT: he speaks to the whole State with a horn", orderHorn},
    {"notice", "KEY [ARGUMENT...]: a banner with that text", orderNotice},
    {"packet", "LORD|system GOLD [SHARES]: a red packet for the State", orderPacket},
    {"say", "LORD state|alliance TEXT: he speaks there", orderSay},
};

void addChatSamples(Rules& rules) {
    rules.add(chatWords);
    rules.add(SampleRow{giveSampleChat});
}

}  // namespace server
