#pragma once
// What a node does over time. An action belongs to one node; to use it again, clone it.
#include "engine/base/geometry.h"
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include "engine/base/values.h"
#include "engine/gfx/sprite_frame.h"
#include <functional>

class Action : public Ref {
public:
    virtual void startWithTarget(Node* target) { m_target = target; }
    virtual void stop() { m_target = nullptr; }
    virtual bool isDone() const = 0;
    virtual void step(float seconds) = 0;
    virtual void update(float progress) = 0;             // 0 to 1; easings may overshoot
    virtual Action* clone() const = 0;                   // autoreleased
    virtual Action* reverse() const { return nullptr; }  // null: has none
    Node* getTarget() const { return m_target; }
    void setTag(int tag) { m_tag = tag; }
    int getTag() const { return m_tag; }

protected:
    Node* m_target = nullptr;  // the manager ends the action before the node goes
    int m_tag = -1;
};

constexpr double kTimeTolerance = 1e-5;  // sums of frame times are a little off

class FiniteTimeAction : public Action {
public:
    float getDuration() const { return m_duration; }
    void setDuration(float seconds) { m_duration = seconds; }
    FiniteTimeAction* clone() const override = 0;
    FiniteTimeAction* reverse() const override { return nullptr; }
    void startWithTarget(Node* target) override {
        Action::startWithTarget(target);
        m_elapsed = 0;
        m_begun = false;
    }
    void step(float seconds) override;
    bool isDone() const override { return m_begun && m_elapsed + kTimeTolerance >= m_duration; }

protected:
    float m_duration = 0;
    double m_elapsed = 0;
    bool m_begun = false;
};

class ActionInterval : public FiniteTimeAction {};
class ActionInstant : public FiniteTimeAction {
public:
    void update(float) override { run(); }
    virtual void run() = 0;
};

// A timed change from what the node has at the start to a value, or by a value. One class for each property:
// `Property` names the value's type and how to read and write it.
template <class Property, bool By> class Change : public ActionInterval {
public:
    using T = typename Property::Type;
    static Change* create(float seconds, T value) {
        auto* action = new Change();
        action->m_duration = seconds;
        action->m_value = value;
        return autoreleased(action);
    }
    void startWithTarget(Node* target) override {
        ActionInterval::startWithTarget(target);
        m_start = m_last = Property::get(target);
        m_delta = By ? m_value : Property::difference(m_start, m_value);
    }
    void update(float progress) override {
        if constexpr (Property::stacks) {
            // Several may run at once: each adds to where the node stands now.
            m_start = m_start + (Property::get(m_target) - m_last);
            m_last = m_start + m_delta * progress;
            Property::set(m_target, m_last);
        } else {
            Property::set(m_target, m_start + m_delta * progress);
        }
    }
    Change* clone() const override { return create(m_duration, m_value); }
    Change* reverse() const override {
        if constexpr (By) return create(m_duration, m_value * -1);
        else return nullptr;
    }

private:
    T m_value{}, m_start{}, m_delta{}, m_last{};
};

namespace properties {
struct Position {
    using Type = Vec2;
    static constexpr bool stacks = true;
    static Vec2 get(Node* node);
    static void set(Node* node, Vec2 value);
    static Vec2 difference(Vec2 from, Vec2 to) { return to - from; }
};
struct Rotation {
    using Type = float;
    static constexpr bool stacks = false;
    static float get(Node* node);
    static void set(Node* node, float value);
    static float difference(float from, float to);  // the short way round
};
struct Opacity {
    using Type = float;
    static constexpr bool stacks = false;
    static float get(Node* node);
    static void set(Node* node, float value);
    static float difference(float from, float to) { return to - from; }
};
struct Percentage {  // of a ProgressTimer
    using Type = float;
    static constexpr bool stacks = false;
    static float get(Node* node);
    static void set(Node* node, float value);
    static float difference(float from, float to) { return to - from; }
};
}

using MoveTo = Change<properties::Position, false>;
using MoveBy = Change<properties::Position, true>;
using RotateTo = Change<properties::Rotation, false>;
using RotateBy = Change<properties::Rotation, true>;
using FadeTo = Change<properties::Opacity, false>;
struct FadeIn {
    static ActionInterval* create(float seconds) { return FadeTo::create(seconds, 255); }
};
struct FadeOut {
    static ActionInterval* create(float seconds) { return FadeTo::create(seconds, 0); }
};

class ProgressFromTo : public ActionInterval {
public:
    static ProgressFromTo* create(float seconds, float from, float to);
    void update(float progress) override;
    ProgressFromTo* clone() const override { return create(m_duration, m_from, m_to); }
    ProgressFromTo* reverse() const override { return create(m_duration, m_to, m_from); }

private:
    float m_from = 0, m_to = 0;
};

class ScaleTo : public ActionInterval {
public:
    static ScaleTo* create(float seconds, float scale) { return create(seconds, scale, scale); }
    static ScaleTo* create(float seconds, float x, float y);
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    ScaleTo* clone() const override { return create(m_duration, m_end.x, m_end.y); }

protected:
    Vec2 m_start, m_end;
};

class ScaleBy : public ActionInterval {
public:
    static ScaleBy* create(float seconds, float scale) { return create(seconds, scale, scale); }
    static ScaleBy* create(float seconds, float x, float y);
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    ScaleBy* clone() const override { return create(m_duration, m_by.x, m_by.y); }
    ScaleBy* reverse() const override { return create(m_duration, 1 / m_by.x, 1 / m_by.y); }

private:
    Vec2 m_start, m_by;
};

class TintTo : public ActionInterval {
public:
    static TintTo* create(float seconds, uint8_t r, uint8_t g, uint8_t b);
    static TintTo* create(float seconds, Color3B color) { return create(seconds, color.r, color.g, color.b); }
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    TintTo* clone() const override { return create(m_duration, m_end); }

private:
    Color3B m_start, m_end;
};

struct BezierConfig {
    Vec2 controlPoint_1, controlPoint_2, endPosition;
};
class BezierBy : public ActionInterval {
public:
    static BezierBy* create(float seconds, const BezierConfig& curve);
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    BezierBy* clone() const override { return create(m_duration, m_curve); }
    BezierBy* reverse() const override;

protected:
    BezierConfig m_curve;  // from the start
    Vec2 m_start, m_last;
};
class BezierTo : public BezierBy {
public:
    static BezierTo* create(float seconds, const BezierConfig& curve);
    void startWithTarget(Node* target) override;
    BezierTo* clone() const override { return create(m_duration, m_absolute); }
    BezierBy* reverse() const override { return nullptr; }

private:
    BezierConfig m_absolute;
};

class JumpTo : public ActionInterval {
public:
    static JumpTo* create(float seconds, Vec2 end, float height, int jumps);
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    JumpTo* clone() const override { return create(m_duration, m_end, m_height, m_jumps); }

private:
    Vec2 m_start, m_end;
    float m_height = 0;
    int m_jumps = 1;
};

class Blink : public ActionInterval {
public:
    static Blink* create(float seconds, int blinks);
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    void stop() override;
    Blink* clone() const override { return create(m_duration, m_blinks); }
    Blink* reverse() const override { return clone(); }

private:
    int m_blinks = 1;
    bool m_visible = true;
};

class CCShake : public ActionInterval {
public:
    static CCShake* create(float seconds, float strength) { return createWithStrength(seconds, strength, strength); }
    static CCShake* createWithStrength(float seconds, float x, float y);
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    void stop() override;  // back to where it began
    CCShake* clone() const override { return createWithStrength(m_duration, m_strength.x, m_strength.y); }
    CCShake* reverse() const override { return clone(); }

private:
    Vec2 m_start, m_strength;
};

class DelayTime : public ActionInterval {
public:
    static DelayTime* create(float seconds);
    void update(float) override {}
    DelayTime* clone() const override { return create(m_duration); }
    DelayTime* reverse() const override { return clone(); }
};

// Frames of a sprite, shown one after another.
class Animation : public Ref {
public:
    static Animation* create() { return autoreleased(new Animation()); }
    static Animation* createWithSpriteFrames(const std::vector<SpriteFrame*>& frames, float delay = 0, unsigned loops = 1);
    ~Animation() override;
    void addSpriteFrame(SpriteFrame* frame);
    void setDelayPerUnit(float seconds) { delay = seconds; }
    void setLoops(unsigned count) { loops = count; }
    std::vector<CCSafeObject<SpriteFrame>> frames;
    float delay = 0;
    unsigned loops = 1;
};
class Animate : public ActionInterval {
public:
    static Animate* create(Animation* animation);
    ~Animate() override;
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    Animate* clone() const override { return create(m_animation); }
    Animate* reverse() const override;

private:
    CCSafeObject<Animation> m_animation;
    int m_shown = -1;
};

// --- instant

class CallAction : public ActionInstant {
public:
    static CallAction* create(std::function<void(Node*)> function);
    static CallAction* create(std::function<void()> function) {
        return create([f = std::move(function)](Node*) { f(); });
    }
    static CallAction* create(CallFunc* function) {
        return create([f = CCSafeObject<CallFunc>(function)](Node*) { f->execute(); });
    }
    template <class T> static CallAction* create(T* target, void (T::*method)()) {
        return create([target, method] { (target->*method)(); });
    }
    template <class T> static CallAction* create(T* target, void (T::*method)(Node*)) {
        return create([target, method](Node* node) { (target->*method)(node); });
    }
    template <class T> static CallAction* create(T* target, void (T::*method)(Ref*), Ref* object) {
        return create([target, method, object = CCSafeObject<Ref>(object)] { (target->*method)(object); });
    }
    void run() override;
    CallAction* clone() const override { return create(m_function); }
    CallAction* reverse() const override { return clone(); }

private:
    std::function<void(Node*)> m_function;
};
struct Show {
    static ActionInstant* create();
};
struct Hide {
    static ActionInstant* create();
};
struct Place {
    static ActionInstant* create(Vec2 position);
};
struct RemoveSelf {
    static ActionInstant* create(bool cleanup = true);
};

// --- joined

class Sequence : public ActionInterval {
public:
    static Sequence* create(const std::vector<FiniteTimeAction*>& actions);
    template <class... A> static Sequence* create(FiniteTimeAction* first, A*... more) {
        return create(std::vector<FiniteTimeAction*>{first, more...});
    }
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    void stop() override;
    Sequence* clone() const override;
    Sequence* reverse() const override;

private:
    std::vector<CCSafeObject<FiniteTimeAction>> m_actions;
    size_t m_at = 0;         // the one that runs
    double m_startOfIt = 0;  // seconds from the sequence's start
    bool m_started = false;
};

class Spawn : public ActionInterval {
public:
    static Spawn* create(const std::vector<FiniteTimeAction*>& actions);
    template <class... A> static Spawn* create(FiniteTimeAction* first, A*... more) {
        return create(std::vector<FiniteTimeAction*>{first, more...});
    }
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    void stop() override;
    Spawn* clone() const override;
    Spawn* reverse() const override;

private:
    std::vector<CCSafeObject<FiniteTimeAction>> m_actions;
    std::vector<bool> m_ended;
};

class Repeat : public ActionInterval {
public:
    static Repeat* create(FiniteTimeAction* action, unsigned times);
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    void stop() override;
    Repeat* clone() const override { return create(m_action->clone(), m_times); }
    Repeat* reverse() const override;

private:
    CCSafeObject<FiniteTimeAction> m_action;
    unsigned m_times = 1, m_done = 0;
};

class RepeatForever : public ActionInterval {
public:
    static RepeatForever* create(FiniteTimeAction* action);
    void startWithTarget(Node* target) override;
    void step(float seconds) override;
    void update(float) override {}
    bool isDone() const override { return false; }
    void stop() override;
    RepeatForever* clone() const override { return create(m_action->clone()); }
    RepeatForever* reverse() const override;

private:
    CCSafeObject<FiniteTimeAction> m_action;
};

// --- curves

enum class Curve { linear, in, out, sineIn, sineOut, expoIn, expoOut, backIn, backOut, elasticIn };
struct CurveRow {
    const char* name;
    Curve curve;
    float (*at)(float progress, float rate);
};
extern const CurveRow curveRows[];  // by name for layouts: "in", "out", "sinein"...
float curveAt(Curve curve, float progress, float rate = 2);
const Curve* curveByName(std::string_view name);

class Ease : public ActionInterval {
public:
    static Ease* create(FiniteTimeAction* action, Curve curve, float rate = 2);
    void startWithTarget(Node* target) override;
    void update(float progress) override;
    void stop() override;
    Ease* clone() const override { return create(m_action->clone(), m_curve, m_rate); }
    Ease* reverse() const override;

private:
    CCSafeObject<FiniteTimeAction> m_action;
    Curve m_curve = Curve::linear;
    float m_rate = 2;
};
template <Curve C> struct EaseOf {
    static Ease* create(FiniteTimeAction* action, float rate = 2) { return Ease::create(action, C, rate); }
};
using EaseIn = EaseOf<Curve::in>;
using EaseOut = EaseOf<Curve::out>;
using EaseSineIn = EaseOf<Curve::sineIn>;
using EaseSineOut = EaseOf<Curve::sineOut>;
using EaseExponentialIn = EaseOf<Curve::expoIn>;
using EaseExponentialOut = EaseOf<Curve::expoOut>;
using EaseBackIn = EaseOf<Curve::backIn>;
using EaseBackOut = EaseOf<Curve::backOut>;
using EaseElasticIn = EaseOf<Curve::elasticIn>;

Sequence* callAfter(float seconds, std::function<void()> call);
