#pragma once
// The base of every window: dialogs over everything, and panels that fill the screen. The popup stack opens and closes them; they
// close themselves with `closeSelf`, never by leaving their parent.
#include "CCLabelVQ.h"
#include "CCModelLayer.h"
#include "CCVQTouchNode.h"
#include "LayoutView.h"
#include "engine/scene/sprite.h"
#include "engine/ui/control_button.h"
#include <optional>

enum class HudMode {
    panel = 0,
    arc = 1,
    overlay = 2,
    mail = 3,
    store = 4,
    plain = 5,
    sacrifice = 6,
    merchant = 7,
    repay = 8,
    accelerate = 9,
    zones = 10,
    alternative = 100
};

// What the HUD shows around a view. It lives and returns with its view, so nothing is switched off at the end.
struct HudRecord {
    std::optional<HudMode> mode;  // none: a panel's `hudMode`; a dialog leaves the bars as they are
    std::string title;
    bool topBar = true, back = true, help = false, close = false;
    bool titleName = false;         // also in a mode that has none
    std::optional<bool> resources;  // the stores without the rest of the player's panel; none: as the mode says
    std::optional<bool> gold;
    bool popupPlaces = false;  // the stores stand where they leave room for the back button
    int equipButton = 0;       // 1: materials, 2: sets
    float backY = 0;           // 0: as the mode says
};

class PopupBaseView : public CCAniNode, public LayoutView {
public:
    static PopupBaseView* create() { return autoreleased(new PopupBaseView()); }
    PopupBaseView();
    ~PopupBaseView() override;
    bool init() override;  // call it first

    // The stack's business.
    virtual void addToLayer(int x, int y);
    void removeFromLayer(bool keep, bool systemMail);
    void ForceClear(bool deferRelease);
    void setReturnPlayAnim();
    virtual bool getInFlag() const { return m_inFlag; }
    virtual void setInFlag(bool panel) { m_inFlag = panel; }
    virtual int getViewID() const { return m_viewID; }
    virtual void setViewID(int id) { m_viewID = id; }
    virtual HudMode hudMode() const { return m_topUiType == 100 ? HudMode::alternative : HudMode::panel; }

    virtual bool goesFirst() const { return false; }  // of those that wait to be shown: the level-up window

    virtual bool onBackKey() { return false; }  // true: handled

    virtual void doWhenClose() {}  // for a window's own use: the stack never calls it
    virtual int getCloseId() const { return m_closeId; }
    virtual void setCloseId(int id) { m_closeId = id; }
    virtual bool getIsSystemMail() const { return m_isSystemMail; }
    virtual void setIsSystemMail(bool mail) { m_isSystemMail = mail; }
    virtual int getTopUiType() const { return m_topUiType; }
    virtual void setTopUiType(int type) { m_topUiType = type; }
    virtual bool getIsDetectMailFromAndroid() const { return m_isDetectMailFromAndroid; }
    virtual void setIsDetectMailFromAndroid(bool mail) { m_isDetectMailFromAndroid = mail; }

    void BackBtnClick();  // that of the HUD or, where there is none, of the panel itself
    void closeSelf();
    bool isClosingNow() const { return m_closing; }
    virtual void onShown() {}  // each time it comes on screen, also back from the stack: refill it here
    // The login's data have replaced the records while it was on screen. What the player has chosen or typed stays, as far as it still
    // exists.
    virtual void onNewLogin() { onShown(); }
    // For a window about one thing: a hero, a piece of gear, a chest. It closes when a new login lists that no more, or when it comes back
    // on screen without it. Who opened it with none is left alone.
    void closeWithout(std::function<bool()> isThere) {
        if (isThere()) m_isThere = std::move(isThere);
    }
    // For a window that changes one thing, whose value this is: that may have been done, and only the answer was lost.
    template <class Value> void closeOnceChanged(Value value) {
        closeWithout([value, before = value()] { return value() == before; });
    }
    bool isOutlived() const { return m_isThere && !m_isThere(); }
    // A tap beside the node closes the window; a finger that moved further than `slop` was no tap.
    void closeOutside(Node* node, float slop = 20);
    Node* plate() const { return m_plate.get(); }  // that node; null: such a tap does nothing
    void setPendingRequest(std::function<void()> cancel) { m_cancelPending = std::move(cancel); }  // given up when the window closes itself
    bool isAniComplete() const { return m_aniComplete; }
    bool isOpenAnimation() const { return m_openAnimation; }
    void setUseAnimation(bool grow) { m_useAnimation = grow; }      // grows from the last touch and shrinks back to it
    void setOpenAnimation(bool slide) { m_openAnimation = slide; }  // slides in from the right

    // The dark layer behind.
    void setModelLayerTouchCallback(std::function<void(Touch*)> function);
    void setModelLayerOpacity(int opacity);
    void setModelLayerPosition(Vec2 point);
    void setModelLayerContentSize(Size size);
    void removeModelLayer();
    CCModelLayerColor* getModelLayer() const { return m_modelLayer; }

    // Tall screens.
    static float getExtendHeight();  // above the design height of 852

    // The HUD's bars. Write into the record in `init`; after a later change, call `showBars`.
    HudRecord& hudRecord() { return m_hudRecord; }
    void showBars();
    void setTitleName(const std::string& title);

    // The top bar that many layouts have.
    void setCommonToTitelText(const std::string& text);
    virtual void onCommonTopCloseBtn() {}
    virtual void onCommonTopHelpBtn() {}
    // For windows that bind name by name: false when the name isn't the bar's.
    bool onAssignCCBMemberVariable(Ref* target, Ref* owner, const char* name, Node* node);
    ControlHandler onResolveCCBCCControlSelector(Ref* target, Ref* owner, const char* name);
    using LayoutOwner::onAssignCCBMemberVariable;
    using LayoutOwner::onResolveCCBCCControlSelector;

    void onEnter() override;
    void onExit() override;

    // --- for features to come; nobody uses these yet
    void setModelLayerDisplay(bool visible);
    void setModelLayerColor(Color3B color);
    void setModelLayerTouchPriority(int priority);
    void setIsHDPanel(bool) { coverWindow(); }
    void setHDPanelFlag(bool) { coverWindow(); }
    static float getBGHeight();
    void changeBGHeight(Node* node);
    void changeBGMaxHeight(Node* node);
    void showTopBar();
    void hideTopBar();
    void setCommonToHelpBtn(bool visible);
    void setCommonToReturnBtn(bool visible);

protected:
    virtual void onRemoveAnimationPlayBack(bool);  // it has been closed, in whatever way but a change of scene
    bool prepare() override;
    void addBackButton();
    void bindCommon(const Layout& layout) override;

private:
    void addTitleBar();
    void coverWindow();
    void leave(bool deferRelease);

    bool m_inFlag = false, m_isSystemMail = false, m_isDetectMailFromAndroid = false, m_useAnimation = false, m_openAnimation = false,
         m_aniComplete = true, m_closing = false;
    int m_viewID = 0, m_closeId = 0, m_topUiType = 0;
    int m_openX = 0, m_openY = 0;
    int m_modelOpacity = 175;
    CCSafeObject<CCModelLayerColor> m_modelLayer;
    CCSafeObject<CCLabelVQ> m_commonTopTitleLable, m_title;  // the latter: of a panel where there is no HUD
    CCSafeObject<ControlButton> m_commonTopHelpBtn, m_commonTopCloseBtn;
    WeakObject<Node> m_plate;
    std::function<void()> m_cancelPending;
    std::function<bool()> m_isThere;
    HudRecord m_hudRecord;
};

// Darkens the screen but for a round spot, where the city's building shows through.
class ArcPopupBaseView : public PopupBaseView {
public:
    static ArcPopupBaseView* create() { return autoreleased(new ArcPopupBaseView()); }
    using PopupBaseView::init;
    bool init(int spotType, float spotScale);
    HudMode hudMode() const override { return HudMode::arc; }
    void showArcModel(int spotType, float spotScale);

protected:
    virtual bool hasBackButton() const { return true; }
    virtual int darkness() const { return 200; }
};
