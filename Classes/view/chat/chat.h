#pragma once
// The chat's windows, as other features open them.
#include <string>

class ChatInfo;
class PopupBaseView;

void openChat(int channel, bool withHorn = false);  // see chatChannel; on a phone, the Java module's screen
PopupBaseView* openChatActions(ChatInfo* line, int channel, const std::string& senderAllianceId = {});  // about it, or its sender

// A report of another lord, as long as he keeps it. `post` is the kind of the line that shares it.
void openSharedReport(int post, const std::string& reportUid, const std::string& sharerUid);
void openAllianceOf(const std::string& uid);
PopupBaseView* findAlliance();  // for who has none

PopupBaseView* openRedPacket(const std::string& id, int serverId, const std::string& message, bool infoOnly);
PopupBaseView* openRedPacketSender(bool forGold);  // else one that is bought

PopupBaseView* openBlockList();
PopupBaseView* openModeratorContact();
PopupBaseView* openModeratorDesk();
