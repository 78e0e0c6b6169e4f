#pragma once
// Shows a figure and plays its animations, one or more at a time: what a higher track sets covers the lower ones. The pose always
// follows from the setup pose and what the tracks say now, so nothing is left of an animation that has been replaced.
#include "engine/scene/node.h"
#include "engine/skeleton/skeleton_data.h"

// An animation on its track.
class TrackEntry : public Ref {
public:
    float getEndTime() const { return animation->length; }  // seconds of one round
    const std::string& getName() const { return name; }
    float getDuration() const { return animation->length; }  // of one round

private:
    friend class SkeletonNode;
    std::string name;
    CCSafeObject<SkeletonData> data;  // an entry may outlive its node
    const SkeletonData::Animation* animation = nullptr;
    bool loop = false, ended = false;
    double time = 0, delay = 0;  // delay: after the start of the one before; 0: when that has ended its round
    int rounds = 0;
};

class SkeletonNode : public Node {
public:
    static SkeletonNode* create(SkeletonData* data) { return autoreleased(new SkeletonNode(data)); }
    explicit SkeletonNode(SkeletonData* data);  // null: shows nothing
    SkeletonData* getData() const { return m_data; }

    // Null when the figure has no such animation: nothing changes then.
    TrackEntry* setAnimation(int track, const std::string& name, bool loop);
    TrackEntry* addAnimation(int track, const std::string& name, bool loop, float delay = 0);  // after those that wait already
    TrackEntry* getCurrent(int track) const;
    void clearTracks() {
        m_tracks.clear();
        m_changed = true;
    }
    void setTimeScale(float scale) { m_timeScale = scale; }
    bool setSkin(const std::string& name);  // at first the last one of the file

    // Either may remove or destroy the node, or set other animations.
    void setCompleteListener(std::function<void(int track, int rounds)> listener) { m_onComplete = std::move(listener); }  // each round
    void setEndListener(std::function<void(int track)> listener) { m_onEnd = std::move(listener); }  // one that doesn't loop is over

    void onEnter() override;
    void update(float seconds) override;
    void draw(Renderer& renderer, const Affine& transform) override;
    Rect boundingBox() const override;  // of the pictures

private:
    struct Shown {
        Color4F color;
        int picture = -1, found = -2;  // `found`: the number that `what` belongs to
        const SkeletonData::Picture* what = nullptr;
    };
    TrackEntry* entry(const std::string& name, bool loop);
    void advance(int track, float seconds);
    void pose() const;
    void apply(const TrackEntry& entry) const;

    CCSafeObject<SkeletonData> m_data;
    std::map<int, std::vector<CCSafeObject<TrackEntry>>> m_tracks;  // the first of each plays, the others wait
    std::function<void(int, int)> m_onComplete;
    std::function<void(int)> m_onEnd;
    float m_timeScale = 1;
    int m_skin = -1;

    // The pose, worked out when it is looked at.
    mutable bool m_changed = true;
    mutable std::vector<SkeletonData::Pose> m_poses;
    mutable std::vector<Affine> m_bones;
    mutable std::vector<Shown> m_slots;
    mutable const std::vector<int>* m_order = nullptr;
};
