#pragma once
// What a window does while it is on screen: hears names, counts seconds. As members, made with `this`; nothing is tidied up by hand.
#include "Ext/CCSafeNotificationCenter.h"
#include "engine/scene/node.h"
#include <fmt/format.h>

class Label;

class Observers {
public:
    explicit Observers(Node* owner) : m_owner(owner) {}
    ~Observers();
    Observers(const Observers&) = delete;

    // The callback takes nothing, or a pointer to what is posted: `[this](Dictionary* params) {...}`; a post with another kind of
    // object ends here.
    template <class F> void on(const std::string& name, F callback) {
        if constexpr (std::is_invocable_v<F>) hear(name, [callback = std::move(callback)](Ref*) mutable { callback(); });
        else
            hear(name, [callback = std::move(callback)](Ref* object) mutable {
                if (auto* fitting = dynamic_cast<decltype(argumentOf(&F::operator()))>(object)) callback(fitting);
            });
    }
    // For each of them: `on({notice::allianceChanged, notice::initDone}, ...)`.
    template <class F> void on(std::initializer_list<const char*> names, const F& callback) {
        for (const char* name : names) on(name, callback);
    }
    void onAny(const std::string& name, std::function<void(Ref*)> callback) {
        hear(name, std::move(callback));
    }  // with an object or without

private:
    template <class F, class R, class T> static T* argumentOf(R (F::*)(T*) const);
    template <class F, class R, class T> static T* argumentOf(R (F::*)(T*));
    void hear(const std::string& name, std::function<void(Ref*)> callback);
    Node* m_owner;
    std::vector<CCSafeObject<Ref>> m_ears;  // one for each name: the bus keeps one observer for a target and a name
};

class Timer {
public:
    explicit Timer(Node* owner) : m_owner(owner) {}
    ~Timer() { stop(); }
    Timer(const Timer&) = delete;
    void every(float seconds, std::function<void()> tick);  // for the first time after `seconds`
    void once(float seconds, std::function<void()> call);
    void stop();
    bool isRunning() const;

private:
    std::string key() const { return fmt::format("timer {}", fmt::ptr(this)); }
    Node* m_owner;
};

// Counts down to a moment of world time, so it stays right after a pause or on the stack.
class Countdown {
public:
    explicit Countdown(Node* owner) : m_timer(owner) {}
    // Writes what is left to the label, and calls `done` once at 0; never from within `start`.
    void start(Label* label, double end, std::function<void()> done = nullptr);
    // The same, for more than a label: a bar, a price.
    void start(std::function<void(int secondsLeft)> show, double end, std::function<void()> done = nullptr);
    void stop() { m_timer.stop(); }
    int secondsLeft() const;

private:
    void tick();
    Timer m_timer;
    double m_end = 0;
    int m_shown = -1;
    std::function<void(int)> m_show;
    std::function<void()> m_done;
};
