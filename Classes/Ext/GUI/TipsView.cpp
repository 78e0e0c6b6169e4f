/*
 * Fills the explanation dialogs and fits plate and text to each other. Each init loads its layout
 * first and gives up if that fails, then sets the text, sizes the plate and arranges the closing
 * tap. Two of the dialogs share showText, which either lets a long text scroll or resizes the
 * plate. TipsView works out its room from the height of the view instead, and the guide band has
 * no plate to resize.
 */
#include "TipsView.h"
#include "WindowKit.h"

// A text that is too long for its room scrolls there.
static void scrollWhenTooHigh(CCLabelVQ* text, float room) {
    // A label that has no parent or fits its room stays as it is.
    if (!text->getParent() || text->getTextSize().height <= room) return;
    Node* area = Node::create();
    area->setContentSize({text->getContentSize().width, room});
    // The area is centred on the label's position, which covers the label's place if its anchor is
    // in the middle.
    area->setPosition(text->getPosition() - Vec2(area->getContentSize()) / 2);
    text->getParent()->addChild(area);
    scrollText(area, text);
}

static void showText(CCLabelVQ* label, const std::string& text) {
    // The room is the label's height in the layout, so it is read before the new text can change
    // it.
    const float room = label->getContentSize().height;
    label->setShrink(0.85f);  // smaller is hard to read
    label->setString(text);
    Node* plate = label->getParent();
    scrollWhenTooHigh(label, room);
    // A label that now hangs elsewhere has been put into a scroll area, and the plate keeps its
    // size. Otherwise the plate is fitted to the text, counted as at least 80 high: a text of 50
    // counts as 80.
    if (label->getParent() == plate) resizeOnPlate(plate, label, std::max(label->getTextSize().height, 80.f));
}

void TipsView::bindLayout(const Layout& layout) { BIND_MEMBERS(m_buildBG, m_msgLabel); }

bool TipsView::init(const std::string& text, TextHAlignment align, bool disableBmFont) {
    const bool bitmapFonts = CCLabelVQ::getEnableBmFont();
    // The switch is shared by all labels, so it is changed just for the loading and put back
    // before a failure can return. Fonts that were already off stay off.
    CCLabelVQ::enableBmFont(bitmapFonts && !disableBmFont);
    const bool loaded = load("TipsNewView");
    CCLabelVQ::enableBmFont(bitmapFonts);
    if (!loaded) return false;
    m_msgLabel->setAlignment(align);
    m_msgLabel->setString(text);
    // Rounded up so that a text that fits doesn't scroll over a fraction: 300.4 gives a room of
    // 301. In a view 1136 high the limit is 856.
    const float room =
        std::min(std::ceil(m_msgLabel->getContentSize().height), getContentSize().height - 280);  // the rest is for the closing tap
    if (Node* area = m_msgLabel->getParent()) {
        // The area can grow here but not shrink. This comes before the scrolling, which takes its
        // place from the label's new position.
        resizeOnPlate(m_buildBG, area, std::max(area->getContentSize().height, room));
        m_msgLabel->setPositionY(area->getContentSize().height / 2);
    }
    scrollWhenTooHigh(m_msgLabel, room);
    closeOutside(m_buildBG);
    return true;
}

void TipsVipView::bindLayout(const Layout& layout) {
    using W = TipsVipView;
    BIND_MEMBERS(m_buildBG, m_msgLabel, m_msgLabelTitle);
    static constexpr Binding<W> table[] = {
        {"onClickCloseBtn", &W::closeSelf},
    };
    layout.bind(*this, table);
}

bool TipsVipView::init(const std::string& title, const std::string& text) {
    if (!load("TipsVIPView")) return false;
    m_msgLabelTitle->setString(title);
    showText(m_msgLabel, text);
    closeOutside(m_buildBG);
    return true;
}

void TipsNewView::bindLayout(const Layout& layout) {
    using W = TipsNewView;
    BIND_MEMBERS(m_buildBG, m_msgLabel, m_titleLabel);
    static constexpr Binding<W> table[] = {
        {"onCloseBtnClick", &W::closeSelf},
    };
    layout.bind(*this, table);
}

bool TipsNewView::init(const std::string& title, const std::string& text, TextHAlignment align, float textSize, float titleSize) {
    if (!load("TipsNewView03")) return false;
    // The sizes are set before showText, because it measures the text.
    if (textSize > 0) m_msgLabel->setFontSize(textSize);
    if (titleSize > 0) m_titleLabel->setFontSize(titleSize);
    m_msgLabel->setAlignment(align);
    showText(m_msgLabel, text);
    m_titleLabel->setString(title);
    closeOutside(m_buildBG);
    return true;
}

void TipsGuideView::bindLayout(const Layout& layout) { BIND_MEMBERS(m_totalNode, m_msgLabel); }

bool TipsGuideView::init(const std::string& text, float y, TextHAlignment align) {
    if (!load("TipsGuideViewCCB")) return false;
    setModelLayerOpacity(0);
    // Since 0 stands for the middle, a band can't be put at height 0 itself.
    m_totalNode->setPositionY(y == 0 ? getContentSize().height / 2 : y);
    m_msgLabel->setAlignment(align);
    m_msgLabel->setString(text);
    // The layer itself takes the tap, so one on the band closes it too.
    setModelLayerTouchCallback(live([this](Touch*) { closeSelf(); }));
    return true;
}
