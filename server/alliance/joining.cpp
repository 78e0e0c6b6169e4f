// The ways in and out: applications, invitations, leaving, and invitations to move.
#include "allianceStore.h"
#include "server/chat/moderation.h"
#include "server/city/city.h"
#include "server/lord/commander.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "server/payment/monthCards.h"
#include "server/stock.h"
#include "server/texts.h"
#include "server/world/land.h"

namespace server::alliances {

constexpr double kSampleLordsAnswerAfter = 60, kInvitationLasts = 3 * 86400;
constexpr const char *kUnfit = "170396", *kNoApplication = "alliance_no_application";

static bool hasRoom(const Alliance& alliance) { return int(alliance.members.size()) < placesOf(alliance); }

static bool hasMonthCard(Player& lord) { return std::max(cardEnd(lord, kSupplyCard), cardEnd(lord, kBenefitCard)) > turnTime(); }

static bool meets(Player& lord, const Alliance::Conditions& conditions) {
    return highestLevel(lord, kHeadquarters) >= conditions.level && totalPowerOf(lord) >= conditions.power &&
           (!conditions.monthCard || hasMonthCard(lord));
}

const char* whyNotAtOnce(Player& lord, const Alliance& alliance) {
    if (!hasRoom(alliance)) return kFull;
    if (!alliance.isOpen) return "alliance_closed";
    return meets(lord, alliance.whileOpen) ? nullptr : kUnfit;
}

std::vector<const Alliance*> alliancesThatTake(Player& lord, const std::string& country) {
    std::vector<const Alliance*> found = alliancesOf(lord.kingdom());
    std::erase_if(found, [&](const Alliance* alliance) { return whyNotAtOnce(lord, *alliance); });
    found = strongestFirst(found);
    const std::string code = country == "CN" || country == "TW" ? "zh" : languageCodeOf(lord);
    for (auto& [id, record] : *configGroup("language"))
        if (auto* language = dynamic_cast<Dictionary*>(record); language && language->getString("lang_ma") == code)
            std::ranges::stable_partition(found, [&](const Alliance* each) { return each->language == language->getString("lang_id"); });
    return found;
}

static Dictionary* newsOfJoining(Player& lord, const Alliance& alliance) {
    return wireOf({{"alliance", describeAlliance(alliance, lord)}, {"gold", goldOf(lord)}});
}

// Answers what he is told of it.
static Dictionary* admit(Player& lord, const Alliance& alliance, const Id& causer) {
    joinAlliance(lord, alliance.uid, kLowestRank, causer);
    if (!lord.state->has("_joinPaid")) addGold(lord, kFirstJoinGold);
    lord.state->set("_joinPaid", true);
    return newsOfJoining(lord, alliance);
}

static Dictionary* allianceCard(const Alliance& alliance) {  // in mails
    Dictionary* card =
        wireOf({{"allianceId", alliance.uid}, {"alliancename", alliance.name}, {"learderName", lookAt(alliance.leader())->name()}});
    setAll(*card, {{"curMember", alliance.members.size()}, {"maxMember", placesOf(alliance)}, {"fightpower", powerOf(alliance)}});
    setAll(*card, {{"iconAlliance", alliance.flag}, {"allianceLang", alliance.language}});
    return card;
}

// --- applications

static void tellOfApplicant(const Alliance& alliance, const Id& applicant, int added, const Id& causer) {
    std::vector<Id> officers = alliance.uids(kOfficerRank);
    std::erase(officers, causer);
    tell(officers, "push.al.apply", wireOf({{"u", applicant}, {"add", added}}));
    tellAllianceChanged(alliance);
}

static Dictionary* applicantCard(const Player& lord) {
    return wireOf({{"applicantId", lord.uid},
                   {"applicantName", lord.name()},
                   {"applicantPic", lord.section("user").getString("pic", "g044")},
                   {"applicantPower", totalPowerOf(lord)}});
}

void fileApplication(const Player& lord, const Alliance& alliance) {
    change(alliance).applicants.push_back(lord.uid);
    const Mail mail{
        .type = mailType::application, .fromUid = lord.uid, .title = "2210033", .contents = "2210034", .detail = applicantCard(lord)};
    for (const Id& officer : alliance.uids(kOfficerRank))
        if (!lookAt(officer)->isNeighbour() && !hasBlocked(*lookAt(officer), lord.uid)) sendMail(officer, mail, turnTime());
    tellOfApplicant(alliance, lord.uid, 1, lord.uid);
    if (lookAt(alliance.leader())->isNeighbour())
        at(turnTime() + kSampleLordsAnswerAfter,
           "alliance.application",
           wireOf({{"alliance", alliance.uid}, {"uid", lord.uid}}),
           fmt::format("alliance.application.{}.{}", alliance.uid, lord.uid));
}

void applyForPost(Player& member, int post) {
    const Alliance& alliance = *allianceOf(member);
    Dictionary* detail = merged(applicantCard(member), wireOf({{"officalType", post}, {"allianceId", alliance.uid}}));
    sendMail(
        alliance.leader(), {.type = mailType::officerApplication, .fromUid = member.uid, .title = "2210041", .detail = detail}, turnTime());
}

static bool hasApplied(const Id& lord, const Alliance& alliance) { return std::ranges::count(alliance.applicants, lord); }

static const char* whyNoApplication(Player& lord, const Alliance& alliance) {
    if (!hasRoom(alliance)) return kFull;
    return alliance.isOpen || meets(lord, alliance.whileClosed) ? nullptr : kUnfit;
}

static Dictionary* apply(Call& call) {
    Player& lord = call.player;
    const bool atOnce = call.params.getInt("applyType") == 0;
    const Id wanted = call.params.getString("allianceId");
    if (const Alliance* own = allianceOf(lord)) {
        if (!atOnce || (!wanted.empty() && wanted != own->uid)) return refusal(kHasAlliance);
        return merged(newsOfJoining(lord, *own), wireOf("join", true));  // only the answer was lost
    }
    if (isGuest(lord)) return refusal(kNotAsGuest);
    const Alliance* alliance = findAlliance(wanted);
    if (atOnce && wanted.empty()) {
        const auto open = alliancesThatTake(lord, call.params.getString("language"));
        if (open.empty()) return refusal("alliance_none_open");
        alliance = open.front();
    }
    if (!alliance || alliance->kingdom != lord.kingdom()) return refusal(kNoAlliance);
    if (const char* why = atOnce ? whyNotAtOnce(lord, *alliance) : whyNoApplication(lord, *alliance)) return refusal(why);
    if (atOnce) return merged(admit(lord, *alliance, lord.uid), wireOf("join", true));
    if (!hasApplied(lord.uid, *alliance)) fileApplication(lord, *alliance);  // else its answer was lost
    return wireOf("join", false);
}

void settleApplicationMails(const Alliance& alliance, const Id& applicant) {
    for (const Id& officer : alliance.uids(kOfficerRank))
        for (const StoredMail* mail : mailsOf(officer))
            if (mail->type == mailType::application && mail->fromUid == applicant && !mail->deal) findMail(officer, mail->uid)->deal = 1;
}

static void dropApplication(const Alliance& alliance, const Id& applicant, const Id& causer) {
    std::erase(change(alliance).applicants, applicant);
    settleApplicationMails(alliance, applicant);
    tellOfApplicant(alliance, applicant, 0, causer);
}

void tellRefused(const Id& applicant, const Alliance& alliance, const char* title, const char* why) {
    sendMoreOf(applicant, {.title = title, .contents = mailText(why, {alliance.name})}, turnTime());
    tell(applicant, "push.al.refuse", wireOf("allianceId", alliance.uid));
}

static Dictionary* withdraw(Call& call) {
    const Alliance* alliance = findAlliance(call.params.getString("allianceId"));
    if (alliance && hasApplied(call.player.uid, *alliance)) dropApplication(*alliance, call.player.uid, call.player.uid);
    return done();
}

static const char* acceptApplicant(const Alliance& alliance, const Id& applicant, const Id& officer) {
    if (!hasRoom(alliance)) return kFull;
    if (homeKingdomOf(*lookAt(applicant)) != alliance.kingdom) return kNoSuchLord;
    Dictionary* news = admit(lord(applicant), alliance, officer);
    leaveWord(applicant, "push.al.join", news);
    return nullptr;
}

static Dictionary* renewedJoining(Player& lord) {
    const Alliance* alliance = allianceOf(lord);
    return alliance ? newsOfJoining(lord, *alliance) : nullptr;
}

static Dictionary* answerApplication(Call& call, bool accepts) {
    if (const char* why = whyNoRight(call.player, INVITE)) return refusal(why);
    const Alliance& alliance = *allianceOf(call.player);
    const Id applicant = call.params.getString("playerId");
    if (!hasApplied(applicant, alliance)) return refusal(kNoApplication);
    if (!accepts) {
        dropApplication(alliance, applicant, call.player.uid);
        tellRefused(applicant, alliance, "114128", "alliance_refused_you");
    } else if (const char* why = acceptApplicant(alliance, applicant, call.player.uid)) return refusal(why);
    return done();
}

static void acceptAsSampleLord(const Dictionary& args, double) {
    const Alliance* alliance = findAlliance(args.getString("alliance"));
    if (alliance && lookAt(alliance->leader())->isNeighbour() && hasApplied(args.getString("uid"), *alliance))
        acceptApplicant(*alliance, args.getString("uid"), alliance->leader());
}

// --- invitations

void sendInvitation(Player& sender, const Player& receiver) {
    const Alliance& alliance = *allianceOf(sender);
    const Dictionary& user = sender.section("user");
    Mail mail{.type = mailType::invitation, .fromUid = sender.uid, .contents = "2210032"};
    mail.header = wireOf({{"alliance", alliance.name}, {"curMember", alliance.members.size()}});
    mail.detail = merged(
        allianceCard(alliance),
        wireOf({{"inviteName", sender.name()}, {"invitePic", user.getString("pic", "g044")}, {"invitePicVer", user.getInt("picVer")}}));
    const Id uid = sendMail(receiver.uid, mail, turnTime());
    if (receiver.isNeighbour())
        at(turnTime() + kSampleLordsAnswerAfter, "alliance.invitation", wireOf({{"uid", receiver.uid}, {"mailId", uid}}));
}

static const Alliance* invitingAlliance(const StoredMail* mail) {
    const bool holds = mail && mail->type == mailType::invitation && !mail->deal && turnTime() - mail->time <= kInvitationLasts;
    return holds && mail->detail ? findAlliance(mail->detail->getString("allianceId")) : nullptr;
}

static Dictionary* invite(Call& call) {
    if (!allianceOf(call.player)) return refusal(kNoAlliance);
    if (!hasRight(call.player, INVITE)) return refusal("115272");
    const Alliance& alliance = *allianceOf(call.player);
    const Player* other = lookAt(call.params.getString("playerId"));
    if (!other || homeKingdomOf(*other) != alliance.kingdom) return refusal(kNoSuchLord);
    if (hasBlocked(*other, call.player.uid)) return refusal("friend_blocked");
    if (allianceOf(*other)) return refusal("alliance_lord_has_one");
    if (!hasRoom(alliance)) return refusal(kFull);
    if (std::ranges::count(mailsOf(other->uid), &alliance, invitingAlliance)) return refusal("alliance_invited_already");
    sendInvitation(call.player, *other);
    return done();
}

static Dictionary* acceptInvitation(Call& call) {
    if (allianceOf(call.player)) return refusal(kHasAlliance);
    if (isGuest(call.player)) return refusal(kNotAsGuest);
    StoredMail* mail = findMail(call.player.uid, call.params.getString("mailId"));
    const Alliance* alliance = invitingAlliance(mail);
    if (!alliance || alliance->kingdom != call.player.kingdom()) return wireOf("resultCode", "E100070");
    if (!hasRoom(*alliance)) return refusal(kFull);
    mail->deal = 1;
    Dictionary* news = admit(call.player, *alliance, call.player.uid);
    return wireOf({{"allianceInfo", news}, {"gold", goldOf(call.player)}});
}

static Dictionary* refuseMail(Call& call, int type) {
    StoredMail* mail = findMail(call.player.uid, call.params.getString("mailId"));
    if (!mail || mail->type != type) return refusal("E100070");
    mail->deal = 1;
    return done();
}

static Dictionary* inviteToMove(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance || alliance->uid != call.params.getString("allianceId")) return refusal(kNoAlliance);
    if (allianceRankOf(call.player) < kMovesMembersFromRank) return refusal(kNoAllianceRight);
    const Id target = call.params.getString("targetUid");
    if (target == call.player.uid) return refusal("115294");
    if (!alliance->member(target)) return refusal(kNoSuchMember);
    if (hasBlocked(*lookAt(target), call.player.uid)) return refusal("friend_blocked");
    if (lookAt(target)->kingdom() != call.player.kingdom()) return refusal("invite_move_abroad");
    const Place wanted{call.player.kingdom(), call.params.getInt("targetPoint", cityOf(call.player).index)};
    if (!worldGrid::isIndex(wanted.index)) return refusal("170345");
    // A city takes four tiles, and the officer has seen only one of them.
    const int point = isFree(wanted, 2, cityOf(*lookAt(target)).index) ? wanted.index : nearestFree(wanted, 2);
    if (!point) return refusal("170345");
    const Dictionary& user = call.player.section("user");
    Dictionary* detail = wireOf({{"inviterUid", call.player.uid},
                                 {"inviterName", call.player.name()},
                                 {"inviteeUid", target},
                                 {"inviteeName", lookAt(target)->name()},
                                 {"message", "2210036"},
                                 {"targetPoint", point},
                                 {"serverId", call.player.kingdom()}});
    setAll(*detail, {{"pic", user.getString("pic")}, {"picVer", user.getInt("picVer")}});
    sendMail(target, {.type = mailType::moveInvitation, .fromUid = call.player.uid, .title = "2210035", .detail = detail}, call.now);
    return done();
}

// --- going

void expel(Player& member, Player& officer) {
    const Alliance& alliance = *allianceOf(member);
    const Dictionary& user = officer.section("user");
    leaveAlliance(member, officer.uid);
    leaveWord(member.uid, "push.al.leave", done());
    Mail mail{.type = mailType::kickOut, .fromUid = officer.uid, .title = "103783", .contents = mailText("2210037", {alliance.name})};
    mail.header = wireOf("alliance", alliance.name);
    mail.detail = merged(allianceCard(alliance),
                         wireOf({{"kickerName", officer.name()},
                                 {"kickerPic", user.getString("pic")},
                                 {"kickerPicVer", user.getInt("picVer")},
                                 {"dialog", "2210038"}}));
    sendMail(member.uid, mail, turnTime());
}

// Whoever has joined another one since then would be taken out of that by his client.
static Dictionary* renewedExpulsion(Player& lord) { return allianceOf(lord) ? nullptr : done(); }

static Dictionary* leave(Call& call) {
    if (const char* why = whyNoRight(call.player, QUIT)) return refusal(why);
    if (allianceRankOf(call.player) == kLeaderRank) return refusal("115249");
    leaveAlliance(call.player, call.player.uid);
    return done();
}

static Dictionary* dismiss(Call& call) {
    if (const char* why = whyNoRight(call.player, DISSOLVE)) return refusal(why);
    if (allianceOf(call.player)->members.size() > 1) return refusal("115249");
    dissolve(*allianceOf(call.player));
    return done();
}

constexpr HandlerRow joiningHandlers[] = {
    {"al.acceptapply", [](Call& call) { return answerApplication(call, true); }},
    {"al.acceptinvite", acceptInvitation},
    {"al.apply", apply},
    {"al.cancelapply", withdraw},
    {"al.dismiss", dismiss},
    {"al.invite", invite},
    {"al.invite.move", inviteToMove},
    {"al.invite.move.refuse", [](Call& call) { return refuseMail(call, mailType::moveInvitation); }},
    {"al.leave", leave},
    {"al.refuseapply", [](Call& call) { return answerApplication(call, false); }},
    {"al.refuseinvite", [](Call& call) { return refuseMail(call, mailType::invitation); }},
};

void addJoiningRules(Rules& rules) {
    rules.add(joiningHandlers);
    rules.add(LateWordRow{"push.al.join", renewedJoining});
    rules.add(LateWordRow{"push.al.leave", renewedExpulsion});
    rules.add(EventRow{"alliance.application", acceptAsSampleLord});
    rules.add(EventRow{"alliance.invitation",
                       [](const Dictionary& args, double now) { handle(lord(args.getString("uid")), "al.acceptinvite", args, now); }});
}

}  // namespace server::alliances
