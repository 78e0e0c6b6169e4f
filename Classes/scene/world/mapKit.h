#pragma once
// What the parts of the world map share.
#include "DynamicTiledMap.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "WorldMapView.h"
#include "controller/platform/SoundController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "records/data.h"
#include "records/world/worldState.h"
#include "view/kit/kit.h"

constexpr Vec2 kHalfTile{WorldController::kTileWidth / 2, WorldController::kTileHeight / 2};

inline Vec2 windowCentre() { return Vec2(window()) / 2; }
inline void playSound(const char* name) { sounds().playEffects(name); }
inline bool isOwnAlliance(const std::string& id) { return !id.empty() && id == player().allianceId; }
inline std::string virtualName(const VirtualPlayerTileInfo& band) { return lang(band.nameKey.empty() ? band.name : band.nameKey); }
inline int mapDepth(Vec2 foot) { return -int(foot.y); }

// The middle of the ground of what stands on a tile.
Vec2 middleOfObject(const WorldCityInfo& tile);

// A picture of something that stands: its anchor is the middle of its ground.
Sprite* standingSprite(const std::string& frame);
// One side of a tile, by its letter: l, r, t or b. The picture is that of the upper right one.
Sprite* sideSprite(const std::string& frame, char side);
CCLabelVQ* mapLabel(const std::string& text, float size, Color3B color);
// PREFIX1 to PREFIXn in one node; with a count of 0, the effect of that name alone.
Node* particleSet(const std::string& prefix, int count, int first = 1);

ActionInterval* playFrames(const std::string& pattern, int first, int last, float seconds);  // once
inline Action* forever(FiniteTimeAction* action) { return RepeatForever::create(action); }
inline Action* pulse(uint8_t low, uint8_t high, float seconds) {
    return forever(Sequence::create(FadeTo::create(seconds, high), FadeTo::create(seconds, low)));
}

template <class T> T* placeOn(Node* layer, T* node, Vec2 position, int z = 0) {
    node->setPosition(position);
    layer->addChild(node, z);
    return node;
}
