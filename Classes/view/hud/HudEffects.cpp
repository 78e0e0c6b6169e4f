#include "Ext/utils/written.h"
#include "controller/exploration/ExploreQuestController.h"
#include "controller/quests/WhipQuestController.h"
#include "engine/base/convert.h"
#include "engine/scene/director.h"
#include "hudKit.h"
#include "records/city/notices.h"
#include "records/queue/notices.h"
#include "scene/cropscene/FlyCell.h"
#include "scene/cropscene/cityCalls.h"
#include "view/kit/GainAnimations.h"
#include "view/world/world.h"

using namespace hud;

namespace {
constexpr int kExp = 6, kItem = 7, kBox = 15;

struct FlownReward {
    int kind;  // a resource, or one of the above
    std::string icon;
    long long amount;
};
using FlownRewards = std::vector<FlownReward>;

struct RewardKind {
    int kind;
    const char *icon, *questKey;  // the attribute of a quest's record
};
// clang-format off
constexpr RewardKind rewardKinds[] = {  // in the order in which they are shown, after the items
    {5,    "ui_gold_big.png",  "gold"},
    {3,    "ui_food_max.png",  "food"},
    {0,    "ui_wood_max.png",  "wood"},
    {kExp, "item785.png",      "exp"},
    {2,    "ui_iron_max.png",  ""},
    {1,    "ui_stone_max.png", ""},
};
// clang-format on

void addItems(FlownRewards& rewards, const std::string& idList, const std::string& countList) {
    const auto ids = CCCommonUtils::splitString(idList, "|"), counts = CCCommonUtils::splitString(countList, "|");
    for (size_t i = 0; i < std::min(ids.size(), counts.size()); ++i)
        rewards.push_back({kBox, CCCommonUtils::getIcon(ids[i]), toInt(counts[i])});
}

FlownRewards rewardsOfQuest(const std::string& id) {
    FlownRewards rewards;
    addItems(rewards, CCCommonUtils::getPropById(id, "item"), CCCommonUtils::getPropById(id, "num"));
    for (const RewardKind& row : rewardKinds)
        if (const int amount = toInt(CCCommonUtils::getPropById(id, row.questKey)); amount > 0)
            rewards.push_back({row.kind, row.icon, amount});
    return rewards;
}

// Of a list as the server sends it: "type" and "value".
FlownRewards rewardsOfList(const Array* list) {
    FlownRewards rewards;
    auto each = [list](int type, auto take) {
        for (size_t i = 0; list && i < list->count(); ++i)
            if (const Dictionary* entry = list->getDictionary(i); entry && entry->getInt("type", -1) == type) take(*entry);
    };
    each(kItem, [&](const Dictionary& entry) {
        if (const Dictionary* items = entry.getDictionary("value"))
            addItems(rewards, items->getString("itemId"), items->getString("rewardAdd"));
    });
    for (const RewardKind& row : rewardKinds)
        each(row.kind, [&](const Dictionary& entry) { rewards.push_back({row.kind, row.icon, entry.getInt("value")}); });
    return rewards;
}

// Ten icons from the middle of the screen, below windows or in the layer of one.
void fallApart(int resource, Node* window) {
    const Size size = Director::getInstance()->getWinSize();
    flyIcons({size.width / 2, 350 - size.height}, resource, 10, 0.2f, 0, window);
}

// Rewards pop up in rows of four, then go to the player's head, or fall apart. The layer begins at the upper left corner.
void popUp(Node* layer, const FlownRewards& rewards, float bottom, float scale, const std::function<bool(int kind)>& goesToHead,
           Node* ofWindow = nullptr) {
    const Size window = Director::getInstance()->getWinSize();
    const int count = int(rewards.size());
    if (std::ranges::count(rewards, kBox, &FlownReward::kind)) CCLoadSprite::autoDoResourceItemIcon(layer);
    for (int i = 0; i < count; ++i) {
        const FlownReward& reward = rewards[i];
        const int inRow = std::min(4, count - i / 4 * 4);
        const Vec2 place(window.width / 2 + std::floor(155 * (i % 4 - (inRow - 1) / 2.f)), bottom - window.height + 140 * (i / 4));

        Sprite* plate = CCLoadSprite::createSprite("main_ui/heidi2.png");
        auto* amount = CCLabelVQBMFont::create(written::brief(reward.amount), "pve_fnt_boss.fnt");
        amount->setAnchorPoint(kAnchorMiddle);
        amount->setScale(0.7f);
        amount->setPosition(plate->getContentSize().width / 2, 10);
        plate->addChild(amount, 1);
        ParticleController::burst(plate, "rewarditems_", 3, Vec2(plate->getContentSize()) / 2);
        plate->setAnchorPoint({0.5f, 0.2f});
        plate->setPosition(place);
        plate->setScale(0);
        plate->runAction(
            Sequence::create(ScaleTo::create(0.1f, 1.2f * scale), DelayTime::create(1), ScaleTo::create(0.1f, 0), RemoveSelf::create()));
        layer->addChild(plate);

        Sprite* icon = CCLoadSprite::createSprite(reward.icon);
        FiniteTimeAction* leave = Spawn::create(MoveTo::create(0.5f, {40, -110}), ScaleTo::create(0.8f, 0));
        if (!goesToHead(reward.kind))
            leave = Sequence::create(ScaleTo::create(0.2f, 0),
                                     CallAction::create([ofWindow, kind = reward.kind] { fallApart(kind, ofWindow); }));
        icon->setPosition(place + Vec2(0, 50));
        icon->setScale(0);
        icon->runAction(Sequence::create(
            ScaleTo::create(0.15f, 1.5f * scale), ScaleTo::create(0.15f, scale), DelayTime::create(1), leave, RemoveSelf::create()));
        layer->addChild(icon);
    }
}

Node* addNode(Node* parent) {
    Node* node = Node::create();
    parent->addChild(node);
    return node;
}

void removeAfter(Node* node, float seconds) { node->runAction(Sequence::create(DelayTime::create(seconds), RemoveSelf::create())); }

void burstAt(Node* holder, const char* effect, int count) {
    Node* node = addNode(holder);
    ParticleController::burst(node, effect, count);
    removeAfter(node, 0.5f);
}
}

HudEffects::HudEffects(UIComponent& hud) : HudPart(hud) {}
HudEffects::~HudEffects() = default;

void HudEffects::bind(const Layout& layout) { BIND_PART(m_collectNode, m_bagCollectNode, m_tdDestroyEffNode); }

void HudEffects::start() {
    ParticleController::initParticle();
    m_flyLayer = addNode(m_collectNode);
    m_bagFlyLayer = addNode(m_bagCollectNode);
    m_clickEffLayer = addNode(m_node);
    m_observers.on(notice::powerLanded, [this] { burstAt(m_hud.m_powerParticleNode, "Collection_fig_", 5); });
    m_observers.on(notice::experienceLanded, [this] { burstAt(m_hud.m_expParticleNode, "Collection_exp_", 2); });
}

// --- gains

void HudEffects::showFlyCBView(int exp, int power) {
    m_hud.expectPower(power);
    if (!m_flyCBView) {
        m_flyCBView = FlyCBuildView::create();
        m_flyCBView->setPosition(Vec2(m_node->getContentSize()) / 2);
        m_node->addChild(m_flyCBView);
    }
    m_flyCBView->onShowInfo(exp, power);
}

void HudEffects::showCreateSoldierPowerAni(int power) {
    showFlyCBView(0, power);
    if (sceneId() == kCityScene) flyPowerInCity(Vec2(m_node->getContentSize()) / 2);
}

// Resources fall apart when items come with them; in a window, when they come alone.
static bool popUpQuest(const std::string& questId, Node* layer, Node* ofWindow = nullptr) {
    const FlownRewards rewards = rewardsOfQuest(questId);
    const bool withItems = std::ranges::count(rewards, kBox, &FlownReward::kind) > 0, fallsApart = withItems == !ofWindow;
    const float ratio = CCCommonUtils::getPadNodeRatio();
    popUp(layer, rewards, 400, ratio * ratio, [fallsApart](int kind) { return !fallsApart || kind == kExp; }, ofWindow);
    return !rewards.empty();
}
bool HudEffects::flyReward(const std::string& questId, Node* window) { return popUpQuest(questId, window, window); }
void HudEffects::flyReward(const std::string& questId) { popUpQuest(questId, m_collectNode); }

void HudEffects::flyHelicopterReward() {
    popUp(m_collectNode, rewardsOfList(exploreQuests().getRewardList()), 350, 1, [](int kind) { return kind == kBox || kind == kExp; });
}

void HudEffects::flyPrisonReward() {
    Vec2 place(m_node->getContentSize().width / 2, 350 - m_node->getContentSize().height);
    for (const FlownReward& reward : rewardsOfList(WhipQuestController::getInstance()->getRewardList())) {
        if (reward.kind == kExp || reward.kind == 1 || reward.kind == 2) continue;
        CCCommonUtils::flyUiResText(written::change(reward.amount), m_collectNode, place, palette::green, kFloatBordered, 30);
        place.y += 34;  // or they would cover each other
        onFlyOutPut(reward.kind);
    }
}

void HudEffects::onFlyOutPut(int resource) { fallApart(resource, nullptr); }

// --- a new entry introduces itself

// It hangs in the running scene and outlives this HUD, should a battle begin meanwhile.
void HudEffects::flyToHud(const std::string& icon, Node* landing, std::function<void(UIComponent*)> then, float darkAfter) {
    if (sceneId() == kCityScene) showCityFlag();
    Director* director = Director::getInstance();
    Node* dark = LayerColor::create({0, 0, 0, 140});
    dark->setName("flight");
    director->getRunningScene()->addChild(dark, 9999);

    Node* holder = addNode(dark);
    dark->setCascadeOpacityEnabled(false);
    Sprite* picture = CCLoadSprite::createSprite(icon);
    picture->setScale(1.2f);
    holder->addChild(picture, 2);
    ParticleController::burst(holder, "MallBagUse_", 3);
    holder->setPosition(Vec2(director->getWinSize()) / 2);
    holder->setScale(0);
    auto land = [dark, then = std::move(then)] {
        then(UIComponent::getInstance());
        removeAfter(dark, 0);
    };
    holder->runAction(Sequence::create(EaseBackOut::create(Spawn::create(ScaleTo::create(0.5f, 1.3f), MoveBy::create(0.5f, {0, 170}))),
                                       DelayTime::create(1.5f),
                                       EaseBackIn::create(Spawn::create(ScaleTo::create(0.5f, 0), MoveTo::create(0.5f, middleOf(landing)))),
                                       DelayTime::create(darkAfter),
                                       CallAction::create(std::function<void()>(land))));
}

void HudEffects::flyScienceAni() {
    CCLoadSprite::autoDoResourceScienceIcon(m_node);
    flyToHud(
        CCCommonUtils::getIcon("794100"),
        m_hud.m_buildNode,
        [](UIComponent*) {
            postNotification(notice::queueLessonShown);
            tellGuide("fly_science_icon");
        },
        1.5f);
}

// --- glows

Node* HudEffects::createLightSprite(Node* parent, const Vec2& position) {
    Node* glow = addNode(parent);
    glow->setName("glow");
    ParticleController::burst(glow, "UIGlow_", 3, position, 0, false);
    return glow;
}

void HudEffects::showClickEff(const Vec2& position) { removeAfter(createLightSprite(m_clickEffLayer, position), 0.2f); }

void HudEffects::onShowTDDestroyEff() { openBuildingCrash(); }

void HudEffects::onHideTDDestroyEff() {
    m_tdDestroyEffNode->stopAllActions();
    m_tdDestroyEffNode->removeAllChildren();
}
