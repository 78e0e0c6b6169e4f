#pragma once
// A ticker of one line. Texts that don't fit roll to the left for ever.
#include "CCLabelVQ.h"
#include "engine/scene/clip.h"

class RollRender : public Node {
public:
    static RollRender* create(const std::string& text, Color3B color, int fontSize);
    float getW() const;

private:
    friend class RollingText;
    CCSafeObject<CCLabelVQ> m_label;
    bool m_rested = false;  // at the left edge
};

class RollingText : public Node {
public:
    // `texts` holds Strings. Font size -1: 20 in a strip of 25. `pauseAtEdge`: each stays for 5 s when it reaches the left edge.
    static RollingText* create(Array* texts, int width, Color3B color, int fontSize, bool pauseAtEdge);
    void update(float seconds) override;
    void onEnter() override;

    // --- for features to come; nobody uses these yet
    void setFontColor(Color3B color) { m_color = color; }  // of texts that roll in from now on

private:
    RollRender* addNext(float x);
    void fill();
    CCSafeObject<ClipNode> m_strip;
    CCSafeObject<Array> m_texts;
    std::vector<CCSafeObject<RollRender>> m_shown;  // from left to right
    size_t m_next = 0;
    int m_fontSize = 20;
    Color3B m_color;
    bool m_rolling = false, m_pauseAtEdge = false;
    float m_rest = 0;
};
