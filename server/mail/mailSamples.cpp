// Mails to try the windows with: those of `--sample`, and the driver's.
#include "mailbox.h"
#include "rooms.h"
#include "server/chat/moderation.h"
#include "server/stateFile.h"
#include "server/stock.h"
#include "server/world/land.h"

namespace server::mailbox {

struct MailSample {
    int type;
    const char *title, *contents, *reward = "";
    const char *header = "{}", *detail = "{}";
    bool fromLord = false;
};

#define SAMPLE_ALLIANCE \
    R"("alliancename": "Iron Wolves", "learderName": "Mara", "curMember": 42, "maxMember": 50, "fightpower": 18450000, "allianceId": "sample")"

// clang-format off
constexpr MailSample mailSamples[] = {
    {mailType::system,       "2210022", "2210023|7"},
    {mailType::scouted,      "105523",  "105554", "", R"({"itemIdFlag": 1})"},
    {mailType::training,     "2210024", "2210025", "", "{}", R"({"expAdd": 1200, "genneral": {"generalId": "240020", "level": 5}})"},
    {mailType::scouting,     "",        "114005"},
    {mailType::welcome,      "2210020", "2210021", "food,0,1000|wood,0,1000|goods,200200,2"},
    {mailType::news,         "",        "Mara,Iron Wolves"},
    {mailType::palace,       "",        "2210026", "", "{}", R"({"explore": [{"t": 1, "time": 60, "itemId": "200200"}]})"},
    {mailType::studio,       "2210027", "2210028", "gold,0,50", R"({"reply": 1, "like": 1, "share": 1})"},
    {mailType::notice,       "2210029", "2210030|7"},
    {mailType::announcement, "102996",  "2210031", "gold,0,100|goods,200201,1", R"({"version": "1.0.0", "reply": 1})"},
    {mailType::invitation,   "",        "2210032", "", R"({"alliance": "Iron Wolves", "curMember": 42})", "{" SAMPLE_ALLIANCE "}", true},
    {mailType::application,  "2210033", "2210034", "", "{}", R"({"applicantName": "Dov", "applicantPic": "g026", "applicantPower": 48200})", true},
    {mailType::moveInvitation, "2210035", "", "", "{}", R"({"inviterName": "Mara", "message": "2210036"})", true},
    {mailType::kickOut,      "103783",  "2210037|Iron Wolves", "", R"({"alliance": "IW"})",
                             "{" SAMPLE_ALLIANCE R"(, "kickerName": "Mara", "dialog": "2210038"})", true},
    {mailType::gift,         "",        "For the long night.", "goods,200201,1", "{}", "{}", true},
    {mailType::purchase,     "",        "2210039|Mara|IW|2210040|4.99", "gold,0,500"},
    {mailType::leaderNotice, "77000015", "77000016", "", "{}", "{}", true},
    {mailType::officerApplication, "2210041", "", "", "{}", R"({"applicantName": "Dov", "officalType": 2, "allianceId": "sample"})", true},
    {mailType::prison,       "2210042", "78000162", "", "{}", R"({"ownerName": "Mara", "thrashNum": 5})"},
    {mailType::present,      "77770170", "77770171|gold,0,300"},
};
// clang-format on
#undef SAMPLE_ALLIANCE

// The sample lords of the player's kingdom, who are the senders; there may be none.
static std::vector<const Player*> sampleSenders(const Player& player, size_t most) {
    std::vector<const Player*> lords = lookAtAll(player.kingdom());
    std::erase_if(lords, [&](const Player* other) { return !other->isNeighbour() || other->uid == player.uid; });
    lords.resize(std::min(most, lords.size()));
    return lords;
}

static Mail mailOf(const MailSample& sample, const Player* sender) {
    Mail mail{sample.type, "", sample.title, sample.contents, sample.reward, readState(sample.header), readState(sample.detail)};
    if (sample.fromLord && sender) mail.fromUid = sender->uid;
    else if (sample.fromLord) mail.header->set("fromName", "Mara");
    return mail;
}

// The plain ones count their days, so that each can be told from the others.
static Mail numberedMail(const MailSample& sample, Player& receiver, const Player* sender, int number) {
    Mail mail = mailOf(sample, sender);
    if (sample.type == mailType::moveInvitation) mail.detail->set("targetPoint", nearestFree(cityOf(sender ? *sender : receiver), 2));
    if (sample.type == mailType::system || sample.type == mailType::notice)
        mail.contents = mailText(mail.contents.substr(0, mail.contents.find('|')), {std::to_string(number)});
    return mail;
}

static void giveSampleTalks(const Player& player, const std::vector<const Player*>& lords, double now) {
    constexpr const char* talk[] = {"Are you still holding the east wall?",
                                    "Barely. They came twice last night.",
                                    "I can spare two hundred riflemen until the weekend, if you feed them.",
                                    "Send them. I owe you.",
                                    "You owe me three times now."};
    for (int i = 0; i < 35; ++i) {
        const bool own = i % 2;
        put(player,
            {.type = own ? mailType::ownLine : mailType::line, .fromUid = lords[0]->uid, .contents = talk[i % std::size(talk)]},
            now - (40 - i) * 200,
            i < 33);
    }
    deliverLine(*lords[1], player, "你好，指挥官。今晚一起守城吗？", false, now - 600);
    const std::vector<const Player*> all = lookAtAll(player.kingdom());
    const auto moderator = std::ranges::find_if(all, [](const Player* each) { return isModerator(*each); });
    if (moderator != all.end())
        deliverLine(**moderator, player, "I am a moderator of this State. Write to me if somebody bothers you.", true, now - 500);
    const Id room = rooms::found(*lords[0], "Night watch", {player.uid, lords[1]->uid}, now - 400);
    rooms::say(room, *lords[0], "Who takes the first shift?", now - 390);
    rooms::say(room, *lords[1], "Not me again.", now - 380);
}

static void giveSampleMails(Player& player, int, double now) {
    if (player.isNeighbour()) return;
    const std::vector<const Player*> lords = sampleSenders(player, 3);
    const Player* sender = lords.empty() ? nullptr : lords[0];
    for (const MailSample& sample : mailSamples) {
        if (sample.type == mailType::welcome) continue;
        const int count = sample.type == mailType::system ? 45 : sample.type == mailType::notice ? 25 : 1;
        for (int i = 1; i <= count; ++i) {
            const StoredMail& mail =
                put(player, numberedMail(sample, player, sender, i), now - (count - i + 1) * 3600 + sample.type, i < count);
            // No alliance stands behind it: the HUD must not offer it.
            if (sample.type == mailType::invitation) findMail(player.uid, mail.uid)->deal = 1;
        }
    }
    if (lords.size() == 3) giveSampleTalks(player, lords, now);
    addItem(player, itemIds::kGiftBox, 5);
}

// --- the driver's words

static const char* orderMail(Order& order) {
    const auto sample = std::ranges::find(mailSamples, order.number(0, -1), &MailSample::type);
    if (sample == std::end(mailSamples)) return "no sample of that type";
    const std::vector<const Player*> lords = sampleSenders(order.player, 1);
    for (int i = 1; i <= std::min(order.number(1, 1), 1000); ++i)
        order.answer = sendMail(order.player.uid, numberedMail(*sample, order.player, lords.empty() ? nullptr : lords[0], i), order.now);
    return nullptr;
}

static const char* orderLine(Order& order) {
    Player* sender = order.lordAt(0);
    if (!sender) return "no such lord";
    if (const char* why = whyNotWrite(*sender, &order.player, order.wordsFrom(1), order.now)) return why;
    deliverLine(*sender, order.player, order.wordsFrom(1), false, order.now);
    return nullptr;
}

static const char* orderGift(Order& order) {
    Player* sender = order.lordAt(0);
    if (!sender) return "no such lord";
    if (!configRecord(order.word(1))->count()) return "no such item";
    deliverGift(*sender, order.player, order.number(1), 1, "For you.", order.now);
    return nullptr;
}

static const char* orderRoomLine(Order& order) {
    Player* sender = order.lordAt(0);
    if (!sender || sender->uid == order.player.uid) return "no such lord";
    if (order.wordsFrom(1).empty()) return "no text";
    for (const Id& room : rooms::roomsOf(order.player.uid))
        if (std::ranges::count(rooms::membersOf(room), sender->uid)) order.answer = room;
    if (order.answer.empty()) order.answer = rooms::found(*sender, "Night watch", {order.player.uid}, order.now);
    rooms::say(order.answer, *sender, order.wordsFrom(1), order.now);
    return nullptr;
}

constexpr WordRow mailWords[] = {
    {"gift", "LORD ITEM: he sends a gift", orderGift},
    {"mail", "TYPE [COUNT]: sample mails of that type come", orderMail},
    {"room", "LORD TEXT: he speaks in a room that both are in, a new one if need be", orderRoomLine},
    {"write", "LORD TEXT: he writes a line", orderLine},
};

void addSampleRules(Rules& rules) {
    rules.add(mailWords);
    rules.add(SampleRow{giveSampleMails});
}

}  // namespace server::mailbox
