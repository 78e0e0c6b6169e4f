#pragma once
// The text of every window, cell and scene: in bitmap fonts where they have the language's letters, else in the system's font, chosen
// when a label is made. A label takes up its content size times its origin scale; windows lay it out by that.
#include "engine/text/label.h"

constexpr Color3B kBoneColor{0xef, 0xe6, 0xd0};  // the usual one of texts on our dark plates
namespace palette {                              // the colours that layouts name
constexpr Color3B bone = kBoneColor, amber{0xff, 0xd7, 0x6a}, green{0xa6, 0xdc, 0x5a}, red{0xff, 0x7a, 0x64}, dim{0xa9, 0xb6, 0xbc};
}

// What all three labels share. Those in bitmap fonts wrap at a width only; the system's font knows boxes.
class LabelVQ : public Label {
public:
    void setString(const std::string& text) override {
        if (isUtf8(text)) Label::setString(text);
    }  // else the old text stays
    void setString(const char* text) {
        if (text) setString(std::string(text));
    }
    float getOriginScaleX() const { return getScaleX(); }
    float getOriginScaleY() const { return getScaleY(); }
    float getFontSize() const { return Label::getFontSize() > 0 ? Label::getFontSize() : 24; }
    void setDimensions(const Size& size) { Label::setDimensions(size.width, m_bitmap ? 0 : size.height); }
    void setDimensions(float width, float height) { setDimensions(Size(width, height)); }
    void setAlignment(TextHAlignment horizontal) { Label::setAlignment(horizontal, getVerticalAlignment()); }
    void setFntFile(const std::string& fontFile) {
        if (m_bitmap) setBMFontFilePath(fontFile);
    }
    bool isBitmap() const { return m_bitmap; }

    // --- for features to come; nobody uses these yet
    const char* getFontName() const { return "Arial"; }
    void setHorizontalAlignment(TextHAlignment horizontal) { setAlignment(horizontal); }
    void setVerticalAlignment(TextVAlignment) {}  // stays as made: windows were laid out so
    void enableStroke(const Color3B&, float, bool) {}
    bool isOpacityModifyRGB() const { return true; }

protected:
    void make(bool bitmap, const std::string& fontFile, const std::string& text, float fontSize, const Size& dimensions,
              TextHAlignment horizontal, TextVAlignment vertical);

private:
    bool m_bitmap = true;
};

class CCLabelVQ : public LabelVQ {
public:
    static CCLabelVQ* create(const std::string& text = "", float fontSize = 24, const Size& dimensions = {},
                             TextHAlignment horizontal = TextHAlignment::left, TextVAlignment vertical = TextVAlignment::center);
    static CCLabelVQ* create(const std::string& text, const std::string& fontFile);  // size 24
    static CCLabelVQ* create(const std::string& text, const std::string& /*always the usual one*/, float fontSize) {
        return create(text, fontSize);
    }
    // In the font's own size until told another. Each font has its pictures to itself, so there is no offset to heed.
    static CCLabelVQ* create(const std::string& text, const std::string& fontFile, float width, TextHAlignment horizontal,
                             Vec2 imageOffset = {});

    using LabelVQ::setString;
    void setString(const char* format, int formatted, ...) __attribute__((format(printf, 2, 4)));
    void setMaxScaleXByWidth(float maxWidth);
    Size getDimensions() const { return isBitmap() ? Size() : Label::getDimensions(); }
    void enableOutline(Color4B color, int pixels) {
        if (!isBitmap()) Label::enableOutline(color, pixels);
    }

    // For labels made from now on.
    static void enableBmFont(bool on) { m_useBMFont = on; }
    static bool getEnableBmFont() { return m_useBMFont; }
    static bool canBeSupportedWithBmpFont(const std::string& language);
    static void initFont();  // by the language of the texts; whenever the game loads, before its first label

private:
    static bool m_useBMFont;
};

class CCLabelVQBMFont : public LabelVQ {
public:
    static CCLabelVQBMFont* create(const std::string& text = "", float fontSize = 24, const Size& dimensions = {},
                                   TextHAlignment horizontal = TextHAlignment::left, TextVAlignment vertical = TextVAlignment::top);
    static CCLabelVQBMFont* create(const std::string& text, const std::string& fontFile);
    static CCLabelVQBMFont* create(const std::string& text, const std::string& /*always the usual one*/, float fontSize) {
        return create(text, fontSize);
    }
    static CCLabelVQBMFont* create(const std::string& text, const std::string& fontFile, float width, TextHAlignment horizontal,
                                   Vec2 imageOffset = {});
    Size getDimensions() const { return getContentSize(); }
};

class CCLabelVQTTF : public LabelVQ {
public:
    static CCLabelVQTTF* create() { return create("", 30, {}, TextHAlignment::left, TextVAlignment::top); }
    static CCLabelVQTTF* create(const std::string& text, float fontSize = 30, const Size& dimensions = {},
                                TextHAlignment horizontal = TextHAlignment::center, TextVAlignment vertical = TextVAlignment::top);
    // Whatever the face, it is the system's default one.
    static CCLabelVQTTF* create(const std::string& text, const std::string& /*face*/, float fontSize, const Size& dimensions = {},
                                TextHAlignment horizontal = TextHAlignment::center, TextVAlignment vertical = TextVAlignment::top) {
        return create(text, fontSize, dimensions, horizontal, vertical);
    }
    static CCLabelVQTTF* create(const std::string& text, const std::string& /*face*/, float /*always 30*/, TextHAlignment horizontal,
                                Vec2 /*imageOffset*/) {
        return create(text, 30, {}, horizontal, TextVAlignment::center);
    }
    Texture* getTexture() const { return nullptr; }  // its letters lie on pages that all labels share
};

void useGameLabelsInLayouts();  // once, at start
