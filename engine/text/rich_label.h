#pragma once
// A text with colours, underlines and links in it:
//   [color=ff657c93]..[/color]  alpha first     [u]..[/u]     [link bg=00000000 bg_click=40ffffff]..[/link]  grounds, at rest and pressed
// Anything else in brackets shows as it stands. Links count from 0 in the order of the text.
#include "engine/text/label.h"
#include <map>

namespace richText {
std::string escape(const std::string& typed);  // what players typed, so that it shows as text
}

class CCRichLabelTTF : public Label {
public:
    static CCRichLabelTTF* create(const std::string& markup, const std::string& face, float fontSize, Size dimensions = {},
                                  TextHAlignment horizontal = TextHAlignment::left, TextVAlignment vertical = TextVAlignment::top,
                                  Color3B fill = {});
    void setString(const std::string& markup) override {
        if (isUtf8(markup)) Label::setString(markup);
    }  // else the old text stays
    void setColor(const Color3B& fill) override;        // of what has no colour of its own
    void setLinkTarget(int index, CallFunc* callback);  // retained; hears the link's number as an Integer
    int getLinkCount() const { return int(m_links.size()); }
    Rect placeOfLink(int index) const;  // its first line, in the label's points
    void draw(Renderer& renderer, const Affine& transform) override;

private:
    struct Span {
        size_t first, end;
    };  // letters
    struct Link : Span {
        Color4B ground, pressedGround;
    };
    void lettersToShow(std::u32string& letters) override;
    template <class Call> void forEachPlace(const Span& span, Call call) const;  // a rectangle a line
    int linkAt(Vec2 worldPoint) const;

    Color3B m_fill;
    std::vector<Color4B> m_openColors;  // while the markup is read
    std::vector<Link> m_links;
    std::vector<Span> m_underlines;
    std::map<int, CCSafeObject<CallFunc>> m_targets;
    int m_pressed = -1;
};

namespace CCImage_richlabel {
// The size that a text takes with its markup; `maxWidth` 0: no wrapping. Null: nothing.
Size measureRichString(const char* markup, const char* face, float fontSize, float maxWidth, float shadowOffsetX = 0,
                       float shadowOffsetY = 0, float strokeSize = 0);
}
