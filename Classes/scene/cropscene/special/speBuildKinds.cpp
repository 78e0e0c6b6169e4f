// The kinds of special buildings: what each shows, and what a tap on it does.
#include "CitySpecials.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipBubbles.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/notices.h"
#include "Ext/tell.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "SpeBuild.h"
#include "controller/Features.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/dailyrewards/SevenDayController.h"
#include "controller/events/ActivityController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/items/ToolController.h"
#include "controller/lottery/QJLotteryController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "controller/quests/DailyActiveController.h"
#include "controller/social/FriendsController.h"
#include "controller/social/SocialController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/account/accountKinds.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/dailyrewards/notices.h"
#include "records/data.h"
#include "records/heroes/notices.h"
#include "records/lord/notices.h"
#include "records/lottery/notices.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"
#include "records/social/notices.h"
#include "records/tutorial/notices.h"
#include "scene/cropscene/DozizedoSceneEx.h"
#include "scene/cropscene/buildingParts.h"
#include "scene/stages/TDStageSelectScene.h"
#include "view/city/TileOpenView.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/items/itemWindows.h"
#include "view/kit/Badge.h"
#include "view/kit/parts.h"
#include "view/lord/lord.h"
#include "view/lottery/lottery.h"
#include "view/social/social.h"
#include "view/stages/defence.h"
#include "view/store/store.h"
#include "view/troops/troops.h"
#include "view/upgrade/UnlockViews.h"

using namespace specialIds;
using namespace CCCommonUtils;

constexpr int kMerchantLevel = 6;
constexpr char kShipCard[] = "9006", kNewSevenDays[] = "new_sevenday_gift_switch2";

static void sound(const char* name) { sounds().playEffects(name); }
static void showTip(int id) { openDialog(Show424000TipView::create(id)); }

struct SpeBuild::Kind {
    int id;
    const char *layout, *name;  // name: a text key
    void (SpeBuild::*setUp)();
    void (SpeBuild::*tap)();
};

const SpeBuild::Kind& SpeBuild::kind() const {
    using B = SpeBuild;
    static constexpr Kind land{0, nullptr, nullptr, &B::setUpLand, &B::tapLand};
    // clang-format off
    static constexpr Kind kinds[] = {
        {kFlag,         "military_flag",     nullptr,  &B::setUpFlag,     &B::tapFlag},
        {kTalents,      "pichd_2",           "133000", &B::setUpTalents,  &B::tapTalents},
        {kMine,         "piclongdong_2",     nullptr,  &B::setUpMine,     &B::tapMine},
        {kHelpDesk,     "Mail",              nullptr,  &B::setUpHelpDesk, nullptr},
        {kTavern,       "picjiuguan_2",      nullptr,  &B::setUpTavern,   &B::tapTavern},
        {kTree,         "ChristmasTree",     nullptr,  nullptr,           nullptr},
        {kClosedSite,   "CityBuild_Open",    nullptr,  nullptr,           &B::tapClosedSite},
        {kMerchant,     "picMerchante",      "133178", &B::setUpMerchant, &B::tapMerchant},
        {kShip,         "pichuochuan",       "170067", &B::setUpShip,     &B::tapShip},
        {kLottery,      "piclotteryBuild_2", "170089", &B::setUpLottery,  &B::tapLottery},
        {kCargo,        "picCargo",          nullptr,  &B::setUpCargo,    &B::tapCargo},
        {kHeroHall,     "pichero_2",         "102605", &B::setUpHeroHall, &B::tapHeroHall},
        {kSignToIsland, "SignBoardItem",     nullptr,  nullptr,           &B::tapSignToIsland},
        {kSignToCity,   "SignBoardItem_Lua", nullptr,  nullptr,           &B::tapSignToCity},
        {kLastLine,     "picVAZEntrance_2",  "190900", &B::setUpLastLine, &B::tapLastLine},
        {kSignToFriends, "SignBoardFriends", "132103", &B::setUpSignToFriends, &B::tapSignToFriends},
    };
    // clang-format on
    const Kind* found = std::ranges::find(kinds, m_itemId, &Kind::id);
    return found == std::end(kinds) ? land : *found;
}

std::string SpeBuild::layoutName() const {
    if (kind().layout) return kind().layout;
    int picture = 1;
    if (m_itemId == 9992) picture = 2;
    else if (m_itemId != 9993 && isLand(m_itemId)) picture = m_itemId - 9991;
    return fmt::format("wasteland_{}_{}{}", data().cityArtSet, picture, m_unlockable ? "_2" : "");
}

void SpeBuild::setUpKind() {
    if (auto* name = dynamic_cast<Label*>(member("m_tipsName")); name && kind().name) name->setString(lang(kind().name));
    if (kind().setUp) (this->*kind().setUp)();
}

void SpeBuild::onClickThis() {
    if (kind().tap) (this->*kind().tap)();
    postGuideStep("MC", m_itemId);
}

// --- land that is still to be opened

void SpeBuild::setUpLand() {
    constexpr int kBurning = 9992;
    setLock(true, m_unlockable);
    if (m_unlockable) addParticles("Collection_Loop_", {3, 4}, {155, 110});
    if (m_itemId != kBurning) return;
    for (Vec2 place : {Vec2(95, 95), Vec2(215, 85)}) addParticles("RuinsFire_", {3, 4, 5}, place);
    addParticles("RuinsFire_", {6, 7}, {155, 130});
}

void SpeBuild::tapLand() {
    sound("ui_confirm");
    const auto land = buildings().bigTiles.find(m_itemId);
    if (land == buildings().bigTiles.end()) return;
    if (buildings().getMainCityLv() < land->second.lv) return showTip(m_itemId);
    postNotification(notice::cityViewSaved);
    const Vec2 target =
        m_corner + (member("m_signNode") ? member("m_signNode")->getPosition() : Vec2()) - Vec2(getContentSize().width / 2, 0);
    m_city.onMoveToPos(target.x, target.y, kMoveAboveMenu, 0.25f, 0.8f, true);
    openPanel(TileOpenView::create(m_itemId));
    tracking().changeScreen("Unlockarea");
}

void SpeBuild::tapClosedSite() {
    sound("city_building");
    toast("119000");
}

// --- signboards

void SpeBuild::tapSignToIsland() { DozizedoScene::signboardCallBack(); }

void SpeBuild::tapSignToCity() {
    if (auto* island = dynamic_cast<DozizedoSceneEx*>(&m_city)) island->signboardCallBack();
}

// It counts who asks for the player's friendship, until he has looked.
void SpeBuild::setUpSignToFriends() {
    Node* corner = Node::create();
    corner->setPosition(46, 56);
    m_tipNode->addChild(corner);
    Badge::on(
        corner,
        [] { return friends().unseenApplies(); },
        {notice::friendAppliesUnseen, notice::friendsLoaded, notice::friendAppliesSeen, notice::friendDeletedMe, notice::friendAsked});
}

void SpeBuild::tapSignToFriends() {
    sound("ui_confirm");
    openFriends();
}

// --- the flag

void SpeBuild::setUpFlag() {
    addParticles("ArmyFlag_", {1}, {0, 20});
    addParticles("ArmyFlag_", {2, 3}, {0, 250});
}

void SpeBuild::tapFlag() {
    sound("city_details");
    openTroops();
}

// --- turret talents

void SpeBuild::setUpTalents() {
    auto* rays = VQSkeletonAnimation::createWithFile("Spine/Dozizedo/TowerTalentAnim.json", "Dozizedo/Dozizedo_30.atlas");
    rays->setAnimation(0, "animation", true);
    rays->setPosition(150, 90);
    m_effectNode->addChild(rays, 1);
    addParticles("Collection_Loop_", {3, 4}, {90, 80});

    auto updateTreeTipsCard = [this] { show("m_treeTipsNode", canLearnTowerTalent()); };
    updateTreeTipsCard();
    m_observers.on(notice::towerTalentsChanged, updateTreeTipsCard);
    cycleTip(15, [this] {
        const std::string text = events().getActivityInfo();
        m_tipNode->removeAllChildren();
        if (text.empty()) return false;
        Node* tip = AllianceIntroTip::createAutoAdjust(kTipAbove, text, 210);
        tip->setPositionY(100);
        m_tipNode->addChild(tip);
        return true;
    });
}

void SpeBuild::tapTalents() {
    sound("city_building");
    openTowerTalents();
}

// --- the gold mine: only staff see its state

void SpeBuild::setUpMine() {
    addPlate(m_tipNode, "level_plate.png", {{-100, -121}, {200, 42}});
    addText(m_tipNode, "name", {0, -99}, {.font = 31, .anchor = 0.5f, .max = 182})->setString(lang("107000"));
    addParticles("Collection_Loop_", {3, 4}, {180, 170});
    if (player().isGameMaster()) m_check.every(1, [this] { checkMine(); });
}

void SpeBuild::checkMine() {
    const bool isLinked = !linkedId(accountKind("fb")).empty();
    setLock(!isLinked);
    if (isLinked && friendsMine().isFull() && friendsMine().restLeft() == 0) addEffectPop("ui_gold.png", [] { openFriendsMine(); });
    else removeSpeBuildState();
}

void SpeBuild::tapMine() {
    sound("city_building");
    openFriendsMine();
}

// --- the help desk

void SpeBuild::setUpHelpDesk() {
    if (data().supportMessageFlag > 0) showElvaChat();
}

void SpeBuild::showElvaChat() {
    show("m_elvaChatNode", true);
    if (Node* letter = member("m_elvaChatNode")) buildingBubbleAni(letter, 0, 5);
}

void SpeBuild::onElvaChatBtnClick() { show("m_elvaChatNode", false); }

// --- the tavern: the city has its place, but doesn't show it

void SpeBuild::setUpTavern() {
    setAllBuildVisible(false);
    addParticles("BaoZangGlow_", {1, 2}, {180, 105});
    dailyQuestCallBack();
    m_observers.on(notice::dailyQuestPrize, [this] { dailyQuestCallBack(); });
    cycleTip(30, [] { return dailyTasks().needShow(); });
}

void SpeBuild::dailyQuestCallBack() {
    if (!dailyTasks().isOn()) return;
    Scale9Sprite* frame = CCLoadSprite::createScale9Sprite("feedback_head.png");
    frame->setInsets(30, 30, 30, 30);
    frame->setPreferredSize({100, 100});
    Sprite* picture = CCLoadSprite::createSprite("item302.png");
    picture->setScale(0.8f);
    m_tipNode->removeAllChildren();
    for (auto [part, place] :
         {std::pair<Node*, Vec2>{frame, {0, 110}}, {CCLoadSprite::createSprite("feedback_head1.png"), {20, 60}}, {picture, {0, 110}}}) {
        part->setPosition(place);
        m_tipNode->addChild(part);
    }
    m_tipNode->setVisible(false);
    m_tipSeconds = 30;
}

void SpeBuild::tapTavern() { showBoxBuildBtnsView(); }

// --- the trader

void SpeBuild::setUpMerchant() {
    if (tools().getMerchante_state() != ToolController::kMerchantAway) {
        tools().setMerchante_state(ToolController::kMerchantHere);
        timelines()->runAnimationsForSequenceNamed("1");
    }
    AllianceIntroTip* tip = AllianceIntroTip::createAutoAdjust(kTipAbove, lang("104935"), 300);
    tip->setPositionY(80);
    tip->setAnimationAndPlay(120, 5);
    m_tipNode->addChild(tip);
    showMerchant();
    m_observers.on({notice::guideEnded, notice::headquartersUpgraded}, [this] { showMerchant(); });
}

// He comes when the tutorial is over, and from a level on his goods glow.
void SpeBuild::showMerchant() {
    setAllBuildVisible(!needsTutorial());
    m_effectNode->removeAllChildren();
    if (buildings().getMainCityLv() < kMerchantLevel) return;
    for (Vec2 place : {Vec2(215, 45), Vec2(245, 55), Vec2(265, 65)}) addParticles("BaoZangGlow_", {1, 2}, place);
    for (Vec2 place : {Vec2(110, 75), Vec2(125, 70), Vec2(140, 63), Vec2(150, 57)}) addParticles("BaoZangGlow_", {3}, place);
    addParticles("BaoZangGlow_", {4}, {170, 120});
    addParticles("BaoZangGlow_", {5}, {186, 123});
}

void SpeBuild::tapMerchant() {
    sound("city_building");
    if (tools().getMerchante_state() == ToolController::kMerchantAway) return toast("104940");
    sound("ui_confirm");
    if (needsTutorial()) return;
    if (buildings().getMainCityLv() < kMerchantLevel) showTip(kMerchant);
    else openMerchant();
}

// --- the supply airship

void SpeBuild::setUpShip() {
    m_observers.on(
        {notice::monthCardBubble, notice::monthCardsChanged, notice::purchaseAnswered, notice::sevenDaysBubble, notice::dayTurned},
        [this] { showShipBubble(); });
    showShipBubble();
    if (isBuyMonthCard(kShipCard) || !data().firstLoginToday || !storeState().isFirstLoginPopPending)
        addParticles("yuekagoumaihou_", {1}, {100, 100});
    m_tipNode->setVisible(false);
    m_tipNode->setScale(1.3f);
    m_check.every(1, [this] { showBuffTime(); });
}

static std::string buffIcon(int id) { return getPropById(std::to_string(id), "icon") + ".png"; }

void SpeBuild::showShipBubble() {
    // Despite its name, `canRewardMonthCard` tells that today's reward has been taken.
    const bool hasReward = isBuyMonthCard(kShipCard) && !canRewardMonthCard(kShipCard),
               hasSevenDays = data().sevenDayOpen && m_buildVisible;
    const int buff = sevenDays().isHave_Buff();
    if (hasReward)
        addEffectPop("icon_month_card.png", [this] {
            rewardMonthCard(kShipCard);
            storeState().isFirstLoginPopPending = false;
            removeSpeBuildState();
        });
    else if (hasSevenDays && sevenDays().canBuy())
        addEffectPop(checkIsOpenByKey(kNewSevenDays) ? "icon_sevenday_lott.png" : "icon_sevenday.png", openSevenDays);
    else if (hasSevenDays && buff) setSpriteScaleSize(addEffectPop(buffIcon(buff), openSevenDays), 56);
    else removeSpeBuildState();
}

void SpeBuild::showBuffTime() {
    const int state = sevenDays().isHave_Buff(), left = state ? int(sevenDays().buffEndTime - data().getWorldTime()) : 0;
    m_tipNode->removeAllChildren();
    if (m_tipNode->isVisible() && left <= 0) showShipBubble();  // it has just ended
    m_tipNode->setVisible(left > 0 && checkIsOpenByKey(kNewSevenDays));
    if (!m_tipNode->isVisible()) return;
    CCLabelVQ* time = CCLabelVQ::create(written::countdown(left), 20);
    time->setName("buffTime");
    time->setAnchorPoint(kAnchorMiddle);
    Scale9Sprite* plate = CCLoadSprite::createScale9Sprite("label_bg_1.png");
    plate->setPreferredSize({time->boundingBox().size.width + 50, time->boundingBox().size.height + 10});
    Sprite* buff = setSpriteMaxSize(CCLoadSprite::createSpriteWithDefault(buffIcon(state), "no_iconFlag.png"), 35, true);
    for (auto [part, x] :
         {std::pair<Node*, float>{plate, 0}, {time, 0}, {CCLoadSprite::createSprite("icon_shengji.png"), -80}, {buff, -80}}) {
        part->setPosition(x, -80);
        m_tipNode->addChild(part);
    }
}

void SpeBuild::tapShip() { showBoxBuildBtnsView(); }

// --- the lucky draw

static bool isLotteryAllowed() { return luckyDraw().open && buildings().getMainCityLv() >= luckyDraw().mainLvLim; }

void SpeBuild::setUpLottery() {
    setLock(!isLotteryAllowed() || luckyDraw().guide);
    const auto showAllowed = [this] {
        updateLockAni();
        addPracticeIconTip();
    };
    showAllowed();
    m_observers.on(notice::headquartersUpgraded, showAllowed);
    m_observers.on(notice::practiceTip, [this] { addPracticeIconTip(); });
    m_check.every(1.5f, [this] { timelines()->runAnimationsForSequenceNamed("2"); });
}

// Once it is allowed, the lock jumps until the player has been there.
void SpeBuild::updateLockAni() {
    if (m_lockSpr && isLotteryAllowed()) setLock(luckyDraw().isGuide("qj.lottery.act.Reward.view.flag"), true);
}

void SpeBuild::addPracticeIconTip() {
    if (isLotteryAllowed() && !luckyDraw().guide && data().resourceInfo.diamond > 100)
        addEffectPop("icon_practice.png", [this] { showLotteryAct(); });
    else removeSpeBuildState();
}

void SpeBuild::showLotteryAct() {
    if (!luckyDraw().runs) return toast("170249");
    if (!luckyDraw().open) return toast("170108");
    if (!isLotteryAllowed()) return showTip(kLottery);
    setLock(false);
    openLuckyDraw();
}

void SpeBuild::tapLottery() {
    if (!isInNewGuide()) showLotteryAct();
}

// --- the cargo

constexpr char kCargoClicked[] = "SPE_BUILD_CARGO_CLICK_PLAY", kCargoSeen[] = "SPE_BUILD_CARGO_isHaveClickPlay";

static void remember(const char* key, bool value) {
    UserDefault::getInstance().setBoolForKey(key, value);
    UserDefault::getInstance().flush();
}

void SpeBuild::setUpCargo() {
    checkCargo();
    m_check.every(1, [this] { checkCargo(); });
}

void SpeBuild::checkCargo() {
    if (portActs().cargoRewardTime > 0) addEffectPop("icon_cargo_play.png", [this] { tapCargo(); });
    else removeSpeBuildState();
}

void SpeBuild::tapCargo() {
    sound("city_building");
    checkCargo();
    if (!getRewardBtn()) return;
    openDefenceStart();
    tellGuide("CARGO_truck");
}

void SpeBuild::showParticalVisible(bool shown) {
    if (m_glowNode) m_glowNode->removeFromParent();
    m_glowNode = shown && m_itemId == kCargo ? Node::create() : nullptr;
    if (!m_glowNode) return;
    m_effectNode->addChild(m_glowNode, 1);
    constexpr struct {
        int first, last;
        Vec2 place;
    } glows[] = {
        {1, 4, {90, 90}},
        {5, 6, {58, 36}},
        {5, 6, {130, 68}},
    };
    for (auto& glow : glows)
        for (int i = glow.first; i <= glow.last; ++i)
            if (Node* particle = ParticleController::createParticle(fmt::format("DailyLogGlow_{}", i), glow.place))
                m_glowNode->addChild(particle);
}

bool SpeBuild::getIsClickPlay() const { return m_itemId != kCargo || UserDefault::getInstance().getBoolForKey(kCargoClicked); }
bool SpeBuild::getIsHaveClickPlay() const { return m_itemId == kCargo && UserDefault::getInstance().getBoolForKey(kCargoSeen); }

void SpeBuild::setIsClickPlay(bool clicked) {
    if (m_itemId == kCargo) remember(kCargoClicked, clicked);
}

void SpeBuild::onAnimationPlayFinished() {
    if (!getIsClickPlay() && !std::exchange(m_playAnimationFinish, true)) remember(kCargoSeen, true);
}

// --- the hero hall

// The picture changes while the layout's timeline has faded it out.
void SpeBuild::setUpHeroHall() {
    CCLoadSprite::autoDoResourceOfficerResource(this);
    CCLoadSprite::autoDoResourceByCommonIndex(100, this);
    reloadHreoIcon();
    m_observers.on({notice::buildingHeroChanged, notice::hallPictureOld}, [this] { reloadHreoIcon(); });
    m_check.once(2.1333334f, [this] {
        reloadHreoIcon();
        m_check.every(7.6666665f, [this] { reloadHreoIcon(); });
    });
}

void SpeBuild::reloadHreoIcon() {
    auto* picture = dynamic_cast<Sprite*>(member("m_heroIcon"));
    const HeroInfo* hero = heroes().getRandomHeroInfo();
    if (!picture || !hero) return;
    const Size room = picture->boundingBox().size;
    SpriteFrame* own = CCLoadSprite::getSF(getPropById(hero->heroId, "pic") + "_ban.png");
    picture->setSpriteFrame(own ? own : CCLoadSprite::loadResource("default_ban.png"));
    setSpriteScaleSize(picture, int(std::lround(std::max(room.width, room.height))));
}

void SpeBuild::tapHeroHall() {
    if (buildings().currentZoneOrder <= kFirstZonesEnd) toast("190969");
    else if (buildings().getMainCityLv() < data().heroEntry) toast("77775116", data().heroEntry);
    else showBoxBuildBtnsView();
}

// --- the last line, where tower battles begin

void SpeBuild::setUpLastLine() {
    for (Vec2 place : {Vec2(90, 70), Vec2(210, 70)}) addParticles("PVZentrance0", {1, 2}, place);
    show("m_powerVAZNode", data().stageStrength >= 100 && data().tdSwitch && buildings().currentZoneOrder > kFirstZonesEnd + 1);
    m_observers.on("msg_vaz_entrance_particle", [this](String* text) {
        const auto parts = splitString(text->getCString(), ";");
        if (parts.size() == 2 && toInt(parts[0]) == kLastLine) show("m_powerVAZNode", toInt(parts[1]) != 0);
    });
}

void SpeBuild::tapLastLine() { TDStageSelectScene::open(); }
