/*
 * Joins the users of a reply into two strings for the native chat.
 */
#include "InviteCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "records/fillRecord.h"

void UserListCommand::onReply(const Dictionary& params) {
    std::string uids, times;
    eachDictionary(params.getArray(m_listKey), [&](const Dictionary& entry) {
        const std::string uid = entry.getString("uid"), time = entry.getString("lastUpdateTime");
        if (uid.empty()) return;
        uids += (uids.empty() ? "" : "_") + uid;
        // Both lists must keep the same length: users a and b, b without a time, give "a_b" and
        // "5_0".
        times += (times.empty() ? "" : "_") + (time.empty() ? "0" : time);
    });
    if (!uids.empty()) ChatServiceNative::notifyUserUids(uids, times, m_kind);
}
