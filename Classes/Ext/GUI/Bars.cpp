/*
 * Draws a progress bar, a slider and a row of stars. The progress bar leaves its pictures at full
 * size and only resizes the window they are seen through. The star bar stores its state in
 * setProgress() and then either pops a star first or goes straight to setInitAnim(), the settled
 * look in which a pop ends too.
 */
#include "Bars.h"
#include "Ext/CCLoadSprite.h"
#include "ParticleController.h"
#include "engine/scene/actions.h"

// --- progress

CCProgressBar* CCProgressBar::create(Node* fill, Node* secondFill, Node* background, Size size) {
    auto* bar = createNode<CCProgressBar>();
    bar->setData(fill, secondFill, background, size);
    return bar;
}

void CCProgressBar::setData(Node* fill, Node* secondFill, Node* background, Size size) {
    const CCSafeObject<Node> kept[] = {fill, secondFill, background};  // they may be the former ones
    if (!m_window) m_window = ClipNode::create();
    m_window->removeAllChildren();
    // This takes out the window as well, so it is added again below. It is the same node as before
    // and keeps the place that setBarOff() gave it.
    removeAllChildren();
    m_whole = {size.width, 0};
    addChild(m_window, 2, 2);
    if (fill) {
        fill->setAnchorPoint({});
        m_window->addChild(fill, 2, 2);
        m_whole.height = fill->getContentSize().height;
    }
    if (secondFill) {
        secondFill->setAnchorPoint({});
        m_window->addChild(secondFill, 1, 1);
        float height = secondFill->getContentSize().height;
        // The lower of the two fills sets the height of the window: 20 and 16 give 16.
        if (!fill || height < m_whole.height) m_whole.height = height;
    }
    if (background) {
        background->setAnchorPoint({});
        addChild(background, 0, 0);
    }
    changeProgressBar(0);
}

void CCProgressBar::changeProgressBar(float width) { m_window->setContentSize({std::clamp(width, 0.f, m_whole.width), m_whole.height}); }

// --- slider

CCSliderBar* CCSliderBar::createSlider(Scale9Sprite* track, Sprite* progress, Sprite* thumb) {
    // An empty sprite of the track's size goes to the slider as its track, and the real nine-slice
    // picture is only a child far behind.
    auto* room = Sprite::create();
    room->setContentSize(track->getContentSize());
    auto* slider = createNode<CCSliderBar>(room, progress, thumb);
    track->setAnchorPoint(kAnchorMiddle);
    track->setPosition(Vec2(slider->getContentSize()) / 2);
    slider->addChild(track, -1000);
    return slider;
}

void CCSliderBar::setProgressScaleX(float scale) {
    m_progressScale = scale;
    needsLayout();
}

void CCSliderBar::needsLayout() {
    ControlSlider::needsLayout();
    // Comes after the base layout, so that this scale is the one that stays. A scale of 3 with
    // percent() at 0.5 draws the picture at 1.5.
    if (m_progress && m_progressScale > 0) m_progress->setScaleX(percent() * m_progressScale);
}

// --- stars

constexpr float kStarStep = 50;
constexpr Vec2 kStarMiddle{25, 25};

CCStarBar* CCStarBar::createStarBar(int count, bool centred) {
    auto* bar = createNode<CCStarBar>();
    for (int i = 0; i < count; ++i) {
        auto place = [&](Node* star) {
            // Centred, the row lies evenly about x 0: three stars 50 wide start at -75, -25 and
            // 25.
            return centred ? kStarStep * i - (kStarStep * (count - 1) + star->getContentSize().width) / 2 : kStarStep * i;
        };
        Sprite* empty = CCLoadSprite::createSprite("icon_xingxing02.png");
        empty->setAnchorPoint({});
        empty->setPosition(place(empty), 0);
        bar->addChild(empty);

        Sprite* lit = CCLoadSprite::createSprite("icon_xingxing01.png");
        Node* holder = Node::create();
        holder->setPosition(place(lit), 0);
        holder->setVisible(false);
        lit->setPosition(Vec2(lit->getContentSize()) / 2);  // it pops about its middle
        holder->addChild(lit);
        holder->addChild(Node::create(), 3, kEffects);
        bar->addChild(holder);
        bar->m_lit.emplace_back(lit);
        bar->m_holders.emplace_back(holder);
    }
    return bar;
}

void CCStarBar::setProgress(int stars, int value, bool full) {
    m_full = full;
    // The first star with nothing in it yet counts as no star.
    stars = value == 0 && stars <= 1 ? 0 : std::clamp(stars, 0, int(m_lit.size()));
    bool first = m_current == 0, another = stars != m_current;
    // The same number of stars is drawn again only if the whole row is lit, `full` is set and the
    // value differs.
    if (!another && !(stars == int(m_lit.size()) && float(value) != m_value && full)) return;
    m_current = stars;
    m_value = float(value);
    if (first) setInitAnim();
    else setOneStarUpAnim();
}

void CCStarBar::setInitAnim() {
    for (int i = 0; i < int(m_lit.size()); ++i) {
        Node* effects = m_holders[i]->getChildByTag(kEffects);
        effects->removeAllChildren();
        // A pop or a blink may have been cut off halfway, so scale and opacity are put back.
        m_lit[i]->stopAllActions();
        m_lit[i]->setScale(1);
        m_lit[i]->setOpacity(255);
        m_holders[i]->setVisible(m_full || i < m_current);
        if (m_full || i == m_current - 1) ParticleController::burst(effects, "UIGlowLoop_", 2, kStarMiddle);
        if (!m_full && i == m_current - 1)
            m_lit[i]->runAction(RepeatForever::create(Sequence::create(FadeOut::create(1), FadeIn::create(1))));
    }
}

void CCStarBar::setOneStarUpAnim() {
    // Unless the bar is full, the last lit star is the blinking one and the star before it pops:
    // at 3 stars that is index 1, when full index 2. A single star that isn't full has none before
    // it, and the row settles at once.
    int star = m_full ? m_current - 1 : m_current - 2;
    if (star < 0 || star >= int(m_lit.size())) return setInitAnim();
    m_holders[star]->setVisible(true);
    ParticleController::burst(m_holders[star]->getChildByTag(kEffects), "UIGlow_", 2, kStarMiddle);
    m_lit[star]->runAction(
        Sequence::create(ScaleTo::create(0.2f, 1.2f), ScaleTo::create(0.2f, 1), CallAction::create([this] { setInitAnim(); })));
}

void CCStarBar::onEnter() {
    Node::onEnter();
    // It may have left while its star was faded out.
    if (m_current) setInitAnim();
}

void CCStarBar::onExit() {
    // This also drops the pop's callback, so setInitAnim() isn't called on a bar that has left the
    // scene.
    for (auto& star : m_lit) star->stopAllActions();
    stopAllActions();
    Node::onExit();
}
