#include "DozizedoScene.h"

// One line a part. Each is told of things in this order.
std::vector<CityPart*> makeCityParts([[maybe_unused]] DozizedoScene& city) {
    return {
    };
}
