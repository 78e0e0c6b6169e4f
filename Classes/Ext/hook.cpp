#include "hook.h"

static std::vector<const AnyHook*>& hooks() {
    static auto* all = new std::vector<const AnyHook*>;
    return *all;
}

AnyHook::AnyHook(const char* name) : m_name(name) { hooks().push_back(this); }
AnyHook::~AnyHook() { std::erase(hooks(), this); }
const std::vector<const AnyHook*>& AnyHook::all() { return hooks(); }
