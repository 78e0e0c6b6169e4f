#pragma once
// Effects by name, from "particlelist/". Their pictures are frames of the particle sheet, so neighbours are drawn together.
#include "engine/base/values.h"
#include "engine/fx/particles.h"

// An effect whose picture is a frame of a sheet. What lies wholly off the screen stands still.
class SelfParticle : public ParticleSystemQuad {
public:
    void setInit() { m_loadsTexture = false; }  // the picture comes by initTextureBySpriteFrame
    void initTextureBySpriteFrame(SpriteFrame* frame);
    void draw(Renderer& renderer, const Affine& transform) override;
    void update(float seconds) override;
    void removeFromParent() override;  // one of the pool is parked there

private:
    friend class ParticleController;
    bool m_onScreen = true, m_parked = false;
    std::string m_poolName;  // "": not of the pool
};

class ParticleController {
public:
    // The sheet; before it is there, nothing can be created.
    static void initParticle();
    static ParticleBatchNode* createParticleBatch(ParticleSystemQuad* system = nullptr);

    // The number and the dictionary are not used: how many particles there are stands in the file.
    static SelfParticle* createParticle(const std::string& name, const Vec2& position = {}, int number = 0,
                                        Dictionary* dictionary = nullptr, bool autoRemove = false);
    // A system that has ended is parked and comes back, as new, at the next request of its name.
    static SelfParticle* createParticleInPool(const std::string& name, const Vec2& position = {}, int number = 0,
                                              Dictionary* dictionary = nullptr, bool autoRemove = false);
    static void releasePool();
    static size_t parkedCount(const std::string& name);
    static SelfParticle* createParticleForLua(const std::string& path, bool autoRemove);
    static ParticleSystemQuad* createFightingParticle(const std::string& name, float duration, const Vec2& position, bool autoRemove);

    // Most effects are sets: "UIGlow_" with 3 adds UIGlow_1 to UIGlow_3.
    static void burst(Node* parent, const std::string& prefix, int count, const Vec2& position = {}, int z = 0, bool autoRemove = true);

private:
    friend class SelfParticle;
    static SelfParticle* make(const ParticleEffect& effect, bool autoRemove);
    static bool park(SelfParticle* system);
};

class ParticleDataManager : public Ref {
public:
    static ParticleDataManager* shared();
    static void purge();
    const ParticleEffect& getParticleValue(const std::string& name);  // without particles when the file is missing

private:
    std::map<std::string, ParticleEffect> m_effects;
};
