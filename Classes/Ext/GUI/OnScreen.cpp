/*
 * Ties listeners, timers and countdowns to a node, so that none of them calls into a node that is
 * closing. `Observers` gives the bus a separate ear for each name, `Timer` schedules on the owner
 * under a key of its own, and `Countdown` polls world time through a `Timer`.
 */
#include "OnScreen.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/written.h"
#include "LayoutView.h"
#include "engine/text/label.h"
#include "records/GlobalData.h"

namespace {
// A post that runs already keeps its ears and calls them all, also when an earlier listener has destroyed the owner of one.
struct ObserverEar : Ref {
    bool isDeaf = false;
};
}

Observers::~Observers() {
    for (auto& ear : m_ears) {
        static_cast<ObserverEar*>(ear.get())->isDeaf = true;
        CCSafeNotificationCenter::getInstance()->removeAllObserver(ear);
    }
}

void Observers::hear(const std::string& name, std::function<void(Ref*)> callback) {
    auto* ear = new ObserverEar;
    m_ears.push_back(CCSafeObject<Ref>::adopt(ear));
    CCSafeNotificationCenter::getInstance()->add(
        ear,
        [ear, owner = m_owner, callback = std::move(callback)](Ref* object) {
            // Deafness is tested first: once it is set the owner may be gone, and asking it
            // anything would read freed memory.
            if (ear->isDeaf || !owner->isRunning() || isClosing(owner)) return;
            // Holds the owner until the callback returns, even if that removes it.
            CCSafeObject<Node> kept = owner;
            callback(object);
        },
        name);
}

void Timer::every(float seconds, std::function<void()> tick) {
    m_owner->schedule(
        [owner = m_owner, tick = std::move(tick)](float) {
            if (!isClosing(owner)) tick();
        },
        key(),
        seconds);
}

void Timer::once(float seconds, std::function<void()> call) {
    m_owner->scheduleOnce(
        [owner = m_owner, call = std::move(call)](float) {
            if (!isClosing(owner)) call();
        },
        seconds,
        key());
}

void Timer::stop() { m_owner->unschedule(key()); }
bool Timer::isRunning() const { return Scheduler::getInstance().isScheduled(m_owner, key()); }

void Countdown::start(Label* label, double end, std::function<void()> done) {
    start(
        [label = WeakObject<Label>(label)](int left) {
            // When the label is gone the count goes on, and `done` is still called.
            if (Label* shown = label.get()) shown->setString(written::countdown(left));
        },
        end,
        std::move(done));
}

void Countdown::start(std::function<void(int)> show, double end, std::function<void()> done) {
    m_show = std::move(show);
    m_done = std::move(done);
    m_end = end;
    m_shown = secondsLeft();
    m_show(m_shown);
    m_timer.every(0.2f, [this] { tick(); });
}

// Rounded up, so 0.3 seconds left show as 1 and 0 appears only at the end. The clamp keeps the
// value within an int.
int Countdown::secondsLeft() const { return int(std::ceil(std::clamp(m_end - GlobalData::shared()->getExactWorldTime(), 0., 1e9))); }

void Countdown::tick() {
    int left = secondsLeft();
    if (left != m_shown) {
        m_shown = left;
        auto show = m_show;  // it may start another countdown
        show(left);
    }
    // Asked again because `show` may have started another countdown, whose `done` must wait.
    if (left > 0 || secondsLeft() > 0) return;
    // Stopped and emptied before the call, so `done` can start a new countdown that stays.
    m_timer.stop();
    if (auto done = std::exchange(m_done, nullptr)) done();
}
