// The figures of hordes and bosses: three zombies in frames, a skeleton, or a solid.
#include "Ext/GUI/VQSkeleton.h"
#include "MapTiles.h"
#include "engine/fx/mesh.h"
#include "mapKit.h"

namespace {
// One member of a formation, as formationOf() reads it from the configuration. addZombies() uses
// both fields; a skeleton row gives only its name, as drawMonster() doesn't pass its offset on.
struct HordeFigure {
    std::string name;
    Vec2 offset;
};

// A boss rests while it is off the screen.
class SelfSprite3D : public MeshNode {
public:
    // Gives null if the model can't be loaded or the sprite can't be set up from it, so the caller
    // has to test the result.
    static SelfSprite3D* create(const std::string& file) {
        auto* sprite = autoreleased(new SelfSprite3D());
        MeshModel* model = MeshModel::load(file);
        return model && sprite->initWithModel(model) ? sprite : nullptr;
    }
    void play(const std::string& file, bool again) {
        m_clip = MeshClip::load(file);
        m_again = again;
        scheduleUpdate();
    }
    void update(float seconds) override {
        // A clip of length 0 must not get further, as fmod by 0 gives no number. Only a repeated
        // clip rests off the screen; a dying boss goes on, so its clip keeps pace with the fade in
        // placeMonster().
        if (!m_clip || m_clip->length <= 0 || (m_again && !isOnScreen())) return;
        m_time += seconds;
        // With a clip of 2 seconds and m_time at 5, a repeated one is posed at 1 second, while one
        // played once stays in its last pose at 2.
        pose(*m_clip, m_again ? std::fmod(m_time, m_clip->length) : std::min(m_time, m_clip->length));
    }

private:
    CCSafeObject<MeshClip> m_clip;
    float m_time = 0;
    bool m_again = false;
};
}

// "pangman;0;-54;1;100;S;5;-25|..."
static std::vector<HordeFigure> formationOf(std::string_view text) {
    // Only the first three fields are used, but an entry with fewer than six is dropped.
    // "pangman;0;-54;1;100;S;5;-25" gives pangman at (0, -54); a text without a full entry gives
    // an empty list.
    std::vector<HordeFigure> figures;
    for (std::string_view entry : splitText(text, "|"))
        if (const auto fields = splitText(entry, ";"); fields.size() >= 6)
            figures.push_back({std::string(fields[0]), Vec2(toInt(fields[1]), toInt(fields[2]))});
    return figures;
}

static const char* motionOf(int kind) { return kind == MonsterTag ? "standby" : kind == MonsterAttackTag ? "attack" : "die"; }

static void placeMonster(const TileBrush& brush, Node* figure, Vec2 offset, bool flip) {
    if (flip) figure->setScaleX(-figure->getScaleX());
    // A dead figure lies for 2 seconds and fades in the next 2; the action doesn't remove the
    // node.
    if (brush.kind == MonsterDieTag) figure->runAction(Sequence::create(DelayTime::create(2), FadeOut::create(2)));
    // The depth is taken where the figure itself stands, not at the tile's middle, so that the
    // members of one horde are sorted among themselves.
    brush.put(brush.view.layers().objects, figure, offset, mapDepth(brush.middle + offset));
}

static void addZombies(const TileBrush& brush, bool flip) {
    constexpr const char* kUsual = "pangman;0;-54;1;100;S|gunman;23;-40;1;100;S|redman;-23;-40;1;100;S";
    std::vector<HordeFigure> figures = formationOf(CCCommonUtils::getPropById(brush.tile.monster.id, "monster"));
    // The first frame of dying stands for the whole set: a figure without it is left out. If none
    // remains, the three of kUsual take their place.
    std::erase_if(figures, [](const HordeFigure& figure) { return !CCLoadSprite::getSF("horde_" + figure.name + "_die_0.png"); });
    for (auto& [name, offset] : figures.empty() ? formationOf(kUsual) : figures) {
        // fmt fills only the braces, so "%d" stays in the name as the place of the frame's number
        // for playFrames().
        const std::string frames = fmt::format("horde_{}_{}_%d.png", name, motionOf(brush.kind));
        Sprite* zombie = standingSprite(replaceAll(frames, "%d", "0"));
        // The random factor keeps the zombies from moving in step: at 0.5 a waiting one gets 1.6 *
        // 1.2 = 1.92.
        ActionInterval* round = playFrames(frames, 0, 8, (brush.kind == MonsterTag ? 1.6f : 0.8f) * (1 + 0.4f * random01()));
        zombie->runAction(brush.kind == MonsterDieTag ? round : forever(round));
        // The configured offsets are spread sideways and flattened: gunman's (23, -40) becomes
        // (41.4, -28).
        placeMonster(brush, zombie, {offset.x * 1.8f, offset.y * 0.7f}, flip);
    }
}

static void addActMonsterBatchItem(const TileBrush& brush, const std::string& name, bool flip) {
    auto* monster = VQSkeletonAnimation::createWithFile("Spine/World/" + name + ".json", "World/World_" + name + ".atlas");
    monster->setAnimation(0, motionOf(brush.kind), brush.kind != MonsterDieTag);
    brush.put(brush.view.layers().edges, CCLoadSprite::createSprite("shadow_actboss.png"), {10, -12});
    placeMonster(brush, monster, {0, -12}, flip);
}

static void addActBossBatchItem(const TileBrush& brush, bool flip) {
    SelfSprite3D* boss = SelfSprite3D::create("model/scws.c3b");
    // This comes before the shadow is put, so a missing model leaves no shadow lying alone.
    if (!boss) return;
    boss->play(fmt::format("model/scws_{}.c3b", motionOf(brush.kind)), brush.kind != MonsterDieTag);
    boss->setScale(72);
    boss->setRotation3D({20, flip ? 35.f : -35.f, 0});
    brush.put(brush.view.layers().edges, CCLoadSprite::createSprite("shadow_actboss.png"), {10, -45})->setScale(2.2f);
    // The boss is already turned by his rotation, so he isn't mirrored as well.
    placeMonster(brush, boss, {0, -45}, false);
}

void drawMonster(const TileBrush& brush, bool flip) {
    // A waiting horde faces by the parity of its tile's index and so looks the same way after each
    // redraw; in the other motions the caller decides.
    const bool turned = brush.kind == MonsterTag ? brush.tile.index % 2 : flip;
    const auto skeletons = formationOf(CCCommonUtils::getPropById(brush.tile.monster.id, "monster_res"));
    // The type of tile goes first: a boss is drawn from the model whatever "monster_res" says.
    // Skeletons need both a valid row and the open switch, else the zombies are drawn.
    if (brush.tile.type == kBossTile) addActBossBatchItem(brush, turned);
    else if (skeletons.empty() || !CCCommonUtils::checkIsOpenByKey("new_monster_res")) addZombies(brush, turned);
    else
        for (const HordeFigure& skeleton : skeletons) addActMonsterBatchItem(brush, skeleton.name, turned);
}
