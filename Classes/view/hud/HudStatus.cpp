#include "Ext/CCDevice.h"
#include "Ext/GUI/HFHeadImgNode.h"
#include "Ext/notices.h"
#include "Ext/utils/written.h"
#include "UIComponentGold.h"
#include "commands/hud/HudCommands.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/lua/LuaController.h"
#include "controller/world/WorldController.h"
#include "engine/scene/progress.h"
#include "hudKit.h"
#include "records/city/CityState.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/lord/notices.h"
#include "records/marches/notices.h"
#include "records/stages/StageState.h"
#include "records/stages/notices.h"
#include "records/store/VipUtil.h"
#include "records/store/notices.h"
#include "view/dailyrewards/dailyrewards.h"

using namespace hud;

namespace {
struct StoreRow {
    const char *bar, *icon, *label, *background, *popupPlace;
    int building;  // that makes it
    int (FunBuildController::*openLevel)() const = nullptr;
};
// clang-format off
constexpr StoreRow storeRows[] = {  // by resource
    {"m_woodBarNode",  "m_woodIcon",  "m_wood",  "m_woodbg",  "m_woodPos",  buildingTypes::kOilWell},
    {"m_stoneBarNode", "m_stoneIcon", "m_stone", "m_stonebg", "m_stonePos", buildingTypes::kAlloyMine, &FunBuildController::getStoneOpenLv},
    {"m_ironBarNode",  "m_ironIcon",  "m_iron",  "m_ironbg",  "m_ironPos",  buildingTypes::kSteelMill, &FunBuildController::getIronOpenLv},
    {"m_foodBarNode",  "m_foodIcon",  "m_food",  "m_foodbg",  "m_foodPos",  buildingTypes::kFarm},
};
// clang-format on
constexpr int kGold = 5, kUnderlineTag = 110;
constexpr float kPowerFont = 24, kCountingFont = 30;

// Goods wait in the buildings that make them: when all of those are full, nothing more comes.
bool isFull(int buildingType) {
    bool any = false;
    for (auto& [id, building] : cityState().buildingMap) {
        if (buildingIds::typeOf(id) != buildingType) continue;
        if (!buildings().isFullOutPut(id)) return false;
        any = true;
    }
    return any;
}

// Only a quarter of each ring shows, from the bottom up.
float ringPercent(double has, double most) { return 50 + 25 * shareOf(has, most); }

ProgressTimer* addRing(Node* holder, const char* frame) {
    auto* ring = ProgressTimer::create(CCLoadSprite::createSprite(frame));
    holder->addChild(ring);
    return ring;
}

// For players who stay away: after two days, and each day from then on.
void setReturnReminders() {
    constexpr int kFirstId = 20151020, kDay = 86400;
    const bool settled = mainLevel() > 3;
    auto remind = [](int id, int days, const char* text, const char* type) {
        CCDevice::cancelNotice(id);
        CCDevice::pushNotice(id, days * kDay, lang(text), "0", type);
    };
    remind(kFirstId, 2, settled ? "77770110" : "77770100", settled ? "24" : "23");
    for (int days = 3; days < 30; ++days) remind(kFirstId + days, days, days <= 6 ? "77770120" : "77770130", days <= 6 ? "25" : "26");
}
}

HudStatus::HudStatus(UIComponent& hud) : HudPart(hud) {}
HudStatus::~HudStatus() = default;

void HudStatus::bind(const Layout& layout) {
    BIND_PART(m_pic, m_level, m_expNode, m_stamineNode, m_power, m_pFlagL, m_powerParticleNode, m_expParticleNode, m_sprVip, m_vipText,
              m_healthTxt, m_healthSpr, m_heathProgressNode, m_stageStrength, m_stageStrengthVal, m_nodeGoldIcon, m_bagPos, m_serverNode,
              m_serverIdText, m_goHomeBtn, m_findIcon, m_newFavoriteIcon, m_xCoordLabel, m_xCoordText, m_yCoordLabel, m_yCoordText,
              m_zCoordLabel, m_zCoordText);
    for (size_t i = 0; i < m_stores.size(); ++i) {
        const StoreRow& row = storeRows[i];
        const CCSafeObject<Node> bar = memberOf<Node>(layout, row.bar);
        m_stores[i] = {bar,
                       memberOf<Node>(layout, row.icon),
                       memberOf<Node>(layout, row.background),
                       memberOf<Node>(layout, row.popupPlace),
                       memberOf<CCLabelVQ>(layout, row.label),
                       bar->getPosition()};
    }
}

void HudStatus::start() {
    m_flyTextNode = Node::create();
    m_flyTextNode->setPositionY(m_node->getContentSize().height - 40);
    m_node->addChild(m_flyTextNode);
    m_gold = UIComponentGold::create(player().gold);
    m_nodeGoldIcon->addChild(m_gold);
    m_expRing = addRing(m_expNode, "GameUI_Exp_Bar.png");
    m_staminaRing = addRing(m_stamineNode, "GameUI_Stamine_Bar.png");
    m_staminaRing->setReverseDirection(true);
    m_healthRing = addRing(m_heathProgressNode, "icon_health_bg.png");
    m_xCoordLabel->setString("X:");
    m_yCoordLabel->setString("Y:");
    m_zCoordLabel->setString("K:");
    if (!session().begun) setReturnReminders();

    m_isEndPower = true;
    setUserData();
    updateResStatus();
    onUpdateStamine();
    updateHealth();
    refreshVIPStatus();
    onChangePic();
    setSerchCoordState();
    setFavoriteIconVisible(false);

    m_observers.onAny(notice::resourcesChanged, [this](Ref* quiet) { onCityResoureceUpdate(quiet); });
    m_observers.on(notice::powerGained, [this] { playAddPowerAni(); });
    m_observers.on(notice::staminaChanged, [this] { onUpdateStamine(); });
    m_observers.on(notice::lineEnergyChanged, [this] { updateStageStrength(); });
    m_observers.on(notice::cityHealthChanged, [this] { updateHealth(); });
    m_observers.on(notice::vipChanged, [this] { refreshVIPStatus(); });
    m_observers.on({notice::portraitChanged, notice::lordStateChanged}, [this] { onChangePic(); });
    m_observers.on(notice::nudgePortrait,
                   [this] { m_pic->runAction(Sequence::create(ScaleTo::create(0.2f, 1.2f), ScaleTo::create(0.3f, 1))); });
}

// --- stores and gold

void HudStatus::updateGold(int gold) {
    player().gold = gold;
    if (UIComponent* hud = UIComponent::getInstance()) hud->updateResStatus();
}

void HudStatus::updateResStatus() {
    showLevel();
    if (!isWelcomeDrawOpen()) showStock();
    scripting().tellScripts("update.res", "");
}

void HudStatus::showStock() {
    m_gold->setGoldValue(player().gold);
    for (int resource = 0; Store & store : m_stores) {
        store.amount = CCCommonUtils::getCurResourceByType(resource++);
        store.label->setString(written::brief(store.amount));
    }
}

void HudStatus::onCityResoureceUpdate(Ref* quiet) {
    if (isWelcomeDrawOpen()) return;  // its reels still turn
    if (dynamic_cast<Bool*>(quiet)) return updateResStatus();
    for (size_t i = 0; i < m_stores.size(); ++i) {
        Store& store = m_stores[i];
        const long long change = (long long)CCCommonUtils::getCurResourceByType(int(i)) - store.amount;
        const bool full = change == 0 && isFull(storeRows[i].building);
        const bool news = full && !store.toldFull;
        store.toldFull = full;
        if ((change == 0 && !news) || !store.bar->hasVisibleParents()) continue;
        const std::string text = change == 0 ? lang("102286") : fmt::format("{:+}", change);
        CCCommonUtils::flyUiResText(text,
                                    m_flyTextNode,
                                    {store.bar->getPositionX() + 30, 0},
                                    change < 0 ? palette::red : palette::green,
                                    change < 0 ? kFloatSinking : kFloatBordered,
                                    20);
    }
    updateResStatus();
}

void HudStatus::showStores(bool atPopupPlaces) {
    for (size_t i = 0; i < m_stores.size(); ++i) {
        Store& store = m_stores[i];
        const auto openLevel = storeRows[i].openLevel;
        store.bar->setVisible(!openLevel || mainLevel() >= (buildings().*openLevel)());
        store.bar->setPosition(atPopupPlaces ? store.popupPlace->getPosition() : store.home);
        store.background->setVisible(!atPopupPlaces);
        if (Node* underline = store.bar->getChildByTag(kUnderlineTag)) underline->setVisible(!atPopupPlaces);
    }
}

// --- where things fly to

Node* HudStatus::iconOf(int resource) const {
    return resource == kGold                                  ? m_nodeGoldIcon.get()
           : resource >= 0 && resource < int(m_stores.size()) ? m_stores[resource].icon.get()
                                                              : nullptr;
}

Vec2 HudStatus::pointOf(Node* node) const {
    return node && node->getParent() && node->hasVisibleParents() ? middleOf(node) - Vec2(0, m_node->getContentSize().height) : Vec2();
}

Vec2 HudStatus::getIconPos(int resource) const { return pointOf(iconOf(resource)); }
Vec2 HudStatus::getIconWorldPoint(int resource) const { return iconOf(resource) ? middleOf(iconOf(resource)) : Vec2(); }
Vec2 HudStatus::getHeadPicWorldPoint() const { return middleOf(m_pic); }

void HudStatus::playIconByType(int resource) {
    if (resource < 0 || resource >= int(m_stores.size())) return;
    m_stores[resource].icon->runAction(Sequence::create(ScaleTo::create(0.1f, 0.8f), ScaleTo::create(0.1f, 1)));
}

// --- the player

void HudStatus::showLevel() {
    const int highest = data().playerMaxK1;
    m_level->setString(highest > 0 && player().level >= highest ? lang("102183") : CC_ITOA(player().level));
}

void HudStatus::setUserData() {
    showLevel();
    const double total = player().getTotalPower();
    const bool isAtEnd = m_isEndPower || total <= m_shownPower;
    m_isEndPower = false;
    if (isAtEnd) {
        m_powerTimer.stop();
        showPower(total);
    } else playAddPowerAni();

    const HeroInfo* hero = heroes().getHeroCurMaxExp();
    m_expRing->setPercentage(hero ? ringPercent(hero->heroCurrentExp, hero->heroLvMaxExp) : ringPercent(player().exp, player().maxExp));
    updateStageStrength();
    if (player().exp > player().maxExp && session().levelRequests < 4) {  // the level lags behind
        ++session().levelRequests;
        (new UserLevelCommand)->sendAndRelease();
    }
}

void HudStatus::showPower(double power) {
    m_shownPower = power;
    m_power->setString(written::count((long long)power));
    m_power->setFontSize(getIsPlayingPowerAni() ? kCountingFont : kPowerFont);
}

void HudStatus::playAddPowerAni() {
    const double total = player().getTotalPower();
    if (getIsPlayingPowerAni()) return;
    if (total <= m_shownPower) return showPower(total);
    if (m_shownPower < 1 && m_powerGain > 0) m_shownPower = std::max(1., total - m_powerGain);
    const double gain = total - m_shownPower;
    const int pulses = int(std::clamp(std::ceil(gain / 2), 1., 9.));
    m_powerStep = std::max(1., std::floor(gain / (2 * pulses)));
    m_powerTicks = 0;
    m_pFlagL->stopAllActions();
    m_pFlagL->runAction(Sequence::create(
        DelayTime::create(0.05f), Repeat::create(Sequence::create(ScaleTo::create(0.1f, 0.85f, 1), ScaleTo::create(0.1f, 1)), pulses)));
    m_powerTimer.every(0.05f, [this] { playPowerAni(); });
}

void HudStatus::playPowerAni() {
    const double total = player().getTotalPower();  // it may change meanwhile
    if (++m_powerTicks < 10 && m_shownPower + m_powerStep < total && !m_isEndPower) return showPower(m_shownPower + m_powerStep);
    m_powerTimer.stop();
    m_isEndPower = false;
    m_powerGain = 0;
    showPower(total);
}

void HudStatus::onUpdateStamine() {
    m_staminaRing->stopAllActions();
    m_staminaRing->runAction(ProgressFromTo::create(
        0.1f, m_staminaRing->getPercentage(), ringPercent(std::max(0, world().stamina.points), data().worldConfig.maxStamina)));
}

void HudStatus::updateStageStrength() {
    const int has = data().stageStrength, most = data().stageStrengthLimit;
    m_stageStrength->setScaleX(shareOf(has, most));
    m_stageStrengthVal->setString(most > 0 ? fmt::format("{}/{}", has, most) : "");
}

void HudStatus::updateHealth() {
    const QHTowerDefenseInfo& defence = stageState().towerDefenseInfo;
    m_healthTxt->setString(CC_ITOA(defence.healthValue));
    m_healthRing->setPercentage(float(defence.healthValue));
    m_healthSpr->setVisible(defence.healthValueState == 1);
}

void HudStatus::refreshVIPStatus() {
    const int left = player().vipEndTime - data().getWorldTime();
    buildings().checkFreeTime(true);
    m_vipText->setString(lang("103001", VipUtil::getVipLevel(player().vipScore)));
    m_vipText->setColor(left < 1 ? Color3B{200, 200, 200} : Color3B{253, 208, 43});
    CCCommonUtils::setSpriteGray(m_sprVip, left < 1);
    m_vipTimer.stop();
    if (left >= 1) m_vipTimer.once(float(left) + 2, [this] { refreshVIPStatus(); });
}

void HudStatus::onChangePic() {
    constexpr int kHeadSize = 70;
    if (SpriteFrame* frame = CCLoadSprite::loadResource(player().getPic()); frame != CCLoadSprite::getWhiteSpriteFrame()) {
        m_pic->removeAllChildren();
        Sprite* head = Sprite::createWithSpriteFrame(frame);
        head->setScale(kHeadSize / head->getContentSize().width);
        m_pic->addChild(head);
    }
    if (player().isUseCustomPic()) HFHeadImgNode::create()->initHeadImgUrl2(m_pic, player().getCustomPicUrl(), 1, kHeadSize);
}

// --- on the map

void HudStatus::setServerText(int serverId) {
    const ServerListInfo* server = world().findServer(serverId);
    const std::string name = server ? server->name : "";
    m_serverIdText->setString(lang("108762", name.empty() ? CC_ITOA(serverId) : name));
}

void HudStatus::setSerchCoordState() {
    const bool abroad = !player().isInSelfServer() && !world().isInGreatLaunchCenter();
    m_xCoordLabel->setPositionX(abroad ? -5 : -81);
    m_xCoordText->setPositionX(abroad ? 16 : -55);
    m_yCoordLabel->setPositionX(abroad ? 62 : -5);
    m_yCoordText->setPositionX(abroad ? 86 : 16);
    m_zCoordLabel->setVisible(abroad);
    m_zCoordText->setVisible(abroad);
    m_serverNode->setVisible(abroad);
    m_goHomeBtn->setVisible(!player().isInSelfServer());
    m_findIcon->setPositionX((abroad ? m_zCoordLabel : m_xCoordLabel)->getPositionX() - 50);
}
