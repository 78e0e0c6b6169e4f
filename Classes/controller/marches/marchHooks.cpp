/*
 * Holds the one set of march hooks, made on first use and shared by all callers.
 */
#include "marchHooks.h"

MarchHooks& marchHooks() {
    static MarchHooks hooks;
    return hooks;
}
