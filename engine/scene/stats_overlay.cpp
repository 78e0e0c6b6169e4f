/*
 * Shows the frame rate and the renderer's counts as text on the director's notification node,
 * which is made first if there is none. Each draw of the label adds to a counter, and a timer
 * divides that counter by the time gone by, twice a second.
 */
#include "stats_overlay.h"
#include "engine/base/clock.h"
#include "engine/scene/director.h"
#include "engine/text/label.h"

namespace {
constexpr const char* kName = "statistics";

class StatsLabel : public Label {
public:
    // Counts what is drawn: a slow phone steps more often than that.
    void draw(Renderer& renderer, const Affine& transform) override {
        ++m_frames;
        Label::draw(renderer, transform);
    }
    void refresh(float) {
        const double now = gameClock::now(), seconds = now - std::exchange(m_since, now);
        Renderer& renderer = Director::getInstance()->getRenderer();
        // The count starts again at 0 only when time has passed: 30 draws in 0.5 seconds show as
        // 60 fps.
        const double rate = seconds > 0 ? std::exchange(m_frames, 0) / seconds : 0;
        setString(fmt::format("{:.0f} fps  {} calls  {} corners", rate, renderer.drawCalls(), renderer.vertexCount()));
    }

private:
    int m_frames = 0;
    double m_since = gameClock::now();
};
}

void setDisplayStats(bool shown) {
    Director& director = *Director::getInstance();
    if (!director.getNotificationNode()) director.setNotificationNode(Node::create());
    Node* top = director.getNotificationNode();
    if (Node* old = top->getChildByName(kName)) old->removeFromParent();
    if (!shown) return;
    auto* label = autoreleased(new StatsLabel);
    label->setName(kName);
    label->setFontSize(20);
    label->enableOutline({0, 0, 0, 255}, 2);
    label->setAnchorPoint({0, 0});
    label->setPosition(8, 4);
    // Fills in the text at once, as the timer comes half a second later.
    label->refresh(0);
    label->schedule(&StatsLabel::refresh, 0.5f);
    top->addChild(label, INT_MAX);
}
