/*
 * Plays animations on a figure and draws it. update moves the first entry of each track on through
 * advance, which calls the listeners and hands over to entries that wait. No bone is touched
 * there: changes only set m_changed, and pose, called by draw and boundingBox, then works
 * everything out afresh, with the tracks in rising order. Listeners may change the tracks or drop
 * the node in the middle of it, so the code holds references and looks the tracks up again after
 * calling them.
 */
#include "skeleton_node.h"
#include "engine/base/log.h"
#include "engine/gfx/renderer.h"

static constexpr double kTolerance = 1e-5;  // sums of frame times are a little off

SkeletonNode::SkeletonNode(SkeletonData* data) : m_data(data) {
    if (!data) return;
    m_poses.resize(data->bones().size());
    m_bones.resize(data->bones().size());
    m_slots.resize(data->slots().size());
    m_skin = data->lastSkin();
}

void SkeletonNode::onEnter() {
    Node::onEnter();
    scheduleUpdate();  // again after a removal with cleanup
}

TrackEntry* SkeletonNode::entry(const std::string& name, bool loop) {
    const SkeletonData::Animation* animation = m_data ? m_data->findAnimation(name) : nullptr;
    if (!animation) {
        if (m_data) logWarn("{}: no animation {}", m_data->getFile(), name);
        return nullptr;
    }
    auto* entry = autoreleased(new TrackEntry());
    entry->name = name;
    entry->data = m_data;
    entry->animation = animation;
    entry->loop = loop;
    return entry;
}

TrackEntry* SkeletonNode::setAnimation(int track, const std::string& name, bool loop) {
    TrackEntry* next = entry(name, loop);
    if (!next) return nullptr;
    // Drops the waiting entries too, and calls no end listener for the one that was playing.
    m_tracks[track] = {next};
    m_changed = true;
    return next;
}

TrackEntry* SkeletonNode::addAnimation(int track, const std::string& name, bool loop, float delay) {
    TrackEntry* next = entry(name, loop);
    if (!next) return nullptr;
    next->delay = std::max(delay, 0.f);
    // On an empty track it plays at once whatever its delay, since advance looks only at the delay
    // of the second entry.
    m_tracks[track].emplace_back(next);
    m_changed = true;
    return next;
}

TrackEntry* SkeletonNode::getCurrent(int track) const {
    auto found = m_tracks.find(track);
    // A track in the map has at least one entry: advance takes the first away only when another
    // waits.
    return found == m_tracks.end() ? nullptr : found->second.front().get();
}

bool SkeletonNode::setSkin(const std::string& name) {
    int skin = m_data ? m_data->findSkin(name) : -1;
    if (skin < 0) return false;
    m_skin = skin;
    // No picture has the number -2, so pose looks every slot up again, even where the picture
    // stays the same.
    for (Shown& slot : m_slots) slot.found = -2;
    m_changed = true;
    return true;
}

void SkeletonNode::update(float seconds) {
    // A listener may let go of the last reference to the node; this one lasts until the loop is
    // done.
    CCSafeObject<SkeletonNode> self(this);
    for (auto each = m_tracks.begin(); each != m_tracks.end();) {
        int track = each->first;
        advance(track, seconds * m_timeScale);
        // A listener may have changed the tracks.
        each = m_tracks.upper_bound(track);
    }
}

void SkeletonNode::advance(int track, float seconds) {
    CCSafeObject<TrackEntry> entry = getCurrent(track);
    entry->time += seconds;
    // An ended entry rests at its last pose and needs no new one. Its time runs on, as the delay
    // of the next entry is measured by it.
    m_changed |= !entry->ended;
    double length = entry->animation->length;
    bool running = isRunning();

    auto next = [&]() -> TrackEntry* { return m_tracks[track].size() > 1 ? m_tracks[track][1].get() : nullptr; };
    // If the entry ended in an earlier step, one added since without a delay may start now.
    bool turn = entry->ended;
    // One step may end several rounds: with a length of 0.5, a step of 1.2 ends two of a looping
    // entry, and the listener hears of both.
    while (!entry->ended && entry->time + kTolerance >= length * (entry->rounds + 1)) {
        ++entry->rounds;
        entry->ended = !entry->loop;
        // Calls a copy, since the listener may set another one and so destroy the function that is
        // running.
        if (auto listener = m_onComplete) listener(track, entry->rounds);
        if (entry->ended)
            if (auto listener = m_onEnd) listener(track);
        // A listener has set another one, or removed the node.
        if (getCurrent(track) != entry || isRunning() != running) return;
        // An entry without delay takes over at the end of this round, even from a looping one.
        // Further rounds in the same step then belong to it.
        turn = next() && next()->delay == 0;
        if (turn) break;
    }
    if (!next()) return;
    double begin = next()->delay > 0 ? next()->delay : length * entry->rounds;
    if (entry->time + kTolerance < begin || (next()->delay == 0 && !turn)) return;
    auto& entries = m_tracks[track];
    entries.erase(entries.begin());
    m_changed = true;
    // The time left over goes to the next entry: from 0.6 with a begin of 0.5 it gets 0.1. It
    // never gets more than this step, or an entry added long after the end would start far ahead.
    // The call may in turn pass on to the one after it.
    advance(track, std::clamp(float(entry->time - begin), 0.f, std::max(seconds, 0.f)));
}

void SkeletonNode::apply(const TrackEntry& entry) const {
    using Track = SkeletonData::Track;
    double length = entry.animation->length;
    // With a length of 2, a time of 5 is 1 in a loop and stays at 2 otherwise.
    float time = float(entry.loop ? std::fmod(entry.time, length) : std::min(entry.time, length));
    for (const Track& track : entry.animation->tracks) {
        auto v = track.at(time);
        // Values start from the setup pose, not from what a lower track has left, so a higher
        // track replaces it instead of adding to it.
        switch (track.set) {
            case Track::rotation: m_poses[track.target].rotation = m_data->bones()[track.target].pose.rotation + v[0]; break;
            case Track::move: m_poses[track.target].position = m_data->bones()[track.target].pose.position + Vec2(v[0], v[1]); break;
            case Track::scale: {
                Vec2 own = m_data->bones()[track.target].pose.scale;
                m_poses[track.target].scale = {own.x * v[0], own.y * v[1]};
                break;
            }
            case Track::color: m_slots[track.target].color = {v[0], v[1], v[2], v[3]}; break;
            case Track::picture: m_slots[track.target].picture = int(v[0]); break;
            case Track::order: m_order = &entry.animation->orders[size_t(v[0])]; break;
        }
    }
}

void SkeletonNode::pose() const {
    if (!m_changed || !m_data) return;
    m_changed = false;
    m_order = nullptr;
    auto& bones = m_data->bones();
    auto& slots = m_data->slots();
    for (size_t i = 0; i < bones.size(); ++i) m_poses[i] = bones[i].pose;
    for (size_t i = 0; i < slots.size(); ++i) {
        m_slots[i].color = slots[i].color;
        m_slots[i].picture = slots[i].picture;
    }
    for (auto& [number, entries] : m_tracks) apply(*entries.front());
    Affine whole{m_data->getScale(), 0, 0, m_data->getScale(), 0, 0};
    // Bones without a parent take the scale of the figure, and the others inherit it. The parent's
    // matrix is from this same pass, as its index is smaller.
    for (size_t i = 0; i < bones.size(); ++i) m_bones[i] = (bones[i].parent < 0 ? whole : m_bones[bones[i].parent]) * m_poses[i].matrix();
    for (size_t i = 0; i < slots.size(); ++i) {
        Shown& slot = m_slots[i];
        // Spares the search in the skin while a slot keeps its picture.
        if (slot.found == slot.picture) continue;
        slot.found = slot.picture;
        slot.what = m_data->find(m_skin, int(i), slot.picture);
    }
}

void SkeletonNode::draw(Renderer& renderer, const Affine& transform) {
    if (!m_data || getDisplayedOpacity() == 0) return;
    pose();
    Color3B own = getDisplayedColor();
    // Rounds to the nearest: half of 255 is 127.5 and becomes 128. Shares outside 0 to 1 can't run
    // over the byte.
    auto part = [](uint8_t whole, float share) { return uint8_t(std::clamp(whole * share, 0.f, 255.f) + 0.5f); };
    for (size_t i = 0; i < m_slots.size(); ++i) {
        // `i` counts from back to front, `at` is the slot that stands there.
        size_t at = m_order ? (*m_order)[i] : i;
        const Shown& slot = m_slots[at];
        uint8_t alpha = part(getDisplayedOpacity(), slot.color.a);
        if (!slot.what || alpha == 0) continue;
        const SkeletonData::Slot& setup = m_data->slots()[at];
        Color3B color{part(own.r, slot.color.r), part(own.g, slot.color.g), part(own.b, slot.color.b)};
        renderer.quad({slot.what->texture, nullptr, setup.blend, nullptr},
                      transform * m_bones[setup.bone] * slot.what->place,
                      slot.what->rect,
                      slot.what->part,
                      packColor(color, alpha));
    }
}

Rect SkeletonNode::boundingBox() const {
    pose();
    std::optional<Rect> box;
    for (size_t i = 0; i < m_slots.size(); ++i) {
        const Shown& slot = m_slots[i];
        if (!slot.what || slot.color.a <= 0) continue;
        Rect picture = (getNodeToParentTransform() * m_bones[m_data->slots()[i].bone] * slot.what->place).bounds(slot.what->rect);
        box = box ? box->united(picture) : picture;
    }
    // With nothing to see, an empty rectangle at the node's position.
    return box.value_or(Rect(getPosition(), {}));
}
