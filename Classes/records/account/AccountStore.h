#pragma once
// Who plays on this device, and on which server: what the next login sends. Kept in the local settings, once plain and once scrambled;
// both copies always change together.
#include <string>

// Whether a text of a server may be kept as a number, secret, address or name: it goes along with the next logins, and a server that has
// to read too much before it knows who is there hangs up.
bool canBeKept(const std::string& text);

struct Account {
    std::string uid, uuid;  // both empty: the server makes a new player
    std::string serverId, ip, zone;
    int port = 0;
    bool hasServer() const { return !ip.empty() && !zone.empty() && canBeKept(ip) && canBeKept(zone) && port > 0 && port < 65536; }
    bool leadsToPlayer() const { return !uid.empty() && canBeKept(uid) && hasServer(); }
};

class AccountStore {
public:
    static Account load();
    static void save(const Account& account);  // in place of what can't be kept, the old one stays
    static void clear();                       // forgets player and server
    static void forgetPlayer();                // the server stays

    // The account that was used before a switch to another one.
    static Account loadPrevious();
    static void savePrevious(const Account& account);
    static void clearPrevious();
};

std::string serverIdOfZone(const std::string& zone);  // "12" of "MUV12"; "" when it is that short
