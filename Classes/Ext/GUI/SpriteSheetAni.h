#pragma once
// Plays the frames prefix0.png, prefix1.png... of the loaded sheets, and tells when it has ended.
#include "engine/scene/actions.h"
#include "engine/scene/sprite.h"

class SpriteSheetAni : public Sprite {
public:
    // The series ends with the first frame that is missing, or with `totalFrame`. `type` is for the caller to note.
    static SpriteSheetAni* create(const std::string& prefix, int loop, bool endRemove, int type, float delayPerUnit, int totalFrame);
    void play(float delay = 0);
    void setCallback(std::function<void()> callback) { m_callback = std::move(callback); }
    template <class T> void setCallback(T* target, void (T::*method)()) { m_callback = [target, method] { (target->*method)(); }; }
    int getType() const { return m_type; }
    Animation* getAnimation() const { return m_animation; }
    void onExit() override;

private:
    void onAnimationEnd();
    CCSafeObject<Animation> m_animation;
    std::function<void()> m_callback;
    int m_type = 0;
    bool m_endRemove = false;
};
