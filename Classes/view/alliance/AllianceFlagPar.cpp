#include "AllianceFlagPar.h"
#include "Ext/GUI/ParticleController.h"
#include "allianceKit.h"
#include "engine/base/clock.h"
#include "engine/base/find.h"
#include "engine/scene/child.h"

namespace {
constexpr int kClothTag = 444;

struct FlagParticle {
    const char* name;
    Vec2 place = {};
};
using FlagParticles = std::vector<FlagParticle>;

// clang-format off
const FlagParticles* particlesOfFlag(const std::string& picture) {
    static const FlagParticles sun = {{"FlagSun_1", {0, 30}}, {"FlagSun_2", {0, 16}}, {"FlagSun_3", {0, 16}}, {"FlagSun_4", {0, 16}}};
    static const FlagParticles fireWolf = {{"FireWolf_1", {-6, 18}}, {"FireWolf_2", {-12, 22}}, {"FireWolf_3", {6, 20}}};
    static const std::map<std::string, FlagParticles> table = {
        {"Angel.png",     {{"FlagAngel_1"}, {"FlagAngel_2"}, {"FlagAngel_3"}, {"FlagAngel_4"}}},
        {"Blood.png",     {{"FlagBlood_1", {-18, -7}}, {"FlagBlood_2", {18, -7}}, {"FlagBlood_3", {-20, -9}}, {"FlagBlood_3", {20, -9}}}},
        {"Cattle.png",    {{"FlagCattle_1"}, {"FlagCattle_2"}, {"FlagCattle_3"}, {"FlagCattle_4"}, {"FlagCattle_5"}}},
        {"Cure.png",      {{"FlagCure_1", {25, 37}}, {"FlagCure_2", {-25, 37}}, {"FlagCure_3"}, {"FlagCure_4"}, {"FlagCure_5", {0, 40}}}},
        {"Death.png",     {{"FlagDeath_1"}, {"FlagDeath_2"}, {"FlagDeath_3", {-5, -18}}, {"FlagDeath_4", {12, 2}}, {"FlagDeath_4", {-17, 2}}}},
        {"Fire.png",      {{"FlagFire_1"}, {"FlagFire_2", {-20, -5}}, {"FlagFire_3", {23, -5}}}},
        {"FireWolf.png",  fireWolf},
        {"Grail.png",     sun},
        {"Knight.png",    fireWolf},
        {"Ocean.png",     {{"FlagOcean_1"}, {"FlagOcean_2", {0, -35}}, {"FlagOcean_3", {0, -35}}}},
        {"Snow.png",      {{"FlagSnow_1"}, {"FlagSnow_2"}, {"FlagSnow_3", {0, 30}}, {"FlagSnow_4"}, {"FlagSnow_5", {0, -50}}}},
        {"Sun.png",       sun},
        {"Tree.png",      {{"FlagTree_1"}, {"FlagTree_2"}, {"FlagTree_3"}, {"FlagTree_4"}}},
        {"Warhammer.png", {{"FlagWarhammer_1"}, {"FlagWarhammer_2"}, {"FlagWarhammer_3"}, {"FlagWarhammer_4"}, {"FlagWarhammer_5"}, {"FlagWarhammer_6", {0, -50}}}},
        {"Wolf.png",      {{"FlagWolf_1", {0, 30}}, {"FlagWolf_2", {6, 18}}}},
    };
    return findIn(table, picture);
}
// clang-format on

class FlagAniCCB : public CCAniNode, public LayoutView {
public:
    static FlagAniCCB* create(const std::string& name) { return make<FlagAniCCB>(name); }
    using CCAniNode::init;
    bool init(const std::string& name) { return load(name) && (play(name), true); }
};
}

AllianceFlagPar* AllianceFlagPar::create(const std::string& picture) {
    auto* flag = createNode<AllianceFlagPar>();
    Sprite* cloth = CCLoadSprite::createSprite(CCLoadSprite::getSF(picture) ? picture : "Allance_flay.png");
    flag->addChild(cloth, 0, kClothTag);
    flag->setContentSize(cloth->getContentSize());
    flag->setName("m_flag");
    flag->m_picture = picture;
    flag->createPar();
    flag->setTouchEnabled(true);
    return flag;
}

bool AllianceFlagPar::onTouchBegan(Touch*, Event*) {
    constexpr double kRest = 0.201;
    if (m_lastTouch && gameClock::now() - *m_lastTouch < kRest) return false;
    m_lastTouch = gameClock::now();
    return true;
}

void AllianceFlagPar::setDimmed(bool isDimmed) {
    getChildByTag(kClothTag)->setColor(isDimmed ? Color3B{128, 128, 128} : Color3B{255, 255, 255});
}

void AllianceFlagPar::createPar() {
    const FlagParticles* particles = particlesOfFlag(m_picture);
    if (!particles) return;
    Node* effects = Node::create();
    effects->setName("m_effects");
    addChild(effects);
    for (const FlagParticle& each : *particles)
        if (auto* system = ParticleController::createParticle(each.name, each.place)) {
            system->setPositionType(ParticleSystemQuad::grouped);  // they scroll with their row
            effects->addChild(system);
        }
    if (m_picture == "Cure.png") addChild(FlagAniCCB::create("cure"));
}

AllianceFlagPar* AllianceFlagPar::in(Node* holder, const std::string& picture, float height) {
    auto* flag = childOf<AllianceFlagPar>(holder, "m_flag");
    if (flag && flag->m_picture == picture) return flag;
    holder->removeAllChildren();
    holder->addChild(flag = create(picture));
    flag->setScale(height / flag->getContentSize().height);
    flag->setPosition(holder->getContentSize().width / 2, holder->getContentSize().height / 2);
    return flag;
}
