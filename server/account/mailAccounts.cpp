// The game's own accounts: an e-mail address with a password, by which a player finds his game on any device. No mail leaves the machine;
// letters lie on a page that only this machine sees.
#include "Ext/ciphers.h"
#include "engine/base/convert.h"
#include "links.h"
#include "notices.h"
#include "secrets.h"
#include "server/net/pages.h"
#include "server/shares.h"
#include "server/signature.h"
#include "server/store.h"
#include "server/texts.h"
#include "server/wire.h"

namespace server {
namespace {

constexpr double kHour = 3600, kClaimHolds = 24 * kHour;

struct Password {
    std::string salt, digest;
    int rounds = 0;
    void fields(auto& field) {
        field("salt", salt);
        field("digest", digest);
        field("rounds", rounds);
    }
};
struct MailAccount {  // by uid
    std::string address;
    Password password;
    bool isConfirmed = false;
    void fields(auto& field) {
        field("address", address);
        field("password", password);
        field("isConfirmed", isConfirmed);
    }
};
struct MailLink {  // by the digest of its key
    Id uid;
    std::string address;
    bool isReset = false;
    double end = 0;
    std::string phone;  // the digest of the one that asked, if its owner plays there
    void fields(auto& field) {
        field("phone", phone);
        field("uid", uid);
        field("address", address);
        field("isReset", isReset);
        field("end", end);
    }
};
constexpr Kind<MailAccount> kMailAccounts{"mailAccount"};
constexpr Kind<Id> kAddressOwners{"mailAddress"};  // uids, by the address in small letters
constexpr Kind<MailLink> kMailLinks{"mailLink"};
constexpr Kind<double> kFirstClaims{"mailClaim"};  // when, by the address in small letters, until it is confirmed

struct Letter {
    std::string to, language, key;
    bool isReset;
    Id causer;
};
std::vector<Letter>& letters() {  // newest last
    static auto& all = *new std::vector<Letter>;
    return all;
}
std::string linkIn(const Letter& letter) {
    return fmt::format("/account/{}?lang={}&key={}", letter.isReset ? "reset" : "confirm", letter.language, letter.key);
}

std::string addressKey(std::string address) {
    for (char& letter : address)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    return address;
}

const char* whyNotAddress(const std::string& address) {
    constexpr size_t kLongest = 100;
    const size_t at = address.find('@');
    const bool isOdd = std::ranges::any_of(address, [](unsigned char letter) { return letter <= ' ' || letter == 127; });
    return at == address.npos || at == 0 || at + 1 == address.size() || isOdd || address.size() > kLongest ? "mail_address_odd" : nullptr;
}

// --- passwords

std::string slowDigest(const std::string& password, const std::string& salt, int rounds) {
    uint8_t digest[32];
    PKCS5_PBKDF2_HMAC(password.data(),
                      int(password.size()),
                      reinterpret_cast<const uint8_t*>(salt.data()),
                      int(salt.size()),
                      rounds,
                      EVP_sha256(),
                      sizeof digest,
                      digest);
    return fmt::format("{:02x}", fmt::join(digest, ""));
}

Password kept(const std::string& password) {
    const int rounds = std::max(1, service::port("passwordRounds"));
    const std::string salt = randomSecret();
    return {salt, slowDigest(password, salt, rounds), rounds};
}

bool isRight(const Password& right, const std::string& given) {
    return isSameSecret(slowDigest(given, right.salt, right.rounds), right.digest);
}

bool isPassword(const std::string& text) { return text.size() >= 8 && text.size() <= 15; }

// As the client enciphers it, by the sender's uid; "" for what is nothing of the kind.
std::string sentPassword(const Call& call) {
    const std::vector<uint8_t> bytes = fromBase64(call.params.getString("pwd"));
    return bytes.empty() ? "" : AesEncryptor(call.player.uid).DecryptString(toHex(bytes.data(), bytes.size()));
}

// Each look at a password takes long, so right ones have a limit too, far above what it takes to find a game.
std::string rightDoor(const Id& asker) { return asker + " knows"; }
bool mayTryPasswords(const Id& asker) {
    constexpr int kMostRight = 10;
    return !isLocked(asker) && !isLocked(rightDoor(asker), kMostRight);
}

// The account whose password that is. Null also for an address that nobody has, after as long a time. Wrong guesses lock out who makes
// them, whatever the addresses, and a right one in between changes nothing: it may be at his own.
const MailAccount* accountBehind(const std::string& address, const std::string& password, const Id& asker) {
    static const Password nobodys = kept(randomSecret());
    const Id* owner = read(kAddressOwners, addressKey(address));
    const MailAccount* account = owner ? read(kMailAccounts, *owner) : nullptr;
    if (!isRight(account ? account->password : nobodys, password)) account = nullptr;
    countGuess(account ? rightDoor(asker) : asker);
    return account;
}

void forgetOldLinks(double now) {
    for (const std::string& key : idsOf(kMailLinks))
        if (read(kMailLinks, key)->end < now) erase(kMailLinks, key);
    constexpr double kClaimsKept = 7 * 86400;
    for (const std::string& address : idsOf(kFirstClaims))
        if (*read(kFirstClaims, address) < now - kClaimsKept) erase(kFirstClaims, address);
}

// --- letters and their links

void voidLinks(const Id& uid) {
    for (const std::string& key : idsOf(kMailLinks))
        if (read(kMailLinks, key)->uid == uid) erase(kMailLinks, key);
}

bool isToUnconfirmed(const Letter& letter) {
    const MailLink* link = read(kMailLinks, sha256Of(letter.key));
    const MailAccount* account = link ? read(kMailAccounts, link->uid) : nullptr;
    return account && !account->isConfirmed;
}

void writeLetter(const Id& uid, const std::string& address, bool isReset, const std::string& phone = {}) {
    constexpr size_t kMostUnconfirmed = 100;  // anybody can invent addresses
    const std::string key = randomSecret();
    edit(kMailLinks, sha256Of(key)) = {uid, address, isReset, turnTime() + kHour, phone};
    letters().push_back({address, languageCodeOf(*lookAt(uid)), key, isReset, causer()});
    std::vector<Letter> unconfirmed;
    std::ranges::copy_if(letters(), std::back_inserter(unconfirmed), isToUnconfirmed);
    for (const Letter& letter : keepLast(kMostUnconfirmed, unconfirmed, &Letter::causer)) erase(kMailLinks, sha256Of(letter.key));
    std::erase_if(letters(), [](const Letter& letter) { return !read(kMailLinks, sha256Of(letter.key)); });
}

std::optional<MailLink> follow(const std::string& key, bool isReset) {
    const MailLink* link = read(kMailLinks, sha256Of(key));
    if (!link || link->isReset != isReset || link->end < turnTime()) return std::nullopt;
    const MailAccount* account = read(kMailAccounts, link->uid);
    return account && addressKey(account->address) == addressKey(link->address) ? std::optional(*link) : std::nullopt;
}

// --- the addresses

const Id* ownerOf(const std::string& address) {  // null: it is free, or was claimed long ago and never confirmed
    const Id* owner = read(kAddressOwners, addressKey(address));
    const MailAccount* account = owner ? read(kMailAccounts, *owner) : nullptr;
    const double* claimed = read(kFirstClaims, addressKey(address));
    return account && (account->isConfirmed || (claimed && turnTime() < *claimed + kClaimHolds)) ? owner : nullptr;
}

void tellAddress(Player& player, const std::string& address, bool isConfirmed) {
    setAll(player.section("user"), {{"qj_account", address}, {"qj_account_status", int(isConfirmed)}});
}

void giveUpAddress(const Id& uid) {
    const MailAccount* account = read(kMailAccounts, uid);
    if (!account) return;
    const std::string key = addressKey(account->address);
    if (const Id* owner = read(kAddressOwners, key); owner && *owner == uid) erase(kAddressOwners, key);
    erase(kMailAccounts, uid);
    tellAddress(lord(uid), "", false);
}

// An address is held for a day from its first claim, whoever makes the next one: else it could be kept from its owner for good.
void claim(Player& player, const std::string& address, const Password& password) {
    if (!read(kFirstClaims, addressKey(address))) edit(kFirstClaims, addressKey(address)) = turnTime();
    if (const Id* former = read(kAddressOwners, addressKey(address))) giveUpAddress(Id(*former));
    giveUpAddress(player.uid);
    voidLinks(player.uid);
    edit(kAddressOwners, addressKey(address)) = player.uid;
    edit(kMailAccounts, player.uid) = {address, password, false};
    tellAddress(player, address, false);
    writeLetter(player.uid, address, false);
}

Dictionary* linkAddress(Call& call) {
    const std::string address = call.params.getString("userName"), password = sentPassword(call);
    if (const char* why = whyNotAddress(address)) return refusal(why);
    if (!isPassword(password)) return refusal("79010654");
    if (read(kMailAccounts, call.player.uid)) return refusal("mail_has_address");
    if (ownerOf(address)) return refusal("mail_taken");
    claim(call.player, address, kept(password));
    return wireOf("success", true);
}

Dictionary* changeAddress(Call& call) {
    const std::string address = call.params.getString("newEmail"), password = sentPassword(call);
    const MailAccount* own = read(kMailAccounts, call.player.uid);
    if (const char* why = whyNotAddress(address)) return refusal(why);
    if (!own) return refusal("mail_none");
    if (!mayTryPasswords(call.player.uid)) return refusal("mail_locked");
    if (!accountBehind(own->address, password, call.player.uid)) return wireOf({{"success", false}, {"status", 2}});
    if (const Id* owner = ownerOf(address); owner && *owner != call.player.uid) return refusal("mail_taken");
    claim(call.player, address, kept(password));
    return wireOf("success", true);
}

Dictionary* findGame(Call& call) {
    const std::string address = call.params.getString("userName"), password = sentPassword(call);
    if (password.empty()) return refusal("79010661");
    if (const char* why = whyNotAddress(address)) return refusal(why);
    if (!mayTryPasswords(call.player.uid)) return refusal("mail_locked");
    const MailAccount* account = accountBehind(address, password, call.player.uid);
    if (!account) return wireOf("status", 2);
    if (!account->isConfirmed) return wireOf("status", 1);
    return gameOf(lord(*read(kAddressOwners, addressKey(address))));
}

bool hasManyResets(const Id& uid, const std::string& phone) {
    constexpr int kMost = 5;
    return std::ranges::count_if(letters(), [&](const Letter& letter) {
               const MailLink* link = read(kMailLinks, sha256Of(letter.key));
               return link && link->uid == uid && link->isReset && link->phone == phone && link->end > turnTime();
           }) >= kMost;
}

// Tells nobody who plays, nor that enough letters wait already: his own, or those that others have asked for.
Dictionary* askForReset(Call& call) {
    constexpr int kMostAsked = 10;
    const std::string door = call.player.uid + " asks";
    if (isLocked(door, kMostAsked)) return refusal("mail_locked");
    countGuess(door);
    if (const Id* owner = read(kAddressOwners, addressKey(call.params.getString("userName")))) {
        const std::string phone = *owner == call.player.uid ? call.player.state->getString("_device") : "";
        if (!hasManyResets(*owner, phone)) writeLetter(*owner, read(kMailAccounts, *owner)->address, true, phone);
    }
    return wireOf("success", true);
}

// --- pages

// Whoever follows a link, of either kind, has read what was sent to the address.
void confirm(const MailLink& link) {
    if (read(kMailAccounts, link.uid)->isConfirmed) return;
    edit(kMailAccounts, link.uid).isConfirmed = true;
    erase(kFirstClaims, addressKey(link.address));
    Player& player = lord(link.uid);
    tellAddress(player, link.address, true);
    leaveWord(player.uid, "qj.account.mailconfirmed", wireOf("reward", int(rewardFirstLink(player))));
}

bool confirmAddress(const std::string& key) {
    const std::optional<MailLink> link = follow(key, false);
    if (!link) return false;
    erase(kMailLinks, sha256Of(key));
    confirm(*link);
    return true;
}

bool resetPassword(const std::string& key, const std::string& password) {
    const std::optional<MailLink> link = follow(key, true);
    if (!link || !isPassword(password)) return false;
    edit(kMailAccounts, link->uid).password = kept(password);
    confirm(*link);
    voidLinks(link->uid);
    forgetWays(lord(link->uid), link->phone);
    return true;
}

std::optional<std::string> confirmPage(const PageQuery& query) {
    const auto lang = wordsIn(valueOf(query, "lang"));
    const bool isConfirmed = confirmAddress(valueOf(query, "key"));
    return pageOf(lang("mail_address_title"), "<p>" + (isConfirmed ? lang("79010696") : lang("mail_link_dead")));
}

std::optional<std::string> resetPage(const PageQuery& query) {
    const std::string key = valueOf(query, "key"), password = valueOf(query, "password");
    const auto lang = wordsIn(valueOf(query, "lang"));
    const std::string title = lang("mail_password_title");
    if (!follow(key, true)) return pageOf(title, "<p>" + lang("mail_link_dead"));
    if (resetPassword(key, password)) return pageOf(title, "<p>" + lang("mail_password_set"));
    return pageOf(title,
                  fmt::format("<form method=post><input type=hidden name=key value=\"{}\"><p>{}"
                              "<p><input type=password name=password maxlength=15> <button>{}</button></form>",
                              escapedForPage(key),
                              lang("79010654"),
                              lang("79010613")));
}

std::optional<std::string> letterPage(const PageQuery&) {
    std::string list;
    for (const Letter& letter : letters()) {
        const auto lang = wordsIn(letter.language);
        list = fmt::format("<p><b>{}</b><br>{} <a href=\"{}\">{}</a>",
                           escapedForPage(letter.to),
                           letter.isReset ? lang("mail_letter_reset") : lang("mail_letter_confirm"),
                           escapedForPage(linkIn(letter)),
                           lang("mail_letter_open")) +
               list;
    }
    const auto lang = wordsIn(letters().empty() ? "" : letters().back().language);
    return pageOf(lang("mail_letters_title"), "<p>" + lang("mail_letters_text") + list);
}

const char* openLetter(Order& order) {
    const auto letter = std::find_if(
        letters().rbegin(), letters().rend(), [&](const Letter& each) { return addressKey(each.to) == addressKey(order.word(0)); });
    if (letter == letters().rend()) return "nobody wrote to that address";
    const std::string key = letter->key;  // the letter may go
    const bool isFollowed = letter->isReset ? resetPassword(key, order.word(1)) : confirmAddress(key);
    return isFollowed ? nullptr : "the link is dead, or the password too short or long";
}
}

void addMailAccountRules(Rules& rules) {
    static constexpr HandlerRow handlers[] = {
        {"qj.account.bind", linkAddress},
        {"qj.account.changemail", changeAddress},
        {"qj.account.login", findGame},
        {"qj.account.resetpassword", askForReset},
    };
    static constexpr WordRow words[] = {{"letter", "ADDRESS [PASSWORD]: follows the link in the newest letter to it", openLetter}};
    rules.add(handlers);
    rules.add(words);
    rules.add(CalendarRow{forgetOldLinks});
    addPage({"/account/confirm", confirmPage});
    addPage({"/account/reset", resetPage});
    addPage({"/letters", letterPage, kThisMachineOnly});
}

}  // namespace server
