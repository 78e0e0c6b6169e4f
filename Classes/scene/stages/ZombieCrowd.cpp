/*
 * Draws a running battle. Each call of follow gives newly met zombies and soldiers a figure on the
 * layer, then moves, sorts and animates the figures after the battle's state. stand must come
 * first, since the layer and the depth function are null until then. follow doesn't take zombies
 * away: that is left to leave, one event at a time, and to clear. Soldiers need no event, as each
 * pass compares their figures with the battle's lists.
 */
#include "ZombieCrowd.h"
#include "Ext/CCLoadSprite.h"
#include "view/kit/kit.h"

constexpr float kHealthWidth = 34, kOverHead = 40;
constexpr int kOverZombies = 3000;

void ZombieCrowd::follow(const TowerBattle& battle) {
    for (const TowerBattle::Zombie& zombie : battle.zombies()) {
        One& one = m_zombies[zombie.id];
        if (!one.figure) {
            one.figure = Figure::create(zombieKind(zombie.kind).figure, "S");
            one.figure->setAnchorPoint({0.5f, 0.3f});
            one.figure->setScale(m_size);
            m_layer->addChild(one.figure);
            one.bar = Sprite::createWithSpriteFrame(CCLoadSprite::getWhiteSpriteFrame());
            one.bar->setColor(palette::red);
            one.bar->setAnchorPoint({0, 0.5f});
            m_layer->addChild(one.bar, kOverZombies);
        }
        // Being held counts as one more direction, so a clip is started only on a change. Starting
        // it at each call would keep the figure on its first frames.
        const std::string direction = zombie.isHeld ? "attack" : directionOf(zombie.heading);
        if (direction != one.direction) {
            one.direction = direction;
            if (zombie.isHeld) one.figure->play(one.figure->frames("attack"), 0.1f);
            else one.figure->march(direction);
        }
        one.figure->setPosition(zombie.at);
        one.figure->setLocalZOrder(m_depth(zombie.at));
        one.figure->setColor(battle.isSlowed(zombie) ? Color3B(150, 140, 120) : Color3B(255, 255, 255));
        const Size dot = one.bar->getContentSize();
        const float width = kHealthWidth * m_size;
        one.bar->setVisible(zombie.health < zombie.full);
        // At size 1, with 25 of 100 health left, the bar is 34 * 0.25 = 8.5 wide; dividing by the
        // sprite's own width makes that a scale. Health below zero counts as none, or the bar
        // would flip to the left.
        one.bar->setScaleX(width * float(std::max(0., zombie.health) / zombie.full) / dot.width);
        one.bar->setScaleY(5 * m_size / dot.height);
        one.bar->setPosition(zombie.at + Vec2(-width / 2, kOverHead * m_size));
    }
    followSoldiers(battle);
}

void ZombieCrowd::followSoldiers(const TowerBattle& battle) {
    const int places = int(battle.turrets().size());
    // Beyond the last: those who were called.
    for (int place = 0; place <= places; ++place) {
        const auto& soldiers = (place == places ? battle.called() : battle.turrets()[size_t(place)]).soldiers;
        // Numbers run from 0 without gaps, so the first missing one ends the search: with three
        // figures and one soldier left, 1 and 2 go.
        for (int i = int(soldiers.size()); m_soldiers.contains({place, i}); ++i) {  // their time is over
            m_soldiers[{place, i}]->removeFromParent();
            m_soldiers.erase({place, i});
        }
        for (int i = 0; i < int(soldiers.size()); ++i) {
            const TowerBattle::Soldier& soldier = soldiers[size_t(i)];
            CCSafeObject<Figure>& figure = m_soldiers[{place, i}];
            if (!figure) {
                figure = Figure::create("a010_0", "N");
                figure->setAnchorPoint({0.5f, 0.3f});
                figure->setScale(m_size);
                m_layer->addChild(figure);
            }
            figure->setPosition(soldier.at);
            figure->setLocalZOrder(m_depth(soldier.at));
            const int tag = soldier.holds ? 1 : 0;
            // The tag remembers which clip is running, so it is changed only when the soldier
            // takes hold or lets go.
            if (figure->getTag() != tag) {
                figure->setTag(tag);
                if (tag) figure->play(figure->frames("attack"), 0.08f);
                else figure->stand("N");
            }
            // While a soldier without health is still listed, its figure is hidden but kept.
            figure->setVisible(soldier.health > 0);
        }
    }
}

void ZombieCrowd::leave(const TowerBattle::Event& event) {
    const auto found = m_zombies.find(event.zombie);
    // It came and went within a frame.
    if (found == m_zombies.end()) return;
    // This copy keeps the figure alive when its entry is erased below.
    const CCSafeObject<Figure> figure = found->second.figure;
    found->second.bar->removeFromParent();
    m_zombies.erase(found);
    if (event.kind == TowerBattle::Event::kArrived) return figure->removeFromParent();
    // The figure is out of the map by now, so follow and clear no longer touch it: it leaves the
    // layer when its clip has run once.
    figure->play(figure->frames("die"), 0.07f, 1, [figure = figure.get()] { figure->removeFromParent(); });
}

void ZombieCrowd::clear() {
    for (auto& [number, one] : std::exchange(m_zombies, {})) {
        one.figure->removeFromParent();
        one.bar->removeFromParent();
    }
    for (auto& [place, figure] : std::exchange(m_soldiers, {})) figure->removeFromParent();
}
