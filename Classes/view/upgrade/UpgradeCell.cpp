/*
 * Runs one row of a requirement list: picture, texts, a mark for met or lacking, and a button that
 * leads to where the lack can be mended. A table ties a need's kind to one method that fills the
 * row and one that returns the button's action, or null for no button. refresh() goes through both
 * whenever the row may have changed, and a tap asks for the action again before it runs. Rows with
 * a clock also update themselves each second and post a notice when their need changes, so the
 * list around them can follow.
 */
#include "UpgradeCell.h"
#include "BuildListView.h"
#include "Ext/CCAsyncTask.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/SmallWidgets.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/items/ToolController.h"
#include "controller/platform/SoundController.h"
#include "controller/queue/QueueController.h"
#include "controller/research/ScienceController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/queue/QueueState.h"
#include "records/research/notices.h"
#include "scene/cropscene/DozizedoScene.h"
#include "view/items/itemWindows.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/research/research.h"
#include "view/store/store.h"

using namespace CCCommonUtils;

constexpr Color3B kWhite{255, 255, 255}, kLacking{255, 92, 72}, kHelped{0, 255, 0};  // pure red can't be read on the dark plate
constexpr int kResearchSite = 6;

// Uses the width that `before` has now, so its text must be set first. At x 10, 100 wide, scale
// 0.5 and gap 10, the label lands at 70.
static void placeAfter(CCLabelVQ* label, CCLabelVQ* before, float gap = 0) {
    label->setPosition(before->getPosition() + Vec2(before->getContentSize().width * before->getOriginScaleX() + gap, 0));
}

// The behaviour of one kind of need. `show` fills the labels and returns the frame for the
// picture, "" for none. `way` returns what the button does; without it the row has no button and
// isn't coloured as lacking. `ticks` starts the timer in onEnter(), and tick() has to know the
// kind.
struct RequirementRow::Kind {
    int kind;
    std::string (RequirementRow::*show)();
    Way (RequirementRow::*way)() = nullptr;
    const char* buttonText = "";
    bool sparkles = false, ticks = false;
    float iconSize = 40, detailIconSize = 40;
};

// A kind without a row, and the scientist in the newer cell, get `unknown`. Its null `show` makes
// refresh() write "0" and leave the picture empty.
const RequirementRow::Kind& RequirementRow::kind() const {
    using R = RequirementRow;
    static constexpr Kind kinds[] = {
        {Need::resource, &R::showResource, &R::wayToResource, "102153", true, true},
        {Need::item, &R::showItem, &R::wayToItem, "102153", true},
        {Need::building, &R::showBuilding, &R::wayToBuilding, "103658", false, false, 40, 60},
        {Need::queue, &R::showQueue, &R::wayToQueue, "104903", false, true},
        {Need::gain, &R::showGain},
        {Need::scienceLevel, &R::showScienceLevel, &R::wayToScienceLevel, "103658", false, false, 60, 60},
        {Need::science, &R::showScience, &R::wayToScience, "101270"},
        {Need::scientist, &R::showScientist, nullptr, "", false, true},
    };
    static constexpr Kind unknown{-1, nullptr};
    auto found = std::ranges::find(kinds, m_need.kind, &Kind::kind);
    return found == std::end(kinds) || (m_newer && m_need.kind == Need::scientist) ? unknown : *found;
}

void RequirementRow::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_picNode, m_nameLabel, m_valueLabel, m_value2Label, m_yesSprite, m_noSprite, m_btn, m_btnLabel, m_touchBtn, m_animNode,
                 m_background);
    // These nodes exist only in some layouts. Elsewhere the members stay null, and the code that
    // uses them tests for that.
    if (layout.find("m_getLabel")) BIND_MEMBERS(m_getLabel, m_getLabelTxt);
    if (layout.find("m_scientistNode")) BIND_MEMBERS(m_oldNode, m_scientistNode, m_timeLabel, m_value3Label);
}

bool RequirementRow::initRow(const std::string& layout, const Need& need) {
    if (!load(layout)) return false;
    m_need = need;
    // The places are noted before the first refresh(), because the show methods move the labels
    // and later passes must start from the layout's own places.
    m_namePlace = m_nameLabel->getPosition();
    m_valuePlace = m_valueLabel->getPosition();
    m_noPlace = m_noSprite->getPosition();
    if (m_scientistNode) {
        m_scientistNode->setVisible(need.kind == Need::scientist);
        m_oldNode->setVisible(need.kind != Need::scientist);
    }
    m_background->setVisible(m_newer);
    // A drag from the button still scrolls the list.
    setSwallowsTouches(false);
    setTouchEnabled(true);
    refresh();
    return true;
}

// A scientist row takes the scientist layout even when another was asked for. Ids 0 to 3 in the
// research context take it only if no layout was given and the activity is open. The rest use the
// given layout or "ResUpCell02".
bool UpgradeCell::init(const Need& need, int context, const std::string& layout) {
    m_context = context;
    const bool scientistHelps =
        layout.empty() && need.id >= 0 && need.id <= 3 && context == kResearch && checkIsOpenByKey("activity_57025");
    return initRow(need.kind == Need::scientist || scientistHelps ? "QJScienceUpCell" : layout.empty() ? "ResUpCell02" : layout, need);
}

bool UpgradeCellNew::init(const Need& need) {
    // Set before initRow(), which already reads it for the background and, through refresh(), for
    // the row's kind.
    m_newer = true;
    m_shadesOdd = false;
    return initRow("ResUpCell02New", need);
}

// Without a clip node the row takes no touches, so the owner has to call this before the button
// can work. The key matters to resource rows: 0 makes them open the items without closing the
// research window.
void RequirementRow::setTouchNode(Node* clipNode, int key) {
    m_clipNode = clipNode;
    m_key = key;
}

void RequirementRow::onEnter() {
    CCVQTouchNode::onEnter();
    // The first time on stage needs no refresh, as initRow() has just done one. On a return the
    // stocks may have changed meanwhile.
    if (std::exchange(m_wasShown, true)) refresh();
    if (kind().ticks) m_timer.every(1, [this] { tick(); });
}

// --- what it shows

void RequirementRow::refresh() {
    m_need.met = ::isMet(m_need.kind, m_need.id, m_need.amount);
    // Each show method sets only the labels it needs, so texts, colours and places of the last
    // pass are cleared first.
    for (CCLabelVQ* label : {m_nameLabel.get(), m_valueLabel.get(), m_value2Label.get()}) {
        label->setString("");
        label->setColor(kWhite);
    }
    m_nameLabel->setPosition(m_namePlace);
    m_valueLabel->setPosition(m_valuePlace);

    const Kind& row = kind();
    if (!row.show) m_valueLabel->setString("0");
    const std::string frame = row.show ? (this->*row.show)() : "";
    m_picNode->removeAllChildren();
    // A frame that isn't loaded is fetched; if that fails too, the picture stays empty.
    if (!frame.empty() && (CCLoadSprite::getSF(frame) || CCLoadSprite::dynamicLoadResource(frame)))
        icon(m_picNode, frame, m_need.detail ? row.detailIconSize : row.iconSize);

    const bool lacks = !m_need.met && row.way;
    if (lacks && m_need.kind != Need::resource) m_nameLabel->setColor(kLacking);
    // The red goes on the figure that falls short. A resource row with detail has the stock in the
    // name label, as in "300/500", so that one turns red and the price stays white. Without detail
    // the value label holds the price alone and turns red itself.
    if (lacks) (m_need.kind == Need::resource && m_need.detail ? m_nameLabel : m_valueLabel)->setColor(kLacking);
    m_yesSprite->setVisible(m_need.met);
    // A gain can't be lacking, so it never shows the mark.
    m_noSprite->setVisible(!m_need.met && m_need.kind != Need::gain && !(row.show && m_need.kind == Need::scientist));
    showButton();
    showScientistBonus();
}

void RequirementRow::showButton() {
    const Kind& row = kind();
    // Asks for the action only to learn whether there is one. This happens on every refresh and
    // every second for a running queue, so the wayTo methods must do nothing themselves but return
    // what a tap should do.
    const bool leads = !m_need.met && row.way && (this->*row.way)();
    m_btn->setVisible(leads);
    m_btnLabel->setString(leads ? lang(finishesFree() ? "115062" : row.buttonText) : "");
    // Without a button the mark moves over to where the tick would stand.
    m_noSprite->setPosition(leads ? m_noPlace : m_yesSprite->getPosition());
    setGetMoreEffect(leads && row.sparkles);
}

void RequirementRow::setGetMoreEffect(bool on) {
    // Already in the wanted state, so the sparks of a lasting lack aren't restarted by each
    // refresh.
    if (on == bool(m_sparks)) return;
    m_animNode->removeAllChildren();
    // The member is emptied in the same step, so the next call sees that the effect is off.
    if (!on) return std::exchange(m_sparks, nullptr)->removeFromParent();
    m_sparks = Node::create();
    m_btn->addChild(m_sparks);
    const auto [width, height] = m_btn->getContentSize();
    const std::pair<const char*, Vec2> sparks[] = {
        {"huodegengduo_1", {width / 2, height}},
        {"huodegengduo_1", {width / 2, 0}},
        {"huodegengduo_2", {0, height / 2}},
        {"huodegengduo_2", {width, height / 2}},
    };
    for (auto& [name, place] : sparks)
        if (Node* spark = ParticleController::createParticle(name, place)) m_sparks->addChild(spark);
    m_animNode->addChild(ButtonLightEffect::create(m_btn->getContentSize(), kWhite, true, 2));
    m_animNode->setVisible(false);
}

void RequirementRow::showScientistBonus() {
    if (!m_value3Label) return;
    const bool helps = m_need.kind != Need::scientist && sciences().isStartAct(0);
    m_value3Label->setVisible(helps);
    if (!helps) return;
    // Runs last in refresh(), so this green replaces the red of a lacking need.
    m_valueLabel->setColor(kHelped);
    m_value3Label->setString(getFormatValue(sciences().getCrazyScientistValue(effectIds::kScientistCosts)) + "%");
}

// With detail the row reads stock and price, "300/500"; without it the name label is empty and the
// price moves to its place.
std::string RequirementRow::showResource() {
    if (m_need.detail) m_nameLabel->setString(written::count(getCurResourceByType(m_need.id)));
    m_valueLabel->setString((m_need.detail ? "/" : "") + written::count(m_need.amount));
    placeAfter(m_valueLabel, m_nameLabel);
    return getResourceIconByType(m_need.id);
}

std::string RequirementRow::showItem() {
    const ToolInfo& item = tools().getToolInfoById(m_need.id);
    const bool hints = m_getLabel && !m_need.met && m_need.id == itemIds::kBlueprint;  // they point to the store
    if (m_getLabel) {
        for (auto [label, text] : {std::pair{m_getLabel.get(), "102148"}, {m_getLabelTxt.get(), "101065"}}) {
            label->setVisible(hints);
            label->setString(hints ? lang(text) : "");
        }
        placeAfter(m_getLabelTxt, m_getLabel, 4);
    }
    // refresh() puts the label back first, so the shift doesn't add up.
    if (hints) m_nameLabel->setPositionY(m_namePlace.y + 8);
    m_nameLabel->setString(item.getName());
    m_valueLabel->setString(written::count(item.getCNT()));
    m_value2Label->setString("/" + written::count(m_need.amount));
    // The three texts are chained by width, so the stock must be placed before the price that
    // follows it.
    placeAfter(m_valueLabel, m_nameLabel, 10);
    placeAfter(m_value2Label, m_valueLabel);
    return item.icon.empty() ? "" : item.icon + ".png";
}

std::string RequirementRow::showBuilding() {
    // The last three digits are the level: 424005 is level 5 of type 424000.
    const int level = m_need.id % 1000, type = m_need.id - level;
    m_nameLabel->setString(lang(getPropById(std::to_string(type), "name")) + " " + lang("102272", level));
    return m_need.detail ? "build_icon.png" : buildingPicture(type);
}

std::string RequirementRow::showQueue() {
    // For this kind the amount is the id of a queue, not a quantity. If the queue is gone, the
    // name stays empty and the time shows zero.
    const QueueInfo* queue = queues().getQueueInfoById(m_need.amount);
    const FunBuildInfo* building = queue && queue->type == queueTypes::kBuilding ? buildings().getFunbuildById(toInt(queue->key)) : nullptr;
    // Level 0 is a building still being put up, which has its own wording.
    if (building) m_nameLabel->setString(lang(building->level == 0 ? "102274" : "102273", lang(building->name)));
    if (queue && queue->type == queueTypes::kResearch) m_nameLabel->setString(lang("102273", QueueController::getJobName(*queue)));
    m_valueLabel->setString(written::countdown(queueSecondsLeft()));
    m_nameLabel->setFontSize(20);  // two lines
    m_valueLabel->setFontSize(20);
    m_nameLabel->setPosition(m_namePlace + Vec2(0, 10));
    // Measured from the name's place, not the value's, so the two lines stand 20 apart, one under
    // the other.
    m_valueLabel->setPosition(m_namePlace - Vec2(0, 10));
    return "icon_time.png";
}

std::string RequirementRow::showGain() {
    m_nameLabel->setString("+" + written::count(m_need.amount));
    return m_need.id == 9 ? "icon_combat.png" : m_need.id == 6 ? "icon_exp.png" : "";
}

std::string RequirementRow::showScienceLevel() {
    m_nameLabel->setFontSize(18);
    m_nameLabel->setDimensions(210, 0);
    m_nameLabel->setString(lang("121989", getNameById(std::to_string(m_need.id)), m_need.amount));
    return "book.png";
}

std::string RequirementRow::showScience() {
    const std::string id = std::to_string(m_need.id);
    // Needed once per row: m_wasShown is still false in the refresh that initRow() makes.
    if (!m_wasShown) CCLoadSprite::autoDoResourceScienceIcon(this);
    m_nameLabel->setString(lang(getPropById(id, "name")));
    m_valueLabel->setString(lang("102272", 1));
    placeAfter(m_valueLabel, m_nameLabel, 10);
    return getPropById(id, "icon") + ".png";
}

// tick() calls this directly to renew the time without a whole refresh.
std::string RequirementRow::showScientist() {
    const double left = sciences().getEndTime() - GlobalData::shared()->getWorldTime();
    m_nameLabel->setString(lang("170808"));
    if (m_timeLabel) m_timeLabel->setString(written::countdown(saturated(std::max(0., left))));
    return "u_act_crazyscientist_head.png";
}

int RequirementRow::queueSecondsLeft() const {
    const QueueInfo* queue = queues().getQueueInfoById(m_need.amount);
    // A missing or overdue queue gives 0, which tick() takes as finished. The upper bound keeps
    // the conversion to int within range.
    return queue ? int(std::clamp(queue->finishTime - GlobalData::shared()->getWorldTime(), 0., 1e9)) : 0;
}

// Only the newer cell in the building context ends a job this way. The caption changes in time
// because tick() calls showButton() every second.
bool RequirementRow::finishesFree() const {
    return m_newer && m_need.kind == Need::queue && m_context == kBuilding && queueSecondsLeft() <= QJCommonUtils::getBuildingFreeTime();
}

// The scientist row only renews its clock. A resource row posts the notice when its need turns met
// or lacking: with a price of 500, going from 499 to 500 posts once and going on to 600 doesn't. A
// queue row counts down without a notice until its time is up.
void RequirementRow::tick() {
    // Who hears of it may empty the list.
    CCSafeObject<Node> kept = this;
    // Kept apart because refresh() overwrites m_need.met.
    const bool wasMet = m_need.met;
    if (m_need.kind == Need::scientist) return void(showScientist());
    if (m_need.kind == Need::resource) {
        // A row with detail shows the stock, which may change at any time, so it refreshes every
        // second. The others wait until the answer changes.
        if (m_need.detail || wasMet != ::isMet(m_need.kind, m_need.id, m_need.amount)) refresh();
        if (m_need.met == wasMet) return;
    } else if (const int left = queueSecondsLeft(); left > 0) {
        m_valueLabel->setString(written::countdown(left));
        return showButton();
    } else {
        // Leaves the list before the notice goes out, so whoever answers it finds the list without
        // this row.
        removeFromParent();
    }
    postNotification(notice::upgradeNeedsChanged);
}

// --- where its button leads

std::map<int, int> RequirementRow::pricesInList() const {
    // Gathers the prices of all resource rows beside this one, by resource id, so the item window
    // knows the whole bill. The row must be in a list, as its parent is read unchecked.
    std::map<int, int> prices;
    for (auto& each : getParent()->getChildren())
        if (const auto* row = dynamic_cast<const RequirementRow*>(each.get()); row && row->m_need.kind == Need::resource)
            prices[row->m_need.id] = row->m_need.amount;
    return prices;
}

RequirementRow::Way RequirementRow::wayToResource() {
    if (m_context != kBuilding && m_context != kResearch) return nullptr;
    return [this] {
        if (m_key == 0 || m_context == kBuilding) return void(openResourceItems(m_need.id, pricesInList()));
        // Everything needed later is copied before the notice, since closing the research window
        // may take this row and its list away.
        const int resource = m_need.id;
        const auto prices = pricesInList();
        const auto [building, science] = m_reopen;
        postNotification(notice::scienceClosed);
        // The popup returns behind what it stood on, and only when that does: the items also leave the screen for the gold store.
        auto reopen = [building, science, below = WeakObject<Node>(popups().getCurrentPopupView())] {
            if (building && science && popups().getCurrentPopupView() == below.get()) openSciencePopup(science, building);
        };
        // Put off with callLater, so the comparison isn't made inside the exit callback itself. If
        // either part of m_reopen is empty, nothing is opened again.
        openResourceItems(resource, prices, {.exit = [reopen] { callLater(reopen); }});
    };
}

RequirementRow::Way RequirementRow::wayToItem() {
    if (m_need.detail) return nullptr;
    return [this] { openBatchBuy(m_need.id, m_need.amount); };
}

static bool isWorkedOn(int type) {
    const double now = GlobalData::shared()->getWorldTime();
    // An entry whose time has passed doesn't count, even if it is still in the map.
    return std::ranges::any_of(queueState().queueMap,
                               [&](auto& entry) { return entry.second.itemId == type && entry.second.finishTime > now; });
}

RequirementRow::Way RequirementRow::wayToBuilding() {
    // The need names a type and a level. The level is cut off, and the highest building of that
    // type is the one to raise.
    const int target = buildings().getMaxLvBuildByType(m_need.id - m_need.id % 1000);
    DozizedoBaseScene* city = DozizedoBaseScene::shown();
    // The island can't show the main city's.
    if (m_need.detail || target <= 0 || !city || !city->hasActor(target)) return nullptr;
    return [this, city, target] {
        auto* mainCity = dynamic_cast<DozizedoScene*>(city);
        // The newer cell, and scenes other than the main city, only move to the building and close
        // the windows. The rest goes on to open the building itself.
        if (m_newer || !mainCity) {
            city->onMoveToBuildAndPlay(target, true, true, false);
            return closeAllWindows();
        }
        popups().cityBuildIndex = target;
        // A building under work gets its menu of buttons in place of its upgrade window.
        if (isWorkedOn(buildingIds::typeOf(target))) {
            closeAllWindows();
            return city->onShowBuildBtnsView(target);
        }
        const int type = buildingIds::typeOf(target);
        const bool hasOwnWindow =
            type >= buildingTypes::kInfantryBarracks && type <= buildingTypes::kZombiePens;  // for the others this one turns
        city->onMoveToBuildAndOpen(target, hasOwnWindow ? kMoveAboveMenu : kMoveAbovePlate, 0.25f, false);
        mainCity->onOpenBuild(target);
    };
}

// Ends the job of this type that would finish first, and tells whether that was done or asked for.
// A building job within the free time costs 0: with 300 s free, 240 s left is free and 301 s has
// its full price. A research job has no free time, and a lack of gold leads to the pay hint and
// false.
bool finishFirstJob(int queueType) {
    const QueueInfo* queue = queues().getQueueInfoById(queues().getMinTimeQidByType(queueType));
    if (!queue) return false;
    const int left = int(queue->finishTime - GlobalData::shared()->getWorldTime()), gold = getGoldByTime(left);
    if (queueType == queueTypes::kBuilding)
        return buildings().costCD(toInt(queue->key), "", 1, left <= QJCommonUtils::getBuildingFreeTime() ? 0 : gold);
    if (isLackOfGold(gold)) {
        YesNoDialog::gotoPayTips();
        return false;
    }
    queues().finishNow(queue->qid, gold);
    return true;
}

void RequirementRow::spdCallBack() {
    // The row goes only if the job was ended; after a lack of gold it stays. Contexts other than
    // building and research do nothing.
    if (m_context == kBuilding ? finishFirstJob(queueTypes::kBuilding) : m_context == kResearch && finishFirstJob(queueTypes::kResearch))
        retainRemoveFromParent();
}

RequirementRow::Way RequirementRow::wayToQueue() {
    if (m_context != kBuilding && m_context != kResearch) return nullptr;
    // The job that ends soonest is the one to speed up. A building queue names its building by
    // key, while research is tied to the institute; without that building there is no button.
    const QueueInfo* queue =
        queues().getQueueInfoById(queues().getMinTimeQidByType(m_context == kBuilding ? queueTypes::kBuilding : queueTypes::kResearch));
    const FunBuildInfo* building = !queue                   ? nullptr
                                   : m_context == kBuilding ? buildings().getFunbuildById(toInt(queue->key))
                                                            : buildings().getBuildingInforByItemID(buildingTypes::kInstitute);
    if (!building) return nullptr;
    return [this, id = building->buildKey, qid = queue->qid] {
        // Checked at the tap, as the job may have come within the free time since the action was
        // made.
        if (finishesFree()) return void(finishFirstJob(queueTypes::kBuilding));
        if (m_context == kResearch) popups().removeLastPopupView();
        openPanel(
            AcceleratePropsView::create(m_context == kBuilding ? AcceleratePropsView::kBuilding : AcceleratePropsView::kResearch, id, qid));
    };
}

RequirementRow::Way RequirementRow::wayToScienceLevel() {
    if (m_newer) return nullptr;
    // The id is copied, so the action doesn't need the row after its window is removed.
    return [id = m_need.id] {
        popups().removeLastPopupView();
        goToScience(id);
    };
}

RequirementRow::Way RequirementRow::wayToScience() {
    // With an institute the way leads straight to the science, otherwise to building one, for
    // which a city has to be on screen.
    if (buildings().getBuildingInforByItemID(buildingTypes::kInstitute)) return [id = m_need.id] { goToScience(id); };
    DozizedoBaseScene* city = DozizedoBaseScene::shown();
    if (!city || !city->getZhuDaoBuild()) return nullptr;
    return [city] {  // the institute comes first
        popups().removeLastPopupView();
        openPanel(BuildListView::create(kResearchSite));
        city->onMoveToBuildAndPlay(kResearchSite, true, true, false);
    };
}

bool RequirementRow::onTouchBegan(Touch* touch, Event*) {
    Node* clip = m_clipNode.get();
    // A row scrolled out of the list still has its button somewhere on the screen, so the touch
    // must lie inside the clip node as well as on the button.
    if (!m_btn->isVisible() || !clip || !isTouchInside(clip, touch) || !isTouchInside(m_touchBtn, touch)) return false;
    m_btn->setScale(1.1f);
    sounds().playEffects("ui_confirm");
    return true;
}

void RequirementRow::onTouchEnded(Touch* touch, Event*) {
    // Before the checks, so a drag or a closing window doesn't leave the button enlarged.
    m_btn->setScale(1);
    if (isClosing() || !touch->isTap()) return;
    // The action may remove the window with this row in it, and some actions still read members
    // after that.
    CCSafeObject<Node> kept = this;
    // Asked for anew, because the state may have changed since the button was drawn; null then
    // means the tap does nothing. The kind has a `way` here, since without one the button is
    // hidden and the touch isn't accepted.
    if (Way way = (this->*kind().way)()) way();
}
