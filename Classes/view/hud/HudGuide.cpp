#include "Ext/GUI/TipBubbles.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/screenOwner.h"
#include "UIComponentView.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldController.h"
#include "engine/ui/host_views.h"
#include "hudIcons.h"
#include "hudKit.h"
#include "records/tutorial/notices.h"
#include "view/queue/BuildQueueCell.h"
#include "view/store/store.h"
#include "view/tutorial/stepViews.h"
#include "view/tutorial/tutorial.h"

using namespace hud;

namespace {
struct Target {
    std::string_view name;
    const char* node;
};
constexpr Target targets[] = {
    // some point at other buttons than those that post their names: the tutorial's data count on that
    {"BQC_cd", "m_buildNode"},
    {"SC2_out", "m_closeBtn"},
    {"UI_achievement", "m_quest"},
    {"UI_alliance", "m_allianceKuang"},
    {"UI_claim", "m_questReceiveBg"},
    {"UI_goods", "m_playerBG"},
    {"UI_m_reportNode", "m_reportNode"},
    {"UI_mail", "m_allianceKuang"},
    {"UI_musicZombie", "m_musicZombie"},
    {"UI_target", "m_questTarget"},
    {"UI_target2", "m_quest"},
    {"UI_vaz_strength", "m_stageStrength"},
    {"UI_watchNode", "m_watchNode"},
    {"UI_world_back", "m_homeBG"},
    {"UI_world_go", "m_homeBG"},
};

struct Pointer {
    int button;
    const char* target;
    float aside;  // 0: the fingertip lies on it
};
constexpr Pointer pointers[] = {
    {0, "UI_alliance", 0},
    {2, "UI_world_go", 0},
    {11, "UI_musicZombie", -100},
    {12, "UI_achievement", 0},
    {14, "BQC_cd", 0},
};

bool helpsWithHints() { return data().newPlayerGuideSwitch; }
}

void HudGuide::bind(const Layout& layout) {
    BIND_PART(m_newuserHelpNode, m_storeBG, m_jinengShan, m_gudieHand);
    for (const Target& target : targets) m_targets[target.node] = memberOf<Node>(layout, target.node);
}

void HudGuide::start() {
    constexpr float kAboveQuill = 290, kBesideQuill = 80;
    const float height = m_node->getContentSize().height / 2 - 200;
    m_newuserHelpNode->setPosition(height < kAboveQuill ? kBesideQuill : m_newuserHelpNode->getPositionX(), height);
    m_observers.onAny(notice::guideFirstScene, [this](Ref* covered) { playGuideStartScene_One(dynamic_cast<Node*>(covered)); });
    observe<String>(m_observers, notice::guideVideo, [this](String* file) { showVideo(file->str()); });
    observe<Integer>(m_observers, notice::guideItem, [](Integer* item) { openPropGuide(item->getValue()); });
}

// --- pointing

Node* HudGuide::getNodeByIndex(const std::string& name) {
    if (name == "UI_vaz") {
        Node* cell = m_hud.eventIcons().findCell(hudIconType::kStages);
        return cell && cell->hasVisibleParents() ? cell : nullptr;
    }
    const Target* target = std::ranges::find(targets, name, &Target::name);
    if (target == std::end(targets)) return nullptr;
    Node* node = m_targets[target->node];
    // A stand-in has no place to point to.
    if (!node->getParent()) return nullptr;
    if (name == "UI_m_reportNode" && !node->isVisible()) setGuideStep("116330000");
    if (name == "UI_vaz_strength") node->runAction(callAfter(1.5f, [] { tellGuide("UI_vaz_strength"); }));
    return node;
}

void HudGuide::onMoveAndPlay(int button) {
    hideFlyArrow();
    const Pointer* pointer = std::ranges::find(pointers, button, &Pointer::button);
    Node* target = pointer != std::end(pointers) ? getNodeByIndex(pointer->target) : nullptr;
    if (!target) return;
    Sprite* hand = CCLoadSprite::createSprite("UI_hand.png");
    hand->setFlippedX(pointer->aside < 0);
    constexpr Vec2 kFromTip{42, 44};
    hand->setPosition(m_gudieHand->convertToNodeSpace(middleOf(target)) + (pointer->aside ? Vec2(pointer->aside, 0) : kFromTip));
    hand->runAction(Sequence::create(Repeat::create(Sequence::create(MoveBy::create(0.3f, {10, 20}), MoveBy::create(0.3f, {-10, -20})), 5),
                                     RemoveSelf::create()));
    m_gudieHand->addChild(hand);
}

void HudGuide::hideFlyArrow() { m_gudieHand->removeAllChildren(); }
void HudGuide::hideReturnGuide() { fireBorder(m_hud.m_popupReturnBtn, false); }
void HudGuide::showReturnGuide() { fireBorder(m_hud.m_popupReturnBtn); }

// --- the story

int HudGuide::isNewPlot() const { return session().storyPlot; }

void HudGuide::setNewPlot(int state) {
    session().storyPlot = state;
    m_hud.showBars();
    postNotification(notice::storyOver, Integer::create(state == 2));
}

void HudGuide::setNewPlotFinish() { setNewPlot(2); }

void HudGuide::setFeedBackVisible() {
    session().storyPlot = 0;
    m_hud.showBars();
}

void HudGuide::playGuideStartScene_One(Node* covered) {
    if (!covered) covered = m_node;
    if (covered->getChildByName("Guide_StartScene")) return;
    Node* holder = Node::create();
    holder->setName("Guide_StartScene");
    holder->addChild(makeScan());
    covered->addChild(holder, 1);
}

void HudGuide::showVideo(const std::string& file) {
    constexpr int kTag = 600001;
    m_node->removeChildByTag(kTag);
    VideoPlayer* video = VideoPlayer::create();
    video->setContentSize({m_node->getContentSize().width + 5, m_node->getContentSize().height});
    video->setFileName(file);
    video->addEventListener([video, file](Ref*, VideoPlayer::EventType event) {
        if (event == VideoPlayer::EventType::playing || event == VideoPlayer::EventType::paused) return;
        video->runAction(RemoveSelf::create());  // not from within its own call
        if (file == "video/battle1.mp4") tellGuide("play_battle_video_1");
        if (file == "video/battle2.mp4") tellGuide("play_battle_video_2");
    });
    m_node->addChild(video, 0, kTag);
    video->play();
}

// --- help for new players

// While a builder works and there is something else to do; a few times a day, and not too often.
void HudGuide::checkHelpHint() {
    constexpr const char *kLastTime = "last_user_help_hint_open_time", *kCount = "daily_user_help_hint_open_count";
    const int perDay = data().guideHintK1, highestLevel = data().guideHintK2, minutes = data().guideHintK3;
    if (!m_newuserHelpNode->isVisible() || !helpsWithHints() || mainLevel() > highestLevel) return;
    auto works = [](BuildQueueCell* cell) { return cell && cell->getCurrState() == BuildQueueCell::kWorking && !cell->isFree(); };
    auto hasRoom = [](int type) { return queues().canMakeItemByType(type, 1) != QUEUE_NONE; };
    const bool busy = works(m_hud.getBuildQueueCell1()) || works(m_hud.getBuildQueueCell2());
    const bool room =
        world().getCurrentMarchCount() >= world().getMaxMarchCount() || hasRoom(queueTypes::kResearch) || hasRoom(queueTypes::kBuilding);
    if (!busy || !room || isInTutorial()) return removeUserHelpHint();  // a lesson may point at the question mark

    const double elapsed = data().getWorldTime() - settings().getDoubleForKey(kLastTime);
    const int count = elapsed >= 86400 ? 0 : settings().getIntegerForKey(kCount);
    if (elapsed < 60 * minutes) return;
    if (count >= perDay) return removeUserHelpHint();
    settings().setDoubleForKey(kLastTime, data().getWorldTime());
    settings().setIntegerForKey(kCount, count + 1);
    settings().flush();
    showUserHelpHint();
}

void HudGuide::showUserHelpHint() {
    removeUserHelpHint();
    if (isInNewGuide()) return;
    AllianceIntroTip* tip = AllianceIntroTip::createAutoAdjust(kTipRight, lang("171000"), 360);
    tip->setPosition(64, 0);
    tip->playAnimationOnetime(data().guideHintK4 >= 1 ? data().guideHintK4 : 3);
    m_newuserHelpNode->addChild(m_helpHint = tip);
}

void HudGuide::removeUserHelpHint() {
    if (auto tip = std::exchange(m_helpHint, nullptr)) tip->removeFromParent();
}

void HudGuide::onNewUserHelpClick() {
    removeUserHelpHint();
    if (!helpsWithHints() || !settings().getBoolForKey("isNewUserGuideOn_" + gameUid(), true)) {
        CCCommonUtils::showHelpShiftFAQSimple();
        return settings().setBoolForKey("isFirstClick", false);
    }
    openNewUserHelp();
    if (isInTutorial() && !isInNewGuide()) nextGuideStep();
}

void HudGuide::showHideNewUserHelpDialog() {
    removeUserHelpHint();
    const bool first = settings().getBoolForKey("isFirstClick", true);
    settings().setBoolForKey("isFirstClick", false);
    settings().flush();
    YesNoDialog::show(lang(first ? "170668" : "101202"), [first] {
        if (first) return;
        settings().setBoolForKey("isNewUserHelpOn_" + gameUid(), false);
        settings().flush();
        popups().showBars();
    });
}
