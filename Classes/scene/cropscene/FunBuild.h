#pragma once
// One building of the city on screen, or one empty site. It keeps the building's id and looks the record up each time: records come and
// go. The actor itself is an unseen node of the building's size; what is seen hangs in the city's layers, and goes with `onBuildDelete`.
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/OnScreen.h"
#include "Ext/GUI/VQSkeleton.h"
#include "records/city/buildingTypes.h"

class BuildCCB;
class DozizedoBaseScene;
class FunBuildInfo;
class FunBuildState;
class QueueInfo;

class FunBuild : public CCAniNode, public LayoutView {
public:
    static FunBuild* create(DozizedoBaseScene& city, int idOrSite);
    ~FunBuild() override;
    void setNamePos(Vec2 corner, int z);  // puts it on the map
    void onBuildDelete();

    bool isSite() const { return m_buildId <= 1000; }
    int getBuildId() const { return m_buildId; }
    int getType() const { return isSite() ? 0 : buildingIds::typeOf(m_buildId); }
    int getSite() const { return buildingIds::placeOf(m_buildId); }
    int getCurPos() const;       // the site, when buildings can move to and from it; else -1
    FunBuildInfo* info() const;  // null: a site, or it is gone
    bool isOutdated() const;     // the record is gone, or has another level than is shown

    // On the map.
    Vec2 corner() const { return m_corner; }
    Vec2 centre() const { return m_corner + Vec2(getContentSize()) / 2; }
    Vec2 foot() const { return m_corner + Vec2(getContentSize().width / 2, 0); }
    int depth(int n = 0) const { return m_depth + n; }  // in the city's node of buildings; the picture has 10
    Node* touchArea() const { return m_touchNode; }
    void addFunBuildNode(Node* node);  // a mark at its foot, over all buildings

    void setGary();
    void setWhite();
    void playShadow();
    void stopShadow();
    void onOpenLock();
    void playOpenLock();
    void showTileWithoutBuild();
    void showTmpBuild(int type);
    void hideTmpBuild();
    void showSite(bool shown);
    void runBuildSpine(const std::string& animation);
    void showSelf();  // again, after something has hidden its pieces

    // FunBuildTaps.cpp
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;
    void onClickThis(bool scripted);                     // a scripted tap leaves the bubble alone, and the camera locked
    void onChangeEnd();                                  // it has just moved here
    static Vec2 IsNeedMove(Vec2 onScreen, float scale);  // the nearest point where a ring has room

    // FunBuildWork.cpp; the city's tick calls the first three.
    void setTime();  // scaffolding and timer, when work has begun or ended
    void onUpdateUpIcon();
    void canShowState();
    void onPlayUpEnd(bool fromCreate = false);  // true: the building was just placed, and nothing is gained yet
    bool isCanRecState() const;                 // a finished job waits
    bool isUping() const { return m_upCCB.get(); }
    bool showsUpIcon() const { return m_arrSpr && m_arrSpr->isVisible(); }
    FunBuildState* getStateBubble() const { return m_stateBubble.get(); }
    Node* getGuideNode(const std::string& key) const;

    // FunBuildEffects.cpp
    void checkIncreasedStatus();
    bool isGlowing() const { return m_glow.get(); }
    void onFlyOutPut();  // the amount in its store rises from it
    Node* getFixRadarBubble() const;
    bool isBeingMended() const;  // a wrecked radar: until then its alarm waits
    void refreshHealthValue(int damage);
    bool isHealthTouched(Touch* touch) const;
    void shakeMainCity();
    void showZombieFly(float seconds);  // after that time one hits the screen

    // --- for features to come; nobody uses these yet
    std::string getUUID() const;
    Vec2 getTDNodeOffset() const { return m_corner + (m_heroNode ? m_heroNode->getPosition() : Vec2()); }

private:
    FunBuild(DozizedoBaseScene& city, int idOrSite);
    void bindLayout(const Layout& layout) override;
    void initSite();
    void initBuilding();
    void placeSite();
    void placeBuilding();
    template <class T> T* put(T* node, Node* layer, Vec2 place, int z);  // `place` counts from the corner
    void unLockTile(int site);                                           // -1: only a zone may have changed
    void showSkin(const std::string& skin);
    void showLevel();
    void tint(Color3B color, const char* wallNotice);
    Node* picture() const;  // what takes tints: the skeleton, the sprite or the ground
    void pulse(Color3B color);
    void listen();
    int standingDepth(int n) const;  // as `depth`, also for what lies flat

    void tapSite();
    bool tapBuilding(bool scripted);
    bool openRing();
    void makeRoom(bool forRing);
    bool showRing();
    void onMoveBuild(int pickedSite);
    void onCancelMoveBuild();
    void onCancelLastMoveBuild(int site);

    void playTimeline(const std::string& name);
    void showUping();
    void changeBg();  // the scaffolding goes
    void onStopUpEffect();
    void addFunBuildState(bool guide);
    void removeFunBuildState();
    void onRemoveBuildState();
    void followStore();
    void followJob();
    void followWounded();
    void quickProduceTroop(const std::string& text);
    void createTips();
    void onGuideTrain(int which);
    void onGuideCure();

    void drowEffectSpr();
    void showWorkingEffects(const QueueInfo& job);
    void showReadyEffects();
    void onPlayParticle();  // troops leave
    void flyAmount(int amount, Vec2 from, int fontSize);
    void showHarvestAni(int seconds);
    void playFortSkillEffect(const std::string& traps);  // "id|count"
    void showWatchTowerCrash();                          // wrecked or whole, as the tutorial has left the radar
    void showFixBubble();
    void showFixEffect();
    void radarZombiesFly();
    void splashScreen();
    void afterWatchTowerFixed(bool alarm);
    void showWallPop();
    void setMissileReady(int state);  // 0 closed, 1 ready, 2 launch
    void showMissiles();              // ready, if there are any

    DozizedoBaseScene& m_city;
    const int m_buildId;
    int m_level = 0, m_zOrder = 0, m_depth = 0;
    Vec2 m_corner;
    bool m_lockCanOpen = false;

    // What is shown of its work. For a mine, a job is the filling of its store.
    enum class Work { none, paid, scaffolded } m_work = Work::none;  // paid: to end at once, and the answer is still out
    enum class Job { none, running, done } m_job = Job::none;
    std::string m_animName;

    // Of the layout; null where a type has none.
    CCSafeObject<Node> m_layoutNode, m_touchNode, m_lvNode, m_fireNode, m_heroNode, m_bloodNode, m_progress;
    CCSafeObject<CCLabelVQBMFont> m_progressValue;
    CCSafeObject<Sprite> m_spr, m_lvBG, m_arrSpr, m_door;

    CCSafeObject<Node> m_upNode, m_centerNode;                    // for effects, at the corner and in the middle
    CCSafeObject<Node> m_particles, m_speParticles, m_upEffects;  // of its job, its boost, and work that was paid for
    CCSafeObject<Node> m_pop, m_radarZombies, m_heroTimer;
    CCSafeObject<BuildCCB> m_upCCB;
    CCSafeObject<FunBuildState> m_stateBubble;
    CCSafeObject<Node> m_siteSign;
    CCSafeObject<Sprite> m_tileSpr, m_tileFrame, m_lockSpr, m_glow;
    CCSafeObject<CCLabelVQBMFont> m_lvLabel;
    CCSafeObject<VQSkeletonAnimation> m_spine;
    CCSafeObject<Node> m_preview;
    std::vector<CCSafeObject<Node>> m_sprites;  // all that was put into the city's layers
    Observers m_observers{this};
    Timer m_tap{this}, m_tapPause{this}, m_resetPaid{this}, m_celebration{this}, m_ballDelay{this}, m_boostCheck{this}, m_ownTick{this};
};

template <class T> T* FunBuild::put(T* node, Node* layer, Vec2 place, int z) {
    m_sprites.emplace_back(node);
    node->removeFromParentAndCleanup(false);
    node->setPosition(m_corner + place);
    layer->addChild(node, z);
    return node;
}
