#include "AcceleratePropsView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/CCTableViewTouchVQCell.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/alliance/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/items/notices.h"
#include "records/queue/notices.h"
#include "records/store/VipUtil.h"
#include "view/alliance/alliance.h"
#include "view/hud/hudCalls.h"
#include "view/kit/parts.h"

using SpeedUpView = AcceleratePropsView;

constexpr int kSendAfterSeconds = 60;

struct SpeedUpKind {
    int kind = 0;
    const char* title = "";
    bool alliesHelp = false;
};
constexpr SpeedUpKind kinds[] = {
    {SpeedUpView::kTraining, "102356"},
    {SpeedUpView::kHealing, "102354", true},
    {SpeedUpView::kTraps, "102357"},
    {SpeedUpView::kResearch, "102355", true},
    {SpeedUpView::kBuilding, "102352", true},
    {SpeedUpView::kForging, "77100067", true},
    {SpeedUpView::kSpecial, "77004020"},
    {SpeedUpView::kMissiles, "109508"},
};
static SpeedUpKind kindOf(int kind) {
    const auto* found = std::ranges::find(kinds, kind, &SpeedUpKind::kind);
    return found == std::end(kinds) ? SpeedUpKind() : *found;
}

// --- a row

class AcceleratePropsCell : public CCTableViewTouchVQCell, public LayoutView {
public:
    static AcceleratePropsCell* create() { return make<AcceleratePropsCell>(); }
    bool init() override { return load("AcceleratePropsCell"); }
    void setNewData(int row, AcceleratePropsView* view);
    Node* useButton() const { return m_useBtn; }

private:
    void bindLayout(const Layout& layout) override {
        using W = AcceleratePropsCell;
        BIND_MEMBERS(m_picNode, m_buyNode, m_inBtnGoldNum, m_numLabel, m_nameLabel, m_des2Label, m_useBtn, m_buyBtn, m_statusSpr,
                     m_diamond, m_goldKuang, m_titleBg, m_textLabel, m_showTime1, m_particleNode);
        static constexpr Binding<W> table[] = {
            {"onClickBuyBtn", &W::onBuyToolClick},
            {"onClickUseBtn", &W::onUseClick},
        };
        layout.bind(*this, table);
    }
    void showOffer(int quality, const char* picture, const char* name, const std::string& description, const char* button);
    void showItem(const ToolInfo& item);
    void sparkle();
    void onBuyToolClick();
    void onUseClick() {
        m_view->useItem(m_row, false);
        tellGuide("AV_use");
    }

    int m_row = 0;
    AcceleratePropsView* m_view = nullptr;
    CCSafeObject<Node> m_buyNode, m_picNode, m_statusSpr, m_diamond, m_goldKuang, m_titleBg, m_particleNode;
    CCSafeObject<CCLabelVQ> m_inBtnGoldNum, m_numLabel, m_nameLabel, m_des2Label, m_textLabel, m_showTime1;
    CCSafeObject<ControlButton> m_useBtn, m_buyBtn;
};

void AcceleratePropsCell::setNewData(int row, AcceleratePropsView* view) {
    m_row = row;
    m_view = view;
    const bool isItem = row != SpeedUpView::kFreeRow && row != SpeedUpView::kAllianceRow, isFree = view->isFreeNow();
    const bool isHeld = isItem && tools().isHaveToolByID(row);
    m_picNode->removeAllChildren();
    m_particleNode->removeAllChildren();
    for (Node* part : std::initializer_list<Node*>{m_diamond, m_goldKuang, m_inBtnGoldNum, m_titleBg, m_numLabel, m_textLabel, m_showTime1})
        part->setVisible(isItem);
    m_statusSpr->setVisible(row == SpeedUpView::kFreeRow && !isFree);
    m_useBtn->setVisible(isHeld);
    m_buyNode->setVisible(!isHeld);

    if (isItem) showItem(tools().getToolInfoById(row));
    else if (row == SpeedUpView::kAllianceRow) showOffer(0, "alliances_help.png", "102613", lang("102614"), "102613");
    else showOffer(1, "item200.png", "102611", isFree ? lang("102616") : lang("102615", written::countdown(view->freeSeconds())), "103672");
    centreBlock({m_nameLabel, m_des2Label});
    if (row == SpeedUpView::kFreeRow && isFree) sparkle();
    const char* look = row == SpeedUpView::kFreeRow && !isFree ? "btn_dark.png" : "btn_green.png";  // dark, it still tells when
    m_buyBtn->setBackgroundSpriteForState(CCLoadSprite::createScale9Sprite(look), ControlState::normal);
}

void AcceleratePropsCell::showOffer(int quality, const char* picture, const char* name, const std::string& description,
                                    const char* button) {
    icon(m_picNode, CCCommonUtils::getToolBgByColor(quality), 90);
    m_picNode->addChild(CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(picture, true), 90));
    m_nameLabel->setString(lang(name));
    m_des2Label->setString(description);
    m_buyBtn->setEnabled(true);
    CCCommonUtils::setButtonTitle(m_buyBtn, lang(button));
}

void AcceleratePropsCell::showItem(const ToolInfo& item) {
    CCCommonUtils::createGoodsIcon(item.itemId, m_picNode, {95, 95}, m_nameLabel, m_des2Label, m_numLabel);
    m_showTime1->setString(item.para1Map.empty() ? "" : written::span(item.getSpeedUpSeconds()));
    m_inBtnGoldNum->setString(written::count(int(item.price)));
    m_buyBtn->setEnabled(item.isForSale());
    CCCommonUtils::setButtonTitle(m_buyBtn, "");
}

void AcceleratePropsCell::sparkle() {
    const Size size = m_particleNode->getContentSize();
    const std::pair<const char*, Vec2> edges[] = {
        {"huodegengduo_1", {0.5f, 0}},
        {"huodegengduo_1", {0.5f, 1}},
        {"huodegengduo_2", {0, 0.5f}},
        {"huodegengduo_2", {1, 0.5f}},
    };
    for (auto& [name, place] : edges)
        if (Node* sparks = ParticleController::createParticle(name, {size.width * place.x, size.height * place.y}))
            m_particleNode->addChild(sparks);
}

void AcceleratePropsCell::onBuyToolClick() {
    if (m_view->secondsLeft() <= 0) return;
    if (m_row == SpeedUpView::kAllianceRow) openJoinPrompt();
    else if (m_row == SpeedUpView::kFreeRow) m_view->finishForFree();
    else m_view->useItem(m_row, true);
}

// --- the window

using Rows = ListOf<AcceleratePropsCell>;

void AcceleratePropsView::bindLayout(const Layout& layout) { BIND_MEMBERS(m_infoList, m_progrossBar, m_timeText, m_barParticle); }

bool AcceleratePropsView::init(int kind, int buildingKey, int qid) {
    if (!load("AcceleratePropsView", {common(18), itemIcons()})) return false;
    m_kind = kind;
    m_buildingKey = buildingKey;
    m_qid = qid;
    m_list = std::make_unique<Rows>();
    m_list->make(m_infoList, {640, 187});
    m_progrossBar->setScaleX(0.0001f);

    m_observers.on({notice::queueTimeChanged, notice::speedUpDone, notice::allianceJoined, "MSG_FREE_UPDATE"}, [this] { reloadView(); });
    m_observers.on(notice::toolsChanged, [this] { m_list->refresh(); });
    m_observers.on(notice::helpGiven, [this](Integer* key) { onHelped(key->getValue()); });
    m_observers.on(notice::gameInBackground, [this] { flush(); });
    m_observers.on("msg_queue_time_particle", [this] {
        m_barParticle->removeAllChildren();
        ParticleController::burst(m_barParticle, "zaobing2_", 4);
    });
    m_tick.every(0.1f, [this] { tick(); });
    return true;
}

void AcceleratePropsView::onShown() {
    setTitleName(lang(kindOf(m_kind).title));
    reloadView();
    showTime();
}

void AcceleratePropsView::onNewLogin() {
    deductSpeedUpsAgain(m_qid);
    onShown();
}

void AcceleratePropsView::onExit() {
    flush();
    PopupBaseView::onExit();
}

Node* AcceleratePropsView::getGuideNode(const std::string& name) {
    if (name == "AV_back") return hudReturnButton();
    const auto held = std::ranges::find_if(m_rows, [](int row) { return row > 0 && tools().isHaveToolByID(row); });
    AcceleratePropsCell* cell = static_cast<Rows&>(*m_list).cellAt(int(held - m_rows.begin()));
    // What is bought costs gold, and no lesson does.
    return cell ? cell->useButton() : nullptr;
}

QueueInfo* AcceleratePropsView::queue() const { return queues().getQueueInfoById(m_qid); }
int AcceleratePropsView::secondsLeft() const { return queue() ? int(queue()->finishTime - data().getWorldTime()) : 0; }
int AcceleratePropsView::freeSeconds() const {
    return m_kind == kBuilding ? QJCommonUtils::getBuildingFreeTime() : m_kind == kResearch ? QJCommonUtils::getNewScienceFreeTime() : 0;
}

// What the player holds, and what is offered to those who hold none.
static std::vector<int> itemsFor(int kind) {
    std::set<int> offered;
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("speedup_config"))
        for (auto& item : CCCommonUtils::splitString(CCCommonUtils::castDict(record)->getString("speedup_goods"), ";"))
            offered.insert(toInt(item));
    std::vector<int> ids;
    for (int id : tools().typeMap[ToolInfo::kSpeedUp]) {
        const ToolInfo& item = tools().getToolInfoById(id);
        if (item.speedsUp(kind) && (item.getCNT() > 0 || offered.contains(id))) ids.push_back(id);
    }
    return ids;
}

void AcceleratePropsView::reloadView() {
    m_rows = itemsFor(m_kind);
    if (freeSeconds() > 0) m_rows.insert(m_rows.begin(), kFreeRow);
    if (kindOf(m_kind).alliesHelp && !player().isInAlliance()) m_rows.insert(m_rows.begin(), kAllianceRow);
    if (const QueueInfo* job = queue()) m_lastTime = job->finishTime;
    static_cast<Rows&>(*m_list).show(int(m_rows.size()),
                                     [this](AcceleratePropsCell* cell, int index) { cell->setNewData(m_rows[index], this); });
}

void AcceleratePropsView::showTime() {
    const int left = secondsLeft();
    if (left <= 0) return;
    if (m_total <= 0) m_total = std::max(left, int(queue()->finishTime - queue()->startTime));
    m_timeText->setString(written::countdown(left));
    m_progrossBar->setColor(isFreeNow() ? Color3B{157, 255, 22} : Color3B{255, 255, 255});
    m_progrossBar->stopAllActions();
    m_progrossBar->runAction(ScaleTo::create(0.1f, std::max(0.0001f, 1 - float(left) / m_total), m_progrossBar->getScaleY()));
}

void AcceleratePropsView::tick() {
    if (!queue() || isClosing()) return;
    if (secondsLeft() <= 0) {
        flush();
        // Under a dialog it waits until that one is gone.
        if (popups().getCurrentPopupView() == this) popups().goBackPopupView();
        return;
    }
    showTime();
    const bool hasPending = !tools().accPropMap.empty();
    const bool becomesFree = !m_wasFree && isFreeNow();
    m_wasFree = isFreeNow();
    if (becomesFree) {
        postNotification(hasPending ? "msg_queue_time_particle" : "MSG_FREE_UPDATE");
        flush();
    } else if (hasPending && data().getWorldTime() >= tools().lastTapTime + kSendAfterSeconds) flush();
}

void AcceleratePropsView::flush() {
    if (tools().accPropMap.empty()) return;
    // Barracks may be upgraded while they train: the queue says whose time this is, not the building's state.
    const QueueInfo* job = queue();
    if (job && job->type == queueTypes::kBuilding && buildings().getFunbuildById(toInt(job->key))) buildings().NewcostCD(toInt(job->key));
    else queues().newStartCCDQueue(m_qid, false);
    tools().accPropMap.clear();
}

// The push has stored the server's end, which knows nothing of the taps here.
void AcceleratePropsView::onHelped(int key) {
    QueueInfo* job = queue();
    if (!job || key != toInt(job->key) || m_lastTime <= 0) return;
    m_lastTime = job->finishTime = m_lastTime - job->helpReduceTime;
    tick();
}

void AcceleratePropsView::useItem(int itemId, bool buy) {
    if (secondsLeft() <= 0) return;
    if (buy && player().gold < tools().getToolInfoById(itemId).price) return void(YesNoDialog::gotoPayTips());
    if (!useSpeedUp(m_qid, itemId, buy)) return;
    m_lastTime = queue()->finishTime;
    if (tools().isHaveToolByID(itemId) || buy) m_list->refresh();
    else {
        postNotification(notice::queueTimeChanged);  // its row goes, or offers more
        popups().waitForPause();                     // whoever taps on uses up no other item, and buys none
    }
    showTime();
}

void AcceleratePropsView::finishForFree() {
    if (!isFreeNow()) return void(openDialog(AccelerateFreeTips::create()));
    // The server must know of them before it grants the rest.
    if (!tools().accPropMap.empty()) return flush();
    if (queue()->type == queueTypes::kBuilding) buildings().costCD(toInt(queue()->key), "", 1, 0);
    else queues().finishNow(m_qid);
}

// --- the bubble

void AccelerateFreeTips::bindLayout(const Layout& layout) { BIND_MEMBERS(m_touch_node, m_vipIcon, m_shuoming); }

bool AccelerateFreeTips::init() {
    if (!load("AccelerateTip")) return false;
    const bool vipHelps = VipUtil::ownLevel() < VipUtil::kTopLevel;
    m_shuoming->setString(lang(vipHelps ? "102618" : "102619"));
    m_vipIcon->setVisible(vipHelps);
    closeOutside(m_touch_node);
    return true;
}
