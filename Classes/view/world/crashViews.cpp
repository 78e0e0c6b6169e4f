// What covers the screen when the city has fallen, or seems to have.
#include "Ext/GUI/ScreenCover.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/notices.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "commands/world/PlaceCommands.h"
#include "controller/core/SceneController.h"
#include "controller/holidays/AprilFoolActController.h"
#include "controller/items/ToolController.h"
#include "records/allianceevents/LaunchCentre.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "scene/world/mapKit.h"
#include "view/stages/defence.h"
#include "view/tutorial/tutorial.h"
#include "world.h"

namespace {
constexpr int kCrashLevel = 4;  // with the dialogs, and behind those that open later
constexpr const char *kCrashName = "cityCrash", *kCrashFailure = "Network error , please try again!";

// These are no windows of the stack: neither the back key nor a change of scene closes them, only a logout.
class CrashCover : public CCAniNode, public LayoutView {
public:
    template <class View> static void show() {
        Node* level = sceneSwitch().getLevelNode(kCrashLevel);
        if (!level || level->findByName(kCrashName)) return;
        popups().setPushPopEnabled(false);  // good news waits until the city stands; the tutorial lets it go on
        closeAllWindows();
        if (View* view = make<View>()) {
            view->setName(kCrashName);
            sceneSwitch().getCurrentLayerByLevel(kCrashLevel)->addChild(view);
        }
    }

protected:
    bool cover(const char* layout, const char* textKey) {
        if (!load(layout, {common(109)})) return false;
        m_observers.on(notice::viewChanged, [this] {
            if (sceneSwitch().currentSceneId == kLoadingScene) removeFromParent();
        });
        m_info->setString(lang(textKey));
        CCCommonUtils::setButtonTitle(m_buttonRebuild, lang("108680"));
        return true;
    }

    CCSafeObject<CCLabelVQ> m_info;
    CCSafeObject<ControlButton> m_buttonRebuild;
    Observers m_observers{this};
    ScreenCover m_cover{this};
};

class CityCrashView : public CrashCover {
public:
    bool init() override {
        if (!cover("CityCrashView", isAtLaunchCentre() ? "171749" : "108679")) return false;
        if (isAtLaunchCentre()) {
            CCCommonUtils::setButtonTitle(m_buttonRebuild, lang("171782"));
            m_buttonRebuild->setPositionX(440);
            m_GreatLaunchCenterButton->setVisible(true);
        }
        setWaiting(false);
        m_observers.on(notice::initDone, [this] {  // only the answer was lost
            if (data().cityPoint <= 0) return;
            closeAllWindows();  // what tells of a failure
            runAction(RemoveSelf::create());
        });
        return true;
    }

private:
    BIND_ALL(m_info, m_buttonRebuild, m_GreatLaunchCenterButton, onClickButtonRebuild, onGreatLaunchCenterClickButton);
    static bool isAtLaunchCentre() {
        return world().getSelfServerId() != -1 && world().isInSelfServer(world().getGreatLaunchCenterServerId());
    }
    static const ToolInfo& ticket() { return tools().getToolInfoById(launchCentre().crossTicket); }

    void setWaiting(bool waiting) {
        m_buttonRebuild->setEnabled(!waiting && (!isAtLaunchCentre() || ticket().getCNT() > 0));
        m_GreatLaunchCenterButton->setEnabled(!waiting);
    }
    void send(CommandBase* request) {
        setWaiting(true);
        request->silently()->then(this, [this] { runAction(RemoveSelf::create()); })->orElse(this, [this] {
            setWaiting(false);
            tellText(kCrashFailure);
        });
        request->sendAndRelease();
    }

    void onClickButtonRebuild() {
        if (isAtLaunchCentre() && ticket().getCNT() <= 0) return setWaiting(false);
        CommandBase* request = Request::make("world.user.rcr");
        if (isAtLaunchCentre()) request->with("ticketUUid", ticket().uuid);
        request->onReply(onRebuilt);
        send(request);
    }
    void onGreatLaunchCenterClickButton() {
        CommandBase* request = Request::make("form.unkindowm.kick.src");
        request->onReply(logInAfterMove);
        send(request);
    }

    // A lesson may just have wanted him there; any other was about the city.
    static void leadOnFromMap() {
        const std::string step = guideStep();
        tellGuide("UI_world_go");
        if (!step.empty() && guideStep() == step) clearGuideStep();
    }

    static void onRebuilt(const Dictionary& params) {
        const int index = data().cityPoint = params.getInt("point");
        data().cityDefValue = params.getInt("cityDefValue");
        data().lastCityDefTime = params.getDouble("lastCityDefTime");
        data().gridType = 2;
        if (isAtLaunchCentre()) tools().takeLocally(launchCentre().crossTicket, 1);
        const std::string visited = player().uid + "isFirstPop";
        if (!WorldMap::shown() && settings().getIntegerForKey(visited) == 0) {
            world().isFirstRebuild = true;
            settings().setIntegerForKey(visited, 1);
        }
        showOnWorldMap(placeAt(index));
        if (WorldMap* map = WorldMap::shown()) map->updateDynamicMap();
        leadOnFromMap();
        const worldGrid::Tile tile = worldGrid::tileOf(index);
        CCCommonUtils::flyHint("", "", lang("108877", "1", written::place(tile.x, tile.y)), 1);
    }

    CCSafeObject<ControlButton> m_GreatLaunchCenterButton;
};

class FoolCityCrashView : public CrashCover {
public:
    bool init() override { return cover("FoolCityCrashView", "170320"); }

private:
    BIND_ALL(m_info, m_buttonRebuild, onClickButtonRebuild);
    void onClickButtonRebuild() {
        m_buttonRebuild->setEnabled(false);
        runAction(RemoveSelf::create());
        sceneSwitch().rebuild();
        setGuideStep("9990050");  // which leads on to the reward
        if (guideStep().empty()) aprilFool().showJokeReward();
    }
};

class BuildingCrashView : public PopupBaseView {
public:
    static BuildingCrashView* create() { return make<BuildingCrashView>(); }
    bool init() override {
        if (!load("CityCrashView", {common(109)})) return false;
        m_info->setString(lang("191005"));
        CCCommonUtils::setButtonTitle(m_buttonRebuild, lang("191006"));
        return true;
    }

private:
    BIND_ALL(m_info, m_buttonRebuild, onClickButtonRebuild, onGreatLaunchCenterClickButton);
    void onGreatLaunchCenterClickButton() {}  // the layout's second button stays hidden
    void onClickButtonRebuild() {
        closeSelf();
        openCityHealth();
    }

    CCSafeObject<CCLabelVQ> m_info;
    CCSafeObject<ControlButton> m_buttonRebuild;
};
}

void showCityCrash() { CrashCover::show<CityCrashView>(); }
void showFoolCityCrash() { CrashCover::show<FoolCityCrashView>(); }
PopupBaseView* openBuildingCrash() { return asDialog(BuildingCrashView::create()); }
