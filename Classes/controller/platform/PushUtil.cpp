/*
 * Login and push id can come in either order; onRegisterdAccount and onLoginComplete both end in
 * asyncAccount, which sends once it has the two.
 */
#include "PushUtil.h"
#include "commands/platform/PushCommands.h"

PushUtil* PushUtil::getInstance() {
    static PushUtil* util = new PushUtil;
    return util;
}

void PushUtil::onRegisterdAccount(const std::string& kind, const std::string& registerId, const std::string& extra) {
    m_kind = kind;
    m_registerId = registerId;
    m_extra = extra;
    asyncAccount();
}

void PushUtil::onRegisterdParseAccount(const std::string& parseId, const std::string& kind) {
    m_parseId = parseId;
    m_kind = kind;
}

void PushUtil::onLoginComplete() {
    m_pending = true;
    asyncAccount();
}

void PushUtil::asyncAccount() {
    const std::string& id = m_registerId.empty() ? m_parseId : m_registerId;
    if (!m_pending || id.empty()) return;
    // One login allows one command, so an id that changes afterwards waits for the next login.
    m_pending = false;
    (new FCMTokenCommand(id + "|" + m_kind))->sendAndRelease();
}
