// Who may not be heard: mutes by moderators, the player's own blocks, and complaints.
#include "ChatController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "commands/chat/ChatCommands.h"
#include "commands/lord/ProfileCommands.h"
#include "records/chat/notices.h"

constexpr int kMuteSpans[] = {3600, 14400, 86400, -1};

int ChatController::getBanTime(int index) { return index >= 0 && index < int(std::size(kMuteSpans)) ? kMuteSpans[index] : 0; }

void ChatController::banPlayer(Text uid, int index) {
    const int seconds = getBanTime(index);
    if (!uid.empty()) (new ChatBanCommand(uid, seconds ? seconds : kMuteSpans[0]))->sendAndRelease();
}
void ChatController::unBanPlayer(Text uid) {
    if (!uid.empty()) (new ChatUnBanCommand(uid))->sendAndRelease();
}

void ChatController::changeMute(Text uid, const Dictionary& mute) {
    for (const auto* lines : {&country.lines, &alliance.lines, &board})
        for (ChatInfo* line : *lines)
            if (line->senderUid == uid) {
                line->banTime = chatBanEnd(mute);
                line->banGmName = mute.getString("banGmName");
            }
    postNotification(notice::chatBanChanged);
}

void ChatController::shieldPlayer(Text uid) {
    if (!uid.empty()) (new ChatLockCommand(uid))->sendAndRelease();
}
void ChatController::unShieldPlayer(Text uid, Text name) {
    const std::string entry = chatShieldInfo().getUuid(uid);
    if (!uid.empty() && !name.empty() && !entry.empty()) (new ChatUnLockCommand(entry))->sendAndRelease();
}

void ChatController::reportPlayerChatContent(Text uid, Text content) { (new ReportPlayChatCommand(uid, content))->sendAndRelease(); }
void ChatController::reportCustomHeadPic(Text uid) { (new ReportCustomHeadPicCommand(uid))->sendAndRelease(); }
