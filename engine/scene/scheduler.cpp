/*
 * Runs callbacks from update: first those of each frame, by priority, then the timers, by when
 * their targets were first scheduled. The map finds a target's entry, while the two lists hold the
 * order; they share the entries through shared pointers. Whatever is removed gets marked dead as
 * well, so an update under way skips it, and dead targets leave the order list at the end of
 * update. Only the resume requests are behind a lock; the rest belongs to the main thread.
 */
#include "scheduler.h"
#include "engine/host/threads.h"
#include "snapshot.h"
#include <algorithm>

Scheduler& Scheduler::getInstance() {
    static Scheduler* scheduler = [] {
        // Drops the timers of an object that ends, since the lists hold bare pointers. The lambda
        // runs later, so its call of getInstance doesn't re-enter this initialisation.
        Ref::onDestroyed[Ref::timers] = [](Ref* target) { getInstance().unscheduleAllForTarget(target); };
        // Lives on: objects may end after it otherwise.
        return new Scheduler;
    }();
    return *scheduler;
}

Scheduler::Target& Scheduler::targetOf(Ref* ref, bool paused) {
    auto& target = m_targets[ref];
    if (!target) {
        target = std::make_shared<Target>();
        // Counts for a new entry only; a known target keeps its state, whatever the caller passes.
        target->paused = paused;
        ref->watch(Ref::timers);
        m_order.emplace_back(ref, target);
    }
    return *target;
}

void Scheduler::schedule(Ref* ref, const std::string& key, Callback callback, float interval, unsigned repeats, float delay, bool paused) {
    Target& target = targetOf(ref, paused);
    auto same = std::find_if(target.timers.begin(), target.timers.end(), [&](auto& t) { return t->key == key; });
    // A new object also for a known key: the old one may be running now.
    auto timer = std::make_shared<Timer>();
    timer->key = key;
    timer->callback = std::move(callback);
    timer->interval = interval;
    // With interval 2 and delay 5 the calls come at 5, 7 and 9 seconds.
    timer->left = delay > 0 ? delay : interval;
    timer->repeats = repeats;
    // A known key keeps its place among the target's timers. Marking the old timer dead ends its
    // catch-up loop in update.
    if (same == target.timers.end()) {
        target.timers.push_back(timer);
    } else {
        (*same)->dead = true;
        *same = timer;
    }
}

void Scheduler::unschedule(Ref* ref, const std::string& key) {
    auto found = m_targets.find(ref);
    if (found == m_targets.end()) return;
    auto& timers = found->second->timers;
    auto timer = std::find_if(timers.begin(), timers.end(), [&](auto& t) { return t->key == key; });
    if (timer == timers.end()) return;
    (*timer)->dead = true;
    timers.erase(timer);
    dropIfIdle(ref);
}

bool Scheduler::isScheduled(Ref* ref, const std::string& key) const {
    auto found = m_targets.find(ref);
    if (found == m_targets.end()) return false;
    auto& timers = found->second->timers;
    return std::any_of(timers.begin(), timers.end(), [&](auto& t) { return t->key == key; });
}

void Scheduler::scheduleUpdate(Ref* ref, int priority, Callback callback, bool paused) {
    targetOf(ref, paused);
    auto target = m_targets[ref];
    if (target->frame) target->frame->dead = true;
    target->frame = std::make_shared<Timer>();
    target->frame->callback = std::move(callback);
    target->priority = priority;
    // The old entry goes first, so a target has one place in the list even when its priority
    // changes.
    std::erase_if(m_frames, [&](auto& entry) { return entry.ref == ref; });
    FrameEntry entry{priority, m_nextOrder++, ref, target};
    // Behind those of equal priority: a new 0 among 0, 0, 5 goes third.
    auto place = std::upper_bound(m_frames.begin(), m_frames.end(), entry, [](auto& a, auto& b) { return a.priority < b.priority; });
    m_frames.insert(place, std::move(entry));
}

void Scheduler::unscheduleUpdate(Ref* ref) {
    auto found = m_targets.find(ref);
    if (found == m_targets.end() || !found->second->frame) return;
    found->second->frame->dead = true;
    found->second->frame = nullptr;
    std::erase_if(m_frames, [&](auto& entry) { return entry.ref == ref; });
    dropIfIdle(ref);
}

void Scheduler::dropIfIdle(Ref* ref) {
    auto found = m_targets.find(ref);
    // The target must be in the map. A paused one stays even when empty, so that timers added
    // later start paused; resumeTarget drops it if it is still empty.
    if (!found->second->timers.empty() || found->second->frame || found->second->paused) return;
    found->second->dead = true;
    m_targets.erase(found);
}

void Scheduler::unscheduleAllForTarget(Ref* ref) {
    auto found = m_targets.find(ref);
    if (found == m_targets.end()) return;
    // Keeps the entry at hand, as erasing makes the iterator useless.
    auto target = found->second;
    m_targets.erase(found);
    target->dead = true;
    for (auto& timer : target->timers) timer->dead = true;
    if (target->frame) {
        target->frame->dead = true;
        std::erase_if(m_frames, [&](auto& entry) { return entry.ref == ref; });
    }
}

void Scheduler::pauseTarget(Ref* ref) {
    if (auto found = m_targets.find(ref); found != m_targets.end()) found->second->paused = true;
}

void Scheduler::resumeTarget(Ref* ref) {
    if (!isMainThread()) {
        std::lock_guard lock(m_resumeMutex);
        // The pointer serves only as a key for the map later, so a target that has been dropped
        // meanwhile is simply not found.
        m_resumes.push_back(ref);
        m_hasResumes = true;
        return;
    }
    if (auto found = m_targets.find(ref); found != m_targets.end()) {
        found->second->paused = false;
        dropIfIdle(ref);
    }
}

void Scheduler::resumeRequested() {
    std::vector<Ref*> refs;
    {
        std::lock_guard lock(m_resumeMutex);
        // Takes the requests out under the lock and handles them after it, so other threads wait
        // only for the swap.
        refs.swap(m_resumes);
        m_hasResumes = false;
    }
    for (Ref* ref : refs) resumeTarget(ref);
}

size_t Scheduler::timerCount() const {
    size_t count = m_frames.size();
    for (auto& [ref, target] : m_targets) count += target->timers.size();
    return count;
}

void Scheduler::update(float seconds) {
    seconds *= m_timeScale;
    // Before any callback, so that a resumed target runs in this same frame.
    if (m_hasResumes) resumeRequested();

    forEachOfSnapshot(m_frames, [&](const FrameEntry& entry) {  // callbacks may change the list
        // This copy keeps the callback alive while it runs, even if it unschedules itself.
        auto frame = entry.target->frame;
        if (frame && !frame->dead && !entry.target->paused) frame->callback(seconds);
    });

    constexpr double kTolerance = 1e-5;  // of sums of frame times
    // Targets added by a callback wait for the next update. The index and the copied pointer stay
    // good when the list grows and moves.
    for (size_t i = 0, known = m_order.size(); i < known; ++i) {
        auto target = m_order[i].second;
        if (target->dead || target->paused || target->timers.empty()) continue;
        forEachOfSnapshot(target->timers, [&](const std::shared_ptr<Timer>& timer) {
            if (timer->dead) return;
            // Interval 1 and a step of 2.5: left falls to -1.5, so the first call is told 1 second
            // and left becomes -0.5. The second is told 1 second as well, left becomes 0.5 and the
            // loop ends, with 0.5 seconds carried over.
            timer->left -= seconds;
            timer->sinceLast += seconds;
            // A long step makes up for all the calls that fell into it, except those that come each frame anyway.
            while (!timer->dead && !target->paused && timer->left <= kTolerance) {
                // Without an interval there is nothing to catch up on: one call gets all the time
                // since the last.
                float over = timer->interval > 0 ? std::max(0., -timer->left) : 0;
                float since = timer->sinceLast - over;
                timer->sinceLast = over;
                timer->left = timer->interval > 0 ? timer->left + timer->interval : 0;
                // repeats counts the calls after this one, so 2 means three calls.
                bool last = timer->repeats == 0;
                // Before the call, which may schedule it again.
                if (last) unschedule(m_order[i].first, timer->key);
                else if (timer->repeats != kForever) --timer->repeats;
                timer->callback(since);
                if (timer->interval <= 0) break;
            }
        });
    }
    // Not earlier, since erasing would shift the indices the loop above relies on.
    std::erase_if(m_order, [](auto& entry) { return entry.second->dead; });
}
