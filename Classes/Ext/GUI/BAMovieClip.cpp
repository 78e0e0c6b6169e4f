/*
 * Shows a list of sprite frames as a timed animation, and points an arrow at a rectangle. The
 * clip's frames are set first; play() then builds an action from them with the current speed and
 * loop count, so a change of either stops the clip and needs another play(). While it runs,
 * update() counts down the time that is left, and stop() leaves the last frame on show. The arrow
 * works apart from this, with endless actions on its own two sprites.
 */
#include "BAMovieClip.h"
#include "Ext/CCLoadSprite.h"

// Only the first placeholder with at most two digits is filled in, and a width above 9 counts as
// 9: "a_%03d.png" with 7 gives "a_007.png". A pattern without one comes back unchanged.
std::string numbered(std::string_view pattern, int number) {
    for (size_t at = pattern.find('%'); at != pattern.npos; at = pattern.find('%', at + 1)) {
        size_t end = pattern.find_first_not_of("0123456789", at + 1);
        if (end == pattern.npos || pattern[end] != 'd' || end > at + 3) continue;  // a sign of the name
        int digits = std::min(std::atoi(std::string(pattern.substr(at + 1, end - at - 1)).c_str()), 9);
        return fmt::format("{}{:0{}}{}", pattern.substr(0, at), number, digits, pattern.substr(end + 1));
    }
    return std::string(pattern);
}

void BAMovieClip::setAnimFrames(const std::vector<std::string>& names) {
    stop();
    destory();
    bool bound = false;
    for (const std::string& name : names) {
        SpriteFrame* frame = CCLoadSprite::getSF(name);
        // Resources are bound once, at the first name that isn't found, and that name is tried
        // again. Frame indexes count the frames found, not the names.
        if (!frame && !bound) {
            CCLoadSprite::autoDoResourceByWorldIndex(3, this);
            bound = true;
            frame = CCLoadSprite::getSF(name);
        }
        if (frame) m_frames.emplace_back(frame);
    }
    m_currentFrame = 0;
    if (!m_frames.empty()) setSpriteFrame(m_frames[0].get());
}

void BAMovieClip::setAnimFrames(const std::string& pattern, int first, int last) {
    std::vector<std::string> names;
    for (int i = first; i <= last; ++i) names.push_back(numbered(pattern, i));
    setAnimFrames(names);
}

void BAMovieClip::setAnimFrame(SpriteFrame* frame) {
    stop();
    setSpriteFrame(frame);
}

void BAMovieClip::setFPS(int fps) {
    fps = fps <= 0 ? 12 : std::min(fps, 40);
    // The frame delay is fixed in the action when play() builds it, so a running clip can't take a
    // new speed.
    if (fps != m_fps) stop();
    m_fps = fps;
}

void BAMovieClip::setLoopCount(int count) {
    if (count != m_loopCount) stop();
    m_loopCount = count;
}

void BAMovieClip::setLifecycle(double seconds) {
    m_lifecycle = seconds;
    stop();
}

void BAMovieClip::play() {
    if (m_playing || m_frames.empty()) return;
    auto* animation = Animation::create();
    for (auto& frame : m_frames) animation->addSpriteFrame(frame);
    animation->setDelayPerUnit(1.f / float(m_fps));
    if (m_loopCount >= 0) {
        m_lifecycle = double(m_loopCount + 1) / m_fps + 1;
        animation->setLoops(unsigned(m_loopCount));
    }
    auto* animate = Animate::create(animation);
    m_animation = m_loopCount < 0 ? static_cast<Action*>(RepeatForever::create(animate)) : animate;
    m_playing = true;
    m_currentFrame = 0;
    runAction(m_animation);
    scheduleUpdate();
}

void BAMovieClip::update(float seconds) {
    m_lifecycle -= seconds;
    if (m_lifecycle <= 0.001) stop();
}

void BAMovieClip::stop() {
    // A clip that isn't playing keeps its picture, such as one chosen with setCurrentFrame(). A
    // playing one with 8 frames ends at index 7.
    if (!m_playing) return;
    m_playing = false;
    unscheduleUpdate();
    stopAction(m_animation);
    m_animation = nullptr;
    if (m_frames.empty()) return;
    m_currentFrame = int(m_frames.size()) - 1;
    setSpriteFrame(m_frames[m_currentFrame].get());
}

void BAMovieClip::setCurrentFrame(int index) {
    if (index == m_currentFrame || m_frames.empty()) return;
    m_currentFrame = std::clamp(index, 0, int(m_frames.size()) - 1);
    setSpriteFrame(m_frames[m_currentFrame].get());
}

void BAMovieClip::onExit() {
    // If m_playing stayed set, play() would return at once when the clip is back in a scene.
    stop();
    stopAllActions();
    Sprite::onExit();
}

// --- the arrow

bool ArrowAni::init() {
    m_pulse = CCLoadSprite::createSprite("suofang.png");
    m_arrow = CCLoadSprite::createSprite("guide_arrow_new.png");
    addChild(m_pulse);
    addChild(m_arrow);
    return true;
}

void ArrowAni::play(Vec2 corner, int width, int height, int direction) {
    if (width == 0) width = 100;
    if (height == 0) height = 100;
    float w = float(width), h = float(height);
    Vec2 middle{corner.x + float(width / 2), corner.y + float(height / 2)};

    m_pulse->stopAllActions();
    // Neither side may be twice the other: 150 by 100 gets the pulsing frame, 200 by 100 only the
    // arrow.
    bool square = w / h < 2 && h / w < 2;
    m_pulse->setVisible(square);
    if (square) {
        Size picture = m_pulse->getContentSize();
        m_pulse->setOpacity(255);
        // The picture less 32 points covers the target: 132 wide, for a target of 200, gives a
        // scale of 2. The lower bound of 1 keeps a small picture from giving a zero or negative
        // divisor.
        m_pulse->setScaleX(w / std::max(1.f, picture.width - 32));
        m_pulse->setScaleY(h / std::max(1.f, picture.height - 32));
        m_pulse->setPosition(middle);
        m_pulse->runAction(RepeatForever::create(Sequence::create(Spawn::create(FadeOut::create(0.6f), ScaleBy::create(0.6f, 0.5f)),
                                                                  Spawn::create(FadeIn::create(0.001f), ScaleBy::create(0.001f, 2)))));
    }

    // Measured for the tutorial's targets: from the right it stands by the target's middle, otherwise by its edge.
    Size arrow = m_arrow->getContentSize();
    struct Side {
        float turn;
        Vec2 start, first;
    };
    // In the order of directions 1 to 4. From below and above the arrow starts 50 points off and
    // moves up to the edge; from right and left it starts near and moves away. With the corner at
    // y 100 and an arrow 60 high, direction 1 runs from 20 to 70.
    const Side sides[] = {
        {0, {middle.x, corner.y - arrow.height / 2 - 50}, {middle.x, corner.y - arrow.height / 2}},
        {180, {middle.x, corner.y + h + arrow.height / 2 + 50}, {middle.x, corner.y + h + arrow.height / 2}},
        {-90, {middle.x + arrow.width, middle.y}, {middle.x + arrow.width + 50, middle.y}},
        {90, {corner.x - arrow.width / 2, middle.y}, {corner.x - arrow.width / 2 - 50, middle.y}},
    };
    m_arrow->stopAllActions();
    m_arrow->setVisible(direction <= 4);
    if (direction > 4) return;
    // Zero and negative directions count as 1, so the index stays within the table.
    const Side& side = sides[std::max(direction, 1) - 1];
    m_arrow->setRotation(side.turn + 180);  // the picture points down
    m_arrow->setPosition(side.start);
    m_arrow->runAction(RepeatForever::create(Sequence::create(MoveTo::create(0.5f, side.first), MoveTo::create(0.5f, side.start))));
}

void ArrowAni::stop() { m_arrow->stopAllActions(); }
