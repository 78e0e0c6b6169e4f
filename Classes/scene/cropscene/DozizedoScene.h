#pragma once
// The player's city. Sites, camera and buildings are its base's; all else that stands or moves in it is a `CityPart`.
#include "DozizedoBaseScene.h"
#include "engine/scene/sprite.h"

class DozizedoScene;

// One side of the city's life, with its own nodes, observers and timers: it hangs in the scene and ends with it. `cityParts.cpp` lists
// them.
class CityPart : public Node {
public:
    explicit CityPart(DozizedoScene& city) : m_city(city) {}
    virtual void onBuildingsUp() {}
    virtual void onTick(int /*count*/) {}  // each half second from then on
    virtual void onActorsChanged() {}      // a building came, went or was made anew
    virtual void onTouched() {}            // a finger came down on the map
    virtual void onNamesShown(bool) {}     // while it rests on the ground or drags
    virtual bool blocksTaps() { return false; }

protected:
    DozizedoScene& m_city;
    Observers m_observers{this};
};
std::vector<CityPart*> makeCityParts(DozizedoScene& city);

Sprite* makeHand(int side);  // that bobs to the right (1) or left (-1) of what it points at

class DozizedoScene : public DozizedoBaseScene {
public:
    static constexpr int kSites = 82;
    static DozizedoScene* create() { return createNode<DozizedoScene>(); }
    static DozizedoScene* shown() { return dynamic_cast<DozizedoScene*>(DozizedoBaseScene::shown()); }
    bool init() override;
    void onEnter() override;
    void onExit() override;

    template <class Part> Part& part() const {
        for (CityPart* each : m_parts)
            if (auto* found = dynamic_cast<Part*>(each)) return *found;
        std::abort();  // it isn't in the list
    }
    bool isFreshStart() const { return m_freshStart; }  // the first entry since the login, or a player who has done nothing yet

    bool isBattleOn() const;  // one is played over the map
    Node* getScreenNode();    // over HUD and windows, as long as the city is shown
    void flyBall(int id) override;
    void onPlayMoveTroops(int id) override;

    // --- sites
    std::string sitePicture(int) const override { return "build_tile.png"; }
    int getCheBuildTileId() const { return m_vehicleSite; }                  // kept for the vehicle factory; below 0: none is
    int findCanBuildTile(int preferredSite, const std::string& type) const;  // -1: none; "": for any that can be built now
    void onYesGoToBuild();                                                   // a Clone lab

    // --- the castle's skin
    Node* getCastleSkinSpriteNode() const { return m_skinNode; }
    Node* createCustomBatchLayer(const std::string& sheet);  // empty; the sheet stays loaded as long as it does
    void removeCustomBatchLayer();

    // --- leading the player somewhere
    void onMoveToBuild(int typeOrSite, bool highlight = false);
    void onMoveToBuildAndPlay(int idOrSite, bool keep, bool restoreScale = false, bool open = false) override;
    void onOpenBuild(int id);  // the open upgrade window turns to it; a barracks opens its own
    void moveToPosQ(float x, float y, int kind, float duration, float scale, bool bound, bool force);  // behind a flash
    void pointAt(Vec2 point, bool keep);  // the hand, for five seconds; `keep`: closing windows leave the camera there
    void hideFlyArrow() override;
    void showRange(int site) override;
    Sprite* getHand() const { return m_hand; }
    void setGuideEnded(bool just) { m_guideJustEnded = just; }  // moves then use one fixed scale
    void zoomInOnArrival() { m_zoomsIn = true; }
    void setClickId(int id) { m_clickId = id; }
    Node* getBuildById(int typeOrSite, bool lock);                                                 // for the tutorial to point at
    Node* getBuildNameById(int type, const std::string& button, int hint = 0, bool flag = false);  // likewise, in its ring or bubble
    void showBuildBtns(int id) override;
    void showPopView(const std::string& text);  // "gift_12", "month"

    // --- special buildings and land; `CitySpecials` and `CityLand` know more
    bool onShowSpeBtnsView(float x, float y, int id);  // true: the ring opened; the same building again closes it
    void onMoveToSpeBuildAndPlay(int id, bool keep);
    void updateCityZone();
    void unlockCityZoneReward(int blockId) override;
    void helicopterCall();            // one more flight
    static void signboardCallBack();  // to the island, also from the world map

    bool onBeginScroll(const Vec2&) override;
    void onEndScroll(const Vec2&) override;
    using DozizedoBaseScene::onSingleTouchBegin, DozizedoBaseScene::onSingleTouchEnd;
    void onSingleTouchBegin(Touch* touch) override;
    void onSingleTouchEnd(Touch* touch) override;
    void onBeginZoom(const Vec2&, const Vec2&) override { showNames(false); }

    // --- for features to come; nobody uses these yet
    int findCanBuildTileInInnerCity(int site) const;
    int getClickId() const { return m_clickId; }
    void onMoveWarCityZone(int clickId);
    void setShowSpeBuildNameLayer(bool shown);

private:
    void placeMap();
    void buildingCallBack();
    void startCamera();
    void reportEntry();
    void onOpenNewBuild();
    void showNames(bool shown);

    void onEnterFrame() override;
    void onActorsChanged() override;
    void onArrived() override;
    float scaleOfMove(float wanted) const override { return m_guideJustEnded ? 0.68f : wanted; }
    float scaleForBuilding(int idOrSite, int kind) const override;
    bool isPointing() const override;
    bool acceptsTap() override;
    void closeRings() override;

    std::vector<CityPart*> m_parts;  // children
    CCSafeObject<Node> m_skinNode, m_skinLayer, m_namePlates, m_screenNode;
    CCSafeObject<Sprite> m_hand;
    bool m_freshStart = false, m_guideJustEnded = false, m_zoomsIn = false;
    int m_vehicleSite = -1, m_clickId = -1, m_sheetsAwaited = 0;
    Timer m_tapLock{this}, m_handTime{this}, m_buttonsBack{this};
};
