#pragma once
// One thing that an upgrade or a research needs: whether the player has it, and a button that leads to it. The kinds, with what id and
// value mean, are those of `Need`. A row that has nowhere to lead has no button.
#include "Ext/GUI/WindowKit.h"
#include "UpgradeNeeds.h"
#include "engine/scene/nine_slice.h"

bool finishFirstJob(int queueType);  // of builders or research, for its price in gold; false: nothing was sent

class RequirementRow : public CCVQTouchNode, public LayoutView {
public:
    enum Context { kBuilding = 0, kResearch = 1 };  // the kind of window that lists it

    bool isMet() const { return m_need.met; }
    void refresh();
    // Touches count only inside the list's area. `key`: of the building or science that the list is about; 0: one that is to be built.
    void setTouchNode(Node* clipNode, int key);
    void setBgDisplay(int number) { m_background->setVisible((number % 2 != 0) == m_shadesOdd); }
    void setButtonLight(bool on) { m_animNode->setVisible(on); }
    void setReopen(int buildingId, int scienceId) { m_reopen = {buildingId, scienceId}; }  // the research popup returns after the store

    void onEnter() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;
    void onTouchCancelled(Touch*, Event*) override { m_btn->setScale(1); }

    // --- for features to come; nobody uses these yet
    void spdCallBack();  // gold ends the job that is done first, and the row goes
    void setCreateBuildInfo(int type, int pos) { m_createInfo = fmt::format("{}|{}", type, pos); }

protected:
    bool initRow(const std::string& layout, const Need& need);
    int m_context = kBuilding;
    bool m_shadesOdd = true;
    bool m_newer = false;  // ends free work itself, and leaves the window for a building instead of turning it there

private:
    using Way = std::function<void()>;
    struct Kind;
    const Kind& kind() const;
    void bindLayout(const Layout& layout) override;
    void showButton();
    void setGetMoreEffect(bool on);
    void showScientistBonus();
    void tick();

    // Each fills the labels and answers the icon's frame.
    std::string showResource(), showItem(), showBuilding(), showQueue(), showGain(), showScienceLevel(), showScience(), showScientist();
    Way wayToResource(), wayToItem(), wayToBuilding(), wayToQueue(), wayToScienceLevel(), wayToScience();
    std::map<int, int> pricesInList() const;  // of all resources that the window asks for
    int queueSecondsLeft() const;
    bool finishesFree() const;

    Need m_need;
    int m_key = 0;
    std::string m_createInfo;
    std::pair<int, int> m_reopen;
    WeakObject<Node> m_clipNode;
    bool m_wasShown = false;
    Vec2 m_namePlace, m_valuePlace, m_noPlace;  // as the layout has them
    Timer m_timer{this};

    CCSafeObject<Node> m_picNode, m_animNode, m_touchBtn, m_oldNode, m_scientistNode, m_sparks;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_valueLabel, m_value2Label, m_value3Label, m_btnLabel, m_timeLabel, m_getLabel, m_getLabelTxt;
    CCSafeObject<Sprite> m_yesSprite, m_noSprite;
    CCSafeObject<Scale9Sprite> m_btn, m_background;
};

class UpgradeCell : public RequirementRow {
public:
    static UpgradeCell* create(int kind, int id, int value, bool detail = false, int context = kBuilding, const std::string& layout = "") {
        return make<UpgradeCell>(Need{kind, id, value, false, detail}, context, layout);
    }
    using RequirementRow::init;
    bool init(const Need& need, int context, const std::string& layout);
};

// The flatter row of the window with the adviser.
class UpgradeCellNew : public RequirementRow {
public:
    static UpgradeCellNew* create(int kind, int id, int value, bool detail = false) {
        return make<UpgradeCellNew>(Need{kind, id, value, false, detail});
    }
    using RequirementRow::init;
    bool init(const Need& need);
};
