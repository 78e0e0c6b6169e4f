// The running chapter: its tasks, what each pays, and what the whole brings.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/utils/written.h"
#include "engine/base/log.h"
#include "questKit.h"
#include "quests.h"
#include "records/quests/notices.h"
#include "view/hud/UIComponent.h"

namespace {
constexpr float kRowHeight = 70;
constexpr int kMostRows = 5;
}

class FreeTaskChapterCell : public LayoutCell<FreeTaskChapterCell> {
public:
    bool init() override { return load("ChapterTaskCell", {itemIcons()}); }
    void setData(CCSafeObject<QuestInfo> task) {
        m_task = task;
        m_introLabel->setString(task->getName());
        m_iconNode->removeAllChildren();
        m_expLabel->setString("");
        if (!task->reward.empty()) {
            icon(m_iconNode, rewardPicture(task->reward[0]), 44);
            m_expLabel->setString(written::brief(std::max(1LL, task->reward[0].count)));
        }
        showState(task->state);
    }
    Node* guideButton() const {
        return m_btnGoBuy->isVisible() ? m_btnGoBuy.get() : m_receiveBtn->isVisible() ? m_receiveBtn.get() : nullptr;
    }

private:
    BIND_ALL(m_introLabel, m_expLabel, m_receivedLabel, m_hasGet, m_iconNode, m_btnGoBuy, m_receiveBtn, onGoToPayClick, onReceiveClick);

    void showState(int state) {
        m_btnGoBuy->setVisible(state == QuestInfo::kOpen);
        m_receiveBtn->setVisible(state == QuestInfo::kComplete);
        m_receivedLabel->setVisible(state == QuestInfo::kTaken);
        m_hasGet->setVisible(state == QuestInfo::kTaken);
    }

    void onGoToPayClick() {
        if (quests().gettingReward || m_task->isDone()) return;
        constexpr int kAllianceButton = 0;
        const CCSafeObject<QuestInfo> task = m_task;
        closeAllWindows();
        UIComponent* hud = UIComponent::getInstance();
        if (task->id == "2105002" && hud) hud->onMoveAndPlay(kAllianceButton);
        else goToQuestTarget(task);
        tellGuide("FreeTaskChapterView_" + task->id);
    }

    void onReceiveClick() {
        if (quests().gettingReward) return;
        if (quests().chapterRewarding) return logInfo("a chapter's reward is still in the air");
        showState(QuestInfo::kTaken);  // a refusal puts the button back
        quests().getReward(m_task->id, false);
        postNotification("checkRewardFly", String::create(m_task->id));
        tellGuide("AC_reward");
    }

    CCSafeObject<CCLabelVQ> m_introLabel, m_expLabel, m_receivedLabel;
    CCSafeObject<Node> m_hasGet, m_iconNode;
    CCSafeObject<ControlButton> m_btnGoBuy, m_receiveBtn;
    CCSafeObject<QuestInfo> m_task;
};

class TaskChapterView_New : public PopupBaseView {
public:
    static TaskChapterView_New* create() { return make<TaskChapterView_New>(); }
    bool init() override {
        if (!load("ChapterTaskPopUp", {itemIcons()})) return false;
        quests().chapterRewarding = false;
        m_targetLabel->setString(lang("83000001"));
        m_targetLabel2->setString(lang("83000002"));
        closeOutside(m_touchSprite);
        m_observers.on({notice::chapterStageChanged, notice::chapterTasksMoved, notice::questsChanged}, [this] { refresh(); });
        m_observers.on("checkRewardFly", [this](String* id) { flyReward(id->str()); });
        return true;
    }
    void onShown() override { refresh(); }
    Node* getGuideNode(const std::string& name) {
        auto* first = name == "main" ? m_list.cellAt(0) : nullptr;
        if (!first) return nullptr;
        Node* button = first->guideButton();
        return button ? button : m_getBtn;  // all that is left to claim is the chapter's own reward
    }

private:
    BIND_ALL(m_touchSprite, m_titleLabel, m_tipsLabel, m_tipsLabel2, m_chapterTitleNode, m_targetLabel, m_targetLabel2, m_listNode,
             m_chapterRewardNode, m_cellNode, m_getBtn, m_tipsNode, m_collectNode, onGetClick, onCloseClick);

    void refresh() {
        // What can be claimed comes first, what is claimed last.
        std::vector<CCSafeObject<QuestInfo>> tasks = quests().chapterTasks;
        constexpr int places[] = {1, 0, 2};
        std::ranges::stable_sort(tasks, {}, [&](auto& task) { return std::pair(places[std::clamp(task->state, 0, 2)], task->order); });
        const bool waits = quests().inChapter && !quests().hasNextChapter;
        for (Node* block : {m_chapterRewardNode, m_chapterTitleNode}) block->setVisible(!waits);
        m_tipsNode->setVisible(waits);
        layOut(waits ? 1 : std::clamp(int(tasks.size()), 1, kMostRows));
        m_list.show(tasks);
        m_getBtn->setEnabled(quests().canClaimChapter());
        RewardGrid::in(m_cellNode, quests().chapterReward, {.size = 84, .centred = true, .oneLine = true});
        showTexts();
    }

    void layOut(int rows) {
        if (m_rows == rows) return;
        m_rows = rows;
        resizeOnPlate(m_touchSprite, m_listNode, float(rows) * kRowHeight);
        m_list.make(m_listNode, {m_listNode->getContentSize().width, kRowHeight});
    }

    void showTexts() {
        const std::string id = quests().chapterId.empty() ? "1" : quests().chapterId;
        const Dictionary* record = quests().chapterRecord(id);
        if (!record) return;
        const std::string opens = lang("83000003", record->getString("base_lv"));
        m_titleLabel->setString(lang("83300058", id) + "  " + lang(record->getString("name")));
        m_tipsLabel->setString(lang(record->getString("description")));
        m_tipsLabel2->setString(quests().hasNextChapter ? "" : opens);
    }

    // --- what a task pays, over the window

    void flyReward(const std::string& id) {
        if (std::ranges::none_of(quests().chapterTasks, [&](auto& task) { return task->id == id; })) return;
        quests().chapterRewarding = HudEffects::flyReward(id, m_collectNode);
        if (quests().chapterRewarding) m_landing.once(1.2f, [] { quests().chapterRewarding = false; });
    }

    void onGetClick() {
        if (quests().chapterRewarding) return logInfo("a chapter's reward is still in the air");
        quests().claimChapter();
        closeSelf();
    }
    void onCloseClick() { closeSelf(); }
    void onRemoveAnimationPlayBack(bool flag) override {
        PopupBaseView::onRemoveAnimationPlayBack(flag);
        quests().chapterRewarding = false;
    }

    CCSafeObject<Node> m_touchSprite, m_listNode, m_cellNode, m_chapterTitleNode, m_chapterRewardNode, m_tipsNode, m_collectNode;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_tipsLabel, m_tipsLabel2, m_targetLabel, m_targetLabel2;
    CCSafeObject<ControlButton> m_getBtn;
    ListOf<FreeTaskChapterCell> m_list;
    int m_rows = 0;
    Timer m_landing{this};
    Observers m_observers{this};
};

PopupBaseView* openChapter() { return asDialog(TaskChapterView_New::create()); }

Node* questGuideNode(PopupBaseView* window, const std::string& name) {
    if (auto* chapter = dynamic_cast<TaskChapterView_New*>(window)) return chapter->getGuideNode(name);
    auto* quests = dynamic_cast<QuestWindow*>(window);
    return quests ? quests->getGuideNode(name) : nullptr;
}
