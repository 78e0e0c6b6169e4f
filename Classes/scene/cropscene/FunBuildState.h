#pragma once
// What a building reports: the timer of the work that runs, and at most one sign to tap. It keeps the building's id and reads all else
// anew each time. It is made for a building at work or for an idle one; the actor makes another when that changes.
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/OnScreen.h"
#include "engine/ui/control_button.h"
#include "records/queue/QueueInfo.h"
#include <array>
#include <set>

class FunBuildInfo;

class FunBuildState : public CCVQTouchNode, public LayoutView {
public:
    enum Sign { kFree, kCollect, kWage, kHelp, kResource, kPrison, kPrayer, kRescued, kRescueEnded, kNone };  // the first that is due shows

    static bool isNeeded(const FunBuildInfo& record);
    static FunBuildState* create(int buildId, bool guide = false) { return make<FunBuildState>(buildId, guide); }
    using CCVQTouchNode::init;
    bool init(int buildId, bool guide);

    Sign sign() const { return m_sign; }
    void refreshSign();
    void onEnterFrame(float seconds);
    bool isUntouched() const { return m_untouched; }  // no swipe that began here goes on
    bool isCanClick() const {
        return m_sign != kNone && m_sign != kWage && m_sign != kPrison && m_sign != kPrayer;
    }  // by a tap on the building
    void ClickState();
    void autoClickRecBtn() { onRecBtnClick(); }
    Node* getGuideNode(const std::string& name) const;

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchMoved(Touch* touch, Event*) override;
    void onTouchEnded(Touch*, Event*) override { m_untouched = true; }
    void onTouchCancelled(Touch*, Event*) override { m_untouched = true; }

private:
    struct Pop {
        CCSafeObject<Node> node, icon;
        CCSafeObject<ControlButton> button;
    };
    void bindLayout(const Layout& layout) override;
    FunBuildInfo* info() const;
    int type() const;
    std::vector<const QueueInfo*> jobs() const;  // of the timer; the institute may have two
    const QueueInfo* freeJob() const;
    std::vector<const QueueInfo*> jobsToHelp() const;
    Sign dueSign() const;
    void showSign(Sign sign);
    void showTimer(const QueueInfo* job, bool second);
    std::string jobText(const QueueInfo& job) const;
    void showResourceProgress();
    void onShowGetResParticle();

    void onFreeBtnClick();
    void onRecBtnClick();
    void onHelpBtnClick();
    void onGetBtnClick();
    void onPrisonBtnClick();
    void onSacrificeBtnClick();
    void onGongziBtnClick();
    void onhospitalBtnClick();
    void onTreatBtnClick();

    int m_buildId = 0;
    bool m_building = false;  // it counts the work on the building itself
    bool m_guide = false, m_untouched = true;
    bool m_emptied = false;  // in the tutorial, where collecting doesn't empty the store
    float m_turn = 0;        // seconds, of the ten in which each of two jobs is shown once
    int m_progressLevel = 0;
    Sign m_sign = kNone;
    std::set<std::pair<int, std::string>> m_helpAsked;  // queues with their keys
    std::pair<int, int> m_helpedAll;                    // how many waited for the player's help, and when he gave it

    std::array<Pop, kNone> m_pops;
    CCSafeObject<Node> m_upNode, m_bar, m_bar2, m_msgNode, m_iconNode, m_getProgressNode;
    CCSafeObject<CCLabelVQ> m_timeLabel, m_msgLabel, m_freeLabel;
    Timer m_tick{this}, m_freeAsked{this};  // a second tap must not ask again
    Observers m_observers{this};
};
