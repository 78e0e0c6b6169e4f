#pragma once
// What the windows of one mail share. They hold it, fetch its contents, save, delete and claim it, and show what it says in one column.
#include "ReportColumn.h"
#include "controller/mail/MailController.h"
#include "view/kit/kit.h"

class MailWindow : public PopupBaseView {
public:
    void onShown() override { refreshContent(); }
    void onNewLogin() override { rebuild(); }  // what was done with it unheard

protected:
    bool loadFor(MailInfo& mail, const std::string& layout, std::initializer_list<Sheets> sheets = {itemIcons()});
    void bindCommon(const Layout& layout) override;
    virtual Node* columnArea() = 0;
    virtual void fillHeader() {}
    virtual void fillColumn() = 0;  // once the contents are there, and anew after each change
    virtual void refreshContent();
    virtual void rebuild() { refreshContent(); }  // after a change
    virtual void onDeleteClick();                 // asks, unless the mail must stay
    void deleteNow();
    void showSaveButtons();
    void claim(Node* button);
    void addRewards(const Rewards& rewards);  // to the column; gray once they are claimed

    CCSafeObject<MailInfo> m_info;
    CCSafeObject<ControlButton> m_deleteBtn, m_addSaveBtn, m_unSaveBtn;  // the last two: while it is saved, and while it isn't
    ReportColumn m_column;

private:
    void onAddSaveClick();

    CCSafeObject<CCLabelVQ> m_timeText;
    Observers m_observers{this};
};

// Ink on paper. Their layouts begin with the piece `letter`.
class LetterWindow : public MailWindow {
protected:
    void bindCommon(const Layout& layout) override;
    Node* columnArea() override { return m_contentContainer; }
    void fillHeader() override;
    void addBody(const std::string& text, bool withLinks = true);
    void addButtons(const std::vector<ControlButton*>& buttons);  // of the layout; they share one row
    void askSupport();                                            // about this mail

    CCSafeObject<CCLabelVQ> m_nameText, m_titleText;

private:
    CCSafeObject<Node> m_userHeadContainer, m_contentContainer;
};

struct LinkedText {
    std::string markup;  // for a rich label
    std::vector<std::string> urls;
};
LinkedText linkedTextOf(const std::string& body);  // `<a href="URL">TEXT</a>` makes a link; all else shows as it stands
