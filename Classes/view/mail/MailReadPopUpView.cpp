// The reader of any mail, and those of announcements and gifts.
#include "Ext/serviceSettings.h"
#include "MailWindow.h"
#include "commands/alliance/AllianceCommands.h"
#include "commands/chat/ChatCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/core/GameController.h"
#include "controller/platform/SoundController.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/sharing.h"
#include "mailWindows.h"
#include "records/data.h"

class MailReadPopUpView : public LetterWindow {
public:
    static MailReadPopUpView* create(MailInfo& mail) { return make<MailReadPopUpView>(mail); }
    using LetterWindow::init;
    bool init(MailInfo& mail) {
        if (!loadFor(mail, "MailReadView")) return false;
        m_rewardBtn->setEffectStr("ui_collect");
        return true;
    }

private:
    BIND_ALL(m_blockBtn, m_rewardBtn, m_replyBtn, m_likeBtn, m_shareBtn, m_agreeBtn, m_refBtn, onBlockClick, onRewardClick, onReplyClick,
             onFbLikeClick, onShareBtnClick, onAgreeBtnClick, onRefusedBtnClick);
    bool isFromLord() const { return m_info->type == mailType::line || m_info->type == mailType::allianceLine; }

    void fillColumn() override {
        const MailInfo& mail = *m_info;
        Node* cell = makeAllianceMailCell(*m_info);
        const std::string& heading = cell || mail.type == mailType::officerApplication ? mail.title : mail.senderName;
        if (!heading.empty()) setTitleName(resizeString(heading, 28));
        if (cell) m_column.add(cell);
        else addBody(mail.showContent, !mail.isConversation());
        if (mail.type == mailType::allianceLine) m_nameText->setString(mail.senderWithTag() + lang("105589"));

        Rewards rewards = mailRewardsOf(mail.rewardId);
        std::ranges::reverse(rewards);
        // Its gold was paid when it was sent.
        if (const size_t bar = mail.contents.find('|'); mail.type == mailType::present && bar != std::string::npos)
            rewards.insert(rewards.begin(), {Reward::kGold, 0, mailRewardsOf(mail.contents.substr(bar + 1) + "|")[0].count});
        addRewards(rewards);
        addButtons(actions());
        if (mail.share) addButtons({m_shareBtn});
    }

    std::vector<ControlButton*> actions() {
        const MailInfo& mail = *m_info;
        if (mail.type == mailType::officerApplication && mail.rewardStatus == 0) return {m_refBtn, m_agreeBtn};
        std::vector<ControlButton*> buttons;
        if (isFromLord()) buttons.push_back(m_blockBtn);
        if (mail.holdsReward()) buttons.push_back(m_rewardBtn);
        if (mail.like == 1) buttons.push_back(m_likeBtn);
        if (isFromLord() || (mail.type == mailType::studio && mail.reply == 1)) buttons.push_back(m_replyBtn);
        if (chatShieldInfo().isShield(mail.fromUid)) {
            m_blockBtn->setEnabled(false);
            CCCommonUtils::setButtonTitle(m_blockBtn, lang("101219"));
        }
        return buttons;
    }

    void onRewardClick() { claim(m_rewardBtn); }

    // What it holds is collected first.
    void onDeleteClick() override {
        if (m_info->save) return toast("105575");
        if (!m_info->holdsReward()) return LetterWindow::onDeleteClick();
        ask("105570", [this] {
            mails().collect(*m_info)->busy(m_deleteBtn)->then(this, [this] {
                onShown();
                deleteNow();
            });
        });
    }

    void onReplyClick() {
        if (isFromLord()) return mails().openMailDialogViewFirst(m_info->senderName, m_info->fromUid);
        game().platformCollectUserInfo(player().uid, player().name, std::to_string(player().level));
        askSupport();
    }

    void onBlockClick() {
        askText(lang("105313", m_info->senderName), [this] {
            (new ChatLockCommand(m_info->fromUid))->busy(m_blockBtn)->then(this, [this] { closeSelf(); })->sendAndRelease();
        });
    }

    void onFbLikeClick() {
        data().supportViewOpened = true;
        FBUtilies::fbLike();
    }

    void onShareBtnClick() {
        const bool ofThrone = data().getRand(0, 10000) % 2;
        FBUtilies::fbPublishFeedDialog(sharing::kPostName,
                                       lang(ofThrone ? "110147" : "110146"),
                                       ofThrone ? lang("110158") : lang("110157", player().name, player().serverId),
                                       service::text("feedLink"),
                                       service::text("feedPictureBase") + "/King_Feed_1.png",
                                       1,
                                       "");
    }

    void onAgreeBtnClick() { answerApplication(AllianceProcessOfficalCommand::kAccept); }
    void onRefusedBtnClick() { answerApplication(AllianceProcessOfficalCommand::kRefuse); }
    void answerApplication(int operation) {
        CommandBase* request =
            new AllianceProcessOfficalCommand(m_info->allianceId, operation, m_info->officalType, m_info->fromUid, m_info->uid);
        request->then([mail = m_info](const Dictionary&) {
            mail->rewardStatus = 1;
            ChatServiceNative::setMailRewardStatus(mail->uid);
        });
        request->withSpinner()->then(this, [this] { closeSelf(); })->sendAndRelease();
    }

    CCSafeObject<ControlButton> m_blockBtn, m_rewardBtn, m_replyBtn, m_likeBtn, m_shareBtn, m_agreeBtn, m_refBtn;
};

class MailAnnouncePopUp : public LetterWindow {
public:
    static MailAnnouncePopUp* create(MailInfo& mail) { return make<MailAnnouncePopUp>(mail); }
    using LetterWindow::init;
    bool init(MailInfo& mail) { return loadFor(mail, "MailAnnounce"); }

private:
    BIND_ALL(m_rewardTitleText, m_tipText, m_updateBtn, m_questionBtn, onUpdateBtnClick, onQuestionBtnClick);
    bool needsUpdate() const { return CCCommonUtils::checkIsUpdate(m_info->version); }

    void fillColumn() override {
        setTitleName(lang("102996"));
        m_nameText->setString(lang("114107", m_info->version));
        m_titleText->setString(lang("114108"));
        addBody(m_info->showContent);
        if (!m_info->rewardId.empty()) m_column.add(m_rewardTitleText);
        addRewards(mailRewardsOf(m_info->rewardId));
        if (needsUpdate() && m_info->holdsReward()) m_column.add(m_tipText);

        std::vector<ControlButton*> buttons;
        if (needsUpdate() || m_info->holdsReward()) buttons.push_back(m_updateBtn);
        if (m_info->reply == 1) buttons.push_back(m_questionBtn);
        CCCommonUtils::setButtonTitle(m_updateBtn, lang(needsUpdate() ? "102999" : "105572"));
        addButtons(buttons);
    }

    void onUpdateBtnClick() {
        if (needsUpdate()) return game().updateVersion();
        sounds().playEffects("ui_reward");
        claim(m_updateBtn);
    }
    void onQuestionBtnClick() { askSupport(); }

    CCSafeObject<CCLabelVQ> m_rewardTitleText, m_tipText;
    CCSafeObject<ControlButton> m_updateBtn, m_questionBtn;
};

class MailGiftReadPopUpView : public LetterWindow {
public:
    static MailGiftReadPopUpView* create(MailInfo& mail) { return make<MailGiftReadPopUpView>(mail); }
    using LetterWindow::init;
    bool init(MailInfo& mail) { return loadFor(mail, "MailGiftReadView"); }

private:
    BIND_ALL(m_rewardNode, m_giftNode, m_rewardTitle, m_rewardDesc, m_rewardBtn, m_thanksBtn, onRewardClick, onThanksClick);

    void fillColumn() override {
        addBody(m_info->showContent, false);
        if (const Rewards gifts = mailRewardsOf(m_info->rewardId); !gifts.empty() && gifts[0].count > 0) {
            ItemCell::in(m_giftNode, gifts[0], 112, {.tip = false, .gray = !m_info->holdsReward()});
            m_rewardTitle->setString(rewardName(gifts[0]));
            m_rewardDesc->setString(rewardDescription(gifts[0]));
            centreBlock({m_rewardTitle, m_rewardDesc});
            m_column.add(m_rewardNode);
        }
        if (m_info->holdsReward()) addButtons({m_rewardBtn});
        else if (m_info->deal != 1) addButtons({m_thanksBtn});
    }

    void onRewardClick() { claim(m_rewardBtn); }
    void onThanksClick() { openPanel(makeMailWriter(m_info->senderName, "", m_info->uid)); }

    CCSafeObject<Node> m_rewardNode, m_giftNode;
    CCSafeObject<CCLabelVQ> m_rewardTitle, m_rewardDesc;
    CCSafeObject<ControlButton> m_rewardBtn, m_thanksBtn;
};

PopupBaseView* makeMailReader(MailInfo& mail) { return MailReadPopUpView::create(mail); }
PopupBaseView* makeAnnouncement(MailInfo& mail) { return MailAnnouncePopUp::create(mail); }
PopupBaseView* makeGiftReader(MailInfo& mail) { return MailGiftReadPopUpView::create(mail); }
