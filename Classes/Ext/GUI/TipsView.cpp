#include "TipsView.h"

void TipsView::bindLayout(const Layout& layout) {
    using W = TipsView;
    static constexpr Binding<W> table[] = {{"m_buildBG", &W::m_buildBG}, {"m_msgLabel", &W::m_msgLabel}};
    layout.bind(*this, table);
}

bool TipsView::init(const std::string& text, TextHAlignment align, bool disableBmFont) {
    const bool bitmapFonts = CCLabelVQ::getEnableBmFont();
    CCLabelVQ::enableBmFont(bitmapFonts && !disableBmFont);
    const bool loaded = load("TipsNewView");
    CCLabelVQ::enableBmFont(bitmapFonts);
    if (!loaded) return false;
    m_msgLabel->setAlignment(align);
    m_msgLabel->setString(text);
    const Size plate = m_buildBG->getContentSize();
    const int textHeight = int(m_msgLabel->getContentSize().height * m_msgLabel->getOriginScaleY());
    m_buildBG->setContentSize({plate.width, std::max(plate.height, textHeight + 40.f)});
    closeOutside(m_buildBG);
    return true;
}

void TipsVipView::bindLayout(const Layout& layout) {
    using W = TipsVipView;
    static constexpr Binding<W> table[] = {
        {"m_buildBG", &W::m_buildBG}, {"m_msgLabel", &W::m_msgLabel}, {"m_msgLabelTitle", &W::m_msgLabelTitle}, {"onClickCloseBtn", &W::closeSelf},
    };
    layout.bind(*this, table);
}

bool TipsVipView::init(const std::string& title, const std::string& text) {
    if (!load("TipsVIPView")) return false;
    m_msgLabelTitle->setString(title);
    m_msgLabel->setString(text);
    closeOutside(m_buildBG);
    return true;
}

void TipsNewView::bindLayout(const Layout& layout) {
    using W = TipsNewView;
    static constexpr Binding<W> table[] = {
        {"m_buildBG", &W::m_buildBG}, {"m_msgLabel", &W::m_msgLabel}, {"m_titleLabel", &W::m_titleLabel}, {"onCloseBtnClick", &W::closeSelf},
    };
    layout.bind(*this, table);
}

bool TipsNewView::init(const std::string& title, const std::string& text, TextHAlignment align, float textSize, float titleSize) {
    if (!load("TipsNewView03")) return false;
    if (textSize > 0) m_msgLabel->setFontSize(textSize);
    if (titleSize > 0) m_titleLabel->setFontSize(titleSize);
    m_msgLabel->setAlignment(align);
    m_msgLabel->setString(text);
    m_titleLabel->setString(title);
    closeOutside(m_buildBG);
    return true;
}

void TipsGuideView::bindLayout(const Layout& layout) {
    using W = TipsGuideView;
    static constexpr Binding<W> table[] = {{"m_totalNode", &W::m_totalNode}, {"m_msgLabel", &W::m_msgLabel}};
    layout.bind(*this, table);
}

bool TipsGuideView::init(const std::string& text, float y, TextHAlignment align) {
    if (!load("TipsGuideViewCCB")) return false;
    setModelLayerOpacity(0);
    m_totalNode->setPositionY(y == 0 ? getContentSize().height / 2 : y);
    m_msgLabel->setAlignment(align);
    m_msgLabel->setString(text);
    setModelLayerTouchCallback(live([this](Touch*) { closeSelf(); }));
    return true;
}
