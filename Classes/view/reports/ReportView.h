#pragma once
// The window of one report: a picture of what happened, who met whom and where, and below that what the report tells, in sections.
#include "DetectBgCell.h"
#include "records/reports/BattleReport.h"
#include "records/world/place.h"
#include "view/mail/MailWindow.h"

class ReportView : public MailWindow {
protected:
    void bindCommon(const Layout& layout) override;
    Node* columnArea() override { return m_listContainer; }
    void refreshContent() override;  // once: a notice about another mail changes nothing
    void rebuild() override;
    void fillColumn() final;
    virtual void fillReport() = 0;  // below the picture
    virtual void spreadButtons();   // those that this report has, side by side

    void showEvent(const std::string& picture, const std::string& headline, const std::string& text);
    void showPlace(const std::string& caption, const worldGrid::Place& place);
    void addNote(const std::string& text);  // what stands in place of a report
    void addGoods();                        // what the march brings home, if anything

    bool isOwn() const { return !m_info->isSharedReport && !m_info->isSharedCopy; }
    // To the alliance's chat, or for gold to the kingdom's.
    virtual void onShareClick() {}
    virtual void onShareWorldClick() {}

    CCSafeObject<Node> m_upNode;
    CCSafeObject<ControlButton> m_shareBtn, m_shareWorldBtn;

private:
    CCSafeObject<Node> m_listContainer, m_downNode, m_battlePicNode, m_posBG;
    CCSafeObject<CCLabelVQ> m_upTitle, m_attackText, m_mailTitle, m_posText;
    bool m_isBuilt = false;
};

// --- what the cards of lists share with it

void showEventPicture(Node* holder, const std::string& picture, float width);
// Writes where something was, and in which State when that is another; a tap leaves all windows for that place on the map.
void placeLink(CCLabelVQ* label, const worldGrid::Place& place, const std::string& before = "");
void linkToCity(CCLabelVQ* label, const Dictionary& user);
std::string hordePicture(const std::string& id);    // of a boss too
bool opensNextHorde(const std::string& monsterId);  // is there one a level higher?
LordFace faceOf(const Dictionary* user);            // as reports tell of lords
void openLordOf(const Dictionary* user);            // his profile; of a horde nothing

// One report to a channel of the chat. While the lock of ten minutes holds, the player is told how long.
struct ReportShare {
    int post;                   // kind of line
    std::string text, textKey;  // the line, and the key that other languages make it from
    bool toWorld = false;
};
void shareReport(MailInfo& mail, const ReportShare& share, Node* button);
