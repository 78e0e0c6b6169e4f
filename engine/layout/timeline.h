#pragma once
// Plays the timelines of one layout, one at a time. Time passes only while the layout's root is on screen.
#include "engine/base/weak.h"
#include "engine/layout/layout_file.h"
#include "engine/scene/node.h"

using TimelineHandler = std::function<void(Node* member)>;

class AnimationManager : public Ref {
public:
    // What a timeline moves: the node, and what its values are relative to.
    struct Member {
        WeakObject<Node> node;
        Vec2 place;        // where the layout put it
        Vec2 scale{1, 1};  // what makes a sized picture fit
        float unit = 1;    // of its parent's space
    };
    AnimationManager(std::shared_ptr<const LayoutFile> file, Node* root, std::map<int, Member> members);

    // Starts at once and ends the one before. One that the layout lacks counts as over with the next frame: windows wait for its end.
    void runAnimationsForSequenceNamed(const std::string& name);
    void stop() { m_running = nullptr; }

    // Told at the end of each timeline, and of each round of one that loops. It may set another callback or run a timeline.
    void setAnimationCompletedCallback(std::function<void()> callback) { m_completed = std::move(callback); }
    template <class T> void setAnimationCompletedCallback(T* target, void (T::*method)()) {  // nothing happens once the target is gone
        m_completed = [target = WeakObject<T>(target), method] {
            if (CCSafeObject<T> kept = target.get()) (kept->*method)();
        };
    }
    void setAnimationCompletedCallback(std::nullptr_t, std::nullptr_t) { m_completed = nullptr; }

    // For the keys of `call` tracks with that name. They are called from the frame, never from the start of a timeline.
    void setHandler(const std::string& name, TimelineHandler handler) { m_handlers[name] = std::move(handler); }

    bool hasSequence(const std::string& name) const { return find(name); }
    std::string getRunningSequenceName() const { return m_running ? m_running->name : ""; }
    const std::string& getLastCompletedSequenceName() const { return m_lastCompleted; }

private:
    const LayoutTimeline* find(const std::string& name) const;
    void start(const LayoutTimeline& timeline);
    void step(float seconds);
    void apply();
    bool makeCalls();  // false: a handler has ended the timeline, or taken it off the screen
    void completed(std::string name);

    std::shared_ptr<const LayoutFile> m_file;
    WeakObject<Node> m_root;
    std::map<int, Member> m_members;  // by item
    const LayoutTimeline* m_running = nullptr;
    uint64_t m_starts = 0;  // tells whether a callback began another
    double m_time = 0;
    std::vector<int> m_reached;  // of each track: the last key that has been set or called
    std::string m_lastCompleted;
    std::function<void()> m_completed;
    std::map<std::string, TimelineHandler> m_handlers;
};
