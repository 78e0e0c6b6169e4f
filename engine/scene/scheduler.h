#pragma once
// Timers of the main loop. A timer is known by its target and a member function or a text; scheduling it again changes the one there.
// The first call comes after the delay, or after one interval when the delay is 0; `repeats` + 1 calls in all. What is left over
// of an interval counts for the next, so a second stays a second. Adding, removing and destroying targets is safe in a callback.
#include "engine/base/ref.h"
#include <climits>
#include <cstring>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

class Scheduler {
public:
    using Callback = std::function<void(float)>;
    static constexpr unsigned kForever = UINT_MAX;
    static Scheduler& getInstance();

    void schedule(Ref* target, const std::string& key, Callback callback, float interval, unsigned repeats = kForever, float delay = 0,
                  bool paused = false);
    void unschedule(Ref* target, const std::string& key);
    bool isScheduled(Ref* target, const std::string& key) const;

    template <class T> void schedule(T* target, void (T::*method)(float), float interval, unsigned repeats = kForever, float delay = 0,
                                     bool paused = false) {
        schedule(target, keyOf(method), [target, method](float time) { (target->*method)(time); }, interval, repeats, delay, paused);
    }
    template <class T> void unschedule(T* target, void (T::*method)(float)) { unschedule(target, keyOf(method)); }
    template <class T> bool isScheduled(T* target, void (T::*method)(float)) const { return isScheduled(target, keyOf(method)); }

    void scheduleUpdate(Ref* target, int priority, Callback callback, bool paused = false);  // each frame; lower numbers first
    void unscheduleUpdate(Ref* target);

    void unscheduleAllForTarget(Ref* target);
    void pauseTarget(Ref* target);
    void resumeTarget(Ref* target);  // from any thread: takes effect with the next frame

    void update(float seconds);
    void setTimeScale(float scale) { m_timeScale = scale; }
    size_t timerCount() const;

private:
    struct Timer {
        std::string key;
        Callback callback;
        double interval = 0, left = 0;  // seconds until the next call
        float sinceLast = 0;
        unsigned repeats = kForever;  // calls after the next one
        bool dead = false;
    };
    struct Target {
        std::vector<std::shared_ptr<Timer>> timers;
        std::shared_ptr<Timer> frame;
        int priority = 0;
        bool paused = false, dead = false;
    };
    struct FrameEntry {
        int priority;
        uint64_t order;
        Ref* ref;
        std::shared_ptr<Target> target;
    };

    // The bytes of a pointer to a member: equal for the same function of the same class.
    template <class M> static std::string keyOf(M method) {
        std::string key(sizeof method + 1, 0);
        std::memcpy(key.data() + 1, &method, sizeof method);
        return key;
    }
    Target& targetOf(Ref* ref, bool paused);
    void dropIfIdle(Ref* ref);
    void resumeRequested();

    std::unordered_map<Ref*, std::shared_ptr<Target>> m_targets;
    std::vector<std::pair<Ref*, std::shared_ptr<Target>>> m_order;  // of first scheduling; dead ones are swept after each update
    std::vector<FrameEntry> m_frames;
    uint64_t m_nextOrder = 0;
    std::mutex m_resumeMutex;
    std::vector<Ref*> m_resumes;
    std::atomic<bool> m_hasResumes{false};
    float m_timeScale = 1;
};
