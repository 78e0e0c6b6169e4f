#pragma once
// The figures of marches that are no crowds: trucks, planes, walkers and missiles.
#include "engine/scene/actions.h"
#include "records/marches/MarchInfo.h"

enum MarchAniType { kGatherers = 2, kGatherersCloth = 3, kGunFires = 13, kTerritoryGlows = 14, kNamedWalker = 15, kFestiveWalker = 18 };
Action* createMarchAni(MarchAniType type, int direction, float seconds, const std::string& name = "");

// Figures are painted in five directions, in degrees from the left; the other three are mirrored.
struct MarchFacing {
    int direction = 0;
    bool mirrored = false;
};
MarchFacing facingOf(float heading);

bool isArmyMarch(const MarchInfo& march);
bool goesByLand(const MarchInfo& march);  // from a city
bool isZombieMarch(const MarchInfo& march);
void addHeroBadge(Node* figure, int heroId, Vec2 place);
Node* createMarchSprite(const MarchInfo& march);      // null: its method has no figure
Node* createHeiqishiSoldier(const MarchInfo& march);  // a knight with his level and name; null: his files are missing
std::string getRandomZombie();
Color3B marchLineColor(const MarchInfo& march);
