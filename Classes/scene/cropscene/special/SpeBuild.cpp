// What all special buildings share: their place on the map, tints, taps, bubbles, locks and tips.
#include "SpeBuild.h"
#include "CitySpecials.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/uiUtils.h"
#include "controller/city/FunBuildController.h"
#include "controller/platform/SoundController.h"
#include "engine/scene/actions.h"
#include "engine/scene/child.h"
#include "engine/ui/control_button.h"
#include "scene/cropscene/citySites.h"
#include "view/events/events.h"

constexpr int kGuideTag = 101, kBubbleButtonTag = 1988, kShadowTag = 1;
constexpr Color3B kGrey{166, 166, 166}, kUntinted{255, 255, 255};

SpeBuild* SpeBuild::create(DozizedoBaseScene& city, int itemId) {
    SpeBuild* building = autoreleased(new SpeBuild(city, itemId));
    if (auto land = buildings().bigTiles.find(itemId); land != buildings().bigTiles.end())
        building->m_unlockable = buildings().getMainCityLv() >= land->second.lv;
    building->initSpeBuild(building->layoutName());
    return building;
}

SpeBuild* SpeBuild::standOn(DozizedoBaseScene& city, int itemId, Node* anchor) {
    if (!anchor) return nullptr;
    SpeBuild* building = create(city, itemId);
    anchor->addChild(building);
    building->setNamePos(anchor->getPosition(), city.zOf(anchor));
    return building;
}

void SpeBuild::onMonthBtnClick() { openEventList(); }

void SpeBuild::bindLayout(const Layout& layout) {
    using W = SpeBuild;
    static constexpr Binding<W> table[] = {SAME_NAMES(W, onMonthBtnClick)};
    if (layout.find("m_monthBtn")) layout.bind(*this, table);  // an art pack's
    // The kinds have few members in common: they ask by name.
    m_layout = layout;
}

void SpeBuild::initSpeBuild(const std::string& layout) {
    m_bubbleNode = Node::create();
    m_tipNode = Node::create();
    m_effectNode = Node::create();
    load(layout);
    const Rect area = member("m_touchNode") ? member("m_touchNode")->boundingBox() : Rect();
    setContentSize({std::floor(2 * area.origin.x + area.size.width), std::floor(2 * area.origin.y + area.size.height)});
    for (int i = 1; i <= 4; ++i) show(fmt::format("m_edge{}", i), false);
    if (timelines()->hasSequence("def")) timelines()->runAnimationsForSequenceNamed("def");
}

// --- on the map

Node* SpeBuild::put(Node* node, Node* layer, Vec2 place, int z) {
    // Each hangs in a holder of its own, so that hiding the building doesn't change what the piece itself shows.
    Node* holder = Node::create();
    holder->setPosition(m_corner + place);
    layer->addChild(holder, z);
    m_pieces.emplace_back(holder);
    CCSafeObject<Node> kept = node;
    node->removeFromParentAndCleanup(false);
    holder->addChild(node);
    return node;
}

void SpeBuild::setNamePos(Vec2 corner, int z) {
    m_corner = corner;
    const Vec2 middle = Vec2(getContentSize()) / 2;
    put(m_layout.root(), m_city.getBatchNode(), {}, cityDepth(z, int(middle.y), 10));
    put(m_effectNode, m_city.getLabelLayer(), {}, 0);
    put(m_bubbleNode, m_city.getTopLayer(), middle + (m_itemId == specialIds::kShip ? Vec2(0, 60) : Vec2(-10, 10)), 0);
    put(m_tipNode, m_city.getTopLayer(), middle, 1);
    if (Node* plate = member("m_tipsNameNode")) put(plate, m_city.getTopLayer(), {}, 2);
    setUpKind();
}

void SpeBuild::onBuildDelete() {
    for (auto& piece : std::exchange(m_pieces, {})) piece->removeFromParent();
    retainRemoveFromParent();
}

void SpeBuild::show(std::string_view name, bool visible) const {
    if (Node* node = member(name)) node->setVisible(visible);
}

void SpeBuild::setAllBuildVisible(bool visible) {
    m_buildVisible = visible;
    for (auto& piece : m_pieces) piece->setVisible(visible);
}

void SpeBuild::showSpeBuildNameLayer(bool shown) { show("m_tipsNameNode", shown); }
bool SpeBuild::getSpeBuildNameLayer() const { return member("m_tipsNameNode") && member("m_tipsNameNode")->isVisible(); }
Node* SpeBuild::getGuideNode() const { return getChildByTag(kGuideTag) ? getChildByTag(kGuideTag) : member("m_touchNode"); }
Node* SpeBuild::getRewardBtn() const { return m_bubbleNode->getChildByTag(kBubbleButtonTag); }

void SpeBuild::onPlayUnlock(std::function<void()> gone) {
    m_canClick = false;
    m_tap.stop();
    setWhite();
    setLock(false);
    m_effectNode->removeAllChildren();
    play("Default Timeline", std::move(gone));
}

// --- tints

void SpeBuild::tint(Color3B color) {
    Node* picture = member("m_spr");
    if (!picture) return;
    picture->stopActionByTag(kShadowTag);
    picture->setColor(color);
}

void SpeBuild::setGary() {
    tint(kGrey);
    if (m_itemId == specialIds::kFlag) timelines()->runAnimationsForSequenceNamed("Click");
}
void SpeBuild::setWhite() { tint(kUntinted); }
void SpeBuild::stopShadow() { tint(kUntinted); }

void SpeBuild::playShadow() {
    stopShadow();
    if (Node* picture = member("m_spr"))
        picture->runAction(RepeatForever::create(Sequence::create(TintTo::create(0.5f, kGrey), TintTo::create(0.5f, kUntinted))))
            ->setTag(kShadowTag);
}

// --- taps

bool SpeBuild::isInside(std::string_view name, Touch* touch) const { return member(name) && isTouchInside(member(name), touch); }
bool SpeBuild::onTouchBegan(Touch* touch, Event*) { return m_buildVisible && isBuildingTouched(member("m_touchNode"), touch); }

void SpeBuild::onTouchEnded(Touch*, Event*) {
    if (!m_canClick || m_tap.isRunning()) return;
    setGary();
    m_tap.once(0.1f, [this] {
        // The tap may lead to another scene.
        CCSafeObject<Node> kept = this;
        setWhite();
        m_tap.once(0.2f, [] {});
        onClickThis();
    });
}

bool SpeBuild::takeTap(Touch* touch) {
    if (!onTouchBegan(touch, nullptr)) return false;
    onTouchEnded(touch, nullptr);
    return true;
}

bool SpeBuild::showBoxBuildBtnsView() {
    auto* city = dynamic_cast<DozizedoScene*>(&m_city);
    if (!city || isInNewGuide()) return false;
    sounds().playEffects("city_building");
    if (!city->onShowSpeBtnsView(m_corner.x + getContentSize().width / 2, m_corner.y + 50, m_itemId)) return false;
    // The ring asks for it again when it closes.
    removeSpeBuildState();
    return true;
}

// --- what invites a tap

// Effects of one blend stand together, so that they are drawn together.
void SpeBuild::addParticles(const std::string& prefix, std::initializer_list<int> numbers, Vec2 place) {
    for (int number : numbers)
        if (auto* particle = ParticleController::createParticle(prefix + std::to_string(number), place))
            m_effectNode->addChild(particle, particle->getBlendFunc() == kBlendNormal ? 0 : 1);
}

Sprite* SpeBuild::addEffectPop(const std::string& icon, std::function<void()> tapped) {
    // The same one stays: a finger may be on it.
    if (icon != m_popIcon || !lastChildOf<Sprite>(m_bubbleNode)) {
        removeSpeBuildState();
        m_popIcon = icon;
        CCCommonUtils::addEffectPop(m_bubbleNode, icon)
            ->addHandler(ControlEvent::touchUpInside, [call = live(std::move(tapped))](Ref*, ControlEvent) {
                auto own = call;  // it may take the button away
                own();
            });
    }
    return lastChildOf<Sprite>(m_bubbleNode);
}

void SpeBuild::removeSpeBuildState() {
    m_popIcon.clear();
    m_bubbleNode->stopAllActions();
    m_bubbleNode->setRotation(0);
    m_bubbleNode->removeAllChildren();
}

void SpeBuild::setLock(bool locked, bool bounces) {
    if (m_lockSpr) m_lockSpr->removeFromParent();
    m_lockSpr = locked ? CCLoadSprite::createSprite("build_lock.png") : nullptr;
    if (!m_lockSpr) return;
    m_lockSpr->setName("lock");
    m_lockSpr->setPosition(Vec2(getContentSize()) / 2 + Vec2(0, 30));
    m_effectNode->addChild(m_lockSpr, 2);
    auto jump = [](float up) { return Ease::create(MoveBy::create(0.5f, {0, up}), Curve::elasticIn); };
    if (bounces) m_lockSpr->runAction(RepeatForever::create(Sequence::create(jump(10), jump(-10))));
}

// The tip shows for five seconds, the first time at once. `fill` answers whether there is something to say.
void SpeBuild::cycleTip(int hiddenSeconds, std::function<bool()> fill) {
    m_tipNode->setVisible(false);
    m_tipSeconds = hiddenSeconds + 1;
    auto step = [this, hiddenSeconds, fill = std::move(fill)] {
        const bool shown = m_tipNode->isVisible();
        if (shown ? m_tipSeconds >= 5 : m_tipSeconds > hiddenSeconds) {
            m_tipNode->setVisible(!shown && fill());
            m_tipSeconds = 0;
        }
        ++m_tipSeconds;
    };
    step();
    m_check.every(1, step);
}
