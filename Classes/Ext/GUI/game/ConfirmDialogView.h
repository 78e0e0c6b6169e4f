#pragma once
// Tells which resources are missing for an order and how much gold buys them. A tap beside its plate means no.
//     openDialog(ConfirmDialogView::create(food, wood, iron, stone, 0, gold, live([this] { buyAndBuild(); })));
#include "Ext/GUI/PopupBaseView.h"

class ConfirmDialogView : public PopupBaseView {
public:
    // Empty texts: the usual ones.
    static ConfirmDialogView* create(int food, int wood, int iron, int stone, int money, int gold, std::function<void()> accept,
                                     const std::string& tipText = "", const std::string& buttonText = "");
    template <class T> static ConfirmDialogView* create(int food, int wood, int iron, int stone, int money, int gold, T* target,
                                                        void (T::*method)(), const std::string& tipText = "",
                                                        const std::string& buttonText = "") {
        return create(food, wood, iron, stone, money, gold, ::live(target, [target, method] { (target->*method)(); }), tipText, buttonText);
    }
    using PopupBaseView::init;
    bool init(int gold, const std::string& tipText, const std::string& buttonText);
    void addExtraRes(int chips, int diamonds);
    void keyPressedBtnOk();
    void keyPressedBtnCancel() { closeSelf(); }

    std::string luaTag;  // not empty: the scripts asked, and hear of a yes

private:
    void bindLayout(const Layout& layout) override;
    void addMissing(const char* picture, int amount);
    CCSafeObject<CCLabelVQ> m_tipTxt, m_needTip, m_btnTxt, m_useGoldTxt;
    CCSafeObject<Node> m_resNode, m_bg;
    std::function<void()> m_accept;
    int m_nextX = 40;
};
