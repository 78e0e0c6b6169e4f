#include "secrets.h"
#include "server/city/city.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "server/signature.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"

namespace server {

struct Device {
    std::map<Id, int> players;  // who last logged in from it in his kingdom
    Id latest;                  // of these; "": a new game comes next
    int nextKingdom = kFirstKingdom;
    int games = 0;           // begun there
    bool isShutOut = false;  // from the game that was played there, by a new password; until the next login
    // Another lord takes the place of who was there. One who has moved there takes none: both games are his.
    void note(const Id& player, int kingdom) {
        if (!players.contains(player)) std::erase_if(players, [&](auto& entry) { return entry.second == kingdom; });
        players[player] = kingdom;
        latest = player;
    }
    void fields(auto& field) {
        field("players", players);
        field("latest", latest);
        field("nextKingdom", nextKingdom);
        field("games", games);
        field("isShutOut", isShutOut);
    }
};
constexpr Kind<Device> kDevices{"device"};  // by digest

std::string newSecret(Player& player) {
    constexpr size_t kMostSecrets = 8;
    const std::string secret = randomSecret();
    Array& digests = player.list("_secrets");
    digests.addObject(String::create(sha256Of(secret)));
    while (digests.count() > kMostSecrets) digests.removeObjectAtIndex(0);
    return secret;
}

static bool holdsSecret(const Player& player, const std::string& secret) {
    const Array* digests = player.state->getArray("_secrets");
    const std::string digest = sha256Of(secret);
    bool holds = false;
    for (size_t i = 0; digests && i < digests->count(); ++i) holds |= isSameSecret(digest, digests->getString(i));
    return holds && !secret.empty();
}

std::string deviceKey(const std::string& device) { return device.empty() ? "" : sha256Of(device); }

static const Device* deviceKnownBy(const std::string& key) { return key.empty() ? nullptr : read(kDevices, key); }

std::map<Id, int> playersOn(const std::string& device) {
    const Device* known = deviceKnownBy(deviceKey(device));
    return known ? known->players : std::map<Id, int>();
}

bool mayPlay(const Player& player, const std::string& secret, const std::string& device) {
    return holdsSecret(player, secret) || playersOn(device).contains(player.uid);
}

void playsOn(Player& player, const std::string& secret, const std::string& device) {
    player.uuid = holdsSecret(player, secret) ? secret : "";
    const std::string key = deviceKey(device);
    if (key.empty()) return;
    Device& known = edit(kDevices, key);
    known.note(player.uid, homeKingdomOf(player));
    known.isShutOut = false;
    player.state->set("_device", key);
}

Player* lastPlayerOn(const std::string& device) {
    const Device* known = deviceKnownBy(deviceKey(device));
    return known && !known->latest.empty() ? findLord(known->latest) : nullptr;
}

static void leaveKnownDevice(Player& player, const std::string& key, int nextKingdom) {
    const Device* known = deviceKnownBy(key);
    if (!known || known->latest != player.uid) return;
    edit(kDevices, key).latest = "";
    edit(kDevices, key).nextKingdom = nextKingdom;
}
void leaveDevice(Player& player, const std::string& device) { leaveKnownDevice(player, deviceKey(device), kFirstKingdom); }

void beginNextIn(const std::string& device, const std::string& zone) {
    const auto kingdom = std::ranges::find(kingdoms, zone, &KingdomInfo::zone);
    if (!device.empty() && kingdom != std::end(kingdoms) && kingdom->id == kSecondKingdom)
        edit(kDevices, deviceKey(device)).nextKingdom = kingdom->id;
}

int beginOn(Player& player, const std::string& key) {
    if (key.empty()) return kFirstKingdom;
    Device& device = edit(kDevices, key);
    ++device.games;
    const int kingdom = std::exchange(device.nextKingdom, kFirstKingdom);
    device.note(player.uid, kingdom);
    player.state->set("_device", key);
    if (std::exchange(device.isShutOut, false))
        sendMail(player.uid, {.title = "password_changed_title", .contents = "password_changed_text"}, turnTime());
    return kingdom;
}

void forgetWays(Player& player, const std::string& spared) {
    player.state->removeObjectForKey("_secrets");
    // By this the spared phone proves its purchases, until its next login.
    const bool playsThere = player.state->getString("_device") == spared && !player.uuid.empty();
    if (playsThere) player.list("_secrets").addObject(String::create(sha256Of(player.uuid)));
    for (const std::string& key : idsOf(kDevices)) {
        const Device& device = *read(kDevices, key);
        if (key == spared) continue;
        if (!device.players.contains(player.uid)) continue;
        Device& known = edit(kDevices, key);
        known.players.erase(player.uid);
        if (known.latest != player.uid) continue;
        known.latest = "";
        known.isShutOut = true;
    }
}

// --- guesses

struct Guesses {
    int count = 0;
    double last = 0;
    void fields(auto& field) {
        field("count", count);
        field("last", last);
    }
};
constexpr Kind<Guesses> kGuesses{"mailTries"};  // by the door, whether there is one or not
constexpr double kLockTime = 900;

bool isLocked(const std::string& door) {
    constexpr int kMost = 5;
    const Guesses* guesses = read(kGuesses, door);
    return guesses && guesses->count >= kMost && turnTime() < guesses->last + kLockTime;
}

void countGuess(const std::string& door) {
    const auto count = [door] {
        Guesses& guesses = edit(kGuesses, door);
        if (turnTime() >= guesses.last + kLockTime) guesses.count = 0;
        ++guesses.count;
        guesses.last = turnTime();
    };
    count();
    ifTakenBack(count);
}

void forgetGuesses(const std::string& door) { erase(kGuesses, door); }

static void forgetOldGuesses(double now) {
    for (const std::string& door : idsOf(kGuesses))
        if (read(kGuesses, door)->last + kLockTime < now) erase(kGuesses, door);
}

// --- a new game on the same device. The old one stays.

static int gamesOfDevice(const Player& player) {
    const Device* device = deviceKnownBy(player.state->getString("_device"));
    return device ? device->games : 1;
}

bool mayBeginOn(const std::string& device) {
    const Device* known = deviceKnownBy(deviceKey(device));
    return !known || known->players.empty() || known->games < switchOf("account", "k1");
}

static Dictionary* beginNewGame(Call& call) {
    constexpr int kLevelForLast = 3;
    const int games = gamesOfDevice(call.player), most = switchOf("account", "k1");
    if (games >= most) return refusal("137437");
    if (games + 1 == most && highestLevel(call.player, kHeadquarters) < kLevelForLast)
        return merged(refusal("new_game_early"), wireOf("limitmainlevel", kLevelForLast));
    const bool staysHere = call.params.getInt("old") != 0 && call.player.kingdom() != kLaunchCentre;
    leaveKnownDevice(call.player, call.player.state->getString("_device"), staysHere ? call.player.kingdom() : kSecondKingdom);
    return wireOf("result", true);
}

// What only the lord himself is told: his secret on this device, and how many games were begun there.
static void fillOwnSecret(Player& player, double, Dictionary& init) {
    if (player.uuid.empty()) player.uuid = newSecret(player);
    init.setObject(merged(copyOf(*init.getDictionary("user")), wireOf({{"uuid", player.uuid}, {"deviceBindTimes", gamesOfDevice(player)}})),
                   "user");
}

// Earlier versions kept both in clear.
static void digestOldSecrets(double) {
    for (const Player* each : lookAtAll()) {
        const std::string secret = each->state->getDictionary("user") ? each->state->getDictionary("user")->getString("uuid") : "";
        if (secret.empty()) continue;
        Player& player = lord(each->uid);
        player.section("user").removeObjectForKey("uuid");
        player.list("_secrets").addObject(String::create(sha256Of(secret)));
        const std::string device = player.state->getString("_device");
        player.state->removeObjectForKey("_device");
        if (!device.empty()) beginOn(player, deviceKey(device));
    }
}

// Earlier versions kept one player a kingdom, by its number.
static void turnOldPlayers(double) {
    for (const std::string& key : idsOf(kDevices)) {
        const std::map<Id, int> players = read(kDevices, key)->players;
        for (auto& [kingdom, player] : players) {
            if (player <= kLaunchCentre) continue;
            edit(kDevices, key).players.erase(kingdom);
            edit(kDevices, key).players[std::to_string(player)] = toInt(kingdom);
        }
    }
}

void addSecretRules(Rules& rules) {
    rules.add(HandlerRow{"new_account", beginNewGame});
    rules.add(InitRow{fillOwnSecret});
    rules.add(MendRow{"secrets", digestOldSecrets});
    rules.add(MendRow{"devices", turnOldPlayers});
    rules.add(CalendarRow{forgetOldGuesses});
}

}  // namespace server
