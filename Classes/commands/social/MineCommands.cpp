/*
 * Applies the gold mine's replies to the player's gold, items and mine, then announces the change
 * where resources are touched.
 */
#include "MineCommands.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/items/ToolController.h"
#include "controller/social/SocialController.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"

// The miners are set to 0 as soon as the command is made, and m_miners remembers them: 3 become 0,
// and undo() brings back the 3.
FBMineDigCommand::FBMineDigCommand() : CommandBase("mine.dig"), m_miners(std::exchange(friendsMine().miner, 0)) { withHint(); }
void FBMineDigCommand::undo() { friendsMine().miner = m_miners; }

void FBMineDigCommand::onReply(const Dictionary& params) {
    // A total, or a dictionary with one.
    Ref* gold = params.objectForKey("gold");
    // If "gold" is a dictionary, the total is its inner "gold"; otherwise the value is used as it
    // came.
    if (const auto* won = dynamic_cast<Dictionary*>(gold)) gold = won->objectForKey("gold");
    storeValue(player().gold, gold);
    if (const Dictionary* item = params.getDictionary("goods"))
        tools().addTool(item->getInt("itemId"), item->getInt("count"), item->getString("uuid"));
    friendsMine().parseCollect(params);
    // Comes after parseCollect(), so the full mine state, if sent, has the last word.
    if (const Dictionary* mine = params.getDictionary("userMine")) friendsMine().parse(*mine);
    postNotification(notice::resourcesChanged);
}

void FBGetGlodMineCommand::onReply(const Dictionary& params) {
    storeValue(player().gold, params.objectForKey("gold"));
    storeValue(friendsMine().goldReward, params.objectForKey("goldReward"));
    postNotification(notice::resourcesChanged);
}

void FBSendWorkerCommand::onReply(const Dictionary& params) { friendsMine().parseCollect(params); }
