#include "accountKinds.h"
#include "engine/host/settings.h"

std::string linkedId(const AccountKind& kind) { return UserDefault::getInstance().getStringForKey(kind.idSetting); }

std::string linkedName(const AccountKind& kind) {
    const std::string name = UserDefault::getInstance().getStringForKey(kind.nameSetting);
    return name.empty() ? linkedId(kind) : name;
}

void rememberLink(const AccountKind& kind, const std::string& id, const std::string& name) {
    UserDefault& settings = UserDefault::getInstance();
    settings.setStringForKey(kind.idSetting, id);
    settings.setStringForKey(kind.nameSetting, id.empty() ? "" : name);
    settings.flush();
}

bool hasLinkedAccount() {
    return std::ranges::any_of(accountKinds, [](const AccountKind& kind) { return !linkedName(kind).empty(); });
}

bool isMailConfirmed() { return UserDefault::getInstance().getIntegerForKey("QJ_AccountStatus") == 1; }
