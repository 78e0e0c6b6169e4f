#pragma once
// Runs the frame: input, timers and actions, drawing, the main queue, the autorelease pool. Knows the window and the running scene.
#include "engine/base/geometry.h"
#include "engine/base/safe_object.h"
#include "engine/gfx/renderer.h"
#include "engine/scene/camera.h"
#include "engine/scene/scene.h"

class Director {
public:
    static Director* getInstance();

    // The window in points: the design width, and as high as the frame's shape makes it.
    void setFrameSize(Size pixels);
    void scaleTo(Size pixels);  // of the same shape: all points stay where they are
    void setDesignWidth(float width);
    Size getWinSize() const { return m_window; }
    Size getFrameSize() const { return m_frame; }                      // pixels
    float getScale() const { return m_frame.width / m_window.width; }  // pixels a point
    Vec2 fromDevice(Vec2 pixel) const;                                 // pixel from the upper left corner to a window point
    Vec2 toDevice(Vec2 point) const;

    void setAnimationInterval(double seconds) { m_interval = seconds; }
    double getAnimationInterval() const { return m_interval; }

    void runWithScene(Scene* scene);
    Scene* getRunningScene() const { return m_scene; }
    // Above everything, and first for touches: the wait spinner.
    void setNotificationNode(Node* node);
    Node* getNotificationNode() const { return m_top; }
    std::vector<Node*> roots() const;  // front first

    void setBackend(std::unique_ptr<DrawBackend> backend) { m_backend = std::move(backend); }
    DrawBackend* getBackend() const { return m_backend.get(); }

    void pause();  // stops timers and actions
    void resume();
    bool isPaused() const { return m_paused; }
    void end() { m_ended = true; }  // the host closes the program after this frame
    bool isEnded() const { return m_ended; }

    void step(double seconds);  // timers, actions, main queue, pool; no picture
    void drawScene();           // the picture
    void mainLoop(double seconds, bool draw = true);
    std::function<void()> onFrame;  // before timers: input of the host

    const Camera& getCamera() const { return m_camera; }
    Renderer& getRenderer() { return m_renderer; }
    double time() const { return m_time; }  // game seconds since the start, for shaders
    Color4F clearColor{0, 0, 0, 1};

private:
    Size m_frame{640, 852}, m_window{640, 852};
    float m_designWidth = 640;
    double m_interval = 1 / 60., m_time = 0;
    double m_releaseTime = 0;  // when textures were last looked through for what nobody sees
    bool m_paused = false, m_ended = false;
    CCSafeObject<Scene> m_scene;
    CCSafeObject<Node> m_top;
    Camera m_camera;
    Renderer m_renderer;
    std::unique_ptr<DrawBackend> m_backend;
};
