/*
 * Reads particle effects from property lists or binary records, then emits, moves and draws their
 * particles. Both readers fill one array of floats in the order of the names below, and checked()
 * reinterprets it as ParticleSettings, so names, records and the struct's fields must keep the
 * same order. initWithEffect takes over the settings and starts the system; each update() ages the
 * particles, emits new ones and moves them all, and draw() writes one quad for each. What lies
 * between start and end is stored at birth as a change per second.
 */
#include "particles.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/base/values.h"
#include "engine/gfx/renderer.h"
#include "engine/host/plist.h"
#include "engine/host/zip.h"
#include <bit>

// As property lists call the settings, in their order.
static constexpr const char* names[] = {"yCoordFlipped",
                                        "angle",
                                        "angleVariance",
                                        "duration",
                                        "blendFuncSource",
                                        "blendFuncDestination",
                                        "startColorRed",
                                        "startColorGreen",
                                        "startColorBlue",
                                        "startColorAlpha",
                                        "startColorVarianceRed",
                                        "startColorVarianceGreen",
                                        "startColorVarianceBlue",
                                        "startColorVarianceAlpha",
                                        "finishColorRed",
                                        "finishColorGreen",
                                        "finishColorBlue",
                                        "finishColorAlpha",
                                        "finishColorVarianceRed",
                                        "finishColorVarianceGreen",
                                        "finishColorVarianceBlue",
                                        "finishColorVarianceAlpha",
                                        "startParticleSize",
                                        "startParticleSizeVariance",
                                        "finishParticleSize",
                                        "finishParticleSizeVariance",
                                        "sourcePositionx",
                                        "sourcePositiony",
                                        "sourcePositionVariancex",
                                        "sourcePositionVariancey",
                                        "rotationStart",
                                        "rotationStartVariance",
                                        "rotationEnd",
                                        "rotationEndVariance",
                                        "emitterType",
                                        "gravityx",
                                        "gravityy",
                                        "speed",
                                        "speedVariance",
                                        "radialAcceleration",
                                        "radialAccelVariance",
                                        "tangentialAcceleration",
                                        "tangentialAccelVariance",
                                        "rotationIsDir",
                                        "maxRadius",
                                        "maxRadiusVariance",
                                        "minRadius",
                                        "minRadiusVariance",
                                        "rotatePerSecond",
                                        "rotatePerSecondVariance",
                                        "particleLifespan",
                                        "particleLifespanVariance"};
// Positions in the list above: 35 to 43 belong to the motion by gravity, 44 to 49 to the motion on
// a radius, 50 and 51 are the lifespans. emitterType is at 34, the last before the motions. A name
// put in or taken out shifts these.
static constexpr size_t kNumbers = std::size(names), kMotionless = 35, kRadius = 44,
                        kTail = 50;  // only the first and the last are in a record without motion
using Numbers = std::array<float, kNumbers>;

static std::optional<ParticleEffect> checked(const Numbers& numbers, double count, std::string texture) {
    // One infinite or NaN setting refuses the whole effect, before any of them is converted to a
    // whole number.
    if (!std::all_of(numbers.begin(), numbers.end(), [](float number) { return std::isfinite(number); })) return {};
    ParticleEffect effect;
    // Compiles only while the struct is exactly as large as the 52 floats. Two fields that change
    // places are not noticed.
    effect.settings = std::bit_cast<ParticleSettings>(numbers);
    ParticleSettings& s = effect.settings;
    // Written with a negation so that a NaN count fails too. The life must be above 0 because
    // update() divides by it.
    if (!(count >= 1 && count <= 10000) || s.life <= 0) return {};
    effect.count = int(count);
    effect.texture = std::move(texture);
    // move() multiplies the flight by this. An absent key reads as 0 and would hold the particles
    // still, so whatever is below 1 becomes 1; 1.7 becomes 1 as well.
    s.yCoordFlipped = s.yCoordFlipped < 1 ? 1 : std::trunc(s.yCoordFlipped);
    s.endRadiusVariance = std::max(s.endRadiusVariance, 0.f);
    for (float* code : {&s.blendSource, &s.blendDestination}) *code = std::clamp(*code, 0.f, 65535.f);  // read as whole numbers
    // With a type that is neither gravity nor radius, move() still changes colour, size and spin
    // but leaves the place alone.
    s.emitterType = std::clamp(s.emitterType, -1.f, 2.f);
    return effect;
}

std::optional<ParticleEffect> ParticleEffect::fromDictionary(const Dictionary& dictionary) {
    Numbers numbers;
    // Absent keys read as 0. That is accepted for most settings, but without a lifespan or
    // maxParticles checked() refuses the effect.
    for (size_t i = 0; i < kNumbers; ++i) numbers[i] = float(dictionary.getDouble(names[i]));
    return checked(numbers, dictionary.getDouble("maxParticles"), dictionary.getString("textureFileName"));
}

// A record holds three floats, a name as long as the third says, 35 settings, 15 more if its type
// has a motion, 2 lifespans, then the texture's name behind a 16-bit length. Numbers are copied in
// the machine's byte order.
std::optional<ParticleEffect> ParticleEffect::fromRecord(std::span<const uint8_t> record, int count) {
    bool good = true;
    // Takes bytes off the front of the record. When too few are left it copies nothing and only
    // notes the failure, so reading runs on harmlessly and is judged once at the end.
    auto take = [&](void* to, size_t size) {
        if (size > record.size()) {
            good = false;
            return;
        }
        std::memcpy(to, record.data(), size);
        record = record.subspan(size);
    };
    auto text = [&](double length) {
        std::string result;
        // The negated test also refuses NaN, which must not reach the conversion to size_t.
        // Lengths below 1 mean no name and are no failure.
        if (!(length < 512)) good = false;
        if (!good || length < 1) return result;
        result.resize(size_t(length));
        take(result.data(), result.size());
        return result;
    };
    float head[3] = {};
    take(head, sizeof head);
    bool named = !text(head[2]).empty();
    Numbers numbers{};
    take(numbers.data(), kMotionless * 4);
    // The type must be known here, as it decides whether the motion's 60 bytes follow. Huge
    // numbers and NaN can't be converted to int and become -1; 1.9 becomes 1.
    int type = std::abs(numbers[kMotionless - 1]) < 1000 ? int(numbers[kMotionless - 1]) : -1;
    numbers[kMotionless - 1] = float(type);
    if (type == ParticleSystemQuad::gravity || type == ParticleSystemQuad::radius) take(&numbers[kMotionless], (kTail - kMotionless) * 4);
    // Both motions stand there; only its own counts.
    if (type == ParticleSystemQuad::gravity) std::fill(&numbers[kRadius], &numbers[kTail], 0.f);
    else std::fill(&numbers[kMotionless], &numbers[kRadius], 0.f);
    take(&numbers[kTail], (kNumbers - kTail) * 4);
    uint16_t length = 0;
    take(&length, sizeof length);
    std::string texture = text(length);
    // A positive count from the caller goes before the record's and is cut to 10000, so 20000
    // gives 10000. The record's own count is not cut: above 10000 the effect is refused.
    auto effect = good ? checked(numbers, count > 0 ? float(std::min(count, 10000)) : head[1], std::move(texture)) : std::nullopt;
    // Only records with a name in their head have these three cut to whole numbers: 12.8 becomes
    // 12.
    if (effect && named)
        for (float* whole : {&effect->settings.startRadius, &effect->settings.endRadius, &effect->settings.rotatePerSecond})
            *whole = std::trunc(*whole);
    return effect;
}

std::optional<ParticleEffect> ParticleEffect::load(const std::string& file) {
    auto data = FileUtils::getInstance().getData(file);
    if (!data) {
        logWarn("{}", data.failure().what);
        return {};
    }
    std::optional<ParticleEffect> effect;
    constexpr size_t kHead = 16;  // "CCZ!", as packed pictures have it, or none
    const size_t head = asText(*data).starts_with("CCZ!") ? std::min(kHead, data->size()) : 0;
    // Whatever inflates is read as a record; only data that doesn't is tried as a property list.
    if (auto record = inflateBytes(data->data() + head, data->size() - head)) {
        effect = fromRecord(*record);
        // A record that names no texture counts as damaged here, while fromRecord itself lets it
        // pass.
        if (effect && effect->texture.empty()) effect.reset();
    } else {
        Dictionary* dictionary = dictionaryFromPlist(asText(*data), file.c_str());
        if (!dictionary) return {};  // logged there
        effect = fromDictionary(*dictionary);
    }
    if (!effect) logWarn("{}: damaged particle effect", file);
    return effect;
}

// --- the node

ParticleSystemQuad* ParticleSystemQuad::create(const std::string& file) {
    auto effect = ParticleEffect::load(file);
    if (!effect) return nullptr;
    auto* system = autoreleased(new ParticleSystemQuad());
    // The directory keeps its slash, since texturePath simply joins the two: "fx/rain.plist" gives
    // "fx/".
    size_t slash = file.rfind('/');
    return system->initWithEffect(*effect, slash == file.npos ? "" : file.substr(0, slash + 1)) ? system : nullptr;
}

// A texture lies beside its effect, wherever the effect was made.
static std::string texturePath(const std::string& name, const std::string& directory) {
    size_t slash = name.rfind('/');
    // With the directory "fx/", both "star.png" and "art/star.png" become "fx/star.png". Without a
    // directory, a name that has a path of its own stays as it is.
    if (name.empty() || (slash != name.npos && directory.empty())) return name;
    return directory + (slash == name.npos ? name : name.substr(slash + 1));
}

bool ParticleSystemQuad::initWithEffect(const ParticleEffect& effect, const std::string& directory) {
    if (!init()) return false;
    m_settings = effect.settings;
    m_count = size_t(effect.count);
    m_blend = blendFromFile(uint16_t(m_settings.blendSource), uint16_t(m_settings.blendDestination));
    setPosition(m_settings.position);
    resetSystem();
    if (!m_loadsTexture) return true;
    // The pictures of most effects are on a sheet.
    std::string path = texturePath(effect.texture, directory);
    // Sheets are searched by the name as the effect has it, files by the path made above. If
    // neither is there the call still succeeds, and draw() shows nothing until a texture is set.
    if (SpriteFrame* frame = SpriteFrameCache::getInstance().getSpriteFrameByName(effect.texture))
        setTextureWithRect(frame->getTexture(), frame->getRect(), frame->isRotated());
    else if (FileUtils::getInstance().isFileExist(path)) setTexture(TextureCache::getInstance().addImage(path));
    return true;
}

std::string ParticleSystemQuad::initWithData(std::span<const uint8_t> data, const std::string& directory, int count) {
    auto effect = ParticleEffect::fromRecord(data, count);
    if (!effect || !initWithEffect(*effect, directory)) return "";
    // The path is given back even if no file was found there, so the caller can provide the
    // texture.
    return texturePath(effect->texture, directory);
}

void ParticleSystemQuad::setTextureWithRect(Texture* texture, const Rect& rect, bool rotated) {
    m_texture = texture;
    m_rotated = rotated;
    if (!texture) return;
    float wide = 1.f / texture->getPixelsWide(), high = 1.f / texture->getPixelsHigh();
    // The rect has the size of the upright picture; a rotated one lies on the sheet with its sides
    // swapped, so 30 by 50 covers 50 by 30 there.
    Size size = rotated ? Size(rect.size.height, rect.size.width) : rect.size;
    // In shares of the texture: an origin at pixel 64 of 256 is 0.25.
    m_part = {rect.origin.x * wide, rect.origin.y * high, size.width * wide, size.height * high};
}

// Also starts a finished system again; settings and texture stay.
void ParticleSystemQuad::resetSystem() {
    m_particles.clear();
    m_elapsed = m_due = 0;
    m_active = true;
}

void ParticleSystemQuad::onEnter() {
    Node::onEnter();
    scheduleUpdate();
}

// Without a variance no random number is drawn and the value stays exact.
static float vary(float value, float variance) { return variance == 0 ? value : value + variance * random11(); }

void ParticleSystemQuad::emit(int count) {
    const ParticleSettings& s = m_settings;
    // Where the emitter stands at this moment: in the world for free particles, in the parent for
    // relative ones. Grouped ones don't need it, since they move along with the node. draw() must
    // take this back in the same coordinates.
    Vec2 start = m_positionType == free       ? convertToWorldSpace({})
                 : m_positionType == relative ? getNodeToParentTransform() * Vec2()
                                              : Vec2();
    for (int i = 0; i < count; ++i) {
        Particle& p = m_particles.emplace_back();
        p.start = start;
        // At least 0.02 s, as a variance may push the life to 0 or below and the rates divide by
        // it.
        p.left = std::max(vary(s.life, s.lifeVariance), 0.02f);
        float rate = 1 / p.left;
        auto tone = [&](int k, float from, float fromVariance, float to, float toVariance) {
            p.color[k] = std::clamp(vary(from, fromVariance), 0.f, 1.f);
            // Reaches the end tone just as the life runs out: from 1 to 0.2 in 2 s is -0.4 a
            // second.
            p.fade[k] = (std::clamp(vary(to, toVariance), 0.f, 1.f) - p.color[k]) * rate;
        };
        tone(0, s.startColor.r, s.startColorVariance.r, s.endColor.r, s.endColorVariance.r);
        tone(1, s.startColor.g, s.startColorVariance.g, s.endColor.g, s.endColorVariance.g);
        tone(2, s.startColor.b, s.startColorVariance.b, s.endColor.b, s.endColorVariance.b);
        tone(3, s.startColor.a, s.startColorVariance.a, s.endColor.a, s.endColorVariance.a);
        p.size = std::max(vary(s.startSize, s.startSizeVariance), 0.f);
        // A file may say -1: as large as at the start.
        p.growth = s.endSize < 0 ? 0 : (std::max(vary(s.endSize, s.endSizeVariance), 0.f) - p.size) * rate;
        p.angle = toRadians(vary(s.angle, s.angleVariance));
        p.turn = vary(s.startSpin, s.startSpinVariance);
        p.spin = (vary(s.endSpin, s.endSpinVariance) - p.turn) * rate;
        // Points the picture along its direction at birth. The sign changes because turn counts
        // degrees against the sense of angle. It doesn't follow when gravity bends the flight
        // later.
        if (s.rotationIsDir != 0) {
            p.turn = -toDegrees(p.angle);
            p.spin = 0;
        }
        // Counted from the start point. For the motion on a radius, move() replaces it in the same
        // frame.
        p.place = {vary(0, s.positionVariance.x), vary(0, s.positionVariance.y)};
        float speed = vary(s.speed, s.speedVariance);
        p.flight = {std::cos(p.angle) * speed, std::sin(p.angle) * speed};
        p.radial = vary(s.radialAccel, s.radialAccelVariance);
        p.tangential = vary(s.tangentialAccel, s.tangentialAccelVariance);
        p.turning = toRadians(vary(s.rotatePerSecond, s.rotatePerSecondVariance));
        p.distance = vary(s.startRadius, s.startRadiusVariance);
        // From a radius of 100 to 20 in 4 s is -20 a second.
        p.closing = (vary(s.endRadius, s.endRadiusVariance) - p.distance) * rate;
    }
}

void ParticleSystemQuad::move(Particle& p, float seconds) const {
    for (int i = 0; i < 4; ++i) p.color[i] += p.fade[i] * seconds;
    p.size = std::max(p.size + p.growth * seconds, 0.f);
    p.turn += p.spin * seconds;
    int motion = int(m_settings.emitterType);
    if (motion == gravity) {
        // The speed changes before the place, so gravity already acts on this step.
        p.flight += m_settings.gravity * seconds;
        if (p.radial != 0 || p.tangential != 0) {
            Vec2 out = p.place.normalized();
            // Radial pushes away from the start point, tangential at a right angle to that: for
            // out = (1, 0) it is (0, 1).
            p.flight += (out * p.radial + Vec2(-out.y, out.x) * p.tangential) * seconds;
        }
        p.place += p.flight * (seconds * m_settings.yCoordFlipped);
    } else if (motion == radius) {
        p.angle += p.turning * seconds;
        p.distance += p.closing * seconds;
        // The minus puts the particle opposite its angle: at angle 0 and distance 50 it is at
        // (-50, 0).
        p.place = Vec2(std::cos(p.angle), std::sin(p.angle)) * -p.distance;
    }
}

void ParticleSystemQuad::update(float seconds) {
    for (size_t i = 0; i < m_particles.size();) {
        if ((m_particles[i].left -= seconds) > 0) {
            ++i;
        } else {
            // The last particle fills the gap, and i stays, because that one has not been aged
            // yet. Particles don't keep their order.
            m_particles[i] = m_particles.back();
            m_particles.pop_back();
        }
    }
    // A negative duration emits until something else stops it.
    if (m_active) {
        // A burst shorter than a frame still gives all that belongs to its time.
        float duration = m_settings.duration, emitting = duration < 0 ? seconds : std::clamp(duration - m_elapsed, 0.f, seconds);
        m_elapsed += seconds;
        float room = float(m_count - std::min(m_count, m_particles.size()));
        // Spreads m_count particles over one life. What is due never exceeds the free room, so a
        // full system saves up nothing to burst out later.
        if (m_count > 0) m_due = std::min(m_due + emitting * float(m_count) / m_settings.life, room);
        // Fractions wait for the next frame: with 100 particles, a life of 2 s and frames of 0.016
        // s, 0.8 is due and none comes, then 1.6 gives one and leaves 0.6. The small addition
        // keeps 0.9999 from counting as 0.
        int whole = int(m_due + 1e-3f);
        emit(whole);
        m_due -= float(whole);
        if (duration >= 0 && m_elapsed >= duration) m_active = false;
    }
    // New particles take this step too, so they don't show at their exact start.
    for (Particle& particle : m_particles) move(particle, seconds);
    if (!m_active && m_particles.empty() && m_autoRemove) removeFromParent();  // last: it may destroy this
}

void ParticleSystemQuad::draw(Renderer& renderer, const Affine& transform) {
    if (!m_texture || m_particles.empty() || getDisplayedOpacity() == 0) return;
    // Brings start points back into the node's own coordinates, so free and relative particles
    // stay where they were born when the node moves on.
    Affine fromStart;
    if (m_positionType == free) fromStart = getNodeToWorldTransform().inverted();
    if (m_positionType == relative) fromStart = getNodeToParentTransform().inverted();
    // The picture's top is at the smaller y of the texture. The corners run low left, low right,
    // top left, top right, the same order as places below.
    float left = m_part.getMinX(), right = m_part.getMaxX(), top = m_part.getMinY(), low = m_part.getMaxY();
    std::array<Vec2, 4> parts{Vec2(left, low), Vec2(right, low), Vec2(left, top), Vec2(right, top)};
    // Lies on its side on the sheet.
    if (m_rotated) parts = {Vec2(left, top), Vec2(left, low), Vec2(right, top), Vec2(right, low)};
    float opacity = float(getDisplayedOpacity());
    auto byte = [](float value) { return uint32_t(std::clamp(value, 0.f, 255.f) + 0.5f); };

    // Asks for one quad a particle, so the loop must write four corners for each and skip none.
    Vertex* corner = renderer.quads({m_texture, nullptr, m_blend, nullptr}, int(m_particles.size()));
    for (const Particle& p : m_particles) {
        Vec2 middle = transform * (m_positionType == grouped ? p.place : p.place + fromStart * p.start);
        // Half the size, as it is measured from the middle. The sign turns the stored angle back,
        // opposite to emit().
        float turn = -toRadians(p.turn), c = std::cos(turn) * p.size / 2, s = std::sin(turn) * p.size / 2;
        // From the middle to the right side.
        Vec2 along{transform.a * c + transform.c * s, transform.b * c + transform.d * s};
        // The same half side turned by a right angle, then put through the node's transform
        // without its shift.
        Vec2 up{transform.c * c - transform.a * s, transform.d * c - transform.b * s};
        float alpha = std::clamp(p.color[3], 0.f, 1.f) * opacity;
        // Colours are multiplied by alpha, with red in the lowest byte. Tones 1, 0.5, 0 at alpha
        // 0.5 and full opacity give the bytes 128, 64, 0 and 128.
        uint32_t color = byte(p.color[0] * alpha) | byte(p.color[1] * alpha) << 8 | byte(p.color[2] * alpha) << 16 | byte(alpha) << 24;
        Vec2 places[4] = {middle - along - up, middle + along - up, middle - along + up, middle + along + up};
        for (int i = 0; i < 4; ++i) *corner++ = {places[i].x, places[i].y, parts[i].x, parts[i].y, color};
    }
}

BlendFunc ParticleBatchNode::getBlendFunc() const {
    // The first particle system among the children speaks for all; without one, the normal
    // blending holds.
    for (auto& child : getChildren())
        if (auto* system = dynamic_cast<ParticleSystemQuad*>(child.get())) return system->getBlendFunc();
    return kBlendNormal;
}
