#include "cityHooks.h"

CityHooks& cityHooks() {
    static CityHooks hooks;
    return hooks;
}
