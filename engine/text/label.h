#pragma once
// Text, laid out from glyph runs of a bitmap font or a system font. Its content size is known as soon as the text is set.
// In a box it wraps; a box of height 0 grows with its lines. Letters that a bitmap font lacks bring the whole text into the system's font.
#include "engine/gfx/renderer.h"
#include "engine/scene/node.h"

enum class TextHAlignment { left, center, right };
enum class TextVAlignment { top, center, bottom };

class Label : public Node {
public:
    static Label* create() { return autoreleased(new Label()); }
    static Label* createWithBMFont(const std::string& fontFile, const std::string& text, float fontSize = 0);  // 0: the font's own
    static Label* createWithSystemFont(const std::string& text, const std::string& face, float fontSize);  // any face gives the default one
    Label();
    ~Label() override;

    virtual void setString(const std::string& text);
    static bool isUtf8(std::string_view text);  // what is broken shows as U+FFFD here; the game's labels refuse it
    const std::string& getString() const { return m_text; }
    void setBMFontFilePath(const std::string& fontFile);  // while it is shown, too
    const std::string& getBMFontFilePath() const { return m_fontFile; }
    void setSystemFontName(const std::string& face);
    virtual void setFontSize(float points);
    float getFontSize() const { return m_fontSize; }
    void setDimensions(float width, float height);  // 0: free
    Size getDimensions() const { return m_box; }
    void setAlignment(TextHAlignment horizontal, TextVAlignment vertical = TextVAlignment::top);
    TextVAlignment getVerticalAlignment() const { return m_vertical; }
    void setLineSpacing(float points);
    void setShrink(float least);       // down to this share of the size before it spills over; 1: never
    void setShrinkWidth(float width);  // without a box: runs on up to here, then shrinks; 0: free
    void setSystemFontOnly(bool on);   // the system's font, with the border that the bitmap font has
    void enableOutline(Color4B color, int pixels);

    Size getTextSize() const;  // of the lines alone, whatever the box
    int getLineCount() const;
    float getShownScale() const;  // below 1 when the text had to shrink
    Rect getTextRect() const;     // where the lines lie, in the label's points
    bool spillsOver() const;      // too large for its box or width even so, or a word had to be cut
    size_t getLetterCount() const;
    Vec2 positionOfLetter(size_t index) const;  // lower left corner, counted in characters; beyond the last: the text's end
    void setShownLetters(size_t count) { m_shownLetters = count; }  // the rest keeps its room
    static Size measure(const std::string& text, const std::string& fontFileOrFace, float fontSize, float maxWidth = 0);

    void draw(Renderer& renderer, const Affine& transform) override;

    // Chinese texts are set wholly in the Chinese face, digits and all.
    static void preferChinese(bool on);

protected:
    struct Run;
    void layOut();
    virtual void lettersToShow(std::u32string& letters);  // appends them
    std::string m_text, m_fontFile;
    std::vector<Color4B> m_letterColors;  // of texts with several; they multiply the label's
    std::unique_ptr<Run> m_run;           // letters in their places

private:
    void paint(const Affine& transform, bool plain);
    float m_fontSize = 0, m_lineSpacing = 0, m_shrink = 1, m_shrinkWidth = 0;
    Size m_box;
    TextHAlignment m_horizontal = TextHAlignment::left;
    TextVAlignment m_vertical = TextVAlignment::top;
    Color4B m_outlineColor;
    int m_outline = 0;
    bool m_systemOnly = false;
    size_t m_shownLetters = SIZE_MAX;
};
