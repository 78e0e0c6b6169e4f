// What members do to each other: ranks, posts, expelling, and a new leader.
#include "allianceStore.h"
#include "server/lord/profiles.h"
#include "server/mail/mail.h"
#include "server/stock.h"

namespace server::alliances {

static const Alliance::Member* memberMeant(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    return alliance ? alliance->member(call.params.getString("playerId")) : nullptr;
}

static const char* whyNotActOn(Call& call, RankType action) {
    if (const char* why = whyNoRight(call.player, action)) return why;
    const Alliance::Member* member = memberMeant(call);
    return !member ? kNoSuchMember : mayActOn(action, allianceRankOf(call.player), member->rank) ? nullptr : kNoAllianceRight;
}

static const char* whyNotAsLeader(Call& call) {
    if (!allianceOf(call.player)) return kNoAlliance;
    if (allianceRankOf(call.player) != kLeaderRank) return kNoAllianceRight;
    return memberMeant(call) && memberMeant(call)->uid != call.player.uid ? nullptr : kNoSuchMember;
}

static bool isPost(int post) { return post >= 1 && post <= kPostCount; }

static Dictionary* changeRank(Call& call) {
    const int rank = call.params.getInt("rank"), post = call.params.getInt("offical");
    const Alliance::Member* member = memberMeant(call);
    if (const char* why = post ? whyNotAsLeader(call) : whyNotActOn(call, member && rank > member->rank ? RANK_UP : RANK_DOWN))
        return refusal(why);
    if (post ? !isPost(post) || rank != kOfficerRank : rank != member->rank + 1 && rank != member->rank - 1) return refusal(kOdd);
    Alliance& alliance = change(*allianceOf(call.player));
    setRank(alliance, member->uid, rank, post);
    tellAllianceChanged(alliance);
    return done();
}

static bool asksForPost(const StoredMail* mail, const Alliance& alliance) {
    return mail && mail->type == mailType::officerApplication && !mail->deal && mail->detail &&
           mail->detail->getString("allianceId") == alliance.uid && alliance.member(mail->fromUid);
}

bool isPostWanted(const Alliance& alliance) {
    return std::ranges::any_of(mailsOf(alliance.leader()), [&](const StoredMail* mail) { return asksForPost(mail, alliance); });
}

static Dictionary* decideOnPost(Call& call) {
    enum { kAccept = 1, kRefuse = 2, kDismiss = 4 };
    if (const char* why = whyNotAsLeader(call)) return refusal(why);
    Alliance& alliance = change(*allianceOf(call.player));
    const Alliance::Member& member = *memberMeant(call);
    const int decision = call.params.getInt("operateType"), post = call.params.getInt("officalType");
    if (call.params.getString("allianceId") != alliance.uid || !isPost(post)) return refusal(kOdd);
    if (decision == kDismiss) {
        if (member.post != post) return refusal("alliance_not_his_post");
        setRank(alliance, member.uid, member.rank);
    } else if (decision == kAccept || decision == kRefuse) {
        StoredMail* mail = findMail(call.player.uid, call.params.getString("uid"));
        if (!asksForPost(mail, alliance) || mail->fromUid != member.uid || mail->detail->getInt("officalType") != post)
            return refusal("alliance_no_application");
        mail->deal = mail->rewardStatus = 1;
        if (decision == kAccept) setRank(alliance, member.uid, kOfficerRank, post);
        constexpr int kFirstPost = 77000032;  // the text of its name
        const std::string answer = decision == kAccept ? mailText("105741", {"alliance_your_office", std::to_string(kFirstPost + post - 1)})
                                                       : mailText("alliance_refused_you", {call.player.name()});
        const char* title = decision == kAccept ? "114124" : "114128";
        sendMoreOf(member.uid, {.title = title, .contents = answer, .causer = call.player.uid}, turnTime());
    } else return refusal(kOdd);
    tellAllianceChanged(alliance);
    return wireOf({{"officalType", post}, {"playerId", member.uid}, {"operateType", decision}, {"rank", member.rank}});
}

static Dictionary* kick(Call& call) {
    if (const char* why = whyNotActOn(call, KICK)) return refusal(why);
    const Alliance& alliance = *allianceOf(call.player);
    const Id uid = memberMeant(call)->uid;
    if (isInRegency(alliance) && alliance.regency.elders.contains(uid)) return refusal(kInRegency);
    expel(lord(uid), call.player);
    return done();
}

// The one of the two who didn't do it.
static void tellOfLeader(const Id& uid, const Alliance& alliance, const Player& causer, const char* news = "alliance_leads") {
    const Mail letter{
        .title = "114117", .contents = mailText(news, {lookAt(alliance.leader())->name(), alliance.name}), .causer = causer.uid};
    sendMoreOf(uid, letter, turnTime());
}

static Dictionary* handOver(Call& call) {
    if (const char* why = whyNotAsLeader(call)) return refusal(why);
    Alliance& alliance = change(*allianceOf(call.player));
    setLeader(alliance, call.params.getString("playerId"));
    tellOfLeader(alliance.leader(), alliance, call.player);
    return wireOf(
        {{"alliance", describeAlliance(alliance, call.player)}, {"oldLeaderId", call.player.uid}, {"oldLeaderRank", kLowestRank}});
}

// Whoever was there before the regent, or had a rank, stays.
static void beginRegency(Alliance& alliance, const Id& regent) {
    Alliance::Regency& regency = alliance.regency;
    if (!isInRegency(alliance)) regency = {.absent = alliance.leader()};
    regency.since = turnTime();
    regency.regent = regent;
    regency.rank = alliance.member(regent)->rank;
    for (const Alliance::Member& each : alliance.members)
        if (each.rank > kLowestRank || each.since <= alliance.member(regent)->since) regency.elders.insert(each.uid);
}

static void endRegency(Player& lord, double) {
    const Alliance* alliance = allianceOf(lord);
    if (!alliance || alliance->regency.absent != lord.uid || !isInRegency(*alliance)) return;
    const Id regent = alliance->leader();
    const Alliance::Regency ended = alliance->regency;
    setLeader(change(*alliance), lord.uid);
    if (alliance->member(ended.regent)) setRank(change(*alliance), ended.regent, ended.rank);
    for (const Id& uid : {regent, lord.uid}) tellOfLeader(uid, *alliance, lord, "alliance_leads_again");
}

// Sample lords lead no alliance but their own.
static bool comes(const Alliance::Member& member) {
    const Player& lord = *lookAt(member.uid);
    return turnTime() - lastSeen(lord) < kLeaderAwayLimit && (member.rank == kLeaderRank || !lord.isNeighbour());
}

// Of those who still come, one with the highest rank follows a leader who stays away.
static bool isNext(const Alliance& alliance, int rank) {
    return std::ranges::none_of(alliance.members, [rank](const Alliance::Member& each) { return each.rank > rank && comes(each); });
}

static Dictionary* takeOver(Call& call) {
    const int rank = allianceRankOf(call.player);
    if (!rank) return refusal(kNoAlliance);
    if (rank == kLowestRank || rank == kLeaderRank) return refusal(kNoAllianceRight);
    Alliance& alliance = change(*allianceOf(call.player));
    if (call.now - lastSeen(*lookAt(alliance.leader())) < kLeaderAwayLimit) return refusal("alliance_leader_is_here");
    if (!isNext(alliance, rank)) return refusal("alliance_officer_is_here");
    if (const char* why = chargeGold(call.player, switchOf("alliance_cost", "k7"))) return refusal(why);
    const Id former = alliance.leader();
    beginRegency(alliance, call.player.uid);
    setLeader(alliance, call.player.uid);
    tellOfLeader(former, alliance, call.player);
    return wireOf({{"alliance", describeAlliance(alliance, call.player)}, {"gold", goldOf(call.player)}});
}

// Who stands above the lowest rank may take over from a leader who stays away. If all of those do too, the oldest member who still comes is
// raised, but nobody who has joined since.
static void raiseDeputies(double now) {
    for (const Alliance* alliance : alliancesOf(0)) {
        const auto isDeputy = [&](const Alliance::Member& member) { return member.rank > kLowestRank && comes(member); };
        const auto oldest = std::ranges::find_if(
            alliance->members, [&](const Alliance::Member& member) { return comes(member) && now - member.since >= kLeaderAwayLimit; });
        if (oldest == alliance->members.end() || std::ranges::any_of(alliance->members, isDeputy)) continue;
        const Id uid = oldest->uid;
        setRank(change(*alliance), uid, kLowestRank + 1);
        tellAllianceChanged(*alliance);
        sendMail(uid, {.title = "alliance_deserted", .contents = "alliance_deputy"}, now);
    }
}

constexpr HandlerRow rankHandlers[] = {
    {"al.kick", kick},
    {"al.leader.replace", takeOver},
    {"al.leader.trans", handOver},
    {"al.offical.process", decideOnPost},
    {"al.setrank", changeRank},
};

void addRankRules(Rules& rules) {
    rules.add(rankHandlers);
    rules.add(CalendarRow{raiseDeputies});
    rules.add(PresenceRow{endRegency});
}

}  // namespace server::alliances
