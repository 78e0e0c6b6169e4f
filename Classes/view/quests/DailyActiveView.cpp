// The day's tasks: a bar of points with crates along it, and below it a card for each task.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/platform/SoundController.h"
#include "controller/quests/DailyActiveController.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "questWindows.h"
#include "quests.h"
#include "records/data.h"
#include "records/quests/notices.h"
#include "view/kit/kit.h"

namespace {

// --- a crate

class DailyActiveBoxInfoView : public PopupBaseView {
public:
    static DailyActiveBoxInfoView* create(int points) { return make<DailyActiveBoxInfoView>(points); }
    using PopupBaseView::init;
    bool init(int points) {
        if (!dailyTasks().boxes.contains(points) || !load("DailyActiveBoxInfoView", {itemIcons()})) return false;
        m_points = points;
        closeOutside(m_touchNode);
        m_list.make(m_listNode, {520, 72}, nullptr, {.plate = m_touchNode});
        initBoxInfo();
        m_observers.on(notice::dailyBoxesCame, [this] { initBoxInfo(); });
        return true;
    }

private:
    BIND_ALL(m_listNode, m_touchNode, m_particleNode1, m_particleNode2, m_titleTTF, m_okBtn, onOkClick);
    const DailyActiveBoxInfo& box() const { return dailyTasks().boxes[m_points]; }
    void initBoxInfo() {
        const int number = int(std::distance(dailyTasks().boxes.begin(), dailyTasks().boxes.find(m_points))) + 1;
        const bool isReady = box().state == DailyActiveBoxInfo::kReady, isTaken = box().state == DailyActiveBoxInfo::kTaken;
        m_titleTTF->setString(isTaken ? lang("133109") : lang("133267", number));
        CCCommonUtils::setButtonTitle(m_okBtn, lang(isReady ? "137403" : isTaken ? "101312" : "133268"));
        m_okBtn->setEnabled(isReady || isTaken);
        m_list.show(box().info);
        if (isReady && !std::exchange(m_celebrates, true)) celebrate();
    }
    void celebrate() {
        ParticleController::burst(m_particleNode1, "DailyActivity_", 3, {}, 0, false);
        for (int i = 4; i <= 6; ++i)
            if (Node* effect = ParticleController::createParticle(fmt::format("DailyActivity_{}", i))) m_particleNode2->addChild(effect);
        sounds().playEffects("daily_active_effect");
        m_fireworks.every(0.2f, [this, left = 6]() mutable {
            const Size screen = getContentSize();
            ParticleController::burst(
                this, "Fireworks_", 4, {float(randomInt(0, int(screen.width))), float(randomInt(0, int(screen.height)))});
            if (--left == 0) m_fireworks.stop();
        });
    }
    void onOkClick() {
        if (box().state == DailyActiveBoxInfo::kReady) dailyTasks().getBoxReward(m_points)->sendAndRelease();
        closeSelf();
    }
    int m_points = 0;
    bool m_celebrates = false;
    CCSafeObject<Node> m_listNode, m_touchNode, m_particleNode1, m_particleNode2;
    CCSafeObject<CCLabelVQ> m_titleTTF;
    CCSafeObject<ControlButton> m_okBtn;
    ListOf<RewardRow> m_list;
    Timer m_fireworks{this};
    Observers m_observers{this};
};

class DailyActiveBoxInfoCell : public Node, public LayoutView {
public:
    static DailyActiveBoxInfoCell* create(int points) { return make<DailyActiveBoxInfoCell>(points); }
    using Node::init;
    bool init(int points) {
        if (!load("DailyActiveBoxInfoCell")) return false;
        setName(fmt::format("activity crate {}", points));
        m_points = points;
        m_pointTTF->setString(written::count(points));
        TapArea::over(this, [this] {
            const auto box = dailyTasks().boxes.find(m_points);
            if (box == dailyTasks().boxes.end()) return;  // the list is on its way
            if (box->second.state == DailyActiveBoxInfo::kTaken) toast("133192");
            else openDialog(DailyActiveBoxInfoView::create(m_points));
        });
        m_observers.on(notice::dailyBoxesCame, [this] { updateInfo(); });
        updateInfo();
        return true;
    }

private:
    BIND_ALL(m_particleNode, m_rewardSp, m_pointTTF);
    void updateInfo() {
        const auto box = dailyTasks().boxes.find(m_points);
        if (box == dailyTasks().boxes.end()) return;
        const bool isReady = box->second.state == DailyActiveBoxInfo::kReady;
        m_particleNode->removeAllChildren();
        if (isReady) ParticleController::burst(m_particleNode, "Feedback_", 4, {}, 0, false);
        Sprite* picture = icon(m_rewardSp, box->second.state == DailyActiveBoxInfo::kTaken ? "boxopen.png" : "boxclose.png", 74);
        CCCommonUtils::setSpriteGray(picture, box->second.state == DailyActiveBoxInfo::kClosed);
        play(isReady ? "Action" : "Default");
    }
    int m_points = 0;
    CCSafeObject<Node> m_particleNode, m_rewardSp;
    CCSafeObject<CCLabelVQ> m_pointTTF;
    Observers m_observers{this};
};

// --- a task

class DailyActiveItemInfoView : public PopupBaseView {
public:
    static DailyActiveItemInfoView* create(const std::string& id) { return make<DailyActiveItemInfoView>(id); }
    using PopupBaseView::init;
    bool init(const std::string& id) {
        if (!dailyTasks().items.contains(id) || !load("DailyActiveItemInfoView", {common(15)})) return false;
        closeOutside(m_touchNode);
        m_task = dailyTasks().items[id];
        m_titleTTF->setString(lang(m_task.nameKey, written::count(m_task.totalNum)));
        m_descripTTF->setString(lang(m_task.desc));
        const std::string target = targetOf(m_task);
        m_infoTTF1->setString(target == m_titleTTF->getString() ? "" : target);
        m_infoTTF11->setString(lang("133252", m_task.times, m_task.totalTimes));
        m_jinduTTF->setString(lang("133253", m_task.times * m_task.point, m_task.totalTimes * m_task.point));
        constexpr const char* kPlaceless = "5000004";  // the task that is done in no one place
        m_goBtn->setVisible(!m_task.hasCom && id != kPlaceless);
        resizeOnPlate(m_touchNode, m_descripTTF, m_descripTTF->getTextSize().height);
        if (!m_goBtn->isVisible()) resizeOnPlate(m_touchNode, m_goBtn, 0);
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_titleTTF, m_descripTTF, m_infoTTF1, m_infoTTF11, m_jinduTTF, m_goBtn, onGoClick);
    static std::string targetOf(const DailyActiveItemInfo& task) {
        if (task.desc2 == 1) return lang(task.target, task.totalTimes * task.totalNum, task.totalNum);
        return lang(task.target, written::count(task.desc2 == 2 ? task.totalNum : task.totalTimes));
    }
    void onGoClick() {
        const DailyActiveItemInfo task = m_task;
        closeAllWindows();
        goToDailyTask(task);
    }
    DailyActiveItemInfo m_task;
    CCSafeObject<Node> m_touchNode;
    CCSafeObject<CCLabelVQ> m_titleTTF, m_descripTTF, m_infoTTF1, m_infoTTF11, m_jinduTTF;
    CCSafeObject<ControlButton> m_goBtn;
};

class DailyActiveCell : public LayoutCell<DailyActiveCell> {
public:
    bool init() override { return load("DailyactiveViewCell"); }
    void setData(const std::string& id) {
        const DailyActiveItemInfo& task = dailyTasks().items[id];
        setName("task:" + id);
        const bool isShut = task.locked || task.newUnlocked;
        m_icon->setOpacity(255);
        CCCommonUtils::setSpriteGray(icon(m_icon, task.icon, 84), isShut);
        m_titleTTF->setString(lang(task.nameKey, written::count(task.totalNum)));
        m_levelTTF->setString(fmt::format("+{}", task.point));
        m_numTTF->setString(fmt::format("{}/{}", task.times, task.totalTimes));
        m_jingdutiao->setScaleX(std::clamp(task.progress(), 0.f, 1.f));
        m_lockNode->setVisible(isShut);
        m_lockNode->stopAllActions();
        m_lockNode->setScale(1);
        m_completeNode->setVisible(task.hasCom && !isShut);
        if (task.justCompleted && task.hasCom) play("FadeIn");
        if (task.newUnlocked) unlock(id);
    }

private:
    BIND_ALL(m_icon, m_titleTTF, m_levelTTF, m_numTTF, m_jingdutiao, m_lockNode, m_completeNode);
    void unlock(const std::string& id) {  // once: the lock springs open
        dailyTasks().items[id].newUnlocked = false;
        m_lockNode->runAction(Sequence::create(
            DelayTime::create(0.5f), EaseBackIn::create(ScaleTo::create(0.5f, 0)), CallAction::create([this, id] { setData(id); })));
    }
    CCSafeObject<Node> m_icon, m_jingdutiao, m_lockNode, m_completeNode;
    CCSafeObject<CCLabelVQ> m_titleTTF, m_levelTTF, m_numTTF;
};

// --- the page

constexpr float kStep = 112, kFirst = 70, kBarToFirst = 106;  // between crates; of the first one, and how far the bar goes to its middle

class DailyActiveView : public Node, public LayoutView {
public:
    static DailyActiveView* create() { return make<DailyActiveView>(); }
    bool init() override {
        if (!load("DailyactiveView", {common(101), common(20)})) return false;
        m_tasks.make(m_listNode, {202, 196}, [this](int place) { onTaskTapped(place); }, {.columns = 3});
        m_observers.on(notice::dailyTasksCame, [this] { reloadData(); });
        onGameTick();
        m_tick.every(1, [this] { onGameTick(); });
        if (!dailyTasks().hasInit) dailyTasks().getDataFormServer();
        return true;
    }
    void onEnter() override {  // also when it was covered
        Node::onEnter();
        if (dailyTasks().hasInit) reloadData();
    }

private:
    BIND_ALL(m_listNode, m_scrollNode, m_titleTTF0, m_numTTF1, m_progress, m_headNode, m_particleNode);

    void onGameTick() {
        m_titleTTF0->setString(lang("133106", written::countdown(int(std::max(0., dailyTasks().tomorrowTime - data().getTimeStamp())))));
        if (m_ids.empty() || !dailyTasks().hasInit) return;
        if (flyToBar() || m_shown == dailyTasks().activePoints) return;
        m_tasks.refresh();
        fill();
    }
    void reloadData() {
        m_scrollNode->removeAllChildren();
        float x = kFirst;
        for (auto& [points, box] : dailyTasks().boxes) {
            Node* crate = DailyActiveBoxInfoCell::create(points);
            crate->setPosition(x, 0);
            x += kStep;
            m_scrollNode->addChild(crate);
        }
        m_ids = dailyTasks().getSortItemArr();
        m_tasks.show(m_ids);
        showPoints(dailyTasks().preActPoint);
        fill();
    }

    // The bar reaches a crate when its points are reached; crates stand equally far apart.
    float getGoWidth(int points) const {
        float x = 0, before = 0;
        int least = 0;
        for (auto& [needed, box] : dailyTasks().boxes) {
            x = before == 0 ? kBarToFirst : before + kStep;
            if (points <= needed) return before + (x - before) * float(points - least) / float(std::max(1, needed - least));
            before = x;
            least = needed;
        }
        return before;
    }
    void showPoints(int points) {
        m_shown = points;
        m_numTTF1->setString(written::count(points));
        const float end = getGoWidth(points);
        m_progress->setPreferredSize({std::max(1.f, end), m_progress->getContentSize().height});
        m_progress->setVisible(points > 0);
        m_headNode->setPositionX(m_progress->getPositionX() + end);
    }
    void fill() {  // from what the player saw last to what he has
        m_growth.stop();
        dailyTasks().preActPoint = dailyTasks().activePoints;
        if (m_shown == dailyTasks().activePoints) return;
        m_growth.every(0.04f, [this] {
            if (m_shown == dailyTasks().activePoints) return m_growth.stop();
            showPoints(m_shown < dailyTasks().activePoints ? m_shown + 1 : dailyTasks().activePoints);
        });
    }
    // What has just been finished flies to the bar's end, which goes on with the next tick.
    bool flyToBar() {
        bool any = false;
        for (int place = 0; place < int(m_ids.size()); ++place) {
            DailyActiveItemInfo& task = dailyTasks().items[m_ids[place]];
            if (!std::exchange(task.justCompleted, false)) continue;
            any = true;
            m_tasks.refresh();
            Node* card = m_tasks.cellAt(place);
            if (!card) continue;
            const Vec2 from = m_particleNode->convertToNodeSpace(middleOf(card)),
                       to = m_particleNode->convertToNodeSpace(m_headNode->getParent()->convertToWorldSpace(m_headNode->getPosition()));
            for (int i = 1; i <= 4; ++i)
                if (Node* spark = ParticleController::createParticle(fmt::format("Collection_expF_{}", i), from)) {
                    spark->runAction(Sequence::create(EaseExponentialOut::create(MoveTo::create(1.5f, to)), RemoveSelf::create()));
                    m_particleNode->addChild(spark);
                }
        }
        return any;
    }
    void onTaskTapped(int place) {
        constexpr int kNotYet = 30;  // the level by which servers hold back tasks to come
        const DailyActiveItemInfo& task = dailyTasks().items[m_ids[place]];
        if (task.locked) task.accept1 == kNotYet ? tell("5000303") : tell("133108", task.accept1);
        else openDialog(DailyActiveItemInfoView::create(task.id));
    }

    CCSafeObject<Node> m_listNode, m_scrollNode, m_headNode, m_particleNode;
    CCSafeObject<Scale9Sprite> m_progress;
    CCSafeObject<CCLabelVQ> m_titleTTF0, m_numTTF1;
    ListOf<DailyActiveCell> m_tasks;
    std::vector<std::string> m_ids;
    int m_shown = 0;
    Timer m_tick{this}, m_growth{this};
    Observers m_observers{this};
};
}

Node* makeDailyActivity() { return DailyActiveView::create(); }
PopupBaseView* openDailyBox() {
    return dailyTasks().boxes.empty() ? nullptr : asDialog(DailyActiveBoxInfoView::create(dailyTasks().boxes.begin()->first));
}
PopupBaseView* openDailyTask() {
    return dailyTasks().items.empty() ? nullptr : asDialog(DailyActiveItemInfoView::create(dailyTasks().items.begin()->first));
}
