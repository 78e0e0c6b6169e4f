#pragma once
// Text, laid out from glyph runs of a bitmap font or a system font. Its content size is known as soon as the text is set.
// In a box it wraps; a box of height 0 grows with its lines. Letters that a bitmap font lacks bring the whole text into the system's font.
#include "engine/gfx/renderer.h"
#include "engine/scene/node.h"

enum class TextHAlignment { left, center, right };
enum class TextVAlignment { top, center, bottom };

class Label : public Node {
public:
    static Label* createWithBMFont(const std::string& fontFile, const std::string& text, float fontSize = 0);  // 0: the font's own
    static Label* createWithSystemFont(const std::string& text, const std::string& face, float fontSize);     // any face gives the default one
    Label();
    ~Label() override;

    virtual void setString(const std::string& text);
    const std::string& getString() const { return m_text; }
    void setBMFontFilePath(const std::string& fontFile);  // while it is shown, too
    const std::string& getBMFontFilePath() const { return m_fontFile; }
    void setSystemFontName(const std::string& face);
    virtual void setFontSize(float points);
    float getFontSize() const { return m_fontSize; }
    void setDimensions(float width, float height);  // 0: free
    Size getDimensions() const { return m_box; }
    void setMaxLineWidth(float width) { setDimensions(width, m_box.height); }
    void setAlignment(TextHAlignment horizontal, TextVAlignment vertical = TextVAlignment::top);
    TextHAlignment getHorizontalAlignment() const { return m_horizontal; }
    TextVAlignment getVerticalAlignment() const { return m_vertical; }
    void setLineSpacing(float points);
    void setShrink(float least) { m_shrink = least; m_dirty = true; }  // down to this share of the size before it spills over; 1: never
    void enableOutline(Color4B color, int pixels);
    void disableOutline() { enableOutline({}, 0); }

    const Size& getContentSize() const override;
    int getLineCount() const;
    float getShownScale() const;                    // below 1 when the text had to shrink
    Vec2 positionOfLetter(size_t index) const;      // lower left corner, counted in characters
    static Size measure(const std::string& text, const std::string& fontFileOrFace, float fontSize, float maxWidth = 0);

    void setProgram(Program* program) { m_program = program; }
    void draw(Renderer& renderer, const Affine& transform) override;

protected:
    void layOut() const;
    std::string m_text, m_fontFile, m_face;
    float m_fontSize = 0, m_lineSpacing = 0, m_shrink = 1;
    Size m_box;
    TextHAlignment m_horizontal = TextHAlignment::left;
    TextVAlignment m_vertical = TextVAlignment::top;
    Color4B m_outlineColor;
    int m_outline = 0;
    CCSafeObject<Program> m_program;
    mutable bool m_dirty = true;
    struct Run;
    mutable std::unique_ptr<Run> m_run;  // glyphs in their places
};
