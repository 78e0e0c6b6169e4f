// How the downloads plug in.
#include "Ext/GUI/PopupViewController.h"
#include "UpdateAnnouncePopUpView.h"
#include "UpdatePopUp.h"
#include "controller/Features.h"
#include "controller/LuaController.h"
#include "controller/netHooks.h"
#include "view/hud/hudHooks.h"

static PopupBaseView* opened(PopupBaseView* view) {
    openDialog(view);
    return view;
}

constexpr WindowRow windows[] = {
    {"UpdateAnnouncePopUpView", [] { return opened(UpdateAnnouncePopUpView::create()); }},
    {"UpdatePopUp", [] { return opened(UpdatePopUp::create(-1, 0, kIslandPacks)); }},
    {"UpdatePopUp.launch", [] { return opened(UpdatePopUp::create(-1, 0, kLaunchCentrePacks)); }},
};

void registerDownloads() {
    features::add(windows);
    netHooks().readDownloads = [](Dictionary* reply) {
        LuaController::getInstance()->readLogin(*reply);
        DynamicResourceController::getInstance()->initDownLoadData(reply);
    };
    auto* areas = DynamicResourceFuDaoController::getInstance();
    hudHooks().missingIslandFiles = [areas] { return areas->getNeedDownLoadFileNume(kIslandPacks); };
    hudHooks().downloadIsland = [areas] { areas->onCheckResReady(kIslandPacks); };
    areas->openPopup = [](DownLoadType type) { openDialog(UpdatePopUp::create(-1, 0, type)); };
    areas->onProgress = [](float percent, double total, double received) {
        if (auto* popup = dynamic_cast<UpdatePopUp*>(PopupViewController::getInstance()->getCurrentPopupView())) popup->onUpdateState(percent, total, received);
    };
}
