#pragma once
// A tick box, a light over a button, the paper of report mails, and the heading of a list's foldable part.
#include "CCTableViewTouchVQCell.h"
#include "engine/layout/layout.h"
#include "engine/scene/clip.h"
#include "engine/text/label.h"
#include "engine/ui/control_button.h"

class CheckBox : public Node {
public:
    static CheckBox* create(bool selected, const std::string& frame);
    void setSelect(bool selected);  // tells "checkBoxSelect" or "checkBoxUnselect"
    bool isSelected() const { return m_selected; }
    void setCanSelect(bool can) { m_canSelect = can; }  // off: it can still be cleared

    // --- for features to come; nobody uses these yet
    void setBtnTouchPriority(int priority) { m_button->setTouchPriority(priority); }

private:
    void onBtnClick(Ref*, ControlEvent);
    bool m_selected = false, m_canSelect = true;
    CCSafeObject<ControlButton> m_button;
    CCSafeObject<Sprite> m_tick;
};

// A band of light that sweeps across its node again and again.
class ButtonLightEffect : public Node {
public:
    static ButtonLightEffect* create(Size buttonSize, Color3B color = {}, bool autoPlay = true, float interval = 0, int style = 0);
    void playEffect();
    void stopEffect();  // the light stays where it is
    void loopEffect(Ref* = nullptr);
    void setBlendFunc(BlendFunc blend) { m_light->setBlendFunc(blend); }

    // --- for features to come; nobody uses these yet
    void setEffColor(Color3B color) { m_light->setColor(color); }
    Color3B getEffColor() const { return m_light->getColor(); }
    void setEffBound(Size size) { m_size = size; }
    Size getEffBound() const { return m_size; }

private:
    Size m_size;
    float m_interval = 0, m_duration = 0;
    CCSafeObject<Sprite> m_light;
};

class MailPaperList : public Node {
public:
    static MailPaperList* create(float height, bool secondStyle = false);
    void setData(float height);
    void setData_2(float height);
    Size getPaperSize() const { return getContentSize(); }
};

// A tap tells `notice::headingTapped`, and the list opens or closes that part.
class QJTotalTmpInfoCell : public CCTableViewTouchVQCell, public LayoutOwner {
public:
    static QJTotalTmpInfoCell* create(bool loadLayout) { return createNode<QJTotalTmpInfoCell>(loadLayout); }
    using CCTableViewTouchVQCell::init;
    bool init(bool loadLayout);
    void updateTitelText(const std::string& text);
    void bindLayout(const Layout& layout) override;
    void onEnter() override;
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

protected:
    CCSafeObject<Sprite> m_arrow;
    CCSafeObject<Label> m_titleText;
    CCSafeObject<Scale9Sprite> m_titleBG;
};

// Reach of towers and the like. The radius is in whole points, and so is all of the test against a rectangle.
struct Circle {
    Circle() = default;
    Circle(Vec2 centre, float radius) { setCircle(centre.x, centre.y, radius); }
    void setCircle(float newX, float newY, float newRadius) {
        x = newX;
        y = newY;
        radius = int(newRadius);
    }
    bool intersectsRect(const Rect& rect) const;
    bool intersectsCircle(Vec2 centre, float otherRadius) const {
        return std::hypot(double(x) - centre.x, double(y) - centre.y) <= radius + double(otherRadius);
    }
    float x = 0, y = 0;
    int radius = 0;
};
