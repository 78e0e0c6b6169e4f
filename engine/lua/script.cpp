#include "script.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include <ctime>
#include <lua.hpp>
#include <sys/stat.h>

// Scripts call native code that calls scripts. Lua watches its own stack only.
static constexpr int kDeepest = 40;
// Loops over long texts take much memory in a few thousand.
static constexpr int kStepsBetweenLooks = 1000;

// What this thread has worked. While others have the processor, no script is to blame.
static double workedSeconds() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + time.tv_nsec * 1e-9;
}

static ScriptEngine& engine() { return *ScriptEngine::getInstance(); }

static void pushGlobal(lua_State* L, const char* name) {
    lua_pushstring(L, name);
    // A script's guard against unknown names must not raise an error out here.
    lua_rawget(L, LUA_GLOBALSINDEX);
}

static int addTrace(lua_State* L) {
    luaL_traceback(L, L, lua_isstring(L, 1) ? lua_tostring(L, 1) : "an error without a text", 1);
    return 1;
}

static int isNull(lua_State* L) {
    lua_pushboolean(L, !engine().objectAt(L, 1));
    return 1;
}

static int print(lua_State* L) {
    const int count = lua_gettop(L);
    for (int i = 1; i <= count; ++i) {
        lua_pushstring(L, i > 1 ? " " : "");
        lua_getglobal(L, "tostring");
        lua_pushvalue(L, i);
        lua_call(L, 1, 1);
        lua_concat(L, i > 1 ? 3 : 2);
    }
    logInfo("script: {}", count ? lua_tostring(L, -1) : "");
    return 0;
}

// --- what scripts have of Lua

// Byte code can reach raw memory, so only text is compiled.
static int compileText(lua_State* L, const char* text, size_t size, const std::string& name) {
    return luaL_loadbufferx(L, text, size, name.c_str(), "t");
}

// `load` and `loadstring`: whatever mode the script asks for, it gets text.
static int loadText(lua_State* L) {
    lua_settop(L, std::max(lua_gettop(L), 3));
    lua_pushstring(L, "t");
    lua_replace(L, 3);
    lua_pushvalue(L, lua_upvalueindex(1));
    lua_insert(L, 1);
    lua_call(L, lua_gettop(L) - 1, LUA_MULTRET);
    return lua_gettop(L);
}

// Scripts come from servers: they get the language, but neither files nor programs nor memory.
// The libraries stay where they are, for a script may ask whether they have a function.
static void keepSafeLibraries(lua_State* L) {
    const struct {
        const char* library;
        std::vector<std::string_view> kept;
    } rows[] = {
        {"debug", {"traceback"}},
        {"io", {}},
        {"jit", {"arch", "flush", "off", "on", "opt", "os", "status", "version", "version_num"}},
        {"os", {"clock", "date", "difftime", "time"}},
        {"package", {"config", "cpath", "loaded", "loaders", "path", "preload", "seeall"}},
        {"package.preload", {"table.clear", "table.new"}},
    };
    for (auto& [library, kept] : rows) {
        luaL_findtable(L, LUA_GLOBALSINDEX, library, 0);
        lua_pushnil(L);
        while (lua_next(L, -2)) {
            lua_pop(L, 1);
            if (std::ranges::count(kept, lua_tostring(L, -1)) > 0) continue;
            lua_pushvalue(L, -1);
            lua_pushnil(L);
            lua_rawset(L, -4);
        }
        lua_pop(L, 1);
    }
    for (const char* name : {"dofile", "loadfile"}) {
        lua_pushnil(L);
        lua_setglobal(L, name);
    }
    for (const char* name : {"load", "loadstring"}) {
        lua_getglobal(L, name);
        lua_pushcclosure(L, loadText, 1);
        lua_setglobal(L, name);
    }
    // A number such as 1LL opens the library that reaches all of the machine, once, and puts it among the loaded ones.
    lua_pushcfunction(L, luaopen_ffi);
    lua_call(L, 0, 0);
    lua_getfield(L, LUA_REGISTRYINDEX, "_LOADED");
    lua_pushnil(L);
    lua_setfield(L, -2, "ffi");
    lua_pop(L, 1);
    // Nothing looks into a loop that was compiled to machine code, so none is.
    luaJIT_setmode(L, 0, LUAJIT_MODE_ENGINE | LUAJIT_MODE_OFF);
    lua_getglobal(L, "jit");
    lua_getfield(L, -1, "off");
    lua_setfield(L, -2, "on");
    lua_pop(L, 1);
}

ScriptEngine* ScriptEngine::getInstance() {
    // Never ended: objects tell it of their end until the process is gone.
    static ScriptEngine* instance = nullptr;
    if (!instance)
        if (lua_State* L = luaL_newstate()) instance = new ScriptEngine(L);
    return instance;
}

ScriptEngine::ScriptEngine(lua_State* L) : m_state(L) {
    luaL_openlibs(L);
    keepSafeLibraries(L);
    lua_register(L, "print", print);
    lua_sethook(L, watch, LUA_MASKCOUNT, kStepsBetweenLooks);
    Ref::onDestroyed[Ref::scripts] = [](Ref* object) { engine().forget(object); };

    // Modules are the game's files, never those of the machine.
    lua_getglobal(L, "package");
    lua_newtable(L);
    lua_getfield(L, -2, "loaders");
    lua_rawgeti(L, -1, 1);
    lua_rawseti(L, -3, 1);
    lua_pop(L, 1);
    lua_pushcfunction(L, [](lua_State* L) {
        luaL_checkstring(L, 1);
        return engine().loadModule(L) == LUA_ERRSYNTAX ? lua_error(L) : 1;
    });
    lua_rawseti(L, -2, 2);
    lua_setfield(L, -2, "loaders");

    lua_newtable(L);
    lua_pushcfunction(L, isNull);
    lua_setfield(L, -2, "isNull");
    lua_setglobal(L, "cc");
    lua_settop(L, 0);
}

// --- files

// Leaves the chunk, or what is wrong with it.
static int compile(lua_State* L, const std::string& path) {
    const auto bytes = FileUtils::read(path);
    if (!bytes) {
        lua_pushstring(L, bytes.failure().what.c_str());
        return LUA_ERRFILE;
    }
    return compileText(L, reinterpret_cast<const char*>(bytes->data()), bytes->size(), "@" + path);
}

int ScriptEngine::loadModule(lua_State* L) {
    const std::string name = lua_tostring(L, 1), file = replaceAll(name, ".", "/") + ".lua";
    std::string path;
    for (const std::string& folder : m_folders)
        if (path.empty()) path = FileUtils::getInstance().fullPathForFilename(folder + file);
    if (path.empty() && !file.starts_with('/')) path = FileUtils::getInstance().fullPathForFilename(file);
    if (path.empty()) {
        lua_pushfstring(L, "\n\tno file %s", file.c_str());
        return LUA_ERRFILE;
    }
    m_modules.insert(name);
    return compile(L, path);
}

void ScriptEngine::forgetModules() {
    m_isStuck = false;
    lua_getfield(m_state, LUA_REGISTRYINDEX, "_LOADED");
    for (const std::string& name : std::exchange(m_modules, {})) {
        lua_pushstring(m_state, name.c_str());
        lua_pushnil(m_state);
        lua_rawset(m_state, -3);
    }
    lua_pop(m_state, 1);
    for (auto& [path, chunk] : std::exchange(m_chunks, {})) luaL_unref(m_state, LUA_REGISTRYINDEX, chunk.slot);
}

bool ScriptEngine::runFile(const std::string& name) {
    lua_State* L = m_state;
    const std::string path = FileUtils::getInstance().fullPathForFilename(name);
    struct stat file;
    // Not the file's fault; the call that follows tells of it.
    if (m_depth == kDeepest) return true;
    if (path.empty() || stat(path.c_str(), &file) != 0 || !lua_checkstack(L, 2)) return false;
    const long long time = file.st_mtim.tv_sec * 1'000'000'000LL + file.st_mtim.tv_nsec;
    Chunk& chunk = m_chunks.try_emplace(path, Chunk{.slot = LUA_NOREF}).first->second;
    if (chunk.size != file.st_size || chunk.time != time) {
        luaL_unref(L, LUA_REGISTRYINDEX, chunk.slot);
        if (chunk.size >= 0) m_isStuck = false;
        chunk = {file.st_size, time, LUA_NOREF};
        if (compile(L, path) == 0) {
            chunk.slot = luaL_ref(L, LUA_REGISTRYINDEX);
        } else {
            logError("script: {}", lua_tostring(L, -1));
            lua_pop(L, 1);
        }
    }
    if (chunk.slot == LUA_NOREF) return false;
    lua_rawgeti(L, LUA_REGISTRYINDEX, chunk.slot);
    return run({}).succeeded;
}

ScriptAnswer ScriptEngine::runString(const std::string& text) {
    if (compileText(m_state, text.data(), text.size(), "=text") == 0) return run({});
    logError("script: {}", lua_tostring(m_state, -1));
    lua_pop(m_state, 1);
    return {};
}

// --- calls of scripts

// A stack that has run over may leave no room for the handler: then the function that was called is all that is known.
static void logFault(lua_State* L, std::string text, int function) {
    lua_Debug called;
    lua_pushvalue(L, function);
    if (text.find("stack traceback") == text.npos && lua_isfunction(L, -1) && lua_getinfo(L, ">S", &called))
        text += fmt::format("\nstack traceback:\n\t...\n\tin function <{}:{}>", called.short_src, called.linedefined);
    logError("script: {}", text);
}

bool ScriptEngine::hasFunction(const char* global) const {
    pushGlobal(m_state, global);
    const bool is = lua_isfunction(m_state, -1);
    lua_pop(m_state, 1);
    return is;
}

ScriptAnswer ScriptEngine::call(const char* global, std::span<const ScriptValue> arguments) {
    pushGlobal(m_state, global);
    return run(arguments);
}

// From here on each step of the script fails, also where it catches errors, until the call is over.
void ScriptEngine::watch(lua_State* L, lua_Debug*) {
    if (engine().m_depth == 0 || (!engine().m_isStuck && workedSeconds() < engine().m_end)) return;
    engine().m_isStuck = true;
    lua_sethook(L, watch, LUA_MASKCOUNT, 1);
    luaL_error(L, "a script doesn't end");
}

ScriptAnswer ScriptEngine::run(std::span<const ScriptValue> arguments) {
    lua_State* L = m_state;
    const int bottom = lua_gettop(L);
    ScriptAnswer answer;
    if (m_isStuck && m_depth == 0) {
        lua_settop(L, bottom - 1);
        return answer;
    }
    if (m_depth == kDeepest || !lua_checkstack(L, int(arguments.size()) + 8)) {
        luaL_traceback(L, L, "scripts and native code call each other without end", 0);
        logError("script: {}", lua_tostring(L, -1));
        lua_settop(L, bottom - 1);
        return answer;
    }
    pushGlobal(L, "__G__TRACKBACK__");
    if (!lua_isfunction(L, -1)) {
        lua_pop(L, 1);
        lua_pushcfunction(L, addTrace);
    }
    lua_pushvalue(L, bottom);  // function, handler, function
    for (const ScriptValue& argument : arguments) push(L, argument);
    if (m_depth++ == 0) m_end = workedSeconds() + longestCall;
    answer.succeeded = lua_pcall(L, int(arguments.size()), int(answer.numbers.size()), bottom + 1) == 0;
    if (--m_depth == 0 && m_isStuck) lua_sethook(L, watch, LUA_MASKCOUNT, kStepsBetweenLooks);
    if (answer.succeeded) {
        answer.object = objectAt(L, bottom + 2);
        for (size_t i = 0; i < answer.numbers.size(); ++i) answer.numbers[i] = lua_tonumber(L, bottom + 2 + int(i));
    } else if (lua_isstring(L, -1)) {  // a handler that answers nothing has told it its own way
        logFault(L, lua_tostring(L, -1), bottom);
    }
    lua_settop(L, bottom - 1);
    return answer;
}

ScriptFunction::ScriptFunction(lua_State* L, int index) {
    lua_pushvalue(L, index);
    m_slot = std::shared_ptr<const int>(new int(luaL_ref(L, LUA_REGISTRYINDEX)), [](const int* slot) {
        luaL_unref(engine().state(), LUA_REGISTRYINDEX, *slot);
        delete slot;
    });
}

ScriptAnswer ScriptFunction::operator()(std::initializer_list<ScriptValue> arguments) const {
    if (!m_slot) return {};
    lua_rawgeti(engine().state(), LUA_REGISTRYINDEX, *m_slot);
    return engine().run(arguments);
}

// --- values

void ScriptEngine::push(lua_State* L, const ScriptValue& value) {
    if (auto* flag = std::get_if<bool>(&value)) return lua_pushboolean(L, *flag);
    if (auto* number = std::get_if<double>(&value)) return lua_pushnumber(L, *number);
    if (auto* text = std::get_if<std::string>(&value)) return lua_pushlstring(L, text->data(), text->size());
    if (auto* object = std::get_if<Ref*>(&value); object && *object) return pushObject(L, *object);
    auto* table = std::get_if<TextTable>(&value);
    if (!table) return lua_pushnil(L);
    lua_newtable(L);
    for (auto& [key, entry] : *table->dictionary) {
        auto* text = dynamic_cast<String*>(entry);
        if (!text || key.view().empty()) continue;
        lua_pushlstring(L, key.view().data(), key.view().size());
        lua_pushlstring(L, text->getCString(), text->length());
        lua_rawset(L, -3);
    }
}

// Of the most special class that it belongs to.
int ScriptEngine::metatableOf(Ref* object) {
    auto [known, fresh] = m_metatables.try_emplace(typeid(*object), LUA_REFNIL);
    if (!fresh) return known->second;
    int deepest = -1;
    for (auto& [name, type] : m_classes)
        if (type.depth > deepest && type.about.has && type.about.has(object)) {
            deepest = type.depth;
            known->second = type.metatable;
        }
    return known->second;
}

void ScriptEngine::pushObject(lua_State* L, Ref* object) {
    if (auto known = m_objects.find(object); known != m_objects.end() && known->second.box)
        return lua_rawgeti(L, LUA_REGISTRYINDEX, known->second.slot);
    auto** box = static_cast<Ref**>(lua_newuserdata(L, sizeof(Ref*)));
    *box = object;
    lua_rawgeti(L, LUA_REGISTRYINDEX, metatableOf(object));
    lua_setmetatable(L, -2);
    lua_pushvalue(L, -1);
    const int slot = luaL_ref(L, LUA_REGISTRYINDEX);  // first: it raises an error when there is no memory left
    Known& known = m_objects[object];
    known.box = box;
    known.slot = slot;
    object->watch(Ref::scripts);
}

Ref* ScriptEngine::objectAt(lua_State* L, int index) const {
    if (lua_type(L, index) != LUA_TUSERDATA || lua_objlen(L, index) != sizeof(Ref*)) return nullptr;
    auto** box = static_cast<Ref**>(lua_touserdata(L, index));
    const auto known = m_objects.find(*box);  // Lua has userdata of its own
    return known != m_objects.end() && known->second.box == box ? *box : nullptr;
}

void ScriptEngine::forget(Ref* object) {
    const auto known = m_objects.extract(object);
    if (!known || !known.mapped().box) return;
    *known.mapped().box = nullptr;
    luaL_unref(m_state, LUA_REGISTRYINDEX, known.mapped().slot);
}

void ScriptEngine::setHandler(Ref* object, Handler kind, ScriptFunction function) {
    m_objects[object].handlers[kind] = std::move(function);
    object->watch(Ref::scripts);
}

ScriptFunction ScriptEngine::handler(Ref* object, Handler kind) const {
    const auto known = m_objects.find(object);
    return known == m_objects.end() ? ScriptFunction() : known->second.handlers[kind];
}

// --- calls by scripts

// The call may take all that the script handed over from whoever held it.
static int runHolding(lua_State* L, const ScriptCall& call, Ref* self) {
    std::vector<CCSafeObject<Ref>> held{self};
    for (int i = 2; i <= lua_gettop(L); ++i) held.emplace_back(engine().objectAt(L, i));
    return call.run(L, self);
}

// Errors are raised here alone, where nothing waits for its destructor.
int ScriptEngine::enter(lua_State* L) {
    const Site& site = *static_cast<const Site*>(lua_touserdata(L, lua_upvalueindex(1)));
    const ScriptCall& call = site.call;
    const int given = lua_gettop(L) - 1, least = call.arguments - int(call.defaults.size());
    if (given < least || given > call.arguments + call.ignored)
        return luaL_error(L, "%s has wrong number of arguments: %d, was expecting %d\n ", site.label.c_str(), given, least);
    for (int i = given; i < call.arguments; ++i) engine().push(L, call.defaults[i - least]);
    const int results = runHolding(L, call, site.only ? site.only : engine().objectAt(L, 1));
    if (results < 0)
        return luaL_error(L, "invalid arguments in function '%s': #%d is of a wrong type, or is gone", site.label.c_str(), -results);
    if (results == 0) lua_pushvalue(L, 1);
    return 1;
}

void ScriptEngine::define(const ScriptClass& type, std::vector<ScriptCall> calls) {
    lua_State* L = m_state;
    const int top = lua_gettop(L);
    const bool isOurs = type.type.starts_with("cc.");
    const std::string name = type.type.substr(isOurs ? 3 : 0);
    const auto indexing = [L](int table) {  // leaves a metatable that looks there
        lua_newtable(L);
        lua_rawgeti(L, LUA_REGISTRYINDEX, table);
        lua_setfield(L, -2, "__index");
    };
    auto [found, fresh] = m_classes.try_emplace(type.type, Class{type, 0, 0, 0});
    Class& defined = found->second;
    if (fresh) {
        lua_newtable(L);
        if (!type.base.empty()) {
            const Class& base = m_classes.at(type.base);
            defined.depth = base.depth + 1;
            indexing(base.table);
            lua_setmetatable(L, -2);
        }
        lua_getglobal(L, isOurs && !type.global ? "cc" : "_G");
        lua_pushvalue(L, -2);
        lua_setfield(L, -2, name.c_str());
        lua_pop(L, 1);
        defined.table = luaL_ref(L, LUA_REGISTRYINDEX);
        indexing(defined.table);
        defined.metatable = luaL_ref(L, LUA_REGISTRYINDEX);
        m_metatables.clear();
    }
    lua_rawgeti(L, LUA_REGISTRYINDEX, defined.table);
    for (ScriptCall& call : calls) {
        Site& site = m_sites.emplace_back(Site{std::move(call), "", defined.about.only});
        site.label = name + ":" + site.call.name;
        lua_pushlightuserdata(L, &site);
        lua_pushcclosure(L, enter, 1);
        lua_setfield(L, -2, site.call.name);
    }
    lua_settop(L, top);
}
