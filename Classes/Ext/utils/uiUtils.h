#pragma once
// What windows do again and again: tell the player something, dress buttons and sprites, run small effects, show items.
#include "Ext/GUI/ButtonSprite.h"
#include "Ext/GUI/CCFloatingText.h"
#include "Ext/GUI/CCVQTouchNode.h"

class ControlButton;
class FilterSprite;
class FlyHint;
class FlyHintNew;

namespace CCCommonUtils {
// Hints (Ext/GUI/FlyHint.h). The first stands high, over a window above its buttons; null while the chat screen shows it.
FlyHint* flyHint(const std::string& icon, const std::string& title, const std::string& text, int kind = 0, float seconds = 3,
                 float offset = 0, const std::string& headUrl = "");
FlyHint* flyHintWithDefault(const std::string& icon, const std::string& title, const std::string& text, int kind = 0, float seconds = 3,
                            float offset = 0);  // a plain picture stands in for a missing one
FlyHintNew* flyHintNew(const std::string& icon, const std::string& title, const std::string& text, float seconds = 3, float heightRatio = 0,
                       const std::string& headUrl = "");
// A banner with a countdown; the time is the server's, in milliseconds.
void flySystemUpdateHint(double time, bool flag, const std::string& text, int type, const std::string& icon);
// A message with a button; nothing while the tutorial leads the player.
void flyText(const std::string& text, const Color3B& = {}, float = 0);
void flyTextOnParent(const std::string& text, Node* parent, const Vec2& position, const Color3B& color, const std::string& background = "");
void flyUiResText(const std::string& text, Node* parent, const Vec2& position, const Color3B& color, FloatingTypeEnum kind, int fontSize);

// Buttons, in all states.
void setButtonTitle(ControlButton* button, const char* title);
inline void setButtonTitle(ControlButton* button, const std::string& title) { CCCommonUtils::setButtonTitle(button, title.c_str()); }
void setButtonSprite(ControlButton* button, const char* frameName);

// Sprites and trees.
void fitInto(Node* node, float side);                                    // a square
Sprite* setSpriteMaxSize(Sprite* sprite, int size, bool force = false);  // into a square; small ones grow only when forced
void setSpriteScaleSize(Sprite* sprite, int size, bool apply = true);
void setSpriteGray(Sprite* sprite, bool gray);
void setAllSpriteGray(Node* node, bool gray);  // all below the node
void setAllColor(Node* node, const Color3B& color);
bool isTotalVisible(Node* node);  // no ancestor is hidden

// Effects. `pattern` names the frames, from 1: "glow_%d.png".
void makeEffectSpr(Sprite* sprite, const std::string& pattern, int count, float frameDelay, int first = 0);
void makeInternalEffectSpr(Sprite* sprite, const std::string& pattern, int count, float frameDelay, int first, float pause);
void buildingBubbleAni(Node* node, int tag, int pause);
ControlButton* addEffectPop(Node* parent, const std::string& picture);
Color3B covertHSBToRGB(int hue, float saturation, float brightness);

// Items.
void createGoodsIcon(int itemId, Node* parent, const Size& size, CCLabelVQ* name = nullptr, CCLabelVQ* description = nullptr,
                     CCLabelVQ* count = nullptr);

// Geometry. Segments are pairs of points.
Vec2 getCrossPoint(const std::vector<Vec2>& segments, const Vec2& p, const Vec2& q);  // (-1, -1): none
std::vector<Vec2> getCrossPoints(const std::vector<Vec2>& segments, const Vec2& p, const Vec2& q);
std::string getDirectionStr(float angle, bool& flip);

using ::ButtonSprite;

// An area that acts on touches by callbacks. `touchBegan` and its like replace those that are only told whether the finger is inside.
class ButtonNode : public CCVQTouchNode {
public:
    using Handler = std::function<void(ButtonNode*, Touch*, Event*)>;
    using Inside = std::function<void(bool)>;
    static ButtonNode* create(const Size& size);

    Size touchSize;  // around the node's position
    std::string message;
    std::function<bool(ButtonNode*, Touch*, Event*)> touchBegan;
    Handler touchMoved, touchEnded, touchCancelled;
    Inside touchDoBegin, touchDoMove, touchDoEnd, touchDoCancel;

    bool isTouchInNode(Touch* touch) const;

    void onEnter() override;
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event* event) override;
    void onTouchMoved(Touch* touch, Event* event) override;
    void onTouchEnded(Touch* touch, Event* event) override;
    void onTouchCancelled(Touch* touch, Event* event) override;

    // --- for features to come; nobody uses these yet
    void setSwallow(bool swallow) { setSwallowsTouches(swallow); }

private:
    void tell(Handler handler, Inside inside, Touch* touch, Event* event);
};

// --- for features to come; nobody uses these yet
void setButtonTitleColor(ControlButton* button, const Color3B& color);
void getRGBAProtocols(Node* node, std::vector<Node*>& children);
Size getTextDimension(const char* text, int width);
void makeBg(Node* parent, const Size& size, const Vec2& position, int = 0);
void makeOnceEffectSpr(Sprite* sprite, const std::string& pattern, int count, float startDelay, float frameDelay, bool removeAfter);
void showLignt(Node* node, bool show, std::vector<int>& tags);  // a frame of fire
FilterSprite* addFilterSprite(const std::string& frameName, const Color3B& color, float brightness, float contrast, float saturation);
bool addItemImage(int itemId, int size, Node* parent);
}
