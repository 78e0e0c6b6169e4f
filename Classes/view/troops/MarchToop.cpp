#include "MarchToop.h"
#include "Ext/CCLoadSprite.h"
#include "engine/scene/actions.h"
#include "engine/scene/sprite.h"
#include "records/heroes/HeroState.h"
#include "scene/marches/SkeletonActors.h"

struct MarchToop::Block {
    int arm, columns;
    float spacing;
    const char* figure;
};

constexpr float kBlockGap = 40, kFigureRowStep = 36;

MarchToop* MarchToop::create(const std::string& heroId, const std::set<int>& arms) {
    constexpr Block blocks[] = {
        {1, 2, 50, "a010_0"},
        {4, 1, 30, "zhanche_0"},
        {2, 1, 60, "a020_0"},
        {3, 2, 50, "a030_1"},
    };  // from the front
    auto* troop = createNode<MarchToop>();
    CCLoadSprite::autoDoResourceByPath("Battle/Battle_soldier.plist", troop);
    if (!heroId.empty()) troop->addHero(heroId);
    for (const Block& block : blocks)
        if (arms.contains(block.arm)) troop->addBlock(block);
    return troop;
}

void MarchToop::addHero(const std::string& heroId) {
    constexpr int kEast = 4;
    constexpr float kWidth = 60;
    auto* hero = QJArmyLeaderNode::create("");
    hero->setSpineState("leader_0", heroConfig(heroId).pic, kEast, true, nullptr, 1);
    hero->setPosition(-m_cursor, -20);
    addChild(hero);
    m_cursor += kWidth + kBlockGap;
}

void MarchToop::addBlock(const Block& block) {
    constexpr int kRows = 3;
    std::vector<SpriteFrame*> frames;
    while (SpriteFrame* frame = CCLoadSprite::getSF(fmt::format("{}_W_move_{}.png", block.figure, frames.size()))) frames.push_back(frame);
    if (frames.empty()) return;
    for (int column = 0; column < block.columns; ++column)
        for (int row = 0; row < kRows; ++row) {
            Sprite* figure = Sprite::createWithSpriteFrame(frames[0]);
            figure->setFlippedX(true);
            figure->setPosition(-m_cursor - float(column) * block.spacing, float(1 - row) * kFigureRowStep);
            figure->runAction(RepeatForever::create(Animate::create(Animation::createWithSpriteFrames(frames, 0.1f))));
            addChild(figure, row);
        }
    m_cursor += float(block.columns) * block.spacing + kBlockGap;
}
