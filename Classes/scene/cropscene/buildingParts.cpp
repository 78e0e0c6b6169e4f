#include "buildingParts.h"
#include "DozizedoBaseScene.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/shorthands.h"
#include "Ext/utils/uiUtils.h"
#include "controller/platform/SoundController.h"
#include "controller/research/ScienceController.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "view/hud/UIComponent.h"
#include "view/research/research.h"

ParticleSystemQuad* addEffect(Node* parent, const std::string& name, Vec2 place) {
    SelfParticle* effect = ParticleController::createParticle(name, place, 0, nullptr, true);
    if (!effect) return nullptr;
    effect->setPositionType(ParticleSystemQuad::grouped);
    // Those of one blend are drawn together.
    parent->addChild(effect, effect->getBlendFunc() == kBlendNormal ? 0 : 1);
    return effect;
}

std::vector<ParticleSystemQuad*> addEffects(Node* parent, const std::string& prefix, std::initializer_list<int> numbers, Vec2 place) {
    std::vector<ParticleSystemQuad*> added;
    for (int number : numbers)
        if (auto* effect = addEffect(parent, prefix + std::to_string(number), place)) added.push_back(effect);
    return added;
}

static float zoomOf(const Node& ring) { return ring.convertToWorldSpace({1, 0}).x - ring.convertToWorldSpace({}).x; }

// Buttons and name keep their size on the screen while the map is zoomed.
static void sizeForThumb(const Node& ring, Node& buttons) {
    constexpr float kThumbZoom = 0.62f, kLeastScale = 0.7f;  // at that zoom a button measures 80 points
    if (!buttons.getParent()) return;
    for (auto& part : buttons.getParent()->getChildren()) part->setScale(std::max(kThumbZoom / zoomOf(ring), kLeastScale));
}

Vec2 keepRingOnScreen(const Node& ring, Node& buttons, float usualHeight) {
    constexpr float kHalfButton = 58, kHudIcons = 88, kHudHeight = 232, kStep = 8;
    sizeForThumb(ring, buttons);
    buttons.schedule([&](float) { sizeForThumb(ring, buttons); }, "size for a thumb");
    const float scale = buttons.getScale() * zoomOf(ring);
    std::vector<Rect> boxes;  // on the screen, around the ring's middle
    float bottom = 0;
    for (auto& holder : buttons.getChildren()) {
        if (!holder->isVisible() || !holder->getChildrenCount()) continue;
        const float half = kHalfButton * holder->getScale();
        boxes.push_back(Rect((holder->getPosition() - Vec2(half, half)) * scale, Size(2 * half, 2 * half) * scale));
        bottom = std::min(bottom, boxes.back().getMinY());
    }

    const std::vector<Rect> icons = UIComponent::getInstance() ? UIComponent::getInstance()->coveredPlaces() : std::vector<Rect>();
    float least = 0, most = 0;  // where the ring's middle may stand
    const auto hasRoomAt = [&](float height) {
        least = 0;
        most = window().width;
        for (const Rect& box : boxes) {
            // The HUD's outer columns come back after a lesson, so they always stay free.
            least = std::max(least, kHudIcons - box.getMinX());
            most = std::min(most, window().width - kHudIcons - box.getMaxX());
            for (const Rect& icon : icons) {
                if (icon.getMaxY() <= height + box.getMinY() || icon.getMinY() >= height + box.getMaxY()) continue;
                if (icon.getMidX() < window().width / 2) least = std::max(least, icon.getMaxX() - box.getMinX());
                else most = std::min(most, icon.getMinX() - box.getMaxX());
            }
        }
        return least <= most;
    };
    const Vec2 usual = ring.convertToWorldSpace({0, usualHeight});
    const float lowest = kHudHeight - bottom, wanted = std::max(usual.y, lowest);
    float height = wanted;
    while (!hasRoomAt(height) && height - kStep >= lowest) height -= kStep;
    while (!hasRoomAt(height) && height < window().height - kHudHeight) height += kStep;  // above the alliance's banner
    if (least > most) hasRoomAt(height = wanted);
    const Vec2 place(least > most ? (least + most) / 2 : std::clamp(usual.x, least, most), height);
    buttons.setPosition(ring.convertToNodeSpace(place));
    return place - usual;
}

void followMap(Node& ring, const DozizedoBaseScene* city, const std::function<void()>& place) {
    constexpr const char* kTimer = "follow the map";
    place();
    ring.schedule(
        [=, &ring](float) {
            place();
            if (!city || city->isCanMove()) ring.unschedule(kTimer);
        },
        kTimer);
}

void postGuideStep(const char* group, int number, const char* what) {
    tellGuide(fmt::format("{}_{}{}{}", group, number, *what ? "_" : "", what));
}

// --- scaffolding

bool BuildCCB::init(Plot plot) {
    struct Cloud {
        Vec2 place;
        bool flipped = false;
    };  // the first one lies to the left of its place
    static const struct {
        const char* layout;
        Vec2 offset;
        std::vector<Cloud> clouds;
    } kinds[] = {
        {"CityBuild_S", {-20, 70}, {{{30, -80}}, {{-10, -80}, true}, {{-190, -40}}, {{40, -60}, true}}},
        {"CityBuild_N", {-20, 50}, {{{-20, -60}}, {{-10, -70}, true}}},
        {"CityBuild_L",
         {0, 90},
         {{{-50, -70}}, {{-90, -90}, true}, {{0, -50}, true}, {{100, 0}, true}, {{200, 50}, true}, {{-270, -30}}, {{-350, 10}}}},
    };
    const auto& kind = kinds[int(plot)];
    if (!load(kind.layout)) return false;
    m_root->setPosition(kind.offset);
    for (const Cloud& cloud : kind.clouds) {
        Sprite* dust = Sprite::create();
        CCCommonUtils::makeEffectSpr(dust, "gary_cloud_%d.png", 12, 0.07f);
        dust->setAnchorPoint({&cloud == kind.clouds.data() ? 1.f : 0.f, 0});
        dust->setFlippedX(cloud.flipped);
        dust->setPosition(cloud.place);
        addChild(dust);
    }
    return true;
}

void BuildCCB::setNamePos(Vec2 foot, Node* backLayer, int backZ, Node* frontLayer, int frontZ) {
    m_moved.assign(m_root->getChildren().begin(), m_root->getChildren().end());
    for (auto& half : m_moved) {
        half->removeFromParentAndCleanup(false);
        half->setPosition(foot + m_root->getPosition() + half->getPosition());
        if (&half == m_moved.data()) backLayer->addChild(half, backZ);
        else frontLayer->addChild(half, frontZ);
    }
}

void BuildCCB::onBuildDelete() {
    for (auto& half : std::exchange(m_moved, {})) half->removeFromParent();
    removeFromParent();
}

// --- a tip

void MakeItemTip::bindLayout(const Layout& layout) { BIND_MEMBERS(m_picNode, m_touchNode, m_upEffectNode); }

bool MakeItemTip::init(std::function<bool()> isDue, std::function<void()> action, const std::string& picture, float interval,
                       const char* layout) {
    if (!load(layout)) return false;
    m_action = std::move(action);
    icon(m_picNode, picture, 90);
    CCCommonUtils::buildingBubbleAni(m_upEffectNode, 0, 5);
    setVisible(isDue());
    m_poll.every(interval, [this, isDue] { setVisible(isDue()); });
    setTouchEnabled(true);
    return true;
}

bool MakeItemTip::onTouchBegan(Touch* touch, Event*) {
    m_touchY = touch->getLocation().y;
    return isNodeVisible(this) && popups().getCurrViewCount() == 0 && isTouchInside(m_touchNode, touch);
}

void MakeItemTip::onTouchEnded(Touch* touch, Event*) {
    if (std::abs(touch->getLocation().y - m_touchY) <= 20 && isTouchInside(m_touchNode, touch)) m_action();
}

void ScieneQueueTip::onClickScience() { openResearch(ScienceController::instituteId()); }

// --- a harvest

bool HarvestSkillAni::init(int resource) {
    static constexpr struct {
        const char *layout, *sound;
    } kinds[] = {
        {"HarvestWood", "harvest_wood"},
        {"HarvestStone", "harvest_mithril"},
        {"HarvestIron", "harvest_iron"},
        {"HarvestFood", "harvest_farm"},
    };
    if (resource < 0 || resource >= std::ssize(kinds) || !load(kinds[resource].layout)) return false;
    setVisible(false);
    m_start.once(float(GlobalData::shared()->getRand(0, 2)), [this, sound = kinds[resource].sound] {
        setVisible(true);
        play("Harvest", [this] { removeFromParent(); });
        runAction(
            Repeat::create(Sequence::create(CallAction::create([sound] { sounds().playEffects(sound); }), DelayTime::create(0.2f)), 8));
        addEffects(this, "Harvest_", {1, 2, 3, 4, 5, 6, 7, 8, 9, 10});
    });
    return true;
}
