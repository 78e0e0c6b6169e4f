#pragma once
// Types a text into a label, with an underscore for a cursor.
#include "engine/scene/actions.h"

class Label;

class LabelType : public ActionInterval {
public:
    static LabelType* create(float duration, const std::string& text);
    bool initWithDuration(float duration, const std::string& text);
    void startWithTarget(Node* target) override;  // a label; on anything else it only takes its time
    void update(float progress) override;
    LabelType* clone() const override { return create(m_duration, m_text); }
    LabelType* reverse() const override;  // there is none

    // So many bytes from `start` on, and the rest of a character that they cut. Empty when they are no UTF-8.
    static std::string utf8_substr(const std::string& text, size_t start, size_t bytes);

private:
    std::string m_text;
    Label* m_label = nullptr;
};
