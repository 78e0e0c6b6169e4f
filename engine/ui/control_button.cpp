#include "control_button.h"
#include "engine/host/audio.h"

static constexpr float kPressedZoom = 1.1f, kZoomSeconds = 0.05f;
static constexpr float kTitleMargin = 8;

std::function<void(const std::string&)> ControlButton::playSound = [](const std::string& name) {
    AudioEngine::getInstance().playEffect(name);
};

ControlButton* ControlButton::create(Scale9Sprite* background) { return create(nullptr, background); }

ControlButton* ControlButton::create(Node* label, Scale9Sprite* background) {
    auto* button = create();
    if (label) button->setTitleLabelForState(label, ControlState::normal);
    if (background) button->setBackgroundSpriteForState(background, ControlState::normal);
    return button;
}

ControlButton* ControlButton::create(const std::string& title, const std::string& font, float fontSize) {
    auto* button = create();
    button->m_font = font;
    button->m_fontSize = fontSize;
    button->setTitleForState(title, ControlState::normal);
    return button;
}

bool ControlButton::init() { return Control::init(); }

// --- looks

void ControlButton::setBackgroundSpriteForState(Scale9Sprite* sprite, ControlState state) {
    Look& target = look(state);
    target.background = sprite;
    target.backgroundSize = sprite ? sprite->getPreferredSize() : Size();
    needsLayout();
}

void ControlButton::setTitleForState(const std::string& title, ControlState state) {
    look(state).title = title;
    needsLayout();
}

void ControlButton::setTitleColorForState(Color3B color, ControlState state) {
    look(state).color = color;
    needsLayout();
}

void ControlButton::setTitleLabelForState(Node* label, ControlState state) {
    look(state).label = label;
    needsLayout();
}

Node* ControlButton::getTitleLabelForState(ControlState state) const {
    if (Node* label = shown(&Look::label, state)) return label;
    return getTitleForState(state).empty() ? nullptr : m_ownLabel.get();
}

void ControlButton::setTitleFontSize(float points) {
    m_fontSize = points;
    for (Look& each : m_looks)
        if (auto* label = dynamic_cast<Label*>(each.label.get())) label->setFontSize(points);
    if (m_ownLabel) m_ownLabel->setFontSize(points);
    needsLayout();
}

void ControlButton::setPreferredSize(const Size& size) {
    m_preferred = size;
    needsLayout();
}

void ControlButton::setAdjustBackgroundImage(bool fit) {
    m_fitBackground = fit;
    needsLayout();
}

Label* ControlButton::ownLabel() {
    if (!m_ownLabel) {
        m_ownLabel = m_font.ends_with(".fnt") ? Label::createWithBMFont(m_font, "", m_fontSize)
                                              : Label::createWithSystemFont("", m_font, m_fontSize);
        m_ownLabel->setAlignment(TextHAlignment::center, TextVAlignment::center);
        m_ownLabel->setShrink(0.7f);
    }
    return m_ownLabel;
}

void ControlButton::show(CCSafeObject<Node>& place, Node* next, int z) {
    if (place == next) return;
    if (place) removeChild(place, false);
    place = next;
    if (!next) return;
    next->removeFromParentAndCleanup(false);
    next->setAnchorPoint(kAnchorMiddle);
    addChild(next, z);
}

void ControlButton::needsLayout() {
    ControlState state = getState();
    const Look& source = look(state).background ? look(state) : m_looks[0];
    std::string title = getTitleForState(state);
    Node* label = shown(&Look::label, state);
    if (!label && !title.empty()) label = ownLabel();
    if (auto* text = dynamic_cast<Label*>(label)) {
        if (shown(&Look::title, state)) text->setString(title);
        bool boxed = m_preferred.width > 0 && m_preferred.height > 0 && text == m_ownLabel;
        if (boxed) text->setDimensions(std::max(1.f, m_preferred.width - 2 * kTitleMargin), m_preferred.height);
    }
    bool colored = std::any_of(std::begin(m_looks), std::end(m_looks), [](const Look& each) { return each.color.has_value(); });
    if (label && colored) label->setColor(getTitleColorForState(state));

    Size size = source.backgroundSize;
    if (label && (m_fitBackground || !source.background)) {
        Size text = label->getContentSize();
        size = {std::max(size.width, text.width + 2 * kTitleMargin), std::max(size.height, text.height)};
    }
    if (m_preferred.width > 0) size.width = m_preferred.width;
    if (m_preferred.height > 0) size.height = m_preferred.height;
    Node::setContentSize(size);

    show(m_background, source.background, -1);
    show(m_title, label, 1);
    if (source.background) {
        // A round one shrinks as a whole, with its sign.
        if (size.width == size.height && size.width < source.backgroundSize.height) source.background->setInsets(1, 1, 1, 1);
        source.background->setPreferredSize(size);
        source.background->setPosition(size.width / 2, size.height / 2);
    }
    if (label) label->setPosition(size.width / 2, size.height / 2);
}

// --- touches

void ControlButton::setPressed(bool pressed) {
    m_pressed = pressed;
    setHighlighted(pressed);
    if (m_zoom == 1 && pressed) schedule(&ControlButton::zoom);
}

bool ControlButton::onTouchBegan(Touch* touch, Event*) {
    if (m_pressed || !canBeTouched(touch)) return false;
    setPressed(true);
    sendActionsForControlEvents(ControlEvent::touchDown);
    return true;
}

void ControlButton::onTouchMoved(Touch* touch, Event*) {
    if (!m_pressed) return;
    if (yieldToList(touch)) setPressed(false);
    else setHighlighted(isEnabled() && holdsTouch(touch));
}

void ControlButton::onTouchEnded(Touch* touch, Event*) {
    if (!m_pressed) return;
    setPressed(false);
    if (!canBeTouched(touch)) return;
    if (!m_sound.empty() && playSound) playSound(m_sound);
    sendActionsForControlEvents(ControlEvent::touchUpInside);
}

void ControlButton::onTouchCancelled(Touch*, Event*) { setPressed(false); }

void ControlButton::onExit() {
    setPressed(false);
    Control::onExit();
}

// --- the press: all of the button grows about its middle as it is drawn; its own scale stays the caller's

void ControlButton::zoom(float seconds) {
    float goal = isHighlighted() ? kPressedZoom : 1, step = (kPressedZoom - 1) * seconds / kZoomSeconds;
    m_zoom = m_zoom < goal ? std::min(goal, m_zoom + step) : std::max(goal, m_zoom - step);
    if (m_zoom == 1 && !m_pressed) unschedule(&ControlButton::zoom);
}

void ControlButton::visit(Renderer& renderer, const Affine& parent, bool moved) {
    moved |= m_zoom != m_drawnZoom;
    m_drawnZoom = m_zoom;
    if (m_zoom == 1) return Control::visit(renderer, parent, moved);
    Vec2 middle = getNodeToParentTransform() * (Vec2(getContentSize()) * 0.5f);
    Affine grown{m_zoom, 0, 0, m_zoom, middle.x * (1 - m_zoom), middle.y * (1 - m_zoom)};
    Control::visit(renderer, parent * grown, true);
}
