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
    if (post ? !isPost(post) || rank != kOfficerRank : rank != member->rank + 1 && rank != member->rank - 1) return refusal(kOddRequest);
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
    if (call.params.getString("allianceId") != alliance.uid || !isPost(post)) return refusal(kOddRequest);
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
        sendMoreOf(member.uid, {.title = title, .contents = answer}, turnTime());
    } else return refusal(kOddRequest);
    tellAllianceChanged(alliance);
    return wireOf({{"officalType", post}, {"playerId", member.uid}, {"operateType", decision}, {"rank", member.rank}});
}

static Dictionary* kick(Call& call) {
    if (const char* why = whyNotActOn(call, KICK)) return refusal(why);
    expel(lord(memberMeant(call)->uid), call.player);
    return done();
}

// The one of the two who didn't do it.
static void tellOfLeader(const Id& uid, const Alliance& alliance) {
    const Mail letter{.title = "114117", .contents = mailText("alliance_leads", {lookAt(alliance.leader())->name(), alliance.name})};
    sendMoreOf(uid, letter, turnTime());
}

static Dictionary* handOver(Call& call) {
    if (const char* why = whyNotAsLeader(call)) return refusal(why);
    Alliance& alliance = change(*allianceOf(call.player));
    setLeader(alliance, call.params.getString("playerId"));
    tellOfLeader(alliance.leader(), alliance);
    return wireOf(
        {{"alliance", describeAlliance(alliance, call.player)}, {"oldLeaderId", call.player.uid}, {"oldLeaderRank", kLowestRank}});
}

static Dictionary* takeOver(Call& call) {
    const int rank = allianceRankOf(call.player);
    if (!rank) return refusal(kNoAlliance);
    if (rank == kLowestRank || rank == kLeaderRank) return refusal(kNoAllianceRight);
    Alliance& alliance = change(*allianceOf(call.player));
    if (call.now - lastSeen(*lookAt(alliance.leader())) < kLeaderAwayLimit) return refusal("alliance_leader_is_here");
    if (const char* why = chargeGold(call.player, switchOf("alliance_cost", "k7"))) return refusal(why);
    const Id former = alliance.leader();
    setLeader(alliance, call.player.uid);
    tellOfLeader(former, alliance);
    return wireOf({{"alliance", describeAlliance(alliance, call.player)}, {"gold", goldOf(call.player)}});
}

constexpr HandlerRow rankHandlers[] = {
    {"al.kick", kick},
    {"al.leader.replace", takeOver},
    {"al.leader.trans", handOver},
    {"al.offical.process", decideOnPost},
    {"al.setrank", changeRank},
};

void addRankRules(Rules& rules) { rules.add(rankHandlers); }

}  // namespace server::alliances
