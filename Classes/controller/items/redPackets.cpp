// Red packets: gold for whoever opens them first.
#include "Ext/CCSafeNotificationCenter.h"
#include "ToolController.h"
#include "commands/items/ItemCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/city/FunBuildController.h"
#include "records/chat/chatPosts.h"
#include "records/chat/notices.h"

// Chat opens as soon as the request is sent, without waiting for the reply. A range of 1 opens the
// alliance channel; any other value opens the country's.
void ToolController::stratSendRedPacket(int range, int total, int num, const std::string& uuid, const std::string& message, bool useGold) {
    (new RedPacketsSendCommand(range, total, num, uuid, message, useGold))->sendAndRelease();
    constexpr int kToAlliance = 1;
    postNotification(notice::openChannel, Integer::create(range == kToAlliance ? chatChannel::alliance : chatChannel::country));
}

void ToolController::stratGetRedPacket(const std::string& uuid, const std::string& serverId, bool infoOnly) {
    (new RedPacketsGetCommand(uuid, serverId, infoOnly))->sendAndRelease();
}

void ToolController::endSendRedPacket(const Dictionary& reply) {
    FunBuildController::setGold(reply, "gold");
    // The reply may come without "itemObj"; then no item is updated.
    if (const Dictionary* used = reply.getDictionary("itemObj")) retUseTool(*used);
}

void ToolController::endGetRedPacket(const Dictionary& reply, const std::string& key) {
    // "getGold" merely marks that this player won a share; the new balance is read from "gold".
    if (reply.has("getGold")) FunBuildController::setGold(reply, "gold");
    postNotification(notice::redPacketOpened, const_cast<Dictionary*>(&reply));
    // The result follows the key after "|": "0" for a win, otherwise the reply's status, so key
    // "a" with status "3" becomes "a|3".
    ChatServiceNative::postRedPackageGotUids(key + "|" + (reply.has("getGold") ? "0" : reply.getString("status")));
}
