#pragma once
// Which version is installed, which one the server announces, and what is new, as a numbered outline.
#include "Ext/GUI/WindowKit.h"

class UpdateAnnouncePopUpView : public PopupBaseView {
public:
    static UpdateAnnouncePopUpView* create() { return make<UpdateAnnouncePopUpView>(); }
    static void showUpdateAnnounce();  // once after the app was updated, and once a day while the server names another version
    bool init() override;

private:
    void bindLayout(const Layout& layout) override;
    void setContent();
    void onUpdateBtnClick();

    CCSafeObject<CCLabelVQ> m_title, m_updateText;
    CCSafeObject<Node> m_container;
    CCSafeObject<ControlButton> m_updateBtn;
};
