#include "UpgradeWindow.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/askToPay.h"
#include "Ext/GUI/game/ConfirmDialogView.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "UnlockViews.h"
#include "UpgradeCell.h"
#include "UpgradeGains.h"
#include "controller/city/CityActors.h"
#include "controller/city/FoodShopController.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/platform/SoundController.h"
#include "controller/queue/QueueController.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/log.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/hud/notices.h"
#include "records/items/itemIds.h"
#include "records/items/notices.h"
#include "records/queue/notices.h"
#include "view/store/store.h"
#include "view/troops/troops.h"
#include <cfloat>

constexpr int kSpotAbovePlate = 5;
constexpr int kStaysOpenFrom = 6;  // level of the headquarters; newcomers are to see what they bought
constexpr int kSecondBuilder = 1102;

void UpgradeWindow::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_mainNode, m_nameLabel, m_lvLabel, m_infoList, m_nextLabel, m_nextLvLabel, m_nextMsgLabel, m_cellList, m_iconNode,
                 m_upBtn, m_btnNode, m_upBtnMsgLabel, m_timeLabel, m_instantBtn, m_inBtnNode, m_btnMsgLabel, m_inBtnGoldNum,
                 onCreateOrUpClick, onInstantClick);
}

bool UpgradeWindow::initWindow(const Style& style, int buildId, int pos) {
    if (!ArcPopupBaseView::init(kSpotAbovePlate, 1) || !load(style.layout, {common(11), common(17)})) return false;
    m_style = style;
    m_buildId = buildId;
    m_pos = pos;
    hudRecord().resources = false;  // the rows tell of them
    hudRecord().gold = true;
    hudRecord().popupPlaces = true;
    m_scrollView = ScrollView::create(m_infoList->getContentSize());
    m_scrollView->setDirection(ScrollView::vertical);
    m_scrollView->setDelegate(this);
    m_infoList->addChild(m_scrollView);
    m_mainNode->setOpacity(0);
    m_mainNode->runAction(FadeIn::create(0.5f));
    setTouchEnabled(true);

    // Several rows may turn in one frame, and they tell so from their own tick.
    m_observers.on({notice::upgradeNeedsChanged, notice::queueRented}, [this] { m_rebuild.once(0, [this] { updateInfo(); }); });
    m_observers.on({notice::resourcesChanged, notice::statesChanged}, [this] { showPrices(); });
    m_observers.on(notice::buildListChanged, [this](Dictionary* data) { refreshView(data); });
    updateInfo();
    return true;
}

void UpgradeWindow::onShown() {
    if (std::exchange(m_wasShown, true)) updateInfo();
    postNotification(notice::backButtonDown);
    npc();
}

void UpgradeWindow::refreshView(Dictionary* data) {
    if (data->has("buildId")) m_buildId = data->getInt("buildId");
    if (m_buildId > 1000000) m_pos = 0;
    updateInfo();
    npc();
}

int UpgradeWindow::type() const { return isNew() ? m_buildId : buildingIds::typeOf(m_buildId); }

Node* UpgradeWindow::getGuideNode(int key) {
    return (key == m_buildId || key == buildingIds::typeOf(m_buildId)) && m_upBtn->isEnabled() ? m_upBtn.get() : nullptr;
}

// --- what it shows

std::optional<FunBuildInfo> UpgradeWindow::building() const {
    if (isNew()) return FunBuildInfo(LocalController::shared()->getObjectByKey(std::to_string(m_buildId)));
    const FunBuildInfo* standing = buildings().getFunbuildById(m_buildId);
    return standing ? std::optional(*standing) : std::nullopt;
}

UpgradeNeeds UpgradeWindow::needsNow() const {
    const auto record = building();
    return record ? needsOf(*record, m_style.sciences) : UpgradeNeeds();
}

void UpgradeWindow::updateInfo() {
    m_rebuild.stop();
    const FunBuildInfo record = building().value_or(FunBuildInfo());
    if (record.type == 0) logWarn("there is no building {} to show", m_buildId);
    m_needs = needsNow();
    m_nameLabel->setString(lang(record.name));
    m_upBtnMsgLabel->setString(lang(isNew() ? "102126" : "102104"));
    m_btnMsgLabel->setString(lang(isNew() ? "102128" : "102127"));
    showPrices();
    showButtons(m_needs.canUpgrade, m_needs.canInstant);
    showRows();

    const bool stands = !isNew() && record.type > 0, rises = stands && record.level < maxBuildLevel(record.type);
    m_lvLabel->setString(stands ? lang("102272", record.level) + (rises ? "" : " " + lang("102183")) : "");
    m_nextLabel->setString(rises ? lang("102176") : "");
    m_nextLvLabel->setString(rises ? CC_ITOA(record.level + 1) : "");
    m_nextMsgLabel->setString(isNew() ? lang(record.description) : nextLevelHint(record));
    m_soldierId = isNew() ? "" : nextUnit(record).value_or(NextUnit()).id;
    updateParasInfo(record);
}

void UpgradeWindow::showPrices() {
    const UpgradeNeeds needs = needsNow();
    m_timeLabel->setString(written::countdown(needs.seconds));
    m_inBtnGoldNum->setString(written::count(needs.instantGold));
}

void UpgradeWindow::showButtons(bool upgrade, bool instant) {
    m_upBtn->setEnabled(upgrade);
    m_btnNode->setOpacity(upgrade ? 255 : 130);
    m_instantBtn->setEnabled(instant);
    m_inBtnNode->setOpacity(instant ? 255 : 130);
}

// The first row lies lowest, so what stands in the way most, buildings and builders, is on top.
void UpgradeWindow::showRows() {
    m_scrollView->getContainer()->removeAllChildren();
    float y = 25, highestLacking = FLT_MAX;
    int number = 0;
    for (const Need& need : m_needs.rows) {
        RequirementRow* row = m_style.makeRow(need);
        row->setBgDisplay(++number);
        row->setPosition(30, y);
        row->setTouchNode(m_infoList, m_buildId);
        m_scrollView->addChild(row);
        if (!need.met) highestLacking = y;
        y += m_style.rowHeight;
    }
    const auto [width, room] = m_infoList->getContentSize();
    const float height = y - 23;
    m_scrollView->setContentSize({width, height});
    // It starts at the first thing that is lacking; if nothing is, at its top.
    const float top = room - height;
    m_scrollView->setContentOffset({0, std::max(top, std::min(m_style.rowHeight / 2 - highestLacking, 0.f))});
    m_scrollView->setTouchEnabled(height >= room - 20);
    checkButtonLight();
}

void UpgradeWindow::setListTop(float y) {
    const Size size{m_infoList->getContentSize().width, y - m_infoList->getPositionY()};
    if (size.height == m_infoList->getContentSize().height) return;
    m_infoList->setContentSize(size);
    m_scrollView->setViewSize(size);
    showRows();
}

void UpgradeWindow::checkButtonLight() {
    for (auto& child : m_scrollView->getContainer()->getChildren()) {
        const float y = child->getPositionY() + m_scrollView->getContentOffset().y;
        if (auto* row = dynamic_cast<RequirementRow*>(child.get())) row->setButtonLight(y > 0 && y < m_scrollView->getViewSize().height);
    }
}

Sprite* UpgradeWindow::unitPicture(float size) {
    for (int index : {106, 110}) CCLoadSprite::autoDoResourceByCommonIndex(index, this);
    CCLoadSprite::autoDoResourceItemIcon(this);
    Sprite* picture = CCLoadSprite::createSpriteWithDefault("ico" + m_soldierId + "_small.png", unlockPicture(m_soldierId));
    picture->setGray(true);
    return CCCommonUtils::setSpriteMaxSize(picture, int(size), true);
}

Sprite* UpgradeWindow::adviserPicture(const char* frame) {
    Sprite* picture = CCLoadSprite::getSF(frame) ? CCLoadSprite::createSprite(frame) : Sprite::create();
    picture->setAnchorPoint({0.5f, 0});
    return CCCommonUtils::setSpriteMaxSize(picture, 400);
}

bool UpgradeWindow::onTouchBegan(Touch* touch, Event*) { return !m_soldierId.empty() && isTouchInside(m_iconNode, touch); }

void UpgradeWindow::onTouchEnded(Touch* touch, Event* event) {
    if (!isClosingNow() && onTouchBegan(touch, event)) openUnit(m_soldierId, m_buildId);
}

// --- warnings of both buttons

CallFunc* UpgradeWindow::later(Step step) {
    return CallFunc::create(live([this, step] { (this->*step)(); }));
}

void UpgradeWindow::warnOfDiner(Step then) {
    UserDefault& settings = UserDefault::getInstance();
    const bool serves = !isNew() && type() == buildingTypes::kDiner && foodShops().isInState();
    if (!serves || !settings.getStringForKey("FOODTIPS").empty()) return (this->*then)();
    settings.setStringForKey("FOODTIPS", "1");
    settings.flush();
    YesNoDialog::marchAlertShow(lang("78000023"), later(then), nullptr);
}

void UpgradeWindow::warnOfShield(Step then) {
    const int endsAt = GlobalData::shared()->shieldBase2;
    if (m_buildId != buildingIds::kHeadquarters || buildings().getMainCityLv() + 1 != endsAt) return (this->*then)();
    YesNoDialog::show(lang("108588", endsAt), later(then));
}

// --- the main button

void UpgradeWindow::onCreateOrUpClick() { warnOfDiner(&UpgradeWindow::onTouchUpBtn); }

void UpgradeWindow::onTouchUpBtn() {
    const UpgradeNeeds needs = needsNow();
    if (!needs.isAllowed) return updateInfo();
    if (needs.canUpgrade) return warnOfShield(&UpgradeWindow::onOkUp);

    // The builder who was free when the list was made is gone or taken.
    if (offerRent()) return;
    const QueueInfo* second = queues().getQueueInfoById(kSecondBuilder);
    const double now = GlobalData::shared()->getWorldTime();
    if (second && second->endTime != 0 && second->endTime <= now && second->isIdle(now)) YesNoDialog::showYesDialog(lang("E100009"));
    else CCCommonUtils::flyHint("icon_time.png", "", lang("102120"), 2, 3);
    postNotification("msg_build_cell");
    updateInfo();
}

bool UpgradeWindow::offerRent() {
    const int seconds = needsNow().seconds;
    const auto offer = rentOffer(m_needs.queueId, seconds);
    if (!offer) return false;
    auto rent = live([this, qid = m_needs.queueId, rentSeconds = offer->seconds] {
        queues().rentQueue(qid, rentSeconds, false, live([this, buildId = m_buildId] {
                               if (isRunning() && buildId == m_buildId && needsNow().canUpgrade) warnOfShield(&UpgradeWindow::onOkUp);
                           }));
    });
    const std::string job = lang(isNew() ? "102503" : "102502", m_nameLabel->getString());
    YesNoDialog::showQueueConfirm(lang("102297", offer->days),
                                  CallFunc::create(rent),
                                  lang("102501").c_str(),
                                  job.c_str(),
                                  offer->secondsLeft,
                                  seconds,
                                  lang("102174").c_str(),
                                  offer->gold);
    return true;
}

void UpgradeWindow::onYesOpen() {
    queues().rentQueue(kSecondBuilder, buildings().buildingBase[FunBuildController::kRentSeconds], true);
    FBUtilies::appEventHireWorker(buildings().getMainCityLv(), player().level);
}

void UpgradeWindow::onGotoSpdView() { finishFirstJob(queueTypes::kBuilding); }

void UpgradeWindow::onOkUp() {
    const auto price = [this] { return needsNow().missingGold; };
    if (price() < 1) return onLastUp(0);
    const auto ask = [this](int gold, const std::function<void()>& yes) {
        UpgradeNeeds needs = needsNow();
        const auto [wood, stone, iron, food] = needs.missing;
        const std::string text = lang(isNew() ? "102313" : "102312");
        auto* dialog = ConfirmDialogView::create(food, wood, iron, stone, 0, gold, yes, text, m_upBtnMsgLabel->getString());
        dialog->addExtraRes(needs.missingItems[itemIds::kChip], needs.missingItems[itemIds::kBlueprint]);
        openDialog(dialog);
    };
    askToPay(this, {price, ask, [this, price] { onLastUp(price()); }});
}

bool UpgradeWindow::send(int gold, bool forMissing) {
    if (!(isNew() ? buildings().startOpenFunBuild(m_buildId, m_pos, gold, forMissing)
                  : buildings().startUpFunBuild(m_buildId, gold, forMissing)))
        return false;
    sounds().playEffects("city_build");
    if (!isNew() && type() == buildingTypes::kDiner) foodShops().setEndTime(0);
    return true;
}

void UpgradeWindow::onLastUp(int missingGold) {
    if (!send(missingGold, missingGold > 0)) return;
    if (!isNew()) buildings().isProceedingQuest(buildings().getFunbuildById(m_buildId));
    // The city takes its preview away then.
    closeAllWindows();
    if (CityActors* city = CityActors::shown(); city && !isNew()) city->showBuildBtns(m_buildId);
}

// --- at once, for gold

void UpgradeWindow::onInstantClick() {
    if (type() == buildingTypes::kHeadquarters) warnOfShield(&UpgradeWindow::showWarningInstantUp);
    else warnOfDiner(&UpgradeWindow::showWarningInstantUp);
}

void UpgradeWindow::showWarningInstantUp() {
    if (!needsNow().canInstant) return updateInfo();
    const auto price = [this] {
        showPrices();
        return needsNow().instantGold;
    };
    askToPay(this, lang("102498", m_nameLabel->getString()), m_btnMsgLabel->getString(), price, [this] { onOkInstantUp(); });
}

void UpgradeWindow::onOkInstantUp() {
    if (!needsNow().canInstant) return updateInfo();
    const int nextLevel = building().value_or(FunBuildInfo()).level + 1;
    if (!send(needsNow().instantGold, false)) return;
    if (isNew() || buildings().getMainCityLv() < kStaysOpenFrom || nextLevel >= maxBuildLevel(type())) closeAllWindows();
    else showButtons(false, false);  // until the city tells of the new level, or the request is undone
}
