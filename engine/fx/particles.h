#pragma once
// Effects of many small pictures: smoke, sparks, snow. data/motion/motion.md tells what the settings do.
#include "engine/gfx/blend.h"
#include "engine/gfx/sprite_frame.h"
#include "engine/host/files.h"
#include "engine/scene/node.h"
#include <optional>
#include <span>

// All numbers of an emitter, in the order of the binary record. Each particle varies by up to the variance, both ways.
struct ParticleSettings {
    float yCoordFlipped = 1;
    float angle = 0, angleVariance = 0;  // degrees counterclockwise
    float duration = 0;                  // seconds; below 0: for ever
    float blendSource = 1, blendDestination = 0;
    Color4F startColor, startColorVariance, endColor, endColorVariance;
    float startSize = 0, startSizeVariance = 0, endSize = 0, endSizeVariance = 0;
    Vec2 position, positionVariance;
    float startSpin = 0, startSpinVariance = 0, endSpin = 0, endSpinVariance = 0;  // degrees clockwise
    float emitterType = 0;                                                         // see ParticleSystemQuad::Motion
    Vec2 gravity;
    float speed = 0, speedVariance = 0, radialAccel = 0, radialAccelVariance = 0, tangentialAccel = 0, tangentialAccelVariance = 0;
    float rotationIsDir = 0;  // not 0: the picture points where its particle set out to
    float startRadius = 0, startRadiusVariance = 0, endRadius = 0, endRadiusVariance = 0;
    float rotatePerSecond = 0, rotatePerSecondVariance = 0;
    float life = 0, lifeVariance = 0;
};

struct ParticleEffect {
    ParticleSettings settings;
    int count = 0;        // most particles at once; `count / life` come out each second
    std::string texture;  // a frame's or a file's name

    // Null when damaged; these log nothing.
    static std::optional<ParticleEffect> fromDictionary(const Dictionary& dictionary);
    static std::optional<ParticleEffect> fromRecord(std::span<const uint8_t> record, int count = 0);  // above 0: in place of the record's
    // A compressed record or a property list; null and one log line when missing or damaged.
    static std::optional<ParticleEffect> load(const std::string& file);
};

class ParticleSystemQuad : public Node {
public:
    static ParticleSystemQuad* create(const std::string& file);  // null when it can't be read
    bool initWithEffect(const ParticleEffect& effect, const std::string& directory = {});
    // The binary record. `directory` is the file's, with "/" at its end; a count above 0 replaces the record's. Returns the path of the
    // texture, "" when the record is damaged.
    std::string initWithData(std::span<const uint8_t> data, const std::string& directory, int count = 0);

    enum Motion { gravity, radius };                // any other emitter type: particles stay where they come out
    enum PositionType { free, relative, grouped };  // particles stay in the world, in the parent, or move with the emitter
    void setPositionType(PositionType type) { m_positionType = type; }
    void setAutoRemoveOnFinish(bool remove) { m_autoRemove = remove; }

    void setPosVar(Vec2 variance) { m_settings.positionVariance = variance; }
    void setStartColor(Color4F color) { m_settings.startColor = color; }
    void setEndColor(Color4F color) { m_settings.endColor = color; }
    void setDuration(float seconds) { m_settings.duration = seconds; }
    const ParticleSettings& getSettings() const { return m_settings; }
    void setBlendFunc(BlendFunc blend) { m_blend = blend; }
    BlendFunc getBlendFunc() const { return m_blend; }
    void setTexture(Texture* texture) { setTextureWithRect(texture, {{}, texture ? texture->getContentSize() : Size()}); }
    void setTextureWithRect(Texture* texture, const Rect& rect, bool rotated = false);  // pixels
    Texture* getTexture() const { return m_texture; }

    void resetSystem();                      // from the beginning, without the particles that are out
    void stopSystem() { m_active = false; }  // no new ones
    bool isActive() const { return m_active; }
    size_t getParticleCount() const { return m_particles.size(); }

    void onEnter() override;
    void update(float seconds) override;
    void draw(Renderer& renderer, const Affine& transform) override;

protected:
    bool m_loadsTexture = true;  // off: who makes the system gives it one

private:
    struct Particle {
        float left;                        // seconds to live
        std::array<float, 4> color, fade;  // and change a second
        float size, growth, turn, spin;
        Vec2 place, start;  // from the emitter; where that stood when this one came out
        Vec2 flight;
        float radial, tangential;
        float angle, turning, distance, closing;  // of the radius motion, in radians
    };
    void emit(int count);
    void move(Particle& particle, float seconds) const;

    ParticleSettings m_settings;
    std::vector<Particle> m_particles;
    size_t m_count = 0;
    float m_elapsed = 0, m_due = 0;  // due: particles that should have come out, not whole yet
    bool m_active = true, m_autoRemove = false, m_rotated = false;
    PositionType m_positionType = free;
    BlendFunc m_blend = kBlendNormal;
    CCSafeObject<Texture> m_texture;
    Rect m_part;  // of the texture, 0 to 1
};

// A parent of systems. They are drawn in few calls wherever they hang; callers tell batches apart by their blend.
class ParticleBatchNode : public Node {
public:
    static ParticleBatchNode* create() { return autoreleased(new ParticleBatchNode()); }
    BlendFunc getBlendFunc() const;  // that of the first system
};
