#pragma once
// What the map does for the tutorial and the help pages, which say what they want in `worldLesson()`.
#include "engine/scene/node.h"
#include "records/world/WorldCityInfo.h"
#include <set>

class CommandBase;
class WorldMapView;

class MapGuide {
public:
    explicit MapGuide(WorldMapView& view) : m_view(view) {}

    // "wood", "food": the field that was chosen, which the camera then holds; "monster": opens the lesson's horde, and is null;
    // "attack": the button of an open field.
    Node* getNodeByType(const std::string& key);
    void addPopDialog(int index);
    void gotoExplorePoint(int number);

    int scriptedMonsterIndex() const { return m_monster; }  // 0: none
    int getFakeCampIndex() const { return m_camp; }
    void gotoFakeCamp();
    void movetoFakeMonster();
    bool attackFakeMonster();  // false: it isn't there yet

    // The map's own calls.
    void placeScriptedTiles();                      // after each answer,
    void chooseTargets(const std::set<int>& told);  // and this unless an ally speaks
    void onBattleShown();
    void releaseAfterLesson();  // each frame

    // --- for features to come; nobody uses these yet
    Node* findFakeMonster();

private:
    int freeTileBeyond(float squaredDistance, int side) const;
    void chooseTarget(const std::string& key);
    void gotoCollectTask(const std::set<int>& told);
    void huntMonster(const std::set<int>& told);
    void openFakeMonster(const char* thenTell);

    WorldMapView& m_view;
    int m_monster = 0, m_camp = 0;
    bool m_holds = false;
};

void openMonsterAt(int index);   // or a field
CommandBase* findNearMonster();  // to be sent; the server's answer moves the map
void gotoWorldZombiePoint();
void gotoWorldResourcePoint();
