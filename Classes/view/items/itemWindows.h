#pragma once
// The items' windows, for other features. Each answers its window; null: there is nothing to show.
#include "records/core/Reward.h"

class Node;
class PopupBaseView;

// What a chest gave: `reply` has the "reward" list in its "itemEffectObj", and the window applies it. See also `showChest`.
PopupBaseView* openChest(const Dictionary& reply, bool closeNotice = false);
PopupBaseView* openRewardPreview(const Rewards& rewards);  // only shows
PopupBaseView* openFusion(int itemId);
PopupBaseView* openBatchBuy(int itemId, int needed);
PopupBaseView* openGiftCode();
PopupBaseView* openMerchant();
PopupBaseView* openBackpack(int tab = 1);  // 1 to 4

// Six bursts in the upper half of the screen. `lasting`: from a burst to its last sparks.
void addFireworks(Node* window, float delay, float lasting);
void flyToolReward(int itemId);  // a made item shows itself and drops into the bag
void flyMateReward(int itemId);  // the same, quick and plain
void flyRewardIcons(const Rewards& rewards);
