// The heroes of other lords in the player's cells, one at a time: he lashes them, lets them go, or has them executed.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "commands/heroes/HeroCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/exploration/CloneController.h"
#include "controller/exploration/PrisonController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "engine/scene/progress.h"
#include "exploration.h"
#include "records/data.h"
#include "records/exploration/notices.h"
#include "view/account/account.h"
#include "view/hud/UIComponent.h"
#include "view/kit/kit.h"
#include "view/lord/lord.h"

static const HeroInfo* convictOf(const std::string& key) {  // null: he has gone
    return findIn(heroState().heroMap, key);
}

static void showFace(Node* holder, const HeroInfo& convict, float size) {
    holder->removeAllChildren();
    if (convict.heroId == kLordHero)
        PlayerHead::in(holder, {.uid = convict.heroUid, .name = convict.name, .pic = convict.pic, .picVer = convict.picVer}, size);
    else icon(holder, heroConfig(convict.heroId).pic + ".png", size);
}

class PrisonCatchCell : public Node, public LayoutView {
public:
    static PrisonCatchCell* create(const std::string& key) { return make<PrisonCatchCell>(key); }
    using Node::init;
    bool init(const std::string& key) {
        if (!Node::init() || !load("PrisonCatchCell")) return false;
        if (const HeroInfo* convict = convictOf(key)) showFace(m_iconNode, *convict, 92);
        setSelected(false);
        return true;
    }
    void setSelected(bool selected) { m_select->setVisible(selected); }
    void glow() { ParticleController::burst(m_iconNode, "UIGlow_", 3, {}, 10); }

private:
    BIND_ALL(m_select, m_iconNode);
    CCSafeObject<Node> m_select, m_iconNode;
};

class PrisonView : public PopupBaseView {
public:
    static PrisonView* create(int building) { return make<PrisonView>(building); }
    using PopupBaseView::init;
    bool init(int building);
    void onShown() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

private:
    static constexpr float kCell = 120, kMiddle = 240;
    BIND_ALL(m_btnShifang, m_btnChusi, m_btnBianda, m_infoBtn, m_lashesNum, m_funList, m_leftBtn, m_rightBtn, m_leaderName, m_counts,
             m_timeLabel, m_timeTxt, m_haveInfo, m_convict, m_progress, m_btnNode, m_explain, m_iconNode, m_touchNode, m_talkNode,
             m_contentText, m_xie, m_nameTouch, m_nameChange, m_convictInfo, m_effect, onLashesClick, onShifangClick, onDieClick,
             onInfoBtnClick);
    void onLashesClick();
    void onShifangClick();
    void onDieClick();
    void onInfoBtnClick();
    void updatePrison();
    void refreshUI();
    void updateTime();
    void updatePlayerName();
    void choose(int index, bool moves = true);
    void updateLashes(float angle);
    void speak(int lashes);
    struct Ending {
        HeroCommand::Type type;
        const char *question, *timeline, *event;
        float fadesAfter;
    };
    void offer(const Ending& ending);  // these two are asked about, then sent, then shown
    void order(const Ending& ending, const std::string& key);
    void show(const Ending& ending, const std::string& key);
    static const Ending kReleased, kExecuted;
    const HeroInfo* current() const { return m_current < int(m_convicts.size()) ? convictOf(m_convicts[size_t(m_current)]) : nullptr; }
    bool mayRename() const {
        return current() && current()->heroId == kLordHero && CCCommonUtils::checkIsOpenByKey("change_officer_name_switch");
    }

    std::vector<std::string> m_convicts;
    std::vector<PrisonCatchCell*> m_cells;
    int m_current = 0, m_lashCooldown = 0, m_lashLeft = 0, m_shownWait = -1, m_shownLeft = -1;
    bool m_isEnding = false;  // somebody is being let go, or worse
    ProgressTimer* m_ring = nullptr;
    ScrollView* m_strip = nullptr;
    CCSafeObject<ControlButton> m_btnShifang, m_btnChusi, m_btnBianda, m_infoBtn;
    CCSafeObject<Node> m_funList, m_leftBtn, m_rightBtn, m_haveInfo, m_convict, m_progress, m_btnNode, m_iconNode, m_touchNode, m_talkNode,
        m_xie, m_nameTouch, m_nameChange, m_convictInfo, m_effect;
    CCSafeObject<CCLabelVQ> m_lashesNum, m_leaderName, m_counts, m_timeLabel, m_timeTxt, m_explain, m_contentText;
    Observers m_observers{this};
    Timer m_tick{this}, m_rebuild{this};
};

// Seconds between two lashes: the building's table of levels has them.
static int lashCooldownOf(int building) {
    const FunBuildInfo* prison = buildings().getFunbuildById(building);
    if (!prison) return 0;
    const auto levels = splitText(prison->information, "|");
    if (size_t(prison->level) >= levels.size()) return 0;
    const auto cells = splitText(levels[size_t(prison->level)], ";");
    const auto values = cells.size() > 3 ? splitText(cells[3], ",") : std::vector<std::string_view>();
    return values.size() > 1 ? toInt(values[1]) : 0;
}

bool PrisonView::init(int building) {
    if (!PopupBaseView::init() || !load("LeaderPrison", {common(13), general(100)})) return false;
    m_lashCooldown = lashCooldownOf(building);
    m_ring = ProgressTimer::create(CCLoadSprite::createSprite("prison_bian.png"));
    m_ring->setPosition(Vec2(m_btnNode->getContentSize()) / 2);
    m_ring->setScale(m_btnNode->getContentSize().width / std::max(1.f, m_ring->getSprite()->getContentSize().width));
    m_btnNode->addChild(m_ring, 10);
    m_observers.on(notice::prisonChanged, [this] {
        if (!m_isEnding) updatePrison();
    });
    m_observers.on(notice::captiveRenamed, [this] { updatePlayerName(); });
    m_observers.on(notice::prisonLoot, [] {
        if (UIComponent* hud = UIComponent::getInstance()) hud->flyPrisonReward();
    });
    m_tick.every(1, [this] { updateTime(); });
    setTouchEnabled(true);
    return true;
}

void PrisonView::onShown() {
    setTitleName(lang("78000100"));
    if (!m_isEnding) updatePrison();
}

// --- who is there

void PrisonView::updatePrison() {
    const std::string chosen = m_current < int(m_convicts.size()) ? m_convicts[size_t(m_current)] : "";
    m_convicts = PrisonController::convicts();
    m_isEnding = false;
    m_xie->setVisible(false);
    const auto place = std::ranges::find(m_convicts, chosen);
    const int count = int(m_convicts.size());
    if (place != m_convicts.end()) m_current = int(place - m_convicts.begin());
    else m_current = m_current == 0 ? (count > 1 ? count / 2 : 0) : std::clamp(m_current - 1, 0, std::max(0, count - 1));

    m_funList->removeAllChildren();
    m_cells.clear();
    m_strip = ScrollView::create(m_funList->getContentSize());
    m_strip->setDirection(ScrollView::horizontal);
    m_strip->setTouchEnabled(false);
    m_funList->addChild(m_strip);
    for (const std::string& key : m_convicts) {
        PrisonCatchCell* cell = PrisonCatchCell::create(key);
        cell->setPositionX(kCell * float(m_cells.size()));
        m_strip->getContainer()->addChild(cell);
        m_cells.push_back(cell);
    }
    choose(m_current, false);
}

void PrisonView::choose(int index, bool moves) {
    m_talkNode->setVisible(false);  // somebody else said it
    for (PrisonCatchCell* cell : m_cells) cell->setSelected(false);
    m_current = std::clamp(index, 0, std::max(0, int(m_convicts.size()) - 1));
    if (m_current < int(m_cells.size())) {
        m_cells[size_t(m_current)]->setSelected(true);
        const Vec2 offset(kMiddle - kCell * float(m_current), 0);
        Node* container = m_strip->getContainer();
        container->stopAllActions();
        if (moves) container->runAction(EaseBackOut::create(MoveTo::create(0.1f, offset)));
        else container->setPosition(offset);
    }
    refreshUI();
}

void PrisonView::refreshUI() {
    m_convict->removeAllChildren();
    m_shownWait = m_shownLeft = -1;
    const HeroInfo* convict = current();
    for (Node* part :
         std::initializer_list<Node*>{m_haveInfo, m_btnShifang, m_btnChusi, m_btnBianda, m_infoBtn, m_timeLabel, m_leftBtn, m_rightBtn})
        part->setVisible(convict);
    m_btnNode->setVisible(false);
    m_explain->setVisible(!convict);
    if (!convict) return;
    m_counts->setString(fmt::format("{}/{}", m_current + 1, m_convicts.size()));
    m_lashesNum->setString(std::to_string(convict->thrashNum));
    updatePlayerName();
    const std::string figure = convict->heroId == kLordHero ? portraitFigure(convict->pic) : "";
    Sprite* bust = CCLoadSprite::createSpriteWithDefault(figure.empty() ? CCCommonUtils::getHeroBustPicById(convict->heroId) : figure,
                                                         "default_bust.png");
    const Size screen = window();
    bust->setName("bust");
    bust->setAnchorPoint({0.5f, 0});
    bust->setScale(0.9f * screen.height / screen.width / 1.775f);
    m_convict->addChild(bust);
    showFace(m_iconNode, *convict, 88);
    updateTime();
}

void PrisonView::updatePlayerName() {
    const HeroInfo* convict = current();
    if (!convict) return;
    m_leaderName->setString(nameOfHero(convict->heroId, convict->name));
    m_nameChange->setVisible(mayRename());
    m_nameChange->setPositionX(m_leaderName->getPositionX() + m_leaderName->getContentSize().width / 2 + 22);
}

void PrisonView::updateTime() {
    const HeroInfo* convict = m_isEnding ? nullptr : current();
    if (!convict) return;
    m_lashLeft = convict->thrashTime > 0 ? int((convict->thrashTime - data().getMarchTime()) / 1000) : 0;
    const bool cools = m_lashLeft >= 1;
    m_btnBianda->setVisible(!cools);
    m_btnNode->setVisible(cools);
    m_ring->setPercentage(float(100 * std::clamp(m_lashCooldown - m_lashLeft, 0, m_lashCooldown)) / float(std::max(1, m_lashCooldown)));
    if (!cools) m_lashLeft = 0;

    const int left = clones::secondsLeft(convict->captureTime, convict->cdTime);
    const double wait = convict->captureTime + convict->cdTime - convict->killTime - data().getMarchTime();
    const int waitSeconds = wait > 0 ? int(wait / 1000) : 0;
    if (m_shownLeft != left) {
        m_timeTxt->setString(lang("78000170", written::countdown(m_shownLeft = left)));
        m_progress->setScaleX(shareOf(left, convict->cdTime / 1000));
    }
    if (m_shownWait != waitSeconds) m_timeLabel->setString(written::countdown(m_shownWait = waitSeconds));
    m_timeLabel->setVisible(wait > 0);
    m_btnChusi->setEnabled(wait <= 0);
    m_btnChusi->setVisible(data().executeSwitch && (wait > 0 || convict->canKill == 1));
}

// --- lashes

void PrisonView::onLashesClick() { updateLashes(random11()); }

void PrisonView::updateLashes(float angle) {
    const HeroInfo* convict = current();
    if (!convict || m_lashLeft != 0 || m_isEnding) return;
    std::string least;
    if (CCCommonUtils::getGAEventInfo("10003", "sample_thrash_num", least) && convict->thrashNum >= toInt(least))
        CCCommonUtils::addGAEvent("heroact_thrashNum", "click", 1, "");
    m_lashLeft = std::max(1, m_lashCooldown);
    Sprite* stroke = CCLoadSprite::createSprite(angle > 0 ? "prison_effect2.png" : "prison_effect1.png");
    stroke->setScale(0.1f);
    stroke->setRotation(angle * 57.29578f);
    stroke->runAction(Sequence::create(ScaleTo::create(0.2f, 2, 5.5f), DelayTime::create(0.1f), RemoveSelf::create()));
    m_effect->addChild(stroke);
    const bool isMan = convict->pic == "g044" || convict->pic == "g062";
    sounds().playEffects(isMan ? "manCry" : "womanCry");
    speak(convict->thrashNum);

    auto* request = new HeroCommand(HeroCommand::kLash, convict->heroId, convict->heroUid);
    request->then(this, [this] { refreshUI(); })->orElse(this, [this] { m_lashLeft = 0; });
    request->sendAndRelease();
}

void PrisonView::speak(int lashes) {
    if (lashes <= 4) return;
    const char* group = lashes <= 10 ? "7700001" : lashes <= 14 ? "7700002" : "7700003";
    const std::string all = CCCommonUtils::getPropById(group, "thrash_talk_content");
    const auto lines = splitText(all, ";");
    if (all.empty()) return;
    m_contentText->setString(lang(std::string(lines[size_t(randomInt(0, int(lines.size()) - 1))])));
    m_talkNode->setVisible(true);
    play("Talktime");
}

// --- touches

bool PrisonView::onTouchBegan(Touch* touch, Event*) {
    return current() && !m_isEnding &&
           std::ranges::any_of(std::array<Node*, 5>{m_touchNode, m_convictInfo, m_leftBtn, m_rightBtn, m_funList},
                               [touch](Node* area) { return isTouchInside(area, touch); });
}

void PrisonView::onTouchEnded(Touch* touch, Event*) {
    const HeroInfo* convict = current();
    if (!convict) return;
    const Vec2 way = touch->getLocation() - touch->getStartLocation();
    if (isTouchInside(m_convictInfo, touch)) return openProfile(convict->heroUid);
    if (mayRename() && isTouchInside(m_nameTouch, touch)) return void(openRenaming(m_convicts[size_t(m_current)]));
    if (isTouchInside(m_leftBtn, touch)) return choose(m_current - 1);
    if (isTouchInside(m_rightBtn, touch)) return choose(m_current + 1);
    if (isTouchInside(m_funList, touch)) {
        if (std::abs(way.x) >= 60) return choose(m_current + (way.x > 0 ? -1 : 1));
        for (size_t i = 0; i < m_cells.size(); ++i)
            if (isTouchInside(m_cells[i], touch)) {
                constexpr float kNearMiddle = 60;
                if (std::abs(touch->getLocation().x - window().width / 2) < kNearMiddle) m_cells[i]->glow();
                return choose(int(i));
            }
        return;
    }
    if (!isTouchInside(m_touchNode, touch)) return;
    float angle = std::atan2(std::abs(way.x), std::abs(way.y)) * (way.x * way.y < 0 ? -1.f : 1.f);
    if (angle == 0) angle = random11();
    updateLashes(angle);
}

// --- the end of it. The question is about the one who was chosen when it was asked.

const PrisonView::Ending PrisonView::kReleased{HeroCommand::kRelease, "78000113", "ReleaseHero", "heroact_release", 0},
    PrisonView::kExecuted{HeroCommand::kExecute, "78000116", "ExecuteHero", "heroact_execute", 0.9f};

void PrisonView::onShifangClick() { offer(kReleased); }
void PrisonView::onDieClick() { offer(kExecuted); }

void PrisonView::offer(const Ending& ending) {
    if (!current() || m_isEnding) return;
    const auto yes = [this, &ending, key = m_convicts[size_t(m_current)]] { order(ending, key); };
    YesNoDialog::marchAlertShow(lang(ending.question), CallFunc::create(live(yes)), nullptr);
}

void PrisonView::order(const Ending& ending, const std::string& key) {
    const HeroInfo* convict = convictOf(key);
    if (!convict) return;
    CCCommonUtils::addGAEvent(ending.event, "click", 1, "10003");
    auto* request = new HeroCommand(ending.type, convict->heroId, convict->heroUid);
    request->withSpinner()->then(this, [this, &ending, key] { show(ending, key); });
    request->sendAndRelease();
}

void PrisonView::show(const Ending& ending, const std::string& key) {
    const bool isShown = m_current < int(m_convicts.size()) && m_convicts[size_t(m_current)] == key;
    if (!isShown) return updatePrison();
    m_isEnding = true;
    for (Node* part : std::initializer_list<Node*>{m_talkNode, m_btnShifang, m_btnChusi, m_btnBianda, m_btnNode, m_timeLabel})
        part->setVisible(false);
    m_xie->setVisible(&ending == &kExecuted);
    play(ending.timeline);
    if (&ending == &kReleased)
        if (Node* dust = ParticleController::createParticle("jianyu_3", {128, 64})) m_convict->addChild(dust);
    if (Node* bust = m_convict->getChildByName("bust"))
        bust->runAction(Sequence::create(DelayTime::create(ending.fadesAfter), FadeOut::create(1.5f), RemoveSelf::create()));
    m_rebuild.once(2.5f, [this] { updatePrison(); });
}

void PrisonView::onInfoBtnClick() { openDialog(TipsView::create(lang("77002000"))); }

PopupBaseView* openPrison(int building) { return asPanel(PrisonView::create(building)); }
