/*
 * Makes particle systems from effect files and keeps used ones for the next request of the same
 * name. `initParticle` has to come first for effects that take their picture from the sheet; until
 * then their creators return null. `ParticleDataManager` loads an effect once, `make` builds a
 * system from it, and a pooled system goes back to its list through `removeFromParent`. Drawing
 * decides whether a system is in sight, and updating follows that.
 */
#include "ParticleController.h"
#include "Ext/CCLoadSprite.h"

static constexpr size_t kMostParked = 512;  // of a name
static bool initialised = false;

// Allocated once and not destroyed at exit, so no parked system is released while other statics
// are being torn down.
static std::map<std::string, std::vector<CCSafeObject<SelfParticle>>>& pool() {
    static auto* parked = new std::map<std::string, std::vector<CCSafeObject<SelfParticle>>>;
    return *parked;
}

void SelfParticle::initTextureBySpriteFrame(SpriteFrame* frame) {
    if (frame) setTextureWithRect(frame->getTexture(), frame->getRect(), frame->isRotated());
}

void SelfParticle::draw(Renderer& renderer, const Affine& transform) {
    // Without a content size there is nothing to test, and the flag stays as it was. `update`
    // reads it, so a system out of sight resumes where it stopped.
    if (getContentSize() != Size()) m_onScreen = renderer.isVisible(transform.bounds({{}, getContentSize()}));
    if (m_onScreen) ParticleSystemQuad::draw(renderer, transform);
}

void SelfParticle::update(float seconds) {
    if (m_onScreen) ParticleSystemQuad::update(seconds);
}

void SelfParticle::removeFromParent() {
    // A second call would park the same system twice, and two users would then be given it.
    if (m_parked) return;
    // Parked before it leaves its parent, so the pool's reference keeps it alive. When the list is
    // full it is removed like any other node.
    if (!m_poolName.empty()) m_parked = ParticleController::park(this);
    ParticleSystemQuad::removeFromParent();
}

void ParticleController::initParticle() {
    SpriteFrameCache::getInstance().addSpriteFramesWithFile("ParticlePng/Particle.plist");  // nothing when it is there
    initialised = true;
}

ParticleBatchNode* ParticleController::createParticleBatch(ParticleSystemQuad*) {
    return initialised ? ParticleBatchNode::create() : nullptr;
}

SelfParticle* ParticleController::make(const ParticleEffect& effect, bool autoRemove) {
    auto* system = autoreleased(new SelfParticle());
    // Has to precede `initWithEffect`, so that the effect doesn't load a texture itself; the frame
    // is set afterwards.
    system->setInit();
    system->initWithEffect(effect);
    system->initTextureBySpriteFrame(CCLoadSprite::loadResource(effect.texture, 0));
    system->setPositionType(ParticleSystemQuad::relative);
    system->setAutoRemoveOnFinish(autoRemove);
    return system;
}

SelfParticle* ParticleController::createParticle(const std::string& name, const Vec2& position, int, Dictionary*, bool autoRemove) {
    if (!initialised) return nullptr;
    SelfParticle* system = make(ParticleDataManager::shared()->getParticleValue(name), autoRemove);
    system->setPosition(position);
    return system;
}

SelfParticle* ParticleController::createParticleInPool(const std::string& name, const Vec2& position, int number, Dictionary* dictionary,
                                                       bool autoRemove) {
    auto found = pool().find(name);
    if (found == pool().end() || found->second.empty()) {
        SelfParticle* system = createParticle(name, position, number, dictionary, autoRemove);
        // The name makes `removeFromParent` park it later; without one it would not return to the
        // pool.
        if (system) system->m_poolName = name;
        return system;
    }
    CCSafeObject<SelfParticle> parked = std::move(found->second.back());
    found->second.pop_back();
    // This reference is the one `autoreleased` takes over; the local handle gives back its own at
    // the end.
    parked->retain();
    SelfParticle* system = autoreleased(parked.get());
    // Nothing of its last user stays.
    system->initWithEffect(ParticleDataManager::shared()->getParticleValue(name));
    system->setPositionType(ParticleSystemQuad::relative);
    system->setAutoRemoveOnFinish(autoRemove);
    system->setPosition(position);
    system->setScale(1);
    system->setRotation(0);
    system->setSkewX(0);
    system->setSkewY(0);
    system->setAnchorPoint({});
    system->setLocalZOrder(0);
    system->setGlobalZOrder(0);
    system->removeAllChildren();
    // No size also means no visibility test in `draw` until the new user sets one.
    system->setContentSize({});
    system->setOpacity(255);
    system->setVisible(true);
    system->setTag(-1);
    system->setName("");
    // Left set, it would make `removeFromParent` return at once and the system could not be taken
    // away.
    system->m_parked = false;
    // One parked while out of sight would otherwise stay frozen, since `draw` doesn't renew the
    // flag without a size.
    system->m_onScreen = true;
    return system;
}

bool ParticleController::park(SelfParticle* system) {
    auto& parked = pool()[system->m_poolName];
    if (parked.size() >= kMostParked) return false;
    parked.emplace_back(system);
    return true;
}

// Systems in use are untouched and are parked again when they are removed.
void ParticleController::releasePool() { pool().clear(); }
size_t ParticleController::parkedCount(const std::string& name) { return pool()[name].size(); }

SelfParticle* ParticleController::createParticleForLua(const std::string& path, bool autoRemove) {
    // Read from the file at each call, past the cache of `ParticleDataManager`. A missing file
    // gives an effect with default values, not null.
    return initialised ? make(ParticleEffect::load(path + ".plist").value_or(ParticleEffect()), autoRemove) : nullptr;
}

ParticleSystemQuad* ParticleController::createFightingParticle(const std::string& name, float duration, const Vec2& position,
                                                               bool autoRemove) {
    // A plain system that doesn't depend on `initParticle`; here a file that can't be loaded gives
    // null.
    ParticleSystemQuad* system = ParticleSystemQuad::create("particlelist/" + name + ".plist");
    if (!system) return nullptr;
    system->setDuration(duration);
    system->setPosition(position);
    system->setAutoRemoveOnFinish(autoRemove);
    return system;
}

void ParticleController::burst(Node* parent, const std::string& prefix, int count, const Vec2& position, int z, bool autoRemove) {
    for (int i = 1; i <= count; ++i)
        if (SelfParticle* system = createParticle(prefix + std::to_string(i), position, 0, nullptr, autoRemove))
            parent->addChild(system, z);
}

static CCSafeObject<ParticleDataManager>& dataManager() {
    static auto* manager = new CCSafeObject<ParticleDataManager>;
    return *manager;
}

ParticleDataManager* ParticleDataManager::shared() {
    if (!dataManager()) dataManager() = CCSafeObject<ParticleDataManager>::adopt(new ParticleDataManager());
    return dataManager();
}

// References from `getParticleValue` must not be kept beyond this; the next `shared` starts with
// an empty cache.
void ParticleDataManager::purge() { dataManager() = nullptr; }

const ParticleEffect& ParticleDataManager::getParticleValue(const std::string& name) {
    std::string path = "particlelist/" + name + ".plist";
    auto found = m_effects.find(path);
    // A failed load is stored as well, so the file isn't tried again. Later insertions don't move
    // the entries of a map, so references handed out stay valid.
    if (found == m_effects.end()) found = m_effects.emplace(path, ParticleEffect::load(path).value_or(ParticleEffect())).first;
    return found->second;
}
