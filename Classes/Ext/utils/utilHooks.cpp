#include "utilHooks.h"

UtilHooks& utilHooks() {
    static UtilHooks hooks;
    return hooks;
}
