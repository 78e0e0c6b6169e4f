// Which buttons the ring has, where they stand and what they show.
#include "FunBuildBtnsView.h"
#include "DozizedoBaseScene.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "buildingParts.h"
#include "controller/city/FoodShopController.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingJobs.h"
#include "controller/items/ToolController.h"
#include "controller/quests/QuestController.h"
#include "controller/queue/QueueController.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/research/ScienceInfo.h"
#include "records/troops/soldierIds.h"
#include "view/tutorial/tutorial.h"

using namespace buildingTypes;
using Phase = FunBuildBtnsView::Phase;

constexpr float kIconSize = 84;

static int itemCount(int id) { return tools().getToolInfoById(id).getCNT(); }
static bool isCamp(int type) { return type >= kInfantryBarracks && type <= kZombiePens; }

static HeroStateType lordState() {
    const HeroInfo* lord = ownHero(kLordHero);
    return lord ? lord->getHeroState() : HERO_FREE;
}

void FunBuildBtnsView::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_goldLabel, m_IncreasedGlodTxt, m_IncreasedGold, m_IncreasedNode, m_IncreasedTime, m_msgV5, m_name5, m_nameLabel,
                 m_nameNode, m_npcNameLabel, m_spdNode, m_speedParNode, m_speedParNode_1, m_toolNode, m_touchNode, m_white, m_white_2,
                 m_white_3, npcIconNode, npcNode, onBtn1Click, onBtn2Click, onBtn3Click, onBtn4Click, onBtn5Click, onBtn6Click,
                 onBtnHeroClick, onBtnMaterialClick);

    static constexpr struct {
        char key;
        const char *holder, *button, *icon, *caption;
    } orbs[] = {
        {'1', "m_btn1Node", "m_btn1", "m_icon1Node", "m_name2"},
        {'2', "m_btn2Node", "m_btn2", "m_icon2Node", "m_name1"},
        {'3', "m_btn3Node", "m_btn3", "m_icon3Node", "m_name3"},
        {'4', "m_btn4Node", "m_btn4", "m_icon4Node", "m_name4"},
        {'5', "m_btn5Node", "m_btn5", "m_icon5Node", "m_msg5"},
        {'6', "m_btn6Node", "m_btn6", "m_icon6Node", "m_msg6"},
        {'h', "m_heroNode", "m_btnhero", "m_iconHero", "m_heroName"},
        {'m', "m_materialNode", "m_btnMaterial", "m_iconMaterial", "m_materialName"},
    };
    for (auto& orb : orbs) {
        const Binding<Orb> parts[] = {
            {orb.holder, &Orb::holder},
            {orb.button, &Orb::button},
            {orb.icon, &Orb::icon},
            {orb.caption, &Orb::caption},
        };
        layout.bind(m_orbs[orb.key], parts);
    }
}

bool FunBuildBtnsView::init(DozizedoBaseScene* city) {
    if (!load("BuildBtnView")) return false;
    m_city = city;
    m_orbs['2'].caption->setString(lang("102271"));
    for (auto& [key, orb] : m_orbs)
        orb.button->addHandler(ControlEvent::touchDown, [this](Ref* button, ControlEvent) { showParticle(static_cast<Node*>(button)); });
    // One of them shows a beginner the way.
    for (Node* glow : std::initializer_list<Node*>{m_white, m_white_2, m_white_3}) {
        const float size = glow->getScale();
        glow->runAction(RepeatForever::create(Sequence::create(ScaleTo::create(0.4f, size * 1.3f), ScaleTo::create(0.4f, size))));
    }
    setVisible(false);
    setTouchEnabled(true);
    return true;
}

FunBuildInfo* FunBuildBtnsView::info() const { return buildings().getFunbuildById(m_buildId); }
int FunBuildBtnsView::type() const { return buildingIds::typeOf(m_buildId); }
int FunBuildBtnsView::boostLeft() const { return std::max(0, int(info()->effectTime - data().getWorldTime())); }
Phase FunBuildBtnsView::phase() const {
    return info()->state != buildingState::idle ? Phase::busy : runningJob(type()) != QUEUE_NONE ? Phase::queue : Phase::idle;
}

bool FunBuildBtnsView::onTouchBegan(Touch* touch, Event*) { return isOpen() && isTouchInside(m_touchNode, touch); }

// --- opening and closing

void FunBuildBtnsView::onShow(int buildId) {
    if (isOpen() && buildId != m_buildId) onHideShadow(false);
    m_buildId = buildId;
    if (!info()) return onHideShadow(true);
    m_guideButton = 0;
    m_isShown = m_closing = false;
    setVisible(true);
    play("FadeIn", [this] { m_isShown = true; });
    popups().waitForPause();
    m_tick.every(1, [this] { onEnterFrame(); });
    onShowInfo();
}

void FunBuildBtnsView::onHide() {
    if (!isOpen()) return;
    onHideShadow(false);
    setVisible(m_closing = true);
    play("FadeOut", [this] { setVisible(false); });
}

void FunBuildBtnsView::onHideShadow(bool forgetTap) {
    m_speedParNode->removeAllChildren();
    m_speedParNode_1->removeAllChildren();
    m_isShown = false;
    m_tick.stop();
    m_city->showRange(-1);
    setVisible(false);
    m_city->stopShadow(m_buildId);
    if (forgetTap) m_city->onResetLastBuildId();
}

// --- which buttons

// Whether this building can have the button at all, just now.
bool FunBuildBtnsView::has(char key) const {
    switch (key) {
        case '1': return type() != kCloneLab || lordState() != HERO_CLONED;
        case '2': return true;
        case '5': return m_toolItemId == itemIds::kSpeedUp5m || (m_toolItemId && itemCount(m_toolItemId) > 0);
        case 'm': return CCCommonUtils::checkIsOpenByKey("armory_workshop_switch");
        case 'h': return buildings().hasHeroPost(m_buildId);
    }
    if (key == '4' && type() == kInstitute) return m_qid2 != QUEUE_NONE;
    if (key == '4' && isCamp(type()) && m_phase == Phase::idle && buildings().getMainCityLv() < player().baseBuildingLevel) return false;
    if (key == '3' && type() == kRescueStation && boostLeft() > 0) return false;
    if (key == '3' && type() == kHireCamp && info()->level < 1) return false;
    return function(key);
}

std::string FunBuildBtnsView::wantedButtons() const {
    constexpr auto only = [](int wanted) { return std::pair{wanted, wanted}; };
    constexpr std::pair<int, int> camps{kInfantryBarracks, kZombiePens}, mines{kAlloyMine, kFarm}, any{0, 999999};
    static constexpr struct {
        Phase phase;
        std::pair<int, int> types;
        std::string_view buttons, withHero = "";
    } rows[] = {
        // the first that fits
        {Phase::idle, only(kHeadquarters), "2146"},
        {Phase::idle, camps, "2143"},
        {Phase::idle, mines, "53214"},
        {Phase::idle, only(kChipWorks), "53214"},
        {Phase::idle, only(kRescueStation), "53214"},
        {Phase::idle, only(kArmory), "2134m"},
        {Phase::idle, any, "21346"},

        {Phase::busy, only(kHeadquarters), "5246", "h2546"},
        {Phase::busy, only(kEmbassy), "25346"},
        {Phase::busy, only(kWarRoom), "235", "h253"},
        {Phase::busy, only(kInstitute), "25"},
        {Phase::busy, {kHospital, kTrapWorks}, "25"},
        {Phase::busy, camps, "245"},
        {Phase::busy, only(kArmory), "245"},
        {Phase::busy, only(kHireCamp), "2345"},
        {Phase::busy, only(kDiner), "25"},
        {Phase::busy, {kChipWorks, kRescueStation}, "25"},
        {Phase::busy, only(kMissileSilo), "25"},
        {Phase::busy, any, "2543"},

        {Phase::queue, only(kArmory), "2534m"},
        {Phase::queue, only(kRescueStation), "324"},
        {Phase::queue, only(kHireCamp), "2345"},
        {Phase::queue, any, "2543"},
    };
    auto& row = *std::ranges::find_if(
        rows, [&](auto& each) { return each.phase == m_phase && type() >= each.types.first && type() <= each.types.second; });
    std::string buttons = has('h') && !row.withHero.empty() ? std::string(row.withHero) : "h" + std::string(row.buttons);
    std::erase_if(buttons, [this](char key) { return !has(key); });
    return buttons;
}

void FunBuildBtnsView::ShowBtnPos() {
    static const std::vector<Vec2> compact[] = {{{0, -33}}, {{-62, -27}, {62, -25}}, {{-112, -12}, {0, -33}, {112, -8}}};
    constexpr Vec2 odd[] = {{-240, 85}, {-140, -15}, {0, -50}, {140, -10}, {240, 90}};
    constexpr Vec2 even[] = {{-270, 155}, {-195, 35}, {-73, -40}, {73, -40}, {195, 40}, {270, 160}};
    constexpr float kLarge = 1.3f;
    const size_t count = m_buttons.size();
    const Vec2* large = (count % 2 ? odd : even) + (6 - count) / 2;
    const float scale = data().buildingButtonEnlarge ? kLarge : 1;
    for (auto& [key, orb] : m_orbs) {
        const size_t i = m_buttons.find(key);
        orb.holder->setVisible(i < count);
        if (i >= count) continue;
        orb.holder->setScale(scale);
        orb.holder->setPosition(scale == 1 && count <= 3 ? compact[count - 1][i] : large[i] * (scale / kLarge));
        // A name, below its button, lies over the neighbour further down.
        orb.holder->setLocalZOrder(200 + int(orb.holder->getPositionY()));
    }
}

// --- what they show

void FunBuildBtnsView::onShowInfo() {
    m_phase = phase();
    m_qid = m_phase == Phase::busy ? queues().getMinTimeQidByType(queueTypes::kBuilding, std::to_string(m_buildId)) : runningJob(type());
    m_qid2 = QUEUE_NONE;
    if (std::vector<int> both;
        m_phase == Phase::queue && type() == kInstitute && queues().getAllQidByType(queueTypes::kResearch, both) > 1) {
        m_qid = both[0];
        m_qid2 = both[1];
    }
    const Booster* boost = booster(type());
    m_toolItemId = m_phase != Phase::idle ? itemIds::kSpeedUp5m : boost && boostLeft() == 0 ? boost->item : 0;
    m_buttons = wantedButtons();
    ShowBtnPos();
    followMap(*this, m_city, [this] { place(); });
    npc();

    const bool idle = m_phase == Phase::idle;
    m_spdNode->setVisible(!idle);
    dress('1', idle ? "build_up_icon.png" : "", lang(idle ? "102270" : "104903"));
    dress('h', "icon_stationed.png", lang("200600"));
    dress('m', "icon_material_new.png", lang("77100002"));
    dressFunctions();
    if (type() == kDiner && foodShops().isInState()) CCCommonUtils::setAllSpriteGray(m_orbs['3'].icon, true);
    onUpdateToolBtn();
    showHighlights();
    onEnterFrame();
}

void FunBuildBtnsView::place() {
    const bool idle = m_phase == Phase::idle, serves = type() == kDiner && foodShops().isInState();
    float usualHeight = -23.6f;
    if (m_phase == Phase::busy) usualHeight = -93.6f;
    else if (!idle) usualHeight = -101.6f;
    else if (serves) usualHeight = -53.6f;
    m_lacksRoom = keepRingOnScreen(*this, *m_toolNode, usualHeight);
    const Vec2 shift = m_toolNode->getPosition() - Vec2(0, usualHeight);  // the name goes along
    const float nameHeight = (!idle ? 310 : serves ? 290 : 250) - (buildingRow(type()).plot == Plot::field ? 100 : 0);
    for (Node* plate : {m_nameNode.get(), npcNode.get()}) plate->setPosition(Vec2(0, nameHeight) + shift);
}

void FunBuildBtnsView::dress(char key, const std::string& picture, const std::string& caption) {
    const Orb& orb = m_orbs[key];
    orb.icon->removeAllChildren();
    if (!picture.empty() && orb.holder->isVisible()) icon(orb.icon, picture, kIconSize);
    orb.caption->setString(caption);
    orb.button->setEnabled(true);
    orb.button->setOpacity(255);
}

void FunBuildBtnsView::dressFunctions() {
    for (char key : {'3', '4', '6'})
        if (const Function* row = function(key))
            dress(key, *row->icon ? row->icon : CCCommonUtils::getResourceIconByType(boostRow(type())->ringIcon), lang(row->caption));
    if (type() == kCloneLab && lordState() == HERO_CAPTURED && data().cloneSwitch) dress('3', "icon_clone.png", lang("78000203"));
    if (type() == kCloneLab && lordState() == HERO_EXECUTED) dress('3', "icon_fuhuo.png", lang("78000202"));
    m_IncreasedNode->setVisible(booster(type()));
}

void FunBuildBtnsView::showBoost() {
    const int left = boostLeft();
    const auto price = info()->paraTexts.find(booster(type())->pricePara);
    m_IncreasedGold->setVisible(left == 0);
    m_IncreasedGlodTxt->setString(left == 0 && price != info()->paraTexts.end() ? price->second : "");
    m_IncreasedTime->setString(
        type() == kRescueStation ? "" : CCCommonUtils::changeTimeAddUnit(left > 0 ? left : buildings().getBoostDuration()));
    m_IncreasedTime->setColor(left > 0 ? Color3B(255, 255, 255) : Color3B(129, 212, 150));
    const Orb& orb = m_orbs['3'];
    orb.caption->setString(lang(left > 0 ? "102291" : "102293"));
    orb.button->setOpacity(left > 0 ? 200 : 255);
    CCCommonUtils::setAllSpriteGray(orb.icon, left > 0);
}

void FunBuildBtnsView::onUpdateToolBtn() {
    if (!m_toolItemId) return;
    const bool speedsUp = m_toolItemId == itemIds::kSpeedUp5m;
    const std::string picture = CCCommonUtils::getIcon(std::to_string(m_toolItemId));
    dress('5', picture, lang(speedsUp ? "104903" : "102293"));
    m_name5->setString(speedsUp ? "" : lang("104907", std::to_string(itemCount(m_toolItemId))));
    m_msgV5->setString(speedsUp ? "" : "1" + lang("105592"));
    if (m_qid2 != QUEUE_NONE) dress('4', picture, lang("104903") + "2");
}

void FunBuildBtnsView::npc() {
    const char* adviser = buildingRow(type()).adviser;
    m_nameNode->setVisible(!*adviser);
    npcNode->setVisible(*adviser);
    for (CCLabelVQ* label : {m_nameLabel.get(), m_npcNameLabel.get()}) label->setString(lang(info()->name));
    npcIconNode->removeAllChildren();
    if (!*adviser) return;
    Sprite* portrait = CCLoadSprite::createSprite(adviser);
    portrait->setAnchorPoint({0.5f, 0});
    npcIconNode->addChild(portrait);
}

// Glows behind the buttons that a beginner should press next.
void FunBuildBtnsView::showHighlights() {
    constexpr int kFirstScience = 700200;
    UserDefault& settings = UserDefault::getInstance();
    const std::string quest = quests().guidedQuest();
    const int level = info()->level;
    const auto science = scienceInfo().scienceMap.find(kFirstScience);
    const bool researches = science != scienceInfo().scienceMap.end() && science->second.finishTime > data().getWorldTime();
    const QueueInfo* job = queues().getQueueInfoById(m_qid);

    m_white_3->setVisible((type() == kHeadquarters && (quest == "2300102" || quest == "2300103" || quest == "2300104")) ||
                          (isCamp(type()) && quest == "2200102") || (type() == kHospital && quest == "2201102"));
    m_white_2->setVisible((type() == kInstitute && quest == "2402502" && !researches) || (type() == kGunneryRange && quest == "2203101") ||
                          (isCamp(type()) && quest == "2403001") ||
                          (type() == kRadar && !settings.getStringForKey("onZombieGuide").empty()));
    m_white->setVisible(
        (type() == kHeadquarters && level == 3) || (type() == kWall && (level == 1 || quest == "2200602")) ||
        (type() == kInstitute && researches) || (type() == kGunneryRange && level == 1 && info()->state == buildingState::upgrading) ||
        (type() == kInfantryBarracks && quest == "2202101" && job && QueueController::getItemId(job->key) == soldierIds::kInfantry));

    if (type() != kWall || m_phase != Phase::busy || player().isFirstJoin != 1 || player().isInAlliance()) return;
    if (level != (CCCommonUtils::checkIsOpenByKey("join_alliance_delay") ? 4 : 2) || !settings.getStringForKey("firstOpenAlliance").empty())
        return;
    settings.setStringForKey("firstOpenAlliance", "8120300");
    startGuide("8120300");
}

void FunBuildBtnsView::onShowSpeedParticle() {
    if (!isOpen() || m_speedParNode->getChildrenCount()) return;
    for (Node* glow : addEffects(m_speedParNode, "tongyongGlow_", {1})) glow->setScale(1.5f);
    for (Node* glow : addEffects(m_speedParNode_1, "tongyongGlow_", {2, 3})) glow->setScale(1.6f);
}

void FunBuildBtnsView::showParticle(Node* button) {
    for (int tag : {10, 11}) {
        button->removeChildByTag(tag);
        Sprite* flash = CCLoadSprite::createSprite("ico_jz_xuan_bg02.png");
        flash->setFlippedX(tag == 11);
        flash->setPosition(Vec2(button->getContentSize()) / 2);
        button->addChild(flash, tag, tag);
        flash->runAction(Sequence::create(FadeOut::create(0.3f), RemoveSelf::create()));
    }
}

// --- each second

void FunBuildBtnsView::onEnterFrame() {
    if (!info()) return onHideShadow(true);
    const QueueInfo* job = queues().getQueueInfoById(m_qid);
    const int left = job ? int(job->finishTime - data().getWorldTime()) : 0;
    if (job && job->type == queueTypes::kBuilding && left <= QJCommonUtils::getBuildingFreeTime())
        return onHideShadow(true);  // the bubble takes over
    if (m_phase == Phase::queue && left < 1 && type() != kRescueStation) {
        onHideShadow(true);
        m_city->setUnMoveScence(false);
        return postGuideStep("BU", type(), "cd");
    }
    if (phase() != m_phase) return onHideShadow(true);
    if (job) m_goldLabel->setString(written::count(CCCommonUtils::getGoldByTime(left)));
    if (wantedButtons() != m_buttons) return onShowInfo();
    if (booster(type())) showBoost();
    if (producer(type())) {
        const bool stocked = buildings().getOutPut(m_buildId) > 0;
        m_orbs['4'].button->setEnabled(stocked);
        CCCommonUtils::setAllSpriteGray(m_orbs['4'].icon, !stocked);
    }
}

// --- for the tutorial

Node* FunBuildBtnsView::getGuideNode(const std::string& key, int hint, bool flag) {
    static const std::map<std::string, char> buttons = {
        {"ac", '5'},
        {"cd", '1'},
        {"detail", '2'},
        {"equip", '3'},
        {"fixradar", '3'},
        {"forge", '3'},
        {"heal", '3'},
        {"science", '3'},
        {"soldier", '3'},
        {"stationed", 'h'},
        {"up", '1'},
    };
    const auto found = buttons.find(key);
    if (!m_isShown || found == buttons.end() || m_buttons.find(found->second) == std::string::npos) return nullptr;
    m_trainingHints = {hint, flag};
    m_guideButton = found->second;
    return m_guideButton == 'h' ? m_orbs['h'].holder.get() : m_orbs[m_guideButton].button.get();
}
