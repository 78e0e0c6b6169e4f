#pragma once
// Small explanations, opened with `openDialog`. A tap beside the plate closes them.
#include "PopupBaseView.h"

// A text on a plate that grows with it.
class TipsView : public PopupBaseView {
public:
    static TipsView* create(const std::string& text, TextHAlignment align = TextHAlignment::center, bool disableBmFont = false) {
        return make<TipsView>(text, align, disableBmFont);
    }
    using PopupBaseView::init;
    bool init(const std::string& text, TextHAlignment align, bool disableBmFont);
    void onClickCloseBtn() { closeSelf(); }

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<Node> m_buildBG;
    CCSafeObject<CCLabelVQ> m_msgLabel;
};

// With a heading and an OK button.
class TipsVipView : public PopupBaseView {
public:
    static TipsVipView* create(const std::string& title, const std::string& text) { return make<TipsVipView>(title, text); }
    using PopupBaseView::init;
    bool init(const std::string& title, const std::string& text);

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<Node> m_buildBG;
    CCSafeObject<CCLabelVQ> m_msgLabel, m_msgLabelTitle;
};

// With a heading and a cross. Font size 0: the layout's.
class TipsNewView : public PopupBaseView {
public:
    static TipsNewView* create(const std::string& title, const std::string& text, TextHAlignment align = TextHAlignment::center,
                               float textSize = 0, float titleSize = 0) {
        return make<TipsNewView>(title, text, align, textSize, titleSize);
    }
    using PopupBaseView::init;
    bool init(const std::string& title, const std::string& text, TextHAlignment align, float textSize, float titleSize);

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<Node> m_buildBG;
    CCSafeObject<CCLabelVQ> m_msgLabel, m_titleLabel;
};

// A band across the undimmed screen, at a height (0: the middle). Any tap closes it.
class TipsGuideView : public PopupBaseView {
public:
    static TipsGuideView* create(const std::string& text, float y = 0, TextHAlignment align = TextHAlignment::center) {
        return make<TipsGuideView>(text, y, align);
    }
    using PopupBaseView::init;
    bool init(const std::string& text, float y, TextHAlignment align);

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<Node> m_totalNode;
    CCSafeObject<CCLabelVQ> m_msgLabel;
};
