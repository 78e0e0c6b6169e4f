/*
 * Moves a layout's nodes along the keys of one timeline at a time. A start resets the time and
 * what the tracks have reached, sets the first values and puts step on the root's schedule. Frame
 * by frame, step adds to the time, lets apply set values, lets makeCalls run the handlers that are
 * due and then reports the end. Handlers and the completion callback may start or stop timelines,
 * so m_starts and m_running are looked at again after they return.
 */
#include "timeline.h"
#include "engine/layout/layout.h"
#include "engine/scene/sprite.h"

AnimationManager::AnimationManager(std::shared_ptr<const LayoutFile> file, Node* root, std::map<int, Member> members)
    : m_file(std::move(file)), m_root(root), m_members(std::move(members)) {
    if (!m_file) return;
    for (const LayoutTimeline& timeline : m_file->timelines)
        if (timeline.automatic) {
            start(timeline);
            break;
        }
}

// The pointer leads into the list of m_file, which is const and held by the manager, so m_running
// may keep it from frame to frame. Of two timelines with one name the first counts.
const LayoutTimeline* AnimationManager::find(const std::string& name) const {
    if (m_file)
        for (const LayoutTimeline& timeline : m_file->timelines)
            if (timeline.name == name) return &timeline;
    return nullptr;
}

void AnimationManager::runAnimationsForSequenceNamed(const std::string& name) {
    if (const LayoutTimeline* timeline = find(name)) return start(*timeline);
    Node* root = m_root.get();
    if (!root) return;
    m_running = nullptr;
    ++m_starts;
    root->schedule([this, name](float) { completed(name); }, "layout timeline", 0, 0);
}

void AnimationManager::start(const LayoutTimeline& timeline) {
    Node* root = m_root.get();
    if (!root) return;
    m_running = &timeline;
    ++m_starts;
    m_time = 0;
    // With -1 no key is reached yet: apply then sets even a track that stands still, and makeCalls
    // looks at key 0 first.
    m_reached.assign(timeline.tracks.size(), -1);
    apply();
    root->schedule([this](float seconds) { step(seconds); }, "layout timeline");
}

void AnimationManager::step(float seconds) {
    // After stop or the end of a timeline the schedule is still on, and it is the next step that
    // takes it off.
    if (!m_running) {
        if (Node* root = m_root.get()) root->unschedule("layout timeline");
        return;
    }
    CCSafeObject<AnimationManager> kept(this);  // the callback may remove the window
    const LayoutTimeline& timeline = *m_running;
    m_time += seconds;
    apply();
    if (!makeCalls() || m_time + kTimeTolerance < timeline.seconds) return;
    // The callback may run the same timeline again, and then m_running looks unchanged; only the
    // count shows it.
    uint64_t starts = m_starts;
    completed(timeline.name);
    if (m_starts != starts || m_running != &timeline) return;
    if (!timeline.loop) {
        m_running = nullptr;
        return;
    }
    // Time beyond the end goes into the next round: with a length of 2 and m_time at 2.1 it begins
    // at 0.1. A length of 0 is kept from fmod, which would give no number.
    m_time = timeline.seconds > 0 ? std::fmod(m_time, timeline.seconds) : 0;
    m_reached.assign(timeline.tracks.size(), -1);
}

// All that are due, in order of time, however long the frame was.
bool AnimationManager::makeCalls() {
    const LayoutTimeline& timeline = *m_running;
    const uint64_t starts = m_starts;
    const double until = std::min<double>(m_time, timeline.seconds) + kTimeTolerance;
    for (;;) {
        const LayoutTrack::Key* due = nullptr;
        size_t dueTrack = 0;
        for (size_t i = 0; i < timeline.tracks.size(); ++i) {
            const LayoutTrack& track = timeline.tracks[i];
            const size_t next = size_t(m_reached[i] + 1);
            if (track.motion != LayoutTrack::call || next == track.keys.size() || track.keys[next].time > until) continue;
            if (due && due->time <= track.keys[next].time) continue;
            due = &track.keys[next];
            dueTrack = i;
        }
        if (!due) return true;
        // Counted before the handler runs, since the handler may start a timeline and so have
        // m_reached assigned anew.
        ++m_reached[dueTrack];
        if (auto found = m_handlers.find(due->name); found != m_handlers.end())
            found->second(m_members[timeline.tracks[dueTrack].item].node.get());
        const Node* root = m_root.get();
        if (m_starts != starts || !m_running || !root || !root->isRunning()) return false;
    }
}

void AnimationManager::completed(std::string name) {
    CCSafeObject<AnimationManager> kept(this);
    m_lastCompleted = std::move(name);
    // It may be replaced while it runs.
    auto callback = m_completed;
    if (callback) callback();
}

static void set(Node& node, const AnimationManager::Member& member, LayoutTrack::Motion motion, const LayoutTrack::Key& key,
                const std::array<float, 3>& value) {
    auto byte = [](float v) { return uint8_t(std::clamp(std::round(v), 0.f, 255.f)); };
    switch (motion) {
        case LayoutTrack::move: return node.setPosition(member.place + Vec2(value[0], value[1]) * member.unit);
        case LayoutTrack::scale: node.setScaleX(value[0] * member.scale.x); return node.setScaleY(value[1] * member.scale.y);
        case LayoutTrack::turn: return node.setRotation(value[0]);
        case LayoutTrack::fade: return node.setOpacity(byte(value[0]));
        case LayoutTrack::color: return node.setColor({byte(value[0]), byte(value[1]), byte(value[2])});
        case LayoutTrack::show: return node.setVisible(value[0] != 0);
        case LayoutTrack::frame:
            if (auto* sprite = dynamic_cast<Sprite*>(&node)) sprite->setSpriteFrame(layoutSettings().findFrame(key.name));
            return;
        case LayoutTrack::call: return;
    }
}

void AnimationManager::apply() {
    for (size_t i = 0; i < m_running->tracks.size(); ++i) {
        const LayoutTrack& track = m_running->tracks[i];
        if (track.motion == LayoutTrack::call) continue;
        const auto& keys = track.keys;
        int& reached = m_reached[i];
        int last = int(keys.size()) - 1, at = std::max(reached, 0);
        while (at < last && keys[at + 1].time <= m_time + kTimeTolerance) ++at;
        const LayoutTrack::Key& key = keys[at];
        // What stands still is set once, so that code may change it meanwhile.
        bool still = at == last || key.step || m_time <= key.time;
        // On the frame that arrives at the last key, reached still holds an earlier one, so the
        // exact end value is set once after the curve.
        if (still && reached == at) continue;
        auto member = m_members.find(track.item);
        Node* node = member == m_members.end() ? nullptr : member->second.node.get();
        if (!node) continue;
        std::array<float, 3> value = key.value;
        if (!still) {
            const LayoutTrack::Key& next = keys[at + 1];
            // From a key at 1 second with 10 to one at 3 with 20, a time of 1.5 is a quarter of
            // the way; if the curve leaves 0.25 as it is, the value is 12.5.
            float progress = curveAt(key.curve, float(m_time - key.time) / (next.time - key.time));
            for (size_t part = 0; part < value.size(); ++part) value[part] += (next.value[part] - value[part]) * progress;
        }
        set(*node, member->second, track.motion, key, value);
        reached = at;
    }
}
