// The game's own accounts: an e-mail address with a password, by which a player finds his game on any device. No mail leaves the machine;
// letters lie on a page that only this machine sees.
#include "Ext/ciphers.h"
#include "engine/base/convert.h"
#include "links.h"
#include "notices.h"
#include "secrets.h"
#include "server/net/pages.h"
#include "server/signature.h"
#include "server/store.h"
#include "server/texts.h"
#include "server/wire.h"

namespace server {
namespace {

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
constexpr Kind<MailLink> kMailLinks{"mailLink"};

struct Letter {
    std::string lord, to, language, key;
    bool isReset;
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

// False also for an account that there isn't, after as long a time. Wrong guesses lock out who makes them, whatever the addresses, and a
// right one in between changes nothing: it may be at his own.
bool opens(const std::string& password, const MailAccount* account, const Id& asker) {
    static const Password nobodys = kept(randomSecret());
    const bool isRightOne = isRight(account ? account->password : nobodys, password) && account;
    if (!isRightOne) countGuess(asker);
    return isRightOne;
}

void forgetOldLinks(double now) {
    for (const std::string& key : idsOf(kMailLinks))
        if (read(kMailLinks, key)->end < now) erase(kMailLinks, key);
}

// --- letters and their links

void voidLinks(const Id& uid) {
    for (const std::string& key : idsOf(kMailLinks))
        if (read(kMailLinks, key)->uid == uid) erase(kMailLinks, key);
}

void writeLetter(const Id& uid, const std::string& address, bool isReset, const std::string& phone = {}) {
    constexpr size_t kMostLetters = 100;
    constexpr double kHour = 3600;
    const std::string key = randomSecret();
    edit(kMailLinks, sha256Of(key)) = {uid, address, isReset, turnTime() + kHour, phone};
    letters().push_back({lookAt(uid)->name(), address, languageCodeOf(*lookAt(uid)), key, isReset});
    std::erase_if(letters(), [](const Letter& letter) { return !read(kMailLinks, sha256Of(letter.key)); });
    keepLast(kMostLetters, letters());
}

std::optional<MailLink> follow(const std::string& key, bool isReset) {
    const MailLink* link = read(kMailLinks, sha256Of(key));
    if (!link || link->isReset != isReset || link->end < turnTime()) return std::nullopt;
    const MailAccount* account = read(kMailAccounts, link->uid);
    return account && addressKey(account->address) == addressKey(link->address) ? std::optional(*link) : std::nullopt;
}

// --- the addresses

// Whose it is; until one of them has confirmed it, all who say that it is theirs.
std::vector<Id> gamesWith(const std::string& address) {
    const std::string key = addressKey(address);
    std::vector<Id> uids;
    for (const Id& uid : idsOf(kMailAccounts)) {
        const MailAccount& account = *read(kMailAccounts, uid);
        if (addressKey(account.address) != key) continue;
        if (account.isConfirmed) return {uid};
        uids.push_back(uid);
    }
    return uids;
}

bool isTaken(const std::string& address, const Id& asker) {
    const std::vector<Id> games = gamesWith(address);
    return !games.empty() && games[0] != asker && read(kMailAccounts, games[0])->isConfirmed;
}

void tellAddress(Player& player, const std::string& address, bool isConfirmed) {
    setAll(player.section("user"), {{"qj_account", address}, {"qj_account_status", int(isConfirmed)}});
}

// Keeps nobody out: the address is his who first opens the letter that was sent to it.
void claim(Player& player, const std::string& address, const Password& password) {
    voidLinks(player.uid);
    edit(kMailAccounts, player.uid) = {address, password, false};
    tellAddress(player, address, false);
    writeLetter(player.uid, address, false);
}

Dictionary* linkAddress(Call& call) {
    const std::string address = call.params.getString("userName"), password = sentPassword(call);
    if (const char* why = whyNotAddress(address)) return refusal(why);
    if (!isPassword(password)) return refusal("79010654");
    if (read(kMailAccounts, call.player.uid)) return refusal("mail_has_address");
    if (isTaken(address, call.player.uid)) return refusal("mail_taken");
    claim(call.player, address, kept(password));
    return wireOf("success", true);
}

Dictionary* changeAddress(Call& call) {
    const std::string address = call.params.getString("newEmail"), password = sentPassword(call);
    const MailAccount* own = read(kMailAccounts, call.player.uid);
    if (const char* why = whyNotAddress(address)) return refusal(why);
    if (!own) return refusal("mail_none");
    if (isLocked(call.player.uid)) return refusal("mail_locked");
    if (!opens(password, own, call.player.uid)) return wireOf({{"success", false}, {"status", 2}});
    if (isTaken(address, call.player.uid)) return refusal("mail_taken");
    claim(call.player, address, kept(password));
    return wireOf("success", true);
}

Dictionary* findGame(Call& call) {
    const std::string address = call.params.getString("userName"), password = sentPassword(call);
    if (password.empty()) return refusal("79010661");
    if (const char* why = whyNotAddress(address)) return refusal(why);
    if (isLocked(call.player.uid)) return refusal("mail_locked");
    const std::vector<Id> games = gamesWith(address);
    const MailAccount* account = games.empty() ? nullptr : read(kMailAccounts, games[0]);
    if (account && !account->isConfirmed) return wireOf("status", 1);
    if (!opens(password, account, call.player.uid)) return wireOf("status", 2);
    return gameOf(lord(games[0]));
}

Dictionary* askForReset(Call& call) {  // tells nobody who plays
    for (const Id& uid : gamesWith(call.params.getString("userName")))
        writeLetter(uid, read(kMailAccounts, uid)->address, true, uid == call.player.uid ? call.player.state->getString("_device") : "");
    return wireOf("success", true);
}

// --- pages

// Whoever follows a link, of either kind, has read what was sent to the address.
void confirm(const MailLink& link) {
    if (read(kMailAccounts, link.uid)->isConfirmed) return;
    for (const Id& uid : gamesWith(link.address)) {
        if (uid == link.uid) continue;
        voidLinks(uid);
        erase(kMailAccounts, uid);
        tellAddress(lord(uid), "", false);
    }
    edit(kMailAccounts, link.uid).isConfirmed = true;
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
        const std::string text = lang(letter.isReset ? "mail_letter_reset" : "mail_letter_confirm");
        list = fmt::format("<p><b>{}</b><br>{} <a href=\"{}\">{}</a>",
                           escapedForPage(letter.to),
                           escapedForPage(replaceAll(text, "{0}", letter.lord)),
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
    const bool isFollowed = letter->isReset ? resetPassword(letter->key, order.word(1)) : confirmAddress(letter->key);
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
