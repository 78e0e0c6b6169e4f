/*
 * Fills the city with walkers, an animal, notice boards and a gang of robbers, and lets some of
 * them talk. A Person walks his path in an endless loop and, once he has a talk type, posts a
 * notice at intervals. One shared bubble answers these notices, shows a line and follows the
 * speaker. CityFolk places everyone at the scene's anchors, handles the taps on them, and opens a
 * larger talk dialog after enough ticks without a tutorial.
 */
#include "CityFolk.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "ResourceShowCell.h"
#include "citySites.h"
#include "commands/core/smallCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/platform/GATrackingController.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/tutorial/notices.h"
#include "scene/battle/GongJian2.h"
#include "view/exploration/exploration.h"
#include "view/lord/lord.h"
#include "view/quests/quests.h"

// This headquarters level is the threshold for both the walkers' bubbles and the talk dialog.
constexpr int kTalksFromLevel = 3;

// --- a walker

Person* Person::create(Vec2 start, std::vector<Vec2> path, bool civilian) {
    // An empty path would make runEffectAnimation() divide by zero when it picks a leg.
    assert(!path.empty());
    auto* person = createNode<Person>();
    person->m_path = std::move(path);
    person->m_civilian = civilian;
    person->setPosition(start);
    // The sprite must be in place before runEffectAnimation(), which draws on it at once.
    person->addChild(person->m_sprite = Sprite::create());
    person->runEffectAnimation();
    person->scheduleUpdate();
    return person;
}

void Person::runEffectAnimation() {
    constexpr float kSpeed = 15;
    // The remainder makes the path a loop: with two legs the order is 0, 1, 0, 1. Legs are
    // offsets, not places, so a path must add up to zero if the walker is to stay in his area.
    const Vec2 move = m_path[m_leg++ % m_path.size()];
    const bool up = move.y >= 0;
    CCCommonUtils::makeEffectSpr(m_sprite,
                                 m_civilian ? (up ? "bubing_0_%d.png" : "bubing_1_%d.png") : (up ? "bubing_%d.png" : "bubing1_%d.png"),
                                 m_civilian ? 5 : 8,
                                 0.1f);
    m_sprite->setAnchorPoint({0.5f, 0.2f});
    // Civilians are drawn facing right, soldiers left.
    m_sprite->setFlippedX(m_civilian ? move.x < 0 : move.x > 0);
    // The time follows from the length, which keeps the speed at 15 a second: a leg of {280, 100}
    // is about 297 long and takes nearly 20 seconds. The last step calls this method again for the
    // next leg.
    runAction(Sequence::create(MoveBy::create(move.length() / kSpeed, move),
                               CallAction::create([this] { m_sprite->stopAllActions(); }),
                               DelayTime::create(0.2f),
                               CallAction::create([this] { runEffectAnimation(); })));
}

// Depth is reckoned anew on every frame, because a walker's height on the screen decides what he
// passes in front of.
void Person::update(float) { setLocalZOrder(depthOfWalker(getPositionY())); }

void Person::onSetType(int talkType) {
    // The listeners are added when the type changes from negative to zero or more, not on a change
    // from one talking type to another.
    const bool beginsToTalk = m_talkType < 0 && talkType >= 0;
    m_talkType = talkType;
    if (beginsToTalk) {
        m_observers.on(notice::somebodyTalks, [this] { openTalk(); });
        m_observers.on("msg_person_stop_talk", [this] {
            // Only somebody who was already talking is silenced for good; openTalk() refuses him
            // from then on.
            if (m_talk.isRunning()) m_canTalk = false;
            m_talk.stop();
        });
    }
    if ((player().level > 1 || player().exp > 0) && buildings().getMainCityLv() >= kTalksFromLevel) openTalk();
}

void Person::openTalk() {
    if (m_talkType < 0 || !m_canTalk) return;
    // The type spreads the speakers out: type 0 posts every 3, type 2 every 4. During the tutorial
    // the timer runs on but nothing is posted.
    m_talk.every(m_talkType * 0.5f + 3, [this] {
        if (!isInTutorial()) postNotification("msg_talk_act", this);
    });
}

void Person::onExit() {
    // Lets the bubble hide if it is following this walker, who is about to leave the scene.
    if (m_talk.isRunning()) postNotification("msg_talk_remove", this);
    Node::onExit();
}

// --- what a walker says

namespace {
class TalkNoticeCell : public CCAniNode, public LayoutView {
public:
    bool init() override {
        if (!load("TalkNoticeCell")) return false;
        setVisible(false);
        m_observers.on("msg_talk_act", [this](Node* walker) { onShow(walker); });
        m_observers.on("msg_talk_remove", [this](Node* walker) {
            // The notice may come from any walker, so only the one being followed may close the
            // bubble.
            if (walker == m_walker.get()) setVisible(false);
        });
        scheduleUpdate();
        return true;
    }
    void update(float) override {
        if (Node* walker = m_walker.get(); walker && isVisible()) setPosition(walker->getPosition() + Vec2(40, 50));
    }
    bool isUnder(Touch* touch) const { return isVisible() && isTouchInside(m_touchNode, touch); }

private:
    void onShow(Node* walker) {
        constexpr const char* lines[] = {"105829", "105830", "105831", "105832", "105833"};
        // While one line is showing, requests from other walkers are dropped, not queued.
        if (isVisible()) return;
        // Each of the five lines is said once by this bubble. The next request after the last one
        // tells all walkers to stop.
        if (m_said == std::size(lines)) return postNotification("msg_person_stop_talk");
        m_walker = walker;
        setVisible(true);
        // Moves the bubble to the speaker at once. This works only after the walker is set and the
        // bubble visible, as update() tests both.
        update(0);
        m_msgLabel->setString(lang(lines[m_said++]));
        // The text is set first because its height counts here: a label 100 high gives 85, one 40
        // high would give 40 and is raised to 60.
        m_bg9Spr->setPreferredSize({220, std::max(60.f, m_msgLabel->getContentSize().height * 0.75f + 10)});
        m_msgLabel->setPositionY(m_bg9Spr->getPositionY() + m_bg9Spr->getContentSize().height / 2);
        m_hide.once(5, [this] { setVisible(false); });
    }
    BIND_ALL(m_bg9Spr, m_msgLabel, m_touchNode);
    CCSafeObject<Scale9Sprite> m_bg9Spr;
    CCSafeObject<CCLabelVQ> m_msgLabel;
    CCSafeObject<Node> m_touchNode;
    WeakObject<Node> m_walker;
    size_t m_said = 0;
    Observers m_observers{this};
    Timer m_hide{this};
};
}

bool NpcTalkView::init(const std::string& text) {
    if (!load("NpcTalkView", {general(100)})) return false;
    m_contentText->setString(text);
    // Both nodes are pushed 300 outwards and slide back in 0.2 seconds, the icon from the left and
    // the text from the right, ending where the layout put them.
    for (auto [node, aside] : {std::pair(m_iconNode.get(), -300.f), {m_txtNode.get(), 300.f}}) {
        node->setPositionX(node->getPositionX() + aside);
        node->runAction(MoveBy::create(0.2f, {-aside, 0}));
    }
    setTouchEnabled(true);
    return true;
}

void NpcTalkView::bindLayout(const Layout& layout) { BIND_MEMBERS(m_contentText, m_iconNode, m_txtNode); }

// --- all of them

CityFolk::CityFolk(DozizedoScene& city) : CityPart(city) {
    m_observers.on(notice::talkOpened, [this] { onShowTalkView(); });
    m_observers.on(notice::showRobber, [this](Integer* shown) {
        // Values other than 0 and 1 are ignored; 0 clears the gang away.
        if (shown->getValue() == 0 || shown->getValue() == 1) showBadMan(shown->getValue());
    });
    m_observers.on(notice::showPub, [] { buildings().startOpenFunBuild(buildingTypes::kDiner, 11); });

    if (Node* questGiver = city.anchor("m_questNPC"))
        city.onTap(TapRank::people, [questGiver](Touch* touch) {
            if (!isTouchInside(questGiver, touch)) return false;
            openQuests();
            tellGuide("UI_achievement");
            tracking().changeScreen("CharacterQuest");
            return true;
        });
    if (Node* lord = city.anchor("m_lingzhuNode"))
        city.onTap(TapRank::people, [this, lord](Touch* touch) {
            if (!isTouchInside(lord, touch)) return false;
            onLordClick();
            return true;
        });
}

void CityFolk::onBuildingsUp() {
    // The four legs add up to zero in both directions, so the guide ends each round where he
    // began.
    if (const Node* guide = m_city.anchor("m_mcNode3"))
        addPerson(guide->getPosition(), {{280, 100}, {-40, 30}, {-280, -110}, {40, -20}}, true);
    addAnimal();

    auto* bubble = createNode<TalkNoticeCell>();
    m_city.getButtonLayer()->addChild(bubble, -1);
    m_city.onTap(TapRank::talk, [this, bubble](Touch* touch) {
        if (!bubble->isUnder(touch)) return false;
        // The camera goes to a fixed place, whoever is speaking.
        m_city.onMoveToPos(2243, 1677, kMoveKeepScale, 0.3f, 1, true);
        return true;
    });

    for (auto [name, kind] : {std::pair("m_showResNode", ResourceShowCell::stores), {"m_showSolderNode", ResourceShowCell::soldiers}}) {
        const Node* place = m_city.anchor(name);
        if (!place) continue;
        ResourceShowCell* board = ResourceShowCell::create(kind);
        board->setPosition(place->getPosition());
        m_city.getBatchNode()->addChild(board, depthOfWalker(place->getPositionY()));
        m_city.onTap(TapRank::signs, [board](Touch* touch) { return board->takeTap(touch); });
    }
}

// The scene's batch node takes the walker in; the returned pointer lets callers set his scale,
// name or talk type.
Person* CityFolk::addPerson(Vec2 start, std::vector<Vec2> path, bool civilian) {
    Person* person = Person::create(start, std::move(path), civilian);
    m_city.getBatchNode()->addChild(person);
    return person;
}

void CityFolk::addPatrols() {
    // Twelve soldiers form six pairs. Within a pair the second stands 30 left and 15 lower, and
    // each further pair 30 right and 15 lower: number 0 is at (-5, -65), 1 at (-35, -80), 2 at
    // (25, -80).
    if (const Node* post = m_city.anchor("m_Patrols"))
        for (int i = 0; i < 12; ++i)
            addPerson(post->getPosition() + Vec2(-5 - 30 * (i % 2) + 30 * (i / 2), -65 - 15 * (i % 2) - 15 * (i / 2)),
                      {{-200, 116}, {200, -116}},
                      false)
                ->setPersonScale(0.8f);
    if (const Node* post = m_city.anchor("m_PatrolsAlliance"))
        addPerson(post->getPosition(), {{110, 60}, {-110, -60}}, false)->setPersonScale(0.8f);
}

// A tap on the dog makes somebody shoot at it.
void CityFolk::addAnimal() {
    const Node* place = m_city.anchor("m_animalNode");
    if (!place) return;
    const Layout layout = readLayout("Animal", nullptr);
    Node* area = layout.find("m_touchNode");
    layout.root()->setName("Animal");
    layout.root()->setPosition(place->getPosition());
    m_city.getBatchNode()->addChild(layout.root(), depthOfWalker(place->getPositionY()));
    // Without a touch node the animal is still shown, but cannot be tapped.
    if (!area) return;
    // The target is worked out once, when the handler is registered: the animal's place plus half
    // its size.
    m_city.onTap(TapRank::people, [this, area, target = place->getPosition() + Vec2(layout.root()->getContentSize()) / 2](Touch* touch) {
        constexpr Vec2 kArcher{2040, 1180};
        if (!isTouchInside(area, touch)) return false;
        CCLoadSprite::autoDoResourceByWorldIndex(1, this);
        GongJian2::create(m_city.getLabelLayer(), kArcher, target, 1, "jian_3.png");
        return true;
    });
}

void CityFolk::onLordClick() {
    // Tracking alone hears of a tap while the lord is at home. Away, he leads to the clone lab, or
    // to an offer to build if there is none.
    if (!isLordAway()) return tracking().changeScreen("CharacterCommander");
    if (const int lab = buildings().getMaxLvBuildByType(buildingTypes::kCloneLab)) openClone(lab);
    else YesNoDialog::open({.text = lang("78000240"), .yes = CallFunc::create(live(this, [this] { m_city.onYesGoToBuild(); }))});
}

void CityFolk::callForZombie() { (new QuietCommand("get.zombie"))->sendAndRelease(); }

void CityFolk::showBadMan(bool shown) {
    // clang-format off
    constexpr struct { const char* soldier; Vec2 place; bool mirrored; } gang[] = {
        {"107306", {1340, 2190}, true},
        {"107306", {1100, 2150}, true},
        {"107306", {1280, 2190}, true},
        {"107307", {1030, 2100}, false},
        {"107307", {1110, 2080}, false},
        {"107307", {1070, 2040}, false},
        {"107306", {1615, 1925}, true},
        {nullptr,  {1200, 2140}, false},
    };
    // clang-format on
    if (!m_badMen) m_badMen = m_city.addLayer(2018);
    // The old figures go first, so showing the gang twice does not double it. With shown false
    // every row yields no figure and the layer stays empty.
    m_badMen->removeAllChildren();
    for (auto& row : gang) {
        // The row without a soldier is the monster, which has its own, larger scale.
        Node* figure = !shown        ? nullptr
                       : row.soldier ? CCCommonUtils::getSoldierSpine(row.soldier)
                                     : CCCommonUtils::getMonsterSpine("tufu_01");
        if (!figure) continue;
        figure->setScale(row.soldier ? 0.18f : 1.5f);
        // Mirroring negates the scale just set, 0.18 to -0.18, so it has to follow setScale().
        if (row.mirrored) figure->setScaleX(-figure->getScaleX());
        figure->setPosition(row.place);
        figure->setName("badMan");
        m_badMen->addChild(figure);
    }
}

// The bool adds 1 for a tick without need of the tutorial and 0 otherwise.
void CityFolk::onTick(int) { m_quietTicks += !needsTutorial(); }

void CityFolk::onShowTalkView() {
    constexpr int kQuietTicks = 600;
    // A notice that comes too early, in the tutorial or over an open window is dropped, not kept
    // for later.
    if (m_quietTicks < kQuietTicks || isInTutorial() || popups().getCurrViewCount() > 0) return;
    if (buildings().getMainCityLv() < kTalksFromLevel || buildings().isMoveMode()) return;
    const std::string tip = buildings().getTalkTips();
    // Without a tip the method leaves before reSetTalkTime(), so only a dialog that was opened
    // gets that far.
    if (tip.empty()) return;
    openDialog(NpcTalkView::create(tip));
    reSetTalkTime();
    tracking().changeScreen("Dialog");
}
