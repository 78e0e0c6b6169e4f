#include "CityAlarms.h"
#include "CityArrival.h"
#include "CityFlag.h"
#include "CityFolk.h"
#include "CityGuide.h"
#include "CityRecruiters.h"
#include "CitySky.h"
#include "CityTroops.h"
#include "HelpDesk.h"
#include "cityFlights.h"
#include "scene/holidays/CityJoke.h"
#include "scene/stages/CityDefence.h"
#include "scene/stages/CityHealth.h"
#include "special/CityLand.h"
#include "special/CitySpecials.h"

// One line a part. Each is told of things in this order.
std::vector<CityPart*> makeCityParts(DozizedoScene& city) {
    return {
        autoreleased(new CitySpecials(city)),
        autoreleased(new CityLand(city)),  // after the special buildings: zones hide some
        autoreleased(new CityFolk(city)),
        autoreleased(new CityTroops(city)),
        autoreleased(new CitySky(city)),
        autoreleased(new CityAlarms(city)),
        autoreleased(new CityGains(city)),
        autoreleased(new CityDefence(city)),
        autoreleased(new CityHealth(city)),
        autoreleased(new CityFlag(city)),
        autoreleased(new CityRecruiters(city)),
        autoreleased(new CityJoke(city)),
        autoreleased(new CityArrival(city)),
        autoreleased(new HelpDesk(city)),
        autoreleased(new CityGuide(city)),  // last: the tutorial begins in a city that is whole
    };
}
