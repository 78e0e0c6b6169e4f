#include "AccountStore.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/settings.h"
#include <algorithm>

namespace {
struct Field {
    const char* key;
    std::string Account::* text;  // null: the port
};
constexpr Field fields[] = {
    {"account_ip", &Account::ip},
    {"account_port", nullptr},
    {"account_uuid", &Account::uuid},
    {"account_zone", &Account::zone},
    {"game_uid", &Account::uid},
    {"server_id", &Account::serverId},
};
constexpr Field previousFields[] = {
    {"original_account_game_uid", &Account::uid},
    {"original_account_ip", &Account::ip},
    {"original_account_port", nullptr},
    {"original_account_zone", &Account::zone},
};
constexpr int kUsualPort = 9933;
}

bool canBeKept(const std::string& text) {
    constexpr size_t kLongest = 1024;
    return text.size() <= kLongest && std::ranges::none_of(text, [](unsigned char c) { return c < ' '; });
}

Account AccountStore::load() {
    UserDefault& settings = UserDefault::getInstance();
    Account account;
    for (const Field& field : fields) {
        std::string value = settings.getStringForKey(field.key);
        if (value.empty()) value = settings.getScrambledForKey(field.key);
        if (!canBeKept(value)) {  // earlier versions kept anything
            value.clear();
            // A secret alone would begin a new game. Without both, the list of servers says who plays on this device.
            if (field.text == &Account::uid) account.uuid.clear();
        }
        if (field.text) account.*field.text = value;
        else account.port = toInt(value);
    }
    return account;
}

void AccountStore::save(const Account& account) {
    UserDefault& settings = UserDefault::getInstance();
    for (const Field& field : fields) {
        const std::string value = field.text ? account.*field.text : std::to_string(account.port);
        if (!canBeKept(value)) {
            logWarn("account: {} bytes as {}, the old one stays", value.size(), field.key);
            continue;
        }
        settings.setStringForKey(field.key, value);
        settings.setScrambledForKey(field.key, value);
    }
    settings.flush();
}

void AccountStore::clear() { save({}); }

void AccountStore::forgetPlayer() {
    Account account = load();
    account.uid = account.uuid = "";
    save(account);
}

Account AccountStore::loadPrevious() {
    UserDefault& settings = UserDefault::getInstance();
    Account account;
    for (const Field& field : previousFields) {
        if (field.text) account.*field.text = settings.getStringForKey(field.key);
        else account.port = settings.getIntegerForKey(field.key, kUsualPort);
    }
    return account;
}

void AccountStore::savePrevious(const Account& account) {
    UserDefault& settings = UserDefault::getInstance();
    for (const Field& field : previousFields) {
        if (field.text) settings.setStringForKey(field.key, account.*field.text);
        else settings.setIntegerForKey(field.key, account.port);
    }
    settings.flush();
}

void AccountStore::clearPrevious() {
    Account none;
    none.port = kUsualPort;
    savePrevious(none);
}

std::string serverIdOfZone(const std::string& zone) { return zone.size() > 3 ? zone.substr(3) : ""; }
