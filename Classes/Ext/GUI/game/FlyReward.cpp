/*
 * Flies rewards to the player's portrait. FlyReward shows a row of items with their gains and only
 * then stores the new totals, because a gain may be worked out from the count still held. The
 * items hang in the dialog level beside the row node, which goes when the first arrives or a newer
 * reward is shown. FlyRewardPic bounces a single picture over a darkened HUD before it flies;
 * pictures under way together share one dark layer.
 */
#include "FlyReward.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCModelLayer.h"
#include "Ext/GUI/levels.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/notices.h"
#include "Ext/shorthands.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/itemUtils.h"
#include "Ext/utils/uiUtils.h"
#include "Ext/utils/utilHooks.h"
#include "engine/base/convert.h"
#include "engine/base/weak.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/ui/control_button.h"

// In the window; its upper left corner while there is no HUD.
static Vec2 headPoint() {
    // In world coordinates, so whoever moves a node there converts the point to that node's parent
    // first.
    Node* head = uiHooks().headNode();
    return head && head->getParent() ? head->getParent()->convertToWorldSpace(head->getPosition()) : Vec2(0, window().height);
}

// --- items

static const Dictionary& itemOf(Ref* reward) { return *CCCommonUtils::castDict(CCCommonUtils::castDict(reward)->objectForKey("value")); }

// A stated gain comes first; otherwise it is the new total less what is held. A total of 12 with 9
// held gives 3. An item without facts counts as 0 held, and without any of the fields the gain is
// 0.
int amountGained(const Dictionary& item) {
    if (item.has("rewardAdd")) return item.getInt("rewardAdd");
    for (const char* total : {"count", "countString"})
        if (item.has(total)) return item.getInt(total) - utilHooks().item(item.getInt("itemId")).value_or(ItemFacts()).count;
    return 0;
}

bool FlyReward::init(const Dictionary* params) {
    const Array* rewards = params ? params->getArray("reward") : nullptr;
    if (!rewards || !rewards->count()) return true;
    // Must come before the counts are stored: afterwards total and held would be equal, and gains
    // worked out from them would be 0.
    show(*rewards);
    for (auto& reward : *rewards)
        if (const Dictionary& item = itemOf(reward); item.has("count"))  // without it, the player would be left with none
            utilHooks().setItemCount(item.getInt("itemId"), item.getInt("count"), item.getString("uuid"));
    return true;
}

void FlyReward::show(const Array& rewards) {
    // Sent before this row listens for it, so it removes an older row and not this one.
    postNotification("removeRewardAllHint");
    Node* level = levelNode(kDialogLevel);
    if (!level) return;
    m_observers.on("removeRewardAllHint", [this] { removeSelf(); });
    level->addChild(this, 1000);

    std::vector<const Dictionary*> items;
    for (auto& reward : rewards) {
        if (amountGained(itemOf(reward)) < 1) break;
        items.push_back(&itemOf(reward));
    }
    if (items.empty()) return removeSelf();

    // In a row about the middle; many move closer together.
    const float step = std::min(300.f, window().width / items.size());
    // Four items in a window 640 wide stand 160 apart, at -240, -80, 80 and 240 from the middle.
    // Two would have 320 each but are held to 300, at -150 and 150.
    for (size_t i = 0; i < items.size(); ++i)
        fly(items[i]->getString("itemId"), amountGained(*items[i]), Vec2(window()) / 2 + Vec2(step * (i - (items.size() - 1) / 2.f), 0));
}

void FlyReward::fly(const std::string& itemId, int gain, Vec2 place) {
    // Start and place are the same, so the item grows where it stands. It can outlive the row,
    // hence the weak pointer: a late arrival may find the row gone.
    flyItemToHead(getParent(), itemId, gain, place, place, [row = WeakObject<FlyReward>(this)] {
        if (row.get()) row->removeSelf();
    });
}

// An item flies on by itself when a newer reward takes this one's place, so it holds its own icon sheet.
void flyItemToHead(Node* level, const std::string& itemId, int gain, Vec2 start, Vec2 place, std::function<void()> arrived, float rest) {
    Node* item = Node::create();
    item->setName("flying reward");
    // Sheets loaded from here to the clearing below belong to the item; left set, it would go on
    // collecting those of others.
    CCLoadSprite::setLoadResourceNode(item);
    const auto add = [item](const std::string& frame) {
        Sprite* picture = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(frame, true, 1), 90, true);
        picture->setAnchorPoint({0.5f, 0});
        item->addChild(picture);
    };
    constexpr int kMaterial = 7;  // its ground alone tells the quality, which counts from 1
    if (const auto facts = utilHooks().item(toInt(itemId)); facts && facts->type == kMaterial)
        add(CCCommonUtils::getToolBgByColor(facts->color - 1));
    add(CCCommonUtils::getIcon(itemId));
    CCLoadSprite::clearLoadResourceNode(item);
    if (itemId != "200361") {
        auto* label = CCLabelVQ::create("+ " + CC_ITOA(gain), 24);
        label->setColor(palette::green);
        // Below the picture: on it, it is hard to read.
        label->setAnchorPoint({0.5f, 1});
        item->addChild(label);
    }
    item->setScale(0);
    item->setPosition(start);
    level->addChild(item, 1);
    ControlButton::playSound("ui_loteryrwd");

    // The goal is worked out now, before the item appears, so a portrait that moves during the
    // flight isn't followed.
    auto* away = Spawn::create(EaseBackIn::create(ScaleTo::create(0.5f, 0)),
                               EaseBackIn::create(MoveTo::create(0.5f, level->convertToNodeSpace(headPoint()))));
    auto* arrive = CallAction::create([arrived] {
        postNotification(notice::nudgePortrait);
        arrived();
    });
    auto* appear = Spawn::create(EaseBackOut::create(ScaleTo::create(0.5f, 1)), EaseBackOut::create(MoveTo::create(0.5f, place)));
    // Half a second to appear, the rest, half a second to fly. The callback runs before the item
    // is removed.
    item->runAction(Sequence::create(appear, DelayTime::create(rest), away, arrive, RemoveSelf::create()));
}

// Leaving the parent may drop the last reference while a method or callback of this object is
// still running; the extra one keeps it alive until the pool is drained.
void FlyReward::removeSelf() {
    retain();
    autorelease();
    removeFromParent();
}

// --- pictures

constexpr int kDarkLayerTag = 90001;

void FlyRewardPic::addFlyRewardAnim(const std::string& kind, const Vec2& start, const std::string& picture, float delay) {
    Node* hud = levelNode(kHudLevel);
    if (!hud) return;
    // Found by its tag, so several pictures at once darken the HUD only once; they are all drawn
    // one layer above it.
    if (!hud->getChildByTag(kDarkLayerTag)) {
        auto* dark = CCModelLayerColor::create();
        dark->setColor({0, 0, 0});
        dark->setOpacity(200);
        dark->setContentSize(window());
        dark->setTag(kDarkLayerTag);
        hud->addChild(dark, 10001);
    }
    hud->addChild(create(kind, start, picture, delay), 10002);
}

bool FlyRewardPic::init(const Vec2& start, const std::string& frame, float delay) {
    CCLoadSprite::setLoadResourceNode(this);
    Sprite* picture = CCLoadSprite::createSprite(frame);
    CCLoadSprite::clearLoadResourceNode(this);
    picture->setPosition(start);
    addChild(picture);
    auto bounce = [](float scale) { return ScaleTo::create(0.125f, scale); };
    picture->runAction(Sequence::create(
        bounce(1.5f), bounce(1.2f), bounce(1.4f), bounce(1.2f), CallAction::create([=, this] { playFlyAnim(picture, delay); })));
    // Runs beside the bounces: the picture has risen by 100 after the first of them, and the
    // flight begins after all four, at half a second.
    picture->runAction(MoveBy::create(0.125f, {0, 100}));
    return true;
}

void FlyRewardPic::playFlyAnim(Node* picture, float delay) {
    // The portrait waits as long as the flight lasts, so with a delay of 0 it starts to pulse as
    // the picture arrives. It ends at scale 1.
    if (Node* head = uiHooks().headNode())
        head->runAction(Sequence::create(DelayTime::create(0.5f),
                                         ScaleTo::create(0.2f, 0.8f),
                                         ScaleTo::create(0.3f, 1.2f),
                                         ScaleTo::create(0.3f, 0.8f),
                                         ScaleTo::create(0.2f, 1)));
    auto* away = Spawn::create(MoveTo::create(0.5f, convertToNodeSpace(headPoint())), ScaleTo::create(0.5f, 0.1f));
    picture->runAction(Sequence::create(DelayTime::create(delay), away, CallAction::create([this] { onFlyRewardDelete(); })));
}

void FlyRewardPic::onFlyRewardDelete() {
    // Looked up while this node still has its parent, through which the layer is found.
    if (Node* dark = getParent() ? getParent()->getChildByTag(kDarkLayerTag) : nullptr)
        dark->removeFromParent();  // the first to arrive, for all
    removeFromParent();
}
