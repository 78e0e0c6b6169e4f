// Where to follow the game, its rating, likes and posts.
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalTextController.h"
#include "Ext/notices.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "commands/core/smallCommands.h"
#include "commands/social/GCMRewardCommand.h"
#include "controller/account/signIn.h"
#include "controller/core/GameController.h"
#include "controller/quests/QuestController.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/sharing.h"
#include "engine/base/convert.h"
#include "inviteParts.h"
#include "records/data.h"
#include "records/quests/notices.h"
#include "records/social/notices.h"
#include "social.h"
#include "socialWindows.h"
#include "view/kit/kit.h"

// --- the game's pages elsewhere

struct SocialPage {
    const char *address, *text, *icon;  // address: a service setting
};
// Cells know a page by its place here, and SocialBtnCell names two of them by number, so a new
// page belongs at the end or those numbers must move too.
constexpr SocialPage socialPages[] = {
    {"facebookPage", "101265", "icon_facebook.png"},
    {"twitterPage", "101266", "icon_Twitter.png"},
    {"youtubePage", "101267", "icon_youtube.png"},
    {"vkPage", "101297", "icon_vk_general.png"},
    {"cafePage", "", "social_kr.png"},
    {"googlePage", "101268", "icon_google.png"},
    {"forumPage", "101269", "icon_Halvex.png"},
};

class SocialBtnCell : public LayoutCell<SocialBtnCell> {
public:
    bool init() override { return load("SocialBtnCell"); }
    void setData(int entry) {
        // Places in socialPages: 3 is the entry with "vkPage", 4 the one with "cafePage".
        constexpr int kVk = 3, kCafe = 4;
        m_page = &socialPages[entry];
        const std::string language = LocalTextController::shared()->getLanguageFileName();
        // The café has no text key. Its line is written out here for "ko" and stays empty in other
        // languages.
        m_descTxt->setString(entry == kCafe ? language == "ko" ? "한국 유저 팬까페에 가입하세요！" : "" : lang(m_page->text));
        icon(m_icon, entry == kVk && language == "ru" ? "icon_vk_ru.png" : m_page->icon, 60);
    }
    // The address is looked up at the press, from the name of the setting in the table.
    void onGoBtnClick() { game().goTurntoUrl(service::text(m_page->address)); }

private:
    BIND_ALL(m_icon, m_descTxt, onGoBtnClick);
    // Points at the first entry until setData has run, so it isn't null at any time.
    const SocialPage* m_page = socialPages;
    CCSafeObject<Node> m_icon;
    CCSafeObject<CCLabelVQ> m_descTxt;
};

class SocialPopUpView : public PopupBaseView {
public:
    static SocialPopUpView* create() { return make<SocialPopUpView>(); }
    bool init() override {
        if (!load("SocialView")) return false;
        m_list.make(m_infoList, {m_infoList->getContentSize().width, 110});
        // Of the whole table only the first two entries are listed.
        m_list.show(std::vector<int>{0, 1});
        return true;
    }
    void onShown() override { setTitleName(lang("101264")); }
    void onRemoveAnimationPlayBack(bool animated) override {
        PopupBaseView::onRemoveAnimationPlayBack(animated);
        // Posted after the base class has done its part of the removal.
        postNotification(notice::windowRemoved, String::create("3"));
    }

private:
    BIND_ALL(m_infoList);
    CCSafeObject<Node> m_infoList;
    ListOf<SocialBtnCell> m_list;
};

PopupBaseView* openSocialPages() { return asPanel(SocialPopUpView::create()); }

// --- a rating, without a reward

class EvaluationView : public PopupBaseView {
public:
    static EvaluationView* create() { return make<EvaluationView>(); }
    bool init() override {
        if (!load("EvaluationView")) return false;
        closeOutside(m_touchNode, 10);
        return true;
    }
    void onNeverClick() {
        // Nobody waits for the answer: the switch is cleared here at once and the window closes.
        Request::make("grade.never.show")->silently()->sendAndRelease();
        data().scoreSwitch = false;
        closeSelf();
    }
    // Leaves scoreSwitch as it is, unlike the other two buttons.
    void onLaterClick() { closeSelf(); }
    void onRateClick() {
        game().updateVersion();
        data().scoreSwitch = false;
        closeSelf();
    }

private:
    BIND_ALL(m_touchNode, onNeverClick, onLaterClick, onRateClick);
    CCSafeObject<Node> m_touchNode;
};

PopupBaseView* openRatingPrompt() { return asDialog(EvaluationView::create()); }

// --- the two tasks: the player goes to the page, comes back, and is rewarded

struct OutsideTask {
    const char *quest, *title, *text, *go, *claim;
    int platform;  // of "praise.receive"
};
// Both tasks run through the same window and the same code; what differs between them stands here,
// apart from the flags in data() and the way to the page.
constexpr OutsideTask rateTask{"2900101", "2000212", "2000213", "113994", "107516", 1},
    likeTask{"2900102", "2000285", "2000300", "101270", "107516", 2};

// One window for either task. Going closes it and sets a flag in data(); when it is opened again,
// onShown sees the flag and waits a moment for the server. Each change of quests leads to refresh,
// except the claim of this very quest, which leads to finish.
class FiveStarTaskView : public PopupBaseView {
public:
    static FiveStarTaskView* create(bool likes) { return make<FiveStarTaskView>(likes); }
    using PopupBaseView::init;
    bool init(bool likes) {
        if (!load("FiveStarTask")) return false;
        // Must be set before the first task(), which chooses by it.
        m_likes = likes;
        closeOutside(m_touchNode);
        m_titleLabel->setString(lang(task().title));
        m_infoLabel->setString(lang(task().text));
        CCCommonUtils::setButtonTitle(m_goBtn, lang(task().go));
        CCCommonUtils::setButtonTitle(m_rewardBtn, lang(task().claim));
        if (likes) icon(m_logoNode, "icon_facebook.png", 72);
        const auto numbers = [](const char* key) { return CCCommonUtils::splitString(CCCommonUtils::getPropById("1602500", key), "|"); };
        const std::vector<std::string> items = numbers("item"), counts = numbers("num");
        Rewards rewards;
        // Items and counts belong together by their place, so the shorter list sets the end:
        // "1|2|3" with "10|20" gives two rewards. More than five are not shown.
        for (size_t i = 0; i < std::min<size_t>({items.size(), counts.size(), 5}); ++i)
            rewards.push_back(Reward::item(toInt(items[i]), toInt(counts[i])));
        RewardGrid::in(m_rewardNode, rewards, {.size = 84, .centred = true, .item = {.named = true}});
        m_observers.onAny(notice::questsChanged, [this](Ref* claimed) {
            // The notice may carry something else or nothing; the cast then gives null, and the
            // window only refreshes.
            const auto* quest = dynamic_cast<QuestInfo*>(claimed);
            quest && quest->id == task().quest ? finish() : refresh();
        });
        return true;
    }
    void onShown() override {
        constexpr float kLongest = 3;
        // Must come first, because the next line reads the state of the button that it sets. A
        // quest that is complete or taken has the button off and needs no waiting.
        refresh();
        if (!m_goBtn->isEnabled() || !(m_likes ? data().likeTaskOpened : data().rateTaskOpened)) return;
        // He is back from the page: the server is about to say so.
        m_busy.show(m_touchNode);
        // If the server stays silent, the busy sign goes after three seconds and he can press
        // again. An earlier answer hides it through refresh.
        m_patience.once(kLongest, [this] { m_busy.hide(); });
    }

    void onGoClick() {
        // Copied before closeSelf, so that nothing after it has to read a member of a window that
        // may be gone.
        const bool likes = m_likes;
        closeSelf();
        (likes ? data().likeTaskOpened : data().rateTaskOpened) = true;
        visitForTask(likes);
    }
    // The window doesn't close here. That waits for the notice with the claimed quest, which calls
    // finish.
    void onRewardClick() { quests().getReward(task().quest, true, m_rewardBtn); }

private:
    BIND_ALL(m_titleLabel, m_infoLabel, m_goBtn, m_rewardBtn, m_rewardNode, m_logoNode, m_touchNode, onGoClick, onRewardClick);
    const OutsideTask& task() const { return m_likes ? likeTask : rateTask; }

    void refresh() {
        const auto quest = quests().currentQuests.find(task().quest);
        // A quest that isn't among the current ones counts as taken, which turns both buttons off.
        const int state = quest == quests().currentQuests.end() ? QuestInfo::kTaken : quest->second->state;
        m_goBtn->setEnabled(state == QuestInfo::kOpen);
        m_rewardBtn->setEnabled(state == QuestInfo::kComplete);
        // Any state but open means the waiting in onShown has its answer.
        if (state != QuestInfo::kOpen) m_busy.hide();
    }
    void finish() {
        (m_likes ? data().likeTaskRewarded : data().rateTaskRewarded) = true;
        tellGuide("AC_reward");
        closeSelf();
    }

    bool m_likes = false;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_infoLabel;
    CCSafeObject<ControlButton> m_goBtn, m_rewardBtn;
    CCSafeObject<Node> m_rewardNode, m_logoNode, m_touchNode;
    Busy m_busy;
    Timer m_patience{this};
    Observers m_observers{this};
};

PopupBaseView* makeRatingTask(bool likes) { return FiveStarTaskView::create(likes); }

// Serves the task window and the prompt for likes alike. The server is told before the player
// leaves for the page, as the reward hangs on its word about the quest.
void visitForTask(bool likes) {
    data().supportViewOpened = true;  // however long he is there, he comes back to his reward
    Request::make("praise.receive")->with("platforom", (likes ? likeTask : rateTask).platform)->silently()->sendAndRelease();
    // Likes end here, so the mark about commenting below is set for the rating alone.
    if (likes) return game().gotoFaceBookLike();
    settings().setBoolForKey("is.finished.commenting", true);
    // Written out before the player is sent away from the game.
    settings().flush();
    game().updateVersion();
}

// --- a word about the game's page

class FacebookLikeView : public PopupBaseView {
public:
    static FacebookLikeView* create() { return make<FacebookLikeView>(); }
    bool init() override {
        if (!load("FacebookLikeView")) return false;
        closeOutside(m_touchNode);
        return true;
    }
    void onGoClick() {
        // The window goes first; visitForTask is a free function and needs nothing from it.
        closeSelf();
        visitForTask(true);
    }

private:
    BIND_ALL(m_touchNode, onGoClick);
    CCSafeObject<Node> m_touchNode;
};

PopupBaseView* openLikePrompt() { return asDialog(FacebookLikeView::create()); }

// --- a post about the game, for silver

class ShareView : public PopupBaseView {
public:
    static ShareView* create() { return make<ShareView>(); }
    bool init() override {
        constexpr int kSilver = 1000;
        if (!load("ShareView")) return false;
        ItemCell::in(m_rewardNode, {Reward::kSilver, 0, kSilver}, 110);
        // The reward is asked for only when the network reports the post as sent, not at the
        // press. The count in data() rises at once, without waiting for the server's reply.
        m_observers.on(notice::networkPostSent, [this] {
            (new GCMRewardCommand)->with("actId", "0")->sendAndRelease();
            ++data().feedCount;
            closeSelf();
        });
        return true;
    }
    void onExit() override {
        // Opening doesn't set this flag here, but it is cleared whenever the window goes.
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }
    void onCloseClick() { closeSelf(); }
    void onRewardClick() {
        if (!FBUtilies::fbIsLogin()) return signIn(accountKind("fb"), this, [](const OutsideAccount&) {});  // and he presses again
        // Only opens the network's dialog; whether he really posts is learned from
        // networkPostSent.
        FBUtilies::fbPublishFeedDialog(sharing::kPostName,
                                       lang("101214"),
                                       lang("101215"),
                                       data().updateDownloadUrl,
                                       service::text("feedPictureBase") + "/gameicon200.png",
                                       0,
                                       "");
    }

private:
    BIND_ALL(m_rewardNode, onCloseClick, onRewardClick);
    CCSafeObject<Node> m_rewardNode;
    Observers m_observers{this};
};

PopupBaseView* openShareReward() { return asDialog(ShareView::create()); }

// --- the player's own link

class BranchInviteView : public PopupBaseView {
public:
    static BranchInviteView* create() { return make<BranchInviteView>(); }
    bool init() override {
        if (!load("BranchInviteView")) return false;
        m_desc->setString(lang("invite_link_rules", "\n"));
        // The link may arrive long after the window has opened; until then the copy button is off.
        m_observers.on(notice::inviteLinkCame, [this] { refresh(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("105037"));
        // Asked for before refresh, so a link that is ready at once is already shown in the first
        // drawing.
        sharing::prepareLink();
        refresh();
    }
    void onCopyBtnClick() {
        // Copies the link itself and not the label's text, which inLines has changed for display.
        CCDevice::clipboardSetText(sharing::link());
        toast("105078");
    }

private:
    BIND_ALL(m_linkUrl, m_desc, m_copyBtn, onCopyBtnClick);
    void refresh() {
        sharing::keepLink();
        m_linkUrl->setString(inLines(sharing::link()));
        m_copyBtn->setEnabled(!sharing::link().empty());
    }
    CCSafeObject<CCLabelVQ> m_linkUrl, m_desc;
    CCSafeObject<ControlButton> m_copyBtn;
    Observers m_observers{this};
};

PopupBaseView* openShareLink() { return asPanel(BranchInviteView::create()); }
