#pragma once
// Lays out texts in several styles, pictures and other nodes side by side, in lines within a width. Story dialogues use it to reveal a
// speech letter by letter, with the words between two "$" in green.
#include "engine/base/weak.h"
#include "engine/scene/node.h"

class Label;

class CCRichElement : public Ref {
public:
    enum Type { text, image, customNode };
    const Type type;
    const int tag;
    const Color3B color;
    const uint8_t opacity;

protected:
    CCRichElement(Type type, int tag, Color3B color, uint8_t opacity) : type(type), tag(tag), color(color), opacity(opacity) {}
};

class CCRichElementText : public CCRichElement {
public:
    static CCRichElementText* create(int tag, Color3B color, uint8_t opacity, const std::string& text, const std::string& fontName,
                                     float fontSize) {
        return autoreleased(new CCRichElementText(tag, color, opacity, text, fontName, fontSize));
    }
    const std::string content, fontName;
    const float fontSize;

private:
    CCRichElementText(int tag, Color3B color, uint8_t opacity, const std::string& text, const std::string& fontName, float fontSize)
        : CCRichElement(CCRichElement::text, tag, color, opacity), content(text), fontName(fontName), fontSize(fontSize) {}
};

class CCRichElementImage : public CCRichElement {
public:
    static CCRichElementImage* create(int tag, Color3B color, uint8_t opacity, const std::string& filePath) {
        return autoreleased(new CCRichElementImage(tag, color, opacity, filePath));
    }
    const std::string filePath;

private:
    CCRichElementImage(int tag, Color3B color, uint8_t opacity, const std::string& filePath)
        : CCRichElement(image, tag, color, opacity), filePath(filePath) {}
};

class CCRichElementCustomNode : public CCRichElement {
public:
    static CCRichElementCustomNode* create(int tag, Color3B color, uint8_t opacity, Node* node) {
        return autoreleased(new CCRichElementCustomNode(tag, color, opacity, node));
    }
    const CCSafeObject<Node> node;

private:
    CCRichElementCustomNode(int tag, Color3B color, uint8_t opacity, Node* node)
        : CCRichElement(customNode, tag, color, opacity), node(node) {}
};

class CCRichText : public Node {
public:
    static CCRichText* create() { return createNode<CCRichText>(); }
    bool init() override;
    virtual std::string getDescription() const { return "CCRichText"; }

    void pushBackElement(CCRichElement* element) { insertElement(element, int(m_elements.size())); }
    void insertElement(CCRichElement* element, int index);
    void removeElement(int index);
    void removeElement(CCRichElement* element);

    virtual void ignoreContentAdaptWithSize(bool ignore);  // true, as at first: one line, as wide as it gets
    void setContentSize(const Size& size) override;        // lines wrap in its width and begin at its top
    virtual Size getVirtualRendererSize() const { return m_container->getContentSize(); }
    void formatText();  // at once; else with the next picture
    virtual void adaptRenderers() { formatText(); }
    void setShownLetters(size_t count);  // of all texts together; the rest keeps its room

    // Story speeches. Add this node anywhere, before or afterwards: on screen it fills the host, a letter each frame.
    void createWithHighlightWithInterval(const std::string& text, float interval, Node* host);
    static CCRichText* createWithHighlight(const std::vector<std::string>& pieces);  // every other one is green
    static std::vector<std::string> getNormalizedVector(const std::string& text);    // the pieces between the "$"
    bool onAnimationFinishedAhead();                                                 // true: it still ran, and now shows everything

    void onEnter() override;
    void update(float) override;
    void visit(Renderer& renderer, const Affine& parent, bool parentMoved) override;

    // --- for features to come; nobody uses these yet
    void setVerticalSpace(float space);              // between lines
    static bool isEnglish(const std::string& text);  // nothing but ASCII

protected:
    virtual void initRenderer();

private:
    struct Placed {
        CCSafeObject<Node> node;
        float width;
    };
    struct Words {
        Label* label;
        size_t first;
    };  // its place in all texts together
    void changed() { m_dirty = true; }
    void addNewLine();
    void place(Node* renderer, const CCRichElement& element, float width);
    void placeText(const CCRichElementText& element);
    void placeRenderers();
    void beginSpeech();

    std::vector<CCSafeObject<CCRichElement>> m_elements;
    bool m_dirty = true, m_oneLine = true;
    float m_leftSpace = 0, m_verticalSpace = 0;
    Size m_customSize;
    Node* m_container = nullptr;
    std::vector<std::vector<Placed>> m_lines;
    std::vector<Words> m_words;
    size_t m_letters = 0, m_shownLetters = SIZE_MAX;

    WeakObject<Node> m_host;  // often its parent
    CCSafeObject<CCRichText> m_speech;
    std::string m_highlightText;
    size_t m_revealed = 0;  // bytes, "$" included
};
