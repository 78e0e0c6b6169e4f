/*
 * Joins several features to the city scene: the flag on its pole, alliance recruiters, tower
 * defence and taps on people and areas. The constructor makes the flag layer, then subscribes to
 * notices and registers the tap handlers. Once the buildings stand, the flag is drawn and the
 * server is asked for data, and its welcome reply may bring recruiters. After that, ticks give a
 * destroyed city its health back. Health and the destroyed state live in the shared stage record,
 * so changes there must be followed by the update methods that redraw them.
 */
#include "view/quests/quests.h"
#include "CityFeatures.h"
#include "CityFolk.h"
#include "CityGuide.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/shorthands.h"
#include "FunBuild.h"
#include "citySites.h"
#include "controller/events/ActivityController.h"
#include "controller/holidays/AprilFoolActController.h"
#include "commands/account/FlagCommand.h"
#include "commands/account/LinkCommands.h"
#include "commands/core/smallCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/city/cityShorthands.h"
#include "controller/city/FunBuildController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/core/GameController.h"
#include "controller/items/ToolController.h"
#include "controller/platform/SoundController.h"
#include "controller/city/cityNotices.h"
#include "controller/platform/conversionTracking.h"
#include "controller/social/FriendsController.h"
#include "controller/social/sharing.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/stages/StageState.h"
#include "scene/battle/ScriptedBattles.h"
#include "view/hud/UIComponent.h"
#include "view/exploration/exploration.h"
#include "controller/research/ScienceController.h"
#include "view/troops/troops.h"
#include "scene/stages/CityDefence.h"
#include "view/kit/kit.h"
#include "view/tutorial/tutorial.h"
#include "records/alliance/AllianceInfo.h"
#include "view/alliance/AllianceFlagPar.h"
#include "view/alliance/alliance.h"
#include "view/cityviews/cityviews.h"
#include "view/lord/lord.h"
#include "view/world/world.h"

constexpr float kPoleHeight = 200;

static void track(const char* screen) { GATrackingController::getInstance()->changeScreen(screen); }

// The layer must exist before listen(), because the flag notice leads to showFlag(), which clears
// m_flag without a null check.
CityFeatures::CityFeatures(DozizedoScene& city) : CityPart(city) {
    m_flag = city.addLayer(2017);
    listen();
    takeTaps();
}

CityFeatures::~CityFeatures() = default;

void CityFeatures::listen() {
    // Once the player has joined an alliance, the recruiters leave. The list is emptied by the
    // exchange before the loop runs, and its weak references are tested because a recruiter may be
    // gone already.
    m_observers.on(allianceNotices::kJoined, [this] {
        for (auto& recruiter : std::exchange(m_recruiters, {}))
            if (recruiter) recruiter.get()->removeFromParent();
    });
    m_observers.on("ModifyNationalFlag", [this] { showFlag(); });
    // A notice that carries no ValueObject is ignored, so the result code is never read from a
    // wrong type.
    m_observers.on("FBLikeResult", [this](Ref* result) {
        if (auto* number = dynamic_cast<ValueObject*>(result)) onFBLikeResult(number->intValue());
    });
    m_observers.on("showBuildOutWall", [this] { showBuildOutWall(); });
    // The game starts first, then the health display and the destroyed effect are brought in line
    // with the stage record. The camera stays where it is during the tutorial or when no building
    // is found at the gate.
    m_observers.on("startTDBattle", [this] {
        m_city.part<CityDefence>().startGame();
        updateHealth(0);
        updateTDDestroyState();
        constexpr int kGate = 1;  // there they come
        if (const FunBuild* gate = isInTutorial() ? nullptr : m_city.getBuildNodeByPos(kGate))
            m_city.onMoveToPos(gate->centre().x, gate->centre().y, kMoveCentre, 0.5f, 0.8f, true);
    });
    // The notice carries a site number. An actor that is still an empty site gets no turret.
    m_observers.on(cityNotices::kHeroMoved, [this](String* site) {
        if (FunBuild* actor = m_city.getBuildNodeByPos(site->intValue()); actor && !actor->isSite())
            m_city.part<CityDefence>().postTurret(*actor);
    });
    m_observers.on("msg_foolactivity_open", [this] {
        constexpr Vec2 kBreach{2900, 1140};
        closeAllWindows();
        m_city.onMoveToPos(kBreach.x, kBreach.y, kMoveCentre, 0.5f, 0.8f, true);
        m_city.part<CityGuide>().getBattleLayer()->addChild(BattleFoolSceneNew::create(false, true));
    });
}

void CityFeatures::takeTaps() {
    m_city.onTap(TapRank::plants, [this](Touch* touch) { return m_city.part<CityDefence>().takeTap(touch); });
    m_city.onTap(TapRank::zombies, [](Touch* touch) {
        constexpr int kTapOnZombie = 8;  // as the tutorial's reports count
        if (!tapCityZombie(touch)) return false;
        reportLostTap(kTapOnZombie);
        return true;
    });
    // Ties an action to a named area of the scene. A missing anchor registers nothing, and the
    // action runs only if the touch lies inside the area; its answer then decides whether the tap
    // counts as taken.
    auto onArea = [this](TapRank rank, const char* name, std::function<bool()> act) {
        if (Node* area = m_city.anchor(name)) m_city.onTap(rank, [area, act](Touch* touch) { return isTouchInside(area, touch) && act(); });
    };
    onArea(TapRank::people, "m_questNPC", [] {
        openQuests();
        tellGuide("UI_achievement");
        track("CharacterQuest");
        return true;
    });
    // onLordClick() returns nothing, so the comma expression supplies the true that marks the tap
    // as taken.
    onArea(TapRank::people, "m_lingzhuNode", [this] { return onLordClick(), true; });
    for (const char* name : {"m_flagArea", "m_flagWaveArea"})
        onArea(TapRank::flag, name, [] {
            if (isInTutorial()) return false;
            SoundController::sharedSound()->playEffects("city_details");
            openTroops();
            track("Nationalflag");
            return true;
        });
}

void CityFeatures::onBuildingsUp() {
    if (const Node* top = m_city.anchor("m_flagNode")) {
        Sprite* pole = CCLoadSprite::createSprite("flagpole.png");
        // The anchor is the pole's top, so scaling stretches it downwards. With m_flagNode at y
        // 1000 the top is at 1060 and the foot at 860, while the depth is reckoned from 800.
        pole->setAnchorPoint({0.5f, 1});
        pole->setScaleY(kPoleHeight / pole->getContentSize().height);
        pole->setPosition(top->getPosition() + Vec2(0, 60));
        m_city.getBatchNode()->addChild(pole, depthOfWalker(top->getPositionY() - kPoleHeight));
    }
    // The flag is held back only on a fresh start that still needs the tutorial; raisingFlag() can
    // bring it up later.
    if (!m_city.isFreshStart() || !needsTutorial()) showFlag();
    askServer();
    updateTDDestroyState();
    tellLevelNews();
}

void CityFeatures::askServer() {
    auto* welcome = new GetWelcomeInfoCommand();
    // The answer comes later, so it is used only if its data is a Dictionary and this part is
    // still running by then.
    welcome->setSuccessCallback(CallFunc::createWithObject(live(this, [this](Ref* result) {
        if (auto* reply = dynamic_cast<Dictionary*>(static_cast<NetResult*>(result)->getData()); reply && isRunning())
            initAllianceMC(*reply);
    })));
    welcome->sendAndRelease();
    ScienceController::getInstance()->loadIfMissing();
    ToolController::getInstance()->downloadCustomSkin();  // ready before one is first seen
    if (m_city.isFreshStart() && !needsTutorial()) AprilFoolActController::getInstance()->askForJoke();
    events().loginEventData();
    if (friends().m_friendEnabled) friends().m_dataReady ? friends().checkHasNewApplyForMe() : friends().startGetFriendsData();
    conversionTracking::recordGaid();
    GameController::getInstance()->recordPushData();
    sharing::followAppLink();
    if (needsTutorial())
        m_rename.once(3, [] {
            const std::string name = settings().getStringForKey("loadingGPName", "-1");
            // "-1" means that the key is missing. Nothing is sent if "googleName" is already set
            // or no store name was kept.
            if (settings().getStringForKey("googleName", "-1") != "-1" || name == "-1") return;
            (new UpdateGoogleName(name))->sendAndRelease();
        });
}

void CityFeatures::onTick(int) { regainHealth(); }

// --- the player's flag

void CityFeatures::showFlag() {
    hideFlag();
    const Node* top = m_city.anchor("m_flagNode");
    // This is a reference into the player's record, so the assignments below change the record
    // itself. A first call with no country fills it in, asks the server to store it and draws
    // nothing; a later call finds it filled and draws the flag.
    std::string& country = data().playerInfo->countryFlag;
    if (country.empty()) {  // it is drawn when the server knows it too
        country = settings().getStringForKey("TheNationalFlag");
        // The saved setting goes before the device's country. If both are empty nothing is sent,
        // and the next call tries again.
        if (country.empty()) country = CCDevice::getCountry();
        if (!country.empty()) (new SetCountryFlagCommand(country))->silently()->sendAndRelease();
    } else if (SpriteFrame* picture = top ? CCLoadSprite::loadNationalFlag(CCCommonUtils::changeChinaFlag(country), this) : nullptr) {
        Sprite* flag = CCFlagWaveSprite::create(picture);
        flag->setName("nationalFlag");
        flag->setAnchorPoint({});
        // The flag becomes 60 high whatever its picture measures: one of 120 is halved in both
        // directions. As its lower left corner sits on m_flagNode, its upper edge meets the pole's
        // top, 60 above the node.
        flag->setScale(60 / flag->getContentSize().height);
        flag->setPosition(top->getPosition());
        m_flag->addChild(flag);
    }
}

void CityFeatures::raisingFlag() {
    showFlag();
    // Ends a rise still under way, so that two moves never pull at the layer together.
    m_flag->stopAllActions();
    // The whole layer starts at 60 - 200 = -140, which puts the flag's lower edge at the pole's
    // foot, and rises to 0 in four seconds.
    m_flag->setPositionY(60 - kPoleHeight);
    m_flag->runAction(Sequence::create(MoveTo::create(4, {}), CallAction::create([this] {
                                           const Node* top = m_city.anchor("m_flagNode");
                                           // The tutorial is asked about when the flag is up, not
                                           // when it starts. Only then does the shine appear, and
                                           // the guide hears of the end 1.5 seconds later, just
                                           // before the shine removes itself.
                                           if (!isInTutorial()) return;
                                           Node* shine = CCBLoadFile("FlagEffect", m_flag);
                                           shine->setScale(1.5f);
                                           if (top) shine->setPosition(top->getPosition());
                                           shine->runAction(Sequence::create(DelayTime::create(1.5f),
                                                                             CallAction::create([] { tellGuide("raising_flag"); }),
                                                                             RemoveSelf::create()));
                                       })));
}

void CityFeatures::moveToFlag() {
    m_city.onMoveToPos(1545, 2948, kMoveCentre, 1, 0.6f, true, true);
    m_flagStep.once(1.1f, [] { tellGuide("moveto_flag"); });
}

// --- people of other features

void CityFeatures::initAllianceMC(const Dictionary& reply) {
    constexpr struct {
        const char* post;
        Vec2 way;
    } beats[] = {{"m_PatrolsAlliance", {210, 60}}, {"m_PatrolsAlliance1", {280, -200}}, {"m_PatrolsAlliance2", {320, -200}}};
    const Array* alliances = reply.getArray("allianceList");
    // Recruiters come only for a player without an alliance, and only when the reply has showType
    // 2 and a list.
    if (data().playerInfo->isInAlliance() || reply.getInt("showType") != 2 || !alliances) return;
    CCLoadSprite::autoDoResourceByCommonIndex(111, this);
    // The shorter of the two lists sets the number: five alliances still give three recruiters,
    // one alliance gives one.
    for (size_t i = 0; i < std::min(alliances->count(), std::size(beats)); ++i) {
        const Node* post = m_city.anchor(beats[i].post);
        // Held by a counted reference because the tap handler below keeps it for the page it
        // opens, long after the reply was handled.
        const CCSafeObject<Dictionary> alliance = alliances->getDictionary(i);
        if (!post || !alliance) continue;
        // The second leg is the first one reversed, so {210, 60} is followed by {-210, -60} and
        // the recruiter always comes back to his post.
        Person* recruiter = m_city.part<CityFolk>().addPerson(post->getPosition(), {beats[i].way, -beats[i].way}, true);
        recruiter->setName("recruiter");
        // The index also sets the pace of his talk: Person::openTalk() waits 3, 3.5 or 4 for types
        // 0, 1 and 2.
        recruiter->onSetType(int(i));
        m_recruiters.emplace_back(recruiter);
        recruiter->setPersonScale(0.8f);
        const std::string symbol = alliance->getString("icon");
        if (Node* flag = AllianceFlagPar::create((symbol.empty() ? "Sun" : symbol) + ".png")) {
            flag->setPosition(10, 100);
            flag->setScale(0.8f);
            recruiter->addChild(flag, 1, 123);
        }
        // The handler holds the recruiter weakly, since he may be removed when the player joins an
        // alliance. After that it refuses the tap.
        m_city.onTap(TapRank::people, [recruiter = WeakObject<Node>(recruiter), alliance](Touch* touch) {
            if (!recruiter || !recruiter.get()->isRunning()) return false;
            // The box is in the recruiter's own coordinates, x from -50 to 60 and y from -20 to
            // 150, so it moves with him and takes in the flag's position.
            if (!Rect({-50, -20}, {110, 170}).containsPoint(recruiter.get()->convertTouchToNodeSpace(touch))) return false;
            SoundController::sharedSound()->playEffects("ui_confirm");
            openAlliancePage(AllianceInfo::create(*alliance));
            return true;
        });
    }
}

void CityFeatures::onLordClick() {
    // A lord at home is only reported to tracking. If he is away, the clone lab opens when there
    // is one (0 means none); otherwise a dialog offers to go and build.
    if (!isLordAway()) track("CharacterCommander");
    else if (const int lab = buildings().getMaxLvBuildByType(buildingTypes::kCloneLab)) openClone(lab);
    else YesNoDialog::open({.text = lang("78000240"), .yes = CallFunc::create(live(this, [this] { m_city.onYesGoToBuild(); }))});
}

void CityFeatures::onFBLikeResult(int result) {
    if (result == 2) return;  // called off
    toast(result == 0 ? "9000003" : "E100085");
    if (result != 0) return;
    // The key begins with the player's uid, so each account on the same device has a mark of its
    // own.
    settings().setStringForKey(data().playerInfo->uid + "fbLiked", "liked");
    settings().flush();
    (new QuietCommand("user.pray.like"))->sendAndRelease();
}

// --- tower defence

// Style 1 warns.
static Node* makeWaveTip(const std::string& text, int style) {
    Node* tip = Node::create();
    tip->setName("waveTip");
    // The plate reaches from -190 to 190 and from -38 to 38, so the tip's origin is its middle and
    // it grows or shrinks around that point.
    addPlate(tip, "label_bg.png", {{-190, -38}, {380, 76}});
    CCLabelVQ* label = addText(tip, "text", {}, {.font = 34, .color = style == 1 ? palette::red : palette::amber, .max = 350});
    label->setAnchorPoint(kAnchorMiddle);
    label->setString(text);
    return tip;
}

void CityFeatures::showPlantWaveTip(const std::string& text, bool animate, int style) {
    // At most one tip exists. An old one, even if already hidden, is removed before the new one
    // takes its place.
    if (m_waveTip) m_waveTip->removeFromParent();
    addChild(m_waveTip = makeWaveTip(text, style), 10);
    m_waveTip->setPosition(m_city.getContentSize().width / 2, m_city.getContentSize().height * 0.75f);
    if (animate) {
        m_waveTip->setScale(4);
        m_waveTip->runAction(EaseOut::create(ScaleTo::create(0.5f, 1), 3));
    }
    // The animated tip needs 0.5 to shrink from four times its size, so 2.5 leaves it 2 at full
    // size, as long as the plain one. It is only hidden here and stays a child until the next tip.
    m_waveTipTime.once(animate ? 2.5f : 2, [this] { m_waveTip->setVisible(false); });
}

// Redraws the health on the HUD and on the headquarters, either of which may be absent. It does
// not change the stored value; a damage of 0 serves for a mere refresh.
void CityFeatures::updateHealth(int damage) {
    if (UIComponent* hud = UIComponent::getInstance()) hud->updateHealth();
    if (FunBuild* main = m_city.getFunBuildByBuild(buildingIds::kHeadquarters)) main->refreshHealthValue(damage);
}

// A city that the zombies have destroyed wins a point back every five minutes.
void CityFeatures::regainHealth() {
    QHTowerDefenseInfo& health = stageState().towerDefenseInfo;
    // Exactly 300 seconds are not enough: with a last time of 1000 the point comes at 1301. A last
    // time of 0 or less stops the healing.
    if (health.healthValueState != 1 || health.lastHealthTime <= 0 || data().getTimeStamp() - health.lastHealthTime <= 300) return;
    // The count starts again from now, so a long gap brings one point, not one for every five
    // minutes in it.
    health.lastHealthTime = data().getTimeStamp();
    health.healthValue = std::min(health.healthValue + 1, 100);
    // The state must be cleared before updateTDDestroyState() below, which reads it to take the
    // effect away.
    if (health.healthValue == 100) health.healthValueState = 0;
    updateHealth(0);
    updateTDDestroyState();
}

void CityFeatures::updateTDDestroyState() {
    const bool destroyed = stageState().towerDefenseInfo.healthValueState == 1;
    // Stores the new state and goes on only if it differs from the old one, so repeated calls
    // don't start the effect anew. As m_destroyed begins false, an intact city does nothing on the
    // first call.
    if (std::exchange(m_destroyed, destroyed) == destroyed) return;
    if (UIComponent* hud = UIComponent::getInstance()) destroyed ? hud->onShowTDDestroyEff() : hud->onHideTDDestroyEff();
}

// --- small things

void CityFeatures::showBuildOutWall() {
    for (FunBuild* actor : m_city.actors()) {
        // Every field gets its bare tile, but only hospitals, oil wells and farms are then shown
        // themselves.
        if (!citySites::isField(actor->getSite())) continue;
        actor->showTileWithoutBuild();
        if (const int type = actor->getType();
            type == buildingTypes::kHospital || type == buildingTypes::kOilWell || type == buildingTypes::kFarm)
            actor->showSelf();
    }
}

void CityFeatures::callForZombie() { (new QuietCommand("get.zombie"))->sendAndRelease(); }

static void calmDown() {
    SoundController::sharedSound()->playBGMusic("m_city");
    SoundController::sharedSound()->stopAllEffects();
}

void CityFeatures::onFoolGetFinish() {
    calmDown();
    showFoolCityCrash();
}

void CityFeatures::onFoolBattleFinish() {
    calmDown();
    showCityCrash();
}

void CityFeatures::showAttention() {
    // The camera is left alone while a guide step is stored. Otherwise the first actor found under
    // construction or upgrade gets it, and the return ends the search.
    if (!settings().getStringForKey("guideStep").empty()) return;
    for (const FunBuild* actor : m_city.actors())
        if (const FunBuildInfo* record = actor->info();
            record && (record->state == buildingState::constructing || record->state == buildingState::upgrading))
            return m_city.onMoveToPos(actor->centre().x, actor->centre().y, kMoveCentre, 0.25f, 1.35f, true);
}
