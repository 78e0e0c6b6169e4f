/*
 * Asks at a fresh start whether the joke is on. Once told that it has opened, it clears the
 * windows, moves the view to the breach and lays the battle over the city. Both static endings
 * calm the sound before they bring on their own kind of crash.
 */
#include "CityJoke.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "controller/holidays/AprilFoolActController.h"
#include "controller/platform/SoundController.h"
#include "records/holidays/notices.h"
#include "scene/battle/ScriptedBattles.h"
#include "scene/cropscene/CityGuide.h"
#include "view/world/world.h"

CityJoke::CityJoke(DozizedoScene& city) : CityPart(city) {
    // The handler uses this part, so the subscription is kept in the part's own m_observers.
    m_observers.on(notice::aprilFoolOpened, [this] {
        constexpr Vec2 kBreach{2900, 1140};
        closeAllWindows();
        m_city.onMoveToPos(kBreach.x, kBreach.y, kMoveCentre, 0.5f, 0.8f, true);
        m_city.part<CityGuide>().getBattleLayer()->addChild(BattleFoolSceneNew::create(false, true));
    });
}

void CityJoke::onBuildingsUp() {
    if (m_city.isFreshStart() && !needsTutorial()) aprilFool().askForJoke();
}

static void calmDown() {
    sounds().playBGMusic("m_city");
    sounds().stopAllEffects();
}

void CityJoke::onFoolGetFinish() {
    calmDown();
    showFoolCityCrash();
}

void CityJoke::onFoolBattleFinish() {
    calmDown();
    showCityCrash();
}
