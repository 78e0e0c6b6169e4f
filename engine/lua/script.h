#pragma once
// The one Lua machine. Scripts see each counted object as one userdata that doesn't keep it: when the object dies, the userdata is
// empty and using it is an error of the script. No error of a script reaches the caller; it is logged once, with its trace.
#include "engine/base/values.h"
#include <array>
#include <deque>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <typeindex>
#include <unordered_map>
#include <variant>

struct lua_Debug;
struct lua_State;

struct TextTable {
    const Dictionary* dictionary;
};  // arrives as a table of those entries that are texts
using ScriptValue = std::variant<std::nullptr_t, bool, double, std::string, Ref*, TextTable>;

struct ScriptAnswer {  // all empty after an error
    bool succeeded = false;
    Ref* object = nullptr;            // the first result, if it is one
    std::array<double, 4> numbers{};  // 0 for what is none
};

// A function of a script that native code keeps.
class ScriptFunction {
public:
    ScriptFunction() = default;
    ScriptFunction(lua_State* L, int index);
    explicit operator bool() const { return m_slot != nullptr; }
    ScriptAnswer operator()(std::initializer_list<ScriptValue> arguments = {}) const;

private:
    std::shared_ptr<const int> m_slot;
};

// A function that scripts may call; binder.h makes it of a native one.
struct ScriptCall {
    static constexpr int kWrongSelf = -1;  // and so on down: minus the position of the value that doesn't fit
    const char* name = "";
    int arguments = 0;
    std::vector<ScriptValue> defaults;              // of the last arguments
    std::function<int(lua_State*, Ref* self)> run;  // how many results it has pushed
    int ignored = 0;                                // so many more arguments may follow
};

struct ScriptClass {
    std::string type;             // "cc.Node" stands in the table `cc`
    std::string base;             // defined before
    bool (*has)(Ref*) = nullptr;  // null: it has no objects
    bool global = false;          // stands among the globals, whatever its name
    Ref* only = nullptr;          // its one object: calls on anything go to it
};

class ScriptEngine {
public:
    static ScriptEngine* getInstance();  // made on first use; null when there is no memory for it
    lua_State* state() const { return m_state; }

    // `require` looks in these folders, then in the search paths of files.
    void addSearchPath(const std::string& folder) { m_folders.push_back(folder); }
    void forgetModules();                   // after files were replaced
    bool runFile(const std::string& name);  // compiled again only when it has changed; false: it is missing or failed
    ScriptAnswer runString(const std::string& text);
    bool hasFunction(const char* global) const;
    ScriptAnswer call(const char* global, std::span<const ScriptValue> arguments = {});
    // Seconds. Who takes longer is stopped, and no script runs any more until another file comes.
    double longestCall = 5;

    void define(const ScriptClass& type, std::vector<ScriptCall> calls);  // a second time: more calls
    void push(lua_State* L, const ScriptValue& value);
    Ref* objectAt(lua_State* L, int index) const;  // null for anything else, and for one that has died

    // A function for each object and kind; gone with the object.
    enum Handler { touch, key, shown, kHandlers };
    void setHandler(Ref* object, Handler kind, ScriptFunction function);
    ScriptFunction handler(Ref* object, Handler kind) const;

private:
    friend class ScriptFunction;
    struct Class {
        ScriptClass about;
        int table, metatable, depth;
    };
    struct Site {
        ScriptCall call;
        std::string label;
        Ref* only;
    };
    struct Known {
        Ref** box = nullptr;
        int slot = 0;
        std::array<ScriptFunction, kHandlers> handlers;
    };
    struct Chunk {
        long long size = -1, time = 0;
        int slot = 0;
    };

    explicit ScriptEngine(lua_State* L);
    ScriptAnswer run(std::span<const ScriptValue> arguments);  // the function on top, which it takes
    void pushObject(lua_State* L, Ref* object);
    int metatableOf(Ref* object);
    void forget(Ref* object);
    int loadModule(lua_State* L);
    static int enter(lua_State* L);
    static void watch(lua_State* L, lua_Debug*);

    lua_State* m_state;
    int m_depth = 0;
    double m_end = 0;  // of the call that runs
    bool m_isStuck = false;
    std::vector<std::string> m_folders;
    std::set<std::string> m_modules;
    std::map<std::string, Chunk> m_chunks;  // by full path
    std::map<std::string, Class> m_classes;
    std::unordered_map<std::type_index, int> m_metatables;
    std::deque<Site> m_sites;
    std::unordered_map<Ref*, Known> m_objects;
};

// The engine's own classes: values, nodes, actions, widgets.
void registerEngineClasses(ScriptEngine& scripts);
