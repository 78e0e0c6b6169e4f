#include "FlyCell.h"
#include "Ext/utils/uiUtils.h"
#include "controller/platform/SoundController.h"
#include "engine/scene/actions.h"
#include "view/hud/UIComponent.h"

namespace {
struct Row {
    int resource;
    const char *sound, *effect, *still;  // the still picture: where no sheet has the effect's frames
    Vec2 target;                         // while its counter is hidden; x below 0: from the right; y above 0: from below
};
// clang-format off
constexpr Row flyRows[] = {
    {0,  "harvest_wood",    "Wood",    "ui_wood.png",  {100, -40}},
    {1,  "harvest_mithril", "Stone",   "ui_stone.png", {420, -40}},
    {2,  "harvest_iron",    "Iron",    "ui_iron.png",  {300, -40}},
    {3,  "harvest_farm",    "Food",    "ui_food.png",  {200, -40}},
    {5,  "harvest_mithril", "Diamond", "ui_gold.png",  {-100, -50}},
    {15, "",                "WoodBox", "boxclose.png", {40, -110}},
    {22, "harvest_mithril", "Food_Chip", "ui_chip.png", {-268, 98}},
};
// clang-format on

Sprite* makeSprite(std::string_view name, int frames) {
    const Row* row = std::ranges::find(flyRows, name, [](const Row& each) { return std::string_view(each.effect); });
    const std::string effect(name);
    if (row != std::end(flyRows) && !CCLoadSprite::getSF(effect + "_1.png"))
        return CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(row->still), 48);
    Sprite* sprite = Sprite::create();
    CCCommonUtils::makeEffectSpr(sprite, effect + "_%d.png", frames, 0.07f);
    sprite->setAnchorPoint(kAnchorMiddle);
    sprite->setScale(0.9f);
    return sprite;
}
}

FlyCell* FlyCell::create(Vec2 from, Vec2 to, int type, const std::string& name, int frames, Node* parent, float delay) {
    auto* cell = createNode<FlyCell>();
    cell->m_type = type;
    Sprite* sprite = cell->m_sprite = makeSprite(name, frames);
    sprite->setPosition(from);
    sprite->setOpacity(0);
    parent->addChild(sprite);

    // Those that follow each other bend to alternating sides, ever wider.
    const int place = int(delay * 5 + 0.001f);
    const Vec2 bend = from + Vec2(place % 2 ? 20 * place : -20 * place, 0);
    auto landed = live(cell, [cell] { cell->onFlyCellDelete(); });
    sprite->runAction(Sequence::create(DelayTime::create(delay),
                                       FadeIn::create(0),
                                       BezierTo::create(from.distance(to) / 500, {bend, to, to}),
                                       CallAction::create(std::function<void()>(landed)),
                                       RemoveSelf::create()));
    return cell;
}

void FlyCell::onFlyCellDelete() {
    if (UIComponent* hud = UIComponent::getInstance()) {
        hud->setCollectAction(false);
        hud->playIconByType(m_type);
    }
    m_sprite->removeFromParent();
    removeFromParent();
}

void flyIcons(Vec2 from, int resource, int count, float spacing, float spread, Node* layer) {
    UIComponent* hud = UIComponent::getInstance();
    if (!hud) return;
    const Row* found = std::ranges::find(flyRows, resource, &Row::resource);
    const Row row = found != std::end(flyRows) ? *found : Row{resource, "", "Food", "", {}};
    if (*row.sound) sounds().playEffects(row.sound);
    Vec2 to = hud->getIconPos(resource);
    if (to == Vec2())
        to = row.target + Vec2(row.target.x < 0 ? hud->getContentSize().width : 0, row.target.y > 0 ? -hud->getContentSize().height : 0);
    Node *cells = layer ? layer : hud->m_collectNode.get(), *pictures = layer ? layer : hud->m_flyLayer.get();
    for (int i = 0; i < count; ++i)
        cells->addChild(
            FlyCell::create(from + Vec2(((count - i) % 3 - 1) * spread, 0), to, resource, row.effect, 4, pictures, i * spacing));
}
