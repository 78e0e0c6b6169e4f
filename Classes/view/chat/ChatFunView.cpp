// What can be done about a line, or its sender.
#include "Ext/CCDevice.h"
#include "chatWindows.h"
#include "commands/alliance/AllianceCommands.h"
#include "commands/chat/ChatCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/mail/MailController.h"
#include "records/alliance/AllianceInfo.h"
#include "records/chat/notices.h"
#include "records/data.h"
#include "records/mail/mailTypes.h"
#include "view/alliance/alliance.h"
#include "view/lord/lord.h"

class ChatFunBtn : public LayoutCell<ChatFunBtn> {
public:
    bool init() override { return load("ChatFunBtn"); }
    void setData(const std::string& title, const char* plate, std::function<void()> tapped) {
        CCCommonUtils::setButtonTitle(m_btn, title);
        CCCommonUtils::setButtonSprite(m_btn, plate);
        m_tapped = std::move(tapped);
    }

private:
    void onClick() { m_tapped(); }
    BIND_ALL(m_btn, onClick);
    CCSafeObject<ControlButton> m_btn;
    std::function<void()> m_tapped;
};

class ChatFunView : public PopupBaseView {
public:
    static ChatFunView* create(ChatInfo* line, int channel, const std::string& senderAlliance) {
        return make<ChatFunView>(line, channel, senderAlliance);
    }
    using PopupBaseView::init;
    bool init(ChatInfo* line, int channel, const std::string& senderAlliance) {
        if (!load("AllianceFunBtnView")) return false;
        m_line = line;
        m_channel = channel;
        m_senderAlliance = senderAlliance;
        m_nameLabel->setString(line->nameWithTag());
        m_observers.on(notice::chatBanChanged, [this] { showActions(); });
        closeOutside(m_bg);
        showActions();
        return true;
    }

private:
    BIND_ALL(m_bg, m_nameLabel, m_btnNode);

    struct Action {
        const char* name;  // for the driver
        std::string title;
        void (ChatFunView::*run)();
        const char* plate = "btn_blue.png";
    };
    static constexpr const char *kAgainst = "btn_red.png", *kLifts = "btn_dark.png";

    std::vector<Action> actions() const {
        const ChatInfo& line = *m_line;
        std::vector<Action> actions;
        if (!line.lotteryInfo.empty()) actions.push_back({"draw", lang("170104"), &ChatFunView::viewDraw});
        const Action copy{"copy", lang("105304"), &ChatFunView::copy};
        if (line.isOwn() || line.senderUid == kSystemSender) {
            actions.push_back(copy);
            return actions;
        }
        const bool isMember = player().isInAlliance(), inState = m_channel == chatChannel::country;
        const bool isOnBoard = m_channel == chatChannel::board, keepsBoard = isMember && AllianceManager::mayI(COMMENT);
        const bool mayInvite =
            isOnBoard ? keepsBoard && line.asn.empty() : inState && AllianceManager::mayI(INVITE) && m_senderAlliance.empty();
        if (mayInvite) actions.push_back({"invite", lang("108584"), &ChatFunView::invite});
        if (inState && !isMember && !line.asn.empty()) actions.push_back({"alliance", lang("115020"), &ChatFunView::viewAlliance});
        const bool isBlocked = chatShieldInfo().isShield(line.senderUid);
        if (!isOnBoard)
            actions.push_back({"block", lang(isBlocked ? "105315" : "105312"), &ChatFunView::block, isBlocked ? kLifts : kAgainst});
        else if (keepsBoard) {
            actions.push_back({"ban", lang("115922"), &ChatFunView::banWriter, kAgainst});
            if (!line.allianceId.empty() && line.allianceId != player().getAllianceId())
                actions.push_back({"banAlliance", lang("115923"), &ChatFunView::banAlliance, kAgainst});
        }
        actions.push_back(copy);
        actions.push_back({"mail", lang("105308"), &ChatFunView::writeMail});
        actions.push_back({"profile", lang("105309"), &ChatFunView::viewProfile});
        if (player().gmFlag > 0)
            actions.push_back({"mute", lang(line.isMuted() ? "105209" : "105207"), &ChatFunView::mute, line.isMuted() ? kLifts : kAgainst});
        return actions;
    }

    // The plate is as high as its buttons, and stays in the middle.
    void showActions() {
        constexpr float kRow = 72;
        const std::vector<Action> rows = actions();
        m_btnNode->removeAllChildren();
        resizeOnPlate(m_bg, m_btnNode, rows.size() * kRow);
        for (size_t i = 0; i < rows.size(); ++i) {
            ChatFunBtn* button = ChatFunBtn::create();
            button->setName(rows[i].name);
            button->setPosition(0, kRow * (rows.size() - 1 - i));
            button->setData(rows[i].title, rows[i].plate, [this, run = rows[i].run] { (this->*run)(); });
            m_btnNode->addChild(button);
        }
    }

    void invite() {
        const CCSafeObject<ChatInfo> line = m_line;
        closeSelf();
        chats().inviteJoinAlliance(line->senderUid, line->senderName);
    }

    void viewAlliance() {
        const CCSafeObject<ChatInfo> line = m_line;
        closeSelf();
        openAllianceOf(line->senderUid);
    }

    void block() {
        const CCSafeObject<ChatInfo> line = m_line;
        closeSelf();
        if (chatShieldInfo().isShield(line->senderUid)) return chats().unShieldPlayer(line->senderUid, line->senderName);
        confirm(lang("105313", line->senderName), holding(line->senderUid, [](const std::string& uid) { chats().shieldPlayer(uid); }));
    }

    // From the board of the player's own alliance.
    void ban(const char* question, const std::string& lord, const std::string& alliance) {
        const std::string name = m_line->senderName;
        closeSelf();
        confirm(lang(question, name), holding(std::pair(lord, alliance), [](const auto& banned) {
                    (new AllianceCommentShieldAdd(banned.first, banned.second))
                        ->then([](const Dictionary&) { toast("alliance_blocked"); })
                        ->sendAndRelease();
                }));
    }
    void banWriter() { ban("115925", m_line->senderUid, ""); }
    void banAlliance() { ban("115926", "", m_line->allianceId); }

    void viewDraw() {
        const CCSafeObject<ChatInfo> line = m_line;
        closeSelf();
        lookOf(*line).open(*line);
    }

    void copy() {
        CCDevice::clipboardSetText(m_line->msg);
        closeSelf();
    }

    void writeMail() {
        const CCSafeObject<ChatInfo> line = m_line;
        closeSelf();
        mails().openMailDialogViewFirst(line->senderName, line->senderUid);
    }

    void viewProfile() {
        const std::string uid = m_line->senderUid;
        closeSelf();
        openProfile(uid);
    }

    // The dark button lifts a mute. The question's picker says for how long a new one is.
    void mute() {
        const std::string uid = m_line->senderUid;
        if (m_line->isMuted()) return chats().unBanPlayer(uid);
        auto* question = YesNoDialog::show(lang("105210", m_line->senderName), [uid] {
            (new ChatBanCommand(uid, chats().banTime == 0 ? ChatController::getBanTime(0) : chats().banTime))->sendAndRelease();
        });
        if (question) question->showMuteTimeNode();
    }

    CCSafeObject<Node> m_bg, m_btnNode;
    CCSafeObject<CCLabelVQ> m_nameLabel;
    CCSafeObject<ChatInfo> m_line;
    int m_channel = 0;
    std::string m_senderAlliance;
    Observers m_observers{this};
};

PopupBaseView* openChatActions(ChatInfo* line, int channel, const std::string& senderAllianceId) {
    return asDialog(ChatFunView::create(line, channel, senderAllianceId));
}
