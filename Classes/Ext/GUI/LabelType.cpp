#include "LabelType.h"
#include "engine/base/log.h"
#include "engine/base/utf8.h"
#include "engine/text/label.h"

LabelType* LabelType::create(float duration, const std::string& text) {
    auto* action = autoreleased(new LabelType());
    return action->initWithDuration(duration, text) ? action : nullptr;
}

bool LabelType::initWithDuration(float duration, const std::string& text) {
    m_duration = duration;
    m_text = text;
    return true;
}

void LabelType::startWithTarget(Node* target) {
    ActionInterval::startWithTarget(target);
    m_label = dynamic_cast<Label*>(target);
    if (!m_label) logWarn("LabelType only support Label Item");
}

std::string LabelType::utf8_substr(const std::string& text, size_t start, size_t bytes) {
    size_t at = start;
    while (at < text.size() && at - start < bytes) {
        Utf8Char letter = decodeUtf8(text, at);
        if (letter.code == 0xFFFD && letter.length == 1) return "";
        at += letter.length;
    }
    return at > start ? text.substr(start, at - start) : "";
}

void LabelType::update(float progress) {
    if (!m_label) return;
    size_t bytes = size_t(float(m_text.size()) * std::clamp(progress, 0.f, 1.f));
    m_label->setString(utf8_substr(m_text, 0, bytes) + (bytes < m_text.size() ? "_" : ""));
}

LabelType* LabelType::reverse() const {
    logWarn("LabelType() not supported in MoveTo");
    return nullptr;
}
