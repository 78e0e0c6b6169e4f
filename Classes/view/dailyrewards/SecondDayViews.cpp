// The second day's helicopter, and the HUD's clock.
#include "Ext/utils/dailyReset.h"
#include "controller/dailyrewards/PortActController.h"
#include "dailyrewards.h"
#include "engine/scene/actions.h"
#include "records/core/notices.h"
#include "records/dailyrewards/notices.h"
#include "records/data.h"
#include "view/kit/kit.h"

namespace {

// Each day begins with "dayblock" seconds of light, then "nightblock" of dark, over and over.
class TheActivityClockIcon : public Node, public LayoutView {
public:
    static TheActivityClockIcon* create() { return make<TheActivityClockIcon>(); }
    bool init() override {
        if (!load("TheActivityClockIcon", {common(15)})) return false;
        updatePointer();
        m_timer.every(1, [this] { updatePointer(); });
        TapArea::over(m_spr, [] {})->setSwallowsTouches(true);  // it only covers what lies below
        return true;
    }

private:
    BIND_ALL(m_spr, m_nameLabel, m_clockPointer);
    void updatePointer() {
        constexpr int kDay = 86400;
        const int cycle = data().dayBlock + data().nightBlock, sinceMidnight = int(std::fmod(data().getWorldTime(), kDay));
        const int done = cycle > 0 ? sinceMidnight % cycle : 0;
        m_nameLabel->setString(lang(cycle > 0 && done <= data().dayBlock ? "105390" : "daily_night"));
        m_clockPointer->setRotation(cycle > 0 ? 360.f * float(done) / float(cycle) : 0);
    }
    CCSafeObject<CCLabelVQ> m_nameLabel;
    CCSafeObject<Node> m_spr, m_clockPointer;
    Timer m_timer{this};
};

class TheSecondDayRewardView : public PopupBaseView {
public:
    static TheSecondDayRewardView* create() { return make<TheSecondDayRewardView>(); }
    bool init() override {
        if (!load("TheSecondDayAward", {dozizedo(28)})) return false;
        closeWithout([] { return data().receiveStat <= 1; });
        std::vector<SpriteFrame*> frames;
        for (const char* frame : {"helicopter_SW_1.png", "helicopter_SW_2.png"}) frames.push_back(CCLoadSprite::loadResource(frame));
        Sprite* helicopter = Sprite::createWithSpriteFrame(frames[0]);
        helicopter->runAction(RepeatForever::create(Animate::create(Animation::createWithSpriteFrames(frames, 0.07f))));
        m_airplane->addChild(helicopter);
        showState();
        m_observers.on(notice::dayTurned, [this] { showState(); });
        m_observers.on(notice::secondDayTaken, [this] { closeSelf(); });
        setTouchEnabled(true);
        return true;
    }
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch*, Event*) override { closeSelf(); }

private:
    BIND_ALL(m_airplane, m_btnGet, m_desTTF, onGetClickBtn);
    void showState() { m_desTTF->setString(lang(data().receiveStat == 0 ? "100217" : "secondday_waits")); }
    void onGetClickBtn() {
        if (data().receiveStat == 0) return toast("100219");
        requestSecondDayReward()->busy(m_btnGet)->sendAndRelease();
    }
    CCSafeObject<Node> m_airplane;
    CCSafeObject<ControlButton> m_btnGet;
    CCSafeObject<CCLabelVQ> m_desTTF;
    Observers m_observers{this};
};
}

PopupBaseView* openSecondDay() { return asDialog(TheSecondDayRewardView::create()); }
Node* makeClock() { return TheActivityClockIcon::create(); }
