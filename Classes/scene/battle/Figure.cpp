/*
 * Shows soldiers as sequences of numbered pictures. A figure's stem, facing and action make up the
 * frame names, and framesWhile() collects frames until one is missing. play() then runs them under
 * one tag, so changing the picture leaves a walk undisturbed.
 */
#include "Figure.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCMathUtils.h"
#include "engine/scene/actions.h"

constexpr int kFigureFramesTag = 1;

std::string directionOf(Vec2 way) {
    constexpr const char* names[] = {"E", "NE", "N", "NW", "W", "SW", "S", "SE"};
    // Adding 22 centres each sector on its direction: 30 degrees gives 412 / 45 = 9, and 9 % 8 = 1
    // is NE, while -10 gives 8, so E.
    return names[(int(CCMathUtils::getAngle({}, way)) + 360 + 22) / 45 % 8];
}

std::string getWalkDirect(const std::string& direction) {
    // Eastern directions use the western pictures, which face() mirrors.
    if (direction == "E") return "W";
    if (direction == "NE") return "NW";
    return direction == "SE" ? "SW" : direction;
}

Frames framesWhile(int most, const std::function<std::string(int)>& name) {
    constexpr int kMostFrames = 100;
    Frames frames;
    while (int(frames.size()) < std::min(most, kMostFrames)) {
        SpriteFrame* frame = CCLoadSprite::getSF(name(int(frames.size())));
        if (!frame) break;
        frames.push_back(frame);
    }
    return frames;
}

Figure* Figure::create(const std::string& stem, const std::string& direction) {
    auto* figure = createNode<Figure>();
    figure->m_stem = stem;
    figure->stand(direction);
    return figure;
}

void Figure::face(const std::string& direction) {
    m_direction = direction;
    setFlippedX(direction.ends_with('E'));
}

Frames Figure::frames(const std::string& action, int most) const {
    return framesWhile(most, [&](int index) { return fmt::format("{}_{}_{}_{}.png", m_stem, getFacing(), action, index); });
}

Frames Figure::hurtFrames() const {
    Frames all = frames("hurt", 5);
    for (SpriteFrame* still : frames("attack", 1)) all.push_back(still);
    return all;
}

void Figure::play(const Frames& frames, float frameSeconds, int loops, std::function<void()> then) {
    stopActionByTag(kFigureFramesTag);
    if (!frames.empty()) setSpriteFrame(frames[0]);
    // A still picture needs no action unless somebody waits for its end. Without frames, a finite
    // play still calls `then`; an endless one never does.
    if (frames.size() < 2 && (loops == kForever || !then)) return;
    FiniteTimeAction* once = DelayTime::create(0);
    if (!frames.empty()) once = Animate::create(Animation::createWithSpriteFrames(frames, frameSeconds, loops == kForever ? 1 : loops));
    if (loops == kForever) once = RepeatForever::create(once);
    else if (then) once = Sequence::create(once, CallAction::create(std::move(then)));
    runAction(once)->setTag(kFigureFramesTag);
}

void Figure::stand(const std::string& direction) {
    face(direction);
    const Frames still = frames("standby", 1);
    // Without a standby picture, the first one of the attack serves.
    play(still.empty() ? frames("attack", 1) : still, 0);
}

void Figure::march(const std::string& direction) {
    face(direction);
    play(frames("move"), 0.1f);
}

// Walks one leg and calls itself for the rest. Points already reached are skipped, and both
// callbacks must be set. Stopping the figure's actions ends the walk without `then`.
void Figure::walk(std::vector<Vec2> points, float speed, std::function<void()> onLeg, std::function<void()> then) {
    while (!points.empty() && points.front().distance(getPosition()) < 0.01f) points.erase(points.begin());
    if (points.empty()) return then();
    const Vec2 next = points.front();
    points.erase(points.begin());
    face(directionOf(next - getPosition()));
    onLeg();
    runAction(Sequence::create(MoveTo::create(next.distance(getPosition()) / speed, next),
                               CallAction::create([=, this] { walk(points, speed, onLeg, then); })));
}
