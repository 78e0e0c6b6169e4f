#pragma once
// What the windows of this folder share.
#include "AllianceFlagPar.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "alliance.h"
#include "commands/alliance/AllianceCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "view/kit/kit.h"

using AllianceRef = CCSafeObject<AllianceInfo>;
using MemberRef = CCSafeObject<AllianceInfoMember>;

enum class SettingKind { none = -1, intro, recruitment, name, tag, language, rankNames, territoryNames };
PopupBaseView* openAllianceFounding();
PopupBaseView* openSuggestedAlliances(const Array* list);
PopupBaseView* openAnnouncementEditor(const std::string& text, bool isEditable = true);
PopupBaseView* openAllianceManagement();
PopupBaseView* openAllianceSettings(SettingKind openRow = SettingKind::none);
PopupBaseView* openFlagChange();
PopupBaseView* openSymbolChoice();
PopupBaseView* openRankRights();
PopupBaseView* openBoardBlocks();
PopupBaseView* openMemberCard(AllianceInfoMember* member, Vec2 from, bool onlyInvites = false);

void playConfirmSound();
void hintOfKind(const std::string& text, int kind);
bool isBarredByWar(bool (*atWar)());  // and tells the player
void writeMailTo(const std::string& name, const std::string& uid);

enum class AllianceCost { name, tag, flag, founding, freeLevel, takeOver };
inline int priceOf(AllianceCost what) { return data().allianceCost[size_t(what)]; }
void showFoundingPrice(CCLabelVQ* label, Node* goldIcon);

struct JoinConditions {
    int level, power;
    bool monthCard;
    bool operator==(const JoinConditions&) const = default;
};
JoinConditions joinConditions(const AllianceInfo& alliance, bool isOpen);  // to join at once, or else to apply

std::string rankTitle(int rank, const std::string& ownName);  // the usual one, if that is empty
std::string rankBadge(int rank);
struct AlliancePost {
    const char *nameKey, *icon;
};
const AlliancePost& alliancePost(int post);  // 1 to 4
inline LordFace faceOf(const AllianceInfoMember& lord) { return {lord.uid, lord.name, lord.abbr, lord.pic, lord.picVer}; }
inline float heightOfText(const CCLabelVQ* label) { return label->getContentSize().height * label->getScaleY(); }

// Flag, name, leader, power, members and language: the piece "alliancefacts" of a layout, in a page or a row.
class AllianceFacts {
public:
    void bind(const Layout& layout);
    void show(const AllianceInfo& alliance, float flagHeight);
    AllianceFlagPar* flag() const { return m_flag; }  // null until it has shown one
    Node* language() const { return m_language; }

private:
    CCSafeObject<Node> m_allianceIcon;
    CCSafeObject<AllianceFlagPar> m_flag;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_leaderTxt, m_powerTxt, m_membersTxt, m_language;
};

// Whether a name or a tag can be had: first by the rules, then by the server, which is asked once for a text.
class NameCheck {
public:
    struct Verdict {
        bool isUsable = false;
        const char* fault = nullptr;  // the text's key; neither: the answer is awaited
    };
    NameCheck(Node* owner, std::function<void(Verdict)> show) : m_owner(owner), m_show(std::move(show)) {}
    void examine(const std::string& text, bool isTag = false);
    void forget() {
        m_typed.clear();
        m_asked.clear();
    }

private:
    Node* m_owner;
    std::function<void(Verdict)> m_show;
    std::string m_typed, m_asked;
    Verdict m_answer;
};
void showVerdict(Node* marks, NameCheck::Verdict verdict);  // a cross with tag 0, a tick with tag 1

// A lord in the member list or the picker.
class AllianceOneMembersCell : public LayoutCell<AllianceOneMembersCell> {
public:
    using Tapped = std::function<void(AllianceInfoMember& lord, Vec2 head)>;
    bool init() override;
    void setData(AllianceInfoMember* member, Tapped tapped);
    void setStranger(AllianceInfoMember* lord, const std::string& secondLine, Tapped tapped);  // without rank and post
    static constexpr float kShrinkSeconds = 0.4f;
    bool shows(const std::string& uid) const { return m_member && m_member->uid == uid; }
    void shrink();  // and answers no tap, until it shows a lord again

private:
    void showLord(AllianceInfoMember* lord, int rank, Tapped tapped);
    BIND_ALL(m_card, m_clickNode, m_headIcon, m_rankFlag, m_titleFlag, m_marksNode, m_levelBgs, m_nameTxt, m_offLineTime, m_powerValue);
    CCSafeObject<Node> m_card, m_clickNode, m_headIcon, m_rankFlag, m_titleFlag, m_marksNode, m_levelBgs;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_offLineTime, m_powerValue;
    MemberRef m_member;
    Tapped m_tapped;
};
