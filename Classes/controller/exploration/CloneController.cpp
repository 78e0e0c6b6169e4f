#include "CloneController.h"
#include "engine/base/geometry.h"
#include "records/data.h"

const HeroInfo* clones::growing() {
    for (auto& [key, hero] : heroState().heroMap)
        if (hero.isOwn() && hero.getHeroState() == HERO_CLONED && hero.revivalTime > 0) return &hero;
    return nullptr;
}

int clones::secondsLeft(double start, double length) {
    return length > 0 ? int(std::clamp((start + length - data().getMarchTime()) / 1000, 0., 1e9)) : 0;
}

int clones::getCountDownTime() {
    const HeroInfo* hero = growing();
    return hero ? secondsLeft(hero->revivalTime, hero->revivalCD) : 0;
}

double clones::partDone() {
    const HeroInfo* hero = growing();
    return hero ? shareOf(data().getMarchTime() - hero->revivalTime, hero->revivalCD) : 0;
}
