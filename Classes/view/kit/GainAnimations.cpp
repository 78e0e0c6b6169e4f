#include "GainAnimations.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/notices.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "engine/ui/control_button.h"
#include "records/lottery/luckyDraw.h"
#include "rewardViews.h"
#include "view/hud/UIComponent.h"

namespace {
struct Gain {
    const char *picture, *sound;  // of the flying icon
    const char *figure, *rain;    // the piece that rains, and its sound
};
// Wood, stone, iron, food, steel, event coins.
constexpr Gain gains[] = {
    {"The-fountain_icon1.png", "harvest_wood", "wood", "ui_woodreward"},
    {"The-fountain_icon4.png", "harvest_mithril", "Stone", "harvest_mithril"},
    {"The-fountain_icon3.png", "harvest_iron", "Iron", "harvest_iron"},
    {"The-fountain_icon2.png", "harvest_farm", "food", "ui_foodreward"},
    {"ui_steel.png", "harvest_mithril", "", ""},
    {"", "harvest_mithril", "ActivitiesCoin", "ui_reward"},
};
constexpr Gain kOther{"", "harvest_mithril", "", ""};
constexpr int kSteel = 4;

const Gain& gainOf(int type) { return type >= 0 && type < int(std::size(gains)) ? gains[type] : kOther; }

Vec2 iconPoint(int resource) {
    const UIComponent* hud = UIComponent::getInstance();
    return hud ? hud->getIconWorldPoint(resource) : Vec2();
}

void bounceIcon(int resource) {
    if (UIComponent* hud = UIComponent::getInstance()) hud->playIconByType(resource);
}

void playSoon(Node* node, const std::string& sound) {
    if (!sound.empty()) node->scheduleOnce([sound](float) { ControlButton::playSound(sound); }, 0.2f, "sound");
}
}

// --- rain

bool DropRdCCB::init(int type) {
    m_type = type;
    CCBLoadFile("DropRdCCB", this, this);
    return true;
}

void DropRdCCB::onEnter() {
    CCAniNode::onEnter();
    playSoon(this, gainOf(m_type).rain);
    scheduleOnce([this](float) { removeFromParent(); }, 3, "end");
    std::vector<FiniteTimeAction*> drops;
    for (int row = 1; row <= 7; ++row)
        for (int i = 0; i < row; ++i) {
            Vec2 place(float(360 - 40 * row + 80 * i + randomInt(-20, 20)), float(110 - 10 * row + randomInt(-20, 20)));
            drops.push_back(CallAction::create([this, place] { onDropOneCell(place); }));
            drops.push_back(DelayTime::create(float(randomInt(0, 1)) * 0.1f));
        }
    runAction(Sequence::create(drops));
}

void DropRdCCB::onDropOneCell(const Vec2& place) {
    auto* piece = VQSkeletonAnimation::createWithFile("Spine/World/DropRdCCB.json", "Dozizedo/Dozizedo_30.atlas");
    piece->setPosition(place + Vec2(0, 600));
    addChild(piece);
    if (const char* name = gainOf(m_type).figure; *name) piece->setAnimation(0, name, false);
}

// --- dropped rewards

bool DropSacrificeAnim::init(int type, int count, const Vec2& target) {
    m_type = type;
    m_count = count == 1 || count == 2 || count == 5 ? count : 10;
    m_target = target;
    Layout layout = readLayout("Sacrifice", this);
    addChild(layout.root());
    bool isReward = type < 0 || type > kSteel;
    std::string picture = isReward ? rewardPicture(DrawPrize{type}.reward()) : gainOf(type).picture;
    if (picture.empty()) return true;
    for (int group : {1, 2, 5, 10}) {
        if (group > m_count) break;
        for (int i = 1; Node* holder = layout.find(fmt::format("m_dropNode10_{}_{}", group, i)); ++i) {
            holder->removeAllChildren();
            if (isReward && int(m_sprites.size()) >= m_count) continue;
            Sprite* sprite = CCLoadSprite::createSprite(picture);
            sprite->setScale(isReward ? 0.8f : 0.5f);
            holder->addChild(sprite);
            m_sprites.emplace_back(sprite);
        }
    }
    return true;
}

void DropSacrificeAnim::onEnter() {
    CCAniNode::onEnter();
    playSoon(this, gainOf(m_type).sound);
    getAnimationManager()->setAnimationCompletedCallback(this, &DropSacrificeAnim::onPlayEnd);
    getAnimationManager()->runAnimationsForSequenceNamed("x" + std::to_string(m_count));
}

void DropSacrificeAnim::onPlayEnd() {
    bool flies = m_type != kSteel;
    Vec2 target = m_type >= 0 && m_type < kSteel ? iconPoint(m_type) : m_target;
    for (size_t i = 0; i < m_sprites.size(); ++i) {
        Sprite* sprite = m_sprites[i];
        if (!flies) {
            sprite->runAction(Sequence::create(DelayTime::create(0.25f), FadeOut::create(0.25f)));
            continue;
        }
        float seconds = 0.5f * float(i + 1) / float(m_sprites.size());
        sprite->runAction(Sequence::create(DelayTime::create(0.25f),
                                           MoveTo::create(seconds, sprite->getParent()->convertToNodeSpace(target)),
                                           FadeOut::create(0.2f),
                                           CallAction::create([type = m_type] { bounceIcon(type); })));
    }
    scheduleOnce([this](float) { onDelete(); }, flies ? 1 : 0.5f, "end");
}

void DropSacrificeAnim::onDelete() {
    CCSafeObject<DropSacrificeAnim> self(this);
    m_sprites.clear();
    removeFromParent();
    postNotification(notice::gainLanded);
}

// --- parachute

bool ParachuteAnim::init(int type) {
    m_type = type;
    Layout layout = readLayout("SacrificeParachute", this);
    addChild(layout.root());
    m_mainNode = layout.find("m_mainNode");
    m_endPointSpr = dynamic_cast<Sprite*>(layout.find("m_endPointSpr"));
    return true;
}

void ParachuteAnim::onEnter() {
    CCAniNode::onEnter();
    playSoon(this, gainOf(m_type).sound);
    getAnimationManager()->setAnimationCompletedCallback(this, &ParachuteAnim::onPlayEnd);
    getAnimationManager()->runAnimationsForSequenceNamed("x5");
}

void ParachuteAnim::onPlayEnd() {
    bool isResource = m_type >= 0 && m_type < kSteel;
    if (isResource && m_mainNode) {
        Sprite* sprite = CCLoadSprite::createSprite(gainOf(m_type).picture);
        if (m_endPointSpr) sprite->setPosition(m_endPointSpr->getPosition());
        m_mainNode->addChild(sprite);
        sprite->runAction(Sequence::create(MoveTo::create(0.2f, m_mainNode->convertToNodeSpace(iconPoint(m_type))),
                                           FadeOut::create(0.1f),
                                           CallAction::create([type = m_type] { bounceIcon(type); })));
    }
    scheduleOnce([this](float) { removeFromParent(); }, 0.6f, "end");
}

// --- a finished building

void FlyCBuildView::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_expItemNode, m_expName, m_expNode, m_expValue, m_particleNode, m_powerItemNode, m_powerName, m_powerNode, m_powerValue);
}

bool FlyCBuildView::init() {
    CCBLoadFile("FlyCBuildView", this, this);
    m_expName->setString(lang("107509"));
    m_powerName->setString(lang("102163"));
    for (Node* node : {m_expNode.get(), m_powerNode.get()}) ParticleController::burst(node, "UIGlowLoop_", 2);
    setVisible(false);
    return true;
}

void FlyCBuildView::onShowInfo(int exp, int power) {
    auto show = [](Node* item, Label* value, int amount, float y) {
        item->setVisible(amount > 0);
        item->setPositionY(y);
        value->setString("+" + written::count(amount));
    };
    show(m_expItemNode, m_expValue, exp, power > 0 ? 30 : 0);
    show(m_powerItemNode, m_powerValue, power, exp > 0 ? -30 : 0);
    setVisible(true);
    getAnimationManager()->setAnimationCompletedCallback([this] { setVisible(false); });
    getAnimationManager()->runAnimationsForSequenceNamed("FadeIn");
    m_particleNode->removeAllChildren();
    scheduleOnce([this](float) { ParticleController::burst(m_particleNode, "Construction_", 8); }, 0.4f, "boom");
}
