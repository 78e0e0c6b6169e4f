// The mad scientist's visit: his icon with its countdown, the light over the Institute while he works, and his window.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/written.h"
#include "controller/research/ScienceController.h"
#include "events.h"
#include "records/city/buildingTypes.h"
#include "records/data.h"
#include "records/events/notices.h"
#include "scene/cropscene/DozizedoScene.h"
#include "view/kit/kit.h"

namespace {

enum VisitPhase { kVisitOver, kVisitComing, kVisitRunning, kVisitTalk };
VisitPhase visitPhase() {
    const int now = data().getWorldTime();
    return now < sciences().getStartTime() ? kVisitComing : now < sciences().getEndTime() ? kVisitRunning : kVisitOver;
}

void lightInstitute(bool on) {
    constexpr const char* name = "scientist's light";
    DozizedoScene* city = DozizedoScene::shown();
    Node* institute = city ? city->getBuildById(buildingTypes::kInstitute, false) : nullptr;
    if (!institute) return;
    Node* light = institute->getChildByName(name);
    if (on == (light != nullptr)) return;
    if (!on) return light->removeFromParent();
    institute->addChild(light = Node::create());
    light->setName(name);
    light->setPosition(144, 68);
    ParticleController::burst(light, "kejijianzhu_", 2, {}, 0, false);
}

}

class QJCrazyScientistIcon : public Node, public LayoutView {
public:
    static QJCrazyScientistIcon* create() { return make<QJCrazyScientistIcon>(); }
    bool init() override {
        if (!load("M_CrazyScientistccb")) return false;
        ParticleController::burst(m_effect1, "kexuejia_", 2, {}, 0, false);
        updateTime();
        return true;
    }

private:
    BIND_ALL(m_effect1, m_timeLabel);
    void updateTime() {
        const VisitPhase phase = visitPhase();
        m_effect1->setVisible(phase == kVisitRunning);
        if (phase == kVisitOver) {
            lightInstitute(false);
            return postNotification(notice::scientistNews);  // the HUD takes it away
        }
        m_countdown.start(
            [this, phase](int left) {
                m_timeLabel->setString(written::countdown(left));
                lightInstitute(phase == kVisitRunning);
            },
            phase == kVisitComing ? sciences().getStartTime() : sciences().getEndTime(),
            [this] { updateTime(); });
    }

    CCSafeObject<Node> m_effect1;
    CCSafeObject<CCLabelVQ> m_timeLabel;
    Countdown m_countdown{this};
};

Node* makeScientistIcon() { return QJCrazyScientistIcon::create(); }

class QJCrazyScientistPopUp : public PopupBaseView {
public:
    static QJCrazyScientistPopUp* create(VisitPhase phase) { return make<QJCrazyScientistPopUp>(phase); }
    using PopupBaseView::init;
    bool init(VisitPhase phase) {
        if (!load("Act_CrazyScientistPopUp", {common(15)})) return false;
        const bool talks = phase != kVisitComing && phase != kVisitRunning;
        m_nextTalk->setVisible(talks);
        if (phase == kVisitRunning) tellOfWork();
        if (phase == kVisitComing)
            m_countdown.start([this](int left) { m_readyTime->setString(lang("170805", written::countdown(left))); },
                              sciences().getStartTime(),
                              [this] { tellOfWork(); });
        if (talks) m_readyTime->setString(lang(kTalk[0]));
        closeOutside(m_bgNode);
        return true;
    }

private:
    static constexpr const char* kTalk[] = {"170813", "170803", "170804"};
    BIND_ALL(m_bgNode, m_readyTime, m_nextTalk, onNextTalk, onActProfile);
    void tellOfWork() {
        m_readyTime->setString(lang("170806"));
        m_countdown.start([](int) {}, sciences().getEndTime(), [this] { closeSelf(); });
    }
    void onNextTalk() {
        if (++m_step == std::size(kTalk)) return closeSelf();
        m_readyTime->setString(lang(kTalk[m_step]));
    }
    void onActProfile() {
        closeAllWindows();  // he may have been visited from that list
        openEventList();
    }

    CCSafeObject<Node> m_bgNode, m_nextTalk;
    CCSafeObject<CCLabelVQ> m_readyTime;
    Countdown m_countdown{this};
    size_t m_step = 0;
};

PopupBaseView* openScientist() { return asDialog(QJCrazyScientistPopUp::create(visitPhase())); }
PopupBaseView* openScientistTalk() { return asDialog(QJCrazyScientistPopUp::create(kVisitTalk)); }
