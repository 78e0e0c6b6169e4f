#pragma once
// Ways into events and small features that have no button of their own in the layout.
#include "HudPart.h"

class UIComponentView;

class HudEntries : private HudPart {
public:
    explicit HudEntries(UIComponent& hud);
    ~HudEntries();

    UIComponentView& eventIcons() const { return *m_icons; }
    void setCrazyScientistShow(bool show);
    void onUpdateKingScore();
    void onUpdateSingleScore();
    void resetGoldActivityBox(Ref* kind);
    bool offersMonthCard() const { return m_boxKind == 2; }                          // the box in the corner
    static Node* createButtonGoldExchange(const std::string& itemId, Node* parent);  // tells more about an offer, in a script's window

    // These two entries are never shown; they are kept current all the same.
    void changeGoogleSignState();
    void hideGoogleLogin(float seconds);
    void setTestFBFlame();

    // --- for features to come; nobody uses these yet
    void leaveCKFconfirm();
    void showGoogleLogin();

protected:
    void bind(const Layout& layout);
    void start();

private:
    void onArrowClickNode();
    void updateVeteranPlayerImport(int state);
    void showOverview();
    static bool sellsHere();  // the store channel
    void onGoogleLoginCallBack(const std::string& json);

    CCSafeObject<UIComponentView> m_icons;
    CCSafeObject<Node> m_rechargeInfoNode, m_ArrowNode, m_rechargeNode, m_clockNode, m_goldBox, m_overNode, m_musicZombie, m_google_signIn,
        m_googleSubNode;
    CCSafeObject<Sprite> m_googleJiantou, m_testFeedBackIcon;
    CCSafeObject<CCLabelVQ> m_google_label1;
    int m_boxKind = 0;
    Timer m_shareTip{m_node};
};
