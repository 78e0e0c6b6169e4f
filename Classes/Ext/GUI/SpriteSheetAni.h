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
    template <class T> void setCallback(T* target, void (T::*method)()) {
        m_callback = [target, method] { (target->*method)(); };
    }
    void onExit() override;

    Animation* getAnimation() const { return m_animation; }
    void setAnimation(Animation* animation) { m_animation = animation; }
    void createAnimation();

    // --- for features to come; nobody uses these yet
    bool getEndRemove() const { return m_endRemove; }
    void setEndRemove(bool remove) { m_endRemove = remove; }
    int getType() const { return m_type; }
    void setType(int type) { m_type = type; }
    // These count from the next `createAnimation`.
    const std::string& getAniName() const { return m_aniName; }
    void setAniName(const std::string& prefix) { m_aniName = prefix; }
    int getLoop() const { return m_loop; }
    void setLoop(int loop) { m_loop = loop; }
    float getDelayPerUnit() const { return m_delayPerUnit; }
    void setDelayPerUnit(float seconds) { m_delayPerUnit = seconds; }
    int getTotalFrame() const { return m_totalFrame; }
    void setTotalFrame(int last) { m_totalFrame = last; }

private:
    void onAnimationEnd();
    CCSafeObject<Animation> m_animation;
    std::function<void()> m_callback;
    std::string m_aniName;
    int m_type = 0, m_loop = 1, m_totalFrame = 0;
    float m_delayPerUnit = 0;
    bool m_endRemove = false;
};
