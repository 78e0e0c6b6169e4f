#pragma once
// The one way to switch what the player sees. All scenes are layers on level 0 of one container that runs for the program's life;
// windows, HUD and hints hang on the levels above.
#include "Ext/sceneIds.h"
#include "controller/Features.h"
#include "engine/scene/scene.h"

class CityActors;
class SceneContainer;

class SceneController : public Ref {
public:
    static SceneController* getInstance();

    int currentSceneId = kLoadingScene;
    int getPreSceneId() const { return m_preSceneId; }
    void setPreSceneId(int id) { m_preSceneId = id; }

    // `worldArg` is the server for the world map, -1 the own one; `pointIndex` a tile there. A switch while another runs is ignored.
    void gotoScene(int id, bool save = false, bool cleanUp = true, int pointIndex = -1, int worldArg = -1, int extra = 0);
    void gotoLoading(int = 0);
    void rebuild();  // the scene anew, at the same place: another language, or another size of the window
    bool isGotoSelf(int id) const { return id == currentSceneId; }

    // The two halves of a switch; the transition calls them behind its clouds.
    void doLastSceneClear(int nextId);
    void doSceneInit(const SceneRequest& request, bool save, bool cleanUp);

    Node* getLevelNode(int level) const;
    Layer* getCurrentLayerByLevel(int level);  // makes an empty one when there is none
    Layer* getSceneLayer() const;              // what is on level 0; null while nothing is
    void clearLayerByLevelAndSceneId(int level, int id);
    void onFlyOutPut(int id, int amount) const;  // what a building has made flies to the HUD, if its city or island is shown

    void addGUI();
    void removeGUI();

    static void askToQuit();  // what the back key does in the city

    static int getSceneIdByTag(int tag) { return tag % 1000; }
    static bool shouldCleanUpSceneByTag(int tag) { return tag > 1999; }
    static void setLayerTag(Node* layer, int id, bool save, bool cleanUp) { layer->setTag(id + 1000 * save + 2000 * cleanUp); }

    CCSafeObject<Ref> crossServerSnapshot;  // a move to another server left it: the loading scene enters the world instead of the city

    // --- for features to come; nobody uses these yet
    bool hasGui() const { return m_hasGui; }
    CityActors* getDozizedoScene() const;    // the city; null while another scene is shown
    CityActors* getDozizedoSceneEx() const;  // the island

private:
    friend class SceneContainer;
    SceneContainer* m_container = nullptr;
    int m_preSceneId = kCityScene;
    bool m_hasGui = false;
};
inline SceneController& sceneSwitch() { return *SceneController::getInstance(); }

// The usual ways. Whoever is there stays there.
void goToCity();
void goToWorld();

// Twelve levels: 0 scene, 2 panels, 3 HUD, 4 dialogs and flights, 5 hints, 6 delayed windows and tutorial, 7 tile popups, 8 guide,
// 9 tips, 10 touch effects.
class SceneContainer : public Scene {
public:
    static SceneContainer* create() { return createNode<SceneContainer>(); }
    bool init() override;
    ~SceneContainer() override;
    static void keyBackClicked();

private:
    CCSafeObject<KeyListener> m_keys;
};
