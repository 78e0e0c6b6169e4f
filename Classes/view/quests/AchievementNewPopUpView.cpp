// The short list of quests, for servers without groups: the recommended one and three more, of which one at a time shows what it pays.
// The recommended one does so apart from them, and begins folded.
// And the note that tells of a finished quest.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "engine/base/convert.h"
#include "questKit.h"
#include "questWindows.h"
#include "quests.h"
#include "records/quests/notices.h"
#include "view/tutorial/tutorial.h"

namespace {
constexpr size_t kShown = 3;
constexpr int kNone = -2, kRecommended = -1;
int openLine = kNone;  // for as long as the game runs; by place, whatever quest has it

bool hasWayOut(const QuestInfo& quest) { return quest.state == QuestInfo::kOpen && leadsOutside(quest); }
}

static void claim(QuestInfo& quest, Node* busyOver = nullptr) {
    if (hasWayOut(quest)) return void(goToQuestTarget(&quest));
    if (quests().gettingReward) return;
    constexpr std::pair<std::string_view, int> falling[] = {{"wood", 0}, {"stone", 1}, {"iron", 2}, {"food", 3}, {"gold", 5}};
    for (auto [name, kind] : falling)
        if (quest.rewardshow == name) postNotification(notice::rewardDropped, Integer::create(kind));
    quests().getReward(quest.id, true, busyOver);
    tellGuide("AC_reward");
}

class AchievementDetailPopUpView : public LayoutCell<AchievementDetailPopUpView> {
public:
    static constexpr float kHeight = 250;
    bool init() override { return load("AchievementInfoPopUpView", {itemIcons()}); }
    void setData(CCSafeObject<QuestInfo> quest) {
        m_quest = quest;
        m_descTxt->setString(quest->getTargetText());
        RewardGrid::in(m_rewardListNode, quest->reward, {.size = 92, .item = {.named = true}});
    }

private:
    BIND_ALL(m_descTxt, m_rewardListNode, onRewardBtnClick);
    void onRewardBtnClick() {  // of layouts that have such a button
        claim(*m_quest);
        popups().goBackPopupView();
    }
    CCSafeObject<QuestInfo> m_quest;
    CCSafeObject<CCLabelVQ> m_descTxt;
    CCSafeObject<Node> m_rewardListNode;
};

class AchievementNewTaskCell : public LayoutCell<AchievementNewTaskCell> {
public:
    static constexpr float kHeight = 140;
    bool init() override { return load("QuestNewCellTask", {dozizedo(22)}); }
    void setData(CCSafeObject<QuestInfo> quest, bool isOpen) {
        m_quest = quest;
        const bool isComplete = quest->state == QuestInfo::kComplete, hasButton = isComplete || hasWayOut(*quest);
        showQuestIcon(m_picHead, *quest, 82);
        m_titleTxt->setString(quest->getName());
        showQuestProgress(*quest, m_progressTxt, m_progress);
        m_btnReward->setVisible(hasButton);
        m_btnReward->setTitleForState(lang(isComplete ? "107516" : "2000214"), ControlState::normal);
        m_btnGoTo->setVisible(!hasButton);
        m_btnGoTo->setRotation(isOpen ? 0 : 270);
        m_descTxt->setVisible(!isOpen);
    }

private:
    BIND_ALL(m_picHead, m_titleTxt, m_descTxt, m_progress, m_progressTxt, m_btnReward, m_btnGoTo, onRewardBtnClick);
    void onRewardBtnClick() { claim(*m_quest, m_btnReward); }
    CCSafeObject<Node> m_picHead, m_progress, m_btnGoTo;
    CCSafeObject<CCLabelVQ> m_titleTxt, m_descTxt, m_progressTxt;
    CCSafeObject<ControlButton> m_btnReward;
    CCSafeObject<QuestInfo> m_quest;
};

class AchievementNewPopUpView : public QuestWindow {
public:
    static AchievementNewPopUpView* create() { return make<AchievementNewPopUpView>(); }
    bool init() override {
        if (!load("QuestViewNewCCB")) return false;
        m_list.make(m_listContainer, {640, AchievementNewTaskCell::kHeight}, [this](int row) {
            if (!m_list.cellAt<AchievementDetailPopUpView>(row)) fold(m_lines.at(row));  // there, a tap asks about a reward
        });
        return true;
    }

private:
    BIND_ALL(m_listContainer, m_noQuestText);

    void refresh() override {
        m_lines.clear();
        CCSafeObject<QuestInfo> next = quests().recommended();
        if (next) {
            addRow<QuestRecommendedCell>(kRecommended, next.get(), m_showsNext);
            addDetail(kRecommended, next, m_showsNext);
        }
        std::vector<CCSafeObject<QuestInfo>> listed;
        for (auto& [id, quest] : quests().currentQuests)
            if (quest->type == QuestInfo::kListed && quest->order2 > 0 && quest != next) listed.push_back(quest);
        std::ranges::stable_sort(listed, {}, [](auto& quest) { return std::pair(quest->state == QuestInfo::kOpen, quest->order2); });
        for (int line = 0; line < int(std::min(kShown, listed.size())); ++line) {
            addRow<AchievementNewTaskCell>(line, listed[line], line == openLine);
            addDetail(line, listed[line], line == openLine);
        }
        m_noQuestText->setVisible(listed.empty());
        m_list.show();
    }
    template <class Cell, class... Data> void addRow(int line, Data... data) {
        m_list.add<Cell>(Cell::kHeight, data...);
        m_lines.push_back(line);
    }
    void addDetail(int line, const CCSafeObject<QuestInfo>& quest, bool isOpen) {
        if (isOpen) addRow<AchievementDetailPopUpView>(line, quest);
    }
    void fold(int line) {
        if (line == kRecommended) m_showsNext = !m_showsNext;
        else openLine = line == openLine ? kNone : line;
        refresh();
        if (std::ranges::count(m_lines, line) > 1) showOpened(int(std::ranges::find(m_lines, line) - m_lines.begin()));
    }

    CCSafeObject<CCLabelVQ> m_noQuestText;
    std::vector<int> m_lines;  // by row
    bool m_showsNext = false;
};

PopupBaseView* openShortQuestList() { return asPanel(AchievementNewPopUpView::create()); }

// --- a finished quest

class AchieveFinishView : public PopupBaseView {
public:
    static AchieveFinishView* create(const std::string& id) { return make<AchieveFinishView>(id); }
    using PopupBaseView::init;
    bool init(const std::string& id) {
        if (!load("AchieveFinishView")) return false;
        m_id = id;
        hudRecord().mode = HudMode::overlay;
        hudRecord().back = false;
        m_btnOk->setTitleForState(lang("107516"), ControlState::normal);
        m_titleText->setString(lang("107502"));
        m_descTxt->setString(lang("107504"));
        if (QuestInfo* quest = quests().find(id)) {
            m_nameTxt->setString(lang("107503", quest->getName()));
            quest->finishShown = true;
        }
        return true;
    }

private:
    BIND_ALL(m_btnOk, m_titleText, m_nameTxt, m_descTxt, keypressedBtnOk, keyPressedBtnCancel);
    void keypressedBtnOk() {
        quests().getReward(m_id, false);
        leave();
    }
    void keyPressedBtnCancel() { leave(); }
    void leave() {
        const QuestInfo* quest = quests().find(m_id);
        closeSelf();
        if (quest && !quest->guide.empty()) startGuide(quest->guide);
    }
    std::string m_id;
    CCSafeObject<ControlButton> m_btnOk;
    CCSafeObject<CCLabelVQ> m_titleText, m_nameTxt, m_descTxt;
};

PopupBaseView* openFinishedQuest(const char* id) { return asDialog(AchieveFinishView::create(id)); }
