/*
 * Makes the three kinds of label through one shared make. CCLabelVQ passes on the flag
 * m_useBMFont, which initFont sets from the language, while the other two fix their choice: bitmap
 * fonts for CCLabelVQBMFont, the system's for CCLabelVQTTF. A label keeps the choice it was made
 * with, so initFont has to run before the first one. useGameLabelsInLayouts lets layouts build the
 * same classes by name.
 */
#include "CCLabelVQ.h"
#include "Ext/LocalTextController.h"
#include "engine/base/utf8.h"
#include "engine/layout/layout.h"
#include "engine/layout/layout_nodes.h"
#include <cstdarg>

namespace {
constexpr const char *kBordered = "Helvetica_border.fnt", *kPlain = "Arial_Bold.fnt";
constexpr float kOwnSize = 30;  // of the bitmap fonts
constexpr int kLongestFormatted = 511999;

template <class T> Node* makeFromLayout(const LayoutItem& item, Size size) {
    T* label = T::create();
    fillLabel(*label, item, size);
    return label;
}
}

void LabelVQ::make(bool bitmap, const std::string& fontFile, const std::string& text, float fontSize, const Size& dimensions,
                   TextHAlignment horizontal, TextVAlignment vertical) {
    // Set before the dimensions, because setDimensions drops the height of a bitmap label.
    m_bitmap = bitmap;
    if (!bitmap) setSystemFontOnly(true);
    // The system's letters get a border like this font's.
    if (!fontFile.empty()) setBMFontFilePath(fontFile);
    setFontSize(fontSize);
    setDimensions(dimensions);
    // The base's own call, since the one in LabelVQ takes the horizontal alignment alone.
    Label::setAlignment(horizontal, vertical);
    setString(text);
}

bool CCLabelVQ::m_useBMFont = true;

// The vertical alignment asked for is not heeded: these labels are centred.
CCLabelVQ* CCLabelVQ::create(const std::string& text, float fontSize, const Size& dimensions, TextHAlignment horizontal, TextVAlignment) {
    auto* label = autoreleased(new CCLabelVQ());
    label->make(m_useBMFont, kBordered, text, fontSize, dimensions, horizontal, TextVAlignment::center);
    return label;
}

CCLabelVQ* CCLabelVQ::create(const std::string& text, const std::string& fontFile) {
    auto* label = autoreleased(new CCLabelVQ());
    label->make(m_useBMFont, fontFile, text, 24, {}, TextHAlignment::left, TextVAlignment::center);
    return label;
}

CCLabelVQ* CCLabelVQ::create(const std::string& text, const std::string& fontFile, float width, TextHAlignment horizontal, Vec2) {
    auto* label = autoreleased(new CCLabelVQ());
    // In bitmap fonts the size stays 0, the font's own, and a width above 0 wraps the text. In the
    // system's font the size is 30 and the width is dropped, so nothing wraps.
    label->make(m_useBMFont,
                fontFile,
                text,
                m_useBMFont ? 0 : kOwnSize,
                {m_useBMFont ? std::max(width, 0.f) : 0, 0},
                horizontal,
                TextVAlignment::center);
    return label;
}

void CCLabelVQ::setString(const char* format, int formatted, ...) {
    // With 0 the text is taken as it stands, so a percent sign in it does no harm.
    if (!formatted) return setString(format);
    va_list arguments, again;
    va_start(arguments, formatted);
    // Measuring uses up one list of arguments and writing needs another, hence the copy.
    va_copy(again, arguments);
    // The first run only counts the bytes. A failure, which is negative, becomes an empty text,
    // and longer texts are cut at the limit.
    std::string text(std::clamp(std::vsnprintf(nullptr, 0, format, again), 0, kLongestFormatted), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, arguments);
    va_end(again);
    va_end(arguments);
    // A cut by bytes can fall inside a letter, and setString refuses broken UTF-8, so the end is
    // put right first.
    setString(std::string(clampUtf8(text, text.size())));
}

// The width counts at the bitmap font's own size: callers chose their numbers so. It is the text's: a layout's box may be wider.
void CCLabelVQ::setMaxScaleXByWidth(float maxWidth) {
    // A bitmap text 60 wide at size 20 counts as 90; with a maximum of 45 it gets the scale 0.5. A
    // size of 0 is the font's own and needs no conversion. A text that fits leaves the scale as it
    // is, even if an earlier call narrowed it.
    float size = Label::getFontSize(), width = getTextSize().width * (isBitmap() && size > 0 ? kOwnSize / size : 1);
    if (maxWidth < width) setScaleX(maxWidth / width);
}

bool CCLabelVQ::canBeSupportedWithBmpFont(const std::string& language) {
    constexpr std::string_view others[] = {
        "zh_TW", "zh_CN", "zh-Hans", "ko", "ja", "th", "pt", "ar", "nl", "fr", "it", "pl", "vi", "ru", "fa", "tr", "uk", "pr"};
    // A code counts wherever it stands in the name, so an ending behind it does not matter. A name
    // with none of them, such as "en" or an empty one, gets bitmap fonts.
    return std::none_of(std::begin(others), std::end(others), [&](std::string_view code) { return language.find(code) != language.npos; });
}

void CCLabelVQ::initFont() {
    std::string language = LocalTextController::shared()->getLanguageFileName();
    enableBmFont(canBeSupportedWithBmpFont(language));
    preferChinese(language.starts_with("zh"));
}

CCLabelVQBMFont* CCLabelVQBMFont::create(const std::string& text, float fontSize, const Size& dimensions, TextHAlignment horizontal,
                                         TextVAlignment vertical) {
    // Unlike CCLabelVQ, this one keeps the vertical alignment it is given.
    auto* label = autoreleased(new CCLabelVQBMFont());
    label->make(true, kPlain, text, fontSize, dimensions, horizontal, vertical);
    return label;
}

CCLabelVQBMFont* CCLabelVQBMFont::create(const std::string& text, const std::string& fontFile) {
    auto* label = autoreleased(new CCLabelVQBMFont());
    label->make(true, fontFile, text, 24, {}, TextHAlignment::left, TextVAlignment::top);
    return label;
}

CCLabelVQBMFont* CCLabelVQBMFont::create(const std::string& text, const std::string& fontFile, float width, TextHAlignment horizontal,
                                         Vec2) {
    auto* label = autoreleased(new CCLabelVQBMFont());
    label->make(true, fontFile, text, 0, {std::max(width, 0.f), 0}, horizontal, TextVAlignment::top);
    return label;
}

CCLabelVQTTF* CCLabelVQTTF::create(const std::string& text, float fontSize, const Size& dimensions, TextHAlignment horizontal,
                                   TextVAlignment vertical) {
    auto* label = autoreleased(new CCLabelVQTTF());
    // No font file, so no border is taken from one; the height of the box counts here.
    label->make(false, "", text, fontSize, dimensions, horizontal, vertical);
    return label;
}

void useGameLabelsInLayouts() {
    auto& makers = layoutSettings().makers;
    // The maker reads the bitmap flag when a layout is built, not now, so this may run before
    // initFont.
    makers["label"] = makeFromLayout<CCLabelVQ>;
    makers["bmlabel"] = makeFromLayout<CCLabelVQBMFont>;
    makers["ttflabel"] = makeFromLayout<CCLabelVQTTF>;
}
