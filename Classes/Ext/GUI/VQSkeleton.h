#pragma once
// The game's animated figures. Each file is read once and shared until the cache is purged; figures that are alive keep what they show.
#include "CCVQTouchNode.h"
#include "engine/base/values.h"
#include "engine/skeleton/skeleton_node.h"

class VQSkeletonDataManager : public Ref {
public:
    static VQSkeletonDataManager* shared();
    static void purge();

    // Null, and nothing kept, when a file is missing or damaged. Once a skeleton is read, atlas and scale of later calls don't count.
    SkeletonData* getSkeletonData(const std::string& skeletonFile, const std::string& atlasFile, float scale);
    SkeletonData* getSkeletonData(const std::string& name, float scale) { return getSkeletonData(name + ".json", name + ".atlas", scale); }
    SkeletonAtlas* getAtlasByKey(const std::string& skeletonFile) const;
    bool isSkeletonExist(const std::string& skeletonFile, const std::string& atlasFile) const;  // an empty atlas isn't looked for

private:
    struct Entry {
        CCSafeObject<SkeletonData> data;
        CCSafeObject<SkeletonAtlas> atlas;
    };
    std::map<std::string, Entry> m_files;
    std::map<std::string, std::pair<size_t, size_t>> m_refused;  // what skeleton and atlas held then
};

class VQSkeletonAnimation : public SkeletonNode {
public:
    VQSkeletonAnimation(const std::string& skeletonFile, const std::string& atlasFile, float scale = 1)
        : SkeletonNode(VQSkeletonDataManager::shared()->getSkeletonData(skeletonFile, atlasFile, scale)) {}
    static VQSkeletonAnimation* createWithFile(const std::string& skeletonFile, const std::string& atlasFile, float scale = 1) {
        return autoreleased(new VQSkeletonAnimation(skeletonFile, atlasFile, scale));
    }

    // --- for features to come; nobody uses these yet
    // For callers to note: a hidden figure plays on either way.
    bool getVisibleStop() const { return m_visibleStop; }
    void setVisibleStop(bool stop) { m_visibleStop = stop; }

private:
    bool m_visibleStop = true;
};

// The base of figures that answer touches and tell when they have played.
class VQSkeletonNode : public CCVQTouchNode {
public:
    ~VQSkeletonNode() override {
        if (m_heard) m_heard->setCompleteListener(nullptr);
    }
    void cleanup() override;

protected:
    // Keeps the callback and runs it once, when the animation has played `rounds` times.
    void callAfter(CallFunc* callback, int rounds);
    virtual void animationStateEvent(int track, int rounds);

    CCSafeObject<VQSkeletonAnimation> animation;
    CCSafeObject<CallFunc> completeCallback;
    int completeLoopCount = 0;

private:
    CCSafeObject<VQSkeletonAnimation> m_heard;  // the one whose rounds count; a figure may have several
};

// --- for features to come; nobody uses these yet

// Where the world map keeps its figures.
class VQSkeletonBatchLayer : public Node {
public:
    static VQSkeletonBatchLayer* create() { return createNode<VQSkeletonBatchLayer>(); }
};
