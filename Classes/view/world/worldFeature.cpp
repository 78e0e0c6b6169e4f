// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "Ext/GUI/uiHooks.h"
#include "Ext/sceneIds.h"
#include "controller/Features.h"
#include "controller/items/ToolController.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/lord/notices.h"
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
    const int tile = worldGrid::isIndex(request.pointIndex) ? request.pointIndex : awaitedOnMap().place();
    const Vec2 centre = worldGrid::isIndex(tile) ? WorldController::getPointByIndex(tile) : Vec2(-1, -1);
    return WorldMapView::create(centre, MapType(request.mapType), request.worldArg);
}

// Kings, offices and banners show on cities and on the Capitol.
static void onKingdomNews() {
    onShownMap([](WorldMapView& view) { view.followNews(); });
}

// What the player holds in his State, and in the Launch centre.
struct Office {
    std::string PlayerInfo::* id;
    double PlayerInfo::* abdication;
    void set(const std::string& held, double until) const {
        player().*id = held;
        player().*abdication = until;
        ToolController::tellOfStates();  // its bonuses have come or gone
    }
};
constexpr Office kOfState{&PlayerInfo::officer, &PlayerInfo::relinquishEndTime};
constexpr Office kOfCentre{&PlayerInfo::unOfficer, &PlayerInfo::unRelinquishEndTime};

// An office has one holder: when it goes to somebody else, the player has lost it.
template <Office office> static void onOfficeGiven(Dictionary* params) {
    const std::string given = params->getString("posId");
    if (params->getString("uid") == player().uid) office.set(given, params->getDouble("relinquishEndTime"));
    else if (player().*office.id == given) office.set("", 0);
    postNotification(notice::officeChanged);
    onKingdomNews();
}

template <Office office> static void onOfficeTaken(Dictionary* params) {
    if (params->getString("uid") == player().uid) office.set("", 0);
    postNotification(notice::officeChanged);
    onKingdomNews();
}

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

    {"push.kingdom.king",          onOfficeGiven<kOfState>},
    {"push.kingdom.officer.add",   onOfficeGiven<kOfState>},
    {"push.kingdom.officer.cls",   onOfficeTaken<kOfState>},
    {"push.unkingdom.king",        onOfficeGiven<kOfCentre>},
    {"push.unkingdom.officer.add", onOfficeGiven<kOfCentre>},
    {"push.unkingdom.officer.cls", onOfficeTaken<kOfCentre>},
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
