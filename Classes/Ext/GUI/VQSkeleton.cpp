/*
 * Caches skeletons with their atlases and reports when a figure has played its rounds. A lookup
 * goes to the loaded entries first, then to the refused ones, and reads the files last. A figure's
 * callback waits in completeCallback until the listener on its animation reports the awaited
 * round.
 */
#include "VQSkeleton.h"
#include "engine/host/files.h"

static CCSafeObject<VQSkeletonDataManager>& instance() {
    // The holder is never deleted, so it can still be used while other statics are destroyed at
    // exit.
    static auto* manager = new CCSafeObject<VQSkeletonDataManager>;
    return *manager;
}

VQSkeletonDataManager* VQSkeletonDataManager::shared() {
    if (!instance()) instance() = CCSafeObject<VQSkeletonDataManager>::adopt(new VQSkeletonDataManager());
    return instance();
}

// This forgets the refused files as well; the next shared() starts with an empty cache.
void VQSkeletonDataManager::purge() { instance() = nullptr; }

// A file that can't be read gives 0, so its arrival normally changes the value.
static size_t fingerprint(const std::string& file) {
    auto data = FileUtils::getInstance().getData(file);
    return data ? std::hash<std::string_view>()(asText(*data)) : 0;
}

SkeletonData* VQSkeletonDataManager::getSkeletonData(const std::string& skeletonFile, const std::string& atlasFile, float scale) {
    // The skeleton's path alone is the key, and a hit doesn't look at the disk.
    auto found = m_files.find(skeletonFile);
    if (found != m_files.end()) return found->second.data;
    // Files that were refused have had their log line. They get a new try when they are other ones: a download may have brought them.
    auto both = [&] { return std::pair(fingerprint(skeletonFile), fingerprint(atlasFile)); };
    if (auto refused = m_refused.find(skeletonFile); refused != m_refused.end() && refused->second == both()) return nullptr;
    SkeletonAtlas* atlas = SkeletonAtlas::load(atlasFile);
    // A scale of 0 is taken as 1.
    SkeletonData* data = atlas ? SkeletonData::load(skeletonFile, atlas, scale == 0 ? 1 : scale) : nullptr;
    if (data) m_files[skeletonFile] = {data, atlas};
    else m_refused[skeletonFile] = both();
    return data;
}

SkeletonAtlas* VQSkeletonDataManager::getAtlasByKey(const std::string& skeletonFile) const {
    auto found = m_files.find(skeletonFile);
    return found == m_files.end() ? nullptr : found->second.atlas.get();
}

bool VQSkeletonDataManager::isSkeletonExist(const std::string& skeletonFile, const std::string& atlasFile) const {
    auto& files = FileUtils::getInstance();
    // A cached skeleton counts as existing without a look at its files.
    return m_files.contains(skeletonFile) || (files.isFileExist(skeletonFile) && (atlasFile.empty() || files.isFileExist(atlasFile)));
}

void VQSkeletonNode::cleanup() {
    completeCallback = nullptr;
    CCVQTouchNode::cleanup();
}

void VQSkeletonNode::callAfter(CallFunc* callback, int rounds) {
    // The count is set even without a callback, so a null one changes the round an earlier
    // callback waits for.
    completeLoopCount = rounds;
    if (!callback) return;
    completeCallback = callback;
    // The figure may have changed its animation since; the old one must not go on reporting here.
    if (m_heard) m_heard->setCompleteListener(nullptr);
    m_heard = animation;
    m_heard->setCompleteListener([this](int track, int done) { animationStateEvent(track, done); });
}

void VQSkeletonNode::animationStateEvent(int, int rounds) {
    if (!completeCallback || rounds != completeLoopCount) return;
    // Taken out of the member before it runs, so the callback may itself call callAfter and set a
    // new one.
    CCSafeObject<CallFunc> callback = std::move(completeCallback);
    callback->execute();
}
