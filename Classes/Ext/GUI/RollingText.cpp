#include "RollingText.h"
#include "engine/base/values.h"

namespace {
constexpr float kSpeed = 100;  // points a second
constexpr float kFirstGap = 5, kGap = 70, kRest = 5;
}

RollRender* RollRender::create(const std::string& text, Color3B color, int fontSize) {
    auto* result = createNode<RollRender>();
    result->m_label = CCLabelVQ::create(text, float(fontSize));
    result->m_label->setColor(color);
    result->m_label->setAnchorPoint({0, 0});
    result->addChild(result->m_label);
    return result;
}

float RollRender::getW() const { return m_label->getContentSize().width * m_label->getOriginScaleX(); }

RollingText* RollingText::create(Array* texts, int width, Color3B color, int fontSize, bool pauseAtEdge) {
    auto* result = createNode<RollingText>();
    result->m_texts = texts;
    result->m_color = color;
    result->m_pauseAtEdge = pauseAtEdge;
    result->m_fontSize = fontSize < 0 ? 20 : fontSize;
    float height = fontSize < 0 ? 25 : CCLabelVQ::create("1", float(fontSize))->getContentSize().height + 8;
    result->m_strip = ClipNode::create({float(width), height});
    result->m_strip->setAnchorPoint({0, 0.5f});
    result->addChild(result->m_strip);
    result->fill();
    return result;
}

void RollingText::onEnter() {
    Node::onEnter();
    scheduleUpdate();
}

RollRender* RollingText::addNext(float x) {
    RollRender* text = RollRender::create(m_texts->getString(m_next), m_color, m_fontSize);
    m_next = (m_next + 1) % m_texts->count();
    text->setPosition(x, (m_strip->getContentSize().height - text->m_label->getContentSize().height) / 2);
    m_strip->addChild(text);
    m_shown.push_back(text);
    return text;
}

void RollingText::fill() {
    if (!m_texts || m_texts->count() == 0) return;
    float x = 0;
    for (size_t i = 0; i < m_texts->count(); ++i) x += addNext(x)->getW() + kFirstGap;
    m_rolling = x - kFirstGap > m_strip->getContentSize().width;
}

void RollingText::update(float seconds) {
    if (!m_rolling) return;
    float way = std::max(0.f, seconds - m_rest) * kSpeed;
    m_rest = std::max(0.f, m_rest - seconds);
    if (way <= 0) return;
    if (m_pauseAtEdge)
        for (auto& text : m_shown)
            if (!text->m_rested && text->getPositionX() - way <= 0) {
                way = text->getPositionX();  // exactly to the edge
                text->m_rested = true;
                m_rest = kRest;
                break;
            }
    for (auto& text : m_shown) text->setPositionX(text->getPositionX() - way);
    while (!m_shown.empty() && m_shown[0]->getPositionX() < -m_shown[0]->getW()) {
        m_strip->removeChild(m_shown[0]);
        m_shown.erase(m_shown.begin());
    }
    float end = m_shown.empty() ? 0 : m_shown.back()->getPositionX() + m_shown.back()->getW();
    if (end <= m_strip->getContentSize().width) addNext(m_shown.empty() ? m_strip->getContentSize().width : end + kGap);
}
