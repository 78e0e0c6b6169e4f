#include "TDStageSelectScene.h"
#include "Ext/GUI/CCModelLayer.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "TDDozizedoScene.h"
#include "TDLoadingScene.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/SoundController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/heroes/notices.h"
#include "records/items/notices.h"
#include "records/lord/notices.h"
#include "records/stages/notices.h"
#include "view/heroes/heroes.h"
#include "view/lord/lord.h"
#include "view/stages/stages.h"
#include "view/store/store.h"

constexpr Size kMapSize{640, 1699};
constexpr int kBoxes = 3;

static const char* pictureOf(TDGameController::Box box) {
    using Box = TDGameController::Box;
    return box == Box::opened ? "pvzbox_finish.png" : box == Box::ready ? "pvzbox_open.png" : "pvzbox_close.png";
}

struct Glow {
    const char* particle;
    int z;  // behind the box or before it
    float scale = 1;
};
using BoxGlow = std::array<Glow, 3>;
constexpr BoxGlow kChapterGlow{{{"TDStageSelectCell2", -1}, {"TDStageSelectCell3", -1}, {"TDStageSelectCell1", 1, 0.5f}}};
constexpr BoxGlow kStageGlow{{{"pvzbox_3", -1}, {"pvzbox_2", 1}, {"pvzbox_1", 1}}};

// A box that can be opened swings and glows.
static void markBox(Node* box, bool isReady, const BoxGlow& glow) {
    constexpr const char* kGlow = "boxGlow";
    while (Node* before = box->getChildByName(kGlow)) before->removeFromParent();
    box->stopAllActions();
    box->setRotation(0);
    if (!isReady) return;
    CCCommonUtils::buildingBubbleAni(box, 0, 2);
    for (auto [name, z, scale] : glow)
        if (Node* particle = ParticleController::createParticle(name, Vec2(box->getContentSize()) / 2)) {
            particle->setName(kGlow);
            particle->setScale(scale);
            box->addChild(particle, z);
        }
}

class TDStageSelectCell : public CCAniNode, public LayoutView {
public:
    static TDStageSelectCell* create(const StageConfig& stage) { return make<TDStageSelectCell>(stage); }
    using CCAniNode::init;
    bool init(const StageConfig& stage) {
        if (!load("TDStageSelectCell1")) return false;
        setName(fmt::format("stage{}", stage.id));
        m_stageNum->setString(std::to_string(stage.stage));
        m_talkLab->setString(lang(stage.title));
        m_spr->setSpriteFrame(CCLoadSprite::loadResource(stage.icon + ".png"));
        const StageProgress progress = stages().progressOf(stage);
        CCCommonUtils::setSpriteGray(m_spr, progress == kStageLocked);
        m_openNode->setVisible(progress == kStageOpen);
        m_starsNode->setVisible(progress != kStageLocked);
        const TDstageSelectData* victory = stages().victoryIn(stage.id);
        for (int star = 1; Node * node : {m_star1.get(), m_star2.get(), m_star3.get()})
            node->setVisible(victory && victory->rate >= star++);
        if (progress == kStageOpen) showWay();
        TapArea::over(this, [id = stage.id, progress] {
            if (progress == kStageLocked) toast("192227");
            else {
                tellGuide(fmt::format("TS_stage_{}", id % kStagesOfChapter));
                openStageDetail(id);
            }
        });
        return true;
    }

private:
    BIND_ALL(m_spr, m_starsNode, m_star1, m_star2, m_star3, m_stageNum, m_openNode, m_particleNode, m_talkLab);

    void showWay() {
        m_openNode->runAction(
            RepeatForever::create(Sequence::create(MoveBy::create(0.3f, Vec2(0, -13)), MoveBy::create(0.3f, Vec2(0, 13)))));
        struct Light {
            const char* particle;
            float y, scale;
        };
        for (auto [name, y, scale] : {Light{"TDStageSelectCell1", 35, 1}, {"TDStageSelectCell2", 0, 1.5f}, {"TDStageSelectCell3", 0, 1.5f}})
            if (Node* particle = ParticleController::createParticle(name, {5, y})) {
                particle->setScale(scale);
                m_particleNode->addChild(particle);
            }
    }

    CCSafeObject<Sprite> m_spr;
    CCSafeObject<Node> m_starsNode, m_star1, m_star2, m_star3, m_openNode, m_particleNode;
    CCSafeObject<CCLabelVQ> m_stageNum, m_talkLab;
};

// What stays while the map scrolls: Energy, chapters, difficulties, the boxes for stars, and the ways to heroes and talents.
class TDStageSelectFrameView : public CCAniNode, public LayoutView {
public:
    static TDStageSelectFrameView* create(TDStageSelectScene& map) { return make<TDStageSelectFrameView>(map); }
    using CCAniNode::init;
    bool init(TDStageSelectScene& map) {
        m_map = &map;
        if (!load("TDStageSelectFrameView")) return false;
        for (Node* bar : {m_upperBar.get(), m_lowerBar.get()}) {  // a touch on it isn't meant for the stages below
            CCModelLayer* layer = CCModelLayer::create();
            layer->setRestraintTouchInside(true);
            layer->setContentSize(bar->getContentSize());
            bar->addChild(layer);
        }
        m_difficulties.use({m_normalSpr, m_hardSpr, m_expertSpr}, [this](int difficulty) { chooseDifficulty(difficulty); });
        m_difficulties.setGuard([](int difficulty) {
            if (difficulty == 2) toast("102192");
            else if (difficulty == 1 && !stages().isHardOpen(1)) toast("192327", lang("192324"), lang("192325"));
            else return true;
            return false;
        });
        Badge::on(
            m_leader,
            [] { return int(heroes().canImproveAny()); },
            {notice::heroTips, notice::heroesChanged, notice::toolsChanged},
            Badge::dot);
        Badge::on(m_gotoTree, [] { return int(canLearnTowerTalent()); }, {notice::towerTalentsChanged}, Badge::dot);
        m_observers.on(notice::lineEnergyChanged, [this] { refreshStrength(); });
        for (int box = 1; Node * node : {m_chapterBox1.get(), m_chapterBox2.get(), m_chapterBox3.get()}) {
            TapArea::over(node, [this, node, box] { openBox(node, box); });
            ++box;
        }
        m_powerDesNode->setVisible(false);
        m_powerDesLabel->setString(lang("190902", fmt::format("{:.1f}", data().stageStrengthReinstateTime / 60000), 1));
        TapArea::over(m_touchNode, [this] {
            m_powerDesNode->setVisible(true);
            m_description.once(3, [this] { m_powerDesNode->setVisible(false); });
        });
        refreshPower();
        return true;
    }

    void refreshPower() {
        const int chapter = m_map->chapter(), difficulty = chapter / kChaptersOfDifficulty;
        const Dictionary* config = stages().getChapterInfo(chapter);
        if (!config) return;
        m_chapter->setString(lang(config->getString("name")));
        m_last->setVisible(chapter % kChaptersOfDifficulty > 1);
        m_next->setVisible(chapter < stages().getLatestChapter(difficulty));
        m_difficulties.mark(difficulty);
        refreshStar(*config);
        refreshStrength();
    }

    Node* leader() const { return m_leader; }

private:
    BIND_ALL(m_powerLabel, m_progress, m_chapter, m_next, m_last, m_leader, m_gotoTree, m_normalSpr, m_hardSpr, m_expertSpr,
             m_chapterStarProgress, m_chapterStarNum, m_chapterBox1, m_chapterBox2, m_chapterBox3, m_chapterBox1_num, m_chapterBox2_num,
             m_chapterBox3_num, onBackClick, onNext, onLast, onGetActionPointBtnClick, onLeaderClick, onTreeClick, m_touchNode,
             m_powerDesNode, m_powerDesLabel, onHelpClick, m_chapterBoxNode1, m_chapterBoxNode2, m_chapterBoxNode3, m_chapterStar1,
             m_chapterStar2, m_chapterStar3, m_upperBar, m_lowerBar);

    void refreshStar(const Dictionary& config) {
        constexpr float kFullWidth = 450, kLastBox = 426;  // which stays beside the bar's end
        const int chapter = m_map->chapter(), stars = stages().starsOf(chapter), most = std::max(1, config.getInt("stage_num") * 3);
        const auto placeOf = [most](int count) { return std::floor(kFullWidth * float(count) / float(most)); };
        m_chapterStarNum->setString(fmt::format("{}/{}", stars, most));
        m_chapterStarProgress->setVisible(stars > 0);
        m_chapterStarProgress->setContentSize({placeOf(stars), 8});
        Node* places[] = {m_chapterBoxNode1, m_chapterBoxNode2, m_chapterBoxNode3};
        Node* reached[] = {m_chapterStar1, m_chapterStar2, m_chapterStar3};
        Sprite* boxes[] = {m_chapterBox1, m_chapterBox2, m_chapterBox3};
        CCLabelVQ* numbers[] = {m_chapterBox1_num, m_chapterBox2_num, m_chapterBox3_num};
        for (int i = 0; i < kBoxes; ++i) {
            const int needed = config.getInt(fmt::format("star_{}", i + 1));
            const TDGameController::Box box = stages().chapterBox(chapter, i + 1);
            places[i]->setPositionX(std::min(placeOf(needed), kLastBox));
            reached[i]->setVisible(stars >= needed);
            numbers[i]->setString(std::to_string(needed));
            boxes[i]->setSpriteFrame(CCLoadSprite::loadResource(pictureOf(box)));
            markBox(boxes[i], box == TDGameController::Box::ready, kChapterGlow);
        }
    }
    void refreshStrength() {
        const int has = data().stageStrength, most = data().stageStrengthLimit;
        m_powerLabel->setString(fmt::format("{}/{}", has, most));
        m_progress->setScaleX(shareOf(has, most));
    }
    void openBox(Node* node, int box) {
        if (stages().chapterBox(m_map->chapter(), box) != TDGameController::Box::opened)  // the server says what it lacks
            stages().openChapterBox(m_map->chapter(), box)->withHint()->busy(node)->sendAndRelease();
    }
    void chooseDifficulty(int difficulty) {
        data().setStageDifficult(difficulty);
        m_map->startChangeChapter(stages().chapterOf(difficulty, m_map->chapter()));
    }

    void onBackClick() { TDStageSelectScene::closeSelf(); }
    void onNext() { m_map->startChangeChapter(m_map->chapter() + 1); }
    void onLast() { m_map->startChangeChapter(m_map->chapter() - 1); }
    void onGetActionPointBtnClick() { openEnergyItems(); }
    void onLeaderClick() {
        openHeroList();
        tellGuide("TS_leader");
    }
    void onTreeClick() { openTowerTalents(); }
    void onHelpClick() { ECServiceNative::showConversation(player().uid, toInt(settings().getStringForKey("server_id"))); }

    TDStageSelectScene* m_map = nullptr;  // whose child this is
    Tabs m_difficulties;
    CCSafeObject<CCLabelVQ> m_powerLabel, m_chapter, m_chapterStarNum, m_chapterBox1_num, m_chapterBox2_num, m_chapterBox3_num;
    CCSafeObject<CCLabelVQ> m_powerDesLabel;
    CCSafeObject<Node> m_progress, m_next, m_last, m_leader, m_gotoTree, m_chapterStarProgress, m_touchNode, m_powerDesNode, m_upperBar,
        m_lowerBar;
    CCSafeObject<ControlButton> m_normalSpr, m_hardSpr, m_expertSpr;
    CCSafeObject<Node> m_chapterBoxNode1, m_chapterBoxNode2, m_chapterBoxNode3, m_chapterStar1, m_chapterStar2, m_chapterStar3;
    CCSafeObject<Sprite> m_chapterBox1, m_chapterBox2, m_chapterBox3;
    Observers m_observers{this};
    Timer m_description{this};
};

// --- the map

TDStageSelectScene::TDStageSelectScene() = default;
TDStageSelectScene::~TDStageSelectScene() = default;

TDStageSelectScene* TDStageSelectScene::getInstance() { return dynamic_cast<TDStageSelectScene*>(sceneSwitch().getSceneLayer()); }

bool TDStageSelectScene::init() {
    if (!Layer::init()) return false;
    setContentSize(window());
    CCLoadSprite::autoDoResourceByCommonIndex(36, this);
    CCLoadSprite::autoDoResourceByDozizedoIndex(28, this);  // what chests shine with
    m_scrollView = ScrollView::create(window());
    m_scrollView->setDirection(ScrollView::vertical);
    m_scrollView->setBounceable(false);
    addChild(m_scrollView);
    const int difficulty = data().getStageDifficult();
    m_chapter = stages().getLatestChapter(difficulty == 1 && stages().isHardOpen(1) ? difficulty : 0);
    addChild(m_frame = TDStageSelectFrameView::create(*this));
    changeChapter(m_chapter);
    // The latter: a victory may have been counted unheard.
    m_observers.on({notice::stagesOfLineChanged, notice::initDone}, [this] { refreshView(); });
    sounds().playBGMusic("m_city");
    m_jump.once(0.5f, [this] { showWantedStage(); });
    return true;
}

void TDStageSelectScene::changeChapter(int chapter) {
    if (!stages().getChapterInfo(chapter)) return;
    m_chapter = chapter;
    refreshView();
    setScenePosByStage(std::min(stages().stageToPlay(chapter), int(stages().getStageSelectInfo(chapter).size())));
}

void TDStageSelectScene::startChangeChapter(int chapter) {
    if (m_isCovered || !stages().getChapterInfo(chapter)) return;
    m_isCovered = true;
    TDLoadingScene::cover(this, [this, chapter] { changeChapter(chapter); }, [this] { m_isCovered = false; });
}

void TDStageSelectScene::refreshView() {
    const Vec2 offset = m_scrollView->getContentOffset();
    m_scrollView->removeAllChildrenWithCleanup(true);
    m_cells.clear();
    Sprite* ground = CCLoadSprite::createSprite("levelMap.png");
    ground->setAnchorPoint({0, 0});
    const float scale = window().width / kMapSize.width;
    Node* map = Node::create();
    map->setScale(scale);
    map->addChild(ground);
    m_scrollView->addChild(map);
    for (const StageConfig& stage : stages().getStageSelectInfo(m_chapter)) {
        TDStageSelectCell* cell = TDStageSelectCell::create(stage);
        cell->setAnchorPoint(kAnchorMiddle);
        cell->setPosition(stage.position);
        map->addChild(cell, 100 - stage.stage);
        m_cells[stage.stage] = cell;
        if (stage.box.empty()) continue;
        Sprite* box = CCLoadSprite::createSprite(pictureOf(stages().boxOf(stage)));
        box->setName(fmt::format("box{}", stage.id));
        box->setScale(64 / box->getContentSize().width);
        box->setPosition(stage.boxPosition);
        map->addChild(box, 100 - stage.stage);
        markBox(box, stages().boxOf(stage) == TDGameController::Box::ready, kStageGlow);
        TapArea::over(box, [id = stage.id] { openStageBox(id); });
    }
    m_scrollView->setContentSize(kMapSize * scale);
    m_scrollView->setContentOffset(m_scrollView->clampedOffset(offset));
    m_frame->refreshPower();
}

void TDStageSelectScene::setScenePosByStage(int stage) {
    for (const StageConfig& each : stages().getStageSelectInfo(m_chapter))
        if (each.stage == stage) m_scrollView->setContentOffset(m_scrollView->clampedOffset({0, window().height / 2 - each.position.y}));
}

Node* TDStageSelectScene::getGuideNode(const std::string& name) {
    if (name == "leader") return m_frame->leader();
    const auto cell = m_cells.find(toInt(name));
    if (cell == m_cells.end()) return nullptr;
    setScenePosByStage(cell->first);
    return cell->second;
}

// --- battles

void TDStageSelectScene::initGame(const StageConfig& stage) {
    if (m_battle || m_isCovered) return;
    m_isCovered = true;
    TDLoadingScene::cover(
        this,
        [this, stage] { beginBattle(stage); },
        [this] {
            m_isCovered = false;
            if (m_battle) m_battle->prepare();
        });
}

void TDStageSelectScene::exitFight() {
    if (!m_battle || m_isCovered) return;
    m_isCovered = true;
    m_battle->pause(true);
    TDLoadingScene::cover(
        this,
        [this] {
            m_battle->removeFromParent();
            m_battle = nullptr;
            const int last = stages().lastStage, stage = last % kStagesOfChapter;
            const bool isNewest = stage + 1 >= stages().stageToPlay(m_chapter);
            if (last / kStagesOfChapter == m_chapter && stages().victoryIn(last)) setScenePosByStage(isNewest ? stage + 1 : stage);
            sounds().playBGMusic("m_city");
        },
        [this] { m_isCovered = false; });
}

// --- the ways here

bool TDStageSelectScene::open() {
    if (buildings().currentZoneOrder <= kFirstZonesEnd) {
        toast("190969");
        return false;
    }
    if (!data().tdSwitch) {
        toast("E100008");
        return false;
    }
    closeAllWindows();
    sceneSwitch().gotoScene(kStageMapScene);
    return true;
}

void TDStageSelectScene::open(int stage) {
    stages().wantedStage = stage;
    if (TDStageSelectScene* map = getInstance()) {
        closeAllWindows();
        map->showWantedStage();
    } else if (!open()) stages().wantedStage = 0;
}

void TDStageSelectScene::showWantedStage() {
    const StageConfig* stage = stages().stage(std::exchange(stages().wantedStage, 0));
    if (!stage || m_battle) return;
    if (stage->chapter > stages().getLatestChapter(stage->chapter / kChaptersOfDifficulty)) return;
    changeChapter(stage->chapter);
    setScenePosByStage(stage->stage);
    if (stages().progressOf(*stage) != kStageLocked) openStageDetail(stage->id);
}

void TDStageSelectScene::closeSelf() { goToCity(); }
