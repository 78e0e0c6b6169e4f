#pragma once
// What the main city and the island have in common: a map that moves under the finger, numbered sites with one actor each, and the
// layers on which the actors draw. Buildings are named by their ids (type x 1000 + site); a number up to 1000 names a site.
#include "Ext/GUI/HFViewport.h"
#include "Ext/GUI/OnScreen.h"
#include "controller/city/CityActors.h"
#include "engine/layout/layout.h"

class FunBuild;
class FunBuildBtnsView;

// Where on the screen a camera move puts its point.
enum MoveKind {
    kMoveAside = 0,
    kMoveUpperLeft = 1,
    kMoveCentre = 2,
    kMoveKeepScale = 4,
    kMoveAboveMenu = 5,
    kMoveAboveMenu2 = 6,
    kMoveAndOpen = 7,  // keeps the scale too; a building then opens its ring
    kMoveTop = 8,
    kMoveBelowTop = 9,
    kMoveRight = 10,
    kMoveAbovePlate = 11,  // of the window that builds and upgrades, which is higher than the menus
};

// Who is asked about a tap, in this order. Those behind the buildings aren't asked while buildings are being moved.
enum class TapRank { plants, zombies, people, soldiers, monthCard, talk, buildings, land, flag, specials, signs };

class DozizedoBaseScene : public Layer, public ITouchDelegate, public CityActors {
public:
    static DozizedoBaseScene* shown();  // null: no city is on screen

    DozizedoBaseScene();
    ~DozizedoBaseScene() override;
    void onEnter() override;
    void onExit() override;

    // --- the map and its layers, from back to front
    Layer* getTouchLayer() const { return m_touchLayer; }
    HFViewport* getHFViewport() const { return m_viewport; }
    Node* anchor(std::string_view name) const;  // a member of the map's layout; null: it has none
    int zOf(const Node* anchor) const { return int(m_settings.size.height) - int(anchor->getPositionY()); }
    Node* getBatchNode() const { return m_batchNode; }      // all that stands, ordered by `cityDepth`
    Node* getOverlayNode() const { return m_overlayNode; }  // locks
    Node* getPlateNode() const { return m_plateNode; }      // level plates; one z for each sheet keeps them in few draw calls
    Node* getLabelLayer() const { return m_labelLayer; }    // names, effects
    Node* getTopLayer() const { return m_topLayer; }        // bubbles
    Node* getButtonLayer() const { return m_buttonLayer; }  // rings
    void addToMovingLayer(Node* node, int z) { m_touchLayer->addChild(node, z); }
    Node* addLayer(int z);  // a new one on the map

    // --- actors
    bool areBuildingsUp() const { return m_buildingsUp; }
    FunBuild* getFunBuildByBuild(int id) const;  // null for sites
    FunBuild* getBuildNodeByPos(int site) const;
    FunBuild* actorOf(int idOrSite) const { return idOrSite > 1000 ? getFunBuildByBuild(idOrSite) : getBuildNodeByPos(idOrSite); }
    std::vector<FunBuild*> actors() const;  // of all sites, in their order
    Node* getSiteNode(int site) const;
    virtual std::string sitePicture(int site) const = 0;  // of an empty one
    void showTmpBuild(int site, int type);                // a preview
    void hideTmpBuild(int site);
    void stopShadow(int id);
    void onResetLastBuildId() { m_lastTapped = -1; }

    // --- rings
    FunBuildBtnsView& getBtnsView();
    bool onShowBtnsView(float x, float y, int id);  // false: it stays closed
    void onShowBuildBtnsView(int idOrSite);
    virtual void hideFlyArrow() {}           // a hand that points at a building
    virtual void showRange(int /*site*/) {}  // of the hero who shoots from there; -1: hide it

    // --- what buildings set off in the city around them
    virtual void flyBall(int /*id*/) {}           // its new power flies to the HUD
    virtual void onPlayMoveTroops(int /*id*/) {}  // soldiers march out of it

    // --- camera. An animated move locks it until it has arrived, and is dropped while it is locked, unless forced.
    void onMoveToPos(float x, float y, int kind, float duration, float scale, bool bound, bool force = false);
    void onMoveToPosDir(float x, float y, float screenX, float screenY, float duration, bool bound);
    void onMoveToBuildAndOpen(int idOrSite, int kind, float duration, bool bound);
    virtual void onMoveToBuildAndPlay(int idOrSite, bool keep, bool restoreScale = false, bool open = false);
    void lookAt(int idOrSite, int kind);  // for a window; the camera comes back when it closes
    void setUnMoveScence(bool locked);
    void onceArrived(std::function<void()> next) { m_onceArrived = std::move(next); }
    bool isCanMove() const { return !m_viewport->moveLocked; }
    Vec2 onGetSceenPt(float x, float y) const { return m_touchLayer->getPosition() + Vec2(x, y) * getTouchLayerScale(); }
    Vec2 getPosOfScreenPos(Vec2 point) const { return m_viewport->getTargetNodeCoordinateByViewCoordinate(point); }
    float getTouchLayerScale() const { return m_touchLayer->getScale(); }
    void onSaveCurPos();
    void onGoBackOldPos();

    // --- fingers. `take` answers whether the tap was for it.
    void onTap(TapRank rank, std::function<bool(Touch*)> take) { m_tapTakers.emplace(rank, std::move(take)); }
    void setTouchFailer(bool deaf) { m_deaf = deaf; }
    using ITouchDelegate::onSingleTouchBegin, ITouchDelegate::onSingleTouchEnd;
    void onSingleTouchBegin(Touch* touch) override;
    void onSingleTouchEnd(Touch* touch) override;

    // --- for the building controller
    bool getZhuDaoBuild() const override { return m_settings.firstSite == 0; }
    bool hasActor(int id) const override { return getFunBuildByBuild(id); }
    void onCreateBuild(int id) override { onUpgradeNewBuild(id); }
    void onCreateErrorBuild(int id) override;
    void onUpgradeNewBuild(int id) override;
    void onOpenBuildEnd(int id) override;
    void onResetBuild(int id) override;
    void showBuildBtns(int id) override;
    void setTime(int id, int seconds, bool ended) override;
    void updateUpIcon(int id) override;
    void showState(int id) override;
    void checkIncreasedStatus(int id) override;
    int getTickCount() const override { return m_ticks; }
    void onFlyOutPut(int id, int amount, int resource) override;
    void unlockCityZoneReward(int) override {}

protected:
    struct Settings {
        std::string layout;
        Size size;
        int firstSite, sites;
        float startScale;  // on phones
        int lift;          // how far above the point of a camera move a building's middle ends
    };
    bool init(const Settings& settings);
    static bool isTablet();

    void onUpdateInfo();              // an actor on every site
    void putActor(int site, int id);  // in place of the one that is there; id 0: an empty site
    virtual void onActorsChanged() {}
    virtual void onEnterFrame();  // each half second

    void moveMap(Vec2 point, Vec2 onScreen, float duration, float scale, bool bound, bool force);
    void moveLayer(Vec2 position, float scale, float duration, bool bound);
    void lockWhileMoving(float seconds, bool force);
    virtual void onArrived() {}  // at the end of each animated move
    virtual float scaleOfMove(float wanted) const { return wanted; }
    virtual float scaleForBuilding(int idOrSite, int kind) const;
    virtual bool isPointing() const { return true; }  // with `m_keepPointing`: the camera stays when windows close

    virtual bool acceptsTap() { return true; }
    virtual void closeRings();
    bool isSiteTouched() const { return m_touchedSite >= 0; }

    Observers m_observers{this};
    Vec2 m_lastTarget;  // on the map
    struct {
        bool saved = false;
        float scale = 1;
        Vec2 position;
    } m_camera;
    bool m_keepPointing = false;
    int m_ticks = 0;

private:
    bool offerTap(Touch* touch, TapRank from, TapRank to);
    void onTapOnGround(Touch* touch);
    void onFinishMoveBuild(const Dictionary& move);
    void refreshInit();
    void followRecords();
    void tell(int id, void (FunBuild::*what)());
    void hideBtnsView();

    Settings m_settings;
    Layout m_layout;
    CCSafeObject<Layer> m_touchLayer;
    CCSafeObject<HFViewport> m_viewport;
    CCSafeObject<Node> m_batchNode, m_overlayNode, m_plateNode, m_labelLayer, m_topLayer, m_buttonLayer;
    CCSafeObject<FunBuildBtnsView> m_btnsView;
    std::vector<CCSafeObject<Node>> m_sites;  // null: the layout lacks it
    std::multimap<TapRank, std::function<bool(Touch*)>> m_tapTakers;
    bool m_buildingsUp = false, m_held = false, m_deaf = false;
    int m_touchedSite = -1, m_lastTapped = -1, m_previewSite = -1;
    std::function<void()> m_onceArrived;
    Timer m_tick{this}, m_arrival{this}, m_ringDelay{this}, m_tapPause{this};
};
