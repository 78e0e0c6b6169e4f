// What the reader shows of an alliance's mails: an invitation, an application, a kick-out, and the invitation to move.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/written.h"
#include "commands/alliance/AllianceCommands.h"
#include "commands/world/PlaceCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/mail/MailController.h"
#include "mailWindows.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/allianceRights.h"
#include "records/alliance/notices.h"
#include "records/data.h"
#include "records/mail/mailContents.h"
#include "records/mail/notices.h"
#include "records/world/notices.h"
#include "records/world/place.h"
#include "view/alliance/alliance.h"
#include "view/kit/kit.h"
#include "view/lord/lord.h"
#include "view/world/world.h"

static void markAnswered(MailInfo& mail) {
    mail.deal = mail.inviteDeal = 1;
    ChatServiceNative::postMailDealStatus(mail.uid);
    postNotification(notice::mailsChanged);
}

class MailAnswerCell : public CCVQTouchNode, public LayoutView {
protected:
    // The mail counts as answered, and the reader closes, only when the server agrees.
    void answer(CommandBase* request) {
        request->withSpinner()->then([mail = m_info](const Dictionary&) { markAnswered(*mail); });
        request->then(this, [] { popups().goBackPopupView(); })->sendAndRelease();
    }
    CCSafeObject<MailInfo> m_info;
};

// With the piece `alliancecard`.
class MailAllianceCardCell : public MailAnswerCell {
protected:
    void bindCommon(const Layout& layout) override {
        BIND_MEMBERS(m_flagNode, m_alliancenameText, m_allianceLeaderText, m_powerText, m_langText, m_allianceNumText, m_allianceDesText,
                     m_clickArea);
    }
    void showAlliance() {
        const MailInfo& mail = *m_info;
        icon(m_flagNode, mail.iconAlliance.empty() ? "Allance_flay.png" : mail.iconAlliance + ".png", 120);
        m_alliancenameText->setString(mail.allianceName);
        m_allianceLeaderText->setString(mail.leaderName);
        m_powerText->setString(written::count(mail.fightpower));
        m_allianceNumText->setString(fmt::format("{}/{}", mail.curMember, mail.maxMember));
        m_langText->setString(lang(hasText(mail.allianceLang) ? mail.allianceLang : "115600"));
        m_allianceDesText->setString(mail.showContent);
    }

    CCSafeObject<Node> m_flagNode, m_clickArea;
    CCSafeObject<CCLabelVQ> m_alliancenameText, m_allianceLeaderText, m_powerText, m_allianceNumText, m_langText;
    CCSafeObject<CCLabelVQTTF> m_allianceDesText;
};

class MailAllianceKickCell : public MailAllianceCardCell {
public:
    static MailAllianceKickCell* create(MailInfo& mail) { return make<MailAllianceKickCell>(mail); }
    using CCVQTouchNode::init;
    bool init(MailInfo& mail) {
        if (!load("MailAllianceKick")) return false;
        m_info = &mail;
        showAlliance();
        TapArea::over(m_clickArea, [this] { openKnownAlliance(m_info->allianceId); });
        return true;
    }
};

class MailAllianceInviteCell : public MailAllianceCardCell {
public:
    static MailAllianceInviteCell* create(MailInfo& mail) { return make<MailAllianceInviteCell>(mail); }
    using CCVQTouchNode::init;
    bool init(MailInfo& mail) {
        if (!load("MailAllianceInvite")) return false;
        m_info = &mail;
        showAlliance();
        m_inviteNode->setVisible(isInvitation());
        m_applyNode->setVisible(!isInvitation());
        if (!isInvitation()) showApplicant();
        if (!player().isInAlliance())
            TapArea::over(m_clickArea, [this] { openInvitingAlliance(m_info->allianceId, m_info->allianceName); });
        showButtons();
        m_observers.on(notice::applicationsChanged, [this] { showButtons(); });
        return true;
    }

private:
    BIND_ALL(m_inviteNode, m_applyNode, m_btnNode, m_headIcon, m_playerNameTxt, m_powerValue, m_joinAllianceBtn, onJoinAllianceBtnClick,
             onRefuseAllianceBtnClick);
    bool isInvitation() const { return m_info->type == mailType::invitation; }
    void showButtons() {
        const bool mayAnswer = isInvitation() ? player().getAllianceId() != m_info->allianceId
                                              : player().isInAlliance() && player().allianceInfo->rank >= kOfficerRank;
        m_btnNode->setVisible(m_info->deal == 0 && mayAnswer);
    }

    void showApplicant() {
        PlayerHead::in(
            m_headIcon, {.uid = m_info->applicantId, .pic = m_info->applicantPic}, 120, {.tapped = profileOf(m_info->applicantId)});
        m_playerNameTxt->setString(m_info->applicantName);
        m_powerValue->setString(written::count(m_info->applicantPower));
        CCCommonUtils::setButtonTitle(m_joinAllianceBtn, lang("115044"));
    }

    void onJoinAllianceBtnClick() {
        if (CCCommonUtils::isKuaFuWangZhan()) return toast("79000005");
        if (!isInvitation()) return answer(new AcceptAllianceApplyCommand(m_info->applicantId, m_info->uid));
        if (player().isInAlliance()) return toast("E100081");
        (new AllianceAcceptInviteCommand(m_info->uid))
            ->then([mail = m_info](const Dictionary&) {
                markAnswered(*mail);
                closeAllWindows();
                openAllianceHome();
            })
            ->sendAndRelease();
    }

    void onRefuseAllianceBtnClick() {
        if (isInvitation()) answer(new RefuseInviteCommand(m_info->uid));
        else answer(new RefuseAllianceApplyCommand(m_info->applicantId, m_info->uid));
    }

    CCSafeObject<Node> m_inviteNode, m_applyNode, m_btnNode, m_headIcon;
    CCSafeObject<CCLabelVQ> m_playerNameTxt, m_powerValue;
    CCSafeObject<ControlButton> m_joinAllianceBtn;
    Observers m_observers{this};
};

class MailInviteTeleCell : public MailAnswerCell {
public:
    static MailInviteTeleCell* create(MailInfo& mail) { return make<MailInviteTeleCell>(mail); }
    using CCVQTouchNode::init;
    bool init(MailInfo& mail) {
        if (!load("MailInviteTeleport")) return false;
        m_info = &mail;
        m_desText->setString(hasText(mail.message) ? lang(mail.message, mail.inviterName) : "");
        m_placeText->setString(placeText(placeAt(mail.targetPoint, mail.warServerId)));
        m_btnNode->setVisible(mail.inviteDeal == 0);
        m_observers.on(notice::nearestPlaceFound, [this](Dictionary* answer) { onNearestPoint(*answer); });
        return true;
    }

private:
    BIND_ALL(m_desText, m_placeText, m_btnNode, onAcceptBtnClick, onRefuseBtnClick);

    void goTo(int tile) {
        const worldGrid::Place place = placeAt(tile, m_info->warServerId);
        const std::string uid = m_info->uid;
        if (liesAbroad(place)) return toast("move_abroad");  // one of the two has moved since
        closeAllWindows();
        offerMoveTo(place.index, uid);
    }
    void onAcceptBtnClick() { goTo(m_info->targetPoint); }

    void onNearestPoint(const Dictionary& answer) {
        if (answer.getString("mailUid") != m_info->uid) return;
        const Dictionary& params = *CCCommonUtils::castDict(answer.objectForKey("params"));
        if (const std::string error = params.getString("errorCode"); !error.empty()) tell(error);
        else goTo(params.getInt("point", m_info->targetPoint));
    }

    void onRefuseBtnClick() {
        answer((new RefuseTeleportCommand(m_info->uid))->then([](const Dictionary&) { toast("115292"); }));
    }

    CCSafeObject<CCLabelVQTTF> m_desText;
    CCSafeObject<CCLabelVQ> m_placeText;
    CCSafeObject<Node> m_btnNode;
    Observers m_observers{this};
};

Node* makeAllianceMailCell(MailInfo& mail) {
    switch (mail.type) {
        case mailType::invitation:
        case mailType::application: return MailAllianceInviteCell::create(mail);
        case mailType::kickOut: return MailAllianceKickCell::create(mail);
        case mailType::moveInvitation: return MailInviteTeleCell::create(mail);
        default: return nullptr;
    }
}
