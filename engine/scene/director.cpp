#include "director.h"
#include "engine/base/value_memory.h"
#include "engine/host/threads.h"
#include "engine/scene/action_manager.h"

Director* Director::getInstance() {
    static Director* director = new Director;
    return director;
}

void Director::setFrameSize(Size pixels) {
    m_frame = pixels;
    m_window = {m_designWidth, std::round(m_designWidth * pixels.height / pixels.width)};
    m_camera = Camera(m_window);
}

void Director::scaleTo(Size pixels) { m_frame = pixels; }

void Director::setDesignWidth(float width) {
    m_designWidth = width;
    setFrameSize(m_frame);
}

Vec2 Director::fromDevice(Vec2 pixel) const { return {pixel.x / getScale(), m_window.height - pixel.y / getScale()}; }
Vec2 Director::toDevice(Vec2 point) const { return {point.x * getScale(), (m_window.height - point.y) * getScale()}; }

static void replace(CCSafeObject<Node> old, Node* next) {
    if (old) {
        old->onExit();
        old->cleanup();
    }
    if (next) next->onEnter();
}

void Director::runWithScene(Scene* scene) {
    CCSafeObject<Node> old = m_scene.get();
    m_scene = scene;
    replace(old, scene);
}

void Director::setNotificationNode(Node* node) {
    if (node == m_top) return;
    CCSafeObject<Node> old = m_top;
    m_top = node;
    replace(old, node);
}

std::vector<Node*> Director::roots() const {
    std::vector<Node*> nodes;
    if (m_top) nodes.push_back(m_top);
    if (m_scene) nodes.push_back(m_scene);
    return nodes;
}

void Director::pause() { m_paused = true; }
void Director::resume() { m_paused = false; }

void Director::step(double seconds) {
    if (!m_paused) {
        m_time += seconds;
        // Actions first: a timer sees what is on screen after them.
        ActionManager::getInstance().update(float(seconds));
        Scheduler::getInstance().update(float(seconds));
    }
}

void Director::drawScene() {
    m_renderer.begin(m_window, Mat4::orthographic(m_window.width, m_window.height), float(m_time));
    m_renderer.clear(clearColor);
    if (m_scene) m_scene->visit(m_renderer, Affine(), false);
    if (m_top) m_top->visit(m_renderer, Affine(), false);
    if (m_backend) m_renderer.finish(*m_backend);
    if (m_time - m_releaseTime < 1) return;
    m_releaseTime = m_time;
    constexpr size_t kRoom = 96 << 20;  // little less than a grown city shows at once
    TextureCache::getInstance().releaseUnseen(float(m_time), kRoom);
}

void Director::mainLoop(double seconds, bool draw) {
    FrameLock::getInstance().lock();
    if (onFrame) onFrame();
    step(seconds);
    if (draw && m_backend) drawScene();
    drainMainQueue();
    AutoreleasePool::current().drain();
    valueMemory::shrink();
    FrameLock::getInstance().unlock();
}
