// How the downloads plug in.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "UpdateAnnouncePopUpView.h"
#include "UpdatePopUp.h"
#include "controller/Features.h"
#include "controller/lua/LuaController.h"
#include "controller/net/netHooks.h"

constexpr WindowRow windows[] = {
    {"UpdateAnnouncePopUpView", [] { return asDialog(UpdateAnnouncePopUpView::create()); }},
    {"UpdatePopUp", [] { return asDialog(UpdatePopUp::create(-1, 0, kIslandPacks)); }},
    {"UpdatePopUp.launch", [] { return asDialog(UpdatePopUp::create(-1, 0, kLaunchCentrePacks)); }},
};

void registerDownloads() {
    features::add(windows);
    netHooks().readDownloads = [](Dictionary* reply) {
        scripting().readLogin(*reply);
        artPacks().initDownLoadData(reply);
    };
    supportPacks().openPopup = [](DownLoadType type, std::function<bool()> onDone) {
        openDialog(UpdatePopUp::create(-1, 0, type, std::move(onDone)));
    };
    supportPacks().onProgress = [](float percent, double total, double received) {
        if (auto* popup = dynamic_cast<UpdatePopUp*>(popups().getCurrentPopupView())) popup->onUpdateState(percent, total, received);
    };
}
