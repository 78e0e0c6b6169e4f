// An alliance seen from outside, with the one button that fits: join, apply, or withdraw.
#include "Ext/GUI/fireBorder.h"
#include "allianceKit.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "controller/chat/ChatController.h"
#include "controller/city/FunBuildController.h"
#include "controller/platform/GATrackingController.h"
#include "records/alliance/notices.h"
#include "records/data.h"

namespace {

class CheckAllianceInfoView : public PopupBaseView {
public:
    static CheckAllianceInfoView* create(AllianceInfo* alliance) { return make<CheckAllianceInfoView>(alliance); }
    using PopupBaseView::init;
    bool init(AllianceInfo* alliance) {
        if (!load("CheckNewAllianceInfoView")) return false;
        m_alliance = alliance;
        m_observers.on(notice::allianceFound, [this](AllianceInfo* arrived) {
            m_alliance = arrived;
            refill();
        });
        m_observers.on({notice::allianceChanged, notice::allianceJoined}, [this] { refill(); });
        m_observers.on(notice::applicationRefused, [this](String* uid) {
            if (!m_alliance || m_alliance->uid != uid->getCString()) return;
            m_alliance->applied = false;
            showAction();
        });
        return true;
    }

    void onShown() override {
        setTitleName(lang("115025"));
        alliances().skipAllianceWelcome = true;
        refill();
    }

private:
    void refill() {
        m_contentNode->setVisible(m_alliance);
        if (!m_alliance) return m_waiting.show(this);
        m_waiting.hide();
        m_facts.show(*m_alliance, 140);
        m_recuritTxt->setString(recruitingRule());
        m_announceTxt->setString(m_alliance->intro);
        m_btnMail->setEnabled(m_alliance->leaderUid != player().uid);
        m_btnMember->setEnabled(isOfOwnState());
        showAction();
    }

    bool isOfOwnState() const { return m_alliance->serverId == -1 || m_alliance->serverId == player().serverId; }

    bool meetsConditions() const {
        const auto [level, power, monthCard] = joinConditions(*m_alliance, m_alliance->recruit);
        return buildings().getMainCityLv() >= level && player().getTotalPower() >= power &&
               (!monthCard || CCCommonUtils::isBuyMonthCard(""));
    }

    std::string recruitingRule() const {
        const auto [level, power, monthCard] = joinConditions(*m_alliance, m_alliance->recruit);
        if (!level && !power && !monthCard) return lang(m_alliance->recruit ? "79020005" : "79020006");
        std::string rule = lang(m_alliance->recruit ? "170385" : "170394");
        if (level) rule += "\n" + lang("170387", level);
        if (power) rule += "\n" + lang("170386", written::count(power));
        if (monthCard) rule += "\n" + lang("100941");
        return rule;
    }

    void showAction() {
        const AllianceInfo& alliance = *m_alliance;
        const bool takesAtOnce = alliance.recruit == 1 && meetsConditions();
        m_bottomNode->setVisible(!player().isInAlliance() && isOfOwnState());
        m_rovkeBtn->setVisible(alliance.applied);
        m_joinAlliance->setVisible(!alliance.applied && takesAtOnce && player().isInSelfServer());
        m_applyBtn->setVisible(!alliance.applied && !takesAtOnce);
        for (ControlButton* button : {m_joinAlliance, m_applyBtn}) fireBorder(button, button->isVisible());
    }

    // The button is off until the request has ended, however.
    CommandBase* sentBy(ControlButton* button, CommandBase* request) {
        button->setEnabled(false);
        return request->atEnd(this, [this, button] {
            button->setEnabled(true);
            showAction();
            popups().waitForPause();  // the button for the opposite comes up there
        });
    }

    void applyAlliacne() {
        if (isBarredByWar()) return;
        if (!m_alliance->recruit && !meetsConditions()) return tell("170396");
        auto* request = new ApplyAllianceCommand(m_alliance->uid, ApplyAllianceCommand::kApply);
        request->then(holding(m_alliance, [](const AllianceRef& alliance) { alliance->applied = true; }));
        sentBy(m_applyBtn, request)->sendAndRelease();
    }

    void revokeAlliacne() {
        auto* request = new CancelAllianceApplyCommand(m_alliance->uid);
        request->then(holding(m_alliance, [](const AllianceRef& alliance) { alliance->applied = false; }));
        sentBy(m_rovkeBtn, request)->sendAndRelease();
    }

    void joinAlliacne() {
        if (isBarredByWar()) return;
        auto* request = new ApplyAllianceCommand(m_alliance->uid, ApplyAllianceCommand::kJoin);
        sentBy(m_joinAlliance, request)->then([](const Dictionary&) { joinSuccess(); })->sendAndRelease();
        (new AllianceExchangeCommand)->sendAndRelease();
    }

    static void joinSuccess() {
        if (!player().isInAlliance()) return;
        CCCommonUtils::addGAEvent("join", "alliance", 1, "");
        closeAllWindows();
        openAllianceHome();
        chats().sayAutomatically(lang("115188"));
    }

    void onMailClick() {
        if (!isBarredByWar()) writeMailTo(m_alliance->leaderName, m_alliance->leaderUid);
    }
    void onMemberClick() { openAllianceMembers(m_alliance->uid); }

    void onCommentClick() {
        if (isBarredByWar()) return;
        if (m_alliance->isOwn()) return void(openAllianceBoard(m_alliance->uid));
        (new AllianceCommentCheck(m_alliance->uid))
            ->busy(m_btnComment)
            ->then(this,
                   [this](const Dictionary& params) {
                       if (params.getBool("enable") || !params.count()) openAllianceBoard(m_alliance->uid);
                       else tell("E100080");
                   })
            ->sendAndRelease();
    }

    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_contentNode, m_bottomNode, m_recuritTxt, m_announceTxt, m_applyBtn, m_joinAlliance, m_rovkeBtn, m_btnMail,
                     m_btnMember, m_btnComment, applyAlliacne, joinAlliacne, onMailClick, onMemberClick, revokeAlliacne, onCommentClick);
        m_facts.bind(layout);
    }
    CCSafeObject<Node> m_contentNode, m_bottomNode;
    CCSafeObject<CCLabelVQ> m_recuritTxt, m_announceTxt;
    CCSafeObject<ControlButton> m_applyBtn, m_joinAlliance, m_rovkeBtn, m_btnMail, m_btnMember, m_btnComment;
    AllianceFacts m_facts;
    AllianceRef m_alliance;
    Busy m_waiting;
    Observers m_observers{this};
};
}

PopupBaseView* openAlliancePage(AllianceInfo* alliance) { return asPanel(CheckAllianceInfoView::create(alliance)); }

void openInvitingAlliance(const std::string& uid, const std::string& name) {
    (new GetAllianceListCommand(name, 1, GetAllianceListCommand::kSearch))
        ->withSpinner()
        ->then([uid](const Dictionary& params) {
            AllianceInfo* inviting = nullptr;
            eachDictionary(params.getArray("list"), [&](Dictionary& each) {
                if (each.getString("uid") == uid) inviting = AllianceInfo::create(each);
            });
            inviting ? openAlliancePage(inviting) : openAllianceLobby();
        })
        ->sendAndRelease();
}

void openKnownAlliance(const std::string& uid) {
    const auto known = alliances().searchedAlliances.find(uid);
    if (player().isInAlliance() && uid == ownAlliance().uid) openAllianceHome();
    else if (known != alliances().searchedAlliances.end()) openAlliancePage(known->second);
    else openAllianceLobby();
}
