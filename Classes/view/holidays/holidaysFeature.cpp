// How this feature plugs in: its part of the init data, its windows, and the buttons that lead to them.
#include "controller/Features.h"
#include "controller/Shows.h"
#include "controller/events/ActivityController.h"
#include "controller/holidays/AprilFoolActController.h"
#include "holidays.h"
#include "records/core/notices.h"
#include "scene/holidays/CityJoke.h"

static void readExchange(Ref* config, Dictionary*) {
    AprilFoolActController& exchange = aprilFool();
    const auto* section = dynamic_cast<Dictionary*>(config);
    exchange.isOpen = section && section->getInt("activityOn") == 1;
    exchange.refreshTime = 0;  // an open exchange asks anew; the joke's reward still waits for its end
}
constexpr InitRow holidayInit[] = {{20, "dataConfig", readExchange}};

// The masks came meanwhile.
constexpr NoticeRow holidayNotices[] = {
    {notice::initDone, [](Ref*) { askForSweetsAgain(); }},
    {notice::sceneOpened, [](Ref*) { askForSweetsAgain(); }},
};

constexpr WindowRow holidayWindows[] = {
    {"ActivityChristmasView", [] { return openHolidayStory(events().anyOfType(11)); }, "server event 57011 start; login"},
    {"AprilFoolActView", openJesterExchange, "server event 57110 start; server item 209174 12; login"},
    {"FootBallActivityView", [] { return openFootball(events().anyOfType(15)); }, "server event 57015 start; login"},
    {"HalloweenActivityGiveCandyPopUpView", openGiveSweets, "server event 57019 start; login; server halloween; wait 21", 12, true},
    {"HalloweenActivityInfoPopUpView", [] { return openHalloween(events().anyOfType(19)); }, "server event 57019 start; login"},
    {"SnowBallActivityViewPopUp", openSnowballs, "server event 57011 start; login"},
};

constexpr ShowRow holidayShows[] = {{"onFoolBattleFinish", [] {
                                         CityJoke::onFoolBattleFinish();
                                         return true;
                                     }}};

void registerHolidayPushes();

void registerHolidays() {
    features::add(holidayInit);
    features::add(holidayNotices);
    features::add(holidayWindows);
    features::add(holidayShows);
    registerHolidayPushes();
}
