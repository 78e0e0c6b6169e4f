#pragma once
// A sprite that plays named frames one after another.
#include "engine/scene/actions.h"
#include "engine/scene/sprite.h"

std::string numbered(std::string_view pattern, int number);  // in place of "%d" or "%03d"

class BAMovieClip : public Sprite {
public:
    static BAMovieClip* create() { return createNode<BAMovieClip>(); }
    std::string getName() const override { return m_clipName; }  // callers build frame names from it
    void setName(const std::string& name) override { m_clipName = name; }

    void setAnimFrames(const std::vector<std::string>& names);  // missing ones are left out
    void setAnimFrames(const std::string& pattern, int first, int last);
    void setFPS(int framesASecond);  // 1 to 40
    void setLoopCount(int count);    // negative: for ever
    void play();
    void stop();  // shows the last frame
    void setCurrentFrame(int index);
    int getCurrentFrame() const { return m_currentFrame; }
    bool isPlaying() const { return m_playing; }
    void destory() { m_frames.clear(); }

    void update(float seconds) override;
    void onExit() override;

    // --- for features to come; nobody uses these yet
    void setAnimFrame(SpriteFrame* frame);  // only shown
    void setLifecycle(double seconds);      // of playing that are left to a clip that goes on for ever
    void gotoAndStop(int index) {
        stop();
        setCurrentFrame(index);
    }
    SpriteFrame* getCurrentSpriteFrame() const { return m_frames.empty() ? nullptr : m_frames[m_currentFrame].get(); }
    int getAnimFrameCount() const { return int(m_frames.size()); }

private:
    std::string m_clipName;
    bool m_playing = false;
    int m_fps = 12, m_loopCount = -1, m_currentFrame = 0;
    double m_lifecycle = 2147483647;
    std::vector<CCSafeObject<SpriteFrame>> m_frames;
    CCSafeObject<Action> m_animation;
};

// The tutorial's arrow: bobs towards a rectangle from one side, with a pulsing frame over it.
class ArrowAni : public Node {
public:
    static ArrowAni* create(float = 0) { return createNode<ArrowAni>(); }
    bool init() override;
    void play(Vec2 corner, int width, int height,
              int direction);  // from 1 below, 2 above, 3 right, 4 left; lower left corner of the target
    void stop();               // the arrow; the frame goes on

private:
    CCSafeObject<Sprite> m_pulse, m_arrow;
};
