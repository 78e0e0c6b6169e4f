// The window of quests: the recommended one, the first that is finished, and four groups of open ones.
#include "Ext/GUI/PopupViewController.h"
#include "questKit.h"
#include "questWindows.h"
#include "quests.h"
#include "records/quests/notices.h"

namespace {
constexpr int kGroups = 4;
constexpr size_t kLines = 5;  // of a group
constexpr struct {
    const char *title, *picture;
} groups[kGroups] = {
    {"170644", "u_Task/u_TaskCell_build.png"},
    {"170640", "u_Task/u_TaskCell_technology.png"},
    {"171301", "u_Task/u_TaskCell_war.png"},
    {"171302", "u_Task/u_TaskCell_development.png"},
};
bool isFolded[kGroups];  // for as long as the game runs
}

class QuestTmpCell : public LayoutCell<QuestTmpCell> {
public:
    static constexpr float kHeight = 74;
    bool init() override { return load("QuestTmpCell"); }
    void setData(int group, int count) {
        m_titleTxt->setString(lang(groups[group].title));
        m_countTxt->setString(CC_ITOA(count));
        icon(m_sprPicNode, groups[group].picture, 52);
        m_arrowSpr->setVisible(count > 0);
        m_arrowSpr->setRotation(isFolded[group] ? 270 : 0);
    }

private:
    BIND_ALL(m_titleTxt, m_countTxt, m_sprPicNode, m_arrowSpr);
    CCSafeObject<CCLabelVQ> m_titleTxt, m_countTxt;
    CCSafeObject<Node> m_sprPicNode, m_arrowSpr;
};

class QuestInfoCell : public LayoutCell<QuestInfoCell> {
public:
    static constexpr float kHeight = 66;
    bool init() override { return load("QuestInfoCell", {dozizedo(22)}); }
    void setData(CCSafeObject<QuestInfo> quest) {
        m_descTxt->setString(quest->getName());
        showQuestProgress(*quest, m_numText);
        showQuestIcon(m_picNode, *quest, 46);
    }

private:
    BIND_ALL(m_picNode, m_descTxt, m_numText);
    CCSafeObject<Node> m_picNode;
    CCSafeObject<CCLabelVQ> m_descTxt, m_numText;
};

class QuestFinishedCell : public LayoutCell<QuestFinishedCell> {
public:
    static constexpr float kHeight = 86;
    bool init() override { return load("QuestFinishedCell", {dozizedo(22)}); }
    void setData(CCSafeObject<QuestInfo> quest) {
        m_quest = quest;
        m_finishedTxt->setString(quest->getName());
        showQuestIcon(m_finishIcon, *quest, 58);
    }

private:
    BIND_ALL(m_finishIcon, m_finishedTxt, m_FinishBtn, onFinishBtnClick);
    void onFinishBtnClick() {
        if (!quests().gettingReward) quests().getReward(m_quest->id, false, m_FinishBtn);
    }
    CCSafeObject<Node> m_finishIcon;
    CCSafeObject<CCLabelVQ> m_finishedTxt;
    CCSafeObject<ControlButton> m_FinishBtn;
    CCSafeObject<QuestInfo> m_quest;
};

class QuestNewPopUpView : public QuestWindow {
public:
    static QuestNewPopUpView* create() { return make<QuestNewPopUpView>(); }
    bool init() override {
        if (!load("QuestTaskView", {itemIcons()})) return false;
        m_list.make(m_listContainer, {640, QuestTmpCell::kHeight}, [this](int row) {
            const auto tapped = m_taps.at(row);  // it may make new ones
            tapped();
        });
        return true;
    }

private:
    BIND_ALL(m_listContainer);

    template <class Cell, class... Data> void addRow(std::function<void()> tapped, Data... data) {
        m_list.add<Cell>(Cell::kHeight, data...);
        m_taps.push_back(std::move(tapped));
    }
    void addQuest(const CCSafeObject<QuestInfo>& quest) {
        addRow<QuestInfoCell>([quest] { openQuestRewards(*quest); }, quest);
    }

    void refresh() override {
        m_taps.clear();
        if (CCSafeObject<QuestInfo> next = quests().recommended())
            addRow<QuestRecommendedCell>([next] { openQuestRewards(*next); }, next.get());
        std::vector<CCSafeObject<QuestInfo>> open[kGroups], finished;
        for (auto& [id, quest] : quests().currentQuests) {
            if (quest->type != QuestInfo::kListed || quest->order2 <= 0 || quest->kind < 1 || quest->kind > kGroups) continue;
            if (quest->state == QuestInfo::kComplete) finished.push_back(quest);
            else if (quest->state == QuestInfo::kOpen) open[quest->kind - 1].push_back(quest);
        }
        if (!finished.empty()) addRow<QuestFinishedCell>([quest = finished[0]] { openQuestRewards(*quest); }, finished[0]);
        for (int group = 0; group < kGroups; ++group) {
            const auto& lines = open[group];
            const int heading = int(m_taps.size());
            addRow<QuestTmpCell>(
                [this, group, heading, isEmpty = lines.empty()] { fold(group, heading, isEmpty); }, group, int(lines.size()));
            for (size_t line = 0; !isFolded[group] && line < std::min(kLines, lines.size()); ++line) addQuest(lines[line]);
        }
        m_list.show();
    }

    void fold(int group, int heading, bool isEmpty) {
        if (isEmpty) return toast("171396");
        isFolded[group] = !isFolded[group];
        refresh();
        if (!isFolded[group]) showOpened(heading);
    }

    std::vector<std::function<void()>> m_taps;  // by row
};

// --- what a quest pays

class QuestRewardPopView : public PopupBaseView {
public:
    static QuestRewardPopView* create(const QuestInfo* quest) { return make<QuestRewardPopView>(quest); }
    using PopupBaseView::init;
    bool init(const QuestInfo* quest) {
        if (!load("QuestRewardView", {itemIcons()})) return false;
        closeOutside(m_newClickArea);
        m_nameTxt->setString(quest->getName());
        m_targetTxt->setString(quest->getTargetText());
        m_list.make(m_listContainer, {568, 72});
        m_list.show(quest->reward);
        m_id = quest->id;
        m_observers.on(notice::questsChanged, [this] { showState(); });
        return true;
    }
    void onShown() override { showState(); }

private:
    BIND_ALL(m_newClickArea, m_nameTxt, m_targetTxt, m_progress, m_progressTxt, m_listContainer, m_goBtn, onGoClick, onCloseClick);
    void onCloseClick() { closeSelf(); }
    void showState() {
        const QuestInfo* quest = quests().find(m_id);  // a login makes them anew
        if (quest) showQuestProgress(*quest, m_progressTxt, m_progress);
        m_goBtn->setVisible(quest && quest->state == QuestInfo::kOpen);
    }
    void onGoClick() {
        const std::string id = m_id;
        closeAllWindows();
        goToQuestTarget(quests().find(id));
    }
    std::string m_id;
    Observers m_observers{this};
    CCSafeObject<ControlButton> m_goBtn;
    CCSafeObject<Node> m_newClickArea, m_progress, m_listContainer;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_targetTxt, m_progressTxt;
    ListOf<RewardRow> m_list;
};

void openQuestRewards(const QuestInfo& quest) { openDialog(QuestRewardPopView::create(&quest)); }

PopupBaseView* openQuestGroups() { return asPanel(QuestNewPopUpView::create()); }
