#pragma once
// Clouds close over the old scene and open over the new one.
#include "Ext/GUI/CCVQTouchNode.h"
#include "controller/Features.h"
#include "engine/gfx/texture.h"

class SceneTransition : public CCAniNode {
public:
    // Null while another one runs.
    static SceneTransition* createTransition(const SceneRequest& request, bool save, bool cleanUp, bool animated, int extra);
    static bool isRunning();
    static void abandon();  // the one that runs, if any
    void start();
    void onEnter() override;
    void onExit() override;

private:
    void play(const char* day, const char* night, std::function<void()> then);
    void prepareScene();
    void readyForScene();  // called once for each that it waits for
    void onTransitionMiddleFinish();
    void handleFinishMsg(Ref*);
    void playTransitionEnd();

    SceneRequest m_request;
    bool m_save = false, m_cleanUp = true, m_animated = false;
    int m_awaited = 0;                              // the closing clouds, pictures, the ground
    std::vector<CCSafeObject<Texture>> m_textures;  // of the scene to come
};
