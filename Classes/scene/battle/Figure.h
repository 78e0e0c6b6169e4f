#pragma once
// One small soldier, zombie or vehicle: it turns, finds its frames, plays them and walks. Frames are named "a010_0_NW_move_3.png".
// There are none for the east: those of the west are mirrored.
#include "engine/scene/sprite.h"

std::string directionOf(Vec2 way);                        // "N", "NE", "E"...
std::string getWalkDirect(const std::string& direction);  // the one that has frames

using Frames = std::vector<SpriteFrame*>;
Frames framesWhile(int most, const std::function<std::string(int index)>& name);  // up to the first that is missing

class Figure : public Sprite {
public:
    static constexpr int kForever = INT_MAX;
    static Figure* create(const std::string& stem, const std::string& direction = "N");  // standing

    void setStem(const std::string& stem) { m_stem = stem; }
    const std::string& getDirection() const { return m_direction; }
    std::string getFacing() const { return getWalkDirect(m_direction); }
    void face(const std::string& direction);  // the frame stays until others are played

    Frames frames(const std::string& action, int most = 12) const;
    Frames hurtFrames() const;  // and back to the still one
    // In place of what it plays; a walk goes on. It stays on the last frame.
    void play(const Frames& frames, float frameSeconds, int loops = kForever, std::function<void()> then = nullptr);
    void stand(const std::string& direction);
    void march(const std::string& direction);  // on the spot

    // From where it stands through the points. It has turned when `onLeg` is called.
    void walk(std::vector<Vec2> points, float speed, std::function<void()> onLeg, std::function<void()> then);

private:
    std::string m_stem, m_direction = "N";
};
