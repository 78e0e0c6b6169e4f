#pragma once
// What the tutorial needs of the HUD, and the help for new players.
#include "HudPart.h"

class HudGuide : private HudPart {
public:
    using HudPart::HudPart;

    Node* getNodeByIndex(const std::string& name);  // for a step to point at; null: unknown, or not there
    void onMoveAndPlay(int button);                 // a hand bobs beside it for three seconds
    void hideFlyArrow();

    int isNewPlot() const;  // the story: 0 none, 1 its battle plays, 2 it is over
    void setNewPlot(int state);
    void setNewPlotFinish();
    void setFeedBackVisible();

    void checkHelpHint();  // each second
    void onNewUserHelpClick();

    CCSafeObject<Node> m_newuserHelpNode, m_storeBG, m_jinengShan;

    // --- for features to come; nobody uses these yet
    void hideReturnGuide();
    void showHideNewUserHelpDialog();
    void showReturnGuide();

protected:
    void bind(const Layout& layout);
    void start();

private:
    void playGuideStartScene_One(Node* covered);
    void showVideo(const std::string& file);
    void showUserHelpHint();
    void removeUserHelpHint();

    std::map<std::string_view, CCSafeObject<Node>> m_targets;  // by the layout's names
    CCSafeObject<Node> m_gudieHand, m_helpHint;
};
