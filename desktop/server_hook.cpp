#include "server_hook.h"

const ServerHook& serverHook() {
    static const ServerHook hook;
    return hook;
}
