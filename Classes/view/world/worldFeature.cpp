// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "Ext/GUI/uiHooks.h"
#include "Ext/sceneIds.h"
#include "controller/Features.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/world/notices.h"
#include "scene/world/MapCompass.h"
#include "scene/world/MapEffects.h"
#include "scene/world/MapTaps.h"
#include "scene/world/mapKit.h"
#include "world.h"

void registerWorldData();
void registerWorldSamples();

template <class F> static void onShownMap(F act) {
    if (WorldMapView* view = WorldMapView::instance()) act(*view);
}

static Node* createWorldScene(const SceneRequest& request) {
    const Vec2 centre = worldGrid::isIndex(request.pointIndex) ? WorldController::getPointByIndex(request.pointIndex) : Vec2(-1, -1);
    return WorldMapView::create(centre, MapType(request.mapType), request.worldArg);
}

// Kings, offices and banners show on cities and on the Capitol.
static void onKingdomNews() {
    onShownMap([](WorldMapView& view) { view.updateDynamicMap(); });
}

// An office has one holder: when it goes to somebody else, the player has lost it.
template <std::string PlayerInfo::* office, double PlayerInfo::* abdication> static void onOfficeGiven(Dictionary* params) {
    const bool isOwn = params->getString("uid") == player().uid;
    if (isOwn || player().*office == params->getString("posId")) {
        player().*office = isOwn ? params->getString("posId") : "";
        player().*abdication = isOwn ? params->getDouble("relinquishEndTime") : 0;
    }
    onKingdomNews();
}

template <std::string PlayerInfo::* office, double PlayerInfo::* abdication> static void onOfficeTaken(Dictionary* params) {
    if (params->getString("uid") == player().uid) {
        (player().*office).clear();
        player().*abdication = 0;
    }
    onKingdomNews();
}

static void onStateOfficeGiven(Dictionary* params) { onOfficeGiven<&PlayerInfo::officer, &PlayerInfo::relinquishEndTime>(params); }
static void onStateOfficeTaken(Dictionary* params) { onOfficeTaken<&PlayerInfo::officer, &PlayerInfo::relinquishEndTime>(params); }
static void onCentreOfficeGiven(Dictionary* params) { onOfficeGiven<&PlayerInfo::unOfficer, &PlayerInfo::unRelinquishEndTime>(params); }
static void onCentreOfficeTaken(Dictionary* params) { onOfficeTaken<&PlayerInfo::unOfficer, &PlayerInfo::unRelinquishEndTime>(params); }

constexpr SceneRow worldScenes[] = {
    {kWorldScene, createWorldScene, true, true, [] { onShownMap([](WorldMapView& view) { view.clearPopupView(); }); }}};

// clang-format off
constexpr PushRow kingdomPushes[] = {
    {"push.kingdom.banner",                     onKingdomNews},
    {"push.unkingdom.banner",                   onKingdomNews},
    {"push.kingdom.facilities.owner",           onKingdomNews},
    {"push.kingdom.facilities.winner",          onKingdomNews},
    {"push.kingdom.name",                       onKingdomNews},
    {"push.unkingdom.name",                     onKingdomNews},
    {"push.kingdom.owner.facilities.countdown", onKingdomNews},
    {"push.kingdom.res",                        onKingdomNews},
    {"push.kingdom.throne.owner",               onKingdomNews},
    {"push.kingdom.throne.owner.countdown",     onKingdomNews},
    {"push.kingdom.throne.pic",                 onKingdomNews},
    {"push.unkingdom.throne.pic",               onKingdomNews},
    {"push.kingdom.winner",                     onKingdomNews},
    {"push.unkingdom.winner",                   onKingdomNews},

    {"push.kingdom.king",          onStateOfficeGiven},
    {"push.kingdom.officer.add",   onStateOfficeGiven},
    {"push.kingdom.officer.cls",   onStateOfficeTaken},
    {"push.unkingdom.king",        onCentreOfficeGiven},
    {"push.unkingdom.officer.add", onCentreOfficeGiven},
    {"push.unkingdom.officer.cls", onCentreOfficeTaken},
};
// clang-format on

static void answerLowerLayers() {
    uiHooks().coverScene = [] { onShownMap([](WorldMapView& view) { view.taps().onCloseTilePopup(); }); };
    uiHooks().showThrone = [] { showOnWorldMap(placeAt(worldGrid::kThroneIndex)); };
    gameHooks().flyResources = [](Array* rewards) {
        onShownMap([&](WorldMapView& view) { view.effects().attackResourcesList(*rewards); });
    };
}

bool mapTakesTouch(Touch* touch) { return WorldMapView::instance() && WorldMapView::instance()->compass().takes(touch); }

constexpr NoticeRow worldNews[] = {
    {notice::cityFell, [](Ref*) { showCityCrash(); }},
    {notice::initDone,
     [](Ref*) {
         if (data().cityPoint <= 0) showCityCrash();
     }},
};

void registerWorld() {
    registerWorldData();
    features::add(worldScenes);
    features::add(kingdomPushes);
    features::add(worldNews);
    answerLowerLayers();
    registerWorldSamples();
}
