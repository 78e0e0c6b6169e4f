#pragma once
// Makes a running job end sooner: with items that the player holds or buys, and for nothing shortly before its end. Each tap counts at
// once on this side; the server hears of all of them together, a minute after the last one or when the window goes.
//     openPanel(AcceleratePropsView::create(AcceleratePropsView::kBuilding, buildingId, qid));
#include "Ext/GUI/WindowKit.h"

class AcceleratePropsCell;
class QueueInfo;

class AcceleratePropsView : public PopupBaseView {
public:
    enum Kind { kTraining = 3, kHealing, kTraps, kResearch, kBuilding, kForging, kSpecial, kMissiles };  // as "type2" of the items that fit
    static constexpr int kFreeRow = 1, kAllianceRow = 2;                                                 // other rows are item ids

    static AcceleratePropsView* create(int kind, int buildingKey, int qid) { return make<AcceleratePropsView>(kind, buildingKey, qid); }
    using PopupBaseView::init;
    bool init(int kind, int buildingKey, int qid);
    void onShown() override;
    void onNewLogin() override;
    void onExit() override;
    HudMode hudMode() const override { return HudMode::accelerate; }
    Node* getGuideNode(const std::string& name);

    int getQID() const { return m_qid; }
    const std::vector<int>& getRows() const { return m_rows; }

    // --- for features to come; nobody uses these yet
    int getPropType() const { return m_kind; }
    int getBuildingID() const { return m_buildingKey; }

private:
    friend class AcceleratePropsCell;
    void bindLayout(const Layout& layout) override;
    QueueInfo* queue() const;
    int secondsLeft() const;
    int freeSeconds() const;
    bool isFreeNow() const { return secondsLeft() > 0 && secondsLeft() <= freeSeconds(); }
    void reloadView();
    void showTime();
    void tick();
    void flush();
    void onHelped(int key);
    void useItem(int itemId, bool buy);
    void finishForFree();

    int m_kind = 0, m_buildingKey = 0, m_qid = 0;
    double m_lastTime = 0;  // the job's end as last seen here, with the taps that the server doesn't know
    int m_total = 0;        // seconds of the whole job
    bool m_wasFree = false;
    std::vector<int> m_rows;

    CCSafeObject<Node> m_infoList, m_progrossBar, m_barParticle;
    CCSafeObject<CCLabelVQ> m_timeText;
    std::unique_ptr<ListBase> m_list;
    Timer m_tick{this};
    Observers m_observers{this};
};

// Tells why the last stretch of a job costs nothing.
class AccelerateFreeTips : public PopupBaseView {
public:
    static AccelerateFreeTips* create() { return make<AccelerateFreeTips>(); }
    bool init() override;

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<Node> m_touch_node, m_vipIcon;
    CCSafeObject<CCLabelVQ> m_shuoming;
};
