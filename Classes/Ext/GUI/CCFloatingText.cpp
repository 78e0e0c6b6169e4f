/*
 * Builds a short text over an optional picture, then moves it, fades it and takes it off its
 * parent. Texts and settings come first, startAnimation last: it reads the type and times once,
 * and its final action calls removeObject. Types without a row in its table use the times that
 * were set.
 */
#include "CCFloatingText.h"
#include "Ext/CCLoadSprite.h"
#include "engine/scene/actions.h"

CCFloatingText* CCFloatingText::create(const std::string& text, int fontSize) {
    CCFloatingText* result = create();
    result->m_fontSize = fontSize;
    return result->initWithString(text) ? result : nullptr;
}

bool CCFloatingText::initWithString(const std::string& text) {
    m_text = text;
    if (m_label) {
        m_label->setString(text);
        return true;
    }
    m_label = CCLabelVQ::create(text, float(m_fontSize));
    // Red only when the label is made; a later text keeps the colour it has.
    m_label->setColor(palette::red);
    addChild(m_label, 1);
    return true;
}

void CCFloatingText::setBG(const std::string& pictureName) {
    if (!pictureName.empty()) addChild(CCLoadSprite::createSprite(pictureName), 0);
}

void CCFloatingText::setColor(const Color3B& color) {
    if (m_label) m_label->setColor(color);
}

void CCFloatingText::startAnimation() {
    struct Row {
        FloatingTypeEnum type;
        bool bordered;
        Vec2 move;
    };
    constexpr Row rows[] = {
        {kFloatBordered, true, {0, 30}},
        {kFloatSinking, false, {0, -30}},
        {kFloatBorderedSinking, true, {0, -30}},
    };
    // With the defaults, 0.5 seconds of waiting and 0.8 of fading remove the node after 1.3.
    auto fade = [this](float delay, float seconds) {
        runAction(
            Sequence::create(DelayTime::create(delay), FadeOut::create(seconds), CallAction::create(this, &CCFloatingText::removeObject)));
    };
    for (const Row& row : rows) {
        if (row.type != m_type) continue;
        if (row.bordered && m_label) m_label->setFntFile("Arial_Bold_Border.fnt");
        runAction(MoveBy::create(0.6f, row.move));
        // The wait and the fade together last the 0.6 seconds of the move, so the text is gone as
        // it arrives.
        return fade(0.3f, 0.3f);
    }
    runAction(MoveBy::create(m_duration, m_moveBy));
    if (m_type == kFloatGrowing) runAction(ScaleBy::create(m_duration, m_actionScale));
    fade(m_delay, m_fadeOut);
}
