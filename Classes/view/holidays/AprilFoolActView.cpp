// The jesters' exchange: a list of the day, bought from the top down with their tokens.
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/written.h"
#include "controller/holidays/AprilFoolActController.h"
#include "controller/items/ToolController.h"
#include "holidays.h"
#include "records/data.h"
#include "records/holidays/notices.h"
#include "records/items/notices.h"
#include "view/items/itemWindows.h"
#include "view/kit/kit.h"

namespace {
int tokensHeld() { return tools().getToolInfoById(itemIds::kJesterToken).getCNT(); }

class AprilFoolActCell : public LayoutCell<AprilFoolActCell> {
public:
    static constexpr Size kSize{620, 152};
    bool init() override { return load("AprilFoolActCell", {itemIcons()}); }
    void setData(int level) {
        const AprilFoolInfo& entry = aprilFool().levels[level];
        const int next = aprilFool().nextLevel();
        const bool isDone = level < next;
        setName("level" + std::to_string(level));
        m_price = entry.needNum;
        ItemCell::in(m_picHead, entry.reward, 96);
        m_titleTxt->setString(rewardName(entry.reward));
        m_desLabel->setString(rewardDescription(entry.reward));
        m_btnNode->setVisible(!isDone);
        m_numTTF->setString(std::to_string(entry.needNum));
        m_btnReward->setEnabled(level == next);
        CCCommonUtils::setButtonTitle(m_btnReward, isDone ? lang("133070") : "");
    }

private:
    BIND_ALL(m_picHead, m_btnNode, m_titleTxt, m_numTTF, m_desLabel, m_btnReward, onRewardBtnClick);
    void onRewardBtnClick() {
        if (tokensHeld() < m_price) return tell("102198");
        aprilFool().exchangeReward()->busy(m_btnReward)->sendAndRelease();
    }
    CCSafeObject<Node> m_picHead, m_btnNode;
    CCSafeObject<CCLabelVQ> m_titleTxt, m_numTTF, m_desLabel;
    CCSafeObject<ControlButton> m_btnReward;
    int m_price = 0;
};

class AprilFoolActView : public PopupBaseView {
public:
    static AprilFoolActView* create() { return make<AprilFoolActView>(); }
    bool init() override {
        if (!load("AprilFoolActView", {itemIcons()})) return false;
        icon(m_iconNode, CCCommonUtils::getIcon(std::to_string(itemIds::kJesterToken)), 44);
        m_list.make(m_infoList, AprilFoolActCell::kSize);
        m_observers.on(notice::aprilFoolChanged, [this] { showLevels(); });
        m_observers.on(notice::toolsChanged, [this] { m_numTTF->setString(written::count(tokensHeld())); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("133072"));
        m_tick.every(1, [this] { tick(); });
        showLevels();
        tick();
    }

private:
    BIND_ALL(m_infoList, m_iconNode, m_numTTF, m_timeTTF, onAskClick, onBuyClick);
    void showLevels() {
        m_list.show(int(aprilFool().levels.size()), [](AprilFoolActCell* cell, int row) { cell->setData(row + 1); });
        m_numTTF->setString(written::count(tokensHeld()));
        showTime();
    }
    void showTime() {
        const int left = aprilFool().refreshTime - data().getWorldTime();
        m_timeTTF->setString(aprilFool().levels.empty() ? "" : lang("133073") + "  " + written::countdown(std::max(0, left)));
    }
    void tick() {
        showTime();
        if (aprilFool().isNewListDue() && !m_list.isWaiting())
            aprilFool().startExchangeData()->fills(m_list)->orElse(this, [this] { closeSelf(); })->sendAndRelease();  // the event is over
    }
    void onAskClick() { openDialog(TipsView::create(lang("133074"))); }
    void onBuyClick() { openBatchBuy(itemIds::kJesterToken, 0); }

    CCSafeObject<Node> m_infoList, m_iconNode;
    CCSafeObject<CCLabelVQ> m_numTTF, m_timeTTF;
    ListOf<AprilFoolActCell> m_list;
    Timer m_tick{this};
    Observers m_observers{this};
};
}

PopupBaseView* openJesterExchange() { return asPanel(AprilFoolActView::create()); }
