#include "SpriteEffects.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/scene/director.h"

// Colours are premultiplied. `picture` reads one, with its alpha from the twin texture where there is one.
static constexpr const char* plainPicture = "vec4 picture(vec2 at) { return texture2D(u_texture, at); }\n";
static constexpr const char* twinPicture =
    "vec4 picture(vec2 at) { float a = texture2D(u_alphaTexture, at).r; return vec4(texture2D(u_texture, at).rgb * a, a); }\n";

static Program* programFor(Texture* texture, const std::string& name, const std::string& fragment, const std::string& vertex = {}) {
    bool twin = texture && texture->getAlphaTexture();
    return programs::add(twin ? name + ".alpha" : name, (twin ? twinPicture : plainPicture) + fragment, vertex);
}

static std::shared_ptr<const Uniforms> uniforms(std::vector<Uniforms::Value> values) {
    return std::make_shared<const Uniforms>(Uniforms{std::move(values)});
}

template <class T> static T* fromFile(const std::string& file) {
    Texture* texture = TextureCache::getInstance().addImage(file);
    auto* sprite = autoreleased(new T());
    return texture && sprite->initWithTexture(texture, {{}, texture->getContentSize()}) ? sprite : nullptr;
}

template <class T> static T* fromFrame(SpriteFrame* frame) {
    auto* sprite = autoreleased(new T());
    return frame && sprite->initWithSpriteFrame(frame) ? sprite : nullptr;
}

template <class T> static T* fromName(const std::string& name) {
    SpriteFrame* frame = SpriteFrameCache::getInstance().getSpriteFrameByName(name);
    if (!frame) logWarn("Invalid spriteFrameName: {}", name);
    return fromFrame<T>(frame);
}

// --- grey

static CCGraySprite* grey(CCGraySprite* sprite) {
    if (sprite) sprite->setGray(true);
    return sprite;
}
CCGraySprite* CCGraySprite::create(const std::string& file) { return grey(fromFile<CCGraySprite>(file)); }
CCGraySprite* CCGraySprite::createWithSpriteFrame(SpriteFrame* frame) { return grey(fromFrame<CCGraySprite>(frame)); }
CCGraySprite* CCGraySprite::createWithSpriteFrameName(const std::string& name) { return grey(fromName<CCGraySprite>(name)); }

// --- colour matrix

static constexpr const char* filterText = R"(
uniform mat4 filterMat;
uniform vec4 filterVec;
void main() {
    vec4 c = picture(v_texture) * v_color;
    if (c.a <= 0.0) discard;
    c = filterMat * vec4(c.rgb / c.a, c.a);
    if (c.a <= 0.0) discard;
    gl_FragColor = vec4(clamp(c.rgb + filterVec.rgb, 0.0, 1.0) * c.a, c.a);
})";

FilterSprite* FilterSprite::create(const std::string& file) {
    auto* sprite = fromFile<FilterSprite>(file);
    if (sprite) sprite->refresh();
    return sprite;
}
FilterSprite* FilterSprite::create(const std::string& file, const Rect& rect) {
    auto* sprite = create(file);
    if (sprite) sprite->setTextureRect(rect);
    return sprite;
}
FilterSprite* FilterSprite::createWithSpriteFrame(SpriteFrame* frame) {
    auto* sprite = fromFrame<FilterSprite>(frame);
    if (sprite) sprite->refresh();
    return sprite;
}
FilterSprite* FilterSprite::createWithSpriteFrameName(const std::string& name) {
    auto* sprite = fromName<FilterSprite>(name);
    if (sprite) sprite->refresh();
    return sprite;
}

void FilterSprite::refresh() {
    float offset = getFilterOffset();
    setProgram(programFor(getTexture(), "colourMatrix", filterText));
    setUniforms(uniforms({{"filterMat", 16, m_matrix.m}, {"filterVec", 4, {offset, offset, offset, 0}}}));
}

void FilterSprite::setFilterMat(const Mat4& matrix) {
    m_matrix = matrix;
    refresh();
}

void FilterSprite::setParam(const Color3B& color, float brightness, float contrast, float saturation) {
    setColor(color);
    m_brightness = brightness;
    m_contrast = contrast;
    float a = contrast, s = saturation, c = 1 - saturation, r = 0.3086f * c, g = 0.6094f * c,
          b = 0.082f * c;  // how bright each colour looks
    setFilterMat({{a * (r + s), a * r, a * r, 0, a * g, a * (g + s), a * g, 0, a * b, a * b, a * (b + s), 0, 0, 0, 0, 1}});
}

// --- blur

// The file can replace this one; it has the same uniforms.
static constexpr const char* blurText = R"(
uniform vec2 blurSize;
uniform vec4 substract;
void main() {
    vec4 sum = vec4(0.0);
    for (int x = -2; x <= 2; ++x)
        for (int y = -2; y <= 2; ++y) sum += picture(v_texture + vec2(float(x), float(y)) * blurSize) * (3.0 - abs(float(x))) * (3.0 - abs(float(y))) / 81.0;
    gl_FragColor = (sum - substract) * v_color;
})";

SpriteBlur* SpriteBlur::create(const std::string& file) {
    auto* sprite = fromFile<SpriteBlur>(file);
    if (!sprite) return nullptr;
    auto& files = FileUtils::getInstance();
    const char* const own = "Shaders/example_Blur.fsh";
    sprite->setProgram(programFor(sprite->getTexture(), "blur", files.isFileExist(own) ? files.getString(own) : blurText));
    sprite->setBlurSize(1);
    return sprite;
}

void SpriteBlur::setBlurSize(float pixels) {
    Size size = getTexture()->getContentSize();
    setUniforms(uniforms({{"blurSize", 2, {pixels / size.width, pixels / size.height}}, {"substract", 4, {}}}));
}

// --- gradient

CCGradientSprite* CCGradientSprite::create(const std::string& file) { return fromFile<CCGradientSprite>(file); }
CCGradientSprite* CCGradientSprite::createWithSpriteFrame(SpriteFrame* frame) { return fromFrame<CCGradientSprite>(frame); }

void CCGradientSprite::setColor(const Color4B& start, const Color4B& end, const Vec2& vector) {
    setColor(Color3B{start.r, start.g, start.b});
    m_startOpacity = start.a;
    m_end = {end.r, end.g, end.b};
    m_endOpacity = end.a;
    m_vector = vector;
}

void CCGradientSprite::draw(Renderer& renderer, const Affine& transform) {
    if (m_vector.length() == 0) return Sprite::draw(renderer, transform);
    if (getDisplayedOpacity() == 0 || !renderer.isVisible(transform.bounds({{}, getContentSize()}))) return;
    constexpr float root = 1.41421356f;
    Vec2 u = m_vector.normalized();
    if (m_compressed) u = u * (root / (std::abs(u.x) + std::abs(u.y)));
    Vertex* corner = renderer.quads(drawState());
    fillCorners(corner, transform, 0);
    Color3B start = getDisplayedColor();
    for (int i = 0; i < 4; ++i) {
        float k = (root + (i & 1 ? -u.x : u.x) + (i & 2 ? -u.y : u.y)) / (2 * root);
        auto mix = [k](uint8_t from, uint8_t to) { return uint8_t(std::clamp(float(to) + (float(from) - float(to)) * k, 0.f, 255.f)); };
        uint8_t alpha = uint8_t(mix(m_startOpacity, m_endOpacity) * getDisplayedOpacity() / 255);
        corner[i].color = packColor({mix(start.r, m_end.r), mix(start.g, m_end.g), mix(start.b, m_end.b)}, alpha);
    }
}

// --- waves

// Their programs move without end, so what is far outside the window isn't worth drawing.
static bool isNearWindow(const Vec2& point) {
    Size window = Director::getInstance()->getWinSize();
    return point.x >= -200 && point.x <= window.width + 200 && point.y >= -100 && point.y <= window.height + 100;
}

static constexpr const char* cloudText = R"(
void main() {
    float speed = 10.0, amount = 0.999, time = u_time * 0.1;
    vec4 c = picture(v_texture + vec2(fract(time * 0.1 * speed), 0.0)) * picture(v_texture + vec2(fract(time * 0.2 * speed)))
           * picture(v_texture + vec2(fract(time * 0.05 * speed)));
    float alpha = min(c.a, c.r);  // as dense as they are bright
    gl_FragColor = vec4(max(c.rgb - (1.0 - amount), 0.0) / amount, alpha) * v_color;
})";

static CCCloudWaveSprite* clouds(CCCloudWaveSprite* sprite) {
    if (!sprite) return nullptr;
    sprite->getTexture()->setAntiAlias(true);
    sprite->getTexture()->setWrap(Texture::repeat);
    sprite->setProgram(programFor(sprite->getTexture(), "CloudWaveShader", cloudText));
    return sprite;
}
CCCloudWaveSprite* CCCloudWaveSprite::create(const std::string& file) { return clouds(fromFile<CCCloudWaveSprite>(file)); }
CCCloudWaveSprite* CCCloudWaveSprite::create(SpriteFrame* frame) { return clouds(fromFrame<CCCloudWaveSprite>(frame)); }

void CCCloudWaveSprite::draw(Renderer& renderer, const Affine& transform) {
    if (getParent() && isNearWindow(getParent()->convertToWorldSpace(getPosition()))) Sprite::draw(renderer, transform);
}

// The free end droops and trails; within the picture, columns swing up and down. `frame` is the flag on its sheet: nothing of its
// neighbours may show.
static constexpr const char* flagVertex = R"(
attribute vec2 a_position;
attribute vec2 a_texture;
attribute vec4 a_color;
uniform mat4 u_matrix;
uniform vec4 frame;
varying vec2 v_texture;
varying vec4 v_color;
void main() {
    float d = a_texture.x - frame.x;
    gl_Position = u_matrix * vec4(a_position - vec2(d * 20.0, d * 30.0 + d * (a_texture.y - frame.y) * 400.0), 0.0, 1.0);
    v_texture = a_texture;
    v_color = a_color;
}
)";
static constexpr const char* flagText = R"(
uniform vec4 frame;
uniform vec3 wave;
void main() {
    // Whole swings, so that none is cut off.
    float time = fract(0.1 * u_time) * wave.z * 6.28319;
    vec2 at = v_texture;
    at.y += cos(wave.x * at.x - time) * wave.y * (at.x - frame.x);
    vec2 inside = step(frame.xy, at) * step(at, frame.zw);
    gl_FragColor = picture(at) * v_color * inside.x * inside.y;
})";

CCFlagWaveSprite* CCFlagWaveSprite::create(SpriteFrame* frame) {
    auto* flag = fromFrame<CCFlagWaveSprite>(frame);
    if (!flag) return nullptr;
    Rect rect = frame->getRect();
    Size whole = flag->getTexture()->getContentSize();
    const bool twin = flag->getTexture()->getAlphaTexture();  // those swing twice as fast and half as far
    // Room above and below for the swing.
    flag->setTextureRect({rect.origin.x, rect.origin.y - rect.size.height * 0.1f, rect.size.width, rect.size.height * 1.2f});
    flag->setProgram(programFor(flag->getTexture(), "flagWaveShader", flagText, flagVertex));
    flag->setUniforms(uniforms(
        {{"frame",
          4,
          {rect.getMinX() / whole.width, rect.getMinY() / whole.height, rect.getMaxX() / whole.width, rect.getMaxY() / whole.height}},
         {"wave", 3, {7 * whole.width / rect.size.width, rect.size.height / whole.height * 0.12f * (twin ? 10 : 20), twin ? 16.f : 8.f}}}));
    return flag;
}

void CCFlagWaveSprite::draw(Renderer& renderer, const Affine& transform) {
    if (getParent() && isNearWindow(getParent()->convertToWorldSpace(getPosition()))) Sprite::draw(renderer, transform);
}
