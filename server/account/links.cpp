#include "links.h"
#include "notices.h"
#include "records/account/accountKinds.h"
#include "secrets.h"
#include "server/mail/mail.h"
#include "server/net/address.h"
#include "server/signature.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"

namespace server {

constexpr Kind<Id> kLinkOwners{"link"};            // uids, by "facebook:ID"
constexpr Kind<std::string> kProofs{"linkProof"};  // digests, likewise; `kForUs` ends that of a token which holds for this server alone
constexpr char kForUs = '!';

Dictionary* gameOf(Player& owner) {
    Dictionary* who = wireOf({{"gameUserName", owner.name()}, {"gameUserLevel", owner.section("user").getInt("level")}});
    if (isBanned(owner)) return merged(refusal("E100200"), who);
    return merged(who,
                  wireOf({{"gameUid", owner.uid},
                          {"ip", serverAddress.host},
                          {"port", std::to_string(serverAddress.port)},
                          {"zone", kingdoms[owner.kingdom() - 1].zone},
                          {"uuid", newSecret(owner)}}));
}

bool rewardFirstLink(Player& player) {
    Dictionary& user = player.section("user");
    if (user.getBool("bindFlag")) return false;
    user.set("bindFlag", true);
    sendMail(player.uid,
             {.title = "first_link_title", .contents = "first_link_text", .reward = mailRewardText({{Reward::kGold, 0, 200}})},
             turnTime());
    return true;
}

void link(Player& player, const AccountKind& kind, const std::string& id, const std::string& name) {
    edit(kLinkOwners, fmt::format("{}:{}", kind.idField, id)) = player.uid;
    player.section("user").set(kind.idField, id);
    player.section("user").set(kind.nameField, name.substr(0, 64));
    if (!rewardFirstLink(player)) sendMoreOf(player.uid, {.title = "first_link_title", .contents = "next_link_text"}, turnTime());
}

std::string linkedIdOf(const Player& player, const AccountKind& kind) { return player.section("user").getString(kind.idField); }

Id ownerOfLink(const AccountKind& kind, const std::string& id) {
    const Id* owner = read(kLinkOwners, fmt::format("{}:{}", kind.idField, id));
    return owner ? *owner : "";
}

static std::string digestOf(const std::string& token) {
    const bool isForUs = !serverAddress.key.empty() && token.starts_with(serverAddress.key + ":");
    return sha256Of(token) + (isForUs ? std::string(1, kForUs) : "");
}

// Accounts linked by older clients are kept with the digest of a token for all servers, from which ours is made.
static bool isTokenOf(const std::string& proof, const std::string& token) {
    return isSameSecret(digestOf(token), proof) || (!proof.ends_with(kForUs) && isSameSecret(token, tokenFor(serverAddress.key, proof)));
}

static std::string doorOf(const std::string& account, const Id& asker) { return account + " " + asker; }

bool provesAccount(const std::string& account, const std::string& token, const Id& asker) {
    constexpr size_t kLongest = 200;
    if (const std::string* first = read(kProofs, account)) {
        const std::string door = doorOf(account, asker);
        if (isLocked(door)) return false;
        const bool isRight = isTokenOf(*first, token);
        if (isRight) forgetGuesses(door);
        else countGuess(door);
        return isRight;
    }
    const Id* owner = read(kLinkOwners, account);
    if (!lookAt(asker) || token.empty() || account.size() > kLongest || (owner && *owner != asker)) return false;
    if (owner) edit(kProofs, account) = digestOf(token);  // linked before there were proofs
    return true;
}

static void unlink(Player& player, const AccountKind& kind) {
    Dictionary& user = player.section("user");
    const std::string account = fmt::format("{}:{}", kind.idField, user.getString(kind.idField));
    erase(kLinkOwners, account);
    erase(kProofs, account);
    for (const char* field : {kind.idField, kind.nameField}) user.removeObjectForKey(field);
}

// What tells of other players comes last: only who proves the account may hear it.
static Dictionary* useOutsideAccount(Call& call) {
    enum { kChange = 2, kMove = 4 };
    const auto kind = std::ranges::find_if(accountKinds, [&](auto& each) { return !call.params.getString(each.idField).empty(); });
    if (kind == std::end(accountKinds)) return refusal("link_unproved");
    const std::string id = call.params.getString(kind->idField), key = fmt::format("{}:{}", kind->idField, id);
    const int type = call.params.getInt("optType");
    const Id* found = read(kLinkOwners, key);
    if (type == kChange && !found) return wireOf("status", 0);  // only who links it proves that it is his
    if (!provesAccount(key, call.params.getString("accessToken"), call.player.uid))
        return refusal(isLocked(doorOf(key, call.player.uid)) ? "link_locked" : "link_unproved");

    Player* owner = found ? findLord(*found) : nullptr;
    if (owner && (type == kChange || owner->uid != call.player.uid)) {
        if (type != kMove) return gameOf(*owner);
        unlink(*owner, *kind);
    }
    if (type == kChange) return wireOf("status", 0);
    if (const std::string other = call.player.section("user").getString(kind->idField); !other.empty() && other != id)
        return refusal("link_kind_taken");
    edit(kProofs, key) = digestOf(call.params.getString("accessToken"));
    link(call.player, *kind, id, call.params.getString(kind->nameField));
    return wireOf("status", 0);
}

static Dictionary* unlinkAccount(Call& call) {
    const std::string type = call.params.getString("type"), code = type == "4" ? "2" : type;
    const auto kind = std::ranges::find_if(accountKinds, [&](auto& each) { return code == each.cancelCode; });
    if (kind == std::end(accountKinds) || call.player.section("user").getString(kind->idField).empty()) return refusal("101292");
    unlink(call.player, *kind);
    return Dictionary::create();
}

// Older servers kept proofs of accounts that nobody had linked, which shut out their owners.
static void dropIdleProofs(double) {
    for (const std::string& account : idsOf(kProofs))
        if (!read(kLinkOwners, account)) erase(kProofs, account);
}

void addLinkRules(Rules& rules) {
    static constexpr HandlerRow handlers[] = {{"bind.cancel", unlinkAccount}, {"user.bind", useOutsideAccount}};
    rules.add(handlers);
    rules.add(MendRow{"idle proofs", dropIdleProofs});
}

}  // namespace server
