#pragma once
// The tutorial's cover over the whole game: dark but for a hole over what the player shall touch, with an arrow, a finger or a tip
// beside it. It also shows who speaks. While its cover is there, only the hole lets touches through.
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/OnScreen.h"
#include "engine/scene/render_texture.h"

class GuideView : public CCVQTouchNode {
public:
    static GuideView* create() { return createNode<GuideView>(); }
    bool init() override;

    void hold(bool all) { m_holdsAll = all; }  // no touch at all gets through
    void setClickTimes(int touches);           // so many beside the hole, and the view taps it itself; 0: never

    void setModelLayerOpacity(int opacity);       // a cover without a hole: 0 is not seen, but stops touches all the same
    void addCover(const Rect& hole, bool burns);  // as dark as the step says
    void addCover(const Rect& hole, bool burns, int opacity);
    void moveHole(const Rect& to);
    void keepClear();  // from now on: what lies below is to be read
    void removeModelLayer();
    void removeCover();  // with arrow and speech
    const Rect& hole() const { return m_hole; }
    bool wasHoleTapped() const { return !m_tries.empty(); }
    Rect boxOf(const Node* target) const;  // here

    void setArrow(const Rect& target, int direction);
    void removeArrow();
    void addFinger(const Rect& target, const std::string& place);
    void addHandMove(const Rect& from, const Rect& to);
    void addTip(const Rect& target, const std::string& tipId);

    enum class Focus { closes = 1, opens = 3, still = 2 };
    void setFilmFocus(Vec2 point, float from, float to, Focus focus);  // "move_to_zombie" tells its end

    void doPlot(const std::string& plotId);
    void doPlot1(const std::string& textKey);
    Node* getGuideNode() const;  // of who speaks

    void onEnter() override;
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void onKeyPressed(KeyCode, Event* event) override;
    void onKeyReleased(KeyCode, Event* event) override;

    // --- for features to come; nobody uses these yet
    void setForceCanClick(bool passes) { m_passes = passes; }

private:
    RenderTexture* cover();
    void drawHole(const Rect& hole);
    void drawFocus();
    void plotOver();
    bool leaveWhatFailed();
    void tapHole(int finger);

    CCSafeObject<RenderTexture> m_cover;
    CCSafeObject<Node> m_plots, m_marks;
    CCSafeObject<ArrowAni> m_arrow;
    Rect m_hole;
    bool m_holdsAll = false, m_passes = false, m_burns = false, m_isClear = false;
    int m_touches = 0, m_touchesToTap = 0;     // beside the hole
    std::vector<CCSafeObject<Touch>> m_tries;  // in it
    struct {
        Vec2 point;
        float from = 1, to = 1;
        Focus kind = Focus::closes;
        double start = 0;
    } m_focus;
    Timer m_frames{this};
    Observers m_observers{this};
};
