#include "DozizedoScene.h"
#include "special/CityLand.h"
#include "special/CitySpecials.h"

// One line a part. Each is told of things in this order.
std::vector<CityPart*> makeCityParts(DozizedoScene& city) {
    return {
        autoreleased(new CitySpecials(city)),
        autoreleased(new CityLand(city)),  // after the special buildings: zones hide some
    };
}
