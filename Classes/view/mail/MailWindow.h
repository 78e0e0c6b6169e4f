#pragma once
// What the windows of one mail share. They hold it, fetch its contents, save, delete and claim it, and show what it says in one column.
// Their layouts begin with the piece `letter`.
#include "controller/mail/MailController.h"
#include "view/kit/kit.h"

class MailWindow : public PopupBaseView {
public:
    void onShown() override { refreshContent(); }

protected:
    bool loadFor(MailInfo& mail, const std::string& layout);
    void bindCommon(const Layout& layout) override;
    virtual void fillColumn() = 0;  // once the contents are there, and anew after each change
    virtual void onDeleteClick();   // asks, unless the mail must stay
    void deleteNow();
    void claim(Node* button);
    void askSupport();  // about this mail

    // The column, from the top down.
    void addToColumn(Node* node, float gap = 12);
    void addBody(const std::string& text, bool withLinks = true);
    void addRewards(const Rewards& rewards);
    void addButtons(const std::vector<ControlButton*>& buttons);  // of the layout; they share one row

    CCSafeObject<MailInfo> m_info;
    CCSafeObject<CCLabelVQ> m_nameText, m_titleText;
    CCSafeObject<Node> m_userHeadContainer;
    CCSafeObject<ControlButton> m_deleteBtn;

private:
    void refreshContent();
    void showSaveButtons();
    void onAddSaveClick();

    CCSafeObject<CCLabelVQ> m_timeText;
    CCSafeObject<Node> m_contentContainer, m_scrollNode;
    CCSafeObject<ScrollView> m_scrollView;
    CCSafeObject<ControlButton> m_addSaveBtn, m_unSaveBtn;  // shown while it is saved, and while it isn't
    float m_curY = 0;
    Observers m_observers{this};
};

struct LinkedText {
    std::string markup;  // for a rich label
    std::vector<std::string> urls;
};
LinkedText linkedTextOf(const std::string& body);  // `<a href="URL">TEXT</a>` makes a link; all else shows as it stands
