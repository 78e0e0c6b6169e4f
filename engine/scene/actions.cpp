#include "actions.h"
#include "engine/base/random.h"
#include "node.h"
#include "progress.h"
#include "sprite.h"

void FiniteTimeAction::step(float seconds) {
    m_begun = true;
    m_elapsed += seconds;
    update(isDone() ? 1 : float(m_elapsed / m_duration));
}

// --- what changes

Vec2 properties::Position::get(Node* node) { return node->getPosition(); }
void properties::Position::set(Node* node, Vec2 value) { node->setPosition(value); }
float properties::Rotation::get(Node* node) { return node->getRotation(); }
void properties::Rotation::set(Node* node, float value) { node->setRotation(value); }
float properties::Rotation::difference(float from, float to) { return std::remainder(to - from, 360.f); }
float properties::Opacity::get(Node* node) { return node->getOpacity(); }
void properties::Opacity::set(Node* node, float value) { node->setOpacity(uint8_t(std::clamp(std::round(value), 0.f, 255.f))); }
float properties::Percentage::get(Node* node) { return static_cast<ProgressTimer*>(node)->getPercentage(); }
void properties::Percentage::set(Node* node, float value) { static_cast<ProgressTimer*>(node)->setPercentage(value); }

template <class T> static T* made(float seconds, T* action) {
    action->setDuration(seconds);
    return autoreleased(action);
}

ProgressFromTo* ProgressFromTo::create(float seconds, float from, float to) {
    auto* action = made(seconds, new ProgressFromTo());
    action->m_from = from;
    action->m_to = to;
    return action;
}
void ProgressFromTo::update(float progress) { properties::Percentage::set(m_target, m_from + (m_to - m_from) * progress); }

ScaleTo* ScaleTo::create(float seconds, float x, float y) {
    auto* action = made(seconds, new ScaleTo());
    action->m_end = {x, y};
    return action;
}
void ScaleTo::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_start = {target->getScaleX(), target->getScaleY()};
}
static void scale(Node* node, Vec2 by) {
    node->setScaleX(by.x);
    node->setScaleY(by.y);
}
void ScaleTo::update(float progress) { scale(m_target, m_start.lerp(m_end, progress)); }

ScaleBy* ScaleBy::create(float seconds, float x, float y) {
    auto* action = made(seconds, new ScaleBy());
    action->m_by = {x, y};
    return action;
}
void ScaleBy::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_start = {target->getScaleX(), target->getScaleY()};
}
void ScaleBy::update(float progress) { scale(m_target, m_start.lerp({m_start.x * m_by.x, m_start.y * m_by.y}, progress)); }

TintTo* TintTo::create(float seconds, uint8_t r, uint8_t g, uint8_t b) {
    auto* action = made(seconds, new TintTo());
    action->m_end = {r, g, b};
    return action;
}
void TintTo::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_start = target->getColor();
}
void TintTo::update(float progress) {
    auto part = [progress](uint8_t from, uint8_t to) { return uint8_t(std::clamp(std::round(from + (to - from) * progress), 0.f, 255.f)); };
    m_target->setColor({part(m_start.r, m_end.r), part(m_start.g, m_end.g), part(m_start.b, m_end.b)});
}

// --- ways

BezierBy* BezierBy::create(float seconds, const BezierConfig& curve) {
    auto* action = made(seconds, new BezierBy());
    action->m_curve = curve;
    return action;
}
void BezierBy::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_start = m_last = target->getPosition();
}
void BezierBy::update(float t) {
    float u = 1 - t;
    Vec2 place = m_curve.controlPoint_1 * (3 * u * u * t) + m_curve.controlPoint_2 * (3 * u * t * t) + m_curve.endPosition * (t * t * t);
    m_start += m_target->getPosition() - m_last;
    m_last = m_start + place;
    m_target->setPosition(m_last);
}
BezierBy* BezierBy::reverse() const {
    Vec2 end = m_curve.endPosition;
    return create(m_duration, {m_curve.controlPoint_2 - end, m_curve.controlPoint_1 - end, -end});
}

BezierTo* BezierTo::create(float seconds, const BezierConfig& curve) {
    auto* action = made(seconds, new BezierTo());
    action->m_absolute = curve;
    return action;
}
void BezierTo::startWithTarget(Node* target) {
    BezierBy::startWithTarget(target);
    m_curve = {m_absolute.controlPoint_1 - m_start, m_absolute.controlPoint_2 - m_start, m_absolute.endPosition - m_start};
}

JumpTo* JumpTo::create(float seconds, Vec2 end, float height, int jumps) {
    auto* action = made(seconds, new JumpTo());
    action->m_end = end;
    action->m_height = height;
    action->m_jumps = jumps;
    return action;
}
void JumpTo::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_start = target->getPosition();
}
void JumpTo::update(float progress) {
    float hop = std::fmod(progress * m_jumps, 1.f);
    if (progress >= 1) hop = 0;
    m_target->setPosition(m_start.lerp(m_end, progress) + Vec2(0, m_height * 4 * hop * (1 - hop)));
}

CCShake* CCShake::createWithStrength(float seconds, float x, float y) {
    auto* action = made(seconds, new CCShake());
    action->m_strength = {x, y};
    return action;
}
void CCShake::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_start = target->getPosition();
}
void CCShake::update(float) { m_target->setPosition(m_start + Vec2(random11() * m_strength.x, random11() * m_strength.y)); }
void CCShake::stop() {
    if (m_target) m_target->setPosition(m_start);
    ActionInterval::stop();
}

// --- pictures

Blink* Blink::create(float seconds, int blinks) {
    auto* action = made(seconds, new Blink());
    action->m_blinks = blinks;
    return action;
}
void Blink::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_visible = target->isVisible();
}
void Blink::update(float progress) { m_target->setVisible(progress >= 1 ? m_visible : std::fmod(progress * m_blinks, 1.f) > 0.5f); }
void Blink::stop() {
    if (m_target) m_target->setVisible(m_visible);
    ActionInterval::stop();
}

DelayTime* DelayTime::create(float seconds) { return made(seconds, new DelayTime()); }

Animation* Animation::createWithSpriteFrames(const std::vector<SpriteFrame*>& frames, float delay, unsigned loops) {
    Animation* animation = create();
    for (SpriteFrame* frame : frames) animation->addSpriteFrame(frame);
    animation->delay = delay;
    animation->loops = loops;
    return animation;
}
Animation::~Animation() = default;
void Animation::addSpriteFrame(SpriteFrame* frame) {
    if (frame) frames.emplace_back(frame);
}

Animate* Animate::create(Animation* animation) {
    auto* action = made(animation->delay * animation->frames.size() * animation->loops, new Animate());
    action->m_animation = animation;
    return action;
}
Animate::~Animate() = default;
void Animate::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_shown = -1;
}
void Animate::update(float progress) {
    int count = int(m_animation->frames.size());
    if (count == 0) return;
    float at = progress * m_animation->loops;
    int index = progress >= 1 ? count - 1 : std::clamp(int((at - std::floor(at)) * count + 1e-4f), 0, count - 1);
    if (index == m_shown) return;
    m_shown = index;
    static_cast<Sprite*>(m_target)->setSpriteFrame(m_animation->frames[index]);
}
Animate* Animate::reverse() const {
    Animation* back = Animation::create();
    back->frames.assign(m_animation->frames.rbegin(), m_animation->frames.rend());
    back->delay = m_animation->delay;
    back->loops = m_animation->loops;
    return create(back);
}

// --- instant

CallAction* CallAction::create(std::function<void(Node*)> function) {
    auto* action = made(0, new CallAction());
    action->m_function = std::move(function);
    return action;
}
void CallAction::run() { m_function(m_target); }

ActionInstant* Show::create() {
    return CallAction::create([](Node* node) { node->setVisible(true); });
}
ActionInstant* Hide::create() {
    return CallAction::create([](Node* node) { node->setVisible(false); });
}
ActionInstant* Place::create(Vec2 position) {
    return CallAction::create([position](Node* node) { node->setPosition(position); });
}
ActionInstant* RemoveSelf::create(bool cleanup) {
    return CallAction::create([cleanup](Node* node) {
        node->retain();
        // Lives to the end of the frame.
        node->autorelease();
        node->removeFromParentAndCleanup(cleanup);
    });
}

// --- joined

using Actions = std::vector<CCSafeObject<FiniteTimeAction>>;
static std::vector<FiniteTimeAction*> cloned(const Actions& actions) {
    std::vector<FiniteTimeAction*> copies;
    for (auto& action : actions) copies.push_back(action->clone());
    return copies;
}
static std::vector<FiniteTimeAction*> reversed(const Actions& actions) {
    std::vector<FiniteTimeAction*> result;
    for (auto& action : actions)
        if (FiniteTimeAction* back = action->reverse()) result.push_back(back);
    return result;
}

Sequence* Sequence::create(const std::vector<FiniteTimeAction*>& actions) {
    auto* sequence = autoreleased(new Sequence());
    for (FiniteTimeAction* action : actions)
        if (action) {
            sequence->m_actions.emplace_back(action);
            sequence->m_duration += action->getDuration();
        }
    return sequence;
}
void Sequence::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_at = 0;
    m_startOfIt = 0;
    m_started = false;
}
void Sequence::update(float progress) {
    double time = double(progress) * m_duration;
    while (m_at < m_actions.size()) {
        CCSafeObject<FiniteTimeAction> action = m_actions[m_at];
        if (!m_started) action->startWithTarget(m_target);
        m_started = true;
        double end = m_startOfIt + action->getDuration();
        if (progress < 1 && time + kTimeTolerance < end) {
            action->update(float(std::max(0., time - m_startOfIt) / action->getDuration()));
            return;
        }
        // The last one may be carried beyond its end by a curve.
        bool last = m_at + 1 == m_actions.size();
        action->update(last && progress > 1 && action->getDuration() > 0 ? float((time - m_startOfIt) / action->getDuration()) : 1);
        if (!m_target || (last && progress > 1)) return;  // ended by its own callback
        action->stop();
        m_startOfIt = end;
        m_started = false;
        ++m_at;
    }
}
void Sequence::stop() {
    if (m_started && m_at < m_actions.size()) CCSafeObject<FiniteTimeAction>(m_actions[m_at])->stop();
    m_started = false;
    ActionInterval::stop();
}
Sequence* Sequence::clone() const { return create(cloned(m_actions)); }
Sequence* Sequence::reverse() const {
    auto actions = reversed(m_actions);
    std::reverse(actions.begin(), actions.end());
    return create(actions);
}

Spawn* Spawn::create(const std::vector<FiniteTimeAction*>& actions) {
    auto* spawn = autoreleased(new Spawn());
    for (FiniteTimeAction* action : actions)
        if (action) {
            spawn->m_actions.emplace_back(action);
            spawn->m_duration = std::max(spawn->m_duration, action->getDuration());
        }
    return spawn;
}
void Spawn::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_ended.assign(m_actions.size(), false);
    for (auto& action : m_actions) action->startWithTarget(target);
}
void Spawn::update(float progress) {
    for (size_t i = 0; i < m_actions.size() && m_target; ++i) {
        if (m_ended[i]) continue;
        float duration = m_actions[i]->getDuration();
        if (duration + kTimeTolerance >= m_duration && duration > 0) {
            // As long as the whole: follows a curve beyond the end too.
            m_actions[i]->update(progress);
            continue;
        }
        float own = duration > 0 ? progress * m_duration / duration : 1;
        if (own + kTimeTolerance >= 1) m_ended[i] = true;
        m_actions[i]->update(std::min(own, 1.f));
    }
}
void Spawn::stop() {
    if (m_target)
        for (auto& action : m_actions) action->stop();
    ActionInterval::stop();
}
Spawn* Spawn::clone() const { return create(cloned(m_actions)); }
Spawn* Spawn::reverse() const { return create(reversed(m_actions)); }

Repeat* Repeat::create(FiniteTimeAction* action, unsigned times) {
    auto* repeat = made(action->getDuration() * times, new Repeat());
    repeat->m_action = action;
    repeat->m_times = times;
    return repeat;
}
void Repeat::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_done = 0;
    m_action->startWithTarget(target);
}
void Repeat::update(float progress) {
    double rounds = progress >= 1 ? m_times : double(progress) * m_times;
    double tolerance = m_action->getDuration() > 0 ? kTimeTolerance / m_action->getDuration() : 0;
    while (m_done < m_times && m_done + 1 <= rounds + tolerance) {
        m_action->update(1);
        if (!m_target) return;
        m_action->stop();
        if (++m_done < m_times) m_action->startWithTarget(m_target);
    }
    if (m_done < m_times && rounds > m_done) m_action->update(float(rounds - m_done));
}
void Repeat::stop() {
    if (m_target && m_done < m_times) m_action->stop();
    ActionInterval::stop();
}
Repeat* Repeat::reverse() const {
    FiniteTimeAction* back = m_action->reverse();
    return back ? create(back, m_times) : nullptr;
}

RepeatForever* RepeatForever::create(FiniteTimeAction* action) {
    auto* repeat = made(action->getDuration(), new RepeatForever());
    repeat->m_action = action;
    return repeat;
}
void RepeatForever::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_action->startWithTarget(target);
}
void RepeatForever::step(float seconds) {
    double duration = m_action->getDuration();
    m_elapsed += seconds;
    if (m_elapsed + kTimeTolerance >= duration) {
        m_action->update(1);
        if (!m_target) return;
        m_action->stop();
        m_action->startWithTarget(m_target);
        // Whole rounds that a long step skipped look the same as one.
        m_elapsed = duration > 0 ? std::max(0., std::fmod(m_elapsed + kTimeTolerance, duration) - kTimeTolerance) : 0;
    }
    if (m_elapsed > kTimeTolerance) m_action->update(float(m_elapsed / duration));
}
void RepeatForever::stop() {
    if (m_target) m_action->stop();
    ActionInterval::stop();
}
RepeatForever* RepeatForever::reverse() const {
    FiniteTimeAction* back = m_action->reverse();
    return back ? create(back) : nullptr;
}

// --- curves

// clang-format off
const CurveRow curveRows[] = {
    // name,     curve,            progress and rate to progress
    {"linear", Curve::linear, [](float t, float) { return t; }},
    {"in", Curve::in, [](float t, float rate) { return std::pow(t, rate); }},
    {"out", Curve::out, [](float t, float rate) { return std::pow(t, 1 / rate); }},
    {"sinein", Curve::sineIn, [](float t, float) { return 1 - std::cos(t * kPi / 2); }},
    {"sineout", Curve::sineOut, [](float t, float) { return std::sin(t * kPi / 2); }},
    {"expoin", Curve::expoIn, [](float t, float) { return std::pow(2.f, 10 * (t - 1)) - 0.001f; }},
    {"expoout", Curve::expoOut, [](float t, float) { return 1 - std::pow(2.f, -10 * t); }},
    {"backin", Curve::backIn, [](float t, float) { return t * t * (2.70158f * t - 1.70158f); }},
    {"backout", Curve::backOut, [](float t, float) { float u = t - 1; return u * u * (2.70158f * u + 1.70158f) + 1; }},
    {"elasticin", Curve::elasticIn, [](float t, float) { return -std::pow(2.f, 10 * (t - 1)) * std::sin((t - 1 - 0.075f) * 2 * kPi / 0.3f); }},
};
// clang-format on

float curveAt(Curve curve, float progress, float rate) {
    if (progress <= 0 || progress >= 1) return std::clamp(progress, 0.f, 1.f);
    return curveRows[int(curve)].at(progress, rate);
}

const Curve* curveByName(std::string_view name) {
    for (const CurveRow& row : curveRows)
        if (name == row.name) return &row.curve;
    return nullptr;
}

Ease* Ease::create(FiniteTimeAction* action, Curve curve, float rate) {
    auto* ease = made(action->getDuration(), new Ease());
    ease->m_action = action;
    ease->m_curve = curve;
    ease->m_rate = rate;
    return ease;
}
void Ease::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_action->startWithTarget(target);
}
void Ease::update(float progress) { m_action->update(curveAt(m_curve, progress, m_rate)); }
void Ease::stop() {
    if (m_target) m_action->stop();
    ActionInterval::stop();
}
Ease* Ease::reverse() const {
    FiniteTimeAction* back = m_action->reverse();
    return back ? create(back, m_curve, m_rate) : nullptr;
}

Sequence* callAfter(float seconds, std::function<void()> call) {
    return Sequence::create(DelayTime::create(seconds), CallAction::create(std::move(call)));
}
